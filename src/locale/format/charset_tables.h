// The lookup structures inside a character-set object: byte tries, and the two-level table that
// leads from Unicode to bytes.
#pragma once

#include "base/byte_order.h"
#include "base/integers.h"
#include "base/utf16.h"
#include "locale/format/object.h"

// Describes the 256 UTF-16 units that share a high byte in a Unicode-to-bytes table.
struct lxdum {
  uint32_t offset;  // of the block, from the start of the table
  uint8_t lead;     // see kBlockSharedLead
  uint8_t flags;    // kBlock*
  uint16_t reserved;
};
static_assert(sizeof(lxdum) == 8);

namespace tessel::locale {

inline constexpr size_t kByteValues = 256;

// One of the 256 entries of a trie level. Offsets count from the start of the trie; 0 means that
// no character begins with the bytes read so far.
struct TrieNode {
  uint32_t offset;
  uint8_t leaf;  // not 0: `offset` leads to values indexed by the last byte, not to another level
  uint8_t wide;  // not 0: those values are 32-bit code points (kCharsetWideTables only)
  uint16_t reserved;
};
static_assert(sizeof(TrieNode) == 8);

// A trie from the bytes of a character to a 16-bit value.
class ByteTrie {
 public:
  explicit ByteTrie(const void* root) : root_(root) {}

  const void* root() const { return root_; }

  // The node that leads to the values for the last of `length` (2 or more) bytes, or null.
  const TrieNode* leaf_of(const uint8_t* bytes, size_t length) const {
    const TrieNode* node = record_at<TrieNode>(root_, 0) + bytes[0];
    for (size_t i = 1; i + 1 < length; ++i) {
      if (node->offset == 0 || node->leaf != 0) return nullptr;
      node = record_at<TrieNode>(root_, node->offset) + bytes[i];
    }
    return node->offset != 0 && node->leaf != 0 ? node : nullptr;
  }

  template <typename Value = uint16_t>
  Value leaf_value(const TrieNode& leaf, uint8_t last_byte) const {
    return record_at<Value>(root_, leaf.offset)[last_byte];
  }

  // The value of a character of `length` (2 or more) bytes; 0 when the trie has none.
  uint16_t find(const uint8_t* bytes, size_t length) const {
    const TrieNode* leaf = leaf_of(bytes, length);
    return leaf == nullptr ? 0 : leaf_value(*leaf, bytes[length - 1]);
  }

  // The same where the length is not known: the trie says how many bytes to read, which is never
  // more than the first byte announces.
  uint16_t find(const uint8_t* bytes) const {
    const TrieNode* node = record_at<TrieNode>(root_, 0) + *bytes++;
    while (node->leaf == 0 && node->offset != 0) {
      node = record_at<TrieNode>(root_, node->offset) + *bytes++;
    }
    return node->offset == 0 ? 0 : leaf_value(*node, *bytes);
  }

  // The value of a UTF-16 unit or a packed surrogate pair in a trie over big-endian UTF-16.
  uint16_t find_unicode(uint32_t value) const {
    if (is_packed_pair(value)) return find_pair(value);
    return value_at(record_at<TrieNode>(root_, 0)[value >> 8U], static_cast<uint8_t>(value));
  }

  // The value of a unit that has one; for any other, some word of the trie. It does not branch.
  uint16_t guess_unit(uint16_t unit) const {
    return leaf_value(record_at<TrieNode>(root_, 0)[unit >> 8U], static_cast<uint8_t>(unit));
  }

 private:
  uint16_t value_at(const TrieNode& node, uint8_t last_byte) const {
    return node.offset != 0 && node.leaf != 0 ? leaf_value(node, last_byte) : 0;
  }

  [[gnu::noinline]] uint16_t find_pair(uint32_t value) const {
    // The levels for the third byte overlap and are right for low surrogates only.
    if (!is_surrogate_pair(value)) return 0;
    const TrieNode* node = record_at<TrieNode>(root_, 0) + (value >> 24U);
    // A leaf above the third level serves all the pairs that begin alike.
    for (unsigned shift = 16; shift != 0 && node->leaf == 0 && node->offset != 0; shift -= 8) {
      node = record_at<TrieNode>(root_, node->offset) + ((value >> shift) & 0xFFU);
    }
    return value_at(*node, static_cast<uint8_t>(value));
  }

  const void* root_;
};

// Flags of an lxdum.
inline constexpr uint8_t kBlockEntrySizeMask = 0x0F;  // bytes an entry; 0: the block is empty
inline constexpr uint8_t kBlockCompressed = 0x20;     // a bitmap, then the entries of its set bits
inline constexpr uint8_t kBlockSharedLead = 0x40;     // `lead` precedes entries that fill 3 bytes
inline constexpr size_t kBlockBitmapSize = 32;

// From a UTF-16 unit to the bytes of a character. Entries hold the bytes right-aligned.
class EncodeTable {
 public:
  explicit EncodeTable(const void* table) : blocks_(static_cast<const lxdum*>(table)) {}

