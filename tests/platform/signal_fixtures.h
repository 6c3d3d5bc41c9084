#pragma once

#include <sys/mman.h>
#include <sys/time.h>
#include <tesselcore/signals.h>
#include <unistd.h>

#include <atomic>
#include <csignal>

#include "fixtures.h"
#include "support/fresh_process.h"

namespace tessel::test {

// The marks of the handlers that have run, in order. Handlers may add to it.
class Trail {
 public:
  void add(char mark) { marks_[count_++ % std::size(marks_)] = mark; }

  // Waits for so many marks, and takes all.
  std::string take(size_t awaited = 0) {
    const auto is_there = [&] { return awaited == 0 || marks_[awaited - 1] != '\0'; };
    EXPECT_TRUE(eventually(is_there));
    std::string text;
    for (size_t at = 0; at < count_; ++at) text += marks_[at].exchange('\0');
    count_ = 0;
    return text;
  }

 private:
  std::atomic<char> marks_[64] = {};
  std::atomic<size_t> count_ = 0;
};

inline Trail trail;
inline thread_local SlosPayload report;

inline void leave_mark(int, void* mark) {
  trail.add(static_cast<char>(reinterpret_cast<intptr_t>(mark)));
}

template <typename Function>
int add_handler(int signal, Function* function, intptr_t argument, ub4 flags = 0) {
  return sslssreghdlr(&report, signal, reinterpret_cast<SslssHandler>(function),
                      reinterpret_cast<void*>(argument), flags);
}

inline int add_marker(int signal, char mark, ub4 flags = 0) {
  return add_handler(signal, leave_mark, mark, flags);
}

inline int set_alarm(int id, sb4 milliseconds) {
  const SslssInterval interval = {milliseconds / 1000, milliseconds % 1000 * 1000};
  return sslssalck(&report, id, &interval);
}

// Whole seconds until the process's timer rings.
inline long seconds_on_timer() {
  itimerval timer;
  getitimer(ITIMER_REAL, &timer);
  return timer.it_value.tv_sec;
}

// Raises a signal as if the kernel had.
inline void raise_from_kernel(int signal) { sslsshandler(signal, nullptr, nullptr); }

inline void* make_page(int protection) {
  return mmap(nullptr, getpagesize(), protection, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
}

inline void fault(int = 0) { *static_cast<volatile char*>(make_page(PROT_NONE)) = 1; }

// Runs in a process of its own, which must end by SIGABRT.
#define EXPECT_CRASH(statement, output)           \
  GTEST_FLAG_SET(death_test_style, "threadsafe"); \
  EXPECT_EXIT(statement, testing::KilledBySignal(SIGABRT), output)

}  // namespace tessel::test
