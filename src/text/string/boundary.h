// Where to cut a text so that no character is split.
#pragma once

#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

// The first character boundary at or after `place`, given that `known` is an earlier one. It lies
// beyond the end of a text whose last character is cut. Not for text with shift bytes.
template <typename Widths>
size_t boundary_from(const Widths& encoding, ByteSpan text, size_t known, size_t place,
                     size_t longest_character = 4) {
  // If none of the bytes just before could begin a character that covers the place, none does.
  const size_t unit = encoding.nul_width();
  const size_t reach = std::min(longest_character - 1, place - known);
  bool covered = (place & (unit - 1)) != 0;
  for (size_t back = unit; back <= reach && !covered; back += unit) {
    covered = encoding.announced_width(text.subspan(place - back)) > back;
  }
  if (!covered) return place;
  while (known < place) known += encoding.announced_width(text.subspan(known));
  return known;
}

// The whole characters of a text that starts in single-byte mode; in 16-bit text, the whole units.
// Where the last few bytes settle it the text is not walked, and the characters are given as 0.
Extent whole_characters(const Charset& charset, ByteSpan text);

// The same before the first NUL if `ending` says so; those characters are always counted.
Extent whole_characters(const Charset& charset, ByteSpan text, Ending ending);

}  // namespace tessel::text
