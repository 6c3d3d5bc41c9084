// One character of a set to its Unicode value and back, with the codec chosen for that character.
#pragma once

#include <tesselcore/charset.h>

#include "text/character.h"

namespace tessel::convert {

lxu4char decode_character_of(const lxdcs* set, ByteSpan character);

struct Spelling {
  text::Character bytes;
  bool replaced;  // they are the set's replacement character
};

// `source_width` picks the replacement: 1 the narrow one, more the wide one, 0 by the value.
Spelling encode_character_of(const lxdcs* set, lxu4char value, uint8_t source_width);

}  // namespace tessel::convert
