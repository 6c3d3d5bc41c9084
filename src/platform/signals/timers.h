// The process's alarms, soonest first, on its one interval timer.
//
// All of this is done under the layer's lock. Times are hundredths of a second.
#pragma once

#include "platform/signals/table.h"

namespace tessel::platform {

// An alarm that is this late has missed its signal, and is seen to by whoever sets the next.
inline constexpr Moment kOverdue = 300;

// The value of the SIGALRM that tells a thread of its alarms, or any thread of those without an
// owner. One may tell of several, and leave the next with nothing to tell; that is then not the
// former handler's either.
enum class Ring : int { kForOwner = 0x52494E47, kForAny };
sigval value_of(Ring ring);
bool is_ring(const void* info, Ring ring);

// What sslssgettime() tells, but this does not wrap: the longest alarm stays later than all others.
Moment read_layer_clock();

// 0 only for an interval of zero; nothing for one that is negative or beyond the clock's reach.
std::optional<ub4> centiseconds_in(const SslssInterval* interval);

struct TimerResult {
  ub4 failure;  // 0, or a payload code
  ub4 expiry;
};

// Sets the alarm of a SIGALRM handler, in place of any that it has; a `delay` of 0 only cancels.
TimerResult set_timer(ub4 id, ub4 delay, ThreadNumber owner, Progress& progress);

// Takes out the first alarm if it expired at `moment` or before.
Timer* take_timer_due_by(Moment moment, Progress& progress);

// Whether a SIGALRM that is pending may be for an alarm. This takes the lock itself.
bool has_unheard_alarm();

// Sets the interval timer for the first alarm, or stops it when there is none.
bool arm_for_first_timer();

// Has the interval timer ring soon for an alarm that is overdue, if there is one; not at once, as
// the caller may be the handler of another that was. False when the system refuses.
bool ring_for_overdue_alarm();

// For before SIGALRM is given back: an alarm that rang where it is blocked would end the process.
// It may have been cancelled since, or heard by other means.
void discard_unheard_signal();

// The system keeps one SIGALRM pending for the process. One that came from a process may so have
// stood for the timer's too, which then has to ring again.
void restart_silenced_timer();

void cancel_timers_of(ThreadNumber owner);

// For the end of threaded mode, in which an alarm rings for one thread: has those that are still
// ringing ring again, for any.
void ring_unheard_timers();

// For the child of a fork, which has no timer of the system's either.
void forget_timers();

Chain& timer_chain();

}  // namespace tessel::platform
