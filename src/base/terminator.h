// Where a text ends whose terminator is one zero byte, or in 16-bit text a zero unit.
#pragma once

#include "base/byte_order.h"
#include "base/bytes.h"

namespace tessel {

// The offset of the first terminator of `width` bytes, 1 or 2; the text's size if it has none.
// Nothing after the terminator is read.
inline size_t find_terminator(ByteSpan text, size_t width) {
  if (width == 1) return text.empty() ? 0 : strnlen(as_text(text).data(), text.size());
  for (size_t at = 0; text.size() - at >= 2; at += 2) {
    if (load<uint16_t>(&text[at]) == 0) return at;
  }
  return text.size();
}

// The elements of an array before its first zero, at most `limit` of them.
template <typename Element>
std::span<const Element> before_zero(const Element* text, size_t limit) {
  size_t length = 0;
  while (length < limit && text[length] != 0) ++length;
  return {text, length};
}

}  // namespace tessel
