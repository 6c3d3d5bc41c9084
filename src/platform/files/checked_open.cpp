// Opens a file in a place where others may plant links. The name is checked first, for a precise
// report. Since it can change at any moment, the file is then opened without following a link or
// emptying anything, and what was really opened is checked again.
#include <fcntl.h>
#include <sys/stat.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include <optional>

#include "base/byte_writer.h"
#include "platform/files/failure.h"
#include "platform/files/path.h"
#include "platform/files/stream.h"

namespace tessel::platform {
namespace {

using Status = struct stat;

constexpr ub4 kNewFilePermissions = 0666;  // as fopen() gives

// Each check returns 0, or -1 with the record filled.

int check_parent_references(std::string_view path, SlosError* error) {
  const size_t name_start = path.rfind('/') + 1;
  if (path.find("..") > name_start) return 0;
  constexpr const char* kReason = "parent directory references exist";
  report_refusal(error, kReason, "slsfopen2");
  slosOtherInfo(error, kReason);
  return -1;
}

int check_directory(std::string_view path, SlosError* error) {
  char buffer[2 * kFullNameSize];
  ByteWriter directory(buffer);
  if (!path.starts_with('/')) {
    char working[kFullNameSize];
    if (getcwd(working, sizeof working) == nullptr) {
      return report_errno(error, kNoClasses, "getcwd failed", "slsfopen3");
    }
    directory.append(working);
    directory.put('/');
  }
  directory.append(path.substr(0, path.rfind('/') + 1));

  const PathForm form = form_of_path(directory.text());
  if (form == PathForm::kUnresolved) {
    return report_errno(error, kNoClasses, "realpath failed", "slsfopen3");
  }
  return form == PathForm::kCanonical ? 0 : report_refusal(error, "soft link in path", "slsfopen4");
}

int refuse_soft_link(SlosError* error) {
  return report_refusal(error, "soft link detected", "slsfopen4");
}

int check_kind(const Status& status, SlosError* error) {
  if (S_ISLNK(status.st_mode)) return refuse_soft_link(error);
  if (S_ISDIR(status.st_mode)) return report_refusal(error, "Input is a Directory", "slsfopen5");
  if (status.st_nlink > 1) return report_refusal(error, "hard links detected", "slsfopen5");
  return 0;
}

// Leaves `named` empty for a file that does not exist yet.
int check_name(const char* path, ub4 mode_flags, std::optional<Status>& named, SlosError* error) {
  if (check_parent_references(path, error) != 0) return -1;
  if ((mode_flags & SLF_CHECK_DIRECTORY) != 0 && check_directory(path, error) != 0) return -1;
  Status status;
  if (lstat(path, &status) != 0) {
    return errno == ENOENT ? 0 : report_errno(error, kNoClasses, "lstat failed", "slsfopen3");
  }
  named = status;
  return check_kind(status, error);
}

int report_open_failure(SlosError* error) {
  return report_errno(error, kOpenErrors, "open failed", "SlfFopen1");
}

// Checks what was opened, and only then does to it what fopen() would have done.
int accept_opened(int descriptor, const std::optional<Status>& named, int open_flags,
                  SlosError* error) {
  Status status;
  if (fstat(descriptor, &status) != 0) {
    return report_errno(error, kNoClasses, "fstat failed", "slsfopen6");
  }
  if (named && (named->st_dev != status.st_dev || named->st_ino != status.st_ino)) {
    return report_refusal(error, "target altered", "slsfopen7");
  }
  if (check_kind(status, error) != 0) return -1;
  if (!S_ISREG(status.st_mode)) return 0;
  if ((open_flags & O_TRUNC) != 0 && ftruncate(descriptor, 0) != 0) {
    return report_open_failure(error);
  }
  if ((open_flags & O_ACCMODE) == O_WRONLY) lseek(descriptor, 0, SEEK_END);
  return 0;
}

FILE* open_checked(const char* path, StreamMode mode, const std::optional<Status>& named,
                   SlosError* error) {
  const int flags = (mode.open_flags & ~O_TRUNC) | O_NOFOLLOW;
  const int descriptor = open_path(path, flags, kNewFilePermissions);
  if (descriptor < 0) {
    errno == ELOOP ? refuse_soft_link(error) : report_open_failure(error);
    return nullptr;
  }
  if (accept_opened(descriptor, named, mode.open_flags, error) == 0) {
    if (FILE* file = ssOswFdopen(descriptor, mode.letters)) return file;
    report_open_failure(error);
  }
  ssOswClose(descriptor);
  return nullptr;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

SlfStream* SlfFopen2(const char* name, const char* directory, ub4 mode, ub4 mode_flags, sb4 which,
                     SlosError* error, ub4 packed_flags) {
  if (is_standard_stream(which) || (packed_flags & (SLF_PACKED | SLF_PACKED_DEFAULT)) != 0) {
    return SlfFopen(name, directory, mode, mode_flags, which, error, packed_flags);
  }
  FullName path;
  if (!path.build(name, directory, error, "SlfFopen")) return nullptr;
  std::optional<Status> named;
  if (check_name(path.c_str(), mode_flags, named, error) != 0) return nullptr;
  FILE* file = open_checked(path.c_str(), stream_mode(mode, mode_flags), named, error);
  return file == nullptr ? nullptr : wrap_stream(file, error, "SlfFopen2");
}
