// The validity checks of the three forms. Every fault of a value is reported at once.
#include <tesselcore/date.h>

#include "base/array_form.h"
#include "date/value.h"

namespace tessel::date {
namespace {

constexpr ub4 kYearTooLow = LDX_FAULT_YEAR | LDX_FAULT_YEAR_UNDER;

// A year below the first sets two bits, one above the last only the general bit, and year 0 a bit
// of its own without the general one.
ub4 year_faults(int year) {
  if (year < kFirstYear) return kYearTooLow;
  if (year > kLastYear) return LDX_FAULT_YEAR;
  return year == 0 ? LDX_FAULT_YEAR_ZERO : 0;
}

// For a field that counts from 1. The bit above `fault` says that it is 0.
ub4 ordinal_faults(int value, int last, ub4 fault) {
  // With a last value of 12, a month of 0 sets `fault` and the bit above it, while -1 and 13 set
  // `fault` alone.
  if (value == 0) return fault | fault << 1;
  return value < 0 || value > last ? fault : 0;
}

// All parts are worked out even when one has failed, so days_in_month() and is_in_reform_gap()
// also receive months outside 1 to 12.
ub4 date_faults(CivilDate date) {
  return year_faults(date.year) | ordinal_faults(date.month, 12, LDX_FAULT_MONTH) |
         ordinal_faults(date.day, days_in_month(date.year, date.month), LDX_FAULT_DAY) |
         (is_in_reform_gap(date) ? LDX_FAULT_REFORM_GAP : 0);
}

ub4 faults_of(const ldxdate& date) {
  ub4 faults = date_faults(civil_date_of(date));
  if (date.hour < 0 || date.hour > 23) faults |= LDX_FAULT_HOUR;
  if (date.minute < 0 || date.minute > 59) faults |= LDX_FAULT_MINUTE;
  if (date.second < 0 || date.second > 59) faults |= LDX_FAULT_SECOND;
  return faults;
}

ub4 faults_of(const ldxdays& days) {
  // Seconds count from 0, so 86399 is the last good value, whereas the day counts from 1.
  const bool bad_seconds = days.seconds < 0 || days.seconds >= kSecondsPerDay;
  return ordinal_faults(days.day, kLastDayNumber, LDX_FAULT_DAY) |
         (bad_seconds ? LDX_FAULT_SECOND : 0);
}

ub4 faults_of(const ldxedate& stored) {
  ldxdate date;
  ldxeti(nullptr, &stored, &date);
  ub4 faults = date_faults({date.year, stored.month, stored.day});
  // The raw bytes are tested besides the converted year, since bad bytes may still combine to a
  // year within range. A year byte of 200 is a fault whatever the century.
  if (stored.century < 100 + kFirstYear / 100 || stored.year == 0) faults |= kYearTooLow;
  if (stored.century > 199 || stored.year > 199) faults |= LDX_FAULT_YEAR;
  // The stored time fields run from 1, so an hour goes from 1 to 24 here and from 0 to 23 in the
  // internal form.
  return faults | ordinal_faults(stored.hour, 24, LDX_FAULT_HOUR) |
         ordinal_faults(stored.minute, 60, LDX_FAULT_MINUTE) |
         ordinal_faults(stored.second, 60, LDX_FAULT_SECOND);
}

// `mark` is what an absent field holds, which differs between the forms.
template <typename Form>
ub4 absent_fields(const Form& value, int mark) {
  return (value.hour == mark ? LDX_FAULT_HOUR_ABSENT : 0) |
         (value.minute == mark ? LDX_FAULT_MINUTE_ABSENT : 0) |
         (value.second == mark ? LDX_FAULT_SECOND_ABSENT : 0);
}

}  // namespace
}  // namespace tessel::date

using namespace tessel::date;

// `value` must point to the type that `form` names, as nothing else tells them apart. A valid
// value gives 0.
ub4 ldxchki(ldxctx*, const void* value, ub4 form) {
  switch (form) {
    case LDX_FORM_INTERNAL: return faults_of(*static_cast<const ldxdate*>(value));
    case LDX_FORM_DAYS: return faults_of(*static_cast<const ldxdays*>(value));
    case LDX_FORM_STORED: return faults_of(*static_cast<const ldxedate*>(value));
    default: return LDX_FAULT_FORM;
  }
}

ub4 ldxchk(ldxctx* context, const void* value, ub4 form) { return ldxchki(context, value, form); }

// The absent bits come on top of the range faults: an internal hour of -1 gives both
// LDX_FAULT_HOUR and LDX_FAULT_HOUR_ABSENT. The day form has no absent fields.
ub4 ldxrck(ldxctx* context, const void* value, ub4 form) {
  ub4 faults = ldxchki(context, value, form);
  if (form == LDX_FORM_INTERNAL) faults |= absent_fields(*static_cast<const ldxdate*>(value), -1);
  if (form == LDX_FORM_STORED) faults |= absent_fields(*static_cast<const ldxedate*>(value), 0);
  return faults;
}

ub4 ldxchkarr(ldxctx* context, const void* const* values, const ub4* forms, ub4 count, ub4* faults,
              size_t faults_size, ub4 flags, ub4* invalid) {
  const tessel::Column form(forms, flags & LDX_ARRAY_ONE_KIND);
  const bool had_room =
      tessel::run_with_statuses({faults, faults_size, invalid}, count, tessel::on_failure(flags),
                                [&](ub4 i) { return ldxchki(context, values[i], form[i]); });
  // The result tells only whether the output had room. Faults of the values do not show in it.
  return had_room ? 0 : LDX_ERROR_OUTPUT_TOO_SMALL;
}
