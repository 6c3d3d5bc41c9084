// The scanner of numeric literals: blanks, a sign, digits around a decimal character, an exponent.
//
//   const PlainText text(bytes, handle);
//   const Literal literal = scan_literal(text);
//   if (literal.found() && write_literal(literal, {}, out)) consumed = text.bytes(literal.end);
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

// A text at one byte a character, with the symbols that its handle reads it by. UTF-16 is narrowed
// as far as it is ASCII, since no other character can be part of a plain number; it is empty when
// memory for that runs out.
class PlainText {
 public:
  PlainText(ByteSpan text, const lxhnd* handle)
      : code(Characters::of(handle)),
        decimal(decimal_character(handle)),
        text_(text),
        unit_(is_utf16(handle) ? 2 : 1) {
    if (unit_ == 2) narrow();
  }

  const Characters code;
  const uint8_t decimal;

  ByteSpan characters() const { return text_; }

  // What so many characters take in the text as it was given.
  size_t bytes(size_t characters) const { return characters * unit_; }

  // The position after any blanks at `position`.
  size_t skip_blanks(size_t position) const {
    while (position < text_.size() && text_[position] == code(' ')) ++position;
    return position;
  }

 private:
  void narrow();

  ByteSpan text_;
  size_t unit_;
  SmallVector<uint8_t, 256> narrowed_;
};

struct Literal {
  size_t start = 0;                    // of the sign or the first digit
  size_t end = 0;                      // after the exponent; 0 when there is no digit
  bool ends_in_bare_exponent = false;  // all that follows `end` is an "E" and perhaps a sign
  bool negative = false;
  ByteSpan integer;      // without leading zeros
  ByteSpan fraction;     // without leading zeros when there is no integer
  int64_t point = 0;     // the digits are 0.d1d2... * 10^(point + exponent)
  int64_t exponent = 0;  // as written; saturates far outside every range

  bool found() const { return end != 0; }
};

Literal scan_literal(const PlainText& text);

// The precision and scale of a column.
struct Limits {
  bool has_precision = false;
  int32_t precision = 0;
  bool has_scale = false;
  int32_t scale = 0;
};

// Writes the value, rounded to the scale, and returns whether it is within the precision.
bool write_literal(const Literal& literal, const Limits& limits, Output out);

}  // namespace tessel::number
