// Intervals: construction, rounding, conversion between types, comparison and sums.
#include "datetime/interval.h"

#include <algorithm>
#include <cstdlib>

#include "base/integers.h"
#include "datetime/array_form.h"

namespace tessel::datetime {
namespace {

// What a day-second field may reach when larger ones are folded into it.
constexpr int64_t kFoldingLimit = 1'000'000'000;

// Walks only the family of the type, because years and months share their storage with days and
// hours. Held fields are written back unchanged, the others become 0.
void clear_fields_not_held(LdiInter& value) {
  for (int unit = first_unit_of_family(value.type); unit <= last_unit_of_family(value.type);
       ++unit) {
    value.*kUnits[unit].field = static_cast<sb4>(held_field(value, unit));
  }
  if (!is_year_month(value.type)) value.nanoseconds = static_cast<sb4>(held_nanoseconds(value));
}

// Moves the units from `from` down into the smaller unit `to`.
Status fold(LdiInter& value, int from, int to) {
  // The limit is tested after every unit, which keeps each narrowed sum within 32 bits. Units
  // already passed keep their old contents, so the caller must clear them afterwards.
  const int64_t limit = to == LDI_MONTH ? INT32_MAX : kFoldingLimit;
  for (int unit = from; unit < to; ++unit) {
    sb4& smaller = value.*kUnits[unit + 1].field;
    // From days to minutes, 1 day 2 hours first becomes 26 hours, then 1560 minutes plus those
    // already there.
    const int64_t sum = smaller + int64_t{value.*kUnits[unit].field} * kUnits[unit].per_unit;
    if (std::abs(sum) > limit) return LDI_ERROR_LEADING_PRECISION;
    smaller = static_cast<sb4>(sum);
  }
  return 0;
}

// Spreads the unit `from` up over the larger ones as far as `to`.
void spread(LdiInter& value, int from, int to) {
  for (int unit = from; unit > to; --unit) {
    const Unit& larger = kUnits[unit - 1];
    // Overwrites the larger field, which must be empty beforehand, and reads the smaller one
    // before it is reduced. Division towards zero keeps one sign: -90 minutes become -1 hour and
    // -30 minutes.
    value.*larger.field = value.*kUnits[unit].field / larger.per_unit;
    value.*kUnits[unit].field %= larger.per_unit;
  }
}

// The leading field takes the carry without wrapping.
void carry_second(LdiInter& value, int sign) {
  // The type must hold seconds, or the loop would start below its units and could miss the leading
  // one that ends it. LdiInterRoundFS makes sure of this.
  for (int unit = LDI_SECOND;; --unit) {
    sb4& field = value.*kUnits[unit].field;
    const int64_t sum = int64_t{field} + sign;
    const int per_larger = kUnits[unit - 1].per_unit;
    // In DAY TO SECOND, 1 23:59:59 carries through to 2 00:00:00. In MINUTE TO SECOND, 59:59
    // becomes 60:00, since no larger field is there to take the minute.
    if (unit == leading_unit(value.type) || std::abs(sum) < per_larger) {
      field = static_cast<sb4>(std::clamp<int64_t>(sum, INT32_MIN, INT32_MAX));
      return;
    }
    field = static_cast<sb4>(sum - sign * per_larger);
  }
}

// Parts of opposite sign are evened out: 2 seconds plus -500,000,000 nanoseconds become 1 second
// and 500,000,000.
Duration sum_of(Duration first, Duration second) {
  return Duration{first.seconds + second.seconds, first.nanoseconds + second.nanoseconds}
      .normalized();
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiInterConstruct(LdiInter* out, sb4 years, sb4 months, sb4 days, sb4 hours, sb4 minutes,
                      sb4 seconds, sb4 nanoseconds, ub1, ub1, LdiInterType type) {
  // Only one branch may write, as the two families overlap in storage. For a year-month type the
  // remaining fields of `out` keep what they had.
  if (is_year_month(type)) {
    out->years = years;
    out->months = months;
  } else {
    *out = {{days}, {hours}, minutes, seconds, nanoseconds};
  }
  out->type = type;
  out->region = 0;
  // Needs the type set above. Minutes passed for a DAY TO HOUR interval end as 0, without an
  // error.
  clear_fields_not_held(*out);
  return 0;
}

ub4 LdiInterRoundFS(const LdiInter* value, LdiInter* out, ub1 precision) {
  *out = *value;
  // Also returns when the type has no seconds, which carry_second depends on.
  if (held_nanoseconds(*out) == 0 || precision >= LDI_MAX_PRECISION) return 0;
  const int sign = out->nanoseconds < 0 ? -1 : 1;
  const int64_t unit = fraction_unit(precision);
  // Rounds halves away from zero by adding half a unit with the sign of the value. At precision 0,
  // -1.5 seconds reach a full -1,000,000,000 nanoseconds, so the fraction becomes 0 and the
  // seconds -2.
  int64_t raised = out->nanoseconds + sign * unit / 2;
  if (std::abs(raised) >= kNanosecondsPerSecond) {
    raised -= sign * kNanosecondsPerSecond;
    carry_second(*out, sign);
  }
  out->nanoseconds = static_cast<sb4>(raised - raised % unit);
  return 0;
}

ub4 LdiInterCopy(const LdiInter* value, LdiInter* out, ub1 leading, ub1 precision) {
  // Rounding comes first because its carry can lengthen the leading field: 99.6 seconds at
  // precision 0 become 100, which no longer fits two digits. `out` is filled even when the error
  // is returned.
  LdiInterRoundFS(value, out, precision);
  return leading_field_fits(*out, leading) ? 0 : LDI_ERROR_LEADING_PRECISION;
}

ub4 LdiInterInterConvert(const LdiInter* value, LdiInter* out, LdiInterType type) {
  const LdiInterType source_type = value->type;
  *out = *value;
  if (source_type == type) return 0;
  // Runs while `out` still has the source type, so that stray contents of fields it does not hold
  // cannot enter the result.
  clear_fields_not_held(*out);
  out->type = type;
  if (!same_family(source_type, type)) return LDI_ERROR_MISMATCH;
  // At most one of fold and spread does anything, depending on which leading unit is larger. 30
  // hours 15 minutes to DAY TO HOUR spread into 1 day 6 hours.
  if (const Status status = fold(*out, leading_unit(source_type), leading_unit(type)))
    return status;
  spread(*out, leading_unit(source_type), leading_unit(type));
  // Now by the new type: removes the larger units that fold has left behind, and cuts smaller
  // ones, such as the 15 minutes above, without rounding.
  clear_fields_not_held(*out);
  return 0;
}

ub4 LdiInterComparable(const LdiInter* first, const LdiInter* second) {
  return same_family(first->type, second->type) ? 0 : LDI_ERROR_MISMATCH;
}

ub4 LdiInterCompare(const LdiInter* first, const LdiInter* second, sb4* order) {
  *order = 0;
  if (const Status status = LdiInterComparable(first, second)) return status;
  // Compared as a count of months, so 1 year equals 12 months.
  if (is_year_month(first->type)) {
    *order = order_of(months_of(*first), months_of(*second));
    return 0;
  }
  // Seconds can decide first only in normal form. 2 seconds less 500,000,000 nanoseconds would
  // otherwise rank above 1 second plus 600,000,000, though it is 1.5 against 1.6.
  const Duration a = duration_of(*first).normalized();
  const Duration b = duration_of(*second).normalized();
  *order = a.seconds != b.seconds ? order_of(a.seconds, b.seconds)
                                  : order_of(a.nanoseconds, b.nanoseconds);
  return 0;
}

ub4 LdiInterComparearr(const LdiInter* const* firsts, const LdiInter* const* seconds, ub4 count,
                       sb4* orders, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                       ub4 flags) {
  const auto second = column(seconds, flags, LDI_ARRAY_ONE_SECOND_OPERAND);
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiInterCompare(firsts[i], second[i], &orders[i]); });
}

ub4 LdiIIntMult(const LdiInter* value, sb4 factor, LdiInter* out) {
  const auto scale = [&](sb4& field) {
    // Unsigned arithmetic makes an overflow wrap instead of being undefined. Fields are scaled one
    // by one with no carry, so 40 minutes times 3 stay 120 minutes.
    field = static_cast<sb4>(static_cast<ub4>(field) * static_cast<ub4>(factor));
  };
  *out = *value;
  scale(out->days);  // or years and months
  scale(out->hours);
  if (is_year_month(out->type)) return 0;
  scale(out->minutes);
  scale(out->seconds);
  scale(out->nanoseconds);
  return 0;
}

ub4 LdiInterInterAdd(const LdiInter* first, const LdiInter* second, LdiInter* out) {
  if (const Status status = LdiInterComparable(first, second)) return status;
  int64_t leading;
  if (is_year_month(first->type)) {
    const int64_t months = months_of(*first) + months_of(*second);
    // Kept in 64 bits, so the final check still sees a leading field too large for the 32-bit one
    // in `out`. The result is always YEAR TO MONTH or DAY TO SECOND, whatever the operand types: 1
    // year 8 months plus 7 months is 27 months, or 2 years 3 months.
    leading = months / 12;
    *out = interval_of_months(months);
  } else {
    const Duration sum = sum_of(duration_of(*first), duration_of(*second));
    leading = sum.seconds / date::kSecondsPerDay;
    *out = interval_of(sum);
  }
  return fits_digits(leading, LDI_MAX_PRECISION) ? 0 : LDI_ERROR_LEADING_PRECISION;
}

ub4 LdiInterInterSubtract(const LdiInter* first, const LdiInter* second, LdiInter* out) {
  // Works on a negated copy, so the caller's second operand is unchanged. The copy keeps its type
  // for the family check in LdiInterInterAdd.
  const LdiInter opposite = negated(*second);
  return LdiInterInterAdd(first, &opposite, out);
}

ub4 LdiInterInterAddarr(const LdiInter* const* firsts, const LdiInter* const* seconds, ub4 count,
                        LdiArrStatus* statuses, LdiInter* const* outs, ub4 statuses_size,
                        ub4* failed, ub4 flags) {
  const auto second = column(seconds, flags, LDI_ARRAY_ONE_SECOND_OPERAND);
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiInterInterAdd(firsts[i], second[i], outs[i]); });
}

// `outs` comes last here, but between `statuses` and `statuses_size` in LdiInterInterAddarr.
ub4 LdiInterInterSubtractarr(const LdiInter* const* firsts, const LdiInter* const* seconds,
                             ub4 count, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                             ub4 flags, LdiInter* const* outs) {
  const auto second = column(seconds, flags, LDI_ARRAY_ONE_SECOND_OPERAND);
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiInterInterSubtract(firsts[i], second[i], outs[i]); });
}
