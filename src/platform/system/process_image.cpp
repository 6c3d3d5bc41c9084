#include "platform/system/process_image.h"

#include <dlfcn.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstring>

namespace tessel::platform {
namespace {

constinit std::atomic<uint32_t> library_shortages = 0;

// The loader gives its reason only in words.
bool was_shortage() {
  const char* reason = dlerror();
  if (reason == nullptr) return false;
  const auto names = [reason](int error) {
    char room[256];
    return std::strstr(reason, strerror_r(error, room, sizeof room)) != nullptr;
  };
  return names(EMFILE) || names(ENFILE) || names(ENOMEM);
}

}  // namespace

size_t page_size() { return getpagesize(); }

void* open_library(const char* path) {
  void* library = ssOswDlopen(path, RTLD_LAZY);
  if (library == nullptr && was_shortage()) ++library_shortages;
  return library;
}

uint32_t count_library_shortages() { return library_shortages; }

void* find_symbol(void* library, const char* name) { return dlsym(library, name); }

const char* own_library_path() {
  Dl_info info;
  return dladdr(reinterpret_cast<void*>(&own_library_path), &info) != 0 ? info.dli_fname : nullptr;
}

}  // namespace tessel::platform
