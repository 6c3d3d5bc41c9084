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

Received receive_once(int socket, MutableByteSpan buffer, int flags) {
  ssize_t count = 0;
  do {
    count = recv(socket, buffer.data(), buffer.size(), flags);
  } while (count < 0 && errno == EINTR);
  if (count > 0) return {Received::kBytes, static_cast<size_t>(count)};
  if (count == 0) return {Received::kEnd};
  return {errno == EAGAIN ? Received::kTimedOut : Received::kFailed};
}

// Whether the owner has told the socket not to wait for all that is asked for.
bool has_own_limit(int socket) {
  if ((fcntl(socket, F_GETFL) & O_NONBLOCK) != 0) return true;
  timeval limit{};
  socklen_t size = sizeof limit;
  getsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, &size);
  return limit.tv_sec != 0 || limit.tv_usec != 0;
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

bool send_all(int socket, ByteSpan bytes, ub4 timeout) {
  const int flags = MSG_NOSIGNAL | (timeout != 0 ? MSG_DONTWAIT : 0);
  while (!bytes.empty()) {
    const ssize_t count = send(socket, bytes.data(), bytes.size(), flags);
    if (count > 0) {
      bytes = bytes.subspan(static_cast<size_t>(count));
    } else if (count < 0 && errno == EAGAIN && timeout != 0) {
      if (wait_for(socket, POLLOUT, Deadline(timeout)) == 0) return false;
    } else if (count == 0 || errno != EINTR) {
      return false;
    }
  }
  return true;
}

}  // namespace tessel::platform
