// A benchmark is a pair: our operation and a peer's, on the same input in one process. Each
// program defines add_comparisons(); the shared main() prints one table row a pair.
//
//   void tessel::bench::add_comparisons() {
//     static const std::string text = ...;
//     compare("find a word", "memmem", /*target=*/1.5,
//             [] { return lstss(...); },
//             [] { return memmem(...); });
//   }
#pragma once

#include <benchmark/benchmark.h>

#include <functional>
#include <string>
#include <type_traits>

namespace tessel::bench {

void add_comparisons();

// A loop that does its work elsewhere, as in a child process, sets this counter to the nanoseconds
// of one step.
inline constexpr char kOwnTime[] = "own time";

using Loop = std::function<void(benchmark::State&)>;
void compare_loops(const std::string& operation, const std::string& peer_name, double target,
                   Loop ours, Loop peer);

// Repeats `step`, keeping its result from being optimised away.
template <typename Step>
Loop loop_over(Step step) {
  return [step](benchmark::State& state) mutable {
    for (auto iteration : state) {
      if constexpr (std::is_void_v<decltype(step())>) {
        step();
        benchmark::ClobberMemory();
      } else {
        benchmark::DoNotOptimize(step());
      }
    }
  };
}

// `target` is the largest ratio of our time to the peer's that meets the goal: 1 for "no slower",
// 0.5 for "twice as fast". The steps run after add_comparisons() has returned.
template <typename Ours, typename Peer>
void compare(const std::string& operation, const std::string& peer_name, double target, Ours ours,
             Peer peer) {
  compare_loops(operation, peer_name, target, loop_over(std::move(ours)),
                loop_over(std::move(peer)));
}

}  // namespace tessel::bench
