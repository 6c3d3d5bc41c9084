// A view of a time-zone image. It trusts every count and position: files are checked once, when
// they are loaded (soundness.h).
//
//   if (const ub4 status = check_image(zones)) return status;
//   const Image image(zones);
//   const ZoneEntry zone = image.zone(id);
//   sb4 oldest_offset = image.row_of(zone.first).offset;
#pragma once

#include <tesselcore/timezone.h>

#include "base/byte_order.h"
#include "timezone/format.h"

namespace tessel::timezone {

// Entry `index` of a table that may not be aligned.
template <typename Entry>
Entry table_entry(const void* table, size_t index) {
  return load<Entry>(static_cast<const ub1*>(table) + index * sizeof(Entry));
}

// A number that orders date-times to the second. `time` points to an LdiDate at any alignment.
inline int64_t time_key(const void* time) {
  // After the year come month to second, most significant first, and a byte of padding.
  constexpr uint64_t kMonthToSecond = 0x0000'FFFF'FFFF'FF00;
  const auto bytes = load<uint64_t>(time);
  return static_cast<int64_t>(bytes << 48 | (byte_swapped(bytes) & kMonthToSecond));
}

// A change of a zone's rules.
struct Transition {
  LdiDate time;
  sb4 offset;
  ub1 flag;
};

class Image {
 public:
  explicit Image(const void* bytes) : bytes_(static_cast<const ub1*>(bytes)) {}

  ImageHeader header() const { return load<ImageHeader>(bytes_); }
  ub4 size() const { return load<ub4>(bytes_ + offsetof(ImageHeader, size)); }
  const ub1* at(ub4 position) const { return bytes_ + position; }
  const char* text(ub4 position) const { return reinterpret_cast<const char*>(at(position)); }

  ZoneEntry zone(ub2 id) const { return table_entry<ZoneEntry>(at(sizeof(ImageHeader)), id); }
  NameEntry name(ub4 index) const {
    return table_entry<NameEntry>(table(offsetof(ImageHeader, names)), index);
  }
  OffsetRow row(ub4 index) const {
    return table_entry<OffsetRow>(table(offsetof(ImageHeader, rows)), index);
  }

  // By the index of a transition.
  const ub1* time_bytes(ub4 index) const {
    return table(offsetof(ImageHeader, times)) + index * sizeof(LdiDate);
  }
  LdiDate time_of(ub4 index) const { return load<LdiDate>(time_bytes(index)); }
  OffsetRow row_of(ub4 index) const {
    return row(table_entry<ub2>(table(offsetof(ImageHeader, row_indexes)), index));
  }
  ub1 flag_of(ub4 index) const { return table(offsetof(ImageHeader, flags))[index]; }
  const char* abbreviation_of(ub4 index) const { return text(row_of(index).abbreviation); }
  Transition transition(ub4 index) const {
    return {time_of(index), row_of(index).offset, flag_of(index)};
  }

 private:
  // By where the header has its position: header() would copy all the other fields too.
  const ub1* table(size_t field) const { return at(load<ub4>(bytes_ + field)); }

  const ub1* bytes_;
};

// What every operation asks first. Returns an LTZ_ status.
inline ub4 check_image(const void* image) {
  if (image == nullptr) return LTZ_MISSING;
  if (load<ub4>(image) != kMagic) return LTZ_UNUSABLE;
  const ub1* version = Image(image).at(offsetof(ImageHeader, layout_version));
  return load<ub2>(version) == kLayoutVersion ? LTZ_OK : LTZ_LAYOUT;
}

inline bool is_usable(const void* image) { return check_image(image) == LTZ_OK; }

inline ub2 primary_id(ub2 id) {
  const Synonym* synonym = find_synonym(id);
  return synonym != nullptr ? synonym->primary_id() : id;
}

// The directory entry of a zone that has transitions. Returns an LTZ_ status.
inline ub4 find_zone(const ltzfile* zones, ub2 id, ZoneEntry& zone) {
  if (const ub4 status = check_image(zones)) return status;
  if (!is_zone_id(id)) return LTZ_BAD_ID;
  zone = Image(zones).zone(id);
  return zone.count != 0 ? LTZ_OK : LTZ_NOT_FOUND;
}

// Copies a text of the image with its NUL, in the handle's family of character sets.
ub4 copy_text(const lxhnd* handle, lxglo* glo, const char* text, char* out, ub4 size);

}  // namespace tessel::timezone
