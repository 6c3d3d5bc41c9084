#include "platform/signals/system_action.h"

#include <fpu_control.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <iterator>

#include "platform/signals/table.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

constexpr int kSynchronousSignals[] = {SIGILL,  SIGFPE,  SIGBUS,  SIGSEGV, SIGSYS,
                                       SIGTRAP, SIGXCPU, SIGXFSZ, SIGABRT};

struct KeptHandler {
  std::atomic<SslssSystemHandler> function = nullptr;  // null is SIG_DFL
  std::atomic<ub4> flags = 0;

  void keep(SslssSystemHandler new_function, ub4 new_flags) {
    flags = new_flags;
    function = new_function;
  }
  FormerHandler get() const { return {function, flags}; }
};

struct Takeover {
  KeptHandler oldest;
  KeptHandler between;    // the two entries; null for none
  KeptHandler displaced;  // what the dispatcher was last put back in place of
  std::atomic<ub4> install_flags = 0;
  std::atomic<bool> in_force = false;
};

constinit Takeover takeovers[NSIG];

// Changes the type of a function that the system keeps in a union of its two forms.
template <typename To, typename From>
To as_handler(From* function) {
  return reinterpret_cast<To>(reinterpret_cast<SslssHandler>(function));
}

ub4 system_flags(ub4 registration_flags) {
  ub4 flags = SA_SIGINFO;
  if ((registration_flags & SSLSS_INTERRUPTING) == 0) flags |= SA_RESTART;
  if ((registration_flags & SSLSS_ALTERNATE_STACK) != 0) flags |= SA_ONSTACK;
  if ((registration_flags & SSLSS_DISPOSITION) != 0) flags |= SA_NOCLDWAIT;
  return flags;
}

bool is_meant_to_end_process(int signal) {
  constexpr int kRequests[] = {SIGHUP, SIGINT, SIGQUIT, SIGTERM};
  return sslssIsSynchSignal(signal) || std::ranges::count(kRequests, signal) != 0;
}

// By the default action.
bool may_end_process(int signal) {
  constexpr int kOthers[] = {SIGCHLD, SIGCONT, SIGTSTP, SIGTTIN, SIGTTOU, SIGURG, SIGWINCH};
  return std::ranges::count(kOthers, signal) == 0;
}

// Whether a former handler may have raised the signal again: it is pending, and no alarm's.
bool is_raised(int signal) {
  sigset_t pending;
  return sigpending(&pending) == 0 && sigismember(&pending, signal) != 0 &&
         (signal != SIGALRM || !has_unheard_alarm());
}

SslssSystemHandler second_entry() { return as_handler<SslssSystemHandler>(dispatch_above_host); }

SslssSystemHandler entry_in_use(const Takeover& takeover) {
  return takeover.between.function == nullptr ? dispatcher() : second_entry();
}

// Keeps what the layer is about to displace. Of several handlers that the host has installed over
// the dispatcher, only the first is called.
void keep_found(int signal, SslssSystemHandler found, ub4 flags) {
  Takeover& takeover = takeovers[signal];
  // The layer itself has a signal ignored while all its handlers are disabled, and installs the
  // dispositions that are registered.
  const bool may_be_layers =
      found == SIG_IGN || (found == SIG_DFL && process_slot(signal).dispositions != 0);
  if (found == second_entry() || (takeover.in_force && may_be_layers)) return;
  const bool is_function = found != SIG_DFL && found != SIG_IGN && found != dispatcher();
  const SslssSystemHandler between = takeover.between.function;
  if (is_function && (takeover.in_force || found == between)) {
    if (between == nullptr) takeover.between.keep(found, flags);
    return;
  }
  takeover.between.function = nullptr;
  if (found != dispatcher()) takeover.oldest.keep(found, flags);
}

int refuse_stack_step(SlosPayload* payload, ub8 step) {
  return refuse(payload, SSLSS_SYSTEM_REFUSED, errno, step);
}

}  // namespace

sigset_t asynchronous_signals() {
  sigset_t signals = all_signals();
  for (const int signal : kSynchronousSignals) sigdelset(&signals, signal);
  return signals;
}

sigset_t deferrable_signals() {
  sigset_t signals = all_signals();
  for (const int fault : {SIGILL, SIGFPE, SIGBUS, SIGSEGV, SIGSYS, SIGTRAP}) {
    sigdelset(&signals, fault);
  }
  return signals;
}

void unblock_signal(int signal) {
  const sigset_t signals = only_signal(signal);
  pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
}

