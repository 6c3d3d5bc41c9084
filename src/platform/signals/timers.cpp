/*
 * Serves the alarms of all SIGALRM handlers from the one interval timer that a process has.
 * Running timers stand in a chain, soonest first, and the system's timer is armed for the head.
 * set_timer() puts a timer in or takes it out, and arms afresh when that touches the head;
 * take_timer_due_by() takes out a due one but arms nothing, which is left to its caller. Functions
 * that touch the chain without a LayerLock of their own count on the caller's.
 */
#include "platform/signals/timers.h"

#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <utility>

#include "platform/signals/system_action.h"
#include "platform/system/clock.h"

namespace tessel::platform {
namespace {

constexpr sb8 kMicrosecondsPerTick = 10'000;
constexpr sb8 kNanosecondsPerTick = 10'000'000;
constexpr sb8 kTicksPerSecond = 100;

constinit Chain timers;
constinit std::atomic<sb8> first_reading = 0;  // nanoseconds
constinit bool may_be_pending = false;         // a SIGALRM for them

Timer* first_timer() { return static_cast<Timer*>(timers.first()); }

template <typename Change>
void relink(Progress& progress, Change change) {
  progress.phase = Phase::kRelinkingTimers;
  change();
  progress.phase = Phase::kIdle;
}

// Goes in before the first timer that expires later, so equal expiries ring in the order they were
// set: a new 500 joins 500, 700 in the middle.
void queue(Timer& timer, Progress& progress) {
  Timer* later = timers.find<Timer>(progress, Phase::kWalkingTimers,
                                    [&](Timer& other) { return other.expiry > timer.expiry; });
  relink(progress, [&] { timers.insert_before(later, timer); });
}

// After a time-out of its own, a host may have restored the default action, by which the alarm
// would end it; or the dispatcher, but by signal(), without the information that tells the rings of
// threaded mode from other signals.
bool must_retake_signal() {
  if (is_dispatcher_in_place(SIGALRM)) return false;
  const SslssSystemHandler in_place = sslsigprobe(SIGALRM);
  // Any other handler in place, SIG_IGN included, is the host's choice and stays.
  return in_place == SIG_DFL || is_dispatcher(in_place);
}

// `wait` must be at least 1, since arming with 0 stops the system's timer. A disposition is left
// to act as it stands, so the dispatcher is not put back for it.
bool arm_for(const Timer& timer, Moment wait) {
  const bool is_meant_to_end = timer.handler->call.is_disposition();
  if (!is_meant_to_end && must_retake_signal()) retake_signal(SIGALRM);
  return sslssarm(static_cast<ub4>(wait)) == 0;
}

}  // namespace

sigval value_of(Ring ring) { return {.sival_int = static_cast<int>(ring)}; }

bool is_ring(const void* info, Ring ring) {
  const auto* signal = static_cast<const siginfo_t*>(info);
  return signal != nullptr && signal->si_code == SI_QUEUE && signal->si_pid == getpid() &&
         signal->si_value.sival_int == static_cast<int>(ring);
}

Moment read_layer_clock() {
  timespec time;
  if (!read_steady_clock(time)) return 0;
  const sb8 now = time.tv_sec * kTicksPerSecond * kNanosecondsPerTick + time.tv_nsec;
  sb8 first = 0;
  // The first reading becomes the clock's zero. A thread that loses the race gets the winner's
  // reading in `first` and counts from that: with a zero at 5 s, 7.345 s reads as 234.
  if (first_reading.compare_exchange_strong(first, now)) return 0;
  return (now - first) / kNanosecondsPerTick;
}

std::optional<ub4> centiseconds_in(const SslssInterval* interval) {
  if (interval == nullptr || interval->seconds < 0 || interval->microseconds < 0) {
    return std::nullopt;
  }
  const sb8 ticks =
      interval->seconds * kTicksPerSecond + interval->microseconds / kMicrosecondsPerTick;
  if (ticks > INT32_MAX) return std::nullopt;
  // Parts of a tick are dropped, 25,000 microseconds giving 2, but 5,000 give 1 and not 0, which
  // set_timer() would take as a cancellation.
  return ticks == 0 && interval->microseconds != 0 ? 1 : ticks;
}

TimerResult set_timer(ub4 id, ub4 delay, ThreadNumber owner, Progress& progress) {
  Handler* handler = process_slot(SIGALRM).handlers.find<Handler>(
      progress, Phase::kWalkingHandlers, [id](Handler& other) { return other.id == id; });
  // Cancelling for a handler that is gone counts as done; only setting an alarm needs one.
  if (handler == nullptr) return {delay == 0 ? 0 : ub4{SSLSS_NO_SUCH_HANDLER}};

  Timer& timer = *handler->timer;
  // Noted before the removal: taking out the head calls for arming too, even if the timer goes
  // back further down.
  const bool was_first = first_timer() == &timer;
  if (timers.find<Timer>(progress, Phase::kWalkingTimers,
                         [&](Timer& other) { return &other == &timer; })) {
    relink(progress, [&] { timers.remove(timer); });
  }
  handler->is_ringing = false;
  TimerResult result = {};
  if (delay != 0) {
    progress.phase = Phase::kServing;
    may_be_pending = true;
    timer.expiry = read_layer_clock() + delay;
    // Cut to 32 bits, as in sslssgettime(), so both wrap after some 497 days; the chain is ordered
    // by the full value.
    result.expiry = static_cast<ub4>(timer.expiry);
    timer.owner = handler->has_shared_alarm ? kNoThread : owner;
    queue(timer, progress);
  }
  // Otherwise the timer is left running: setting it afresh could put a ring off for ever.
  const bool first_has_changed = was_first || first_timer() == &timer;
  if (first_has_changed && !arm_for_first_timer()) result.failure = SSLSS_TIMER_FAILED;
  return result;
}

Timer* take_timer_due_by(Moment moment, Progress& progress) {
  bool is_due = false;
  // Accepts whichever timer comes first: if the head is not due, none behind it is. An empty chain
  // leaves `is_due` false.
  Timer* first = timers.find<Timer>(progress, Phase::kWalkingTimers, [&](Timer& timer) {
    is_due = timer.expiry <= moment;
    return true;
  });
  if (!is_due) return nullptr;
  relink(progress, [&] { timers.remove(*first); });
  return first;
}

bool has_unheard_alarm() {
  const LayerLock lock;
  const Timer* first = first_timer();
  if (first != nullptr && first->expiry <= read_layer_clock()) return true;
  const auto is_ringing = [](Handler& handler) { return handler.is_ringing; };
  return process_slot(SIGALRM).handlers.find<Handler>(is_ringing) != nullptr;
}

bool arm_for_first_timer() {
  const Timer* first = first_timer();
  if (first == nullptr) return sslssarm(0) == 0;
  // An overdue timer gives a wait of zero or less, -3 for one due at 500 when it is 503, and is
  // armed for 1 tick instead.
  return arm_for(*first, std::max<Moment>(first->expiry - read_layer_clock(), 1));
}

bool ring_for_overdue_alarm() {
  constexpr Moment kSoon = 10;
  const Timer* first = first_timer();
  if (first == nullptr || read_layer_clock() - first->expiry < kOverdue) return true;
  // Setting it afresh each time could put the ring off for ever.
  itimerval timer;
  const bool rings_soon = getitimer(ITIMER_REAL, &timer) == 0 && timerisset(&timer.it_value) &&
                          timer.it_value.tv_sec == 0 &&
                          timer.it_value.tv_usec <= kSoon * kMicrosecondsPerTick;
  return rings_soon || arm_for(*first, kSoon);
}

void discard_unheard_signal() {
  // Ignoring a signal makes the system drop a pending one, which could otherwise meet the host's
  // disposition, perhaps the default that ends the process.
  if (std::exchange(may_be_pending, false)) sslsigreghndlr(SIGALRM, SIG_IGN, 0);
}

void restart_silenced_timer() {
  const LayerLock lock;
  itimerval timer;
  const bool has_stopped = getitimer(ITIMER_REAL, &timer) == 0 && !timerisset(&timer.it_value);
  if (has_stopped && !timers.empty()) arm_for_first_timer();
}

void cancel_timers_of(ThreadNumber owner) {
  Progress progress;
  // Searches from the head each time, as set_timer() has just relinked the chain; its removal of
  // the timer is what ends the loop.
  while (Timer* timer = timers.find<Timer>([=](Timer& other) { return other.owner == owner; })) {
    set_timer(timer->handler->id, 0, owner, progress);
  }
  // Nor may one that has rung, but not been heard, ring elsewhere once the thread has ended.
  process_slot(SIGALRM).handlers.find<Handler>([=](Handler& handler) {
    if (handler.timer->owner == owner) handler.is_ringing = false;
    return false;
  });
}

void ring_unheard_timers() {
  const LayerLock lock;
  bool any_unheard = false;
  process_slot(SIGALRM).handlers.find<Handler>([&any_unheard](Handler& handler) {
    // A ringing timer is already off the chain, since set_timer() clears the flag before it queues
    // one, so none is queued twice here.
    if (!std::exchange(handler.is_ringing, false)) return false;
    // At once: their signal may be pending, and threaded mode come back before another.
    Progress progress;
    handler.timer->expiry = read_layer_clock();
    handler.timer->owner = kNoThread;
    queue(*handler.timer, progress);
    any_unheard = true;
    return false;
  });
  if (any_unheard) arm_for_first_timer();
}

// For the child of a fork, which inherits neither the interval timer nor pending signals, so there
// is nothing to disarm. The handlers stay registered.
void forget_timers() {
  timers.clear();
  process_slot(SIGALRM).handlers.find<Handler>([](Handler& handler) {
    handler.is_ringing = false;
    return false;
  });
}

Chain& timer_chain() { return timers; }

}  // namespace tessel::platform

using namespace tessel::platform;

ub4 sslssgettime() { return static_cast<ub4>(read_layer_clock()); }

int sslssarm(ub4 centiseconds) {
  // The interval part stays zero, so it rings once: 250 becomes 2 seconds and 500,000
  // microseconds.
  const itimerval timer = {.it_value = {centiseconds / kTicksPerSecond,
                                        centiseconds % kTicksPerSecond * kMicrosecondsPerTick}};
  return setitimer(ITIMER_REAL, &timer, nullptr);
}
