// The characters that XML gives a meaning, as each kind of character set holds them.
#pragma once

#include <tesselcore/xml.h>

#include <string_view>

#include "base/ebcdic.h"
#include "text/charset.h"
#include "text/writer.h"

namespace tessel::xml {

using text::Charset;

// Whether the escapers work in this set.
bool is_supported(const lxdcs* set);

// The character that `text` begins with, as the converter delimits them, a surrogate pair whole.
// Empty at the end, for a cut character, and for a high surrogate whose other half may be still to
// come, which it is not when `nothing_follows` the text.
ByteSpan first_character(const Charset& charset, bool shifted, ByteSpan text, bool nothing_follows);

// Whether it begins like a character of several bytes and has no Unicode value. Other converters
// may end it elsewhere than ours.
inline bool is_malformed(const Charset& charset, ByteSpan character) {
  return !charset.in_units() && charset.tables().lead_length(character[0]) > 1 &&
         charset.to_unicode(character) == kReplacementCharacter;
}

// Whether the character at `index` of `text`, counting bytes or units, is that ASCII character.
inline bool has_at(const Charset& charset, ByteSpan text, size_t index, char wanted) {
  const size_t width = charset.nul_width();
  return (index + 1) * width <= text.size() &&
         charset.to_unicode(text.subspan(index * width, width)) == static_cast<uint32_t>(wanted);
}

// A few ASCII characters, as a set writes them in single-byte mode.
class Markup {
 public:
  Markup(const Charset& charset, std::string_view ascii) { append(charset, ascii); }
  static Markup reference(const Charset& charset, uint32_t value);         // &#xe9;
  static Markup name_escape(const Charset& charset, uint32_t code_point);  // _x00E9_

  ByteSpan bytes() const { return {bytes_, size_}; }
  void append(ByteSpan characters);

  // All of it, after a shift-in byte if one is due, or nothing.
  bool write(text::TextWriter& writer) const;

 private:
  Markup() = default;
  void append(const Charset& charset, std::string_view ascii);

  uint8_t bytes_[11 * sizeof(lxuchar)];  // the longest is an escape of eight digits
  size_t size_ = 0;
};

// Which characters a call escapes, and as what.
class Entities {
 public:
  Entities(const Charset& charset, ub4 flags);

  // Empty for a byte or a character that stays.
  std::string_view for_byte(uint8_t byte) const { return kEntities[by_byte_[byte]].reference; }
  std::string_view for_character(ByteSpan character) const {
    const bool basic = character.size() == width_ && (width_ == 1 || character[0] == 0);
    return basic ? for_byte(character.back()) : std::string_view();
  }
  bool escapes(uint8_t byte) const { return by_byte_[byte] != 0; }

 private:
  struct Entity {
    std::string_view reference;
    ub4 flag;          // 0: always
    uint8_t bytes[3];  // by LX_XML_ROW_*
  };
  static constexpr uint8_t kEbcdicLineFeed = ebcdic::from_ascii('\n');
  static constexpr Entity kEntities[] = {
      {},
      {"&quot;", LX_XML_ESCAPE_QUOTATION_MARK, {'"', 0x7F, 0xFC}},
      {"&amp;", 0, {'&', 0x50, 0x50}},
      {"&apos;", LX_XML_ESCAPE_APOSTROPHE, {'\'', 0x7D, 0x7D}},
      {"&lt;", 0, {'<', 0x4C, 0x4C}},
      {"&gt;", LX_XML_ESCAPE_GREATER_THAN, {'>', 0x6E, 0x6E}},
      {"&#x9;", LX_XML_ESCAPE_TAB, {'\t', 0x05, 0x05}},
      {"&#xA;", LX_XML_ESCAPE_LINE_FEED, {'\n', ebcdic::kNewLine, ebcdic::kNewLine}},
      {"&#xD;", LX_XML_ESCAPE_CARRIAGE_RETURN, {'\r', 0x0D, 0x0D}},
  };

  uint8_t by_byte_[locale::kByteValues] = {};  // indexes of kEntities
  size_t width_;
};

}  // namespace tessel::xml
