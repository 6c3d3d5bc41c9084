// The address sanitizer is told what a record may touch: its own bytes, and neither the room that
// rounding adds, the header of a chunk in use, nor what is free. Other builds compile that away.
#include "diaglog/pool.h"

#include <sanitizer/asan_interface.h>

#include <algorithm>

#include "base/integers.h"

namespace tessel::diaglog {
namespace {

// A medium chunk takes 64 bytes with its header, so even the smallest dole block has room for one.
// take_chunk() relies on this: it does not check again after getting a new block.
constexpr size_t kLeastDoleSize = 64;
constexpr size_t kDefaultDoleSize = 8192;
constexpr size_t kMostDoleSize = 262144;

}  // namespace

// The pool's own record comes from the memory handle it manages. A dole size of 0 becomes 8192, 10
// becomes 64, and 1000000 becomes 262144.
Pool* Pool::create(const ldmmemcb& callbacks, void* memory_context, size_t dole_size) {
  VlmMem* memory = lmlinit(memory_context, callbacks.allocate, callbacks.free);
  if (memory == nullptr) return nullptr;
  void* room = lmlalloc(memory, sizeof(Pool));
  if (room == nullptr) {
    lmlterm(memory);
    return nullptr;
  }
  if (dole_size == 0) dole_size = kDefaultDoleSize;
  return new (room) Pool(memory, std::clamp(dole_size, kLeastDoleSize, kMostDoleSize));
}

void Pool::destroy() {
  // Copied out because the record holding memory_ is freed before the handle is ended.
  VlmMem* memory = memory_;
  for (const BlockList* list : {&large_in_use_, &large_freed_, &dole_blocks_}) {
    for (Block& block : *list) {
      ASAN_UNPOISON_MEMORY_REGION(&block + 1, block.capacity);
      lmlfree(memory, &block);
    }
  }
  lmlfree(memory, this);
  lmlterm(memory);
}

void* Pool::allocate(size_t size) {
  Block* block = size <= kSmallCapacity    ? take_chunk(small_freed_, kSmallCapacity)
                 : size <= kMediumCapacity ? take_chunk(medium_freed_, kMediumCapacity)
                                           : take_large_block(size);
  if (block == nullptr) return nullptr;
  // Only chunks get their header poisoned. A large block in use is linked into large_in_use_, so
  // its header must stay accessible when its neighbours are added or removed.
  if (size <= kMediumCapacity) ASAN_POISON_MEMORY_REGION(block, sizeof *block);
  ASAN_UNPOISON_MEMORY_REGION(block + 1, size);
  return block + 1;
}

// The header just before the address tells where the record belongs, so the address must be one
// that allocate() returned.
void Pool::free(const void* address, [[maybe_unused]] size_t still_readable) {
  if (address == nullptr) return;
  Block& block = static_cast<Block*>(const_cast<void*>(address))[-1];
  ASAN_UNPOISON_MEMORY_REGION(&block, sizeof block);
  ASAN_POISON_MEMORY_REGION(address, block.capacity);
  ASAN_UNPOISON_MEMORY_REGION(address, still_readable);
  // Capacity alone tells the kinds apart: large blocks are made only for sizes above
  // kMediumCapacity, and rounding never lowers them.
  if (block.capacity == kSmallCapacity) {
    small_freed_.push_front(block);
  } else if (block.capacity == kMediumCapacity) {
    medium_freed_.push_front(block);
  } else {
    large_in_use_.remove(block);
    large_freed_.push_front(block);
  }
}

Pool::Block* Pool::new_block(size_t capacity) {
  capacity = round_up(capacity, alignof(Block));
  void* room = lmlalloc(memory_, sizeof(Block) + capacity);
  if (room == nullptr) return nullptr;
  auto* block = new (room) Block{.capacity = capacity};
  ASAN_POISON_MEMORY_REGION(block + 1, capacity);
  return block;
}

// A chunk in use is in no list: it goes back with its dole block.
Pool::Block* Pool::take_chunk(BlockList& freed, size_t capacity) {
  if (Block* chunk = freed.first()) {
    freed.remove(*chunk);
    return chunk;
  }
  const size_t size = sizeof(Block) + capacity;
  // What is left of the old dole block is given up. With 32 bytes left, a medium chunk starts a
  // new block, and those 32 stay unused until destroy().
  if (dole_remainder_ < size) {
    Block* dole = new_block(dole_size_);
    if (dole == nullptr) return nullptr;
    dole_blocks_.push_front(*dole);
    dole_position_ = reinterpret_cast<uint8_t*>(dole + 1);
    dole_remainder_ = dole_size_;
  }
  ASAN_UNPOISON_MEMORY_REGION(dole_position_, sizeof(Block));
  auto* chunk = new (dole_position_) Block{.capacity = capacity};
  dole_position_ += size;
  dole_remainder_ -= size;
  return chunk;
}

// The freed block that fits best, or a new one.
Pool::Block* Pool::take_large_block(size_t size) {
  // With freed blocks of 200, 104 and 504 bytes, a request for 100 takes the one of 104. The block
  // keeps its full capacity, so it can serve a larger request later.
  Block* best = nullptr;
  for (Block& block : large_freed_) {
    if (block.capacity < size) continue;
    if (best == nullptr || block.capacity < best->capacity) best = &block;
    if (block.capacity == size) break;
  }
  if (best != nullptr) {
    large_freed_.remove(*best);
  } else {
    best = new_block(size);
  }
  if (best != nullptr) large_in_use_.push_front(*best);
  return best;
}

}  // namespace tessel::diaglog
