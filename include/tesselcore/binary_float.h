/* IEEE 754 floats and doubles: their stored forms, their arithmetic, and exact conversions to and
 * from NUMBER. Their texts are in <tesselcore/binary_float_text.h>.
 *
 *   lfpctx context;
 *   lfpcd stored[LFP_DOUBLE_SIZE];
 *   lfpinit(&context);
 *   lfplnx2cd(&context, number, 0, stored);       1.0 is BF F0 00 00 00 00 00 00
 *
 * The canonical (stored) form is the big-endian bit pattern with the sign bit set for a value that
 * is not negative, and every bit inverted for one that is, so that byte order is numeric order. It
 * has one zero and one NaN, which sorts above positive infinity.
 *
 * A thread that flushes subnormal values to zero (as after linking with -ffast-math) gets the same
 * stored forms, classes, texts and conversions as any other. Only the arithmetic, the comparisons
 * and the mathematical functions follow its mode.
 *
 * In the names, "lfp" works on canonical forms and "slfp" on native values; f is float, d double,
 * cf and cd their canonical forms, sb and sb8 32- and 64-bit integers, lnx NUMBER and s text. */
#ifndef TESSELCORE_BINARY_FLOAT_H
#define TESSELCORE_BINARY_FLOAT_H

#include <tesselcore/number.h>

TESSEL_BEGIN_DECLS

/* One byte of a canonical float, or double. */
typedef uint8_t lfpcf;
typedef uint8_t lfpcd;

enum { LFP_FLOAT_SIZE = 4, LFP_DOUBLE_SIZE = 8 };

enum {
  LFP_OK = 0,
  LFP_ARRAY_STOPPED = 1,
  LFP_NAN = 3,       /* a NaN cannot become a NUMBER */
  LFP_UNDERFLOW = 5, /* a value that is not zero became zero */
  LFP_OVERFLOW = 6,  /* a finite value became infinite */
  LFP_TEXT_TOO_LONG = 7,
  LFP_BAD_ARGUMENT = 8
};

/* ---- The context: the first argument of every function ---- */

typedef struct lfpctx {
  uint8_t reserved[16];
  uint8_t fast;     /* made by lfpfastinit */
  uint8_t cache[8]; /* of a fast context: a pointer, not aligned */
  uint8_t spare[11];
} lfpctx;

TESSEL_STATIC_ASSERT(sizeof(lfpctx) == 36);

/* Makes a context that threads may share and that needs no ending. Like the next two, it sets the
 * calling thread's x87 precision to 53 bits, which long double arithmetic notices. Returns 0. */
int lfpinit(lfpctx* context);

/* Only sets that precision. Returns 0. */
int slfpinit(lfpctx* context);

/* Makes a context for one thread that remembers the default character set, which speeds the writing
 * of EBCDIC texts; end it before the language data. Returns 0, or -1 without memory, when it serves
 * as an ordinary context. */
int lfpfastinit(lfpctx* context);

/* Ends a fast context; does nothing to any other. */
void lfpfastterm(lfpctx* context);

/* ---- Canonical forms ---- */

/* Replace a negative zero by zero and any NaN by the canonical one. */
void lfpcfcoerce(lfpctx* context, lfpcf* value);
void lfpcdcoerce(lfpctx* context, lfpcd* value);

/* 1 for zero or a normal value, else 0. */
int lfpcfisnorm(lfpctx* context, const lfpcf* value);
int lfpcdisnorm(lfpctx* context, const lfpcd* value);

/* 1 for a subnormal value, else 0. */
int lfpcfissubn(lfpctx* context, const lfpcf* value);
int lfpcdissubn(lfpctx* context, const lfpcd* value);

/* The fraction bits: 23, or 20 and 32. */
uint32_t lfpcfmant(lfpctx* context, const lfpcf* value);
void lfpcdmant(lfpctx* context, const lfpcd* value, uint32_t* high, uint32_t* low);

