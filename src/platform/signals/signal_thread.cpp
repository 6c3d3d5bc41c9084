#include "platform/signals/signal_thread.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "base/owned_memory.h"
#include "platform/signals/control.h"
#include "platform/signals/operations.h"
#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"
#include "platform/threads/ownership.h"

namespace tessel::platform {
namespace {

constexpr ub4 kLeastPoll = 10;  // milliseconds, in place of none, which would keep a core busy
constexpr int kFaultSignals[] = {SIGSEGV, SIGBUS, SIGILL};

// What threaded mode holds, from sslssinit() to sslssterm().
struct Running {
  sltsctx* context;
  SignalThread* state;
  ThreadNumber thread;
};

constinit pthread_mutex_t mode_mutex = PTHREAD_MUTEX_INITIALIZER;
constinit ThreadNumber mode_changer = kNoThread;

// A handler that interrupted a change of mode would wait for a signal thread that is not there, or
// jump away with the mutex. The signal thread inherits the mask.
class [[nodiscard]] ModeLock {
 public:
  ModeLock() : blocked_(deferrable_signals()) {
    guard_layer_mutex_over_forks();
    taken_ = acquire_unless_owner(mode_mutex, mode_changer);
  }
  ModeLock(const ModeLock&) = delete;
  ModeLock& operator=(const ModeLock&) = delete;
  ~ModeLock() {
    if (taken_) release_as_owner(mode_mutex, mode_changer);
  }

  // False when the host is calling from inside a change.
  bool is_taken() const { return taken_; }

