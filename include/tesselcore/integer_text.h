/* Integers as texts of ASCII digits, and back. The texts are not terminated; lengths are in bytes.
 *
 *   char digits[LCV_LONGEST_32];
 *   size_t length = lcv42b(digits, -42, LCV_SIGNED_DECIMAL);   "-42"
 *   sb4 value;
 *   lcvb24(digits, length, &value, 10);                        3, and the value is -42
 */
#ifndef TESSELCORE_INTEGER_TEXT_H
#define TESSELCORE_INTEGER_TEXT_H

#include <tesselcore/types.h>

enum { LCV_SIGNED_DECIMAL = 0 };

/* The longest texts: a sign and binary digits. */
enum { LCV_LONGEST_32 = 33, LCV_LONGEST_64 = 65 };

/* Results of lcvb2werr(). */
enum { LCV_BAD_RADIX = -1, LCV_OVERFLOW = -2, LCV_NOT_A_DIGIT = -3 };

#define LCV_EXPONENT_FAILED 0xFFFFFFFFu

TESSEL_BEGIN_DECLS

/* Write an integer, with lower-case letters, and return the length. A radix of 2 to 36 takes the
 * value as unsigned, one of -2 to -36 as signed, and 0 is -10. Any other writes nothing. */
size_t lcv42b(void* buffer, sb4 value, sb4 radix);
size_t lcvw2b(void* buffer, sword value, sb4 radix);
size_t lcvbg2b(void* buffer, sb8 value, sb4 radix);

/* Writes the last `width` hexadecimal digits, in upper case and with leading zeros. Returns
 * `width`. */
size_t lcv42h(void* buffer, ub4 value, size_t width);

/* Read white space, a sign and digits of a radix up to 16 (0 is 10; 16 allows "0x"), and return
 * how many bytes that took. They return 0 for a text without digits, with `value` 0; and for a bad
 * radix or an overflow, with `value` untouched. The most negative value counts as an overflow. */
size_t lcvb24(const void* text, size_t length, sb4* value, sb4 radix);
size_t lcvb2w(const void* text, size_t length, sword* value, sb4 radix);
size_t lcvb2bg(const void* text, size_t length, sb8* value, sb4 radix);

/* The same, but the digits, of which there may be none, must reach the end. Returns `length`, or
 * one of the three codes above with `value` untouched. */
sb8 lcvb2werr(const void* text, size_t length, sb4* value, ub4 radix);

/* Writes "-1.23e+04" with `digits` + `more_digits` significant digits, 15 at most, and returns the
 * length. LCV_EXPONENT_FAILED for an exponent of three digits, an infinity, a NaN or no digits. */
ub4 slcvd2e(void* buffer, size_t digits, size_t more_digits, double value);

/* Reads the whole of a terminated text as strtoul() does in base 0. Returns 1, or 0 with `value`
 * untouched. */
boolean slcvs2ptr(const char* text, ub8* value);

TESSEL_END_DECLS

#endif
