// The operations that are the same for every model: the checks, the mutex and the reports. A
// model calls its parent with the child's mutex held, so locks are always taken child first.
#include "runtime/heap/heap.h"

#include <tesselcore/system_memory.h>

#include <new>

#include "platform/threads/guards.h"
#include "runtime/error/mark_rule.h"

namespace tessel::runtime {
namespace {

// Runs a public operation on the parent on behalf of `call`, which keeps its wishes about errors.
template <typename Operation>
auto call_parent(const HeapCall& call, Operation operation) {
  // Only these two wishes pass to the parent; flags about the child's own request, such as
  // LMM_KEEP_WHOLE, stay behind. The parent's public operation counts in a local `marked`, so with
  // neither flag set the watch is handed the child's counter to bring the marks across.
  const uint32_t flags = call.flags & (LMM_NO_ERROR | LMM_NO_MARK);
  if (flags != 0) return operation(flags);
  const ErrorWatch watch(call.context->manager->process->error_environment);
  const auto result = operation(flags);
  watch.adopt(call.marked);
  return result;
}

bool accepts_size(const HeapCall& call, size_t size, const char* operation) {
  // Subtracting 1 makes 0 wrap to SIZE_MAX, so one comparison refuses both an empty request and
  // one above LMM_MAX_SIZE, while 1 up to LMM_MAX_SIZE pass.
  if (call.heap != nullptr && size - 1 < LMM_MAX_SIZE) [[likely]] {
    return true;
  }
  const bool missing = call.heap == nullptr || size == 0;
  call.report(missing ? LMM_ERROR_BAD_ARGUMENT : LMM_ERROR_TOO_LARGE, operation);
  return false;
}

// The caller holds the mutex.
sword release_block(const HeapCall& call, void* block) {
  lmmhp* heap = call.heap;
  // A block that came straight from the system is not the model's to free, so the list is asked
  // first. LMM_NOT_DIRECT sends the block on to the model; any other result is final.
  if (!heap->direct_blocks.empty()) {
    const sword result = lmmofreeblklist(call.context, heap, block, call.flags, call.marked);
    if (result != LMM_NOT_DIRECT) return result;
  }
  return heap->model->release(call.context, heap, block, call.flags, call.marked);
}

void* resize_block(const HeapCall& call, void* block, size_t size, size_t kept) {
  const auto [context, heap, flags, marked] = call;
  if (block == nullptr) return heap->model->allocate(context, heap, size, flags, marked);
  // A null `moved` may mean that a direct block could not be resized, or that the block is not
  // direct. `found` tells the two apart, so a failed direct block does not reach the model.
  ub4 found = 0;
  void* moved = lmmoreallocblklist(context, heap, block, size, kept, flags, &found, 0, marked);
  if (found != 0) return moved;
  return heap->model->reallocate(context, heap, block, size, kept, flags, marked);
}

// Destroys the mutex and gives the handle back.
sword discard_handle(const HeapCall& call) {
  lmmhp* heap = call.heap;
  // start_heap sets `shared` only once the mutex exists, so a half-started heap skips this step.
  // If the mutex cannot be destroyed, the handle is not given back.
  if (heap->shared && sltsmxd(call.context->manager->threads, &heap->mutex) != 0) {
    call.report_internal(331, "Unable to destroy lock in lmmhpfree");
    return -1;
  }
  if (heap->in_callers_storage) return 0;
  const sword result = call.give_to_parent(heap);
  if (result != 0) call.report_internal(91, "Unable to free memory in lmmhpfree");
  return result;
}

bool start_heap(const HeapCall& call) {
  const auto [context, heap, flags, marked] = call;
  if ((flags & LMM_UNSHARED) == 0) {
    if (sltsmxi(context->manager->threads, &heap->mutex) != 0) {
      call.report_internal(330, "Unable to initialize mutex in lmmhpinit");
      return false;
    }
    heap->shared = true;
  }
  // The standard model takes its state from heap->parent here, so the parent and the model must be
  // set before this call.
  if (heap->model->init_heap(context, heap, &heap->state, flags, marked) == 0) return true;
  call.report_internal(60, "lmmhpinit fail due to underlying init heap fail");
  return false;
}

}  // namespace

void HeapCall::report(uint32_t number, const char* operation) const {
  // The null process and facility make lmmorec take both from the context. With a null context it
  // records nothing, so a call refused for lacking one can still come here.
  lmmorec(nullptr, nullptr, context, number, 0, nullptr, marked, flags, LSFTXTP, operation, LSFEND);
}

void HeapCall::report_internal(uint32_t code, const char* text) const {
  lmmorec(nullptr, nullptr, context, LMM_ERROR_INTERNAL, code, nullptr, marked, flags, LSFTXTP,
          text, LSFEND);
}

void* HeapCall::take_from_parent(size_t size) const {
  if (heap->parent == nullptr) return ssMemMalloc(size);
  return call_parent(*this, [&](uint32_t parent_flags) {
    return lmmmalloc(context, heap->parent, size, parent_flags, nullptr, 0);
  });
}

sword HeapCall::give_to_parent(void* block) const {
  // Copied first because `block` may be the handle itself, as in discard_handle, and the heap must
  // not be read once that is freed.
  lmmhp* parent = heap->parent;
  if (parent == nullptr) {
    ssMemFree(block);
    return 0;
  }
  return call_parent(
      *this, [&](uint32_t parent_flags) { return lmmfree(context, parent, block, parent_flags); });
}

}  // namespace tessel::runtime

