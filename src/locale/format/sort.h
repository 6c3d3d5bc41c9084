// The fixed part of a linguistic-sort object.
#pragma once

#include <tesselcore/locale_tables.h>

#include <algorithm>

#include "locale/format/object.h"

namespace tessel::locale {

enum SortFlag : uint16_t {
  kSortExpansions = 0x1,
  kSortContractions = 0x2,
  kSortSpecialUpperCase = 0x4,
  kSortSpecialLowerCase = 0x8,
  kSortSpecialBaseLetters = 0x10,
  kSortSpecialHandling = 0x1F,
  kSortFunctions = 0x20,  // implemented in code: see first_function and second_function
};

inline constexpr uint32_t kSortKindMultilingual = 0x40000000;
inline constexpr uint32_t kSortKindUca = 0x80000000;

// Entry 0 of the table of sorts in code (lxsftb) is empty.
inline constexpr unsigned kSortFunctionCount = 11;
// Of the functions, which follow an empty entry in pairs.
constexpr bool is_key_maker(unsigned index) { return index < kSortFunctionCount && index % 2 == 1; }
constexpr bool is_comparer(unsigned index) { return index != 0 && is_key_maker(index - 1); }

// The counted items, which are those of monolingual sorts. The rows are in locale_tables.h.
enum SortItem : size_t {
  kSortExpansionsItem = 0,
  kSortContractionsItem = 1,
  kSortSpecialUpperCaseItem = 2,  // these three: sorted by code
  kSortSpecialLowerCaseItem = 3,
  kSortSpecialBaseLettersItem = 4,
  kSortMajorPagesItem = 5,  // these three: a SortPage for each page, then the pages
  kSortMinorPagesItem = 6,
  kSortBaseLetterPagesItem = 7,
  // Items 8 to 14 are in multilingual_sort.h, 15 to 21 in uca_sort.h.
  kSortHintsItem = 22,  // bytes that spare readers work; a sort weighs the same without them
};

// The hints of a monolingual sort go by the low byte of a code: whether any such code has a row.
enum RowHint : uint8_t { kHintMayExpand = 0x1, kHintMayContract = 0x2 };

inline constexpr size_t kSortPageSize = 256;

// Leads to 256 values, by the low byte of a code: weights of one byte, or base letters of two.
struct SortPage {
  uint8_t high_byte;  // pages are sorted by it
  uint8_t reserved;
  uint16_t offset;  // from the start of the item
};

// The value of a unit; 0 if it has no page. A sort has a handful of pages, and text keeps to the
// first ones.
template <typename Value>
Value value_in(std::span<const SortPage> pages, uint16_t unit) {
  for (const SortPage& page : pages) {
    if (page.high_byte == unit >> 8U)
      return record_at<Value>(pages.data(), page.offset)[unit & 0xFFU];
  }
  return 0;
}

// What each base-letter page takes of its item: its SortPage and 512 units, half of them unused.
inline constexpr size_t kSortBaseLetterPageBytes = 1028;

inline constexpr size_t kSortNameItem = 46;
inline constexpr size_t kSortItems = 47;

}  // namespace tessel::locale

// The `info` fields are reported as the handle items that they are named for.
struct lxsortobj {
  lxdoh header;
  uint16_t id;
  uint16_t info_106;
  uint16_t info_104;
  uint16_t info_105;
  uint16_t info_107;
  uint16_t flags;  // SortFlag
  uint16_t second_function;
  uint16_t first_function;
  uint16_t counts[8];  // the records of items 0 to 7
  uint16_t further_values[11];
  uint16_t padding1;
  uint32_t uca_parameters;
  uint32_t kind;  // kSortKindMultilingual, kSortKindUca; neither: monolingual
  uint32_t offsets[tessel::locale::kSortItems + 1];
  uint8_t composing_mode;  // of a multilingual sort; 1: a letter is composed with its accents
  uint8_t padding2[3];
};
static_assert(sizeof(lxsortobj) == 352 && offsetof(lxsortobj, flags) == 102);
static_assert(offsetof(lxsortobj, uca_parameters) == 148 && offsetof(lxsortobj, offsets) == 156);

namespace tessel::locale {

// The start of the table from which multilingual and UCA sorts take the value of a UTF-16 unit.
// The values follow it.
struct UnitMapping {
  uint16_t page_starts[kSortPageSize];  // by the high byte: the index of the page's first value
  uint32_t measure;                     // of the values: multilingual in bytes, UCA their count

  size_t index_of(uint16_t unit) const { return page_starts[unit >> 8U] + (unit & 0xFFU); }
  const uint32_t* values() const { return record_at<uint32_t>(this, sizeof *this); }
};
static_assert(sizeof(UnitMapping) == 516);

// A mapped value that is no weight has a tag in its upper half and an index in its lower one.
constexpr uint16_t tag_of(uint32_t value) { return value >> 16U; }
constexpr uint16_t index_of(uint32_t value) { return value & 0xFFFFU; }
constexpr uint32_t tagged(uint16_t tag, uint16_t index) { return uint32_t{tag} << 16U | index; }

inline constexpr uint16_t kTagContraction = 0xFFC1;
inline constexpr uint16_t kTagExpansion = 0xFFC2;  // to a word with a count, and that many values
inline constexpr uint16_t kTagContext = 0xFFC3;

template <typename Record>
std::span<const Record> sort_item(const lxsortobj* sort, size_t item) {
  return item_records<Record>(sort, sort->offsets, item);
}

// Of the counted items.
template <typename Row>
std::span<const Row> rows_of(const lxsortobj* sort, SortItem item) {
  const std::span all = sort_item<Row>(sort, item);
  return all.first(std::min<size_t>(all.size(), sort->counts[item]));
}

// Whether a sort, which may be the binary one (null), brings its own base letters.
inline bool has_base_letters(const lxsortobj* sort) {
  return sort != nullptr && sort->counts[kSortBaseLetterPagesItem] != 0;
}

inline std::span<const uint16_t> result_of(const lxspecial& row) {
  return {row.result,
          row.result_length < std::size(row.result) ? row.result_length : std::size(row.result)};
}

inline std::span<const uint32_t> expansion_at(const uint32_t* head) {
  return {head + 1, index_of(*head)};
}

}  // namespace tessel::locale
