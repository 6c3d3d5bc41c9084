/* Comparing texts under a collation.
 *
 *   lxsCmpStr("Help", 4, "HELP", 4, LX_COMPARE_IGNORE_CASE, handle, &glo);       0
 *
 * A result is negative, 0 or positive as the first text orders before, with or after the second;
 * only its sign is an order. Texts are in the handle's character set and lengths are in bytes. With
 * LX_TEXT_NUL_ENDED each text also ends at its first NUL, and only then may a length be
 * LX_UNBOUNDED.
 *
 * The plain forms compare under the handle's collation, the ...2 forms under a stored or pseudo
 * collation id, and the lxp... forms under a collation value that is already resolved (its sort is
 * a slot). Nothing is allocated, except by the sorts in code for long texts.
 *
 * Ignoring case or accents, and some sorts, need language data that is loaded on first use. Without
 * it there is still an order, but the status is not LX_STATUS_OK.
 *
 * The rest of the family:
 *
 *   sort_key.h                keys that order as their texts do
 *   collation_match.h         finding a pattern under a collation
 *   collation_names.h         collation ids and their names
 *   collation_value.h         the bits of a collation
 *   collation_wide.h          comparison and keys of UTF-16 and wide characters
 *   collation_uca.h           the parts of the UCA sorts, for callers that weigh text themselves
 *   collation_multilingual.h  the same for the multilingual sorts
 *   collation_coded.h         the sorts that are implemented in code
 *
 * Punctuation and blanks count little to a language: under MULTILINGUAL and the UCA sorts they only
 * break ties, and their _CI and _AI forms leave even that out, so there "-5" equals "5" and
 * "x@y.de" equals "xyde". For a unique index take a UCA name with _VN, or BINARY_CI. Monolingual
 * sorts, too, look at them last, so "de Witt" stands behind "Dewar".
 *
 * Order is one thing: texts compare as their keys do (sort_key.h), the next key bounds every longer
 * text, a match (collation_match.h) compares equal to its pattern, and the same characters behave
 * alike in every set. Stored keys and the interface force the exceptions below. Read them before
 * you build an index.
 *
 * Comparison and keys:
 * - An empty text comes first, though its key may be that of a text without weights.
 * - Binary order is that of the set's codes. In a multibyte set other than UTF-8 and UTF-16 a
 *   comparison may put the shorter of two characters first, while a key is just the bytes.
 * - A character that the end of its text cuts has no weight. Only binary order that folds nothing
 *   counts its bytes, in UTF-8 and UTF-16, and that not with LX_TEXT_NUL_ENDED.
 * - A monolingual sort is binary, without its strength, in a multibyte set that is not Unicode.
 * - In a set that escape sequences switch, the others weigh every byte as ASCII, also those of
 *   double-byte characters; only the Thai, the Japanese and the Canadian sort in code know its
 *   characters.
 * - A monolingual key ends at a NUL, with LX_STATUS_OUTPUT_TOO_SMALL; a comparison goes on.
 * - A monolingual sort ignores case as Unicode folds it: under TURKISH_CI "İSTANBUL" is not
 *   "istanbul". TURKISH_AI has the Turkish letters.
 * - Binary and monolingual sorts fold within the set. A letter whose folded form it lacks (the
 *   Greek letter of "µ", the separate dot of "İ", the Turkish "ı") does not order as in Unicode.
 *   One whose base letter it lacks keeps its case under _AI ("Ї" in IBM866): stored keys have it.
 * - Under MULTILINGUAL_FRENCH a key gives an accent that follows no letter to the first letter.
 * - Under a multilingual sort the comparisons of collation_wide.h let punctuation break ties at
 *   every strength; keys do so only at the full one. They take a sort in code for binary, and
 *   lxwCmpStr drops the strength of a binary or monolingual one.
 * - lxCmpStr knows no expansions and contractions under a monolingual sort that heeds case.
 * - The keys of the sorts in code (collation_coded.h) ignore the strength. Their comparisons heed
 *   _CI (CODE_POINT not for supplementary letters), and not _AI.
 * - A sort in code gives no weight of its own to what its set lacks, nor the Japanese one to kanji.
 *   Where the Thai and the Japanese keys tie, a comparison puts the text of fewer bytes first.
 * - Under CODE_POINT the key of U+FFFF is also the start of those of supplementary characters.
 *
 * The next key:
 * - It bounds no text whose further characters join the last ones: "ch" where that is one letter,
 *   "n" and a tilde where "ñ" is, a Thai leading vowel and its consonant, jamo and their syllable,
 *   combining marks that canonical order puts before the last one.
 * - A text without a primary weight has none ("-"; Korean under GERMAN), and lxsNextCol says so.
 *
 * Matching, LIKE and the SQL functions:
 * - A match does not end inside a contraction ("c" does not begin "chico" where "ch" is a letter),
 *   after a Thai leading vowel, before an accent that counts, or inside a syllable of jamo; an
 *   accent that does not count is taken with its letter. A UCA sort does let it end before a mark
 *   that composes with nothing, and only it and MULTILINGUAL_KOREAN know jamo.
 * - Under a sort in code, and a monolingual sort in a multibyte set that is not Unicode, a match is
 *   binary and keeps its strength: INSTR finds "ß" for "ss" under a monolingual _AI or _CI, though
 *   the comparison, without the strength, does not take them for equal.
 * - BINARY_CI matches by Unicode's case folding, but compares in lower case, as its stored keys
 *   are: "Straße" is LIKE "STRASSE" and "ς" LIKE "Σ", but they are not equal; "İ" equals "i".
 * - A match leaves out a character that the end of its text cuts.
 * - A multilingual key does not tell where punctuation and accents stand among characters that the
 *   sort does not map, such as ideographs, nor among each other. A match does.
 * - UTF8 and UTFE do not fold the case of supplementary letters, in comparisons either; nor do the
 *   comparisons and keys of collation_wide.h under a monolingual sort.
 * - Under a UCA sort an accent on an ignorable character has no weight, but it counts once a match
 *   has begun or ended between the two: a blank is not LIKE a blank with an accent.
 * - A pattern of ignorable characters matches ignorable characters, never the empty text.
 * - INSTR and REPLACE leave out the ignorable ends of what they seek (see lxpLinTrimPunc). */
