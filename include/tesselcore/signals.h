/* The signal layer: lets independent parts of a process share its signals and its one timer.
 *
 *   SlosPayload report;
 *   SslssInterval second = {1, 0};
 *   int id = sslssreghdlr(&report, SIGALRM, (SslssHandler)on_alarm, job, 0);
 *   sslssalck(&report, id, &second);
 *   ...
 *   sslssunreghdlr(&report, SIGALRM, id);
 *
 * The handlers of a signal run newest first, then the handler that the process had before. That one
 * may end the process in the usual way, by setting SIG_DFL and raising the signal again. When
 * several loaded libraries carry this layer, the first one serves them all.
 *
 * The alarms, and with them the timers of timers.h, ring by the process's real-time timer. What the
 * host has set that to, by setitimer() or alarm(), is lost when an alarm is set or cancelled, so a
 * time-out of the host's never comes: let that have a timer of its own (timer_create()), or poll
 * the timers. A host that sets or stops the real-time timer later delays or loses the alarms; and
 * in threaded mode the host's own handler for it runs in the signal thread, out of which it must
 * not jump. That timer outlasts execve() and would end the new program, unless alarm(0) stops it
 * before.
 *
 * Unthreaded, which is the default, there is one table of handlers. After sslssinit() each thread
 * has its own (but SIGALRM's handlers stay shared), an alarm rings in the thread that set it, or
 * anywhere once that has ended, and asynchronous signals from the kernel go to a signal thread in
 * place of the handlers. Other asynchronous ones that reach a thread without handlers for them go
 * to the handlers from before sslssinit(); but one for the process goes to a thread that has some,
 * if any has. A thread's faults are for its own handlers only.
 *
 * A handler may set alarms, and modify and remove handlers, but not register one: that takes
 * memory, and the signal may have interrupted the allocator. A handler that has been removed may
 * still be running in another thread. The child of a fork begins without alarms. Of the rest of the
 * library a handler may call what keeps no state: the arithmetic of NUMBER, of Gregorian dates and
 * of intervals.
 *
 * A thread that can be cancelled at any point (PTHREAD_CANCEL_ASYNCHRONOUS) must keep out the
 * signals that have handlers here: one that is cancelled as a handler begins takes the signal
 * along.
 *
 * Calls that take a payload return -1 and fill it when they fail; out of memory, its code is 0. */
#ifndef TESSELCORE_SIGNALS_H
#define TESSELCORE_SIGNALS_H

#include <pthread.h>
#include <tesselcore/os_error.h>
#include <tesselcore/threads.h>

/* Payload codes, with the payload's values. */
enum {
  SSLSS_BAD_SIGNAL = 21110,         /* signal, highest signal */
  SSLSS_HANDLER_REFUSED = 21111,    /* signal, handler: no function, or the signal is exclusive */
  SSLSS_SIGNAL_IN_USE = 21112,      /* signal, handler: cannot be made exclusive */
  SSLSS_SECOND_RUN_LAST = 21113,    /* signal, handler */
  SSLSS_NO_SUCH_HANDLER = 21114,    /* from sslsssuspend(), the id */
  SSLSS_BAD_OPERATION = 21115,      /* none */
  SSLSS_TIMER_FAILED = 21116,       /* none */
  SSLSS_ALREADY_REGISTERED = 21117, /* signal, handler */
  SSLSS_SYSTEM_REFUSED = 21118,     /* signal; see also sslsigaltstack() */
  SSLSS_NO_LIST = 21120,            /* none */
  SSLSS_KILL_FAILED = 21122         /* 1 when unthreaded, 2 when the request could not be sent */
};

/* Flags of sslssreghdlr(). Those that set up the system's handler count only for the first. */
enum {
  SSLSS_RUN_LAST = 0x01,        /* one a signal: runs after all others, and may jump away */
  SSLSS_EXCLUSIVE = 0x02,       /* the signal's only handler */
  SSLSS_INTERRUPTING = 0x08,    /* system calls are not restarted */
  SSLSS_ALTERNATE_STACK = 0x10, /* runs on the stack of sslsigaltstack() */
  SSLSS_DISPOSITION = 0x20,     /* exclusive, but for its like; may be SIG_DFL or SIG_IGN */
  SSLSS_EXTENDED = 0x40         /* takes the signal's information and context */
};

/* Operations of sslssmodhdlr(). */
enum {
  SSLSS_DISABLE = 1, /* deliveries are lost */
  SSLSS_ENABLE = 2,
  SSLSS_HOLD = 3,    /* deliveries are remembered, as one */
  SSLSS_RELEASE = 4, /* enables, and makes a remembered delivery */
  SSLSS_WAIT = 5     /* makes a remembered delivery, or else waits for any signal */
};

