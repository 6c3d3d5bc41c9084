// Finds, 64 bytes at a time, where characters begin in the sets that mix one and two bytes, such as
// SHIFT-JIS and GBK. As with UTF-8 (utf8_runs.h), the caller goes on by characters from where this
// stops.
#pragma once

#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

// After a run, go at least this far by characters before asking for another.
inline constexpr size_t kDoubleByteRunStride = 64;

// A prefix of at most `most` characters of one and two bytes, whatever their second bytes are.
// `charset` is of kind kTable or kGb18030.
Extent double_byte_run(const Charset& charset, ByteSpan text, size_t most);

// Ideographs may be rows of bytes that could each lead a character of two. If a text ends in such a
// row, this is an even number of its bytes, with at least 64 before them; else 0. `encoding` is of
// either kind too.
size_t row_of_leads(const AnyEncoding& encoding, ByteSpan text);

}  // namespace tessel::text
