/*
 * Finds the offset, daylight flag and abbreviation that a region has at a value's time, and
 * corrects the value's offset or fields by them. find_instant() and find_wall_clock() do the
 * lookups on what as_timestamp() makes of the value, and the functions that refresh, follow or
 * round build on them. Types with a zone hold UTC fields and the others wall-clock fields, which
 * decides the lookup to use. The abbreviation found points into the zone data, so `zones` must
 * outlive it.
 */
#include "datetime/region.h"

#include "platform/system/clock.h"

namespace tessel::datetime {
namespace {

using timezone::Image;

Rules rules_of(Image image, ub4 transition) {
  return {image.row_of(transition).offset, image.flag_of(transition),
          image.abbreviation_of(transition)};
}

}  // namespace

// The date fields of a TIME mean nothing, and are often zero: that would give the oldest rules.
LdiDate as_timestamp(const LdiDate& value) {
  LdiDate timestamp = with_type(plain_fields(value), LDI_TIMESTAMP);
  timeval now;
  // If the clock cannot be read, the value's own date is used and no error is reported.
  if ((value.type == LDI_TIME || value.type == LDI_TIME_TZ) && platform::read_clock(now)) {
    const auto days = static_cast<int32_t>(now.tv_sec / date::kSecondsPerDay);
    set_date(timestamp, date::civil_date(date::kUnixEpochDay + days));
  }
  return timestamp;
}

Status find_instant(const ltzfile* zones, ub2 region, const LdiDate& value, Rules& rules) {
  timezone::ZoneEntry zone;
  if (const ub4 status = timezone::find_rules(zones, region, zone)) return zone_error(status);
  const Image image(zones);
  rules = rules_of(image, timezone::transition_at(image, zone, as_timestamp(value)));
  return 0;
}

Status find_wall_clock(const ltzfile* zones, ub2 region, const LdiDate& value, WallClock& found) {
  timezone::ZoneEntry zone;
  if (const ub4 status = timezone::find_rules(zones, region, zone)) return zone_error(status);
  const Image image(zones);
  const timezone::Placement place = timezone::place_wall_clock(image, zone, as_timestamp(value));
  found = {rules_of(image, place.earlier), rules_of(image, place.later), place.repeated(),
           place.skipped};
  return 0;
}

Status find_own_wall_clock(const ltzfile* zones, const LdiDate& value, WallClock& found) {
  LdiDate wall_clock = as_timestamp(value);
  // At the ends of the range the date stays as it is, and the rules are those of the next day too.
  to_wall_clock(wall_clock);
  return find_wall_clock(zones, value.region, wall_clock, found);
}

Status refresh_offset(const ltzfile* zones, LdiDate& value) {
  if (value.region == 0) return 0;
  if (has_zone(value.type)) {
    Rules rules;
    if (const Status status = find_instant(zones, value.region, value, rules)) return status;
    set_offset(value, rules.offset);
  } else {
    WallClock found;
    if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
    // In an hour repeated at -4 and then -5 hours, a value that has -4 keeps it; one with an
    // offset that is neither gets the later, -5.
    set_offset(value, found.preferring(offset_of(value)).offset);
  }
  return 0;
}

Status follow_clocks(const ltzfile* zones, LdiDate& value) {
  const sb4 old_offset = offset_of(value);
  LdiDate instant = value;
  // At the ends of the range the date stays as it is, and the rules are those of the next day too.
  to_utc(instant);
  Rules rules;
  if (const Status status = find_instant(zones, value.region, instant, rules)) return status;
  set_offset(value, rules.offset);
  // 02:30 at -5 hours is 07:30 UTC; if the region is at -4 hours by then, the fields move to
  // 03:30. The shift is taken from the offsets as stored, because set_offset() drops their
  // seconds.
  return add_offset(value, offset_of(value) - old_offset, value);
}

void mark_repeated_time(const WallClock& found, LdiDate& value) {
  if (found.repeated && found.preferring(offset_of(value)).daylight == 0) {
    value.minute += LDI_REPEATED_MINUTE_MARKER;
  }
}

Status round_instant(const ltzfile* zones, LdiDate& value, unsigned precision) {
  LdiDate before = value;
  if (const Status status = round_fraction(value, precision)) return status;
  // A carry changes the seconds field, so equal seconds mean that there was none.
  if (value.second == before.second || value.region == 0 || zones == nullptr) return 0;
  if (value.type == LDI_TIMESTAMP_TZ) return refresh_offset(zones, value);
  if (value.type != LDI_TIMESTAMP_LTZ) return 0;

  if (const Status status = refresh_offset(zones, before)) return status;
  // The carry happened on the clock of `before`, so its offset applies until follow_clocks() has
  // run: 01:59:59.7 may become 02:00:00 and then 03:00:00.
  set_offset(value, offset_of(before));
  if (const Status status = follow_clocks(zones, value)) return status;
  if (!has_minute_marker(before) && offset_of(value) == offset_of(before)) return 0;
  WallClock found;
  if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
  mark_repeated_time(found, value);
  return 0;
}

Status refresh_offset(const ltzfile* zones, const LdiDate& wall_clock, LdiTZInter& zone) {
  if (zone.region == 0) return 0;
  WallClock found;
  if (const Status status = find_wall_clock(zones, zone.region, wall_clock, found)) return status;
  set_offset(zone, found.later.offset);
  return 0;
}

}  // namespace tessel::datetime
