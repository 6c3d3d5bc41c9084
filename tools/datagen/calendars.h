#pragma once

#include "catalogue.h"

namespace tessel::datagen {

// Writes a calendar file into `folder` for each calendar that eras.txt extends.
void write_calendar_files(const Catalogue& catalogue, const std::string& folder);

}  // namespace tessel::datagen
