#pragma once

#include <pthread.h>

#include <atomic>
#include <mutex>
#include <thread>
#include <type_traits>
#include <vector>

namespace tessel::test {

// Runs `work` in `count` threads at once, and waits for them. A `work` that takes an argument is
// given the number of its thread, from 0.
template <typename Work>
void in_threads(size_t count, Work work) {
  std::vector<std::jthread> threads;
  for (size_t number = 0; number < count; ++number) {
    if constexpr (std::is_invocable_v<Work, size_t>) {
      threads.emplace_back(work, number);
    } else {
      threads.emplace_back(work);
    }
  }
}

// A lock of the host's that its fork handlers take, and whether a fork has come to it. The handlers
// stay for good, so this is for tests in a process of their own; before the library has any, so
// that a fork asks for the host's lock with the library's held.
struct HostsForkLock {
  static inline std::mutex mutex;
  static inline std::atomic<bool> is_wanted = false;

  static void install() {
    const auto take = [] {
      is_wanted = true;
      mutex.lock();
    };
    const auto give = [] { mutex.unlock(); };
    pthread_atfork(take, give, give);
  }
};

}  // namespace tessel::test
