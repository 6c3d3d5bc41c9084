// Truncating and rounding a date to the unit of a format element. Rounding moves a date that is
// past the middle of its unit into the next one and then truncates.
#include "date/rounding.h"

#include "base/array_form.h"
#include "date/context.h"
#include "date/format/scanner.h"

namespace tessel::date {
namespace {

// The year check here catches a year that rounding has pushed out of the valid range.
Error set_midnight(ldxdate& date, CivilDate day) {
  if (!is_in_year_range(day.year)) return LDX_ERROR_YEAR;
  date = make_date(day);
  return kOk;
}

// weekday() counts from 1 at `first_day`, so the step back is 0 on that day itself. A Wednesday in
// a week from Monday gives 1 - 3 = -2 days.
Error set_start_of_week(ldxdate& date, CivilDate day, int first_day, YearZero year_zero) {
  date = make_date(day);
  return add_days_and_seconds(date, {1 - weekday(day_number(day), first_day), 0}, year_zero);
}

// Years 1901 to 2000 are century 20, so 1987 gives (20 - 1) * 100 + 1 = 1901. Below 0 the number
// times 100 is the earliest year: -150 in century -2 gives -200.
constexpr int first_year_of_century(int year) {
  if (year == 0) return 1;  // it is in no century, and next to the first
  return year > 0 ? (century(year) - 1) * 100 + 1 : century(year) * 100;
}

// The first of the run of `length` numbers, counted from 1, in which `number` lies.
constexpr int start_of_run(int number, int length) { return number - (number - 1) % length; }

Error truncate(ldxdate& date, UnitRules rules) {
  const auto [unit, first_day_of_week, year_zero] = rules;
  const CivilDate day = civil_date_of(date);
  switch (unit) {
    case Unit::kCentury: return set_midnight(date, {first_year_of_century(day.year), 1, 1});
    case Unit::kYear: return set_midnight(date, {day.year, 1, 1});
    // 4 January lies in ISO week 1 by definition, so the Monday of its week starts the ISO year,
    // even if that Monday falls in December.
    case Unit::kIsoYear: return set_start_of_week(date, {iso_year(day), 1, 4}, kMonday, year_zero);
    case Unit::kQuarter: return set_midnight(date, {day.year, start_of_run(day.month, 3), 1});
    case Unit::kMonth: return set_midnight(date, {day.year, day.month, 1});
    case Unit::kIsoWeek: return set_start_of_week(date, day, kMonday, year_zero);
    case Unit::kWeekOfYear:
      return set_midnight(date, from_day_of_year(day.year, start_of_run(day_of_year(day), 7)));
    case Unit::kWeekOfMonth:
      return set_midnight(date, {day.year, day.month, start_of_run(day.day, 7)});
    case Unit::kWeek: return set_start_of_week(date, day, first_day_of_week, year_zero);
    case Unit::kDay: return set_midnight(date, day);
    case Unit::kHour: date.minute = 0; [[fallthrough]];
    case Unit::kMinute: date.second = 0; return kOk;
    case Unit::kNone: break;
  }
  return LDX_ERROR_UNIT;
}

// The year may leave the valid range here: truncation decides whether the result does.
void advance_years(ldxdate& date, int years, YearZero year_zero) {
  date.year = static_cast<sb2>(date.year + years);
  // Truncation needs just the right century or year, so a step over 0 is left alone and only a
  // landing on 0 moves: -50 + 50 gives 1, -20 + 50 gives 30, and both truncate to year 1.
  if (date.year == 0 && year_zero == YearZero::kSkipped) date.year = 1;
}

void advance_months(ldxdate& date, int months, YearZero year_zero) {
  date.month = static_cast<sb1>(date.month + months);
  if (date.month <= 12) return;
  // January is right for both steps that callers take: one month on from December, or three from
  // November or December. The day may not exist in the new month, but truncation sets it to 1.
  date.month = 1;
  advance_years(date, 1, year_zero);
}

// Half a week on, but not out of the year or the month whose weeks are counted from its first day.
Error advance_half_week(ldxdate& date, Unit unit, YearZero year_zero) {
  const ldxdate start = date;
  if (const Error error = add_days_and_seconds(date, {3, kSecondsPerDay / 2}, year_zero)) {
    return error;
  }
  if (unit == Unit::kWeekOfYear && date.year != start.year) {
    // A step of three and a half days leaves the year only from December, so start.month is 12.
    // The date stays in the short last week, which starts at day 365.
    date = make_date({start.year, start.month, 31});
  }
  // The 29th starts a month's fifth week. A February of 28 days has none, so there the date stays
  // in March and truncates to 1 March.
  if (unit == Unit::kWeekOfMonth && date.month != start.month &&
      days_in_month(start.year, start.month) >= 29) {
    date = make_date({start.year, start.month, 29});
  }
  return kOk;
}

Error advance_half_unit(ldxdate& date, Unit unit, YearZero year_zero) {
  const int in_quarter = (date.month - 1) % 3;
  switch (unit) {
    // 1950 becomes 2000 and still truncates to 1901, while 1951 becomes 2001 and starts the next
    // century.
    case Unit::kCentury: advance_years(date, 50, year_zero); break;
    case Unit::kYear:
    case Unit::kIsoYear:
      if (date.month >= 7) advance_years(date, 1, year_zero);
      break;
    case Unit::kQuarter:
      // The middle is the 16th of the second month: 16 August moves to November and truncates to 1
      // October, while 15 August gives 1 July.
      if (in_quarter == 2 || (in_quarter == 1 && date.day >= 16))
        advance_months(date, 3, year_zero);
      break;
    case Unit::kMonth:
      if (date.day >= 16) advance_months(date, 1, year_zero);
      break;
    case Unit::kIsoWeek:
    case Unit::kWeekOfYear:
    case Unit::kWeekOfMonth:
    case Unit::kWeek: return advance_half_week(date, unit, year_zero);
    case Unit::kDay: return add_days_and_seconds(date, {0, kSecondsPerDay / 2}, year_zero);
    case Unit::kHour: return add_days_and_seconds(date, {0, 30 * 60}, year_zero);
    case Unit::kMinute: return add_days_and_seconds(date, {0, 30}, year_zero);
    case Unit::kNone: break;
  }
  return kOk;
}

// `date` is a copy, so `result` may be the caller's own date, and it is written only on success.
// The low byte of `code` picks the unit.
void move_to_unit(ldxctx& context, ldxdate& result, ldxdate date, ub4 code, bool round) {
  const Unit unit = unit_of(code & 0xFF);
  int first_day = kSunday;
  if (unit == Unit::kWeek) first_day = territory_first_day(context);
  const Error error = move_to_start(date, {unit, first_day, YearZero::kSkipped}, round);
  if (error == kOk) result = date;
  raise_if(&context, error);
}

// The era elements are accepted here, although no date can be rounded to them.
Error find_unit(ldxctx& context, ByteSpan text, ub4& code) {
  ldxfmt items[254];
  ldxexpansion expansion;
  expansion.active = 0;
  ModelScanner scanner(context, text, items, expansion);
  if (const Error error = scanner.next(code)) return error;
  const bool is_era = code == LDX_ELEMENT_E || code == LDX_ELEMENT_EE;
  if (unit_of(code) == Unit::kNone && !is_era) return LDX_ERROR_UNIT;
  ub4 next_code;
  if (const Error error = scanner.next(next_code)) return error;
  return next_code == LDX_ELEMENT_END ? kOk : LDX_ERROR_SEVERAL_UNITS;
}

}  // namespace

Error move_to_start(ldxdate& date, UnitRules rules, bool round) {
  // Half a day turns 14:00 on 15 June into 02:00 on 16 June, which truncates to 16 June; 11:59:59
  // stays on the 15th.
  const Error error = round ? advance_half_unit(date, rules.unit, rules.year_zero) : kOk;
  return error == kOk ? truncate(date, rules) : error;
}

}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

void ldxtrn(ldxctx* context, ldxdate* result, const ldxdate* date, ub4 unit) {
  move_to_unit(*context, *result, *date, unit, false);
}

void ldxrnd(ldxctx* context, ldxdate* result, const ldxdate* date, ub4 unit) {
  move_to_unit(*context, *result, *date, unit, true);
}

ub4 ldxgpc(ldxctx* context, const char* text, size_t length) {
  ub4 code = 0;
  run_with_handle(*context, [&] { return find_unit(*context, byte_span(text, length), code); });
  return code;
}

ub4 ldxgpcarr(ldxctx* context, const char* const* texts, const size_t* lengths, ub4 count,
              ub4* units, ub4* done) {
  run_with_progress(count, done, [&](ub4 i) { units[i] = ldxgpc(context, texts[i], lengths[i]); });
  return 0;
}
