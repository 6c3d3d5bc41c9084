/* Hash tables from a key to one pointer, in three families: LhtStr* for zero-terminated strings,
 * LhtInt* for 32-bit integers, and LhtArb* for words that only the caller's functions understand.
 *
 *   LhtInt* table = LhtIntCreate(NULL, NULL, 0, NULL, NULL, NULL, NULL, NULL);
 *   LhtIntInsert(table, 7, record);
 *   if (LhtIntSearch(table, 7, &value) == LHT_OK) ...
 *   LhtIntDestroy(table, NULL, NULL);
 *
 * A table keeps keys and values as they are given and never copies what they point at. Threads may
 * share it. The caller's functions run with its mutex held and must not call back into it, or
 * leave by a jump.
 *
 * The operations return LHT_OK or a failure below, whose negation is the number of the message
 * that is recorded, under the facility LHT, while the `active` flag of lpminit()'s handle is 1.
 * LHT_NOT_FOUND is one of them: on an active handle every miss leaves a record, until it is
 * dropped.
 *
 * Destroy every table before the runtime ends. */
#ifndef TESSELCORE_HASH_TABLE_H
#define TESSELCORE_HASH_TABLE_H

#include <tesselcore/heap.h>

TESSEL_BEGIN_DECLS

enum {
  LHT_OK = 1,
  LHT_INTERNAL = -3,
  LHT_BAD_ARGUMENT = -6,
  LHT_CALLBACK_FAILED = -9,
  LHT_DUPLICATE = -12,
  LHT_NO_MORE = -15,
  LHT_ITERATING = -18,
  LHT_OUT_OF_MEMORY = -24,
  LHT_NOT_FOUND = -27,
  LHT_NO_MUTEX = -30
};

/* The numbers of slots; a table uses those from 11 on. It takes the next when it is full, and the
 * one before when less than a quarter is used. A miss or an insertion looks at ever more slots as
 * the last ones fill, in the end at most of them: for a number of entries that stays close below
 * one of these, create the table half as large again. */
extern const ub4 lhtqPrime[26];

typedef struct LhtStr LhtStr;
typedef struct LhtInt LhtInt;
typedef struct LhtArb LhtArb;
typedef struct LhtIter LhtIter;

/* The caller's memory; a negative result of the release is a failure. */
typedef void* (*LhtAllocate)(void* context, ub4 size);
typedef sword (*LhtRelease)(void* context, void* block);

/* A key's first slot: below `slots`. */
typedef ub4 (*LhtStrHash)(void* context, const char* key, ub4 slots);
typedef ub4 (*LhtIntHash)(void* context, ub4 key, ub4 slots);
typedef ub4 (*LhtArbHash)(void* context, void* key, ub4 slots);

/* 0 when the keys are equal. Equal keys must hash alike, so a comparison that holds different
 * strings equal needs a hash function of its own. */
typedef sword (*LhtStrCompare)(void* context, const char* stored, const char* sought);
typedef sword (*LhtArbCompare)(void* context, void* stored, void* sought);

/* Sees each entry of a table that is being destroyed; a negative result stops that. */
typedef sword (*LhtStrVisit)(void* context, char* key, void* value);
typedef sword (*LhtIntVisit)(void* context, ub4 key, void* value);
typedef sword (*LhtArbVisit)(void* context, void* key, void* value);

/* Make a table of at least `size` slots (0: 521; at most 33554467), or return NULL. They start the
 * runtime if it is not running. `hash` and `compare` may be NULL, except for LhtArb. Memory comes
 * from `allocate` and `release` if both are given, else from `heap`, else from the system. */
LhtStr* LhtStrCreate(LhtStrHash hash, void* hash_context, ub4 size, LhtStrCompare compare,
                     void* compare_context, lmmctx* heap_context, lmmhp* heap, LhtAllocate allocate,
                     LhtRelease release, void* memory_context);
LhtInt* LhtIntCreate(LhtIntHash hash, void* hash_context, ub4 size, lmmctx* heap_context,
                     lmmhp* heap, LhtAllocate allocate, LhtRelease release, void* memory_context);
LhtArb* LhtArbCreate(LhtArbHash hash, void* hash_context, ub4 size, LhtArbCompare compare,
                     void* compare_context, lmmctx* heap_context, lmmhp* heap, LhtAllocate allocate,
                     LhtRelease release, void* memory_context);

/* Free a table, after showing each entry to `visit` unless that is NULL. A negative result of
 * `visit` is returned, and the table stays. After a failed release the table cannot be used. */
sword LhtStrDestroy(LhtStr* table, LhtStrVisit visit, void* context);
sword LhtIntDestroy(LhtInt* table, LhtIntVisit visit, void* context);
sword LhtArbDestroy(LhtArb* table, LhtArbVisit visit, void* context);

/* Add an entry, or remove one and store its value unless `value` is NULL. Either may need memory,
 * since a table also shrinks, and so fail with LHT_OUT_OF_MEMORY. A failure leaves the table as it
 * was, unless all that failed was the release of its old slots after a resize. */
sword LhtStrInsert(LhtStr* table, const char* key, void* value);
sword LhtIntInsert(LhtInt* table, ub4 key, void* value);
sword LhtArbInsert(LhtArb* table, void* key, void* value);
sword LhtStrRemove(LhtStr* table, const char* key, void** value);
sword LhtIntRemove(LhtInt* table, ub4 key, void** value);
sword LhtArbRemove(LhtArb* table, void* key, void** value);

/* Store the value of `key`, or return LHT_NOT_FOUND. */
sword LhtStrSearch(LhtStr* table, const char* key, void** value);
sword LhtIntSearch(LhtInt* table, ub4 key, void** value);
sword LhtArbSearch(LhtArb* table, void* key, void** value);

/* Begin an iteration, or return NULL. Until it ends, inserting, removing and destroying fail with
 * LHT_ITERATING. */
LhtIter* LhtStrBeginIter(LhtStr* table);
LhtIter* LhtIntBeginIter(LhtInt* table);
LhtIter* LhtArbBeginIter(LhtArb* table);

/* Store the next entry in the order of the slots, or return LHT_NO_MORE. */
sword LhtStrYield(LhtStr* table, const char** key, void** value, LhtIter* iterator);
sword LhtIntYield(LhtInt* table, ub4* key, void** value, LhtIter* iterator);
sword LhtArbYield(LhtArb* table, void** key, void** value, LhtIter* iterator);

/* End an iteration and free its iterator. */
sword LhtStrEndIter(LhtStr* table, LhtIter* iterator);
sword LhtIntEndIter(LhtInt* table, LhtIter* iterator);
sword LhtArbEndIter(LhtArb* table, LhtIter* iterator);

TESSEL_END_DECLS

#endif
