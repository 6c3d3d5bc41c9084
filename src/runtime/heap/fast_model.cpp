// The fast model: a bump allocator. Slots are laid one after another in the newest virtual block,
// each behind a 16-byte header, and nothing goes back to the parent before the whole heap does. A
// new virtual block has room for five requests like the one that it is made for.
#include <new>
#include <numeric>

#include "runtime/heap/heap.h"

namespace tessel::runtime {
namespace {

struct SlotHeader {
  size_t size;       // a multiple of 8
  size_t alignment;  // 0 unless one was asked for

  uint8_t* data() { return reinterpret_cast<uint8_t*>(this + 1); }
};

// Heads the memory that its slots are cut from. The older links form the chain that lmmfshfree
// walks; free and end bound what is left.
struct VirtualBlock {
  VirtualBlock* older;
  SlotHeader* last_slot;
  uint8_t* free;  // where the next header goes
  uint8_t* end;

  size_t room() const { return end - free; }
};

struct FastHeap {
  VirtualBlock* newest;  // never null: the first has no room
};

constexpr size_t kSmallestVirtualBlock = 8192;
constexpr size_t kSlotsInNewBlock = 5;

// Valid only for a heap whose state came from lmmfshinit.
FastHeap& state_of(const lmmhp* heap) { return *static_cast<FastHeap*>(heap->state); }
// The header lies directly before the data, so the block must be an address that this model
// returned.
SlotHeader& header_of(void* block) { return static_cast<SlotHeader*>(block)[-1]; }

// Takes the state as an argument because lmmfshinit calls it before handing the state back. The
// newest block changes only on success, and from then on the room left in the previous one goes
// unused, since allocation looks at the newest alone.
VirtualBlock* add_virtual_block(const HeapCall& call, FastHeap& state, size_t room) {
  void* memory =
      room <= LMM_MAX_SIZE ? call.take_from_parent(sizeof(VirtualBlock) + room) : nullptr;
  if (memory == nullptr) {
    call.report_internal(630, "In Fast getvrt: generic malloc fail.");
    return nullptr;
  }
  uint8_t* start = static_cast<uint8_t*>(memory) + sizeof(VirtualBlock);
  state.newest = new (memory) VirtualBlock{state.newest, nullptr, start, start + room};
  return state.newest;
}

// Makes room for `needed` bytes: generously if the parent can, else exactly.
[[gnu::noinline]] bool grow(const HeapCall& call, size_t needed) {
  FastHeap& state = state_of(call.heap);
  // A need of 3016 bytes asks for 5 * 3016 = 15080; a need of 1016 would give 5080 and is raised
  // to 8192.
  const size_t generous = std::max(needed * kSlotsInNewBlock, kSmallestVirtualBlock);
  // A refusal that the second attempt makes good is no error.
  const HeapCall quiet{call.context, call.heap, call.flags | LMM_NO_ERROR, call.marked};
  return add_virtual_block(quiet, state, generous) != nullptr ||
         add_virtual_block(call, state, needed) != nullptr;
}

// The block has room for the slot.
void* place_slot(VirtualBlock& block, size_t size, size_t alignment) {
  block.last_slot = new (block.free) SlotHeader{size, alignment};
  block.free += sizeof(SlotHeader) + size;
  return block.last_slot->data();
}

// The bytes to skip so that the next slot's data is aligned.
size_t gap_before_slot(const VirtualBlock& block, size_t alignment) {
  const uintptr_t data = reinterpret_cast<uintptr_t>(block.free) + sizeof(SlotHeader);
  return round_up(data, alignment) - data;
}

// The last slot can grow or shrink by moving the free pointer: with 800 bytes and 200 of room
// behind it, it can reach 1000. Any other slot can only shrink, and what it gives up is not
// reused, so growing back later means a move. The size must already be rounded. On false nothing
// has changed.
bool resize_in_place(VirtualBlock& block, SlotHeader& slot, size_t size) {
  if (&slot == block.last_slot && size <= block.room() + slot.size) {
    block.free = slot.data() + size;
  } else if (size > slot.size) {
    return false;
  }
  slot.size = size;
  return true;
}

}  // namespace

// The entries are matched to the members of lmmmodel by position. The allocate entry also serves
// as identity: move_model_block compares it with lmmfsmalloc before it reads a slot header.
const lmmmodel kFastModel = {lmmfshinit,  lmmfshfree,   lmmfsmalloc, lmmfsfree,
                             lmmfscalloc, lmmfsrealloc, lmmfsvalloc};

// The size is the rounded one, not the one asked for. Any alignment other than 0 counts as
// aligned, so move_model_block then makes a page-aligned copy.
BlockShape fast_block_shape(void* block) {
  return {header_of(block).size, header_of(block).alignment != 0};
}

}  // namespace tessel::runtime

using namespace tessel;
using namespace tessel::runtime;

