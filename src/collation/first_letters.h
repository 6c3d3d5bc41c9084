// Most comparisons end at the first letters that differ. In UTF-8, in the single-byte sets and in
// the tabled ones those can be found and weighed in less time than it takes to set an engine up.
#pragma once

#include <tesselcore/collation_match.h>

#include "base/common_prefix.h"

namespace tessel::collation {

inline constexpr sb4 kUndecided = INT32_MIN;

// With one of these no short cut is tried.
inline constexpr ub4 kFlagsForEngines = LX_COMPARE_BINARY | LX_TEXT_NUL_ENDED | LX_MATCH_PIECE;

// As common_prefix(). Texts that are being sorted mostly part within a word, and whether they are
// as long as a block is anybody's guess.
[[gnu::always_inline]] inline size_t parting_of(ByteSpan a, ByteSpan b) {
  if (std::min(a.size(), b.size()) >= sizeof(uint64_t)) [[likely]] {
    const uint64_t difference = load<uint64_t>(a.data()) ^ load<uint64_t>(b.data());
    if (difference != 0) [[likely]]
      return std::countr_zero(difference) / 8;
  }
  return common_prefix(a, b);
}

// What the collation's comparer would return, if ordinary letters decide it; otherwise kUndecided.
// `flags` include those of the collation's strength.
sb4 order_of_first_letters(ByteSpan text1, ByteSpan text2, ub4 flags, const lxhnd& handle,
                           lxcollid collation, lxglo& glo);

}  // namespace tessel::collation
