// Spells characters in the destination's set, with the shift bytes or sequences that they need.
#pragma once

#include "convert/loop/element.h"

namespace tessel::convert {

// Whether a character that the destination lacks is written as an XML reference.
enum class References : uint8_t {
  kNone,
  kPlain,
  // In place of a double-byte replacement character: shifted in before it, and out again after it.
  kWithinShift,
};

struct EncoderRules {
  References references = References::kNone;
  bool redesignates = false;  // a member of ISO 2022 is designated whenever it is invoked
};

// `source_width` picks the replacement character, as for the lxcsu2m functions.
Encoded encode(Side to, ShiftState state, lxu4char value, uint8_t source_width, EncoderRules rules,
               lxglo& glo);

// A character that is in the destination's set already. Not for sets with escapes.
Encoded encode_verbatim(Side to, ShiftState state, ByteSpan character);

// What takes a text back to its initial mode; nothing if it is there.
Encoded closing(Side to, ShiftState state);

}  // namespace tessel::convert
