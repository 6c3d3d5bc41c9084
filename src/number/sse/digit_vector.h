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

// Of an aligned table, which an instruction can take straight from memory.
TESSEL_SSE_INLINE __m128i load_row(const std::array<uint8_t, kWidth>& row) {
  return _mm_load_si128(reinterpret_cast<const __m128i*>(row.data()));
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

// By the first byte of a value.
inline constexpr auto kExponents = [] {
  std::array<int8_t, 256> exponents{};
  for (int exponent = kMinExponent; exponent <= kMaxExponent; ++exponent) {
    exponents[encode_exponent(false, exponent)] = static_cast<int8_t>(exponent);
    exponents[encode_exponent(true, exponent)] = static_cast<int8_t>(exponent);
  }
  return exponents;
}();

// The fields of an ordinary value, decoded once.
struct Operand {
  const uint8_t* digit_bytes;
  ptrdiff_t count;  // with the terminator, which is decoded as one more digit 0
  ptrdiff_t exponent;
  bool negative;

  explicit Operand(View value)
      : digit_bytes(value.digit_bytes()),
        count(static_cast<ptrdiff_t>(value.size()) - 1),
        exponent(ptrdiff_t{kExponents[value.data()[0]]}),
        negative(value.negative()) {}

  bool has_terminator() const { return digit_bytes[count - 1] == kTerminator; }
};

// The byte of the digit d is (d + bias) ^ flip: d + 1, or in a negative value 101 - d.
struct alignas(kWidth) DigitCode {
  std::array<uint8_t, kWidth> bias{};
  std::array<uint8_t, kWidth> flip{};

  constexpr explicit DigitCode(bool negative) {
    bias.fill(negative ? 0xFF - kNegativeDigitBase : 1);
    flip.fill(negative ? 0xFF : 0);
  }
};
inline constexpr DigitCode kDigitCodes[] = {DigitCode(true), DigitCode(false)};

inline const DigitCode& code_of(bool negative) { return kDigitCodes[negative ? 0 : 1]; }

TESSEL_SSE_INLINE __m128i decode(__m128i bytes, bool negative) {
  const DigitCode& code = code_of(negative);
  return _mm_subs_epu8(_mm_xor_si128(bytes, load_row(code.flip)), load_row(code.bias));
}

TESSEL_SSE_INLINE __m128i encode(__m128i digits, bool negative) {
  const DigitCode& code = code_of(negative);
  return _mm_xor_si128(_mm_add_epi8(digits, load_row(code.bias)), load_row(code.flip));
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

// The 16 digits from `first` on, of a value that has them all.
TESSEL_SSE_INLINE __m128i load_sixteen(const Operand& value, ptrdiff_t first) {
  return decode(load(value.digit_bytes + first), value.negative);
}

TESSEL_SSE_INLINE Digits load_digits(const Operand& value) {
  if (value.count < kWidth) return {load_head(value), _mm_setzero_si128()};
  const ptrdiff_t surplus = value.count - kWidth;
  return {load_sixteen(value, 0), lanes_from(load_sixteen(value, surplus), kWidth - surplus)};
}

// A bit for each lane that holds `digit`; the tail has the upper 16.
template <bool kHasTail>
TESSEL_SSE_INLINE uint32_t lanes_equal(const Digits& digits, int digit) {
  const __m128i tail = kHasTail ? digits.tail : _mm_setzero_si128();
  return lane_bits(_mm_cmpeq_epi8(digits.head, every_lane(digit))) |
         lane_bits(_mm_cmpeq_epi8(tail, every_lane(digit))) << kWidth;
}

// The 16 digits from lane `start` on, as a value stores them.
template <bool kHasTail>
TESSEL_SSE_INLINE void store_sixteen(uint8_t* bytes, const Digits& digits, ptrdiff_t start,
                                     bool negative) {
  __m128i lanes = lanes_from(digits.head, start);
  if (kHasTail) lanes = _mm_or_si128(lanes, lanes_from(digits.tail, start - kWidth));
  _mm_storeu_si128(reinterpret_cast<__m128i*>(bytes), encode(lanes, negative));
}

// The vector form of write_mantissa: `exponent` is that of lane 0, and zeros may lead. It may store
// all 21 bytes, however short the result is.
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
  bytes[0] = encode_exponent(negative, static_cast<int>(exponent));
  if (kHasTail && count > kWidth) {
    constexpr int kOffset = kMaxDigits - kWidth;
    store_sixteen<true>(bytes + 1 + kOffset, digits, first + kOffset, negative);
  }
  store_sixteen<kHasTail>(bytes + 1, digits, first, negative);
  if (round_up) bytes[count] += static_cast<uint8_t>(negative ? -1 : 1);
  ptrdiff_t length = 1 + count;
  if (negative && count < kMaxDigits) bytes[length++] = kTerminator;
  out.set_length(static_cast<size_t>(length));
}

}  // namespace tessel::number::sse
