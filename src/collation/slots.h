// Engines pass a collation's id with every pair of texts, and searching the directory of the
// language data for it would take as long as most comparisons do.
#pragma once

#include <tesselcore/locale_names.h>

#include <atomic>

#include "locale/collation_id.h"
#include "locale/objects.h"

namespace tessel::collation {

// The slot last found for an id. It is only a guess, checked against the area's own directory, so
// all threads and all sets of language data can share it.
template <ub4 kType>
std::atomic<ub2>& guess_for(ub2 id) {
  static constinit std::atomic<ub2> guesses[256] = {};
  return guesses[id % std::size(guesses)];
}

// The slot of the sort or the named object with an id, if the guess is right and the object is
// loaded; else 0.
template <ub4 kType>
[[gnu::always_inline]] inline ub2 known_slot(ub2 id, const lxglo& glo) {
  const ub2 slot = guess_for<kType>(id).load(std::memory_order_relaxed);
  const bool known = locale::loaded_object(slot, kType, glo) != nullptr &&
                     locale::boot_of(locale::object_list(glo)).entry(slot).id() == id;
  return known ? slot : 0;
}

// The same, loaded or not; 0 if there is none.
template <ub4 kType>
ub2 slot_of(ub2 id, const lxglo& glo) {
  if (const ub2 slot = known_slot<kType>(id, glo)) return slot;
  const ub2 slot = lxpe2i(id, locale::object_list(glo), kType, nullptr, 0);
  if (slot != 0) guess_for<kType>(id).store(slot, std::memory_order_relaxed);
  return slot;
}

// The value of a stored id that needs no search and no loading; else LX_COLL_UNUSABLE.
[[gnu::always_inline]] inline lxcollid known_collation(lxcollid id, const lxglo& glo) {
  const auto sort_id = static_cast<ub2>(id & LX_COLL_SORT_MASK);
  const lxcollid parameters = id - sort_id;
  if (sort_id == LX_COLL_BINARY) return parameters;
  if (sort_id >= LX_COLL_USING_NLS_SORT_VAR1_CS) return LX_COLL_UNUSABLE;
  const ub2 slot = known_slot<LX_OBJECT_SORT>(sort_id, glo);
  return slot != 0 ? parameters | slot : lxcollid{LX_COLL_UNUSABLE};
}

}  // namespace tessel::collation
