/* NUMBER: decimal floating point with up to 40 digits, stored so that byte order is numeric order.
 *
 *   lnxnum price[LNX_PREFIXED_SIZE], total[LNX_PREFIXED_SIZE];
 *   int32_t cents = 1999;
 *   lnxmin(&cents, sizeof cents, LNX_SIGNED, price, NULL);
 *   lnxshift(price, 0, price, NULL, -2);   // 19.99
 *   lnxmul(price, 0, price, 0, total, NULL);
 *   lnxrou(total, 0, total, NULL, 2);      // 399.6
 *
 * The format. A value is an exponent byte and 1 to 20 base-100 digits, of which the first and the
 * last are not 0. With E the base-100 exponent of the first digit (-65 to 62):
 *
 *                 exponent byte   digit d    terminator
 *   positive      193 + E         d + 1      none
 *   negative      62 - E          101 - d    102, unless there are 20 digits
 *
 * Zero is the byte 80, positive infinity FF 65, negative infinity 00, so zeroed memory holds no
 * zero. There is no NaN.
 *
 * Passing. An input is a pointer and a length in bytes; a length of 0 says that the first byte
 * holds the length and the value follows it. An output is a buffer and a pointer that receives the
 * length; with a null pointer the length byte is written first. An output buffer always has room
 * for the largest value (LNX_MAX_SIZE, or LNX_PREFIXED_SIZE with the length byte), all of which may
 * be written. Outputs may overlap inputs.
 *
 * Results. Arithmetic gives the exact result rounded half away from zero to 20 base-100 digits, and
 * reports nothing: 1E126 and more becomes an infinity, less than 1E-130 becomes zero. Operands must
 * be valid; test bytes from outside with lnxchk. Every function may run in any thread.
 *
 * Array forms (names ending in "arr") apply an operation to a column. Element i is values[i] with
 * the 16-bit length lengths[i] (0 as above). It is null, and not read, when bit i % 8 of
 * nulls[i / 8] is set; the bitmap is required. NUMBER results are packed one after another into
 * `buffer`, without length bytes; results[i] and result_lengths[i] say where each went (NULL and 0
 * for a null element). The buffer needs LNX_PREFIXED_SIZE bytes for each element that is not null,
 * or the call returns LNX_BUFFER_TOO_SMALL and converts nothing; the forms of one NUMBER operand
 * then also clear every result pointer and length. */
#ifndef TESSELCORE_NUMBER_H
#define TESSELCORE_NUMBER_H

#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

/* One byte of a NUMBER. */
typedef uint8_t lnxnum;

enum {
  LNX_MAX_SIZE = 21,     /* bytes of the longest value */
  LNX_PREFIXED_SIZE = 22 /* the same with its length byte */
};

/* Results of the NUMBER functions that can fail. Each function names those that it returns. */
enum {
  LNX_OK = 0,
  LNX_FAILED = -1,
  LNX_NEGATIVE_IN_UNSIGNED = -4,
  LNX_CONVERSION_FAILED = -7,
  LNX_OUT_OF_RANGE = -10,
  LNX_NO_ROOM = -13,
  LNX_BAD_FIELD = -14,
  LNX_BAD_SIGN_KIND = -15,
  LNX_ROUNDED = -16,
  LNX_NO_CONTEXT = -17,
  LNX_NO_GLOBAL_AREA = -18,
  LNX_NO_DESCRIPTOR = -19,
  LNX_EMPTY_FIELD = -20,
  LNX_BAD_SCALE = -21,
  LNX_BAD_SIGN = -22,
  LNX_BAD_DIGIT = -23,
  LNX_BUFFER_TOO_SMALL = -24,
  LNX_NULL_ELEMENT = -25
};

/* Flags of the array forms. */
enum {
  /* Go on after a failed element and count the failures in *errors. Without it the call stops at
   * the first failure and stores that element's index there. */
  LNX_ARRAY_CONTINUE = 0x1,
  LNX_ARRAY_ONE_SIZE = 0x2,     /* sizes[0] serves every element */
  LNX_ARRAY_ONE_KIND = 0x4,     /* kinds[0] serves every element */
  LNX_ARRAY_ONE_DIRECTION = 0x8 /* ceilings[0] serves every element */
};

