// The signal thread. It serves the records of its pipe, and outlives its own faults as far as the
// host allows: the fault handler jumps back to the top of the loop, which mends the list that was
// being walked and serves the record again. Because of that jump, its code keeps its state here and
// uses no guards.
#pragma once

#include <atomic>
#include <csetjmp>

#include "platform/signals/requests.h"
#include "platform/signals/table.h"

namespace tessel::platform {

struct SignalThread {
  enum class Start { kUnderWay, kDone, kFailed };

  SslssNotify notify;
  int poll_milliseconds;
  std::atomic<Start> start = Start::kUnderWay;
  bool watched[NSIG] = {};

  Request request = {};
  volatile bool has_request = false;  // read, and not yet served
  Progress progress = {};

  sigjmp_buf* volatile landing = nullptr;  // where the next fault goes; null ends the process
  volatile int last_answer = SSLSS_ANSWER_RECOVER;
  volatile int allowed_answer = SSLSS_ANSWER_RECOVER;  // the last answer of the last recovery

  // Tells the host of an event and keeps the answer; one of the answers ends the process.
  void tell_host(int event, void* data = nullptr);
};

// Of the calling thread: whether the host is calling from inside its SslssNotify.
bool is_signal_thread(ThreadNumber thread = known_thread());

// Has the signal thread serve a request that needs no answer. It does so at once when it calls this
// itself, as its pipe may be full, and has no other reader.
bool pass_to_signal_thread(const Request& request);

// In threaded mode, returns when the signal thread has served what it was sent before.
void let_signal_thread_catch_up();

// For the child of a fork: a thread that it does not have may have been changing the mode. The fork
// cannot wait for that, since the change may be waiting for the host.
void forget_mode_change();

// The handler of the thread's faults; its argument is the SignalThread.
void on_signal_thread_fault(int signal, void* argument, int* pass_on);

// What the thread does after a fault has landed it at the top of its loop.
void recover_from_fault(SignalThread& thread);

inline void answer_alarm_request(const Request& request, ub4 failure, ub4 expiry) {
  send_request(request.reply_descriptor, {.type = RequestType::kAlarmReply,
                                          .thread = request.thread,
                                          .sequence = request.sequence,
                                          .failure = failure,
                                          .expiry = expiry});
}

}  // namespace tessel::platform
