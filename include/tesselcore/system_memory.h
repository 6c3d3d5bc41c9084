/* The library's allocator.
 *
 * The library allocates through ssMemMalloc() and its four companions. They are weak symbols,
 * called through the dynamic symbol table: a host program that defines them takes over the
 * library's memory, and can pass a request on to the ss_mem_w* function of the same meaning. All
 * behave as their namesakes in the C library.
 *
 * What such an allocator may itself be built on, or must not take with it when it ends, comes from
 * malloc(): the records of the thread context, of threads and of keys, emulated thread-local
 * variables, the process's signal handlers, and the texts that slzsetevar() puts in the
 * environment. */
#ifndef TESSELCORE_SYSTEM_MEMORY_H
#define TESSELCORE_SYSTEM_MEMORY_H

#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

/* The replaceable allocator: malloc, free, calloc, realloc and strdup. Sizes are in bytes; NULL
 * means that memory ran out. */
void* ssMemMalloc(size_t size);
void ssMemFree(void* block);
void* ssMemCalloc(size_t count, size_t size);
void* ssMemRealloc(void* block, size_t size);
char* ssMemStrdup(const char* text);

/* What the five do unless they are replaced. */
void* ss_mem_walc(size_t size);
void ss_mem_wfre(void* block);
void* ss_mem_wcalloc(size_t count, size_t size);
void* ss_mem_wrealloc(void* block, size_t size);
char* ss_mem_wstrdup(const char* text);

/* The system's allocator, whatever the host has replaced. */
void* ssMemMalloc_shared(size_t size);
void ssMemFree_shared(void* block);
void* ssMemCalloc_shared(size_t count, size_t size);
void* ssMemRealloc_shared(void* block, size_t size);
char* ssMemStrdup_shared(const char* text);

TESSEL_END_DECLS

#endif
