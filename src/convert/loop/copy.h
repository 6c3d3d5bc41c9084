// Copies of text within one character set that need no decoding.
#pragma once

#include "convert/loop/transcoder.h"

namespace tessel::convert {

// Copies as many whole units of `unit_size` bytes as there are and fit, up to `limit`.
Amounts copy_units(MutableByteSpan out, ByteSpan in, size_t unit_size,
                   size_t limit = text::kUnbounded);

struct Copy {
  Amounts amounts;
  bool out_of_room = false;
  bool cut = false;      // it ends before a multibyte character that the end of the source cuts
  bool shifted = false;  // the copied part of the source ends in double-byte mode
};

// Copies at most `limit` whole characters of a set without escapes. A shift-sensitive text keeps
// its own shift bytes, and its copy is closed if need be.
Copy copy_within_set(const Request& request, lxglo& glo, size_t limit = text::kUnbounded);

}  // namespace tessel::convert
