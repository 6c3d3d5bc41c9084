// NUMBER results and operands of the date-time operations.
#pragma once

#include "datetime/types.h"
#include "number/number.h"

namespace tessel::datetime {

using number::integer_part;
using number::Number;

// Without `length` the length byte is written first.
inline void write_number(number::View value, ub1* out, ub4* length) {
  size_t written = 0;
  number::write_copy({out, length != nullptr ? &written : nullptr}, value);
  if (length != nullptr) *length = static_cast<ub4>(written);
}

inline Number seconds_with_fraction(int64_t seconds, int64_t nanoseconds) {
  return Number(nanoseconds) / Number(kNanosecondsPerSecond) + Number(seconds);
}

}  // namespace tessel::datetime
