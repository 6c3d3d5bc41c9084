// Disabling, holding and awaiting handlers. A handler that is called from here may jump away, so no
// guard is live at that moment.
#include "platform/signals/control.h"

#include "platform/signals/operations.h"
#include "platform/signals/signal_thread.h"
#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

struct Change {
  ub4 failure = 0;  // a payload code
  std::optional<HandlerCall> late_delivery;
};

// A ring that the system ignored has left its alarm in the list, and the timer stopped for all the
// alarms behind it.
void drop_ignored_alarms() {
  Progress progress;
  while (take_timer_due_by(read_layer_clock(), progress) != nullptr) arm_for_first_timer();
}

bool set_state(Handler& handler, HandlerState state) {
  const int signal = handler.signal;
  const bool was_off = is_switched_off(signal);
  handler.state = state;
  if (is_switched_off(signal)) return sslsigreghndlr(signal, SIG_IGN, 0) != SIG_ERR;
  return !was_off || switch_on(signal);
}

Change apply(int signal, ub4 id, ub4 operation) {
  LayerLock lock;
  const Slot* slot = slot_with(signal, id);
  if (slot == nullptr) return {SSLSS_NO_SUCH_HANDLER};
  Handler& handler = *slot->find(id);

  bool changed = true;
  switch (operation) {
    case SSLSS_DISABLE: changed = set_state(handler, HandlerState::kDisabled); break;
    case SSLSS_HOLD: changed = set_state(handler, HandlerState::kHeld); break;
    case SSLSS_ENABLE:
    case SSLSS_RELEASE: changed = set_state(handler, HandlerState::kActive); break;
    case SSLSS_WAIT: break;
    default: return {SSLSS_BAD_OPERATION};
  }
  if (!changed) return {SSLSS_SYSTEM_REFUSED};
  const bool delivers = operation == SSLSS_RELEASE || operation == SSLSS_WAIT;
  if (delivers && handler.pending.exchange(false)) return {.late_delivery = handler.call};
  return {};
}

bool is_alarm_due() {
  const LayerLock lock;
  const auto* first = static_cast<const Timer*>(timer_chain().first());
  return first != nullptr && first->expiry <= read_layer_clock();
}

// In threaded mode the timer's own signal may have ended the wait, and the alarm rings only then.
void hear_alarms(const sigset_t& waiting_mask) {
  if (is_alarm_due()) let_signal_thread_catch_up();
  pthread_sigmask(SIG_SETMASK, &waiting_mask, nullptr);
}

// Each signal is blocked before its handler is looked at, so none can slip in before the wait.
// `waiting_mask` is the caller's mask.
int deliver_or_wait(SlosPayload* payload, const SslssHandlerName* list, sigset_t waiting_mask) {
  bool delivered = false;
  bool awaits_alarm = false;
  for (; list->signal != 0 && list->id != 0; ++list) {
    const int signal = static_cast<int>(list->signal);
    if (!accept_signal(payload, signal)) return -1;
    const sigset_t blocked = only_signal(signal);
    pthread_sigmask(SIG_BLOCK, &blocked, nullptr);
    sigdelset(&waiting_mask, signal);
    awaits_alarm |= signal == SIGALRM;

    const Change change = apply(signal, list->id, SSLSS_WAIT);
    if (change.failure != 0) return refuse(payload, change.failure, list->id);
    if (change.late_delivery) (*change.late_delivery)(signal, nullptr, nullptr);
    delivered |= change.late_delivery.has_value();
  }
  if (delivered) return 0;
  sigsuspend(&waiting_mask);
  if (awaits_alarm && is_threaded()) hear_alarms(waiting_mask);
  return 0;
}

int set_slot_disabled(SlosPayload* payload, int signal, bool disabled) {
  if (!accept_signal(payload, signal)) return 0;
  if (signal == SIGALRM) return 1;
  if (is_threaded()) make_thread_table();
  Slot* own = own_slot(signal);
  if (own != nullptr) own->disabled = disabled;
  // Handlers from one mode may be heard in the other, or have been disabled there.
  if (!is_threaded() || !disabled) process_slot(signal).disabled = disabled;
  return !is_threaded() || own != nullptr;
}

}  // namespace

bool has_only_disabled(int signal) {
  const Slot& slot = process_slot(signal);
  const auto is_on = [](Handler& handler) { return handler.state != HandlerState::kDisabled; };
  return !slot.handlers.empty() && slot.handlers.find<Handler>(is_on) == nullptr;
}

bool is_switched_off(int signal) { return !is_threaded() && has_only_disabled(signal); }

bool switch_on(int signal) {
  if (!reinstall_dispatcher(signal)) return false;
  if (signal == SIGALRM) drop_ignored_alarms();
  return true;
}

int await_handlers(SlosPayload* payload, const SslssHandlerName* list) {
  clear_code(payload);
  if (list == nullptr) return refuse(payload, SSLSS_NO_LIST);
  sigset_t callers_mask;
  pthread_sigmask(SIG_BLOCK, nullptr, &callers_mask);
  const int result = deliver_or_wait(payload, list, callers_mask);
  pthread_sigmask(SIG_SETMASK, &callers_mask, nullptr);
  return result;
}

int modify_handler(SlosPayload* payload, int signal, ub4 id, ub4 operation) {
  if (!accept_signal(payload, signal)) return -1;
  if (operation == SSLSS_WAIT && id != 0) {
    const SslssHandlerName list[] = {{static_cast<ub4>(signal), id}, {}};
    return await_handlers(payload, list) == 0 ? 0 : refuse(payload, SSLSS_NO_SUCH_HANDLER);
  }
  const Change change = apply(signal, id, operation);
  if (change.failure == SSLSS_SYSTEM_REFUSED) return refuse(payload, change.failure, signal);
  if (change.failure != 0) return refuse(payload, change.failure);
  if (change.late_delivery) (*change.late_delivery)(signal, nullptr, nullptr);
  return 0;
}

}  // namespace tessel::platform

using namespace tessel::platform;

int sslssenablesig(SlosPayload* payload, int signal) {
  return set_slot_disabled(payload, signal, false);
}

int sslssdisablesig(SlosPayload* payload, int signal) {
  return set_slot_disabled(payload, signal, true);
}
