// Recognising a name by the bytes in which it is usually written, without weighing the text against
// each name of a group. What a search has found in a spelling is kept with the object list.
//
//   recognise_name(LX_ITEM_MONTH, 12, input)      "JULY 2024": 6, 4 bytes; "Jul 2024": no name
#pragma once

#include <optional>

#include "date/characters/input.h"

namespace tessel::date {

struct RecognisedName {
  std::optional<int> index;  // from the first item, if the text begins with any of the names
  size_t length;             // in bytes
};

// What ElementReader::search_item() would find there, or nothing if that is in doubt.
std::optional<RecognisedName> recognise_name(ub4 first, int count, const TextInput& input);

}  // namespace tessel::date