/* ---- Checking, comparing, copying ---- */

/* 1 when the bytes are a valid NUMBER, else 0. `num` may be null. */
int lnxchk(const lnxnum* num, size_t length);

enum { LNX_CHECK_PADDED = 0x1 };

/* lnxchk with options. With LNX_CHECK_PADDED, zero bytes may follow the value; zero and positive
 * infinity cannot be padded. */
int lnxqchk(const lnxnum* num, size_t length, uint32_t options);

/* Negative, 0 or positive as `a` is below, equal to or above `b`. */
int lnxcmp(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length);

/* Copies a value; writes no more than its bytes. */
void lnxcopy(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length);

/* -1, 0 or 1. */
int lnxsgn(const lnxnum* num, size_t length);

enum { LNX_INTEGER = 1, LNX_FRACTIONAL = 2, LNX_POSITIVE_INFINITY = 3, LNX_NEGATIVE_INFINITY = 4 };

/* Which of the four classes above the value is in. */
int lnxint(const lnxnum* num, size_t length);

/* Constants: 0, 1, 10, -1, pi, e and ln 10. Each result points at a pointer to the read-only value,
 * length byte first: lnxmul(*lnxqgtpi(), 0, ...). */
const lnxnum* const* lnxqgtzero(void);
const lnxnum* const* lnxqgtone(void);
const lnxnum* const* lnxqgtten(void);
const lnxnum* const* lnxqgtneg1(void);
const lnxnum* const* lnxqgtpi(void);
const lnxnum* const* lnxqgte(void);
const lnxnum* const* lnxqgtln10(void);

/* Sets valid[i] to lnxchk of each element that is not null. *errors is written only for an invalid
 * element (see LNX_ARRAY_CONTINUE), so set it beforehand. */
void lnxchkarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, uint32_t* valid, uint32_t flags, uint32_t* errors);

enum { LNX_EQUAL = 0, LNX_FIRST_HIGHER = 1, LNX_FIRST_LOWER = 2 };

/* Sets answers[i] to one of the three above, or to LNX_NULL_ELEMENT. */
void lnxcmparr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
               const uint16_t* b_lengths, uint32_t count, const uint8_t* nulls, int16_t* answers);

/* lnxcopy of a column. Returns LNX_OK or LNX_BUFFER_TOO_SMALL. */
int lnxcopyarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
               size_t buffer_size);

/* ---- Arithmetic ---- */

/* a + b. An infinite operand is the result; of two, the first. */
void lnxadd(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length);

/* a - b. An infinite `a` is the result, except that +infinity - +infinity is 0. */
void lnxsub(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length);

/* a * b. Zero times an infinity is 0. */
void lnxmul(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length);

/* a / b. Division by zero gives the infinity of a's sign (positive for 0 / 0). */
void lnxdiv(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length);

/* Adds `num` to `sum` in place. With a null `sum_length` the sum has its length byte first. */
void lnxsum(lnxnum* sum, size_t* sum_length, const lnxnum* num, size_t length);

/* lnxsum for a sum that has only `capacity` bytes (or its present length, if that is more; the
 * length byte is not counted). Returns 1 when the result is in `sum`, and 0 when it did not fit and
 * is in `spill`, a full-size output; `sum` is then no longer a value. */
int lnxvsum(lnxnum* sum, size_t* sum_length, size_t capacity, const lnxnum* num, size_t length,
            lnxnum* spill, size_t* spill_length);

/* -num and |num|. */
void lnxneg(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length);
void lnxabs(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length);

/* Counters: add or subtract 1 in place (`length` as for lnxsum). A value below 1, or of 1E38 and
 * more, is no counter: lnxinc makes it 1 and lnxdec makes it 0. */
void lnxinc(lnxnum* num, size_t* length);
void lnxdec(lnxnum* num, size_t* length);

/* a - b * trunc(a / b), each step rounded as a NUMBER: so the result is exact only while the
 * quotient and the product fit 20 base-100 digits. a mod 0 is a. */
void lnxmod(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length);

/* a - b * n, where n is a / b rounded to an integer, ties to even, in steps as for lnxmod. Returns
 * LNX_OK, or LNX_FAILED when b is zero or a step overflows. */
int lnxrem(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
           size_t* out_length);

