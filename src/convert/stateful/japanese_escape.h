// The Japanese seven-bit sets 9994 and 9995. Their escape sequences and sub-sets are fixed here;
// the object holds the two-byte codes and the preferred mappings. In 9994 those turn half-width
// katakana into JIS X 0208, and in 9995 into the katakana sub-set.
#pragma once

#include "convert/loop/element.h"

namespace tessel::convert::japanese_escape {

// What a code without a mapping is read as.
inline constexpr lxuchar kUnmapped = 0x0081;

// The values of ShiftState::active, where 0 is ASCII too.
enum SubSet : uint8_t { kAscii = 1, kJisX0208, kJisX0212, kKatakana };

Element decode(CharsetView set, ShiftState state, ByteSpan text);
Encoded encode(CharsetView set, ShiftState state, lxu4char value);
Encoded closing(ShiftState state);

}  // namespace tessel::convert::japanese_escape