/* A handler is cast to this type from the form that its signal and flags call for. */
typedef void (*SslssHandler)(void);

/* The forms. `info` is a siginfo_t and `context` a ucontext_t; both are NULL in a late delivery.
 * The handler of a synchronous signal sets `*pass_on` to let the older handlers see it too. A fault
 * that all pass on ends the process, unless the process had a handler of its own before. */
typedef void (*SslssPlainHandler)(int signal, void* argument);
typedef void (*SslssExtendedHandler)(int signal, void* argument, void* info, void* context);
typedef void (*SslssPlainFaultHandler)(int signal, void* argument, int* pass_on);
typedef void (*SslssExtendedFaultHandler)(int signal, void* argument, void* info, void* context,
                                          int* pass_on);

/* A handler as the system knows it; SIG_ERR where a call fails. */
typedef void (*SslssSystemHandler)(int signal);

typedef struct SslssHandlerName {
  ub4 signal;
  ub4 id;
} SslssHandlerName;

typedef struct SslssInterval {
  sb4 seconds;
  sb4 microseconds;
} SslssInterval;

/* What the signal thread tells the host. */
enum {
  SSLSS_EVENT_FAULT = 0,     /* a fault hit the signal thread, or it lacks the memory to start */
  SSLSS_EVENT_SIGNAL = 1,    /* the kernel sent a signal: `data` points at its number, an int */
  SSLSS_EVENT_RECOVERED = 2, /* the interrupted request will be served again */
  SSLSS_EVENT_DROPPED = 3    /* the interrupted request is given up */
};

/* What the host answers. After a fault answered with "carry on", the next ends the process. */
enum { SSLSS_ANSWER_END_PROCESS = 1, SSLSS_ANSWER_CARRY_ON = 2, SSLSS_ANSWER_RECOVER = 3 };

typedef int (*SslssNotify)(int event, void* data);

enum { SSLSS_STACK_INSTALL = 0, SSLSS_STACK_REMOVE = 1 };

/* The precision field of the x87 control word, as handlers find it, and leave it by a jump. */
enum { SSLSS_PRECISION_DOUBLE = 0x200 };

/* The entry points that every copy of the layer passes on to the first. */
enum {
  SSLSS_ENTRY_REGISTER,
  SSLSS_ENTRY_MODIFY,
  SSLSS_ENTRY_SUSPEND,
  SSLSS_ENTRY_UNREGISTER,
  SSLSS_ENTRY_ALARM,
  SSLSS_ENTRY_INIT,
  SSLSS_ENTRY_TERM,
  SSLSS_ENTRY_COUNT
};

typedef void (*SslssFunction)(void);

typedef struct SslssEntry {
  const char* name;
  SslssFunction function;
} SslssEntry;

typedef struct SslssRecursiveMutex {
  sltsctx* context;
  pthread_mutex_t mutex;
  ub4 depth;
  ub4 owner; /* the system's number of a thread, or 0 */
} SslssRecursiveMutex;

TESSEL_BEGIN_DECLS

/* Adds a handler and unblocks its signal in the calling thread. Returns an id above 0. */
int sslssreghdlr(SlosPayload* payload, int signal, SslssHandler handler, void* argument, ub4 flags);

/* Applies an SSLSS_DISABLE ... SSLSS_WAIT operation to a handler. Returns 0. */
int sslssmodhdlr(SlosPayload* payload, int signal, ub4 id, ub4 operation);

/* SSLSS_WAIT for several handlers: `list` ends with a signal or an id of 0. Returns 0. */
int sslsssuspend(SlosPayload* payload, const SslssHandlerName* list);

/* Removes a handler. Once there is none, the signal gets its former handler back; but in threaded
 * mode only by sslssterm(), and until then nothing else happens at such a signal. Returns 0. */
int sslssunreghdlr(SlosPayload* payload, int signal, ub4 id);

/* Sets the alarm of a SIGALRM handler, in place of any that it has; an interval of zero cancels.
 * It counts in 1/100 s. Unthreaded it unblocks SIGALRM, so a handler calls it last. Returns 0. */
int sslssalck(SlosPayload* payload, ub4 id, const SslssInterval* interval);

/* Unless `threaded` is 0, turns the layer threaded and starts the signal thread, which also puts
 * back, every `poll_milliseconds` (0: every 10), what a foreign sigaction() displaced. It handles
 * SIGSEGV, SIGBUS and SIGILL itself, so a host installs its own handlers for these before. `notify`
 * may be NULL, which answers "carry on". Returns 0 or -1. */
int sslssinit(ub4 threaded, SslssNotify notify, ub4 poll_milliseconds);

