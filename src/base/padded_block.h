#pragma once

#include <emmintrin.h>

#include "base/byte_order.h"
#include "base/bytes.h"

namespace tessel {

// Fewer than 16 bytes, with zeros after them. Loads that overlap stay within the text, and unlike a
// copy into a cleared buffer they leave no narrow stores for a wide load to wait for.
inline __m128i padded_block(ByteSpan text) {
  const size_t size = text.size();
  uint64_t low = 0;
  uint64_t high = 0;
  if (size > 8) {
    low = load<uint64_t>(text.data());
    high = load<uint64_t>(&text[size - 8]) >> 8 * (sizeof(__m128i) - size);
  } else if (size >= 4) {
    low = load<uint32_t>(text.data()) | uint64_t{load<uint32_t>(&text[size - 4])} << 8 * (size - 4);
  } else if (size != 0) {
    low = text[0] | text[size / 2] << 8 * (size / 2) | text[size - 1] << 8 * (size - 1);
  }
  return _mm_set_epi64x(static_cast<int64_t>(high), static_cast<int64_t>(low));
}

}  // namespace tessel
