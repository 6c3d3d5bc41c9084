// Lengths of months and years, and arithmetic in months, in the handle's calendar.
#include <algorithm>
#include <optional>

#include "locale/calendar/calendar.h"
#include "locale/calendar/months_between.h"

namespace tessel::calendar {
namespace {

// The calendars of eras keep the Gregorian months.
bool has_own_months(const lxecdesc* calendar) {
  return calendar != nullptr && calendar->convert != nullptr && calendar->convert != lxecg2i;
}

bool is_gregorian_leap_year(int year) {
  return ldxctj(nullptr, year, 3, 1) - ldxctj(nullptr, year, 2, 1) == 29;
}

// A Gregorian date, seen in the handle's calendar.
class LocalDate {
 public:
  static std::optional<LocalDate> of(const lxhnd& handle, const ldxdate& gregorian, lxglo& glo) {
    locale::set_status(glo, LX_STATUS_OK);
    if (gregorian.month < 1 || gregorian.month > 12) return std::nullopt;
    if (gregorian.day < 1 || gregorian.day > 31) return std::nullopt;
    LocalDate local(handle, gregorian.year, glo);
    // The era found here is kept, since to_gregorian() hands it back to turn the year into a
    // Gregorian one.
    if (!lxeg2u(&handle, &local.date, &gregorian, &local.era_, &glo)) return std::nullopt;
    return local;
  }

  bool is_in_leap_year() const {
    // Such a calendar has the Gregorian leap years, but date.year may count from elsewhere, so the
    // Gregorian year kept by of() decides.
    if (!has_own_months(&calendar())) return is_gregorian_leap_year(gregorian_year_);
    if (date.year < 1) return false;
    if (calendar().convert == lxecg2e) return is_persian_leap_year(date.year);
    if (calendar().convert == lxecg2eth) return is_ethiopian_leap_year(date.year);
    // The table repeats: with 30 rows, year 32 reads row 1. The check for years below 1 keeps the
    // index from going negative.
    return calendar().years[(date.year - 1) % calendar().year_count].is_leap != 0;
  }

  int days_in_month() const {
    if (calendar().convert == lxecg2l) {
      // Zero means that no adjustment settles this month, and the table below does.
      if (const int days = adjusted_hijrah_month_length(*handle_, date, *glo_)) return days;
    }
    const lxecmonth& month = calendar().months[date.month - 1];
    return month.last_day - month.first_day + 1 + (is_in_leap_year() ? month.leap_days : 0);
  }

  int days_in_year() const {
    return months_of(calendar()).back().last_day + (is_in_leap_year() ? 1 : 0);
  }

  bool ends_its_month() const { return date.day == days_in_month(); }

  bool to_gregorian(ldxdate& out) const {
    sb4 era = era_;
    return lxeu2g(handle_, &out, &date, &era, glo_);
  }

  ldxdate date;

 private:
  LocalDate(const lxhnd& handle, int gregorian_year, lxglo& glo)
      : handle_(&handle), glo_(&glo), gregorian_year_(gregorian_year) {}

  const lxecdesc& calendar() const { return *lxetbn[handle_->calendar]; }

