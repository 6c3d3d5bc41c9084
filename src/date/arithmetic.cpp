// Adding months, days and seconds; the last day of a month; the next weekday; months between.
#include "date/arithmetic.h"

#include <tesselcore/calendar.h>

#include <algorithm>

#include "base/array_form.h"
#include "date/context.h"
#include "locale/calendar/months_between.h"
#include "locale/shortfall.h"

namespace tessel::date {
namespace {

bool ends_its_month(const ldxdate& date) {
  return date.day == days_in_month(date.year, date.month);
}

// The day count runs through a year 0; a result in it keeps its month and day in the next year.
constexpr CivilDate leave_year_zero(CivilDate date, bool forward) {
  if (date.year != 0) return date;
  // Neither 1 nor -1 is a leap year, so 29 February has no counterpart there: it becomes 1 March
  // going forward and 28 February going back.
  if (date.month == 2 && date.day == 29) return forward ? CivilDate{1, 3, 1} : CivilDate{-1, 2, 28};
  return {forward ? 1 : -1, date.month, date.day};
}

Error add_months(ldxdate& result, const ldxdate& date, sb4 months) {
  // Months are counted from January of year 0, in 64 bits because `months` may be any sb4. January
  // 2024 less one month gives 24287, which is year 2023 with remainder 11, so December.
  const int64_t total = int64_t{12} * date.year + date.month - 1 + months;
  if (!is_in_year_range(floor_div(total, 12))) return LDX_ERROR_YEAR;
  auto year = static_cast<int>(floor_div(total, 12));
  // January of year 1 less one month gives total 11 and so year 0, which no valid date has; it
  // becomes December of -1.
  if (year == 0) year = date.year > 0 ? -1 : 1;
  const int month = static_cast<int>(floor_mod(total, 12)) + 1;
  const int length = days_in_month(year, month);
  // A month's last day goes to a last day, even a later one: 28 February 2023 plus one month is 31
  // March, while 30 January 2023 is cut to 28 February.
  const int day = ends_its_month(date) ? length : std::min<int>(date.day, length);
  // 10 September 1582 plus one month falls among the dropped days and becomes 15 October.
  result = make_date(skip_reform_gap({year, month, day}), time_of(date));
  return kOk;
}

// Offers an operation on a date to the handle's calendar: `operation(out)` says if it did the work.
template <typename Operation>
bool done_by_calendar(ldxctx& context, ldxdate& result, Operation operation) {
  if (!has_calendar(context)) return false;
  bool done = false;
  run(context, [&]() -> Error {
    const locale::ShortfallWatch watch(*context.global);
    // The operation writes to a local date, so `result` changes only when the work was done, the
    // watch reports nothing and the year is valid.
    ldxdate date;
    done = operation(&date);
    if (watch.report()) return LDX_ERROR_INTERNAL;
    if (done && !is_valid_year(date.year)) return LDX_ERROR_YEAR;
    if (done) result = date;
    return kOk;
  });
  return done;
}

}  // namespace

Error add_days_and_seconds(ldxdate& date, ldxdays interval, YearZero year_zero) {
  // The direction matters only for leaving year 0. The day part decides it, and the seconds count
  // only when that part is zero.
  const bool forward = interval.day > 0 || (interval.day == 0 && interval.seconds > 0);
  // The sum may pass either end of the day. 01:00:00 less 7200 seconds is -3600, which carries -1
  // day and leaves 82800, or 23:00:00 the day before.
  const int64_t seconds = int64_t{seconds_of_day(time_of(date))} + interval.seconds;
  const int64_t day =
      int64_t{day_number_of(date)} + interval.day + floor_div(seconds, kSecondsPerDay);
  // This test comes before the narrowing to int32_t and before `date` is written, so a failure
  // changes nothing.
  if (day < kFirstDayNumber || day > kLastDayNumber) return LDX_ERROR_YEAR;
  const CivilDate counted = civil_date(static_cast<int32_t>(day));
  date = make_date(year_zero == YearZero::kSkipped ? leave_year_zero(counted, forward) : counted,
                   time_of_day(static_cast<int32_t>(floor_mod(seconds, kSecondsPerDay))));
  return kOk;
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

boolean ldxadm(ldxctx* context, ldxdate* result, const ldxdate* date, sb4 months) {
  const bool done = done_by_calendar(*context, *result, [&](ldxdate* out) {
    return lxeadm(context->handle, out, date, months, context->global);
  });
  if (!done) raise_if(context, add_months(*result, *date, months));
  return done;
}

void ldxads(ldxctx* context, ldxdate* result, const ldxdate* date, const ldxdays* interval) {
  *result = *date;
  // The sum is made in place on the copy, so `result` holds the unchanged date if the interval
  // leads out of range.
  raise_if(context, add_days_and_seconds(*result, *interval));
}

boolean ldxldd(ldxctx* context, ldxdate* result, const ldxdate* date) {
  const bool done = done_by_calendar(*context, *result, [&](ldxdate* out) {
    return lxeldd(context->handle, out, date, context->global);
  });
  if (!done) {
    *result = *date;
    // Only the day is replaced; the time of day copied above stays.
    result->day = static_cast<sb1>(days_in_month(date->year, date->month));
  }
  return done;
}

void ldxnxd(ldxctx* context, ldxdate* result, const ldxdate* date, sb1 weekday) {
  const sb4 today = day_number_of(*date);
  int days = weekday - ldxdow(context, today);
  // The date's own weekday means a full week later: a difference of 0 becomes 7, and -2 becomes 5.
  if (days <= 0) days += 7;
  if (today + days < kFirstDayNumber) return ldxerr(context, LDX_ERROR_DAY_NUMBER);
  const ldxdays interval = {days, 0};
  ldxads(context, result, date, &interval);
}

size_t ldxsbmwork(ldxctx* context, ub1* number, const ldxdate* to, const ldxdate* from,
                  boolean length_prefixed) {
  // The first byte is left free for the length, which is known only at the end.
  lnxnum* value = length_prefixed ? number + 1 : number;
  size_t length = 0;
  ub1 done = 0;
  if (has_calendar(*context)) {
    run(*context, [&]() -> Error {
      const locale::ShortfallWatch watch(*context->global);
      length = lxesbm(context->handle, value, to, from, &done, context->global);
      return watch.report() ? Error{LDX_ERROR_INTERNAL} : kOk;
    });
  }
  // `done` is still 0 without a calendar, and also when lxesbm() leaves it so.
  if (!done) {
    length = calendar::months_between(*to, *from, 12, ends_its_month(*to) && ends_its_month(*from),
                                      value);
  }
  if (length_prefixed) number[0] = static_cast<ub1>(length);
  return length;
}

size_t ldxsbm(ldxctx* context, ub1* number, const ldxdate* to, const ldxdate* from) {
  return ldxsbmwork(context, number, to, from, 0);
}

void ldxsbml(ldxctx* context, ub1* number, const ldxdate* to, const ldxdate* from) {
  ldxsbmwork(context, number, to, from, 1);
}

ub4 ldxadmarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count,
              const sb4* months, ub4 flags, ub4* done) {
  // Only the months go through Column; results and dates are indexed directly, one for each row.
  const Column amount(months, flags & LDX_ARRAY_ONE_OPERAND);
  run_with_progress(count, done, [&](ub4 i) { ldxadm(context, results[i], dates[i], amount[i]); });
  return 0;
}

ub4 ldxadsarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count,
              const ldxdays* const* intervals, ub4 flags, ub4* done) {
  const Column amount(intervals, flags & LDX_ARRAY_ONE_OPERAND);
  run_with_progress(count, done, [&](ub4 i) { ldxads(context, results[i], dates[i], amount[i]); });
  return 0;
}

ub4 ldxlddarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count) {
  for (ub4 i = 0; i < count; ++i) ldxldd(context, results[i], dates[i]);
  return 0;
}

ub4 ldxnxdarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count,
              const sb1* weekdays, ub4 flags, ub4* done) {
  const Column wanted(weekdays, flags & LDX_ARRAY_ONE_OPERAND);
  run_with_progress(count, done, [&](ub4 i) { ldxnxd(context, results[i], dates[i], wanted[i]); });
  return 0;
}

ub4 ldxsbmarr(ldxctx* context, ub1* const* numbers, size_t* lengths, ub4 count,
              const ldxdate* const* to, const ldxdate* const* from, ub4 flags) {
  const Column start(from, flags & LDX_ARRAY_ONE_OPERAND);
  // These numbers have no length byte in front, so the caller gets each length here.
  for (ub4 i = 0; i < count; ++i) lengths[i] = ldxsbm(context, numbers[i], to[i], start[i]);
  return 0;
}
