// The bits of UTF-8, for the one to three bytes of a UTF-16 unit. Nothing here checks its input:
// the codecs in text/ do.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace tessel::utf8 {

// Some editors begin a file with U+FEFF. This is the rest of the text, or all of it.
constexpr std::string_view without_byte_order_mark(std::string_view text) {
  constexpr std::string_view kMark = "\xEF\xBB\xBF";
  return text.starts_with(kMark) ? text.substr(kMark.size()) : text;
}

constexpr bool is_continuation(uint8_t byte) { return (byte & 0xC0) == 0x80; }

// The unit that two or three bytes spell.
constexpr uint32_t bits_of_two(const uint8_t* bytes) {
  return (bytes[0] & 0x1FU) << 6 | (bytes[1] & 0x3FU);
}
constexpr uint32_t bits_of_three(const uint8_t* bytes) {
  return (bytes[0] & 0x0FU) << 12 | (bytes[1] & 0x3FU) << 6 | (bytes[2] & 0x3FU);
}

constexpr size_t width_of_unit(uint32_t unit) { return unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3; }

// Returns the width. A surrogate is written like any other unit.
constexpr size_t store_unit(uint32_t unit, uint8_t* out) {
  if (unit < 0x80) {
    out[0] = unit;
    return 1;
  }
  if (unit < 0x800) {
    out[0] = 0xC0 | unit >> 6;
    out[1] = 0x80 | (unit & 0x3F);
    return 2;
  }
  out[0] = 0xE0 | unit >> 12;
  out[1] = 0x80 | (unit >> 6 & 0x3F);
  out[2] = 0x80 | (unit & 0x3F);
  return 3;
}

// Whether two bytes are the first of a surrogate that was written so.
constexpr bool begins_high_surrogate(const uint8_t* bytes) {
  return bytes[0] == 0xED && bytes[1] >> 4 == 0xA;
}
constexpr bool begins_low_surrogate(const uint8_t* bytes) {
  return bytes[0] == 0xED && bytes[1] >> 4 == 0xB;
}
constexpr bool begins_surrogate(const uint8_t* bytes) {
  return begins_high_surrogate(bytes) || begins_low_surrogate(bytes);
}

}  // namespace tessel::utf8
