/* The string functions of SQL. sql_status.h has the conventions.
 *
 *   lxkInstr("Grüße", 7, "e", 1, 1, 1, 0, handle, &glo);                             5
 *   lxkPad(out, sizeof out, "42", 2, "0", 1, 5, LXK_PAD_LEFT, NULL, handle, &glo);   "00042"
 *
 * Functions that write a text return its length in bytes. Output and input must not overlap.
 *
 * A character that the end of a text cuts keeps its bytes. UPPER, LOWER, INITCAP, REPLACE and
 * TRANSLATE also leave a malformed one within a text alone, and take no neighbour of it for a part
 * of it; positions and lengths count a character as long as its lead byte says. */
#ifndef TESSELCORE_SQL_STRING_H
#define TESSELCORE_SQL_STRING_H

#include <tesselcore/sql_status.h>

/* lxkToUL, with one of LX_CASE_UPPER, LX_CASE_LOWER and LX_CASE_INITIAL_CAPITALS. */
#define LXK_CASE_LINGUISTIC 0x1u /* apply the special case rules of the collation */

/* lxkInstr: the same as LXK_RAW_BYTES. */
#define LXK_INSTR_RAW_BYTES 0x10000u

/* lxkPad. */
#define LXK_PAD_RIGHT 0x0
#define LXK_PAD_LEFT 0x1

/* lxkTrim. */
#define LXK_TRIM_LEADING 0x1u
#define LXK_TRIM_TRAILING 0x2u
#define LXK_TRIM_ONE_CHARACTER 0x4u /* refuse a longer set; by itself, it trims both ends */
#define LXK_TRIM_WIDE_BLANKS \
  0x10000u /* shift-sensitive sets: a set of one blank takes both forms */

/* lxkSubstr, with LXK_BYTES: leave out the bytes of a split character, rather than blank them. */
#define LXK_SUBSTR_NO_BLANKS 0x20u

TESSEL_BEGIN_DECLS

/* CHR: writes the character whose bytes, read as a big-endian number, are `code`. A set of fixed
 * width takes the low bytes; in another, a code that is too long becomes the replacement character.
 * Returns 0, without a status, unless the character and its shift bytes fit. */
size_t lxkChr(void* out, size_t capacity, lxwchar code, const lxhnd* handle, lxglo* glo);

/* ASCII: the code of the first character; 0 when the text is empty or that character is cut. */
ub8 lxkAscii(const void* text, size_t length, const lxhnd* handle, lxglo* glo);

/* CONCAT. Nothing of the second text follows a first one that did not fit. Unless both are empty,
 * `*status` becomes LXK_STATUS_OK or LXK_STATUS_CUT. In UTF-16 an odd last byte would put what
 * follows it out of step, so here and in RPAD it is then left out, and the area's status is
 * LX_STATUS_CUT_CHARACTER. */
size_t lxkConcat(void* out, size_t capacity, const void* text1, size_t length1, const void* text2,
                 size_t length2, lxkstatus* status, const lxhnd* handle, lxglo* glo);

/* INITCAP: the first letter of each run of letters and digits in upper case, the others in lower
 * case. A combining mark is part of a run, and a malformed character ends it. LXK_STATUS_CUT tells
 * that there is no output at all. Here and in lxkToUL, LX_COLL_USING_NLS_COMP is the handle's sort
 * whatever its comparison. */
size_t lxkInitcap(void* out, size_t capacity, const void* text, size_t length, lxkstatus* status,
                  const lxhnd* handle, lxglo* glo);
size_t lxkInitcap2(void* out, size_t capacity, const void* text, size_t length, lxkstatus* status,
                   const lxhnd* handle, lxcollid collation_id, lxglo* glo);

/* UPPER and LOWER. They clear the area's status. */
size_t lxkToUL(void* out, size_t capacity, const void* text, size_t length, ub4 flags,
               lxkstatus* status, const lxhnd* handle, lxglo* glo);
size_t lxkToUL2(void* out, size_t capacity, const void* text, size_t length, ub4 flags,
                lxkstatus* status, const lxhnd* handle, lxcollid collation_id, lxglo* glo);

/* INSTR: the position, from 1, of the `occurrence`-th match of `search`; 0 for none and for any
 * failure. A positive `position` is where the search starts; a negative one counts from the end,
 * and the search runs backwards. Matches may overlap. `flags` names the unit of both positions.
 *
 * Complete characters are equal when their canonical compositions are. Under a linguistic
 * collation, what it ignores at the ends of `search` is left out, as lxpLinTrimPunc finds it. But a
 * `search` that it ignores altogether, such as a comma or a blank, is sought as in binary, here and
 * in REPLACE, TRANSLATE and TRIM: it finds its own characters and no others. LXK_RAW_BYTES is then
 * the same as LXK_BYTES, and if code points or complete characters of UTF-8 are asked for, a cut
 * `search` gives LX_STATUS_CUT_CHARACTER. Ignored characters that begin a `search` in double-byte
 * mode are kept, and a match that starts with such characters counts again without them.
 *
 * Here and in REPLACE, a collation id such as that of MULTILINGUAL_CI leaves punctuation out of the
 * ends only if the handle's own sort ignores case or accents too. */
