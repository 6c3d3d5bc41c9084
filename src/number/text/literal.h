// The scanner of numeric literals: blanks, a sign, digits around a decimal character, an exponent.
//
//   const Literal literal = scan_literal({byte_span(" -12.50e3")});
//   // negative, integer "12", fraction "50", exponent 3, end 9
#pragma once

#include <cstdint>

#include "base/bytes.h"
#include "base/owned_memory.h"
#include "number/text/characters.h"
#include "number/writer.h"

namespace tessel::number {

// A text argument, for which a length of 0 says that the first byte holds the length.
inline ByteSpan counted_text(const void* text, size_t length) {
  const auto* const bytes = static_cast<const uint8_t*>(text);
  if (length != 0 || bytes == nullptr) return {bytes, length};
  return {bytes + 1, bytes[0]};
}

// A text at one byte a character, with the symbols that it is read by.
struct PlainText {
  ByteSpan characters;
  Characters code{false};
  uint8_t decimal = '.';
  size_t unit = 1;  // bytes of a character in the text as it was given

  size_t bytes(size_t count) const { return count * unit; }

  // The position after any blanks at `position`.
  size_t skip_blanks(size_t position) const {
    while (position < characters.size() && characters[position] == code(' ')) ++position;
    return position;
  }
};

// UTF-16 as far as it is ASCII, since no other character can be part of a plain number. The result
// lies in `storage`, and is empty when memory runs out, which only a text above 4,000 bytes needs.
using NarrowedText = SmallVector<uint8_t, 2000>;
ByteSpan narrow(ByteSpan utf16, NarrowedText& storage);

// Whether a text for a handle in UTF16 or AL16UTF16LE is in UTF-16, as a zero byte in its first
// character tells. The handle has the symbols of its earlier set, in which the first digit would
// seem to be the whole number.
inline bool is_in_built_in_charset(ByteSpan text, const lxhnd& handle) {
  return locale::has_built_in_charset(handle) && text.size() > 1 && (text[0] == 0 || text[1] == 0);
}

template <typename Read>
[[gnu::noinline]] auto with_foreign_text(ByteSpan text, const lxhnd* handle, Read read) {
  if (is_in_built_in_charset(text, *handle)) text = {};
  if (!has_al16utf16_settings(handle)) {
    return read(PlainText{text, Characters::of(handle), decimal_character(handle)});
  }
  NarrowedText storage;
  return read(PlainText{narrow(text, storage), Characters(false), decimal_character(handle), 2});
}

// Returns `read` of the plain form of a text in the handle's character set; of nothing, if it
// cannot be read.
template <typename Read>
auto with_plain_text(ByteSpan text, const lxhnd* handle, Read read) {
  if (handle != nullptr && (!has_ascii_bytes(*handle) || locale::has_built_in_charset(*handle))) {
    return with_foreign_text(text, handle, read);
  }
  return read(PlainText{text, Characters(false), decimal_character(handle)});
}

struct Literal {
  size_t start = 0;         // of the sign or the first digit
  size_t end = 0;           // after the exponent; 0 when there is no digit
  size_t measured_end = 0;  // the same, but also after an "E" without digits
  bool negative = false;
  ByteSpan integer;      // without leading zeros
  ByteSpan fraction;     // without leading zeros when there is no integer
  int64_t point = 0;     // the digits are 0.d1d2... * 10^(point + exponent)
  int64_t exponent = 0;  // as written; saturates far outside every range

  bool found() const { return end != 0; }
};

Literal scan_literal(const PlainText& text);

// The bytes of the number that begins the text, with the blanks around it, or 0.
size_t measure_number(const PlainText& text);

}  // namespace tessel::number
