// The per-thread clock, and the two sleeps.
#include <sched.h>
#include <sys/time.h>
#include <tesselcore/process.h>
#include <tesselcore/signals.h>

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <optional>

#include "platform/errors/payload.h"
#include "platform/threads/guards.h"

using namespace tessel::platform;

namespace {

constexpr long kMicrosecondsPerSecond = 1'000'000;

constinit thread_local std::optional<ub4> first_reading;

// Returns 0 or an error number. SIGALRM is blocked, so a short timer cannot ring before the wait.
int wait_for_timer(sb4 microseconds, sigset_t waiting_mask) {
  const itimerval timer = {
      .it_value = {microseconds / kMicrosecondsPerSecond, microseconds % kMicrosecondsPerSecond}};
  if (setitimer(ITIMER_REAL, &timer, nullptr) != 0) return errno;
  sigdelset(&waiting_mask, SIGALRM);
  sigsuspend(&waiting_mask);

  // When another signal ended the wait, ours must not reach the handler that is put back.
  constexpr itimerval kStopped = {};
  setitimer(ITIMER_REAL, &kStopped, nullptr);
  const sigset_t alarm = only_signal(SIGALRM);
  constexpr timespec kAtOnce = {};
  sigtimedwait(&alarm, nullptr, &kAtOnce);
  return 0;
}

}  // namespace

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
  const timespec request = {microseconds / kMicrosecondsPerSecond,
                            microseconds % kMicrosecondsPerSecond * 1000};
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
  if (microseconds == 0) return;
  const BlockedSignals blocked(only_signal(SIGALRM));
  struct sigaction former;
  if (sigaction(SIGALRM, nullptr, &former) != 0 ||
      sslsigreghndlr(SIGALRM, slsigclk, 0) == SIG_ERR) {
    return fill_payload(payload, {SLTR_CODE_NO_HANDLER, errno, {SIGALRM}});
  }
  if (const int failure = wait_for_timer(microseconds, blocked.former_mask())) {
    fill_payload(payload, {SLTR_CODE_NO_TIMER, failure});
  }
  sigaction(SIGALRM, &former, nullptr);
}
