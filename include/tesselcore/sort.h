/* Sorting and searching arrays of `count` elements of `size` bytes each. A comparison returns a
 * value below, at or above 0 as its first element goes before, with or after its second. The sorts
 * are ascending, in place and not stable; they allocate nothing and take O(n log n) comparisons. */
#ifndef TESSELCORE_SORT_H
#define TESSELCORE_SORT_H

#include <tesselcore/types.h>

typedef int (*LsrCompare)(const void* a, const void* b);
typedef int (*LsrCompareInContext)(void* context, const void* a, const void* b);

/* An entry of a table of names. */
typedef struct LctbEntry {
  const char* name;
  ub4 value;
} LctbEntry;

TESSEL_BEGIN_DECLS

/* Heap sort. */
void lsrsrt(void* base, size_t count, size_t size, LsrCompare compare);
void lsrsrx(void* base, size_t count, size_t size, LsrCompareInContext compare, void* context);

/* Introspective sort, which is usually the faster. */
void lsrisrt(void* base, size_t count, size_t size, LsrCompare compare);

/* Some element of a sorted array that equals `key`, or NULL. The key is compared as `a`. */
void* lsrbsx(const void* key, const void* base, size_t count, size_t size,
             LsrCompareInContext compare, void* context);

/* The name of the first entry with a value, or NULL. */
const char* lctbnam(const LctbEntry* table, ub4 count, ub4 value);

/* The value of a name, or 0. The table is sorted by strcmp() or, to ignore case, by lstclo(). */
ub4 lctbval(const LctbEntry* table, ub4 count, const char* name, boolean ignore_case);

TESSEL_END_DECLS

#endif
