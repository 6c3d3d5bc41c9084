// Making and filling object lists. Reading one is in locale/objects.h.
#pragma once

#include <atomic>

#include "locale/list/kept.h"
#include "locale/objects.h"

namespace tessel::locale {

// The object must be complete: other threads may use it at once.
inline void fill_slot(lxlobl* list, size_t slot, const void* object) {
  __atomic_store_n(&list[slot], const_cast<void*>(object), __ATOMIC_RELEASE);
}

// A list for the boot file that `table` loads. Null if there is no usable one, or, with `error`
// LX_STATUS_OUT_OF_MEMORY, no memory.
lxlobl* make_file_list(lxlfn& table, ub4& error);

// A list of copies of the built-in objects; null if there is no memory.
lxlobl* make_built_in_list(lxlfn& table);

// The table that loads and frees the objects of the area's list. Areas with different tables may
// use the shared list, so that has one of its own.
lxlfn& loader_of(const lxglo& glo);

// A count that changes when a list is made at this address, for those who keep what they have
// learnt from the objects of another. Some addresses share one.
std::atomic<ub4>& changes_at(const lxlobl* list);

// Whether it is the one that slxdfgetobl() gives.
bool is_default_list(const lxlobl* list);

}  // namespace tessel::locale
