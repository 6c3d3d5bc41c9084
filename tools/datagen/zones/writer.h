// Lays out the image of a time-zone file. Tests link it too, to make small images of their own.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tessel::datagen {

// Seconds since 1970 of 0001-01-01 00:00:00, the time of every zone's first transition.
inline constexpr int64_t kDawnOfTime = -62135769600;

// The rules that a zone follows from an instant on.
struct ZonePeriod {
  int64_t start;   // seconds since 1970, UTC
  int32_t offset;  // seconds east of UTC
  bool daylight;
  std::string abbreviation;
};

struct ZoneDescription {
  uint16_t id;
  std::string name;
  std::vector<ZonePeriod> periods;  // in order; none for a link
  uint16_t link_target = 0;         // the id of a zone that is no link
};

// `kind` is an LTZ_KIND_.
std::string write_zone_image(std::vector<ZoneDescription> zones, uint16_t version, uint16_t kind);

}  // namespace tessel::datagen
