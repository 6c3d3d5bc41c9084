// The ends of timed waits.
#pragma once

#include <tesselcore/threads.h>

#include <cerrno>
#include <ctime>
#include <optional>

namespace tessel::platform {

// A moment on the real-time clock; nothing, with errno set, when the clock cannot be read.
inline std::optional<timespec> deadline_after(uint64_t milliseconds) {
  constexpr long kNanosecondsPerSecond = 1'000'000'000;
  timespec time;
  if (clock_gettime(CLOCK_REALTIME, &time) != 0) return std::nullopt;
  const long nanoseconds = time.tv_nsec + static_cast<long>(milliseconds % 1000) * 1'000'000;
  time.tv_sec += static_cast<time_t>(milliseconds / 1000) + nanoseconds / kNanosecondsPerSecond;
  time.tv_nsec = nanoseconds % kNanosecondsPerSecond;
  return time;
}

inline bool is_timeout(int error_number) {
  return error_number == ETIMEDOUT || error_number == ETIME;
}

}  // namespace tessel::platform
