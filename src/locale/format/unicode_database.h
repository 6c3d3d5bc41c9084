// The Unicode character database, which lives in the items of the AL16UTF16 object.
//
// Every key and every result is a Unicode value: a UTF-16 unit, or a surrogate pair with the high
// unit in the upper half. Hangul syllables are in neither normalisation table: they are arithmetic.
#pragma once

#include "locale/format/break_classes.h"
#include "locale/format/charset.h"

namespace tessel::locale {

// A property word holds a GeneralCategory and, above it, a WidthClass.
inline constexpr uint16_t kCategoryMask = 0x3F;
inline constexpr uint16_t kWidthClassMask = 0xC0;
inline constexpr unsigned kWidthClassShift = 6;

// clang-format off
enum class GeneralCategory : uint8_t {
  kCn, kMn, kMc, kMe, kNd, kNl, kNo, kZs, kZl, kZp, kCc, kCf, kCs, kCo, kLu,
  kLl, kLt, kLm, kLo, kPc, kPd, kPs, kPe, kPo, kSm, kSc, kSk, kSo, kPi, kPf,
};
// clang-format on

enum class WidthClass : uint8_t { kDefault, kNarrow, kWide, kAmbiguous };

constexpr GeneralCategory category_of(uint16_t property) {
  return static_cast<GeneralCategory>(property & kCategoryMask);
}
constexpr WidthClass width_class_of(uint16_t property) {
  return static_cast<WidthClass>((property & kWidthClassMask) >> kWidthClassShift);
}

// The start of kNormalisationItem. It is followed by `node_count` trie entries (runs of 256, one
// for each further byte of the key) and then by the mappings, each a count and that many units.
struct NormalisationHead {
  uint16_t composition_position;  // of the composition table, in 16-bit units from this record
  int16_t first_level[kByteValues];
  int16_t node_count;
  uint16_t compatibility_limit;  // the mappings below this index are compatibility mappings
};
static_assert(sizeof(NormalisationHead) == 518);

class DecompositionTable {
 public:
  static constexpr int kNone = -1;
  static constexpr size_t kLongestMapping = 20;  // units

  explicit DecompositionTable(const void* item)
      : head_(static_cast<const NormalisationHead*>(item)),
        nodes_(record_at<int16_t>(item, sizeof(NormalisationHead))),
        mappings_(record_at<uint16_t>(nodes_ + head_->node_count, 0)) {}

  int compatibility_limit() const { return head_->compatibility_limit; }

  // kNone; or the index of the character's only mapping; or, when it has two that differ, the
  // negated index of the compatibility mapping, the canonical one lying the limit further on.
  int entry(uint32_t value) const {
    unsigned shift = value > 0xFFFF ? 24 : 8;
    if (begins_high_surrogate(value >> shift) != is_packed_pair(value)) return kNone;
    int position = head_->first_level[value >> shift];
    while (shift != 0) {
      if (position < 0) return kNone;
      shift -= 8;
      position = nodes_[static_cast<size_t>(position) + ((value >> shift) & 0xFFU)];
    }
    return position;
  }

  // Whether a unit has an entry or begins a pair that may have one. It does not branch.
  bool lists_unit(uint16_t unit) const {
    const int node = head_->first_level[unit >> 8U];
    const int no_node = node >> 15;  // all ones, which is kNone, or zero
    return (nodes_[(node + (unit & 0xFF)) & ~no_node] | no_node) != kNone;
  }

  // The full decompositions, as UTF-16 units; empty when the character is its own.
  std::span<const uint16_t> canonical(uint32_t value) const {
    const int index = entry(value);
    if (index < kNone) return mapping(compatibility_limit() - index);
    if (index < compatibility_limit()) return {};
    return mapping(index);
  }
  std::span<const uint16_t> compatibility(uint32_t value) const {
    const int index = entry(value);
    if (index == kNone) return {};
    return mapping(index < 0 ? -index : index);
  }

  // Whether the character has a compatibility decomposition and no canonical one.
  bool is_compatibility_character(uint32_t value) const {
    const int index = entry(value);
    return index >= 0 && index < compatibility_limit();
  }

  std::span<const uint16_t> mapping(int index) const {
    return {mappings_ + index + 1, mappings_[index]};
  }

 private:
  const NormalisationHead* head_;
  const int16_t* nodes_;
  const uint16_t* mappings_;
};

struct CompositionCell {
  uint16_t value;
  uint16_t check;
};

// A double-array trie over the big-endian UTF-16 bytes of a starter and what composes with it. The
// table is a limit and then the cells. Cell `state + byte` is a transition when its check is
// `state`; its value is the next state or, from the limit up, the index of a result cell. That
// holds the composite's first unit and the state from which the composite composes further.
class CompositionTable {
 public:
  static constexpr uint16_t kNoState = 0;  // nothing composes

  struct Composite {
    uint32_t value = 0;  // 0: the pair does not compose
    uint16_t state = kNoState;
  };

  explicit CompositionTable(const uint16_t* table)
      : limit_(table[0]), cells_(record_at<CompositionCell>(table + 1, 0)) {}

