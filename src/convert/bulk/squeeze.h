// Drops the unwanted bytes of a vector with one table-driven shuffle.
#pragma once

#include <tmmintrin.h>

#include <bit>

#include "convert/bulk/batch.h"

namespace tessel::convert {

// For each 8-bit mask, the bytes to keep and how many they are.
struct Squeezes {
  alignas(16) uint8_t order[256][sizeof(__m128i)];
  uint8_t size[256];
};

template <typename Keeps>
constexpr Squeezes make_squeezes(Keeps keeps) {
  Squeezes table{};
  for (unsigned mask = 0; mask < 256; ++mask) {
    for (unsigned byte = 0; byte < sizeof(__m128i); ++byte) {
      if (keeps(mask, byte)) table.order[mask][table.size[mask]++] = byte;
    }
  }
  return table;
}

// Four characters in lanes of four bytes, each ending at the third. Two bits for each say whether
// it has a second byte, and a third.
inline constexpr Squeezes kKeepBytes = make_squeezes([](unsigned mask, unsigned byte) {
  const unsigned width = 1 + std::popcount(mask >> (byte / 4 * 2) & 3);
  return byte % 4 < 3 && byte % 4 >= 3 - width;
});

[[gnu::target("ssse3")]] inline size_t store_squeezed(uint8_t* out, __m128i lanes,
                                                      const Squeezes& table, unsigned mask) {
  store<__m128i>(out, _mm_shuffle_epi8(lanes, load<__m128i>(table.order[mask])));
  return table.size[mask];
}

}  // namespace tessel::convert
