#pragma once

#include "date/value.h"

namespace tessel::date {

// Moves `date` by an interval. It is left as it was when the result is out of range.
Error add_days_and_seconds(ldxdate& date, ldxdays interval);

}  // namespace tessel::date
