// The day form as a NUMBER of days with a fraction, and back.
#include <tesselcore/date.h>
#include <tesselcore/number.h>

#include "date/calendar_kernel.h"

namespace {

// Each with its length byte.
constexpr lnxnum kSecondsInDay[] = {0x03, 0xC3, 0x09, 0x41};
constexpr lnxnum kHalf[] = {0x02, 0xC0, 0x33};

struct Number {
  explicit Number(sb4 value) { lnxmin(&value, sizeof value, LNX_SIGNED, bytes, nullptr); }
  lnxnum bytes[LNX_PREFIXED_SIZE];
};

}  // namespace

size_t ldxdyf(ldxctx*, const ldxdays* days, ub1* number) {
  Number fraction(days->seconds);
  lnxdiv(fraction.bytes, 0, kSecondsInDay, 0, fraction.bytes, nullptr);
  size_t length;
  lnxadd(Number(days->day).bytes, 0, fraction.bytes, 0, number, &length);
  return length;
}

void ldxdyfl(ldxctx* context, const ldxdays* days, ub1* number) {
  number[0] = static_cast<ub1>(ldxdyf(context, days, number + 1));
}

void ldxftd(ldxctx*, const ub1* number, size_t length, ldxdays* days) {
  *days = {};
  if (lnxsni(number, length, &days->day, sizeof days->day, LNX_SIGNED) == LNX_INT_OVERFLOW) return;
  lnxnum seconds[LNX_PREFIXED_SIZE];
  lnxsub(number, length, Number(days->day).bytes, 0, seconds, nullptr);
  lnxmul(seconds, 0, kSecondsInDay, 0, seconds, nullptr);
  const int sign = lnxsgn(number, length) < 0 ? -1 : 1;
  (sign < 0 ? lnxsub : lnxadd)(seconds, 0, kHalf, 0, seconds, nullptr);
  lnxsni(seconds, 0, &days->seconds, sizeof days->seconds, LNX_SIGNED);
  if (days->seconds == sign * tessel::date::kSecondsPerDay) {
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
