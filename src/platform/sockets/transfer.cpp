#include "platform/sockets/transfer.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/time.h>

#include <algorithm>
#include <cerrno>
#include <ctime>

namespace tessel::platform {
namespace {

using std::chrono::milliseconds;
using std::chrono::nanoseconds;

nanoseconds now() {
  timespec time{};
  clock_gettime(CLOCK_MONOTONIC, &time);
  return std::chrono::seconds(time.tv_sec) + nanoseconds(time.tv_nsec);
}

// The time-out that the owner has given the socket itself, in microseconds; 0: none.
ub4 own_time_out(int socket, int option) {
  timeval limit{};
  socklen_t size = sizeof limit;
  getsockopt(socket, SOL_SOCKET, option, &limit, &size);
  constexpr long kLongest = 4000;
  return static_cast<ub4>(std::min(limit.tv_sec, kLongest) * 1'000'000 + limit.tv_usec);
}

// Whether the owner has told the socket not to wait for all that is asked for.
bool has_own_limit(int socket) {
  return (fcntl(socket, F_GETFL) & O_NONBLOCK) != 0 || own_time_out(socket, SO_RCVTIMEO) != 0;
}

// Calls `transfer` again when a signal has ended it. That alone would renew the socket's own
// time-out, for ever if signals keep coming.
template <typename Transfer>
ssize_t complete(int socket, short event, int time_out_option, Transfer transfer) {
  ssize_t count = transfer();
  if (count >= 0 || errno != EINTR) return count;
  const Deadline deadline(own_time_out(socket, time_out_option));
  do {
    if (wait_for(socket, event, deadline) == 0) {
      errno = EAGAIN;
      return -1;
    }
    count = transfer();
  } while (count < 0 && errno == EINTR);
  return count;
}

Received receive_once(int socket, MutableByteSpan buffer, int flags) {
  const ssize_t count = complete(socket, POLLIN, SO_RCVTIMEO,
                                 [&] { return recv(socket, buffer.data(), buffer.size(), flags); });
  if (count > 0) return {Received::kBytes, static_cast<size_t>(count)};
  if (count == 0) return {Received::kEnd};
  return {errno == EAGAIN ? Received::kTimedOut : Received::kFailed};
}

}  // namespace

Deadline::Deadline(ub4 timeout) {
  if (timeout != 0) end_ = now() + floor<milliseconds>(std::chrono::microseconds(timeout));
}

int Deadline::milliseconds_left() const {
  if (!end_) return -1;
  return static_cast<int>(std::max(ceil<milliseconds>(*end_ - now()), milliseconds(0)).count());
}

short wait_for(int socket, short event, const Deadline& deadline) {
  pollfd request = {.fd = socket, .events = event};
  const int reason = errno;
  while (poll(&request, 1, deadline.milliseconds_left()) < 0) {
    if (errno != EINTR) return 0;
  }
  errno = reason;
  return request.revents;
}

Received receive(int socket, MutableByteSpan buffer, const Deadline& deadline) {
  if (buffer.empty()) return {Received::kEnd};
  const int flags = deadline.exists() ? MSG_DONTWAIT : MSG_WAITALL;
  Received received = receive_once(socket, buffer, flags);
  if (received.outcome == Received::kTimedOut && deadline.exists()) {
    return wait_for(socket, POLLIN, deadline) != 0 ? receive_once(socket, buffer, flags) : received;
  }
  const bool is_short = received.outcome == Received::kBytes && received.count < buffer.size();
  if (is_short && !deadline.exists() && has_own_limit(socket)) return received;
  // With bytes in hand, a failure is left for the next call: recv() would use it up, poll() does
  // not.
  while (received.outcome == Received::kBytes && received.count < buffer.size() &&
         (wait_for(socket, POLLIN, deadline) & (POLLIN | POLLERR)) == POLLIN) {
    const Received more = receive_once(socket, buffer.subspan(received.count), flags);
    received.count += more.count;
    if (more.outcome != Received::kBytes || deadline.exists()) break;
  }
  return received;
}

size_t send_bytes(int socket, ByteSpan bytes, ub4 timeout) {
  const int flags = MSG_NOSIGNAL | (timeout != 0 ? MSG_DONTWAIT : 0);
  size_t sent = 0;
  while (sent < bytes.size()) {
    const ByteSpan rest = bytes.subspan(sent);
    const ssize_t count = complete(socket, POLLOUT, SO_SNDTIMEO,
                                   [&] { return send(socket, rest.data(), rest.size(), flags); });
    if (count > 0) {
      sent += static_cast<size_t>(count);
    } else if (count == 0 || errno != EAGAIN) {
      return 0;
    } else if (timeout == 0 || wait_for(socket, POLLOUT, Deadline(timeout)) == 0) {
      return sent;
    }
  }
  return sent;
}

}  // namespace tessel::platform
