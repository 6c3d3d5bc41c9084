/* One-shot timers, in hundredths of a second.
 *
 *   ltmctx context = {job, NULL};
 *   ltmtimer* timeout;
 *   ltmini(&context, 10, 0);
 *   ltmntm(&context, give_up, job, 0, &timeout);
 *   ltmstm(&context, timeout, 150);          // give_up() runs in a second and a half
 *   ...
 *   ltmdei(&context);
 *
 * Timers come from pools. The alarm signal runs those of the first pool, unless that is polled: so
 * their callbacks run in signal context, or at the end of any call on that pool. Every other pool
 * is polled, and its timers run only in ltmdvp(). Of timers with one expiry, the last started runs
 * first. A pool with the alarm takes the process's real-time timer, so a host that has set that
 * itself, by setitimer() or alarm(), polls (LTM_POLLED).
 *
 * The alarm runs callbacks in any thread that lets SIGALRM in, in threaded mode (signals.h) too. So
 * one may only jump to where its thread waits, or end that, if no other thread lets it in. A thread
 * does so when it makes or ends a manager and, unthreaded, at each change to the alarm's pool. (In
 * threaded mode, an alarm of sslssalck() rings in the thread that set it.)
 * Where the library was loaded by dlopen(), keep the signal out of threads that have not yet used
 * it, or poll: the first callback in a thread then takes memory, which the alarm may have
 * interrupted.
 *
 * Threads that share a manager take turns. The alarm may run a callback in one thread while another
 * works on the timers: cancelling does not stop or await a callback that is already on its way, but
 * ltmdei() waits for those that the alarm has begun in other threads. The child of a fork has the
 * timers too, but its alarm runs none until it starts one.
 *
 * Where a pool may be NULL, that means the first. Results are 0 or an LTM_ERROR_*. */
#ifndef TESSELCORE_TIMERS_H
#define TESSELCORE_TIMERS_H

#include <tesselcore/os_error.h>

enum {
  LTM_ERROR_NO_CLOCK = 52,
  LTM_ERROR_NO_MANAGER = 800,
  LTM_ERROR_TIMER_NOT_IN_USE = 801,
  LTM_ERROR_OUT_OF_MEMORY = 802,
  LTM_ERROR_SIGNAL_LAYER = 803, /* if it refused the alarm, the timers are changed all the same */
  LTM_ERROR_BAD_ARGUMENT = 804  /* NULL, or a block size outside 1 to 2^31 - 1 */
};

/* Flag of ltmini(): the first pool is polled too. */
enum { LTM_POLLED = 0x1 };

typedef struct ltmpool ltmpool;
typedef struct ltmtimer ltmtimer;

/* The caller's record. */
typedef struct ltmctx {
  void* user;                 /* never touched */
  struct ltmmanager* manager; /* NULL at first */
} ltmctx;

/* `now` is the running thread's sltrgcs(). The timer is no longer armed. A callback may do anything
 * with timers and pools, its own too, and may leave by longjmp(), but must not end the manager. The
 * alarm starts no callback inside another: timers that come due meanwhile run after it. Unthreaded
 * (signals.h), a callback that starts or cancels timers of another manager's first pool may let in
 * those of others, though. In the alarm's pool a callback must not throw a C++ exception or switch
 * stacks. After a jump out of it, SIGALRM comes through again, but other signals only if the jump
 * restores the mask, as siglongjmp() can. And as the signal may have interrupted the allocator, it
 * must not take a timer when none is free, make a pool, or make or end any manager. */
typedef void (*ltmcallback)(ltmctx* context, void* argument, ltmtimer* timer, ub4 now, ub4 group);

/* A manager's tie to the alarm signal. */
typedef struct sltmbinding {
  ub4 hold_depth;
  sb4 handler_id;
} sltmbinding;

TESSEL_BEGIN_DECLS

/* Makes the manager, unless there is one, with a first pool that grows by `block_size` timers.
 * ltmnpl(), ltmntm() and ltmdrv() make a missing manager with a block size of 10 and no flags. */
