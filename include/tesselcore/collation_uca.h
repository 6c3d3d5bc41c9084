/* The parts of the Unicode Collation Algorithm (UTS #10), for callers that weigh text themselves.
 * Most want collation.h and sort_key.h instead.
 *
 *   lxucastate state = {0};
 *   state.parameters = collation & LX_COLL_PARAMETER_MASK;
 *   state.text = state.input = text;
 *   state.length = state.remaining = length;
 *   state.sort = sort;
 *   state.charset = charset;
 *   state.glo = &glo;
 *   while (!LXUCA_EXHAUSTED(&state)) {
 *     lxucaGetKey(&state);            state.elements[0 ... state.element_count - 1]
 *   }
 *
 * An element has a primary weight in its upper half, then 10 bits of secondary and 6 of tertiary
 * weight. A level is named by the LX_COLL_* strength that ends with it. */
#ifndef TESSELCORE_COLLATION_UCA_H
#define TESSELCORE_COLLATION_UCA_H

#include <tesselcore/collation_match.h>
#include <tesselcore/unicode.h>

/* Modes. */
#define LXUCA_INCREMENTAL 0x1u /* read no further than the marks of each step's characters */
#define LXUCA_TRIM_END 0x4u    /* of lxucaFindTrimPosition */

/* The walk over one text. It owns nothing, but points into itself: do not copy it. To open it, set
 * `parameters`, `mode`, the four fields of the text, `sort`, `charset` and `glo`; `current` to
 * `lookahead` or null; and `after_variable` and the counts to 0. A text that starts inside a
 * double-byte run is given from its shift-out byte. */
typedef struct lxucastate {
  ub4 parameters;
  ub4 mode;
  /* These three are taken from the sort. */
  ub2 common_secondary;
  ub1 lowest_variable;
  ub1 decomposition;

  /* In bytes; without `charset` the text is UTF-16, and they count units. */
  const void* text;
  const void* input;
  size_t length;
  size_t remaining;

  lxuchar staging[500]; /* converted, and about to be decomposed */
  const lxuchar* held;  /* not read: what is not decomposed is left in the input */
  ub2 held_count;       /* so this stays 0 */

  lxuchar lookahead[2011]; /* decomposed */
  lxuchar* current;
  ub2 wanted;         /* 1 after every call: a step reads on by itself */
  ub2 available;      /* units from `current` on */
  ub4 after_variable; /* whether the last element with a primary weight was variable */
  ub4 mapping_value;  /* not read */

  /* The step's elements that are left, and as many quaternary weights or none. */
  ub4 element_room[21];
  const ub4* elements;
  ub2 element_count;
  ub2 quaternary_room[27];
  ub2 quaternary_count;
  const ub2* quaternaries;

  /* The first is `input` while that lies inside a double-byte run. */
  const void* saved_inputs[4];

  const lxsortobj* sort;
  const void* mapping; /* not read: the sort's table of units */
  const lxdcs* charset;
  const lxuctx* context; /* not read */
  lxglo* glo;
} lxucastate;

#define LXUCA_EXHAUSTED(state) ((state)->remaining == 0 && (state)->available == 0)

/* The last secondary weights of a text, zeros included. Empty when the two indexes are equal. */
enum { LXUCA_RING_WEIGHTS = 1000 };
typedef struct lxucaring {
  ub4 gathered; /* by the last fill, the lost ones included */
  ub2 head;     /* before the oldest */
  ub2 tail;     /* the newest */
  ub2 weights[LXUCA_RING_WEIGHTS + 1];
} lxucaring;

/* A key in the making: a section for each level, which begins with its separator. */
typedef struct lxucasection {
  ub1* start;
  ub1* next;
} lxucasection;
typedef struct lxucakbuf {
  lxucasection levels[4];
  ub1* end;
} lxucakbuf;

TESSEL_BEGIN_DECLS

