// Base-100 digits held in registers, eight to a word, so that they are decoded, converted and
// encoded a word at a time.
#pragma once

#include <algorithm>
#include <cstdint>

#include "base/byte_order.h"
#include "number/view.h"

namespace tessel::number {

// A word has one digit in each byte ("lane"), the most significant in the top byte.
inline constexpr int kLanes = 8;
inline constexpr uint64_t kEveryLane = 0x0101010101010101;

// Up to eight bytes into the top lanes of a word, reading nothing beyond them.
inline uint64_t load_lanes(const uint8_t* bytes, int count) {
  if (count >= kLanes) return load_big<uint64_t>(bytes);
  if (count >= 4) {
    return uint64_t{load_big<uint32_t>(bytes)} << 32 |
           uint64_t{load_big<uint32_t>(bytes + count - 4)} << (64 - 8 * count);
  }
  if (count <= 0) return 0;
  return uint64_t{bytes[0]} << 56 | uint64_t{bytes[count / 2]} << (56 - 8 * (count / 2)) |
         uint64_t{bytes[count - 1]} << (64 - 8 * count);
}

// The top `count` lanes (1 or more; all of them from 8 on) to memory, writing nothing beyond them.
inline void store_lanes(uint8_t* bytes, uint64_t word, int count) {
  if (count >= kLanes) {
    store_big<uint64_t>(bytes, word);
  } else if (count >= 4) {
    store_big<uint32_t>(bytes, static_cast<uint32_t>(word >> 32));
    store_big<uint32_t>(bytes + count - 4, static_cast<uint32_t>(word >> (64 - 8 * count)));
  } else {
    bytes[0] = static_cast<uint8_t>(word >> 56);
    bytes[count / 2] = static_cast<uint8_t>(word >> (56 - 8 * (count / 2)));
    bytes[count - 1] = static_cast<uint8_t>(word >> (64 - 8 * count));
  }
}

// The integer, below 10^16, that a word's digits spell.
constexpr uint64_t integer_of_lanes(uint64_t word) {
  word -= ((word >> 8) & 0x00FF00FF00FF00FF) * (0x100 - 100);
  word -= ((word >> 16) & 0x0000FFFF0000FFFF) * (0x10000 - 10'000);
  return word - (word >> 32) * (0x100000000 - 100'000'000);
}

// The reverse. The multipliers divide by 100 exactly below 10,000, and stay inside their fields.
constexpr uint64_t lanes_of_integer(uint64_t value) {
  const auto spread = [](uint64_t eight_decimals) {
    const uint64_t halves = eight_decimals + eight_decimals / 10'000 * (0x100000000 - 10'000);
    const uint64_t hundreds = ((halves * 10'486) >> 20) & 0x0000007F0000007F;
    const uint64_t pairs = halves + hundreds * (0x100 - 100);
    return (pairs >> 16 | pairs) & 0xFFFFFFFF;
  };
  return spread(value / 100'000'000) << 32 | spread(value % 100'000'000);
}

// The first 24 digits of a magnitude: enough to round to 20.
struct Mantissa {
  uint64_t high = 0;    // digits 1 to 8
  uint64_t middle = 0;  // 9 to 16
  uint64_t low = 0;     // 17 to 24

  static Mantissa of(View value) {
    const int count = value.digit_count();
    const auto word = [&](int first) -> uint64_t {
      const int present = count - first;
      if (present <= 0) return 0;
      const uint64_t bytes = load_lanes(value.digit_bytes() + first, present);
      const uint64_t ones = kEveryLane << (8 * std::max(kLanes - present, 0));
      return value.negative() ? ones * kNegativeDigitBase - bytes : bytes - ones;
    };
    return {word(0), word(kLanes), word(2 * kLanes)};
  }
};

// Whether `value` is a valid NUMBER that has digits; `digits` is its mantissa.
inline bool is_well_formed(View value, const Mantissa& digits) {
  const int count = value.digit_count();
  const bool terminated = static_cast<size_t>(count) + 1 != value.size();
  if (count < 1 || terminated != (value.negative() && count < kMaxDigits)) return false;
  // Decoded, the last byte that is no digit gives a lane of 100 or more.
  const auto flags = [](uint64_t word) { return word | (word + (0x80 - kBase) * kEveryLane); };
  const uint64_t invalid = flags(digits.high) | flags(digits.middle) | flags(digits.low);
  return (invalid & 0x80 * kEveryLane) == 0 && value.digit(0) != 0 && value.digit(count - 1) != 0;
}

}  // namespace tessel::number
