/* The parts of the multilingual sorts, for callers that weigh text themselves. Most want
 * collation.h and sort_key.h instead.
 *
 * A collation value has a primary weight in its upper half, then a secondary and a tertiary byte.
 * A letter has all three, an accent only a secondary, punctuation only a tertiary. A unit that the
 * sort does not map has two values: LXUC_UNMAPPED, and the unit as a primary. */
#ifndef TESSELCORE_COLLATION_MULTILINGUAL_H
#define TESSELCORE_COLLATION_MULTILINGUAL_H

#include <tesselcore/collation_match.h>

#define LXUC_UNMAPPED 0xFFFF0000u

/* The room for the values of one element, with their final 0. */
enum { LXUC_MOST_VALUES = 64 };

/* What a unit begins. */
enum {
  LXUC_CLASS_RESERVED = 0, /* these two: nothing */
  LXUC_CLASS_EMPTY = 1,
  LXUC_CLASS_VALUES = 4,
  LXUC_CLASS_CONTRACTION = 6,
  LXUC_CLASS_CONTEXT = 8,  /* its value depends on the letter before it */
  LXUC_CLASS_PREVOWEL = 9, /* of Thai or Lao: weighed after its consonant */
  LXUC_CLASS_SUPPLEMENTARY = 10,
  LXUC_CLASS_JAMO = 11
};

/* What lxucGetKeys keeps for one text. It starts as zeros. */
typedef struct lxuclookahead {
  size_t kept;    /* units in the window while more are wanted: append after them */
  size_t units;   /* in the window; the caller adds what it appends */
  size_t wanted;  /* units to append before the next call */
  size_t values;  /* that the last call wrote */
  ub1 record[46]; /* the last letter and its accents, as big-endian units */
  size_t record_bytes;
  size_t exhausted; /* set by the caller when the text has no more units */
} lxuclookahead;

/* A key in the making: three sections of the output, each with the place of its next byte. */
typedef struct lxuckeybuf {
  ub1* primary_start;
  ub1* primary;
  ub1* secondary_start;
  ub1* secondary;
  ub1* tertiary_start;
  ub1* tertiary;
} lxuckeybuf;

TESSEL_BEGIN_DECLS

/* Compares under the multilingual sort of `collation`, on 1 or 2 levels or else all, as far as the
 * flags leave them. The result is 1 only when all of the second text has matched the start of the
 * first; `*consumed1` is then the bytes that it matched. Takes the LX_MATCH_* flags. */
sb4 lxoUcCmp(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags, ub1 level,
             size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo);

/* lxpsStrCol under such a sort. A primary key is followed by zeros to the end of the output. */
size_t lxucStCol(void* out, size_t size, const void* text, size_t length, ub4 level,
                 const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Adds a value to a key, moving later sections up as needed. 0, or LX_STATUS_OUTPUT_TOO_SMALL. */
ub4 lxsucPushKeysToBuf(void* out, size_t size, ub4 level, ub4 value, ub4 unused, lxuckeybuf* key,
                       const lxsortobj* sort);

/* Joins the sections and returns the key's length. Where the separators do not fit, the key's last
 * weights give way, with LX_STATUS_OUTPUT_TOO_SMALL. */
size_t lxsucShiftBuf(void* out, size_t size, ub4 level, lxuckeybuf* key, boolean reverse_secondary,
                     lxglo* glo);

/* The class of the first unit. For LXUC_CLASS_VALUES, writes its values and a 0, and their count.
 */
ub4 lxucUC2key(const lxsortobj* sort, const lxuchar* units, ub4* values, size_t* count);

/* Writes the values of the element that the window begins with, and a 0; removes its units; and
 * returns its class. If it takes more units to tell, it only sets `kept` and `wanted`. Jamo are
 * replaced by their syllable, which the next call weighs. */
ub4 lxucGetKeys(const lxsortobj* sort, lxuclookahead* state, lxuchar* window, ub4* values,
                const lxhnd* handle, lxglo* glo);

/* Writes the value of the contraction that the window begins with, a 0, and the units it takes. */
void lxucConKey(const lxsortobj* sort, const lxuclookahead* state, ub4* values,
                const lxuchar* window, size_t* used);

/* Writes the value of a big-endian unit after the two of `record`, and a 0. Returns 0, or 1 if the
 * sort has no contexts for that unit. */
ub4 lxucCsKey(const lxsortobj* sort, const ub1 record[4], const ub1 character[2], ub4* values);

/* Converts at most `characters` at the cursor, which advances, to at most `room` units, and returns
 * those. Flags: LX_TEXT_NUL_ENDED; LX_CASE_BASE_LETTERS or LX_CASE_FOLD; LX_CASE_LOWER, for
 * characters of one byte. */
size_t lxucom2u(lxuchar* out, size_t room, lxmcur* cursor, size_t* consumed, size_t characters,
                ub4 flags, lxcollid collation, lxglo* glo);

/* 1 if the handle's sort is multilingual and composes a letter with its accents. */
ub4 LXUHCDECOMP(const lxhnd* handle, lxglo* glo);

/* Composes the Hangul jamo and syllables of `in`, from `*index` up to `end` or any other character,
 * to `out` from `*count` on. Both advance, and `*last` becomes the index of the last unit read.
 * Returns `*count`. */
size_t lxujmc(lxuchar* out, size_t* count, const lxuchar* in, size_t* last, size_t* index,
              size_t end);

/* Decomposes the syllables there, into at most `room` units in all. 0, or -1 if one did not fit. */
sb4 lxujmd(lxuchar* out, size_t* count, size_t room, const lxuchar* in, size_t* index, size_t end);

TESSEL_END_DECLS

#endif
