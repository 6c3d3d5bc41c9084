// Where to cut a text so that no character is split.
#pragma once

#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

// The last character boundary at or before `place`, given that `known` is an earlier one. So the
// last character of a text starts at last_boundary(encoding, text, 0, text.size() - 1). Not for
// text with shift bytes.
template <typename Widths>
size_t last_boundary(const Widths& encoding, ByteSpan text, size_t known, size_t place,
                     size_t longest_character) {
  // Back to a place that no byte before it could begin a character across.
  const size_t unit = encoding.nul_width();
  place -= (place - known) % unit;
  size_t start = place;
  while (unit == 1 && start != known && encoding.announced_width(text.subspan(start - 1)) == 2) {
    --start;
  }
  bool only_pairs = true;  // since then, of bytes that may all lead
  for (size_t at = start; at != known && start - at < longest_character - 1;) {
    at -= unit;
    const size_t width = encoding.announced_width(text.subspan(at));
    if (width <= start - at) continue;
    only_pairs = only_pairs && width == 2 && at + 1 == start;
    start = at;
  }
  if (only_pairs) return place - (place - start) % 2;
  while (start < place) {
    const size_t next = start + encoding.announced_width(text.subspan(start));
    if (next > place) break;
    start = next;
  }
  return start;
}

size_t last_boundary(const AnyEncoding& encoding, ByteSpan text, size_t known, size_t place);

// The first one at or after `place`. It lies beyond the end of a text whose last character is cut.
inline size_t boundary_from(const AnyEncoding& encoding, ByteSpan text, size_t known,
                            size_t place) {
  // Mostly none of the bytes just before could begin a character across the place.
  const size_t unit = encoding.nul_width();
  bool covered = place % unit != 0;
  for (size_t back = unit; back < 4 && back <= place - known && !covered; back += unit) {
    covered = encoding.announced_width(text.subspan(place - back)) > back;
  }
  if (!covered) return place;
  const size_t last = last_boundary(encoding, text, known, place);
  return last == place ? place : last + encoding.announced_width(text.subspan(last));
}

// The bytes of the whole characters of a text that starts in single-byte mode; in 16-bit text, of
// the whole units.
size_t whole_length(const Charset& charset, ByteSpan text);

// The same with the number of characters, which is given as 0 where the last few bytes settle the
// length: then the text is not walked.
Extent whole_characters(const Charset& charset, ByteSpan text);

// The same before the first NUL if `ending` says so; those characters are always counted.
Extent whole_characters(const Charset& charset, ByteSpan text, Ending ending);

}  // namespace tessel::text
