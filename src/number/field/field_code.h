#pragma once

#include <tesselcore/locale.h>

#include "number/text/characters.h"

namespace tessel::number {

inline constexpr uint8_t kPositiveNibble = 0xC;
inline constexpr uint8_t kNegativeNibble = 0xD;

// A packed field's last nibble, or the zone of an EBCDIC digit that carries the sign.
constexpr uint8_t sign_nibble(bool negative) {
  return negative ? kNegativeNibble : kPositiveNibble;
}

// A field is EBCDIC for every handle that is not based on ASCII.
inline Characters field_code(const lxhnd* handle, lxglo* glo) {
  return Characters(handle != nullptr && lxhasc(handle, glo != nullptr ? glo : handle->glo) == 0);
}

}  // namespace tessel::number
