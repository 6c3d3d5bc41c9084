// Opens a file in a place where others may plant links. The path is checked first, for a precise
// report. Since it can change at any moment, the guarded open checks again what it really opens.
#include <fcntl.h>
#include <tesselcore/os_calls.h>
#include <unistd.h>

#include "base/byte_writer.h"
#include "platform/files/failure.h"
#include "platform/files/guarded_open.h"
#include "platform/files/path.h"
#include "platform/files/stream.h"

namespace tessel::platform {
namespace {

// The process's umask still takes bits away: with 022 a new file gets 0644.
constexpr ub4 kNewFilePermissions = 0666;  // as fopen() gives

// Each check returns 0, or -1 with the record filled.

int check_parent_references(std::string_view path, SlosError* error) {
  // Without a slash rfind() gives npos, and adding 1 wraps it to 0, so the whole path is the name.
  const size_t name_start = path.rfind('/') + 1;
  // Only the first ".." counts, and it passes only behind the first character of the name. In
  // "/a/b.." the name starts at 3 and the dots at 4, which passes. "/a/..b" has both at 3 and is
  // refused, as is "/a/../b". A path without dots gives npos, which is larger than any start.
  if (path.find("..") > name_start) return 0;
  constexpr const char* kReason = "parent directory references exist";
  report_refusal(error, kReason, "slsfopen2");
  slosOtherInfo(error, kReason);
  return -1;
}

// Checks the folder part alone, since the file need not exist yet. A relative path is put behind
// the working directory first, so links above that directory are looked at too. The buffer has
// room for two full names because both parts can be long.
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
  // The refusal is recorded with os_error 0, since no system call has failed.
  return form == PathForm::kCanonical ? 0 : report_refusal(error, "soft link in path", "slsfopen4");
}

int report_open_failure(SlosError* error) {
  return report_errno(error, kOpenErrors, "open failed", "SlfFopen1");
}

// Turns the refusal of open_guarded() into a record. It must run before another system call
// changes errno, which several cases read. A missing folder is reported like a missing file, so
// that the caller gets SLOS_NO_SUCH_FILE. The default takes kOpen and kEmptying.
int report_refused(const GuardedFile& file, SlosError* error) {
  switch (file.refusal) {
    case Refusal::kSoftLink: return report_refusal(error, "soft link detected", "slsfopen4");
    case Refusal::kHardLinks: return report_refusal(error, "hard links detected", "slsfopen5");
    case Refusal::kDirectory: return report_refusal(error, "Input is a Directory", "slsfopen5");
    case Refusal::kPipe: return report_refusal(error, "named pipe detected", "slsfopen5");
    case Refusal::kAltered: return report_refusal(error, "target altered", "slsfopen7");
    case Refusal::kFolder:
      if (errno == ENOENT) return report_open_failure(error);
      [[fallthrough]];
    case Refusal::kStatus:
      return file.was_open ? report_errno(error, kNoClasses, "fstat failed", "slsfopen6")
                           : report_errno(error, kNoClasses, "lstat failed", "slsfopen3");
    default: return report_open_failure(error);
  }
}

FILE* open_checked(const char* path, StreamMode mode, FolderLinks links, SlosError* error) {
  const GuardedFile opened = open_guarded(path, mode.open_flags, kNewFilePermissions, links);
  if (opened.refusal != Refusal::kNone) {
    report_refused(opened, error);
    return nullptr;
  }
  // A write-only stream starts at the end of what the file holds. In a file that was just emptied
  // this is offset 0.
  if ((mode.open_flags & O_ACCMODE) == O_WRONLY) lseek(opened.descriptor, 0, SEEK_END);
  FILE* file = ssOswFdopen(opened.descriptor, mode.letters);
  if (file == nullptr) {
    // Recorded before the close, which could change errno. The descriptor is still ours, because
    // no stream has taken it over.
    report_open_failure(error);
    ssOswClose(opened.descriptor);
  }
  return file;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

SlfStream* SlfFopen2(const char* name, const char* directory, ub4 mode, ub4 mode_flags, sb4 which,
                     SlosError* error, ub4 packed_flags) {
  // Standard streams and packed files have no path to guard here, so SlfFopen() handles them.
  if (is_standard_stream(which) || (packed_flags & (SLF_PACKED | SLF_PACKED_DEFAULT)) != 0) {
    return SlfFopen(name, directory, mode, mode_flags, which, error, packed_flags);
  }
  FullName path;
  if (!path.build(name, directory, error, "SlfFopen")) return nullptr;
  if (check_parent_references(path.c_str(), error) != 0) return nullptr;
  // This one flag has two effects: the folder is checked by name now, and open_guarded() later
  // refuses links on the way to it. Without it, links in the folder part are followed, but a link
  // as the file itself is still refused.
  const bool names_real_folder = (mode_flags & SLF_CHECK_DIRECTORY) != 0;
  if (names_real_folder && check_directory(path.c_str(), error) != 0) return nullptr;
  FILE* file = open_checked(path.c_str(), stream_mode(mode, mode_flags),
                            names_real_folder ? FolderLinks::kRefuse : FolderLinks::kFollow, error);
  return file == nullptr ? nullptr : wrap_stream(file, error, "SlfFopen2");
}