 private:
  BlockedSignals blocked_;
  NoCancellation no_cancellation_;  // a change waits for the signal thread
  bool taken_;
};

constinit Running running = {};
constinit std::atomic<ThreadNumber> serving_thread = kNoThread;  // set by itself

// Undoes what a foreign sigaction() has done to the signals in use. Those from before threaded mode
// are left to the host's handlers, but not to a dispatcher that lacks the signal's information: it
// would take each ring of this thread for the timer's, and have it rung again for ever.
void restore_dispatcher(const SignalThread& thread) {
  for (int signal = 1; signal <= kHighestSignal; ++signal) {
    if (!is_taken_over(signal) || is_dispatcher_in_place(signal)) continue;
    if (!thread.watched[signal] && !is_dispatcher(sslsigprobe(signal))) continue;
    acquire_layer_mutex();
    if (is_taken_over(signal)) reinstall_dispatcher(signal);
    sslssrecursivemx_release(&layer_mutex());
    if (signal == SIGALRM) restart_silenced_timer();  // which may have rung for the other handler
  }
}

// Sends SIGALRM to the alarm's owner. If that has ended, the alarm is left to ring_anywhere().
void ring(Timer& timer) {
  timer.handler->is_ringing = true;
  if (timer.owner == kNoThread) return;
  if (signal_thread(timer.owner, SIGALRM, value_of(Ring::kForOwner)) == 0) return;
  timer.owner = kNoThread;
}

// Has whichever thread the system chooses hear the alarms without an owner. Some may have rung in
// vain before, while the timer's own signal was pending.
void ring_anywhere() {
  const auto is_unheard = [](Handler& handler) {
    return handler.is_ringing && handler.timer->owner == kNoThread;
  };
  if (process_slot(SIGALRM).handlers.find<Handler>(is_unheard) == nullptr) return;
  sigqueue(getpid(), SIGALRM, value_of(Ring::kForAny));
}

// Rings each alarm that expired by `moment`, and returns whether there was any. Unless
// `whatever_state`, a handler that is disabled is not disturbed; one that is held may be awaited.
bool wake_owners(Progress& progress, Moment moment, bool whatever_state) {
  bool any_expired = false;
  while (Timer* timer = take_timer_due_by(moment, progress)) {
    any_expired = true;
    progress.phase = Phase::kServing;
    if (whatever_state || timer->handler->state != HandlerState::kDisabled) ring(*timer);
  }
  progress.phase = Phase::kServing;
  ring_anywhere();
  return any_expired;
}

void serve_timer_signal(Progress& progress) {
  sslsetprec(SSLSS_PRECISION_DOUBLE);
  acquire_layer_mutex();
  const bool any_expired = wake_owners(progress, read_layer_clock(), false);
  // After the last alarm it may be running still, from restart_silenced_timer().
  if (any_expired || !timer_chain().empty()) arm_for_first_timer();
  sslssrecursivemx_release(&layer_mutex());
  if (any_expired) return;
  // The frame that held the real information has gone by now.
  siginfo_t info = {};
  info.si_signo = SIGALRM;
  info.si_code = SI_KERNEL;
  progress.phase = Phase::kServing;
  call_former_handler(former_handler(SIGALRM), SIGALRM, &info, nullptr);
}

void serve_alarm_request(const Request& request, Progress& progress) {
  acquire_layer_mutex();
  TimerResult result = set_timer(request.handler_id, request.delay, request.thread, progress);
  if (request.delay != 0 && wake_owners(progress, read_layer_clock() - kOverdue, true) &&
      !arm_for_first_timer()) {
    result.failure = SSLSS_TIMER_FAILED;
  }
  sslssrecursivemx_release(&layer_mutex());
  answer_alarm_request(request, result.failure, result.expiry);
}

void serve(SignalThread& thread, const Request& request) {
  switch (request.type) {
    case RequestType::kSignal:
      if (request.signal == SIGALRM) return serve_timer_signal(thread.progress);
      return sslssHelperAsynchHdlr(&thread, request.signal);
    case RequestType::kAlarm: return serve_alarm_request(request, thread.progress);
    case RequestType::kWatch: thread.watched[request.signal] = true; return;
    case RequestType::kKill: signal_thread(request.thread, request.signal); return;
    case RequestType::kStop: send_request(request.reply_descriptor, request); return;
    case RequestType::kAlarmReply: return;
  }
}

void serve_until_stopped(SignalThread& thread) {
  sigjmp_buf top;
  if (sigsetjmp(top, /*savemask=*/1) != 0) recover_from_fault(thread);
  thread.landing = &top;
  while (thread.has_request || thread.request.type != RequestType::kStop) {
    sslssBlockAsynchSignals();  // the host may have registered a handler from inside its answer
    thread.progress.phase = Phase::kIdle;
    restore_dispatcher(thread);
    if (!thread.has_request) {
      const Pipe::Arrival arrival = receive_request(thread.request, thread.poll_milliseconds);
      if (arrival == Pipe::Arrival::kBroken) break;
      if (arrival == Pipe::Arrival::kNothing) continue;
      thread.has_request = true;
      // It has to know the rings that may follow.
      if (thread.request.type == RequestType::kSignal) restore_dispatcher(thread);
    }
    serve(thread, thread.request);
    thread.has_request = false;
  }
  thread.landing = nullptr;
}

// The handlers are in the thread's own table, and go with it. False without memory.
bool register_fault_handlers(SignalThread& thread) {
  const auto handler = reinterpret_cast<SslssHandler>(on_signal_thread_fault);
  constexpr ub4 kFlags = SSLSS_RUN_LAST | SSLSS_EXCLUSIVE | SSLSS_INTERRUPTING;
  return std::ranges::all_of(kFaultSignals, [&](int signal) {
    return register_handler(nullptr, signal, handler, &thread, kFlags) > 0;
  });
}

void* run_signal_thread(void* argument) {
  SignalThread& thread = *static_cast<SignalThread*>(argument);
  serving_thread = current_thread();
  const bool started = register_fault_handlers(thread);
  if (!started) thread.tell_host(SSLSS_EVENT_FAULT);
  thread.start = started ? SignalThread::Start::kDone : SignalThread::Start::kFailed;
  thread.start.notify_all();
  if (started) serve_until_stopped(thread);
  return nullptr;
}

// Unthreaded, the last handler of the process's table gave its signal back, though threads may have
// kept handlers of their own from when the layer was threaded before.
void retake_signals_in_use() {
  const LayerLock lock;
  for (int signal = 1; signal <= kHighestSignal; ++signal) {
    if (count_handlers(signal) == 0) continue;
    if (!is_taken_over(signal)) retake_signal(signal);
    // Ignored while all its handlers were disabled. Enabling one does not undo that any more.
    const bool may_be_off = signal == SIGALRM || has_only_disabled(signal);
    if (may_be_off && sslsigprobe(signal) == SIG_IGN) switch_on(signal);
  }
}

bool launch(SslssNotify notify, ub4 poll_milliseconds) {
  running.context = sltsini();
  const ub4 poll = poll_milliseconds == 0 ? kLeastPoll : poll_milliseconds;
  running.state = create<SignalThread>(notify, static_cast<int>(poll));
  if (running.context == nullptr || running.state == nullptr || !open_request_pipe()) return false;
  set_threaded(true);
  retake_signals_in_use();
  if (start_thread(run_signal_thread, running.state, {}, running.thread) != 0) return false;
  running.state->start.wait(SignalThread::Start::kUnderWay);
  if (running.state->start == SignalThread::Start::kDone) return true;
  join_thread(running.thread);
  return false;
}

// The caller stands in for the signal thread, which has gone.
void serve_late_requests() {
  constexpr int kLongestWait = 1000;  // milliseconds; a sender may have been cancelled
  serving_thread = current_thread();
  bool more_may_come = true;
  for (int waits = 0; more_may_come && waits < kLongestWait; ++waits) {
    more_may_come = has_senders();
    Request request;
    while (receive_request(request, more_may_come ? 1 : 0) == Pipe::Arrival::kRecord) {
      serve(*running.state, request);
      if (request_pipe().is_inherited()) return;  // the host has forked, and this is the child
    }
  }
  serving_thread = kNoThread;
}

bool leave_threaded_mode() {
  set_threaded(false);
  if (!request_pipe().is_inherited()) serve_late_requests();
  ring_unheard_timers();
  give_back_unused_signals();
  const bool closed = request_pipe().close();
  const Running ended = std::exchange(running, {});
  destroy(ended.state);
  return sltster(ended.context) == 0 && closed;
}

// Whether a fork has brought another process's threaded mode, maybe half begun or half ended.
bool has_foreign_mode() { return running.context != nullptr && request_pipe().is_inherited(); }

// Frees none of it: the other process may have done so while it was being copied.
void drop_foreign_mode() {
  set_threaded(false);
  give_back_unused_signals();
  running = {};
}

// Then the caller must not wait for whoever is changing the mode, who may be waiting for it. A
// child that the host forks from there is another matter.
bool is_on_signal_thread() { return is_signal_thread() && !request_pipe().is_inherited(); }

}  // namespace

bool pass_to_signal_thread(const Request& request) {
  if (!is_on_signal_thread()) return send_to_signal_thread(request);
  serve(*running.state, request);
  return true;
}

void let_signal_thread_catch_up() {
  const BlockedSignals blocked(deferrable_signals());  // a handler that jumped would leave the pipe
  Pipe replies;
  Request request = {.type = RequestType::kAlarm};  // of no handler, so there is only the answer
  if (!is_signal_thread() && replies.open()) ask_signal_thread(replies, request);
}

void SignalThread::tell_host(int event, void* data) {
  const int answer = notify == nullptr ? SSLSS_ANSWER_CARRY_ON : notify(event, data);
  if (answer == SSLSS_ANSWER_END_PROCESS) sslsscrash();
  const bool nothing_to_recover = event == SSLSS_EVENT_DROPPED && answer == SSLSS_ANSWER_RECOVER;
  last_answer = nothing_to_recover ? SSLSS_ANSWER_CARRY_ON : answer;
}

bool is_signal_thread(ThreadNumber thread) {
  return thread != kNoThread && thread == serving_thread;
}

void forget_mode_change() {
  if (mode_changer != kNoThread && mode_changer == known_thread()) return;
  mode_mutex = PTHREAD_MUTEX_INITIALIZER;
  mode_changer = kNoThread;
  request_pipe().close();  // at once, before the child has files by these numbers
}

int start_signal_thread(ub4 threaded, SslssNotify notify, ub4 poll_milliseconds) {
  if (threaded == 0 || is_on_signal_thread()) return 0;
  const ModeLock lock;
  if (!lock.is_taken()) return 0;
  if (has_foreign_mode()) drop_foreign_mode();
  if (is_threaded() || launch(notify, poll_milliseconds)) return 0;
  leave_threaded_mode();
  return -1;
}

int stop_signal_thread() {
  if (is_on_signal_thread()) return -1;
  const ModeLock lock;
  if (!lock.is_taken()) return -1;
  if (has_foreign_mode()) drop_foreign_mode();
  if (!is_threaded()) return 0;
  // Until the thread is known to have gone, all that it uses must stay.
  Pipe replies;
  Request stop = {.type = RequestType::kStop};
  if (!replies.open() || !ask_signal_thread(replies, stop)) return -1;
  join_thread(running.thread);
  return leave_threaded_mode() ? 0 : -1;
}

}  // namespace tessel::platform

using namespace tessel::platform;

void sslssHelperAsynchHdlr(void* signal_thread, int signal) {
  static_cast<SignalThread*>(signal_thread)->tell_host(SSLSS_EVENT_SIGNAL, &signal);
}

int sslssThreadKill(SlosPayload* payload, ub4 thread, int signal) {
  enum : ub8 { kNotThreaded = 1, kNotSent = 2 };
  clear_code(payload);
  if (!is_threaded()) return refuse(payload, SSLSS_KILL_FAILED, kNotThreaded);
  if (pass_to_signal_thread({.type = RequestType::kKill, .signal = signal, .thread = thread})) {
    return 0;
  }
  fill_payload(payload, {SSLSS_KILL_FAILED, errno, {kNotSent}});
  return -1;
}
