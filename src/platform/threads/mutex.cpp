/*
 * Wraps pthread mutexes in two forms: records whose mutex is set up by the first attempt to lock
 * it, and handles whose mutex is allocated by an explicit call and freed by its counterpart. Plain
 * locks and unlocks return 0 or a negated error number, while the trying ones turn any failure
 * into SLTS_FAILED. A handle can also carry a callback, which a second set of lock and unlock
 * calls runs on top of the plain operations.
 */
#include <tesselcore/locks.h>

#include <atomic>

#include "base/owned_memory.h"
#include "platform/threads/deadline.h"
#include "platform/threads/deferral.h"
#include "platform/threads/guards.h"

namespace tessel::platform {
namespace {

constinit pthread_mutex_t first_use_lock = PTHREAD_MUTEX_INITIALIZER;

[[gnu::noinline]] void initialise_once(SltsFirstUseMutex& record) {
  // Declared before the guard, so it is destroyed after it: pending signals are raised only once
  // first_use_lock is free again.
  DeferredSignals deferred;
  LockGuard lock(first_use_lock);
  // Another thread may have set the record up while this one waited for the lock.
  if (record.initialised == 1) return;
  pthread_mutex_init(&record.mutex, nullptr);
  // Pairs with the acquire load in ready_mutex(): a thread that reads 1 also sees the finished
  // mutex.
  std::atomic_ref(record.initialised).store(1, std::memory_order_release);
}

pthread_mutex_t* ready_mutex(SltsFirstUseMutex& record) {
  if (std::atomic_ref(record.initialised).load(std::memory_order_acquire) != 1) {
    initialise_once(record);
  }
  return &record.mutex;
}

int try_lock(pthread_mutex_t* mutex) { return pthread_mutex_trylock(mutex) == 0 ? 0 : SLTS_FAILED; }

int run_callback(const sltsmx& record) {
  return record.callback == nullptr ? 0 : record.callback(record.callback_argument);
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

int sltsima(SltsFirstUseMutex* mutex) { return -pthread_mutex_lock(ready_mutex(*mutex)); }
int sltsimt(SltsFirstUseMutex* mutex) { return try_lock(ready_mutex(*mutex)); }
// Goes straight to the mutex, since the caller's own lock has already set it up.
int sltsimr(SltsFirstUseMutex* mutex) { return -pthread_mutex_unlock(&mutex->mutex); }

int sltsmdi(sltsctx*, sltsmx* mutex, SltsMutexCallback callback, void* argument) {
  *mutex = {callback, argument, nullptr};
  Owned<pthread_mutex_t> native = make_owned<pthread_mutex_t>();
  if (!native || pthread_mutex_init(native.get(), nullptr) != 0) return SLTS_FAILED;
  // Until here the handle holds null, so after a failed set-up sltsmxd() has nothing to do and
  // returns 0.
  mutex->mutex = native.release();
  return 0;
}

int sltsmxi(sltsctx* context, sltsmx* mutex) { return sltsmdi(context, mutex, nullptr, nullptr); }

int sltsmxd(sltsctx*, sltsmx* mutex) {
  if (mutex->mutex == nullptr) return 0;
  // Probes whether the mutex is held, without waiting. It is unlocked again at once, because
  // destroying a locked mutex is undefined.
  if (try_lock(mutex->mutex) != 0) return SLTS_HELD;
  pthread_mutex_unlock(mutex->mutex);
  if (pthread_mutex_destroy(mutex->mutex) != 0) return SLTS_FAILED;
  destroy(std::exchange(mutex->mutex, nullptr));
  return 0;
}

int sltsmna(sltsctx*, sltsmx* mutex) { return -pthread_mutex_lock(mutex->mutex); }
int sltsmnr(sltsctx*, sltsmx* mutex) { return -pthread_mutex_unlock(mutex->mutex); }
int sltsmnt(sltsctx*, sltsmx* mutex) { return try_lock(mutex->mutex); }

int sltsmnta(SlosError* error, sltsctx*, sltsmx* mutex, ub8 milliseconds) {
  const std::optional<timespec> deadline = deadline_after(milliseconds);
  if (!deadline) {
    slosFillErr(error, SLOS_THREAD_SERVICE, errno, "clock_gettime", "sltsmnta_1");
    slosOtherInfo(error, "Real Time Get failed");
    return SLTS_FAILED;
  }
  // Takes an absolute time on the clock that deadline_after() read, and returns its error instead
  // of setting errno.
  const int failure = pthread_mutex_clocklock(mutex->mutex, kDeadlineClock, &*deadline);
  if (failure == 0) return 0;
  slosFillErr(error, SLOS_THREAD_SERVICE, failure, "pthread_mutex_timedlock", "sltsmnta_2");
  slosOtherInfo(error, is_timeout(failure) ? "Lock Acquire Timed-out" : "Lock Acquire Failed");
  return is_timeout(failure) ? SLTS_TIMED_OUT : SLTS_FAILED;
}

int sltsmda(sltsctx* context, sltsmx* mutex) {
  const int result = sltsmna(context, mutex);
  // A non-zero result from the callback is passed on with the mutex still held.
  return result != 0 ? result : run_callback(*mutex);
}

int sltsmdr(sltsctx* context, sltsmx* mutex) {
  // Runs before the unlock, so the callback still has the mutex to itself.
  run_callback(*mutex);
  return sltsmnr(context, mutex);
}

int sltsmdt(sltsctx* context, sltsmx* mutex) {
  const int result = sltsmnt(context, mutex);
  if (result == 0) run_callback(*mutex);
  return result;
}

int sltsmdta(SlosError* error, sltsctx* context, sltsmx* mutex, ub8 milliseconds) {
  const int result = sltsmnta(error, context, mutex, milliseconds);
  run_callback(*mutex);
  return result;
}
