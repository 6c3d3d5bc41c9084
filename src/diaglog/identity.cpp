// The host's name and address, and unique ids.
#include <tesselcore/diaglog_system.h>

#include <algorithm>
#include <cerrno>

#include "base/byte_order.h"
#include "base/byte_writer.h"
#include "platform/system/host.h"

using namespace tessel;

namespace {

// The bytes of a unique id. Numbers are big-endian.
struct UniqueId {
  uint8_t clock_high[2];  // bits 47 to 32 of the microseconds
  uint8_t clock_low[4];
  uint8_t process[2];
  uint8_t variant;
  // The low half of this byte is free for the source because bits 51 to 48 of the clock are
  // dropped.
  uint8_t clock_top_and_source;  // bits 55 to 52, and where the node comes from
  platform::HardwareAddress node;
};
// The struct is copied out whole and printed by its offsets, so it must have no padding.
static_assert(sizeof(UniqueId) == SLDM_UID_SIZE);

constexpr uint8_t kVariant = 0xE1;
constexpr uint8_t kHardwareNode = 4;
constexpr uint8_t kRandomNode = 6;
constexpr uint8_t kMulticastBit = 1;  // which no interface's own address has

// Dashes go before bytes 6, 8 and 10, which gives groups of 12, 4 and 4 hex digits and then the
// node. `text` needs room for two characters a byte, three dashes and the terminator.
void print_id(ByteSpan id, std::span<char> text) {
  ByteWriter writer(text);
  for (size_t at = 0; at < id.size(); ++at) {
    if (at == offsetof(UniqueId, process) || at == offsetof(UniqueId, variant) ||
        at == offsetof(UniqueId, node)) {
      writer.put('-');
    }
    writer.append_hex(id[at], 2);
  }
  writer.terminate();
}

}  // namespace

ub4 sldmInit(sldmctx* system, VlmMem* memory) {
  if (system == nullptr) return ZIR_NULL_POINTER;
  system->buffer_owner = nullptr;
  system->memory = memory;
  if (const int error = platform::read_host_name(system->host_name)) {
    return error == EFAULT ? ZIR_HOST_NAME_FAULT : ZIR_NO_HOST_NAME;
  }
  return sldmGetHostInfo(system->host_name, system->host_address, sizeof system->host_address,
                         system->host_name, SLDM_MAX_HOST_NAME);
}

ub4 sldmTerm(sldmctx*) {
  platform::close_host_database();
  return ZIR_OK;
}

ub4 sldmGetHostInfo(const char* host, char* address, size_t address_size, char* name,
                    size_t name_size) {
  if (host == nullptr || address == nullptr || name == nullptr) return ZIR_NULL_POINTER;
  char wanted[SLDM_MAX_HOST_NAME + 1];
  // A name of exactly SLDM_MAX_HOST_NAME characters still fits with its terminator. The scan stops
  // one character later, so an unterminated `host` is not read further.
  if (strnlen(host, sizeof wanted) > SLDM_MAX_HOST_NAME) return ZIR_HOST_NAME_TOO_LONG;
  // The copy has to come before the clearing: sldmInit() passes the same buffer as `host` and
  // `name`, and the lookup would otherwise get an empty name.
  copy_terminated(wanted, host);
  std::memset(address, 0, address_size);
  std::memset(name, 0, name_size);

  switch (platform::look_up_host(wanted, {address, address_size}, {name, name_size})) {
    case platform::HostLookup::kUnknownHost: return ZIR_HOST_UNKNOWN;
    case platform::HostLookup::kNoText: return ZIR_HOST_LOOKUP_FAILED;
    case platform::HostLookup::kFound: break;
  }
  return ZIR_OK;
}

// The text lives in `system`, so the next call with the same context overwrites it.
ub4 sldmCreateUid(sldmctx* system, const char** text) {
  if (system == nullptr || text == nullptr) return ZIR_NULL_POINTER;
  if (sldmui(system, system->uid) != ZIR_OK) return ZIR_NO_UNIQUE_ID;
  print_id(system->uid, system->uid_text);
  *text = system->uid_text;
  return ZIR_OK;
}

// `bytes` needs room for SLDM_UID_SIZE bytes and is left untouched on failure. Random bytes are
// preferred for the node, and the hardware address is the fallback.
ub4 sldmui(sldmctx*, ub1* bytes) {
  const uint64_t clock = platform::monotonic_microseconds();
  UniqueId id{.variant = kVariant};
  store_big<uint16_t>(id.clock_high, clock >> 32);
  store_big<uint32_t>(id.clock_low, clock);
  store_big<uint16_t>(id.process, platform::own_process_id());
  // If the clock's bits 55 to 48 are 0xA7, this keeps 0xA0, and a random node makes it 0xA6.
  id.clock_top_and_source = clock >> 48 & 0xF0;

  if (platform::read_random_bytes(id.node)) {
    id.clock_top_and_source |= kRandomNode;
    id.node[0] |= kMulticastBit;
  } else if (platform::find_hardware_address(id.node)) {
    id.clock_top_and_source |= kHardwareNode;
  } else {
    return SLDM_FAILED;
  }
  std::memcpy(bytes, &id, sizeof id);
  return ZIR_OK;
}

ub4 sldmrand(sldmctx*, void* buffer, size_t length) {
  return platform::read_random_bytes(mutable_byte_span(buffer, length)) ? 0 : SLDM_FAILED;
}

ub4 sldmhostid(sldmctx*, void* buffer, size_t length) {
  platform::HardwareAddress address;
  if (!platform::find_hardware_address(address)) return SLDM_FAILED;
  // A short buffer gets the leading bytes of the address; in a longer one the bytes beyond the
  // address are not set.
  copy_bytes(buffer, byte_span(address.data(), std::min(length, address.size())));
  return ZIR_OK;
}
