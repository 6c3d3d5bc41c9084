// Conversion in bulk, of the characters that no rule cares about.
//
// A character is *ordinary* when it is whole and valid, lies in the Basic Multilingual Plane, is
// neither a surrogate nor U+FFFD, and the destination has it and has room for it. Every entry point
// converts it alike, and counts it as one. A run may stop before any character; it must stop before
// the first that is not ordinary.
#pragma once

#include "base/bytes.h"
#include "convert/form.h"

namespace tessel::convert {

struct Run {
  size_t read = 0;
  size_t written = 0;
  size_t characters = 0;
};

// Both convert at most `limit` characters between sets without a state. They read no more of `in`
// than so many characters take, and write only what they report. A null `out` measures.
Run convert_run(Side from, ByteSpan in, Side to, uint8_t* out, size_t room, size_t limit);
Run copy_run(Side set, ByteSpan in, uint8_t* out, size_t room, size_t limit);

}  // namespace tessel::convert
