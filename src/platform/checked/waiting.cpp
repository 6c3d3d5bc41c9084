// Checked condition variables, semaphores and read-write locks.
#include <algorithm>

#include "platform/checked/mutex.h"
#include "platform/threads/guards.h"
#include "platform/threads/read_write_state.h"

using namespace tessel::platform;

// Each waiter draws a ticket before it releases its mutex, and wake-ups go to the tickets in turn.
// So none is lost, and none can be taken by a thread that begins to wait later.
struct SltskCondition : CheckedObject {
  pthread_cond_t called = PTHREAD_COND_INITIALIZER;
  // Never less than tickets_called; the difference is the number of tickets still to be called.
  uint64_t tickets_drawn = 0;
  uint64_t tickets_called = 0;
};

struct SltskSemaphore : CheckedObject {
  pthread_cond_t posted = PTHREAD_COND_INITIALIZER;
  ub4 count = 0;
};

struct SltskReadWriteLock : CheckedObject {
  ReadWriteState state;
};

namespace {

// With 5 tickets drawn and 3 called, a `most` of 1 calls ticket 4, and UINT64_MAX calls 4 and 5.
// With none outstanding nothing is added, so a signal is not stored for later waiters.
int wake(SltskCondition* condition, uint64_t most) {
  if (const int problem = check_usable(condition)) return problem;
  LockGuard lock(condition->guard);
  condition->tickets_called += std::min(most, condition->tickets_drawn - condition->tickets_called);
  // All threads share one condition variable, so a single signal might reach one whose turn has
  // not come. Each one compares its own ticket.
  return -pthread_cond_broadcast(&condition->called);
}

void await_call(SltskCondition& condition, uint64_t ticket) {
  LockGuard lock(condition.guard);
  // Ticket 4 may go once tickets_called is 4. A call made before the thread gets here is not lost,
  // as the counter keeps it.
  while (condition.tickets_called < ticket) {
    wait_on(condition.called, condition.guard, nullptr, [] {});
  }
}

enum class Access { kRead, kWrite };

int take(SltskReadWriteLock* lock, Access access) {
  if (const int problem = check_usable(lock)) return problem;
  const ThreadNumber self = current_thread();
  LockGuard guard(lock->guard);
  // Refuses a second read by the same thread too, not just a write.
  if (lock->owners.contains(self)) return SLTS_ALREADY_OWNER;
  // Allocated before the wait, so that the move to the owners cannot fail once access has been
  // granted.
  if (!lock->waiters.add(self)) return SLTS_NO_MEMORY;
  const auto withdraw = [&] { lock->waiters.remove(self); };
  if (access == Access::kRead) {
    lock->state.begin_reading(lock->guard, withdraw);
  } else {
    lock->state.begin_writing(lock->guard, withdraw);
  }
  // Several readers can be among the owners at once.
  lock->waiters.move_to(lock->owners, self);
  return 0;
}

// `kind` must match the handle, since it alone chooses the cast. A mutex handle is a structure
// with the pointer inside; the others are the pointer itself. An unknown kind gives null.
CheckedObject* object_of(const void* handle, ub4 kind) {
  if (handle == nullptr) return nullptr;
  switch (kind) {
    case SLTSK_MUTEX: return checked_mutex_of(*static_cast<const sltsmx*>(handle));
    case SLTSK_CONDITION: return *static_cast<const sltskc*>(handle);
    case SLTSK_SEMAPHORE: return *static_cast<const sltsks*>(handle);
    case SLTSK_READ_WRITE_LOCK: return *static_cast<const sltskr*>(handle);
    default: return nullptr;
  }
}

}  // namespace

int sltskcinit(sltsctx* context, sltskc* condition) {
  return make_checked(context, condition, SLTSK_CONDITION);
}

