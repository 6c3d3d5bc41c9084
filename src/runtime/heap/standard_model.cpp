/*
 * Hands out and takes back the blocks of the standard model. The functions in the model's table
 * rebuild a HeapCall and pass it to the StandardHeap in heap->state, which lmmsthinit must have
 * put there unless the service did. A tag 9 bytes before each block steers everything after
 * allocation: it holds a small block's class, or says that the block is large or aligned. Pages
 * and large blocks both come from the chunk store, and an aligned block lies inside a large one.
 * Nothing here locks; the public operations hold the heap's mutex around allocating, resizing and
 * freeing.
 */
#include "runtime/heap/standard_model.h"

#include <bit>
#include <new>

// The first four equal size_of for classes 0 to 3.
const ub8 lmmstszsm[5] = {23, 55, 119, 247, 247};

namespace tessel::runtime {
namespace {

// A small block with its page pointer and the next block's tag takes 32, 64, 128 or 256 bytes.
constexpr size_t stride_of(size_t size_class) { return size_t{32} << size_class; }
constexpr size_t size_of(size_t size_class) { return stride_of(size_class) - tag::kDistance; }
// A size of 55 gives 63 / 32 = 1 and so class 1, while 56 gives 64 / 32 = 2 and class 2. The size
// must not exceed 247: 248 would give class 4, which has no list.
constexpr size_t class_for(size_t size) { return std::bit_width((size + tag::kDistance - 1) / 32); }
constexpr size_t kLargestSmallBlock = size_of(3);
static_assert(class_for(23) == 0 && class_for(24) == 1 && class_for(kLargestSmallBlock) == 3);

constexpr size_t kSmallestPage = 2048;
constexpr size_t kUsualPage = 8192;

// An aligned block lies inside a large one, behind its tag and its distance from that.
constexpr size_t kAlignedHeaderSize = 16;

// Fills the 8 bytes right before the aligned address, just after the tag. It has a meaning only
// where the tag says kAligned.
size_t& distance_of(void* aligned_block) { return static_cast<size_t*>(aligned_block)[-1]; }

uint8_t* underlying_block(void* aligned_block) {
  return static_cast<uint8_t*>(aligned_block) - distance_of(aligned_block);
}

StandardHeap& state_of(const lmmhp* heap) { return *static_cast<StandardHeap*>(heap->state); }

}  // namespace

// The entries are matched by position, so they must keep the order of lmmmodel's members.
const lmmmodel kStandardModel = {lmmsthinit,  lmmsthfree,   lmmstmalloc, lmmstfree,
                                 lmmstcalloc, lmmstrealloc, lmmstvalloc};

BlockShape standard_block_shape(void* block) {
  const uint8_t kind = tag::of(block) & tag::kKind;
  if (kind == tag::kLarge) return {Chunk::of(block).size, false};
  if (kind != tag::kAligned) return {size_of(kind), false};
  // The gap in front is lost to the caller: a large block of 9104 bytes with a distance of 96
  // leaves 9008.
  return {Chunk::of(underlying_block(block)).size - distance_of(block), true};
}

inline void* StandardHeap::allocate(const HeapCall& call, size_t size) {
  if (size > kLargestSmallBlock) return allocate_large(call, size);
  const size_t size_class = class_for(size);
  SmallBlock* block = free_blocks_[size_class].first();
  if (block != nullptr) {
    free_blocks_[size_class].remove(*block);
  } else if (block = carve(call, size_class); block == nullptr) {
    return nullptr;
  }
  ++block->page->live_blocks;
  // carve leaves the tag unset and a reused block has a bare class there, so both paths need this
  // before the block goes out.
  tag::of(block->data()) = size_class | tag::kInUse;
  return block->data();
}

inline bool StandardHeap::release(const HeapCall& call, void* block) {
  // For a small block in use this clears the bit and leaves its class, 0 to 3. For a free one it
  // sets the bit, so a single comparison sends free, large and aligned blocks to release_other.
  const size_t size_class = tag::of(block) ^ tag::kInUse;
  if (size_class >= kClasses) return release_other(call, block);
  SmallBlock& small = SmallBlock::of(block);
  tag::of(block) = size_class;
  free_blocks_[size_class].push_back(small);
  // The block must already be on its free list with a bare class as its tag, because release_page
  // takes every carved block of the page off those lists.
  return --small.page->live_blocks != 0 || release_page(call, *small.page);
}

void* StandardHeap::allocate_large(const HeapCall& call, size_t size) {
  size = round_up(size, ChunkStore::kGranule);
  Chunk* chunk = chunks_.take(call, size);
  if (chunk == nullptr) {
    call.report_internal(412, "In Std getlrg: std get vrt blk fail.");
    call.report_internal(361, "In Std malloc: Get large blk fail");
    return nullptr;
  }
  chunks_.cut(*chunk, size);
  return chunk->data();
}

StandardHeap::SmallBlock* StandardHeap::carve(const HeapCall& call, size_t size_class) {
  const size_t stride = stride_of(size_class);
  Page* page = pages_.last();
  // Only the newest page is tried, and classes mix within it. After its 56-byte header a page of
  // 8192 bytes has room for 254 blocks of class 0, with 8 bytes left over.
  if (page == nullptr || static_cast<size_t>(page->end - page->uncarved) < stride) {
    page = add_page(call);
    if (page == nullptr) return nullptr;
  }
  auto* block = new (page->uncarved) SmallBlock{page};
  page->uncarved += stride;
  return block;
}

StandardHeap::Page* StandardHeap::add_page(const HeapCall& call) {
  // The first block's data starts at 56 + 8 = 64, so its tag falls on byte 55, the last of the
  // header. Later tags fall on the last byte of the preceding block's stride.
  static_assert(sizeof(Page) == 56 && offsetof(Page, first_tag) == sizeof(Page) - 1);
  Chunk* chunk = chunks_.take(call, kSmallestPage);
  if (chunk == nullptr) {
    call.report_internal(397, "In Std getchnk: get virtual blk fail");
    call.report_internal(425, "In Std getsml: std get chunk fail.");
    call.report_internal(360, "In Std malloc: Get small blk fail");
    return nullptr;
  }
  // A chunk of up to 16384 bytes becomes a page whole; one of 20000 is cut to 8192. This must come
  // before `end` is computed from the chunk's size.
  if (chunk->size > 2 * kUsualPage) chunks_.cut(*chunk, kUsualPage);
  auto* page = new (chunk->data())
      Page{.uncarved = chunk->data() + sizeof(Page), .end = chunk->data() + chunk->size};
  pages_.push_back(*page);
  return page;
}

bool StandardHeap::release_page(const HeapCall& call, Page& page) {
  // Each tag gives the stride to the next block, which works only because all the blocks are free
  // and their tags hold nothing but the class.
  for (auto* at = reinterpret_cast<uint8_t*>(&page + 1); at != page.uncarved;) {
    auto& block = *reinterpret_cast<SmallBlock*>(at);
    const size_t size_class = tag::of(block.data());
    free_blocks_[size_class].remove(block);
    at += stride_of(size_class);
  }
  // The page's links lie inside the chunk, so the page leaves the list before that is released.
  pages_.remove(page);
  if (release_other(call, &page)) return true;
  call.report_internal(400, "In Std freechnk: std free fail.");
  call.report_internal(392, "In Std free: std free chunk fail");
  return false;
}

// Any block but a small one in use.
bool StandardHeap::release_other(const HeapCall& call, void* block) {
  uint8_t& block_tag = tag::of(block);
  // Freeing a block that is already marked free counts as success and changes nothing.
  if ((block_tag & tag::kInUse) == 0) return true;
  switch (block_tag & tag::kKind) {
    case tag::kAligned:
      // Marks the aligned address as free before its large block goes; the call below then takes
      // the kLarge case.
      block_tag = tag::kAligned;
      return release_other(call, underlying_block(block));
    case tag::kLarge:
      if (chunks_.release(call, Chunk::of(block))) return true;
      call.report_internal(390, "In Std free: std free vrt fail");
      return false;
    default: call.report(LMM_ERROR_BAD_ARGUMENT, "lmmfree"); return false;
  }
}

void* StandardHeap::allocate_page_aligned(const HeapCall& call, size_t size) {
  // Blocks are aligned to 8, so the aligned address is at most a page and 8 bytes further.
  auto* block = static_cast<uint8_t*>(allocate_large(call, size + page_size() + kHeapAlignment));
  if (block == nullptr) {
    call.report_internal(380, "In Std valloc: std malloc fail");
    return nullptr;
  }
  // Skipping 16 bytes first leaves room for the tag and the distance. With pages of 4096, a block
  // at offset 4080 gets a distance of 16, and one at 4088 gets 4104, the largest possible.
  uint8_t* aligned = align_up(block + kAlignedHeaderSize, page_size());
  distance_of(aligned) = aligned - block;
  tag::of(aligned) = tag::kAligned | tag::kInUse;
  return aligned;
}

bool StandardHeap::resize_in_place(void* block, size_t size) {
  // Small and aligned blocks stay put whenever the new size fits, and give nothing back when they
  // shrink.
  if ((tag::of(block) & tag::kKind) != tag::kLarge) return size <= standard_block_shape(block).size;
  Chunk& chunk = Chunk::of(block);
  if (size > chunk.size && !chunks_.extend(chunk, size)) return false;
  chunks_.cut(chunk, round_up(size, ChunkStore::kGranule));
  return true;
}

void* StandardHeap::reallocate(const HeapCall& call, void* block, size_t size, size_t kept) {
  if (resize_in_place(block, size)) return block;
  const BlockShape old = standard_block_shape(block);
  void* moved = old.aligned ? allocate_page_aligned(call, size) : allocate(call, size);
  if (moved == nullptr) {
    if (old.aligned) {
      call.report_internal(372, "In Std realloc: call std valloc fail");
    } else {
      call.report_internal(375, "In Std realloc: std malloc fail");
    }
    return nullptr;
  }
  // An old block of 55 bytes grown to 300 with `kept` at 100 carries over 55.
  std::memcpy(moved, block, call.bytes_to_keep(old.size, size, kept));
  // If the old block cannot be freed, the new one is dropped and null returned, so the caller goes
  // on with the old block.
  if (release(call, block)) return moved;
  release(call, moved);
  call.report_internal(376, "In Std realloc: std free fail.");
  return nullptr;
}

}  // namespace tessel::runtime

