// Which of a zone's transitions is in force at a UTC instant, or at a reading of its wall clock.
#pragma once

#include "timezone/date_fields.h"
#include "timezone/image.h"

namespace tessel::timezone {

// The transitions whose rules could have shown a wall-clock time. They differ when it occurs twice.
struct Placement {
  ub4 earlier;
  ub4 later;
  bool skipped;  // the clocks jumped over it; both are then the rules before the jump

  bool repeated() const { return earlier != later; }
};

// The entry whose rules an id follows. Returns an LTZ_ status.
inline ub4 find_rules(const ltzfile* zones, ub2 id, ZoneEntry& zone) {
  return find_zone(zones, primary_id(id), zone);
}

// The last transition at or before `instant`, or else the zone's first.
ub4 transition_at(Image image, const ZoneEntry& zone, const LdiDate& instant);

// `hint` is a transition near the reading, or 0.
Placement place_wall_clock(Image image, const ZoneEntry& zone, const LdiDate& reading,
                           ub4 hint = 0);

}  // namespace tessel::timezone
