#include <tesselcore/system_memory.h>

#include <cstdlib>
#include <cstring>

void* ss_mem_walc(size_t size) { return std::malloc(size); }
void ss_mem_wfre(void* block) { std::free(block); }
void* ss_mem_wcalloc(size_t count, size_t size) { return std::calloc(count, size); }
void* ss_mem_wrealloc(void* block, size_t size) { return std::realloc(block, size); }
char* ss_mem_wstrdup(const char* text) { return strdup(text); }

[[gnu::weak, gnu::alias("ss_mem_walc")]] void* ssMemMalloc(size_t size);
[[gnu::weak, gnu::alias("ss_mem_wfre")]] void ssMemFree(void* block);
[[gnu::weak, gnu::alias("ss_mem_wcalloc")]] void* ssMemCalloc(size_t count, size_t size);
[[gnu::weak, gnu::alias("ss_mem_wrealloc")]] void* ssMemRealloc(void* block, size_t size);
[[gnu::weak, gnu::alias("ss_mem_wstrdup")]] char* ssMemStrdup(const char* text);

void* ssMemMalloc_shared(size_t size) { return std::malloc(size); }
void ssMemFree_shared(void* block) { std::free(block); }
void* ssMemCalloc_shared(size_t count, size_t size) { return std::calloc(count, size); }
void* ssMemRealloc_shared(void* block, size_t size) { return std::realloc(block, size); }
char* ssMemStrdup_shared(const char* text) { return strdup(text); }
