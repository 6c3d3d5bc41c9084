// Multiplication on vectors of 16-bit limbs of two digits each.
//
// Column c of the product is the sum of a[i] * b[j] with i + j + 1 = c: at most ten products of
// 9999 * 9999, which fits a 32-bit lane. One multiply-add gives four columns their shares of two
// limbs of b. Neighbouring columns are then joined, so that the carry, the one serial step, runs
// through groups of four digits, and the groups are split into digits by reciprocals.
#include <tesselcore/number_kernels.h>

#include "number/arithmetic.h"
#include "number/sse/digit_vector.h"

namespace tessel::number::sse {
namespace {

constexpr int kLimbBase = kBase * kBase;
constexpr uint64_t kGroupBase = uint64_t{kLimbBase} * kLimbBase;

// Limbs 0 to 7, and 4 to 11.
struct Limbs {
  __m128i early;
  __m128i late;
};
constexpr int kFirstLateLimb = 4;

using Mask = std::array<uint8_t, kWidth>;

// Limb `limb` of a vector that begins with limb `first`, into 16-bit lane `lane`.
constexpr void select_limb(Mask& mask, size_t lane, int limb, int first) {
  const bool present = limb >= first && limb < first + kWidth / 2;
  mask[2 * lane] = present ? static_cast<uint8_t>(2 * (limb - first)) : kZeroLane;
  mask[2 * lane + 1] = present ? static_cast<uint8_t>(2 * (limb - first) + 1) : kZeroLane;
}

// With b[j] and b[j + 1], column j + k takes a[k - 1] and a[k - 2]. A window holds these pairs for
// four columns, from k = 2 * (window - 1) on.
constexpr int kWindows = 7;
constexpr int kFirstLateWindow = 4;
constexpr auto kWindowMasks = [] {
  std::array<Mask, kWindows> masks{};
  for (int window = 0; window < kWindows; ++window) {
    const int first = window < kFirstLateWindow ? 0 : kFirstLateLimb;
    for (size_t lane = 0; lane < 4; ++lane) {
      const int k = 2 * (window - 1) + static_cast<int>(lane);
      select_limb(masks[static_cast<size_t>(window)], 2 * lane, k - 1, first);
      select_limb(masks[static_cast<size_t>(window)], 2 * lane + 1, k - 2, first);
    }
  }
  return masks;
}();

TESSEL_SSE_INLINE __m128i limbs_of(__m128i digits) {
  return _mm_maddubs_epi16(digits, _mm_set1_epi16(0x100 + kBase));
}

template <bool kHasTail>
TESSEL_SSE_INLINE Limbs load_limbs(const Operand& value) {
  if (!kHasTail) return {limbs_of(load_head(value)), _mm_setzero_si128()};
  const Digits digits = load_digits(value);
  const __m128i early = limbs_of(digits.head);
  return {early, _mm_alignr_epi8(limbs_of(digits.tail), early, 2 * kFirstLateLimb)};
}

TESSEL_SSE_INLINE __m128i window_of(const Limbs& a, int window) {
  return _mm_shuffle_epi8(window < kFirstLateWindow ? a.early : a.late,
                          load(kWindowMasks[static_cast<size_t>(window)].data()));
}

// Limbs 2 * pair and 2 * pair + 1 in every 32-bit lane.
TESSEL_SSE_INLINE __m128i repeat_pair(const Limbs& b, int pair) {
  const int lane = pair < 4 ? pair : pair - kFirstLateLimb / 2;
  return _mm_shuffle_epi8(pair < 4 ? b.early : b.late,
                          _mm_set1_epi32(0x03020100 + 0x04040404 * lane));
}

// Two groups below 10^8, as four limbs in 32-bit lanes. The multiplier divides by 10,000.
TESSEL_SSE_INLINE __m128i limbs_of_groups(uint64_t first, uint64_t second) {
  const __m128i groups = _mm_set_epi64x(static_cast<int64_t>(second), static_cast<int64_t>(first));
  const __m128i upper = _mm_srli_epi64(_mm_mul_epu32(groups, _mm_set1_epi64x(3'518'437'209)), 45);
  const __m128i lower = _mm_sub_epi64(groups, _mm_mul_epu32(upper, _mm_set1_epi64x(kLimbBase)));
  return _mm_or_si128(upper, _mm_slli_epi64(lower, 32));
}

// Eight limbs as 16 digits. The multiplier divides by 100.
TESSEL_SSE_INLINE __m128i digits_of_limbs(__m128i first_four, __m128i last_four) {
  const __m128i limbs = _mm_packus_epi32(first_four, last_four);
  const __m128i upper = _mm_srli_epi16(_mm_mulhi_epu16(limbs, _mm_set1_epi16(10'486)), 4);
  const __m128i lower = _mm_sub_epi16(limbs, _mm_mullo_epi16(upper, _mm_set1_epi16(kBase)));
  return _mm_or_si128(upper, _mm_slli_epi16(lower, 8));
}

// For operands of at most kPairs pairs of limbs: 2 (eight digits) or 5 (twenty).
template <int kPairs>
TESSEL_SSE_INLINE void multiply_limbs(const Operand& a, const Operand& b, Output out) {
  constexpr bool kHasTail = kPairs > 2;
  const Limbs a_limbs = load_limbs<kHasTail>(a);
  const Limbs b_limbs = load_limbs<kHasTail>(b);

  uint64_t groups[2 * kPairs];
  uint64_t carry = 0;
#pragma GCC unroll 5
  for (int vector = kPairs - 1; vector >= 0; --vector) {
    __m128i columns = _mm_setzero_si128();
#pragma GCC unroll 5
    for (int pair = 0; pair < kPairs; ++pair) {
      const int window = 2 * vector - pair + 1;
      if (window < 0 || window > kPairs + 1) continue;
      const __m128i shares = _mm_madd_epi16(window_of(a_limbs, window), repeat_pair(b_limbs, pair));
      columns = _mm_add_epi32(columns, shares);
    }
    const __m128i joined = _mm_add_epi64(_mm_mul_epu32(columns, _mm_set1_epi64x(kLimbBase)),
                                         _mm_srli_epi64(columns, 32));
    const uint64_t later = static_cast<uint64_t>(_mm_extract_epi64(joined, 1)) + carry;
    const uint64_t earlier = static_cast<uint64_t>(_mm_cvtsi128_si64(joined)) + later / kGroupBase;
    groups[2 * vector + 1] = later % kGroupBase;
    groups[2 * vector] = earlier % kGroupBase;
    carry = earlier / kGroupBase;
  }

  // Digits after the 24th cannot change the rounding.
  const __m128i zero = _mm_setzero_si128();
  Digits digits{
      digits_of_limbs(limbs_of_groups(groups[0], groups[1]), limbs_of_groups(groups[2], groups[3])),
      zero};
  if constexpr (kHasTail)
    digits.tail = digits_of_limbs(limbs_of_groups(groups[4], groups[5]), zero);
  store_digits<kHasTail>(out, a.negative != b.negative, a.exponent + b.exponent + 1, digits);
}

}  // namespace
}  // namespace tessel::number::sse

using namespace tessel::number;

TESSEL_SSE void sslnxmul(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length,
                         lnxnum* out, size_t* out_length) {
  const View first(a, a_length);
  const View second(b, b_length);
  if (!first.is_ordinary() || !second.is_ordinary()) [[unlikely]] {
    return write_special_product(first, second, {out, out_length});
  }
  const sse::Operand left(first);
  const sse::Operand right(second);
  if (std::max(first.digit_count(), second.digit_count()) <= sse::kWidth / 2) {
    return sse::multiply_limbs<2>(left, right, {out, out_length});
  }
  sse::multiply_limbs<kMaxDigits / 4>(left, right, {out, out_length});
}
