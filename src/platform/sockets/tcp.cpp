#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <tesselcore/os_calls.h>
#include <tesselcore/tcp.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <optional>

#include "base/byte_writer.h"
#include "base/owned_memory.h"
#include "platform/sockets/transfer.h"

namespace tessel::platform {
namespace {

constexpr int kBacklog = 128;

std::optional<int> system_family(int family) {
  switch (family) {
    case SLPU_ANY_FAMILY: return AF_UNSPEC;
    case SLPU_IPV4: return AF_INET;
    case SLPU_IPV6: return AF_INET6;
    default: return std::nullopt;
  }
}

socklen_t address_length(const sockaddr* address) {
  return address->sa_family == AF_INET ? sizeof(sockaddr_in) : sizeof(sockaddr_in6);
}

// Closes a socket that turned out useless, keeping the errno that says why. Returns -1.
int abandon(int socket) {
  const int reason = errno;
  ssOswClose(socket);
  errno = reason;
  return -1;
}

struct FreeAddresses {
  void operator()(addrinfo* list) const { freeaddrinfo(list); }
};
using AddressList = std::unique_ptr<addrinfo, FreeAddresses>;

// The addresses of `host`, or null.
AddressList resolve(const char* host, ub2 port, int family, int resolver_flags) {
  const std::optional<int> wanted_family = system_family(family);
  if (!wanted_family) return nullptr;
  char service[8];
  ByteWriter digits(service, sizeof service);
  digits.append_decimal(port);
  digits.terminate();

  const addrinfo hints = {
      .ai_flags = resolver_flags, .ai_family = *wanted_family, .ai_socktype = SOCK_STREAM};
  addrinfo* found = nullptr;
  return AddressList(getaddrinfo(host, service, &hints, &found) == 0 ? found : nullptr);
}

int make_socket(const addrinfo& address, int flags) {
  return ssOswSocket(address.ai_family, address.ai_socktype | SOCK_CLOEXEC | flags,
                     address.ai_protocol);
}

// An unconnected socket for the first address of `host` that can have one, and that address.
int slputcpsockaddr(const char* host, ub2 port, int family, int resolver_flags, sockaddr* address) {
  const AddressList found = resolve(host, port, family, resolver_flags);
  int socket = -1;
  for (const addrinfo* entry = found.get(); entry != nullptr && socket < 0;
       entry = entry->ai_next) {
    socket = make_socket(*entry, 0);
    if (socket >= 0) std::memcpy(address, entry->ai_addr, entry->ai_addrlen);
  }
  return socket;
}

// Connections that are under way.
using Attempts = SmallVector<pollfd, 8>;

bool begin_connecting(const addrinfo& address, Attempts& attempts) {
  const int socket = make_socket(address, SOCK_NONBLOCK);
  if (socket < 0) return false;
  const bool has_begun =
      (connect(socket, address.ai_addr, address.ai_addrlen) == 0 || errno == EINPROGRESS) &&
      attempts.push_back({.fd = socket, .events = POLLOUT});
  if (!has_begun) abandon(socket);
  return has_begun;
}

// Takes out those that have ended. Returns one that has succeeded, or -1 with the errno of a
// failure.
int take_connected(Attempts& attempts) {
  for (size_t index = attempts.size(); index-- > 0;) {
    const pollfd attempt = attempts[index];
    if (attempt.revents == 0) continue;
    attempts[index] = attempts.back();
    attempts.pop_back();
    int failure = 0;
    socklen_t size = sizeof failure;
    if (getsockopt(attempt.fd, SOL_SOCKET, SO_ERROR, &failure, &size) == 0 && failure == 0) {
      return attempt.fd;
    }
    if (failure != 0) errno = failure;
    abandon(attempt.fd);
  }
  return -1;
}

// Returns a socket, which waits, for the first of the addresses that answers. The next one is tried
// when one has failed, or the latest has used up its share of the time; that may still answer, as a
// distant host does, and is awaited to the end.
int connect_to_any(const addrinfo* next, const Deadline& deadline) {
  size_t untried = 0;
  for (const addrinfo* entry = next; entry != nullptr; entry = entry->ai_next) ++untried;
  Attempts attempts;
  int connected = -1;
  bool in_time = true;
  while (connected < 0 && (untried != 0 || (in_time && !attempts.empty()))) {
    const Deadline share = deadline.share(std::max<size_t>(untried, 1));
    if (untried != 0) {
      const bool has_begun = begin_connecting(*next, attempts);
      next = next->ai_next;
      if (--untried != 0 && !has_begun) continue;
    }
    if (attempts.empty()) continue;
    in_time = wait_for_any({attempts.data(), attempts.size()}, share);
    if (in_time) connected = take_connected(attempts);
  }
  for (const pollfd& attempt : attempts) abandon(attempt.fd);
  if (connected >= 0) fcntl(connected, F_SETFL, fcntl(connected, F_GETFL) & ~O_NONBLOCK);
  return connected;
}

void set_port(sockaddr_storage& address, ub2 port) {
  if (address.ss_family == AF_INET) {
    reinterpret_cast<sockaddr_in&>(address).sin_port = htons(port);
  } else {
    reinterpret_cast<sockaddr_in6&>(address).sin6_port = htons(port);
  }
}

int name_result(int system_result) {
  switch (system_result) {
    case 0: return SLPU_NAME_OK;
    case EAI_AGAIN: return SLPU_NAME_TRY_AGAIN;
    case EAI_BADFLAGS: return SLPU_NAME_BAD_FLAGS;
    case EAI_FAIL: return SLPU_NAME_FAILED;
    case EAI_FAMILY: return SLPU_NAME_BAD_FAMILY;
    case EAI_MEMORY: return SLPU_NAME_NO_MEMORY;
    case EAI_NONAME: return SLPU_NAME_UNKNOWN;
    default: return SLPU_NAME_OTHER_FAILURE;
  }
}

}  // namespace

int connect_to_peer_of(int connected, ub2 port, ub4 timeout) {
  sockaddr_storage storage;
  socklen_t size = sizeof storage;
  auto* address = reinterpret_cast<sockaddr*>(&storage);
  if (getpeername(connected, address, &size) != 0) return -1;
  set_port(storage, port);
  const addrinfo peer = {.ai_family = storage.ss_family,
                         .ai_socktype = SOCK_STREAM,
                         .ai_addrlen = size,
                         .ai_addr = address};
  return connect_to_any(&peer, Deadline(timeout));
}

}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

