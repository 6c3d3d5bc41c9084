/* Mutexes, condition variables, semaphores and read-write locks.
 *
 *   sltsmx mutex;
 *   if (sltsmxi(context, &mutex) != 0) return;
 *   sltsmna(context, &mutex);
 *   ...
 *   sltsmnr(context, &mutex);
 *   sltsmxd(context, &mutex);
 *
 * The caller owns each handle; the object behind it lives from the init call to the destroy call.
 * No lock is recursive. The context is not read and may be NULL. Results are 0 or negative. */
#ifndef TESSELCORE_LOCKS_H
#define TESSELCORE_LOCKS_H

#include <pthread.h>
#include <tesselcore/os_error.h>
#include <tesselcore/threads.h>

typedef int (*SltsMutexCallback)(void* argument);

typedef struct sltsmx {
  SltsMutexCallback callback;
  void* callback_argument;
  pthread_mutex_t* mutex;
} sltsmx;
TESSEL_STATIC_ASSERT(sizeof(sltsmx) == 24);

/* A mutex that needs no set-up: all zero, it makes itself on first use and is never destroyed. */
typedef struct SltsFirstUseMutex {
  ub4 initialised;
  pthread_mutex_t mutex;
} SltsFirstUseMutex;

typedef struct SltsCondition* sltspc;
typedef struct SltsSemaphore* sltsps;
typedef struct SltsReadWriteLock* SltsPr;

TESSEL_BEGIN_DECLS

/* The process lock: acquire, release, try (-1 when it is held), each under two names. It exists
 * while someone holds a reference from sltsini(). */
int sltspla(sltsctx* context);
int sltsplr(sltsctx* context);
int sltsplt(sltsctx* context);
int sltsrsa(sltsctx* context);
int sltsrsr(sltsctx* context);
int sltsrst(sltsctx* context);

/* A first-use mutex: acquire, try (-1 when it is held), release. */
int sltsima(SltsFirstUseMutex* mutex);
int sltsimt(SltsFirstUseMutex* mutex);
int sltsimr(SltsFirstUseMutex* mutex);

/* Makes a mutex; -1 without memory. */
int sltsmxi(sltsctx* context, sltsmx* mutex);

/* Destroys a mutex, if the record holds one. A held mutex stays: SLTS_HELD. */
int sltsmxd(sltsctx* context, sltsmx* mutex);

/* Acquire, release, try (-1 when it is held). */
int sltsmna(sltsctx* context, sltsmx* mutex);
int sltsmnr(sltsctx* context, sltsmx* mutex);
int sltsmnt(sltsctx* context, sltsmx* mutex);

/* Acquires within a time. Returns SLTS_TIMED_OUT or -1, with `error` filled, when it cannot. */
int sltsmnta(SlosError* error, sltsctx* context, sltsmx* mutex, ub8 milliseconds);

/* The same with a callback, which may be NULL. It runs after sltsmda() has acquired, and gives its
 * result; before sltsmdr() releases; after sltsmdt() has succeeded; after every sltsmdta(). */
int sltsmdi(sltsctx* context, sltsmx* mutex, SltsMutexCallback callback, void* argument);
int sltsmda(sltsctx* context, sltsmx* mutex);
int sltsmdr(sltsctx* context, sltsmx* mutex);
int sltsmdt(sltsctx* context, sltsmx* mutex);
int sltsmdta(SlosError* error, sltsctx* context, sltsmx* mutex, ub8 milliseconds);

/* Condition variables. Failures are negated error numbers, -1 without memory, or SLTS_TIMED_OUT. A
 * wait releases `mutex` meanwhile, and may end without a signal. A thread whose signal handler ends
 * it there, or jumps out, has `mutex` again first. */
int sltspcinit(sltsctx* context, sltspc* condition);
int sltspcwait(sltsctx* context, sltspc* condition, sltsmx* mutex);
int sltspctimewait(sltsctx* context, sltspc* condition, sltsmx* mutex, ub4 milliseconds);
int sltspcsignal(sltsctx* context, sltspc* condition);
int sltspcbroadcast(sltsctx* context, sltspc* condition);
int sltspcdestroy(sltsctx* context, sltspc* condition);

/* Counting semaphores. Failures are negated error numbers, or -1 without memory. */
int sltspsinit(sltsctx* context, sltsps* semaphore, ub4 count);
int sltspswait(sltsctx* context, sltsps* semaphore);
int sltspspost(sltsctx* context, sltsps* semaphore);
int sltspsdestroy(sltsctx* context, sltsps* semaphore);

/* Read-write locks. A waiting writer keeps new readers out. SltsPrInit() returns -1 without memory,
 * SltsPrUnlock() SLTS_NOT_OWNER for a lock that nobody holds. */
int SltsPrInit(sltsctx* context, SltsPr* lock);
int SltsPrRead(sltsctx* context, SltsPr* lock);
int SltsPrWrite(sltsctx* context, SltsPr* lock);
int SltsPrUnlock(sltsctx* context, SltsPr* lock);
int SltsPrDestroy(sltsctx* context, SltsPr* lock);

TESSEL_END_DECLS

#endif
