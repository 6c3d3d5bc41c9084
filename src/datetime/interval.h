// The fields of an interval by unit, and an interval as a count of months or of seconds.
#pragma once

#include <tesselcore/calendar.h>
#include <tesselcore/interval.h>

#include <bit>

#include "datetime/fields.h"

namespace tessel::datetime {

// Units are named by the types of one field, LDI_YEAR to LDI_SECOND, from large to small.
struct Unit {
  sb4 LdiInter::*field;
  unsigned bit;      // LDI_HOLDS_
  int32_t per_unit;  // how many of the next smaller unit make one; the last is nanoseconds
  ub4 fault;         // LDX_FAULT_
};

inline constexpr Unit kUnits[] = {
    {},
    {&LdiInter::years, LDI_HOLDS_YEARS, 12, LDX_FAULT_YEAR},
    {&LdiInter::months, LDI_HOLDS_MONTHS, 1, LDX_FAULT_MONTH},
    {&LdiInter::days, LDI_HOLDS_DAYS, 24, LDX_FAULT_DAY},
    {&LdiInter::hours, LDI_HOLDS_HOURS, 60, LDX_FAULT_HOUR},
    {&LdiInter::minutes, LDI_HOLDS_MINUTES, 60, LDX_FAULT_MINUTE},
    {&LdiInter::seconds, LDI_HOLDS_SECONDS, kNanosecondsPerSecond, LDX_FAULT_SECOND}};

constexpr bool is_unit(int64_t code) { return code >= LDI_YEAR && code <= LDI_SECOND; }

// The units of a type's family, and those that the type holds. An unknown type holds no unit: its
// last comes before its leading one.
inline int first_unit_of_family(ub4 type) { return is_year_month(type) ? LDI_YEAR : LDI_DAY; }
inline int last_unit_of_family(ub4 type) { return is_year_month(type) ? LDI_MONTH : LDI_SECOND; }
inline int leading_unit(ub4 type) {
  return LDI_SECOND + 1 - static_cast<int>(std::bit_width(fields_of(type) | 1));
}
inline int last_unit(ub4 type) { return LDI_SECOND - std::countr_zero(fields_of(type) | 0x40); }

inline bool same_family(ub4 a, ub4 b) { return is_year_month(a) == is_year_month(b); }

// A field that the type does not hold counts as 0.
inline int64_t held_field(const LdiInter& value, int unit) {
  return holds(value.type, kUnits[unit].bit) ? value.*kUnits[unit].field : 0;
}

inline int64_t held_nanoseconds(const LdiInter& value) {
  return holds(value.type, LDI_HOLDS_SECONDS) ? value.nanoseconds : 0;
}

inline constexpr int kGregorianMonths = 12;

// In the calendar of the handle, or without one in the Gregorian.
inline int months_in_year(const lxhnd* handle) {
  return handle != nullptr ? lxetbn[handle->calendar]->month_count : kGregorianMonths;
}

inline int64_t months_of(const LdiInter& value, int months_in_year = kGregorianMonths) {
  return held_field(value, LDI_YEAR) * months_in_year + held_field(value, LDI_MONTH);
}

inline Duration duration_of(const LdiInter& value) {
  const int64_t hours = held_field(value, LDI_DAY) * 24 + held_field(value, LDI_HOUR);
  return {(hours * 60 + held_field(value, LDI_MINUTE)) * 60 + held_field(value, LDI_SECOND),
          held_nanoseconds(value)};
}

// YEAR TO MONTH and DAY TO SECOND in normal form. The leading field must fit.
inline LdiInter interval_of_months(int64_t months) {
  LdiInter value{};
  value.years = static_cast<sb4>(months / kGregorianMonths);
  value.months = static_cast<sb4>(months % kGregorianMonths);
  value.type = LDI_YEAR_TO_MONTH;
  return value;
}

inline LdiInter interval_of(Duration duration) {
  const Duration exact = duration.normalized();
  const auto time = date::time_of_day(static_cast<int32_t>(exact.seconds % date::kSecondsPerDay));
  LdiInter value{};
  value.days = static_cast<sb4>(exact.seconds / date::kSecondsPerDay);
  value.hours = time.hour;
  value.minutes = time.minute;
  value.seconds = time.second;
  value.nanoseconds = static_cast<sb4>(exact.nanoseconds);
  value.type = LDI_DAY_TO_SECOND;
  return value;
}

inline LdiInter negated(const LdiInter& value) {
  LdiInter result;
  LdiIIntMult(&value, -1, &result);
  return result;
}

inline bool fits_digits(int64_t field, unsigned digits) {
  return (field < 0 ? -field : field) < power_of_ten(digits);
}

inline bool leading_field_fits(const LdiInter& value, unsigned digits) {
  return fits_digits(held_field(value, leading_unit(value.type)), digits);
}

}  // namespace tessel::datetime
