// The display columns of what the Unicode database lists.
#pragma once

#include "locale/format/unicode_database.h"

namespace tessel::text {

// By the property word of a character. May be LX_WIDTH_AMBIGUOUS.
constexpr unsigned columns_of_property(uint16_t property) {
  // Combining marks share the width class 0 with what is not assigned, which takes a column.
  if (locale::category_of(property) == locale::GeneralCategory::kCn) return 1;
  return static_cast<unsigned>(locale::width_class_of(property));
}

}  // namespace tessel::text
