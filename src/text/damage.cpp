#include "text/damage.h"

#include <algorithm>

#include "base/ascii.h"
#include "text/utfe_tables.h"

namespace tessel::text {
namespace {

using locale::ByteRange;

// After these leads the second byte tells overlong forms, surrogates and what is beyond Unicode.
ByteRange second_bytes_of_utf8(uint8_t lead, bool has_surrogates) {
  switch (lead) {
    case 0xE0: return {0xA0, 0xBF};
    case 0xED: return {0x80, static_cast<uint8_t>(has_surrogates ? 0xBF : 0x9F)};
    case 0xF0: return {0x90, 0xBF};
    case 0xF4: return {0x80, 0x8F};
    default: return {0x80, 0xBF};
  }
}

ByteRange i8_trail_bytes(uint8_t lead, size_t place) {
  constexpr uint8_t kLeadWithOverlongForms = 0xF0;
  const bool may_be_overlong = place == 1 && lead == kLeadWithOverlongForms;
  return {static_cast<uint8_t>(may_be_overlong ? 0xB0 : 0xA0), 0xBF};
}

// Whether the byte at `place` may stand there in a character that begins like `text`.
bool may_continue(locale::CharsetView set, ByteSpan text, size_t place) {
  const uint8_t byte = text[place];
  if (set.id() == LX_CHARSET_UTFE) {
    return i8_trail_bytes(lxcse2i[text[0]], place).contains(lxcse2i[byte]);
  }
  if (set.has(locale::kCharsetUtf8Family | locale::kCharsetTabledUtf8)) {
    const bool has_surrogates = set.id() != LX_CHARSET_AL32UTF8;
    const ByteRange range =
        place == 1 ? second_bytes_of_utf8(text[0], has_surrogates) : ByteRange{0x80, 0xBF};
    return range.contains(byte);
  }
  if (set.id() == LX_CHARSET_GB18030 && ascii::is_digit(text[1])) {
    return place == 2 ? ByteRange{0x81, 0xFE}.contains(byte) : ascii::is_digit(byte);
  }
  return set.last_bytes().contains(byte);
}

bool is_ascii(uint8_t byte) { return byte < 0x80; }

}  // namespace

size_t damaged_width(locale::CharsetView set, size_t announced, ByteSpan text) {
  if (announced == 1) return 1;
  // In double-byte mode any byte is taken for a lead byte.
  if (set.has(locale::kCharsetShiftSensitive) && !set.last_bytes().contains(text[0])) return 1;
  const size_t most = std::min(announced, text.size());
  size_t width = 1;
  while (width < most && may_continue(set, text, width)) ++width;

  const bool is_cut = width == text.size() && width < announced;
  const bool is_whole_code_with_digits = width == 4;  // of GB18030
  if (is_cut) return announced;
  if (is_whole_code_with_digits || !set.has(locale::kCharsetAsciiCompatible)) return width;
  return std::find_if(text.begin() + 1, text.begin() + width, is_ascii) - text.begin();
}

}  // namespace tessel::text
