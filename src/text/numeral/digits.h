// The bytes of digits and signs in a character set.
#pragma once

#include <optional>

#include "base/ebcdic.h"
#include "text/charset.h"

namespace tessel::text {

// They go by the set's family, not by its tables, so they serve the sets that have none.
class Digits {
 public:
  static constexpr unsigned kNone = 255;

  explicit Digits(const Charset& charset)
      : Digits(charset.id(),
               charset.in_units() || charset.object().has(locale::kCharsetAsciiBased)) {}
  Digits(uint16_t set_id, bool in_ascii)
      : ascii_(in_ascii),
        lower_a_(!in_ascii && set_id == LX_CHARSET_IBM930 ? kKatakanaSetsA : native('a')) {}

  uint8_t native(char c) const { return ascii_ ? c : ebcdic::from_ascii(c); }
  uint8_t plus() const { return native('+'); }
  uint8_t minus() const { return native('-'); }

  uint8_t byte_of(unsigned digit, bool upper_case) const {
    if (digit < 10) return zero() + digit;
    return (upper_case ? upper_a() : lower_a_) + (digit - 10);
  }

  // 0 to 15, or kNone.
  unsigned value_of(unsigned byte) const {
    if (byte - zero() < 10) return byte - zero();
    if (byte - upper_a() < 6) return byte - upper_a() + 10;
    return byte - lower_a_ < 6 ? byte - lower_a_ + 10 : kNone;
  }

 private:
  // In IBM930 katakana stand where the other EBCDIC sets have the small letters.
  static constexpr uint8_t kKatakanaSetsA = 0x62;

  uint8_t zero() const { return native('0'); }
  uint8_t upper_a() const { return native('A'); }

  bool ascii_;
  uint8_t lower_a_;
};

// The value of up to eight bytes or units, if by the set's tables all are hexadecimal digits. A set
// that has no tables is based on ASCII.
inline std::optional<uint32_t> read_hex_field(const Charset& charset, ByteSpan field) {
  const size_t width = charset.nul_width();
  const bool has_tables = !charset.object().has(locale::kCharsetEscapeSwitched);
  uint32_t value = 0;
  for (size_t at = 0; at < field.size(); at += width) {
    const uint32_t character =
        has_tables ? charset.to_unicode(field.subspan(at, width)) : uint32_t{field[at]};
    const int digit = ascii::hex_value(character);
    if (digit < 0) return std::nullopt;
    value = value << 4 | static_cast<uint32_t>(digit);
  }
  return value;
}

// The decimal character (0) or the group separator (1): a byte or, in 16-bit text, a unit. A handle
// that was given a built-in set still holds those of its earlier one.
inline uint16_t numeric_character(const lxhnd& handle, size_t index) {
  static constexpr ebcdic::Table kFromEbcdic = ebcdic::inverse_of(ebcdic::kCodePage1047);
  const locale::CharsetTraits set = locale::setting_traits(handle);
  if (set.has_16bit_units()) {
    return load_big<uint16_t>(&handle.numeric_characters[2 * index]);
  }
  const uint8_t byte = handle.numeric_characters[index];
  const bool is_foreign = locale::has_built_in_charset(handle) && !set.is_ascii_based();
  return is_foreign ? kFromEbcdic[byte] : byte;
}

}  // namespace tessel::text
