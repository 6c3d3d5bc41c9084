// Truncating and rounding a date-time value. The work is done on its wall-clock time: by the rules
// of DATE down to the minute, and on the fraction below that.
#include "date/rounding.h"

#include <tesselcore/datetime.h>
#include <tesselcore/datetime_model.h>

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

struct Rounding {
  const lxhnd* handle;
  lxglo* glo;
  ub1 code;
  bool to_nearest;
  bool refuse_ambiguous;
  const ltzfile* zones;

  Status apply(LdiDate& value) const {
    if (!is_date_time_type(value.type)) return 0;
    if (has_zone(value.type)) return apply_to_utc_fields(value);
    value = without_minute_marker(value);
    if (const Status status = apply_to_fields(value)) return status;
    if (value.type != LDI_TIMESTAMP_LTZ || value.region == 0) return 0;
    WallClock found;
    if (const Status status = place(value, found)) return status;
    if (found.repeated && found.preferring(offset_of(value)).daylight == 0) {
      value.minute += LDI_REPEATED_MINUTE_MARKER;
    }
    return 0;
  }

  Status apply_to_utc_fields(LdiDate& value) const {
    const sb4 recorded_offset = offset_of(value);
    if (const Status status = refresh_offset(zones, value)) return status;
    if (const Status status = to_wall_clock(value)) return status;
    if (const Status status = apply_to_fields(value)) return status;
    if (value.type == LDI_TIME_TZ) {
      if (!to_nearest) set_offset(value, recorded_offset);
      value.region = 0;
    } else if (value.region != 0) {
      WallClock found;
      if (const Status status = place(value, found)) return status;
      set_offset(value, found.preferring(offset_of(value)).offset);
    }
    return to_utc(value);
  }

  Status place(const LdiDate& wall_clock, WallClock& found) const {
    const Status status = find_wall_clock(zones, wall_clock.region, wall_clock, found);
    return status != 0 ? status : found.refusal(refuse_ambiguous);
  }

  Status apply_to_fields(LdiDate& value) const {
    const std::optional<unsigned> digits = digits_of(code);
    const date::Unit unit = calendar_unit_of(code);
    const bool is_time_unit = digits || unit == date::Unit::kHour || unit == date::Unit::kMinute;
    if (!(is_time_unit ? has_time(value.type) : has_date(value.type))) return LDX_ERROR_UNIT;
    if (!digits) return apply_calendar_unit(value, unit);
    if (to_nearest) return round_fraction(value, *digits);
    value.nanoseconds -= value.nanoseconds % fraction_unit(*digits);
    return 0;
  }

  Status apply_calendar_unit(LdiDate& value, date::Unit unit) const {
    constexpr date::CivilDate kAnyDay{2000, 1, 1};
    ldxdate moved = date::make_date(has_date(value.type) ? civil_date_of(value) : kAnyDay,
                                    time_of(plain_fields(value)));
    const int first_day =
        unit == date::Unit::kWeek ? date::first_day_of_week(handle, *glo) : date::kSunday;
    if (const date::Error error = date::move_to_start(moved, unit, to_nearest, first_day)) {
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
  const auto unit = column(units, flags, 0x2);
  const auto refuse = column(refuse_ambiguous, flags, 0x4);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiRound(handle, glo, values[i], unit[i], outs[i], refuse[i], zones);
  });
}
