// What the SSE kernels share: base-100 digits in byte lanes, loaded, moved and stored by shuffles.
//
// Everything here needs SSE4.1 and is compiled for it function by function (TESSEL_SSE), so that no
// inline function of another header is ever emitted with instructions above the baseline.
#pragma once

#include <smmintrin.h>

#include <array>
#include <bit>
#include <cstdint>

#include "number/view.h"
#include "number/writer.h"

#define TESSEL_SSE [[gnu::target("sse4.1")]]
#define TESSEL_SSE_INLINE [[gnu::target("sse4.1"), gnu::always_inline]] inline

namespace tessel::number::sse {

inline constexpr int kWidth = 16;
inline constexpr uint8_t kZeroLane = 0x80;  // in a shuffle mask

// A mask for any shift is a window on a row that names each lane once, between runs of zero lanes.
inline constexpr int kMaskMargin = 2 * kWidth;
using MaskRow = std::array<uint8_t, 2 * kMaskMargin + kWidth>;

constexpr MaskRow mask_row(bool descending) {
  MaskRow row{};
  row.fill(kZeroLane);
  for (size_t lane = 0; lane < kWidth; ++lane) {
    row[kMaskMargin + lane] = static_cast<uint8_t>(descending ? kWidth - 1 - lane : lane);
  }
  return row;
}

inline constexpr MaskRow kAscendingMasks = mask_row(false);
inline constexpr MaskRow kDescendingMasks = mask_row(true);

// Likewise for "the first n lanes".
inline constexpr auto kPrefixMasks = [] {
  std::array<uint8_t, 2 * kMaskMargin> row{};
  for (size_t lane = 0; lane < kMaskMargin; ++lane) row[lane] = 0xFF;
  return row;
}();

TESSEL_SSE_INLINE __m128i load(const uint8_t* bytes) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes));
}

TESSEL_SSE_INLINE __m128i every_lane(int value) { return _mm_set1_epi8(static_cast<char>(value)); }

TESSEL_SSE_INLINE uint32_t lane_bits(__m128i mask) {
  return static_cast<uint32_t>(_mm_movemask_epi8(mask));
}

// 0xFF in the first `count` lanes, for a count from -16 to 32.
TESSEL_SSE_INLINE __m128i first_lanes(ptrdiff_t count) {
  return load(kPrefixMasks.data() + kMaskMargin - count);
}

// Lane j takes lane `start` + j, or zero where there is none. `start` is from -32 to 32.
TESSEL_SSE_INLINE __m128i lanes_from(__m128i lanes, ptrdiff_t start) {
  return _mm_shuffle_epi8(lanes, load(kAscendingMasks.data() + kMaskMargin + start));
}

// Lane j takes lane `start` - j, or zero where there is none. `start` is from -17 to 47.
TESSEL_SSE_INLINE __m128i lanes_back_from(__m128i lanes, ptrdiff_t start) {
  return _mm_shuffle_epi8(lanes, load(kDescendingMasks.data() + kMaskMargin + kWidth - 1 - start));
}

// A load that passes the ends of its object, though never into a page that the object is not in.
// The surplus lanes are masked off before use, so the sanitizers are told not to look.
__attribute__((no_sanitize("address", "thread"))) inline __m128i load_within_page(
    const uint8_t* bytes) {
  return *reinterpret_cast<const __m128i_u*>(bytes);
}

// Digit values in reading order: lane 0 of `head` is the most significant.
struct Digits {
  __m128i head;
  __m128i tail;
};

// The fields of an ordinary value, decoded once.
struct Operand {
  const uint8_t* digit_bytes;
  ptrdiff_t count;
  ptrdiff_t exponent;
  bool negative;

  explicit Operand(View value)
      : digit_bytes(value.digit_bytes()),
        count(value.digit_count()),
        exponent(value.exponent()),
        negative(value.negative()) {}
};

// The byte of the digit 0 in every lane: of a positive value, then of a negative one.
alignas(kWidth) inline constexpr auto kZeroDigitBytes = [] {
  std::array<std::array<uint8_t, kWidth>, 2> rows{};
  rows[0].fill(1);
  rows[1].fill(kNegativeDigitBase);
  return rows;
}();

// d + 1 and 101 - d are both at distance d from that byte.
TESSEL_SSE_INLINE __m128i decode(__m128i bytes, bool negative) {
  return _mm_abs_epi8(_mm_sub_epi8(bytes, load(kZeroDigitBytes[negative ? 1 : 0].data())));
}

inline bool is_clear_of_page_end(const Operand& value) {
  constexpr uintptr_t kPageSize = 4096;
  return reinterpret_cast<uintptr_t>(value.digit_bytes) % kPageSize <= kPageSize - kWidth;
}

