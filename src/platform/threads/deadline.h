// The ends of timed waits, on the steady clock: the wall clock may be set meanwhile.
#pragma once

#include <tesselcore/threads.h>

#include <cerrno>
#include <ctime>
#include <optional>

#include "platform/system/clock.h"

namespace tessel::platform {

inline constexpr clockid_t kDeadlineClock = CLOCK_MONOTONIC;

// Nothing, with errno set, when the clock cannot be read.
inline std::optional<timespec> deadline_after(uint64_t milliseconds) {
  constexpr long kNanosecondsPerSecond = 1'000'000'000;
  timespec time;
  if (!read_steady_clock(time)) return std::nullopt;
  const long nanoseconds = time.tv_nsec + static_cast<long>(milliseconds % 1000) * 1'000'000;
  time.tv_sec += static_cast<time_t>(milliseconds / 1000) + nanoseconds / kNanosecondsPerSecond;
  time.tv_nsec = nanoseconds % kNanosecondsPerSecond;
  return time;
}

inline bool is_timeout(int error_number) {
  return error_number == ETIMEDOUT || error_number == ETIME;
}

}  // namespace tessel::platform
