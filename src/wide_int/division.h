// Division of wide integers, built on the processor's division of two words by one.
#pragma once

#include "wide_int/wide_int.h"

namespace tessel::wide_int {

// (high, low) / divisor, which must exceed `high`. The remainder is left in `high`.
inline uint64_t divide_words(uint64_t& high, uint64_t low, uint64_t divisor) {
  asm("divq %[divisor]" : "+a"(low), "+d"(high) : [divisor] "r"(divisor) : "cc");
  return low;
}

// Divides an unsigned value in place and returns the remainder.
template <size_t N>
uint64_t divide_by_word(WideInt<N>& value, uint64_t divisor) {
  uint64_t remainder = 0;
  for (size_t i = N; i-- > 0;) {
    if (remainder != 0 || value.words[i] != 0) {
      value.words[i] = divide_words(remainder, value.words[i], divisor);
    }
  }
  return remainder;
}

template <size_t N>
struct Division {
  WideInt<N> quotient;
  WideInt<N> remainder;
};

// For a divisor of more than one word. Each step divides the top of what remains by the divisor's
// top 64 bits plus one. That never overshoots, and takes off all but the last two bits of up to 63,
// so at most three steps and a few subtractions follow.
template <size_t N>
Division<N> divide_by_wide(WideInt<N> rest, const WideInt<N>& divisor) {
  const unsigned dropped = divisor.bit_width() - 64;
  const uint64_t rounded_up = divisor.shifted_right(dropped).words[0] + 1;  // 0 stands for 2^64
  WideInt<N> quotient(0);
  while (!unsigned_less(rest, divisor)) {
    const unsigned width = rest.bit_width() - dropped;
    const unsigned scale = width > 127 ? width - 127 : 0;
    const WideInt<N> top = rest.shifted_right(dropped + scale);
    uint64_t high = top.words[1];
    const uint64_t digit = rounded_up == 0 ? high : divide_words(high, top.words[0], rounded_up);
    const WideInt<N> step = WideInt<N>(digit == 0 ? 1 : digit).shifted_left(scale);
    quotient = quotient + step;
    rest = rest - step * divisor;
  }
  return {quotient, rest};
}

// A divisor of zero gives the quotient 0.
template <size_t N>
Division<N> divide_unsigned(WideInt<N> dividend, const WideInt<N>& divisor) {
  if (!divisor.template fits<uint64_t>()) return divide_by_wide(dividend, divisor);
  if (divisor.words[0] == 0) return {WideInt<N>(0), dividend};
  const uint64_t remainder = divide_by_word(dividend, divisor.words[0]);
  return {dividend, WideInt<N>(remainder)};
}

template <size_t N>
Division<N> divide_signed(const WideInt<N>& dividend, const WideInt<N>& divisor) {
  const Division<N> result = divide_unsigned(dividend.magnitude(), divisor.magnitude());
  return {dividend.negative() != divisor.negative() ? -result.quotient : result.quotient,
          dividend.negative() ? -result.remainder : result.remainder};
}

}  // namespace tessel::wide_int
