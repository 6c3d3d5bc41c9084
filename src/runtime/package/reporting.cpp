#include "runtime/package/manager.h"

namespace tessel::runtime {

sword Step::fail(uint32_t number, const char* text) const {
  lpmprec(handle, manager_of(handle).facility, marked, number, 0,
          text != nullptr ? LSFTXTP : LSFEND, text, LSFEND);
  return -1;
}

sword Step::fail_internal(uint32_t code, const char* text) const {
  lpmprec(handle, manager_of(handle).facility, marked, LPM_ERROR_INTERNAL, code, LSFTXTP, text,
          LSFEND);
  return -1;
}

// This error is never marked.
sword Step::out_of_memory(const char* text) const {
  if (marked != nullptr) *marked = 1;
  return fail(LPM_ERROR_OUT_OF_MEMORY, text);
}

}  // namespace tessel::runtime

void lpmprec(lpmctx* handle, lemfacility* facility, ub1* marked, ub4 number, ub4 internal_code,
             ...) {
  if (handle->active == 0) return;
  va_list arguments;
  va_start(arguments, internal_code);
  tessel::runtime::record_failure(handle->error_environment, {facility, number, internal_code},
                                  marked, arguments);
  va_end(arguments);
}

void lpmpce(lpmctx* handle) {
  if (handle->active == 0) lwemdtm(handle->error_environment);
}

void lpmpchex(lpmctx* handle, ub4 depth, ub1* marked) {
  lwemenv* environment = handle->error_environment;
  const uint32_t now = lwemged(environment);
  if (handle->active == 0 || now <= depth) return;
  const auto oldest = static_cast<int32_t>(now - depth);
  lwemnmk(environment, oldest);
  for (int32_t position = 1; position < oldest; ++position) {
    if (lwemimk(environment, position) == 1) lwemcmk(environment);
  }
  if (*marked != 0) lwemcmk(environment);
  *marked = 1;
}
