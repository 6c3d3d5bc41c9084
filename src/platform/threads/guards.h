// Locks, signal masks and the like that last for a scope.
//
//   constinit SltsFirstUseMutex table_mutex = {};
//   ...
//   LockGuard lock(table_mutex);
//
// Like every object with a destructor, a guard must not be live across a long jump.
#pragma once

#include <tesselcore/locks.h>

#include <csignal>

namespace tessel::platform {

inline void acquire(sltsmx& mutex) { sltsmna(nullptr, &mutex); }
inline void release(sltsmx& mutex) { sltsmnr(nullptr, &mutex); }
inline void acquire(SltsFirstUseMutex& mutex) { sltsima(&mutex); }
inline void release(SltsFirstUseMutex& mutex) { sltsimr(&mutex); }
inline void acquire(pthread_mutex_t& mutex) { pthread_mutex_lock(&mutex); }
inline void release(pthread_mutex_t& mutex) { pthread_mutex_unlock(&mutex); }

template <typename Mutex>
class [[nodiscard]] LockGuard {
 public:
  // Does nothing unless `wanted`, as for an object that one thread has to itself.
  explicit LockGuard(Mutex& mutex, bool wanted = true) : mutex_(wanted ? &mutex : nullptr) {
    if (mutex_ != nullptr) acquire(*mutex_);
  }
  LockGuard(const LockGuard&) = delete;
  LockGuard& operator=(const LockGuard&) = delete;
  ~LockGuard() {
    if (mutex_ != nullptr) release(*mutex_);
  }

 private:
  Mutex* mutex_;
};

// Puts off the cancellation of the calling thread. For system calls that are made under a lock: a
// thread that ended in one of them would leave the lock held for ever.
class [[nodiscard]] NoCancellation {
 public:
  NoCancellation() { pthread_setcancelstate(PTHREAD_CANCEL_DISABLE, &former_); }
  NoCancellation(const NoCancellation&) = delete;
  NoCancellation& operator=(const NoCancellation&) = delete;
  ~NoCancellation() { pthread_setcancelstate(former_, nullptr); }

 private:
  int former_;
};

inline sigset_t only_signal(int signal) {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, signal);
  return signals;
}

inline sigset_t all_signals() {
  sigset_t signals;
  sigfillset(&signals);
  return signals;
}

// Blocks signals in the calling thread, and puts the former mask back at the end.
class [[nodiscard]] BlockedSignals {
 public:
  explicit BlockedSignals(const sigset_t& signals) {
    pthread_sigmask(SIG_BLOCK, &signals, &former_);
  }
  BlockedSignals(const BlockedSignals&) = delete;
  BlockedSignals& operator=(const BlockedSignals&) = delete;
  ~BlockedSignals() { pthread_sigmask(SIG_SETMASK, &former_, nullptr); }

  const sigset_t& former_mask() const { return former_; }

 private:
  sigset_t former_;
};

}  // namespace tessel::platform
