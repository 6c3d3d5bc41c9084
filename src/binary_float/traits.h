// What float and double have in common: their fields and their canonical forms.
//
// A caller's thread may be set to take subnormal values for zero. Stored values must not depend on
// that, so small values are told apart by their bits, and never compared or converted natively.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "base/byte_order.h"
#include "base/float_width.h"

namespace tessel::binary_float {

template <typename Real>
struct Traits {
  using Bits = std::conditional_t<sizeof(Real) == 4, uint32_t, uint64_t>;

  static constexpr int kFractionBits = std::numeric_limits<Real>::digits - 1;
  static constexpr Bits kSign = Bits{1} << (8 * sizeof(Real) - 1);

  // The significant digits with which every value converts back unchanged.
  static constexpr uint16_t kDigits = std::numeric_limits<Real>::max_digits10;

  static constexpr Bits fraction(Real x) {
    return std::bit_cast<Bits>(x) & ((Bits{1} << kFractionBits) - 1);
  }
  static constexpr uint32_t biased_exponent(Real x) {
    return static_cast<uint32_t>((std::bit_cast<Bits>(x) & ~kSign) >> kFractionBits);
  }
};

// Positive, quiet and without a payload.
template <typename Real>
inline constexpr Real kNan = std::numeric_limits<Real>::quiet_NaN();

inline constexpr double kInfinity = std::numeric_limits<double>::infinity();

template <typename Real>
constexpr bool is_zero(Real x) {
  return Traits<Real>::biased_exponent(x) == 0 && Traits<Real>::fraction(x) == 0;
}

template <typename Real>
constexpr bool is_subnormal(Real x) {
  return Traits<Real>::biased_exponent(x) == 0 && Traits<Real>::fraction(x) != 0;
}

template <typename Real>
bool is_normal(Real x) {
  return Traits<Real>::biased_exponent(x) != 0 && std::isfinite(x);
}

template <typename Real>
bool is_negative(Real x) {
  return std::signbit(x) && !is_zero(x);
}

// The one zero and the one NaN that stand for all. Returns whether `x` was another.
template <typename Real>
bool coerce(Real& x) {
  const bool negative_zero = is_zero(x) && std::signbit(x);
  if (!negative_zero && !std::isnan(x)) return false;
  x = negative_zero ? 0 : kNan<Real>;
  return true;
}

template <typename Real>
Real decode(const uint8_t* canonical) {
  using T = Traits<Real>;
  const auto bits = load_big<typename T::Bits>(canonical);
  return std::bit_cast<Real>((bits & T::kSign) != 0 ? bits ^ T::kSign : ~bits);
}

template <typename Real>
void encode(uint8_t* canonical, Real x) {
  using T = Traits<Real>;
  coerce(x);
  const auto bits = std::bit_cast<typename T::Bits>(x);
  store_big<typename T::Bits>(canonical, (bits & T::kSign) != 0 ? ~bits : bits | T::kSign);
}

}  // namespace tessel::binary_float
