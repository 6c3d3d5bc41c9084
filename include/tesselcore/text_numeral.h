/* Integers as text: digits, Roman numerals and English words.
 *
 *   lxsCnvIntToNumStr(out, sizeof out, -12, 5, LX_NUMERAL_DECIMAL, handle, &glo);    "-0012"
 *   lxsCnvNumStrToInt("MCMXCIV", 7, LX_NUMERAL_ROMAN, handle, &glo);                 1994
 */
#ifndef TESSELCORE_TEXT_NUMERAL_H
#define TESSELCORE_TEXT_NUMERAL_H

#include <tesselcore/text_cursor.h>

/* The notation: the first of these that is set. */
#define LX_NUMERAL_DECIMAL 0x4u
#define LX_NUMERAL_HEX 0x8u
#define LX_NUMERAL_ROMAN 0x1u
#define LX_NUMERAL_ROMAN_UNICODE 0x2u /* writing, as the whole flag word: U+2170 and its kin */

#define LX_NUMERAL_GROUPED 0x10u /* with the handle's group separator */

/* Writing. */
#define LX_NUMERAL_UNSIGNED 0x800u
#define LX_NUMERAL_UNSIGNED_UPPER 0x2000u /* unsigned, with the digits A to F */
#define LX_NUMERAL_AFTER_SHIFT 0x8000000u /* digits go after a shift-in byte already there */

/* Reading: the largest magnitude, by the first of these that is set. By default, and for the two
 * FULL flags, it is that of the result's type. */
#define LX_NUMERAL_RANGE_UB4 0x800u
#define LX_NUMERAL_RANGE_FULL_UNSIGNED 0x2000u
#define LX_NUMERAL_RANGE_SB4 0x100u
#define LX_NUMERAL_RANGE_FULL_SIGNED 0x1000u
#define LX_NUMERAL_RANGE_SWORD 0x200u
#define LX_NUMERAL_RANGE_UWORD 0x400u
#define LX_NUMERAL_MONTH 0x8000000u /* a Roman month, whatever follows; "xx" gives 20 */

/* The statuses of this family. */
#define LX_NUMERAL_STATUS_NO_DIGIT 9
#define LX_NUMERAL_STATUS_OUT_OF_RANGE 10
#define LX_NUMERAL_STATUS_NO_NOTATION 11
#define LX_NUMERAL_STATUS_NO_MONTH 12

/* The flags of lxspln. */
#define LX_SPELL_ORDINAL 0x1u
#define LX_SPELL_ASCII 0x80u /* leave the words in US7ASCII */

TESSEL_BEGIN_DECLS

/* Writes an integer, without a terminator, and returns the bytes written. A `width` other than 0 is
 * the exact length in bytes, reached with leading zeros. Roman numerals are lower case and run from
 * 1 to 3999. Status 6 and result 0 when the text fits neither the size nor the width, and
 * LX_STATUS_BAD_CHARSET for a Roman numeral in an ISO 2022 set. The cursor forms first leave
 * double-byte mode, and also keep within the cursor's buffer. */
size_t lxsCnvLongToNumStr(void* out, size_t size, sb8 value, size_t width, ub4 flags,
                          const struct lxhnd* handle, struct lxglo* glo);
size_t lxsCnvIntToNumStr(void* out, size_t size, sb4 value, size_t width, ub4 flags,
                         const struct lxhnd* handle, struct lxglo* glo);
size_t lxoCnvLongToNumStr(lxmcur* out, size_t size, sb8 value, size_t width, ub4 flags,
                          struct lxglo* glo);
size_t lxoCnvIntToNumStr(lxmcur* out, size_t size, sb4 value, size_t width, ub4 flags,
                         struct lxglo* glo);

/* Reads the integer at the start of a text; the bytes read tell how far. Only decimal takes a sign,
 * which does not widen the range. A group separator ends the number where it may have been meant as
 * the decimal character: of "2,5" only the 2 is read, and of "1250,500" only 1250. Where it is a
 * blank, U+00A0 and U+202F are read as that, and U+2019 where it is an apostrophe. A Roman numeral,
 * of either case, must be the whole text unless it is a month. The result is 0 on failure, and for
 * an empty text of digits, which is none. The cursor forms move the cursor, and read nothing in
 * double-byte mode. */
sb8 lxsCnvNumStrToLong(const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
                       struct lxglo* glo);
sb4 lxsCnvNumStrToInt(const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
                      struct lxglo* glo);
sb8 lxoCnvNumStrToLong(lxmcur* in, size_t length, ub4 flags, struct lxglo* glo);
sb4 lxoCnvNumStrToInt(lxmcur* in, size_t length, ub4 flags, struct lxglo* glo);

/* Write lower-case English in the handle's set and return the end of it, or null when it does not
 * fit or the number has ten digits.
 *   lxspln   a number: "one hundred twenty-three", "twenty-first"
 *   lxsply   a year: "nineteen eighty-four", "two thousand five"
 *   lxsplth  the suffix of an ordinal numeral: "st", "nd", "rd", "th"; needs a size of 3 */
ub1* lxspln(const struct lxhnd* handle, ub4 number, void* out, ub4 size, ub4 flags,
            struct lxglo* glo);
ub1* lxsply(const struct lxhnd* handle, ub4 year, void* out, sb4 size, struct lxglo* glo);
ub1* lxsplth(const struct lxhnd* handle, ub4 number, void* out, sb4 size, struct lxglo* glo);

TESSEL_END_DECLS

#endif
