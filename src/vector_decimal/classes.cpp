// The tables and queries that relate classes, widths, bits and digits.
#include "vector_decimal/classes.h"

#include <limits>

#include "base/integers.h"
#include "number/view.h"
#include "wide_int/records.h"

namespace tessel::vector_decimal {
namespace {

constexpr ub4 class_for_bits(unsigned bits) {
  return bits < 8 ? 1 : std::min<ub4>(std::bit_width(bits) - 2, LDSB_PREC_192);
}

constexpr ub1 width_for_bits(unsigned bits) {
  return static_cast<ub1>(std::min<size_t>(1U << (class_for_bits(bits) - 1), kWidest));
}

constexpr Int192 power_of_100(unsigned exponent) {
  return exponent == 0 ? Int192(1) : power_of_100(exponent - 1) * Int192(100);
}

constexpr ldsbcpow100 power_entry(unsigned exponent) {
  const Int192 value = power_of_100(exponent);
  const unsigned bits = value.bit_width();
  return {width_for_bits(bits), class_for_bits(bits), bits, wide_int::record_of(value)};
}

// The base-100 digits of an unsigned value.
constexpr unsigned digits_of(const Int192& value) {
  unsigned digits = 1;
  for (Int192 power(100); digits < std::size(ldsbcpow100tab) && !unsigned_less(value, power);
       power = power * Int192(100)) {
    ++digits;
  }
  return digits;
}

constexpr ub2 digit_range(unsigned bits) {
  const Int192 smallest = Int192(1).shifted_left(bits == 0 ? 0 : bits - 1);
  return static_cast<ub2>(digits_of(smallest + smallest - Int192(1)) << 8 | digits_of(smallest));
}

// Of the larger magnitude; at least 1.
template <typename T>
unsigned significant_bits(const T& a, const T& b) {
  if constexpr (std::integral<T>) {
    return std::bit_width(magnitude_of(int64_t{a}) | magnitude_of(int64_t{b}) | 1);
  } else {
    return std::max({a.magnitude().bit_width(), b.magnitude().bit_width(), 1U});
  }
}

template <typename T>
bool holds(int64_t minimum, int64_t maximum) {
  return minimum >= std::numeric_limits<T>::min() && maximum <= std::numeric_limits<T>::max();
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

// The entries of a C array, from a function of the index.
#define FOUR(entry, first) entry(first), entry(first + 1), entry(first + 2), entry(first + 3)
#define SIXTEEN(entry, first) \
  FOUR(entry, first), FOUR(entry, first + 4), FOUR(entry, first + 8), FOUR(entry, first + 12)
#define SIXTY_FOUR(entry, first)                                                 \
  SIXTEEN(entry, first), SIXTEEN(entry, first + 16), SIXTEEN(entry, first + 32), \
      SIXTEEN(entry, first + 48)
#define BY_BITS(entry) \
  SIXTY_FOUR(entry, 0), SIXTY_FOUR(entry, 64), SIXTY_FOUR(entry, 128), entry(192)

constinit const ub1 ldsbcprec2width[] = {0, 1, 2, 4, 8, 16, 24};
constinit const ub4 ldsbcwidth2prec[] = {0, 1, 2, 0, 3, 0, 0, 0, 4, 0, 0, 0, 0,
                                         0, 0, 0, 5, 0, 0, 0, 0, 0, 0, 0, 6};
constinit const ub1 ldsbcnbits2width[] = {BY_BITS(width_for_bits)};
constinit const ub2 ldsbcnbits2ods[] = {BY_BITS(digit_range)};
constinit const ldsbcpow100 ldsbcpow100tab[] = {SIXTEEN(power_entry, 0), FOUR(power_entry, 16),
                                                FOUR(power_entry, 20), FOUR(power_entry, 24),
                                                power_entry(28)};
constinit const Sls24 ldsbcmaxmantissa =
    wide_int::record_of(power_of_100(number::kMaxDigits) - Int192(1));

sb4 ldsbget_width(const ldsbctx*, ub4 prec, size_t* width) {
  *width = width_of(prec);
  return *width == 0 ? LDSB_ERROR_CLASS : LDSB_OK;
}

sb4 ldsbget_prec(const ldsbctx*, size_t width, ub4* prec) {
  *prec = class_of(width);
  return *prec == 0 ? LDSB_ERROR_WIDTH : LDSB_OK;
}

sb4 ldsbget_prec_ondigs(const ldsbctx*, size_t digits, ub4* prec) {
  if (digits > number::kMaxDigits) return LDSB_ERROR_OVERFLOW;
  *prec = ldsbcpow100tab[digits].prec;
  return LDSB_OK;
}

ub2 ldsbget_valsigbits(const void* value, ub4 prec) {
  if (!is_class(prec)) return 0;
  return with_class(prec,
                    [&]<typename T>(T zero) { return significant_bits(load<T>(value), zero); });
}

[[gnu::flatten]] ub2 ldsbget_minmaxsigbits(const void* pair, ub4 prec) {
  if (!is_class(prec)) return 0;
  if (pair == nullptr) return 8 * width_of(prec) - 1;
  return with_class(prec, [&]<typename T>(T) {
    const Elements<T> bounds(pair);
    return significant_bits(bounds[0], bounds[1]);
  });
}

ub4 ldsbget_minprec(const ldsbctx*, const void* pair, size_t width) {
  if (class_of(width) == 0) return 0;
  const auto [minimum, maximum] = load_bounds(pair, class_of(width));
  if (!minimum.fits<Int128>() || !maximum.fits<Int128>()) return LDSB_PREC_192;
  if (!minimum.fits<int64_t>() || !maximum.fits<int64_t>()) return LDSB_PREC_128;
  const auto low = static_cast<int64_t>(minimum);
  const auto high = static_cast<int64_t>(maximum);
  if (holds<int8_t>(low, high)) return LDSB_PREC_8;
  if (holds<int16_t>(low, high)) return LDSB_PREC_16;
  return holds<int32_t>(low, high) ? LDSB_PREC_32 : LDSB_PREC_64;
}
