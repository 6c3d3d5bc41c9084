// How many bytes a character claims, by the class table of its set.
#pragma once

#include <tesselcore/text_character.h>

#include "base/ascii.h"
#include "base/bytes.h"

namespace tessel::locale {

constexpr size_t lead_length(const uint16_t* classes, uint8_t lead) {
  return (classes[lead] & LX_CLASS_TRAIL_BYTES) + 1U;
}

// In GB18030 a lead byte followed by a digit begins a four-byte character. `text` is not empty.
constexpr size_t gb18030_length(const uint16_t* classes, ByteSpan text) {
  const size_t length = lead_length(classes, text[0]);
  return length > 1 && text.size() > 1 && ascii::is_digit(text[1]) ? 4 : length;
}

}  // namespace tessel::locale
