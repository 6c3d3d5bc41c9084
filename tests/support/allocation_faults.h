// Takes over the library's allocator, to count its blocks and to make one allocation fail.
//
//   for_each_failing_allocation([] {
//     Thing* thing = make_thing();     // may be null, but must neither crash nor leak
//     free_thing(thing);
//   });
//
// The functions are defined, not merely declared, so only one file of a program may include this.
#pragma once

#include <gtest/gtest.h>
#include <tesselcore/system_memory.h>

#include <atomic>

namespace tessel::test {

inline std::atomic<long> live_blocks = 0;
// The allocation that takes this from 1 to 0 fails; with `keep_failing`, so do all after it.
inline std::atomic<long> allocations_until_failure = -1;
inline std::atomic<bool> keep_failing = false;

template <typename Allocate>
auto counted_allocation(Allocate allocate) -> decltype(allocate()) {
  if (allocations_until_failure > 0 && --allocations_until_failure == 0) return nullptr;
  if (allocations_until_failure == 0 && keep_failing) return nullptr;
  ++live_blocks;
  return allocate();
}

// Runs `work` with its first allocation failing, then its second, and so on until none does; and
// again with all later ones failing too. A first run, without failures, may keep what is made once.
template <typename Work>
void for_each_failing_allocation(Work work) {
  work();
  const long blocks = live_blocks;
  for (const bool lasting : {false, true}) {
    keep_failing = lasting;
    for (long nth = 1, left = 0; left == 0; ++nth) {
      allocations_until_failure = nth;
      work();
      left = allocations_until_failure.exchange(-1);
      ASSERT_EQ(live_blocks, blocks) << "allocation " << nth << (lasting ? " and later" : "");
    }
  }
}

}  // namespace tessel::test

void* ssMemMalloc(size_t size) {
  return tessel::test::counted_allocation([=] { return ss_mem_walc(size); });
}

void* ssMemCalloc(size_t count, size_t size) {
  return tessel::test::counted_allocation([=] { return ss_mem_wcalloc(count, size); });
}

char* ssMemStrdup(const char* text) {
  return tessel::test::counted_allocation([=] { return ss_mem_wstrdup(text); });
}

void* ssMemRealloc(void* block, size_t size) {
  void* moved = tessel::test::counted_allocation([=] { return ss_mem_wrealloc(block, size); });
  if (moved != nullptr && block != nullptr) --tessel::test::live_blocks;
  return moved;
}

void ssMemFree(void* block) {
  if (block != nullptr) --tessel::test::live_blocks;
  ss_mem_wfre(block);
}
