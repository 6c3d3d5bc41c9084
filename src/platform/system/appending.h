// Files that several writers append to and move aside. -1 and false leave errno.
#pragma once

#include <fcntl.h>
#include <sys/file.h>
#include <tesselcore/os_calls.h>

#include <algorithm>

#include "platform/system/file_system.h"

namespace tessel::platform {

// Each write appends, and reaches the disk before it returns.
inline constexpr int kAppendingFlags = O_RDWR | O_APPEND | O_DSYNC | O_CLOEXEC;

// Where others may write, what bears the name may have been planted. So it has to be a plain file
// that has no second name, and belongs to this user or to the owner of its directory (else EPERM).
// The call waits for no reader of a pipe, nor for a file server's lease to end (EWOULDBLOCK).
inline int open_for_appending(const char* directory, const char* path) {
  const int descriptor = ssOswOpen(path, kAppendingFlags | O_NOFOLLOW | O_NONBLOCK, 0);
  FileStatus status;
  FileStatus folder;
  const auto has_rightful_owner = [&] {
    return is_own_file(status) || (get_status(directory, folder) && folder.st_uid == status.st_uid);
  };
  if (descriptor < 0 || (get_status(descriptor, status) && S_ISREG(status.st_mode) &&
                         status.st_nlink <= 1 && has_rightful_owner())) {
    return descriptor;
  }
  ssOswClose(descriptor);
  errno = EPERM;
  return -1;
}

// The file must not exist yet, and is private to its owner.
inline int create_for_appending(const char* path) {
  return ssOswOpen(path, kAppendingFlags | O_CREAT | O_EXCL, S_IRUSR | S_IWUSR);
}

// An advisory lock on the open file, which ends with its holder's process. Fails only while another
// has it (EWOULDBLOCK): on a file system without locks, writers do without.
inline bool try_to_lock(int descriptor) {
  return ::flock(descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

// Closing is not enough: the child of a fork may share the open file.
inline void unlock(int descriptor) { ::flock(descriptor, LOCK_UN); }

// Whether the file has these few bytes at `offset`.
inline bool has_bytes_at(int descriptor, int64_t offset, ByteSpan expected) {
  uint8_t found[64];
  return expected.size() <= sizeof found &&
         ::pread(descriptor, found, expected.size(), offset) == std::ssize(expected) &&
         std::equal(expected.begin(), expected.end(), found);
}

// Never replaces a file (EEXIST). The new name is first claimed with an empty file, which every
// file system can create exclusively.
inline bool rename_to_new_path(const char* from, const char* to) {
  const int claim = create_for_appending(to);
  if (claim < 0) return false;
  ssOswClose(claim);
  if (rename_path(from, to)) return true;
  const int error = errno;
  remove_file(to);
  errno = error;
  return false;
}

}  // namespace tessel::platform