/* Stops the signal thread and turns the layer unthreaded; signals that have no handler left get
 * their former one back. A handler that a thread has left registered is then heard as long as the
 * one table has none for its signal. What came too late for that thread is served here, so `notify`
 * may be called. Returns 0 or -1, the latter whenever `notify` itself calls it. The child of a fork
 * has no signal thread, and can set no alarms, until it calls this or sslssinit(). */
int sslssterm(void);

/* Let the handlers of a signal run, or keep them all from it. SIGALRM is left alone. Return 1, or
 * 0 with the payload filled. */
int sslssenablesig(SlosPayload* payload, int signal);
int sslssdisablesig(SlosPayload* payload, int signal);

/* Threaded mode. sslssThreadalck() is what sslssalck() then does. sslssThreadKill() has the signal
 * thread send a signal to the thread of that number. A thread that registered handlers or set
 * alarms calls sslssThreadCleanup() before it ends. That removes them, but for those of faults;
 * also the alarm of a timer manager (timers.h) that the thread made, but not of one that it shared
 * with its maker. */
int sslssThreadalck(SlosPayload* payload, ub4 id, const SslssInterval* interval);
int sslssThreadKill(SlosPayload* payload, ub4 thread, int signal);
void sslssThreadCleanup(void);

/* The layer's own handlers: the one that it gives the system, that one's part for a thread's
 * alarms, and the signal thread's for a signal from the kernel. Where the host has put a handler
 * over the first one, threaded mode gives the system another that does the same. */
void sslsshandler(int signal, void* info, void* context);
void sslssThreadtehdlr(int signal, void* info, void* context);
void sslssHelperAsynchHdlr(void* signal_thread, int signal);

/* Install a handler with the system, around the layer, and return the former one. `flags` are
 * sa_flags; 0 means SA_SIGINFO | SA_RESTART. While the handler runs, only faults and requests to
 * terminate can interrupt it. The last two are older names, with flags of 0. */
SslssSystemHandler sslsigreghndlr(int signal, SslssSystemHandler handler, ub4 flags);
SslssSystemHandler sslsigprh(int signal, SslssSystemHandler handler, ub4 flags, ub4* former_flags);
SslssSystemHandler sslcsig(int signal, SslssSystemHandler handler);
SslssSystemHandler sslsigreghdlr(int signal, SslssSystemHandler handler);

/* The handler that the system has now. */
SslssSystemHandler sslsigprobe(int signal);

/* Installs the calling thread's alternate stack of `size` bytes, or removes it. Returns 0. The
 * payload's values are errno and the step (1 install, 2 query, 4 disable) or, when another stack is
 * installed than the one to remove, its base, its size and 3. */
int sslsigaltstack(SlosPayload* payload, void* base, size_t size, ub4 mode);

/* Ends the process by SIGABRT, whatever handles that signal. */
TESSEL_NORETURN void sslsscrash(void);

/* Whether a signal is synchronous: caused by the thread that receives it. */
boolean sslssisthrsig(int signal);
boolean sslssIsSynchSignal(int signal);

/* Blocks all other signals in the calling thread. */
void sslssBlockAsynchSignals(void);

/* Sets the precision field of the x87 control word. Returns 0. */
int sslsetprec(ub4 precision);

/* The layer's clock, in hundredths of a second since its first reading; it wraps. */
ub4 sslssgettime(void);

/* Sets the process's real-time timer to ring once; 0 stops it. Returns 0 or -1. */
int sslssarm(ub4 centiseconds);

/* Does nothing: a thread's alarms go with sslssThreadCleanup(). */
void sslss_thr_alarm_destroy(void);

/* An SSLSS_ENTRY_* function of the copy that serves the process, or NULL for another index. The
 * first name is weak, so it reaches the first loaded copy; the second is always this one. */
SslssFunction sslssGetMasterFunc(ub4 index);
SslssFunction sslssGetMasterFunc_zazevuv(ub4 index);
extern const SslssEntry sslssFuncPointers[SSLSS_ENTRY_COUNT];

/* A mutex that its holder may acquire again. Init and destroy return 0 or -1. A release by another
 * thread does nothing; cleanup is as many releases as the caller owes. */
int sslssrecursivemx_init(SslssRecursiveMutex* mutex);
void sslssrecursivemx_acquire(SslssRecursiveMutex* mutex);
void sslssrecursivemx_release(SslssRecursiveMutex* mutex);
void sslssrecursivemx_cleanup(SslssRecursiveMutex* mutex);
int sslssrecursivemx_destroy(SslssRecursiveMutex* mutex);

TESSEL_END_DECLS

#endif
