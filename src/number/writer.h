// Writing a NUMBER. Whatever computes digits hands them to write_mantissa, or to write_digits in
// front of it, and that drops the zeros, rounds, checks the range and encodes.
//
//   const uint8_t digits[] = {0, 12, 50, 0};
//   write_digits({out, out_length}, /*negative=*/false, /*exponent=*/1, digits, 4);  // 12.5
//
// The digits are in registers before the first byte is stored, so the output may overlap anything,
// and only the bytes of the result are written.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

#include "number/mantissa.h"
#include "number/view.h"

namespace tessel::number {

// Where a result goes: the value and its length, or (no length pointer) the length byte first.
class Output {
 public:
  constexpr Output(uint8_t* buffer, size_t* length) : buffer_(buffer), length_(length) {}

  constexpr uint8_t* value() const { return length_ != nullptr ? buffer_ : buffer_ + 1; }

  constexpr void set_length(size_t length) const {
    if (length_ != nullptr) {
      *length_ = length;
    } else {
      buffer_[0] = static_cast<uint8_t>(length);
    }
  }

 private:
  uint8_t* buffer_;
  size_t* length_;
};

inline void write_zero(Output out) {
  out.value()[0] = kZeroByte;
  out.set_length(1);
}

inline void write_infinity(Output out, bool negative) {
  out.value()[0] = encode_exponent(negative, kMaxExponent);
  if (!negative) out.value()[1] = kInfinityDigitByte;
  out.set_length(negative ? 1 : 2);
}

inline void write_copy(Output out, View value) {
  std::memmove(out.value(), value.data(), value.size());
  out.set_length(value.size());
}

namespace detail {

// Shifts the leading zeros out of a mantissa that is not zero, and returns their count.
inline int normalise(Mantissa& digits) {
  int shifted = 0;
  for (; digits.high == 0; shifted += kLanes) {
    digits = {digits.middle, digits.low, 0};
  }
  const int bits = std::countl_zero(digits.high) & ~7;
  if (bits != 0) {
    digits = {digits.high << bits | digits.middle >> (64 - bits),
              digits.middle << bits | digits.low >> (64 - bits), digits.low << bits};
  }
  return shifted + bits / 8;
}

// Adds `unit`, a 1 in some lane, and returns the carry out of the word. Biased by 156, a lane
// overflows exactly when its digit passes 99; the lanes that did not still have their top bit set.
inline bool increment(uint64_t& word, uint64_t unit) {
  constexpr uint64_t kBias = 0x100 - kBase;
  uint64_t sum = 0;
  const bool carry = __builtin_add_overflow(word + kBias * kEveryLane, unit, &sum);
  word = sum - ((sum >> 7) & kEveryLane) * kBias;
  return carry;
}

// Rounds to 20 digits, half away from zero. True when all were 99 and have become a single 1.
inline bool round_to_capacity(Mantissa& digits) {
  constexpr uint64_t kLastPlace = uint64_t{1} << 32;
  const bool up = static_cast<uint8_t>(digits.low >> 24) >= kBase / 2;
  digits.low &= ~(kLastPlace - 1);
  const bool carry = increment(digits.low, up ? kLastPlace : 0) && increment(digits.middle, 1) &&
                     increment(digits.high, 1);
  if (carry) digits.high = uint64_t{1} << 56;
  return carry;
}

inline int significant_digits(const Mantissa& digits) {
  if (digits.low != 0) return 3 * kLanes - (std::countr_zero(digits.low) >> 3);
  if (digits.middle != 0) return 2 * kLanes - (std::countr_zero(digits.middle) >> 3);
  return kLanes - (std::countr_zero(digits.high) >> 3);
}

inline void encode(Output out, bool negative, int exponent, const Mantissa& digits) {
  const int count = significant_digits(digits);
  uint8_t* const bytes = out.value();
  const auto store = [&](int first, uint64_t word) {
    if (count <= first) return;
    const uint64_t encoded = negative ? kNegativeDigitBase * kEveryLane - word : word + kEveryLane;
    store_lanes(bytes + 1 + first, encoded, count - first);
  };
  bytes[0] = encode_exponent(negative, exponent);
  store(0, digits.high);
  store(kLanes, digits.middle);
  store(2 * kLanes, digits.low);
  auto length = static_cast<size_t>(count) + 1;
  if (negative && count < kMaxDigits) bytes[length++] = kTerminator;
  out.set_length(length);
}

}  // namespace detail

// `exponent` is that of the first lane, which may be zero. A caller that has more than 24 digits
// may leave at most three leading zeros, so that the digit that decides the rounding is present.
[[gnu::always_inline]] inline void write_mantissa(Output out, bool negative, int64_t exponent,
                                                  Mantissa digits) {
  if ((digits.high | digits.middle | digits.low) == 0) return write_zero(out);
  exponent -= detail::normalise(digits);
  if (exponent < kMinExponent) return write_zero(out);
  if (digits.low != 0 && detail::round_to_capacity(digits)) ++exponent;
  if (exponent > kMaxExponent) return write_infinity(out, negative);
  detail::encode(out, negative, static_cast<int>(exponent), digits);
}

// Any number of digits 0 to 99; `exponent` is that of digits[0].
void write_digits(Output out, bool negative, int64_t exponent, const uint8_t* digits, int count);

// The magnitude of `value` with the given sign.
void write_with_sign(Output out, View value, bool negative);

void write_integer(Output out, bool negative, uint64_t magnitude);

}  // namespace tessel::number
