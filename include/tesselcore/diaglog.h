/* The diagnostic log: messages as XML elements, in files that are rotated and pruned by size.
 *
 *   ub4 error;
 *   ldmctx* context = zirInit(&error, "UTF-8", NULL, NULL, NULL, NULL, 0, NULL);
 *   sldmrepository* log;
 *   if (context == NULL) return;
 *   if (zirOpen(context, &log, "/var/log", "loader", 0, 0) == 0) {
 *     ldmmsg* messages[2] = {zirCreateMsg(context), NULL};
 *     zirSetMessageText(messages[0], "3 rows were refused");
 *     zirWrite(log, messages, 0);
 *     zirDestroyMsg(messages[0]);
 *     zirClose(log);
 *   }
 *   zirTerm(context);
 *
 * A log file is a sequence of MESSAGE elements in the context's output character set, without a
 * declaration or a root. Wrapped in a root it is well formed whatever was logged: markup is
 * escaped, and what XML cannot carry (most control characters, bytes that are no character of the
 * set) becomes U+FFFD in the Unicode sets and "?" in the others. A write that fails
 * leaves nothing in the file; a file that a killed writer left inside a message is rotated away.
 *
 * A context, with its repositories and messages, belongs to one thread at a time; contexts of
 * several threads (call lpminit() first) or processes may share a directory. Threads take turns at
 * the default context where it steps in for them, as after a zirOpen() that failed; a program that
 * asks for it by zirCreateDefCtx() must serialise all its calls. In run mode SLTS_RUN_PER_THREAD a
 * context ends in the thread that made it, and each thread has a default context of its own. Call
 * zirFlush() before a fork: what is buffered then is written by each process that goes on with the
 * context. */
#ifndef TESSELCORE_DIAGLOG_H
#define TESSELCORE_DIAGLOG_H

#include <tesselcore/diaglog_message.h>
#include <tesselcore/locale_handle.h>
#include <tesselcore/memory_handle.h>

/* An open log directory: see <tesselcore/diaglog_system.h>. */
typedef struct sldmrepository sldmrepository;

/* Results. */
enum {
  ZIR_OK = 0,
  ZIR_NULL_POINTER = 1,
  ZIR_OUT_OF_MEMORY = 2,
  ZIR_BAD_TYPE = 3,
  ZIR_BAD_LEVEL = 4,
  ZIR_MISSING_TEXT = 5, /* only ever logged */
  ZIR_NOT_OPEN = 6,
  ZIR_BAD_CHARSET = 33,
  ZIR_NO_LANGUAGE_DATA = 34,
  ZIR_BUFFER_TOO_SMALL = 35,
  ZIR_NO_HOST_NAME = 36,
  ZIR_BAD_LANGUAGE_ARGUMENTS = 37,
  ZIR_BAD_CALLBACKS = 38,
  ZIR_WRITE_FAILED = 39,
  ZIR_NO_REPOSITORY = 40,
  ZIR_NO_TIME_DATA = 41, /* no time-zone file, or the time stamps' format did not compile */
  ZIR_NO_CLOCK = 42,
  ZIR_BAD_LIMITS = 43,
  ZIR_HOST_NAME_FAULT = 44,
  ZIR_HOST_LOOKUP_FAILED = 45,
  ZIR_HOST_UNKNOWN = 46,
  ZIR_PATH_TOO_LONG = 47,
  ZIR_DIRECTORY_FAILED = 48,
  ZIR_OPEN_FAILED = 49,
  ZIR_ROTATION_FAILED = 50,
  ZIR_NO_UNIQUE_ID = 51,
  ZIR_NO_POOL = 53,
  ZIR_HOST_NAME_TOO_LONG = 9999
};

/* What a size of 0 stands for. A segment is one log file; the bus stop is all of a directory's. */
enum {
  ZIR_DEFAULT_BUFFER_SIZE = 8192,
  ZIR_DEFAULT_SEGMENT_KIB = 64,
  ZIR_DEFAULT_BUS_STOP_KIB = 640
};

typedef struct ldmmemcb {
  VlmMemAllocFn allocate;
  VlmMemFreeFn free;
} ldmmemcb;

/* Keys of options. Others are skipped, and the last entry of a key counts. */
enum {
  ZIR_OPTION_END = 0,
  ZIR_OPTION_ZONES = 1, /* pointer: an ltzfile, in place of the default time-zone file */
  ZIR_OPTION_POOL_BLOCK_SIZE =
      2 /* number: the bytes, 64 to 262144, that small records are cut from */
};

