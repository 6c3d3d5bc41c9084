// The time of day, as the process's time zone has it, and the clock of delays.
#pragma once

#include <sys/time.h>

#include <cstdint>
#include <ctime>

namespace tessel::platform {

struct LocalTime {
  std::tm fields;
  uint32_t microseconds;
};

inline bool read_clock(timeval& now) { return gettimeofday(&now, nullptr) == 0; }

// For delays, which must not change when someone sets the time of day.
inline bool read_steady_clock(timespec& now) { return clock_gettime(CLOCK_MONOTONIC, &now) == 0; }
// Hundredths of a second on that clock, which all threads share. False leaves errno.
bool read_centiseconds(int64_t& now);
// Such a reading as sltrgcs() gives it in the calling thread. Signal handlers may ask.
uint32_t on_thread_clock(int64_t reading);

// Both take seconds since 1970, and fail when the year does not fit.
bool to_local_time(std::time_t seconds, std::tm& fields);
inline bool to_utc(std::time_t seconds, std::tm& fields) {
  return gmtime_r(&seconds, &fields) != nullptr;
}

inline bool read_local_time(LocalTime& time) {
  timeval now;
  if (!read_clock(now)) return false;
  time.microseconds = static_cast<uint32_t>(now.tv_usec);
  return to_local_time(now.tv_sec, time.fields);
}

// Since 1970. After a failure errno says why.
inline bool read_milliseconds(uint64_t& milliseconds) {
  timeval now;
  if (gettimeofday(&now, nullptr) != 0) return false;
  milliseconds = static_cast<uint64_t>(now.tv_sec) * 1000 + now.tv_usec / 1000;
  return true;
}

}  // namespace tessel::platform
