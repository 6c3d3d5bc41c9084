// The present as a date-time value. Only here does the system's own time zone count.
#include "platform/system/clock.h"

#include <tesselcore/datetime.h>

#include "datetime/region.h"

namespace tessel::datetime {
namespace {

constexpr ub8 kLazyDateMarker = 0x534C44494C415A59;

LdiDate fields_of(const std::tm& time) {
  LdiDate value{};
  set_date(value, {static_cast<sb2>(time.tm_year) + 1900, time.tm_mon + 1, time.tm_mday});
  set_time(value, {time.tm_hour, time.tm_min, time.tm_sec}, 0);
  return value;
}

// 0 for one that no value could hold.
sb4 system_offset(const std::tm& local) {
  const long offset = local.tm_gmtoff;
  return offset > -16 * 3600 && offset <= 15 * 3600 ? static_cast<sb4>(offset) : 0;
}

// All fields, whatever the type holds.
bool break_down(std::time_t seconds, ub4 type, const LdiTZInter* session, LdiDate& value) {
  std::tm fields;
  if (has_zone(type) && session != nullptr) {
    if (!platform::to_utc(seconds, fields)) return false;
    value = fields_of(fields);
    set_zone(value, *session);
    return true;
  }
  if (!platform::to_local_time(seconds, fields)) return false;
  value = fields_of(fields);
  if (!has_zone(type)) return true;
  // This costs less than asking the system for UTC too.
  value.type = LDI_TIMESTAMP_TZ;
  if (add_offset(value, -fields.tm_gmtoff, value) != 0) return false;
  set_offset(value, system_offset(fields));
  return true;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 sLdiInitLazyDt(LdiLazyDate* reading) {
  *reading = {.marker = kLazyDateMarker};
  timeval now;
  if (!platform::read_clock(now)) return LDI_ERROR_INCONSISTENT;
  reading->seconds = now.tv_sec;
  reading->microseconds = now.tv_usec;
  return 0;
}

ub4 sLdiGetLazyDt(const LdiLazyDate* reading, LdiDate* out, ub4 type, const LdiTZInter* session,
                  const ltzfile* zones) {
  *out = {};
  if (reading->marker != kLazyDateMarker) return LDI_ERROR_INCONSISTENT;
  out->type = static_cast<LdiDateType>(type);
  if (type < LDI_DATE || type > LDI_TIMESTAMP_TZ) return LDI_ERROR_TYPE;
  LdiDate value;
  if (!break_down(reading->seconds, type, session, value)) return LDI_ERROR_INCONSISTENT;
  value.nanoseconds = static_cast<ub4>(reading->microseconds) * 1000;
  // Even a TIME is looked up on the day of the reading, which it then keeps.
  value.type = LDI_TIMESTAMP_TZ;
  if (const Status status = refresh_offset(zones, value)) return status;
  if (!has_date(type) && value.region == 0) set_date(value, {});
  *out = plain_fields(with_type(value, out->type));
  return 0;
}

ub4 sLdiGetDate(LdiDate* out, ub4 type, const LdiTZInter* session, const ltzfile* zones) {
  LdiLazyDate now;
  if (const Status status = sLdiInitLazyDt(&now)) {
    *out = {};
    return status;
  }
  return sLdiGetLazyDt(&now, out, type, session, zones);
}