typedef struct ldmoption {
  ub4 key;
  union {
    const void* pointer;
    ub4 number;
  } value;
} ldmoption;
TESSEL_STATIC_ASSERT(sizeof(ldmoption) == 16);

TESSEL_BEGIN_DECLS

/* ---- Contexts ---- */

/* Makes a context, or returns NULL; `*error` is the result. The output character set is given in
 * one of two ways: by `charset`, a library or IANA name (NULL: US7ASCII; "UTF16": 16-bit units in
 * the machine's order), or by `handle` and `glo` together. `memory` (NULL: the library's allocator)
 * is called with `memory_context`, and gets nothing back before zirTerm(). `buffer_size` is that of
 * the write buffer in bytes. `options`, unless NULL, points at the address of a list.
 *
 * A handle, an area and a time-zone image must outlive the context. The handle's calendar does not
 * matter: time stamps are Gregorian. The host's name must have an address, and that a name.
 * A failure ends the default context, as zirTerm() does. */
ldmctx* zirInit(ub4* error, const char* charset, lxhnd* handle, lxglo* glo, const ldmmemcb* memory,
                void* memory_context, ub4 buffer_size, const ldmoption* const* options);

/* Writes out what is buffered, and frees the context with its repositories, messages and texts.
 * It also ends the default context, which is made again when it is needed. A result other than 0
 * tells, as from zirClose(), why buffered bytes of either were lost. */
ub4 zirTerm(ldmctx* context);

/* The default context, made on first use: US7ASCII, with a repository in "logs" under VELMAR_HOME.
 * Misuse that no repository can take is logged there. The call that fails to make it, or its
 * repository, returns NULL. */
ldmctx* zirCreateDefCtx(void);

/* The last failure that the context recorded, which is then forgotten. */
ub4 zirGetLastError(ldmctx* context);

/* Converts an ASCII text to the output set, with a terminator that `*length` (bytes) leaves out.
 * The copy lives until zirDestroyEncStr(), which ignores NULL, or the end of the context. */
ub4 zirEncStr(ldmctx* context, const char* text, void** encoded, ub4* length);
ub4 zirDestroyEncStr(ldmctx* context, void* encoded);

/* The host's name and its numeric address, in the output set. They are the context's. */
const void* zirCurrHostId(ldmctx* context);
const void* zirCurrHostNwAddr(ldmctx* context);

/* ---- Repositories ---- */

/* Opens the log in `directory`/`name`, creating the last level if it is missing, as does every
 * later write. Either may be NULL; both: the default directory. The limits are in KiB, and the bus
 * stop's is at least the segment's. After a failure `*repository` is NULL. */
ub4 zirOpen(ldmctx* context, sldmrepository** repository, const char* directory, const char* name,
            ub4 segment_kib, ub4 bus_stop_kib);

/* Writes out what is buffered and frees the repository, even if that fails: the result then tells
 * why, and the bytes are lost. NULL is ignored. */
ub4 zirClose(sldmrepository* repository);

/* The limits, as for zirOpen(). NULL reads as 0. */
ub4 zirSetMaxSizes(sldmrepository* repository, ub4 segment_kib, ub4 bus_stop_kib);
ub4 zirGetMaxSegmentSize(const sldmrepository* repository);
ub4 zirGetMaxBusStopSize(const sldmrepository* repository);

/* ---- Writing ---- */

/* Logs the messages of a NULL-ended array; without an open repository, in the default one
 * (ZIR_WRITE_FAILED when that cannot be made). They gather in the context's buffer, which goes to
 * the disk after each message if `flush` is set, and otherwise once it holds more than one message
 * for each 512 bytes of buffer or segment, whichever is smaller.
 *
 * Returns the context's last error, which stays until zirGetLastError(). Messages that could not be
 * written are kept for the next attempt, unless another repository of the context is used first:
 * at most half a MiB, or `buffer_size` if that is more. The oldest are dropped, and the log then
 * says how many are missing.
 *
 * A full disk, a lack of descriptors and a denied rename are waited out, for about a minute. If
 * that is in vain, this and every other call that writes fails at once, until a write of the
 * context succeeds; for this repository, until one to it does. */
ub4 zirWrite(sldmrepository* repository, ldmmsg* const* messages, boolean flush);

/* Writes out what is buffered. Does nothing for NULL. */
ub4 zirFlush(sldmrepository* repository);

/* Puts the messages' XML into `size` bytes of the caller's, without a terminator, and stores the
 * bytes used. Returns the context's last error; after ZIR_BUFFER_TOO_SMALL the text has gaps. */
ub4 zirWriteBuffer(ldmctx* context, ldmmsg* const* messages, void* buffer, ub4 size, ub4* used);

TESSEL_END_DECLS

#endif
