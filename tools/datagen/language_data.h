#pragma once

#include "catalogue.h"
#include "support/image.h"

namespace tessel::datagen {

// Writes the boot file and a file for each object into nls/data below `root`, and the calendar
// files into nls.
void write_language_data(const Catalogue& catalogue, const Dialect& dialect,
                         const std::string& root);

}  // namespace tessel::datagen
