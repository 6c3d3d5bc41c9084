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
  for (size_t at = count; at-- > 0; value /= 10)
    place[at] = static_cast<Character>(zero + value % 10);
}

struct DigitRun {
  // What a longer run stands for. One more digit cannot overflow it.
  static constexpr uint64_t kLargest = 1'000'000'000'000'000'000;

  uint64_t value = 0;
  size_t count = 0;
};

// The digits that a text begins with; there may be none.
constexpr DigitRun leading_digits(ByteSpan text, uint8_t zero = '0') {
  const auto at_digit = [&](size_t at) {
    return at < text.size() && static_cast<uint8_t>(text[at] - zero) <= 9;
  };
  DigitRun run;
  for (; at_digit(run.count); ++run.count) {
    run.value = run.value * 10 + (text[run.count] - zero);
    if (run.value > DigitRun::kLargest) [[unlikely]] {
      while (at_digit(run.count)) ++run.count;
      return {DigitRun::kLargest, run.count};
    }
  }
  return run;
}

inline DigitRun leading_digits(std::string_view text) { return leading_digits(byte_span(text)); }

}  // namespace tessel
