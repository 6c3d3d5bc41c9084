// The validity check of date-time values, and their construction.
#include <tesselcore/date.h>
#include <tesselcore/datetime.h>

#include <cstdlib>

#include "base/bytes.h"
#include "datetime/array_form.h"
#include "datetime/region.h"
#include "datetime/stored_date.h"

namespace tessel::datetime {
namespace {

// Finds the faults of date-time values in three forms and builds new values from separate parts.
// LdiDateCheck() picks the path by form: fields go to faults_of(), stored bytes are decoded by
// stored_faults() and then take the same path, and day numbers go straight to ldxchki(). The
// answer is a set of bits, so one call can report several faults. LdiDateConstructN() reuses
// faults_of() but has error_of() reduce the bits to one error, and rounds last, when the fields
// have passed the check.
constexpr ub4 kUnknownType = 1;
constexpr int kMaxZoneHour = 15;

bool has_offset(ub4 type) { return has_zone(type) || type == LDI_TIMESTAMP_LTZ; }

// As in -3 hours and 30 minutes, which would be meant for -03:30 and be taken for -02:30.
bool has_mixed_signs(const LdiDate& value) {
  // The product is negative only if the signs differ: -3 and -30 give 90 and pass. So do 0 and
  // -30, which give 0, since an offset of less than an hour has its sign in the minutes alone.
  return has_offset(value.type) && value.zone_hour * value.zone_minute < 0;
}

ub4 faults_of(const LdiDate& value) {
  if (!is_date_time_type(value.type)) return kUnknownType;
  ub4 faults = 0;
  if (has_date(value.type)) {
    const ldxdate day = date::make_date(civil_date_of(value));
    // Starts the set with the faults of the calendar day; those of the time and the zone are added
    // to it below.
    faults = ldxchki(nullptr, &day, LDX_FORM_INTERNAL);
  }
  if (has_time(value.type)) {
    if (value.hour > 23) faults |= LDX_FAULT_HOUR;
    // The minute may carry a marker, which would make a good value look out of range.
    if (without_minute_marker(value).minute > 59) faults |= LDX_FAULT_MINUTE;
    if (value.second > 59) faults |= LDX_FAULT_SECOND;
  }
  const bool zone_is_valid = std::abs(value.zone_hour) <= kMaxZoneHour &&
                             std::abs(value.zone_minute) <= 59 && value.region <= LDI_MAX_REGION;
  return has_offset(value.type) && !zone_is_valid ? faults | LDI_FAULT_ZONE : faults;
}

// A time byte of 0 decodes as 255, which is a fault already.
ub4 stored_faults(const ub1* bytes, LdiDateType type) {
  // The type decides how the bytes are laid out, so an unknown one must be turned away before
  // decoding.
  if (!is_date_time_type(type)) return kUnknownType;
  const LdiDate value = StoredLayout(type, false).decode(bytes);
  return faults_of(value) | (value.hour == UINT8_MAX ? LDX_FAULT_HOUR_UNDER : 0) |
         (value.minute == UINT8_MAX ? LDX_FAULT_MINUTE_UNDER : 0) |
         (value.second == UINT8_MAX ? LDX_FAULT_SECOND_UNDER : 0);
}

// Reports the largest unit at fault: month 13 together with hour 25 gives the error of the month.
// A fault that no line names, such as that of the zone, ends as the region error.
Status error_of(ub4 faults) {
  if (faults & (LDX_FAULT_YEAR | LDX_FAULT_YEAR_ZERO)) return LDX_ERROR_YEAR;
  if (faults & LDX_FAULT_MONTH) return LDX_ERROR_MONTH;
  if (faults & (LDX_FAULT_DAY | LDX_FAULT_REFORM_GAP)) return LDX_ERROR_DAY;
  if (faults & LDX_FAULT_HOUR) return LDX_ERROR_HOUR24;
  if (faults & LDX_FAULT_MINUTE) return LDX_ERROR_MINUTE;
  if (faults & LDX_FAULT_SECOND) return LDX_ERROR_SECOND;
  return faults != 0 ? LDI_ERROR_REGION_NOT_FOUND : 0;
}

Status place_in_region(const lxhnd* handle, lxglo* glo, const char* region, const ltzfile* zones,
                       LdiDate& value) {
  char name[256];  // a copy, which ltzID() may change
  copy_terminated(name, region);
  if (const ub4 status = ltzID(handle, glo, zones, name, &value.region)) return zone_error(status);
  // Overwrites the offset that the caller passed, so that zone_hour and zone_minute have no say
  // once a region is named.
  set_offset(value, LTZ_NO_PREFERENCE);
  return refresh_offset(zones, value);
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiDateCheck(const void* value, ub1 form, LdiDateType type) {
  switch (form) {
    case LDI_FORM_DATE: return faults_of(*static_cast<const LdiDate*>(value));
    case LDI_FORM_DAYS: return ldxchki(nullptr, value, LDX_FORM_DAYS);
    case LDI_FORM_STORED_DATE: return stored_faults(static_cast<const ub1*>(value), type);
    default: return LDX_FAULT_FORM;
  }
}

ub4 LdiDateCheckarr(const void* const* values, const ub1* forms, ub4 count,
                    const LdiDateType* types, LdiArrStatus* statuses, ub4 statuses_size,
                    ub4* failed, ub4 flags) {
  const auto form = column(forms, flags, LDI_CHECK_ONE_FORM);
  const auto type = column(types, flags, LDI_CHECK_ONE_TYPE);
  return run_array({statuses, statuses_size, failed}, count, flags,
                   [&](ub4 i) { return LdiDateCheck(values[i], form[i], type[i]); });
}

ub4 LdiDateConstructN(const lxhnd* handle, lxglo* glo, LdiDate* out, sb2 year, ub1 month, ub1 day,
                      ub1 hour, ub1 minute, ub1 second, ub4 nanoseconds, ub1 precision,
                      LdiDateType type, sb1 zone_hour, sb1 zone_minute, const char* region,
                      const ltzfile* zones) {
  *out = {year, month, day, hour, minute, second, nanoseconds, zone_hour, zone_minute, type, 0};
  // This comes before the check because it fills in the offset that faults_of() then tests. *out
  // already holds the parts, and keeps them when a later step fails.
  if (region != nullptr) {
    if (const Status status = place_in_region(handle, glo, region, zones, *out)) return status;
  }
  if (const Status status = error_of(faults_of(*out))) return status;
  return has_mixed_signs(*out) ? Status{LDI_ERROR_REGION_NOT_FOUND}
                               : round_instant(zones, *out, precision);
}

ub4 LdiDateConstruct(LdiDate* out, sb2 year, ub1 month, ub1 day, ub1 hour, ub1 minute, ub1 second,
                     ub4 nanoseconds, ub1 precision, LdiDateType type, sb1 zone_hour,
                     sb1 zone_minute, const char* region, const ltzfile* zones) {
  // The handle and glo matter only to ltzID(), which gets null for both when a region is named.
  return LdiDateConstructN(nullptr, nullptr, out, year, month, day, hour, minute, second,
                           nanoseconds, precision, type, zone_hour, zone_minute, region, zones);
}
