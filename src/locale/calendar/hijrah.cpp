// The Hijrah calendars: the arithmetic lunar calendar with its cycle of 30 years, moved towards the
// observed one by the adjustments in the calendar's file.
#include <tesselcore/text_string.h>

#include <optional>

#include "base/byte_order.h"
#include "locale/calendar/calendar.h"
#include "locale/calendar/file.h"
#include "locale/format/calendar_file.h"
#include "locale/loader/shortage.h"
#include "locale/objects.h"
#include "locale/shortfall.h"

namespace tessel::calendar {
namespace {

using locale::CalendarAdjustment;
using locale::CalendarFileHead;

constexpr sb4 kEpoch = 1948440;

struct HijrahDate {
  int year;
  int month;
  int day;
};

std::span<const lxecyear> years_of(const lxecdesc& calendar) {
  return {calendar.years, calendar.years != nullptr ? calendar.year_count : size_t{0}};
}

// The cycle is that of `day` itself, whatever `adjustment` is.
Status split(const lxecdesc& calendar, int64_t day, int adjustment, HijrahDate& date) {
  // Refusing days before the epoch keeps the remainder below from going negative. Positions count
  // from 1, so day kEpoch + 40 without an adjustment has in_cycle 41.
  if (day + adjustment < kEpoch) return LX_STATUS_BAD_CALENDAR_YEAR;
  const auto in_cycle = static_cast<int>((day + adjustment - kEpoch) % kHijrahCycleDays) + 1;
  for (const lxecyear& year : years_of(calendar)) {
    // The first row whose last day is not before in_cycle is taken, so the table must be in
    // ascending order.
    if (in_cycle > year.last_day) continue;
    const int day_of_year = in_cycle - year.first_day + 1;
    const lxecmonth* month = month_holding(calendar, day_of_year, year.is_leap);
    if (month == nullptr) return LX_STATUS_BAD_CALENDAR_DAY;
    const auto cycles = static_cast<int>((day - kEpoch) / kHijrahCycleDays);
    date = {cycles * kHijrahCycleYears + year.number, month->number,
            day_of_year - month->first_day + 1};
    return LX_STATUS_OK;
  }
  return LX_STATUS_BAD_CALENDAR_YEAR;
}

// Goes through a calendar's adjustments in order, keeping their sum.
class Adjustments {
 public:
  Adjustments(const lxecdesc& calendar, lxglo& glo) : calendar_(calendar) {
    // Having no file is usual, and no failure.
    const locale::KeptKey no_file = kept_key(locale::KeptKind::kNoAdjustments, calendar);
    if (locale::find_kept(glo, no_file) != nullptr) return;
    // The watch starts before the load, so that its status covers both the load and the opening of
    // the file.
    const locale::ShortageWatch watch;
    const ub2 slot = lxpeget(calendar.name, locale::object_list(glo));
    const auto* image = static_cast<const uint8_t*>(locale::load_if_possible(
        glo, [&] { return locale::object_in_slot(slot, LX_OBJECT_CALENDAR, glo); }));
    if (image == nullptr) {
      // Without an image the file itself is opened, to tell a calendar that has none from a
      // shortage that may pass.
      const CalendarFile file(calendar.code);
      status_ = watch.status();
      if (status_ != LX_STATUS_OK) {
        locale::fall_short(glo, static_cast<ub1>(status_));
      } else if (file.is_empty() && !file.fell_short()) {
        // Kept only for an empty file without a short read, so that one just being written is
        // looked for again next time.
        locale::keep(glo, no_file, {});
      }
      return;
    }
    const auto head = load<CalendarFileHead>(image);
    // rest_ looks into the image rather than copying it, so the image must outlive this object.
    rest_ = {reinterpret_cast<const CalendarAdjustment*>(image + head.adjustments_offset()),
             head.adjustment_count};
  }

  // LX_STATUS_OK, or why the file cannot be read now.
  Status status() const { return status_; }
  bool empty() const { return rest_.empty(); }
  sb4 next_day() const { return rest_.front().day; }
  int sum() const { return sum_; }

  // Applies the next one and returns the date on which it falls. One before the epoch is ignored.
  std::optional<HijrahDate> apply() {
    // Needs a non-empty rest_. The entry is used up even when its day cannot be split, so loops on
    // empty() come to an end.
    const CalendarAdjustment& adjustment = rest_.front();
    rest_ = rest_.subspan(1);
    HijrahDate date;
    if (split(calendar_, int64_t{adjustment.day} + sum_, 0, date) != LX_STATUS_OK) {
      return std::nullopt;
    }
    const auto days = static_cast<sb2>(adjustment.adjustment);
    // On a 29th or 30th the stored value is added as it is. On a first, 10 less the value is
    // added, so 11 takes one day off the sum. On the days between, the sum stays.
    if (date.day >= 29) sum_ = static_cast<sb2>(sum_ + days);
    if (date.day == 1) sum_ = static_cast<sb2>(sum_ + 10 - days);
    return date;
  }

