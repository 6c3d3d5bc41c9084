// The two halves of a run (see runs.h): ordinary characters to UTF-16 units, and from them.
#pragma once

#include <emmintrin.h>

#include "base/bytes.h"
#include "convert/form.h"
#include "text/codec.h"

namespace tessel::convert {

inline constexpr size_t kUnitSize = 2;
inline constexpr size_t kWidestOrdinaryCharacter = 4;

// A decoder may scribble on so many units beyond the ones it is asked for.
inline constexpr size_t kBatchSlack = 16;

// As far as the value tells.
inline bool is_ordinary(uint32_t value) {
  return value < 0xD800 || (value > 0xDFFF && value <= 0xFFFF && value != kReplacementCharacter);
}

using text::Decoded;

inline constexpr Decoded kUndecided{kReplacementCharacter, 0};

// Units in the machine's order, at any alignment.
class Units {
 public:
  Units(const uint8_t* data, size_t size) : data_(data), size_(size) {}

  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  const uint8_t* at(size_t index) const { return data_ + index * kUnitSize; }
  uint16_t operator[](size_t index) const { return load<uint16_t>(at(index)); }
  // Eight of them.
  __m128i block(size_t index) const { return load<__m128i>(at(index)); }

 private:
  const uint8_t* data_;
  size_t size_;
};

// How far a loop has come on both sides.
struct Progress {
  size_t bytes = 0;
  size_t units = 0;
};

struct Batch {
  Units units;  // in the buffer, or in the source if that is made of them
  size_t read;
};

Batch decode_batch(Side from, ByteSpan in, uint8_t* buffer, size_t limit);

class TableLane;

// `units` come from decode_batch(). `exact` is that of the run's bounds. `table_lane` starts empty,
// and keeps for the next batch of a run what this one has learnt about the set.
Progress encode_batch(Side to, Units units, MutableByteSpan out, bool exact, TableLane& table_lane);

// Sixteen bytes as units, and back.
inline void store_widened(uint8_t* units, __m128i bytes) {
  store<__m128i>(units, _mm_unpacklo_epi8(bytes, _mm_setzero_si128()));
  store<__m128i>(units + sizeof bytes, _mm_unpackhi_epi8(bytes, _mm_setzero_si128()));
}

// Stores sixteen units as bytes if all are ASCII.
inline bool store_if_ascii(uint8_t* out, Units units, size_t index) {
  const __m128i first = units.block(index);
  const __m128i second = units.block(index + 8);
  const __m128i raised = _mm_adds_epu16(_mm_or_si128(first, second), _mm_set1_epi16(0x7F80));
  if ((_mm_movemask_epi8(raised) & 0xAAAA) != 0) return false;
  store<__m128i>(out, _mm_packus_epi16(first, second));
  return true;
}

inline __m128i swap_bytes(__m128i units) {
  return _mm_or_si128(_mm_slli_epi16(units, 8), _mm_srli_epi16(units, 8));
}

}  // namespace tessel::convert
