// The units to which a date can be truncated or rounded.
#pragma once

#include <tesselcore/date_format.h>

#include "date/arithmetic.h"

namespace tessel::date {

enum class Unit {
  kNone,
  kCentury,
  kYear,
  kIsoYear,
  kQuarter,
  kMonth,
  kIsoWeek,
  kWeekOfYear,
  kWeekOfMonth,
  kWeek,
  kDay,
  kHour,
  kMinute
};

constexpr Unit unit_of(ub4 code) {
  switch (code) {
    case LDX_ELEMENT_CC:
    case LDX_ELEMENT_SCC: return Unit::kCentury;
    case LDX_ELEMENT_Y:
    case LDX_ELEMENT_YY:
    case LDX_ELEMENT_YYY:
    case LDX_ELEMENT_YYYY:
    case LDX_ELEMENT_SYYYY:
    case LDX_ELEMENT_NYYYY:
    case LDX_ELEMENT_YEAR:
    case LDX_ELEMENT_SYEAR:
    case LDX_ELEMENT_RR:
    case LDX_ELEMENT_RRRR: return Unit::kYear;
    case LDX_ELEMENT_I:
    case LDX_ELEMENT_IY:
    case LDX_ELEMENT_IYY:
    case LDX_ELEMENT_IYYY: return Unit::kIsoYear;
    case LDX_ELEMENT_Q: return Unit::kQuarter;
    case LDX_ELEMENT_MM:
    case LDX_ELEMENT_MONTH:
    case LDX_ELEMENT_MON:
    case LDX_ELEMENT_RM: return Unit::kMonth;
    case LDX_ELEMENT_IW: return Unit::kIsoWeek;
    case LDX_ELEMENT_WW: return Unit::kWeekOfYear;
    case LDX_ELEMENT_W: return Unit::kWeekOfMonth;
    case LDX_ELEMENT_D:
    case LDX_ELEMENT_DAY:
    case LDX_ELEMENT_DY: return Unit::kWeek;
    case LDX_ELEMENT_DD:
    case LDX_ELEMENT_DDD:
    case LDX_ELEMENT_J: return Unit::kDay;
    case LDX_ELEMENT_HH24:
    case LDX_ELEMENT_HH12: return Unit::kHour;
    case LDX_ELEMENT_MI: return Unit::kMinute;
    default: return Unit::kNone;
  }
}

struct UnitRules {
  Unit unit;
  int first_day_of_week;  // for Unit::kWeek
  YearZero year_zero;
};

// Moves `date` to the start of the unit in which it lies or, with `round`, to the nearest such
// start. After a failure the date means nothing.
Error move_to_start(ldxdate& date, UnitRules rules, bool round);

}  // namespace tessel::date
