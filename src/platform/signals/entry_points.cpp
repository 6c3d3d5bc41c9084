// The entry points that are passed on when another loaded copy of the layer came first.
#include <tesselcore/signals.h>

#include "platform/signals/operations.h"

using namespace tessel::platform;

// An exported name may be bound to another copy; these always mean this one.
[[gnu::alias("sslssGetMasterFunc_zazevuv")]] static decltype(sslssGetMasterFunc) own_get_master;
[[gnu::alias("sslssreghdlr")]] static decltype(sslssreghdlr) own_register;
[[gnu::alias("sslssmodhdlr")]] static decltype(sslssmodhdlr) own_modify;
[[gnu::alias("sslsssuspend")]] static decltype(sslsssuspend) own_suspend;
[[gnu::alias("sslssunreghdlr")]] static decltype(sslssunreghdlr) own_unregister;
[[gnu::alias("sslssalck")]] static decltype(sslssalck) own_alarm;
[[gnu::alias("sslssinit")]] static decltype(sslssinit) own_init;
[[gnu::alias("sslssterm")]] static decltype(sslssterm) own_term;

const SslssEntry sslssFuncPointers[] = {
    {"sslssreghdlr", reinterpret_cast<SslssFunction>(sslssreghdlr)},
    {"sslssmodhdlr", reinterpret_cast<SslssFunction>(sslssmodhdlr)},
    {"sslsssuspend", reinterpret_cast<SslssFunction>(sslsssuspend)},
    {"sslssunreghdlr", reinterpret_cast<SslssFunction>(sslssunreghdlr)},
    {"sslssalck", reinterpret_cast<SslssFunction>(sslssalck)},
    {"sslssinit", reinterpret_cast<SslssFunction>(sslssinit)},
    {"sslssterm", reinterpret_cast<SslssFunction>(sslssterm)}};

SslssFunction sslssGetMasterFunc_zazevuv(ub4 index) {
  return index < SSLSS_ENTRY_COUNT ? sslssFuncPointers[index].function : nullptr;
}

[[gnu::weak, gnu::alias("sslssGetMasterFunc_zazevuv")]] SslssFunction sslssGetMasterFunc(ub4 index);

namespace {

// The master's entry point, or `operation` when this copy is the master. A host that merely wraps
// an entry point is no master: calling it back would never end.
template <typename Function>
Function* serving(ub4 index, Function* own_entry, Function* operation) {
  // Volatile, or the compiler takes the names of one definition for equal, whatever they bind to.
  const volatile auto get_master = sslssGetMasterFunc;
  if (get_master == own_get_master) return operation;
  const auto master = reinterpret_cast<Function*>(get_master(index));
  return master == nullptr || master == own_entry ? operation : master;
}

}  // namespace

int sslssreghdlr(SlosPayload* payload, int signal, SslssHandler handler, void* argument,
                 ub4 flags) {
  const auto perform = serving(SSLSS_ENTRY_REGISTER, own_register, register_handler);
  return perform(payload, signal, handler, argument, flags);
}

int sslssmodhdlr(SlosPayload* payload, int signal, ub4 id, ub4 operation) {
  return serving(SSLSS_ENTRY_MODIFY, own_modify, modify_handler)(payload, signal, id, operation);
}

int sslsssuspend(SlosPayload* payload, const SslssHandlerName* list) {
  return serving(SSLSS_ENTRY_SUSPEND, own_suspend, await_handlers)(payload, list);
}

int sslssunreghdlr(SlosPayload* payload, int signal, ub4 id) {
  return serving(SSLSS_ENTRY_UNREGISTER, own_unregister, unregister_handler)(payload, signal, id);
}

int sslssalck(SlosPayload* payload, ub4 id, const SslssInterval* interval) {
  return serving(SSLSS_ENTRY_ALARM, own_alarm, set_alarm)(payload, id, interval);
}

int sslssinit(ub4 threaded, SslssNotify notify, ub4 poll_milliseconds) {
  const auto perform = serving(SSLSS_ENTRY_INIT, own_init, start_signal_thread);
  return perform(threaded, notify, poll_milliseconds);
}

int sslssterm() { return serving(SSLSS_ENTRY_TERM, own_term, stop_signal_thread)(); }
