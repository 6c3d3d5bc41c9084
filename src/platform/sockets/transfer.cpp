#include "platform/sockets/transfer.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/time.h>

#include <algorithm>
#include <cerrno>
#include <ctime>

namespace tessel::platform {
namespace {

using std::chrono::microseconds;
using std::chrono::milliseconds;
using std::chrono::nanoseconds;

// The time-out that the owner has given the socket itself; 0: none.
microseconds own_time_out(int socket, int option) {
  timeval limit{};
  socklen_t size = sizeof limit;
  getsockopt(socket, SOL_SOCKET, option, &limit, &size);
  constexpr long kLongest = 2'000'000;  // for poll()
  return std::chrono::seconds(std::min(limit.tv_sec, kLongest)) + microseconds(limit.tv_usec);
}

// Calls `transfer` again when a signal has ended it. That alone would renew the socket's own
// time-out, for ever if signals keep coming.
template <typename Transfer>
ssize_t complete(int socket, short event, int time_out_option, int flags, Transfer transfer) {
  const nanoseconds start = Deadline::now();
  ssize_t count = transfer(flags);
  if (count >= 0 || errno != EINTR) return count;
  const Deadline deadline(own_time_out(socket, time_out_option), start);
  if (deadline.exists()) flags |= MSG_DONTWAIT;
  do {
    if (wait_for(socket, event, deadline) == 0) {
      errno = EAGAIN;
      return -1;
    }
    count = transfer(flags);
  } while (count < 0 && errno == EINTR);
  return count;
}

int waiting_flag(const Deadline& deadline) {
  return deadline.exists() ? MSG_DONTWAIT : MSG_WAITALL;
}

Received receive_once(int socket, MutableByteSpan buffer, int flags) {
  const ssize_t count = complete(socket, POLLIN, SO_RCVTIMEO, flags, [&](int how) {
    return recv(socket, buffer.data(), buffer.size(), how);
  });
  if (count > 0) return {Received::kBytes, static_cast<size_t>(count)};
  if (count == 0) return {Received::kEnd};
  return {errno == EAGAIN ? Received::kTimedOut : Received::kFailed};
}

}  // namespace

Deadline::Deadline(microseconds timeout, nanoseconds start) {
  if (timeout != microseconds(0)) end_ = start + floor<milliseconds>(timeout);
}

nanoseconds Deadline::now() {
  timespec time{};
  clock_gettime(CLOCK_MONOTONIC, &time);
  return std::chrono::seconds(time.tv_sec) + nanoseconds(time.tv_nsec);
}

Deadline Deadline::share(size_t count) const {
  if (count == 1) return *this;
  nanoseconds time = std::chrono::seconds(1);
  if (end_) time = std::min(time, (*end_ - now()) / static_cast<int64_t>(count));
  Deadline first = *this;
  first.end_ = now() + time;
  return first;
}

int Deadline::milliseconds_left() const {
  if (!end_) return -1;
  return static_cast<int>(std::max(ceil<milliseconds>(*end_ - now()), milliseconds(0)).count());
}

bool wait_for_any(std::span<pollfd> requests, const Deadline& deadline) {
  const int reason = errno;
  int count = 0;
  while ((count = poll(requests.data(), requests.size(), deadline.milliseconds_left())) < 0) {
    if (errno != EINTR) return false;
  }
  errno = reason;
  return count != 0;
}

short wait_for(int socket, short event, const Deadline& deadline) {
  pollfd request = {.fd = socket, .events = event};
  return wait_for_any({&request, 1}, deadline) ? request.revents : short{0};
}

Received receive_first(int socket, MutableByteSpan buffer, const Deadline& deadline) {
  const int flags = deadline.exists() ? MSG_DONTWAIT : 0;
  const Received received = receive_once(socket, buffer, flags);
  if (received.outcome != Received::kTimedOut || !deadline.exists()) return received;
  return wait_for(socket, POLLIN, deadline) != 0 ? receive_once(socket, buffer, flags) : received;
}

Received receive(int socket, MutableByteSpan buffer, const Deadline& deadline) {
  if (buffer.empty()) return {Received::kEnd};
  const nanoseconds start = Deadline::now();
  Received received = receive_once(socket, buffer, waiting_flag(deadline));
  if (received.outcome == Received::kTimedOut && deadline.exists()) {
    return receive_first(socket, buffer, deadline);
  }
  if (received.outcome != Received::kBytes || received.count == buffer.size()) return received;

  Deadline limit = deadline;
  if (!deadline.exists()) {
    // Either a signal has cut it short, or what the owner has told the socket about waiting.
    if ((fcntl(socket, F_GETFL) & O_NONBLOCK) != 0) return received;
    limit = Deadline(own_time_out(socket, SO_RCVTIMEO), start);
  }
  // With bytes in hand, a failure is left for the next call: recv() would use it up, poll() does
  // not.
  while (received.count < buffer.size() &&
         (wait_for(socket, POLLIN, limit) & (POLLIN | POLLERR)) == POLLIN) {
    const Received more = receive_once(socket, buffer.subspan(received.count), waiting_flag(limit));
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
    const ssize_t count = complete(socket, POLLOUT, SO_SNDTIMEO, flags, [&](int how) {
      return send(socket, rest.data(), rest.size(), how);
    });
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
