// Whose turn it is at a signal-driven pool. Holding the alarm's handler back keeps a run from
// starting, but does not wait for one that has started in another thread. Unlike a mutex, this may
// be taken in signal context.
#pragma once

#include <atomic>
#include <thread>

namespace tessel::timer {

class Turn {
 public:
  // Waits for other threads. False when the calling thread has it already.
  bool take() {
    const std::thread::id self = std::this_thread::get_id();
    for (std::thread::id found; !holder_.compare_exchange_strong(found, self); found = {}) {
      if (found == self) return false;
      std::this_thread::yield();
    }
    return true;
  }

  // Returns whether an alarm was left for the holder to act on.
  bool give_back() {
    holder_ = std::thread::id();
    return has_alarm_.exchange(false);
  }

  // For the handler. False when there is no holder, and so it must act itself.
  bool leave_alarm_to_holder() {
    has_alarm_ = true;
    return holder_.load() != std::thread::id() || !has_alarm_.exchange(false);
  }

 private:
  std::atomic<std::thread::id> holder_;
  std::atomic<bool> has_alarm_ = false;
};

}  // namespace tessel::timer
