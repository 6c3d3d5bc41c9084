// The few characters that date texts and models are made of, between ASCII, in which this code
// names them, and a handle's character set, which may be EBCDIC.
#pragma once

#include <algorithm>
#include <array>

#include "base/ebcdic.h"
#include "text/charset.h"

namespace tessel::date {

// Capitals, digits and some signs; 0 for anything else. These codes serve for every EBCDIC set,
// although many sets show another sign at 0x6A, the bar of a model.
inline constexpr ebcdic::Table kToEbcdic = [] {
  ebcdic::Table table = ebcdic::table_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 .+-/,%_:?\"");
  table['|'] = 0x6A;
  return table;
}();
inline constexpr ebcdic::Table kFromEbcdic = ebcdic::inverse_of(kToEbcdic);

constexpr uint8_t to_ebcdic(char c) { return kToEbcdic[static_cast<uint8_t>(c)]; }
constexpr char from_ebcdic(uint8_t byte) { return static_cast<char>(kFromEbcdic[byte]); }

// Whether models, and the texts that go by them, can be in the handle's set. The ISO 2022 sets have
// no tables to tell letters by, so every model would be taken for a literal. A handle with a
// built-in set cannot name its language.
inline bool serves_models(const lxhnd& handle) {
  return handle.class_table != 0 && !locale::has_built_in_charset(handle);
}

// A handle's character set, with what is needed to read and write basic characters in it.
class Alphabet {
 public:
  Alphabet(const lxhnd& handle, lxglo& glo)
      : handle_(handle),
        glo_(glo),
        charset_(handle, glo),
        is_ebcdic_(!locale::text_traits(handle).is_ascii_based() && !charset_.in_units()),
        quote_(is_ebcdic_ ? ebcdic_quote() : uint8_t{'"'}) {}

  const lxhnd& handle() const { return handle_; }
  lxglo& glo() const { return glo_; }
  const text::Charset& charset() const { return charset_; }
  bool is_ebcdic() const { return is_ebcdic_; }

  // The byte for an ASCII letter, digit or sign, in a set that is not made of 16-bit units.
  uint8_t native(char c) const {
    if (!is_ebcdic_) return static_cast<uint8_t>(c);
    if (c == '"') return quote_;
    const uint8_t capital = to_ebcdic(ascii::to_upper(c));
    return ascii::is_lower(c) ? change_case(text::LetterCase::kLower, capital) : capital;
  }

  // The ASCII code of a character, with a letter as its capital; 0 if it is not a basic one.
  char basic(ByteSpan character) const {
    uint8_t code = 0;
    if (character.size() == 1) {
      code = change_case(text::LetterCase::kUpper, character[0]);
      if (is_ebcdic_) return basic_of_ebcdic(code);
    } else if (character.size() == 2 && charset_.kind() == text::EncodingKind::kBigUtf16) {
      code = character[0] == 0 ? ascii::to_upper(character[1]) : 0;
    }
    return code < 0x80 ? static_cast<char>(code) : 0;
  }

  // The same for a single byte, with a letter in its own case.
  char to_ascii(uint8_t byte) const {
    if (!is_ebcdic_) return byte < 0x80 ? static_cast<char>(byte) : 0;
    const uint8_t capital = change_case(text::LetterCase::kUpper, byte);
    const char basic = basic_of_ebcdic(capital);
    return capital == byte ? basic : ascii::to_lower(basic);
  }

 private:
  // Turkish EBCDIC (IBM1026) has a letter where the other sets have the quote.
  uint8_t ebcdic_quote() const {
    const uint8_t usual = to_ebcdic('"');
    if (!charset_.is_single_byte()) return usual;
    const uint16_t* unicode = charset_.tables().unicode_table();
    if (unicode[usual] == '"') return usual;
    return static_cast<uint8_t>(std::find(unicode, unicode + 255, '"') - unicode);
  }

  char basic_of_ebcdic(uint8_t capital) const {
    if (capital == quote_) return '"';
    return capital == to_ebcdic('"') ? '\0' : from_ebcdic(capital);
  }

  uint8_t change_case(text::LetterCase to, uint8_t byte) const {
    return charset_.tables().case_table(to)[byte];
  }

  const lxhnd& handle_;
  lxglo& glo_;
  text::Charset charset_;
  bool is_ebcdic_;
  uint8_t quote_;
};

}  // namespace tessel::date
