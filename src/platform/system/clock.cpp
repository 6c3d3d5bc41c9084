// The per-thread clock, and the two sleeps.
#include "platform/system/clock.h"

#include <pthread.h>
#include <sched.h>
#include <sys/single_threaded.h>
#include <sys/time.h>
#include <tesselcore/process.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <ctime>

#include "platform/errors/payload.h"
#include "platform/signals/system_action.h"

using namespace tessel::platform;

namespace {

constexpr long kMicrosecondsPerSecond = 1'000'000;

// A thread's first reading, with a bit that tells it from none. It is under a key because the first
// use of a thread-local variable may allocate, and a timer's callback gets a reading too.
constexpr uintptr_t kIsSet = uintptr_t{1} << 32;
constexpr uint64_t kNoKey = UINT64_MAX;
constinit std::atomic<uint64_t> first_reading_key = kNoKey;

// Not by pthread_once(), in which a signal handler would wait for the thread that it interrupts.
uint64_t make_first_reading_key() {
  pthread_key_t made;
  uint64_t known = kNoKey;
  if (pthread_key_create(&made, nullptr) != 0) return kNoKey;
  if (first_reading_key.compare_exchange_strong(known, made)) return made;
  pthread_key_delete(made);
  return known;
}

// Of the keys that a process makes, the system keeps the values of the first few in a thread's own
// record. To store one under a later key takes memory, and a signal handler may have interrupted
// the allocator.
bool may_store_under(uint64_t key) {
  constexpr uint64_t kKeysInThreadRecord = 32;
  return key < kKeysInThreadRecord || !may_be_in_handler();
}

// The origin for a handler that can store none.
ub4 shared_first_reading(ub4 reading) {
  static constinit std::atomic<uint64_t> first = 0;
  uint64_t known = 0;
  return first.compare_exchange_strong(known, kIsSet | reading) ? reading : static_cast<ub4>(known);
}

timespec interval_of(ub4 microseconds) {
  return {microseconds / kMicrosecondsPerSecond, microseconds % kMicrosecondsPerSecond * 1000};
}

// What tells one setting of the process's time zone from most others.
struct ZoneInForce {
  const char* names[2] = {tzname[0], tzname[1]};
  long offset = timezone;
  int has_summer_time = daylight;

  bool operator==(const ZoneInForce&) const = default;
};

}  // namespace

// The C library converts under a lock that all threads share, so each asks it once a second. One
// thread alone waits for nobody, and may go on to a zone with the same names at any time.
bool tessel::platform::to_local_time(std::time_t seconds, std::tm& fields) {
  struct Conversion {
    bool is_known = false;
    std::time_t seconds = 0;
    std::tm fields = {};
    ZoneInForce zone = {{nullptr, nullptr}, 0, 0};
  };
  static constinit thread_local Conversion last;

  const ZoneInForce zone;
  if (__libc_single_threaded == 0 && last.is_known && last.seconds == seconds &&
      last.zone == zone) {
    fields = last.fields;
    return true;
  }
  if (localtime_r(&seconds, &fields) == nullptr) return false;
  last = {zone == ZoneInForce(), seconds, fields, zone};
  return true;
}

bool tessel::platform::read_centiseconds(int64_t& now) {
  timespec time;
  if (!read_steady_clock(time)) return false;
  now = time.tv_sec * 100 + time.tv_nsec / 10'000'000;
  return true;
}

ub4 tessel::platform::on_thread_clock(int64_t moment) {
  const auto reading = static_cast<ub4>(moment);  // it wraps
  uint64_t key = first_reading_key;
  if (key == kNoKey) key = make_first_reading_key();
  if (key == kNoKey) return reading;
  const auto first = reinterpret_cast<uintptr_t>(pthread_getspecific(key));
  if (first != 0) return reading - static_cast<ub4>(first);
  if (!may_store_under(key)) return reading - shared_first_reading(reading);
  pthread_setspecific(key, reinterpret_cast<void*>(kIsSet | reading));
  return 0;
}

ub4 sltrgcs(SlosPayload* payload) {
  int64_t now;
  if (!read_centiseconds(now)) {
    fill_payload(payload, {SLTR_CODE_NO_CLOCK, errno});
    return 0;
  }
  if (payload != nullptr) payload->code = 0;
  return on_thread_clock(now);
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
