// Files mapped into memory.
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <tesselcore/os_calls.h>
#include <tesselcore/packed_file.h>

#include "base/owned_memory.h"
#include "base/scope_guard.h"
#include "platform/files/failure.h"
#include "platform/files/path.h"
#include "platform/files/stream.h"
#include "platform/system/descriptor.h"

using namespace tessel;
using namespace tessel::platform;

namespace {

int report_failed(SlosError* error, const char* call) {
  return report_errno(error, kAccessErrors, call, "SlfMmap");
}

// What may be packed can only be mapped for reading. The writable kinds are for plain files.
bool flags_are_valid(ub4 flags, bool may_be_packed) {
  if (flags == SLF_MAP_READ_ONLY) return true;
  return !may_be_packed && (flags == SLF_MAP_WRITABLE || flags == SLF_MAP_WRITABLE_RESERVED);
}

// The address is that of the data in the packed file, so the file stays open as long as the
// mapping and is kept in it.
int map_packed_file(const char* path, ub4 lookup_flags, SlfMapping& mapping, SlosError* error) {
  LfvFile* file = lfvopen(path, error, lookup_flags);
  if (file == nullptr) return -1;
  mapping = {const_cast<ub1*>(file->data), file->size, SLF_KIND_PACKED, file};
  return 0;
}

// To touch what has been cut off a mapped file ends the process, and what is written over the file
// shows in the mapping. So what is not too large is read instead.
constexpr size_t kMostCopied = size_t{4} << 20;

// Expects the size in `mapping`. The pages are writable while they are filled and get the wanted
// protection afterwards. An empty file ends at mmap(), which refuses a length of 0 with EINVAL.
int copy_file(int descriptor, int protection, SlfMapping& mapping, SlosError* error) {
  void* address = mmap(nullptr, mapping.size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS,
                       /*fd=*/-1, 0);
  if (address == MAP_FAILED) return report_failed(error, "mmap failed");
  // A file that has become shorter gives a short read without an error number, and the record
  // would otherwise show an old one.
  errno = EIO;  // unless the system has a better reason
  if (read_fully(descriptor, mutable_byte_span(address, mapping.size)) != mapping.size ||
      mprotect(address, mapping.size, protection) != 0) {
    // Recorded before munmap(), which could change errno.
    report_failed(error, "read failed");
    munmap(address, mapping.size);
    return -1;
  }
  mapping.address = address;
  return 0;
}

// The descriptor is closed on every way out. A mapping does not need it once it is made.
int map_plain_file(const char* path, ub4 flags, SlfMapping& mapping, SlosError* error) {
  const int descriptor = ssOswOpen(path, O_RDONLY | O_CLOEXEC, 0);
  if (descriptor < 0) return report_failed(error, "open failed");
  ScopeGuard close_file([&] { ssOswClose(descriptor); });
  struct stat status;
  if (fstat(descriptor, &status) != 0) return report_failed(error, "fstat failed");

  // Both kinds of mapping are private, so writes stay in memory, and a file opened for reading is
  // enough even for a writable one. The reserved kind differs only in leaving out MAP_NORESERVE.
  const int protection = flags == SLF_MAP_READ_ONLY ? PROT_READ : PROT_READ | PROT_WRITE;
  const int sharing =
      flags == SLF_MAP_WRITABLE_RESERVED ? MAP_PRIVATE : MAP_PRIVATE | MAP_NORESERVE;
  mapping.size = status.st_size;
  // Up to and including 4194304 bytes the file is copied, and from 4194305 on it is mapped.
  // `sharing` matters only for the latter.
  if (mapping.size <= kMostCopied) return copy_file(descriptor, protection, mapping, error);
  mapping.address = mmap(nullptr, mapping.size, protection, sharing, descriptor, 0);
  return mapping.address == MAP_FAILED ? report_failed(error, "mmap failed") : 0;
}

}  // namespace

// Fills the three results only on success. The address stays valid until SlfMunmap() gets the
// mapping.
int SlfMmap(const char* name, const char* directory, sb4 access, ub4 flags, void** address,
            size_t* size, SlfMapping** mapping, ub4, SlosError* error, ub4 packed_flags) {
  if (access != SLF_MAP_ACCESS_READ) {
    return report_refusal(error, "invalid 'fileAccess' parameter", "SlfMmap");
  }
  FullName path;
  if (!path.build(name, directory, error, "SlfMmap")) return -1;
  Owned<SlfMapping> made = make_owned<SlfMapping>();
  if (!made) {
    // report_failed() takes the reason from errno, so it is set here.
    errno = ENOMEM;
    return report_failed(error, "SlmMalloc failed");
  }
  const bool may_be_packed = (packed_flags & SLF_PACKED) != 0;
  if (!flags_are_valid(flags, may_be_packed)) {
    return report_refusal(error, "invalid 'flags' parameter", "SlfMmap");
  }

  const ub4 lookup_flags = packed_lookup_flags(packed_flags);
  // SLF_PACKED only allows a packed file. If the path is not found to be one, the plain file is
  // mapped.
  const int result = may_be_packed && lfvIsVfsMode(path.c_str(), LFV_BY_PATH, lookup_flags)
                         ? map_packed_file(path.c_str(), lookup_flags, *made, error)
                         : map_plain_file(path.c_str(), flags, *made, error);
  // The record of the failed step is kept, and `made` frees the mapping's own memory.
  if (result != 0) return result;
  *address = made->address;
  *size = made->size;
  *mapping = made.release();
  return 0;
}

// Takes over the mapping and frees it on every way out, also after a failure, so the caller must
// not use the pointer again.
int SlfMunmap(SlfMapping* mapping, SlosError* error) {
  static constexpr ErrorClass kUnmapErrors[] = {{EINVAL, SLOS_BAD_HANDLE}};
  const Owned<SlfMapping> ended(mapping);
  if (!ended) {
    // A null mapping is reported like an address that munmap() refuses, as SLOS_BAD_HANDLE.
    errno = EINVAL;
  } else if ((ended->kind & SLF_KIND_PACKED) != 0) {
    // The memory belongs to the packed file, so it is released by closing that file and not by
    // munmap().
    lfvclose(ended->packed_file);
    slosFillErr(error, SLOS_OTHER, 0, "Currently Ostrel Mode Unsupported", "SlfMunmap");
    return -1;
  } else if (munmap(ended->address, ended->size) == 0) {
    return 0;
  }
  return report_errno(error, kUnmapErrors, "munmap failed", "SlfMunmap");
}
