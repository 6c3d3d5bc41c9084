// The calls that work on a context's current connection.
#include "url/options.h"

namespace tessel::url {
namespace {

ub4 open_current(lpuctx* context, const Reference& reference, ub1* buffer, size_t size) {
  if (!is_valid(context)) return LPU_ERROR_BAD_HANDLE;
  if (reference.url == nullptr && reference.iri == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  // The previous connection ends last, for the text may lie in the block that it has read.
  lpucon* previous = context->current;
  if (previous != nullptr && previous->is_open) lpuclosec(previous);
  ub4 error = LPU_OK;
  lpucon* next = make_connection(
      *context, {.reference = reference, .buffer = buffer, .buffer_size = size}, error);
  lputermc(previous);
  context->current = next;
  return error == LPU_OK ? lpuopenc(context->current, nullptr) : error;
}

lpucon* current_of(const lpuctx* context) {
  return context == nullptr ? nullptr : context->current;
}

}  // namespace
}  // namespace tessel::url

using namespace tessel::url;

lpuctx* lpuinit(VlmMem* memory, ub4 open_timeout, ub4 read_timeout, ub2 redirect_limit,
                ub4* error) {
  if (error == nullptr) return nullptr;
  return make_context({.memory = memory,
                       .open_timeout = open_timeout,
                       .read_timeout = read_timeout,
                       .redirect_limit = redirect_limit},
                      *error);
}

ub4 lpuopen(lpuctx* context, const char* url, const lpuparts* parts, ub1* buffer, size_t size) {
  return open_current(context, {.parts = parts, .url = url}, buffer, size);
}

ub4 lpuopeniri(lpuctx* context, const char* iri, const lpuparts* parts, ub1* buffer, size_t size) {
  return open_current(context, {.parts = parts, .iri = iri}, buffer, size);
}

ub4 lpuread(lpuctx* context, ub1** data, size_t* length, ub1* at_end) {
  if (current_of(context) == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  return lpureadc(context->current, data, length, at_end);
}

ub4 lpuclose(lpuctx* context) {
  if (current_of(context) == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  return lpuclosec(context->current);
}

const char* lpuerror(lpuctx* context) { return lpuerrmsgc(current_of(context)); }
