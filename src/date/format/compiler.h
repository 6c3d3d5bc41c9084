#pragma once

#include "date/format/model.h"

namespace tessel::date {

// A model for parsing must not give a field twice, nor hold an element that cannot be read.
enum class Purpose { kPrinting, kParsing };

// Compiles `text`, in the set of the context's handle, and gives the bytes written.
Error compile_model(ldxctx& context, ByteSpan text, Purpose purpose, MutableByteSpan model,
                    ub4& size);

}  // namespace tessel::date
