/* Sort keys: byte strings that order, as unsigned bytes and the shorter first, as their texts do.
 *
 *   size_t length = lxsStrCol(key, sizeof key, "côte", 5, LX_KEY_FULL, handle, &glo);
 *
 * Keys may be stored. Their forms, by the kind of sort:
 *
 *   binary        the text, folded at the lower levels; 00
 *   monolingual   major weights; 00; minor weights; 00
 *   multilingual  primaries (2 bytes each); 00 00; secondaries; 00; tertiaries
 *   UCA           primaries; 00 00; secondaries (2 bytes each); 00 00; tertiaries; 00; quaternaries
 *
 * A binary key of UTF-16 has the high byte of each unit first, and one of a shift-sensitive set as
 * few shift bytes as can be. The last two end after the last level that counts. All of the output
 * is used as working room, unless its size is LX_UNBOUNDED, and a key may need more of it than its
 * length. Only a binary key does without its 00 where that does not fit.
 *
 * collation.h lists the cases in which keys and comparisons part. */
#ifndef TESSELCORE_SORT_KEY_H
#define TESSELCORE_SORT_KEY_H

#include <tesselcore/collation_value.h>

/* Levels, of which only the low 8 bits are read. Any other value is a full key. The collation's
 * strength may lower the level; under a UCA sort only the strength gives a primary key. */
enum { LX_KEY_FULL = 0, LX_KEY_PRIMARY = 1, LX_KEY_SECONDARY = 2 };

TESSEL_BEGIN_DECLS

/* Write the key of a text and return its length: under the handle's collation, under an id (0 if it
 * is unusable), and under a resolved value. If it does not all fit, the status is
 * LX_STATUS_OUTPUT_TOO_SMALL and the key is a well-formed shorter one, which need not order among
 * others as its text does. The bytes read (lxlocbrd) are then those that a binary or monolingual
 * key covers; under the other sorts they may include characters whose weights did not fit, up to
 * the whole text. A sort in code may write nothing instead. More room does not help a text that
 * holds a NUL, at which a monolingual key ends. With any other status the key must not be kept:
 * language data or memory was missing, or a sort in code cannot express the text. */
size_t lxsStrCol(void* out, size_t size, const void* text, size_t length, ub4 level,
                 const lxhnd* handle, lxglo* glo);
size_t lxsStrCol2(void* out, size_t size, const void* text, size_t length, ub4 level,
                  const lxhnd* handle, lxcollid id, lxglo* glo);
size_t lxpsStrCol(void* out, size_t size, const void* text, size_t length, ub4 level,
                  const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Write the open upper bound of the keys of all texts that begin as that of `key` does, and return
 * its length, which is at most the key's. `key` is one of the functions above, whole or cut.
 *
 * 0 is no bound: the scan must then go on to the end. It is returned for an empty key; with
 * LX_STATUS_OUTPUT_TOO_SMALL when the output is shorter than the key, or when the key has no
 * primary weight or only the greatest; and with LX_STATUS_UNKNOWN_COLLATION. */
size_t lxsNextCol(void* out, size_t size, const void* key, size_t key_length, const lxhnd* handle,
                  lxglo* glo);
size_t lxsNextCol2(void* out, size_t size, const void* key, size_t key_length, const lxhnd* handle,
                   lxcollid id, lxglo* glo);

/* A guess at the key bytes of a character: 4 under a multilingual sort, else 2. It is no bound.
 * A UCA key takes up to 7 bytes for each collation element, and 5 more. A plain letter is one
 * element, an accent another, and no character more than 18: 126 * characters + 5 is a bound. */
ub4 LXUCOLKEYSZ(const lxhnd* handle, lxglo* glo);

TESSEL_END_DECLS

#endif
