// The wait of a lock that has a mutex and condition variables inside. A thread may be ended there,
// or a signal handler jump out of it; the lock then goes on without that thread.
#pragma once

#include "platform/threads/deadline.h"
#include "platform/threads/jump_watch.h"

namespace tessel::platform {

// For the mutex of such a lock. It knows its holder.
inline constexpr pthread_mutex_t kLocksMutex = PTHREAD_ERRORCHECK_MUTEX_INITIALIZER_NP;

// Returns 0 or an error number; a null `deadline` has no end. Whoever leaves the wait early calls
// `withdraw`, with the mutex held, and must wake others there if its own wake-up may be lost.
template <typename Withdraw>
int wait_on(pthread_cond_t& condition, pthread_mutex_t& mutex, const timespec* deadline,
            Withdraw withdraw) {
  const auto wait = [&] {
    return deadline == nullptr
               ? pthread_cond_wait(&condition, &mutex)
               : pthread_cond_clockwait(&condition, &mutex, kDeadlineClock, deadline);
  };
  return watch_for_jumps(wait, [&] {
    pthread_mutex_lock(&mutex);  // the C library has mostly done so, and this changes nothing
    withdraw();
    pthread_mutex_unlock(&mutex);
  });
}

}  // namespace tessel::platform
