// Time-zone images, and date-time values and intervals written as text, without the library's own
// parser and printer.
//
//   LdiDate value = datetime_of("TSTZ 2024-03-10 07:00:00.5 -04:00 America/New_York");
//   LdiDateRoundFS(&value, &value, 0);
//   text_of(value);                          // "TSTZ 2024-03-10 07:00:01 -04:00 America/New_York"
//
// A value is its type (DATE, TIME, TS, TIMETZ, TSTZ or LTZ) and the fields that the type holds, as
// they are stored: those of TIMETZ and TSTZ are UTC. A region without a name is "#id".
#pragma once

#include <tesselcore/datetime_value.h>

#include <string>
#include <string_view>

#include "datagen/zones/writer.h"

namespace tessel::test {

// The installed large file, read once.
const ltzfile* installed_zones();
ub2 region_id(std::string_view name);

LdiDate datetime_of(std::string_view text);
std::string text_of(const LdiDate& value);

// "+05:30", "Europe/Paris" or "+01:00 Europe/Paris".
LdiTZInter zone_of(std::string_view text);

// The type and the fields that it holds, each with its sign: "DAY_TO_SECOND -1 -2 0 -4 -500000000".
// The seconds are followed by the nanoseconds.
LdiInter interval_of(std::string_view text);
std::string text_of(const LdiInter& value);

// The text of `value`, or "error 1841" for a status that is not 0.
template <typename Value>
std::string outcome(ub4 status, const Value& value) {
  return status == 0 ? text_of(value) : "error " + std::to_string(status);
}

// Rules from a UTC time on, such as "2007-03-11 07:00:00"; an empty one is the dawn of time.
datagen::ZonePeriod period(std::string_view start, int offset_minutes, std::string abbreviation,
                           bool daylight = false);

// An image made by the writer of the installed files.
struct ZoneImage {
  ZoneImage(std::vector<datagen::ZoneDescription> zones, ub2 version, ub2 kind = 2)
      : bytes(datagen::write_zone_image(std::move(zones), version, kind)) {}

  const ltzfile* get() const { return reinterpret_cast<const ltzfile*>(bytes.data()); }

  std::string bytes;
};

}  // namespace tessel::test
