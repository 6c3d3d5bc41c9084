#include "platform/signals/requests.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/syscall.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <utility>

#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

constexpr Moment kLongestWait = 120 * 100;  // hundredths of a second

constinit Pipe signal_threads_pipe;
constinit std::atomic<int> senders = 0;

// Signals that found the pipe full. Their handler cannot wait for room: the thread that it has
// interrupted may hold what the signal thread is waiting for, such as the allocator's lock.
constinit std::atomic<bool> missed_signals[NSIG] = {};

// Not by write(), in which a thread that is being cancelled would end, or wait for that. This may
// be a signal's handler: the signal would be lost, or the cancellation be what it has interrupted.
bool try_to_send(int descriptor, const Request& request) {
  return syscall(SYS_write, descriptor, &request, sizeof request) == sizeof request;
}

bool report_signal(int descriptor, const Request& request) {
  if (try_to_send(descriptor, request)) return true;
  if (errno != EAGAIN) return false;
  missed_signals[request.signal] = true;
  // The signal thread may have emptied the pipe since, and be asleep. This only wakes it.
  try_to_send(descriptor, {.type = RequestType::kAlarmReply});
  return true;
}

bool await_reply(const Pipe& pipe, Request& request) {
  const Moment deadline = read_layer_clock() + kLongestWait;
  for (Moment left = kLongestWait; left > 0; left = deadline - read_layer_clock()) {
    Request reply;
    const Pipe::Arrival arrival = pipe.receive(reply, static_cast<int>(left * 10));
    if (arrival == Pipe::Arrival::kBroken) return false;
    if (arrival == Pipe::Arrival::kRecord && reply.sequence == request.sequence) {
      request = reply;
      return true;
    }
  }
  return false;
}

}  // namespace

bool Pipe::open() {
  opener_ = getpid();
  if (ssOswPipe(ends_) != 0) return false;
  for (const int end : ends_) fcntl(end, F_SETFD, FD_CLOEXEC);
  return true;
}

bool Pipe::is_inherited() const { return opener_ != getpid(); }

bool Pipe::close() {
  bool closed = true;
  for (int& end : ends_) {
    if (end >= 0) closed &= ssOswClose(std::exchange(end, -1)) == 0;
  }
  return closed;
}

Pipe::Arrival Pipe::receive(Request& request, int milliseconds) const {
  pollfd readable = {.fd = ends_[0], .events = POLLIN};
  const int ready = poll(&readable, 1, milliseconds);
  if (ready <= 0) return ready == 0 || errno == EINTR ? Arrival::kNothing : Arrival::kBroken;
  for (size_t have = 0; have < sizeof request;) {
    const ssize_t got =
        read(ends_[0], reinterpret_cast<char*>(&request) + have, sizeof request - have);
    if (got == 0 || (got < 0 && errno != EINTR)) return Arrival::kBroken;
    if (got > 0) have += got;
  }
  return Arrival::kRecord;
}

bool send_request(int descriptor, const Request& request) {
  while (!try_to_send(descriptor, request)) {
    if (errno != EINTR && errno != EAGAIN) return false;
    pollfd writable = {.fd = descriptor, .events = POLLOUT};
    poll(&writable, 1, -1);
  }
  return true;
}

bool send_to_signal_thread(const Request& request) {
  const Pipe& pipe = signal_threads_pipe;
  if (!is_threaded() || pipe.is_inherited()) {
    errno = EBADF;
    return false;
  }
  const BlockedSignals blocked(deferrable_signals());  // a handler that jumped would stay counted
  ++senders;
  const auto send = request.type == RequestType::kSignal ? report_signal : send_request;
  const bool sent = send(is_threaded() ? pipe.write_end() : -1, request);
  --senders;
  return sent;
}

bool ask_signal_thread(Pipe& replies, Request& request) {
  static constinit std::atomic<ub8> latest_request = 0;
  request.sequence = ++latest_request;
  request.reply_descriptor = replies.write_end();
  const bool sent = send_to_signal_thread(request);
  const bool answered = sent && await_reply(replies, request);
  // A reply that is still to come would be written into whatever had its descriptor by then.
  if (answered || !sent) replies.close();
  return answered;
}

Pipe& request_pipe() { return signal_threads_pipe; }

bool open_request_pipe() {
  if (signal_threads_pipe.is_inherited()) {  // what follows is the other process's
    senders = 0;
    for (std::atomic<bool>& missed : missed_signals) missed = false;
  }
  return signal_threads_pipe.open() &&
         fcntl(signal_threads_pipe.write_end(), F_SETFL, O_WRONLY | O_NONBLOCK) == 0;
}

// One sweep over the missed signals for each record of the pipe, so that neither keeps the other
// waiting. A signal that is missed behind the sweep has left a record in the pipe.
Pipe::Arrival receive_request(Request& request, int milliseconds) {
  static constinit int next_signal = 1;
  while (next_signal < NSIG) {
    const int signal = next_signal++;
    if (!missed_signals[signal] || !missed_signals[signal].exchange(false)) continue;
    request = {.type = RequestType::kSignal, .signal = signal};
    return Pipe::Arrival::kRecord;
  }
  next_signal = 1;
  return signal_threads_pipe.receive(request, milliseconds);
}

bool has_senders() { return senders != 0; }

}  // namespace tessel::platform
