// Blocks that a heap takes straight from the system and keeps on a list.
#include <tesselcore/system_memory.h>

#include <new>

#include "runtime/heap/heap.h"

namespace tessel::runtime {
namespace {

constexpr size_t kLargestAlignedBlock = 65536;
constexpr size_t kLargestShrinkInPlace = 2048;

// The data comes from the system but its record from the heap's parent, so when the second fails
// the first must be undone. The address equals the start here; lmmovallocblklist moves it
// afterwards.
DirectBlock* add_block(const HeapCall& call, size_t size) {
  void* start = ssMemMalloc(size);
  if (start == nullptr) {
    call.report_internal(751, "lmmomallocblklist: Cannot allocate memory");
    return nullptr;
  }
  void* record = call.take_from_parent(sizeof(DirectBlock));
  if (record == nullptr) {
    ssMemFree(start);
    call.report_internal(750, "lmmomallocblklist: Cannot create blk strc");
    return nullptr;
  }
  auto* block = new (record) DirectBlock{.start = start, .address = start, .size = size};
  call.heap->direct_blocks.push_back(*block);
  // Nothing in these functions clears this again: it tells that the heap has had a direct block,
  // not that it still has one.
  call.heap->had_direct_blocks.store(true, std::memory_order_relaxed);
  return block;
}

// Searches the list from one end, so the cost grows with the number of direct blocks. An aligned
// block is found by its address or by the start of its memory.
DirectBlock* find_block(const lmmhp& heap, const void* address) {
  for (DirectBlock& block : heap.direct_blocks) {
    if (block.address == address || block.start == address) return &block;
  }
  return nullptr;
}

// The record holds both the links and the start, so it must be unlinked and read before it goes
// back to the parent. Callers must not touch the block afterwards.
bool remove_block(const HeapCall& call, DirectBlock& block) {
  call.heap->direct_blocks.remove(block);
  ssMemFree(block.start);
  if (call.give_to_parent(&block) == 0) return true;
  call.report_internal(756, "lmmofreeblklist: Cannot free blk strc");
  return false;
}

void* allocate_like(const HeapCall& call, size_t size, bool aligned, bool direct) {
  const lmmmodel& model = *call.heap->model;
  const auto plain = direct ? lmmomallocblklist : model.allocate;
  const auto page_aligned = direct ? lmmovallocblklist : model.allocate_page_aligned;
  return (aligned ? page_aligned : plain)(call.context, call.heap, size, call.flags, call.marked);
}

// Copies a block of the heap's model into a new direct block, page-aligned if the old one was
// aligned, and then releases the old one through the model. Should that release fail, the copy is
// freed too and the result is null.
void* move_model_block(const HeapCall& call, void* block, size_t size, size_t kept) {
  const auto [context, heap, flags, marked] = call;
  // Of a caller's own model we know only what the caller says.
  BlockShape shape{kept, false};
  if (heap->model->allocate == lmmstmalloc) shape = standard_block_shape(block);
  if (heap->model->allocate == lmmfsmalloc) shape = fast_block_shape(block);

  void* moved = allocate_like(call, size, shape.aligned, /*direct=*/true);
  if (moved == nullptr) {
    call.report_internal(760, "lmmoreallocblklist: (2a) Allocate memory fail");
    return nullptr;
  }
  std::memcpy(moved, block, call.bytes_to_keep(shape.size, size, kept));
  if (heap->model->release(context, heap, block, flags, marked) == 0) return moved;
  lmmofreeblklist(context, heap, moved, flags, marked);
  call.report_internal(761, "lmmoreallocblklist: (2a) Free memory fail");
  return nullptr;
}

void* move_direct_block(const HeapCall& call, DirectBlock& block, size_t size, size_t kept,
                        bool to_direct) {
  // The recorded size stays as it was, so small shrinks do not add up unnoticed: a block of 5000
  // stays put for 3000, and a later request for 2900 is measured against 5000 again, exceeds 2048
  // and moves.
  if (size <= block.size && block.size - size <= kLargestShrinkInPlace) return block.address;
  // Worked out now because the record is gone after remove_block(). It only chooses the message.
  const bool grows_direct = to_direct && size > block.size;
  void* moved = allocate_like(call, size, block.aligned, to_direct);
  if (moved == nullptr) {
    if (grows_direct) {
      call.report_internal(762, "lmmoreallocblklist: (1a) Allocate memory fail");
    } else {
      call.report_internal(764, "lmmoreallocblklist:(1b/c)Allocate memory fail");
    }
    return nullptr;
  }
  std::memcpy(moved, block.address, call.bytes_to_keep(block.size, size, kept));
  if (remove_block(call, block)) return moved;

  // The copy must go back the way that allocate_like() got it.
  const auto release = to_direct ? lmmofreeblklist : call.heap->model->release;
  release(call.context, call.heap, moved, call.flags, call.marked);
  if (grows_direct) {
    call.report_internal(763, "lmmoreallocblklist: (1a) Free memory fail");
  } else {
    call.report_internal(765, "lmmoreallocblklist: (1b/c) Free memory fail");
  }
  return nullptr;
}

}  // namespace
}  // namespace tessel::runtime

