// The day form as a NUMBER of days with a fraction, and back.
#include <tesselcore/date.h>
#include <tesselcore/number.h>

#include "date/calendar_kernel.h"
#include "number/number.h"

using namespace tessel::number;
using tessel::date::kSecondsPerDay;

// Day 10 with 43200 seconds gives 10.5.
size_t ldxdyf(ldxctx*, const ldxdays* days, ub1* number) {
  size_t length = 0;
  write_copy({number, &length}, Number(days->day) + Number(days->seconds) / Number(kSecondsPerDay));
  return length;
}

// The first byte holds the length and the digits follow it, so `number` needs one byte more than
// for ldxdyf().
void ldxdyfl(ldxctx* context, const ldxdays* days, ub1* number) {
  number[0] = static_cast<ub1>(ldxdyf(context, days, number + 1));
}

void ldxftd(ldxctx*, const ub1* number, size_t length, ldxdays* days) {
  const View count(number, length);
  *days = {clamped_integer_part<sb4>(count), 0};
  // A whole part that does not fit the day keeps the clamped day with 0 seconds.
  if (!integer_part<sb4>(count)) return;
  const Number seconds = (count - Number(days->day)) * Number(kSecondsPerDay);
  days->seconds = clamped_integer_part<sb4>(Number::from(lnxrou, seconds, 0));
  const int sign = count.negative() ? -1 : 1;
  // Rounding can fill up a day: 1.999999 leaves 86399.9136 seconds, which round to 86400 and
  // become day 2 with 0 seconds. A negative number reaches -86400 instead and moves the day down.
  // At the limits the day stays, since one more step would overflow.
  if (days->seconds == sign * kSecondsPerDay) {
    days->seconds = 0;
    if (days->day != INT32_MAX && days->day != INT32_MIN) days->day += sign;
  }
}

ub4 ldxdyfarr(ldxctx* context, const ldxdays* const* days, ub1* const* numbers, size_t* lengths,
              ub4 count) {
  for (ub4 i = 0; i < count; ++i) lengths[i] = ldxdyf(context, days[i], numbers[i]);
  return 0;
}

ub4 ldxftdarr(ldxctx* context, const ub1* const* numbers, const size_t* lengths, ub4 count,
              ldxdays* const* days) {
  for (ub4 i = 0; i < count; ++i) ldxftd(context, numbers[i], lengths[i], days[i]);
  return 0;
}
