// A value as decimal digit characters: the form in which texts, fields and binary floats meet
// NUMBER.
//
//   Decimal value = Decimal::of(view);   // 0.0125: digits "125", point -1
//   value.round_to_places(3);            // digits "13"
//   value.write(out);
#pragma once

#include <cstdint>
#include <string_view>

#include "number/digit_pairs.h"
#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {

// Keeps the first `kept` of `count` digits, which must be fewer, rounding half up. Returns how many
// are left without their trailing zeros. A carry out of the first leaves "1" and raises `point`.
size_t round_digits(char* digits, int64_t kept, int64_t& point);

// The value 0.d1d2... * 10^point. The first digit is not 0, and zero has no digits.
class Decimal {
 public:
  // What a NUMBER holds, and the digit that decides its rounding.
  static constexpr int kCapacity = 2 * kMaxDigits + 1;

  bool negative = false;
  int count = 0;
  int64_t point = 0;

  // A finite NUMBER.
  static Decimal of(View value) {
    return value.is_ordinary() ? of(value, Mantissa::of(value)) : Decimal{};
  }
  static Decimal of(View value, const Mantissa& mantissa);

  // The `length` digits that `digit_at(i)` gives, of which the last `scale` are a fraction.
  template <typename DigitAt>
  static Decimal of_digits(size_t length, int64_t scale, bool negative, DigitAt digit_at) {
    size_t first = 0;
    while (first < length && digit_at(first) == 0) ++first;
    size_t end = length;
    while (end > first && digit_at(end - 1) == 0) --end;
    Decimal value;
    value.negative = negative;
    value.point = static_cast<int64_t>(length - first) - scale;
    for (size_t i = first; i < end && value.count < kCapacity; ++i) {
      value.digits()[value.count++] = static_cast<char>('0' + std::min<int>(digit_at(i), 9));
    }
    return value;
  }

  char* digits() { return storage_ + 1; }
  const char* digits() const { return storage_ + 1; }
  std::string_view text() const { return {digits(), static_cast<size_t>(count)}; }
  bool is_zero() const { return count == 0; }

  // Digit `index` as a number, with the zeros that are implied on both sides.
  uint8_t digit(int64_t index) const {
    return index >= 0 && index < count ? digits()[index] & 0x0F : 0;
  }

  // Digits after the point; negative when the integer ends in zeros.
  int64_t scale() const { return count - point; }

  // The base-100 exponent that the value has as a NUMBER.
  int64_t exponent() const { return (point - 1) >> 1; }

  // These round half away from zero, and return whether there was a digit to drop.
  bool round_to(int64_t significant) {
    if (significant >= count) return false;
    count = static_cast<int>(round_digits(digits(), significant, point));
    return true;
  }
  bool round_to_places(int64_t places) { return round_to(point + places); }
  bool round_to_number() { return round_to(2 * int64_t{kMaxDigits} - (point & 1)); }

  // Rounds as round_to_number() does; out of range gives an infinity or zero.
  void write(Output out);

 private:
  // One byte for a leading zero that completes the first pair; digits are moved in whole vectors.
  char storage_[1 + 4 * 16];
};

inline Decimal Decimal::of(View value, const Mantissa& mantissa) {
  Decimal result;
  const int pairs = value.digit_count();
  const int leading_zero = mantissa.high >> 56 < 10 ? 1 : 0;
  char* const characters = result.digits() - leading_zero;
  spell_lanes(mantissa.high, characters);
  if (pairs > kLanes) spell_lanes(mantissa.middle, characters + kVectorSize);
  if (pairs > 2 * kLanes) spell_lanes(mantissa.low, characters + 2 * ptrdiff_t{kVectorSize});
  const int trailing_zero = static_cast<uint8_t>(value.digit(pairs - 1)) % 10 == 0 ? 1 : 0;
  result.negative = value.negative();
  result.count = std::max(2 * pairs - leading_zero - trailing_zero, 0);
  result.point = 2 * (value.exponent() + 1) - leading_zero;
  return result;
}

inline void Decimal::write(Output out) {
  round_to_number();
  if (is_zero()) return write_zero(out);
  const auto leading_zero = static_cast<int>(point & 1);
  storage_[0] = '0';
  const auto word = [&](int first) {
    return read_lanes(digits() - leading_zero + first, count + leading_zero - first);
  };
  write_mantissa(out, negative, exponent(), {word(0), word(kVectorSize), word(2 * kVectorSize)});
}

}  // namespace tessel::number