sword lmmfshinit(lmmctx* context, lmmhp* heap, void** state, ub4 flags, ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  void* memory = call.take_from_parent(sizeof(FastHeap));
  if (memory == nullptr) {
    call.report_internal(600, "In Fast hpinit: generic malloc fail.");
    return -1;
  }
  // A first block with room 0 spares the allocation functions a null check: the smallest request
  // needs a 16-byte header, does not fit and leads to grow().
  if (add_virtual_block(call, *new (memory) FastHeap{}, 0) == nullptr) {
    call.give_to_parent(memory);
    call.report_internal(601, "In Fast hpinit: fast get vrt blk fail.");
    return -1;
  }
  *state = memory;
  return 0;
}

sword lmmfshfree(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  FastHeap& state = state_of(heap);
  while (VirtualBlock* block = state.newest) {
    // The link to the older block lies in the memory being given back, so it is read first. The
    // state itself goes last because it holds the chain.
    state.newest = block->older;
    if (const sword result = call.give_to_parent(block); result != 0) {
      call.report_internal(605, "In Fast hpfree: generic free w/ vrt blk fail.");
      return result;
    }
  }
  const sword result = call.give_to_parent(&state);
  if (result != 0) call.report_internal(606, "In Fast hpfree: generic free w/ realhp fail.");
  return result;
}

// Adds a virtual block with exactly the given room and makes it the newest. The result points at
// its VirtualBlock record, not at memory for data.
void* lmmfsvrt(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked) {
  return add_virtual_block({context, heap, flags, marked}, state_of(heap), size);
}

void* lmmfsmalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked) {
  FastHeap& state = state_of(heap);
  const size_t rounded = round_up(size, kHeapAlignment);
  const size_t needed = sizeof(SlotHeader) + rounded;
  if (needed > state.newest->room()) [[unlikely]] {
    const HeapCall call{context, heap, flags, marked};
    if (!grow(call, needed)) {
      call.report_internal(610, "In Fast malloc: fast get vrt blk fail.");
      return nullptr;
    }
  }
  return place_slot(*state.newest, rounded, 0);
}

void* lmmfsmemalign(lmmctx* context, lmmhp* heap, size_t alignment, size_t size, ub4 flags,
                    ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  if (std::max(alignment, size) > LMM_MAX_SIZE) {
    call.report(LMM_ERROR_TOO_LARGE, "lmmfsmemalign");
    return nullptr;
  }
  // The data must suit both alignments. If the heap's is 8, a request for 12 becomes lcm(12, 8) =
  // 24, and 0 becomes 8. Passing the stored value in again, as lmmfsrealloc does, yields the same
  // number.
  alignment = std::lcm(std::max(alignment, kHeapAlignment), kHeapAlignment);
  FastHeap& state = state_of(heap);
  const size_t rounded = round_up(size, kHeapAlignment);
  const size_t needed = sizeof(SlotHeader) + rounded;
  const bool fits = gap_before_slot(*state.newest, alignment) + needed <= state.newest->room();
  // Where a new block will lie is not known yet, so a full alignment is added; the gap is always
  // smaller than that.
  if (!fits && !grow(call, alignment + needed)) {
    call.report_internal(625, "In Fast memalign: fast get vrt blk fail.");
    return nullptr;
  }
  // The gap is computed afresh because grow() may have put another block in front.
  state.newest->free += gap_before_slot(*state.newest, alignment);
  return place_slot(*state.newest, rounded, alignment);
}

void* lmmfsvalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked) {
  return lmmfsmemalign(context, heap, page_size(), size, flags, marked);
}

void* lmmfscalloc(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags, ub4* marked) {
  if (void* block = lmmfsmalloc(context, heap, count * size, flags, marked)) {
    return std::memset(block, 0, count * size);
  }
  HeapCall{context, heap, flags, marked}.report_internal(615, "In Fast calloc: fast malloc fail.");
  return nullptr;
}

void* lmmfsrealloc(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept, ub4 flags,
                   ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  SlotHeader& slot = header_of(block);
  // Tried before any alignment is looked at, since a slot that stays where it is keeps its
  // alignment.
  if (resize_in_place(*state_of(heap).newest, slot, round_up(size, kHeapAlignment))) return block;

  void* moved = nullptr;
  if (slot.alignment != 0) {
    moved = lmmfsmemalign(context, heap, slot.alignment, size, flags, marked);
    if (moved == nullptr) call.report_internal(620, "In Fast realloc: fast memalign fail.");
  } else {
    moved = lmmfsmalloc(context, heap, size, flags, marked);
    if (moved == nullptr) call.report_internal(621, "In Fast realloc: fast malloc fail.");
  }
  // The old slot is left as it was and its space is not reclaimed, so after a null result the
  // caller's block still holds its data.
  if (moved != nullptr) std::memcpy(moved, block, call.bytes_to_keep(slot.size, size, kept));
  return moved;
}

// Reports success, which lets move_model_block treat a fast block as released once it has been
// copied.
sword lmmfsfree(lmmctx*, lmmhp*, void*, ub4, ub4*) { return 0; }
