#include "platform/signals/requests.h"

#include <poll.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <utility>

#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

constexpr sb4 kLongestWait = 120 * 100;  // hundredths of a second

constinit Pipe signal_threads_pipe;
constinit std::atomic<int> senders = 0;

bool await_reply(const Pipe& pipe, Request& request) {
  const ub4 deadline = sslssgettime() + kLongestWait;
  for (sb4 left = kLongestWait; left > 0; left = time_between(sslssgettime(), deadline)) {
    Request reply;
    const Pipe::Arrival arrival = pipe.receive(reply, left * 10);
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
  return ssOswPipe(ends_) == 0;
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
  ssize_t written;
  do {
    written = write(descriptor, &request, sizeof request);
  } while (written < 0 && errno == EINTR);
  return written == sizeof request;
}

bool send_to_signal_thread(const Request& request) {
  const Pipe& pipe = signal_threads_pipe;
  if (!is_threaded() || pipe.is_inherited()) {
    errno = EBADF;
    return false;
  }
  const BlockedSignals blocked(deferrable_signals());  // a handler that jumped would stay counted
  ++senders;
  const bool sent = send_request(is_threaded() ? pipe.write_end() : -1, request);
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
  if (signal_threads_pipe.is_inherited()) senders = 0;  // they are in the other process
  return signal_threads_pipe.open();
}

bool has_senders() { return senders != 0; }

}  // namespace tessel::platform
