// The offset of a value or of a zone as seconds east of UTC, and the results of zone queries as
// message numbers.
#pragma once

#include <tesselcore/timezone.h>

#include "datetime/types.h"

namespace tessel::datetime {

inline sb4 offset_of(const LdiDate& value) {
  return value.zone_hour * 3600 + value.zone_minute * 60;
}

// The sign with which an offset's text begins: the minutes decide when there are no hours.
constexpr char offset_sign(int hours, int minutes) {
  return (hours != 0 ? hours : minutes) < 0 ? '-' : '+';
}

// Hours and minutes both get the sign of the offset; its seconds are dropped.
inline void set_offset(LdiDate& value, sb4 offset) {
  value.zone_hour = static_cast<sb1>(offset / 3600);
  value.zone_minute = static_cast<sb1>(offset / 60 % 60);
}

inline void set_offset(LdiTZInter& zone, sb4 offset) {
  zone.hours = offset / 3600;
  zone.minutes = offset / 60 % 60;
}

inline void set_zone(LdiDate& value, const LdiTZInter& zone) {
  value.zone_hour = static_cast<sb1>(zone.hours);
  value.zone_minute = static_cast<sb1>(zone.minutes);
  value.region = zone.region;
}

inline LdiTZInter zone_of(const LdiDate& value) {
  LdiTZInter zone{};
  zone.hours = sb4{value.zone_hour};
  zone.minutes = sb4{value.zone_minute};
  zone.type = LDI_DAY_TO_SECOND;
  zone.region = value.region;
  return zone;
}

inline bool is_in_zone(const LdiDate& value, const LdiTZInter& zone) {
  return value.zone_hour == zone.hours && value.zone_minute == zone.minutes &&
         value.region == zone.region;
}

// The message number of an LTZ_ status.
inline Status zone_error(ub4 status) {
  switch (status) {
    case LTZ_OK: return 0;
    case LTZ_MISSING:
    case LTZ_UNUSABLE:
    case LTZ_LAYOUT: return LDI_ERROR_ZONE_DATA;
    case LTZ_BAD_ID: return LDI_ERROR_REGION_ID;
    case LTZ_NOT_FOUND: return LDI_ERROR_REGION_NOT_FOUND;
    default: return LDI_ERROR_INCONSISTENT;
  }
}

// The same where the caller is told about a wall-clock time that the rules cannot place.
inline Status wall_clock_error(ub4 status) {
  if (status == LTZ_WRONG_ABBREVIATION) return LDX_ERROR_ZONE;
  if (status == LTZ_GAP) return LDI_ERROR_FIELD_NOT_FOUND;
  return zone_error(status);
}

}  // namespace tessel::datetime
