// The time of day, as the process's time zone has it.
#pragma once

#include <sys/time.h>

#include <cstdint>
#include <ctime>

namespace tessel::platform {

struct LocalTime {
  std::tm fields;
  uint32_t microseconds;
};

inline bool read_local_time(LocalTime& time) {
  timeval now;
  if (gettimeofday(&now, nullptr) != 0) return false;
  time.microseconds = static_cast<uint32_t>(now.tv_usec);
  return localtime_r(&now.tv_sec, &time.fields) != nullptr;
}

}  // namespace tessel::platform
