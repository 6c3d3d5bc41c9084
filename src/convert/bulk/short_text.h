// Names, keys and codes: texts so short that setting up a Transcoder and its batches would take
// longer than converting them.
#pragma once

#include "convert/bulk/runs.h"
#include "convert/loop/transcoder.h"

namespace tessel::convert {

// Converts all of a short text whose characters are all ordinary (see runs.h), between the most
// used forms. Any other it leaves to the caller, with a run of nothing; the start of its output
// may have been written.
Run convert_short_text(const Request& request);

}  // namespace tessel::convert