/* The biased exponent. */
uint32_t lfpcfbexp(lfpctx* context, const lfpcf* value);
uint32_t lfpcdbexp(lfpctx* context, const lfpcd* value);

/* Widen, and narrow to nearest. The output comes first. */
void lfpcf2cd(lfpctx* context, lfpcd* out, const lfpcf* value);
void lfpcd2cf(lfpctx* context, lfpcf* out, const lfpcd* value);

/* ---- Native values ---- */

/* Replace a negative zero by zero and any NaN by the positive quiet one; return 1 for those. */
int slfpdcoerce(lfpctx* context, double* value);
int slfpfcoerce(lfpctx* context, float* value);

/* 1 or 0: positive zero, negative zero, the sign bit set, infinite, NaN. */
int slfpdispzero(lfpctx* context, double x);
int slfpfispzero(lfpctx* context, float x);
int slfpdisnzero(lfpctx* context, double x);
int slfpfisnzero(lfpctx* context, float x);
int slfpdsgn(lfpctx* context, double x);
int slfpfsgn(lfpctx* context, float x);
int slfpdisinf(lfpctx* context, double x);
int slfpfisinf(lfpctx* context, float x);
int slfpdisnan(lfpctx* context, double x);
int slfpfisnan(lfpctx* context, float x);

/* 1 for a normal value; unlike lfpcdisnorm, 0 for zero. */
int slfpisnorm(lfpctx* context, double x);

/* The sign bit inverted, and cleared. */
double slfpdneg(lfpctx* context, double x);
float slfpfneg(lfpctx* context, float x);
double slfpabs(lfpctx* context, double x);
float slfpfabs(lfpctx* context, float x);

/* IEEE arithmetic. */
double slfpdadd(lfpctx* context, double a, double b);
float slfpfadd(lfpctx* context, float a, float b);
double slfpdsub(lfpctx* context, double a, double b);
float slfpfsub(lfpctx* context, float a, float b);
double slfpdmul(lfpctx* context, double a, double b);
float slfpfmul(lfpctx* context, float a, float b);
double slfpddiv(lfpctx* context, double a, double b);
float slfpfdiv(lfpctx* context, float a, float b);

/* IEEE comparisons, 1 or 0: with a NaN only "ne" holds. */
int slfpdgt(lfpctx* context, double a, double b);
int slfpfgt(lfpctx* context, float a, float b);
int slfpdlt(lfpctx* context, double a, double b);
int slfpflt(lfpctx* context, float a, float b);
int slfpdge(lfpctx* context, double a, double b);
int slfpfge(lfpctx* context, float a, float b);
int slfpdle(lfpctx* context, double a, double b);
int slfpfle(lfpctx* context, float a, float b);
int slfpdeq(lfpctx* context, double a, double b);
int slfpfeq(lfpctx* context, float a, float b);
int slfpdne(lfpctx* context, double a, double b);
int slfpfne(lfpctx* context, float a, float b);

/* Conversions, to nearest with ties to even. Integers saturate, and a NaN gives 0. */
double slfpf2d(lfpctx* context, float x);
float slfpd2f(lfpctx* context, double x);
int32_t slfpd2sb(lfpctx* context, double x);
int32_t slfpf2sb(lfpctx* context, float x);
int64_t slfpd2sb8(lfpctx* context, double x);
double slfpsb2d(lfpctx* context, int32_t value);
float slfpsb2f(lfpctx* context, int32_t value);

/* slfpd2f that sets *status (optional) to LFP_OK, LFP_UNDERFLOW or LFP_OVERFLOW. */
float slfpd2fe(lfpctx* context, int* status, double x);

/* The nearest integer (ties to even), the floor, the ceiling, the integer part, the square root. */
double slfpdround(lfpctx* context, double x);
float slfpfround(lfpctx* context, float x);
double slfpdfloor(lfpctx* context, double x);
float slfpffloor(lfpctx* context, float x);
double slfpdceil(lfpctx* context, double x);
float slfpfceil(lfpctx* context, float x);
double slfpdtrunc(lfpctx* context, double x);
float slfpftrunc(lfpctx* context, float x);
double slfpdsqrt(lfpctx* context, double x);
float slfpfsqrt(lfpctx* context, float x);

