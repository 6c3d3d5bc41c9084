#pragma once

#include <tesselcore/date.h>

#include <optional>

#include "base/bytes.h"
#include "date/value.h"

namespace tessel::date {

// Whether parsing by `model` takes anything from the reference date; see ldxcdc().
Error find_dependence(ldxctx& context, std::optional<ByteSpan> text, const ldxfmt* model,
                      ub4 ignored, bool& depends);

}  // namespace tessel::date
