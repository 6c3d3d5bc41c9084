// Where to cut a text so that no character is split.
#pragma once

#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

// The length of UTF-8 text without a cut last character. Looks only at the end.
size_t whole_utf8_length(ByteSpan text);

// The whole characters of a text that starts in single-byte mode; in 16-bit text, the whole units.
// Where the last few bytes settle it the text is not walked, and the characters are given as 0.
Extent whole_characters(const Charset& charset, ByteSpan text);

// The same before the first NUL if `ending` says so; those characters are always counted.
Extent whole_characters(const Charset& charset, ByteSpan text, Ending ending);

}  // namespace tessel::text
