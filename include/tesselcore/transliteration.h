/* Transliteration: rewriting text by the longest matching rule of a rule object.
 *
 * No such object is shipped; the records below are the layout of one, in the machine's byte order
 * and aligned to four bytes. The object is trusted, as all loaded language data is. */
#ifndef TESSELCORE_TRANSLITERATION_H
#define TESSELCORE_TRANSLITERATION_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

/* The start of an object. Offsets are in bytes from the end of this header. */
typedef struct lxtrnheader {
  ub4 tree;       /* an lxtrntree */
  ub4 ranges;     /* the first lxtrnrange */
  ub4 ranges_end; /* the end of the last */
} lxtrnheader;

/* Offsets are in bytes from the start of this record. */
typedef struct lxtrntree {
  ub4 node_count;
  ub4 nodes;   /* node_count lxtrnnode, and one more that ends the arrays of the last */
  ub4 keys;    /* ub4 code points */
  ub4 targets; /* ub4 code points */
  ub4 kinds;   /* ub4 LX_TRN_KIND_* */
} lxtrntree;

/* A rule. Its share of each array runs from its own index to that of the next node. Rules are
 * sorted by their first key; those that share it are a group, and are sorted by length. */
typedef struct lxtrnnode {
  ub4 keys;
  ub4 targets;
  ub4 kind;  /* a rule has one kind or none */
  ub4 group; /* the index of the last node of its group; 0 for a lone rule of one character */
} lxtrnnode;

enum {
  LX_TRN_KIND_UNICODE_ONLY = 0,         /* other sets take the targets of the next node */
  LX_TRN_KIND_LEGACY_ONLY = 1,          /* Unicode sets take the targets of the previous node */
  LX_TRN_KIND_AFTER_HALF_WIDTH_KANA = 2 /* repeats that kana first; elsewhere it changes nothing */
};

/* For characters without a rule: the first range that holds one adds its offset to it. */
typedef struct lxtrnrange {
  ub4 first;
  ub4 last;
  ub4 offset; /* modulo 2^32 */
} lxtrnrange;

/* What one piece of a text leaves for the next. All zero at the start. */
typedef struct lxtrnstate {
  ub1 input_shifted;
  ub1 output_shifted;
  ub1 carry[4]; /* the first target of the last rule applied, big-endian */
} lxtrnstate;

/* The two types of transliteration objects. */
enum { LX_TRN_TYPE_LANGUAGE = 60, LX_TRN_TYPE_TERRITORY = 78 };

/* The id that lxhname2id gives for a name of that type; 0 if there is none, and with
 * LX_STATUS_INVALID_ARGUMENT for any other type. */
ub2 lxTrnNameToID(ub4 type, const char* name, lxglo* glo);

/* The mode of the last piece: a rule that needs more input is passed over, and shift-sensitive
 * output is closed if there is room. */
#define LX_TRN_LAST_PIECE 0x1u

/* Why lxTransliteration stopped, left in the area's lxlocwarn; 0 if the input is used up. */
enum {
  LX_TRN_OUTPUT_FULL = 6,
  LX_TRN_NEEDS_MORE_INPUT = 3000, /* a longer rule may still match */
  LX_TRN_CUT_CHARACTER = 4000
};

/* Rewrites a piece of text in the handle's set into at most `size` bytes and returns the bytes
 * written. `*in` and `*length` move past what was consumed. Gives 0 with LX_STATUS_BAD_CHARSET
 * without a handle or an object, and in a set that escape sequences switch. */
size_t lxTransliteration(void* out, size_t size, const ub1** in, sb8* length, const lxhnd* handle,
                         const void* object, lxtrnstate* state, ub4 mode, lxglo* glo);

TESSEL_END_DECLS

#endif
