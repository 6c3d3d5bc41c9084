// The depth belongs to the holder. Others read only the owner, which is never their own number
// unless they wrote it. That is the system's number of the thread, since a signal handler may ask
// for it in a thread that is new to the library and has interrupted the allocator.
#include <tesselcore/os_calls.h>
#include <tesselcore/signals.h>
#include <unistd.h>

#include <atomic>

namespace {

constexpr ub4 kNobody = 0;

ub4 caller() { return static_cast<ub4>(gettid()); }

bool caller_holds(SslssRecursiveMutex& mutex) { return std::atomic_ref(mutex.owner) == caller(); }

}  // namespace

int sslssrecursivemx_init(SslssRecursiveMutex* mutex) {
  *mutex = {.context = sltsini(), .mutex = PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP};
  return mutex->context == nullptr ? -1 : 0;
}

void sslssrecursivemx_acquire(SslssRecursiveMutex* mutex) {
  if (!caller_holds(*mutex)) {
    ssOswPthread_mutex_lock(&mutex->mutex);
    std::atomic_ref(mutex->owner).store(caller());
  }
  ++mutex->depth;
}

void sslssrecursivemx_release(SslssRecursiveMutex* mutex) {
  if (caller_holds(*mutex) && --mutex->depth == 0) sslssrecursivemx_cleanup(mutex);
}

void sslssrecursivemx_cleanup(SslssRecursiveMutex* mutex) {
  if (!caller_holds(*mutex)) return;
  mutex->depth = 0;
  std::atomic_ref(mutex->owner).store(kNobody);
  ssOswPthread_mutex_unlock(&mutex->mutex);
}

int sslssrecursivemx_destroy(SslssRecursiveMutex* mutex) {
  sslssrecursivemx_cleanup(mutex);
  const int result = sltster(mutex->context);
  mutex->context = nullptr;
  return result;
}
