// Exponentials, logarithms and the trigonometric functions with their inverses, all in NUMBER
// arithmetic: Taylor series after argument reduction, and Newton's method for the arc tangent.
// Callers store the results, so the order of the operations fixes the last digits.
#include <tesselcore/number.h>

#include <cmath>
#include <limits>

#include "number/constants.h"
#include "number/number.h"

namespace tessel::number {
namespace {

Number undefined() { return Number::infinity(true); }

// For the functions that rounding may take just beyond 1 or -1.
Number within_one(const Number& value) {
  if (value > kOne) return Number(kOne);
  return value < kMinusOne ? Number(kMinusOne) : value;
}

// The sums of alternate terms of a series: added they give a hyperbolic function, and subtracted a
// circular one.
struct Series {
  Number added;
  Number alternating;

  Number hyperbolic() const { return added + alternating; }
  Number circular() const { return within_one(added - alternating); }
};

// The terms x^n / n! for n = order, order + 2, ..., where `order` is 0 or 1.
Series taylor(View x, int64_t order) {
  const Number square = x * x;
  Number term(order == 0 ? kOne : x);
  Series sums{term, Number()};
  const auto add_next_term = [&](Number& sum) {
    term = term * square / Number((order + 1) * (order + 2));
    order += 2;
    sum = sum + term;
  };
  while (true) {
    add_next_term(sums.alternating);
    add_next_term(sums.added);
    const View last = term;
    const bool converged =
        last.is_zero() || last.exponent() + kMaxDigits < sums.added.view().exponent();
    if (converged || sums.alternating.view().exponent() == kMaxExponent) return sums;
  }
}

Series even_series(View x) { return taylor(x, 0); }
Series odd_series(View x) { return taylor(x, 1); }

// The same angle from -pi to pi. The modulo is only as exact as a product, so of an angle with more
// digits before the point than a NUMBER has it leaves the rounding error, some 38 digits shorter:
// four passes are enough. What is still too large then was no NUMBER.
Number reduce_angle(View x) {
  constexpr int kMostPasses = 8;
  const Number turn = kTwo * kPi;
  Number angle = abs(x);
  for (int pass = 0; pass < kMostPasses; ++pass) {
    angle = angle % turn;
    if (angle.view().is_infinite()) return {};
    if (abs(angle) > kPi) angle = angle.view().negative() ? angle + turn : angle - turn;
    if (!(abs(angle) > kPi)) return x.negative() ? -angle : angle;
  }
  return {};
}

Number tangent(View x) {
  const Number angle = reduce_angle(x);
  return odd_series(angle).circular() / even_series(angle).circular();
}

Number integer_power(View base, int32_t power) {
  if (power == std::numeric_limits<int32_t>::min()) return integer_power(base, power + 1) / base;
  Number factor = power < 0 ? kOne / base : Number(base);
  Number result(kOne);
  for (int32_t bits = std::abs(power); bits != 0; bits /= 2) {
    if (bits % 2 != 0) result = result * factor;
    if (bits > 1) factor = factor * factor;
  }
  return result;
}

Number exponential(View x) {
  constexpr int kMillions = 3;
  if (x.exponent() >= kMillions) return x.negative() ? Number() : Number::infinity(false);
  const Number fraction = x % kOne;
  const auto whole = clamped_integer_part<int32_t>(x);
  const Number of_fraction = even_series(fraction).hyperbolic() + odd_series(fraction).hyperbolic();
  return of_fraction * integer_power(kE, whole);
}

// cosh (order 0) or sinh (order 1). Past 280 the terms of the series would overflow before the sum
// does; both functions are e^|x| / 2 there, taken in two halves for the same reason.
Number hyperbolic(View x, int order) {
  const Number magnitude = abs(x);
  if (!(magnitude > Number(280))) return taylor(x, order).hyperbolic();
  const Number root = exponential(magnitude / kTwo);
  const Number value = root / kTwo * root;
  return order == 1 && x.negative() ? -value : value;
}

Number hyperbolic_tangent(View x) {
  const bool saturated = x.exponent() >= 1;  // from 100 on
  if (saturated) return Number(x.negative() ? kMinusOne : kOne);
  return within_one(odd_series(x).hyperbolic() / even_series(x).hyperbolic());
}

// ln(1 + u) for a tiny u. Bytes that are no NUMBER may give another; there is no sum then.
Number log_near_one(View u) {
  constexpr int kNegligibleExponent = -21;
  if (u.exponent() >= 0) return Number(u);
  Number sum(u);
  Number power = u * u;
  for (int64_t n = 2; power.view().exponent() > kNegligibleExponent; n += 2) {
    sum = sum - power / Number(n);
    power = power * u;
    sum = sum + power / Number(n + 1);
    power = power * u;
  }
  return sum;
}

double to_double(View x) {
  double value = 0;
  lnxnud(x.data(), x.size(), &value);
  return value;
}

// The binary logarithm function gives 15 digits, and a short series corrects them.
Number logarithm(View x) {
  if (x.negative() || x.is_zero()) return undefined();
  if (x.is_infinite()) return Number(x);
  const int decimal_shift = 2 * x.exponent();
  const Number mantissa = Number::from(lnxshift, x, -decimal_shift);
  const double binary_estimate = std::log(to_double(mantissa));
  uint8_t estimate_bytes[LNX_PREFIXED_SIZE];
  lnxren(&binary_estimate, sizeof binary_estimate, estimate_bytes, nullptr);
  const View estimate(estimate_bytes, 0);
  const Number correction = log_near_one(mantissa / exponential(estimate) - kOne);
  return Number(decimal_shift) * kLn10 + estimate + correction;
}

Number general_power(View base, View power) {
  if (base.is_zero()) {
    if (power.is_zero()) return Number(kOne);
    return power.negative() ? Number::infinity(false) : Number();
  }
  if (base.negative() && lnxint(power.data(), power.size()) != LNX_INTEGER) return undefined();
  const Number magnitude = exponential(power * logarithm(abs(base)));
  return base.negative() && !(power % kTwo).view().is_zero() ? -magnitude : magnitude;
}

Number right_angle() { return kPi / kTwo; }

// For a finite x that is not negative.
Number arc_tangent(View x) {
  constexpr int kMostCorrections = 15;
  constexpr int kConvergedDigits = 15;
  const bool inverted = x > kOne;
  const Number target = inverted ? kOne / x : Number(x);
  Number angle = target;
  for (int i = 0; i < kMostCorrections; ++i) {
    const Number slope = tangent(angle);
    const Number correction = (target - slope) / (slope * slope + kOne);
    const View step = correction;
    if (step.is_zero() || step.exponent() + kConvergedDigits < angle.view().exponent()) break;
    angle = angle + step;
  }
  const Number limit = right_angle();
  if (inverted) angle = limit - angle;
  if (angle.view().negative()) return {};
  return angle > limit ? limit : angle;
}

Number signed_arc_tangent(View x) {
  const Number angle = x.is_infinite() ? right_angle() : arc_tangent(abs(x));
  return x.negative() ? -angle : angle;
}

// For |x| up to 1.
Number arc_sine_or_cosine(View x, bool sine) {
  constexpr int kLinearBelow = -9;  // under 1E-18 the arc sine is x to all digits
  if (x.exponent() < kLinearBelow) return sine ? Number(x) : right_angle() - x;
  const Number magnitude = abs(x);
  const Number half_tangent = Number::from(lnxsqr, (kOne - magnitude) / (kOne + magnitude));
  const Number angle = kTwo * arc_tangent(half_tangent);  // the arc cosine of |x|
  if (sine) return x.negative() ? angle - right_angle() : right_angle() - angle;
  return x.negative() ? kPi - angle : angle;
}

Number evaluate(uint32_t function, View x) {
  switch (function) {
    case LNX_COS: return even_series(reduce_angle(x)).circular();
    case LNX_SIN: return odd_series(reduce_angle(x)).circular();
    case LNX_TAN: return tangent(x);
    case LNX_COSH: return hyperbolic(x, 0);
    case LNX_SINH: return hyperbolic(x, 1);
    case LNX_TANH: return hyperbolic_tangent(x);
    case LNX_EXP: return exponential(x);
    default: return undefined();
  }
}

}  // namespace
}  // namespace tessel::number

