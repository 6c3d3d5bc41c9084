// Tests, arithmetic and conversions of native values.
#include <tesselcore/binary_float.h>

#include <cmath>
#include <limits>

#include "binary_float/traits.h"

using namespace tessel;
using namespace tessel::binary_float;

namespace {

// Rounds to the nearest integer, ties to even, so 2.5 gives 2 and 3.5 gives 4. Values out of range
// give the nearer limit, and NaN gives 0.
template <typename Integer>
Integer nearest_integer(double x) {
  using Limits = std::numeric_limits<Integer>;
  if (std::isnan(x)) return 0;
  // The largest int64_t becomes 2^63 as a double, which the integer cannot hold, so equality must
  // return here as well: casting it would be undefined. The next double below is 2^63 - 1024,
  // which fits.
  if (x >= static_cast<double>(Limits::max())) return Limits::max();
  if (x <= static_cast<double>(Limits::min())) return Limits::min();
  return static_cast<Integer>(roundeven(x));
}

}  // namespace

int slfpdcoerce(lfpctx*, double* value) { return coerce(*value) ? 1 : 0; }
int slfpfcoerce(lfpctx*, float* value) { return coerce(*value) ? 1 : 0; }

// The two zeros compare equal, so telling them apart takes the sign bit.
int slfpdispzero(lfpctx*, double x) { return is_zero(x) && !std::signbit(x); }
int slfpfispzero(lfpctx*, float x) { return is_zero(x) && !std::signbit(x); }
int slfpdisnzero(lfpctx*, double x) { return is_zero(x) && std::signbit(x); }
int slfpfisnzero(lfpctx*, float x) { return is_zero(x) && std::signbit(x); }
// This is the sign bit and not a three-way sign: 1 for -0 and for a NaN whose sign is set, 0 for
// +0.
int slfpdsgn(lfpctx*, double x) { return std::signbit(x); }
int slfpfsgn(lfpctx*, float x) { return std::signbit(x); }
int slfpdisinf(lfpctx*, double x) { return std::isinf(x); }
int slfpfisinf(lfpctx*, float x) { return std::isinf(x); }
int slfpdisnan(lfpctx*, double x) { return std::isnan(x); }
int slfpfisnan(lfpctx*, float x) { return std::isnan(x); }
int slfpisnorm(lfpctx*, double x) { return is_normal(x); }

// Negation turns 0 into -0, which subtracting from zero would not do.
double slfpdneg(lfpctx*, double x) { return -x; }
float slfpfneg(lfpctx*, float x) { return -x; }
double slfpabs(lfpctx*, double x) { return std::abs(x); }
float slfpfabs(lfpctx*, float x) { return std::abs(x); }

double slfpdadd(lfpctx*, double a, double b) { return a + b; }
float slfpfadd(lfpctx*, float a, float b) { return a + b; }
double slfpdsub(lfpctx*, double a, double b) { return a - b; }
float slfpfsub(lfpctx*, float a, float b) { return a - b; }
double slfpdmul(lfpctx*, double a, double b) { return a * b; }
float slfpfmul(lfpctx*, float a, float b) { return a * b; }
// Dividing by zero is left to IEEE arithmetic: 1 / 0 is infinite and 0 / 0 is NaN.
double slfpddiv(lfpctx*, double a, double b) { return a / b; }
float slfpfdiv(lfpctx*, float a, float b) { return a / b; }

// With a NaN on either side these comparisons give 0, except for the two tests of inequality,
// which give 1. -0 and 0 are equal. An ordering that has to place NaN needs a separate test.
int slfpdgt(lfpctx*, double a, double b) { return a > b; }
int slfpfgt(lfpctx*, float a, float b) { return a > b; }
int slfpdlt(lfpctx*, double a, double b) { return a < b; }
int slfpflt(lfpctx*, float a, float b) { return a < b; }
int slfpdge(lfpctx*, double a, double b) { return a >= b; }
int slfpfge(lfpctx*, float a, float b) { return a >= b; }
int slfpdle(lfpctx*, double a, double b) { return a <= b; }
int slfpfle(lfpctx*, float a, float b) { return a <= b; }
int slfpdeq(lfpctx*, double a, double b) { return a == b; }
int slfpfeq(lfpctx*, float a, float b) { return a == b; }
int slfpdne(lfpctx*, double a, double b) { return a != b; }
int slfpfne(lfpctx*, float a, float b) { return a != b; }

double slfpf2d(lfpctx*, float x) { return widen_float(x); }
float slfpd2f(lfpctx*, double x) { return narrow_double(x); }
int32_t slfpd2sb(lfpctx*, double x) { return nearest_integer<int32_t>(x); }
// The float is widened to double first, which is exact, so the limits of int32_t are compared
// without rounding.
int32_t slfpf2sb(lfpctx*, float x) { return nearest_integer<int32_t>(x); }
int64_t slfpd2sb8(lfpctx*, double x) { return nearest_integer<int64_t>(x); }
double slfpsb2d(lfpctx*, int32_t value) { return value; }
// A float has 24 significant bits, so larger integers may be rounded: 16777217 becomes 16777216.
float slfpsb2f(lfpctx*, int32_t value) { return static_cast<float>(value); }

// Narrows x and tells whether its magnitude was lost. 1e39 is beyond the largest float and
// overflows, and 1e-60 becomes zero and underflows. An x that is already infinite or zero is
// LFP_OK, as is a result that has merely lost digits. A null status skips the tests.
float slfpd2fe(lfpctx*, int* status, double x) {
  const float result = narrow_double(x);
  if (status == nullptr) return result;
  *status = LFP_OK;
  if (std::isinf(result) && !std::isinf(x)) *status = LFP_OVERFLOW;
  if (is_zero(result) && !is_zero(x)) *status = LFP_UNDERFLOW;
  return result;
}
