#include "platform/system/process_image.h"

#include <dlfcn.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

namespace tessel::platform {

size_t page_size() { return getpagesize(); }

void* open_library(const char* path) { return ssOswDlopen(path, RTLD_LAZY); }

void* find_symbol(void* library, const char* name) { return dlsym(library, name); }

const char* own_library_path() {
  Dl_info info;
  return dladdr(reinterpret_cast<void*>(&own_library_path), &info) != 0 ? info.dli_fname : nullptr;
}

}  // namespace tessel::platform
