// The fields of an interval as its SQL text has them: "1-06", "3 12:30:15".
#pragma once

#include <span>

#include "datetime/types.h"

namespace tessel::datetime {

struct IntervalField {
  unsigned bit;  // LDI_HOLDS_
  sb4 LdiInter::*member;
  // These three apply when the field is not the leading one.
  char separator;  // before it
  uint32_t limit;  // one unit of the field before
  Status error;
};

inline constexpr IntervalField kIntervalFields[] = {
    {LDI_HOLDS_YEARS, &LdiInter::years},
    {LDI_HOLDS_MONTHS, &LdiInter::months, '-', 12, LDX_ERROR_MONTH},
    {LDI_HOLDS_DAYS, &LdiInter::days},
    {LDI_HOLDS_HOURS, &LdiInter::hours, ' ', 24, LDX_ERROR_HOUR24},
    {LDI_HOLDS_MINUTES, &LdiInter::minutes, ':', 60, LDX_ERROR_MINUTE},
    {LDI_HOLDS_SECONDS, &LdiInter::seconds, ':', 60, LDX_ERROR_SECOND}};

// Those that a type holds, the leading one first; none for an unknown type.
inline std::span<const IntervalField> interval_fields(ub4 type) {
  std::span<const IntervalField> fields = kIntervalFields;
  while (!fields.empty() && !holds(type, fields.front().bit)) fields = fields.subspan(1);
  while (!fields.empty() && !holds(type, fields.back().bit))
    fields = fields.first(fields.size() - 1);
  return fields;
}

}  // namespace tessel::datetime
