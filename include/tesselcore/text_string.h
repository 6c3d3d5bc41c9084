/* Counting, copying, padding, searching and replacing. text_flags.h has the conventions.
 *
 *   char field[8];
 *   size_t written = lxsCpStr(field, sizeof field, text, length, LX_TEXT_RAW, handle, &glo);
 *   if (glo.lxgloloc.lxlocbrd < length) { ... the text was cut, between two characters ... }
 */
#ifndef TESSELCORE_TEXT_STRING_H
#define TESSELCORE_TEXT_STRING_H

#include <tesselcore/text_cursor.h>

/* What lxoSchPat returns when there is no match: -1 as a signed 32-bit number. */
#define LX_NOT_FOUND ((size_t)0xFFFFFFFFu)

/* The `length` of lxoPadStr when there is no input cursor. */
#define LX_PAD_TO_TOTAL 0 /* until the whole output is `target` bytes long */
#define LX_PAD_BY_COUNT 1 /* `target` more bytes */

TESSEL_BEGIN_DECLS

/* Counting. A cut last character is neither counted nor read. */

/* The bytes before the first zero unit of a text of 16-bit units. */
size_t lxsulen(const void* text);

/* The characters of a text, or the LX_UNIT_* units. Zero bytes are data unless LX_TEXT_NUL_ENDED is
 * set; in GB18030, only when LX_TEXT_RAW is. Status 7 when LX_UNIT_COMPLETE finds no Unicode data.
 * lxoCntChar counts within `limit` bytes from a cursor, which stays put. */
ub4 lxsCntChar(const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
               struct lxglo* glo);
ub4 lxoCntChar(const lxmcur* cursor, size_t limit, ub4 flags, struct lxglo* glo);

/* The bytes that the first `count` characters take (16-bit units in UTF-16, and under LX_UNIT_UTF16
 * in the buffer form), or with LX_COLUMNS those that fit in `count` columns and a NUL that ends
 * them. What was counted is left in the characters written. The cursor stays put. */
size_t lxsCntByte(const void* text, size_t length, size_t count, ub4 flags,
                  const struct lxhnd* handle, struct lxglo* glo);
size_t lxoCntByte(const lxmcur* cursor, size_t limit, size_t count, ub4 flags, struct lxglo* glo);

/* The display columns; only in UTF-16 a combining mark has none. Flag: LX_COLUMNS_FOR_SHIFTS. */
ub4 lxsCntDisp(const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
               struct lxglo* glo);

/* The bytes of a text without its trailing blanks (LX_BLANK_*). It ends at a NUL unless LX_TEXT_RAW
 * is set. lxsCntExc leaves the characters before the blanks in the characters written. lxsCntXExc
 * scans at most `*count` characters (all when null) and stores its results in `*length` and
 * `*count`. UTF16 (id 1000) text has no NUL within a length, and at an odd address gives status
 * 500. */
size_t lxsCntExc(const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
                 struct lxglo* glo);
size_t lxsCntXExc(const void* text, size_t* length, size_t* count, ub4 flags,
                  const struct lxhnd* handle, struct lxglo* glo);

/* Copying. Each returns the bytes written. A short copy is no error: the status is 0, and the bytes
 * read tell. Text of 16-bit units is copied by units, so it may be cut inside a surrogate pair. */

/* Copies into a buffer, closing an open shift state. LX_TEXT_NUL_ENDED adds a NUL when it fits, and
 * counts it; the text's own NUL counts as read if it comes just after what was copied. So does a
 * shift-out byte. */
size_t lxsCpStr(void* out, size_t size, const void* text, size_t length, ub4 flags,
                const struct lxhnd* handle, struct lxglo* glo);

/* Copies between cursors of one set. A NUL that ends the input is copied; none is added. The
 * character counts are 0 where a raw copy did not need them. */
size_t lxoCpStr(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, struct lxglo* glo);

/* Copies a text that is already in the cursor's set, joining it to the cursor's shift state. A NUL
 * that ends it is read but not copied. `length` counts characters
 * when neither LX_TEXT_RAW nor LX_TEXT_NUL_ENDED is set; in a shift-sensitive set, when
 * LX_TEXT_LENGTH_IN_CHARACTERS is, and the byte after a last double-byte character is then read
 * too: it is the shift-in byte, unless the text goes on. */
size_t lxoCpToOp(lxmcur* out, size_t room, const void* text, size_t length, ub4 flags,
                 struct lxglo* glo);

/* As lxoCpStr, but no more than `columns` display columns. */
size_t lxoCpDisp(lxmcur* out, size_t room, lxmcur* in, size_t length, size_t columns, ub4 flags,
                 struct lxglo* glo);

/* Appends to the NUL-ended text in `buffer`; 0 when it holds none. The result is terminated only if
 * the NUL of `text` lies within `length` and fits. The area's bytes written are the new total. */
size_t lxsCatStr(void* buffer, size_t size, const void* text, size_t length, ub4 flags,
                 const struct lxhnd* handle, struct lxglo* glo);

