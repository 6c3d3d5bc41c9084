/* Texts of UTF-16 units in the machine's order: copying, measuring, searching, case, normalisation,
 * boundaries and numbers.
 *
 *   lxuchar name[16];
 *   lxuCpCplrStr(context, name, "mcmxciv", 16);
 *   sb4 year;
 *   lxuCnvNumStrToInt(context, &year, name, 16, LXU_NUMBER_ROMAN);       1994
 *
 * Lengths, capacities and counts are in units unless said otherwise. A text ends at its zero unit
 * or at the length given, whichever comes first. No function cuts a text inside a surrogate pair.
 * Where there is no capacity, the caller provides the room. */
#ifndef TESSELCORE_UNICODE_TEXT_H
#define TESSELCORE_UNICODE_TEXT_H

#include <tesselcore/collation_value.h>
#include <tesselcore/unicode.h>

TESSEL_BEGIN_DECLS

/* As a length: up to the zero unit. */
#define LXU_TERMINATED 0xFFFFFFFFu

#define LXU_IGNORE_CASE 0x10u /* compare in lower case */
#define LXU_BACKWARDS 0x400u  /* search from the end */
#define LXU_AT_END 0x800u     /* add, trim or pad at the end */
#define LXU_AT_START 0x1000u  /* ...or at the start, which is also the default */

/* What a text is divided into. */
#define LXU_CODE_POINTS 0x2000u
#define LXU_CHARACTERS 0x4000u /* grapheme clusters: what a reader takes for one character */
#define LXU_COLUMNS 0x8000u
#define LXU_WORDS 0x10000u
#define LXU_SENTENCES 0x20000u
#define LXU_LINE_BREAKS 0x80000u

/* Copying and comparing */

/* The units before the zero unit. The context is not read. */
ub4 lxuStrLen(const lxuctx* context, const lxuchar* text);

/* Copies at most `limit` units, and a zero unit if there is room within them. Returns the units
 * copied without it. The context is not read. */
ub4 lxuCpStr(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 limit);

/* Copies the first code point (mode LXU_CODE_POINTS) or letter with its combining marks,
 * unterminated, and returns its units; 0 if the text begins with none. A surrogate pair is copied
 * alone, and of a syllable of jamo at most three units. An empty text is copied as its zero unit.
 */
ub4 lxuCpChar(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 mode);

/* Widens the bytes of `literal`, its NUL included, to at most `capacity` units and returns their
 * number. The context is not read. */
ub4 lxuCpCplrStr(const lxuctx* context, lxuchar* out, const char* literal, ub4 capacity);

/* Compares at most `limit` units with the bytes of `literal`: -1, 0 or 1. The context is not read.
 */
sb4 lxuCmpCplrStrBin(const lxuctx* context, const lxuchar* text, const char* literal, ub4 limit);

/* Compares at most `limit` units and returns the first difference, or 0. If `flags` is exactly
 * LXU_IGNORE_CASE, code points are compared in lower case; otherwise the context is not read. */
sb4 lxuCmpBinStr(const lxuctx* context, const lxuchar* first, const lxuchar* second, ub4 limit,
                 ub4 flags);

/* Changing a terminated text in place */

/* Removes at most `count` units from the start and returns how many. */
ub4 lxuRmFromStr(const lxuctx* context, lxuchar* text, ub4 count);

/* Adds at most `limit` units of `addition` at the start, or LXU_AT_END, and returns how many. */
ub4 lxuAddToStr(const lxuctx* context, lxuchar* text, const lxuchar* addition, ub4 limit,
                ub4 flags);

/* Removes separators (not tabs) from the start, or LXU_AT_END, and returns the new length. */
ub4 lxuTrimStr(const lxuctx* context, lxuchar* text, ub4 flags);

/* Repeats `pad` at the start, or LXU_AT_END, until the text is `target` units long, or that many
 * LXU_COLUMNS wide, as far as whole characters allow. Returns the new length or width. */
ub4 lxuPadStr(const lxuctx* context, lxuchar* text, const lxuchar* pad, ub4 target, ub4 flags);

/* Measuring and checking. `mode` is LXU_CODE_POINTS, LXU_CHARACTERS or else LXU_COLUMNS. */