using namespace tessel::number;

void lnxqtra(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, uint32_t function) {
  write_copy({out, out_length}, evaluate(function, {num, length}));
}

void lnxpow(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t power) {
  write_copy({out, out_length}, integer_power({num, length}, power));
}

void lnxbex(const lnxnum* base, size_t base_length, const lnxnum* power, size_t power_length,
            lnxnum* out, size_t* out_length) {
  write_copy({out, out_length}, general_power({base, base_length}, {power, power_length}));
}

void lnxln(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length) {
  write_copy({out, out_length}, logarithm({num, length}));
}

void lnxlog(const lnxnum* base, size_t base_length, const lnxnum* num, size_t length, lnxnum* out,
            size_t* out_length) {
  const View radix(base, base_length);
  const View x(num, length);
  const double binary_radix = to_double(radix);
  if (binary_radix <= 0 || x.negative()) return write_copy({out, out_length}, undefined());
  const Number unit = binary_radix == 10 ? Number(kLn10) : logarithm(radix);
  write_copy({out, out_length}, logarithm(x) / unit);
}

int lnxqtri(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, uint32_t function) {
  const View x(num, length);
  if (function == LNX_ATAN) {
    write_copy({out, out_length}, signed_arc_tangent(x));
    return LNX_OK;
  }
  if (function > LNX_ATAN || abs(x) > kOne) return LNX_FAILED;
  write_copy({out, out_length}, arc_sine_or_cosine(x, function == LNX_ASIN));
  return LNX_OK;
}

int lnxatn2(const lnxnum* y, size_t y_length, const lnxnum* x, size_t x_length, lnxnum* out,
            size_t* out_length) {
  const View rise(y, y_length);
  const View run(x, x_length);
  if (rise.is_zero() && run.is_zero()) return LNX_FAILED;
  Number angle = signed_arc_tangent(rise / run);
  if (run.negative()) angle = rise.negative() ? angle - kPi : angle + kPi;
  write_copy({out, out_length}, angle);
  return LNX_OK;
}
