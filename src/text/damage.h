// Where a character ends that is none.
//
// A malformed character is as many bytes as could begin one. The first byte that cannot go on with
// it is given back, and begins the next:
//   E9 2C 34   in AL32UTF8 is one malformed character of one byte, and ",4"
//
// Nor does it take an ASCII byte along that completes a code without a meaning: what looks like the
// lead byte of Shift_JIS is more often a letter of a text in another set.
#pragma once

#include "base/bytes.h"
#include "locale/format/charset.h"

namespace tessel::text {

// The width of the character that a non-empty `text` begins with, when its bytes have no Unicode
// value or are not all there. Its lead byte announces `announced` bytes. The result is that, and
// so exceeds the size of the text, while more text could complete it. Not for UTF-16.
size_t damaged_width(locale::CharsetView set, size_t announced, ByteSpan text);

}  // namespace tessel::text