/* The units that hold the first `elements` elements; 0 for a null text. A lone high surrogate that
 * would be the last of them is left out, so a walk in single steps has to pass it by itself. */
ub4 lxuCntCodepointGivenElement(const lxuctx* context, const lxuchar* text, ub4 elements, ub4 mode);

/* The elements that the first `length` units hold; 0 for a null text. */
ub4 lxuCntElementGivenCodepoint(const lxuctx* context, const lxuchar* text, ub4 length, ub4 mode);

/* Whether the text is a letter followed by letters, digits, "_", "$" and "#". */
boolean lxuVlmIdentifier(const lxuctx* context, const lxuchar* text, ub4 length);

/* Null for a valid text; else its first lone surrogate, U+FFFE or U+FFFF, or its start if it is
 * empty or begins with a combining mark. */
lxuchar* lxuVldStr(const lxuctx* context, const lxuchar* text, ub4 length);

/* Searching. `flags` may have LXU_IGNORE_CASE and LXU_BACKWARDS; occurrences count from 1 and may
 * overlap. The result is the first unit of what was found, or null. Forwards, a call costs what it
 * passes. Backwards it must first find where the text ends, which may be before its length does: to
 * go far back, ask for the occurrence or boundary by its number. */

lxuchar* lxu4SchChar(const lxuctx* context, const lxuchar* text, ub4 code_point, ub4 occurrence,
                     ub4 flags);
lxuchar* lxuSchPattern(const lxuctx* context, const lxuchar* text, ub4 length,
                       const lxuchar* pattern, ub4 pattern_length, ub4 occurrence, ub4 flags);

/* Finds a character that is one of those of `set`. */
lxuchar* lxuSchSet(const lxuctx* context, const lxuchar* text, ub4 length, const lxuchar* set,
                   ub4 set_length, ub4 flags);

/* The `count`-th boundary from the start, or LXU_BACKWARDS from the end, between LXU_CHARACTERS,
 * LXU_WORDS, LXU_SENTENCES, LXU_LINE_BREAKS or else code points; null if there are fewer. Forwards
 * the end of the text is no boundary, except that a line may break at a zero unit within the
 * length; backwards the start is one. Otherwise both directions find the same boundaries, and so
 * does a search in a text that was cut at one of them.
 *
 * The rules are those of the Unicode standard (UAX #14 and #29) in its edition 15.0: blanks and
 * punctuation are parts of their own between words, a line break comes after the blanks, and a new
 * line begins after each line feed. They differ in this:
 * - No dictionary is used. In Thai, Lao, Khmer and Burmese, which write no blanks between words, a
 *   whole run of letters is one word, and a line breaks only where the run ends, or at U+200B. In
 *   Chinese and Japanese a run of ideographs, of hiragana or of katakana is a word.
 * - The consonants of a conjunct are one character in Devanagari, Bengali, Gujarati, Oriya, Telugu
 *   and Malayalam, as in later editions.
 * - A line does not break within a number with its signs ("($12.50)"), nor, as in later editions,
 *   after the hyphen that begins a word ("-v") or between a point and a digit (".5").
 * - A lone surrogate is a character and a word of its own. */
lxuchar* lxuSchBoundary(const lxuctx* context, const lxuchar* text, ub4 length, ub4 count,
                        ub4 flags);

/* Case. `flags` is an LXU_CASE_* operation. A zero unit within `length` is written and counted; the
 * result is the units written, which can be three for each unit read. */

/* With LXU_CASE_LINGUISTIC or LXU_CASE_FOLD the special cases of the context's sort apply. In title
 * case the first letter of each word is converted and the others are lowered, if
 * LXU_CASE_LINGUISTIC is set; without it every code point is. LXU_CASE_LINGUISTIC alone gives the
 * sort's base letters.
 */
ub4 lxuCnvCase(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length, ub4 flags);

/* lxu4CnvCase of each code point. With LXU_CASE_FOLD it writes only a zero unit. */
ub4 lxuCnvCaseSimple(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length, ub4 flags);

/* Full case folding; lxuCnvCaseSimple if the language data has no folding object. */
ub4 lxuCnvCaseless(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length, ub4 flags);

/* Whether the handle's set is single-byte and `collation` has no special cases, so that case can be
 * converted byte by byte. */
