// The fixed part of a linguistic-sort object.
#pragma once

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
constexpr bool is_sort_function(unsigned index) { return index != 0 && index < kSortFunctionCount; }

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
};

// Leads to 256 values, by the low byte of a code: weights of one byte, or base letters of two.
struct SortPage {
  uint8_t high_byte;  // pages are sorted by it
  uint8_t reserved;
  uint16_t offset;  // from the start of the item
};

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
  uint32_t padding2;
};
static_assert(sizeof(lxsortobj) == 352 && offsetof(lxsortobj, flags) == 102);
static_assert(offsetof(lxsortobj, uca_parameters) == 148 && offsetof(lxsortobj, offsets) == 156);
