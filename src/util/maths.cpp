#include <math.h>
#include <tesselcore/maths.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

#include "platform/processor/dispatch_cell.h"
#include "platform/processor/features.h"
#include "platform/threads/process_lock.h"

namespace tessel::util {
namespace {

template <typename Function, typename... Arguments>
auto with_errno(ub4* status, Function function, Arguments... arguments) {
  errno = 0;
  const auto result = function(arguments...);
  *status = errno;
  return result;
}

double with_status(ub4* status, double (*function)(double), double x) {
  return with_errno(status, function, x);
}

// Runs `work` under the process lock or, when there is no thread context, `fallback` without it.
template <typename Work, typename Fallback>
double under_process_lock(ub4* status, Work work, Fallback fallback) {
  const platform::ProcessLock lock;
  if (lock.is_held()) return work();
  *status = SLMT_NO_THREAD_CONTEXT;
  return fallback();
}

bool is_odd_prime(ub8 odd) {
  for (ub8 divisor = 3; divisor * divisor <= odd; divisor += 2) {
    if (odd % divisor == 0) return false;
  }
  return true;
}

}  // namespace
}  // namespace tessel::util

using namespace tessel::platform;
using namespace tessel::util;

double slmtnacos(ub4* status, double x) { return with_status(status, acos, x); }
double slmtnasin(ub4* status, double x) { return with_status(status, asin, x); }
double slmtncosh(ub4* status, double x) { return with_status(status, cosh, x); }
double slmtnsinh(ub4* status, double x) { return with_status(status, sinh, x); }
double slmtnexp(ub4* status, double x) { return with_status(status, exp, x); }
double slmtnlog(ub4* status, double x) { return with_status(status, log, x); }
double slmtnl10(ub4* status, double x) { return with_status(status, log10, x); }
double slmtnsqrt(ub4* status, double x) { return with_status(status, sqrt, x); }

double slmtnpow(ub4* status, double base, double exponent) {
  return with_errno<double(double, double)>(status, pow, base, exponent);
}

double slmtnatan2(ub4* status, double y, double x) {
  return with_errno<double(double, double)>(status, atan2, y, x);
}

double slmtnldexp(sb4 exponent, ub4* status, double x) {
  return with_errno<double(double, int)>(status, ldexp, x, exponent);
}

double slmtnfmod(ub4* status, double x, double y) {
  if (y != 0) return with_errno<double(double, double)>(status, fmod, x, y);
  *status = EDOM;
  return 0;
}

double slmtnatof(const char* text, ub4* status) {
  char* end;
  const double value = with_errno(status, std::strtod, text, &end);
  if (end == text) *status = errno = EINVAL;
  return value;
}

sb4 slmtnatol(const char* text, ub4* status) {
  *status = 0;
  if (text == nullptr) return 0;
  char* end;
  const long value = with_errno(status, std::strtol, text, &end, 10);
  return *end == '\0' ? static_cast<sb4>(value) : 0;
}

double slmttacos(ub4* status, double x) { return slmtnacos(status, x); }
double slmttasin(ub4* status, double x) { return slmtnasin(status, x); }
double slmttcosh(ub4* status, double x) { return slmtncosh(status, x); }
double slmttsinh(ub4* status, double x) { return slmtnsinh(status, x); }
double slmttexp(ub4* status, double x) { return slmtnexp(status, x); }
double slmttlog(ub4* status, double x) { return slmtnlog(status, x); }
double slmttl10(ub4* status, double x) { return slmtnl10(status, x); }
double slmttsqrt(ub4* status, double x) { return slmtnsqrt(status, x); }
double slmttpow(ub4* status, double base, double exponent) {
  return slmtnpow(status, base, exponent);
}
double slmttatan2(ub4* status, double y, double x) { return slmtnatan2(status, y, x); }
double slmttldexp(sb4 exponent, ub4* status, double x) { return slmtnldexp(exponent, status, x); }
sb4 slmttatol(const char* text, ub4* status) { return slmtnatol(text, status); }

double slmttfmod(ub4* status, double x, double y) {
  return under_process_lock(
      status, [&] { return slmtnfmod(status, x, y); }, [&] { return fmod(x, y); });
}

double slmttatof(const char* text, ub4* status) {
  return under_process_lock(
      status, [&] { return slmtnatof(text, status); }, [&] { return std::strtod(text, nullptr); });
}

SlmtRandom32 slmtrdrand32int__larch_dydif = slmtrdrand32int__larch_dydiini;
SlmtRandom64 slmtrdrand64int__larch_dydif = slmtrdrand64int__larch_dydiini;

ub4 slmtrdrand32(ub4* number) { return variant_in(slmtrdrand32int__larch_dydif)(number); }
ub4 slmtrdrand64(ub8* number) { return variant_in(slmtrdrand64int__larch_dydif)(number); }

ub4 slmtrdrand32int__larch_dydiini(ub4* number) {
  const SlmtRandom32 variant = has_feature(LARCH_RDRAND) ? slmtrdrand32_supp : slmtrdrand32_nsupp;
  return choose_variant(slmtrdrand32int__larch_dydif, variant)(number);
}

ub4 slmtrdrand64int__larch_dydiini(ub8* number) {
  const SlmtRandom64 variant = has_feature(LARCH_RDRAND) ? slmtrdrand64_supp : slmtrdrand64_nsupp;
  return choose_variant(slmtrdrand64int__larch_dydif, variant)(number);
}

ub4 slmtrdrand32_supp(ub4*) { return SLMT_RDRAND_PRESENT; }
ub4 slmtrdrand64_supp(ub8*) { return SLMT_RDRAND_PRESENT; }
ub4 slmtrdrand32_nsupp(ub4*) { return SLMT_RDRAND_ABSENT; }
ub4 slmtrdrand64_nsupp(ub8*) { return SLMT_RDRAND_ABSENT; }

ub4 lmtprime(ub4 least) {
  for (ub8 odd = std::max<ub4>(least, 3) | 1; odd <= UINT32_MAX; odd += 2) {
    if (is_odd_prime(odd)) return odd;
  }
  return 0;
}

sb4 lmtdcabs(double a, double b, double tolerance) {
  if (tolerance > fabs(a - b)) return 0;
  return b > a ? -1 : 1;
}

sb4 lmtdcrel(double a, double b, double tolerance) {
  if (a == b) return 0;
  if (a == 0) return b < 0 ? 1 : -1;
  if (b != 0 && tolerance > fabs(a - b) / std::max(fabs(a), fabs(b))) return 0;
  return b > a ? -1 : 1;
}