/* The remainder of a truncated quotient, which is x when y is zero or infinite. */
double slfpmod(lfpctx* context, double x, double y);
float slfpfmod(lfpctx* context, float x, float y);

/* The IEEE remainder, of a quotient rounded to nearest. */
double slfprem(lfpctx* context, double x, double y);
float slfpfrem(lfpctx* context, float x, float y);

/* x to the power y. Unlike C's pow, 1 and -1 to an infinite power and 1 to the power NaN are NaN,
 * and -0 or -infinity to a power other than 1 is never -0. */
double slfppow(lfpctx* context, double x, double y);

/* The elementary functions; outside its domain each gives a NaN. */
double slfplog(lfpctx* context, double base, double x);
double slfpatan2(lfpctx* context, double y, double x);
double slfpexp(lfpctx* context, double x);
double slfpln(lfpctx* context, double x);
double slfpsin(lfpctx* context, double x);
double slfpcos(lfpctx* context, double x);
double slfptan(lfpctx* context, double x);
double slfpasin(lfpctx* context, double x);
double slfpacos(lfpctx* context, double x);
double slfpatan(lfpctx* context, double x);
double slfpsinh(lfpctx* context, double x);
double slfpcosh(lfpctx* context, double x);
double slfptanh(lfpctx* context, double x);

/* ---- To and from NUMBER ---- */

/* A value rounded to 17 significant digits (a float to 9; slfpd2lnxl to `digits`, at least 1), so
 * that it converts back unchanged. Beyond NUMBER's range it becomes an infinity or zero. Return
 * LFP_OK, or LFP_NAN with nothing written. */
int slfpd2lnx(lfpctx* context, lnxnum* out, size_t* out_length, double x);
int slfpf2lnx(lfpctx* context, lnxnum* out, size_t* out_length, float x);
int slfpd2lnxl(lfpctx* context, uint16_t digits, lnxnum* out, size_t* out_length, double x);
int lfpcd2lnx(lfpctx* context, const lfpcd* value, lnxnum* out, size_t* out_length);
int lfpcf2lnx(lfpctx* context, const lfpcf* value, lnxnum* out, size_t* out_length);

/* The nearest double, or the float nearest to that. An invalid NUMBER gives a NaN. */
void slfplnx2d(lfpctx* context, const lnxnum* num, uint16_t length, double* out);
void slfplnx2f(lfpctx* context, const lnxnum* num, uint16_t length, float* out);
void lfplnx2cd(lfpctx* context, const lnxnum* num, uint16_t length, lfpcd* out);
void lfplnx2cf(lfpctx* context, const lnxnum* num, uint16_t length, lfpcf* out);

/* With either of these bits an array form goes on after a NaN. */
enum { LFP_ARRAY_CONTINUE = 0x1 | 0x8 };

/* Convert values[i] into outs[i] (LNX_MAX_SIZE bytes), and set its length and status. At the first
 * NaN they store its index in *errors and return LFP_ARRAY_STOPPED; with LFP_ARRAY_CONTINUE they
 * add the count of NaNs to *errors, which is then required. Else they return LFP_OK, or
 * LFP_BAD_ARGUMENT for a null pointer or a status_count other than count. */
int16_t lfpcf2lnxarr(lfpctx* context, const lfpcf* const* values, uint32_t count,
                     lnxnum* const* outs, uint16_t* out_lengths, int flags, uint32_t* errors,
                     int32_t* statuses, uint32_t status_count);
int16_t lfpcd2lnxarr(lfpctx* context, const lfpcd* const* values, uint32_t count,
                     lnxnum* const* outs, uint16_t* out_lengths, int flags, uint32_t* errors,
                     int32_t* statuses, uint32_t status_count);

TESSEL_END_DECLS

#endif
