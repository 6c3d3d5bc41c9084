// The records that travel through the signal thread's pipe. Each is written by one call and is far
// shorter than PIPE_BUF, so records of several writers never mix.
#pragma once

#include <tesselcore/signals.h>

#include <atomic>

#include "platform/threads/native_thread.h"

namespace tessel::platform {

enum class RequestType : ub4 { kSignal, kAlarm, kAlarmReply, kWatch, kKill, kStop };

struct Request {
  RequestType type;
  int signal;            // kSignal, kWatch, kKill
  ThreadNumber thread;   // who asks for an alarm; whom to signal
  int reply_descriptor;  // kAlarm, kStop
  ub8 sequence;          // kAlarm and its reply
  ub4 handler_id;        // kAlarm
  ub4 delay;             // kAlarm, in hundredths of a second
  ub4 failure;           // kAlarmReply: 0, or a payload code
  ub4 expiry;            // kAlarmReply
  ub1 unused[48];
};
static_assert(sizeof(Request) == 88);

class Pipe {
 public:
  bool open();
  bool close();

  int write_end() const { return ends_[1]; }
  // Whether it came with a fork, so that its reader is in another process.
  bool is_inherited() const;

  enum class Arrival { kRecord, kNothing, kBroken };
  // An interruption counts as kNothing, like the end of the time; a negative time has no end.
  Arrival receive(Request& request, int milliseconds) const;

 private:
  int ends_[2] = {-1, -1};
  std::atomic<pid_t> opener_ = 0;
};

// Safe in a signal handler. The second fails unless the layer is threaded; a kSignal request never
// waits there.
bool send_request(int descriptor, const Request& request);
bool send_to_signal_thread(const Request& request);

// Sends a request and waits, for two minutes at most, for its reply, which takes its place. It
// closes `replies`, which must be open.
bool ask_signal_thread(Pipe& replies, Request& request);

// The signal thread's own pipe; open while the layer is threaded.
Pipe& request_pipe();
bool open_request_pipe();
// Takes the next request, as Pipe::receive() does.
Pipe::Arrival receive_request(Request& request, int milliseconds);

// Whether a request may still arrive. Once the layer is unthreaded, this ends soon, provided that
// the pipe is being read; to close it before would give a late request to whatever had its
// descriptor next.
bool has_senders();

}  // namespace tessel::platform
