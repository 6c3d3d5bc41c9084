#include <tesselcore/core_context.h>

#include "base/owned_memory.h"

LcxContext* LcxInitialize(ub8, VlmMemAllocFn allocate, VlmMemFreeFn free, void* context) {
  if ((allocate == nullptr) != (free == nullptr)) return nullptr;
  if (allocate == nullptr) return tessel::create<LcxContext>();
  auto* record = static_cast<LcxContext*>(allocate(context, sizeof(LcxContext)));
  if (record != nullptr) *record = {.allocate = allocate, .free = free, .context = context};
  return record;
}

void LcxTerminate(LcxContext* record) {
  if (record != nullptr && record->free != nullptr) {
    record->free(record->context, record);
  } else {
    tessel::destroy(record);
  }
}
