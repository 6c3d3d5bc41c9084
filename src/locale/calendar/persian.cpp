// The arithmetic Persian calendar: eight leap years in a cycle of 33.
#include "locale/calendar/calendar.h"

namespace tessel::calendar {
namespace {

constexpr sb4 kEpoch = 1948320;
constexpr int kYearsBehind = 621;  // from the new year in March to the end of December

// How many of the years 0 to `year` are leap years: 1, 5, 9, 13, 17, 22, 26 and 30 of each cycle.
constexpr int leap_years_through(int year) { return (8 * year + 29) / 33; }

// The years before the epoch are taken to start on 21 March.
sb4 first_day_of(int year) {
  if (year < 1) return ldxctj(nullptr, year + kYearsBehind, 3, 21);
  return kEpoch + 365 * (year - 1) + leap_years_through(year - 1);
}

Status from_gregorian(const lxecdesc& calendar, ldxdate& date, sb4&, lxglo&) {
  const sb4 day = day_number_of(date);
  int year = date.year - kYearsBehind;
  if (day < first_day_of(year)) --year;
  const int day_of_year = day - first_day_of(year) + 1;
  const bool is_leap = year >= 0 && is_persian_leap_year(year);
  const lxecmonth* month = month_holding(calendar, day_of_year, is_leap);
  if (month == nullptr) return LX_STATUS_BAD_CALENDAR_DAY;
  set_day(date, year, month->number, day_of_year - month->first_day + 1);
  return LX_STATUS_OK;
}

// A day beyond its month runs on into the next.
Status to_gregorian(const lxecdesc& calendar, ldxdate& date, sb4&, lxglo&) {
  const lxecmonth* month = month_numbered(calendar, date.month < 1 ? 1 : date.month);
  if (month == nullptr) return LX_STATUS_CALENDAR_DATE_FAILED;
  const int day_of_year = month->first_day + date.day - 1;
  return set_day_number(date, first_day_of(date.year) + day_of_year - 1);
}

}  // namespace

bool is_persian_leap_year(int year) {
  return leap_years_through(year) != leap_years_through(year - 1);
}

}  // namespace tessel::calendar

boolean lxecg2e(const lxhnd* handle, ldxdate* out, const ldxdate* in, ub4 direction, sb4* era,
                lxglo* glo) {
  using namespace tessel::calendar;
  return convert(from_gregorian, to_gregorian, *handle, *out, *in, direction, era, *glo);
}
