// The quick conversions between NUMBER and binary floating point. They scale by tabled powers of
// 100 in the binary type's own arithmetic. Their results are stored by callers, so the order of the
// multiplications and additions is part of the contract.
#include <tesselcore/number.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>

#include "base/float_width.h"
#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {
namespace {

// How many base-100 digits a binary type is trusted with, and how the last one is rounded.
struct Trust {
  int digits;
  bool round_by_next;  // otherwise only the tens of the last digit count
};

struct Precision {
  Trust narrow_first;  // when the first digit is below 10
  Trust wide_first;

  constexpr Trust of(bool first_is_wide) const { return first_is_wide ? wide_first : narrow_first; }
};

constexpr Precision kSingle{{4, false}, {3, true}};
constexpr Precision kDouble{{8, true}, {8, false}};
constexpr Precision kExtended{{10, false}, {9, true}};
constexpr int kMostDigits = 10;
constexpr size_t kExtendedBytes = 10;  // of the 16 that a long double occupies

// The 113 bits of the working type leave every entry correctly rounded.
template <typename Real>
constexpr Real power_of_100(int exponent) {
  __float128 power = 1;
  for (int i = 0; i < std::max(exponent, -exponent); ++i) power *= kBase;
  return static_cast<Real>(exponent < 0 ? 1 / power : power);
}

template <typename Real>
struct Step {
  int exponent;
  Real up;    // 100^exponent
  Real down;  // 100^-exponent
};

// Exponents 128, 64 ... 1.
template <typename Real>
constexpr auto kSteps = [] {
  std::array<Step<Real>, 8> steps{};
  int exponent = 128;
  for (Step<Real>& step : steps) {
    step = {exponent, power_of_100<Real>(exponent), power_of_100<Real>(-exponent)};
    exponent /= 2;
  }
  return steps;
}();

constexpr int kLowestFactor = -34;
constexpr int kHighestFactor = 15;

template <typename Real>
constexpr auto kFactors = [] {
  std::array<Real, kHighestFactor - kLowestFactor + 1> factors{};
  int exponent = kLowestFactor;
  for (Real& factor : factors) factor = power_of_100<Real>(exponent++);
  return factors;
}();

// Brings a positive value into [1, 100), give or take a rounding, and returns its exponent.
template <typename Real>
int scale_to_first_digit(Real& value) {
  int exponent = 0;
  if (value >= 1) {
    for (const Step<Real>& step : kSteps<Real>) {
      if (value < step.up) continue;
      value *= step.down;
      exponent += step.exponent;
    }
    return exponent;
  }
  for (const Step<Real>& step : kSteps<Real>) {
    if (value >= step.down) continue;
    value *= step.up;
    exponent -= step.exponent;
  }
  if (value >= 1) return exponent;
  value *= kBase;
  return exponent - 1;
}

template <typename Real>
void from_real(Real value, Precision precision, Output out) {
  if (value == 0 || std::isnan(value)) return write_zero(out);
  const bool negative = value < 0;
  if (negative) value = -value;
  const int exponent = scale_to_first_digit(value);
  if (exponent > kMaxExponent) return write_infinity(out, negative);
  if (exponent < kMinExponent) return write_zero(out);

  const Trust trust = precision.of(value >= 10);
  uint8_t digits[1 + kMostDigits] = {};  // place 0 takes a carry
  for (int place = 1; place <= trust.digits; ++place) {
    digits[place] = static_cast<uint8_t>(value);
    value = (value - digits[place]) * kBase;
  }
  const int last = digits[trust.digits];
  const int rounded = trust.round_by_next ? last + (value >= 50 ? 1 : 0) : (last + 5) / 10 * 10;
  digits[trust.digits] = static_cast<uint8_t>(rounded);
  for (int place = trust.digits; place > 0; --place) {
    if (digits[place] < kBase) continue;
    digits[place] -= kBase;
    ++digits[place - 1];
  }
  write_digits(out, negative, exponent + 1, digits, trust.digits + 1);
}

template <typename Real>
Real times_power_of_100(Real value, int exponent) {
  int left = std::abs(exponent);
  for (const Step<Real>& step : kSteps<Real>) {
    if (left < step.exponent) continue;
    value *= exponent > 0 ? step.up : step.down;
    left -= step.exponent;
  }
  return value;
}

// Sums groups of four digits (the first may be shorter), each times the power of its place.
template <typename Real>
Real to_real(View value, Precision precision) {
  if (value.is_positive_infinity()) return power_of_100<Real>(kMaxExponent + 1);
  if (!value.is_ordinary()) return 0;
  const Trust trust = precision.of(value.digit(0) >= 10);
  const int used = std::min(value.digit_count(), trust.digits);
  if (used == 0) return 0;
  const bool round_up = trust.round_by_next && value.digit_or_zero(used) >= kBase / 2;

  // What the table of factors cannot reach is left for further multiplications.
  const int first_end = (used - 1) % 4 + 1;
  const int highest_place = value.exponent() + 1 - first_end;
  const int lowest_place = value.exponent() + 1 - used;
  const int excess =
      std::max(highest_place - kHighestFactor, 0) + std::min(lowest_place - kLowestFactor, 0);

  Real sum = 0;
  for (int next = 0, end = first_end; end <= used; end += 4) {
    int group = 0;
    while (next < end) group = group * kBase + value.digit(next++);
    if (end == used && round_up) ++group;
    const int place = value.exponent() + 1 - end - excess;
    sum += static_cast<Real>(group) * kFactors<Real>[static_cast<size_t>(place - kLowestFactor)];
  }
  if (excess != 0) sum = times_power_of_100(sum, excess);
  return value.negative() ? -sum : sum;
}

float to_single(View value) {
  using Limits = std::numeric_limits<float>;
  const auto wide = to_real<double>(value, kSingle);
  if (std::abs(wide) < double{Limits::min()}) return 0;
  return static_cast<float>(std::clamp<double>(wide, Limits::lowest(), Limits::max()));
}

// A float context lowers the thread's x87 precision to 53 bits; long double needs all 64.
class FullX87Precision {
 public:
  FullX87Precision() {
    constexpr uint16_t kPrecisionField = 0x300;
    asm volatile("fnstcw %0" : "=m"(saved_));
    load(saved_ | kPrecisionField);
  }
  FullX87Precision(const FullX87Precision&) = delete;
  FullX87Precision& operator=(const FullX87Precision&) = delete;
  ~FullX87Precision() { load(saved_); }

