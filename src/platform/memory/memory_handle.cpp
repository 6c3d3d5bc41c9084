#include <tesselcore/memory_handle.h>
#include <tesselcore/system_memory.h>

#include <cstring>

namespace {

bool is_live(const VlmMem* memory) { return memory != nullptr && memory->magic == VLM_MEM_LIVE; }

void* allocate_from(const VlmMem& memory, size_t size) {
  return memory.allocate != nullptr ? memory.allocate(memory.context, size) : ssMemMalloc(size);
}

void give_back(const VlmMem& memory, void* block) {
  if (memory.free != nullptr) {
    memory.free(memory.context, block);
  } else {
    ssMemFree(block);
  }
}

}  // namespace

VlmMem* VlmMemInit(void* context, VlmMemAllocFn allocate, VlmMemFreeFn free) {
  if ((allocate == nullptr) != (free == nullptr)) return nullptr;
  const VlmMem fields = {VLM_MEM_LIVE, context, allocate, free};
  auto* memory = static_cast<VlmMem*>(allocate_from(fields, sizeof(VlmMem)));
  if (memory != nullptr) *memory = fields;
  return memory;
}

void VlmMemTerm(VlmMem* memory) {
  if (!is_live(memory)) return;
  const VlmMem fields = *memory;
  *memory = {.magic = VLM_MEM_ENDED};
  give_back(fields, memory);
}

void* VlmMemAlloc(VlmMem* memory, size_t size) {
  return is_live(memory) && size != 0 ? allocate_from(*memory, size) : nullptr;
}

void* VlmMemCalloc(VlmMem* memory, size_t size) {
  void* block = VlmMemAlloc(memory, size);
  return block == nullptr ? nullptr : std::memset(block, 0, size);
}

void VlmMemFree(VlmMem* memory, void* block) {
  if (is_live(memory) && block != nullptr) give_back(*memory, block);
}

VlmMem* lmlinit(void* context, VlmMemAllocFn allocate, VlmMemFreeFn free) {
  return VlmMemInit(context, allocate, free);
}
void lmlterm(VlmMem* memory) { VlmMemTerm(memory); }
void* lmlalloc(VlmMem* memory, size_t size) { return VlmMemAlloc(memory, size); }
void* lmlcalloc(VlmMem* memory, size_t size) { return VlmMemCalloc(memory, size); }
void lmlfree(VlmMem* memory, void* block) { VlmMemFree(memory, block); }
