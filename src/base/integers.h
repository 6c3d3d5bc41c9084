// Small pieces of integer arithmetic that are easy to get wrong at the edges.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace tessel {

__extension__ using Uint128 = unsigned __int128;

// The absolute value, which the lowest value has too.
template <std::signed_integral T>
constexpr std::make_unsigned_t<T> magnitude_of(T value) {
  const auto bits = static_cast<std::make_unsigned_t<T>>(value);
  return value < 0 ? 0 - bits : bits;
}

// -1, 0 or 1, as `a` is below, equal to or above `b`.
template <typename T>
constexpr int order_of(const T& a, const T& b) {
  return (a > b) - (a < b);
}

// How many units it takes to hold `size`. Their sum must not overflow.
constexpr size_t units_for(size_t size, size_t unit) { return (size + unit - 1) / unit; }

constexpr size_t round_up(size_t size, size_t unit) { return units_for(size, unit) * unit; }

// Bitmaps count from the least significant bit of their first byte.
constexpr bool test_bit(const uint8_t* bitmap, size_t index) {
  return ((bitmap[index / 8] >> (index % 8)) & 1) != 0;
}

constexpr void set_bit(uint8_t* bitmap, size_t index) {
  bitmap[index / 8] |= static_cast<uint8_t>(1U << (index % 8));
}

}  // namespace tessel
