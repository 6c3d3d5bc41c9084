/* Collation ids, which may be stored, and their names.
 *
 *   lxcollid id = lxGetCollationID("german_ci", 9, &glo);
 *   lxGetCollationName(id, 0, name, sizeof name, &glo);        "GERMAN_CI"
 *
 * BINARY and the monolingual and multilingual sorts take _CI (case is ignored) or _AI (accents
 * too). A UCA sort takes one of each group; what is not named is as the sort has it:
 *
 *   _S1 _S2 _S3 _S4   levels that count: letters; accents; case; punctuation (not with _VN)
 *                     _AI is _S1, and _CI is _S2
 *   _VS _VN _VB       punctuation and blanks count at the fourth level only; as letters do; never
 *   _BY _BN           accents are weighed from the end, as in French; or not
 *   _NY _NN           text is normalised; or is known to be
 *   _EN               reserved, as are _DN and _MN at the end
 *   _FU _FN           capitals first: always for DANISH, and only there; or not
 *   _HY _HN           Hiragana and Katakana differ at the fourth level; or not
 *
 * An id is a sort's id, LX_COLL_BINARY or a pseudo id, with the LX_COLL_* parameters above it. No
 * id is 0. */
#ifndef TESSELCORE_COLLATION_NAMES_H
#define TESSELCORE_COLLATION_NAMES_H

#include <tesselcore/collation_value.h>
#include <tesselcore/locale_settings.h>

TESSEL_BEGIN_DECLS

/* The id of an ASCII name in any letter case: BINARY or a sort, with "_CI", "_AI" or UCA parameters
 * after it; or a pseudo name such as USING_NLS_SORT. 0 with LX_STATUS_UNKNOWN_COLLATION: test for
 * it, as whatever takes an id to apply it (comparisons, keys, LIKE) takes 0 for binary. */
lxcollid lxGetCollationID(const void* name, size_t length, lxglo* glo);

/* Writes the name and a NUL, and returns its length. A UCA name has the parameters that differ from
 * the sort's defaults, or all of them with `all_parameters` set; either way it leads back to `id`.
 * 0 with LX_STATUS_OUTPUT_TOO_SMALL or LX_STATUS_UNKNOWN_COLLATION. */
size_t lxGetCollationName(lxcollid id, ub4 all_parameters, char* out, size_t size, lxglo* glo);

enum { LX_COLL_TYPE_NONE = 0, LX_COLL_TYPE_PSEUDO = 1, LX_COLL_TYPE_NAMED = 2 };

/* LX_COLL_TYPE_*. An invalid id other than 0 sets LX_STATUS_UNKNOWN_COLLATION. */
ub4 lxGetCollationType(lxcollid id, lxglo* glo);

/* Whether the sort exists and can have the id's parameters. Leaves the status alone. */
boolean lxCollationIDIsValid(lxcollid id, lxglo* glo);

/* The id that a pseudo id stands for under the handle, by the LX_PSEUDO_* options in the low half
 * of `mode`; any other valid id itself. 0 with LX_STATUS_UNKNOWN_COLLATION. */
lxcollid lxGetEffectiveCollation(const lxhnd* handle, lxcollid id, ub4 mode, lxglo* glo);

/* The id of the sort in a set of settings; 0 if it has none, and with LX_STATUS_INVALID_ARGUMENT if
 * the set or its slot is not valid. */
lxcollid lxLxitmToCollationID(const lxitm* settings, lxglo* glo);

TESSEL_END_DECLS

#endif
