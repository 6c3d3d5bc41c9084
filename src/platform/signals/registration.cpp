// Adding and removing handlers.
#include "platform/signals/control.h"
#include "platform/signals/operations.h"
#include "platform/signals/signal_thread.h"
#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

// Why a slot does not take a handler: a payload code, or 0.
ub4 objection_to(const Slot& slot, const HandlerCall& call, ub4 flags) {
  const bool is_disposition = (flags & SSLSS_DISPOSITION) != 0;
  // Only a disposition that joins another one skips the exclusiveness tests. The first needs an
  // empty slot, since add_handler() makes each disposition exclusive.
  if (!is_disposition || slot.dispositions == 0) {
    if (slot.exclusive) return SSLSS_HANDLER_REFUSED;
    if ((flags & SSLSS_EXCLUSIVE) != 0 && !slot.handlers.empty()) return SSLSS_SIGNAL_IN_USE;
  }
  if ((flags & SSLSS_RUN_LAST) != 0 && slot.run_last_id != 0) return SSLSS_SECOND_RUN_LAST;
  const auto is_same = [&](Handler& other) {
    return other.call.function == call.function && other.call.argument == call.argument;
  };
  // The same function with another argument counts as a different handler, and dispositions may
  // repeat.
  return !is_disposition && slot.handlers.find<Handler>(is_same) ? SSLSS_ALREADY_REGISTERED : 0;
}

// Makes the system deliver the signal to a handler that is about to join the slot.
bool install(int signal, const Slot& slot, const HandlerCall& call, ub4 flags) {
  // A slot with handlers has its system action already, unless all of them are disabled and the
  // signal is being ignored; then the dispatcher must go back in first.
  if (!slot.handlers.empty()) return !is_switched_off(signal) || switch_on(signal);
  // Threaded, a disposition would be every thread's, so the dispatcher stands in for it.
  const bool directly = call.is_disposition() && !is_threaded();
  const auto handler =
      directly ? reinterpret_cast<SslssSystemHandler>(call.function) : dispatcher();
  return take_over_signal(signal, handler, flags);
}

// The tables share their ids, since a handler may be removed when the mode has changed.
ub4 next_id(int signal) {
  ub4& latest = process_slot(signal).latest_id;
  // Ids run from 1 to kProcessWide - 1 and then start again at 1, so 0 stays free to mean no
  // handler and no id reaches the process-wide bit.
  latest = latest % (kProcessWide - 1) + 1;
  return latest;
}

// Returns the id, or -1 with the record left to the caller.
int link_handler(SlosPayload* payload, int signal, Slot& slot, Handler& handler, ub4 flags) {
  // Held from the first test to the enlisting, so what objection_to() found still holds when the
  // record goes in.
  LayerLock lock;
  if (const ub4 code = objection_to(slot, handler.call, flags)) {
    return refuse(payload, code, signal, reinterpret_cast<ub8>(handler.call.function));
  }
  // Before the slot is touched: install() judges by the list without the new handler, and a
  // refusal leaves flags, counts and ids as they were.
  if (!install(signal, slot, handler.call, flags)) {
    return refuse(payload, SSLSS_SYSTEM_REFUSED, signal);
  }
  handler.id = next_id(signal) | (flags & kProcessWide);
  if ((flags & SSLSS_EXCLUSIVE) != 0) slot.exclusive = true;
  if ((flags & SSLSS_DISPOSITION) != 0) ++slot.dispositions;
  if ((flags & SSLSS_RUN_LAST) != 0) slot.run_last_id = handler.id;
  enlist_handler(slot, handler);
  return static_cast<int>(handler.id);
}

int unlink_handler(SlosPayload* payload, int signal, ub4 id) {
  LayerLock lock;
  Slot* slot = slot_with(signal, id);
  if (slot == nullptr) return refuse(payload, SSLSS_NO_SUCH_HANDLER);
  // Retired first, so that the tests below see the slot without it. It stays removed even if the
  // system then refuses to take the signal back.
  retire_handler(*slot, *slot->find(id));
  // A host's handler never gives a signal back in threaded mode, as other threads may have
  // handlers in tables of their own. A process-wide one does so when no handler is left.
  const bool is_in_use = (id & kProcessWide) != 0
                             ? count_handlers(signal) != 0
                             : is_threaded() || !process_slot(signal).handlers.empty();
  if (is_in_use || !is_taken_over(signal)) return 0;
  // Must come before the signal is given back, since the default action of SIGALRM ends the
  // process.
  if (signal == SIGALRM) discard_unheard_signal();
  return give_back_signal(signal) ? 0 : refuse(payload, SSLSS_SYSTEM_REFUSED, signal);
}

