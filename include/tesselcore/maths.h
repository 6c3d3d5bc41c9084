/* The C library's maths with a status in place of errno; primes; tolerant comparison. */
#ifndef TESSELCORE_MATHS_H
#define TESSELCORE_MATHS_H

#include <tesselcore/types.h>

/* The status of a call that needed the thread context and could not get it. */
enum { SLMT_NO_THREAD_CONTEXT = 10000 };

enum { SLMT_RDRAND_ABSENT = 1, SLMT_RDRAND_PRESENT = 2 };

typedef ub4 (*SlmtRandom32)(ub4* number);
typedef ub4 (*SlmtRandom64)(ub8* number);

TESSEL_BEGIN_DECLS

/* Each returns what the function in its name does ("l10" is log10), and sets `status` to the errno
 * that it gave, or 0. The slmtt* and slmtn* forms are alike. */
double slmttacos(ub4* status, double x);
double slmtnacos(ub4* status, double x);
double slmttasin(ub4* status, double x);
double slmtnasin(ub4* status, double x);
double slmttcosh(ub4* status, double x);
double slmtncosh(ub4* status, double x);
double slmttsinh(ub4* status, double x);
double slmtnsinh(ub4* status, double x);
double slmttexp(ub4* status, double x);
double slmtnexp(ub4* status, double x);
double slmttlog(ub4* status, double x);
double slmtnlog(ub4* status, double x);
double slmttl10(ub4* status, double x);
double slmtnl10(ub4* status, double x);
double slmttsqrt(ub4* status, double x);
double slmtnsqrt(ub4* status, double x);
double slmttpow(ub4* status, double base, double exponent);
double slmtnpow(ub4* status, double base, double exponent);
double slmttatan2(ub4* status, double y, double x);
double slmtnatan2(ub4* status, double y, double x);
double slmttldexp(sb4 exponent, ub4* status, double x);
double slmtnldexp(sb4 exponent, ub4* status, double x);

/* fmod(); a divisor of zero gives 0 and EDOM. The first form holds the process lock. */
double slmttfmod(ub4* status, double x, double y);
double slmtnfmod(ub4* status, double x, double y);

/* strtod(); a text without a number gives EINVAL. The first form holds the process lock. */
double slmttatof(const char* text, ub4* status);
double slmtnatof(const char* text, ub4* status);

/* The low 32 bits of a decimal integer; 0 for NULL or a text with anything after the number. */
sb4 slmttatol(const char* text, ub4* status);
sb4 slmtnatol(const char* text, ub4* status);

/* Whether the processor has RDRAND, as an SLMT_RDRAND_*. No number is drawn: `number` is left. */
ub4 slmtrdrand32(ub4* number);
ub4 slmtrdrand64(ub8* number);

/* Their dispatch cells, the cells' first values, and the variants. */
extern SlmtRandom32 slmtrdrand32int__larch_dydif;
extern SlmtRandom64 slmtrdrand64int__larch_dydif;
ub4 slmtrdrand32int__larch_dydiini(ub4* number);
ub4 slmtrdrand64int__larch_dydiini(ub8* number);
ub4 slmtrdrand32_supp(ub4* number);
ub4 slmtrdrand64_supp(ub8* number);
ub4 slmtrdrand32_nsupp(ub4* number);
ub4 slmtrdrand64_nsupp(ub8* number);

/* The least odd prime that is not below `least`; 0 when 32 bits hold none. */
ub4 lmtprime(ub4 least);

/* Return 0 when the absolute, or the relative, difference is below `tolerance`; else -1 when `a` is
 * below `b`, and 1. For lmtdcrel() equal values give 0 whatever the tolerance, and zero is never
 * near another value. */
sb4 lmtdcabs(double a, double b, double tolerance);
sb4 lmtdcrel(double a, double b, double tolerance);

TESSEL_END_DECLS

#endif
