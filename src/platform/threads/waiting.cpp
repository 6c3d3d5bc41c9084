// Condition variables and semaphores.
#include <semaphore.h>
#include <tesselcore/locks.h>

#include "base/owned_memory.h"
#include "platform/threads/deadline.h"

struct SltsCondition {
  pthread_cond_t native;
};

struct SltsSemaphore {
  sem_t native;
};

using namespace tessel;
using namespace tessel::platform;

namespace {

// The semaphore calls leave their error number in errno.
int negated_errno(int result) { return result == 0 ? 0 : -errno; }

}  // namespace

int sltspcinit(sltsctx*, sltspc* condition) {
  *condition = nullptr;
  // Owned until the system call has succeeded. On a failure the memory is given back and the
  // caller's condition stays null.
  Owned<SltsCondition> made = make_owned<SltsCondition>();
  if (!made) return SLTS_FAILED;
  int failure;
  do {
    failure = pthread_cond_init(&made->native, nullptr);
  } while (failure == EINTR);
  if (failure == 0) *condition = made.release();
  return -failure;
}

int sltspcwait(sltsctx*, sltspc* condition, sltsmx* mutex) {
  // The caller must hold the mutex, and holds it again on return. A wait can end without a signal,
  // so what is waited for has to be tested in a loop.
  return -pthread_cond_wait(&(*condition)->native, mutex->mutex);
}

int sltspctimewait(sltsctx*, sltspc* condition, sltsmx* mutex, ub4 milliseconds) {
  // The wait takes a point in time, not a span, and measures it by the clock named in the call.
  const std::optional<timespec> deadline = deadline_after(milliseconds);
  if (!deadline) return SLTS_FAILED;
  const int failure =
      pthread_cond_clockwait(&(*condition)->native, mutex->mutex, kDeadlineClock, &*deadline);
  return is_timeout(failure) ? SLTS_TIMED_OUT : -failure;
}

int sltspcsignal(sltsctx*, sltspc* condition) {
  return -pthread_cond_signal(&(*condition)->native);
}

int sltspcbroadcast(sltsctx*, sltspc* condition) {
  return -pthread_cond_broadcast(&(*condition)->native);
}

int sltspcdestroy(sltsctx*, sltspc* condition) {
  // The caller's pointer is cleared first, while `ended` keeps the memory until after the native
  // destroy. A null condition gives 0. No thread may still be waiting on it.
  const Owned<SltsCondition> ended(std::exchange(*condition, nullptr));
  return ended ? -pthread_cond_destroy(&ended->native) : 0;
}

int sltspsinit(sltsctx*, sltsps* semaphore, ub4 count) {
  *semaphore = nullptr;
  Owned<SltsSemaphore> made = make_owned<SltsSemaphore>();
  if (!made) return SLTS_FAILED;
  // Shared among the threads of this process only. A count above the system's limit fails with
  // -EINVAL, and the semaphore stays null.
  const int result = negated_errno(sem_init(&made->native, /*pshared=*/0, count));
  if (result == 0) *semaphore = made.release();
  return result;
}

int sltspswait(sltsctx*, sltsps* semaphore) {
  // A signal's handler can cut the wait short; the result is then -EINTR and nothing has been
  // taken from the count.
  return negated_errno(sem_wait(&(*semaphore)->native));
}

int sltspspost(sltsctx*, sltsps* semaphore) {
  return negated_errno(sem_post(&(*semaphore)->native));
}

int sltspsdestroy(sltsctx*, sltsps* semaphore) {
  const Owned<SltsSemaphore> ended(std::exchange(*semaphore, nullptr));
  // The result is worked out before `ended` frees the memory, so errno is still that of
  // sem_destroy().
  return ended ? negated_errno(sem_destroy(&ended->native)) : 0;
}
