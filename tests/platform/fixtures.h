#pragma once

#include <gmock/gmock.h>
#include <tesselcore/os_error.h>
#include <tesselcore/threads.h>

#include <chrono>
#include <string>
#include <thread>

namespace tessel::test {

// "-5 open failed at SlfFopen1"
inline std::string describe(const SlosError& error) {
  return std::to_string(error.code) + " " + error.call + " at " + error.location;
}

// Waits for another thread or a timer to make `condition` true; false after many seconds.
template <typename Condition>
[[nodiscard]] bool eventually(Condition condition) {
  for (int waited = 0; waited < 20'000; ++waited) {
    if (condition()) return true;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return false;
}

// A reference to the thread context.
class Context {
 public:
  Context() = default;
  Context(const Context&) = delete;
  Context& operator=(const Context&) = delete;
  ~Context() { sltster(context_); }

  operator sltsctx*() const { return context_; }

 private:
  sltsctx* context_ = sltsini();
};

// A thread id with its record.
struct ThreadId {
  static ub4 own_number() {
    ThreadId own;
    sltstgi(nullptr, &own.id);
    return own.record.number;
  }

  SltsThread record = {};
  sltstid id = &record;
};

}  // namespace tessel::test
