// Decimal digits to and from integers. `zero` is the code of the digit 0, which the other nine
// follow in ASCII, EBCDIC and UTF-16 alike.
//
//   store_decimal(place, 7, 3);              // "007"
//   leading_digits(byte_span("2024-01"));    // {2024, 4}
#pragma once

#include "base/bytes.h"

namespace tessel {

inline constexpr uint32_t kPowersOfTen[] = {
    1, 10, 100, 1'000, 10'000, 100'000, 1'000'000, 10'000'000, 100'000'000, 1'000'000'000};

// Exponents above 9 count as 9.
constexpr uint32_t power_of_ten(size_t exponent) {
  return kPowersOfTen[exponent < 9 ? exponent : 9];
}

constexpr size_t decimal_digit_count(uint64_t value) {
  size_t count = 1;
  for (; value >= 10; value /= 10) ++count;
  return count;
}

// Writes the last `count` digits of `value`, with leading zeros if it has fewer.
template <typename Character, typename Unsigned>
constexpr void store_decimal(Character* place, Unsigned value, size_t count, unsigned zero = '0') {
  for (size_t at = count; at-- > 0; value /= 10) {
    place[at] = static_cast<Character>(zero + value % 10);
  }
}

struct DigitRun {
  static constexpr size_t kMostExact = 18;  // digits, not counting leading zeros
  static constexpr uint64_t kLargest = 1'000'000'000'000'000'000;  // stands for all longer runs

  uint64_t value = 0;
  size_t count = 0;
};

// The digits that a text begins with; there may be none.
constexpr DigitRun leading_digits(ByteSpan text, uint8_t zero = '0') {
  DigitRun run;
  for (; run.count < text.size(); ++run.count) {
    const unsigned digit = text[run.count] - unsigned{zero};
    if (digit > 9) break;
    run.value = run.value * 10 + digit;
  }
  if (run.count > DigitRun::kMostExact) [[unlikely]] {
    for (const uint8_t excess : text.first(run.count - DigitRun::kMostExact)) {
      if (excess != zero) run.value = DigitRun::kLargest;
    }
  }
  return run;
}

inline DigitRun leading_digits(std::string_view text) { return leading_digits(byte_span(text)); }

}  // namespace tessel
