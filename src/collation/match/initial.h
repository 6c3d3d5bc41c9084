// A cheap stand-in for the first weight of a text, which rules out most matches.
#pragma once

#include <cstdint>

namespace tessel::collation {

// Texts whose initials are known and differ do not match.
using Initial = uint32_t;
inline constexpr Initial kNoLetter = 0;
inline constexpr Initial kUnknownInitial = UINT32_MAX;

constexpr bool has_weight(Initial initial) {
  return initial != kNoLetter && initial != kUnknownInitial;
}

}  // namespace tessel::collation
