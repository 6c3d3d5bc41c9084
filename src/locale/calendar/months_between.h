// The months between two dates as a NUMBER, for the Gregorian calendar and the others alike.
#pragma once

#include <tesselcore/date_value.h>
#include <tesselcore/number.h>

namespace tessel::calendar {

// `to` and `from` are dates of one calendar. Returns the length; `number` gets no length byte.
inline size_t months_between(const ldxdate& to, const ldxdate& from, int months_in_year,
                             bool both_end_their_months, lnxnum* number) {
  size_t length;
  const sb4 months = months_in_year * (to.year - from.year) + to.month - from.month;
  lnxmin(&months, sizeof months, LNX_SIGNED, number, &length);
  if (to.day == from.day || both_end_their_months) return length;

  static constexpr lnxnum kSecondsIn31Days[] = {0x04, 0xC4, 0x03, 0x44, 0x55};  // 2678400
  const sb4 hours = (to.day - from.day) * 24 + to.hour - from.hour;
  const sb4 seconds = (hours * 60 + to.minute - from.minute) * 60 + to.second - from.second;
  lnxnum fraction[LNX_PREFIXED_SIZE];
  lnxmin(&seconds, sizeof seconds, LNX_SIGNED, fraction, nullptr);
  lnxdiv(fraction, 0, kSecondsIn31Days, 0, fraction, nullptr);
  lnxadd(number, length, fraction, 0, number, &length);
  return length;
}

}  // namespace tessel::calendar
