/* Case conversion, case folding and base letters. text_flags.h has the conventions.
 *
 *   written = lxsCnvCase(out, sizeof out, "hello wORLD", 11,
 *                        LX_CASE_INITIAL_CAPITALS | LX_TEXT_RAW, handle, &glo);    "Hello World"
 */
#ifndef TESSELCORE_TEXT_CASE_H
#define TESSELCORE_TEXT_CASE_H

#include <tesselcore/text_cursor.h>

TESSEL_BEGIN_DECLS

/* Converts a text by one LX_CASE_* operation and returns the bytes written. The text may grow, so
 * `out` must not overlap it. Unless LX_CASE_PLAIN is set, the special rules of a linguistic sort
 * apply, such as German "SS" for sharp s: the handle's, that of `collation_id` (0 is returned when
 * it is unusable), or an already resolved `collation`. LX_TEXT_NUL_ENDED adds a NUL when it fits.
 * Status 6 when the output is too small, 26 when the base-letter or folding data is missing. All
 * four counts are set.
 *
 * A character that becomes several is written whole or not at all, and one whose folding or base
 * letter the set lacks stays as it is. For initial capitals a word is a run of letters that have a
 * case, with the marks and other letters among them, and of digits; each call's start begins one.
 * Georgian has no such capitals, and of a digraph such as U+01C4 only the first half is one. In
 * UTF-16, a pair that `length` parts is copied as it is.
 *
 * With LX_CASE_PLAIN a single-byte text goes to lxsCnvSimple and a raw UTF-8 text to
 * lxsCnvCaseUTF8, on their terms; lxpsCnvCase0 never takes these short cuts. */
size_t lxsCnvCase(void* out, size_t size, const void* text, size_t length, ub4 flags,
                  const struct lxhnd* handle, struct lxglo* glo);
size_t lxsCnvCase2(void* out, size_t size, const void* text, size_t length, ub4 flags,
                   const struct lxhnd* handle, ub4 collation_id, struct lxglo* glo);
size_t lxpsCnvCase(void* out, size_t size, const void* text, size_t length, ub4 flags,
                   const struct lxhnd* handle, ub4 collation, struct lxglo* glo);
size_t lxpsCnvCase0(void* out, size_t size, const void* text, size_t length, ub4 flags,
                    const struct lxhnd* handle, ub4 collation, struct lxglo* glo);

/* The same between cursors. A NUL that ends the input is copied; none is added, and the shift state
 * is left open. After folding, and after base letters that are not a sort's own, `in` has moved
 * only in a shift-sensitive set: the bytes read tell how far to move it. */
size_t lxoCnvCase(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags,
                  struct lxglo* glo);
size_t lxoCnvCase2(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, ub4 collation_id,
                   struct lxglo* glo);
size_t lxpoCnvCase(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, ub4 collation,
                   struct lxglo* glo);

/* Converts `length` bytes of a single-byte text, which may overlap `out`, and returns `out`.
 * Without LX_TEXT_RAW it stops after a zero byte. Leaves the global area alone. */
ub1* lxsCnvSimple(void* out, const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
                  struct lxglo* glo);

/* Converts raw UTF-8 text without ever making it longer: a character whose partner takes more bytes
 * stays as it is, and a cut last character is dropped. `operation` is exactly LX_CASE_LOWER,
 * LX_CASE_UPPER or LX_CASE_INITIAL_CAPITALS, else status 26. Sets the bytes written, and status 6
 * when the output is too small. LXSCNV_UTF8 is the worker for the set UTF8, and returns the end of
 * what it wrote. Only these two change the case of UTF8's supplementary characters. */
size_t lxsCnvCaseUTF8(void* out, size_t size, const void* text, size_t length, ub4 operation,
                      const struct lxhnd* handle, struct lxglo* glo);
ub1* LXSCNV_UTF8(size_t size, void* out, size_t length, const void* text, ub4 operation,
                 const struct lxdcs* set, const struct lxhnd* handle, struct lxglo* glo);

/* Full Unicode case folding by the data object CASE_FOLDING. Returns the bytes written and sets all
 * four counts; status 6 when something did not fit. Without LX_TEXT_RAW a NUL is copied and ends
 * the text. `out` moves; `in` moves only in a shift-sensitive set. */
sb4 lxpCaseFold(const void* folding_object, lxmcur* out, size_t room, lxmcur* in, size_t length,
                ub4 flags, struct lxglo* glo);

/* Copy a NUL-ended text in upper or lower case to an output that is known to be large enough, and
 * return the bytes written with the NUL. A text left in double-byte mode stays in it. Not for text
 * of 16-bit units. */
size_t lxsbcpu(void* out, const void* text, const struct lxhnd* handle, struct lxglo* glo);
size_t lxsbcpl(void* out, const void* text, const struct lxhnd* handle, struct lxglo* glo);

/* Makes a key of a short name: one big-endian 16-bit common code for each byte, after upper-casing
 * when LX_CASE_UPPER is set. A multibyte text is first converted to US7ASCII (at most 512 bytes). A
 * null `set` stands for the one with the boot id 65535. Returns the bytes written. */
size_t lxsNormStr(void* out, size_t size, const void* text, size_t length, ub4 flags,
                  const struct lxdcs* set, struct lxglo* glo);

TESSEL_END_DECLS

#endif
