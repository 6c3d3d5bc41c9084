// Files by descriptor.
#include <fcntl.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include "base/owned_memory.h"
#include "platform/files/failure.h"
#include "platform/files/path.h"
#include "platform/files/stream.h"

using namespace tessel;
using namespace tessel::platform;

namespace {

constexpr int kClosed = -1;  // every system call answers it with EBADF

// A null handle and one whose close has failed both become kClosed. The calls below thus need no
// check of their own: the system call fails with EBADF, which kHandleErrors turns into
// SLOS_BAD_HANDLE.
int descriptor_of(const SlfDescriptor* file) {
  return file == nullptr ? kClosed : file->descriptor;
}

// Descriptors 0 to 2 belong to the whole process and stay open. kClosed also gives 0 here, and
// SlfClose() relies on that to free a handle after a failed close.
int close_unless_standard(int descriptor) {
  return descriptor > STDERR_FILENO ? ssOswClose(descriptor) : 0;
}

// The umask of the process can still take bits away from these.
ub4 permissions_of(ub4 kind) {
  switch (kind) {
    case SLF_PERMIT_GROUP: return 0660;
    case SLF_PERMIT_OWNER: return 0600;
    default: return 0644;
  }
}

int open_named(const char* name, const char* directory, ub4 flags, bool direct, ub4 permission_kind,
               SlosError* error) {
  FullName path;
  if (!path.build(name, directory, error, "SlfOpen")) return -1;
  const int descriptor =
      open_path(path.c_str(), static_cast<int>(flags), permissions_of(permission_kind));
  if (descriptor >= 0) return descriptor;
  // EINVAL gets its own class only if direct I/O was asked for. Otherwise it is not in kOpenErrors
  // and becomes SLOS_OTHER.
  const int code = direct && errno == EINVAL ? SLOS_NO_DIRECT_IO : class_of(errno, kOpenErrors);
  slosFillErr(error, code, errno, "open failed", "SlfOpen1");
  return -1;
}

// F_SETFL replaces the status flags as a set, so the present ones are read first and kept.
bool switch_to_direct_io(int descriptor) {
  const int flags = fcntl(descriptor, F_GETFL);
  return flags >= 0 && fcntl(descriptor, F_SETFL, flags | O_DIRECT) == 0;
}

}  // namespace

SlfDescriptor* SlfOpen(const char* name, const char* directory, ub4 flags, ub4 more_flags,
                       sb4 which, ub4 permission_kind, SlosError* error, ub4) {
  const bool direct = (flags & SLF_DIRECT_IO) != 0;
  // SLF_DIRECT_IO is taken out before the open. Direct I/O is switched on afterwards by fcntl(),
  // which also works for a standard stream that is not opened here.
  const ub4 system_flags = (flags & ~SLF_DIRECT_IO) | more_flags;
  // A standard stream needs no name: SLF_STANDARD_INPUT itself gives descriptor 0.
  const int descriptor = is_standard_stream(which) ? which - SLF_STANDARD_INPUT
                                                   : open_named(name, directory, system_flags,
                                                                direct, permission_kind, error);
  if (descriptor < 0) return nullptr;

  if (direct && !switch_to_direct_io(descriptor)) {
    slosFillErr(error, SLOS_NO_DIRECT_IO, errno, "direct I/O not supported", "SlfOpen4");
  } else if (SlfDescriptor* file = create<SlfDescriptor>(descriptor)) {
    return file;
  } else {
    report_no_memory(error, "SlfOpen2");
  }
  // Reached only after a failure that is already in the record, so the close cannot disturb the
  // errno reported.
  close_unless_standard(descriptor);
  return nullptr;
}

int SlfClose(SlfDescriptor* file, SlosError* error) {
  // The system releases a descriptor even when closing it fails.
  if (file == nullptr) {
    errno = EBADF;
  } else if (close_unless_standard(std::exchange(file->descriptor, kClosed)) == 0) {
    // The handle is freed only when the close succeeded. After a failure it stays allocated with
    // kClosed in it, and a second SlfClose() returns 0 and frees it.
    destroy(file);
    return 0;
  }
  return report_errno(error, kHandleErrors, "close failed", "SlfClose1");
}

// Makes a single read(), so the result can be less than `count`, and 0 means the end of the file.
// It is an sb8 so that a ub4 count fits beside -1.
sb8 SlfRead(SlfDescriptor* file, void* buffer, ub4 count, SlosError* error) {
  const ssize_t moved = read(descriptor_of(file), buffer, count);
  return moved >= 0 ? moved : report_errno(error, kHandleErrors, "read failed", "SlfRead1");
}

// As with reading, a short count is returned as it is, and the caller has to write the rest. A
// full disk is told apart as SLOS_NO_SPACE.
sb8 SlfWrite(SlfDescriptor* file, const void* buffer, ub4 count, SlosError* error) {
  const ssize_t moved = write(descriptor_of(file), buffer, count);
  return moved >= 0 ? moved : report_errno(error, kWriteErrors, "write failed", "SlfWrite");
}

// Returns 0 and not the new position. `whence` reaches lseek() unchanged, so it must have the
// system's values.
int SlfLseek(SlfDescriptor* file, ub4 whence, sb8 offset, ub1 negate, SlosError* error) {
  if (lseek(descriptor_of(file), seek_offset(offset, negate), static_cast<int>(whence)) >= 0) {
    return 0;
  }
  return report_errno(error, kHandleErrors, "lseek failed", "SlfLseek1");
}

int SlfLseekn(SlfDescriptor* file, ub4 whence, sb8 offset, ub1 negate, SlosError* error) {
  return SlfLseek(file, whence, offset, negate, error);
}

// With kNoClasses even a closed handle is recorded as SLOS_OTHER. Its EBADF is in os_error.
int SlfFsync(SlfDescriptor* file, SlosError* error) {
  if (fsync(descriptor_of(file)) == 0) return 0;
  return report_errno(error, kNoClasses, "fsync failed", "slfsync");
}
