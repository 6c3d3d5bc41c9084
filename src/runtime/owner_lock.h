// A mutex that knows its holder, so that an operation may call others that lock it too. Only the
// outermost acquire takes it, and only that one's release gives it up.
//
//   OwnerMutex mutex;          // needs no set-up that could fail
//   OwnerLock lock(mutex);
#pragma once

#include "platform/threads/ownership.h"

namespace tessel::runtime {

using platform::acquire_unless_owner;
using platform::release_as_owner;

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

  // False when the thread held the mutex already.
  bool is_outermost() const { return taken_; }

 private:
  OwnerMutex& mutex_;
  bool taken_;
};

}  // namespace tessel::runtime
