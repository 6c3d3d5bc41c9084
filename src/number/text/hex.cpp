/*
 * Converts integers between NUMBER and hexadecimal text, using digit characters from a table that
 * the caller passes. Both directions first pick their sixteen digits from that table. Output goes
 * through a BigUnsigned into write_hex, and a negative or fractional value yields 0; input gathers
 * four bits a character in a BigUnsigned and writes it out once at the end.
 */
#include "number/text/hex.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/integers.h"
#include "number/text/characters.h"

namespace tessel::number {
namespace {

HexDigits hex_digits_from(const void* characters, char letter) {
  const auto* const table = static_cast<const uint8_t*>(characters);
  HexDigits digits;
  std::copy_n(table, 10, digits.begin());
  // The six letters must lie side by side in the table, starting where `letter` stands in
  // kFormatCharacters.
  std::copy_n(table + kFormatCharacters.find(letter), 6, digits.begin() + 10);
  return digits;
}

}  // namespace

HexDigits hex_digits_of(const void* characters) { return hex_digits_from(characters, 'a'); }

size_t write_hex(const BigUnsigned& value, void* out, size_t positions, bool leading_zeros,
                 const HexDigits& digits) {
  // Zero still takes one digit. 255 takes two, and fills four positions as 00ff with leading
  // zeros.
  const size_t needed = std::max<size_t>(units_for(value.bit_width(), 4), 1);
  if (needed > positions) return 0;
  const size_t count = leading_zeros ? positions : needed;
  for (size_t i = 0; i < count; ++i) {
    static_cast<uint8_t*>(out)[i] = digits[value.digit<4>(count - 1 - i)];
  }
  return count;
}

}  // namespace tessel::number

using namespace tessel::number;

size_t lnxqn2h(const lnxnum* num, size_t length, void* out, size_t positions,
               uint32_t leading_zeros, const void* characters) {
  const View value(num, length);
  if (value.negative() || lnxint(num, length) != LNX_INTEGER) return 0;
  return write_hex(BigUnsigned(value), out, positions, leading_zeros != 0,
                   hex_digits_of(characters));
}

void lnxqh2n(const void* text, size_t length, lnxnum* out, size_t* out_length,
             const void* characters) {
  const HexDigits lower = hex_digits_of(characters);
  const HexDigits upper = hex_digits_from(characters, 'A');
  BigUnsigned value;
  for (const uint8_t byte : tessel::byte_span(text, length)) {
    // Digit 0 is not compared, so a byte that matches nothing counts as 0.
    uint32_t digit = 15;
    while (digit > 0 && byte != lower[digit] && byte != upper[digit]) --digit;
    value.multiply_add(16, digit);
  }
  value.write({out, out_length}, false);
}
