// The linguistic sorts of data/sorts.txt.
#pragma once

#include "catalogue.h"
#include "support/object.h"

namespace tessel::datagen {

void add_sorts(const Catalogue& catalogue, Objects& objects);

}  // namespace tessel::datagen