sb8 lxkInstr(const void* text, size_t length, const void* search, size_t search_length,
             sb4 position, ub8 occurrence, ub4 flags, const lxhnd* handle, lxglo* glo);
sb8 lxkInstr2(const void* text, size_t length, const void* search, size_t search_length,
              sb4 position, ub8 occurrence, ub4 flags, const lxhnd* handle, lxcollid collation_id,
              lxglo* glo);

/* REPLACE: every occurrence of `search`, from the left and without overlap. A replacement is
 * written whole or ends the output. Where the text has all of `search`, that goes as a whole, also
 * its ends that the collation ignores. A `charset_id` other than 0 names the set of all the texts,
 * in place of the handle's (LXK_STATUS_BAD_CHARSET). They clear the area's status.
 *
 * A full output may count as cut even if all that is left of the text would be removed; so it does
 * for TRANSLATE in a single-byte set. */
size_t lxkReplace(void* out, size_t capacity, const void* text, size_t length, const void* search,
                  size_t search_length, const void* replacement, size_t replacement_length,
                  ub2 charset_id, lxkstatus* status, const lxhnd* handle, lxglo* glo);
size_t lxkReplace2(void* out, size_t capacity, const void* text, size_t length, const void* search,
                   size_t search_length, const void* replacement, size_t replacement_length,
                   ub2 charset_id, lxkstatus* status, const lxhnd* handle, lxcollid collation_id,
                   lxglo* glo);

/* TRANSLATE: a character that occurs in `from` becomes the one at the same place in `to`, or is
 * removed if `to` is shorter. They clear the area's status. In a shift-sensitive set under a
 * linguistic collation, a zero byte follows the result if there is room.
 *
 * In binary, each half of a surrogate pair is a character in UTF8 and UTFE, and for TRIM in UTF-16
 * too. */
size_t lxkTranslate(void* out, size_t capacity, const void* text, size_t length, const void* from,
                    size_t from_length, const void* to, size_t to_length, const lxhnd* handle,
                    lxglo* glo);
size_t lxkTranslate2(void* out, size_t capacity, const void* text, size_t length, const void* from,
                     size_t from_length, const void* to, size_t to_length, const lxhnd* handle,
                     lxcollid collation_id, lxglo* glo);

/* LPAD and RPAD: brings a text to `width` display columns, by cutting its end or by adding copies
 * of `pad` (if that is empty, of the blank). A blank fills a last column that a wide character
 * cannot. A result that does not fit is cut silently, except that when only its closing shift-in
 * byte does not, it is 0 with LXK_STATUS_CUT. */
size_t lxkPad(void* out, size_t capacity, const void* text, size_t length, const void* pad,
              size_t pad_length, ub8 width, sb4 flags, lxkstatus* status, const lxhnd* handle,
              lxglo* glo);

/* TRIM, LTRIM and RTRIM: removes the characters of `set` (if that is empty, blanks) from the ends
 * that `flags` names. Returns `out`, or with a null `out` the place in `text` where the result
 * begins, and stores its length. Returns null for an empty text and with LXK_STATUS_BAD_TRIM_SET or
 * LXK_STATUS_BAD_COLLATION. They clear both statuses; a cut gives LXK_STATUS_TRIM_CUT.
 *
 * In a shift-sensitive text that place may lie within a double-byte run, whose shift-out byte the
 * result then lacks. Pass an `out` to get a text that can be read by itself. */
ub1* lxkTrim(size_t* result_length, void* out, size_t capacity, const void* text, size_t length,
             const void* set, size_t set_length, ub4 flags, lxkstatus* status, const lxhnd* handle,
             lxglo* glo);
ub1* lxkTrim2(size_t* result_length, void* out, size_t capacity, const void* text, size_t length,
              const void* set, size_t set_length, ub4 flags, lxkstatus* status, const lxhnd* handle,
              lxcollid collation_id, lxglo* glo);

/* SUBSTR: at most `count` units from `position`, which counts from 1, or from the end when it is
 * negative; 0 stands for 1. The bytes of a cut last character follow the last unit as one more. The
 * result is handed back as by lxkTrim, and is empty for a position outside the text or a count
 * below 1, and without a status when `capacity` is 0. `*status` becomes LXK_STATUS_OK or
 * LXK_STATUS_CUT.
 *
 * With LXK_BYTES, each byte of a split character becomes a blank; with a null `out`, and in UTF-16,
 * it is left out. LXK_BYTES | LXK_RAW_BYTES takes bytes as they are, as LXK_BYTES alone does in a
 * shift-sensitive set. */
ub1* lxkSubstr(size_t* result_length, void* out, size_t capacity, const void* text, size_t length,
               sb4 position, sb4 count, ub4 flags, lxkstatus* status, const lxhnd* handle,
               lxglo* glo);

TESSEL_END_DECLS

#endif
