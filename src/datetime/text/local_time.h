// Between a value and the local time that its text shows. Names and abbreviations are in ASCII.
#pragma once

#include <cstdlib>

#include "datetime/region.h"

namespace tessel::datetime {

// For writing: `local` gets the wall-clock fields, the offset then in force and no minute marker; a
// value WITH LOCAL TIME ZONE is seen from `session`. If it has a region, `abbreviation` is set.
Status to_local_time(const LdiDate& value, const LdiTZInter* session, const ltzfile* zones,
                     LdiDate& local, const char*& abbreviation);

// The most bytes that the readers take for the name of a region, and for its abbreviation.
inline constexpr size_t kLongestRegionName = 64;
inline constexpr size_t kLongestAbbreviation = 10;

inline constexpr int kMostOffsetHours = 15;

// Literals and zone texts take the offsets from -15:59 to +15:00.
inline Status check_offset(int64_t hours, int64_t minutes) {
  if (std::abs(hours) > kMostOffsetHours) return LDI_ERROR_ZONE_HOUR;
  const bool is_valid = std::abs(minutes) < 60 && (hours != kMostOffsetHours || minutes == 0);
  return is_valid ? 0 : LDI_ERROR_ZONE_MINUTE;
}

// For reading: gives a wall-clock time the offset of its region, and the minute marker if that is
// due. `abbreviation` may be empty.
Status place_in_region(LdiDate& local, char* abbreviation, bool refuse_ambiguous,
                       const ltzfile* zones);

}  // namespace tessel::datetime