/* lnxdiv and lnxmod by a native integer. */
void lnxqIDiv(const lnxnum* num, size_t length, int32_t divisor, lnxnum* out, size_t* out_length);
void lnxqIMod(const lnxnum* num, size_t length, int32_t divisor, lnxnum* out, size_t* out_length);

/* Arithmetic on two columns. An infinite result is written, and is a failed element. *errors is set
 * to 0 first. Return LNX_OK, LNX_BUFFER_TOO_SMALL, or LNX_FAILED for a null pointer argument or a
 * stop at a failed element. */
int lnxaddarr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors);
int lnxsubarr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors);
int lnxmularr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors);
int lnxdivarr(const lnxnum* const* a, const uint16_t* a_lengths, const lnxnum* const* b,
              const uint16_t* b_lengths, uint32_t count, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, const uint8_t* nulls, uint32_t flags,
              uint32_t* errors);

/* lnxneg and lnxabs of a column. Return LNX_OK or LNX_BUFFER_TOO_SMALL. */
int lnxnegarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size);
int lnxabsarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size);

/* Adds a column to `sum`, which has its length byte first when `sum_length` is null or holds 0.
 * Returns LNX_OK; LNX_FAILED without `sum`, `values` or elements; or LNX_POSITIVE_INFINITY or
 * LNX_NEGATIVE_INFINITY as soon as the sum is that infinity and the element just added is not. */
int lnxsumarr(lnxnum* sum, uint16_t* sum_length, const lnxnum* const* values,
              const uint16_t* lengths, uint32_t count, const uint8_t* nulls);

/* lnxvsum of a column. Returns 1 when the total is in `sum`, and 0 when it is in `spill`
 * (LNX_PREFIXED_SIZE bytes); both length cells then hold its length. A null `spill_length` puts the
 * length byte first there, as a null or zero `sum_length` does for `sum`. */
int lnxvsumarr(lnxnum* sum, uint16_t* sum_length, uint16_t capacity, const lnxnum* const* values,
               const uint16_t* lengths, uint32_t count, const uint8_t* nulls, lnxnum* spill,
               uint16_t* spill_length);

/* ---- Rounding. Negative `places` count to the left of the point; infinities stay. ---- */

enum { LNX_TIES_AWAY = 0, LNX_TIES_TO_EVEN = 1 };

/* Round to `places` decimal places: ties away from zero, ties to even, or as `ties` says. */
void lnxrou(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places);
void lnxrou2e(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places);
void lnxrou_int(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places,
                int ties);

/* Truncates toward zero to `places` decimal places. */
void lnxtru(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places);

/* The floor, or the ceiling when `ceiling` is not 0. */
void lnxflo(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t ceiling);

/* Rounds to `digits` significant decimal digits, ties away from zero. With 0 digits 7 becomes 10
 * and 4 becomes 0; fewer give 0. lnxfpr_int is the same function. */
void lnxfpr(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t digits);
void lnxfpr_int(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t digits);

/* Rounds to `scale` places, and sets *overflow to 1 when the result has more than `integer_digits`
 * digits before the point (an infinity has 126), else to 0. */
void lnxsca(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length,
            int32_t integer_digits, int32_t scale, int32_t* overflow);

/* num * 10^places. */
void lnxshift(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places);

/* lnxflo (flag LNX_ARRAY_ONE_DIRECTION) and lnxfpr of a column. Return LNX_OK or
 * LNX_BUFFER_TOO_SMALL. */
int lnxfloarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size, const int32_t* ceilings, uint32_t flags);
int lnxfprarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size, int32_t digits);

/* ---- Mathematical functions ----
 * They are computed in NUMBER arithmetic and are good to about 35 digits; the inverse trigonometric
 * functions to about 29. A sine or cosine loses as many digits as its angle has before the point,
 * so from about 1E38 on none is right, though the result is still that of some angle; a power loses
 * as many as its exponent has. Near a zero of the function the error is absolute. A result that
 * does not exist (the root of -1) is negative infinity. */

enum { LNX_COS = 0, LNX_SIN, LNX_TAN, LNX_COSH, LNX_SINH, LNX_TANH, LNX_EXP };

/* One of the seven functions above; angles are in radians. */
void lnxqtra(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, uint32_t function);

