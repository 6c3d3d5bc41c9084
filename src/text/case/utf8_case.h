// Upper and lower case of UTF-8 text, the commonest conversion, without a reader or a writer.
#pragma once

#include "text/charset.h"

namespace tessel::text {

struct CaseProgress {
  size_t bytes_read = 0;
  size_t bytes_written = 0;
  size_t characters = 0;
};

// Converts by the set's own maps until the text ends, a character is cut or the next does not fit.
CaseProgress change_utf8_case(const Charset& charset, LetterCase to, ByteSpan text,
                              MutableByteSpan out);

}  // namespace tessel::text