  const lxhnd* handle_;
  lxglo* glo_;
  int gregorian_year_;
  sb4 era_ = LX_NO_ERA;
};

bool add_months(const lxhnd& handle, ldxdate& out, const ldxdate& in, sb4 months, lxglo& glo) {
  const std::optional<LocalDate> start = LocalDate::of(handle, in, glo);
  if (!start) return false;
  const int per_year = lxetbn[handle.calendar]->month_count;
  const int64_t total = int64_t{start->date.year} * per_year + start->date.month - 1 + months;
  // Rounds towards the earlier year even below zero, where % gives a negative remainder. With 12
  // months, a total of -1 gives index 11 and year (-1 - 11) / 12 = -1.
  const int64_t month_index = (total % per_year + per_year) % per_year;
  const int64_t year = (total - month_index) / per_year;
  // Checked in 64 bits, before the year is narrowed for set_day().
  if (year < INT16_MIN / 2 || year > INT16_MAX / 2) {
    return locale::fail<bool>(glo, LX_STATUS_BAD_CALENDAR_YEAR);
  }

  // Every month has a fifth day, even the short Ethiopian one.
  LocalDate result = *start;
  set_day(result.date, static_cast<int>(year), static_cast<int>(month_index) + 1, 5);
  ldxdate fifth;
  if (!result.to_gregorian(fifth)) return false;
  // The day can be settled only once the length of the new month is known, and lxeldm() takes a
  // Gregorian date, hence the detour by the fifth. Zero means that it failed.
  const int length = static_cast<int>(lxeldm(&handle, &fifth, &glo));
  if (length == 0) return false;
  // The end of a month stays an end: the last of a 29-day month becomes the 30th of a month of 30.
  // Another day is cut to fit, so the 20th becomes the 5th in a month of five days.
  result.date.day =
      static_cast<sb1>(start->ends_its_month() ? length : std::min<int>(start->date.day, length));
  return result.to_gregorian(out);
}

}  // namespace
}  // namespace tessel::calendar

using namespace tessel::calendar;
using tessel::locale::set_status;

boolean lxeisl(const lxhnd* handle, const ldxdate* date, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  if (date->month > 12 || date->day > 31) return 0;
  const lxecdesc* calendar = descriptor_of(*handle);
  // The leap years are the Gregorian ones here, so no conversion is needed.
  if (calendar != nullptr && !has_own_months(calendar)) return is_gregorian_leap_year(date->year);
  const std::optional<LocalDate> local = LocalDate::of(*handle, *date, *glo);
  return local && local->is_in_leap_year();
}

ub4 lxeldm(const lxhnd* handle, const ldxdate* date, lxglo* glo) {
  // Zero stands for a date that cannot be converted, and add_months() relies on it.
  const std::optional<LocalDate> local = LocalDate::of(*handle, *date, *glo);
  return local ? local->days_in_month() : 0;
}

ub4 lxeldy(const lxhnd* handle, const ldxdate* date, lxglo* glo) {
  const std::optional<LocalDate> local = LocalDate::of(*handle, *date, *glo);
  return local ? local->days_in_year() : 0;
}

boolean lxeldd(const lxhnd* handle, ldxdate* out, const ldxdate* in, lxglo* glo) {
  std::optional<LocalDate> local = LocalDate::of(*handle, *in, *glo);
  // Under the Gregorian calendar this returns 0 and leaves `out` alone.
  if (!local || handle->calendar == LX_CALENDAR_GREGORIAN) return 0;
  local->date.day = static_cast<sb1>(local->days_in_month());
  return local->to_gregorian(*out);
}

boolean lxeadm(const lxhnd* handle, ldxdate* out, const ldxdate* in, sb4 months, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  // Calendars with Gregorian months get 0 without reaching add_months(), and `out` is not written.
  return has_own_months(descriptor_of(*handle)) && add_months(*handle, *out, *in, months, *glo);
}

size_t lxesbm(const lxhnd* handle, ub1* number, const ldxdate* to, const ldxdate* from, ub1* done,
              lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  *done = 0;
  // *done turns 1 only after both dates are converted. Until then a return of 0 means that
  // `number` was not written.
  const lxecdesc* calendar = descriptor_of(*handle);
  if (!has_own_months(calendar)) return 0;
  const std::optional<LocalDate> local_to = LocalDate::of(*handle, *to, *glo);
  if (!local_to) return 0;
  const std::optional<LocalDate> local_from = LocalDate::of(*handle, *from, *glo);
  if (!local_from) return 0;
  *done = 1;
  // Two month ends are a whole number of months apart whatever their days: the 30th and the 29th
  // that ends the next month give exactly 1.
  return months_between(local_to->date, local_from->date, calendar->month_count,
                        local_to->ends_its_month() && local_from->ends_its_month(), number);
}
