#include "convert/bulk/table_lane.h"

#include <algorithm>

#include "convert/bulk/squeeze.h"

namespace tessel::convert {
namespace {

constexpr size_t kLanes = 4;

// By the size of an entry: its part of the four bytes that end with it.
constexpr uint32_t kEntryBytes[] = {0, 0, 0xFFFF0000, 0xFFFFFF00};

// Stores four entries without the zero bytes that pad them, and scribbles on up to 16 bytes.
[[gnu::target("ssse3")]] size_t store_entries(uint8_t* out, __m128i entries) {
  const __m128i lanes = _mm_srli_epi32(entries, 8);
  const __m128i fronts = _mm_shuffle_epi8(lanes, _mm_set_epi64x(0, 0x0D0C'0908'0504'0100));
  const unsigned padding = _mm_movemask_epi8(_mm_cmpeq_epi8(fronts, _mm_setzero_si128()));
  return store_squeezed(out, lanes, kKeepBytes, ~padding & 0xFF);
}

}  // namespace

void TableLane::prepare(locale::EncodeTable table) {
  if (blocks_ == nullptr) std::fill_n(present_, kGroups, 0);
  blocks_ = table.blocks();
}

// Returns whether that has made any units known.
bool TableLane::learn_block(size_t high_byte) {
  const lxdum& block = blocks_[high_byte];
  const size_t size = block.flags & (locale::kBlockEntrySizeMask | locale::kBlockSharedLead);
  if (learnt_[high_byte] || (size != 2 && size != 3)) return false;
  learnt_[high_byte] = true;

  const bool compressed = (block.flags & locale::kBlockCompressed) != 0;
  const auto* bitmap = locale::record_at<uint8_t>(blocks_, block.offset);
  uint32_t end = block.offset + (compressed ? locale::kBlockBitmapSize : 0);
#pragma GCC unroll 4
  for (size_t word = 0; word < kGroupsInBlock; ++word) {
    const size_t group = high_byte * kGroupsInBlock + word;
    const uint64_t present = compressed ? load<uint64_t>(bitmap + word * 8) : UINT64_MAX;
    end += size * __builtin_popcountll(present);
    present_[group] = present;
    ends_[group] = end + size;
    entry_sizes_[group] = size;
  }
  return true;
}

// Goes on from `at`, up to a unit that is not known to have an entry.
size_t TableLane::find_entries(Units units, size_t at, uint32_t* entries) const {
  const auto* table = locale::record_at<uint8_t>(blocks_, 0);
#pragma GCC unroll 4
  for (; at < units.size(); ++at) {
    const size_t unit = units[at];
    const size_t group = unit / kGroupSize;
    const uint64_t from_unit = present_[group] >> (unit % kGroupSize);
    if ((from_unit & 1) == 0) break;
    const size_t size = entry_sizes_[group];
    const uint8_t* end = table + ends_[group] - size * __builtin_popcountll(from_unit);
    // The bytes in front of an entry belong to the table too.
    entries[at] = load<uint32_t>(end - 4) & kEntryBytes[size];
  }
  return at;
}

Progress TableLane::encode(Units units, uint8_t* out) {
  uint32_t entries[kStretch + kLanes];
  size_t count = 0;
  do {
    count = find_entries(units, count, entries);
  } while (count < units.size() && learn_block(units[count] >> 8));
  store<__m128i>(entries + count, _mm_setzero_si128());

  uint8_t bytes[3 * kStretch + sizeof(__m128i)];
  size_t size = 0;
  size_t stored = 0;
  for (; stored < count; stored += kLanes) {
    size += store_entries(bytes + size, load<__m128i>(entries + stored));
  }
  size -= stored - count;  // each empty lane has left one byte
  copy_bytes(out, {bytes, size});
  return {size, count};
}

}  // namespace tessel::convert
