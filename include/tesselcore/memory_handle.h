/* The memory handle: routes a component's allocations through the caller's own functions.
 *
 *   VlmMem* memory = VlmMemInit(pool, pool_allocate, pool_free);
 *   char* line = VlmMemAlloc(memory, 80);
 *   VlmMemFree(memory, line);
 *   VlmMemTerm(memory);
 *
 * A handle never changes while it lives, so threads may share it if its callbacks allow. Every call
 * takes a NULL or ended handle for one that has no memory. */
#ifndef TESSELCORE_MEMORY_HANDLE_H
#define TESSELCORE_MEMORY_HANDLE_H

#include <tesselcore/types.h>

/* Returns a block of `size` bytes, or NULL. */
typedef void* (*VlmMemAllocFn)(void* context, size_t size);
typedef void (*VlmMemFreeFn)(void* context, void* block);

#define VLM_MEM_LIVE 0x564D454Du /* "MEMV" in memory */
#define VLM_MEM_ENDED 0xDEADBEEFu

typedef struct VlmMem {
  ub4 magic;
  void* context;
  VlmMemAllocFn allocate;
  VlmMemFreeFn free;
} VlmMem;
TESSEL_STATIC_ASSERT(sizeof(VlmMem) == 32);

TESSEL_BEGIN_DECLS

/* Makes a handle, itself in memory from `allocate`. With neither callback it uses ssMemMalloc() and
 * ssMemFree(). Returns NULL when only one callback is given, or memory runs out. */
VlmMem* VlmMemInit(void* context, VlmMemAllocFn allocate, VlmMemFreeFn free);

/* Ends a handle. Blocks that came through it are not freed. */
void VlmMemTerm(VlmMem* memory);

/* A block of `size` bytes, which VlmMemCalloc() clears; NULL for a size of 0 or without memory. */
void* VlmMemAlloc(VlmMem* memory, size_t size);
void* VlmMemCalloc(VlmMem* memory, size_t size);

/* Gives a block back. NULL is ignored. */
void VlmMemFree(VlmMem* memory, void* block);

/* The same five, under the names that the core runtime uses. */
VlmMem* lmlinit(void* context, VlmMemAllocFn allocate, VlmMemFreeFn free);
void lmlterm(VlmMem* memory);
void* lmlalloc(VlmMem* memory, size_t size);
void* lmlcalloc(VlmMem* memory, size_t size);
void lmlfree(VlmMem* memory, void* block);

TESSEL_END_DECLS

#endif