using namespace tessel::runtime;

sword lmmsthinit(lmmctx* context, lmmhp* heap, void** state, ub4 flags, ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  void* memory = call.take_from_parent(sizeof(StandardHeap));
  if (memory == nullptr) {
    call.report_internal(350, "In Std hpinit: cannot allocate context.");
    return -1;
  }
  *state = new (memory) StandardHeap;
  return 0;
}

sword lmmsthfree(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked) {
  // The chunks and the state stay allocated, yet lmmhpfree sees success and goes on to discard the
  // handle.
  if ((flags & LMM_KEEP_MEMORY) != 0) return 0;
  const HeapCall call{context, heap, flags, marked};
  if (const sword result = state_of(heap).release_all(call); result != 0) {
    call.report_internal(355, "In Std hpfree: free fail w/ inuse vrtblk");
    return result;
  }
  // The chunk store lives in the state, so the state can go only after release_all.
  const sword result = call.give_to_parent(heap->state);
  if (result != 0) call.report_internal(357, "In Std hpfree: free std ctx fail");
  return result;
}

void* lmmstmalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked) {
  return state_of(heap).allocate({context, heap, flags, marked}, size);
}

sword lmmstfree(lmmctx* context, lmmhp* heap, void* block, ub4 flags, ub4* marked) {
  return state_of(heap).release({context, heap, flags, marked}, block) ? 0 : -1;
}

void* lmmstcalloc(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags, ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  // The product cannot overflow, as lmmcalloc has refused such a request. Clearing is needed
  // because a reused block still holds list links and old data.
  if (void* block = state_of(heap).allocate(call, count * size)) {
    return std::memset(block, 0, count * size);
  }
  call.report_internal(365, "In Std calloc: cannot allocate memptr");
  return nullptr;
}

void* lmmstrealloc(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept, ub4 flags,
                   ub4* marked) {
  return state_of(heap).reallocate({context, heap, flags, marked}, block, size, kept);
}

void* lmmstvalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked) {
  return state_of(heap).allocate_page_aligned({context, heap, flags, marked}, size);
}
