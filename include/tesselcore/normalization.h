/* Unicode normalisation (Unicode Standard Annex 15) and base letters, on text in a character set.
 *
 *   ub4 decomposed = lxcsdec(&handle, work, sizeof work, text, length, LX_DECOMPOSE_CANONICAL);
 *   ub4 composed = lxcscom(&handle, out, work, decomposed);             NFD, then NFC
 *
 * AL16UTF16, AL32UTF8, UTF8 and UTFE are normalised; text in any other set is copied. Sizes,
 * lengths and results are in bytes; input and output must not overlap. A character cut by the end
 * of the input is left out. The tables are those of the AL16UTF16 object: if it cannot be loaded
 * the result is 0 with LX_STATUS_LOAD_FAILED. A run of hundreds of combining marks needs memory,
 * and can fail with LX_STATUS_OUT_OF_MEMORY. unicode_text.h has the same for UTF-16 in the
 * machine's order. */
#ifndef TESSELCORE_NORMALIZATION_H
#define TESSELCORE_NORMALIZATION_H

#include <tesselcore/locale_handle.h>
#include <tesselcore/text_cursor.h>

TESSEL_BEGIN_DECLS

/* Modes of decomposition. */
enum {
  LX_DECOMPOSE_NONE = 0, /* only put combining marks into canonical order */
  LX_DECOMPOSE_CANONICAL = 8,
  LX_DECOMPOSE_COMPATIBILITY = 9
};

/* A resume position after the last piece, and the result for one that lies beyond the input. */
enum { LX_DECOMPOSE_DONE = -1 };
#define LX_DECOMPOSE_BAD_POSITION 0xFFFFFFFFu

/* Decomposes `in` from `*position` on, in canonical order, and returns the bytes written. It stops
 * before a character that does not fit together with its combining marks, and leaves in `*position`
 * where the next call must start, or LX_DECOMPOSE_DONE. A result of 0 with the position unchanged
 * means that `out` is too small for the next character; or, 2 GiB into a text, for all the rest,
 * since no position could tell where to go on. A negative position gives 0.
 * LX_DECOMPOSE_NONE fills `out` to the last byte, and puts the marks of each piece in order by
 * itself: give it the room for the whole input. */
ub4 lxcsDeCompose(const lxdcs* charset, void* out, ub4 size, const void* in, ub4 length,
                  sb4* position, ub1 mode, lxglo* glo);

/* The same in the handle's set and area; lxcsdec makes one call from the start of the input. */
ub4 lxcsdcp(const lxhnd* handle, void* out, ub4 size, const void* in, ub4 length, sb4* position,
            ub1 mode);
ub4 lxcsdec(const lxhnd* handle, void* out, ub4 size, const void* in, ub4 length, ub4 mode);

/* Copies `in` with its combining marks in canonical order and returns the bytes written, which are
 * at most `length`. A supplementary character counts as a starter. */
ub4 lxcsCanSort(const lxdcs* charset, void* out, const void* in, ub4 length, lxglo* glo);
ub4 lxcscan(const lxhnd* handle, void* out, const void* in, ub4 length);

/* Composes text that is decomposed and in canonical order, and returns the bytes written. What does
 * not fit is left out, from a whole character on, with LX_STATUS_OUTPUT_TOO_SMALL. After 48 units
 * of marks that do not compose with their starter, later ones are no longer tried. The forms
 * without a size take `length` for it. */
ub4 lxcsCompose2(const lxdcs* charset, void* out, ub4 size, const void* in, ub4 length, lxglo* glo);
ub4 lxcsCompose(const lxdcs* charset, void* out, const void* in, ub4 length, lxglo* glo);
ub4 lxcscom2(const lxhnd* handle, void* out, ub4 size, const void* in, ub4 length);
ub4 lxcscom(const lxhnd* handle, void* out, const void* in, ub4 length);

/* Writes the base letters of `length` bytes at `in` to at most `room` bytes at `out`, as the named
 * object `letters` (LX_NAMED_BINARY_AI) has them, and returns the bytes written. A NUL is written
 * and ends the text, unless `flags` has LX_TEXT_RAW. `out` advances; `in` only in a shift-sensitive
 * set. Leaves all four counts in the area, and LX_STATUS_OUTPUT_TOO_SMALL if input was left over.
 */
size_t lxlibbletter(const void* letters, lxmcur* out, size_t room, lxmcur* in, size_t length,
                    ub4 flags, lxglo* glo);

/* The same by the sort GENERIC_BASELETTER, which may also drop a character. A NUL ends the text and
 * is not written. Both cursors advance; the area gets the status and the two byte counts. Without
 * that sort the text is copied in lower case. */
size_t lxilibl(lxmcur* out, size_t room, lxmcur* in, size_t length, lxglo* glo);

TESSEL_END_DECLS

#endif
