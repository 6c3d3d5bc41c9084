// The Ethiopian calendar: twelve months of 30 days and a thirteenth of five, or six in every year
// that comes before a multiple of four.
#include "locale/calendar/calendar.h"

namespace tessel::calendar {
namespace {

constexpr sb4 kEpoch = 1724221;  // 29 August of year 8
constexpr int kMonthLength = 30;
constexpr int kLastMonth = 13;

constexpr sb4 first_day_of(int year) { return kEpoch + 365 * (year - 1) + year / 4; }

Status from_gregorian(const lxecdesc&, ldxdate& date, sb4&, lxglo&) {
  const sb4 day = day_number_of(date);
  if (day < kEpoch) return LX_STATUS_DATE_IN_NO_ERA;
  const int year = (4 * (day - kEpoch) + 1463) / 1461;
  const int days_before = day - first_day_of(year);
  set_day(date, year, days_before / kMonthLength + 1, days_before % kMonthLength + 1);
  return LX_STATUS_OK;
}

Status to_gregorian(const lxecdesc&, ldxdate& date, sb4&, lxglo&) {
  if (date.year < 1) return LX_STATUS_BAD_CALENDAR_YEAR;
  if (date.month < 1 || date.month > kLastMonth) return LX_STATUS_BAD_CALENDAR_MONTH;
  const int last_month_length = is_ethiopian_leap_year(date.year) ? 6 : 5;
  const int length = date.month == kLastMonth ? last_month_length : kMonthLength;
  if (date.day < 1 || date.day > length) return LX_STATUS_BAD_CALENDAR_DAY;
  const int days_before = (date.month - 1) * kMonthLength + date.day - 1;
  return set_day_number(date, first_day_of(date.year) + days_before);
}

}  // namespace
}  // namespace tessel::calendar

boolean lxecg2eth(const lxhnd* handle, ldxdate* out, const ldxdate* in, ub4 direction, sb4* era,
                  lxglo* glo) {
  using namespace tessel::calendar;
  return convert(from_gregorian, to_gregorian, *handle, *out, *in, direction, era, *glo);
}
