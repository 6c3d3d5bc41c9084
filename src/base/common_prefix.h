#pragma once

#include <emmintrin.h>

#include <algorithm>

#include "base/byte_order.h"
#include "base/bytes.h"

namespace tessel {

// The number of leading bytes that two texts share.
inline size_t common_prefix(ByteSpan a, ByteSpan b) {
  const size_t size = std::min(a.size(), b.size());
  size_t at = 0;
  for (; at + sizeof(__m128i) <= size; at += sizeof(__m128i)) {
    const auto same = static_cast<uint16_t>(
        _mm_movemask_epi8(_mm_cmpeq_epi8(load<__m128i>(&a[at]), load<__m128i>(&b[at]))));
    if (same != 0xFFFF) return at + std::countr_one(same);
  }
  for (; at + sizeof(uint64_t) <= size; at += sizeof(uint64_t)) {
    const uint64_t difference = load<uint64_t>(&a[at]) ^ load<uint64_t>(&b[at]);
    if (difference != 0) return at + std::countr_zero(difference) / 8;
  }
  while (at < size && a[at] == b[at]) ++at;
  return at;
}

}  // namespace tessel
