/* Locks for debugging: they know who holds and who awaits them, refuse misuse, and can be searched
 * for deadlocks.
 *
 * They are used as those of locks.h are, but an object made here must only be given to the calls
 * here, and its handle must not move: the handle's address is its name in reports. The context must
 * be live. Every call returns -1 for a handle without an object, and a call that must note a waiter
 * or an owner returns SLTS_NO_MEMORY when it cannot. Destroying an object that is held gives
 * SLTS_HELD, and one that is awaited SLTS_HAS_WAITERS. */
#ifndef TESSELCORE_CHECKED_LOCKS_H
#define TESSELCORE_CHECKED_LOCKS_H

#include <tesselcore/locks.h>

enum { SLTSK_MUTEX = 0, SLTSK_CONDITION = 1, SLTSK_SEMAPHORE = 2, SLTSK_READ_WRITE_LOCK = 3 };

typedef struct SltskCondition* sltskc;
typedef struct SltskSemaphore* sltsks;
typedef struct SltskReadWriteLock* sltskr;

TESSEL_BEGIN_DECLS

/* Mutexes. sltskmacq() and sltskmrel() have no result: they print a line on standard output, and do
 * nothing, for a caller that already holds the mutex or does not hold it. sltskmtacq() tries once
 * (-1 when another holds it). sltskmtimacq() fills `error` when it fails; it returns
 * SLTS_TIMED_OUT when the time passes. Both return SLTS_ALREADY_OWNER to the holder. */
int sltskminit(sltsctx* context, sltsmx* mutex);
void sltskmacq(sltsctx* context, sltsmx* mutex);
int sltskmtimacq(SlosError* error, sltsctx* context, sltsmx* mutex, ub8 milliseconds);
int sltskmtacq(sltsctx* context, sltsmx* mutex);
void sltskmrel(sltsctx* context, sltsmx* mutex);
int sltskmdes(sltsctx* context, sltsmx* mutex);

/* The process lock as a checked mutex: acquire, release, try. It does not exclude sltspla(). */
void sltskla(sltsctx* context);
void sltsklr(sltsctx* context);
int sltsklt(sltsctx* context);

/* Condition variables, which wait with a checked mutex. A thread whose signal handler jumps out of
 * the wait does not have the mutex. */
int sltskcinit(sltsctx* context, sltskc* condition);
int sltskcwait(sltsctx* context, sltskc* condition, sltsmx* mutex);
int sltskcsignal(sltsctx* context, sltskc* condition);
int sltskcbroadcast(sltsctx* context, sltskc* condition);
int sltskcdestroy(sltsctx* context, sltskc* condition);

/* Counting semaphores. */
int sltsksinit(sltsctx* context, sltsks* semaphore, ub4 count);
int sltskswait(sltsctx* context, sltsks* semaphore);
int sltskspost(sltsctx* context, sltsks* semaphore);
int sltsksdestroy(sltsctx* context, sltsks* semaphore);

/* Read-write locks; a waiting writer keeps new readers out. Taking one twice gives
 * SLTS_ALREADY_OWNER, and unlocking another thread's SLTS_NOT_OWNER. */
int sltskrinit(sltsctx* context, sltskr* lock);
int sltskrread(sltsctx* context, sltskr* lock);
int sltskrwrite(sltsctx* context, sltskr* lock);
int sltskrunlock(sltsctx* context, sltskr* lock);
int sltskrdestroy(sltsctx* context, sltskr* lock);

/* How many threads await the object whose handle is at `handle`; `kind` is its SLTSK_* kind. */
int sltskgwcount(const void* handle, ub4 kind);

/* Appends a list of the threads, the objects, and their owners and waiters to `report_file`, or to
 * standard output when that is NULL or cannot be opened. Returns SLTS_NOTHING_TO_REPORT when there
 * is no checked object but the process lock. */
int sltskretrievedata(sltsctx* context, const char* report_file);

/* Writes that report, then a "CYCLE:" block for each deadlock to `cycle_file`, which is chosen in
 * the same way. The two names are one function. */
int sltskdetection(sltsctx* context, const char* report_file, const char* cycle_file);
int sltskdldetect(sltsctx* context, const char* report_file, const char* cycle_file);

/* For programs that use the plain locks: these always return SLTS_NOTHING_TO_REPORT. */
int sltskgwcount_nodebug(void);
int sltskretrievedata_nodebug(void);
int sltskdetection_nodebug(void);

TESSEL_END_DECLS

#endif
