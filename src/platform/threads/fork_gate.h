// Gives the child of a fork whole state, without a lock that the fork keeps. It goes on to wait for
// the allocator and for the locks of the host's own fork handlers, and whoever has one of those may
// want this.
//
//   void begin_fork() { acquire(mutex); gate.close(); release(mutex); }
//   void acquire_for_use() { acquire(mutex); gate.let_fork_pass([] { release(mutex); }, ...); }
#pragma once

#include <pthread.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <ctime>

namespace tessel::platform {

class ForkGate {
 public:
  void close() { forking_thread_ = pthread_self(); }
  void open() {
    pthread_t own = pthread_self();
    forking_thread_.compare_exchange_strong(own, kNone);
  }
  void open_in_child() { forking_thread_ = kNone; }  // whoever else was forking

  // For a thread that has just acquired the mutex: lets another's fork pass first.
  template <typename Release, typename Acquire>
  void let_fork_pass(Release release, Acquire acquire) {
    while (is_other_thread_forking()) {
      release();
      await_fork();
      acquire();
    }
  }

 private:
  static constexpr pthread_t kNone = 0;

  bool is_other_thread_forking() const {
    const pthread_t forking = forking_thread_;
    return forking != kNone && forking != pthread_self();
  }

  void await_fork() {
    constexpr int kLongestWait = 100;  // milliseconds
    constexpr timespec kMillisecond = {.tv_sec = 0, .tv_nsec = 1'000'000};
    for (int waits = 0; waits < kLongestWait; ++waits) {
      if (!is_other_thread_forking()) return;
      syscall(SYS_nanosleep, &kMillisecond,
              nullptr);  // no place to be cancelled, as nanosleep() is
    }
    forking_thread_ = kNone;  // it may be waiting for this thread, so let all others go on too
  }

  std::atomic<pthread_t> forking_thread_ = kNone;
};

}  // namespace tessel::platform
