// The tables of a multilingual sort. collation_multilingual.h says what a collation value is.
#pragma once

#include "locale/format/sort.h"

namespace tessel::locale {

// Bits of the kind word.
enum MultilingualKind : uint32_t {
  kMultilingualContractions = 0x1,
  kMultilingualExpansions = 0x2,
  kMultilingualContexts = 0x4,
  kMultilingualPrevowels = 0x8,
  kMultilingualReverseSecondary = 0x10,
  kMultilingualJamo = 0x80,
  kMultilingualDirect = 0x100,
};

enum MultilingualItem : size_t {
  kMultilingualMappingItem = 8,  // UnitMapping; 0 is "unmapped"
  kMultilingualContractionsItem = 9,
  kMultilingualExpansionsItem = 10,
  kMultilingualContextsItem = 11,
  kMultilingualSupplementaryItem = 12,  // words: where each plane's block starts, then the blocks
  kMultilingualDirectItem = 14,         // two values for each unit below 256
};

inline constexpr uint16_t kTagIgnored = 0xFFC0;        // the lowest tag
inline constexpr uint16_t kTagSupplementary = 0xFFC5;  // of a high surrogate: its place in a block
inline constexpr uint16_t kFirstSpecialPrimary = 0xFFF0;

inline constexpr size_t kSupplementaryPlanes = 16;
inline constexpr size_t kLongestMultilingualExpansion = 30;

// Those of one first unit follow each other, the longest first.
struct MultilingualContraction {
  uint32_t value;
  uint8_t more;       // whether another one follows
  uint8_t length;     // in bytes
  uint8_t units[14];  // big-endian
};
static_assert(sizeof(MultilingualContraction) == 20);

// Those of one unit follow each other, sorted by key. The units are big-endian.
struct MultilingualContext {
  uint8_t key[4];  // the letter before it, and that letter's first accent or 0
  uint32_t value;
  uint8_t unit[2];
  uint8_t run_length;
  uint8_t reserved;
};
static_assert(sizeof(MultilingualContext) == 12);

class MultilingualView {
 public:
  explicit MultilingualView(const lxsortobj* sort)
      : sort_(sort), mapping_(sort_item<UnitMapping>(sort, kMultilingualMappingItem).data()) {}

  bool has(uint32_t any_of_kinds) const { return (sort_->kind & any_of_kinds) != 0; }
  bool composes() const { return sort_->composing_mode == 1; }

  uint32_t value_of(uint16_t unit) const { return mapping_->values()[mapping_->index_of(unit)]; }
  const uint32_t* direct_values(uint8_t unit) const {
    return &words(kMultilingualDirectItem)[2 * size_t{unit}];
  }
  std::span<const uint32_t> expansion(uint32_t value) const {
    return expansion_at(&words(kMultilingualExpansionsItem)[index_of(value)]);
  }
  std::span<const MultilingualContraction> contractions() const {
    return sort_item<MultilingualContraction>(sort_, kMultilingualContractionsItem);
  }
  std::span<const MultilingualContext> contexts() const {
    return sort_item<MultilingualContext>(sort_, kMultilingualContextsItem);
  }

  // Where, in the supplementary item, the 1024 values of a tagged high surrogate start.
  size_t first_pair_index(uint16_t high) const {
    const size_t plane = (high >> 6U) % kSupplementaryPlanes;
    return size_t{words(kMultilingualSupplementaryItem)[plane]} + index_of(value_of(high));
  }
  uint32_t value_of_pair(uint16_t high, uint16_t low) const {
    return words(kMultilingualSupplementaryItem)[first_pair_index(high) + (low & 0x3FFU)];
  }

 private:
  std::span<const uint32_t> words(size_t item) const { return sort_item<uint32_t>(sort_, item); }

  const lxsortobj* sort_;
  const UnitMapping* mapping_;
};

}  // namespace tessel::locale
