// The lock under which the maths wrappers call the C library.
#pragma once

#include <tesselcore/locks.h>
#include <tesselcore/threads.h>

namespace tessel::platform {

// Holds a reference to the thread context, and its process lock.
class [[nodiscard]] ProcessLock {
 public:
  ProcessLock() : context_(sltsini()) {
    if (is_held()) sltspla(context_);
  }
  ProcessLock(const ProcessLock&) = delete;
  ProcessLock& operator=(const ProcessLock&) = delete;
  ~ProcessLock() {
    if (!is_held()) return;
    sltsplr(context_);
    sltster(context_);
  }

  // False when there is no thread context to be had.
  bool is_held() const { return context_ != nullptr; }

 private:
  sltsctx* context_;
};

}  // namespace tessel::platform