ub4 ltmini(ltmctx* context, ub4 block_size, ub4 flags);

/* Frees the manager with all pools and timers; no callback runs. */
ub4 ltmdei(ltmctx* context);

/* Makes a polled pool. */
ub4 ltmnpl(ltmctx* context, sb4 block_size, ltmpool** pool);

/* Take a timer, not yet armed, from the first pool or from `pool`. */
ub4 ltmntm(ltmctx* context, ltmcallback callback, void* argument, ub4 group, ltmtimer** timer);
ub4 ltmntp(ltmctx* context, ltmpool* pool, ltmcallback callback, void* argument, ub4 group,
           ltmtimer** timer);

/* Start, or start again, a timer or all those of a group in a pool, which may be NULL. The delay is
 * taken as at least 1 and at most 2^31 - 1. A group runs in the order of its places in the pool. */
ub4 ltmstm(ltmctx* context, ltmtimer* timer, ub4 delay);
ub4 ltmstg(ltmctx* context, ltmpool* pool, ub4 group, ub4 delay);

/* Cancel them. */
ub4 ltmctm(ltmctx* context, ltmtimer* timer);
ub4 ltmctg(ltmctx* context, ltmpool* pool, ub4 group);

/* Cancel them and give them back to their pool. */
ub4 ltmftm(ltmctx* context, ltmtimer* timer);
ub4 ltmftg(ltmctx* context, ltmpool* pool, ub4 group);

/* The timer that expires first in a pool, which may be NULL, and its time left; or NULL and 0. */
ub4 ltmnxp(ltmctx* context, ltmpool* pool, ub4* time_left, ltmtimer** timer);

/* The time left: 0 for a timer that is due or not armed. */
ub4 ltmtxp(ltmctx* context, const ltmtimer* timer, ub4* time_left);

/* A new group id: 1, 2, 3 ... */
ub4 ltmngid(ltmctx* context, ub4* group);

/* Returns the time since the reading in *mark, and stores the present one there. For NULL it
 * returns LTM_ERROR_BAD_ARGUMENT, which is also a time. */
ub4 ltmdif(ub4* mark);

/* Run the expired timers of the first pool or of `pool`. Give the time to the next expiry, or 0 if
 * no timer is armed, and how many ran; either output may be NULL. */
ub4 ltmdrv(ltmctx* context, ub4* next_delay, ub4* count);
ub4 ltmdvp(ltmctx* context, ltmpool* pool, ub4* next_delay, ub4* count);

/* ---- The tie to the signal layer, which fills `payload` when it refuses. ---- */

/* Makes a binding and registers sltmdf() for the alarm signal. Unless memory ran out, the binding
 * is to be ended with sltmdei() whatever the result. That returns 0. */
ub4 sltmini(SlosPayload* payload, ltmctx* context, sltmbinding** binding);
ub4 sltmdei(SlosPayload* payload, ltmctx* context, sltmbinding* binding);

/* Set the alarm, or with a delay of 0 cancel it. They are one function. */
ub4 sltmarm(SlosPayload* payload, ltmctx* context, sltmbinding* binding, ub4 delay);
ub4 sltmtmr(SlosPayload* payload, ltmctx* context, sltmbinding* binding, ub4 delay);

/* Holds the handler back or, with `release`, ends a hold. Holds nest; the last release runs the
 * handler if the alarm rang meanwhile. A refused hold does not count. */
ub4 sltmti(SlosPayload* payload, ltmctx* context, sltmbinding* binding, boolean release);

/* The handler: ltmdrv() without outputs. */
ub4 sltmdf(int signal, ltmctx* context);

/* Whether this process has ever made a binding. */
boolean sltmena(void);

/* sltrgcs(); and the low 32 bits of the time of day in milliseconds. Both set the payload's code,
 * and return 0 when that is LTM_ERROR_NO_CLOCK. */
ub4 sltmgcs(SlosPayload* payload);
ub4 sltmgms(SlosPayload* payload);

TESSEL_END_DECLS

#endif