using namespace tessel::runtime;

void* lmmomallocblklist(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked) {
  const DirectBlock* block = add_block({context, heap, flags, marked}, size);
  return block == nullptr ? nullptr : block->address;
}

void* lmmocallocblklist(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags,
                        ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  const size_t total = array_size(count, size);
  // A total above PTRDIFF_MAX is refused before the system is asked.
  if (const DirectBlock* block = total <= PTRDIFF_MAX ? add_block(call, total) : nullptr) {
    return std::memset(block->address, 0, total);
  }
  call.report_internal(775, "lmmocallocblklist: Cannot allocate memory");
  return nullptr;
}

void* lmmovallocblklist(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  // The extra page leaves room to move the address up to a page boundary and still have the full
  // size behind it.
  const size_t padded = size + page_size() + kHeapAlignment;
  // For a huge size the sum wraps round to a small number, so the size itself is compared as well.
  // With 4096-byte pages a request for 60000 passes and one for 62000 does not.
  if (std::max(size, padded) > kLargestAlignedBlock) {
    call.report(LMM_ERROR_TOO_LARGE, "lmmvallocblklist");
    return nullptr;
  }
  DirectBlock* block = add_block(call, padded);
  if (block == nullptr) {
    call.report_internal(780, "lmmovallocblklist: Allocate memory fail");
    return nullptr;
  }
  block->address = align_up(static_cast<uint8_t*>(block->start), page_size());
  // Replaces the padded size, which counted from the start. A later move copies from the address,
  // and the padded size could lead it past the end.
  block->size = size;
  block->aligned = true;
  return block->address;
}

sword lmmofreeblklist(lmmctx* context, lmmhp* heap, void* block, ub4 flags, ub4* marked) {
  DirectBlock* direct = find_block(*heap, block);
  // Differs from the -1 of a failed release, so that a caller can tell a block that is not on the
  // list.
  if (direct == nullptr) return LMM_NOT_DIRECT;
  return remove_block({context, heap, flags, marked}, *direct) ? 0 : -1;
}

// Four cases meet here. A direct block moves to the list or to the model, as to_direct says; a
// model block moves to the list if to_direct is set. In the fourth, a model block that is to stay
// one, nothing is done: found becomes 0 and the result is null, which is not a failure.
void* lmmoreallocblklist(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept,
                         ub4 flags, ub4* found, ub1 to_direct, ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  DirectBlock* direct = find_block(*heap, block);
  *found = direct != nullptr || to_direct != 0;
  if (direct != nullptr) return move_direct_block(call, *direct, size, kept, to_direct != 0);
  return to_direct != 0 ? move_model_block(call, block, size, kept) : nullptr;
}

sword lmmohfreeblklist(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked) {
  const HeapCall call{context, heap, flags, marked};
  // One failure does not stop the loop; the remaining blocks are still tried and the result stays
  // -1.
  sword result = 0;
  for (DirectBlock& block : heap->direct_blocks) {
    if (remove_block(call, block)) continue;
    call.report_internal(770, "lmmohfreeblklist: Error freeing mem blk");
    result = -1;
  }
  return result;
}
