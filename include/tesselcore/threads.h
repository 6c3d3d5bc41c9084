/* The thread layer: the run mode, the process's thread context, thread ids and threads. Its locks
 * are in locks.h.
 *
 *   sltsctx* context = sltsini();
 *   sltstid worker;
 *   sltstidinit(context, &worker);
 *   if (sltstcr(context, work, job, &worker, NULL) == 0) sltstjn(context, &worker);
 *   sltstiddestroy(context, &worker);
 *   sltster(context);
 *
 * Every call takes the context first, and an object by the address of its handle. The result is 0,
 * or else -1 unless a comment names another. */
#ifndef TESSELCORE_THREADS_H
#define TESSELCORE_THREADS_H

#include <sys/select.h> /* sigset_t, which <signal.h> hides from strict C */
#include <tesselcore/types.h>

/* Results of the thread layer. Where a comment says so, others are negated error numbers. */
enum {
  SLTS_FAILED = -1,
  SLTS_NO_MUTEX = -2, /* -2 to -4: the system refused to make such an object */
  SLTS_NO_CONDITION = -3,
  SLTS_NO_SEMAPHORE = -4,
  SLTS_NOT_INITIALISED = -5,
  SLTS_ALREADY_OWNER = -6,
  SLTS_NOT_OWNER = -7,
  SLTS_NOTHING_TO_REPORT = -8,
  SLTS_HAS_WAITERS = -9,
  SLTS_HELD = -10,
  SLTS_NO_MEMORY = -11,
  SLTS_BUFFER_TOO_SMALL = -14,
  SLTS_TIMED_OUT = -62,
  SLTS_NULL_ARGUMENT = -77
};

/* Values of slts_runmode. Only SLTS_RUN_PER_THREAD gives each thread its own copy of the library's
 * state; SLTS_RUN_HOSTED leaves the state shared, and its end and its settings to the host. */
enum { SLTS_RUN_PER_PROCESS = 0, SLTS_RUN_HOSTED = 1, SLTS_RUN_PER_THREAD = 2 };

/* Values of a thread's run status. */
enum { SLTS_STATUS_RUNNING = 0, SLTS_STATUS_ENDING = 1 };

/* The one creation flag with a meaning on this system: nobody will join the thread. */
enum { SLTS_SPAWN_DETACHED = 0x40 };

/* Priority classes. The layer keeps them for a thread; the system's scheduler does not see them. */
enum {
  SLTS_PRIORITY_LOWEST = 0x10,
  SLTS_PRIORITY_LOW = 0x100,
  SLTS_PRIORITY_NORMAL = 0x1000,
  SLTS_PRIORITY_HIGH = 0x10000,
  SLTS_PRIORITY_HIGHEST = 0x100000
};
enum { SLTS_POLICY_DEFAULT = 1 };

typedef struct SltsSchedule {
  ub4 policy;
  ub4 priority_class;
} SltsSchedule;

typedef struct sltsctx sltsctx;

/* What a thread id or a thread handle points at. All zero, it is the null id. */
typedef struct SltsThread {
  ub4 number; /* counts from 1, in the order in which threads first meet the layer */
  ub1 valid;
} SltsThread;
TESSEL_STATIC_ASSERT(sizeof(SltsThread) == 8);

typedef SltsThread* sltstid;
typedef SltsThread* sltsthnd;

typedef void* (*SltsStart)(void* argument);

TESSEL_BEGIN_DECLS

/* Set by the host before it first calls the library. */
extern ub4 slts_runmode;

/* The calling thread's run status. While it is SLTS_STATUS_ENDING, key destructors do not run, and
 * in run mode SLTS_RUN_PER_THREAD sltsini() returns NULL and sltster() does nothing. */
ub4 slts_get_running_status(void);
void slts_set_running_status(ub4 status);

/* Deferring signals. The count is above 0 while the thread holds one of the layer's own locks. A
 * host's handler that finds it so may set bit (1 << signal) of the mask, for a signal from 1 to 31,
 * and return: the signal is raised again once the count is back at 0. */
extern __thread ub4 sslss_async_call_cnt_;
extern __thread ub4 sslss_sig_pending_;

/* Makes the layer ready for threads. It always is, so this call is optional. */
void sltspin(void);

/* Takes a reference to the process's one context, which the first call makes. NULL without
 * memory. */
sltsctx* sltsini(void);

/* Drops a reference; the last frees the context. Fails for anything but the live context. */
int sltster(sltsctx* context);

