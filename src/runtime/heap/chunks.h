// The lower half of the standard model: virtual blocks from the parent, cut into chunks.
//
//   | Chunk | data ... | Chunk | data ... | Chunk | data ... | Trailer |
//
// The chunks of a virtual block are linked by address, and no two neighbours are both free. Free
// chunks wait on 1025 lists by size, and a bitmap of two levels finds the first list that is not
// empty in at most two words. A virtual block goes back as soon as all of it is free.
#pragma once

#include "runtime/heap/heap.h"

namespace tessel::runtime {

// Every block of the standard model has a tag 9 bytes before its address: its kind, and whether it
// is in use. The kinds below kInvalid are the classes of small blocks.
namespace tag {
inline constexpr size_t kDistance = 9;
inline constexpr uint8_t kKind = 0x7;
inline constexpr uint8_t kInvalid = 5;
inline constexpr uint8_t kAligned = 6;
inline constexpr uint8_t kLarge = 7;
inline constexpr uint8_t kInUse = 0x8;

inline uint8_t& of(void* block) { return *(static_cast<uint8_t*>(block) - kDistance); }
}  // namespace tag

struct Chunk {
  static constexpr size_t kHeaderSize = 40;

  Chunk* before;
  Chunk* after;
  size_t size;  // of the data
  uint8_t unused[7];
  uint8_t tag;
  size_t list;             // while it is free
  ListLinks<Chunk> links;  // while it is free: the start of the data

  static Chunk& of(void* data) {
    return *reinterpret_cast<Chunk*>(static_cast<uint8_t*>(data) - kHeaderSize);
  }
  uint8_t* data() { return reinterpret_cast<uint8_t*>(this) + kHeaderSize; }
  bool is_free() const { return (tag & tag::kInUse) == 0; }
};

static_assert(offsetof(Chunk, links) == Chunk::kHeaderSize);
static_assert(offsetof(Chunk, tag) == Chunk::kHeaderSize - tag::kDistance);

class ChunkStore {
 public:
  // Requests are rounded up to this, which is also the step between free lists.
  static constexpr size_t kGranule = 64;

  // A chunk of at least `size` bytes, a multiple of kGranule, marked in use and not yet cut to
  // size. Null when the parent has no memory.
  Chunk* take(const HeapCall& call, size_t size);

  // Frees what a chunk in use has beyond `size`, if that is worth a chunk of its own.
  void cut(Chunk& chunk, size_t size);

  // Joins the next chunk to one in use, if it is free and that makes at least `size` bytes.
  bool extend(Chunk& chunk, size_t size);

  // These return false, or the parent's result, when the parent refuses a virtual block.
  bool release(const HeapCall& call, Chunk& chunk);
  sword release_all(const HeapCall& call);

 private:
  struct Trailer {
    ListLinks<Trailer> links;
    void* start;
    size_t size;
  };

  static constexpr size_t kWordBits = 32;
  static constexpr size_t kOverflowList = kWordBits * kWordBits;  // has no bit

  size_t first_list_for(size_t size) const;
  void add_free(Chunk& chunk);
  void remove_free(Chunk& chunk);
  void absorb_next(Chunk& chunk);
  Chunk* add_virtual_block(const HeapCall& call, size_t chunk_size);

  IntrusiveList<Trailer, &Trailer::links> virtual_blocks_;
  uint32_t used_words_ = 0;
  uint32_t used_lists_[kWordBits] = {};
  IntrusiveList<Chunk, &Chunk::links> free_lists_[kOverflowList + 1];
};

}  // namespace tessel::runtime
