/* Bit vectors. Bit k of a byte vector is bit k % 8 of byte k / 8, and of a word vector bit k % 64
 * of word k / 64, counted from the least significant. Counts and positions are in bits. Operations
 * that say "whole" also work on the padding bits of the last byte or word. */
#ifndef TESSELCORE_BIT_VECTOR_H
#define TESSELCORE_BIT_VECTOR_H

#include <tesselcore/types.h>

#define LBIV_NOT_FOUND 0xFFFFFFFFu

#define LBIV_CONTEXT_LIVE 0x5649424Cu /* "LBIV" in memory */
#define LBIV_CONTEXT_ENDED 0x0BADF00Du

/* What lbiv_popcount() knows of the machine. */
typedef struct lbivctx {
  ub1 accelerated; /* never, on this system */
  ub4 tag;
} lbivctx;
TESSEL_STATIC_ASSERT(sizeof(lbivctx) == 8);

/* Walks the set or the clear bits of a word vector. To go up, start with
 *   {words, last_word, words, words[0], 0, count}
 * and to go down with
 *   {NULL, last_word, words, 0, 0, count} */
typedef struct SlbiwvCursor {
  const ub8* current;
  const ub8* bound; /* upward, the last word; downward, a word to begin at, or NULL to go on */
  const ub8* first;
  ub8 working; /* the current word, with the bits already reported turned over */
  ub8 index;   /* the bit where the next scan begins; downward, 0 means 63 */
  ub8 limit;   /* a bit at or above this position ends the walk */
} SlbiwvCursor;

typedef ub8 (*SlbiwvCounter)(const ub8* words, ub8 count, ub8 cap);

TESSEL_BEGIN_DECLS

/* Copies `count` bits from position `offset` to the start of `target`, whose later bits stay. */
void lbivncpy(ub1* target, const ub1* source, sb4 offset, sb4 count);

/* Sets bit k when byte k has a bit of `mask`, and clears it otherwise. Later bits stay. */
void lbivpk(ub1* bits, const ub1* bytes, sb4 count, sb4 mask);

/* Sets the bits of `mask` in byte k when bit k is set, and clears them otherwise. */
void lbivupk(ub1* bytes, const ub1* bits, sb4 count, ub1 mask);

/* Combine whole bytes; `target` may be an operand. "andnot" is NOT (a AND b). */
void lbivor(ub1* target, const ub1* a, const ub1* b, ub4 count);
void lbivxor(ub1* target, const ub1* a, const ub1* b, ub4 count);
void lbivand(ub1* target, const ub1* a, const ub1* b, ub4 count);
void lbivandnot(ub1* target, const ub1* a, const ub1* b, ub4 count);
void lbivnot(ub1* target, const ub1* a, ub4 count);

/* The first set, or clear, bit from `start` and before `end`; or LBIV_NOT_FOUND. */
ub4 lbivffs(const ub1* bits, ub4 start, ub4 end);
ub4 lbivffc(const ub1* bits, ub4 start, ub4 end);

/* A context lives in the caller's memory, of lbivctx_getsize() bytes; NULL when that is smaller. */
size_t lbivctx_getsize(void);
lbivctx* lbivctx_init(void* buffer, size_t size);
void lbivctx_term(lbivctx* context);

/* Counts the set bits from `start` up to `end`, the last byte whole. A `cap` above 0 bounds the
 * result. */
ub4 lbiv_popcount(const lbivctx* context, const ub1* bits, ub4 start, ub4 end, ub4 cap);

/* The system's part. There is no accelerated counter: slbiv_osd_init() returns 0, and the others
 * count in the portable way. */
int slbiv_osd_init(lbivctx* context);
ub4 slbiv_popcount(const lbivctx* context, const ub1* bits, ub4 start, ub4 end, ub4 cap);
ub4 slbiv_popcount_ub4(ub4 word);
ub4 slbiv_popcount_ub8(ub8 word);

/* Combine whole words, as the byte forms do. */
void slbiwvor(ub8* target, const ub8* a, const ub8* b, ub8 count);
void slbiwvxor(ub8* target, const ub8* a, const ub8* b, ub8 count);
void slbiwvand(ub8* target, const ub8* a, const ub8* b, ub8 count);
void slbiwvandnot(ub8* target, const ub8* a, const ub8* b, ub8 count);
void slbiwvnot(ub8* target, const ub8* a, sb8 count);

/* Counts the set bits of whole words: of all that `count` bits take. A `cap` above 0 bounds the
 * result. */
ub8 slbiwvpopc(const ub8* words, ub8 count, ub8 cap);

/* Its dispatch cell, the cell's first value, and the one variant. */
extern SlbiwvCounter slbipopcntdydi__larch_dydif;
ub8 slbipopcntdydi__larch_dydiini(const ub8* words, ub8 count, ub8 cap);
ub8 slbipopcntdydi_gen(const ub8* words, ub8 count, ub8 cap);

/* Copy the whole bytes of `count` bits from one form to the other, which may be the same memory. */
void slbiwvec2vec(const ub8* words, ub8 count, ub1* bytes);
void slbivec2wvec(const ub1* bytes, ub4 count, ub8* words);

/* The position of the next set bit upward, clear bit upward, set bit downward; or -1. */
sb8 slbiwvffs(SlbiwvCursor* cursor);
sb8 slbiwvffc(SlbiwvCursor* cursor);
sb8 slbiwvfls(SlbiwvCursor* cursor);

TESSEL_END_DECLS

#endif