  // The state in which `starter` waits for a second character.
  uint16_t state_of(uint32_t starter) const {
    const uint16_t state = walk(0, starter);
    return state < limit_ ? state : kNoState;
  }

  Composite combine(uint16_t state, uint32_t next) const {
    const uint16_t index = state == kNoState ? 0 : walk(state, next);
    if (index < limit_) return {};
    const CompositionCell& result = cells_[index];
    if (!is_high_surrogate(result.value)) return {result.value, result.check};
    const uint32_t low = cells_[(result.check == kNoState ? index : result.check) + 1].value;
    return {pack_surrogates(result.value, low), result.check};
  }

  // The primary composite of two characters, or 0.
  uint32_t compose(uint32_t starter, uint32_t next) const {
    return combine(state_of(starter), next).value;
  }

 private:
  // The value of the transition on the last byte of `value`; 0 when the walk breaks off.
  uint16_t walk(uint16_t state, uint32_t value) const {
    for (unsigned shift = value > 0xFFFF ? 32 : 16; shift != 0;) {
      if (state >= limit_) return 0;
      shift -= 8;
      const CompositionCell& cell = cells_[state + ((value >> shift) & 0xFFU)];
      if (cell.check != state || cell.value == 0) return 0;
      state = cell.value;
    }
    return state;
  }

  uint16_t limit_;
  const CompositionCell* cells_;
};

class UnicodeDatabase {
 public:
  explicit UnicodeDatabase(const lxdcs* al16utf16) : set_(al16utf16) {}

  CharsetView charset() const { return set_; }

  // 0 for unassigned code points and lone surrogates.
  uint16_t property(uint32_t value) const {
    if (value < kByteValues) return set_->lxdcsupr[value];
    return is_surrogate(value) ? 0 : property_trie().find_unicode(value);
  }
  // The same for a unit that is no surrogate. Most scripts alternate between blanks, which are in
  // the table of the first 256, and letters, which are in the trie: the choice is made without a
  // branch to mispredict.
  uint16_t unit_property(uint32_t unit) const {
    const auto* root = static_cast<const TrieNode*>(set_.item_start(kPropertyTrieItem));
    const TrieNode& node = root[unit >> 8U];
    if (node.offset == 0 || node.leaf == 0) [[unlikely]] {
      return unit < kByteValues ? set_->lxdcsupr[unit] : 0;
    }
    const uint32_t in_trie = record_at<uint16_t>(root, node.offset)[unit & 0xFFU];
    const uint32_t in_table = set_->lxdcsupr[unit & 0xFFU];
    const uint32_t low = -uint32_t{unit < kByteValues};  // all ones, or zero
    return static_cast<uint16_t>((in_table & low) | (in_trie & ~low));
  }
  ByteTrie property_trie() const { return ByteTrie(set_.item_start(kPropertyTrieItem)); }

  LineBreakClass line_break_class(uint32_t value) const {
    const unsigned data = break_data(value);
    const unsigned line_break = data & kLineBreakClassMask;
    return data == 0 || line_break >= kLineBreakClasses ? LineBreakClass::kXX
                                                        : static_cast<LineBreakClass>(line_break);
  }
  // A lone surrogate stands alone, as a control character does.
  TextBreakClasses text_break_classes(uint32_t value) const {
    const uint16_t data = break_data(value);
    const size_t index = data >> kTextBreakIndexShift;
    const auto classes = set_.item<TextBreakClasses>(kTextBreakClassesItem);
    if (data != 0 && index < classes.size()) return classes[index];
    return {.character = is_surrogate(value) ? CharacterClass::kControl : CharacterClass::kOther};
  }

  uint8_t combining_class(uint32_t value) const {
    const auto table = set_.item<CodePair>(kCombiningClassItem);
    if (table.empty() || value < table.front().key) return 0;
    const CodePair* pair = find_by_key(table, value);
    return pair == nullptr ? 0 : static_cast<uint8_t>(pair->value);
  }

  // Null when the character has no such value.
  const CodePair* digit_value(uint32_t value) const {
    return find_by_key(set_.item<CodePair>(kDigitValuesItem), value);
  }
  const NumericValue* numeric_value(uint32_t value) const {
    return find_by_key(set_.item<NumericValue>(kNumericValuesItem), value);
  }

  // The simple case mappings that change their character: kUpperCaseItem, kLowerCaseItem or
  // kTitleCaseItem.
  std::span<const CodePair> case_pairs(CharsetItem item) const {
    return set_.counted_item<CodePair>(item);
  }

  DecompositionTable decompositions() const {
    return DecompositionTable(set_.item_start(kNormalisationItem));
  }
  CompositionTable compositions() const {
    const auto* units = static_cast<const uint16_t*>(set_.item_start(kNormalisationItem));
    return CompositionTable(units + record_at<NormalisationHead>(units, 0)->composition_position);
  }

 private:
  // 0 where there is none.
  uint16_t break_data(uint32_t value) const {
    return ByteTrie(set_.item_start(kBreakTrieItem)).find_unicode(value);
  }

  CharsetView set_;
};

}  // namespace tessel::locale
