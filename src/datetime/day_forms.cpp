// Day numbers, and the conversions to and from the forms of DATE.
#include <tesselcore/datetime.h>

#include "date/context.h"
#include "datetime/array_form.h"
#include "datetime/fields.h"
#include "datetime/numbers.h"

using namespace tessel;
using namespace tessel::datetime;

// Converts between date-time fields, day numbers with a second of the day, packed numbers and the
// DATE form. The calendar arithmetic is left to the date helpers; the functions here guard the
// ranges and decide which fields are written. LdiJulianToDate() builds on LdiJDaysToDate(), and
// the array forms repeat the single conversions. None of them looks up a time zone region.
ub4 LdiDateToJDays(sb4 year, ub1 month, ub1 day) {
  return static_cast<ub4>(date::day_number({static_cast<sb2>(year), month, day}));
}

// The month and day go to the given pointers and only the year to out. They are written even when
// the year proves too large, in which case out->year keeps its old value.
ub4 LdiJDaysToDate(ub4 day_number, LdiDate* out, ub1* month, ub1* day) {
  if (day_number == 0) return LDX_ERROR_DAY_NUMBER;
  // The helper takes a signed number. Larger ones are cut to 2147483647, a day millions of years
  // ahead, and so end in the year error below.
  const date::CivilDate civil = date::civil_date(std::min<ub4>(day_number, INT32_MAX));
  *month = static_cast<ub1>(civil.month);
  *day = static_cast<ub1>(civil.day);
  if (civil.year > date::kLastYear) return LDX_ERROR_YEAR;
  out->year = static_cast<sb2>(civil.year);
  return 0;
}

ub4 LdiDays2Cal(sb4 year, sb4 day_of_year, ub1* month, ub1* day) {
  // Day 366 passes only in a leap year. Day 60 is 29 February in such a year and 1 March in a
  // common one.
  if (day_of_year < 1 || day_of_year > date::days_in_year(year)) return LDX_ERROR_DAY_OF_YEAR;
  const date::CivilDate civil = date::from_day_of_year(year, day_of_year);
  *month = static_cast<ub1>(civil.month);
  *day = static_cast<ub1>(civil.day);
  return 0;
}

ub4 LdiDayofWeek(const lxhnd* handle, lxglo* glo, ub4 day_number, ub4* weekday) {
  const int first_day = date::first_day_of_week(handle, *glo);
  *weekday = static_cast<ub4>(date::weekday(static_cast<int32_t>(day_number), first_day));
  return 0;
}

// Takes the fields as they stand, whatever the type, and drops nanoseconds and zone. 06:00:00
// gives 21600 seconds.
ub4 LdiDateToJulian(const LdiDate* value, ldxdays* days) {
  *days = {date::day_number(civil_date_of(*value)), seconds_of_day(without_minute_marker(*value))};
  return 0;
}

ub4 LdiJulianToDate(const ldxdays* days, LdiDate* out) {
  // A negative day turns into a huge unsigned one: -1 becomes 4294967295, which LdiJDaysToDate()
  // answers with the year error.
  const auto number = static_cast<ub4>(days->day);
  if (const Status status = LdiJDaysToDate(number, out, &out->month, &out->day)) return status;
  set_time(*out, date::time_of_day(days->seconds), 0);
  out->type = LDI_TIMESTAMP;
  return 0;
}

ub4 LdiJulianToDatearr(const ldxdays* const* days, ub4 count, LdiDate* const* outs,
                       LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags) {
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiJulianToDate(days[i], outs[i]); });
}

ub4 LdiJulianToNumber(const ldxdays* days, ub1* number, ub4* length) {
  ub1 prefixed[LNX_PREFIXED_SIZE];
  ldxdyfl(nullptr, days, prefixed);
  write_number({prefixed, 0}, number, length);
  return 0;
}

ub4 LdiJulianFromNumber(const ub1* number, ub4 length, ldxdays* days) {
  const number::View value(number, length);
  // Checked before ldxftd(), whose result is not looked at: the whole part must fit the signed
  // day.
  if (value.negative() || !integer_part<sb4>(value)) return LDX_ERROR_DAY_NUMBER;
  ldxftd(nullptr, number, length, days);
  // The last day that fits has no next day to be rounded to.
  const bool carry_is_lost = days->day == INT32_MAX && days->seconds == 0 &&
                             (value - Number(INT32_MAX)) * Number(2) > Number(1);
  // 2147483647.999999 comes back as that day with 0 seconds and is refused, since twice its
  // fraction is above 1. 2147483647.000001 also has 0 seconds, but rightly so, and stands.
  return carry_is_lost ? LDX_ERROR_DAY_NUMBER : 0;
}

ub4 LdiDateToLDX(const LdiDate* value, ldxdate* date) {
  if (value->type == LDI_TIME || value->type == LDI_TIME_TZ) return LDI_ERROR_TYPE;
  LdiDate wall_clock = plain_fields(*value);
  // Zoned fields are UTC, while a DATE shows the wall clock. The stored offset is used as it is,
  // and the shift is made on a copy.
  if (value->type == LDI_TIMESTAMP_TZ) {
    if (const Status status = to_wall_clock(wall_clock)) return status;
  }
  *date = to_ldxdate(wall_clock);
  return 0;
}

ub4 LdiDateToLDXarr(const LdiDate* const* values, ub4 count, ldxdate* const* dates,
                    LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags) {
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiDateToLDX(values[i], dates[i]); });
}

ub4 LdiDateFromLDX(const ldxdate* date, LdiDate* out) {
  // The nanoseconds, offset and region are 0, as a DATE has none of them.
  LdiDate value{.type = LDI_TIMESTAMP};
  set_date(value, date::civil_date_of(*date));
  set_time(value, date::time_of(*date), 0);
  *out = value;
  return 0;
}

ub4 LdiDateFromLDXarr(const ldxdate* const* dates, ub4 count, LdiDate* const* outs,
                      LdiArrStatus* statuses, ub4 statuses_size, ub4* failed) {
  return run_array({statuses, statuses_size, failed}, count, 0,
                   [&](ub4 i) { return LdiDateFromLDX(dates[i], outs[i]); });
}
