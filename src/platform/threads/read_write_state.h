// The turn-taking of a read-write lock in which writers go first. The plain and the checked lock
// each keep one, and call it with their own mutex held.
#pragma once

#include <cstdint>

#include "platform/threads/condition_wait.h"

namespace tessel::platform {

class ReadWriteState {
 public:
  ~ReadWriteState() {
    pthread_cond_destroy(&readers_turn_);
    pthread_cond_destroy(&writers_turn_);
  }

  // These call `withdraw` for a thread that leaves the wait early.
  template <typename Withdraw>
  void begin_reading(pthread_mutex_t& mutex, Withdraw withdraw) {
    while (writing_ || waiting_writers_ != 0) {
      wait(readers_turn_, waiting_readers_, mutex, withdraw);
    }
    ++readers_;
  }
  template <typename Withdraw>
  void begin_writing(pthread_mutex_t& mutex, Withdraw withdraw) {
    // A newcomer queues behind a writer that has been woken but has not run yet.
    if (waiting_writers_ != 0) wait(writers_turn_, waiting_writers_, mutex, withdraw);
    while (held()) wait(writers_turn_, waiting_writers_, mutex, withdraw);
    writing_ = true;
  }

  // Lets one reader, or the writer, go. Returns false when nobody holds the lock.
  bool end() {
    if (!held()) return false;
    if (readers_ != 0) --readers_;
    writing_ = false;
    wake_next();
    return true;
  }

 private:
  bool held() const { return writing_ || readers_ != 0; }

  void wake_next() {
    if (waiting_writers_ != 0) {
      if (!held()) pthread_cond_signal(&writers_turn_);
    } else if (waiting_readers_ != 0 && !writing_) {
      pthread_cond_broadcast(&readers_turn_);
    }
  }

  template <typename Withdraw>
  void wait(pthread_cond_t& turn, uint32_t& waiting, pthread_mutex_t& mutex, Withdraw withdraw) {
    ++waiting;
    wait_on(turn, mutex, nullptr, [&] {
      --waiting;
      wake_next();
      withdraw();
    });
    --waiting;
  }

  uint32_t readers_ = 0;
  uint32_t waiting_readers_ = 0;
  uint32_t waiting_writers_ = 0;
  bool writing_ = false;
  pthread_cond_t readers_turn_ = PTHREAD_COND_INITIALIZER;
  pthread_cond_t writers_turn_ = PTHREAD_COND_INITIALIZER;
};

}  // namespace tessel::platform
