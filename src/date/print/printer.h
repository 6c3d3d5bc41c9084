#pragma once

#include <tesselcore/date.h>

#include "date/characters/output.h"
#include "date/value.h"

namespace tessel::date {

// Writes the date by the model, in the language and calendar of the output's handle.
Error print_date(TextOutput& output, const ldxdate& date, const ldxfmt* model);

}  // namespace tessel::date
