/* Comparison and sort keys of UTF-16 texts and of wide characters. Lengths count units and wide
 * characters. Only the sign of a comparison is an order. Under a multilingual sort, punctuation
 * here breaks ties at every level. Under TURKISH_AI the UTF-16 forms take "I" for an "i", and those
 * for bytes take it for an "ı": do not mix their keys. */
#ifndef TESSELCORE_COLLATION_WIDE_H
#define TESSELCORE_COLLATION_WIDE_H

#include <tesselcore/collation.h>
#include <tesselcore/unicode_text.h>

/* Flags of the UTF-16 forms, beside LX_COMPARE_BINARY and LX_TEXT_NUL_ENDED. */
#define LXU_COLLATE_IGNORE_ACCENTS 0x100u /* and case */
#define LXU_COLLATE_IGNORE_CASE 0x200u

TESSEL_BEGIN_DECLS

/* Compares under the context's sort. LXU_IGNORE_CASE is taken too, and the context's insensitivity
 * applies unless the comparison is binary. If either length is LXU_TERMINATED, both texts also end
 * at a zero unit. Clears the status. */
sb4 lxuCmpStr(const lxuctx* context, const lxuchar* text1, ub4 length1, const lxuchar* text2,
              ub4 length2, ub4 flags);

/* Writes the sort key (sort_key.h) under the context's sort and returns its length; the bytes read
 * are twice the units that it covers. 0 for a sort in code. -1 when the key does not fit, with what
 * was written in lxlocbwr; a multilingual key needs (levels + 1) * (length + 1) + 1 bytes at least.
 * A binary key is big-endian units and a zero unit; it is cut to the output, with
 * LX_STATUS_OUTPUT_TOO_SMALL, and its bytes read count units. It heeds the context's
 * insensitivity, which a comparison with LX_COMPARE_BINARY does not. */
sb8 lxuStrCol(const lxuctx* context, void* out, size_t size, const lxuchar* text, size_t length,
              ub4 flags);

/* Compare under the handle's collation, and under an id (LX_COMPARE_UNUSABLE). Without
 * LX_COMPARE_LINGUISTIC the characters are compared as numbers. Binary and monolingual comparisons
 * fold case only for LX_COMPARE_IGNORE_CASE; the others also heed the collation's strength, unless
 * LX_COMPARE_BINARY is set. Only a linguistic comparison knows LX_TEXT_NUL_ENDED. */
sb4 lxwCmpStr(const lxwchar* text1, size_t length1, const lxwchar* text2, size_t length2, ub4 flags,
              const lxhnd* handle, lxglo* glo);
sb4 lxwCmpStr2(const lxwchar* text1, size_t length1, const lxwchar* text2, size_t length2,
               ub4 flags, const lxhnd* handle, lxcollid id, lxglo* glo);

/* Copies at most `count`, `size` - 1 and `*remaining` units, lowers `*remaining` by them and
 * returns their number. With LX_TEXT_NUL_ENDED it stops before a zero unit. */
size_t lxub2GetNextUC(const lxuctx* context, lxuchar* out, size_t size, const lxuchar* in,
                      size_t* remaining, size_t count, ub4 flags);

/* Converts at most `count` and `*remaining` wide characters to at most `size` units and returns the
 * units; lxloccrd is the characters. LX_COMPARE_IGNORE_CASE lowers them first. With
 * LX_TEXT_NUL_ENDED a zero unit ends the work; it is written and not counted. */
size_t lxucwm2u(lxuchar* out, size_t size, const lxwchar* in, const size_t* remaining, size_t count,
                ub4 flags, const lxhnd* handle, lxglo* glo);

TESSEL_END_DECLS

#endif
