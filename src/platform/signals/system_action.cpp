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

struct Takeover {
  std::atomic<SslssSystemHandler> former_handler = nullptr;  // null is SIG_DFL
  std::atomic<ub4> former_flags = 0;
  std::atomic<ub4> install_flags = 0;
  std::atomic<bool> in_force = false;
  // What the dispatcher was last put back in place of.
  std::atomic<SslssSystemHandler> displaced_handler = nullptr;
  std::atomic<ub4> displaced_flags = 0;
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

bool is_dispatcher_in_place(int signal) {
  struct sigaction action;
  return sigaction(signal, nullptr, &action) == 0 && action.sa_handler == dispatcher() &&
         (action.sa_flags & SA_SIGINFO) != 0;
}

bool take_over_signal(int signal, SslssSystemHandler handler, ub4 registration_flags) {
  struct sigaction former;
  if (sigaction(signal, nullptr, &former) != 0) return false;
  Takeover& takeover = takeovers[signal];
  if (former.sa_handler != dispatcher()) {
    takeover.former_flags = former.sa_flags;
    takeover.former_handler = former.sa_handler;
  }
  // A handler that goes on being called keeps the conditions that it asked for. That it be called
  // once only is not one for the dispatcher.
  const bool keeps_flags = former.sa_handler != SIG_DFL && former.sa_handler != SIG_IGN &&
                           (registration_flags & SSLSS_DISPOSITION) == 0;
  const ub4 wanted_flags = system_flags(registration_flags);
  ub4 flags = keeps_flags ? (former.sa_flags & ~SA_RESETHAND) | SA_SIGINFO : wanted_flags;
  // Threads share the dispatcher, and each may have a stack of its own for it.
  if (former.sa_handler == dispatcher()) flags |= (former.sa_flags | wanted_flags) & SA_ONSTACK;
  takeover.install_flags = flags;
  if (sslsigreghndlr(signal, handler, flags) == SIG_ERR) return false;
  takeover.in_force = true;
  return true;
}

bool give_back_signal(int signal) {
  takeovers[signal].in_force = false;
  struct sigaction action = {};
  action.sa_handler = takeovers[signal].former_handler;
  action.sa_flags = static_cast<int>(takeovers[signal].former_flags);
  return sigaction(signal, &action, nullptr) == 0;
}

void retake_signal(int signal) {
  Takeover& takeover = takeovers[signal];
  ub4 flags = 0;
  const SslssSystemHandler former = sslsigprh(signal, dispatcher(), takeover.install_flags, &flags);
  if (former == SIG_ERR) return;
  if (former != dispatcher()) {
    takeover.former_flags = flags;
    takeover.former_handler = former;
  }
  takeover.in_force = true;
}

bool reinstall_dispatcher(int signal) {
  Takeover& takeover = takeovers[signal];
  ub4 flags = 0;
  const SslssSystemHandler displaced =
      sslsigprh(signal, dispatcher(), takeover.install_flags, &flags);
  if (displaced == SIG_ERR) return false;
  if (displaced != dispatcher()) {
    takeover.displaced_flags = flags;
    takeover.displaced_handler = displaced;
  }
  return true;
}

bool is_taken_over(int signal) { return takeovers[signal].in_force; }

bool has_former_handler(int signal) {
  const SslssSystemHandler handler = takeovers[signal].former_handler;
  return handler != SIG_DFL && handler != SIG_IGN;
}

void call_former_handler(int signal, void* info, void* context, bool recurs) {
  Takeover& takeover = takeovers[signal];
  const SslssSystemHandler handler = takeover.former_handler;
  if (handler == SIG_DFL || handler == SIG_IGN) return;
  const bool may_end = may_end_process(signal);
  const bool runs_once = (takeover.former_flags & SA_RESETHAND) != 0;
  takeover.displaced_handler = runs_once ? SIG_DFL : handler;
  // Alarms may ring meanwhile, in any thread.
  if (may_end && runs_once && signal != SIGALRM) sslsigreghndlr(signal, SIG_DFL, 0);
  if ((takeover.former_flags & SA_SIGINFO) != 0) {
    as_handler<void (*)(int, siginfo_t*, void*)>(handler)(signal, static_cast<siginfo_t*>(info),
                                                          context);
  } else {
    handler(signal);
  }
  // Not when the last handler has just unregistered itself and given the signal back.
  if (!is_taken_over(signal)) return;
  reinstall_dispatcher(signal);
  const SslssSystemHandler successor = takeover.displaced_handler;
  if (!may_end || successor == handler || !(recurs || is_raised(signal))) return;
  sslsigreghndlr(signal, successor, takeover.displaced_flags);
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
  // A thread that was cancelled where the handler begins would take the signal along; but not a
  // fault, whose handler is often left by a jump that restores no mask.
  if (!sslssIsSynchSignal(signal)) action.sa_mask.__val[0] |= kCancellationBit;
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
