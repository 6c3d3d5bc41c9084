// What all language-data objects have in common.
//
// An object is the image of one ".nlb" file: a 92-byte header, a fixed part whose shape depends on
// the object's type, and a variable part that an offset table in the fixed part cuts into items.
// The last item holds the object's name. The headers of this folder describe each type once, for
// the builder (tools/datagen), the loader and the readers: a record for the fixed part, and a view
// that is one pointer wide and reads an image that is loaded, checked and in the machine's order.
#pragma once

#include <tesselcore/locale_area.h>

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>

struct lxdoh {
  uint32_t lxdohver;   // format version, at least kMinimumFormatVersion
  uint32_t lxdohrver;  // release of the data
  uint32_t lxdohsiz;   // bytes, this header included
  uint32_t lxdohvar;   // bytes of the variable part: the last entry of the offset table
  uint32_t lxdoh4pd;
  uint16_t lxdohotp;  // LX_OBJECT_*
  uint16_t lxdohub2pad;
  uint8_t lxdohnum;
  uint8_t lxdohsea;   // kObjectSeal
  uint8_t lxdohplt;   // kPlatformAscii, kPlatformBigEndian
  char lxdohinf[64];  // where the data comes from, NUL-terminated
  uint8_t lxdohpad;
};
static_assert(sizeof(lxdoh) == 92);
static_assert(offsetof(lxdoh, lxdohotp) == 20 && offsetof(lxdoh, lxdohinf) == 27);

namespace tessel::locale {

inline constexpr uint32_t kMinimumFormatVersion = 0x02100000;
inline constexpr uint8_t kObjectSeal = 'Z';
inline constexpr size_t kObjectSizeUnit = 8;  // sizes are compared after rounding up to this

// Platform flags of an object header and of the boot header.
inline constexpr uint8_t kPlatformAscii = 0x01;  // clear: the names are in EBCDIC
inline constexpr uint8_t kPlatformBigEndian = 0x10;
inline constexpr uint8_t kNativeByteOrder =
    std::endian::native == std::endian::big ? kPlatformBigEndian : 0;

// The record that lies `offset` bytes from `base` within one image.
template <typename Record>
const Record* record_at(const void* base, size_t offset) {
  return static_cast<const Record*>(
      static_cast<const void*>(static_cast<const uint8_t*>(base) + offset));
}

// Item `index` of the variable part that follows `fixed`, as whole records.
template <typename Record, typename FixedPart, typename Offset>
std::span<const Record> item_records(const FixedPart* fixed, const Offset* offsets, size_t index) {
  const size_t bytes = offsets[index + 1] - offsets[index];
  return {record_at<Record>(fixed, sizeof(FixedPart) + offsets[index]), bytes / sizeof(Record)};
}

// The record whose member `key` equals `key` in a table sorted by it, or null.
template <typename Record>
const Record* find_by_key(std::span<const Record> table, uint32_t key) {
  size_t low = 0;
  size_t high = table.size();
  while (low < high) {
    const size_t middle = (low + high) / 2;
    if (table[middle].key == key) return &table[middle];
    if (table[middle].key < key) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return nullptr;
}

}  // namespace tessel::locale
