/*
 * Turns date fields read in another calendar into Gregorian ones and checks a weekday against the
 * result. A day of the year has to be placed first, since the conversion needs a month and a day;
 * the weekday check needs the converted date. A failed conversion leaves its reason as a status in
 * glo, which calendar_error turns into an error for the caller.
 */
#include "date/parse/element_values.h"

#include <tesselcore/calendar.h>

#include "date/context.h"
#include "locale/objects.h"

namespace tessel::date {

Error calendar_error(const lxglo& glo, Error for_bad_year) {
  switch (locale::status(glo)) {
    case LX_STATUS_BAD_CALENDAR_DAY: return LDX_ERROR_DAY;
    case LX_STATUS_BAD_CALENDAR_MONTH: return LDX_ERROR_MONTH;
    case LX_STATUS_BAD_CALENDAR_YEAR: return for_bad_year;
    case LX_STATUS_DATE_IN_NO_ERA: return LDX_ERROR_DATE_NOT_IN_ERA;
    case LX_STATUS_UNKNOWN_ERA: return LDX_ERROR_ERA;
    default: return LDX_ERROR_INTERNAL;
  }
}

Error ElementValues::convert_to_gregorian(const lxhnd& handle, sb4 in_era, lxglo& glo,
                                          Error for_bad_year) {
  ldxdate converted = make_date(full_date());
  if (!lxeu2g(&handle, &converted, &converted, &in_era, &glo))
    return calendar_error(glo, for_bad_year);
  // A failed conversion leaves the fields as they were; a year out of range is reported after they
  // have been replaced.
  year = converted.year;
  month = converted.month;
  day = converted.day;
  return is_valid_year(converted.year) ? kOk : Error{LDX_ERROR_YEAR};
}

Error ElementValues::place_day_of_year(const lxhnd& handle, sb4 in_era, lxglo& glo) {
  // The first year of an era may lack its first day; it has the last day of the Gregorian year
  // then.
  ldxdate anchor;
  const auto find_anchor = [&](int its_month, int its_day) {
    const ldxdate local = make_date({*year, its_month, its_day});
    sb4 its_era = in_era;
    return lxeu2g(&handle, &anchor, &local, &its_era, &glo) != 0;
  };
  if (!find_anchor(1, 1) && !find_anchor(12, 31)) return calendar_error(glo, LDX_ERROR_YEAR);

  // The calendar's year lies in at most two Gregorian ones, and may have the day in both.
  Error error = LDX_ERROR_DAY_OF_YEAR;
  // Year -1 is followed by 1, as there is no year 0. If the calendar's year begins in September
  // 2023, day 300 is 27 October 2023, but day 10 lies in it only as 10 January 2024.
  for (const int gregorian_year : {int{anchor.year}, anchor.year == -1 ? 1 : anchor.year + 1}) {
    if (*day_of_year > days_in_year(gregorian_year)) continue;
    ldxdate local = make_date(skip_reform_gap(from_day_of_year(gregorian_year, *day_of_year)));
    sb4 its_era;
    if (!lxeg2u(&handle, &local, &local, &its_era, &glo) || local.year != *year) continue;
    if (its_era != in_era && in_era != LX_NO_ERA) continue;
    if (month.value_or(local.month) != local.month) {
      error = LDX_ERROR_MONTH_CONFLICT;
    } else if (day.value_or(local.day) != local.day) {
      error = LDX_ERROR_DAY_CONFLICT;
    } else {
      month = local.month;
      day = local.day;
      // Left set, it would make settle_month_and_day count the day again, from the calendar's own
      // year number.
      day_of_year.reset();
      return kOk;
    }
  }
  return error;
}

// The weekday must be set: an empty one equals no number and would give a conflict.
Error ElementValues::check_weekday(const lxhnd& handle, lxglo& glo) const {
  const int actual = date::weekday(date::day_number(full_date()), first_day_of_week(&handle, glo));
  return actual == weekday ? kOk : Error{LDX_ERROR_WEEKDAY_CONFLICT};
}

}  // namespace tessel::date
