// Binary search, and tables of names.
#include <tesselcore/byte_string.h>
#include <tesselcore/sort.h>

#include <cstring>
#include <span>

void* lsrbsx(const void* key, const void* base, size_t count, size_t size,
             LsrCompareInContext compare, void* context) {
  const char* low = static_cast<const char*>(base);
  while (count != 0) {
    const char* middle = low + count / 2 * size;
    const int order = compare(context, key, middle);
    if (order == 0) return const_cast<char*>(middle);
    if (order > 0) {
      low = middle + size;
      --count;
    }
    count /= 2;
  }
  return nullptr;
}

const char* lctbnam(const LctbEntry* table, ub4 count, ub4 value) {
  for (const LctbEntry& entry : std::span(table, count)) {
    if (entry.value == value) return entry.name;
  }
  return nullptr;
}

ub4 lctbval(const LctbEntry* table, ub4 count, const char* name, boolean ignore_case) {
  sb8 low = 0;
  sb8 high = sb8{count} - 1;
  while (low <= high) {
    const sb8 middle = (low + high) / 2;
    const LctbEntry& entry = table[middle];
    const int order = ignore_case ? lstclo(entry.name, name) : std::strcmp(entry.name, name);
    if (order == 0) return entry.value;
    if (order < 0) {
      low = middle + 1;
    } else {
      high = middle - 1;
    }
  }
  return 0;
}
