// Making and freeing messages, and their fields other than the texts.
#include "diaglog/message.h"

#include <tesselcore/datetime.h>

#include "diaglog/context.h"
#include "diaglog/internal_errors.h"

using namespace tessel::diaglog;

namespace {

using IdField = CorrelationId* ldmmsg::*;

// Shared by both correlation id setters. The record is made on the first call and reused later, so
// setting an id again costs no second record. The text stays the caller's and is kept by pointer,
// while the sequence is also encoded as text that the message owns. If that encoding fails, the id
// stays in place with a null sequence_text.
ub4 set_id(ldmmsg* message, IdField field, const void* text, ub4 sequence) {
  if (message == nullptr) return ZIR_NULL_POINTER;
  ldmctx& context = *message->context;
  CorrelationId*& id = message->*field;
  if (id == nullptr) id = context.pool->make<CorrelationId>();
  if (id == nullptr) return ZIR_OUT_OF_MEMORY;

  // The old sequence text has to go before the assignment overwrites its only pointer. In a fresh
  // record it is null, which free() ignores.
  context.pool->free(id->sequence_text.data);
  *id = {{text, ZIR_UNMEASURED}, sequence, encode_number(context, sequence)};
  return id->sequence_text.data == nullptr ? ZIR_OUT_OF_MEMORY : ZIR_OK;
}

// Both outputs are cleared before the checks, so a failed call leaves null and 0 in those that
// were given. A message without this id also gives null and 0, but with ZIR_OK.
ub4 get_id(const ldmmsg* message, IdField field, const void** text, ub4* sequence) {
  if (text != nullptr) *text = nullptr;
  if (sequence != nullptr) *sequence = 0;
  if (message == nullptr || text == nullptr || sequence == nullptr) return ZIR_NULL_POINTER;
  if (const CorrelationId* id = message->*field) {
    *text = id->unique_id.data;
    *sequence = id->sequence;
  }
  return ZIR_OK;
}

}  // namespace

ldmmsg* zirCreateMsg(ldmctx* context) {
  if (context == nullptr) {
    log_internal_error(nullptr, ZIR_NULL_POINTER);
    return nullptr;
  }
  auto* message = context->pool->make<ldmmsg>();
  if (message == nullptr) {
    context->record(ZIR_OUT_OF_MEMORY);
    return nullptr;
  }
  message->context = context;
  message->timestamp = zirCurrTimestamp(context);
  // zirCurrTimestamp() returns null both when memory runs out and when the clock fails, so both
  // are recorded as ZIR_NO_CLOCK.
  if (message->timestamp == nullptr) {
    context->pool->free(message);
    context->record(ZIR_NO_CLOCK);
    return nullptr;
  }
  // These point into the context's vocabulary and are shared by its messages, which is why
  // zirDestroyMsg() does not free them.
  message->texts[kHostId] = context->vocabulary.host_name;
  message->texts[kHostNwAddr] = context->vocabulary.host_address;
  return message;
}

// Frees what the message owns: its time stamp, both ids with their sequence texts, and the record
// itself, which goes last because the rest is reached through it. Texts and arguments stay with
// the caller.
ub4 zirDestroyMsg(ldmmsg* message) {
  if (message == nullptr) return ZIR_NULL_POINTER;
  Pool& pool = *message->context->pool;
  pool.free(message->timestamp);
  for (const CorrelationId* id : {message->exec_context_id, message->error_instance_id}) {
    if (id != nullptr) pool.free(id->sequence_text.data);
    pool.free(id);
  }
  pool.free(message);
  return ZIR_OK;
}

ub4 zirSetMessageArgs(ldmmsg* message, ldmmsgarg* arguments) {
  if (message == nullptr) return ZIR_NULL_POINTER;
  message->arguments = arguments;
  return ZIR_OK;
}

ldmmsgarg* zirGetMessageArgs(const ldmmsg* message) {
  return message == nullptr ? nullptr : message->arguments;
}

ub4 zirSetMessageType(ldmmsg* message, ub4 type) {
  if (message == nullptr) return ZIR_NULL_POINTER;
  // A refused type leaves the former one in place.
  if (type > ZIR_TYPE_TRACE) return log_internal_error(message->context, ZIR_BAD_TYPE);
  message->type = type;
  return ZIR_OK;
}

ub4 zirSetMessageLevel(ldmmsg* message, ub4 level) {
  if (message == nullptr) return ZIR_NULL_POINTER;
  if (level < ZIR_MIN_LEVEL || level > ZIR_MAX_LEVEL) {
    return log_internal_error(message->context, ZIR_BAD_LEVEL);
  }
  message->level = level;
  return ZIR_OK;
}

ub4 zirGetMessageType(const ldmmsg* message) { return message == nullptr ? 0 : message->type; }

ub4 zirGetMessageLevel(const ldmmsg* message) { return message == nullptr ? 0 : message->level; }

LdiDate* zirCurrTimestamp(ldmctx* context) {
  if (context == nullptr) return nullptr;
  auto* now = context->pool->make<LdiDate>();
  // One return serves two outcomes: a null from the pool, or a date that was filled in. Only a
  // date that could not be filled goes back to the pool.
  if (now == nullptr || sLdiGetDate(now, LDI_TIMESTAMP_TZ, nullptr, context->zones) == 0)
    return now;
  context->pool->free(now);
  return nullptr;
}

// The message takes the date over, so it must come from the pool of the message's context, where
// zirDestroyMsg() will free it.
ub4 zirSetTimestamp(ldmmsg* message, LdiDate* timestamp) {
  if (message == nullptr) return ZIR_NULL_POINTER;
  // Setting the date that is already there must not free it, or the message would keep a pointer
  // to freed memory.
  if (message->timestamp != timestamp) message->context->pool->free(message->timestamp);
  message->timestamp = timestamp;
  return ZIR_OK;
}

LdiDate* zirGetTimestamp(const ldmmsg* message) {
  return message == nullptr ? nullptr : message->timestamp;
}

ub4 zirSetExecContextId(ldmmsg* message, const void* text, ub4 sequence) {
  return set_id(message, &ldmmsg::exec_context_id, text, sequence);
}

ub4 zirSetErrorInstanceId(ldmmsg* message, const void* text, ub4 sequence) {
  return set_id(message, &ldmmsg::error_instance_id, text, sequence);
}

ub4 zirGetExecContextId(const ldmmsg* message, const void** text, ub4* sequence) {
  return get_id(message, &ldmmsg::exec_context_id, text, sequence);
}

ub4 zirGetErrorInstanceId(const ldmmsg* message, const void** text, ub4* sequence) {
  return get_id(message, &ldmmsg::error_instance_id, text, sequence);
}

// The context owns the text and keeps only the latest one: the next successful sldmCreateUid()
// frees it. Since messages hold ids by pointer, a message using this one has to be written before
// that.
const void* zirCreateInstanceId(ldmctx* context) {
  const char* ascii = nullptr;
  if (context == nullptr || sldmCreateUid(&context->system, &ascii) != ZIR_OK) return nullptr;
  context->pool->free(context->instance_id);
  context->instance_id = encode(*context, ascii).data;
  return context->instance_id;
}
