// Resolving stored and pseudo collation ids against a handle and the loaded data.
#include "collation/slots.h"

namespace tessel::collation {
namespace {

// A bit outside these makes lxpPseudoToNamedCollation refuse the call.
constexpr ub2 kKnownOptions = LX_PSEUDO_COMP_IF_ANSI | LX_PSEUDO_COMP_IF_LINGUISTIC |
                              LX_PSEUDO_VAR1_IS_ALTERNATIVE | LX_PSEUDO_VAR1_IS_OWN;

using locale::with_strength;

// Ignoring accents includes ignoring case, so such a collation is kept; setting the
// case-insensitive strength would make it stricter.
constexpr lxcollid ignoring_case(lxcollid collation) {
  const bool already = (collation & LX_COLL_STRENGTH_MASK) == LX_COLL_ACCENT_INSENSITIVE;
  return already ? collation : with_strength(collation, LX_COLL_CASE_INSENSITIVE);
}

// A collation that is already sensitive keeps its exact strength instead of being reset to the
// full one.
constexpr lxcollid made_sensitive(lxcollid collation, bool is_uca) {
  return locale::is_insensitive(collation) ? locale::at_full_strength(collation, is_uca)
                                           : collation;
}

// Whether USING_NLS_COMP means the handle's own sort. The linguistic option is looked at first and
// decides alone; with neither option the answer is yes.
bool compares_by_own(const lxhnd& handle, ub2 options) {
  if ((options & LX_PSEUDO_COMP_IF_LINGUISTIC) != 0) {
    return (handle.options & LX_OPTION_COMP_LINGUISTIC) != 0;
  }
  return (options & LX_PSEUDO_COMP_IF_ANSI) == 0 || (handle.options & LX_OPTION_COMP_ANSI) != 0;
}

// If both VAR1 options are given, the own collation wins.
lxcollid resolve_var1(lxcollid own, lxcollid alternative, lxcollid id, ub2 options) {
  if ((options & LX_PSEUDO_VAR1_IS_OWN) != 0) {
    if (id == LX_COLL_USING_NLS_SORT_VAR1_CI) return ignoring_case(own);
    if (id == LX_COLL_USING_NLS_SORT_VAR1_AI) return with_strength(own, LX_COLL_ACCENT_INSENSITIVE);
    return id == LX_COLL_USING_NLS_SORT_VAR1_CS ? made_sensitive(own, false) : own;
  }
  if ((options & LX_PSEUDO_VAR1_IS_ALTERNATIVE) != 0) {
    // The strength is added with OR, not replaced, so the alternative must not bring one of its
    // own: callers here pass 0 or LX_COLL_BINARY.
    if (id == LX_COLL_USING_NLS_SORT_VAR1_CI) return alternative | LX_COLL_CASE_INSENSITIVE;
    if (id == LX_COLL_USING_NLS_SORT_VAR1_AI) return alternative | LX_COLL_ACCENT_INSENSITIVE;
  }
  return alternative;
}

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

// `own` and `alternative` are returned in the form in which they came, with a stored id or with a
// slot, so a caller must pass both in the same form. The status is set only on failure.
lxcollid lxpPseudoToNamedCollation(lxcollid own, lxcollid alternative, lxcollid unusable,
                                   const lxhnd* handle, lxcollid id, ub2 options, lxglo* glo) {
  if (!locale::is_pseudo_collation(id) || (options & ~kKnownOptions) != 0) {
    locale::set_status(*glo, LX_STATUS_UNKNOWN_COLLATION);
    return unusable;
  }
  switch (id) {
    case LX_COLL_USING_NLS_COMP: return compares_by_own(*handle, options) ? own : alternative;
    case LX_COLL_USING_NLS_SORT: return own;
    case LX_COLL_USING_NLS_SORT_CI: return ignoring_case(own);
    case LX_COLL_USING_NLS_SORT_AI: return with_strength(own, LX_COLL_ACCENT_INSENSITIVE);
    case LX_COLL_USING_NLS_SORT_CS:
      return made_sensitive(own, locale::has_flag(*handle, LX_HANDLE_UCA_SORT));
    default: return resolve_var1(own, alternative, id, options);
  }
}

// Replaces the sort id by the slot of the loaded sort and keeps the parameters, so the result
// holds only for this set of language data.
lxcollid lxpGetInternalCollationID(const lxhnd* handle, lxcollid id, lxglo* glo) {
  if (locale::is_pseudo_collation(id)) {
    return lxpPseudoToNamedCollation(
        locale::own_collation(*handle), 0, LX_COLL_UNUSABLE, handle, id,
        LX_PSEUDO_COMP_IF_LINGUISTIC | LX_PSEUDO_VAR1_IS_ALTERNATIVE, glo);
  }
  const lxcollid parameters = id & ~LX_COLL_SORT_MASK;
  const auto sort_id = static_cast<ub2>(id & LX_COLL_SORT_MASK);
  // Binary has no slot: its internal id is the parameters alone, and 0 is treated alike.
  if (sort_id == LX_COLL_BINARY || sort_id == 0) return parameters;

  const ub2 slot = slot_of<LX_OBJECT_SORT>(sort_id, *glo);
  if (slot == 0) {
    locale::set_status(*glo, LX_STATUS_UNKNOWN_COLLATION);
    return LX_COLL_UNUSABLE;
  }
  // An entry in the directory is not enough; the sort itself must be available as well.
  return locale::sort_in_slot(slot, *glo) == nullptr ? lxcollid{LX_COLL_UNUSABLE}
                                                     : parameters | slot;
}

// Length decides first, so this is no dictionary order: "b" comes before "aa". Texts of equal
// length differ by their first unequal bytes, taken as unsigned: 0x41 against 0x43 gives -2.
sb4 lxpChrMatch(const void* first, size_t first_length, const void* second, size_t second_length) {
  if (first_length != second_length) return first_length > second_length ? 1 : -1;
  const auto* a = static_cast<const ub1*>(first);
  const auto* b = static_cast<const ub1*>(second);
  for (size_t at = 0; at < first_length; ++at) {
    if (a[at] != b[at]) return a[at] - b[at];
  }
  return 0;
}
