// What the system knows about the process's memory and the shared libraries in it.
#pragma once

#include <cstddef>
#include <cstdint>

namespace tessel::platform {

// In bytes; a power of two.
size_t page_size();

// Opens a shared library, with its functions bound on first use, or returns null, as for a file
// that was cut short.
void* open_library(const char* path);

// How many times that has failed for want of a descriptor or of memory, so that the library may
// well be there.
uint32_t count_library_shortages();

// The address of a symbol of an open library, or null.
void* find_symbol(void* library, const char* name);

// The path from which this very library was loaded, or null.
const char* own_library_path();

}  // namespace tessel::platform
