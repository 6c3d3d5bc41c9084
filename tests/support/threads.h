#pragma once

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

}  // namespace tessel::test