boolean lxUseSimpleCasing(const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Normalisation. Here a zero unit is data, and input and output must not overlap. */

/* Copies the text with its marks in canonical order, each unit taken alone. Returns `length`. */
ub4 lxuCanonicalize(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length);

/* Puts marks into canonical order in place. The text before `start` is in order already. */
void lxcsco(const lxuctx* context, lxuchar* text, ub4 length, ub4 start);

/* Added to an LX_DECOMPOSE_* mode of lxuDecomposition. */
#define LXU_KEEP_HANGUL 0x80u

/* Decomposes from `*position` on, as lxcsDeCompose does, and returns the units written. Returns -1
 * for a position beyond the text, and, having copied what fits, without the database.
 *
 * Marks are put in order within a piece, and a piece ends among them only if they fill the output,
 * or under LX_DECOMPOSE_NONE, which fills it even with half of a surrogate pair. If one code
 * point's decomposition alone exceeds `capacity`, which 20 units rule out, the area's status
 * becomes LX_STATUS_OUTPUT_TOO_SMALL, what fits is written and the rest is lost. Where nothing
 * fits, and for a Hangul syllable, the position then stays. */
sb4 lxuDecomposition(const lxuctx* context, lxuchar* out, ub4 capacity, const lxuchar* in,
                     ub4 length, sb4* position, ub1 mode);

/* Composes a decomposed text and returns the units written, at most `length`. Without the database
 * the text is copied and the result is LXU_COMPOSITION_NO_DATABASE. */
#define LXU_COMPOSITION_NO_DATABASE 0xFFFFFFFFu
ub4 lxuComposition(const lxuctx* context, lxuchar* out, const lxuchar* in, ub4 length);

/* Numbers. Without one of the first three flags, numerals are Unicode's Roman ones. */

#define LXU_NUMBER_DECIMAL 0x1u
#define LXU_NUMBER_HEX 0x2u
#define LXU_NUMBER_ROMAN 0x4u       /* in ASCII letters */
#define LXU_NUMBER_ROMAN_CLOCK 0x8u /* 11 and 12 are written as one character */
#define LXU_NUMBER_GROUPED 0x10u    /* with the territory's group separator */
#define LXU_NUMBER_UPPER_CASE 0x20u /* of hexadecimal digits */

#define LXU_NUMBER_OK 0u
#define LXU_NUMBER_NO_ROOM 0x80000001u
#define LXU_NUMBER_OUT_OF_RANGE 0x80000002u
#define LXU_NUMBER_INVALID 0x80000003u

/* Writes `value`, unterminated, and returns the units or an LXU_NUMBER_* failure. A non-zero
 * `width` is filled with leading zeros. Roman numerals are in lower case, from 1 to 3999. */
ub4 lxuCnvLongToNumStr(const lxuctx* context, lxuchar* out, ub4 capacity, sb8 value, ub4 width,
                       ub4 flags);
ub4 lxuCnvIntToNumStr(const lxuctx* context, lxuchar* out, ub4 capacity, sb4 value, ub4 width,
                      ub4 flags);

/* Reads a signed number in the digits of any script, in Roman numerals or in CJK numerals with
 * their multipliers. Digits may come before a multiplier ("3\u4E07" is 30000), but other numerals
 * do not mix: a superscript after a digit is invalid, and so is a text without any. U+4E07 and
 * U+5104 multiply what comes before them, which alone is 0. A group separator is read only after a
 * decimal digit: not in hexadecimal, nor where a filled width begins with one (",012"). Where it
 * may have been meant as the decimal character ("2,5", "1250,500"), the text is invalid. U+00A0 and
 * U+202F are read as a separator that is a blank, and U+2019 as one that is an apostrophe. Returns
 * an LXU_NUMBER_* status and stores `*value` only on success; the most negative value of each type
 * is out of range. */
ub4 lxuCnvNumStrToLong(const lxuctx* context, sb8* value, const lxuchar* text, ub4 length,
                       ub4 flags);
ub4 lxuCnvNumStrToInt(const lxuctx* context, sb4* value, const lxuchar* text, ub4 length,
                      ub4 flags);

TESSEL_END_DECLS

#endif
