// The turn-taking of a read-write lock in which writers go first. The plain and the checked lock
// each keep one, and call it with their own mutex held.
#pragma once

#include <pthread.h>

#include <cstdint>

namespace tessel::platform {

class ReadWriteState {
 public:
  ~ReadWriteState() {
    pthread_cond_destroy(&readers_turn_);
    pthread_cond_destroy(&writers_turn_);
  }

  void begin_reading(pthread_mutex_t& mutex) {
    while (writing_ || waiting_writers_ != 0) wait(readers_turn_, waiting_readers_, mutex);
    ++readers_;
  }

  void begin_writing(pthread_mutex_t& mutex) {
    // A newcomer queues behind a writer that has been woken but has not run yet.
    if (waiting_writers_ != 0) wait(writers_turn_, waiting_writers_, mutex);
    while (held()) wait(writers_turn_, waiting_writers_, mutex);
    writing_ = true;
  }

  // Lets one reader, or the writer, go. Returns false when nobody holds the lock.
  bool end() {
    if (!held()) return false;
    if (readers_ != 0) --readers_;
    writing_ = false;
    if (held()) return true;
    if (waiting_writers_ != 0) {
      pthread_cond_signal(&writers_turn_);
    } else if (waiting_readers_ != 0) {
      pthread_cond_broadcast(&readers_turn_);
    }
    return true;
  }

 private:
  bool held() const { return writing_ || readers_ != 0; }

  static void wait(pthread_cond_t& turn, uint32_t& waiting, pthread_mutex_t& mutex) {
    ++waiting;
    pthread_cond_wait(&turn, &mutex);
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