#ifndef TESSELCORE_COLLATION_H
#define TESSELCORE_COLLATION_H

#include <tesselcore/collation_value.h>
#include <tesselcore/locale_handle.h>
#include <tesselcore/text_cursor.h>

/* The flags of a comparison, beside LX_TEXT_NUL_ENDED. */
#define LX_COMPARE_BINARY 0x1u     /* whatever the collation is */
#define LX_COMPARE_LINGUISTIC 0x2u /* lxCmpStr and lxpCmpStr compare bytes unless it is set */
#define LX_COMPARE_IGNORE_CASE 0x10u
/* And case. Comparisons of bytes under a UCA sort or a sort in code do not read it. */
#define LX_COMPARE_IGNORE_ACCENTS 0x200u

/* What the ...2 forms return for an id that cannot be used. Test for it before the sign. */
#define LX_COMPARE_UNUSABLE 0x7FFFFFFF

TESSEL_BEGIN_DECLS

/* Compare two texts. An empty first text gives -1 against any other, an empty second one 2. They
 * clear the status, but for an id that cannot be used. */
sb4 lxsCmpStr(const void* text1, size_t length1, const void* text2, size_t length2, ub4 flags,
              const lxhnd* handle, lxglo* glo);
sb4 lxsCmpStr2(const void* text1, size_t length1, const void* text2, size_t length2, ub4 flags,
               const lxhnd* handle, lxcollid id, lxglo* glo);
sb4 lxpsCmpStr(const void* text1, size_t length1, const void* text2, size_t length2, ub4 flags,
               const lxhnd* handle, lxcollid collation, lxglo* glo);

/* The same for the texts at two cursors of one handle, which stay put; lxoCmpNStr takes the second
 * as a plain text. */
sb4 lxoCmpStr(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
              lxglo* glo);
sb4 lxoCmpStr2(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
               lxcollid id, lxglo* glo);
sb4 lxpoCmpStr(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
               lxcollid collation, lxglo* glo);
sb4 lxoCmpNStr(lxmcur* cursor, size_t cursor_length, const void* text, size_t length, ub4 flags,
               lxglo* glo);
sb4 lxoCmpNStr2(lxmcur* cursor, size_t cursor_length, const void* text, size_t length, ub4 flags,
                lxcollid id, lxglo* glo);

/* The same for texts of a single-byte set that end at their length or their first zero byte,
 * whichever comes first. Both texts come before both lengths. Here a monolingual sort that heeds
 * case weighs each byte by itself, without its expansions and contractions. */
sb4 lxCmpStr(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
             const lxhnd* handle, lxglo* glo);
sb4 lxCmpStr2(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
              const lxhnd* handle, lxcollid id, lxglo* glo);
sb4 lxpCmpStr(const void* text1, const void* text2, size_t length1, size_t length2, ub4 flags,
              const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Compares in binary order, character by character; unless the set's byte order is its character
 * order, a shorter character comes first. When a text ends before a difference is found, the bytes
 * consumed of each are stored and the result is -1 (the first ended), 0, or 1 (all of the second
 * has matched whole characters at the start of the first). With LX_COMPARE_IGNORE_ACCENTS the
 * characters are those of the folded texts. A plain comparison of bytes stores no counts. */
sb4 lxoBinCmpMutl(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
                  size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo);

/* Compares under the monolingual sort of `collation`: by the major weights, then by the minor ones,
 * among which a character without a weight counts with its code. The two IGNORE flags fold the
 * characters first. When all of the second text has matched the start of the first, the result is 1
 * and `*consumed1` the bytes that it matched. A difference of major weights may give 1 too, but
 * then `*consumed2` is not written. `level` is not read. */
sb4 lxoMonoCmp(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
               size_t level, size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo);

TESSEL_END_DECLS

#endif
