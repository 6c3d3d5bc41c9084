/* The stream handle: a source or sink of data whose work is done by a provider's callbacks.
 *
 *   sb4 error = 0;
 *   VlmStream* stream = VlmStreamInit(archive, entry, &error, "open", open_entry,
 *                                     "read", read_entry, NULL);
 *   VlmStreamOpen(stream, NULL);
 *   VlmStreamRead(stream, buffer, sizeof buffer, &data, &length, &at_end);
 *   VlmStreamClose(stream);
 *   VlmStreamTerm(stream);
 *
 * The calls check the handle and its state, and then pass their arguments to the provider. They
 * return 0, a VLM_STREAM_* code, or the provider's own result. One thread at a time uses a stream.
 */
#ifndef TESSELCORE_STREAM_H
#define TESSELCORE_STREAM_H

#include <stdarg.h>
#include <tesselcore/memory_handle.h>

enum {
  VLM_STREAM_OK = 0,
  VLM_STREAM_NO_SOURCE = 1,
  VLM_STREAM_INVALID = 2,         /* a NULL or ended stream */
  VLM_STREAM_WRONG_DIRECTION = 3, /* no callback of either kind for this direction */
  VLM_STREAM_UNKNOWN_SETTING = 4,
  VLM_STREAM_NO_DIRECTION = 5,
  VLM_STREAM_BOTH_DIRECTIONS = 6,
  VLM_STREAM_NOT_OPEN = 7,
  VLM_STREAM_WRONG_KIND = 8, /* a byte operation on a character stream, or the reverse */
  VLM_STREAM_NO_MEMORY = 9
};

/* Bytes that a stream keeps for its provider. They start as zeros, and are aligned for a pointer.
 */
enum { VLM_STREAM_STATE_SIZE = 16 };

typedef struct VlmStream VlmStream;

/* The callbacks get the stream's context, its identity (`sid`) and the address of the provider's
 * state, and return 0 for success. */
typedef sb4 (*VlmStreamOpenFn)(void* context, void* sid, void* state, ub8* error);
typedef sb4 (*VlmStreamCloseFn)(void* context, void* sid, void* state);
/* By convention: points `*data` at the next `*length` bytes, in `buffer` or elsewhere, and sets
 * `*at_end` to 1 when nothing follows them. */
typedef sb4 (*VlmStreamReadFn)(void* context, void* sid, void* state, ub1* buffer, size_t size,
                               ub1** data, size_t* length, ub1* at_end);
typedef sb4 (*VlmStreamWriteFn)(void* context, void* sid, void* state, const ub1* data,
                                size_t length, size_t* written);

TESSEL_BEGIN_DECLS

/* Makes a closed stream. Pairs of a name and a value follow, and then NULL: "vlmmem_context" (the
 * VlmMem to allocate from) and the callbacks "open", "close", "read", "write", "read_char" and
 * "write_char". One of the last four is needed. "read" excludes "write"; without either,
 * "read_char" excludes "write_char". On failure, and only then, `*error` is set and the result is
 * NULL. */
VlmStream* VlmStreamInit(void* context, void* sid, sb4* error, ...);
VlmStream* VlmStreamInitVA(void* context, void* sid, sb4* error, va_list settings);

/* Makes a closed stream with the context and callbacks of `source`. `memory` may be NULL. */
VlmStream* VlmStreamClone(VlmMem* memory, void* sid, const VlmStream* source, sb4* error);

/* Frees a stream without closing it. */
sb4 VlmStreamTerm(VlmStream* stream);

/* Replaces the identity. `old_sid` may be NULL. */
sb4 VlmStreamSid(VlmStream* stream, void* sid, void** old_sid);

/* The address of the provider's state. */
void* VlmStreamHandle(VlmStream* stream);

/* Each succeeds at once when the stream is already in that state; a callback that fails leaves the
 * state as it was. `error` goes to the provider, and may be NULL. */
sb4 VlmStreamOpen(VlmStream* stream, ub8* error);
sb4 VlmStreamClose(VlmStream* stream);

/* Call the provider of an open stream. `written` may be NULL. */
sb4 VlmStreamRead(VlmStream* stream, ub1* buffer, size_t size, ub1** data, size_t* length,
                  ub1* at_end);
sb4 VlmStreamReadChar(VlmStream* stream, ub1* buffer, size_t size, ub1** data, size_t* length,
                      ub1* at_end);
sb4 VlmStreamWrite(VlmStream* stream, const ub1* data, size_t length, size_t* written);
sb4 VlmStreamWriteChar(VlmStream* stream, const ub1* data, size_t length, size_t* written);

/* 1 or 0; 0 for an invalid stream. The last two are one function. */
boolean VlmStreamIsOpen(const VlmStream* stream);
boolean VlmStreamReadable(const VlmStream* stream);
boolean VlmStreamWritable(const VlmStream* stream);
boolean VlmStreamWriteable(const VlmStream* stream);

TESSEL_END_DECLS

#endif
