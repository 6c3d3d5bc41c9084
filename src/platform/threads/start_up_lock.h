// The lock of the first uses: starting the runtime, and registering packed files. Each of these may
// need the other, so they share one lock, which its holder may take again. There is none in run
// mode 2, where each thread has its own of both.
#pragma once

#include "platform/threads/ownership.h"

namespace tessel::platform {

class [[nodiscard]] StartUpLock {
 public:
  StartUpLock()
      : taken_(slts_runmode != SLTS_RUN_PER_THREAD && acquire_unless_owner(mutex_, owner_)) {}
  StartUpLock(const StartUpLock&) = delete;
  StartUpLock& operator=(const StartUpLock&) = delete;
  ~StartUpLock() {
    if (taken_) release_as_owner(mutex_, owner_);
  }

 private:
  static inline constinit pthread_mutex_t mutex_ = PTHREAD_MUTEX_INITIALIZER;
  static inline constinit ThreadNumber owner_ = kNoThread;

  NoCancellation no_cancellation_;
  bool taken_;
};

}  // namespace tessel::platform
