// The items of language and territory objects: runs of 16-bit units that end in a zero unit. In a
// file an empty item is that unit alone; in the compiled-in objects it has no bytes at all.
#pragma once

#include "locale/format/object.h"

namespace tessel::locale {

using UnitSpan = std::span<const uint16_t>;

constexpr UnitSpan without_terminator(UnitSpan item) {
  return item.empty() ? item : item.first(item.size() - 1);
}

// The elements of an item that starts with their number.
constexpr UnitSpan counted_elements(UnitSpan item) {
  if (item.empty()) return item;
  const UnitSpan elements = item.subspan(1);
  return item[0] < elements.size() ? elements.first(item[0]) : elements;
}

}  // namespace tessel::locale
