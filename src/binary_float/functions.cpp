// The mathematical functions. Special arguments are decided here, so that those results do not
// depend on the maths library.
#include <tesselcore/binary_float.h>
#include <tesselcore/maths.h>

#include <cmath>

#include "binary_float/traits.h"
#include "platform/threads/process_lock.h"

using namespace tessel::binary_float;

namespace {

// Calls a wrapper of the maths library, whose error number says nothing that the result does not.
template <typename Wrapper, typename... Arguments>
double call(Wrapper wrapper, Arguments... arguments) {
  unsigned error = 0;
  return wrapper(&error, arguments...);
}

// True for infinities, which equal their own rounding, and false for NaN, which equals nothing.
bool is_integer(double x) { return roundeven(x) == x; }
// Half of an odd integer has a fraction: 3 / 2 is 1.5, but 4 / 2 is 2. An infinity halves to
// itself, so it is not odd.
bool is_odd_integer(double x) { return is_integer(x) && !is_integer(x / 2); }

// A positive power of zero is +0, whatever the sign of the zero. A negative power is infinite, and
// negative only for -0 with an odd y. y must not be zero or NaN, which slfppow has dealt with
// before.
double power_of_zero(bool negative_zero, double y) {
  if (y > 0) return 0;
  return negative_zero && is_odd_integer(y) ? -kInfinity : kInfinity;
}

}  // namespace

double slfpdround(lfpctx*, double x) { return roundeven(x); }
double slfpdfloor(lfpctx*, double x) { return std::floor(x); }
double slfpdceil(lfpctx*, double x) { return std::ceil(x); }
double slfpdsqrt(lfpctx*, double x) { return call(slmttsqrt, x); }

// As x less its fraction: only -0 itself gives -0.
double slfpdtrunc(lfpctx*, double x) { return x != 0 && std::abs(x) < 1 ? 0 : std::trunc(x); }

// A float rounded to an integer in any of these ways is again a float, so casting back loses
// nothing.
float slfpfround(lfpctx* context, float x) { return static_cast<float>(slfpdround(context, x)); }
float slfpffloor(lfpctx* context, float x) { return static_cast<float>(slfpdfloor(context, x)); }
float slfpfceil(lfpctx* context, float x) { return static_cast<float>(slfpdceil(context, x)); }
float slfpftrunc(lfpctx* context, float x) { return static_cast<float>(slfpdtrunc(context, x)); }
float slfpfsqrt(lfpctx* context, float x) { return static_cast<float>(slfpdsqrt(context, x)); }

double slfpmod(lfpctx*, double x, double y) {
  if (!std::isfinite(x) || std::isnan(y)) return kNan<double>;
  // A zero divisor gives x back, where std::fmod would give NaN.
  return std::isinf(y) || y == 0 ? x : call(slmttfmod, x, y);
}

// The quotient is rounded to the nearest integer, so the result can differ in sign from x: 5 and 3
// give 5 - 2 * 3 = -1, where slfpmod gives 2.
double slfprem(lfpctx*, double x, double y) {
  const tessel::platform::ProcessLock lock;
  return std::remainder(x, y);
}

float slfpfmod(lfpctx* context, float x, float y) {
  return static_cast<float>(slfpmod(context, x, y));
}
float slfpfrem(lfpctx* context, float x, float y) {
  return static_cast<float>(slfprem(context, x, y));
}

double slfpexp(lfpctx*, double x) {
  if (std::isnan(x)) return kNan<double>;
  if (std::isinf(x)) return x > 0 ? x : 0;
  return call(slmttexp, x);
}

double slfpln(lfpctx*, double x) {
  // Zero is tested before the sign, so that -0 gives minus infinity and not NaN.
  if (x == 0) return -kInfinity;
  return std::signbit(x) ? kNan<double> : call(slmttlog, x);
}

double slfplog(lfpctx* context, double base, double x) {
  if (base < 0 || x < 0) return kNan<double>;
  // Base 1 divides by zero: the result is infinite for x above 1 and NaN for x = 1. A NaN argument
  // passes the test above and comes through the division.
  return slfpln(context, x) / slfpln(context, base);
}

double slfppow(lfpctx*, double x, double y) {
  // These two tests precede the one for NaN, so NaN to the power 0 is 1.
  if (y == 0) return 1;
  if (y == 1) return x;
  if (std::isnan(x) || std::isnan(y)) return kNan<double>;
  if (x == 0) return power_of_zero(std::signbit(x), y);
  // An infinity to the power y is zero to the power -y: minus infinity cubed becomes -0 to the
  // power -3, which is minus infinity.
  if (std::isinf(x)) return power_of_zero(x < 0, -y);
  if (std::isinf(y)) {
    // 1 and -1 to an infinite power are NaN here, although std::pow gives 1.
    if (std::abs(x) == 1) return kNan<double>;
    return (std::abs(x) > 1) == (y > 0) ? kInfinity : 0;
  }
  return x < 0 && !is_integer(y) ? kNan<double> : call(slmttpow, x, y);
}

double slfpsin(lfpctx*, double x) { return std::sin(x); }
double slfpcos(lfpctx*, double x) { return std::cos(x); }
double slfptan(lfpctx*, double x) { return std::tan(x); }
// A NaN fails the comparison too, so it takes the same branch as a value out of range.
double slfpasin(lfpctx*, double x) { return std::abs(x) <= 1 ? call(slmttasin, x) : kNan<double>; }
double slfpacos(lfpctx*, double x) { return std::abs(x) <= 1 ? call(slmttacos, x) : kNan<double>; }
double slfpatan(lfpctx*, double x) { return std::atan(x); }
double slfpatan2(lfpctx*, double y, double x) { return call(slmttatan2, y, x); }
double slfpsinh(lfpctx*, double x) { return call(slmttsinh, x); }
double slfpcosh(lfpctx*, double x) { return call(slmttcosh, x); }
double slfptanh(lfpctx*, double x) { return std::tanh(x); }
