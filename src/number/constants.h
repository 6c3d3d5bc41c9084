/*
 * Common values are built at compile time as NUMBER bytes and offered as Views for use as
 * operands. Each array starts with a length byte, and its View is given length 0 so that the
 * length is read from there. The Views point into the arrays, which last as long as the program.
 */
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "number/view.h"

namespace tessel::number {

// The value with these base-100 digits, length byte first.
template <size_t N>
constexpr std::array<uint8_t, N + 2> positive_constant(int exponent, const int (&digits)[N]) {
  // The length counts the exponent byte and the digits but not itself. Digits are stored plus 1,
  // so 10 becomes 2, the exponent byte, 11.
  std::array<uint8_t, N + 2> bytes{N + 1, encode_exponent(false, exponent)};
  for (size_t i = 0; i < N; ++i) bytes[i + 2] = static_cast<uint8_t>(digits[i] + 1);
  return bytes;
}

inline constexpr std::array<uint8_t, 2> kZeroBytes{1, kZeroByte};
// A negative digit is stored as the base minus the digit, and the terminator counts in the length
// of 3.
inline constexpr std::array<uint8_t, 4> kMinusOneBytes{3, encode_exponent(true, 0),
                                                       kNegativeDigitBase - 1, kTerminator};
inline constexpr auto kOneBytes = positive_constant(0, {1});
inline constexpr auto kTwoBytes = positive_constant(0, {2});
inline constexpr auto kTenBytes = positive_constant(0, {10});
inline constexpr auto kPiBytes = positive_constant(
    0, {3, 14, 15, 92, 65, 35, 89, 79, 32, 38, 46, 26, 43, 38, 32, 79, 50, 28, 84, 20});
inline constexpr auto kEBytes = positive_constant(
    0, {2, 71, 82, 81, 82, 84, 59, 4, 52, 35, 36, 2, 87, 47, 13, 52, 66, 24, 97, 76});
inline constexpr auto kLn10Bytes = positive_constant(
    0, {2, 30, 25, 85, 9, 29, 94, 4, 56, 84, 1, 79, 91, 45, 46, 84, 36, 42, 7, 60});

inline constexpr View kZero{kZeroBytes.data(), 0};
inline constexpr View kMinusOne{kMinusOneBytes.data(), 0};
inline constexpr View kOne{kOneBytes.data(), 0};
inline constexpr View kTwo{kTwoBytes.data(), 0};
inline constexpr View kPi{kPiBytes.data(), 0};
inline constexpr View kE{kEBytes.data(), 0};
inline constexpr View kLn10{kLn10Bytes.data(), 0};

}  // namespace tessel::number
