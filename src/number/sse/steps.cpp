// The steps of vector arithmetic that callers may use on their own.
#include <tesselcore/number_kernels.h>

#include <algorithm>

#include "number/sse/digit_vector.h"

using namespace tessel::number;
using namespace tessel::number::sse;

// The add saturates, so a lane of a above limit ends at 255. Against a b of all ones the result
// marks a > limit, for limits up to 254: limit 99 adds 155, taking 99 to 254 but 100 to 255.
TESSEL_SSE __m128i sslnx_sse_ub1_cmpgt(uint8_t limit, __m128i a, __m128i b) {
  return _mm_cmpeq_epi8(_mm_adds_epu8(a, every_lane(254 - limit)), b);
}

TESSEL_SSE __m128i sslnx_substitute_zero_with_num(__m128i a, __m128i b) {
  return _mm_blendv_epi8(a, b, _mm_cmpeq_epi8(a, _mm_setzero_si128()));
}

TESSEL_SSE int sslnxadd_is_add_pnx_npx_positive(__m128i lanes) {
  return _mm_extract_epi8(lanes, kWidth - 1) > kNegativeDigitBase ? 1 : 0;
}

TESSEL_SSE __m128i sslnx_shift_left_short_on(uint32_t count, __m128i lanes) {
  // The cap at 16, which already clears every lane, keeps the mask load inside its table. A count
  // of 3 puts lane 0 into lane 3 and zeros lanes 0 to 2.
  return lanes_from(lanes, -static_cast<int>(std::min<uint32_t>(count, kWidth)));
}

TESSEL_SSE __m128i sslnx_shift_right_short_on(uint32_t count, __m128i lanes) {
  return lanes_from(lanes, static_cast<int>(std::min<uint32_t>(count, kWidth)));
}

TESSEL_SSE int sslnx_is_rounding_needed(__m128i lanes) {
  return _mm_extract_epi8(lanes, kMaxDigits + 1 - kWidth) >= kBase / 2 ? 1 : 0;
}

TESSEL_SSE __m128i sslnx_byte_reverse_digits(__m128i lanes) {
  return lanes_back_from(lanes, kWidth - 1);
}
