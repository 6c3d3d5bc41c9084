#include "messages/format.h"

#include <algorithm>

#include "base/ascii.h"

namespace tessel::messages {
namespace {

constexpr std::string_view kAlphabet = "abcdefghijklmnopqrstuvwxyz0123456789_-";
constexpr uint32_t kFirstSectionBlock = 2;

lmsblocks blocks_of(const lmssection& section, bool present = true) {
  return present ? lmsblocks{section.index_blocks, section.data_blocks} : lmsblocks{};
}

bool is_valid(const lmssection& section) {
  return section.master_blocks == 1 && section.data_blocks != 0 &&
         section.data_blocks <= kMaxBlocks &&
         section.index_blocks == index_blocks_for(section.data_blocks);
}

// A class given before the first message is stored first, under the highest key. When others
// follow, searches step over it, so that the rest is in order.
uint32_t leading_classes(Part part, uint32_t count, uint32_t first_key) {
  return part == kClasses && count > 1 && first_key == kNoKey ? 1 : 0;
}

}  // namespace

Layout::Layout(const lmsblocks (&blocks)[2][2]) {
  uint32_t next_block = kFirstSectionBlock;
  for (const Half half : {kLower, kUpper}) {
    for (const Part part : {kMessages, kClasses}) {
      sections_[half][part] = {next_block, blocks[half][part]};
      next_block = sections_[half][part].end_block();
    }
  }
}

Layout::Layout(const lmsheader& header)
    : Layout({{blocks_of(header.lower_messages), blocks_of(header.lower_classes)},
              {blocks_of(header.upper_messages, is_wide(header.format)),
               blocks_of(header.upper_classes, is_wide(header.format))}}) {}

bool is_valid(const lmsheader& header) {
  if (header.format > LMS_FORMAT_WIDE || header.header_blocks != 1) return false;
  if (header.message_count == 0 || header.message_count > LMS_MAX_NUMBER + 1) return false;
  if (!is_valid(header.lower_messages) || !is_valid(header.lower_classes)) return false;
  if (is_wide(header.format) &&
      (!is_valid(header.upper_messages) || !is_valid(header.upper_classes))) {
    return false;
  }
  return Layout(header).block_count() <= kMaxBlocks;
}

bool pack_name(std::string_view name, ub1 (&field)[LMS_NAME_SIZE]) {
  size_t length = 0;
  for (const char character : name.substr(0, LMS_NAME_SIZE - 1)) {
    const size_t position = kAlphabet.find(ascii::to_lower(character));
    if (position == std::string_view::npos) {
      std::fill_n(field, length, 0);
      return false;
    }
    field[length++] = position + 1;
  }
  return true;
}

std::optional<std::string_view> unpack_name(ub1 (&field)[LMS_NAME_SIZE]) {
  for (size_t length = 0; length < LMS_NAME_SIZE; ++length) {
    ub1& code = field[length];
    if (code == 0 || code == kAlphabet.size() + 1) return as_text({field, length});
    if (code <= kAlphabet.size()) code = kAlphabet[code - 1];
  }
  return std::nullopt;
}

IndexView::IndexView(const void* entries, uint32_t count, Half half, Part part)
    : entries_(static_cast<const uint8_t*>(entries)), count_(count) {
  if (count_ == 0) return;
  if (half == kUpper && entry(0) == kNoKey) count_ = 0;
  first_ = leading_classes(part, count_, entry(0));
}

uint32_t IndexView::find(uint32_t key) const {
  // Only the first key can be 0; a later zero lies behind the entries in use.
  const auto is_unused = [&](uint32_t at) { return at > first_ && entry(at) == 0; };
  const uint32_t position = first_not_below(
      first_, count_, [&](uint32_t at) { return entry(at) < key && !is_unused(at); });
  return position < count_ && !is_unused(position) ? position : LMS_NONE;
}

void Record::write(void* place, bool wide) const {
  const auto first = static_cast<ub2>(std::min(key, kHalfSize - 1));
  if (wide) {
    store<lmswiderecord>(place, {{first, static_cast<ub2>(key - first)}, value, length});
  } else {
    store<lmsrecord>(place, {first, value, length});
  }
}

DataView::DataView(const void* block, bool wide, Part part)
    : block_(static_cast<const uint8_t*>(block)), wide_(wide) {
  // The records, with the end record, stand before the first text.
  const Record first = record(0);
  const size_t room = std::clamp<size_t>(first.length, kCountSize, LMS_BLOCK_SIZE) - kCountSize;
  const size_t records = wide ? room / Record::size(true) : room / Record::size(false);
  count_ = records == 0 ? 0 : std::min<size_t>(load<uint16_t>(block), records - 1);
  first_ = leading_classes(part, count_, first.key);
}

uint32_t DataView::position_of(uint32_t key) const {
  const uint32_t position =
      first_not_below(first_, count_, [&](uint32_t at) { return record(at).key < key; });
  return position < count_ && record(position).key == key ? position : LMS_NONE;
}

std::optional<Entry> DataView::find(uint32_t key) const {
  const uint32_t position = position_of(key);
  if (position == LMS_NONE) return std::nullopt;
  const Record found = record(position);
  const size_t start = found.length;
  const size_t end = record(position + 1).length;
  if (end < start || end > LMS_BLOCK_SIZE) return std::nullopt;
  return Entry{key, found.value, {block_ + start, end - start}};
}

void write_single_entry(uint8_t* block, const Entry& entry, bool wide) {
  const size_t record_size = Record::size(wide);
  const auto start = static_cast<uint16_t>(DataView::kCountSize + 2 * record_size);
  const auto end = static_cast<uint16_t>(start + entry.text.size());
  store<uint16_t>(block, 1);
  Record{entry.key, entry.value, start}.write(block + DataView::kCountSize, wide);
  Record{0, 0, end}.write(block + DataView::kCountSize + record_size, wide);
  copy_bytes(block + start, entry.text);
}

}  // namespace tessel::messages
