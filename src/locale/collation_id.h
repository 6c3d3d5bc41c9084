// From the collation id that a caller passes to the value that is applied.
#pragma once

#include <tesselcore/collation_value.h>

namespace tessel::locale {

constexpr bool is_pseudo_collation(lxcollid id) {
  return id >= LX_COLL_USING_NLS_SORT_VAR1_CS && id <= LX_COLL_USING_NLS_COMP;
}

constexpr bool is_insensitive(lxcollid collation) {
  const lxcollid strength = collation & LX_COLL_STRENGTH_MASK;
  return strength == LX_COLL_CASE_INSENSITIVE || strength == LX_COLL_ACCENT_INSENSITIVE;
}

constexpr lxcollid with_strength(lxcollid collation, ub4 strength) {
  return (collation & ~LX_COLL_STRENGTH_MASK) | strength;
}

// With `is_uca`, that includes the fourth level where the parameters put something on it.
constexpr lxcollid at_full_strength(lxcollid collation, bool is_uca) {
  const bool four_levels = (collation & LX_COLL_VARIABLE_MASK) == LX_COLL_VARIABLE_SHIFTED ||
                           (collation & LX_COLL_HIRAGANA_QUATERNARY) != 0;
  return with_strength(collation, is_uca && four_levels ? LX_COLL_QUATERNARY : LX_COLL_TERTIARY);
}

// The handle's own sort, with its parameters.
inline lxcollid own_collation(const lxhnd& handle) {
  return (handle.options & ~LX_COLL_SORT_MASK) | handle.sort_slot;
}

// Here USING_NLS_COMP is the handle's own, whatever its comparison. May give LX_COLL_UNUSABLE.
inline lxcollid resolve_collation(const lxhnd& handle, lxcollid id, lxglo& glo) {
  if (id == LX_COLL_USING_NLS_COMP || id == LX_COLL_USING_NLS_SORT) return own_collation(handle);
  return id == LX_COLL_BINARY ? 0 : lxpGetInternalCollationID(&handle, id, &glo);
}

}  // namespace tessel::locale
