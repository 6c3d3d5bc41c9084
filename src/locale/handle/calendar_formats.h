// The territories' formats, which are made for the Gregorian calendar, in the handle's own.
#pragma once

#include "base/bytes.h"
#include "locale/format/unit_items.h"
#include "locale/objects.h"

namespace tessel::locale {

// A year in another calendar is written whole, for two of its digits would be taken for a year of
// the century that it is there now. A year of an era is written with the era.
//
//   DD/MM/RR    DD/MM/RRRR (15/06/2543), DD/MM/fmYYYYfm (15/06/89) or DD/MM/EYY (15/06/H12)
//
// Converts the model into the handle's set and returns its length.
enum class EraForm : bool { kAbbreviated, kFull };
size_t convert_format(MutableByteSpan out, UnitSpan model, EraForm era, const lxhnd& handle,
                      lxglo& glo);

}  // namespace tessel::locale