  const lxdum* blocks() const { return blocks_; }

  // For single-byte sets only, whose blocks are all full and hold the replacement byte in the gaps.
  uint8_t single_byte(uint16_t unit) const {
    return record_at<uint8_t>(blocks_, blocks_[unit >> 8U].offset)[unit & 0xFFU];
  }

  // Writes the 1 to 4 bytes of `unit` and returns their number; 0 when there is no entry.
  size_t encode(uint16_t unit, uint8_t* out) const {
    const lxdum& block = blocks_[unit >> 8U];
    const size_t size = block.flags & kBlockEntrySizeMask;
    const uint8_t* entry = size == 0 ? nullptr : find_entry(block, unit & 0xFFU, size);
    if (entry == nullptr) return 0;
    size_t written = 0;
    if ((block.flags & kBlockSharedLead) != 0 && entry[0] != 0) {
      out[0] = block.lead;
      for (size_t i = 0; i < 3; ++i) out[i + 1] = entry[i];
      return 4;
    }
    if (size == 2) {
      if (entry[0] != 0) out[written++] = entry[0];
      out[written++] = entry[1];
      return written;
    }
    for (size_t i = 0; i < size && i < 4; ++i) {
      const bool always = i + 1 == size && (size == 3 || unit == 0);
      if (entry[i] != 0 || always) out[written++] = entry[i];
    }
    return written;
  }

  // The code of `unit` if its block has entries of two or three bytes and no shared lead; else, and
  // when there is no entry, 0. It does not branch on the unit's place in the block, and is meant to
  // be inlined into a loop that is compiled for a processor that counts bits.
  [[gnu::always_inline]] uint32_t short_code(uint16_t unit) const {
    const lxdum& block = blocks_[unit >> 8U];
    const size_t size = block.flags & (kBlockEntrySizeMask | kBlockSharedLead);
    if (size != 2 && size != 3) return 0;
    const auto* data = record_at<uint8_t>(blocks_, block.offset);
    size_t index = unit & 0xFFU;
    if ((block.flags & kBlockCompressed) != 0) {
      const auto word = [&](size_t at) { return load<uint64_t>(data + at * 8); };
      const uint64_t up_to_unit = word(index / 64) << (63 - index % 64);
      if ((up_to_unit >> 63U) == 0) return 0;
      const auto count_if_before = [&](size_t at) {
        return __builtin_popcountll(at < index / 64 ? word(at) : 0);
      };
      index = count_if_before(0) + count_if_before(1) + count_if_before(2) +
              __builtin_popcountll(up_to_unit) - 1;
      data += kBlockBitmapSize;
    }
    if (size == 2) return load_big<uint16_t>(data + index * 2);
    return data[index * 3] << 16 | load_big<uint16_t>(data + index * 3 + 1);
  }

 private:
  const uint8_t* find_entry(const lxdum& block, unsigned low, size_t size) const {
    const auto* data = record_at<uint8_t>(blocks_, block.offset);
    if ((block.flags & kBlockCompressed) == 0) return data + low * size;
    if (!test_bit(data, low)) return nullptr;
    return data + kBlockBitmapSize + bits_before(data, low) * size;
  }

  // The set bits below bit `position` of a bitmap. The baseline processor has no instruction for
  // this, so the words are summed as vectors of small counters and added up once.
  static size_t bits_before(const uint8_t* bitmap, unsigned position) {
    uint64_t byte_counts = 0;
    for (unsigned start = 0; start < position; start += 64) {
      auto word = load<uint64_t>(bitmap + start / 8);
      if (position - start < 64) word &= (uint64_t{1} << (position - start)) - 1;
      word -= (word >> 1U) & 0x5555555555555555U;
      word = (word & 0x3333333333333333U) + ((word >> 2U) & 0x3333333333333333U);
      byte_counts += (word + (word >> 4U)) & 0x0F0F0F0F0F0F0F0FU;
    }
    return (byte_counts * 0x0101010101010101U) >> 56U;  // at most 255 bits were counted
  }

  const lxdum* blocks_;
};

// A set with kCharsetWideTables has one EncodeTable for each Unicode plane, behind this directory.
struct PlaneDirectory {
  static constexpr uint32_t kNoPlane = 0xFFFFFFFF;
  uint32_t offsets[kByteValues];  // from the end of the directory
};

}  // namespace tessel::locale
