// Reading a NUMBER.
//
//   const View value(num, length);  // resolves "length byte first"
//   if (value.is_ordinary()) {
//     for (int i = 0; i < value.digit_count(); ++i) use(value.digit(i), value.exponent() - i);
//   }
#pragma once

#include <tesselcore/number.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace tessel::number {

inline constexpr int kBase = 100;
inline constexpr int kMaxDigits = 20;
inline constexpr int kMinExponent = -65;
inline constexpr int kMaxExponent = 62;

inline constexpr int kExponentBias = 193;
inline constexpr uint8_t kZeroByte = 0x80;
inline constexpr uint8_t kNegativeDigitBase = 101;  // a negative value stores d as 101 - d
inline constexpr uint8_t kTerminator = 102;
inline constexpr uint8_t kInfinityDigitByte = 101;  // follows 0xFF in positive infinity

constexpr uint8_t encode_exponent(bool negative, int exponent) {
  const int byte = exponent + kExponentBias;
  return static_cast<uint8_t>(negative ? ~byte : byte);
}

// The bytes of one value, not owned. Invalid bytes give meaningless digits, but never more than 20.
class View {
 public:
  constexpr View(const uint8_t* num, size_t length)
      : bytes_(length != 0 ? num : num + 1),
        size_(std::min<size_t>(length != 0 ? length : num[0], LNX_MAX_SIZE)) {}

  // An in/out argument: a null length pointer means that the length byte is first.
  static constexpr View in_place(const uint8_t* num, const size_t* length) {
    return {num, length != nullptr ? *length : 0};
  }

  constexpr const uint8_t* data() const { return bytes_; }
  constexpr size_t size() const { return size_; }

  constexpr bool negative() const { return bytes_[0] < kZeroByte; }
  constexpr bool is_zero() const { return size_ <= 1 && !negative(); }
  constexpr bool is_negative_infinity() const { return size_ <= 1 && negative(); }
  constexpr bool is_positive_infinity() const {
    return size_ == 2 && bytes_[0] == 0xFF && bytes_[1] == kInfinityDigitByte;
  }
  constexpr bool is_infinite() const { return is_negative_infinity() || is_positive_infinity(); }

  // Finite and not zero: the values that have digits.
  constexpr bool is_ordinary() const { return size_ > 1 && !is_positive_infinity(); }

  // The base-100 exponent of the first digit; -65 for zero and 62 for the infinities.
  constexpr int exponent() const {
    const int positive = static_cast<int8_t>(bytes_[0]) >> 7;  // all ones, or 0
    return kMaxExponent - ((bytes_[0] ^ positive) & 0x7F);
  }

  // The rest is for ordinary values.

  constexpr int digit_count() const {
    return static_cast<int>(size_) - (bytes_[size_ - 1] == kTerminator ? 2 : 1);
  }

  constexpr const uint8_t* digit_bytes() const { return bytes_ + 1; }

  // Digit `index` of the magnitude, from 0.
  constexpr int digit(int index) const {
    const int byte = bytes_[1 + index];
    return negative() ? kNegativeDigitBase - byte : byte - 1;
  }

  // The same, with the zeros that are implied on both sides.
  constexpr int digit_or_zero(int index) const {
    return index >= 0 && index < digit_count() ? digit(index) : 0;
  }

  // The power of ten of the first significant decimal digit.
  constexpr int decimal_exponent() const { return 2 * exponent() + (digit(0) >= 10 ? 1 : 0); }

  constexpr bool is_integer() const { return digit_count() <= exponent() + 1; }

 private:
  const uint8_t* bytes_;
  size_t size_;
};

// The difference of the first unequal bytes, or else of the lengths.
constexpr int compare(View a, View b) {
  const size_t common = std::min(a.size(), b.size());
  for (size_t i = 0; i < common; ++i) {
    if (a.data()[i] != b.data()[i]) return a.data()[i] - b.data()[i];
  }
  return static_cast<int>(a.size()) - static_cast<int>(b.size());
}

}  // namespace tessel::number