boolean slputcpinit() { return 1; }

int slputcpopen(const char* host, ub2 port) { return slputcpopen3(host, port, SLPU_ANY_FAMILY, 0); }

int slputcpopen2(const char* host, ub2 port, int family) {
  return slputcpopen3(host, port, family, 0);
}

int slputcpopen3(const char* host, ub2 port, int family, ub4 timeout) {
  const AddressList addresses = resolve(host, port, family, 0);
  return connect_to_any(addresses.get(), Deadline(timeout));
}

int slputcplisten(ub2 port, void* address) {
  return slputcplisten2(nullptr, port, SLPU_IPV4, address);
}

int slputcplisten2(const char* host, ub2 port, int family, void* address) {
  auto* bound = static_cast<sockaddr*>(address);
  const int socket = slputcpsockaddr(host, port, family, AI_PASSIVE, bound);
  if (socket < 0) return -1;
  socklen_t length = address_length(bound);
  const bool listening = bind(socket, bound, length) == 0 &&
                         getsockname(socket, bound, &length) == 0 && listen(socket, kBacklog) == 0;
  return listening ? socket : abandon(socket);
}

int slputcpaccept(int listener) { return accept4(listener, nullptr, nullptr, SOCK_CLOEXEC); }

int slputcpclose(int socket) { return ssOswClose(socket); }

sb8 slputcpread(int socket, void* buffer, size_t length) {
  return slputcpread2(socket, buffer, length, 0);
}

sb8 slputcpread2(int socket, void* buffer, size_t length, ub4 timeout) {
  const Received received = receive(socket, mutable_byte_span(buffer, length), Deadline(timeout));
  if (received.outcome == Received::kTimedOut || received.outcome == Received::kFailed) return -1;
  return static_cast<sb8>(received.count);
}

sb8 slputcprecv(int socket, void* buffer, size_t length) { return recv(socket, buffer, length, 0); }

size_t slputcpwrite(int socket, const void* data, size_t length) {
  return send_bytes(socket, byte_span(data, length), 0);
}

int slputcpnameinfo(const void* address, char* host, size_t host_size, char* service,
                    size_t service_size, ub4 flags) {
  const int system_flags = ((flags & SLPU_NUMERIC_HOST) != 0 ? NI_NUMERICHOST : 0) |
                           ((flags & SLPU_NUMERIC_SERVICE) != 0 ? NI_NUMERICSERV : 0) |
                           ((flags & SLPU_NAME_REQUIRED) != 0 ? NI_NAMEREQD : 0) |
                           ((flags & SLPU_LOCAL_PART_ONLY) != 0 ? NI_NOFQDN : 0);
  const auto* peer = static_cast<const sockaddr*>(address);
  return name_result(getnameinfo(peer, address_length(peer), host,
                                 static_cast<socklen_t>(host_size), service,
                                 static_cast<socklen_t>(service_size), system_flags));
}
