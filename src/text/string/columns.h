// Measuring a text in display columns. The `characters` of the results are columns.
#pragma once

#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

// What a NUL takes where it does not end the text.
enum class NulColumns { kNone, kAsAnyCharacter };

// What fits in `most` columns, and the terminator if that comes next. The shift bytes after a
// character take a column when `flags` has both LX_COLUMNS_FOR_SHIFTS and LX_TEXT_NUL_ENDED.
Extent measure_columns(const Charset& charset, AnyReader reader, ub4 flags, size_t most,
                       NulColumns nul_columns);

// The same from the start of a text, where LX_COLUMNS_FOR_SHIFTS also charges leading shift bytes.
Extent measure_columns(const Charset& charset, ByteSpan text, ub4 flags, size_t most,
                       NulColumns nul_columns);

}  // namespace tessel::text
