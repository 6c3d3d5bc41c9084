// Between base-100 digits and pairs of digit characters, eight pairs at a time (SSE2).
#include "number/decimal.h"

#include <emmintrin.h>

#include "base/byte_order.h"

namespace tessel::number {
namespace {

constexpr int kVectorSize = 16;

void spell_lanes(uint64_t word, char* characters) {
  const __m128i bytes = _mm_cvtsi64_si128(static_cast<int64_t>(byte_swapped(word)));
  const __m128i digits = _mm_unpacklo_epi8(bytes, _mm_setzero_si128());
  const __m128i tens = _mm_mulhi_epu16(digits, _mm_set1_epi16(0x10000 / 10 + 1));
  const __m128i units = _mm_sub_epi16(digits, _mm_mullo_epi16(tens, _mm_set1_epi16(10)));
  const __m128i pairs = _mm_or_si128(tens, _mm_slli_epi16(units, 8));
  _mm_storeu_si128(reinterpret_cast<__m128i*>(characters), _mm_or_si128(pairs, _mm_set1_epi8('0')));
}

// Characters from `count` on are taken as zeros.
uint64_t read_lanes(const char* characters, int count) {
  if (count <= 0) return 0;
  const __m128i positions = _mm_setr_epi8(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15);
  const __m128i present = _mm_cmplt_epi8(positions, _mm_set1_epi8(static_cast<char>(count)));
  const __m128i pairs = _mm_and_si128(_mm_loadu_si128(reinterpret_cast<const __m128i*>(characters)),
                                      _mm_and_si128(present, _mm_set1_epi8(0x0F)));
  // The upper byte of each product is ten times the first character plus the second.
  const __m128i digits = _mm_srli_epi16(_mm_mullo_epi16(pairs, _mm_set1_epi16(10 * 0x100 + 1)), 8);
  return byte_swapped(static_cast<uint64_t>(_mm_cvtsi128_si64(_mm_packus_epi16(digits, digits))));
}

}  // namespace

size_t round_digits(char* digits, int64_t kept, int64_t& point) {
  if (kept < 0) return 0;
  auto count = static_cast<size_t>(kept);
  const bool up = digits[count] >= '5';
  const char vanishing = up ? '9' : '0';
  while (count > 0 && digits[count - 1] == vanishing) --count;
  if (!up) return count;
  if (count > 0) {
    ++digits[count - 1];
    return count;
  }
  digits[0] = '1';
  ++point;
  return 1;
}

Decimal Decimal::of(View value) {
  Decimal result;
  if (!value.is_ordinary()) return result;
  const Mantissa mantissa = Mantissa::of(value);
  const int pairs = value.digit_count();
  const int leading_zero = mantissa.high >> 56 < 10 ? 1 : 0;
  char* const characters = result.digits() - leading_zero;
  spell_lanes(mantissa.high, characters);
  if (pairs > kLanes) spell_lanes(mantissa.middle, characters + kVectorSize);
  if (pairs > 2 * kLanes) spell_lanes(mantissa.low, characters + 2 * ptrdiff_t{kVectorSize});
  const int trailing_zero = value.digit(pairs - 1) % 10 == 0 ? 1 : 0;
  result.negative = value.negative();
  result.count = std::max(2 * pairs - leading_zero - trailing_zero, 0);
  result.point = 2 * (value.exponent() + 1) - leading_zero;
  return result;
}

void Decimal::write(Output out) {
  round_to_number();
  if (is_zero()) return write_zero(out);
  const auto leading_zero = static_cast<int>(point & 1);
  storage_[0] = '0';
  const auto word = [&](int first) {
    return read_lanes(digits() - leading_zero + first, count + leading_zero - first);
  };
  write_mantissa(out, negative, exponent(), {word(0), word(kVectorSize), word(2 * kVectorSize)});
}

}  // namespace tessel::number
