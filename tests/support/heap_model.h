// Exercises a heap against a model of what its blocks must hold. Every block is filled with a byte
// of its own, so that blocks which overlap, or contents that a move loses, show as wrong bytes.
#pragma once

#include <tesselcore/heap.h>

#include <cstdint>
#include <vector>

namespace tessel::test {

class HeapModel {
 public:
  HeapModel(lmmctx* context, lmmhp* heap) : context_(context), heap_(heap) {}

  // Does the operation that the three numbers choose. These return whether all is well.
  bool step(uint8_t operation, size_t which, size_t size);
  bool free_all();

 private:
  struct Block {
    uint8_t* data;
    size_t size;
    size_t alignment;
    uint8_t fill;
  };

  bool keep(void* data, size_t size, size_t alignment);
  bool resize(Block block, size_t size, bool whole);
  Block take(size_t which);

  lmmctx* context_;
  lmmhp* heap_;
  std::vector<Block> blocks_;
  uint8_t next_fill_ = 1;
};

}  // namespace tessel::test
