// What the calendars' files share. Day numbers come from DATE, through its public header.
#pragma once

#include <tesselcore/calendar.h>
#include <tesselcore/date.h>

#include <span>

#include "base/character_code.h"
#include "locale/area.h"
#include "locale/list/kept.h"

namespace tessel::calendar {

// An LX_STATUS_ value.
using Status = ub4;

inline constexpr int kHijrahCycleYears = 30;
inline constexpr int kHijrahCycleDays = 10631;

// Null for a number that names no calendar.
inline const lxecdesc* descriptor_of(const lxhnd& handle) {
  return handle.calendar < LX_CALENDAR_COUNT ? lxetbn[handle.calendar] : nullptr;
}

// For what an object list keeps about the calendar's file.
inline locale::KeptKey kept_key(locale::KeptKind kind, const lxecdesc& calendar) {
  return {kind, code_of(byte_span(calendar.code))};
}

inline std::span<const lxecmonth> months_of(const lxecdesc& calendar) {
  return {calendar.months, calendar.month_count};
}

// Null for a number outside the calendar's months.
inline const lxecmonth* month_numbered(const lxecdesc& calendar, int number) {
  return number >= 1 && number <= calendar.month_count ? &calendar.months[number - 1] : nullptr;
}

// The month that holds a day of the year, or null.
inline const lxecmonth* month_holding(const lxecdesc& calendar, int day_of_year, bool is_leap) {
  for (const lxecmonth& month : months_of(calendar)) {
    const int last_day = month.last_day + (is_leap ? month.leap_days : 0);
    if (day_of_year >= month.first_day && day_of_year <= last_day) return &month;
  }
  return nullptr;
}

inline sb4 day_number_of(const ldxdate& date) {
  return ldxctj(nullptr, date.year, date.month, date.day);
}

inline void set_day(ldxdate& date, int year, int month, int day) {
  date.year = static_cast<sb2>(year);
  date.month = static_cast<sb1>(month);
  date.day = static_cast<sb1>(day);
}

// Gives `date` the Gregorian year, month and day of a day number.
inline Status set_day_number(ldxdate& date, sb4 number) {
  if (number < 1) return LX_STATUS_CALENDAR_DATE_FAILED;
  ldxjtc(nullptr, number, &date.year, &date.month, &date.day);
  return LX_STATUS_OK;
}

// One direction of a converter: it changes the year, month and day of `date` in place.
using Conversion = Status (*)(const lxecdesc& calendar, ldxdate& date, sb4& era, lxglo& glo);

// The frame of the four converters. `out` is written only on success.
boolean convert(Conversion from_gregorian, Conversion to_gregorian, const lxhnd& handle,
                ldxdate& out, const ldxdate& in, ub4 direction, sb4* era, lxglo& glo);

// For years from 0 on.
bool is_persian_leap_year(int year);
constexpr bool is_ethiopian_leap_year(int year) { return year % 4 == 3; }

// The length of the Hijrah month of `local` if an adjustment ends that month, else 0.
int adjusted_hijrah_month_length(const lxhnd& handle, ldxdate local, lxglo& glo);

}  // namespace tessel::calendar
