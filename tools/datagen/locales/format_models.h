// A territory's date and time formats, which follow from the three in the catalogue.
#pragma once

#include <string>

#include "catalogue.h"

namespace tessel::datagen {

struct Formats {
  // The defaults, which are also used for input. They hold nothing but ASCII.
  std::u16string date;
  std::u16string plain_time;
  std::u16string time;
  std::u16string timestamp;
  std::u16string time_with_zone;
  std::u16string timestamp_with_zone;
  // What the elements DL, DS and TS stand for.
  std::u16string long_date;
  std::u16string short_date;
  std::u16string short_time;
  // Percent directives.
  std::u16string date_time_pattern;
  std::u16string date_pattern;
  std::u16string time_pattern;
};

Formats formats_of(const TerritoryEntry& entry);

}  // namespace tessel::datagen
