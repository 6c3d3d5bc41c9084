// Most comparisons end at the first letters that differ. In UTF-8 and in the single-byte sets those
// can be found and weighed in less time than it takes to set an engine up.
#pragma once

#include <tesselcore/collation_match.h>

#include "base/bytes.h"

namespace tessel::collation {

inline constexpr sb4 kUndecided = INT32_MIN;

// With one of these no short cut is tried.
inline constexpr ub4 kFlagsForEngines = LX_COMPARE_BINARY | LX_TEXT_NUL_ENDED | LX_MATCH_PIECE;

// What the collation's comparer would return, if ordinary letters decide it; otherwise kUndecided.
// `flags` include those of the collation's strength.
sb4 order_of_first_letters(ByteSpan text1, ByteSpan text2, ub4 flags, const lxhnd& handle,
                           lxcollid collation, lxglo& glo);

}  // namespace tessel::collation
