// Roman numerals, in letters or in the characters from U+2160.
#pragma once

#include "text/charset.h"
#include "text/writer.h"

namespace tessel::text {

// Returns the letters written, or 0 with a status.
size_t write_roman(const Charset& charset, int64_t value, bool as_numeral_characters,
                   TextWriter& writer, lxglo& glo);

// Returns the value and sets the bytes read, or returns 0 with a status.
int64_t read_roman(const Charset& charset, ByteSpan text, bool as_month, lxglo& glo);

}  // namespace tessel::text
