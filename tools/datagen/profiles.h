// The string-preparation profiles: Nameprep (RFC 3491) and SASLprep (RFC 4013).
#pragma once

#include "support/object.h"

namespace tessel::datagen {

void add_profiles(Objects& objects);

}  // namespace tessel::datagen
