// Advice to the system about pages of memory.
#pragma once

#include <sys/mman.h>

#include "base/bytes.h"

namespace tessel::platform {

// Says that all of `block` is about to be written. Fresh pages are then supplied in one call, which
// is cheaper than a fault for each. It changes no byte, and a system may ignore it.
inline void expect_writing([[maybe_unused]] MutableByteSpan block) {
#ifdef MADV_POPULATE_WRITE
  constexpr size_t kPageSize = 4096;
  constexpr size_t kWorthwhileSize = 8 * kPageSize;
  if (block.size() < kWorthwhileSize) return;
  const size_t to_first_page = -reinterpret_cast<uintptr_t>(block.data()) % kPageSize;
  const MutableByteSpan pages = block.subspan(to_first_page);
  ::madvise(pages.data(), pages.size() / kPageSize * kPageSize, MADV_POPULATE_WRITE);
#endif
}

}  // namespace tessel::platform