bool may_be_in_handler() {
  sigset_t blocked;
  pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
  return sigismember(&blocked, SIGHUP) != 0;  // as it is in every handler
}

SslssSystemHandler dispatcher() { return as_handler<SslssSystemHandler>(sslsshandler); }

bool is_dispatcher(SslssSystemHandler handler) {
  return handler == dispatcher() || handler == second_entry();
}

bool is_dispatcher_in_place(int signal) {
  struct sigaction action;
  return sigaction(signal, nullptr, &action) == 0 && is_dispatcher(action.sa_handler) &&
         (action.sa_flags & SA_SIGINFO) != 0;
}

bool is_host_between(int signal) {
  if (takeovers[signal].between.function == nullptr) return false;
  const SslssSystemHandler in_place = sslsigprobe(signal);
  return in_place == second_entry() || in_place == SIG_DFL;  // as for a handler that runs once
}

void forget_host_that_left(int signal) {
  KeptHandler& between = takeovers[signal].between;
  if (between.function != nullptr && sslsigprobe(signal) == dispatcher()) {
    between.function = nullptr;
  }
}

bool take_over_signal(int signal, SslssSystemHandler handler, ub4 registration_flags) {
  struct sigaction former;
  if (sigaction(signal, nullptr, &former) != 0) return false;
  Takeover& takeover = takeovers[signal];
  keep_found(signal, former.sa_handler, former.sa_flags);
  // A handler that goes on being called keeps the conditions that it asked for. That it be called
  // once only is not one for the dispatcher.
  const bool keeps_flags = former.sa_handler != SIG_DFL && former.sa_handler != SIG_IGN &&
                           (registration_flags & SSLSS_DISPOSITION) == 0;
  const ub4 wanted_flags = system_flags(registration_flags);
  ub4 flags = keeps_flags ? (former.sa_flags & ~SA_RESETHAND) | SA_SIGINFO : wanted_flags;
  // Threads share the dispatcher, and each may have a stack of its own for it.
  if (is_dispatcher(former.sa_handler)) flags |= (former.sa_flags | wanted_flags) & SA_ONSTACK;
  takeover.install_flags = flags;
  const SslssSystemHandler entry = handler == dispatcher() ? entry_in_use(takeover) : handler;
  if (sslsigreghndlr(signal, entry, flags) == SIG_ERR) return false;
  takeover.in_force = true;
  return true;
}

bool give_back_signal(int signal) {
  const FormerHandler former = former_handler(signal);
  takeovers[signal].in_force = false;
  struct sigaction action = {};
  action.sa_handler = former.function;
  action.sa_flags = static_cast<int>(former.flags);
  return sigaction(signal, &action, nullptr) == 0;
}

void retake_signal(int signal) {
  Takeover& takeover = takeovers[signal];
  struct sigaction former;
  if (sigaction(signal, nullptr, &former) != 0) return;
  keep_found(signal, former.sa_handler, former.sa_flags);
  takeover.in_force = reinstall_dispatcher(signal);
}

bool reinstall_dispatcher(int signal) {
  Takeover& takeover = takeovers[signal];
  const SslssSystemHandler layers = entry_in_use(takeover);
  forget_host_that_left(signal);
  ub4 flags = 0;
  const SslssSystemHandler displaced =
      sslsigprh(signal, entry_in_use(takeover), takeover.install_flags, &flags);
  if (displaced == SIG_ERR) return false;
  if (displaced != layers) takeover.displaced.keep(displaced, flags);
  return true;
}

bool is_taken_over(int signal) { return takeovers[signal].in_force; }

void FormerHandler::operator()(int signal, void* info, void* context) const {
  if ((flags & SA_SIGINFO) != 0) {
    as_handler<void (*)(int, siginfo_t*, void*)>(function)(signal, static_cast<siginfo_t*>(info),
                                                           context);
  } else {
    function(signal);
  }
}

FormerHandler oldest_handler(int signal) { return takeovers[signal].oldest.get(); }

FormerHandler former_handler(int signal) {
  forget_host_that_left(signal);
  const FormerHandler between = takeovers[signal].between.get();
  return between.function == nullptr ? oldest_handler(signal) : between;
}

