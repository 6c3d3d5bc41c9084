// Small images whose rules can be read at a glance.
#pragma once

#include <tesselcore/timezone.h>

#include "base/byte_order.h"
#include "support/zones.h"
#include "timezone/format.h"

namespace tessel::test {

using datagen::ZoneDescription;
using Periods = std::vector<datagen::ZonePeriod>;

// +01:00, and +02:00 from 1 April to 1 October of each year, both at 01:00 UTC. Period 2n + 1 is
// the summer of the year `first_year` + n.
inline Periods seasons(int first_year, int years) {
  Periods periods{period("", 60, "CET")};
  for (int year = first_year; year < first_year + years; ++year) {
    periods.push_back(period(std::to_string(year) + "-04-01 01:00:00", 120, "CEST", true));
    periods.push_back(period(std::to_string(year) + "-10-01 01:00:00", 60, "CET"));
  }
  return periods;
}

enum : ub2 { kFixed = 1, kSeasons = 100, kIslands = 101, kLink = 300, kSynonym = 1636 };

inline ZoneImage sample_image(ub2 version = 7, ub2 kind = LTZ_KIND_LARGE) {
  const Periods islands{period("", 0, "+00", true), period("2000-10-01 01:00:00", -60, "-01")};
  return {{{kFixed, "Fixed", {period("", -210, "NST")}},
           {kSeasons, "Test/Two-Seasons", seasons(2000, 2)},
           {kIslands, "Test/Islands", islands},
           {kLink, "Test/Link", {}, kSeasons},
           {kSynonym, "Old_Name", {}, kFixed}},
          version,
          kind};
}

inline timezone::ImageHeader header_of(const ZoneImage& image) {
  return load<timezone::ImageHeader>(image.get());
}

inline size_t entry_position(ub2 id) {
  return sizeof(timezone::ImageHeader) + id * sizeof(timezone::ZoneEntry);
}

template <typename Field>
ZoneImage patched(ZoneImage image, size_t position, Field value) {
  store<Field>(&image.bytes[position], value);
  return image;
}

}  // namespace tessel::test
