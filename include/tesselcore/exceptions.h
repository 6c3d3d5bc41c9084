/* Light exceptions, on which callers build their try and catch. They need no runtime.
 *
 *   lehframe frame;
 *   lehpinf(&context, &frame);
 *   if (setjmp(frame.jump) == 0) {
 *     work();                                       // may call lehpdt()
 *   } else if (lehpcmp(NULL, frame.id, "Full") == 0) {
 *     frame.pending = 0;                            // handled
 *   }
 *   lehptrf(&context, &frame);                      // passes on what is still pending
 *
 * A context belongs to one thread. */
#ifndef TESSELCORE_EXCEPTIONS_H
#define TESSELCORE_EXCEPTIONS_H

#include <setjmp.h>
#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

typedef void (*lehthrowhook)(void* argument, const void* id, const void* payload, size_t size,
                             void* information);
typedef void (*lehpanichook)(void* argument, const void* id);

typedef struct lehframe {
  struct lehframe* outer;
  jmp_buf jump; /* setjmp() returns -1 when a throw arrives */
  const void* id;
  void* payload; /* a copy that lives until the frame ends; NULL also when memory ran out */
  size_t payload_size;
  ub1 pending;    /* set by a throw, and cleared by the code that handles it */
  ub1 in_handler; /* a throw has arrived, so the next passes over this frame */
  void* information;
  ub4 extra;
} lehframe;

typedef struct lehctx {
  lehthrowhook on_throw;
  lehpanichook on_panic;
  void* argument;
  lehframe* top;
  ub2 depth;
} lehctx;

/* Starts a context; the hooks may be NULL. Returns 0, or -1 for a NULL context. */
sword LehInitialize(lehctx* context, lehthrowhook on_throw, lehpanichook on_panic, void* argument);

/* Does nothing. */
void LehTerminate(lehctx* context);

/* Pushes a frame. Returns 0, or 1 for a NULL argument. */
sword lehpinf(lehctx* context, lehframe* frame);

/* Ends the top frame, passing its exception on if that is still pending. Another frame panics with
 * the id "Bad Frame". */
void lehptrf(lehctx* context, lehframe* frame);

/* Throws, with a copy of `size` bytes of `payload`; panics when no frame can receive it. */
TESSEL_NORETURN void lehpdt(lehctx* context, const void* id, const void* payload, size_t size,
                            void* information, ub4 extra);

/* Ends a frame and throws its exception again, with its payload. */
TESSEL_NORETURN void lehpdrt(lehctx* context, lehframe* frame);

/* Calls the panic hook and aborts the process. */
TESSEL_NORETURN void lehppcb(lehctx* context, const void* id);

/* For ids that are texts: 0 when `id` begins with `prefix`, else -1. */
sword lehpcmp(lehctx* unused, const char* id, const char* prefix);

/* ---- Fault signals as exceptions, for one thread at a time ----
 *
 *   static const ub4 classes[] = {SLEH_ARITHMETIC, 0};
 *   SlehpSignal(NULL, &signal_frame, SLEH_CATCH_CLASSES, classes);
 *   switch (sigsetjmp(slehjmbuf, 1)) { case 0: divide(); break; case SLEH_ARITHMETIC: ... }
 */

/* The classes of signal: SIGFPE, SIGILL, SIGSEGV, and the rest. */
enum { SLEH_ARITHMETIC = 1, SLEH_ILLEGAL_INSTRUCTION = 2, SLEH_ACCESS = 3, SLEH_OTHER = 4 };

/* Their exception ids, in that order. */
extern const char* const SlehExceptID[4];

/* Where a caught signal jumps, with its class. It is a sigjmp_buf, which is the same type. */
extern jmp_buf slehjmbuf;

typedef struct slehframe {
  ub4 kind;
  void* first_word;
  boolean disabled;
  ub2 depth;
  void* second_word;
} slehframe;

/* Fills a signal frame, with the context's depth. */
void SlehpInitFrame(const lehctx* context, slehframe* frame, ub4 kind, void* first_word,
                    boolean disabled, void* second_word);

/* Unless the frame is disabled, registers SlehpSighnd() with the signal layer: for the first three
 * classes as named in the zero-ended list, for the signals that end a process, or for all. */
enum { SLEH_CATCH_CLASSES = 0, SLEH_CATCH_TERMINATING = 1, SLEH_CATCH_ALL = 2 };
void SlehpSignal(lehctx* unused, const slehframe* frame, ub4 mode, const ub4* classes);

/* Jumps to slehjmbuf with the signal's class. */
TESSEL_NORETURN void SlehpSighnd(sword signal_number);

TESSEL_END_DECLS

#endif
