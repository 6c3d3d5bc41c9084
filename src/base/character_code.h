// The code of a character: its bytes read as a big-endian number. A4 A2 is 0xA4A2.
#pragma once

#include "base/bytes.h"

namespace tessel {

// 0 for no character.
inline uint32_t code_of(ByteSpan character) {
  uint32_t code = 0;
  for (const uint8_t byte : character) code = code << 8 | byte;
  return code;
}

// The bytes that a code needs; in a set of 16-bit units, 2 or 4.
constexpr size_t code_width(uint32_t code, bool in_units = false) {
  if (code < 0x10000) return code < 0x100 && !in_units ? 1 : 2;
  return code < 0x1000000 && !in_units ? 3 : 4;
}

inline size_t store_code(uint8_t* target, uint32_t code, size_t width) {
  for (size_t at = 0; at < width; ++at) target[at] = code >> (width - 1 - at) * 8;
  return width;
}

}  // namespace tessel
