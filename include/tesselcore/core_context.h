/* The core context: a record that a caller takes once and hands back at the end. */
#ifndef TESSELCORE_CORE_CONTEXT_H
#define TESSELCORE_CORE_CONTEXT_H

#include <tesselcore/memory_handle.h>

typedef struct LcxContext {
  ub8 first_word;
  VlmMemAllocFn allocate; /* these three are NULL without callbacks */
  VlmMemFreeFn free;
  void* context;
  ub8 other_words[13];
} LcxContext;
TESSEL_STATIC_ASSERT(sizeof(LcxContext) == 136);

TESSEL_BEGIN_DECLS

/* Makes a cleared record with the callbacks or, given neither, with ssMemMalloc(). Returns NULL
 * when only one is given, or memory runs out. */
LcxContext* LcxInitialize(ub8 unused, VlmMemAllocFn allocate, VlmMemFreeFn free, void* context);

/* Frees a record in the way that it was made. NULL is ignored. */
void LcxTerminate(LcxContext* record);

TESSEL_END_DECLS

#endif
