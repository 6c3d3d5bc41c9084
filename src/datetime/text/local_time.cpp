#include "datetime/text/local_time.h"

#include <tesselcore/datetime.h>

#include "datetime/query_time.h"

namespace tessel::datetime {
namespace {

// Both the offset and the abbreviation are asked for at the UTC instant, where nothing is
// ambiguous.
Status view_from_region(const LdiDate& utc, const ltzfile* zones, LdiDate& local,
                        std::span<char> abbreviation) {
  local = utc;
  if (utc.region != 0) {
    const LdiDate instant = as_query(utc);
    sb4 offset;
    if (const ub4 status = ltzGet1(nullptr, nullptr, zones, utc.region, &instant, &offset,
                                   abbreviation.data(), abbreviation.size(), nullptr)) {
      return zone_error(status);
    }
    set_offset(local, offset);
  }
  return LdiTZ2T(&local, &local);
}

// The recorded offset tells the two readings of a repeated hour apart. Where it is not the
// region's, the wall clock decides, and a time that was skipped comes out after the gap.
Status refresh_local_time(LdiDate& local, const ltzfile* zones, std::span<char> abbreviation) {
  LdiDate utc = local;
  LdiDate seen;
  if (move_to_utc(utc) == 0 && view_from_region(utc, zones, seen, abbreviation) == 0 &&
      offset_of(seen) == offset_of(local)) {
    return 0;
  }
  const LdiDate reading = as_query(local);
  sb4 offset = offset_of(local);
  if (const ub4 status = ltzGetLocal(nullptr, nullptr, zones, local.region, &reading, &offset,
                                     abbreviation.data(), abbreviation.size(), nullptr, nullptr)) {
    return zone_error(status);
  }
  set_offset(local, offset);
  utc = local;
  // At the two ends of the calendar a local time may have no UTC instant, and no gap is near.
  return move_to_utc(utc) == 0 ? view_from_region(utc, zones, local, abbreviation) : 0;
}

}  // namespace

Status to_local_time(const LdiDate& value, const LdiTZInter* session, const ltzfile* zones,
                     LdiDate& local, std::span<char> abbreviation) {
  if (has_zone(value.type)) return view_from_region(value, zones, local, abbreviation);
  local = without_minute_marker(value);
  if (value.type != LDI_TIMESTAMP_LTZ) return 0;
  if (session != nullptr && !is_in_zone(local, *session)) {
    if (const Status status = LdiTimeZoneAdjust(&local, session, &local, zones)) return status;
  }
  return local.region != 0 ? refresh_local_time(local, zones, abbreviation) : 0;
}

Status place_in_region(LdiDate& local, char* abbreviation, bool refuse_ambiguous,
                       const ltzfile* zones) {
  const LdiDate reading = as_query(local);
  sb4 offset;
  ub1 daylight;
  ub1 ambiguous = 0;
  if (const ub4 status = ltzGetLocalA(nullptr, nullptr, zones, local.region, &reading, abbreviation,
                                      &offset, &daylight, &ambiguous)) {
    return wall_clock_error(status);
  }
  if (ambiguous && refuse_ambiguous && abbreviation[0] == 0) return LDI_ERROR_AMBIGUOUS;
  set_offset(local, offset);
  if (ambiguous && !daylight && local.type == LDI_TIMESTAMP_LTZ) {
    local.minute += LDI_REPEATED_MINUTE_MARKER;
  }
  return 0;
}

Status move_to_utc(LdiDate& value) {
  const LdiTZInter zone = zone_of(value);
  return LdiT2TZ(&value, &zone, &value);
}

}  // namespace tessel::datetime
