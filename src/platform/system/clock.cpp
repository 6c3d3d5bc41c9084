// The per-thread clock, and the two sleeps.
#include "platform/system/clock.h"

#include <sched.h>
#include <sys/time.h>
#include <tesselcore/process.h>

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <optional>

#include "platform/errors/payload.h"

using namespace tessel::platform;

namespace {

constexpr long kMicrosecondsPerSecond = 1'000'000;

constinit thread_local std::optional<ub4> first_reading;

timespec interval_of(ub4 microseconds) {
  return {microseconds / kMicrosecondsPerSecond, microseconds % kMicrosecondsPerSecond * 1000};
}

}  // namespace

ub4 tessel::platform::thread_clock_origin() { return first_reading.value_or(0); }

ub4 sltrgcs(SlosPayload* payload) {
  timeval now;
  if (gettimeofday(&now, nullptr) != 0) {
    fill_payload(payload, {SLTR_CODE_NO_CLOCK, errno});
    return 0;
  }
  if (payload != nullptr) payload->code = 0;
  const auto reading = static_cast<ub4>(now.tv_sec * 100 + now.tv_usec / 10'000);
  if (!first_reading) first_reading = reading;
  return reading - *first_reading;
}

int sltrusleep(SlosPayload* payload, ub4 microseconds, ub4* slept) {
  const timespec request = interval_of(microseconds);
  timespec left = {};
  const bool yielded = microseconds == 0 && sched_yield() == 0;
  const int failure = yielded || nanosleep(&request, &left) == 0 ? 0 : errno;
  fill_payload(payload, {.os_error = failure});

  const int result = failure == EINTR ? 0 : failure;
  const long missed = left.tv_sec * kMicrosecondsPerSecond + left.tv_nsec / 1000;
  if (slept != nullptr) *slept = result != 0 ? 0 : std::max(microseconds - missed, 0L);
  return result;
}

void slsigclk(int) {}

void sslsleep(SlosPayload* payload, sb4 microseconds) {
  fill_payload(payload, {});
  if (microseconds < 0) return fill_payload(payload, {SLTR_CODE_NO_TIMER, EINVAL});
  timespec left = interval_of(microseconds);
  while (nanosleep(&left, &left) != 0 && errno == EINTR) continue;
}
