#pragma once

#include <tesselcore/date.h>

#include "date/characters/output.h"
#include "date/format/model.h"

namespace tessel::date {

// Writes the date by the model, in the language and calendar of the output's handle.
Error print_date(TextOutput& output, const ldxdate& date, const ldxfmt* model);

// The longest text that the element prints for any date, in bytes or display columns, as far as
// that depends on the language, the calendar or the set; so 0 for a number that fills its width.
size_t longest_printed(const Alphabet& alphabet, Item element, bool in_columns);

}  // namespace tessel::date