// The first 16 digits; the lanes after the last are zero.
TESSEL_SSE_INLINE __m128i load_head(const Operand& value) {
  __m128i bytes;
  if (is_clear_of_page_end(value) || value.count >= kWidth) [[likely]] {
    bytes = load_within_page(value.digit_bytes);
  } else {
    // Near the end of a page, the 16 bytes that end with the last digit all begin inside it.
    const ptrdiff_t before = kWidth - value.count;
    bytes = lanes_from(load_within_page(value.digit_bytes - before), before);
  }
  return _mm_and_si128(decode(bytes, value.negative), first_lanes(value.count));
}

TESSEL_SSE_INLINE Digits load_digits(const Operand& value) {
  const __m128i head = load_head(value);
  if (value.count <= kWidth) return {head, _mm_setzero_si128()};
  const __m128i last_sixteen = load(value.digit_bytes + value.count - kWidth);
  return {head, lanes_from(decode(last_sixteen, value.negative), 2 * kWidth - value.count)};
}

// A bit for each lane that holds `digit`; the tail has the upper 16.
template <bool kHasTail>
TESSEL_SSE_INLINE uint32_t lanes_equal(const Digits& digits, int digit) {
  const __m128i tail = kHasTail ? digits.tail : _mm_setzero_si128();
  return lane_bits(_mm_cmpeq_epi8(digits.head, every_lane(digit))) |
         lane_bits(_mm_cmpeq_epi8(tail, every_lane(digit))) << kWidth;
}

// The stored bytes of the 16 lanes from `start` on. In a negative value every lane after the first
// `used` becomes a terminator, of which one is wanted.
template <bool kHasTail>
TESSEL_SSE_INLINE __m128i encode(const Digits& digits, ptrdiff_t start, ptrdiff_t used,
                                 bool negative) {
  __m128i lanes = lanes_from(digits.head, start);
  if (kHasTail) lanes = _mm_or_si128(lanes, lanes_from(digits.tail, start - kWidth));
  if (!negative) return _mm_add_epi8(lanes, every_lane(1));
  const __m128i kept = first_lanes(used);
  return _mm_sub_epi8(_mm_add_epi8(every_lane(kTerminator), kept), _mm_and_si128(lanes, kept));
}

// The vector form of write_mantissa: `exponent` is that of lane 0, and zeros may lead. It stores 16
// bytes, or all 21 when the result is longer.
template <bool kHasTail>
TESSEL_SSE_INLINE void store_digits(Output out, bool negative, ptrdiff_t exponent,
                                    const Digits& digits) {
  const uint32_t non_zero = ~lanes_equal<kHasTail>(digits, 0);
  if (non_zero == 0) return write_zero(out);
  const ptrdiff_t first = std::countr_zero(non_zero);
  ptrdiff_t count = static_cast<ptrdiff_t>(std::bit_width(non_zero)) - first;
  exponent -= first;
  if (exponent < kMinExponent) return write_zero(out);

  // Rounding ends the value at its last digit that is not 0; or, going up, that is not 99.
  bool round_up = false;
  if (kHasTail && count > kMaxDigits) {
    const uint32_t halves = lane_bits(_mm_cmpgt_epi8(digits.tail, every_lane(kBase / 2 - 1)));
    round_up = ((halves >> (first + kMaxDigits - kWidth)) & 1) != 0;
    const uint32_t can_end = round_up ? ~lanes_equal<true>(digits, kBase - 1) : non_zero;
    count = static_cast<ptrdiff_t>(std::bit_width((can_end >> first) & ((1U << kMaxDigits) - 1)));
    if (count == 0) {
      constexpr uint8_t kUnit = 1;
      return write_digits(out, negative, exponent + 1, &kUnit, 1);
    }
  }
  if (exponent > kMaxExponent) return write_infinity(out, negative);

  uint8_t* const bytes = out.value();
  const ptrdiff_t length = 1 + count + (negative && count < kMaxDigits ? 1 : 0);
  if (length > kWidth) {
    constexpr int kOffset = LNX_MAX_SIZE - kWidth;
    _mm_storeu_si128(reinterpret_cast<__m128i*>(bytes + kOffset),
                     encode<kHasTail>(digits, first - 1 + kOffset, count + 1 - kOffset, negative));
  }
  const __m128i head = encode<kHasTail>(digits, first - 1, count + 1, negative);
  _mm_storeu_si128(
      reinterpret_cast<__m128i*>(bytes),
      _mm_insert_epi8(head,
                      static_cast<char>(encode_exponent(negative, static_cast<int>(exponent))), 0));
  if (kHasTail) bytes[count] += static_cast<uint8_t>((negative ? -1 : 1) * (round_up ? 1 : 0));
  out.set_length(static_cast<size_t>(length));
}

}  // namespace tessel::number::sse
