/*
 * Settles what a text has said into one Gregorian date and time. Values are stored first;
 * resolve() then fetches the reference if it is needed and settles the date before the time, and
 * to_date() builds the result. The year, month and day stay in the handle's calendar until a
 * weekday or to_date() needs them converted, unless a day number has made them Gregorian from the
 * start.
 */
#include "date/parse/fields.h"

#include <tesselcore/calendar.h>
#include <tesselcore/date_format.h>

#include <utility>

#include "date/context.h"

namespace tessel::date {

Error Reference::convert() {
  ldxdate local;
  if (lxeg2u(&handle_, &local, &date_, &era_, &glo_)) {
    date_ = local;
    is_local_ = true;
    return kOk;
  }
  // is_local_ stays false, so a later fetch() tries again and fails with an error rather than
  // giving out the Gregorian year as a local one.
  is_unusable_ = true;
  switch (locale::status(glo_)) {
    case LX_STATUS_BAD_CALENDAR_DAY: return LDX_ERROR_DAY_NOT_IN_MONTH;
    case LX_STATUS_BAD_CALENDAR_MONTH: return LDX_ERROR_MONTH;
    case LX_STATUS_BAD_CALENDAR_YEAR: return LDX_ERROR_YEAR;
    case LX_STATUS_DATE_IN_NO_ERA: return LDX_ERROR_YEAR_NOT_IN_CALENDAR;
    case LX_STATUS_CALENDAR_DATE_FAILED: return LDX_ERROR_CONVERSION;
    case LX_STATUS_UNKNOWN_ERA: return LDX_ERROR_ERA;
    default: return LDX_ERROR_INTERNAL;
  }
}

Error Fields::store_partial_year(int code, int32_t value) {
  if (const Error error = reference_.fetch()) return error;
  // With a reference year of 2024, YY 98 gives 2024 - 24 + 98 = 2098, and Y 7 gives 2024 - 4 + 7 =
  // 2027.
  values_.year = whole_year(code, value, reference_.year());
  return kOk;
}

// For a field that the text has neither given nor implied.
void Fields::supply(ElementValues::Field& field, int32_t fallback, ub4 defaulted_bit) {
  if (field) return;
  field = fallback;
  defaulted_ |= defaulted_bit;
}

// A day number is printed beside the year, month and day of the handle's calendar. Where those
// agree with it they add nothing; any others are held against its Gregorian date.
void Fields::drop_calendar_date_of(CivilDate counted) {
  ldxdate local = make_date(counted);
  sb4 era;
  if (!lxeg2u(&handle_, &local, &local, &era, &glo_)) return;
  // Settling fills empty fields and negates a BC year, so it is tried on a copy; the real year
  // must change sign only once.
  ElementValues compared = values_;
  if (compared.settle_year(civil_date_of(local)) != kOk ||
      compared.settle_month_and_day(civil_date_of(local)) != kOk) {
    return;
  }
  // Once empty, they are filled from the day number's Gregorian date by the settling that follows.
  values_.year = values_.month = values_.day = std::nullopt;
}

Error Fields::resolve_date() {
  std::optional<CivilDate> counted;
  if (values_.day_number) counted = civil_date(*values_.day_number);
  if (counted && handle_.calendar != LX_CALENDAR_GREGORIAN) drop_calendar_date_of(*counted);
  if (const Error error = values_.settle_year(counted)) return error;
  // Defaults come after settling, so that a value implied by another element is neither overruled
  // nor marked as defaulted.
  supply(values_.year, reference_.year(), LDX_DEFAULTED_YEAR);
  if (!is_valid_year(*values_.year)) return LDX_ERROR_YEAR;

  if (values_.day_of_year && !is_gregorian_) {
    if (const Error error = values_.place_day_of_year(handle_, *values_.era, glo_)) return error;
  }
  if (const Error error = values_.settle_month_and_day(counted)) return error;
  supply(values_.month, reference_.month(), LDX_DEFAULTED_MONTH);
  supply(values_.day, 1, LDX_DEFAULTED_DAY);

  if (!values_.weekday) return kOk;
  if (const Error error = convert_to_gregorian()) return error;
  return values_.check_weekday(handle_, glo_);
}

Error Fields::resolve_time() {
  // 12 AM becomes 0, 12 PM stays 12 and 3 PM becomes 15. Seconds of the day imply an hull of 24,
  // so this goes before settle_time().
  if (values_.hour && values_.is_pm) values_.hour = *values_.hour % 12 + 12 * *values_.is_pm;
  if (const Error error = values_.settle_time()) return error;
  supply(values_.hour, 0, LDX_DEFAULTED_HOUR);
  supply(values_.minute, 0, LDX_DEFAULTED_MINUTE);
  supply(values_.second, 0, LDX_DEFAULTED_SECOND);
  return kOk;
}

[[gnu::flatten]] Error Fields::resolve() {
  is_gregorian_ = values_.day_number || handle_.calendar == LX_CALENDAR_GREGORIAN;
  const bool is_complete =
      values_.day_number || (values_.year && (values_.month || values_.day_of_year));
  // The reference may stay unfetched only if neither its year, its month nor its era will be asked
  // for below.
  if (const Error error = values_.era && is_complete ? kOk : reference_.fetch()) return error;
  if (!values_.era) values_.era = reference_.era();
  if (const Error error = resolve_date()) return error;
  return resolve_time();
}

Error Fields::convert_to_gregorian() {
  // The flag keeps to_date() from converting a second time after a weekday check has done so.
  if (std::exchange(is_gregorian_, true)) return kOk;
  return values_.convert_to_gregorian(handle_, *values_.era, glo_, LDX_ERROR_YEAR_NOT_IN_CALENDAR);
}

Error Fields::to_date(ldxdate& date) {
  if (const Error error = convert_to_gregorian()) return error;
  // A day such as 31 April is caught only here, once the fields are Gregorian.
  if (*values_.day > days_in_month(*values_.year, *values_.month))
    return LDX_ERROR_DAY_NOT_IN_MONTH;
  date = make_date(skip_reform_gap(values_.full_date()),
                   {*values_.hour, *values_.minute, *values_.second});
  return kOk;
}

}  // namespace tessel::date
