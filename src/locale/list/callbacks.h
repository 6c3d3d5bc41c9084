// Calling the members of a loader table, any of which may be empty.
#pragma once

#include <tesselcore/locale_loader.h>

namespace tessel::locale {

inline void* allocate(const lxlfn& table, size_t bytes) {
  return table.lxlfnalc == nullptr ? nullptr : table.lxlfnalc(table.lxlfnacx, bytes);
}

// These two return false if the member reported a failure.
inline bool release(const lxlfn& table, void* memory) {
  return table.lxlfnfre == nullptr || table.lxlfnfre(table.lxlfnfcx, memory) != 0;
}

inline bool release_boot(const lxlfn& table, void* boot) {
  return table.lxlfnubb == nullptr || table.lxlfnubb(table.lxlfntcx, boot) != 0;
}

// The loading members get their table as their context. Nothing is written if that is so already,
// for threads share the default table even in run mode 2, without a lock.
inline void point_at_table(void*& context, lxlfn& table) {
  if (context != &table) context = &table;
}

}  // namespace tessel::locale
