// The date and time fields of a value: reading them in the calendar kernel's terms, and moving
// them.
#pragma once

#include "date/value.h"
#include "datetime/offset.h"
#include "timezone/rules.h"

namespace tessel::datetime {

using timezone::civil_date_of;
using timezone::seconds_of;
using timezone::seconds_of_day;
using timezone::set_date;
using timezone::set_time;
using timezone::time_of;
using timezone::to_ldxdate;

inline void copy_date(const LdiDate& from, LdiDate& to) { set_date(to, civil_date_of(from)); }
inline void copy_time(const LdiDate& from, LdiDate& to) {
  set_time(to, time_of(from), from.nanoseconds);
}

// The value without a minute marker, and at midnight if its type has no time.
inline LdiDate plain_fields(LdiDate value) {
  if (value.type == LDI_DATE) set_time(value, {}, 0);
  return without_minute_marker(value);
}

// A day-second interval, of any size and with any signs.
struct Duration {
  int64_t seconds;
  int64_t nanoseconds = 0;

  bool is_whole_days() const { return nanoseconds == 0 && seconds % date::kSecondsPerDay == 0; }

  // The same with less than a second in `nanoseconds`, and one sign in both.
  Duration normalized() const {
    Duration result{seconds + nanoseconds / kNanosecondsPerSecond,
                    nanoseconds % kNanosecondsPerSecond};
    const int borrow = (result.seconds > 0 && result.nanoseconds < 0) -
                       (result.seconds < 0 && result.nanoseconds > 0);
    result.seconds -= borrow;
    result.nanoseconds += borrow * kNanosecondsPerSecond;
    return result;
  }
};

// Writes the date, the time and the type of `out`, which may be `value`.
Status add_duration(const LdiDate& value, Duration duration, LdiDate& out);

// The same for a move between UTC and a wall clock. It cannot fail for a type without a date.
Status add_offset(const LdiDate& value, int64_t seconds, LdiDate& out);

// A value with UTC fields becomes its own wall-clock time, and the reverse.
inline Status to_wall_clock(LdiDate& value) { return add_offset(value, offset_of(value), value); }
inline Status to_utc(LdiDate& value) { return add_offset(value, -offset_of(value), value); }

// Rounds half up, and carries as far as the date.
Status round_fraction(LdiDate& value, unsigned precision);

}  // namespace tessel::datetime
