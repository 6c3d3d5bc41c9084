/*
 * Finds the wall-clock time, offset and abbreviation that belong to a value, using the rules of
 * its region. For writing, to_local_time works on a copy and moves it from UTC to its own zone or
 * the session's. For reading, place_in_region only adds the offset to a wall-clock time, so its
 * caller still has to convert the fields to UTC.
 */
#include "datetime/text/local_time.h"

#include <tesselcore/datetime.h>

namespace tessel::datetime {
namespace {

// The rules are asked at the UTC instant, where nothing is ambiguous.
Status from_utc(LdiDate& value, const ltzfile* zones, const char*& abbreviation) {
  if (value.region != 0) {
    Rules rules;
    if (const Status status = find_instant(zones, value.region, value, rules)) return status;
    // to_wall_clock applies this offset, so it must be replaced first.
    set_offset(value, rules.offset);
    abbreviation = rules.abbreviation;
  }
  return to_wall_clock(value);
}

// The recorded offset tells the two readings of a repeated time apart. A time that was skipped
// comes out after the gap.
Status refresh_local_time(LdiDate& local, const ltzfile* zones, const char*& abbreviation) {
  WallClock found;
  if (const Status status = find_wall_clock(zones, local.region, local, found)) return status;
  const Rules& rules = found.preferring(offset_of(local));
  set_offset(local, rules.offset);
  abbreviation = rules.abbreviation;
  if (!found.skipped) return 0;
  // Going to UTC and back leaves the gap: 02:30 read at +01:00 is 01:30 UTC, which shows as 03:30
  // at +02:00.
  const Status status = to_utc(local);
  return status != 0 ? status : from_utc(local, zones, abbreviation);
}

}  // namespace

Status to_local_time(const LdiDate& value, const LdiTZInter* session, const ltzfile* zones,
                     LdiDate& local, const char*& abbreviation) {
  local = without_minute_marker(value);
  if (has_zone(value.type)) return from_utc(local, zones, abbreviation);
  if (value.type != LDI_TIMESTAMP_LTZ) return 0;
  if (session != nullptr && !is_in_zone(local, *session)) {
    if (const Status status = LdiTimeZoneAdjust(&local, session, &local, zones)) return status;
  }
  return local.region != 0 ? refresh_local_time(local, zones, abbreviation) : 0;
}

Status place_in_region(LdiDate& local, char* abbreviation, bool refuse_ambiguous,
                       const ltzfile* zones) {
  const LdiDate reading = as_timestamp(local);
  sb4 offset;
  ub1 daylight;
  ub1 ambiguous = 0;
  if (const ub4 status = ltzGetLocalA(nullptr, nullptr, zones, local.region, &reading, abbreviation,
                                      &offset, &daylight, &ambiguous)) {
    return wall_clock_error(status);
  }
  // An abbreviation in the text settles which reading is meant, so only a bare ambiguous time is
  // refused.
  if (ambiguous && refuse_ambiguous && abbreviation[0] == 0) return LDI_ERROR_AMBIGUOUS;
  set_offset(local, offset);
  // The marker records the standard-time reading of a repeated time; to_local_time takes it off
  // again.
  if (ambiguous && !daylight && local.type == LDI_TIMESTAMP_LTZ) {
    local.minute += LDI_REPEATED_MINUTE_MARKER;
  }
  return 0;
}

}  // namespace tessel::datetime
