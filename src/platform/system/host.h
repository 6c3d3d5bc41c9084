// What tells this host and this process from others.
#pragma once

#include <array>

#include "base/bytes.h"

namespace tessel::platform {

// Returns 0 or the error number.
int read_host_name(std::span<char> name);

enum class HostLookup { kFound, kUnknownHost, kNoText };

// The first address of `host`, as a numeric text, and the name of that address.
HostLookup look_up_host(const char* host, std::span<char> address, std::span<char> name);
void close_host_database();

// That of the first interface that is up, running and able to broadcast.
using HardwareAddress = std::array<uint8_t, 6>;
bool find_hardware_address(HardwareAddress& address);

bool read_random_bytes(MutableByteSpan buffer);

uint32_t own_process_id();
// Never 0. Another process has another one, also a child, and one whose id was the same.
uint64_t process_mark();

// From an arbitrary origin.
uint64_t monotonic_microseconds();

}  // namespace tessel::platform
