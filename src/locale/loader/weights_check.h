#pragma once

#include "locale/format/sort.h"

namespace tessel::locale {

// Whether every index in the tables of a multilingual or UCA sort leads to whole records of its
// item. The items themselves are known to lie within the object.
bool has_sound_weights(const lxsortobj& sort);

}  // namespace tessel::locale
