// Loads and stores at any alignment, in the machine's order (little-endian) or big-endian.
//
//   store_big<uint16_t>(bytes, 0xA4A2);   // A4 A2
//   load<uint16_t>(bytes);                // 0xA2A4
#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace tessel {

static_assert(std::endian::native == std::endian::little);

template <std::integral T>
constexpr T byte_swapped(T value) {
  if constexpr (sizeof(T) == 1) {
    return value;
  } else if constexpr (sizeof(T) == 2) {
    return static_cast<T>(__builtin_bswap16(static_cast<uint16_t>(value)));
  } else if constexpr (sizeof(T) == 4) {
    return static_cast<T>(__builtin_bswap32(static_cast<uint32_t>(value)));
  } else {
    static_assert(sizeof(T) == 8);
    return static_cast<T>(__builtin_bswap64(static_cast<uint64_t>(value)));
  }
}

template <typename T>
T load(const void* place) {
  T value;
  std::memcpy(&value, place, sizeof value);
  return value;
}

template <typename T>
void store(void* place, const std::type_identity_t<T>& value) {
  std::memcpy(place, &value, sizeof value);
}

template <std::integral T>
T load_big(const void* place) {
  return byte_swapped(load<T>(place));
}

template <std::integral T>
void store_big(void* place, std::type_identity_t<T> value) {
  store<T>(place, byte_swapped(value));
}

}  // namespace tessel
