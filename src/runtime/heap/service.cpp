// The memory manager as a service of the runtime: the process's top heap, and one heap under it
// for each program context.
#include <tesselcore/error_environment.h>

#include "base/owned_memory.h"
#include "runtime/heap/standard_model.h"

namespace tessel::runtime {
namespace {

// What a handle's memory slot points at.
struct ProgramMemory {
  // Must stay first: a handle's memory pointer holds the slot's address, which is then also the
  // address of the whole record that lmmcit frees.
  lmmslot slot;
  lmmctx context;
};

struct MemoryService {
  // Must stay first, so that stop_service can turn the process's memory pointer, the address of
  // root.slot, back into the service.
  ProgramMemory root;
  MemoryManager manager;
  lmmhp top_heap;
  StandardHeap top_state;
};

// Also undoes a start that failed half-way.
sword stop_service(lpmctx& process) {
  auto* service = reinterpret_cast<MemoryService*>(process.memory);
  const MemoryManager& manager = service->manager;
  sword result = 0;
  if (manager.threads != nullptr) {
    // The mutex is destroyed through the thread context, so it goes first. A failure is
    // remembered, but the rest is still taken down.
    if (sltsmxd(manager.threads, &service->top_heap.mutex) != 0) result = -1;
    if (sltster(manager.threads) != 0) result = -1;
  }
  lwemfaf(process.error_environment, manager.facility);
  destroy(service);
  process.memory = nullptr;
  return result;
}

sword start_service(lpmctx& process) {
  auto* service = create<MemoryService>();
  if (service == nullptr) return -1;
  // Set before the steps that can fail, because stop_service finds the service through it.
  process.memory = &service->root.slot;
  service->root = {{&service->root.context}, {&process, &service->manager, &service->top_heap}};
  lmmhp& top = service->top_heap;
  // Filled in by hand, since lmmhpinit demands a parent and would take the state from it; here the
  // state lies beside the heap.
  top.state = &service->top_state;
  top.model = &kStandardModel;
  top.shared = true;
  top.in_callers_storage = true;

  MemoryManager& manager = service->manager;
  manager.process = &process;
  manager.facility = lwemfaa(process.error_environment, nullptr, LEM_CORE_PRODUCT, "LMM",
                             LMM_ERROR_INTERNAL, LMM_ERROR_FATAL);
  manager.threads = sltsini();
  if (manager.facility != nullptr && manager.threads != nullptr &&
      sltsmxi(manager.threads, &top.mutex) == 0) {
    return 0;
  }
  stop_service(process);
  return -1;
}

}  // namespace
}  // namespace tessel::runtime

using namespace tessel::runtime;

sword lmmrist(lpmctx* process, void*, ub4 mode) {
  if (process == nullptr) return -1;
  if (mode == LPM_SERVICE_START) return start_service(*process);
  return mode == LPM_SERVICE_STOP && process->memory != nullptr ? stop_service(*process) : -1;
}

sword lmmcis(lpmctx* process, lmmctx** context, lpmctx* handle, size_t block_size) {
  lmmctx* root = process->memory->context;
  // The manager is shared, so a new size is not confined to the context being made; 0 leaves it
  // alone.
  if (block_size != 0) root->manager->block_size = block_size;
  void* block = lmmmalloc(root, root->top_heap, sizeof(ProgramMemory), 0, nullptr, 0);
  if (block == nullptr) return -1;
  lmmhp* heap = nullptr;
  // The null handle has its storage taken from the top heap, the null model selects the standard
  // one, and flags of 0 give the heap a mutex.
  if (lmmhpinit(root, &heap, root->top_heap, 0, 0, nullptr, 0, nullptr) != 0) {
    lmmfree(root, root->top_heap, block, LMM_NO_MARK);
    return -1;
  }
  auto* memory = new (block) ProgramMemory{.context = {handle, root->manager, heap}};
  memory->slot.context = &memory->context;
  handle->memory = &memory->slot;
  *context = &memory->context;
  return 0;
}

sword lmmcit(lpmctx* process, lmmctx*, lpmctx* handle) {
  lmmctx* root = process->memory->context;
  // The heap goes first, since its address is read from the record freed next. If this fails, the
  // record stays.
  if (lmmhpfree(root, handle->memory->context->top_heap, 0) != 0) return -1;
  return lmmfree(root, root->top_heap, handle->memory, 0) == 0 ? 0 : -1;
}
