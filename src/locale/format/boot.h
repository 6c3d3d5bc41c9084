// The boot file: the directory of all language-data objects. Entry i describes the object in slot
// i of an object list. Entries are grouped by type and ascend by id within a type; entry 0 stands
// for the boot object itself.
#pragma once

#include <string_view>

#include "locale/format/object.h"

namespace tessel::locale {
// The boot file has a range of entries for each object type below this.
inline constexpr unsigned kBootObjectTypes = 10;
}  // namespace tessel::locale

struct lxbooth {
  uint32_t version;  // at least kMinimumFormatVersion in a file
  uint32_t release;
  uint32_t size;  // bytes of the whole file
  uint32_t reserved_word;
  uint32_t flags;  // kBootBuiltinMask
  // The first slot of each object type; the last value is the number of entries.
  uint16_t starts[tessel::locale::kBootObjectTypes + 1];
  uint16_t reserved_half;
  uint8_t marker;    // kBootMarker
  uint8_t platform;  // kPlatformAscii, kPlatformBigEndian
  uint8_t padding[2];
};
static_assert(sizeof(lxbooth) == 48);
static_assert(offsetof(lxbooth, starts) == 20 && offsetof(lxbooth, marker) == 44);

namespace tessel::locale {

inline constexpr uint8_t kBootMarker = 0xA5;
inline constexpr uint32_t kBootDefaultList = 0x1;
inline constexpr uint32_t kBootBuiltinData = 0x2;
inline constexpr uint32_t kBootBuiltinMask = kBootDefaultList | kBootBuiltinData;
inline constexpr uint32_t kBuiltinBootVersion = 0x01100000;
inline constexpr uint32_t kBuiltinBootRelease = 0x0B100000;
inline constexpr uint16_t kObjectIdMask = 0x3FFF;
inline constexpr size_t kLongestObjectName = 28;
// The default object list has this many slots, so the character sets must end within them.
inline constexpr uint16_t kDefaultListSlots = 549;

struct BootEntry {
  uint32_t size;  // bytes of the object
  uint16_t type;
  uint16_t id_field;  // the id, and two flag bits above kObjectIdMask
  uint8_t name_size;  // with the NUL; 0 in an empty entry
  char name_text[kLongestObjectName + 1];
  uint8_t variant;  // of a territory: the language that this variant belongs to
  uint8_t group;    // of a territory with variants: this one's number, then the last one's

  constexpr uint16_t id() const { return id_field & kObjectIdMask; }
  constexpr uint16_t id_flags() const { return static_cast<uint16_t>(id_field & ~kObjectIdMask); }
  constexpr unsigned variant_number() const { return group >> 4U; }
  constexpr unsigned last_variant_number() const { return group & 0x0FU; }
  constexpr std::string_view name() const {
    const size_t length = name_size == 0 ? 0 : name_size - 1U;
    return {name_text, length < kLongestObjectName ? length : kLongestObjectName};
  }
};
static_assert(sizeof(BootEntry) == 40);
static_assert(offsetof(BootEntry, name_text) == 9 && offsetof(BootEntry, variant) == 38);

class BootView {
 public:
  explicit BootView(const void* object) : header_(static_cast<const lxbooth*>(object)) {}

  const lxbooth& header() const { return *header_; }
  bool is_builtin() const { return (header_->flags & kBootBuiltinMask) != 0; }
  uint16_t entry_count() const { return header_->starts[kBootObjectTypes]; }

  // The slots [first_slot, end_slot) hold the objects of `type`, which is below kBootObjectTypes.
  uint16_t first_slot(unsigned type) const { return header_->starts[type]; }
  uint16_t end_slot(unsigned type) const { return header_->starts[type + 1]; }

  const BootEntry& entry(size_t slot) const { return entries()[slot]; }
  std::span<const BootEntry> entries() const {
    return {record_at<BootEntry>(header_, sizeof(lxbooth)), entry_count()};
  }
  std::span<const BootEntry> entries(unsigned type) const {
    return entries().first(end_slot(type)).subspan(first_slot(type));
  }

 private:
  const lxbooth* header_;
};

}  // namespace tessel::locale
