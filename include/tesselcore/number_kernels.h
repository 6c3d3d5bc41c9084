/* The processor variants behind lnxadd, lnxsub, lnxsum, lnxvsum and lnxmul.
 *
 * Each of the five picks its kernel at its first call: the SSE one where the processor has SSE4.2,
 * else the generic one. Both give the same bytes, so most programs never need this header. */
#ifndef TESSELCORE_NUMBER_KERNELS_H
#define TESSELCORE_NUMBER_KERNELS_H

#include <emmintrin.h>
#include <tesselcore/number.h>

TESSEL_BEGIN_DECLS

/* The generic kernels, called as their namesakes without "gen". They touch only the bytes of their
 * operands and of the result. */
void lnxaddgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length);
void lnxsubgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length);
void lnxmulgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length);
void lnxdivgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length);
void lnxsumgen(lnxnum* sum, size_t* sum_length, const lnxnum* num, size_t length);
int lnxvsumgen(lnxnum* sum, size_t* sum_length, size_t capacity, const lnxnum* num, size_t length,
               lnxnum* spill, size_t* spill_length);

/* The SSE kernels, called as their namesakes without "ss"; they need SSE4.2. They load 16 bytes at
 * a time, which may pass the end of an operand but never the pages that it lies in. */
void sslnxadd(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
              size_t* out_length);
void sslnxsub(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
              size_t* out_length);
void sslnxmul(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
              size_t* out_length);
void sslnxsum(lnxnum* sum, size_t* sum_length, const lnxnum* num, size_t length);
int sslnxvsum(lnxnum* sum, size_t* sum_length, size_t capacity, const lnxnum* num, size_t length,
              lnxnum* spill, size_t* spill_length);

/* ---- Switching kernels at run time ---- */

/* Registers, and removes, the callbacks below with the dispatch control under the names
 * "core.lnx.add", "core.lnx.sub", "core.lnx.sum", "core.lnx.vsum", "core.lnx.mul" and
 * "core.lnx.div". Each returns what the dispatch control answered for the last name. */
int lnxregdydicb(void);
int lnxunregdydicb(void);

/* The event "off" selects the generic kernel, and "on" selects by processor again. Other events,
 * and `value`, are ignored. Division has one kernel and ignores everything. */
void slnxadd_dydi_notifcb(uint32_t event, const char* value);
void slnxsub_dydi_notifcb(uint32_t event, const char* value);
void slnxsum_dydi_notifcb(uint32_t event, const char* value);
void slnxvsum_dydi_notifcb(uint32_t event, const char* value);
void slnxmul_dydi_notifcb(uint32_t event, const char* value);
void slnxdiv_dydi_notifcb(uint32_t event, const char* value);

/* ---- Steps on vectors of 16 digits, one a byte; they need SSE4.2 ---- */

/* 0xFF in the lanes where a + (254 - limit), saturated, equals b. With b all 0xFF these are the
 * lanes of `a` above `limit`. */
__m128i sslnx_sse_ub1_cmpgt(uint8_t limit, __m128i a, __m128i b);

/* `a` with each zero lane replaced by that lane of `b`. */
__m128i sslnx_substitute_zero_with_num(__m128i a, __m128i b);

/* For lanes of 101 + a positive value's digit - a negative value's digit, the first digit in lane
 * 15: 1 when the positive value's first digit is the larger, else 0. */
int sslnxadd_is_add_pnx_npx_positive(__m128i lanes);

/* The lanes moved up, or down, by `count`; zeros move in. */
__m128i sslnx_shift_left_short_on(uint32_t count, __m128i lanes);
__m128i sslnx_shift_right_short_on(uint32_t count, __m128i lanes);

/* 1 when lane 5 (the 21st digit, in the second vector of a product) is 50 or more, else 0. */
int sslnx_is_rounding_needed(__m128i lanes);

/* The lanes in reverse order. */
__m128i sslnx_byte_reverse_digits(__m128i lanes);

TESSEL_END_DECLS

#endif