enum { LNX_ASIN = 0, LNX_ACOS, LNX_ATAN };

/* One of the three functions above. Returns LNX_OK, or LNX_FAILED (and writes nothing) for the arc
 * sine or cosine of a value outside -1 to 1. */
int lnxqtri(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, uint32_t function);

/* The angle of the point (x, y), above -pi and up to pi. Returns LNX_OK, or LNX_FAILED (and writes
 * nothing) for the origin. */
int lnxatn2(const lnxnum* y, size_t y_length, const lnxnum* x, size_t x_length, lnxnum* out,
            size_t* out_length);

/* num to an integer power; anything to the power 0 is 1. */
void lnxpow(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t power);

/* base to any power; a negative base needs an integer. It goes by logarithms: 10 to the power 2 is
 * 99.99999999999999999999999999999999999937, where lnxpow gives 100. */
void lnxbex(const lnxnum* base, size_t base_length, const lnxnum* power, size_t power_length,
            lnxnum* out, size_t* out_length);

/* The natural logarithm, and the logarithm to `base`. */
void lnxln(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length);
void lnxlog(const lnxnum* base, size_t base_length, const lnxnum* num, size_t length, lnxnum* out,
            size_t* out_length);

/* The square root. lnxsqr_int is the same function. */
void lnxsqr(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length);
void lnxsqr_int(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length);

/* lnxsqr of a column. Returns LNX_OK or LNX_BUFFER_TOO_SMALL. */
int lnxsqrarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size);

/* ---- Digits ---- */

/* Unpacks the base-100 digits of |num| into digits[1] onward (up to 21 slots; slot 0 is left for a
 * carry). They run from *start up to *end, and *exponent is that of the first. Zero (exponent -65)
 * and the infinities (62) have none. Returns 0 for a negative value, else 1. */
int lnxqosb(const lnxnum* num, size_t length, int32_t* digits, int32_t* exponent, int32_t** start,
            int32_t** end);

/* The reverse: packs any number of digits 0 to 99, rounding to 20. */
void lnxqsbo(lnxnum* out, size_t* out_length, int non_negative, int32_t exponent,
             const int32_t* start, const int32_t* end);

/* Zeroes `record` (LNX_PREFIXED_SIZE bytes hold any value) and stores in it the digit count, the
 * base-100 exponent plus 65, and the digits. An infinity is one digit 100. Returns 1 for a negative
 * value, else 0. */
int lnxqgnm(uint8_t* record, size_t record_size, const lnxnum* num, size_t length);

/* Carries in a run of digit characters that begins at `first`, after the caller has raised *digit
 * by one; `zero` is the code of the digit 0. Returns the position from which the caller must write
 * zeros, or NULL when the carry ran out of the run. */
uint8_t* LnxqdCarry(uint8_t* digit, const uint8_t* first, uint8_t zero);

/* ---- Native integers, in the machine's byte order and at any alignment ---- */

enum {
  LNX_UNSIGNED = 0,     /* 1, 2, 4 or 8 bytes */
  LNX_NON_NEGATIVE = 1, /* 1, 2 or 4 bytes, signed; lnxsni gives no negative values */
  LNX_SIGNED = 2,       /* 1, 2, 4 or 8 bytes */
  LNX_WRAP = 0x8000     /* added to lnxsni's kind: keep the magnitude's low bits; do not saturate */
};

enum {
  LNX_INT_OVERFLOW = 1,  /* the integer part is out of range */
  LNX_INT_UNDERFLOW = 2, /* a non-zero value became 0 */
  LNX_INT_BAD_TYPE = 3   /* no such kind and size; nothing is written */
};

/* The integer of `size` bytes at `value` as a NUMBER. Returns LNX_OK or LNX_INT_BAD_TYPE.
 * lnxmin_int is the same function. */
int lnxmin(const void* value, size_t size, uint32_t kind, lnxnum* out, size_t* out_length);
int lnxmin_int(const void* value, size_t size, uint32_t kind, lnxnum* out, size_t* out_length);

/* num, truncated toward zero, as an integer of `size` bytes; a value out of range gives the nearest
 * limit. Returns LNX_OK or an LNX_INT_ status. lnxsni_int is the same function. */
