/*
 * Answers questions about the machine and the running process by asking the C library and the
 * kernel. Host lookups and the interface scan free the lists they are given before they return, on
 * failure too. The process mark is built from the process id and the monotonic time, then kept in
 * an atomic that a forked child clears.
 */
#include "platform/system/host.h"

#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netpacket/packet.h>
#include <pthread.h>
#include <tesselcore/os_calls.h>

#include <atomic>
#include <ctime>

#include "platform/system/descriptor.h"

namespace tessel::platform {
namespace {

std::atomic<uint64_t> known_mark = 0;

}  // namespace

int read_host_name(std::span<char> name) {
  return gethostname(name.data(), name.size()) == 0 ? 0 : errno;
}

// NI_NAMEREQD makes a missing name an error instead of repeating the number as text. With kNoText,
// `address` may already be filled.
HostLookup look_up_host(const char* host, std::span<char> address, std::span<char> name) {
  const addrinfo hints{.ai_socktype = SOCK_STREAM};
  addrinfo* found = nullptr;
  if (getaddrinfo(host, nullptr, &hints, &found) != 0) return HostLookup::kUnknownHost;

  const auto describe = [found](std::span<char> text, int flags) {
    return getnameinfo(found->ai_addr, found->ai_addrlen, text.data(), text.size(), nullptr, 0,
                       flags) == 0;
  };
  const bool described = describe(address, NI_NUMERICHOST) && describe(name, NI_NAMEREQD);
  freeaddrinfo(found);
  return described ? HostLookup::kFound : HostLookup::kNoText;
}

void close_host_database() { endhostent(); }

bool find_hardware_address(HardwareAddress& address) {
  constexpr unsigned kWanted = IFF_UP | IFF_BROADCAST | IFF_RUNNING;
  ifaddrs* interfaces = nullptr;
  if (getifaddrs(&interfaces) != 0) return false;

  bool found = false;
  for (const ifaddrs* entry = interfaces; entry != nullptr && !found; entry = entry->ifa_next) {
    const auto* link = reinterpret_cast<const sockaddr_ll*>(entry->ifa_addr);
    // All three flags must be set at once. An interface may have no address, so null is ruled out
    // before the family is read.
    found = (entry->ifa_flags & kWanted) == kWanted && link != nullptr &&
            link->sll_family == AF_PACKET && link->sll_halen == address.size();
    if (found) std::memcpy(address.data(), link->sll_addr, address.size());
  }
  freeifaddrs(interfaces);
  return found;
}

bool read_random_bytes(MutableByteSpan buffer) {
  const int device = ssOswOpen("/dev/urandom", O_RDONLY | O_CLOEXEC, 0);
  if (device < 0) return false;
  const size_t count = read_fully(device, buffer);
  ssOswClose(device);
  // A short read counts as failure, though part of the buffer is then already overwritten.
  return count == buffer.size();
}

uint32_t own_process_id() { return getpid(); }

uint64_t process_mark() {
  uint64_t known = known_mark.load(std::memory_order_relaxed);
  if (known != 0) return known;
  static pthread_once_t once = PTHREAD_ONCE_INIT;
  pthread_once(&once, [] { pthread_atfork(nullptr, nullptr, [] { known_mark = 0; }); });
  // The id fills the upper half, so the mark is not 0: id 5 at microsecond 7 gives 0x500000007. Of
  // threads that race here one stores its mark, and the others find that one in `known`.
  const uint64_t mark = uint64_t{own_process_id()} << 32 | (monotonic_microseconds() & UINT32_MAX);
  return known_mark.compare_exchange_strong(known, mark) ? mark : known;
}

uint64_t monotonic_microseconds() {
  timespec now{};
  clock_gettime(CLOCK_MONOTONIC, &now);
  // Rounds down: 2 s and 5999 ns give 2000005.
  return uint64_t{1000000} * now.tv_sec + now.tv_nsec / 1000;
}

}  // namespace tessel::platform
