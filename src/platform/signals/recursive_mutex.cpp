// The depth belongs to the holder. Others read only the owner, which is never their own number
// unless they wrote it.
#include <tesselcore/os_calls.h>
#include <tesselcore/signals.h>

#include <atomic>

#include "platform/threads/native_thread.h"

using namespace tessel::platform;

namespace {

bool caller_holds(SslssRecursiveMutex& mutex) {
  return std::atomic_ref(mutex.owner) == current_thread();
}

}  // namespace

int sslssrecursivemx_init(SslssRecursiveMutex* mutex) {
  *mutex = {.context = sltsini(), .mutex = PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP};
  return mutex->context == nullptr ? -1 : 0;
}

void sslssrecursivemx_acquire(SslssRecursiveMutex* mutex) {
  if (!caller_holds(*mutex)) {
    ssOswPthread_mutex_lock(&mutex->mutex);
    std::atomic_ref(mutex->owner).store(current_thread());
  }
  ++mutex->depth;
}

void sslssrecursivemx_release(SslssRecursiveMutex* mutex) {
  if (caller_holds(*mutex) && --mutex->depth == 0) sslssrecursivemx_cleanup(mutex);
}

void sslssrecursivemx_cleanup(SslssRecursiveMutex* mutex) {
  if (!caller_holds(*mutex)) return;
  mutex->depth = 0;
  std::atomic_ref(mutex->owner).store(kNoThread);
  ssOswPthread_mutex_unlock(&mutex->mutex);
}

int sslssrecursivemx_destroy(SslssRecursiveMutex* mutex) {
  sslssrecursivemx_cleanup(mutex);
  const int result = sltster(mutex->context);
  mutex->context = nullptr;
  return result;
}
