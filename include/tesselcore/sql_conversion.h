/* UNISTR and ASCIISTR, and the test whether a text converts to another character set without loss.
 * sql_status.h has the conventions.
 *
 *   lxkAsciistr(out, sizeof out, "café", 5, 0, NULL, handle, &glo);      caf\00E9
 *   lxkCSConvTest(utf8, "caf\xE9", latin1, 4, 0, &glo);                  5: lossless, five bytes
 */
#ifndef TESSELCORE_SQL_CONVERSION_H
#define TESSELCORE_SQL_CONVERSION_H

#include <tesselcore/sql_status.h>

/* The area's status when a character set is not one that these functions take. */
enum { LXK_AREA_UNSUPPORTED_CHARSET = 32 };

TESSEL_BEGIN_DECLS

/* UNISTR: converts a text from the set of `handle` to a national set. A backslash and four
 * hexadecimal digits stand for that UTF-16 unit, and two backslashes for one. The backslash is the
 * set's own; a set without one has no escapes. `charset_id` is LX_CHARSET_UTF8,
 * LX_CHARSET_AL16UTF16, or 0 for the set of `national_handle`; any other gives
 * LXK_STATUS_BAD_CHARSET.
 *
 * Returns the bytes written, also when it stops with LXK_STATUS_CUT or LXK_STATUS_BAD_UNISTR, and
 * leaves their characters, modulo 65536, in the area's lxloccwr. Like lxgcnv() it sets the
 * replacement flag for what is not valid, and status 34 if a character is cut, at the end or by a
 * backslash. */
size_t lxkUnistr(void* out, size_t capacity, const void* text, size_t length, ub4 charset_id,
                 lxkstatus* status, const lxhnd* handle, const lxhnd* national_handle, lxglo* glo);

/* ASCIISTR, its inverse: writes ASCII, in which the backslash and every character beyond ASCII are
 * one escape for each UTF-16 unit, and "\FFFD" stands for what is not valid. `charset_id` is the
 * set of the text: one of the same two, or 0 for the handle's. Returns the bytes written; an empty
 * result is a zero byte, if there is room. A cut result may end between the escapes of a surrogate
 * pair. It also ends before a cut last character, with the area's status LX_STATUS_CUT_CHARACTER,
 * and before what an escape sequence switches, with LXK_AREA_UNSUPPORTED_CHARSET. */
sb8 lxkAsciistr(void* out, size_t capacity, const void* text, size_t length, ub4 charset_id,
                lxkstatus* status, const lxhnd* handle, lxglo* glo);

/* Tells what converting a text from `source` to `target` would do:
 *     0   the bytes would stay the same
 *     N   nothing would be lost, and the result would take N bytes
 *    -N   something is invalid, would be replaced, or would come back as another character, as the
 *         yen sign does from SHIFT-JIS, and the result would take N bytes (where lxgcnv() replaces
 *         the halves of a surrogate pair one by one, a little more)
 * With `blank_padded` 1, trailing blanks count neither in N nor as characters, unless the text is
 * all ASCII and both sets hold that as it is. So a text of nothing but blanks gives 0, even where
 * its bytes would change.
 *
 * It leaves in the area the bytes examined (lxlocbrd), the characters (lxloccwr; UTF-16 units for
 * the targets UTF8 and AL16UTF16), LX_WARNING_REPLACED if a UTF-8 text already holds U+FFFD, and
 * for a source with shift bytes the mode at its end. The status is 8 for a null set, the common
 * code, and more than plain ASCII in a set that escape sequences switch; and 34 for a cut last
 * character, which is left out. */
sb4 lxkCSConvTest(const lxcsobj* target, const void* text, const lxcsobj* source, size_t length,
                  ub1 blank_padded, lxglo* glo);

/* The testers among which it chooses: for the target AL32UTF8, between UTF8 and AL16UTF16, and for
 * all other pairs. `blank` is the source's. They add to the area's two counts. */
sb4 lxkCSCharConvTestToAL32UTF8(const lxcsobj* target, const void* text, const lxcsobj* source,
                                size_t length, ub1 blank_padded, const void* blank,
                                size_t blank_length, lxglo* glo);
sb4 lxkCSNCharConvTest(const lxcsobj* target, const void* text, const lxcsobj* source,
                       size_t length, ub1 blank_padded, const void* blank, size_t blank_length,
                       lxglo* glo);
sb4 lxkCSGenConvTest(const lxcsobj* target, const void* text, const lxcsobj* source, size_t length,
                     ub1 blank_padded, const void* blank, size_t blank_length, lxglo* glo);

/* The bytes that a Unicode value takes in `target`, or minus those of the replacement that would
 * stand for it, which depends on the bytes that the character has in its source. Choose by the
 * target's id; lxkCSU2UTF32W serves the sets whose tables hold 32-bit values, and lxkCSU2MXW all
 * other multibyte sets. */
sb4 lxkCSU2AL32UTF8W(const lxcsobj* target, lxu4char value, ub1 source_width);
sb4 lxkCSU2UTF8W(const lxcsobj* target, lxu4char value, ub1 source_width);
sb4 lxkCSU2AL16UTF16W(const lxcsobj* target, lxu4char value, ub1 source_width);
sb4 lxkCSU2AL16UTF16LEW(const lxcsobj* target, lxu4char value, ub1 source_width);
sb4 lxkCSU2UTFEW(const lxcsobj* target, lxu4char value, ub1 source_width);
sb4 lxkCSU2GB18030W(const lxcsobj* target, lxu4char value, ub1 source_width);
sb4 lxkCSU2UTF32W(const lxcsobj* target, lxu4char value, ub1 source_width);
sb4 lxkCSU2MXW(const lxcsobj* target, lxu4char value, ub1 source_width);

/* The bytes of that replacement. With a `source_width` of 0 the value decides. */
sb4 lxkCSUReplaceW(const lxcsobj* target, lxu4char value, ub1 source_width);

/* The bytes of a unit's entry in a set's Unicode-to-bytes table; 0 when it has none. */
sb4 lxkCSU22MW(const void* block_table, lxuchar value);

TESSEL_END_DECLS

#endif
