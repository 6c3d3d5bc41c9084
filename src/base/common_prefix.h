#pragma once

#include <emmintrin.h>

#include <algorithm>

#include "base/byte_order.h"
#include "base/bytes.h"

namespace tessel {

// The number of leading bytes that two texts share.
[[gnu::always_inline]] inline size_t common_prefix(ByteSpan a, ByteSpan b) {
  constexpr size_t kBlock = sizeof(__m128i);
  const auto differing_in_block = [&](size_t at) -> unsigned {
    return _mm_movemask_epi8(_mm_cmpeq_epi8(load<__m128i>(&a[at]), load<__m128i>(&b[at]))) ^ 0xFFFF;
  };
  const size_t size = std::min(a.size(), b.size());
  size_t at = 0;
  if (size >= kBlock) {
    const size_t last = size - kBlock;  // this block may overlap the one before it
    do {
      const unsigned differing = differing_in_block(at);
      if (differing != 0) [[unlikely]]
        return at + std::countr_zero(differing);
      at += kBlock;
    } while (at < last);
    const unsigned differing = differing_in_block(last);
    return differing != 0 ? last + std::countr_zero(differing) : size;
  }
  if (size >= sizeof(uint64_t)) {
    const uint64_t difference = load<uint64_t>(a.data()) ^ load<uint64_t>(b.data());
    if (difference != 0) return std::countr_zero(difference) / 8;
    at = sizeof(uint64_t);
  }
  while (at < size && a[at] == b[at]) ++at;
  return at;
}

// Where two texts part, counted from 1, and negative if `a` is the lower there or has ended. 0 if
// they are equal.
[[gnu::always_inline]] inline int signed_parting(ByteSpan a, ByteSpan b) {
  const size_t at = common_prefix(a, b);
  const auto position = [at](bool lower) {
    const int magnitude = static_cast<int>(std::min<size_t>(at + 1, INT32_MAX));
    return lower ? -magnitude : magnitude;
  };
  if (at != std::min(a.size(), b.size())) return position(a[at] < b[at]);
  return a.size() == b.size() ? 0 : position(a.size() < b.size());
}

}  // namespace tessel
