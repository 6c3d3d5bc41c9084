// The one lock of the shared language data, and the state that it guards.
//
//   const GlobalLock lock;
//   SharedList& shared = state_of_run_mode<SharedList>();
//
// There is no lock before lxzinit has made it, and none in run mode 2, where each thread has its
// own state.
#pragma once

#include <tesselcore/threads.h>

namespace tessel::locale {

// A thread that holds the lock may take it again.
class [[nodiscard]] GlobalLock {
 public:
  GlobalLock();
  ~GlobalLock();
  GlobalLock(const GlobalLock&) = delete;
  GlobalLock& operator=(const GlobalLock&) = delete;

 private:
  bool held_;
};

template <typename State>
State& state_of_run_mode() {
  static constinit State of_process{};
  static constinit thread_local State of_thread{};
  return slts_runmode == SLTS_RUN_PER_THREAD ? of_thread : of_process;
}

}  // namespace tessel::locale
