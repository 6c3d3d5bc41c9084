// A string-preparation profile (RFC 3454). All values are Unicode values: UTF-16 units, or
// surrogate pairs with the high unit in the upper half.
#pragma once

#include "locale/format/object.h"

namespace tessel::locale {

enum ProfileFlag : uint32_t {
  kProfileRefuseUnassigned = 0x1,
  kProfileNormalise = 0x20000,
  kProfileCheckDirection = 0x40000,
};

enum ProfileSection : size_t {
  kUnassignedSection = 0,           // ValueRange
  kMappingSection = 1,              // ProfileMappingHead and its three arrays
  kProhibitedSection = 2,           // ValueRange
  kDirectionProhibitedSection = 3,  // values
  kRightToLeftSection = 4,          // ValueRange
  kLeftToRightSection = 5,          // ValueRange
  kProfileNameItem = 14,
  kProfileItems = 15,
};

struct ProfileObject {
  lxdoh header;
  uint32_t flags;  // ProfileFlag
  uint32_t offsets[kProfileItems + 1];
  uint16_t id;
  uint16_t reserved;
};
static_assert(sizeof(ProfileObject) == 164 && offsetof(ProfileObject, offsets) == 96);

struct ValueRange {
  uint32_t lowest;
  uint32_t highest;
};

// Followed by the start of each mapped value's replacement, and by the end of the last.
struct ProfileMappingHead {
  uint32_t mapped_offset;        // of the sorted values that are mapped, in bytes from this head
  uint32_t replacements_offset;  // of their replacements, likewise
};

class ProfileView {
 public:
  explicit ProfileView(const void* object) : fixed_(static_cast<const ProfileObject*>(object)) {}

  bool has(ProfileFlag flag) const { return (fixed_->flags & flag) != 0; }

  // `section` is a ProfileSection. Both kinds are sorted.
  std::span<const ValueRange> ranges(size_t section) const {
    return item_records<ValueRange>(fixed_, fixed_->offsets, section);
  }
  std::span<const uint32_t> values(size_t section) const {
    return item_records<uint32_t>(fixed_, fixed_->offsets, section);
  }

  std::span<const uint32_t> mapped_values() const {
    if (values(kMappingSection).empty()) return {};
    const ProfileMappingHead* head = mapping_head();
    return {record_at<uint32_t>(head, head->mapped_offset),
            (head->replacements_offset - head->mapped_offset) / sizeof(uint32_t)};
  }

  // What replaces mapped_values()[index]; empty when the character is deleted.
  std::span<const uint32_t> replacement(size_t index) const {
    const ProfileMappingHead* head = mapping_head();
    const auto* starts = record_at<uint32_t>(head + 1, 0);
    return {record_at<uint32_t>(head, head->replacements_offset) + starts[index],
            (starts[index + 1] - starts[index]) % 256U};
  }

 private:
  const ProfileMappingHead* mapping_head() const {
    return record_at<ProfileMappingHead>(values(kMappingSection).data(), 0);
  }

  const ProfileObject* fixed_;
};

}  // namespace tessel::locale
