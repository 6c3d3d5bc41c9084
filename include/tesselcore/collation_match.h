/* Finding a pattern in a text by equality under a collation. */
#ifndef TESSELCORE_COLLATION_MATCH_H
#define TESSELCORE_COLLATION_MATCH_H

#include <tesselcore/collation.h>

/* Flags of the matchers, besides LX_COMPARE_* and LX_TEXT_NUL_ENDED. */
#define LX_MATCH_PIECE 0x800u /* tells the comparers that they see a piece of a longer text */

TESSEL_BEGIN_DECLS

/* Whether the pattern equals some stretch of the text. If so, stores the first one's offset from
 * the cursor's position and its length, in bytes; if not, a length of 0. */
boolean lxpoLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                     ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                     lxcollid collation, lxglo* glo);

/* Stores the offsets of the first and the last byte of a pattern without the characters at its ends
 * that the collation ignores. `collation` must name a sort. */
void lxpLinTrimPunc(const void* pattern, size_t length, ub4 flags, ub4* first, ub4* last,
                    const lxhnd* handle, lxcollid collation, lxglo* glo);

TESSEL_END_DECLS

#endif
