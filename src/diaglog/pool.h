// The memory of one context. Small records are cut from dole blocks, large ones get a block each,
// and freed ones wait in lists for reuse: nothing goes back to the caller before the pool ends.
//
//   Pool* pool = Pool::create(callbacks, memory_context, 0);
//   LdiDate* date = pool->make<LdiDate>();
//   pool->free(date);
//   pool->destroy();
#pragma once

#include <tesselcore/diaglog.h>

#include <new>
#include <type_traits>

#include "base/intrusive_list.h"

namespace tessel::diaglog {

class Pool {
 public:
  // A dole size of 0 is the default. Null when memory runs out.
  static Pool* create(const ldmmemcb& callbacks, void* memory_context, size_t dole_size);
  // Frees all that came from the pool, the pool, and its memory handle.
  void destroy();

  VlmMem* memory() const { return memory_; }

  // Aligned to 8 bytes; null when memory runs out.
  void* allocate(size_t size);
  // The first `still_readable` bytes may be read until the block is reused. Null is ignored.
  void free(const void* address, size_t still_readable = 0);

  template <typename T, typename... Arguments>
  T* make(const Arguments&... arguments) {
    static_assert(alignof(T) <= alignof(Block) && std::is_trivially_destructible_v<T>);
    void* room = allocate(sizeof(T));
    return room == nullptr ? nullptr : new (room) T(arguments...);
  }

 private:
  // What precedes every allocation, and every dole block.
  struct Block {
    ListLinks<Block> links;
    size_t capacity;  // of the bytes that follow
  };
  using BlockList = IntrusiveList<Block, &Block::links>;

  static constexpr size_t kSmallCapacity = 32 - sizeof(Block);
  static constexpr size_t kMediumCapacity = 64 - sizeof(Block);

  Pool(VlmMem* memory, size_t dole_size) : memory_(memory), dole_size_(dole_size) {}

  Block* new_block(size_t capacity);
  Block* take_chunk(BlockList& freed, size_t capacity);
  Block* take_large_block(size_t size);

  VlmMem* memory_;
  size_t dole_size_;
  uint8_t* dole_position_ = nullptr;
  size_t dole_remainder_ = 0;
  BlockList dole_blocks_;
  BlockList large_in_use_;
  BlockList large_freed_;
  BlockList medium_freed_;
  BlockList small_freed_;
};

}  // namespace tessel::diaglog
