#include "diaglog/internal_errors.h"

#include "diaglog/context.h"
#include "diaglog/message.h"
#include "diaglog/write_buffer.h"

namespace tessel::diaglog {
namespace {

struct InternalError {
  ub4 result;
  const char* text;
  ub4 level;
};

constexpr InternalError kInternalErrors[] = {
    {ZIR_NULL_POINTER, "NULL pointer", 8},
    {ZIR_OUT_OF_MEMORY, "Out of memory", 1},
    {ZIR_BAD_TYPE, "Bad message type", 24},
    {ZIR_BAD_LEVEL, "Bad message level", 24},
    {ZIR_MISSING_TEXT, "Missing message text or arguments", 32},
    {ZIR_NOT_OPEN, "Repository not initialized", 8},
};

}  // namespace

ub4 prepare_internal_errors(ldmctx& context) {
  const Text organization = encode(context, "Velmar");
  const Text component = encode(context, "ZIR");
  if (organization.data == nullptr || component.data == nullptr) return ZIR_OUT_OF_MEMORY;

  for (const InternalError& error : kInternalErrors) {
    const Text id = encode_number(context, error.result);
    const Text text = encode(context, error.text);
    if (id.data == nullptr || text.data == nullptr) return ZIR_OUT_OF_MEMORY;
    ldmmsg* message = zirCreateMsg(&context);
    if (message == nullptr) return context.last_error;

    message->type = ZIR_TYPE_INTERNAL_ERROR;
    message->level = error.level;
    message->texts[kOrganizationId] = organization;
    message->texts[kComponentId] = component;
    message->texts[kMessageId] = id;
    message->texts[kMessageText] = text;
    context.internal_errors[error.result] = message;
  }
  return ZIR_OK;
}

ub4 log_internal_error(ldmctx* context, ub4 error) {
  if (context == nullptr || context->repository == nullptr) context = zirCreateDefCtx();
  if (context != nullptr && context->repository != nullptr) {
    write_out(*context->repository);
    log_message(*context->repository, *context->internal_errors[error], /*flush=*/true);
  }
  return error;
}

}  // namespace tessel::diaglog
