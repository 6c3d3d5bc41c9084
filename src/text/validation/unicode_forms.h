// Whether the character at the start of a text is well formed in a Unicode form.
#pragma once

#include "text/unicode_codecs.h"

namespace tessel::text {

struct CheckedCharacter {
  size_t width = 0;  // 0: ill formed, a lone surrogate, U+FFFE or U+FFFF
  uint32_t code_point = 0;
};

// `width` is what the lead byte announces, and lies within `text`. In UTF8 and UTFE a high
// surrogate takes in the low one after it.
CheckedCharacter check_utf8(ByteSpan text, size_t width);
CheckedCharacter check_cesu8(ByteSpan text, size_t width);
CheckedCharacter check_utfe(ByteSpan text, size_t width);
CheckedCharacter check_big_utf16(ByteSpan text, size_t width);
CheckedCharacter check_little_utf16(ByteSpan text, size_t width);

constexpr bool is_noncharacter(uint32_t code_point) {
  return (code_point >= 0xFDD0 && code_point <= 0xFDEF) || (code_point & 0xFFFE) == 0xFFFE;
}

}  // namespace tessel::text