using namespace tessel;
using namespace tessel::runtime;

const lmmmodel* lmmgetstmfp() { return &kStandardModel; }
const lmmmodel* lmmgetfsmfp() { return &kFastModel; }
// How much storage a caller must provide when it passes its own to lmmhpinit through `*heap`.
size_t lmmhpsz() { return sizeof(lmmhp); }
lmmhp* lmmtophp(lmmctx* context) { return context == nullptr ? nullptr : context->top_heap; }
void lmmfrthp(lmmctx*) {}

// A non-null `*heap` is the caller's storage for the handle; for a null one the storage is taken
// from the parent. `*heap` is written only at the end, so a failure does not hand out a half-made
// heap.
sword lmmhpinit(lmmctx* context, lmmhp** heap, lmmhp* parent, ub4 flags, size_t, const char*, ub4,
                const lmmmodel* model) {
  ub4 marked = 0;
  lmmhp unborn{.parent = parent};  // leads to the parent until the heap has a handle
  HeapCall call{context, &unborn, flags, &marked};
  if (context == nullptr || heap == nullptr || parent == nullptr) {
    call.report(LMM_ERROR_BAD_ARGUMENT, "lmmhpinit");
    return -1;
  }
  void* storage = *heap != nullptr ? *heap : call.take_from_parent(sizeof(lmmhp));
  if (storage == nullptr) {
    call.report_internal(61, "Unable to allocate memory in lmmhpinit");
    return -1;
  }
  call.heap = new (storage) lmmhp{.parent = parent,
                                  .model = model != nullptr ? model : &kStandardModel,
                                  .in_callers_storage = *heap != nullptr};
  // Undoes just what was reached: the mutex if it was made, and the storage if it came from the
  // parent.
  if (!start_heap(call)) {
    discard_handle(call);
    return -1;
  }
  *heap = call.heap;
  return 0;
}

// Takes no lock on the heap and, once the arguments pass, goes on to destroy its mutex even if
// freeing the memory fails, so no other call may be using the heap. The top heap is refused; the
// service takes that one down.
sword lmmhpfree(lmmctx* context, lmmhp* heap, ub4 flags) {
  ub4 marked = 0;
  const HeapCall call{context, heap, flags, &marked};
  if (context == nullptr || heap == nullptr || heap == context->top_heap) {
    call.report(LMM_ERROR_BAD_ARGUMENT, "lmmhpfree");
    return -1;
  }
  // Direct blocks go first, then the model's memory, and last the handle that leads to both. If
  // the direct blocks fail, the model is not asked.
  const bool freed = lmmohfreeblklist(context, heap, flags, &marked) == 0 &&
                     heap->model->free_heap(context, heap, flags, &marked) == 0;
  if (freed) return discard_handle(call);
  if (heap->shared) sltsmxd(context->manager->threads, &heap->mutex);
  // The handle survives this failure, and clearing `shared` keeps a later lmmhpfree from
  // destroying the mutex again.
  heap->shared = false;
  call.report_internal(90, "lmmhpfree fail due to underlying free heap fail");
  return -1;
}

void* lmmmalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, const char*, ub4) {
  ub4 marked = 0;
  const HeapCall call{context, heap, flags, &marked};
  if (!accepts_size(call, size, "lmmmalloc")) return nullptr;
  const platform::LockGuard lock(heap->mutex, heap->shared);
  void* block = heap->model->allocate(context, heap, size, flags, &marked);
  // The standard model has reported its own cause by now, so this adds the outer step to the
  // record.
  if (block == nullptr) call.report_internal(120, "Underlying model-specific malloc call failed");
  return block;
}

void* lmmcalloc(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags) {
  ub4 marked = 0;
  const HeapCall call{context, heap, flags, &marked};
  // An overflowing product becomes SIZE_MAX and is refused; 2^61 + 1 items of 8 bytes would
  // otherwise wrap to 8. The model can therefore multiply again without a check.
  if (!accepts_size(call, array_size(count, size), "lmmcalloc")) return nullptr;
  const platform::LockGuard lock(heap->mutex, heap->shared);
  void* block = heap->model->allocate_zeroed(context, heap, count, size, flags, &marked);
  if (block == nullptr) call.report_internal(150, "Underlying model-specific calloc call fail");
  return block;
}

void* lmmvalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags) {
  ub4 marked = 0;
  const HeapCall call{context, heap, flags, &marked};
  if (!accepts_size(call, size, "lmmvalloc")) return nullptr;
  const platform::LockGuard lock(heap->mutex, heap->shared);
  void* block = heap->model->allocate_page_aligned(context, heap, size, flags, &marked);
  if (block == nullptr) call.report_internal(210, "Underlying model-specific valloc call fail");
  return block;
}

void* lmmrealloc(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept, ub4 flags) {
  ub4 marked = 0;
  const HeapCall call{context, heap, flags, &marked};
  // Size 0 is a request to free here, so the 1 keeps it from being refused as empty. `kept` has to
  // pass the same limit as `size`.
  if (!accepts_size(call, std::max<size_t>({size, kept, 1}), "lmmrealloc")) return nullptr;
  const platform::LockGuard lock(heap->mutex, heap->shared);
  if (block != nullptr && size == 0) {
    // Null is the result of a successful free as well as of a failure; only the failure goes on to
    // the report below.
    if (release_block(call, block) == 0) return nullptr;
  } else if (void* resized = resize_block(call, block, size, kept)) {
    return resized;
  }
  call.report_internal(180, "Underlying model-specific realloc call fail");
  return nullptr;
}

sword lmmfree(lmmctx* context, lmmhp* heap, void* block, ub4 flags) {
  ub4 marked = 0;
  const HeapCall call{context, heap, flags, &marked};
  // Unlike with C's free, a null block is an error here.
  if (heap == nullptr || block == nullptr) [[unlikely]] {
    call.report(LMM_ERROR_BAD_ARGUMENT, "lmmfree");
    return -1;
  }
  // The fast model frees nothing, so there is nothing to lock for.
  if (heap->model == &kFastModel && !heap->had_direct_blocks.load(std::memory_order_relaxed)) {
    return 0;
  }
  // A fast heap whose had_direct_blocks is set comes this far too, because only a search of the
  // list, under the mutex, shows whether this block is on it.
  const platform::LockGuard lock(heap->mutex, heap->shared);
  const sword result = release_block(call, block);
  if (result != 0) call.report_internal(240, "Underyling model-specific free call fail");
  return result;
}

void lmmorec(lpmctx* process, lemfacility* facility, lmmctx* context, ub4 number, ub4 internal_code,
             const void* payload, ub4* marked, ub4 flags, ...) {
  if ((flags & LMM_NO_ERROR) != 0) return;
  const lpmctx* handle = process;
  // If either is missing, both come from the context, even when the other was given.
  if (process == nullptr || facility == nullptr) {
    if (context == nullptr) return;
    handle = context->handle;
    facility = context->manager->facility;
  }
  if (handle->active == 0) return;
  va_list arguments;
  va_start(arguments, flags);
  // LMM_NO_MARK still records the error but withholds the caller's counter, whereas LMM_NO_ERROR
  // has already returned at the top.
  record_failure(handle->error_environment,
                 {facility, number, internal_code, static_cast<const SlosPayload*>(payload)},
                 (flags & LMM_NO_MARK) != 0 ? nullptr : marked, arguments);
  va_end(arguments);
}
