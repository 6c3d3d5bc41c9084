// Plain calls on the file system, for modules that keep no error record. False leaves errno.
#pragma once

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <climits>
#include <cstdlib>

#include "platform/system/descriptor.h"

namespace tessel::platform {

using FileStatus = struct stat;

inline bool get_status(const char* path, FileStatus& status) { return ::stat(path, &status) == 0; }
inline bool get_status(int descriptor, FileStatus& status) {
  return ::fstat(descriptor, &status) == 0;
}
// Of a symbolic link itself.
inline bool get_link_status(const char* path, FileStatus& status) {
  return ::lstat(path, &status) == 0;
}

inline bool is_own_file(const FileStatus& status) { return status.st_uid == ::geteuid(); }

inline bool set_permissions(const char* path, mode_t bits) { return ::chmod(path, bits) == 0; }
inline bool set_permissions(int descriptor, mode_t bits) { return ::fchmod(descriptor, bits) == 0; }

inline bool set_owner(int descriptor, uid_t owner, gid_t group) {
  return ::fchown(descriptor, owner, group) == 0;
}
inline bool set_group(int descriptor, gid_t group) { return set_owner(descriptor, -1, group); }

inline bool set_length(const char* path, int64_t length) { return ::truncate(path, length) == 0; }
inline bool set_length(int descriptor, int64_t length) {
  return ::ftruncate(descriptor, length) == 0;
}

// The path of the file that `path` leads to, through links or without, which also means that file
// after a chdir(). Where the system does not tell, it is `path` itself, unless that is a link.
inline bool find_real_path(const char* path, char (&real_path)[PATH_MAX]) {
  if (::realpath(path, real_path) != nullptr) return true;
  FileStatus status;
  return get_link_status(path, status) && !S_ISLNK(status.st_mode) &&
         copy_terminated(real_path, path) == std::strlen(path);
}

inline bool remove_file(const char* path) { return ::unlink(path) == 0; }

// Fails with EEXIST when `to` is taken, even by a link to nothing. Only on a file system that
// cannot do this in one step may something appear between the look and the rename.
inline bool rename_exclusively(const char* from, const char* to) {
  if (::renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  FileStatus status;
  if (!get_link_status(to, status)) return rename_path(from, to);
  errno = EEXIST;
  return false;
}

inline bool make_directory(const char* path, mode_t bits) { return ::mkdir(path, bits) == 0; }

inline bool get_current_directory(std::span<char> path) {
  return ::getcwd(path.data(), path.size()) != nullptr;
}

// The names in a directory, but for "." and "..".
class DirectoryNames {
 public:
  explicit DirectoryNames(const char* path) : directory_(::opendir(path)) {}
  DirectoryNames(const DirectoryNames&) = delete;
  DirectoryNames& operator=(const DirectoryNames&) = delete;
  ~DirectoryNames() {
    if (is_open()) ::closedir(directory_);
  }

  bool is_open() const { return directory_ != nullptr; }

  // Valid until the next call. Empty at the end, and after a failure.
  std::string_view next() {
    while (const dirent* entry = ::readdir(directory_)) {
      const std::string_view name = entry->d_name;
      if (name != "." && name != "..") return name;
    }
    return {};
  }

 private:
  DIR* directory_;
};

}  // namespace tessel::platform