int remove_handler(SlosPayload* payload, int signal, ub4 id) {
  const int result = unlink_handler(payload, signal, id);
  // Otherwise the next registration does it.
  if (!may_be_in_handler()) free_retired_handlers();
  return result;
}

void retire_own_handlers() {
  const ThreadNumber self = current_thread();
  const auto is_own = [self](Handler& handler) {
    return handler.owner == self && (handler.id & kProcessWide) == 0;
  };
  LayerLock lock;
  cancel_timers_of(self);
  for (int signal = 1; signal <= kHighestSignal; ++signal) {
    if (sslssIsSynchSignal(signal)) continue;
    // Both tables, as the thread's alarm handlers are in the process's even in threaded mode.
    for (Slot* slot : {&process_slot(signal), own_slot(signal)}) {
      if (slot == nullptr) continue;
      while (Handler* own = slot->handlers.find<Handler>(is_own)) retire_handler(*slot, *own);
    }
  }
}

int add_handler(SlosPayload* payload, int signal, SslssHandler function, void* argument,
                ub4 flags) {
  if (!accept_signal(payload, signal)) return -1;
  const HandlerCall call = {function, argument, (flags & SSLSS_EXTENDED) != 0};
  if ((flags & SSLSS_DISPOSITION) != 0) {
    // This also keeps ordinary handlers out of the slot later on.
    flags |= SSLSS_EXCLUSIVE;
  } else if (call.is_disposition()) {
    return refuse(payload, SSLSS_HANDLER_REFUSED, signal, reinterpret_cast<ub8>(function));
  }

  guard_layer_mutex_over_forks();
  free_retired_handlers();
  // In threaded mode SIGINT goes to the caller's own table, but SIGALRM to the process's, the only
  // one that the alarm dispatch reads.
  const bool in_process_table = !is_threaded() || signal == SIGALRM || (flags & kProcessWide) != 0;
  if (!in_process_table && make_thread_table() == nullptr) return -1;
  Handler* handler = make_handler(signal, in_process_table);
  if (handler == nullptr) return -1;
  handler->call = call;
  handler->has_shared_alarm = (flags & kSharedAlarm) != 0;
  Slot& slot = in_process_table ? process_slot(signal) : thread_table()->slots[signal];
  // Once this gives an id, the record belongs to the slot; on failure it is still ours to free.
  const int id = link_handler(payload, signal, slot, *handler, flags);
  if (id < 0) {
    free_handler(handler);
    return id;
  }
  if (is_threaded()) pass_to_signal_thread({.type = RequestType::kWatch, .signal = signal});
  return id;
}

}  // namespace

int register_handler(SlosPayload* payload, int signal, SslssHandler function, void* argument,
                     ub4 flags) {
  // A host must not set the bit that marks the library's own handlers, which run even where the
  // slot is disabled.
  const int id = add_handler(payload, signal, function, argument, flags & ~kProcessWide);
  if (id > 0) unblock_signal(signal);
  return id;
}

int register_process_wide(int signal, SslssHandler function) {
  return add_handler(nullptr, signal, function, nullptr, kProcessWide | SSLSS_EXTENDED);
}

void unregister_process_wide(int signal, ub4 id) { remove_handler(nullptr, signal, id); }

int unregister_handler(SlosPayload* payload, int signal, ub4 id) {
  // On failure the caller's mask stays as it is.
  if (!accept_signal(payload, signal) || remove_handler(payload, signal, id) != 0) return -1;
  unblock_signal(signal);
  return 0;
}

}  // namespace tessel::platform

using namespace tessel::platform;

void sslssThreadCleanup() {
  // Unthreaded, the handlers belong to the whole process and must outlive the thread.
  if (!is_threaded()) return;
  retire_own_handlers();
  free_retired_handlers();
  // Gives up the mutex at whatever depth the thread still holds it, or the other threads would
  // wait for ever.
  sslssrecursivemx_cleanup(&layer_mutex());
}

void sslss_thr_alarm_destroy() {}
