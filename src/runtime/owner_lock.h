// A mutex that knows its holder, so that an operation may call others that lock it too. Only the
// outermost acquire takes it, and only that one's release gives it up.
//
//   OwnerMutex mutex;          // needs no set-up that could fail
//   OwnerLock lock(mutex);
#pragma once

#include <atomic>

#include "platform/threads/guards.h"
#include "platform/threads/native_thread.h"

namespace tessel::runtime {

// Returns whether it took the mutex. The owner is read without the lock: only a thread itself ever
// stores its own number there, so a stale value can never be mistaken for it.
template <typename Mutex>
bool acquire_unless_owner(Mutex& mutex, platform::ThreadNumber& owner) {
  const platform::ThreadNumber self = platform::current_thread();
  if (std::atomic_ref(owner).load(std::memory_order_relaxed) == self) return false;
  platform::acquire(mutex);
  std::atomic_ref(owner).store(self, std::memory_order_relaxed);
  return true;
}

template <typename Mutex>
void release_as_owner(Mutex& mutex, platform::ThreadNumber& owner) {
  std::atomic_ref(owner).store(platform::kNoThread, std::memory_order_relaxed);
  platform::release(mutex);
}

class OwnerMutex {
 public:
  bool acquire() { return acquire_unless_owner(mutex_, owner_); }
  void release() { release_as_owner(mutex_, owner_); }

 private:
  pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
  platform::ThreadNumber owner_ = platform::kNoThread;
};

class [[nodiscard]] OwnerLock {
 public:
  explicit OwnerLock(OwnerMutex& mutex, bool wanted = true)
      : mutex_(mutex), taken_(wanted && mutex.acquire()) {}
  OwnerLock(const OwnerLock&) = delete;
  OwnerLock& operator=(const OwnerLock&) = delete;
  ~OwnerLock() {
    if (taken_) mutex_.release();
  }

 private:
  OwnerMutex& mutex_;
  bool taken_;
};

}  // namespace tessel::runtime
