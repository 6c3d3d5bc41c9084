// The linguistic sorts of data/sorts.txt.
#pragma once

#include "catalogue.h"
#include "support/object.h"

namespace tessel::datagen {

// Takes out the UCA sorts whose names carry another version than this machine's sources have, and
// returns their names. Keys are stored under a name, so it must never stand for other weights.
std::vector<std::string> leave_out_other_versions(Catalogue& catalogue);

void add_sorts(const Catalogue& catalogue, Objects& objects);

}  // namespace tessel::datagen
