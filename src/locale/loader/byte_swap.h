// Bringing objects of the other byte order into the machine's, in place.
#pragma once

#include <algorithm>

#include "base/byte_order.h"
#include "locale/format/object.h"

namespace tessel::locale {

inline bool is_foreign_order(uint8_t platform_flags) {
  return (platform_flags & kPlatformBigEndian) != kNativeByteOrder;
}

// Each field is an integer or an array of them.
template <typename... Fields>
void swap_fields(Fields&... fields) {
  const auto swap = []<typename Field>(Field& field) {
    if constexpr (std::is_array_v<Field>) {
      for (auto& element : field) element = byte_swapped(element);
    } else {
      field = byte_swapped(field);
    }
  };
  (swap(fields), ...);
}

// The object must be at least as long as the fixed part of its type.
void swap_fixed_part(lxdoh& object);

// The object must have passed lxlchkobj, and its name be in ASCII. False if an item is damaged.
bool swap_items(lxdoh& object);

}  // namespace tessel::locale
