// Files that several writers append to and move aside. -1 and false leave errno.
#pragma once

#include <fcntl.h>
#include <tesselcore/os_calls.h>

#include "platform/system/file_system.h"

namespace tessel::platform {

// Each write appends, and reaches the disk before it returns.
inline constexpr int kAppendingFlags = O_RDWR | O_APPEND | O_DSYNC | O_CLOEXEC;

inline int open_for_appending(const char* path) {
  return ssOswOpen(path, kAppendingFlags, S_IRUSR | S_IWUSR);
}

// The file must not exist yet, and is private to its owner.
inline int create_for_appending(const char* path) {
  return ssOswOpen(path, kAppendingFlags | O_CREAT | O_EXCL, S_IRUSR | S_IWUSR);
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