int lnxsni(const lnxnum* num, size_t length, void* out, size_t size, uint32_t kind);
int lnxsni_int(const lnxnum* num, size_t length, void* out, size_t size, uint32_t kind);

/* lnxmin and lnxsni of a column (flags LNX_ARRAY_CONTINUE, _ONE_SIZE and _ONE_KIND). statuses[i]
 * receives the status of each element that is not null; any but LNX_OK is a failure. lnxsniarr
 * packs the integers into `out`, where a null element takes no room. Return LNX_OK,
 * LNX_BUFFER_TOO_SMALL, or LNX_FAILED for a null pointer, a status_count other than count, or a
 * stop at a failed element. */
int lnxminarr(const void* const* values, const uint32_t* sizes, const uint32_t* kinds,
              uint32_t count, const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths,
              lnxnum* buffer, size_t buffer_size, uint32_t flags, uint32_t* errors,
              int32_t* statuses, uint32_t status_count);
int lnxsniarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
              const uint8_t* nulls, void* out, const uint32_t* sizes, const uint32_t* kinds,
              uint32_t flags, uint32_t* errors, int32_t* statuses, uint32_t status_count);

/* ---- Long binary integers ---- */

/* Writes a non-negative integer as the fewest big-endian bytes (one for zero) and returns their
 * count; 0, with nothing written, for any other value or too little room. */
size_t lnxn2r(const lnxnum* num, size_t length, uint8_t* out, size_t out_size);

/* Reads an unsigned big-endian integer and returns the NUMBER's length; 0, with nothing written,
 * from 1E40 on. */
ptrdiff_t lnxr2n(const uint8_t* bytes, size_t size, lnxnum* out, size_t* out_length);

/* Reads a 16-byte little-endian two's complement integer. Returns LNX_OK. */
int lnxban(const void* value, lnxnum* out, size_t* out_length);

/* Writes num, truncated toward zero, as such an integer. Returns LNX_OK, or LNX_INT_OVERFLOW with
 * nothing written. lnxnba_int is the same function. */
int lnxnba(const lnxnum* num, size_t length, void* out);
int lnxnba_int(const lnxnum* num, size_t length, void* out);

/* lnxban and lnxnba of a column without nulls; statuses[i] receives each result. A buffer too small
 * for lnxbanarr only clears the result pointers and lengths. `out` holds 16 * count bytes. */
void lnxbanarr(const void* const* values, uint32_t count, lnxnum** results,
               uint16_t* result_lengths, lnxnum* buffer, size_t buffer_size, int32_t* statuses);
void lnxnbaarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count, void* out,
               int32_t* statuses);

/* ---- float (size 4), double (8) and long double (16) ----
 * These are quick and keep only the 6, 15 or 18 digits that the type always carries; they are not
 * correctly rounded. <tesselcore/binary_float.h> has the exact conversions. */

/* The binary value as a NUMBER; a NaN, or any other size, gives zero. lnxren_int is the same
 * function. */
void lnxren(const void* value, size_t size, lnxnum* out, size_t* out_length);
void lnxren_int(const void* value, size_t size, lnxnum* out, size_t* out_length);

/* num as a binary value; any other size writes nothing. A float saturates at its largest finite
 * value. Test for the infinities first: the positive one gives 1e126 and the negative one 0.0.
 * lnxnur_int is the same function, and lnxnud is size 8. The last digits may be off: slfplnx2d() of
 * <tesselcore/binary_float.h> gives the nearest double. */
void lnxnur(const lnxnum* num, size_t length, void* out, size_t size);
void lnxnur_int(const lnxnum* num, size_t length, void* out, size_t size);
void lnxnud(const lnxnum* num, size_t length, double* out);

/* lnxren of a column (flag LNX_ARRAY_ONE_SIZE). Returns LNX_OK or LNX_BUFFER_TOO_SMALL. */
int lnxrenarr(const void* const* values, const uint16_t* sizes, uint32_t flags, int32_t count,
              const uint8_t* nulls, lnxnum** results, uint16_t* result_lengths, lnxnum* buffer,
              size_t buffer_size);

/* lnxnur of each element that is not null, into outs[i]. */
void lnxnurarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, const uint32_t* sizes, void* const* outs);

TESSEL_END_DECLS

#endif
