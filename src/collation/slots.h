// Engines pass a collation's id with every pair of texts, and searching the directory of the
// language data for it would take as long as most comparisons do.
#pragma once

#include <tesselcore/locale_names.h>

#include <atomic>

#include "locale/collation_id.h"
#include "locale/objects.h"

namespace tessel::collation {

// The slot of the sort or the named object with an id; 0 if there is none. The slot last found for
// an id is tried first. It is only a guess, checked against the area's own directory, so all
// threads and all sets of language data can share it.
template <ub4 kType>
[[gnu::always_inline]] inline ub2 slot_of(ub2 id, const lxglo& glo) {
  static constinit std::atomic<ub2> last_found[256] = {};
  std::atomic<ub2>& guess = last_found[id % std::size(last_found)];
  const locale::BootView boot = locale::boot_of(glo);
  ub2 slot = guess.load(std::memory_order_relaxed);
  if (!locale::is_slot_of_type(boot, slot, kType) || boot.entry(slot).id() != id) [[unlikely]] {
    slot = lxpe2i(id, locale::object_list(glo), kType, nullptr, 0);
    if (slot != 0) guess.store(slot, std::memory_order_relaxed);
  }
  return slot;
}

// Null if it is not loaded yet.
[[gnu::always_inline]] inline const void* loaded_named_object(ub2 id, const lxglo& glo) {
  const ub2 slot = slot_of<LX_OBJECT_NAMED>(id, glo);
  return slot != 0 ? locale::peek_slot(locale::object_list(glo), slot) : nullptr;
}

// As locale::resolve_collation(), without a call for an id that names a loaded sort.
[[gnu::always_inline]] inline lxcollid resolve(const lxhnd& handle, lxcollid id, lxglo& glo) {
  const auto sort_id = static_cast<ub2>(id & LX_COLL_SORT_MASK);
  const lxcollid parameters = id - sort_id;
  if (sort_id == LX_COLL_BINARY) return parameters;
  if (sort_id < LX_COLL_USING_NLS_SORT_VAR1_CS) {
    const ub2 slot = slot_of<LX_OBJECT_SORT>(sort_id, glo);
    if (slot != 0 && locale::peek_slot(locale::object_list(glo), slot) != nullptr) {
      return parameters | slot;
    }
  }
  return locale::resolve_collation(handle, id, glo);
}

}  // namespace tessel::collation
