// From a wide character to the bytes and the Unicode value that it stands for.
#pragma once

#include "text/charset.h"

namespace tessel::unicode {

// Empty for a value whose first byte announces another length: it is no character of the set.
inline text::Character bytes_of(const text::Charset& charset, lxwchar character) {
  const auto bytes = text::Character::from_code(character, charset.in_units());
  const bool whole = charset.encoding(bytes.size() > 1).width(bytes) == bytes.size();
  return whole ? bytes : text::Character();
}

inline uint32_t unicode_of(const text::Charset& charset, lxwchar character) {
  const text::Character bytes = bytes_of(charset, character);
  return bytes.empty() ? kReplacementCharacter : charset.to_unicode(bytes);
}

}  // namespace tessel::unicode
