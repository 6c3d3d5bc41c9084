// Intervals as NUMBERs of a unit, and their products and quotients.
#include "datetime/array_form.h"
#include "datetime/interval.h"
#include "datetime/numbers.h"

namespace tessel::datetime {
namespace {

using number::View;

// The smaller fields are divided up to the unit, each step rounded as a NUMBER; the larger ones
// come down to it exactly.
Number count_of(const LdiInter& value, int unit) {
  // Works upwards from the smallest field: 1 day 12:00:00 in days starts as 0 seconds, becomes 0
  // minutes, then 12 hours, then 12 / 24 + 1 = 1.5. The nanoseconds join the seconds at the start
  // and pass through the same divisions.
  const int last = last_unit_of_family(value.type);
  Number count = last == LDI_SECOND
                     ? seconds_with_fraction(held_field(value, last), held_nanoseconds(value))
                     : Number(held_field(value, last));
  for (int larger = last - 1; larger >= unit; --larger) {
    count = count / Number(kUnits[larger].per_unit) + Number(held_field(value, larger));
  }
  // Fields above the target are summed as integers: in minutes, 1 day 2 hours gives (0 + 1) * 24 =
  // 24, then (24 + 2) * 60 = 1560. Adding them at the end keeps them out of the rounded divisions.
  int64_t whole = 0;
  for (int larger = first_unit_of_family(value.type); larger < unit; ++larger) {
    whole = (whole + held_field(value, larger)) * kUnits[larger].per_unit;
  }
  return count + Number(whole);
}

// Takes the integer part out of `rest`, which is known to be small.
int64_t take_whole(Number& rest) {
  const int64_t whole = integer_part<sb4>(rest).value_or(0);
  rest = rest - Number(whole);
  return whole;
}

// Half away from zero.
int64_t nearest_integer(Number value) {
  return integer_part<sb4>(Number::from(lnxrou, value, 0)).value_or(0);
}

// The fraction of each unit passes down into the next.
Status interval_of_count(View count, int unit, LdiInter& out) {
  // A count beyond 32 bits is refused first, which keeps `total` far from overflow: 2147483647
  // days are about 1.9 * 10^14 seconds.
  if (!integer_part<sb4>(count)) return LDI_ERROR_LEADING_PRECISION;
  Number rest(count);
  int64_t total = take_whole(rest);
  // For 1.5 years, `total` starts as 1 and `rest` as 0.5; the step turns them into 1 * 12 + 6 = 18
  // and 0. The loop leaves `unit` at the smallest unit of its family, so `total` is then in months
  // or seconds.
  for (const int last = last_unit_of_family(unit); unit < last; ++unit) {
    rest = rest * Number(kUnits[unit].per_unit);
    total = total * kUnits[unit].per_unit + take_whole(rest);
  }
  // What remains is rounded once, here, to whole months or nanoseconds. It can come to a full
  // unit, which the sums below carry upwards.
  const int64_t smallest = nearest_integer(rest * Number(kUnits[unit].per_unit));
  int64_t leading;
  if (unit == LDI_MONTH) {
    leading = (total + smallest) / 12;
    out = interval_of_months(total + smallest);
  } else {
    leading = Duration{total, smallest}.normalized().seconds / date::kSecondsPerDay;
    out = interval_of({total, smallest});
  }
  // The range is tested again because of that carry: 2147483647 years and almost 12 months round
  // to 2147483648 years. `out` has been written by then, even if the result is an error.
  return leading == static_cast<sb4>(leading) ? 0 : LDI_ERROR_LEADING_PRECISION;
}

Status set_months(std::optional<int64_t> months, LdiInter& out) {
  // An empty `months` is a result that did not fit, so LdiInterDivide() can pass on what
  // integer_part() gives it. On an error `out` is left alone.
  if (!months || !fits_digits(*months / 12, LDI_MAX_PRECISION)) return LDI_ERROR_LEADING_PRECISION;
  out = interval_of_months(*months);
  return 0;
}

Status multiply_years_and_months(const LdiInter& value, View factor, LdiInter& out) {
  // The fraction of a year moves into the months before these are cut to an integer. 1 year 1
  // month times 1.5 gives 1.5 years, so 1 year, and 1.5 + 0.5 * 12 = 7.5 months, so 7; scale()
  // would round instead.
  const Number product = Number(value.years) * factor;
  const std::optional<sb4> years = integer_part<sb4>(product);
  if (!years) return LDI_ERROR_LEADING_PRECISION;
  const std::optional<sb4> months =
      integer_part<sb4>(Number(value.months) * factor + (product - Number(*years)) * Number(12));
  if (!months) return LDI_ERROR_LEADING_PRECISION;
  return set_months(int64_t{*years} * 12 + *months, out);
}

// `operation` multiplies or divides a count. Whole days are scaled apart from the rest of a DAY TO
// SECOND, so that the nanoseconds lose no digits to them.
template <typename Operation>
Status scale(LdiInter value, Operation operation, LdiInter& out) {
  if (value.type != LDI_DAY_TO_SECOND) {
    // The result is made in months or days and then converted to the type of `value`. The digits
    // are counted after that, because the same length can need more of them in a smaller leading
    // unit.
    const int unit = is_year_month(value.type) ? LDI_MONTH : LDI_DAY;
    Status status = interval_of_count(operation(count_of(value, unit)), unit, out);
    if (status == 0) status = LdiInterInterConvert(&out, &out, value.type);
    if (status != 0) return status;
    return leading_field_fits(out, LDI_MAX_PRECISION) ? 0 : LDI_ERROR_LEADING_PRECISION;
  }
  const Number days(value.days);
  // `value` is a copy, so the caller's interval keeps its days. 1 day 12:00:00 times 0.5 becomes
  // 43200 * 0.5 = 21600 seconds and 0.5 days: 6 hours and 12 hours, added up to 18.
  value.days = 0;
  LdiInter of_seconds;
  LdiInter of_days;
  Status status = interval_of_count(operation(count_of(value, LDI_SECOND)), LDI_SECOND, of_seconds);
  if (status == 0) status = interval_of_count(operation(days), LDI_DAY, of_days);
  return status != 0 ? status : LdiInterInterAdd(&of_seconds, &of_days, &out);
}

template <typename Operation>
Status scale_array(Operation operation, const LdiInter* const* values, const ub1* const* numbers,
                   const ub4* lengths, ub4 count, StatusArray report, ub4 flags,
                   LdiInter* const* outs) {
  const auto value = column(values, flags, LDI_APPLY_ONE_VALUE);
  // A number and its length go by the same flag, so they stay paired.
  const auto number = column(numbers, flags, LDI_APPLY_ONE_AMOUNT);
  const auto length = column(lengths, flags, LDI_APPLY_ONE_AMOUNT);
  return run_array_of_pairs(report, count, flags, [&](ub4 i) {
    return operation(value[i], number[i], length[i], outs[i]);
  });
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiInterMultiply(const LdiInter* value, const ub1* number, ub4 length, LdiInter* out) {
  const View factor(number, length);
  if (value->type == LDI_YEAR_TO_MONTH) return multiply_years_and_months(*value, factor, *out);
  const auto multiply = [&](View count) { return count * factor; };
  return scale(*value, multiply, *out);
}

ub4 LdiInterDivide(const LdiInter* value, const ub1* number, ub4 length, LdiInter* out) {
  const View divisor(number, length);
  // Both paths below divide without a test of their own.
  if (divisor.is_zero()) return LDI_ERROR_DIVISION_BY_ZERO;
  const auto divide = [&](View count) { return count / divisor; };
  if (value->type != LDI_YEAR_TO_MONTH) return scale(*value, divide, *out);
  // The fraction of a month is dropped: 1 year 1 month divided by 2 is 13 / 2 = 6.5, so 6 months.
  // The types that go through scale() are rounded to the nearest.
  return set_months(integer_part<int64_t>(divide(Number(months_of(*value)))), *out);
}

ub4 LdiInterMultiplyarr(const LdiInter* const* values, const ub1* const* numbers,
                        const ub4* lengths, ub4 count, LdiArrStatus* statuses, ub4 statuses_size,
                        ub4* failed, ub4 flags, LdiInter* const* outs) {
  return scale_array(LdiInterMultiply, values, numbers, lengths, count,
                     {statuses, statuses_size, failed}, flags, outs);
}

ub4 LdiInterDividearr(const LdiInter* const* values, const ub1* const* numbers, const ub4* lengths,
                      ub4 count, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                      LdiInter* const* outs) {
  return scale_array(LdiInterDivide, values, numbers, lengths, count,
                     {statuses, statuses_size, failed}, flags, outs);
}

ub4 LdiInterToNumber(const LdiInter* value, ub1* number, ub4* length, ub4 unit) {
  // A type of the right family that is not a single unit passes this test, but yields the NUMBER
  // 0.
  if (!is_interval_type(unit) || !same_family(value->type, unit)) return LDI_ERROR_FIELD_NOT_FOUND;
  write_number(is_unit(unit) ? count_of(*value, static_cast<int>(unit)) : Number(), number, length);
  return 0;
}

ub4 LdiInterToNumberarr(const LdiInter* const* values, ub4 count, ub1* const* numbers, ub4* lengths,
                        const ub4* units, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                        ub4 flags) {
  const auto unit = column(units, flags, LDI_INTERVAL_ONE_UNIT);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    // Without `lengths`, each number begins with its length byte.
    return LdiInterToNumber(values[i], numbers[i], lengths != nullptr ? &lengths[i] : nullptr,
                            unit[i]);
  });
}

ub4 LdiInterFromNumber(const ub1* number, ub4 length, LdiInter* out, ub4 unit) {
  if (!is_unit(unit)) return LDI_ERROR_FIELD_NOT_FOUND;
  return interval_of_count({number, length}, static_cast<int>(unit), *out);
}

ub4 LdiInterFromNumberarr(const ub1* const* numbers, const ub4* lengths, ub4 count,
                          LdiInter* const* outs, const ub4* units, LdiArrStatus* statuses,
                          ub4 statuses_size, ub4* failed, ub4 flags) {
  const auto unit = column(units, flags, LDI_INTERVAL_ONE_UNIT);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiInterFromNumber(numbers[i], lengths[i], outs[i], unit[i]);
  });
}

ub4 LdiInterExtract(const LdiInter* value, LdiInterField field, ub1* number, ub4* length) {
  if (!is_unit(field) || !same_family(value->type, field)) return LDI_ERROR_FIELD_NOT_FOUND;
  // The field is taken as it stands: the hour of 1 day 2 hours is 2, where LdiInterToNumber()
  // counts 26 hours.
  const sb4 whole = value->*kUnits[field].field;
  write_number(
      field == LDI_SECOND ? seconds_with_fraction(whole, value->nanoseconds) : Number(whole),
      number, length);
  return 0;
}

ub4 LdiInterExtractarr(const LdiInter* const* values, ub4 count, const LdiInterField* fields,
                       ub1* const* numbers, ub4* lengths, LdiArrStatus* statuses, ub4 statuses_size,
                       ub4* failed, ub4 flags) {
  const auto field = column(fields, flags, LDI_INTERVAL_ONE_FIELD);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    // Unlike LdiInterToNumberarr(), this form requires `lengths`.
    return LdiInterExtract(values[i], field[i], numbers[i], &lengths[i]);
  });
}
