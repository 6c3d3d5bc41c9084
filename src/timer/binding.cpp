// The timers' tie to the alarm signal, and their clocks.
//
// The signal may find any thread, and its handler be on the way there while this one ends the
// binding. So the handler takes its context for an address only, until it has found the binding
// among those that live; and ending one waits for the calls that have got so far.
#include <tesselcore/process.h>
#include <tesselcore/signals.h>
#include <tesselcore/threads.h>
#include <tesselcore/timers.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <thread>

#include "base/intrusive_list.h"
#include "base/owned_memory.h"
#include "platform/signals/system_action.h"
#include "platform/signals/table.h"
#include "platform/system/clock.h"
#include "platform/system/host.h"
#include "platform/threads/jump_watch.h"

using namespace tessel;

namespace {

constexpr ub4 kTicksInSecond = 100;
constexpr ub4 kMicrosecondsInTick = 10'000;
constexpr ub4 kNap = 100;  // microseconds

struct Binding;

// On the stack of the handler.
struct Call {
  Binding* binding = nullptr;  // only while it is listed there
  uint32_t process = platform::own_process_id();
  std::thread::id thread = std::this_thread::get_id();
  ListLinks<Call> links = {};
};

struct Binding : sltmbinding {
  ltmctx* context;
  ListLinks<Binding> links;
  IntrusiveList<Call, &Call::links> calls;
  uint32_t process;  // whose calls these are: the child of a fork has none of its parent's
};

constinit std::atomic<ltmctx*> last_bound_context = nullptr;
constinit IntrusiveList<Binding, &Binding::links> live_bindings;  // under the signal layer's lock

void set_payload(SlosPayload* payload, const SlosPayload& content = {}) {
  if (payload != nullptr) *payload = content;
}

ub4 status_of(int signal_layer_result) {
  return signal_layer_result < 0 ? LTM_ERROR_SIGNAL_LAYER : 0;
}

bool begin_call(Call& call, const void* context) {
  const platform::LayerLock lock;
  for (Binding& binding : live_bindings) {
    if (binding.context != context) continue;
    if (binding.process != call.process) binding.calls = {};
    binding.process = call.process;
    binding.calls.push_back(call);
    call.binding = &binding;
  }
  return call.binding != nullptr;
}

void end_call(Call& call) {
  const platform::LayerLock lock;
  const bool is_listed = call.binding != nullptr && call.process == platform::own_process_id();
  if (is_listed) call.binding->calls.remove(call);
  call.binding = nullptr;
}

// If this thread has a lock that the callbacks may want, the alarm comes again.
ub4 ring(int signal, ltmctx* context, const Call& call) {
  if (sslss_async_call_cnt_ != 0) return sltmarm(nullptr, context, call.binding, 1);
  return sltmdf(signal, context);
}

// Another signal's handler may jump away at any moment, and must not leave the call listed. Nor may
// a jump that restores no mask, as longjmp() does not, keep later alarms out.
void on_alarm(int signal, void* context) {
  Call call;
  const auto run = [&] {
    const bool is_bound = begin_call(call, context);
    const ub4 status = is_bound ? ring(signal, static_cast<ltmctx*>(context), call) : 0;
    end_call(call);
    return status;
  };
  platform::watch_for_jumps(run, [&] {
    end_call(call);
    platform::unblock_signal(SIGALRM);
  });
}

// Lets go of the calls of this thread, and returns whether another has any.
bool is_called_elsewhere(Binding& binding) {
  const platform::LayerLock lock;
  if (binding.process != platform::own_process_id()) return false;
  for (Call& call : binding.calls) {
    if (call.thread != std::this_thread::get_id()) return true;
    binding.calls.remove(call);
    call.binding = nullptr;
  }
  return false;
}

}  // namespace

ub4 sltmini(SlosPayload* payload, ltmctx* context, sltmbinding** binding) {
  set_payload(payload);
  Binding* made = create<Binding>(sltmbinding{}, context);
  *binding = made;
  if (made == nullptr) {
    set_payload(payload, {.code = LTM_ERROR_OUT_OF_MEMORY});
    return LTM_ERROR_OUT_OF_MEMORY;
  }
  last_bound_context = context;
  made->handler_id = sslssreghdlr(payload, SIGALRM, reinterpret_cast<SslssHandler>(on_alarm),
                                  context, platform::kSharedAlarm);
  if (made->handler_id >= 0) {
    const platform::LayerLock lock;
    live_bindings.push_back(*made);
  }
  return status_of(made->handler_id);
}

ub4 sltmdei(SlosPayload* payload, ltmctx*, sltmbinding* binding) {
  set_payload(payload);
  if (binding == nullptr) return 0;
  auto* ended = static_cast<Binding*>(binding);
  if (ended->handler_id >= 0) {
    sslssunreghdlr(payload, SIGALRM, ended->handler_id);
    {
      const platform::LayerLock lock;
      live_bindings.remove(*ended);
    }
    while (is_called_elsewhere(*ended)) sltrusleep(nullptr, kNap, nullptr);
  }
  destroy(ended);
  return 0;
}

ub4 sltmarm(SlosPayload* payload, ltmctx*, sltmbinding* binding, ub4 delay) {
  set_payload(payload);
  const SslssInterval interval = {static_cast<sb4>(delay / kTicksInSecond),
                                  static_cast<sb4>(delay % kTicksInSecond * kMicrosecondsInTick)};
  return status_of(sslssalck(payload, binding->handler_id, &interval));
}

ub4 sltmtmr(SlosPayload* payload, ltmctx* context, sltmbinding* binding, ub4 delay) {
  return sltmarm(payload, context, binding, delay);
}

// The depth is above 0 only while the handler is held, so that a handler which interrupts this
// function takes a real hold of its own.
ub4 sltmti(SlosPayload* payload, ltmctx*, sltmbinding* binding, boolean release) {
  set_payload(payload);
  const auto change = [&](ub4 operation) {
    return status_of(sslssmodhdlr(payload, SIGALRM, binding->handler_id, operation));
  };
  if (release != 0) return --binding->hold_depth == 0 ? change(SSLSS_RELEASE) : 0;
  const ub4 status = binding->hold_depth == 0 ? change(SSLSS_HOLD) : 0;
  if (status == 0) ++binding->hold_depth;
  return status;
}

boolean sltmena() { return last_bound_context != nullptr; }

ub4 sltmgcs(SlosPayload* payload) { return sltrgcs(payload); }

ub4 sltmgms(SlosPayload* payload) {
  uint64_t milliseconds = 0;
  if (!platform::read_milliseconds(milliseconds)) {
    set_payload(payload, {LTM_ERROR_NO_CLOCK, errno});
  } else if (payload != nullptr) {
    payload->code = 0;
  }
  return static_cast<ub4>(milliseconds);
}
