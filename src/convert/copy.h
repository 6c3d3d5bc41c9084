// Copies of text within one character set that need no decoding.
#pragma once

#include "convert/transcoder.h"

namespace tessel::convert {

// Copies as many whole units of `unit_size` bytes as there are and fit, up to `limit`.
Amounts copy_units(MutableByteSpan out, ByteSpan in, size_t unit_size,
                   size_t limit = text::kUnbounded);

struct ShiftedCopy {
  Amounts amounts;
  bool shifted;  // the mode in which the copied part of the source ends
  bool out_of_room;
};

// Copies at most `limit` characters of a shift-sensitive text with its own shift bytes, and closes
// the copy with a shift-in byte if need be.
ShiftedCopy copy_shifted(const Request& request, size_t limit = text::kUnbounded);

}  // namespace tessel::convert
