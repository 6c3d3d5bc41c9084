/*
 * Brings a row of digit bytes, an existing value or a 64-bit integer to the base-100 lanes and
 * exponent that write_mantissa takes, which then rounds, checks the range and encodes.
 */
#include "number/writer.h"

namespace tessel::number {

void write_digits(Output out, bool negative, int64_t exponent, const uint8_t* digits, int count) {
  for (; count > 0 && *digits == 0; --count) {
    ++digits;
    --exponent;
  }
  const auto word = [&](int first) {
    return count > first ? load_lanes(digits + first, count - first) : 0;
  };
  // Digits past the 24th are dropped. The loop has left no leading zeros, so the digit that
  // decides the rounding is still there.
  write_mantissa(out, negative, exponent, {word(0), word(kLanes), word(2 * kLanes)});
}

void write_with_sign(Output out, View value, bool negative) {
  if (value.is_zero()) return write_zero(out);
  if (value.is_infinite()) return write_infinity(out, negative);
  write_mantissa(out, negative, value.exponent(), Mantissa::of(value));
}

void write_integer(Output out, bool negative, uint64_t magnitude) {
  // This is 100 to the 8th, the first magnitude that needs a second word.
  constexpr uint64_t kWordRange = 10'000'000'000'000'000;
  if (magnitude < kWordRange) {
    return write_mantissa(out, negative, kLanes - 1, {lanes_of_integer(magnitude), 0, 0});
  }
  write_mantissa(
      out, negative, 2 * kLanes - 1,
      {lanes_of_integer(magnitude / kWordRange), lanes_of_integer(magnitude % kWordRange), 0});
}

}  // namespace tessel::number
