// Units to the codes of a multibyte set, in bulk. Needs has_shuffle_and_popcount().
//
// The entry of a unit in a compressed block is found by counting the bits before it in a bitmap of
// four words. The lane notes where the entries of each word end, when it first meets the block;
// after that a unit costs one count, and nothing branches on which unit it is.
#pragma once

#include <bitset>

#include "convert/bulk/batch.h"

namespace tessel::convert {

class TableLane {
 public:
  static constexpr size_t kStretch = 256;

  // Names the table, which is the same each time. The first call clears 8 KB, which a run that has
  // no use for the lane must not pay for.
  void prepare(locale::EncodeTable table);

  // Takes at most kStretch units, for which `out` has room. It stops before the first that has no
  // entry of two or three bytes, or whose block has a shared lead.
  [[gnu::target("ssse3,popcnt")]] Progress encode(Units units, uint8_t* out);

 private:
  static constexpr size_t kGroupSize = 64;  // the units of one word of a bitmap
  static constexpr size_t kGroupsInBlock = locale::kByteValues / kGroupSize;
  static constexpr size_t kGroups = locale::kByteValues * kGroupsInBlock;

  [[gnu::target("popcnt")]] size_t find_entries(Units units, size_t at, uint32_t* entries) const;
  [[gnu::target("popcnt")]] bool learn_block(size_t high_byte);

  const lxdum* blocks_ = nullptr;
  std::bitset<locale::kByteValues> learnt_;

  // By group. The last two mean something only where the first is not 0.
  uint64_t present_[kGroups];
  uint32_t ends_[kGroups];  // of an entry after the group's last, from the start of the table
  uint8_t entry_sizes_[kGroups];
};

}  // namespace tessel::convert
