/*
 * Serves large requests from free chunks and merges them again on release. take() pulls a chunk
 * off a free list or adds a virtual block, and cut() turns the surplus into a free chunk.
 * add_free() and remove_free() keep the tag, the list and both bitmap levels in step, so a chunk
 * must enter or leave a list through them. release() joins free neighbours first, which leaves
 * either a larger free chunk or a whole virtual block to give back.
 */
#include "runtime/heap/chunks.h"

#include <bit>
#include <new>

namespace tessel::runtime {
namespace {

constexpr size_t kSmallestChunk = 256;
constexpr size_t kBlockUnit = 8192;
constexpr size_t kDefaultBlockUnits = 17;

// The least that a call takes from the parent at once.
size_t preferred_block_size(const HeapCall& call) {
  if ((call.flags & LMM_SET_BLOCK_SIZE) != 0) return (call.flags & LMM_BLOCK_UNITS) * kBlockUnit;
  const size_t configured = call.context->manager->block_size;
  if (configured == 0) return slmmstmsr();
  // Capping before rounding keeps the result within LMM_MAX_SIZE.
  return round_up(std::min<size_t>(configured, LMM_MAX_SIZE - kHeapAlignment), kHeapAlignment);
}

}  // namespace

Chunk* ChunkStore::take(const HeapCall& call, size_t size) {
  // Only on the overflow list can a chunk be too small.
  for (Chunk& chunk : free_lists_[first_list_for(size)]) {
    if (chunk.size < size) continue;
    remove_free(chunk);
    return &chunk;
  }
  return add_virtual_block(call, size);
}

void ChunkStore::cut(Chunk& chunk, size_t size) {
  size = std::max(size, kSmallestChunk);
  // A split costs a 40-byte header and must leave 256 bytes of data. Cutting 1024 to 256 leaves
  // 1024 - 256 - 40 = 728; cutting 512 to 256 does nothing, as that takes at least 552.
  if (chunk.size < size + Chunk::kHeaderSize + kSmallestChunk) return;
  auto* rest = new (chunk.data() + size)
      Chunk{.before = &chunk, .after = chunk.after, .size = chunk.size - size - Chunk::kHeaderSize};
  if (rest->after != nullptr) rest->after->before = rest;
  chunk.after = rest;
  chunk.size = size;
  // When a chunk in use shrinks, a free one may already follow it; joining them keeps two free
  // chunks from lying side by side.
  if (rest->after != nullptr && rest->after->is_free()) {
    remove_free(*rest->after);
    absorb_next(*rest);
  }
  add_free(*rest);
}

bool ChunkStore::extend(Chunk& chunk, size_t size) {
  Chunk* next = chunk.after;
  if (next == nullptr || !next->is_free()) return false;
  if (chunk.size + Chunk::kHeaderSize + next->size < size) return false;
  remove_free(*next);
  absorb_next(chunk);
  return true;
}

bool ChunkStore::release(const HeapCall& call, Chunk& chunk) {
  chunk.tag = tag::kLarge;  // also if it is absorbed, so that freeing it again does nothing
  // A least size of 0 accepts any free neighbour.
  extend(chunk, 0);
  Chunk* merged = &chunk;
  if (chunk.before != nullptr && chunk.before->is_free()) {
    merged = chunk.before;
    remove_free(*merged);
    absorb_next(*merged);
  }
  // With no neighbour left, the chunk spans its whole virtual block and its data ends at the
  // trailer.
  if (merged->before != nullptr || merged->after != nullptr) {
    add_free(*merged);
    return true;
  }
  virtual_blocks_.remove(*reinterpret_cast<Trailer*>(merged->data() + merged->size));
  if (call.give_to_parent(merged) == 0) return true;
  call.report_internal(405, "In Std freevrt: generic free fail");
  return false;
}

sword ChunkStore::release_all(const HeapCall& call) {
  for (Trailer& trailer : virtual_blocks_) {
    // The links lie inside the memory that is about to be given back, so unlinking comes first.
    virtual_blocks_.remove(trailer);
    if (const sword result = call.give_to_parent(trailer.start); result != 0) return result;
  }
  return 0;
}

// List 10 holds chunks of 640 to 703 bytes, so each of them can serve a request for 640. Shifting
// drops the lists that are too small: if lists 10 and 13 are in use, a request for 704 starts at
// bit 11, finds 2 zeros and gets list 13. Failing that, the lowest used word above is taken, then
// the overflow list.
size_t ChunkStore::first_list_for(size_t size) const {
  const size_t list = size / kGranule;
  if (list >= kOverflowList) return kOverflowList;
  const size_t word = list / kWordBits;
  if (const uint32_t lists = used_lists_[word] >> (list % kWordBits); lists != 0) {
    return list + std::countr_zero(lists);
  }
  const uint32_t later_words = used_words_ & (~uint32_t{1} << word);
  if (later_words == 0) return kOverflowList;
  const size_t later = std::countr_zero(later_words);
  return later * kWordBits + std::countr_zero(used_lists_[later]);
}

void ChunkStore::add_free(Chunk& chunk) {
  chunk.tag = tag::kLarge;
  chunk.list = std::min(chunk.size / kGranule, kOverflowList);
  free_lists_[chunk.list].push_back(chunk);
  if (chunk.list == kOverflowList) return;
  used_lists_[chunk.list / kWordBits] |= uint32_t{1} << (chunk.list % kWordBits);
  used_words_ |= uint32_t{1} << (chunk.list / kWordBits);
}

void ChunkStore::remove_free(Chunk& chunk) {
  chunk.tag = tag::kLarge | tag::kInUse;
  free_lists_[chunk.list].remove(chunk);
  // A bit may be cleared only when its list is empty, and a word's bit only when all 32 of its
  // lists are.
  if (chunk.list == kOverflowList || !free_lists_[chunk.list].empty()) return;
  const size_t word = chunk.list / kWordBits;
  used_lists_[word] &= ~(uint32_t{1} << (chunk.list % kWordBits));
  if (used_lists_[word] == 0) used_words_ &= ~(uint32_t{1} << word);
}

// Neither chunk is on a list.
void ChunkStore::absorb_next(Chunk& chunk) {
  Chunk& next = *chunk.after;
  next.tag = tag::kLarge;
  chunk.size += Chunk::kHeaderSize + next.size;
  chunk.after = next.after;
  if (chunk.after != nullptr) chunk.after->before = &chunk;
}

Chunk* ChunkStore::add_virtual_block(const HeapCall& call, size_t chunk_size) {
  constexpr size_t kOverhead = Chunk::kHeaderSize + sizeof(Trailer);
  const size_t size = std::max(chunk_size + kOverhead, preferred_block_size(call));
  void* start = call.take_from_parent(size);
  if (start == nullptr) {
    if (call.heap->parent == nullptr) {
      call.report_internal(340, "Call to slwmmgetmem failed in lmmstvrt");
    } else {
      call.report_internal(430, "In Std getvrt: generic malloc fail.");
    }
    return nullptr;
  }
  auto* chunk = new (start) Chunk{.size = size - kOverhead, .tag = tag::kLarge | tag::kInUse};
  virtual_blocks_.push_back(*new (chunk->data() + chunk->size) Trailer{{}, start, size});
  return chunk;
}

}  // namespace tessel::runtime

using namespace tessel::runtime;

// Pages of up to 8192 bytes give 17 * 8192 = 139264; pages of 16384 give 278528.
size_t slmmstmsr() { return kDefaultBlockUnits * std::max(page_size(), kBlockUnit); }

void slmmpreinit() {}
