// Walking a text in the units that lengths are counted in (LX_UNIT_*).
#pragma once

#include "locale/format/unicode_database.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

// Up to `most` characters or UTF-16 units of UTF-8 text, by runs where it is well shaped.
Extent measure_utf8(const Charset& charset, ByteSpan text, Ending ending, bool utf16_units,
                    size_t most);

// Up to `most` characters of any text. It begins in the mode `shifted`.
Extent measure_characters(const Charset& charset, ByteSpan text, Ending ending = Ending::kLength,
                          size_t most = SIZE_MAX, bool shifted = false);

// Each of these moves the reader over at most `most` units, and returns how many it passed.

// UTF-16 units: a supplementary character is two, and is not passed for one.
size_t pass_utf16_units(const Charset& charset, AnyReader& reader, size_t most);

// In UTF-8 and UTFE: a surrogate pair is one. A high surrogate that ends the text is not passed.
size_t pass_code_points(const Charset& charset, AnyReader& reader, size_t most);

// In a Unicode set: base characters, each with the jamo and combining marks that attach to it.
class CompleteCharacters {
 public:
  // With `repeated_jamo`, a leading consonant also takes further ones, and so does a vowel.
  CompleteCharacters(const Charset& charset, const lxdcs* al16utf16, bool repeated_jamo)
      : charset_(charset), database_(al16utf16), repeated_jamo_(repeated_jamo) {}

  size_t pass(AnyReader& reader, size_t most) const;
  void pass_marks(AnyReader& reader) const;

 private:
  void pass_jamo_after(uint32_t base, AnyReader& reader) const;

  const Charset& charset_;
  locale::UnicodeDatabase database_;
  bool repeated_jamo_;
};

}  // namespace tessel::text
