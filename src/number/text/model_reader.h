// The reader of texts written by a number format model, for NUMBER and for the binary floats. It
// checks a text against the model and reduces it to a plain number in ASCII, which the caller
// converts: "<1,234.50>" becomes "-1234.50", and under an X model "ff" stays "ff".
#pragma once

#include <tesselcore/number_text.h>

#include "base/byte_writer.h"
#include "number/text/model.h"

namespace tessel::number {

inline constexpr size_t kLongestModelText = 2048;

// Returns whether the whole of `text` matches and its plain form, never empty, fits `plain`.
// `longest` limits the text, and also its UTF-8 form when it is UTF-16.
bool read_by_model(ByteSpan text, size_t longest, const lnxfmt& format, ValueType type,
                   const lxhnd* handle, lxglo* glo, ByteWriter& plain);

}  // namespace tessel::number
