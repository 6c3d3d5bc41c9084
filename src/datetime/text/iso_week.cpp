#include <tesselcore/datetime_text.h>

#include "date/calendar_kernel.h"

ub4 ldiisw(const LdiDate* value) {
  return tessel::date::iso_week({value->year, value->month, value->day});
}

sb4 ldiisy(const LdiDate* value) {
  return tessel::date::iso_year({value->year, value->month, value->day});
}
