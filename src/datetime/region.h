// What a region's rules say about a value of any type. A value without a date is taken on today's
// UTC date, and a minute marker is left out. Every failure is a message number.
//
//   WallClock wall_clock;
//   if (const Status status = find_wall_clock(zones, region, value, wall_clock)) return status;
//   set_offset(value, wall_clock.preferring(offset_of(value)).offset);
#pragma once

#include "datetime/fields.h"

namespace tessel::datetime {

struct Rules {
  sb4 offset;
  ub1 daylight;
  const char* abbreviation;  // in the image
};

// The rules that could have shown a wall-clock time. They differ only when it is repeated.
struct WallClock {
  Rules earlier;
  Rules later;
  bool repeated;
  bool skipped;  // both are then the rules before the jump

  // Unlike ltzGetLocal(), this takes 0 for an offset like any other: a value's own offset is known.
  const Rules& preferring(sb4 offset) const { return earlier.offset == offset ? earlier : later; }

  // For the operations that accept no skipped time, and may be asked to accept no repeated one.
  Status refusal(bool refuse_ambiguous) const {
    if (skipped) return LDI_ERROR_FIELD_NOT_FOUND;
    return repeated && refuse_ambiguous ? LDI_ERROR_AMBIGUOUS : 0;
  }
};

// The time at which the rules are asked about a value.
LdiDate as_timestamp(const LdiDate& value);

// The fields are a UTC instant, or a wall-clock time.
Status find_instant(const ltzfile* zones, ub2 region, const LdiDate& value, Rules& rules);
Status find_wall_clock(const ltzfile* zones, ub2 region, const LdiDate& value, WallClock& found);

// The same for the wall-clock time of a value with UTC fields, by the offset that it has.
Status find_own_wall_clock(const ltzfile* zones, const LdiDate& value, WallClock& found);

// Gives a value that names a region the offset in force at its fields. A wall-clock time that is
// repeated keeps its offset, if that is one of the two.
Status refresh_offset(const ltzfile* zones, LdiDate& value);

// For a TIMESTAMP WITH LOCAL TIME ZONE whose fields have been moved under its old offset, perhaps
// over a change of the clocks: the same instant, as the region's clocks show it.
Status follow_clocks(const ltzfile* zones, LdiDate& value);

// Sets the minute marker of such a value, which has none, if it is the standard reading of two.
void mark_repeated_time(const WallClock& found, LdiDate& value);

// As round_fraction(), but a timestamp that names a region stays within half a unit of its instant
// when the carry meets a change of the clocks. Without `zones` it keeps its offset.
Status round_instant(const ltzfile* zones, LdiDate& value, unsigned precision);

// Gives a zone that names a region the offset of that wall-clock time; the later of two.
Status refresh_offset(const ltzfile* zones, const LdiDate& wall_clock, LdiTZInter& zone);

}  // namespace tessel::datetime
