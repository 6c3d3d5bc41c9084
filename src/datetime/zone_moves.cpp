// The same instant in another zone.
#include <tesselcore/datetime.h>

#include "datetime/array_form.h"
#include "datetime/region.h"

namespace tessel::datetime {
namespace {

// Within one region nothing moves, but the wall-clock time must exist.
Status confirm_in_own_region(LdiDate& value, const ltzfile* zones) {
  WallClock found;
  if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
  set_offset(value, found.preferring(offset_of(value)).offset);
  return found.skipped ? LDI_ERROR_INCONSISTENT : 0;
}

Status move_local_timestamp(LdiDate& value, const LdiTZInter& zone, const ltzfile* zones) {
  if (zone.region != 0 && zone.region == value.region) return confirm_in_own_region(value, zones);
  if (const Status status = refresh_offset(zones, value)) return status;
  const sb4 old_offset = offset_of(value);
  LdiDate instant = with_type(value, LDI_TIMESTAMP_TZ);
  set_zone(instant, zone);
  if (zone.region != 0) {
    if (const Status status = add_offset(instant, -old_offset, instant)) return status;
    if (const Status status = refresh_offset(zones, instant)) return status;
  }
  set_zone(value, zone_of(instant));
  return add_offset(value, offset_of(value) - old_offset, value);
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiTimeZoneAdjust(const LdiDate* value, const LdiTZInter* zone, LdiDate* out,
                      const ltzfile* zones) {
  if (value->type != LDI_TIMESTAMP_LTZ) return LDI_ERROR_INCONSISTENT;
  *out = without_minute_marker(*value);
  return move_local_timestamp(*out, *zone, zones);
}

ub4 LdiTimeZoneShift(const LdiDate* value, ub1 refuse_ambiguous, const LdiTZInter* zone,
                     LdiDate* out, const ltzfile* zones) {
  if (!has_zone(value->type) || !is_zone_type(zone->type)) return LDI_ERROR_INCONSISTENT;
  *out = *value;
  set_zone(*out, *zone);
  if (const Status status = refresh_offset(zones, *out)) return status;
  if (zone->region == 0 || refuse_ambiguous == 0) return 0;
  WallClock found;
  const Status status = find_own_wall_clock(zones, *out, found);
  return status != 0 ? status : found.refusal(true);
}

ub4 LdiTimeZoneShiftarr(const LdiDate* const* values, ub4 count, const ub1* refuse_ambiguous,
                        const LdiTZInter* const* targets, LdiDate* const* outs,
                        LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                        const ltzfile* zones) {
  const auto refuse = column(refuse_ambiguous, flags, LDI_SHIFT_ONE_CHECK);
  const auto zone = column(targets, flags, LDI_SHIFT_ONE_ZONE);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiTimeZoneShift(values[i], refuse[i], zone[i], outs[i], zones);
  });
}
