/* Rows of the tables in loaded sort objects, named objects and territories. What these return
 * points into the object. */
#ifndef TESSELCORE_LOCALE_TABLES_H
#define TESSELCORE_LOCALE_TABLES_H

#include <tesselcore/locale_area.h>

TESSEL_BEGIN_DECLS

/* Monolingual sorts. Codes are UCS-2. */

typedef struct lxweights {
  ub1 major;
  ub1 minor;
} lxweights;

/* A character that sorts as two. */
typedef struct lxexpansion {
  ub2 code;
  ub2 reserved;
  lxweights first;
  lxweights second;
} lxexpansion;

/* Two characters that sort as one. */
typedef struct lxcontraction {
  ub2 code;
  ub2 next_code;
  lxweights weights;
  ub1 reserved[2];
} lxcontraction;

/* A case or base-letter mapping that the character set's own tables cannot express. */
enum {
  LX_SPECIAL_IN_ANY_CONTEXT = 1,
  LX_SPECIAL_TAKES_CONTEXT = 2 /* the result stands for the following character too */
};
typedef struct lxspecial {
  ub2 code;
  ub2 context; /* the neighbouring code that the row depends on */
  ub2 result[3];
  ub1 kind;          /* LX_SPECIAL_*, or 0 */
  ub1 result_length; /* codes used */
} lxspecial;

TESSEL_STATIC_ASSERT(sizeof(lxexpansion) == 8 && sizeof(lxcontraction) == 8);
TESSEL_STATIC_ASSERT(sizeof(lxspecial) == 12);

/* The row for a code, or null: an expansion; a contraction; a special upper-case, lower-case or
 * base-letter mapping that applies next to `context`. */
const lxexpansion* lxligss(const lxsortobj* sort, ub2 code);
const lxcontraction* lxligcs(const lxsortobj* sort, ub2 code, ub2 next_code);
const lxspecial* lxligsu(const lxsortobj* sort, ub2 code, ub2 context);
const lxspecial* lxligsl(const lxsortobj* sort, ub2 code, ub2 context);
const lxspecial* lxligsbl(const lxsortobj* sort, ub2 code, ub2 context);

/* The base letter of a code, or the code itself. */
ub2 lxligbl(const lxsortobj* sort, ub2 code);

/* The weight of a code in a table of `page_count` pages; 0 if it has none. */
ub1 lxligkey(const void* table, ub2 page_count, ub2 code);

/* The weights of a code: two of each for an expansion, one of each for a contraction with
 * `next_code`, for which alone it returns 1; otherwise only major[0]. */
boolean lxphlc(ub1 major[2], ub1 minor[2], ub2 code, ub2 next_code, const lxsortobj* sort);

/* Named objects, whose tables are numbered from 1. */

/* The element with this key, or null. A text key matches whole; `*value_size` is the table's. */
const void* lxtaGetElementGivenUb2Key(const void* object, ub4 table, ub2 key);
const void* lxtaGetElementGivenTextKey(const void* object, ub4 table, const void* key,
                                       size_t key_length, size_t* value_size);

/* Element `index`, or the nearest there is; null for an empty table. `*next` (may be null) advances
 * by 1, or becomes 0 with the last element. */
const void* lxtaGetElementGivenIndex(const void* object, ub4 table, sb4 index, size_t* element_size,
                                     sb4* next);

/* The name of a territory's time zone number `zone`, from 0. Returns its bytes; 0 and a null name
 * if there is no such zone. */
size_t lxtegcmtz(const void* territory, ub4 zone, const lxuchar** name);

TESSEL_END_DECLS

#endif
