#pragma once

#include <string>

#include "catalogue.h"

namespace tessel::datagen {

// Writes the large and the small time-zone file below an install root, in place of any older ones.
void write_zone_files(const Catalogue& catalogue, const std::string& root);

}  // namespace tessel::datagen
