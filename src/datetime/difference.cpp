// One date-time value minus another.
#include <tesselcore/calendar.h>
#include <tesselcore/datetime.h>

#include <cstdlib>

#include "datetime/array_form.h"
#include "datetime/interval.h"
#include "datetime/numbers.h"
#include "datetime/region.h"
#include "locale/shortfall.h"

namespace tessel::datetime {
namespace {

// Subtracts two values of one type, giving either days to seconds or years to months.
// LdiDateDateSubtractWithTZ() first gives an operand without a zone the session's if the other has
// one, then joins LdiDateDateSubtract(), which puts local timestamps on one clock. subtract() then
// chooses between time_between() and months_between(). Seconds and nanoseconds are subtracted
// apart and may differ in sign: 10:00:00.2 minus 09:59:59.7 is 1 second and -500000000
// nanoseconds, which interval_of() receives as they are.
Duration time_between(const LdiDate& first, const LdiDate& second) {
  Duration difference{0};
  if (has_date(first.type)) {
    difference.seconds = int64_t{date::kSecondsPerDay} * (date::day_number(civil_date_of(first)) -
                                                          date::day_number(civil_date_of(second)));
  }
  if (first.type != LDI_DATE) {
    difference.seconds += seconds_of_day(first) - seconds_of_day(second);
    difference.nanoseconds = int64_t{first.nanoseconds} - second.nanoseconds;
  }
  return difference;
}

// Half a month of days counts as a month. The time of day takes no part.
int64_t gregorian_months_between(const LdiDate& first, const LdiDate& second) {
  const int years = first.year - second.year;
  const int months = years * kGregorianMonths + first.month - second.month;
  const int days = first.day - second.day;
  // Zero months count as positive, so 1 January minus 20 January goes to the last line and gives 0
  // - 1 = -1.
  const int sign = months < 0 ? -1 : 1;
  // Days that point the same way as the months can only add to them: 31 March minus 15 January is
  // 2 months and 16 days, which makes 3.
  if ((months < 0) == (days < 0)) return std::abs(days) >= 15 ? months + sign : months;
  // Days that point the other way take from the months: 1 March minus 31 January is 2 months less
  // 30 days, which makes 1. With exactly 15 days the count stays.
  return std::abs(days) > 15 ? months - sign : months;
}

Status months_between(const lxhnd* handle, lxglo* glo, const LdiDate& first, const LdiDate& second,
                      LdiInter& out) {
  // A time of day has no months to count.
  if (first.type == LDI_TIME || first.type == LDI_TIME_TZ) return LDI_ERROR_MISMATCH;
  int64_t months = gregorian_months_between(first, second);
  int in_year = kGregorianMonths;
  // Without a handle, or with a Gregorian one, the count above stands and glo is not used.
  if (handle != nullptr && handle->calendar != LX_CALENDAR_GREGORIAN) {
    ldxdate to;
    ldxdate from;
    if (const Status status = LdiDateToLDX(&first, &to)) return status;
    if (const Status status = LdiDateToLDX(&second, &from)) return status;
    ub1 exact[LNX_PREFIXED_SIZE];
    ub1 done = 0;
    const locale::ShortfallWatch watch(*glo);
    const size_t length = lxesbm(handle, exact, &to, &from, &done, glo);
    if (watch.report()) return LDX_ERROR_INTERNAL;
    // If lxesbm() did not do the work, the Gregorian count and its twelve months a year remain in
    // force together.
    if (done != 0) {
      months = integer_part<sb4>(Number::from(lnxrou, {exact, length}, 0)).value_or(0);
      // With 13 months a year, 27 months become 27 / 13 * 12 + 27 % 13 = 25, which reads as two
      // years and one month.
      in_year = months_in_year(handle);
    }
  }
  // LdiInterCheck() knows no calendar, and takes eleven months beside the years. Twelve of thirteen
  // are a year but for one month, which may be the last, of a few days; so they count as a year.
  out = interval_of_months(months / in_year * kGregorianMonths + months % in_year);
  return 0;
}

// Brings the fields of two local timestamps to one clock, without markers.
Status align_zones(LdiDate& first, LdiDate& second, const ltzfile* zones) {
  first = without_minute_marker(first);
  second = without_minute_marker(second);
  const LdiTZInter zone = zone_of(second);
  // Two values on the same clock can be subtracted as they are.
  if (is_in_zone(first, zone)) return 0;
  // If either has no region, moving the first to the second's zone is enough.
  if (first.region == 0 || second.region == 0) {
    return LdiTimeZoneAdjust(&first, &zone, &first, zones);
  }
  // Between two regions, or two offsets of one, UTC is the common clock: 12:00 at +02:00 and 12:00
  // at +01:00 become 10:00 and 11:00, an hour apart. Each offset is refreshed before it is
  // applied.
  for (LdiDate* value : {&first, &second}) {
    if (const Status status = refresh_offset(zones, *value)) return status;
    if (const Status status = to_utc(*value)) return status;
  }
  return 0;
}

Status subtract(const lxhnd* handle, lxglo* glo, const LdiDate& first, const LdiDate& second,
                LdiInter& out, ub4 type) {
  if (type == LDI_YEAR_TO_MONTH) return months_between(handle, glo, first, second, out);
  out = interval_of(time_between(first, second));
  return 0;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiDateDateSubtract(const lxhnd* handle, lxglo* glo, const LdiDate* first,
                        const LdiDate* second, LdiInter* out, ub4 type, const ltzfile* zones) {
  if (first->type != second->type) return LDI_ERROR_MISMATCH;
  // Only local timestamps need aligning. Values with a zone are already in UTC, and the rest have
  // no zone to differ in.
  if (first->type != LDI_TIMESTAMP_LTZ) return subtract(handle, glo, *first, *second, *out, type);
  LdiDate aligned_first = *first;
  LdiDate aligned_second = *second;
  if (const Status status = align_zones(aligned_first, aligned_second, zones)) return status;
  return subtract(handle, glo, aligned_first, aligned_second, *out, type);
}

ub4 LdiDateDateSubtractarr(const lxhnd* handle, lxglo* glo, const LdiDate* const* firsts,
                           const LdiDate* const* seconds, ub4 count, LdiInter* const* outs,
                           const ub4* types, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                           ub4 flags, const ltzfile* zones) {
  const auto second = column(seconds, flags, LDI_ARRAY_ONE_SECOND_OPERAND);
  const auto type = column(types, flags, LDI_SUBTRACT_ONE_TYPE);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateDateSubtract(handle, glo, firsts[i], second[i], outs[i], type[i], zones);
  });
}

ub4 LdiDateDateSubtractWithTZ(const lxhnd* handle, lxglo* glo, const LdiTZInter* session,
                              const LdiDate* first, const LdiDate* second, LdiInter* out, ub4 type,
                              const ltzfile* zones) {
  LdiDate operands[] = {*first, *second};
  // Picks the operand that may lack a zone: the second if the first has one, else the first. If
  // both have one, the block below is skipped and the session is not read.
  LdiDate& unzoned = operands[has_zone(first->type) ? 1 : 0];
  if (!has_zone(unzoned.type)) {
    // A copy, because the lookup sets the offset that holds for this operand's own time.
    LdiTZInter zone = *session;
    if (const Status status = refresh_offset(zones, unzoned, zone)) return status;
    // If neither operand has a zone, both stay on their wall clocks.
    if (has_zone(first->type) || has_zone(second->type)) {
      const LdiDateType zoned_type = unzoned.type == LDI_TIME ? LDI_TIME_TZ : LDI_TIMESTAMP_TZ;
      unzoned = with_type(plain_fields(unzoned), zoned_type);
      set_zone(unzoned, zone);
      // The other operand holds UTC, so this one must follow: 12:00 in a session at +02:00 becomes
      // 10:00.
      if (const Status status = to_utc(unzoned)) return status;
    }
  }
  // Types that still differ, such as a TIME beside a zoned timestamp, are refused there.
  return LdiDateDateSubtract(handle, glo, &operands[0], &operands[1], out, type, zones);
}
