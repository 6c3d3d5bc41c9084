// Setting an alarm: in place when unthreaded, and otherwise through the signal thread. Neither
// takes memory, so that a handler may do it.
#include "platform/signals/operations.h"
#include "platform/signals/requests.h"
#include "platform/signals/signal_thread.h"
#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

TimerResult set_timer_under_lock(ub4 id, ub4 delay, ThreadNumber owner) {
  Progress progress;
  const LayerLock lock;
  return set_timer(id, delay, owner, progress);
}

std::optional<HandlerCall> take_overdue_alarm() {
  Progress progress;
  LayerLock lock;
  const Timer* timer = take_timer_due_by(read_layer_clock() - kOverdue, progress);
  if (timer == nullptr) return std::nullopt;
  arm_for_first_timer();
  return timer->handler->call;
}

// Calls no handler, so an alarm that is overdue has to ring again. Its ring has been lost, and the
// timer stopped for all.
ub4 set_in_place(ub4 id, ub4 delay, ThreadNumber owner) {
  const LayerLock lock;
  const ub4 failure = set_timer_under_lock(id, delay, owner).failure;
  if (failure != 0 || delay == 0) return failure;
  return ring_for_overdue_alarm() ? 0 : ub4{SSLSS_TIMER_FAILED};
}

// Returns 0 or a payload code. A handler may not wait for the signal thread: it may have
// interrupted the allocator, for which that thread may be waiting.
ub4 set_through_signal_thread(ub4 id, ub4 delay, ThreadNumber owner, bool may_wait) {
  Pipe replies;
  if (request_pipe().is_inherited()) return SSLSS_TIMER_FAILED;
  // The signal thread cannot wait for itself; nor is it one for an alarm to ring in.
  if (is_signal_thread()) return set_in_place(id, delay, kNoThread);
  // The alarms must go on though no descriptor is free.
  if (!may_wait || !replies.open()) return set_in_place(id, delay, owner);
  Request request = {
      .type = RequestType::kAlarm, .thread = owner, .handler_id = id, .delay = delay};
  if (ask_signal_thread(replies, request)) return request.failure;
  // Threaded mode may have ended meanwhile.
  return is_threaded() ? ub4{SSLSS_TIMER_FAILED} : set_in_place(id, delay, kNoThread);
}

int set_threaded_alarm(SlosPayload* payload, ub4 id, const SslssInterval* interval) {
  clear_code(payload);
  const std::optional<ub4> delay = centiseconds_in(interval);
  if (!delay) return refuse(payload, SSLSS_TIMER_FAILED);

  // To number a thread that is new to the library takes memory.
  const bool in_handler = may_be_in_handler();
  const ThreadNumber owner = in_handler ? known_thread() : current_thread();
  // A handler that jumped out of the wait would leave its pipe open.
  const BlockedSignals blocked(deferrable_signals());
  const ub4 failure = set_through_signal_thread(id, *delay, owner, !in_handler);
  return failure == 0 ? 0 : refuse(payload, failure);
}

}  // namespace

int set_alarm(SlosPayload* payload, ub4 id, const SslssInterval* interval) {
  if (is_threaded()) return set_threaded_alarm(payload, id, interval);
  clear_code(payload);
  const std::optional<ub4> delay = centiseconds_in(interval);
  if (!delay) return refuse(payload, SSLSS_TIMER_FAILED);

  const sigset_t alarm = only_signal(SIGALRM);
  sigset_t callers_mask;
  pthread_sigmask(SIG_BLOCK, &alarm, &callers_mask);
  // An alarm that is overdue is called at once. But the handlers come here with SIGALRM blocked,
  // and to call the next from inside each would use up the stack.
  const bool may_call = sigismember(&callers_mask, SIGALRM) == 0;
  const ub4 failure = may_call ? set_timer_under_lock(id, *delay, kNoThread).failure
                               : set_in_place(id, *delay, kNoThread);
  // Only now, as their handlers may jump away.
  while (const auto overdue = may_call && *delay != 0 ? take_overdue_alarm() : std::nullopt) {
    (*overdue)(SIGALRM, nullptr, nullptr);
  }
  unblock_signal(SIGALRM);
  return failure == 0 ? 0 : refuse(payload, failure);
}

}  // namespace tessel::platform

using namespace tessel::platform;

int sslssThreadalck(SlosPayload* payload, ub4 id, const SslssInterval* interval) {
  return is_threaded() ? set_threaded_alarm(payload, id, interval)
                       : refuse(payload, SSLSS_TIMER_FAILED);
}
