// How TRIM and SUBSTR hand back a part of their text: copied, or by a pointer into it.
#pragma once

#include "sql/units.h"

namespace tessel::sql {

struct Excerpt {
  const uint8_t* start = nullptr;
  size_t length = 0;
  bool cut = false;
};

// `part` lies in `text`. It is copied unless `out` is null, and cut between two `units`.
Excerpt excerpt_of(ByteSpan text, const Slice& part, const Units& units, MutableByteSpan out);

}  // namespace tessel::sql