void call_former_handler(const FormerHandler& handler, int signal, void* info, void* context,
                         bool recurs) {
  if (!handler.exists()) return;
  Takeover& takeover = takeovers[signal];
  const bool may_end = may_end_process(signal);
  const bool runs_once = (handler.flags & SA_RESETHAND) != 0;
  const FormerHandler in_place = {sslsigprobe(signal), 0};
  const bool is_hosts = in_place.exists() && !is_dispatcher(in_place.function) &&
                        in_place.function != handler.function && !runs_once;
  takeover.displaced.function = runs_once ? SIG_DFL : handler.function;
  // Of the others, more may be on their way to other threads.
  if (runs_once && is_meant_to_end_process(signal)) sslsigreghndlr(signal, SIG_DFL, 0);
  handler(signal, info, context);
  // Not when the last handler has just unregistered itself and given the signal back.
  if (!is_taken_over(signal)) return;
  // A handler of the host that has passed the signal on to the layer stays where it is.
  if (is_hosts && sslsigprobe(signal) == in_place.function) return;
  reinstall_dispatcher(signal);
  const FormerHandler successor = takeover.displaced.get();
  if (!may_end || successor.function == handler.function || !(recurs || is_raised(signal))) return;
  sslsigreghndlr(signal, successor.function, successor.flags);
  // At once: the signal thread keeps it out, and the next alarm would take it over again.
  if (signal == SIGALRM) unblock_signal(signal);
}

}  // namespace tessel::platform

using namespace tessel::platform;

SslssSystemHandler sslsigprh(int signal, SslssSystemHandler handler, ub4 flags, ub4* former_flags) {
  struct sigaction action = {};
  action.sa_handler = handler;
  action.sa_flags = flags == 0 ? SA_SIGINFO | SA_RESTART : static_cast<int>(flags);
  action.sa_mask = asynchronous_signals();
  for (const int urgent : {SIGUSR2, SIGTERM, SIGRTMIN}) sigdelset(&action.sa_mask, urgent);
  struct sigaction former;
  if (sigaction(signal, &action, &former) != 0) return SIG_ERR;
  if (former_flags != nullptr) *former_flags = former.sa_flags;
  return former.sa_handler;
}

SslssSystemHandler sslsigreghndlr(int signal, SslssSystemHandler handler, ub4 flags) {
  return sslsigprh(signal, handler, flags, nullptr);
}

SslssSystemHandler sslcsig(int signal, SslssSystemHandler handler) {
  return sslsigreghndlr(signal, handler, 0);
}

SslssSystemHandler sslsigreghdlr(int signal, SslssSystemHandler handler) {
  return sslsigreghndlr(signal, handler, 0);
}

SslssSystemHandler sslsigprobe(int signal) {
  struct sigaction action;
  return sigaction(signal, nullptr, &action) == 0 ? action.sa_handler : SIG_ERR;
}

int sslsigaltstack(SlosPayload* payload, void* base, size_t size, ub4 mode) {
  enum : ub8 { kInstall = 1, kQuery, kCompare, kDisable };
  stack_t stack = {.ss_sp = base, .ss_flags = 0, .ss_size = size};
  if ((mode & SSLSS_STACK_REMOVE) == 0) {
    return sigaltstack(&stack, nullptr) == 0 ? 0 : refuse_stack_step(payload, kInstall);
  }
  if (sigaltstack(nullptr, &stack) != 0) return refuse_stack_step(payload, kQuery);
  if (stack.ss_sp != base || stack.ss_size != size) {
    fill_payload(payload,
                 {.code = SSLSS_SYSTEM_REFUSED,
                  .values = {reinterpret_cast<ub8>(stack.ss_sp), stack.ss_size, kCompare}});
    return -1;
  }
  stack.ss_flags = SS_DISABLE;
  return sigaltstack(&stack, nullptr) == 0 ? 0 : refuse_stack_step(payload, kDisable);
}

void sslsscrash() {
  std::signal(SIGABRT, SIG_DFL);
  unblock_signal(SIGABRT);
  std::raise(SIGABRT);
  std::exit(1);
}

boolean sslssIsSynchSignal(int signal) {
  return std::count(std::begin(kSynchronousSignals), std::end(kSynchronousSignals), signal) != 0;
}

boolean sslssisthrsig(int signal) { return sslssIsSynchSignal(signal); }

void sslssBlockAsynchSignals() {
  const sigset_t signals = asynchronous_signals();
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}

int sslsetprec(ub4 precision) {
  constexpr fpu_control_t kPrecisionField = 0x300;
  fpu_control_t control;
  _FPU_GETCW(control);
  control = (control & ~kPrecisionField) | precision;
  _FPU_SETCW(control);
  return 0;
}