/* Compares under the UCA sort of `collation`, level by level: -1, 0, or 2; 1 instead when the first
 * text only goes on where the second ends. With LXUCA_INCREMENTAL in `flags` it asks whether the
 * second text matches the start of the first, at all levels at once: 0 for all of it, 1 for its
 * first `*consumed1` bytes. Those end with all the marks of a letter; only lxpLinMatch tells where
 * a match ends among marks that compose with nothing, such as Thai vowels. Takes
 * LX_COMPARE_IGNORE_CASE, LX_MATCH_* and LX_TEXT_NUL_ENDED. */
sb4 lxoCmpStrUCA(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags,
                 size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo);

/* Elements */

/* Takes a step: one character, or one contraction, of the decomposed text. */
void lxucaGetKey(lxucastate* state);

/* Adds up to 500 units of the input to the look-ahead, ending before a starter. */
void lxucaConvertAndDecompose(lxucastate* state);

/* The two elements of the character that `units` begins with, if no table has it; and the least
 * primary weight that such a code point can get. */
void lxucaCalcImplicitKey(ub4 elements[2], const lxuchar* units, size_t available,
                          ub2 common_secondary);
ub2 lxucaGetImplicitWeightBase(ub4 code_point);

/* The last starter of a text; its end if there is none after the first character. */
const lxuchar* lxucaFindLastNonCombiningChar(const lxuctx* context, const lxuchar* text,
                                             size_t length);

/* Whether the character before `current` composes with what follows it. */
boolean lxucaIsComposible(lxucastate* state);

/* Levels */

/* Compares what is left of two steps at one level and drops what agrees: 2, -1, or 0 when one is
 * used up. With `first_only` it looks at one pair and drops nothing. */
sb4 lxucaCmpKey(lxucastate* state1, lxucastate* state2, ub4 level, boolean first_only);

/* Whether the step's first element has no weight at the first `levels` levels; and drop those. */
boolean lxucaIsIgnorable(const lxucastate* state, ub4 levels);
void lxucaSkipIgnorables(lxucastate* state, ub4 level, ub4 levels);

/* Walks on to the next weight of a level, and returns whether there is one. */
boolean lxucaCheckOneLevel(lxucastate* state, ub4 level);

/* Empties the ring and fills it from whole steps, until at least `minimum` weights have passed. */
void lxucaFillWeightBuffer(lxucastate* state, lxucaring* ring, ub4 minimum);

/* Walks back to a weight that is not 0, and returns whether there is one. Weights that the ring has
 * lost are read again from the text; an empty ring is first filled as far as `minimum`. */
boolean lxucaCheckWeightBackwardly(lxucastate* state, lxucaring* ring, ub4 minimum);

/* Stores the text without the characters at its start, and with LXUCA_TRIM_END those at its end,
 * that have no weight at the collation's strength. Returns `*end`; null if it is the text's. */
const ub1* lxucaFindTrimPosition(const ub1** start, const ub1** end, const void* text,
                                 size_t length, ub4 mode, const lxhnd* handle, lxcollid collation,
                                 lxglo* glo);

/* Keys */

/* Divides the output among the levels. 0, with LX_STATUS_OUTPUT_TOO_SMALL, if the separators do not
 * fit. */
boolean lxucaInitKeyBufferPosition(lxucakbuf* key, void* out, size_t size, ub4 parameters,
                                   lxglo* glo);

/* Add a step with its quaternary weights, and one element. A full section borrows room from the
 * others. 0, or LX_STATUS_OUTPUT_TOO_SMALL. */
ub4 lxucaPushKeyToBuffer(lxucakbuf* key, const lxucastate* state);
ub4 lxucaPushWeightToBuffer(lxucakbuf* key, ub4 element, ub4 parameters);

/* Reverses the weights of the secondary section. */
void lxucaReversSecondary(ub1* start, ub1* next);

/* Joins the sections; `end` is then the end of the key. */
void lxucaCompactKeyBuffer(lxucakbuf* key, ub4 parameters);

TESSEL_END_DECLS

#endif
