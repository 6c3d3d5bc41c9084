#include "platform/system/process_image.h"

#include <dlfcn.h>
#include <elf.h>
#include <fcntl.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstring>

#include "platform/system/descriptor.h"

namespace tessel::platform {
namespace {

constinit std::atomic<uint32_t> library_shortages = 0;

// Whether the loader has failed to open `path` for want of something. It gives its reason only in
// words; and for a file that is absent, it may name a lack of memory that it has got over.
bool was_shortage(const char* path) {
  const char* reason = dlerror();
  if (reason == nullptr) return false;
  const auto names = [reason](int error) {
    char room[256];
    return std::strstr(reason, strerror_r(error, room, sizeof room)) != nullptr;
  };
  return names(EMFILE) || names(ENFILE) || (names(ENOMEM) && path_exists(path));
}

// Whether the file ends before a segment that it should hold. The loader maps it all the same, and
// to touch what is missing ends the process.
bool is_cut_short(const char* path) {
  const int file = ssOswOpen(path, O_RDONLY | O_CLOEXEC, 0);
  if (file < 0) return false;  // the loader will find out why
  const int64_t size = seek(file, 0, SEEK_END);
  Elf64_Ehdr header;
  Elf64_Phdr segment;
  const bool has_header = ::pread(file, &header, sizeof header, 0) == sizeof header;
  bool is_whole = true;
  for (int index = 0; has_header && is_whole && index < header.e_phnum; ++index) {
    const auto place = static_cast<int64_t>(header.e_phoff + index * sizeof segment);
    is_whole = ::pread(file, &segment, sizeof segment, place) == sizeof segment;
    if (!is_whole || segment.p_type != PT_LOAD) continue;
    const auto room = static_cast<uint64_t>(size);
    is_whole = segment.p_offset <= room && segment.p_filesz <= room - segment.p_offset;
  }
  ssOswClose(file);
  return !is_whole;
}

}  // namespace

size_t page_size() { return getpagesize(); }

void* open_library(const char* path) {
  if (is_cut_short(path)) return nullptr;
  void* library = ssOswDlopen(path, RTLD_LAZY);
  if (library == nullptr && was_shortage(path)) ++library_shortages;
  return library;
}

uint32_t count_library_shortages() { return library_shortages; }

void* find_symbol(void* library, const char* name) { return dlsym(library, name); }

const char* own_library_path() {
  Dl_info info;
  return dladdr(reinterpret_cast<void*>(&own_library_path), &info) != 0 ? info.dli_fname : nullptr;
}

}  // namespace tessel::platform