 private:
  // The clobber keeps arithmetic that starts and ends in memory between two loads.
  static void load(uint16_t control) { asm volatile("fldcw %0" : : "m"(control) : "memory"); }

  uint16_t saved_ = 0;
};

template <typename Real>
Real load_real(const void* bytes) {
  Real value = 0;
  std::memcpy(&value, bytes, std::min(sizeof value, kExtendedBytes));
  return value;
}

template <typename Real>
void store_real(void* bytes, Real value) {
  std::memcpy(bytes, &value, std::min(sizeof value, kExtendedBytes));
}

}  // namespace
}  // namespace tessel::number

using namespace tessel::number;

void lnxren_int(const void* value, size_t size, lnxnum* out, size_t* out_length) {
  const Output output(out, out_length);
  if (size == sizeof(float)) {
    from_real(tessel::widen_float(load_real<float>(value)), kSingle, output);
  } else if (size == sizeof(double)) {
    from_real(load_real<double>(value), kDouble, output);
  } else if (size == sizeof(long double)) {
    const FullX87Precision precision;
    from_real(load_real<long double>(value), kExtended, output);
  } else {
    write_zero(output);
  }
}

void lnxren(const void* value, size_t size, lnxnum* out, size_t* out_length) {
  lnxren_int(value, size, out, out_length);
}

void lnxnur_int(const lnxnum* num, size_t length, void* out, size_t size) {
  const View value(num, length);
  if (size == sizeof(float)) {
    store_real(out, to_single(value));
  } else if (size == sizeof(double)) {
    store_real(out, to_real<double>(value, kDouble));
  } else if (size == sizeof(long double)) {
    const FullX87Precision precision;
    store_real(out, to_real<long double>(value, kExtended));
  }
}

void lnxnur(const lnxnum* num, size_t length, void* out, size_t size) {
  lnxnur_int(num, length, out, size);
}

void lnxnud(const lnxnum* num, size_t length, double* out) {
  *out = to_real<double>({num, length}, kDouble);
}
