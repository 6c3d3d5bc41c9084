// Counts, for each thread, the faults that are being passed to a foreign handler one inside the
// other, so that a handler which keeps faulting ends the process before the stack runs out.
//
// It has no destructor, since that handler may jump away. A count that was left behind in this way
// is told from a real nesting by the stack: a nested dispatch lies deeper, and so does what it has
// interrupted.
#pragma once

#include <pthread.h>
#include <ucontext.h>

#include <algorithm>
#include <atomic>
#include <cstdint>

namespace tessel::platform {

class FaultNesting {
 public:
  // `frame` is the stack frame of the dispatch, and `context` the signal's, or null.
  static FaultNesting enter(const void* frame, const void* context) {
    Counter* counter = own_counter();
    if (counter == nullptr) return {nullptr, {}};
    const auto place = reinterpret_cast<uintptr_t>(frame);
    const uintptr_t highest = std::max(place, interrupted_place(context));
    const Level outer = highest < counter->level.frame ? counter->level : Level{};
    counter->level = {outer.depth + 1, place};
    return {counter, outer};
  }

  bool is_runaway() const { return outer_.depth >= kDeepest; }

  void leave() const {
    if (counter_ == nullptr) return;
    counter_->level = outer_;
    if (outer_.depth == 0) counter_->thread = kFree;
  }

 private:
  static constexpr int kDeepest = 10;
  static constexpr pthread_t kFree = 0;

  struct Level {
    int depth;
    uintptr_t frame;
  };

  struct Counter {
    std::atomic<pthread_t> thread;
    Level level;
  };

  static uintptr_t interrupted_place(const void* context) {
    if (context == nullptr) return 0;
    return static_cast<const ucontext_t*>(context)->uc_mcontext.gregs[REG_RSP];
  }

  FaultNesting(Counter* counter, Level outer) : counter_(counter), outer_(outer) {}

  // Not thread-local, as the first use of that in a thread may allocate. Null when all are taken;
  // the thread then goes uncounted.
  static Counter* own_counter() {
    static constinit Counter counters[64] = {};
    const pthread_t self = pthread_self();
    for (Counter& counter : counters) {
      if (counter.thread == self) return &counter;
    }
    for (Counter& counter : counters) {
      pthread_t expected = kFree;
      if (counter.thread.compare_exchange_strong(expected, self)) return &counter;
    }
    return nullptr;
  }

  Counter* counter_;
  Level outer_;
};

}  // namespace tessel::platform
