#include <new>

#include "url/options.h"

namespace tessel::url {
namespace {

constexpr ub2 kDefaultRedirectLimit = 5;
constexpr ub4 kEndedMarker = 0xDEADBEEF;

}  // namespace

lpuctx* make_context(const ContextOptions& options, ub4& error) {
  const bool owns_memory = options.memory == nullptr;
  VlmMem* memory = owns_memory ? VlmMemInit(nullptr, nullptr, nullptr) : options.memory;
  void* block = VlmMemAlloc(memory, sizeof(lpuctx));
  if (block == nullptr) {
    if (owns_memory) VlmMemTerm(memory);
    error = LPU_ERROR_NO_MEMORY;
    return nullptr;
  }
  auto* context = new (block) lpuctx{
      .marker = kContextMarker,
      .debug_level = options.debug_level,
      .memory = memory,
      .global_area = options.global_area,
      .redirect_limit =
          options.redirect_limit != 0 ? options.redirect_limit : kDefaultRedirectLimit,
      .open_timeout = options.open_timeout,
      .read_timeout = options.read_timeout,
      .owns_memory = owns_memory,
  };
  if (!context->proxy.configure(memory, options.proxy, options.no_proxy_list)) {
    lputerm(context);
    error = LPU_ERROR_BAD_PROXY;
    return nullptr;
  }
  error = LPU_OK;
  return context;
}

}  // namespace tessel::url

using namespace tessel::url;

lpuctx* lpuinitc(ub4* error, ...) {
  va_list options;
  va_start(options, error);
  lpuctx* context = lpuinitcva(error, options);
  va_end(options);
  return context;
}

lpuctx* lpuinitcva(ub4* error, va_list options) {
  if (error == nullptr) return nullptr;
  ContextOptions settings;
  *error = read_options(options, settings);
  return *error == LPU_OK ? make_context(settings, *error) : nullptr;
}

void lputerm(lpuctx* context) {
  if (!is_valid(context)) return;
  // The connection first: it may have to close one of the streams.
  lputermc(context->current);
  for (VlmStream* stream : context->callback_streams) VlmStreamTerm(stream);
  VlmMem* memory = context->memory;
  const bool owns_memory = context->owns_memory;
  context->proxy.release(memory);
  context->marker = kEndedMarker;
  VlmMemFree(memory, context);
  if (owns_memory) VlmMemTerm(memory);
}

ub4 lpusets(lpuctx* context, ub4 scheme_number, VlmStream* stream) {
  if (!is_valid(context)) return LPU_ERROR_BAD_HANDLE;
  if (stream == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  if (!has_slot(scheme_number)) return LPU_ERROR_BAD_SCHEME_NUMBER;
  context->streams[scheme_number] = stream;
  return LPU_OK;
}

VlmStream* lpugets(lpuctx* context, ub4 scheme_number) {
  return is_valid(context) && has_slot(scheme_number) ? context->streams[scheme_number] : nullptr;
}
