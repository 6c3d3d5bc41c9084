// The depth belongs to the holder. Others read only the owner, which is never their own number
// unless they wrote it. That is the system's number of the thread, since a signal handler may ask
// for it in a thread that is new to the library and has interrupted the allocator.
#include <tesselcore/os_calls.h>
#include <tesselcore/signals.h>
#include <unistd.h>

#include <atomic>

#include "platform/signals/table.h"

namespace {

constexpr ub4 kNobody = 0;

ub4 caller() { return static_cast<ub4>(gettid()); }

bool caller_holds(SslssRecursiveMutex& mutex) { return std::atomic_ref(mutex.owner) == caller(); }

void give_up(SslssRecursiveMutex& mutex) {
  mutex.depth = 0;
  std::atomic_ref(mutex.owner).store(kNobody);
  ssOswPthread_mutex_unlock(&mutex.mutex);
}

}  // namespace

void tessel::platform::release_own(SslssRecursiveMutex& mutex) {
  if (--mutex.depth == 0) give_up(mutex);
}

int sslssrecursivemx_init(SslssRecursiveMutex* mutex) {
  *mutex = {.context = sltsini(), .mutex = PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP};
  return mutex->context == nullptr ? -1 : 0;
}

void sslssrecursivemx_acquire(SslssRecursiveMutex* mutex) {
  const ub4 self = caller();
  if (std::atomic_ref(mutex->owner) != self) {
    ssOswPthread_mutex_lock(&mutex->mutex);
    std::atomic_ref(mutex->owner).store(self);
  }
  ++mutex->depth;
}

void sslssrecursivemx_release(SslssRecursiveMutex* mutex) {
  if (caller_holds(*mutex)) tessel::platform::release_own(*mutex);
}

void sslssrecursivemx_cleanup(SslssRecursiveMutex* mutex) {
  if (caller_holds(*mutex)) give_up(*mutex);
}

int sslssrecursivemx_destroy(SslssRecursiveMutex* mutex) {
  sslssrecursivemx_cleanup(mutex);
  const int result = sltster(mutex->context);
  mutex->context = nullptr;
  return result;
}
