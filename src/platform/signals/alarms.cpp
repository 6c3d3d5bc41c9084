// Setting an alarm: in place when unthreaded, and otherwise through the signal thread.
#include "base/owned_memory.h"
#include "platform/signals/operations.h"
#include "platform/signals/requests.h"
#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

TimerResult set_timer_under_lock(ub4 id, ub4 delay) {
  const ThreadNumber self = current_thread();
  Progress progress;
  LayerLock lock;
  return set_timer(id, delay, self, progress);
}

std::optional<HandlerCall> take_overdue_alarm(ub4 except_id) {
  Progress progress;
  LayerLock lock;
  while (const Timer* timer = take_timer_due_by(sslssgettime() - kOverdue, progress)) {
    arm_for_first_timer();
    if (timer->handler->id != except_id) return timer->handler->call;
  }
  return std::nullopt;
}

// The calling thread's note of a handler's alarm; null without memory.
ThreadAlarm* own_alarm(ThreadTable& table, ub4 id) {
  if (ThreadAlarm* known = table.find_alarm(id)) return known;
  ThreadAlarm* alarm = create<ThreadAlarm>(ListLinks<ThreadAlarm>{}, id);
  if (alarm != nullptr) table.alarms.push_back(*alarm);
  return alarm;
}

}  // namespace

int set_alarm(SlosPayload* payload, ub4 id, const SslssInterval* interval) {
  if (is_threaded()) return sslssThreadalck(payload, id, interval);
  clear_code(payload);
  const std::optional<ub4> delay = centiseconds_in(interval);
  if (!delay) return refuse(payload, SSLSS_TIMER_FAILED);

  const sigset_t alarm = only_signal(SIGALRM);
  pthread_sigmask(SIG_BLOCK, &alarm, nullptr);
  while (const auto overdue = *delay == 0 ? std::nullopt : take_overdue_alarm(id)) {
    (*overdue)(SIGALRM, nullptr, nullptr);
  }
  const TimerResult result = set_timer_under_lock(id, *delay);
  unblock_signal(SIGALRM);
  return result.failure == 0 ? 0 : refuse(payload, result.failure);
}

}  // namespace tessel::platform

using namespace tessel::platform;

int sslssThreadalck(SlosPayload* payload, ub4 id, const SslssInterval* interval) {
  clear_code(payload);
  const std::optional<ub4> delay = centiseconds_in(interval);
  if (!delay || !is_threaded()) return refuse(payload, SSLSS_TIMER_FAILED);

  // The alarm may ring before the reply has been read, and must find the note complete.
  const BlockedSignals blocked(only_signal(SIGALRM));
  ThreadTable* table = make_thread_table();
  ThreadAlarm* alarm = table == nullptr ? nullptr : own_alarm(*table, id);
  if (alarm == nullptr) return refuse(payload, SSLSS_TIMER_FAILED);
  alarm->active = false;

  Request request = {.type = RequestType::kAlarm,
                     .sequence = ++table->latest_request,
                     .handler_id = id,
                     .delay = *delay};
  if (!ask_signal_thread(request)) return refuse(payload, SSLSS_TIMER_FAILED);
  if (request.failure != 0) return refuse(payload, request.failure);
  alarm->expiry = request.expiry;
  alarm->active = *delay != 0;
  return 0;
}
