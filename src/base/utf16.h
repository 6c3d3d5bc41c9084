// Surrogates, and the packed form in which the interface carries a supplementary character: its
// surrogate pair in one 32-bit value, high surrogate first (U+10000 is 0xD800DC00).
#pragma once

#include <cstddef>
#include <cstdint>

namespace tessel {

inline constexpr uint32_t kReplacementCharacter = 0xFFFD;
inline constexpr uint32_t kFirstSupplementary = 0x10000;
inline constexpr uint32_t kLastCodePoint = 0x10FFFF;

constexpr bool is_surrogate(uint32_t unit) { return unit - 0xD800 < 0x800; }
constexpr bool is_high_surrogate(uint32_t unit) { return unit - 0xD800 < 0x400; }
constexpr bool is_low_surrogate(uint32_t unit) { return unit - 0xDC00 < 0x400; }

// The same by the upper byte of a unit.
constexpr bool begins_high_surrogate(uint8_t byte) { return (byte & 0xFC) == 0xD8; }
constexpr bool begins_low_surrogate(uint8_t byte) { return (byte & 0xFC) == 0xDC; }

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

// Any value that is no unit is taken for a pair; is_surrogate_pair() says whether it is a real one.
constexpr bool is_packed_pair(uint32_t value) { return value > 0xFFFF; }
constexpr bool is_surrogate_pair(uint32_t value) { return (value & 0xFC00FC00) == 0xD800DC00; }
constexpr uint32_t pack_surrogates(uint32_t high, uint32_t low) { return high << 16 | low; }

// Any code point to the packed form, and back; the Basic Multilingual Plane is unchanged.
constexpr uint32_t pack_code_point(uint32_t code_point) {
  if (code_point < kFirstSupplementary) return code_point;
  return pack_surrogates(high_surrogate(code_point), low_surrogate(code_point));
}
constexpr uint32_t unpack_code_point(uint32_t value) {
  return is_packed_pair(value) ? combine_surrogates(value >> 16, value) : value;
}

// The one or two units of a value in the packed form: their number, and writing them.
constexpr size_t units_in(uint32_t value) { return is_packed_pair(value) ? 2 : 1; }
constexpr size_t store_units(uint32_t value, uint16_t* out) {
  if (is_packed_pair(value)) *out++ = static_cast<uint16_t>(value >> 16);
  *out = static_cast<uint16_t>(value);
  return units_in(value);
}

}  // namespace tessel