  // Applies the next one, and tells whether it turns `day`, a first of the month, into a 30th.
  bool apply_lengthening(sb4 day) {
    // Read before apply(), which drops the entry.
    const bool on_that_day = next_day() == day;
    const std::optional<HijrahDate> date = apply();
    return on_that_day && date && date->day == 1;
  }

 private:
  const lxecdesc& calendar_;
  std::span<const CalendarAdjustment> rest_;
  sb2 sum_ = 0;
  Status status_ = LX_STATUS_OK;
};

Status from_gregorian(const lxecdesc& calendar, ldxdate& date, sb4&, lxglo& glo) {
  const sb4 day = day_number_of(date);
  Adjustments adjustments(calendar, glo);
  if (adjustments.status() != LX_STATUS_OK) return adjustments.status();
  bool added_day = false;
  // The loop stops at the first entry after `day`, so the entries must be in ascending order of
  // day.
  while (!adjustments.empty() && adjustments.next_day() <= day) {
    added_day |= adjustments.apply_lengthening(day);
  }
  HijrahDate local;
  if (const Status status = split(calendar, day + adjustments.sum(), 0, local)) return status;
  // Say `day` is a first that follows a month of 29 days, and its entry holds 11. The sum drops by
  // 1, split() gives the 29th, and the added day makes it the 30th. The day after gets no added
  // day and becomes the first.
  set_day(date, local.year, local.month, local.day + (added_day ? 1 : 0));
  return LX_STATUS_OK;
}

// A day beyond its month runs on into the next.
Status to_gregorian(const lxecdesc& calendar, ldxdate& date, sb4&, lxglo& glo) {
  const lxecmonth* month = month_numbered(calendar, date.month);
  if (date.year < 1 || years_of(calendar).empty() || month == nullptr) {
    return LX_STATUS_BAD_CALENDAR_DAY;
  }
  const lxecyear& year = calendar.years[(date.year - 1) % kHijrahCycleYears];
  const sb4 computed = kEpoch + (date.year - 1) / kHijrahCycleYears * kHijrahCycleDays +
                       (year.first_day - 1) + (month->first_day - 1) + (date.day - 1);
  Adjustments adjustments(calendar, glo);
  if (adjustments.status() != LX_STATUS_OK) return adjustments.status();
  bool added_day = false;
  // Each entry applied changes the sum and with it the Gregorian day sought, so the bound is
  // worked out anew every time.
  while (!adjustments.empty() && adjustments.next_day() <= computed - adjustments.sum()) {
    added_day |= adjustments.apply_lengthening(computed - adjustments.sum()) && date.day == 30;
  }
  // In the example of from_gregorian(), the 30th and the next first have the same `computed`, D.
  // With the sum at -1 the first gives D + 1, and the added day brings the 30th back to D.
  return set_day_number(date, computed - adjustments.sum() - (added_day ? 1 : 0));
}

}  // namespace

// Returns 0 when no adjustment settles the length, and the caller then uses the table. The first
// usable entry after the middle of the month decides: on a 30th it gives 29, on the first of the
// next month 30.
int adjusted_hijrah_month_length(const lxhnd& handle, ldxdate local, lxglo& glo) {
  Adjustments adjustments(*descriptor_of(handle), glo);
  ldxdate middle = local;
  middle.day = 15;
  if (adjustments.empty() || !lxeu2g(&handle, &middle, &middle, nullptr, &glo)) return 0;
  while (!adjustments.empty()) {
    const bool is_later = adjustments.next_day() > day_number_of(middle);
    const std::optional<HijrahDate> date = adjustments.apply();
    // Earlier entries are still applied, since the sum they leave fixes the dates of the later
    // ones.
    if (!is_later || !date) continue;
    const int months_later = 12 * (date->year - local.year) + date->month - local.month;
    if (date->day >= 29 && months_later == 0) return date->day - 1;
    return date->day == 1 && months_later == 1 ? 30 : 0;
  }
  return 0;
}

}  // namespace tessel::calendar

using namespace tessel::calendar;

boolean lxecg2l(const lxhnd* handle, ldxdate* out, const ldxdate* in, ub4 direction, sb4* era,
                lxglo* glo) {
  return convert(from_gregorian, to_gregorian, *handle, *out, *in, direction, era, *glo);
}

boolean lxecj2l(const lxecdesc* calendar, sb4 day_number, sb2 adjustment, sb1* month, sb2* day,
                sb2* year, lxglo* glo) {
  HijrahDate date;
  // No file is read here, as the caller brings the adjustment. On failure nothing is written to
  // the outputs.
  if (const Status status = split(*calendar, day_number, adjustment, date)) {
    return tessel::locale::fail(*glo, status);
  }
  *month = static_cast<sb1>(date.month);
  *day = static_cast<sb2>(date.day);
  if (year != nullptr) *year = static_cast<sb2>(date.year);
  return 1;
}
