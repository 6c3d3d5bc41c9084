// Reads a source, one element at a time.
#pragma once

#include "convert/loop/element.h"

namespace tessel::convert {

// What becomes of a high surrogate in a source that has them.
enum class Pairs : uint8_t {
  kSplit,  // it is a character by itself
  kJoin,   // it is one character with a low surrogate that follows
  kAwait,  // the same, and it is cut while the text is too short to tell
};

// As far as the first byte of a character tells its length: only in big-endian UTF-16.
inline Pairs pairs_by_lead_byte(Side from) {
  return from.is(Form::kBigUtf16) ? Pairs::kAwait : Pairs::kSplit;
}

// The element that a non-empty text begins with. `glo` finds member sets.
Element decode(Side from, ShiftState state, ByteSpan text, Pairs pairs, lxglo& glo);

// Where decode() ends the character that a non-empty text begins with; 0 if it is cut. Not for a
// shift byte, nor for sets with escapes.
size_t character_width(Side from, ShiftState state, ByteSpan text, Pairs pairs);

// Whether the bytes of a character that was read as U+FFFD are that character's own.
bool spells_replacement_character(Side from, ByteSpan character);

}  // namespace tessel::convert
