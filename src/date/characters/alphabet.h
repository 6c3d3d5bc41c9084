// The few characters that date texts and models are made of, between ASCII, in which this code
// names them, and a handle's character set, which may be EBCDIC.
#pragma once

#include <array>

#include "text/charset.h"

namespace tessel::date {

// Capitals, digits and some signs; 0 for anything else. These codes serve for every EBCDIC set,
// although many sets show another sign at 0x6A, the bar of a model.
constexpr uint8_t to_ebcdic(char c) {
  if (c >= 'A' && c <= 'I') return static_cast<uint8_t>(0xC1 + c - 'A');
  if (c >= 'J' && c <= 'R') return static_cast<uint8_t>(0xD1 + c - 'J');
  if (c >= 'S' && c <= 'Z') return static_cast<uint8_t>(0xE2 + c - 'S');
  if (c >= '0' && c <= '9') return static_cast<uint8_t>(0xF0 + c - '0');
  constexpr std::string_view kSigns = " .+-/|,%_:\"";
  constexpr uint8_t kSignCodes[] = {0x40, 0x4B, 0x4E, 0x60, 0x61, 0x6A,
                                    0x6B, 0x6C, 0x6D, 0x7A, 0x7F};
  const size_t index = kSigns.find(c);
  return index != std::string_view::npos ? kSignCodes[index] : 0;
}

inline constexpr auto kFromEbcdic = [] {
  std::array<char, 256> table{};
  for (char c = ' '; c <= '|'; ++c) table[to_ebcdic(c)] = c;
  table[0] = 0;
  return table;
}();

// A handle's character set, with what is needed to read and write basic characters in it.
class Alphabet {
 public:
  Alphabet(const lxhnd& handle, lxglo& glo)
      : handle_(handle),
        glo_(glo),
        charset_(handle, glo),
        is_ebcdic_(!locale::has_flag(handle, LX_HANDLE_ASCII_BASED) && !charset_.in_units()) {}

  const lxhnd& handle() const { return handle_; }
  lxglo& glo() const { return glo_; }
  const text::Charset& charset() const { return charset_; }
  bool is_ebcdic() const { return is_ebcdic_; }

  // The byte for an ASCII letter, digit or sign, in a set that is not made of 16-bit units.
  uint8_t native(char c) const {
    if (!is_ebcdic_) return static_cast<uint8_t>(c);
    const uint8_t capital = to_ebcdic(ascii::to_upper(c));
    return ascii::is_lower(c) ? change_case(text::LetterCase::kLower, capital) : capital;
  }

  // The ASCII code of a character, with a letter as its capital; 0 if it is not a basic one.
  char basic(ByteSpan character) const {
    uint8_t code = 0;
    if (character.size() == 1) {
      code = change_case(text::LetterCase::kUpper, character[0]);
      if (is_ebcdic_) return kFromEbcdic[code];
    } else if (character.size() == 2 && charset_.kind() == text::EncodingKind::kBigUtf16) {
      code = character[0] == 0 ? ascii::to_upper(character[1]) : 0;
    }
    return code < 0x80 ? static_cast<char>(code) : 0;
  }

  // The same for a single byte, with a letter in its own case.
  char to_ascii(uint8_t byte) const {
    if (!is_ebcdic_) return byte < 0x80 ? static_cast<char>(byte) : 0;
    const uint8_t capital = change_case(text::LetterCase::kUpper, byte);
    return capital == byte ? kFromEbcdic[byte] : ascii::to_lower(kFromEbcdic[capital]);
  }

 private:
  uint8_t change_case(text::LetterCase to, uint8_t byte) const {
    return charset_.tables().case_table(to)[byte];
  }

  const lxhnd& handle_;
  lxglo& glo_;
  text::Charset charset_;
  bool is_ebcdic_;
};

}  // namespace tessel::date
