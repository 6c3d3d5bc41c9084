// Addition and subtraction on whole vectors of digits.
//
// The operands are aligned with the first digit of the larger in place 1 (place 0 takes a carry)
// and reversed, so that less significant digits lie in lower lanes. A 64-bit subtraction is then a
// base-100 subtraction of eight digits: a lane that borrows wraps to 156 or more, which sets its
// top bit, and is 156 too high. A sum is the same subtraction on complements: 99..9 - a - b. Spans
// of up to 15 places take one vector, longer ones two.
#include <tesselcore/number_kernels.h>

#include <utility>

#include "number/arithmetic.h"
#include "number/sse/digit_vector.h"

namespace tessel::number::sse {
namespace {

// Place p is in lane 15 - p of `high`, or lane 31 - p of `low`.
struct Places {
  __m128i high;
  __m128i low;
};

constexpr int kLastPlace = 2 * kWidth - 1;

template <bool kWide>
TESSEL_SSE_INLINE Places align(const Operand& value, ptrdiff_t first_place) {
  const ptrdiff_t start = kWidth - 1 - first_place;
  if (!kWide) return {lanes_back_from(load_head(value), start), _mm_setzero_si128()};
  const bool is_short = value.count < kWidth;
  const __m128i head = is_short ? load_head(value) : load_sixteen(value, 0);
  const Places places = {lanes_back_from(head, start), lanes_back_from(head, start + kWidth)};
  if (is_short) return places;
  // The last 16 digits overlap the first 16, and agree with them there.
  const ptrdiff_t surplus = value.count - kWidth;
  const __m128i rest = lanes_back_from(load_sixteen(value, surplus), start + kWidth - surplus);
  return {places.high, _mm_or_si128(places.low, rest)};
}

// 1 in each 64-bit half that ended with a borrow.
TESSEL_SSE_INLINE __m128i borrows(__m128i halves) { return _mm_srli_epi64(halves, 63); }

// Takes the borrow of the lower half from the upper one.
TESSEL_SSE_INLINE __m128i join_halves(__m128i halves) {
  return _mm_sub_epi64(halves, _mm_slli_si128(borrows(halves), 8));
}

TESSEL_SSE_INLINE __m128i unwrap(__m128i lanes) {
  return _mm_min_epu8(lanes, _mm_add_epi8(lanes, every_lane(kBase)));
}

// a - b, where a is not the smaller.
template <bool kWide>
TESSEL_SSE_INLINE Places difference(const Places& a, const Places& b) {
  __m128i high = _mm_sub_epi64(a.high, b.high);
  if (!kWide) return {unwrap(join_halves(high)), a.low};
  const __m128i low = join_halves(_mm_sub_epi64(a.low, b.low));
  high = _mm_sub_epi64(high, _mm_srli_si128(borrows(low), 8));
  return {unwrap(join_halves(high)), unwrap(low)};
}

TESSEL_SSE_INLINE Places complement(const Places& places) {
  const __m128i nines = every_lane(kBase - 1);
  return {_mm_sub_epi8(nines, places.high), _mm_sub_epi8(nines, places.low)};
}

// A bit for each place where `a` has the higher digit, more significant places in higher bits.
template <bool kWide>
TESSEL_SSE_INLINE uint32_t places_above(const Places& a, const Places& b) {
  const uint32_t high = lane_bits(_mm_cmpgt_epi8(a.high, b.high));
  return kWide ? high << kWidth | lane_bits(_mm_cmpgt_epi8(a.low, b.low)) : high;
}

TESSEL_SSE_INLINE Digits reading_order(const Places& places) {
  return {lanes_back_from(places.high, kWidth - 1), lanes_back_from(places.low, kWidth - 1)};
}

// Of a value that starts at `first_place`.
inline bool passes_last_place(const Operand& value, ptrdiff_t first_place) {
  const ptrdiff_t surplus = first_place + value.count - 1 - kLastPlace;
  return surplus > 0 && (surplus > 1 || !value.has_terminator());
}

template <bool kWide>
TESSEL_SSE_INLINE void combine_places(const Operand& a, const Operand& b, bool subtracting,
                                      Output out) {
  const ptrdiff_t exponent = std::max(a.exponent, b.exponent) + 1;  // of place 0
  Places first = align<kWide>(a, exponent - a.exponent);
  Places second = align<kWide>(b, exponent - b.exponent);
  bool negative = a.negative;
  Places result;
  if ((a.negative != b.negative) == subtracting) {
    result = complement(difference<kWide>(complement(first), second));
  } else {
    if (places_above<kWide>(second, first) > places_above<kWide>(first, second)) {
      std::swap(first, second);
      negative = !negative;
    }
    // Digits past the last place were dropped. They are not all zero, so one more unit of that
    // place gives the difference rounded down, whose first 21 digits are the true ones.
    if (kWide && (passes_last_place(a, exponent - a.exponent) ||
                  passes_last_place(b, exponent - b.exponent))) {
      second.low = _mm_add_epi8(second.low, _mm_cvtsi32_si128(1));
    }
    result = difference<kWide>(first, second);
  }
  store_digits<kWide>(out, negative, exponent, reading_order(result));
}

// Zero and the infinities have the extreme exponents, so operands that are near each other are
// ordinary when the higher exponent is well inside the range; and so is their sum.
inline bool is_well_inside_range(ptrdiff_t exponent) {
  return exponent > kMinExponent + 2 * kWidth && exponent < kMaxExponent;
}

template <bool kSubtracting>
TESSEL_SSE [[gnu::noinline]] void combine_any(const lnxnum* a, size_t a_length, const lnxnum* b,
                                              size_t b_length, lnxnum* out, size_t* out_length) {
  const View first(a, a_length);
  const View second(b, b_length);
  if (!digits_interact(first, second)) {
    return write_dominant_operand(first, second, kSubtracting, {out, out_length});
  }
  combine_places<true>(Operand(first), Operand(second), kSubtracting, {out, out_length});
}

// 1 to 15 bytes follow the exponent.
inline bool is_short(size_t length) { return length >= 2 && length <= kWidth; }

template <bool kSubtracting>
TESSEL_SSE_INLINE void combine(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length,
                               lnxnum* out, size_t* out_length) {
  if (a_length == 0 && *a != 0) a_length = *a++;
  if (b_length == 0 && *b != 0) b_length = *b++;
  if (is_short(a_length) && is_short(b_length)) {
    const Operand first(View(a, a_length));
    const Operand second(View(b, b_length));
    const ptrdiff_t top = std::max(first.exponent, second.exponent);
    const auto fits_one_vector = [top](const Operand& value) {
      return top - value.exponent + value.count < kWidth && is_clear_of_page_end(value);
    };
    if (is_well_inside_range(top) && fits_one_vector(first) && fits_one_vector(second)) {
      return combine_places<false>(first, second, kSubtracting, {out, out_length});
    }
  }
  combine_any<kSubtracting>(a, a_length, b, b_length, out, out_length);
}

}  // namespace
}  // namespace tessel::number::sse

using namespace tessel::number;

TESSEL_SSE void sslnxadd(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length,
                         lnxnum* out, size_t* out_length) {
  sse::combine<false>(a, a_length, b, b_length, out, out_length);
}

TESSEL_SSE void sslnxsub(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length,
                         lnxnum* out, size_t* out_length) {
  sse::combine<true>(a, a_length, b, b_length, out, out_length);
}

void sslnxsum(lnxnum* sum, size_t* sum_length, const lnxnum* num, size_t length) {
  sslnxadd(sum, sum_length != nullptr ? *sum_length : 0, num, length, sum, sum_length);
}

int sslnxvsum(lnxnum* sum, size_t* sum_length, size_t capacity, const lnxnum* num, size_t length,
              lnxnum* spill, size_t* spill_length) {
  if (capacity >= LNX_MAX_SIZE) {
    sslnxsum(sum, sum_length, num, length);
    return 1;
  }
  // The vector stores would pass a smaller room.
  const View before = View::in_place(sum, sum_length);
  const Number total = Number::from_pair(sslnxadd, before, {num, length});
  const size_t room = std::max(capacity, before.size());
  return store_bounded(total, {sum, sum_length}, room, {spill, spill_length}) ? 1 : 0;
}
