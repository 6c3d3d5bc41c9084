// The records of the memory manager, and what its models share.
#pragma once

#include <tesselcore/heap.h>
#include <tesselcore/locks.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include "base/integers.h"
#include "base/intrusive_list.h"
#include "platform/system/process_image.h"

namespace tessel::runtime {

// What all heaps of one runtime share.
struct MemoryManager {
  lpmctx* process = nullptr;
  lemfacility* facility = nullptr;
  sltsctx* threads = nullptr;
  size_t block_size = 0;  // 0: the standard model's default
};

// A block that came straight from the system.
struct DirectBlock {
  ListLinks<DirectBlock> links;
  void* start;
  void* address;  // as handed out
  size_t size;    // as asked for
  bool aligned;
};

}  // namespace tessel::runtime

struct lmmctx {
  lpmctx* handle;
  tessel::runtime::MemoryManager* manager;
  lmmhp* top_heap;
};

struct lmmhp {
  lmmhp* parent = nullptr;  // null: the process's top heap, which takes from the system
  void* state = nullptr;
  const lmmmodel* model = nullptr;
  sltsmx mutex{};
  tessel::IntrusiveList<tessel::runtime::DirectBlock, &tessel::runtime::DirectBlock::links>
      direct_blocks;
  bool shared = false;
  bool in_callers_storage = false;
  std::atomic<bool> had_direct_blocks = false;  // read without the mutex
};

static_assert(sizeof(lmmhp) == 72);
static_assert(offsetof(lmmhp, state) == offsetof(lmmhphead, state));
static_assert(offsetof(lmmhp, model) == offsetof(lmmhphead, model));

namespace tessel::runtime {

inline constexpr size_t kHeapAlignment = 8;

extern const lmmmodel kStandardModel;
extern const lmmmodel kFastModel;

// One public call on a heap, as the steps below it see it.
struct HeapCall {
  lmmctx* context;
  lmmhp* heap;
  uint32_t flags;
  uint32_t* marked;

  [[gnu::cold]] void report(uint32_t number, const char* operation) const;
  [[gnu::cold]] void report_internal(uint32_t code, const char* text) const;

  // The heap's own supply: its parent, or the system for the top heap.
  void* take_from_parent(size_t size) const;
  sword give_to_parent(void* block) const;

  // How many bytes a reallocation carries over.
  size_t bytes_to_keep(size_t old_size, size_t new_size, size_t kept) const {
    return std::min({old_size, new_size, (flags & LMM_KEEP_WHOLE) != 0 ? old_size : kept});
  }
};

inline uint8_t* align_up(uint8_t* address, size_t alignment) {
  const auto number = reinterpret_cast<uintptr_t>(address);
  return address + (round_up(number, alignment) - number);
}

// count * size, or a size that every operation refuses.
constexpr size_t array_size(size_t count, size_t size) {
  size_t product = 0;
  return __builtin_mul_overflow(count, size, &product) ? SIZE_MAX : product;
}

using platform::page_size;

// What a model knows about a block that it handed out.
struct BlockShape {
  size_t size;
  bool aligned;
};
BlockShape standard_block_shape(void* block);
BlockShape fast_block_shape(void* block);

}  // namespace tessel::runtime
