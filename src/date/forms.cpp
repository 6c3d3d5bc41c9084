// Conversions between the three forms, day numbers and comparison.
#include <tesselcore/date.h>

#include <initializer_list>

#include "base/array_form.h"
#include "base/integers.h"
#include "date/context.h"

using namespace tessel::date;

namespace {

// `date` is left untouched when the day number is refused.
Error from_day_form(const ldxdays& days, ldxdate& date) {
  if (days.day < kFirstDayNumber) return LDX_ERROR_DAY_NUMBER;
  date = make_date(civil_date(days.day), time_of_day(days.seconds));
  return kOk;
}

// The signed fields as the digits of one number, most significant first.
int64_t rank_of(const ldxdate& date) {
  // A signed byte spans 255 at most, so all the lower fields together never outweigh a step of one
  // in a higher field, even if some are negative. Within one year, January 31 gives 1 * 256 + 31 =
  // 287 and February 1 gives 2 * 256 + 1 = 513. Year and five bytes take 56 bits, which fit.
  int64_t rank = date.year;
  for (const sb1 field : {date.month, date.day, date.hour, date.minute, date.second}) {
    rank = rank * 256 + field;
  }
  return rank;
}

}  // namespace

sword ldxcmp(const ldxdate* a, const ldxdate* b) {
  return tessel::order_of(rank_of(*a), rank_of(*b));
}

sb4 ldxctj(ldxctx*, sword year, sword month, sword day) {
  return day_number({static_cast<sb2>(year), month, static_cast<sb2>(day)});
}

// The time is given as 0 seconds and dropped again; only the date part is handed out, and only
// after the day number has passed the check.
void ldxjtc(ldxctx* context, sb4 day_number, sb2* year, sb1* month, sb1* day) {
  ldxdate date;
  if (const Error error = from_day_form({day_number, 0}, date)) return ldxerr(context, error);
  *year = date.year;
  *month = date.month;
  *day = date.day;
}

void ldxdyc(ldxctx* context, sword year, sword day_of_year, sb1* month, sb1* day) {
  // The limit depends on the year: day 366 passes in 2024 but not in 2023.
  if (day_of_year < 1 || day_of_year > days_in_year(year)) {
    return ldxerr(context, LDX_ERROR_DAY_OF_YEAR);
  }
  const CivilDate date = from_day_of_year(year, day_of_year);
  *month = static_cast<sb1>(date.month);
  *day = static_cast<sb1>(date.day);
}

// The day number is both stored and returned; the seconds are found only in `days`.
sb4 ldxdtd(ldxctx*, const ldxdate* date, ldxdays* days) {
  *days = {day_number_of(*date), seconds_of_day(time_of(*date))};
  return days->day;
}

void ldxdfd(ldxctx* context, const ldxdays* days, ldxdate* date) {
  raise_if(context, from_day_form(*days, *date));
}

// Undoes ldxite(): century 120 and year 124 give 20 * 100 + 24 = 2024.
void ldxeti(ldxctx*, const ldxedate* stored, ldxdate* date) {
  const int year = (stored->century - 100) * 100 + stored->year - 100;
  *date = make_date({year, stored->month, stored->day},
                    {stored->hour - 1, stored->minute - 1, stored->second - 1});
}

// Division truncates toward zero, so century and year both carry the sign: -4712 gives -47 and
// -12, stored as 53 and 88. The offset of 100 keeps them positive in an unsigned byte. Hour,
// minute and second are stored one higher, so midnight is 1, 1, 1.
void ldxite(ldxctx*, const ldxdate* date, ldxedate* stored) {
  const auto byte = [](int value) { return static_cast<ub1>(value); };
  *stored = {byte(100 + date->year / 100),
             byte(100 + date->year % 100),
             byte(date->month),
             byte(date->day),
             byte(date->hour + 1),
             byte(date->minute + 1),
             byte(date->second + 1)};
}

ub4 ldxdtdarr(ldxctx* context, const ldxdate* const* dates, ub4 count, ldxdays* const* days) {
  for (ub4 i = 0; i < count; ++i) ldxdtd(context, dates[i], days[i]);
  return 0;
}

// Unlike the other three array forms, this one converts with a function that can raise an error,
// so it also takes `done` for the progress.
ub4 ldxdfdarr(ldxctx* context, const ldxdays* const* days, ub4 count, ldxdate* const* dates,
              ub4* done) {
  tessel::run_with_progress(count, done, [&](ub4 i) { ldxdfd(context, days[i], dates[i]); });
  return 0;
}

ub4 ldxetiarr(ldxctx* context, const ldxedate* const* stored, ub4 count, ldxdate* const* dates) {
  for (ub4 i = 0; i < count; ++i) ldxeti(context, stored[i], dates[i]);
  return 0;
}

ub4 ldxitearr(ldxctx* context, const ldxdate* const* dates, ub4 count, ldxedate* const* stored) {
  for (ub4 i = 0; i < count; ++i) ldxite(context, dates[i], stored[i]);
  return 0;
}
