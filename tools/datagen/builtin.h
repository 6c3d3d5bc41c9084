#pragma once

#include "catalogue.h"

namespace tessel::datagen {

// The C++ source that defines the objects of locale/format/builtin.h.
std::string builtin_source(const Catalogue& catalogue);

}  // namespace tessel::datagen
