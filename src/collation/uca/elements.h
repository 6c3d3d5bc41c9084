// Collation elements of the Unicode Collation Algorithm, and the table values that stand for them.
#pragma once

#include <tesselcore/collation_uca.h>

#include "locale/format/uca_sort.h"

namespace tessel::collation::uca {

using locale::UcaView;

constexpr uint16_t primary_of(ub4 element) { return element >> 16; }
constexpr uint16_t secondary_of(ub4 element) { return (element & 0xFFFF) >> 6; }
constexpr uint8_t tertiary_of(ub4 element) { return element & 0x3F; }

enum Level : unsigned { kPrimary = 1, kSecondary, kTertiary, kQuaternary };

// The last level of a strength.
constexpr Level level_of(ub4 parameters) {
  switch (parameters & LX_COLL_STRENGTH_MASK) {
    case LX_COLL_ACCENT_INSENSITIVE: return kPrimary;
    case LX_COLL_CASE_INSENSITIVE: return kSecondary;
    case LX_COLL_TERTIARY: return kTertiary;
    default: return kQuaternary;
  }
}

// Of the first element that a step has left.
inline uint16_t weight_of(const lxucastate& state, Level level) {
  switch (level) {
    case kPrimary: return primary_of(*state.elements);
    case kSecondary: return secondary_of(*state.elements);
    case kTertiary: return tertiary_of(*state.elements);
    default: return state.quaternary_count != 0 ? *state.quaternaries : 0;
  }
}

inline bool is_ignorable(const lxucastate& state, unsigned levels) {
  for (unsigned level = kPrimary; level <= levels && level <= kQuaternary; ++level) {
    if (weight_of(state, static_cast<Level>(level)) != 0) return false;
  }
  return true;
}

inline void drop_element(lxucastate& state) {
  ++state.elements;
  --state.element_count;
  if (state.quaternary_count == 0) return;
  ++state.quaternaries;
  --state.quaternary_count;
}

// The elements of a character by itself, if its table value leads to a list of them; else none.
inline std::span<const uint32_t> listed_elements(UcaView sort, ub4 value) {
  using namespace locale;
  if (tag_of(value) == kTagExpansion) {
    const std::span elements =
        expansion_at(&sort.item<uint32_t>(kUcaExpansionsItem)[index_of(value)]);
    return elements.first(elements.size() <= kLongestUcaExpansion ? elements.size() : 0);
  }
  if (tag_of(value) != kTagContraction) return {};
  const UcaContraction* entry = &sort.item<UcaContraction>(kUcaContractionsItem)[index_of(value)];
  while (entry->more != 0) ++entry;
  return {entry->elements, entry->element_count};
}

// Writes the elements of a character by itself, from its table value, and returns their number: at
// most kLongestUcaExpansion. `character` is a unit or a packed pair.
size_t elements_of(UcaView sort, ub4 value, uint32_t character, ub4* out);

}  // namespace tessel::collation::uca
