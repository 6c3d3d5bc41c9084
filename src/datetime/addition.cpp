// A date-time value plus an interval.
#include <tesselcore/calendar.h>
#include <tesselcore/datetime.h>

#include "datetime/array_form.h"
#include "datetime/interval.h"
#include "datetime/region.h"
#include "locale/shortfall.h"

namespace tessel::datetime {
namespace {

// The offset is looked up again only for a zoned value that names a region, and only when the
// caller passes zone data. Region 0 means that there is none.
bool follows_region(const LdiDate& value, const ltzfile* zones) {
  return zones != nullptr && value.region != 0 &&
         (value.type == LDI_TIMESTAMP_TZ || value.type == LDI_TIMESTAMP_LTZ);
}

bool cannot_take_months(const LdiDate& value) {
  return value.type == LDI_TIME || value.type == LDI_TIME_TZ;
}

Status add_elapsed_time(const LdiDate& value, Duration duration, LdiDate& out,
                        const ltzfile* zones) {
  out = value;
  const Status status = add_duration(value, duration, out);
  if (!follows_region(out, zones)) return status;
  const Status lookup = refresh_offset(zones, out);
  // The lookup runs whatever add_duration returned, and its error outranks that status. It is
  // needed because the region's offset may differ between the old time and the new.
  return lookup != 0 ? lookup : status;
}

// The day is never moved to the end of a shorter month.
Status add_gregorian_months(const LdiDate& value, int64_t months, LdiDate& out,
                            const ltzfile* zones) {
  // Counting months from 0 lets one division split the sum: November 2023 plus 3 gives 10 + 3 =
  // 13, so February 2024. The division rounds down, so January less 1 gives -1, which is month 11
  // + 1 = 12 of the year before.
  const int64_t after_january = value.month - 1 + months;
  const int64_t year = value.year + date::floor_div(after_january, 12);
  // The year is still 64 bits wide here, so a huge interval fails before the cast to int could
  // wrap it into the valid range.
  if (!date::is_in_year_range(year)) return LDX_ERROR_YEAR;
  const date::CivilDate day{static_cast<int>(year),
                            static_cast<int>(date::floor_mod(after_january, 12)) + 1, value.day};
  // 31 January plus one month fails here, as February has no day 31. `out` is still unwritten.
  if (day.day > date::days_in_month(day.year, day.month) || date::is_in_reform_gap(day)) {
    return LDX_ERROR_DAY_NOT_IN_MONTH;
  }
  out = without_minute_marker(value);
  set_date(out, day);
  if (!follows_region(out, zones)) return 0;
  if (out.type == LDI_TIMESTAMP_LTZ) return refresh_offset(zones, out);
  // The UTC fields stay; the offset is that of the wall-clock time which the old offset gives them.
  WallClock found;
  if (const Status status = find_own_wall_clock(zones, out, found)) return status;
  // A wall-clock time can have two offsets, as in the hour that repeats when clocks go back; the
  // old offset is the one preferred.
  set_offset(out, found.preferring(offset_of(out)).offset);
  return 0;
}

// The value at another wall-clock date, and the same wall-clock time.
Status move_to_wall_clock(LdiDate value, const ldxdate& wall_clock, LdiDate& out,
                          const ltzfile* zones) {
  const LdiDateType type = value.type;
  set_date(value, date::civil_date_of(wall_clock));
  set_time(value, date::time_of(wall_clock), type == LDI_DATE ? 0 : value.nanoseconds);
  if (follows_region(value, zones)) {
    // As a plain timestamp the fields are taken for the wall-clock time that they now hold, and
    // not for UTC. The real type comes back below, and the conversion to UTC waits until then
    // because it needs the new offset.
    value.type = LDI_TIMESTAMP;
    if (const Status status = refresh_offset(zones, value)) return status;
  }
  out = with_type(value, type);
  return type == LDI_TIMESTAMP_TZ ? to_utc(out) : 0;
}

Status add_months(const lxhnd* handle, lxglo* glo, const LdiDate& value, const LdiInter& interval,
                  LdiDate& out, const ltzfile* zones) {
  if (cannot_take_months(value)) return LDI_ERROR_MISMATCH;
  if (handle != nullptr && handle->calendar != LX_CALENDAR_GREGORIAN) {
    const int64_t months = months_of(interval, months_in_year(handle));
    // lxeadm takes an sb4. A count that would not survive the cast is reported as a year out of
    // range, which so many months would reach anyway.
    if (months != static_cast<sb4>(months)) return LDX_ERROR_YEAR;
    ldxdate wall_clock;
    if (const Status status = LdiDateToLDX(&value, &wall_clock)) return status;
    // The watch must stand before lxeadm runs, and its report is read before the result is used.
    const locale::ShortfallWatch watch(*glo);
    const bool done = lxeadm(handle, &wall_clock, &wall_clock, static_cast<sb4>(months), glo) != 0;
    if (watch.report()) return LDX_ERROR_INTERNAL;
    // When lxeadm returns 0 its date is ignored and the value takes the Gregorian path below, with
    // the months counted afresh without the handle.
    if (done) {
      if (!date::is_in_year_range(wall_clock.year)) return LDX_ERROR_YEAR;
      return move_to_wall_clock(value, wall_clock, out, zones);
    }
  }
  return add_gregorian_months(value, months_of(interval), out, zones);
}

template <typename Operation>
Status run_additions(Operation operation, const LdiDate* const* values,
                     const LdiInter* const* intervals, ub4 count, LdiDate* const* outs,
                     StatusArray report, ub4 flags, const ltzfile* zones) {
  // Under its flag, one value or one interval serves all the pairs; `outs` still has an entry for
  // each pair.
  const auto value = column(values, flags, LDI_APPLY_ONE_VALUE);
  const auto interval = column(intervals, flags, LDI_APPLY_ONE_AMOUNT);
  return run_array_of_pairs(report, count, flags, [&](ub4 i) {
    return operation(value[i], interval[i], outs[i], zones);
  });
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiDateInterAddTZ(const lxhnd* handle, lxglo* glo, const LdiDate* value,
                      const LdiInter* interval, LdiDate* out, const ltzfile* zones) {
  if (!is_interval_type(interval->type)) return LDI_ERROR_INTERVAL;
  return is_year_month(interval->type)
             ? add_months(handle, glo, *value, *interval, *out, zones)
             : add_elapsed_time(*value, duration_of(*interval), *out, zones);
}

ub4 LdiDateInterAdd(const lxhnd* handle, lxglo* glo, const LdiDate* value, const LdiInter* interval,
                    LdiDate* out) {
  // Without zone data no offset is looked up, even for a value that names a region.
  return LdiDateInterAddTZ(handle, glo, value, interval, out, nullptr);
}

ub4 LdiDateInterAddTZISO(const LdiDate* value, const LdiInter* interval, LdiDate* out,
                         const ltzfile* zones) {
  // The null handle selects Gregorian months, and on that path `glo` is not used.
  return LdiDateInterAddTZ(nullptr, nullptr, value, interval, out, zones);
}

ub4 LdiDateInterAddGregorian(const LdiDate* value, const LdiInter* interval, LdiDate* out,
                             const ltzfile* zones, ub1 is_year_month) {
  if (!is_interval_type(interval->type)) return LDI_ERROR_INTERVAL;
  // The caller's flag picks the path here, not the interval's type.
  return is_year_month != 0 ? add_gregorian_months(*value, months_of(*interval), *out, zones)
                            : add_elapsed_time(*value, duration_of(*interval), *out, zones);
}

ub4 LdiDateInterSubtractTZ(const lxhnd* handle, lxglo* glo, const LdiDate* value,
                           const LdiInter* interval, LdiDate* out, const ltzfile* zones) {
  // Subtraction keeps the rules of addition: 31 March less one month fails, as February has no day
  // 31.
  const LdiInter opposite = negated(*interval);
  return LdiDateInterAddTZ(handle, glo, value, &opposite, out, zones);
}

ub4 LdiDateInterSubtract(const lxhnd* handle, lxglo* glo, const LdiDate* value,
                         const LdiInter* interval, LdiDate* out) {
  return LdiDateInterSubtractTZ(handle, glo, value, interval, out, nullptr);
}

ub4 LdiDateInterSubtractTZISO(const LdiDate* value, const LdiInter* interval, LdiDate* out,
                              const ltzfile* zones) {
  return LdiDateInterSubtractTZ(nullptr, nullptr, value, interval, out, zones);
}

ub4 LdiDateInterAddTZISOarr(const LdiDate* const* values, const LdiInter* const* intervals,
                            ub4 count, LdiDate* const* outs, LdiArrStatus* statuses,
                            ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones) {
  return run_additions(LdiDateInterAddTZISO, values, intervals, count, outs,
                       {statuses, statuses_size, failed}, flags, zones);
}

ub4 LdiDateInterSubtractTZISOarr(const LdiDate* const* values, const LdiInter* const* intervals,
                                 ub4 count, LdiDate* const* outs, LdiArrStatus* statuses,
                                 ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones) {
  return run_additions(LdiDateInterSubtractTZISO, values, intervals, count, outs,
                       {statuses, statuses_size, failed}, flags, zones);
}