int sltskcwait(sltsctx* context, sltskc* handle, sltsmx* mutex) {
  if (const int problem = check_usable(*handle)) return problem;
  SltskCondition& condition = **handle;
  const ThreadNumber self = current_thread();
  uint64_t ticket;
  {
    LockGuard lock(condition.guard);
    if (!condition.waiters.add(self)) return SLTS_NO_MEMORY;
    // Drawn while the caller still holds its mutex. A thread that takes the mutex after the
    // release and then signals therefore finds this ticket outstanding.
    ticket = ++condition.tickets_drawn;
  }
  const auto wait = [&] {
    sltskmrel(context, mutex);
    await_call(condition, ticket);
    // The mutex is taken again before the wait ends, as callers of a condition wait expect.
    sltskmacq(context, mutex);
    return 0;
  };
  // Runs after the mutex has been regained, so until then withdraw refuses to give up the
  // condition, with SLTS_HAS_WAITERS.
  const auto leave = [&] {
    LockGuard lock(condition.guard);
    condition.waiters.remove(self);
  };
  // The ticket of a thread that leaves early would swallow a wake-up, or has, so all are called.
  const auto leave_early = [&] {
    // Other waiters may thus return without a signal meant for them, so callers must test their
    // own condition again. wake and leave each take the guard, which must not be held here.
    wake(&condition, UINT64_MAX);
    leave();
  };
  const int result = watch_for_jumps(wait, leave_early);
  leave();
  return result;
}

int sltskcsignal(sltsctx*, sltskc* condition) { return wake(*condition, 1); }
int sltskcbroadcast(sltsctx*, sltskc* condition) { return wake(*condition, UINT64_MAX); }
int sltskcdestroy(sltsctx*, sltskc* condition) { return destroy_checked(condition); }

int sltsksinit(sltsctx* context, sltsks* semaphore, ub4 count) {
  const int result = make_checked(context, semaphore, SLTSK_SEMAPHORE);
  // On failure the handle is null, so the count may be set only after the test.
  if (result == 0) (*semaphore)->count = count;
  return result;
}

int sltskswait(sltsctx*, sltsks* handle) {
  if (const int problem = check_usable(*handle)) return problem;
  SltskSemaphore& semaphore = **handle;
  const ThreadNumber self = current_thread();
  LockGuard lock(semaphore.guard);
  // The thread is listed even if the count lets it pass at once. It is never entered as an owner,
  // so a semaphore is not refused destruction as held.
  if (!semaphore.waiters.add(self)) return SLTS_NO_MEMORY;
  const auto withdraw = [&] {
    semaphore.waiters.remove(self);
    // The signal of a post may have gone to this thread, so it is passed on while there is
    // something to take.
    if (semaphore.count != 0) pthread_cond_signal(&semaphore.posted);
  };
  while (semaphore.count == 0) wait_on(semaphore.posted, semaphore.guard, nullptr, withdraw);
  semaphore.waiters.remove(self);
  // Cannot wrap below 0: the loop ended with a count other than 0, and the guard has been held
  // since.
  --semaphore.count;
  return 0;
}

int sltskspost(sltsctx*, sltsks* handle) {
  if (const int problem = check_usable(*handle)) return problem;
  SltskSemaphore& semaphore = **handle;
  LockGuard lock(semaphore.guard);
  // The count keeps a post that finds no waiter, and the next wait takes it without blocking.
  ++semaphore.count;
  return -pthread_cond_signal(&semaphore.posted);
}

int sltsksdestroy(sltsctx*, sltsks* semaphore) { return destroy_checked(semaphore); }

int sltskrinit(sltsctx* context, sltskr* lock) {
  return make_checked(context, lock, SLTSK_READ_WRITE_LOCK);
}

int sltskrread(sltsctx*, sltskr* lock) { return take(*lock, Access::kRead); }
int sltskrwrite(sltsctx*, sltskr* lock) { return take(*lock, Access::kWrite); }

int sltskrunlock(sltsctx*, sltskr* handle) {
  if (const int problem = check_usable(*handle)) return problem;
  SltskReadWriteLock& lock = **handle;
  const ThreadNumber self = current_thread();
  LockGuard guard(lock.guard);
  // Also keeps state.end from being called by a thread that has no access to give up.
  if (!lock.owners.contains(self)) return SLTS_NOT_OWNER;
  lock.owners.remove(self);
  // The same call ends reading and writing, so the owner need not say which access it had.
  lock.state.end();
  return 0;
}

int sltskrdestroy(sltsctx*, sltskr* lock) { return destroy_checked(lock); }

// The number holds for the moment the guard is held and may be out of date when the caller sees
// it.
int sltskgwcount(const void* handle, ub4 kind) {
  CheckedObject* object = object_of(handle, kind);
  if (object == nullptr) return SLTS_FAILED;
  LockGuard lock(object->guard);
  return object->waiters.size();
}
