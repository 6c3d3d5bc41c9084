// Truncating and rounding a date-time value. The work is done on its wall-clock time: by the rules
// of DATE down to the minute, and on the fraction below that. In a region the result is then placed
// among the changes of the clocks.
#include "date/rounding.h"

#include <tesselcore/datetime.h>
#include <tesselcore/datetime_model.h>

#include <cstdlib>
#include <optional>

#include "date/context.h"
#include "datetime/array_form.h"
#include "datetime/region.h"

namespace tessel::datetime {
namespace {

// The fractional digits that a unit keeps, if it is the second or less.
std::optional<unsigned> digits_of(ub1 code) {
  if (code == LDX_ELEMENT_SS) return 0;
  if (code == LDI_UNIT_F) return 1;
  if (code == LDI_ELEMENT_FF) return 2;
  if (code >= LDI_UNIT_FFF && code <= LDI_UNIT_FFF + 5) return 3 + code - LDI_UNIT_FFF;
  return std::nullopt;
}

// The two families of models share their codes, but for one.
date::Unit calendar_unit_of(ub1 code) {
  if (code == LDI_ELEMENT_NYYYY) return date::Unit::kYear;
  return code == LDX_ELEMENT_NYYYY ? date::Unit::kNone : date::unit_of(code);
}

// The length of a unit of the time of day, where a fraction counts as a second; 0 for any other.
int seconds_in_unit(ub1 code) {
  if (digits_of(code)) return 1;
  const date::Unit unit = calendar_unit_of(code);
  if (unit == date::Unit::kMinute) return 60;
  return unit == date::Unit::kHour ? 3600 : 0;
}

struct Rounding {
  const lxhnd* handle;
  lxglo* glo;
  ub1 code;
  bool to_nearest;
  bool refuse_ambiguous;
  const ltzfile* zones;

  Status apply(LdiDate& value) const {
    if (!is_date_time_type(value.type)) return 0;
    value = without_minute_marker(value);
    if (value.type == LDI_TIME_TZ) return apply_to_zoned_time(value);
    if (value.type == LDI_TIMESTAMP_TZ) return apply_to_zoned_timestamp(value);
    if (value.type != LDI_TIMESTAMP_LTZ || value.region == 0) return apply_to_fields(value);
    return apply_to_local_timestamp(value);
  }

  Status apply_to_zoned_time(LdiDate& value) const {
    const sb4 recorded_offset = offset_of(value);
    if (const Status status = refresh_offset(zones, value)) return status;
    if (const Status status = to_wall_clock(value)) return status;
    if (const Status status = apply_to_fields(value)) return status;
    if (!to_nearest) set_offset(value, recorded_offset);
    value.region = 0;
    return to_utc(value);
  }

  Status apply_to_zoned_timestamp(LdiDate& value) const {
    if (const Status status = refresh_offset(zones, value)) return status;
    if (const Status status = to_wall_clock(value)) return status;
    WallClock found;
    const Status status =
        value.region != 0 ? apply_in_region(value, found) : apply_to_fields(value);
    return status != 0 ? status : to_utc(value);
  }

  Status apply_to_local_timestamp(LdiDate& value) const {
    WallClock found;
    if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
    set_offset(value, found.preferring(offset_of(value)).offset);
    if (found.skipped) {
      if (const Status status = follow_clocks(zones, value)) return status;
    }
    if (const Status status = apply_in_region(value, found)) return status;
    mark_repeated_time(found, value);
    return 0;
  }

  // The fields are a wall-clock time under the value's offset, before and after. If the region's
  // clocks do not show the new one within a unit of the time of day, it is the instant that has
  // been rounded. `found` is what the rules say about the result.
  Status apply_in_region(LdiDate& value, WallClock& found) const {
    const int reach = seconds_in_unit(code);
    const int64_t start = seconds_of(value) - offset_of(value);
    if (const Status status = apply_to_fields(value)) return status;
    if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
    const sb4 offset = found.preferring(offset_of(value)).offset;
    const bool is_near =
        offset == offset_of(value) || std::abs(seconds_of(value) - offset - start) < reach;
    if (reach == 0 || (!found.skipped && is_near)) {
      set_offset(value, offset);
    } else {
      if (const Status status = follow_clocks(zones, value)) return status;
      if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
    }
    return found.refusal(refuse_ambiguous);
  }

  Status apply_to_fields(LdiDate& value) const {
    const bool is_time_unit = seconds_in_unit(code) != 0;
    if (!(is_time_unit ? has_time(value.type) : has_date(value.type))) return LDX_ERROR_UNIT;
    const std::optional<unsigned> digits = digits_of(code);
    if (!digits) return apply_calendar_unit(value, calendar_unit_of(code));
    if (to_nearest && !has_date(value.type)) return round_fraction(value, *digits);
    // Unlike the carry of round_fraction(), this addition counts through year 0.
    const ub4 unit = fraction_unit(*digits);
    const Status status = to_nearest ? add_duration(value, {0, unit / 2}, value) : 0;
    value.nanoseconds -= value.nanoseconds % unit;
    return status;
  }

  Status apply_calendar_unit(LdiDate& value, date::Unit unit) const {
    constexpr date::CivilDate kAnyDay{2000, 1, 1};
    ldxdate moved = date::make_date(has_date(value.type) ? civil_date_of(value) : kAnyDay,
                                    time_of(plain_fields(value)));
    const int first_day =
        unit == date::Unit::kWeek ? date::first_day_of_week(handle, *glo) : date::kSunday;
    const date::UnitRules rules = {unit, first_day, date::YearZero::kCounted};
    if (const date::Error error = date::move_to_start(moved, rules, to_nearest)) {
      return static_cast<Status>(error);
    }
    if (has_date(value.type)) set_date(value, date::civil_date_of(moved));
    if (has_time(value.type) || to_nearest) set_time(value, date::time_of(moved), 0);
    return 0;
  }
};

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiTruncate(const lxhnd* handle, lxglo* glo, const LdiDate* value, ub1 unit, LdiDate* out,
                ub1 refuse_ambiguous, const ltzfile* zones) {
  *out = *value;
  return Rounding{handle, glo, unit, false, refuse_ambiguous != 0, zones}.apply(*out);
}

ub4 LdiRound(const lxhnd* handle, lxglo* glo, const LdiDate* value, ub1 unit, LdiDate* out,
             ub1 refuse_ambiguous, const ltzfile* zones) {
  *out = *value;
  return Rounding{handle, glo, unit, true, refuse_ambiguous != 0, zones}.apply(*out);
}

ub4 LdiRoundarr(const lxhnd* handle, lxglo* glo, const LdiDate* const* values, ub4 count,
                const ub1* units, LdiDate* const* outs, const ub1* refuse_ambiguous,
                LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                const ltzfile* zones) {
  const auto unit = column(units, flags, LDI_ROUND_ONE_UNIT);
  const auto refuse = column(refuse_ambiguous, flags, LDI_ROUND_ONE_CHECK);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiRound(handle, glo, values[i], unit[i], outs[i], refuse[i], zones);
  });
}
