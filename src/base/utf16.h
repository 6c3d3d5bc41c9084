// Surrogates, and the packed form in which the interface carries a supplementary character: its
// surrogate pair in one 32-bit value, high surrogate first (U+10000 is 0xD800DC00).
#pragma once

#include <cstdint>

namespace tessel {

inline constexpr uint32_t kReplacementCharacter = 0xFFFD;
inline constexpr uint32_t kFirstSupplementary = 0x10000;
inline constexpr uint32_t kLastCodePoint = 0x10FFFF;

constexpr bool is_surrogate(uint32_t unit) { return unit - 0xD800 < 0x800; }
constexpr bool is_high_surrogate(uint32_t unit) { return unit - 0xD800 < 0x400; }
constexpr bool is_low_surrogate(uint32_t unit) { return unit - 0xDC00 < 0x400; }

// The halves of a supplementary code point, and back.
constexpr uint16_t high_surrogate(uint32_t code_point) {
  return static_cast<uint16_t>(0xD800 + ((code_point - kFirstSupplementary) >> 10));
}
constexpr uint16_t low_surrogate(uint32_t code_point) {
  return static_cast<uint16_t>(0xDC00 + (code_point & 0x3FF));
}
constexpr uint32_t combine_surrogates(uint32_t high, uint32_t low) {
  return kFirstSupplementary + ((high & 0x3FF) << 10) + (low & 0x3FF);
}

constexpr bool is_packed_pair(uint32_t value) { return value > 0xFFFF; }
constexpr uint32_t pack_surrogates(uint32_t high, uint32_t low) { return high << 16 | low; }

// Any code point to the packed form, and back; the Basic Multilingual Plane is unchanged.
constexpr uint32_t pack_code_point(uint32_t code_point) {
  if (code_point < kFirstSupplementary) return code_point;
  return pack_surrogates(high_surrogate(code_point), low_surrogate(code_point));
}
constexpr uint32_t unpack_code_point(uint32_t value) {
  return is_packed_pair(value) ? combine_surrogates(value >> 16, value) : value;
}

}  // namespace tessel
