/*
 * Finds the ISO week and ISO year of a value's civil date; 2021-01-01 lies in week 53 of 2020.
 */
#include <tesselcore/datetime_text.h>

#include "date/calendar_kernel.h"
#include "timezone/date_fields.h"

ub4 ldiisw(const LdiDate* value) {
  return tessel::date::iso_week(tessel::timezone::civil_date_of(*value));
}

sb4 ldiisy(const LdiDate* value) {
  return tessel::date::iso_year(tessel::timezone::civil_date_of(*value));
}
