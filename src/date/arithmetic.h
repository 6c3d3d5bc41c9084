#pragma once

#include "date/value.h"

namespace tessel::date {

// The day count runs through a year 0. DATE moves a result in it to the next year. The date-time
// types leave it there, where the wall clock of a valid instant may well be.
enum class YearZero { kSkipped, kCounted };

// Moves `date` by an interval. It is left as it was when the result is out of range.
Error add_days_and_seconds(ldxdate& date, ldxdays interval,
                           YearZero year_zero = YearZero::kSkipped);

}  // namespace tessel::date
