// Moving the fields of a value by a duration, an offset or the carry of its fraction.
#include "datetime/fields.h"

#include <tesselcore/date.h>
#include <tesselcore/datetime.h>

#include "datetime/array_form.h"
#include "datetime/interval.h"

namespace tessel::datetime {
namespace {

// Every month has these days, and but for October 1582 they follow each other.
constexpr int kShortestMonth = 28;

// Writes only the date of `out`, and nothing if the result is out of range. The fields are copied
// first, so `out` may be `value`.
Status add_days(const LdiDate& value, int64_t days, LdiDate& out) {
  date::CivilDate day = civil_date_of(value);
  const int64_t in_month = day.day + days;
  // Skips the day number when the day stays within 1 to 28 of a year after the reform: the 10th
  // plus 5 is simply the 15th. The 31st plus 1 gives 32 and takes the long way. Zero days keep
  // even an invalid date unchanged.
  if (days == 0 || (in_month >= 1 && in_month <= kShortestMonth && day.year > date::kReformYear)) {
    day.day = static_cast<int>(in_month);
  } else {
    const int64_t number = date::day_number(day) + days;
    // Checked in 64 bits, before the number is narrowed for civil_date.
    if (number < date::kFirstDayNumber || number > date::kLastDayNumber) return LDX_ERROR_YEAR;
    day = date::civil_date(static_cast<int32_t>(number));
  }
  set_date(out, day);
  return 0;
}

// Adds one to a field and returns whether it wrapped. An invalid field stays invalid.
bool wraps(ub1& field, ub1 last) {
  if (field > last) return false;
  field = field == last ? 0 : field + 1;
  return field == 0;
}

// Adds one second field by field, so that invalid fields survive. The marker is taken off first,
// as the minute could not wrap at 59 with it, and is put back only if the hour stays the same.
Status carry_second(LdiDate& value) {
  const bool marked = has_minute_marker(value);
  value = without_minute_marker(value);
  if (!wraps(value.second, 59) || !wraps(value.minute, 59)) {
    if (marked) value.minute += LDI_REPEATED_MINUTE_MARKER;
    return 0;
  }
  // A type without a date wraps from 23:59:59 to 00:00:00 and ends there.
  if (!wraps(value.hour, 23) || !has_date(value.type)) return 0;
  const ldxdate day = to_ldxdate(value);
  // A date that fails the check is not moved. The time has wrapped by then, and the carry still
  // counts as a success.
  if (ldxchki(nullptr, &day, LDX_FORM_INTERNAL) != 0) return 0;
  const Status status = add_days(value, 1, value);
  // A carry that lands in year 0 is written as year 1.
  if (value.year == 0) value.year = 1;
  return status;
}

}  // namespace

// The time and the type are written even when the date fails.
Status add_duration(const LdiDate& value, Duration duration, LdiDate& out) {
  // The time fields of a DATE may hold anything, and must not add days of their own.
  if (value.type == LDI_DATE && duration.is_whole_days()) {
    copy_time(value, out);
    out.type = LDI_DATE;
    return add_days(value, duration.seconds / date::kSecondsPerDay, out);
  }
  int64_t seconds = seconds_of_day(value) + duration.seconds;
  // The marker sits in the minute field, so seconds_of_day has counted it as minutes. The result
  // is written without it.
  if (has_minute_marker(value)) seconds -= LDI_REPEATED_MINUTE_MARKER * 60;
  int64_t nanoseconds = value.nanoseconds;
  if (duration.nanoseconds != 0) {
    // Floor division keeps the fraction positive: one nanosecond before a whole second borrows a
    // second and leaves 999,999,999.
    seconds += date::floor_div(nanoseconds + duration.nanoseconds, kNanosecondsPerSecond);
    nanoseconds = date::floor_mod(nanoseconds + duration.nanoseconds, kNanosecondsPerSecond);
  }
  // Rounds down too. 00:30:00 less an hour is -1800 seconds, which gives day -1 and 84600 seconds,
  // or 23:30:00.
  const int64_t days = date::floor_div(seconds, date::kSecondsPerDay);
  const auto in_day = static_cast<int32_t>(seconds - days * date::kSecondsPerDay);
  // `out` may be `value`: the time can be overwritten here because add_days reads only the date.
  set_time(out, date::time_of_day(in_day), static_cast<ub4>(nanoseconds));
  out.type = value.type;
  return add_days(value, days, out);
}

Status add_offset(const LdiDate& value, int64_t seconds, LdiDate& out) {
  const Status status = add_duration(value, {seconds}, out);
  // The date fields of a pure time may hold anything, so a failure to move them is dropped. The
  // type can be read from `out`, since add_duration writes it even on failure.
  return out.type == LDI_TIME || out.type == LDI_TIME_TZ ? 0 : status;
}

Status round_fraction(LdiDate& value, unsigned precision) {
  if (value.type == LDI_DATE || precision >= LDI_MAX_PRECISION) return 0;
  const ub4 unit = fraction_unit(precision);
  // Added in 64 bits, as an invalid field could overflow 32. With two digits, 126,000,000 becomes
  // 131,000,000 and is cut to 130,000,000, while 996,000,000 passes a full second and leaves 0
  // with a carry.
  uint64_t raised = uint64_t{value.nanoseconds} + unit / 2;
  const bool carries = raised >= kNanosecondsPerSecond;
  if (carries) raised -= kNanosecondsPerSecond;
  value.nanoseconds = static_cast<ub4>(raised) / unit * unit;
  return carries ? carry_second(value) : 0;
}

}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiDateIntertimeAdd(const LdiDate* value, const LdiInter* interval, LdiDate* out) {
  if (!is_interval_type(interval->type)) return LDI_ERROR_INTERVAL;
  return add_duration(*value, duration_of(*interval), *out);
}

ub4 LdiDateIntertimeSubtract(const LdiDate* value, const LdiInter* interval, LdiDate* out) {
  // Negation keeps the type, so the check in LdiDateIntertimeAdd still sees the caller's interval
  // type.
  const LdiInter opposite = negated(*interval);
  return LdiDateIntertimeAdd(value, &opposite, out);
}

// Turns UTC fields into wall-clock time by the value's own offset. Only date, time and type are
// written to `out`.
ub4 LdiTZ2T(const LdiDate* value, LdiDate* out) {
  return add_offset(*value, offset_of(*value), *out);
}

ub4 LdiT2TZ(const LdiDate* value, const LdiTZInter* zone, LdiDate* out) {
  out->zone_hour = static_cast<sb1>(zone->hours);
  out->zone_minute = static_cast<sb1>(zone->minutes);
  // The reverse of LdiTZ2T, hence the minus: 12:00 at +02:00 is stored as 10:00. The region in
  // `out` is not written.
  return add_offset(*value, -duration_of(*zone).seconds, *out);
}

ub4 LdiDateRoundFS(const LdiDate* value, LdiDate* out, ub1 precision) {
  *out = *value;
  // If the date cannot take the carry, `out` is left with the rounded time and the old date.
  return round_fraction(*out, precision);
}

ub4 LdiDateCopy(const LdiDate* value, LdiDate* out, ub1 precision) {
  return LdiDateRoundFS(value, out, precision);
}

ub4 LdiDateRoundFSarr(const LdiDate* const* values, ub4 count, LdiDate* const* outs,
                      const ub1* precisions, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                      ub4 flags) {
  const auto precision = column(precisions, flags, LDI_ROUND_ONE_PRECISION);
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiDateRoundFS(values[i], outs[i], precision[i]); });
}