/* Copy and append a NUL-ended text with its NUL, to an output that is known to be large enough.
 * lxscat drops a shift-in and shift-out pair at the seam, and leaves the total in the bytes
 * written. It adds no byte of its own, so an output left in double-byte mode goes on in it. */
size_t lxscop(void* out, const void* text, const struct lxhnd* handle, struct lxglo* glo);
size_t lxscat(void* out, const void* text, const struct lxhnd* handle, struct lxglo* glo);

/* Text to wide characters (codes) and back, up to a NUL, which is added when it fits. All sizes and
 * results are in bytes. A `size` of 0 measures instead: without the added NUL, and for a
 * single-byte set lxsCpFrWide then allows four bytes a character. */
size_t lxsCpToWide(lxwchar* out, size_t size, const void* text, size_t length, ub4 flags,
                   const struct lxhnd* handle, struct lxglo* glo);
size_t lxsCpFrWide(void* out, size_t size, const lxwchar* wide, size_t length, ub4 flags,
                   const struct lxhnd* handle, struct lxglo* glo);

/* Copies up to a NUL, turning basic characters into the forms that LX_FORM_* ask for, and adds a
 * NUL when it fits. */
size_t lxsCnvEqui(void* out, size_t size, const void* text, size_t length, ub4 flags,
                  const struct lxhnd* handle, struct lxglo* glo);

/* Cuts a text in place to whole characters within `length` bytes, closing an open shift state, and
 * returns what remains. Without LX_TEXT_RAW it ends at its NUL; in a multibyte set that NUL is
 * counted, and one is written after a cut. UTF-16 is cut to whole units. */
size_t lxsTrnStr(void* text, size_t length, ub4 flags, const struct lxhnd* handle,
                 struct lxglo* glo);

/* Writes a text and then `pad` (a byte, or a 16-bit unit) up to `target` bytes, and returns the
 * bytes written. `length` may be LX_UNBOUNDED. When `in` is `out`, the text is already in place.
 * When `in` is null there is no text and `length` is LX_PAD_TO_TOTAL or LX_PAD_BY_COUNT. With
 * LX_TEXT_LENGTH_IN_CHARACTERS `target` counts 16-bit units in UTF-16. After a text, `target` is
 * lowered to the cursor's room. Status 6 and result 0 when the text, or padding by itself, does not
 * fit. A text that ends in double-byte mode, with no room for both a shift-in byte and a pad, stays
 * in that mode: the result is its bytes or, when it was in place, 0 without a status. */
size_t lxoPadStr(lxmcur* out, lxmcur* in, size_t length, ub4 pad, size_t target, ub4 flags,
                 struct lxglo* glo);

/* Searching and replacing */

/* Finds the first occurrence of a pattern that starts on a character. Moves `text` there and
 * returns the distance, the bytes read reaching to the end of the match; or returns LX_NOT_FOUND.
 * Flags: LX_TEXT_RAW, LX_MATCH_IGNORE_CASE. As a cursor does, it takes any unit that follows a high
 * surrogate as part of one character; replacing takes a lone surrogate by itself. */
size_t lxoSchPat(lxmcur* text, size_t length, const lxmcur* pattern, size_t pattern_length,
                 ub4 flags, struct lxglo* glo);

/* Copies a text, replacing each occurrence of `search` from the left, and returns the bytes
 * written. A replacement is written whole or not at all; the bytes read tell how far the text was
 * handled. Flags: how the text ends, and LX_MATCH_*. Linguistic matching uses the handle's
 * collation, that of `collation_id` (0 is returned when it is unusable), or an already resolved
 * `collation`. LX_TEXT_NUL_ENDED ends the text and `search`, but `replacement` only for a binary
 * search in a shift-sensitive set. A `search` that the collation ignores altogether is matched in
 * binary, and its ignored ends are replaced with it where the text has them too. Linguistic
 * matching may search all the text whatever the room, so resuming it through a small output is
 * slow. */
size_t lxsRepStr(void* out, size_t size, const void* text, size_t length, const void* search,
                 size_t search_length, const void* replacement, size_t replacement_length,
                 ub4 flags, const struct lxhnd* handle, struct lxglo* glo);
size_t lxsRepStr2(void* out, size_t size, const void* text, size_t length, const void* search,
                  size_t search_length, const void* replacement, size_t replacement_length,
                  ub4 flags, const struct lxhnd* handle, ub4 collation_id, struct lxglo* glo);
size_t lxpsRepStr(void* out, size_t size, const void* text, size_t length, const void* search,
                  size_t search_length, const void* replacement, size_t replacement_length,
                  ub4 flags, const struct lxhnd* handle, ub4 collation, struct lxglo* glo);

/* Small services */

/* Compares `count` bytes, zeros included, taking A to Z as a to z. Returns the first difference. */
sb4 lxpmclo(const void* a, const void* b, size_t count);

/* The slot of the named calendar's data in an object list; 0 for an unknown name and for the
 * Gregorian calendar, which has none. */
ub2 lxpeget(const char* calendar_name, const void* object_list);

/* The runtime's version number (19 << 24 for 19.0.0.0.0) if it is at least `required`, else 0. */
ub4 lxsChkVer(ub4 required);

TESSEL_END_DECLS

#endif
