// A mutex beside the number of the thread that holds it: what every re-entrant lock is made of.
#pragma once

#include <atomic>

#include "platform/threads/guards.h"
#include "platform/threads/native_thread.h"

namespace tessel::platform {

// Returns whether it took the mutex. The owner is read without the lock: only a thread itself ever
// stores its own number there, so a stale value can never be mistaken for it.
template <typename Mutex>
bool acquire_unless_owner(Mutex& mutex, ThreadNumber& owner) {
  const ThreadNumber self = current_thread();
  if (std::atomic_ref(owner).load(std::memory_order_relaxed) == self) return false;
  acquire(mutex);
  std::atomic_ref(owner).store(self, std::memory_order_relaxed);
  return true;
}

template <typename Mutex>
void release_as_owner(Mutex& mutex, ThreadNumber& owner) {
  std::atomic_ref(owner).store(kNoThread, std::memory_order_relaxed);
  release(mutex);
}

}  // namespace tessel::platform
