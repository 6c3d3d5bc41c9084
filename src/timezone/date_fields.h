// The date and time fields of a date-time value, in the calendar kernel's terms.
#pragma once

#include <tesselcore/datetime_value.h>

#include "date/value.h"

namespace tessel::timezone {

inline date::CivilDate civil_date_of(const LdiDate& value) {
  return {value.year, value.month, value.day};
}

inline date::TimeOfDay time_of(const LdiDate& value) {
  return {value.hour, value.minute, value.second};
}

inline ldxdate to_ldxdate(const LdiDate& value) {
  return date::make_date(civil_date_of(value), time_of(value));
}

inline int32_t seconds_of_day(const LdiDate& value) { return date::seconds_of_day(time_of(value)); }

// The date and time fields as a count of seconds.
inline int64_t seconds_of(const LdiDate& value) {
  return int64_t{date::day_number(civil_date_of(value))} * date::kSecondsPerDay +
         seconds_of_day(value);
}

inline void set_date(LdiDate& value, date::CivilDate day) {
  value.year = static_cast<sb2>(day.year);
  value.month = static_cast<ub1>(day.month);
  value.day = static_cast<ub1>(day.day);
}

inline void set_time(LdiDate& value, date::TimeOfDay time, ub4 nanoseconds) {
  value.hour = static_cast<ub1>(time.hour);
  value.minute = static_cast<ub1>(time.minute);
  value.second = static_cast<ub1>(time.second);
  value.nanoseconds = nanoseconds;
}

}  // namespace tessel::timezone
