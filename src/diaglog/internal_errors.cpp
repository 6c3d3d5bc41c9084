/*
 * Builds a finished message for each kind of misuse in advance and keeps it in the context's
 * internal_errors, indexed by its result code. Logging one then needs no encoding, only a lookup
 * in that table. The table is read without a check, so prepare_internal_errors() must have
 * succeeded before either of the other functions uses the context.
 */
#include "diaglog/internal_errors.h"

#include <tesselcore/datetime.h>

#include "base/byte_writer.h"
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

// False without a repository.
bool log_at_once(ldmctx* context, ub4 error) {
  if (context == nullptr || context->repository == nullptr) return false;
  // Goes first, so that output still waiting precedes the error.
  write_out(*context->repository);
  log_message(*context->repository, *context->internal_errors[error], /*flush=*/true);
  return true;
}

}  // namespace

ub4 prepare_internal_errors(ldmctx& context) {
  // All the messages share these two texts, so neither may be freed along with a single message.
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

ByteSpan print_missing(ldmctx& context, ub4 count, MutableByteSpan room) {
  // The sentence takes 61 characters, the largest count 10 and the terminator one: 72 in all.
  char ascii[80];
  ByteWriter writer(ascii, sizeof ascii);
  writer.append("Messages that are missing, for the log could not be written: ");
  writer.append_decimal(count);
  writer.terminate();
  const Text text = encode(context, ascii);
  const Text id = encode_number(context, ZIR_WRITE_FAILED);

  ub4 length = 0;
  if (text.data != nullptr && id.data != nullptr) {
    // A shallow copy borrows the type, level and shared texts, and the prepared message stays as
    // it is.
    ldmmsg message = *context.internal_errors[ZIR_NOT_OPEN];
    LdiDate now;
    const bool has_time = sLdiGetDate(&now, LDI_TIMESTAMP_TZ, nullptr, context.zones) == 0;
    message.timestamp = has_time ? &now : nullptr;
    message.texts[kMessageId] = id;
    message.texts[kMessageText] = text;
    ldmmsg* const messages[] = {&message, nullptr};
    zirWriteBuffer(&context, messages, room.data(), room.size(), &length);
  }
  context.pool->free(text.data);
  context.pool->free(id.data);
  // The length is still 0 if encoding failed, which gives the empty result.
  return room.first(length);
}

ub4 log_internal_error(ldmctx* context, ub4 error) {
  if (log_at_once(context, error)) return error;
  // Only the default context is used under this lock. If it cannot be had either, the error goes
  // unlogged but is still returned.
  const DefaultLogLock lock;
  log_at_once(zirCreateDefCtx(), error);
  return error;
}

}  // namespace tessel::diaglog
