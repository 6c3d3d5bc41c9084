/*
 * Allocates, resizes and frees blocks as a stream of numbers directs, and checks the fill of a
 * block whenever it is taken up again. step() chooses the operation, take() removes a block from
 * the list, and keep() fills a new or moved one and records it. After a false result the block in
 * question may be missing from the list, so the run should stop there.
 */
#include "support/heap_model.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace tessel::test {
namespace {

bool holds(const void* data, size_t size, uint8_t fill) {
  const auto* bytes = static_cast<const uint8_t*>(data);
  // Comparing the block with itself shifted by one byte proves all bytes equal to the first.
  // `size` must be at least 1, or size - 1 would wrap.
  return data != nullptr && bytes[0] == fill && std::memcmp(bytes, bytes + 1, size - 1) == 0;
}

}  // namespace

bool HeapModel::step(uint8_t operation, size_t which, size_t size) {
  size = std::max<size_t>(size, 1);
  // Operations 0 to 6 allocate and 7 to 15 need a block. With none left, 15 becomes 15 % 7 = 1, an
  // allocation.
  operation %= blocks_.empty() ? 7 : 16;
  if (operation < 5) return keep(lmmmalloc(context_, heap_, size, 0, "", 0), size, 8);
  if (operation == 5) {
    void* data = lmmcalloc(context_, heap_, size, 1, 0);
    return holds(data, size, 0) && keep(data, size, 8);
  }
  if (operation == 6) return keep(lmmvalloc(context_, heap_, size, 0), size, getpagesize());
  const Block block = take(which);
  if (!holds(block.data, block.size, block.fill)) return false;
  if (operation < 10) return resize(block, size, /*whole=*/operation == 7);
  return lmmfree(context_, heap_, block.data, 0) == 0;
}

bool HeapModel::free_all() {
  while (!blocks_.empty()) {
    if (!step(15, 0, 0)) return false;
  }
  return true;
}

bool HeapModel::keep(void* data, size_t size, size_t alignment) {
  if (data == nullptr || reinterpret_cast<uintptr_t>(data) % alignment != 0) return false;
  std::memset(data, next_fill_, size);
  // The fill wraps after 255, so blocks that live together can share one once 256 have been made.
  blocks_.push_back({static_cast<uint8_t*>(data), size, alignment, next_fill_++});
  return true;
}

bool HeapModel::resize(Block block, size_t size, bool whole) {
  void* moved = lmmrealloc(context_, heap_, block.data, size, whole ? 0 : block.size,
                           whole ? LMM_KEEP_WHOLE : 0);
  // Only the shorter length must survive: from 100 bytes to 40, the first 40 are checked before
  // keep() fills the block anew.
  return holds(moved, std::min(size, block.size), block.fill) && keep(moved, size, block.alignment);
}

HeapModel::Block HeapModel::take(size_t which) {
  // Moving the block to the end makes its removal cheap but changes the order. The list must not
  // be empty.
  std::swap(blocks_[which % blocks_.size()], blocks_.back());
  const Block block = blocks_.back();
  blocks_.pop_back();
  return block;
}

}  // namespace tessel::test
