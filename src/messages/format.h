// The layout of a message file, for the reader and the compiler alike.
//
// After the header block come the sections: the messages and the classes of the lower half, and in
// the wide format those of the upper half. Each is a master index block, its index blocks and its
// data blocks. An entry of an index is the last key of the block that it stands for.
//
// The views here take any bytes: a damaged file may yield wrong texts, but no read out of bounds.
#pragma once

#include <tesselcore/message_compiler.h>
#include <tesselcore/message_steps.h>

#include <array>
#include <optional>

#include "base/byte_order.h"
#include "base/bytes.h"
#include "base/integers.h"

namespace tessel::messages {

using Block = std::array<uint8_t, LMS_BLOCK_SIZE>;

inline constexpr uint32_t kMaxBlocks = 65535;
inline constexpr uint32_t kEntriesPerIndex = LMS_BLOCK_SIZE / sizeof(uint16_t);
inline constexpr uint32_t kHalfSize = 65536;

// In the index of a section without entries, and as the key of a class before the first message.
inline constexpr uint16_t kNoKey = 65535;

enum Half : uint8_t { kLower, kUpper };
enum Part : uint8_t { kMessages, kClasses };

struct Key {
  Half half;
  uint32_t value;
};

constexpr Key key_of(uint32_t number) {
  return number < kHalfSize ? Key{kLower, number} : Key{kUpper, number - kHalfSize};
}

constexpr bool is_wide(uint32_t format) { return format >= LMS_FORMAT_WIDE; }

constexpr uint32_t offset_of_block(uint16_t block) {
  return static_cast<uint16_t>(block - 1) * uint32_t{LMS_BLOCK_SIZE};
}

constexpr uint32_t index_blocks_for(uint32_t data_blocks) {
  return units_for(data_blocks, kEntriesPerIndex);
}

// Where a section lies. Its blocks are counted from 0. One that the file lacks has no blocks.
struct Section {
  uint32_t master_block = 0;
  lmsblocks blocks = {};

  bool exists() const { return blocks.index != 0; }
  uint32_t index_block(uint32_t index) const { return master_block + 1 + index; }
  uint32_t data_block(uint32_t index) const { return index_block(blocks.index) + index; }
  uint32_t end_block() const { return exists() ? data_block(blocks.data) : master_block; }
  uint32_t entries_of_index(uint32_t index) const {
    return index + 1 < blocks.index ? kEntriesPerIndex : blocks.data - index * kEntriesPerIndex;
  }
};

class Layout {
 public:
  explicit Layout(const lmsblocks (&blocks)[2][2]);
  explicit Layout(const lmsheader& header);

  const Section& section(Half half, Part part) const { return sections_[half][part]; }
  uint32_t block_count() const { return sections_[kUpper][kClasses].end_block() - 1; }

 private:
  Section sections_[2][2];
};

bool is_valid(const lmsheader& header);

// Packs up to 49 characters into a zeroed field; one outside the alphabet leaves it zero.
bool pack_name(std::string_view name, ub1 (&field)[LMS_NAME_SIZE]);
// In place. Nothing when the name has no end.
std::optional<std::string_view> unpack_name(ub1 (&field)[LMS_NAME_SIZE]);

// The first position in [begin, end) that is not `below`, or `end`.
template <typename Below>
uint32_t first_not_below(uint32_t begin, uint32_t end, Below below) {
  while (begin < end) {
    const uint32_t middle = (begin + end) / 2;
    if (below(middle)) {
      begin = middle + 1;
    } else {
      end = middle;
    }
  }
  return begin;
}

// The entries in use of an index block or a master index block.
class IndexView {
 public:
  IndexView(const void* entries, uint32_t count, Half half, Part part);

  bool empty() const { return count_ == 0; }
  // The position of the block in which the key must be, or LMS_NONE.
  uint32_t find(uint32_t key) const;
  // The keys that the block at a position stands for.
  uint16_t first_key(uint32_t position) const {
    return position == 0 ? 0 : entry(position - 1) + 1;
  }
  uint16_t last_key(uint32_t position) const { return entry(position); }

 private:
  uint16_t entry(uint32_t position) const { return load<uint16_t>(entries_ + 2 * position); }

  const uint8_t* entries_;
  uint32_t count_;
  uint32_t first_ = 0;  // 1 after a class that precedes every key
};

// A message or a class.
struct Entry {
  uint32_t key;
  uint16_t value;  // the auxiliary number, or the number of names
  ByteSpan text;
};

// The stored form of an entry, narrow or wide, apart from its text.
struct Record {
  uint32_t key = 0;
  uint16_t value = 0;
  uint16_t length = 0;  // or offset

  static constexpr size_t size(bool wide) {
    return wide ? sizeof(lmswiderecord) : sizeof(lmsrecord);
  }

  static Record read(const void* place, bool wide) {
    if (wide) {
      const auto record = load<lmswiderecord>(place);
      return {uint32_t{record.key[0]} + record.key[1], record.value, record.length};
    }
    const auto record = load<lmsrecord>(place);
    return {record.key, record.value, record.length};
  }
  void write(void* place, bool wide) const;
};

// A data block: a count, that many records and an end record, then the texts.
class DataView {
 public:
  static constexpr size_t kCountSize = sizeof(uint16_t);

  DataView(const void* block, bool wide, Part part);

  uint32_t count() const { return count_; }
  uint32_t first_key() const { return first_ != 0 ? 0 : record(0).key; }
  uint32_t last_key() const { return record(count_ - 1).key; }

  uint32_t position_of(uint32_t key) const;  // or LMS_NONE
  std::optional<Entry> find(uint32_t key) const;

 private:
  Record record(uint32_t position) const {
    return Record::read(block_ + kCountSize + position * Record::size(wide_), wide_);
  }

  const uint8_t* block_;
  bool wide_;
  uint32_t count_;
  uint32_t first_;  // as in IndexView
};

// Writes the start of a data block that holds nothing but `entry`.
void write_single_entry(uint8_t* block, const Entry& entry, bool wide);

}  // namespace tessel::messages
