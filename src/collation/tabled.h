// The sets that put shorter characters first, and find each by what their tables say of its first
// bytes: those of China, Japan, Korea and Taiwan without shift bytes.
#pragma once

#include "locale/format/escape_charset.h"
#include "text/codec.h"
#include "text/string/boundary.h"

namespace tessel::collation {

inline bool is_tabled(locale::CharsetView set) {
  constexpr uint32_t kOthers = locale::kCharsetShiftSensitive | locale::kCharsetUnits |
                               locale::kCharsetFixedWidth | locale::kCharsetUtf8Family |
                               locale::kCharsetTabledUtf8 | locale::kCharsetUtf8Bytes;
  return !set.has(kOthers) && !locale::is_switched_by_escapes(set) && !set.is_single_byte() &&
         set.id() != LX_CHARSET_UTFE;
}

class TabledCharset : public text::EncodingBase<TabledCharset> {
 public:
  explicit TabledCharset(locale::CharsetView set)
      : set_(set), is_gb18030_(set.id() == LX_CHARSET_GB18030) {}

  size_t announced_width(ByteSpan text) const {
    return is_gb18030_ ? locale::gb18030_length(set_.class_table(), text)
                       : set_.lead_length(text[0]);
  }
  // The character that a text begins with. Empty at its end, and if that cuts it.
  ByteSpan first_character(ByteSpan text) const { return text.first(width(text)); }

  // The last character boundary at or before `place`.
  size_t boundary_at(ByteSpan text, size_t place) const {
    constexpr size_t kLongestCharacter = 4;
    return text::last_boundary(*this, text, 0, place, kLongestCharacter);
  }

  uint32_t decode(ByteSpan character) const {
    return is_gb18030_ ? text::Gb18030Codec(set_).decode(character)
                       : text::TableCodec(set_).decode(character);
  }
  // Its code in lower case. Not for the four-byte characters of GB18030, whose classes are apart.
  uint32_t lower_code(ByteSpan character) const {
    if (character.size() == 1) return set_.lower_of_byte(character[0]);
    return set_.change_case(locale::LetterCase::kLower, code_of(character),
                            set_.class_of(character.data(), character.size()));
  }

 private:
  locale::CharsetView set_;
  bool is_gb18030_;
};

}  // namespace tessel::collation
