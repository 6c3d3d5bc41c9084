// An ldxdate in the kernel's terms, and how workers report errors.
#pragma once

#include <tesselcore/date_value.h>

#include "date/calendar_kernel.h"

namespace tessel::date {

// An LDX_ERROR_ number, or kOk. Workers return it; only an entry point raises it, as its last act,
// because the callback leaves by a long jump.
using Error = sb4;
inline constexpr Error kOk = 0;

constexpr CivilDate civil_date_of(const ldxdate& date) { return {date.year, date.month, date.day}; }
constexpr TimeOfDay time_of(const ldxdate& date) { return {date.hour, date.minute, date.second}; }
constexpr int32_t day_number_of(const ldxdate& date) { return day_number(civil_date_of(date)); }

// A year beyond the field stays beyond the valid range.
constexpr ldxdate make_date(CivilDate date, TimeOfDay time = {}) {
  return {static_cast<sb2>(date.year > INT16_MAX ? INT16_MAX : date.year),
          static_cast<sb1>(date.month),
          static_cast<sb1>(date.day),
          static_cast<sb1>(time.hour),
          static_cast<sb1>(time.minute),
          static_cast<sb1>(time.second),
          0};
}

constexpr bool is_valid_year(int year) { return year != 0 && is_in_year_range(year); }

}  // namespace tessel::date
