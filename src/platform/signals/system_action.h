// The layer's dealings with the system's handler of a signal. There is one of those a process, so
// what the layer displaced is kept once too, whichever thread's registration displaced it.
#pragma once

#include <tesselcore/signals.h>

#include <csignal>

namespace tessel::platform {

sigset_t asynchronous_signals();
// All but a thread's own faults, for where no handler may come between. Of the signals that count
// as synchronous, the others may come at any moment too: that of the time limit, for one.
sigset_t deferrable_signals();

void unblock_signal(int signal);

// Whether the caller may have interrupted the allocator.
bool may_be_in_handler();

// Whether the kernel raised a signal, rather than a process or a thread.
inline bool is_from_kernel(const void* info) {
  return info == nullptr || static_cast<const siginfo_t*>(info)->si_code > 0;
}

// Whether a signal that has its information was sent to the process, and not to the one thread.
inline bool is_for_process(const void* info) {
  return info != nullptr && static_cast<const siginfo_t*>(info)->si_code != SI_TKILL;
}

// The dispatcher has two entries. The host may install a handler over the first one,
// sslsshandler(), that passes signals on to it, or puts it back to be rid of them. When the layer
// takes such a signal again, as it does for threaded mode, it comes in by the second, above that
// handler. The first then stands for what the handler found: called by it, it leads to the older
// handler only, and back in place, it has the signal to itself again. With one entry, the two would
// call each other for ever.
SslssSystemHandler dispatcher();
void dispatch_above_host(int signal, void* info, void* context);
bool is_dispatcher(SslssSystemHandler handler);  // either entry
// Whether the second entry is in use, so that the first is being called by the host's handler.
bool is_host_between(int signal);
// Forgets a host's handler that has put the first entry back in its own place. Whoever asks for
// what lies below the layer's entry does this first.
void forget_host_that_left(int signal);
// With the signal's information, too: a host that has put it back by signal() has taken that away,
// and with it the difference between the kernel's signals and others.
bool is_dispatcher_in_place(int signal);

// These return false when the system refuses. The first two need the layer's lock.

// Installs `handler`, the dispatcher or a disposition, as registration flags ask.
bool take_over_signal(int signal, SslssSystemHandler handler, ub4 registration_flags);
bool give_back_signal(int signal);
bool reinstall_dispatcher(int signal);

// Undoes give_back_signal(), or what the host has done to the dispatcher. Needs the lock too.
void retake_signal(int signal);

// From take_over_signal() to give_back_signal().
bool is_taken_over(int signal);

// What the system called before the dispatcher.
struct FormerHandler {
  SslssSystemHandler function;
  ub4 flags;

  bool exists() const { return function != SIG_DFL && function != SIG_IGN; }
  void operator()(int signal, void* info, void* context) const;
};

// Below the first entry, and below whichever is in use.
FormerHandler oldest_handler(int signal);
FormerHandler former_handler(int signal);

// Calls a former handler, if there is one. As that may install itself again, the dispatcher is put
// back afterwards; but not when it has left the end of the process to the default action, or to
// another handler. `recurs` tells of a fault that comes again once it returns.
void call_former_handler(const FormerHandler& handler, int signal, void* info, void* context,
                         bool recurs = false);

}  // namespace tessel::platform
