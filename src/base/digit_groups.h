// Which separators among digits can only be group separators.
#pragma once

#include <cstddef>

namespace tessel {

// Whether that many digits between two separators, or after the last, are a group: "1,234",
// "12,34,567", "12,". Before any other number of them, the separator may have been meant as the
// decimal character.
constexpr bool is_digit_group(size_t digits, bool is_last) {
  return digits == 3 || digits == (is_last ? 0 : 2);
}

}  // namespace tessel
