// What the compiler and the matcher both need to know about characters.
#pragma once

#include <tesselcore/locale_items.h>
#include <tesselcore/regex.h>
#include <tesselcore/regex_program.h>

#include <bit>
#include <optional>

#include "text/charset.h"

namespace tessel::regex {

using text::Character;
using text::Charset;
using text::kNotAscii;

// The place of a text's first character in binary order. For the sets without shift bytes.
inline uint32_t binary_rank(const Charset& charset, ByteSpan text) {
  const ByteSpan character = text.first(charset.encoding().width(text));
  const uint32_t code = code_of(character);
  if (!charset.in_units()) return code;
  const uint32_t units = character.size() == 2 ? code << 16 : code;
  if (charset.kind() == text::EncodingKind::kBigUtf16) return units;
  return (units & 0x00FF00FF) << 8 | (units >> 8 & 0x00FF00FF);
}

// The characters from one to another in binary order, in which shorter characters come first. The
// matcher's test and its tables of bytes are both drawn from this.
class BinaryRange {
 public:
  BinaryRange(const Charset& charset, ByteSpan low, ByteSpan high)
      : low_(binary_rank(charset, low)), high_(binary_rank(charset, high)) {}

  bool contains(uint32_t rank) const { return low_ <= rank && rank <= high_; }

  struct Bytes {
    uint8_t first;
    uint8_t last;
  };

  // In a set of plain bytes: the members of one byte, and the lead bytes that longer ones may have.
  std::optional<Bytes> single_bytes() const {
    if (low_ > high_ || low_ > UINT8_MAX) return std::nullopt;
    return Bytes{uint8_t(low_), uint8_t(std::min<uint32_t>(high_, UINT8_MAX))};
  }
  std::optional<Bytes> lead_bytes() const {
    if (low_ > high_ || high_ <= UINT8_MAX) return std::nullopt;
    const unsigned shift = shift_of_lead(high_);
    if (shift_of_lead(low_) != shift) return Bytes{0, UINT8_MAX};
    return Bytes{uint8_t(low_ >> shift), uint8_t(high_ >> shift)};
  }

 private:
  static unsigned shift_of_lead(uint32_t rank) { return (std::bit_width(rank | 1) - 1) / 8 * 8; }

  uint32_t low_;
  uint32_t high_;
};

// A member of a class has a bit of each mask.
struct ClassMasks {
  uint16_t first;
  uint16_t second = UINT16_MAX;

  // For LXREG_ENTRY_ALNUM to LXREG_ENTRY_XDIGIT.
  static ClassMasks of(uint8_t entry_kind) {
    static constexpr ClassMasks kClasses[] = {
        {LX_CLASS_ALPHANUMERIC}, {LX_CLASS_LETTER},    {LX_CLASS_SPACE, LX_CLASS_PRINTABLE},
        {LX_CLASS_CONTROL},      {LX_CLASS_DIGIT},     {LX_CLASS_GRAPHIC},
        {LX_CLASS_LOWER},        {LX_CLASS_PRINTABLE}, {LX_CLASS_PUNCTUATION},
        {LX_CLASS_SPACE},        {LX_CLASS_UPPER},     {LX_CLASS_HEX_DIGIT}};
    return kClasses[entry_kind - LXREG_ENTRY_ALNUM];
  }

  bool admit(uint16_t bits) const { return ((bits & first) != 0) & ((bits & second) != 0); }
};

// The byte of a line feed or, in 16-bit text, its unit.
inline uint8_t line_feed_of(const Charset& charset) {
  if (charset.in_units()) return '\n';
  const Character line_feed = syntax_character(charset, '\n');
  return line_feed.size() == 1 ? *line_feed.data() : '\n';
}

// The length of the line feed that `text` begins with, or 0.
inline size_t line_feed_length(text::EncodingKind kind, ByteSpan text, uint8_t line_feed = '\n') {
  using text::EncodingKind;
  if (!text::is_in_units(kind)) return !text.empty() && text[0] == line_feed ? 1 : 0;
  const uint32_t unit = kind == EncodingKind::kBigUtf16 ? line_feed : line_feed << 8;
  return text.size() >= 2 && code_of(text.first(2)) == unit ? 2 : 0;
}

// A caller's handle, or a copy of it for another character set.
class SwitchedHandle {
 public:
  // The id 0 keeps the set.
  SwitchedHandle(const lxhnd& handle, ub2 charset_id, lxglo& glo) : handle_(&handle) {
    if (charset_id == 0) return;
    copy_ = handle;
    handle_ = &copy_;
    known_ = lxhnmod(&copy_, charset_id, LX_ITEM_CHARSET, 0, &glo) != 0;
  }
  SwitchedHandle(const SwitchedHandle&) = delete;
  SwitchedHandle& operator=(const SwitchedHandle&) = delete;

  bool set_is_known() const { return known_; }
  const lxhnd& operator*() const { return *handle_; }

 private:
  const lxhnd* handle_;
  bool known_ = true;
  lxhnd copy_;
};

}  // namespace tessel::regex
