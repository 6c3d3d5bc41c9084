// Finds, 16 bytes at a time, how far UTF-8 text is plainly well formed. What it stops at need not
// be wrong: the caller goes on by characters, and so stays the one judge of the unusual.
#pragma once

#include "text/charset.h"

namespace tessel::text {

struct Utf8Run {
  size_t bytes = 0;  // ends between two characters
  size_t characters = 0;
  size_t four_byte_characters = 0;
};

// After a run, go at least this far by characters before asking for another.
inline constexpr size_t kUtf8RunStride = 32;

// A prefix in which every lead byte is followed by just the continuation bytes that it announces,
// so that the set's class table would step through it in the same way. `charset` is of kind kUtf8.
Utf8Run well_shaped_run(const Charset& charset, ByteSpan text);

// One that also has no overlong form, surrogate, noncharacter or value beyond U+10FFFF.
Utf8Run valid_run(const Charset& charset, ByteSpan text);

}  // namespace tessel::text
