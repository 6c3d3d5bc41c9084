// Reads the system's compiled zones: the TZif format of RFC 8536, version 2 or later.
#pragma once

#include <string_view>

#include "writer.h"

namespace tessel::datagen {

// The history as the file has it, from kDawnOfTime on, with its recurring rule written out to the
// end of `last_year`.
std::vector<ZonePeriod> read_tzif(std::string_view file, int last_year);

}  // namespace tessel::datagen
