// The tables of a sort of the Unicode Collation Algorithm. collation_uca.h says what an element is.
#pragma once

#include "locale/format/sort.h"

namespace tessel::locale {

// Bits of the kind word.
enum UcaKind : uint32_t {
  kUcaKeepsPrecedingUnits = 0x20,  // it has contexts
  kUcaKeepsHangul = 0x40,          // syllables are not decomposed
  kUcaCommonSecondary32 = 0x100,   // else 1
  kUcaPrimaryOneIsVariable = 0x200,
};

inline constexpr size_t kVariableTopField = 2;  // of further_values; exclusive

enum UcaItem : size_t {
  kUcaMappingItem = 15,        // UnitMapping
  kUcaSupplementaryItem = 16,  // words: kUcaSupplementaryStarts indexes, then the values
  kUcaLongPrimariesItem = 17,  // three units each: a primary alone, and an element
  kUcaPairsItem = 18,          // units, in threes: an element, and a primary alone
  kUcaExpansionsItem = 19,
  kUcaContractionsItem = 20,
  kUcaContextsItem = 21,
};

inline constexpr uint16_t kTagLongPrimary = 0xFFC6;
inline constexpr uint16_t kTagPair = 0xFFC7;
inline constexpr uint16_t kTagImplicit = 0xFFFF;
inline constexpr uint32_t kUcaUnmapped = tagged(kTagImplicit, 0);
inline constexpr uint16_t kFirstImplicitPrimary = 0xFB00;

inline constexpr size_t kUcaSupplementaryStarts = 1025;  // by high surrogate, and their end
inline constexpr size_t kLongestUcaExpansion = 18;

// Whether a mapped value is an element itself.
constexpr bool is_uca_element(uint32_t value) {
  return tag_of(value) < kFirstImplicitPrimary ||
         (tag_of(value) >= 0xFFD0 && tag_of(value) <= 0xFFFD);
}

struct IdeographRange {
  uint32_t first;
  uint32_t last;
  uint16_t base;
};

// Those of Unicode 6.1. Keys are stored, so later ideographs stay among the unassigned.
inline constexpr IdeographRange kIdeographs[] = {
    {0x4E00, 0x9FCC, 0xFB40},   {0xF900, 0xFA6D, 0xFB40},   {0xFA70, 0xFAD9, 0xFB40},
    {0x3400, 0x4DB5, 0xFB80},   {0x20000, 0x2A6D6, 0xFB80}, {0x2A700, 0x2B734, 0xFB80},
    {0x2B740, 0x2B81D, 0xFB80}, {0x2F800, 0x2FA1D, 0xFB80},
};

constexpr uint16_t implicit_base(uint32_t code_point) {
  for (const IdeographRange& range : kIdeographs) {
    if (code_point >= range.first && code_point <= range.last) return range.base;
  }
  return 0xFBC0;
}

// The two primary weights of a code point that no table has.
constexpr uint16_t implicit_lead(uint32_t code_point) {
  return implicit_base(code_point) + (code_point >> 15U);
}
constexpr uint16_t implicit_trail(uint32_t code_point) { return (code_point & 0x7FFFU) | 0x8000U; }

// The hints run parallel to the values of the mapping. They let a reader weigh most text as it
// stands, without decomposing it.
enum UcaHint : uint8_t {
  // The value gives the elements of the character's decomposition, if nothing joins it.
  kHintTabled = 0x1,
  // ...and nothing that follows can change them.
  kHintAlone = 0x2,
  // It starts with a primary weight, and is never part of what precedes it.
  kHintOpens = 0x4,
};

// Those of one first character follow each other, the longest first and itself alone last.
struct UcaContraction {
  uint32_t elements[4];
  uint16_t units[4];
  uint8_t more;  // whether another one follows
  uint8_t element_count;
  uint8_t length;
  uint8_t reserved;
};
static_assert(sizeof(UcaContraction) == 28);

enum UcaContextKind : uint8_t { kContextMarkAlone = 1, kContextAfterCharacter = 2 };

struct UcaContext {
  uint32_t elements[2];
  uint16_t units[2];  // the mark; or the character before it, and the mark
  uint8_t more;
  uint8_t element_count;
  uint8_t kind;
  uint8_t reserved;
};
static_assert(sizeof(UcaContext) == 16);

class UcaView {
 public:
  explicit UcaView(const lxsortobj* sort)
      : sort_(sort), mapping_(sort_item<UnitMapping>(sort, kUcaMappingItem).data()) {
    const std::span hints = sort_item<uint8_t>(sort, kSortHintsItem);
    hints_ = hints.empty() ? nullptr : hints.data();
  }

  bool has(uint32_t any_of_kinds) const { return (sort_->kind & any_of_kinds) != 0; }
  uint16_t variable_top() const { return sort_->further_values[kVariableTopField]; }
  uint8_t lowest_variable() const { return has(kUcaPrimaryOneIsVariable) ? 1 : 2; }
  uint16_t common_secondary() const { return has(kUcaCommonSecondary32) ? 32 : 1; }

  uint32_t value_of(uint16_t unit) const { return mapping_->values()[mapping_->index_of(unit)]; }
  uint32_t value_of_pair(uint16_t high, uint16_t low) const {
    const std::span words = item<uint32_t>(kUcaSupplementaryItem);
    const size_t index = size_t{words[high & 0x3FFU]} + (low & 0x3FFU);
    return index < words[(high & 0x3FFU) + 1] ? words[kUcaSupplementaryStarts + index]
                                              : kUcaUnmapped;
  }
  // `value` is a unit or a packed pair, which has none.
  uint8_t hints_of(uint32_t value) const {
    return hints_ != nullptr && value <= 0xFFFF ? hints_[mapping_->index_of(value)] : 0;
  }

  template <typename Record>
  std::span<const Record> item(UcaItem index) const {
    return sort_item<Record>(sort_, index);
  }

 private:
  const lxsortobj* sort_;
  const UnitMapping* mapping_;
  const uint8_t* hints_;
};

}  // namespace tessel::locale
