#include "date/parse/fields.h"

#include <tesselcore/calendar.h>
#include <tesselcore/date_format.h>

#include "date/context.h"

namespace tessel::date {

Error Reference::convert() {
  ldxdate local;
  if (lxeg2u(&handle_, &local, &date_, &era_, &glo_)) {
    date_ = local;
    is_local_ = true;
    return kOk;
  }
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
  const int year = reference_.year();
  const int modulus = code == LDX_ELEMENT_Y ? 10 : code == LDX_ELEMENT_YYY ? 1000 : 100;
  const int in_place = year - year % modulus + value;
  const bool takes_nearest = code == LDX_ELEMENT_RR || code == LDX_ELEMENT_RRRR;
  year_ = takes_nearest ? nearest_year(value, year) : in_place;
  has_short_year_ |= code == LDX_ELEMENT_YY || code == LDX_ELEMENT_RR || year_ != in_place;
  return kOk;
}

// A field that was read must agree with what another element implies. One that was not takes that
// value, or else the fallback.
Error Fields::settle(Field& field, Field derived, int32_t fallback, ub4 defaulted_bit,
                     Error conflict) {
  if (field) return !derived || *derived == *field ? kOk : conflict;
  if (!derived) defaulted_ |= defaulted_bit;
  field = derived.value_or(fallback);
  return kOk;
}

Error Fields::resolve_year() {
  if (year_ && is_bc_) year_ = -*year_;
  const Field derived = day_number_ ? Field(civil_date(*day_number_).year) : std::nullopt;
  if (const Error error =
          settle(year_, derived, reference_.year(), LDX_DEFAULTED_YEAR, LDX_ERROR_YEAR_CONFLICT)) {
    return error;
  }
  return is_valid_year(*year_) ? kOk : Error{LDX_ERROR_YEAR};
}

Error Fields::resolve_month_and_day() {
  Field month;
  Field day;
  if (day_of_year_ || day_number_) {
    if (day_of_year_ && *day_of_year_ > days_in_year(*year_)) return LDX_ERROR_DAY_OF_YEAR;
    const CivilDate derived =
        day_of_year_ ? from_day_of_year(*year_, *day_of_year_) : civil_date(*day_number_);
    month = derived.month;
    day = derived.day;
  }
  if (const Error error = settle(month_, month, reference_.month(), LDX_DEFAULTED_MONTH,
                                 LDX_ERROR_MONTH_CONFLICT)) {
    return error;
  }
  return settle(day_, day, 1, LDX_DEFAULTED_DAY, LDX_ERROR_DAY_CONFLICT);
}

Error Fields::check_weekday() {
  if (!weekday_) return kOk;
  if (const Error error = convert_to_gregorian()) return error;
  const int actual =
      weekday(day_number({*year_, *month_, *day_}), first_day_of_week(&handle_, glo_));
  return actual == *weekday_ ? kOk : Error{LDX_ERROR_WEEKDAY_CONFLICT};
}

Error Fields::resolve_time() {
  if (hour_ && is_pm_) hour_ = *hour_ % 12 + 12 * *is_pm_;
  Field hour;
  Field minute;
  Field second;
  if (seconds_of_day_) {
    const TimeOfDay derived = time_of_day(*seconds_of_day_);
    hour = derived.hour;
    minute = derived.minute;
    second = derived.second;
  }
  if (const Error error = settle(hour_, hour, 0, LDX_DEFAULTED_HOUR, LDX_ERROR_HOUR_CONFLICT))
    return error;
  if (const Error error =
          settle(minute_, minute, 0, LDX_DEFAULTED_MINUTE, LDX_ERROR_MINUTE_CONFLICT))
    return error;
  return settle(second_, second, 0, LDX_DEFAULTED_SECOND, LDX_ERROR_SECOND_CONFLICT);
}

[[gnu::flatten]] Error Fields::resolve() {
  is_gregorian_ = day_number_ || handle_.calendar == LX_CALENDAR_GREGORIAN;
  const bool is_complete = day_number_ || (year_ && (month_ || day_of_year_));
  if (const Error error = era_ && is_complete ? kOk : reference_.fetch()) return error;
  if (!era_) era_ = reference_.era();
  if (const Error error = resolve_year()) return error;
  if (const Error error = resolve_month_and_day()) return error;
  if (const Error error = check_weekday()) return error;
  return resolve_time();
}

Error Fields::convert_to_gregorian() {
  if (is_gregorian_) return kOk;
  ldxdate date = make_date({*year_, *month_, *day_});
  if (lxeu2g(&handle_, &date, &date, &*era_, &glo_)) {
    is_gregorian_ = true;
    year_ = date.year;
    month_ = date.month;
    day_ = date.day;
    return is_valid_year(date.year) ? kOk : Error{LDX_ERROR_YEAR};
  }
  switch (locale::status(glo_)) {
    case LX_STATUS_BAD_CALENDAR_DAY: return LDX_ERROR_DAY;
    case LX_STATUS_BAD_CALENDAR_MONTH: return LDX_ERROR_MONTH;
    case LX_STATUS_BAD_CALENDAR_YEAR: return LDX_ERROR_YEAR_NOT_IN_CALENDAR;
    case LX_STATUS_DATE_IN_NO_ERA: return LDX_ERROR_DATE_NOT_IN_ERA;
    case LX_STATUS_UNKNOWN_ERA: return LDX_ERROR_ERA;
    default: return LDX_ERROR_INTERNAL;
  }
}

Error Fields::to_date(ldxdate& date) {
  if (const Error error = convert_to_gregorian()) return error;
  if (*day_ > days_in_month(*year_, *month_)) return LDX_ERROR_DAY_NOT_IN_MONTH;
  date = make_date(skip_reform_gap({*year_, *month_, *day_}), {*hour_, *minute_, *second_});
  return kOk;
}

}  // namespace tessel::date
