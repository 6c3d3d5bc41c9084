// Days of the week, counted from the territory's first, and ISO weeks.
#include <tesselcore/number.h>

#include "base/array_form.h"
#include "date/context.h"
#include "date/parse/element_reader.h"

using namespace tessel;
using namespace tessel::date;

namespace {

Error find_weekday(ldxctx& context, const void* text, size_t length, sb4& weekday) {
  const Alphabet alphabet(*context.handle, *context.global);
  TextInput input(alphabet, byte_span(text, length));
  // Weekdays are 1 to 7, so 0 is free to mean that the text held no weekday in either form.
  weekday = ElementReader(input, nullptr).weekday_in_either_form().value_or(0);
  return weekday != 0 ? kOk : Error{LDX_ERROR_WEEKDAY};
}

}  // namespace

// With Sunday as the territory's first day, a Monday gives 2.
sword ldxdow(ldxctx* context, sb4 day_number) {
  return weekday(day_number, territory_first_day(*context));
}

ub4 ldxdyn(ldxctx* context, const void* operand, size_t length, ub4 kind) {
  sb4 weekday = 0;
  if ((kind & 0xFF) == LDX_WEEKDAY_NUMBER) {
    lnxsni(static_cast<const lnxnum*>(operand), length, &weekday, sizeof weekday, LNX_SIGNED);
    // The number form gets its range check here, while the text form is checked in find_weekday.
    // Kinds other than LDX_WEEKDAY_NUMBER are read as text.
    if (weekday < 1 || weekday > 7) ldxerr(context, LDX_ERROR_WEEKDAY);
  } else {
    run_with_handle(*context, [&] { return find_weekday(*context, operand, length, weekday); });
  }
  return static_cast<ub4>(weekday);
}

ub4 ldxdynarr(ldxctx* context, const void* const* operands, const size_t* lengths, ub4 count,
              const ub1* kinds, ub4* weekdays, size_t weekdays_size, ub4* done, ub4 flags) {
  // The size is checked before `weekdays` is written, so this error leaves the array as it was.
  if (!holds_statuses(weekdays_size, count)) return LDX_ERROR_OUTPUT_TOO_SMALL;
  const Column kind(kinds, flags & LDX_ARRAY_ONE_KIND);
  run_with_progress(
      count, done, [&](ub4 i) { weekdays[i] = ldxdyn(context, operands[i], lengths[i], kind[i]); });
  return 0;
}

sword ldxisw(ldxctx*, const ldxdate* date) { return iso_week(civil_date_of(*date)); }

// The ISO year can differ from the calendar year: 1 January 2021 lies in week 53 of 2020.
sword ldxisy(ldxctx*, const ldxdate* date) { return iso_year(civil_date_of(*date)); }
