// The handler that the system calls. It runs in signal context, so it takes no memory, and no lock
// but the layer's, in whose holder no handler runs. Any handler that it calls may jump away, so no
// guard is live across a call.
#include <cerrno>
#include <cstdint>

#include "platform/signals/nesting.h"
#include "platform/signals/requests.h"
#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"
#include "platform/threads/kill.h"

namespace tessel::platform {
namespace {

struct Delivery {
  int signal;
  void* info;
  void* context;
  FormerHandler former;

  // Whether a synchronous signal comes again when its handler returns. The system fills in no
  // information for a dispatcher that the host has put back by signal().
  bool is_fault() const {
    return is_from_kernel(info) || static_cast<const siginfo_t*>(info)->si_signo != signal;
  }

  bool give_to(const HandlerCall& call) const { return call(signal, info, context); }
  void give_to_former_handler(bool recurs = false) const {
    call_former_handler(former, signal, info, context, recurs);
  }
};

// The handlers that the calling thread has for a signal: in threaded mode its own, and otherwise
// the process's. Where there are none, those from the other mode stand in; but not for the faults
// of threaded mode, as they may jump to a frame of another thread. Null for none.
const Slot* heard_slot(int signal) {
  const Slot* shared = &process_slot(signal);
  const Slot* own = own_slot(signal);
  if (is_threaded() && sslssIsSynchSignal(signal)) return own;
  if (own == nullptr) return shared;
  const bool has_own = !own->handlers.empty();
  const bool hears_own =
      is_threaded() ? has_own || own->disabled : has_own && shared->handlers.empty();
  return hears_own ? own : shared;
}

// Keeps out the signals that have a run-last handler, which could jump out of this dispatch.
class Shield {
 public:
  explicit Shield(int own_signal) {
    sigemptyset(&signals_);
    if (own_signal == SIGALRM) sigaddset(&signals_, SIGALRM);  // it changes the lists of alarms
    for (int signal = 1; signal <= kHighestSignal; ++signal) {
      const Slot* slot = heard_slot(signal);
      if (signal != own_signal && slot != nullptr && slot->run_last_id != 0) {
        sigaddset(&signals_, signal);
      }
    }
    raise();
  }

  void raise() { pthread_sigmask(SIG_BLOCK, &signals_, &former_); }
  // A handler that calls the layer comes back with its signal unblocked.
  void renew() { pthread_sigmask(SIG_BLOCK, &signals_, nullptr); }
  void lower() { pthread_sigmask(SIG_SETMASK, &former_, nullptr); }

 private:
  sigset_t signals_;
  sigset_t former_;
};

// Goes through a slot from the newest handler to the oldest. It remembers a rank instead of a
// record, since the handlers may change the list.
class Walk {
 public:
  // Either the host's handlers, none of them in a slot that it has disabled, or the library's own.
  explicit Walk(const Slot* slot, ub4 process_wide_bit = 0)
      : slot_(slot != nullptr && (!slot->disabled || process_wide_bit != 0) ? slot : nullptr),
        process_wide_bit_(process_wide_bit) {}

  // The id of the next handler, or 0.
  ub4 next() {
    if (slot_ == nullptr) return 0;
    TableReading reading;
    const Handler* handler = slot_->handlers.find<Handler>([this](Handler& other) {
      return other.age_rank() < rank_ && (other.id & kProcessWide) == process_wide_bit_;
    });
    if (handler == nullptr) return 0;
    rank_ = handler->age_rank();
    return handler->id;
  }