/* Memory from ssMemMalloc() for the holder of a context: `*size` bytes, or NULL. Both calls fail
 * for a NULL context. `flags` is not read. */
void* slwmmgetmem(sltsctx* context, const size_t* size, ub4 flags);
int slwmmputmem(sltsctx* context, void* block, ub4 flags);

/* Allocate a null id or handle, and free it. */
int sltstidinit(sltsctx* context, sltstid* id);
int sltsthndinit(sltsctx* context, sltsthnd* handle);
int sltstiddestroy(sltsctx* context, sltstid* id);
int sltsthnddestroy(sltsctx* context, sltsthnd* handle);

/* Make an id or handle a copy of another; the null id; the calling thread. */
void sltstai(sltsctx* context, sltstid* target, const sltstid* source);
void sltstah(sltsctx* context, sltsthnd* target, const sltsthnd* source);
void sltstan(sltsctx* context, sltstid* id);
void sltsthan(sltsctx* context, sltsthnd* handle);
void sltstgi(sltsctx* context, sltstid* id);
void sltstgh(sltsctx* context, sltsthnd* handle);

/* Whether it is null; whether two name the same thread; whether it names the calling thread. An id
 * that was never allocated is null, and the same only as another such. */
boolean sltsThrIsNull(const sltstid* id);
boolean sltsThndIsNull(const sltsthnd* handle);
boolean sltsThrIsSame(const sltstid* a, const sltstid* b);
boolean sltsThndIsSame(const sltsthnd* a, const sltsthnd* b);
boolean sltstcu(const sltstid* id);

/* Writes an id in decimal, or "NULL-thread" as far as it fits, and a terminator. Returns
 * SLTS_BUFFER_TOO_SMALL for a `size` below 4, or below 12 with an id above 999. */
int sltstprint(sltsctx* context, const sltstid* id, char* buffer, ub4 size);

/* Start a thread and store it in `id` and `handle`, either of which may be NULL. On failure `id` is
 * made null. A `stack_size` (bytes) of 0 is the system's default. sltstspawn2() takes its argument
 * as an integer. */
int sltstcr(sltsctx* context, SltsStart start, void* argument, sltstid* id, sltsthnd* handle);
int sltstspawn(sltsctx* context, SltsStart start, void* argument, sltstid* id, sltsthnd* handle,
               ub4 stack_size, sb8 flags);
int sltstspawn2(sltsctx* context, SltsStart start, uintptr_t argument, sltstid* id,
                sltsthnd* handle, ub4 stack_size, sb8 flags);

/* Waits for a thread to end. */
int sltstjn(sltsctx* context, const sltstid* id);

/* Ends the calling thread. */
TESSEL_NORETURN void sltsttr(sltsctx* context);

/* Gives up the processor. */
int sltstyield(sltsctx* context);

/* Does nothing: an ended thread leaves nothing to clean. */
int sltstcl(void);

/* Ends a thread wherever it is, by SIGTERM, or as soon as it unblocks that; locks that it holds
 * stay held. Asking again changes nothing, and SIGTERM is as it was once the thread has gone; until
 * then the host must not change the system's handler for it. Returns a negated error number.
 *
 * The thread ends as by pthread_exit(). C++ code may not stand for that, and then ends the process:
 * in a noexcept function (a destructor is one), in a try block whose catch (...) does not rethrow,
 * and, where objects await their destructors, anywhere but in a call. Nor may C code that is
 * compiled without -fexceptions, if the thread is just ending by sltsttr(), pthread_exit() or
 * pthread_cancel(): its pthread_cleanup_push() handlers may run twice, or the process crash. */
int sltstkill(sltsctx* context, const sltstid* id);

/* Read and set a thread's priority class. SLTS_NULL_ARGUMENT for a NULL pointer, -ESRCH for an
 * unknown thread, -1 for an unknown class. */
int sltstgetp(sltsctx* context, const sltstid* id, ub4* priority_class);
int sltstsetp(sltsctx* context, const sltstid* id, ub4 priority_class);
int sltstgetsp(sltsctx* context, const sltstid* id, SltsSchedule* schedule);
int sltstsetsp(sltsctx* context, const sltstid* id, const SltsSchedule* schedule);

/* The calling thread's signal mask, as pthread_sigmask(). */
int ssltssigmask(sltsctx* context, int how, const sigset_t* signals, sigset_t* previous);

/* Sends a signal to a thread. */
int ssltstraise(sltsctx* context, const sltstid* id, ub4 signal);

TESSEL_END_DECLS

#endif
