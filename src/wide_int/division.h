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

// Long division by a divisor of M > 1 words. Each word of the quotient is estimated by dividing the
// top of what remains by the divisor's top 64 bits plus one. That never overshoots, and falls short
// by at most three.
template <size_t M, size_t N>
Division<N> divide_by_wide(WideInt<N> rest, const WideInt<N>& divisor) {
  const unsigned shift = std::countl_zero(divisor.words[M - 1]);
  const auto shifted_word = [shift](const WideInt<N>& value, size_t i) -> uint64_t {
    return WideInt<N>::join(i < N ? value.words[i] : 0, value.words[i - 1]) << (shift % 64) >> 64;
  };
  const uint64_t rounded_up = shifted_word(divisor, M - 1) + 1;  // 0 stands for 2^64
  WideInt<N> quotient(0);
#pragma GCC unroll 2
  for (size_t done = 0; done <= N - M; ++done) {
    const size_t place = N - M - done;
    uint64_t high = shifted_word(rest, place + M);
    const uint64_t low = shifted_word(rest, place + M - 1);
    uint64_t digit = rounded_up == 0 ? high : divide_words(high, low, rounded_up);
    const WideInt<N> step = divisor.shifted_left(64 * place);
    rest = rest - WideInt<N>(digit) * step;
    for (; !unsigned_less(rest, step); ++digit) rest = rest - step;
    quotient.words[place] = digit;
  }
  return {quotient, rest};
}

// A divisor of zero gives the quotient 0.
template <size_t N>
[[gnu::flatten]] Division<N> divide_unsigned(WideInt<N> dividend, const WideInt<N>& divisor) {
  if (divisor.words[N - 1] != 0) return divide_by_wide<N>(dividend, divisor);
  if (divisor.words[1] != 0) return divide_by_wide<2>(dividend, divisor);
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
