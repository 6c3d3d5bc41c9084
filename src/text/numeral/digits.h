// The bytes of digits and signs in a character set. They go by its family, not by its tables, so
// they serve the sets that have none.
#pragma once

#include "text/charset.h"

namespace tessel::text {

class Digits {
 public:
  static constexpr unsigned kNone = 255;

  explicit Digits(const Charset& charset)
      : ascii_(charset.in_units() || charset.object().has(locale::kCharsetAsciiBased)),
        lower_a_(ascii_                              ? 'a'
                 : charset.id() == kKatakanaEbcdicId ? 0x62
                                                     : 0x81) {}

  uint8_t plus() const { return ascii_ ? '+' : 0x4E; }
  uint8_t minus() const { return ascii_ ? '-' : 0x60; }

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
  // Here katakana stand where the other EBCDIC sets have the small letters.
  static constexpr uint16_t kKatakanaEbcdicId = 835;

  uint8_t zero() const { return ascii_ ? '0' : 0xF0; }
  uint8_t upper_a() const { return ascii_ ? 'A' : 0xC1; }

  bool ascii_;
  uint8_t lower_a_;
};

// A byte; in 16-bit text, a unit. A handle that was given a built-in set still holds the numeric
// characters of its earlier one.
inline uint16_t group_separator(const lxhnd& handle) {
  if (!locale::has_flag(handle, LX_HANDLE_16BIT_UNITS)) return handle.numeric_characters[1];
  return load_big<uint16_t>(&handle.numeric_characters[2]);
}

}  // namespace tessel::text
