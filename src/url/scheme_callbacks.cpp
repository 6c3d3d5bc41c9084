// A stream, whose context is the retrieval context, over a caller's three plain functions.
#include "url/readers.h"
#include "url/records.h"

namespace tessel::url {
namespace {

// The functions for the URL that `sid` is; null when there are none, or they may not be called.
const lpucallbacks* callbacks_for(void* stream_context, const void* sid) {
  auto* context = static_cast<lpuctx*>(stream_context);
  if (context == nullptr || context->current == nullptr || sid == nullptr) return nullptr;
  return lpugetcb(context, reading_scheme(*static_cast<const lpuparts*>(sid)));
}

const lpucon* owner_of(const lpuctx& context, const void* sid) {
  for (const lpucon* connection : {context.opening, context.current}) {
    if (connection != nullptr && sid == &connection->url.parts) return connection;
  }
  return nullptr;
}

sb4 lpu_cb_compat_open(void* context, void* sid, void* state, ub8* error) {
  const lpucallbacks* callbacks = callbacks_for(context, sid);
  if (callbacks == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  const lpucon* owner = owner_of(*static_cast<lpuctx*>(context), sid);
  if (owner == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  return callbacks->open(callbacks->context, owner->url_text, &owner->url.parts, error, state);
}

sb4 lpu_cb_compat_read(void* context, void* sid, void* state, ub1* buffer, size_t /*size*/,
                       ub1** data, size_t* length, ub1* at_end) {
  const lpucallbacks* callbacks = callbacks_for(context, sid);
  if (callbacks == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  *data = buffer;
  return callbacks->read(callbacks->context, state, data, length, at_end);
}

sb4 lpu_cb_compat_close(void* context, void* sid, void* state) {
  const lpucallbacks* callbacks = callbacks_for(context, sid);
  if (callbacks == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  return callbacks->close(callbacks->context, state);
}

constexpr Reader kCallbackReader = {lpu_cb_compat_open, lpu_cb_compat_read, lpu_cb_compat_close};

}  // namespace
}  // namespace tessel::url

using namespace tessel::url;

ub4 lpusetcb(lpuctx* context, ub4 scheme_number, void* caller_context, lpuopenfn open,
             lpuclosefn close, lpureadfn read) {
  if (context == nullptr || open == nullptr || close == nullptr || read == nullptr) {
    return LPU_ERROR_NULL_ARGUMENT;
  }
  if (scheme_number >= kSchemeCount) return LPU_ERROR_BAD_SCHEME_NUMBER;
  if (!is_valid(context)) return LPU_ERROR_BAD_HANDLE;
  if (!has_slot(scheme_number)) return LPU_ERROR_BAD_SCHEME_NUMBER;

  context->callbacks[scheme_number] = {caller_context, open, close, read};
  VlmStream*& stream = context->callback_streams[scheme_number];
  if (stream == nullptr) stream = make_stream(kCallbackReader, context, context->memory);
  return lpusets(context, scheme_number, stream);
}

const lpucallbacks* lpugetcb(lpuctx* context, ub4 scheme_number) {
  if (context == nullptr || scheme_number >= kSchemeCount) return nullptr;
  const lpucallbacks& callbacks = context->callbacks[scheme_number];
  return callbacks.open != nullptr ? &callbacks : nullptr;
}
