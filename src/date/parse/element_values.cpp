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
  year = converted.year;
  month = converted.month;
  day = converted.day;
  return is_valid_year(converted.year) ? kOk : Error{LDX_ERROR_YEAR};
}

Error ElementValues::check_weekday(const lxhnd& handle, lxglo& glo) const {
  const int actual = date::weekday(date::day_number(full_date()), first_day_of_week(&handle, glo));
  return actual == weekday ? kOk : Error{LDX_ERROR_WEEKDAY_CONFLICT};
}

}  // namespace tessel::date
