// The time at which the zone data is asked about a value.
#pragma once

#include <tesselcore/datetime.h>

#include "datetime/types.h"

namespace tessel::datetime {

// The value's fields as a TIMESTAMP. A time of day alone is taken on today's UTC date.
inline LdiDate as_query(const LdiDate& value) {
  LdiDate query = with_type(value, LDI_TIMESTAMP);
  const LdiTZInter utc = {.type = LDI_DAY_TO_SECOND};
  LdiDate now;
  if (!has_date(value.type) && sLdiGetDate(&now, LDI_TIMESTAMP_TZ, &utc, nullptr) == 0) {
    query.year = now.year;
    query.month = now.month;
    query.day = now.day;
  }
  return query;
}

}  // namespace tessel::datetime
