// Receiving and sending within a time, whatever signals arrive meanwhile.
#pragma once

#include <poll.h>
#include <tesselcore/types.h>

#include <chrono>
#include <optional>
#include <span>

#include "base/bytes.h"

namespace tessel::platform {

// The end of a time-out that starts now.
class Deadline {
 public:
  // In microseconds, which are cut to whole milliseconds; 0: there is none.
  explicit Deadline(ub4 timeout) : Deadline(std::chrono::microseconds(timeout), now()) {}
  // Of a time-out that began at `start`.
  Deadline(std::chrono::microseconds timeout, std::chrono::nanoseconds start);

  static std::chrono::nanoseconds now();

  bool exists() const { return end_.has_value(); }
  // For the first of `count` waits that are to share what is left. All but the last take at most a
  // second, also without a deadline.
  Deadline share(size_t count) const;
  // For poll(): -1 without a deadline.
  int milliseconds_left() const;

 private:
  std::optional<std::chrono::nanoseconds> end_;  // on the monotonic clock
};

// Whether any request has been met, or its socket has failed, in time.
bool wait_for_any(std::span<pollfd> requests, const Deadline& deadline);

// The poll() events of a socket, once it has `event` or has failed; 0 when none came in time.
short wait_for(int socket, short event, const Deadline& deadline);

// As slputcpopen3(), but to another port of the host that `connected` leads to, whose name may by
// now have another address.
int connect_to_peer_of(int connected, ub2 port, ub4 timeout);

struct Received {
  // After a time-out more may come. A failure is reported only once: what follows it looks like an
  // orderly end.
  enum Outcome : uint8_t { kBytes, kEnd, kTimedOut, kFailed };

  Outcome outcome;
  size_t count = 0;
};

// As slputcpread2().
Received receive(int socket, MutableByteSpan buffer, const Deadline& deadline);

// The same, but content with what comes first.
Received receive_first(int socket, MutableByteSpan buffer, const Deadline& deadline);

// Sends all of `bytes`, unless the peer takes none for `timeout` microseconds (0: for as long as
// the socket itself waits). Returns how many were sent, or 0 for a failure.
size_t send_bytes(int socket, ByteSpan bytes, ub4 timeout);

}  // namespace tessel::platform
