#pragma once

#include "base/byte_order.h"

namespace tessel::util {

template <typename Word>
void swap_word(uint8_t* a, uint8_t* b) {
  const Word from_a = load<Word>(a);
  store<Word>(a, load<Word>(b));
  store<Word>(b, from_a);
}

// The ranges are the same, or do not overlap.
inline void swap_bytes(uint8_t* a, uint8_t* b, size_t length) {
  size_t at = 0;
  for (; length - at >= sizeof(uint64_t); at += sizeof(uint64_t))
    swap_word<uint64_t>(a + at, b + at);
  if (length - at >= sizeof(uint32_t)) {
    swap_word<uint32_t>(a + at, b + at);
    at += sizeof(uint32_t);
  }
  for (; at < length; ++at) swap_word<uint8_t>(a + at, b + at);
}

}  // namespace tessel::util
