/* Finding a pattern in a text by equality under a collation.
 *
 *   ub4 offset, length;
 *   lxpLinMatch("Die Straße", 11, "STRASSE", 7, &offset, &length, 0, handle, german_ci, &glo);
 *                                                            1, with offset 4 and length 7
 *
 * Texts are in the handle's character set; lengths and offsets are in bytes. What is found is a
 * stretch of whole characters of the text that compares equal to the pattern, and whose length need
 * not be the pattern's; collation.h lists the exceptions. At each end it has no more ignorable
 * characters than the pattern has there, and no punctuation for marks. The time is at worst
 * proportional to the product of the two lengths. `collation` is a resolved value. Cursors stay
 * where they are, and nothing is allocated.
 *
 * The sets that escape sequences switch are not served: there "B" may be found in the sequence
 * before "日", and a double-byte pattern only with its own sequences around it. */
#ifndef TESSELCORE_COLLATION_MATCH_H
#define TESSELCORE_COLLATION_MATCH_H

#include <tesselcore/collation.h>

/* Flags of the matchers, besides LX_COMPARE_* and LX_TEXT_NUL_ENDED. */
#define LX_MATCH_PIECE                                                      \
  0x800u /* a comparer leaves out ignorable ends, as the searches always do \
          */
#define LX_MATCH_ANCHORED 0x10000u /* the match must start at the text's first character */
#define LX_MATCH_MAY_START_IGNORABLE                          \
  0x20000u /* it takes all the ignorable characters before it \
            */

/* The direction of lxpLinDirMatch. LX_MATCH_PIECE may be added, and changes nothing. */
#define LX_MATCH_PREFIX 0x0u
#define LX_MATCH_SUFFIX 0x1u

/* A monolingual key: the minor weight, or the UTF-16 unit itself when there is no major one. */
typedef struct lxmonokey {
  ub1 major;
  ub2 minor;
} lxmonokey;

TESSEL_BEGIN_DECLS

/* Whether the pattern equals some stretch of the text. If so, they store the first one's offset and
 * length; if not, a length of 0. Offsets count from the cursor's position, which for lxpLinMatch is
 * after any leading shift bytes. An empty text or pattern is no match. Under a sort in code, and a
 * monolingual sort in a multibyte set that is not Unicode, the match is binary. They clear
 * the status. */
boolean lxpLinMatch(const void* text, size_t length, const void* pattern, size_t pattern_length,
                    ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                    lxcollid collation, lxglo* glo);
boolean lxpoLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                     ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                     lxcollid collation, lxglo* glo);

/* The searches that those choose among: binary, folded as the flags alone ask; and under a
 * monolingual, a multilingual and a UCA sort. */
boolean lxpBinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                    ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                    lxcollid collation, lxglo* glo);
boolean lxpMonoLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                        ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                        lxcollid collation, lxglo* glo);
boolean lxpMulLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo);
boolean lxpUCALinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo);

/* Whether the text begins (LX_MATCH_PREFIX) or ends (LX_MATCH_SUFFIX) with a stretch that equals
 * the pattern; if so, they store it. Only the collation's strength folds case and accents. A suffix
 * is sought among the last characters only: 1.5 to 5 times as many as the pattern has. Under a
 * multilingual sort it also takes the ignorable characters after it. Under a sort in code a prefix
 * must have the pattern's very bytes. An empty pattern is no match, but stores the offset 0 and the
 * text's length. In a row of one letter, a suffix takes time by the square of its length. */
boolean lxpLinDirMatch(const void* text, size_t length, const void* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo);
boolean lxpoLinDirMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                        ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                        lxcollid collation, lxglo* glo);

/* Stores the offsets of the first and the last byte of a pattern without the characters at its ends
 * that the collation ignores; `*last` is `*first` - 1 when nothing is kept. Those are whatever has
 * no weight under a UCA sort, but not the marks that end the pattern, such as the last two
 * characters of a keycap; and punctuation under a multilingual sort if the flags, or both the
 * collation and the handle's own, are insensitive.
 * What is kept of a shift-sensitive text starts in single-byte mode, so it keeps the ignored
 * characters that begin its first double-byte run. Of UTF-16 that is all punctuation, the last
 * character is kept. */
void lxpLinTrimPunc(const void* pattern, size_t length, ub4 flags, ub4* first, ub4* last,
                    const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Whether `count` UTF-16 units are exactly one collation element of `sort`. Without a sort, or
 * under a handle whose own is binary, one unit is. */
boolean lxpIsACollationElement(const lxhnd* handle, const lxsortobj* sort, const lxuchar* units,
                               ub2 count, lxglo* glo);

/* The units that the first collation element spans: more than one for a contraction and, except
 * under a monolingual sort, for a surrogate pair. 0 for an empty text; 1 without a sort. The low 16
 * bits of `count` are used. */
ub2 lxpNumOfUc4CollationElem(const lxhnd* handle, const lxsortobj* sort, const lxuchar* units,
                             size_t count, lxglo* glo);

/* Testing many places against one short pattern, which is weighed only once. */

/* Writes at most `room` keys of a pattern under a monolingual sort, then one of zeros, and returns
 * their number without it. 0 for the binary and the multilingual sorts, for a multibyte set that is
 * not Unicode, and with status 30 when the room ends inside an expansion. A UCA sort or one in code
 * has no such weights, so that each key is just its unit. */
size_t lxpCnvMonoKeys(const void* pattern, size_t length, lxmonokey* keys, size_t room, ub4 flags,
                      const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Whether the text begins with whole characters that have these keys. Stores their length, or 0. */
boolean lxpMonoRightEqlMatch(const void* text, size_t length, const lxmonokey* keys, size_t count,
                             ub4* match_length, ub4 flags, const lxhnd* handle, lxcollid collation,
                             lxglo* glo);

/* Turns a multilingual sort key back into collation values and a final 0, and returns their number
 * with it: at most `key_length` + 1. `room` is not read. */
size_t lxpCnvColKey(ub4* values, size_t room, const void* key, size_t key_length);

/* Whether the text at the cursor begins with whole characters that have these values, at the levels
 * that the flags leave. Stores their length only if so. */
boolean lxpMulRightEqlMatch(lxmcur* text, const ub4* values, size_t count, ub4* match_length,
                            ub4 flags, lxcollid collation, lxglo* glo);

TESSEL_END_DECLS

#endif
