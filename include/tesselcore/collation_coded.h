/* The sorts that are implemented in code. Such a sort object has no weights: it names a key maker
 * and a comparer in lxsftb. Their keys are stored formats, and the strength does not reach them. */
#ifndef TESSELCORE_COLLATION_CODED_H
#define TESSELCORE_COLLATION_CODED_H

#include <tesselcore/locale_handle.h>
#include <tesselcore/text_cursor.h>

TESSEL_BEGIN_DECLS

/* Writes a key and returns its length; the bytes read are those of the text as converted. 0 with
 * LX_STATUS_OUTPUT_TOO_SMALL, LX_STATUS_OUT_OF_MEMORY or, when the set that the sort weighs cannot
 * be loaded, LX_STATUS_BAD_CHARSET. */
typedef size_t lxskeymaker(void* out, size_t size, const void* text, size_t length,
                           const lxhnd* handle, lxglo* glo);

/* Orders the texts at two cursors, which stay put. Without the memory for long keys, or without the
 * sort's character set, it orders their bytes and leaves the key maker's status for that. */
typedef sb4 lxscomparer(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2,
                        ub4 ignore_case, ub4 nul_ended, lxglo* glo);

/* Thai, on TIS-620: a leading vowel goes after its consonant, and tone marks only break ties. A key
 * needs 2 * length + 1 bytes. The second pair does the same. */
lxskeymaker lxsmdth;
lxscomparer lxscdth;
lxskeymaker lxsmtth;
lxscomparer lxsctth;

/* Japanese, on EUC-JP: by syllables, then voicing, size, script and prolonged sounds. Kanji have no
 * weight. Status 20 for a cut character and, with no key, for a mark that follows nothing. */
lxskeymaker lxsmdja;
lxscomparer lxscdja;

/* Canadian French, on ISO 8859-1: letters, accents from the end, case, and punctuation by place. */
lxskeymaker lxsmdcf;
lxscomparer lxscdcf;

/* By Unicode code point, in any set. A key needs 2 * length + 1 bytes. */
lxskeymaker lxsmasc;
lxscomparer lxscasc;

/* Entry 0 is empty; then each key maker and its comparer, in the order above. */
typedef union lxsfunction {
  lxskeymaker* key_maker;
  lxscomparer* comparer;
} lxsfunction;
extern const lxsfunction lxsftb[11];
extern const ub4 lxsftb_size;

TESSEL_END_DECLS

#endif
