// What each type of date-time and interval value holds. Any code may be asked about: an unknown one
// holds nothing.
#pragma once

#include <tesselcore/datetime_value.h>

#include <cstdint>
#include <iterator>

#include "base/decimal.h"

namespace tessel::datetime {

// 0 or a message number.
using Status = ub4;

inline constexpr int32_t kNanosecondsPerSecond = 1'000'000'000;

// LDI_PART_ bits.
inline unsigned parts_of(ub4 type) { return type < std::size(LdiDateCode) ? LdiDateCode[type] : 0; }
inline bool is_date_time_type(ub4 type) { return parts_of(type) != 0; }
inline bool has_date(ub4 type) { return (parts_of(type) & LDI_PART_DATE) != 0; }
inline bool has_time(ub4 type) { return (parts_of(type) & LDI_PART_TIME) != 0; }

// Whether the fields are UTC, with an offset beside them.
inline bool has_zone(ub4 type) { return (parts_of(type) & LDI_PART_ZONE) != 0; }

// LDI_HOLDS_ bits.
inline unsigned fields_of(ub4 type) {
  return type < std::size(LdiTypeCode) ? LdiTypeCode[type] : 0;
}
inline bool is_interval_type(ub4 type) { return fields_of(type) != 0; }
inline bool is_year_month(ub4 type) { return fields_of(type) >= LDI_HOLDS_MONTHS; }
inline bool holds(ub4 type, unsigned fields) { return (fields_of(type) & fields) == fields; }
inline bool is_zone_type(ub4 type) { return holds(type, LDI_HOLDS_HOURS | LDI_HOLDS_MINUTES); }

// The nanoseconds in one unit of the last digit that `precision` keeps.
inline ub4 fraction_unit(unsigned precision) {
  return precision < LDI_MAX_PRECISION ? power_of_ten(LDI_MAX_PRECISION - precision) : 1;
}

inline bool has_minute_marker(const LdiDate& value) {
  return value.type == LDI_TIMESTAMP_LTZ && value.minute >= LDI_REPEATED_MINUTE_MARKER;
}

inline LdiDate without_minute_marker(LdiDate value) {
  if (has_minute_marker(value)) value.minute -= LDI_REPEATED_MINUTE_MARKER;
  return value;
}

inline LdiDate with_type(LdiDate value, LdiDateType type) {
  value.type = type;
  return value;
}

}  // namespace tessel::datetime
