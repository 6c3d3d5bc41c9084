/*
 * Implements mutexes that know which thread holds them, so that acquiring twice or releasing
 * without holding is reported. The state is the pair of lists in the checked object, changed under
 * its guard: a thread in `take` enters the waiters, moves to the owners once there is none, and a
 * release removes it and signals. The calls without a result print their problems, the timed one
 * also fills in the error structure, and the rest just return a code.
 */
#include "platform/checked/mutex.h"

#include <cstdio>

#include "platform/threads/deadline.h"
#include "platform/threads/guards.h"

namespace tessel::platform {
namespace {

void print_unusable(int code) {
  std::printf("Error: Access object that's not initialized: %d\n", code);
}

void print_internal_error(int code) { std::printf("Internal Error: %d\n", code); }

// Waits for the mutex, until `deadline` if there is one. Returns 0, a negative result of the thread
// layer, or the error number of the wait.
int take(CheckedMutex& mutex, const timespec* deadline) {
  const ThreadNumber self = current_thread();
  LockGuard lock(mutex.guard);
  // Without this test, a thread that holds the mutex would wait for itself.
  if (mutex.owners.contains(self)) return SLTS_ALREADY_OWNER;
  // The entry is allocated before the wait, even if the mutex is free, so that nothing can fail
  // for lack of memory once the mutex is available.
  if (!mutex.waiters.add(self)) return SLTS_NO_MEMORY;
  // A thread that gives up its wait may have used up the signal of a release, so it signals again
  // for another waiter.
  const auto withdraw = [&] {
    mutex.waiters.remove(self);
    pthread_cond_signal(&mutex.released);
  };
  int failure = 0;
  // A wake-up is no promise: another thread may have taken the mutex first, so the owners are
  // looked at again.
  while (!mutex.owners.empty() && failure == 0) {
    failure = wait_on(mutex.released, mutex.guard, deadline, withdraw);
  }
  // The owners decide, not `failure`: if the mutex became free just as the deadline passed, the
  // thread still gets it and 0 is returned.
  if (!mutex.owners.empty()) {
    mutex.waiters.remove(self);
    return failure;
  }
  mutex.waiters.move_to(mutex.owners, self);
  return 0;
}

int refuse(SlosError* error, int result, const char* location, const char* reason) {
  slosFillInt(error, location);
  slosOtherInfo(error, reason);
  return result;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

int sltskminit(sltsctx* context, sltsmx* handle) {
  *handle = {};
  Owned<CheckedMutex> mutex = make_owned<CheckedMutex>();
  const int result = enrol(context, mutex.get(), SLTSK_MUTEX, handle);
  // Ownership passes to the handle only on success. Otherwise `mutex` frees the object on return
  // and the handle stays empty.
  if (result == 0) handle->mutex = &mutex.release()->plain_face;
  return result;
}

void sltskmacq(sltsctx*, sltsmx* handle) {
  CheckedMutex* mutex = checked_mutex_of(*handle);
  if (const int problem = check_usable(mutex)) return print_unusable(problem);
  const int result = take(*mutex, nullptr);
  if (result == SLTS_ALREADY_OWNER) {
    std::printf("Error: Thread is acquiring object it holds: %d\n", result);
  } else if (result != 0) {
    print_internal_error(result);
  }
}

int sltskmtimacq(SlosError* error, sltsctx*, sltsmx* handle, ub8 milliseconds) {
  CheckedMutex* mutex = checked_mutex_of(*handle);
  if (mutex == nullptr) return refuse(error, SLTS_FAILED, "sltskmtima1", "Null mutex");
  if (const int problem = check_usable(mutex)) {
    return refuse(error, problem, "sltskmtima2", "Uninitialized mutex");
  }
  // The deadline is fixed once, so wake-ups that find the mutex taken do not lengthen the wait.
  const std::optional<timespec> deadline = deadline_after(milliseconds);
  if (!deadline) {
    slosFillErr(error, SLOS_THREAD_SERVICE, errno, "clock_gettime", "sltskmtima4");
    slosOtherInfo(error, "Real Time Get failed");
    print_internal_error(SLTS_FAILED);
    return SLTS_FAILED;
  }
  const int result = take(*mutex, &*deadline);
  switch (result) {
    case 0: return 0;
    case SLTS_ALREADY_OWNER: return refuse(error, result, "sltskmtima3", "Mutex already acquired");
    case SLTS_NO_MEMORY:
      print_internal_error(result);
      return refuse(error, result, "sltskmtima5", "Add to waiter list failed");
    // What remains is the error number of the wait. It goes into the error structure as it is,
    // while the caller gets one of two codes.
    default:
      slosFillErr(error, SLOS_THREAD_SERVICE, result, "pthread_cond_timedwait", "sltskmtima7");
      slosOtherInfo(error,
                    is_timeout(result) ? "Conditional Wait Timed-out" : "Conditional Wait Failed");
      return is_timeout(result) ? SLTS_TIMED_OUT : SLTS_FAILED;
  }
}

// Does not wait for an owner: SLTS_FAILED means that another thread holds the mutex. As the thread
// skips the waiters, its entry is allocated here and can fail.
int sltskmtacq(sltsctx*, sltsmx* handle) {
  CheckedMutex* mutex = checked_mutex_of(*handle);
  if (const int problem = check_usable(mutex)) return problem;
  const ThreadNumber self = current_thread();
  LockGuard lock(mutex->guard);
  if (mutex->owners.contains(self)) return SLTS_ALREADY_OWNER;
  if (!mutex->owners.empty()) return SLTS_FAILED;
  return mutex->owners.add(self) ? 0 : SLTS_NO_MEMORY;
}

void sltskmrel(sltsctx*, sltsmx* handle) {
  CheckedMutex* mutex = checked_mutex_of(*handle);
  if (const int problem = check_usable(mutex)) return print_unusable(problem);
  const ThreadNumber self = current_thread();
  {
    LockGuard lock(mutex->guard);
    if (mutex->owners.contains(self)) {
      mutex->owners.remove(self);
      // One waiter is enough, as only one can become the owner.
      pthread_cond_signal(&mutex->released);
      return;
    }
  }
  std::printf("Error: Thread is releasing object it doesn't hold: %d\n", SLTS_NOT_OWNER);
}

int sltskmdes(sltsctx*, sltsmx* handle) {
  const int result = withdraw(checked_mutex_of(*handle));
  if (result != 0) return result;
  destroy(checked_mutex_of(*handle));
  // With the handle null, a second call returns SLTS_FAILED from check_usable.
  handle->mutex = nullptr;
  return 0;
}
