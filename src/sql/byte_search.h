// Looking for bytes in a row, before any of it is read as characters.
#pragma once

#include <algorithm>

#include "base/byte_order.h"
#include "base/bytes.h"
#include "util/byte_search.h"

namespace tessel::sql {

using util::find_bytes;

// Tests eight bytes at a time, the last eight overlapping those before them.
[[gnu::always_inline]] inline bool has_either_byte(ByteSpan text, uint8_t first, uint8_t second) {
  constexpr uint64_t kOnes = 0x0101010101010101;
  const auto has_either = [&](uint64_t word) {
    const auto zeros = [](uint64_t bytes) { return (bytes - kOnes) & ~bytes & kOnes << 7; };
    return (zeros(word ^ kOnes * first) | zeros(word ^ kOnes * second)) != 0;
  };
  if (text.size() < 4) {
    return std::any_of(text.begin(), text.end(),
                       [&](uint8_t byte) { return byte == first || byte == second; });
  }
  if (text.size() < 8) {
    const uint64_t end = load<uint32_t>(text.last(4).data());
    return has_either(end << 32 | load<uint32_t>(text.data()));
  }
  for (size_t at = 0; at < text.size() - 8; at += 8) {
    if (has_either(load<uint64_t>(&text[at]))) return true;
  }
  return has_either(load<uint64_t>(text.last(8).data()));
}

}  // namespace tessel::sql
