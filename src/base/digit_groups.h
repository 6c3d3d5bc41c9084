// Which separators among digits can only be group separators.
#pragma once

#include <cstddef>
#include <cstdint>

namespace tessel {

// Whether that many digits between two separators, or after the last, are a group: "1,234",
// "12,34,567", "12,". Before any other number of them, the separator may have been meant as the
// decimal character.
constexpr bool is_digit_group(size_t digits, bool is_last) {
  return digits == 3 || digits == (is_last ? 0 : 2);
}

// Whether a number can be grouped that has so many digits before its first separator. "1250,500" is
// not: that was meant as the decimal character.
constexpr bool is_first_digit_group(size_t digits) { return digits <= 3; }

// The separator that a character stands for in texts from spreadsheets and word processors: a blank
// at which no line breaks, or a typographic apostrophe. 0 for any other.
constexpr char plain_separator(uint32_t scalar) {
  if (scalar == 0xA0 || scalar == 0x202F) return ' ';
  return scalar == 0x2019 ? '\'' : '\0';
}

}  // namespace tessel
