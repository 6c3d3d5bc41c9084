// Between base-100 digits and pairs of digit characters, eight pairs at a time (SSE2).
#pragma once

#include <emmintrin.h>

#include <cstdint>

#include "base/byte_order.h"

namespace tessel::number {

inline constexpr int kVectorSize = 16;

// Writes the 16 characters of a word of a Mantissa. Returns a bit for each that is not '0'.
inline uint64_t spell_lanes(uint64_t word, char* characters) {
  const __m128i bytes = _mm_cvtsi64_si128(static_cast<int64_t>(byte_swapped(word)));
  const __m128i digits = _mm_unpacklo_epi8(bytes, _mm_setzero_si128());
  const __m128i tens = _mm_mulhi_epu16(digits, _mm_set1_epi16(0x10000 / 10 + 1));
  const __m128i units = _mm_sub_epi16(digits, _mm_mullo_epi16(tens, _mm_set1_epi16(10)));
  const __m128i pairs = _mm_or_si128(tens, _mm_slli_epi16(units, 8));
  _mm_storeu_si128(reinterpret_cast<__m128i*>(characters), _mm_or_si128(pairs, _mm_set1_epi8('0')));
  return static_cast<uint32_t>(_mm_movemask_epi8(_mm_cmpgt_epi8(pairs, _mm_setzero_si128())));
}

// The reverse. Characters from `count` on are taken as zeros.
inline uint64_t read_lanes(const char* characters, int count) {
  if (count <= 0) return 0;
  const __m128i positions = _mm_setr_epi8(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15);
  const __m128i present = _mm_cmplt_epi8(positions, _mm_set1_epi8(static_cast<char>(count)));
  const __m128i pairs = _mm_and_si128(_mm_loadu_si128(reinterpret_cast<const __m128i*>(characters)),
                                      _mm_and_si128(present, _mm_set1_epi8(0x0F)));
  // The upper byte of each product is ten times the first character plus the second.
  const __m128i digits = _mm_srli_epi16(_mm_mullo_epi16(pairs, _mm_set1_epi16(10 * 0x100 + 1)), 8);
  return byte_swapped(static_cast<uint64_t>(_mm_cvtsi128_si64(_mm_packus_epi16(digits, digits))));
}

}  // namespace tessel::number
