// The timers' tie to the alarm signal, and their clocks.
#include <tesselcore/process.h>
#include <tesselcore/signals.h>
#include <tesselcore/timers.h>

#include <atomic>
#include <cerrno>
#include <csignal>

#include "base/owned_memory.h"
#include "platform/system/clock.h"

namespace {

constexpr ub4 kTicksInSecond = 100;
constexpr ub4 kMicrosecondsInTick = 10'000;

constinit std::atomic<ltmctx*> last_bound_context = nullptr;

void set_payload(SlosPayload* payload, const SlosPayload& content = {}) {
  if (payload != nullptr) *payload = content;
}

ub4 status_of(int signal_layer_result) {
  return signal_layer_result < 0 ? LTM_ERROR_SIGNAL_LAYER : 0;
}

void on_alarm(int signal, void* context) { sltmdf(signal, static_cast<ltmctx*>(context)); }

}  // namespace

ub4 sltmini(SlosPayload* payload, ltmctx* context, sltmbinding** binding) {
  set_payload(payload);
  *binding = tessel::create<sltmbinding>();
  if (*binding == nullptr) {
    set_payload(payload, {.code = LTM_ERROR_OUT_OF_MEMORY});
    return LTM_ERROR_OUT_OF_MEMORY;
  }
  last_bound_context = context;
  (*binding)->handler_id =
      sslssreghdlr(payload, SIGALRM, reinterpret_cast<SslssHandler>(on_alarm), context, 0);
  return status_of((*binding)->handler_id);
}

ub4 sltmdei(SlosPayload* payload, ltmctx*, sltmbinding* binding) {
  set_payload(payload);
  if (binding == nullptr) return 0;
  if (binding->handler_id >= 0) sslssunreghdlr(payload, SIGALRM, binding->handler_id);
  tessel::destroy(binding);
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
  if (!tessel::platform::read_milliseconds(milliseconds)) {
    set_payload(payload, {LTM_ERROR_NO_CLOCK, errno});
  } else if (payload != nullptr) {
    payload->code = 0;
  }
  return static_cast<ub4>(milliseconds);
}
