// The shape that all checked objects share, whatever their type: a fixed part, and items after it.
#pragma once

#include <optional>
#include <string_view>

#include "base/bytes.h"
#include "locale/format/object.h"

namespace tessel::locale {

// 0 for a type whose objects are taken as they come.
size_t fixed_part_size(unsigned type);

// The record of an object's fixed part, given its header.
template <typename Record>
Record& fixed_part(lxdoh& object) {
  return *reinterpret_cast<Record*>(&object);
}

// The offset table of an object of a checked type, whose fixed part is in the machine's order.
class ItemTable {
 public:
  explicit ItemTable(const lxdoh& object);

  // Whether the offsets are in order and every item lies within the object.
  bool is_sound() const;

  // These need a sound table. The last item is the name.
  size_t count() const { return count_; }
  MutableByteSpan item(size_t index) const;
  MutableByteSpan name_item() const { return item(count_ - 1); }
  std::string_view name() const;

 private:
  size_t offset(size_t index) const { return narrow_ != nullptr ? narrow_[index] : wide_[index]; }

  const lxdoh* object_;
  const uint16_t* narrow_ = nullptr;  // one of these two is the table
  const uint32_t* wide_ = nullptr;
  size_t count_ = 0;
  size_t base_;
};

// The records after the TableHead of an item of a named object. Nothing if they do not fit in it.
std::optional<MutableByteSpan> counted_records(MutableByteSpan item, size_t count,
                                               size_t record_size);

// Whether what the tables of an object hold leads a reader only to places within the object. It
// must be in the machine's order and have passed lxlchkobj.
bool has_sound_contents(const lxdoh& object);

// Parts of that: the normalisation tables of AL16UTF16, and the mappings of a profile.
bool has_sound_normalisation(const lxdcs& charset);
bool has_sound_mappings(const lxdoh& profile);

}  // namespace tessel::locale