 private:
  const Slot* slot_;
  ub4 process_wide_bit_;
  ub4 rank_ = kProcessWide;
};

std::optional<HandlerCall> offer(const Slot& slot, ub4 id) {
  TableReading reading;
  Handler* handler = slot.find(id);
  if (handler == nullptr || !handler->accepts_delivery()) return std::nullopt;
  return handler->call;
}

// Gives the signal to a handler, if that takes it. Returns whether the next should have it too.
bool deliver(const Delivery& delivery, const Slot& slot, ub4 id) {
  const std::optional<HandlerCall> call = offer(slot, id);
  return !call || delivery.give_to(*call);
}

// Delivers to each id that `next_id` gives, but leaves the run-last handler, whose id it returns
// if it came up.
template <typename NextId>
ub4 deliver_all_but_last(const Delivery& delivery, const Slot* slot, NextId next_id) {
  ub4 run_last = 0;
  while (const ub4 id = next_id()) {
    if (id == slot->run_last_id) {
      run_last = id;
    } else {
      deliver(delivery, *slot, id);
    }
  }
  return run_last;
}

// The system gives a signal for the process to any thread, so maybe to one without handlers for it.
bool is_passed_on(const Delivery& delivery) {
  return is_for_process(delivery.info) &&
         send_to_listener(delivery.signal, *static_cast<const siginfo_t*>(delivery.info));
}

void dispatch_asynchronous(const Delivery& delivery) {
  bool is_heard = delivery.former.exists();
  const Slot& shared = process_slot(delivery.signal);
  const Slot* slot = heard_slot(delivery.signal);
  const bool has_none_of_mode = slot->handlers.empty() || (is_threaded() && slot == &shared);
  if (has_none_of_mode && is_passed_on(delivery)) return;
  Shield shield(delivery.signal);
  Walk process_wide(&shared, kProcessWide);
  while (const ub4 id = process_wide.next()) deliver(delivery, shared, id);
  Walk walk(slot);
  const ub4 run_last = deliver_all_but_last(delivery, slot, [&] {
    const ub4 id = walk.next();
    is_heard |= id != 0;
    return id;
  });
  delivery.give_to_former_handler();
  shield.lower();
  if (run_last != 0) deliver(delivery, *slot, run_last);
  // A host that calls the dispatcher itself, as after sigwait(), has no context, and would get the
  // signal for ever.
  const bool may_come_again = delivery.signal == SIGTERM && delivery.context != nullptr;
  if (!is_heard && may_come_again) repeat_unheard_termination();
}

void dispatch_synchronous(const Delivery& delivery) {
  Shield shield(delivery.signal);
  const Slot* slot = heard_slot(delivery.signal);
  Walk walk(slot);
  bool unclaimed = true;
  while (const ub4 id = unclaimed ? walk.next() : 0) {
    const bool is_run_last = id == slot->run_last_id;
    if (is_run_last) shield.lower();
    unclaimed = deliver(delivery, *slot, id);
    if (is_run_last) shield.raise();
  }

  if (!unclaimed) {
    delivery.give_to_former_handler();
  } else if (delivery.former.exists()) {
    const FaultNesting nesting = FaultNesting::enter(__builtin_frame_address(0), delivery.context);
    if (nesting.is_runaway()) sslsscrash();
    delivery.give_to_former_handler(/*recurs=*/delivery.is_fault());
    nesting.leave();
  } else if (delivery.is_fault()) {
    sslsscrash();  // returning would only fault again
  }
  shield.lower();
}

// `take_expired` gives the id of an alarm that expired by a moment, or 0; `restart_timer` sees to
// the alarms that remain.
template <typename TakeExpired, typename RestartTimer>
void dispatch_alarms(const Delivery& delivery, TakeExpired take_expired,
                     RestartTimer restart_timer) {
  Shield shield(SIGALRM);
  const Slot& slot = process_slot(SIGALRM);
  const Moment now = read_layer_clock();
  bool any_expired = false;
  const ub4 run_last = deliver_all_but_last(delivery, &slot, [&] {
    shield.renew();
    const ub4 id = take_expired(now);
    any_expired |= id != 0;
    return id;
  });
  const bool is_ours =
      is_ring(delivery.info, Ring::kForOwner) || is_ring(delivery.info, Ring::kForAny);
  if (!any_expired && !is_ours) {
    restart_timer();  // first, as that handler may jump away
    delivery.give_to_former_handler();
  }
  restart_timer();
  shield.lower();
  if (run_last != 0) deliver(delivery, slot, run_last);
}

void dispatch_process_alarms(const Delivery& delivery) {
  bool any_expired = false;
  const auto take_expired = [&any_expired](Moment now) -> ub4 {
    Progress progress;
    const LayerLock lock;
    const Timer* timer = take_timer_due_by(now, progress);
    any_expired |= timer != nullptr;
    return timer == nullptr ? 0 : timer->handler->id;
  };
  dispatch_alarms(delivery, take_expired, [&any_expired] {
    const LayerLock lock;
    // After the last alarm it may be running still, if another signal came a moment before its own.
    if (any_expired || !timer_chain().empty()) arm_for_first_timer();
  });
}

// Takes the earliest, or handlers that keep jumping away could keep an older one out. The alarms of
// a thread that is past hearing them ring in any.
ub4 take_own_ringing_alarm(Moment) {
  const ThreadNumber self = known_thread();
  const LayerLock lock;
  Handler* earliest = nullptr;
  process_slot(SIGALRM).handlers.find<Handler>([&](Handler& handler) {
    if (!handler.is_ringing) return false;
    if (earliest != nullptr && earliest->timer->expiry <= handler.timer->expiry) return false;
    const ThreadNumber owner = handler.timer->owner;
    if (owner == kNoThread || owner == self || has_ended(owner)) earliest = &handler;
    return false;
  });
  if (earliest == nullptr) return 0;
  earliest->is_ringing = false;
  return earliest->id;
}

// A host that calls the dispatcher from a handler of its own may know it by the type that signal()
// gives, and pass the signal only. In place of the rest is then what a register held, such as a
// small number.
void* if_address(void* argument) {
  constexpr uintptr_t kLowest = 1 << 16;
  constexpr uintptr_t kHighest = uintptr_t{1} << 47;
  const auto value = reinterpret_cast<uintptr_t>(argument);
  return value >= kLowest && value < kHighest ? argument : nullptr;
}

void dispatch_in_threads(const Delivery& delivery) {
  const bool is_for_thread =
      is_ring(delivery.info, Ring::kForOwner) ||
      (delivery.info != nullptr && static_cast<siginfo_t*>(delivery.info)->si_code == SI_TKILL);
  dispatch_alarms(delivery, take_own_ringing_alarm, [is_for_thread] {
    if (!is_for_thread) restart_silenced_timer();
  });
}

void dispatch(const Delivery& delivery) {
  const int signal = delivery.signal;
  // The child of a fork has no signal thread, and must not lose the signal.
  const auto is_taken_by_signal_thread = [&] {
    return is_threaded() && is_from_kernel(delivery.info) &&
           send_to_signal_thread({.type = RequestType::kSignal, .signal = signal});
  };
  if (sslssIsSynchSignal(signal)) {
    dispatch_synchronous(delivery);
  } else if (is_taken_by_signal_thread()) {
    // It tells the host.
  } else if (signal != SIGALRM) {
    dispatch_asynchronous(delivery);
  } else if (is_threaded()) {
    dispatch_in_threads(delivery);
  } else {
    dispatch_process_alarms(delivery);
  }
}

// The handlers have had the signal already.
void dispatch_to_oldest(const Delivery& delivery) {
  if (delivery.former.exists()) {
    delivery.former(delivery.signal, delivery.info, delivery.context);
  } else if (sslssIsSynchSignal(delivery.signal) && delivery.is_fault()) {
    sslsscrash();
  }
}

void enter(void (*dispatch_delivery)(const Delivery&), Delivery delivery) {
  const int interrupted_errno = errno;
  delivery.info = if_address(delivery.info);
  delivery.context = if_address(delivery.context);
  // A thread that waits in a system call may be cancelled at any moment, so in here too. It must
  // not go with the layer's lock.
  int interrupted_type;
  pthread_setcanceltype(PTHREAD_CANCEL_DEFERRED, &interrupted_type);
  sslsetprec(SSLSS_PRECISION_DOUBLE);
  dispatch_delivery(delivery);
  pthread_setcanceltype(interrupted_type, nullptr);
  errno = interrupted_errno;
}

}  // namespace

void dispatch_above_host(int signal, void* info, void* context) {
  enter(dispatch, {signal, info, context, former_handler(signal)});
}

}  // namespace tessel::platform

using namespace tessel::platform;

void sslssThreadtehdlr(int signal, void* info, void* context) {
  sslsetprec(SSLSS_PRECISION_DOUBLE);
  dispatch_in_threads({signal, info, context, former_handler(signal)});
}

void sslsshandler(int signal, void* info, void* context) {
  if (signal < 1 || signal > kHighestSignal) return;
  forget_host_that_left(signal);
  const auto way = is_host_between(signal) ? dispatch_to_oldest : dispatch;
  enter(way, {signal, info, context, oldest_handler(signal)});
}
