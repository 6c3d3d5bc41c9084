// What can be said about a model without a date.
#pragma once

#include "date/characters/output.h"
#include "date/format/model.h"

namespace tessel::date {

// Writes a text that compiles to the model.
Error write_model_text(TextOutput& output, const ldxfmt* model);

// Writes the model with zeros for its elements. What does not fit is left out.
void write_zero_picture(TextOutput& output, const ldxfmt* model);

// In LDX_SIZE_BYTES or LDX_SIZE_COLUMNS.
ub4 longest_text(const Alphabet& alphabet, const ldxfmt* model, ub4 measure);

}  // namespace tessel::date
