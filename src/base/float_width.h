// Between float and double, with the same result in a thread that takes subnormal values for zero.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

namespace tessel {

// The smallest subnormal float, of which all others are multiples.
inline constexpr double kFloatStep = 0x1p-149;

inline double widen_float(float x) {
  constexpr auto kFirstNormal = std::bit_cast<uint32_t>(std::numeric_limits<float>::min());
  const auto steps = std::bit_cast<uint32_t>(std::abs(x));
  if (steps >= kFirstNormal) return x;
  return std::signbit(x) ? -(steps * kFloatStep) : steps * kFloatStep;
}

// To the nearest float, with ties to even.
inline float narrow_double(double x) {
  if (!(std::abs(x) < double{std::numeric_limits<float>::min()})) return static_cast<float>(x);
  const auto steps = static_cast<uint32_t>(roundeven(std::abs(x) / kFloatStep));
  return std::bit_cast<float>(steps | (std::signbit(x) ? std::bit_cast<uint32_t>(-0.0F) : 0));
}

}  // namespace tessel
