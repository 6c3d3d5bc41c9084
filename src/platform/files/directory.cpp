/*
 * Lists and counts the entries of a directory and checks a path for links. SldirOpen() makes a
 * handle with a stream and a copy of the path. SldirRead() moves that stream forward, while
 * SldirCount() opens a second one from the path and so leaves the reading position alone.
 * SldirClose() ends the handle and clears the caller's pointer. Failures go through a Reporter,
 * which fills the record and gives the code to return, sorted by the table of that operation.
 */
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <tesselcore/directory.h>

#include <algorithm>

#include "base/bytes.h"
#include "base/owned_memory.h"
#include "base/scope_guard.h"
#include "platform/files/failure.h"
#include "platform/files/path.h"

// Owns the path but not the stream: destroying a handle does not call closedir(), so that has to
// happen first.
struct SldirHandle {
  tessel::Owned<char> path;
  DIR* stream;  // null after a close that failed
};

namespace tessel::platform {
namespace {

// class_of() answers SLOS_OTHER for an unlisted number, and the functions below return it as an
// SLDIR code. The two must therefore be equal.
static_assert(int{SLDIR_OTHER} == int{SLOS_OTHER});

constexpr ErrorClass kNotFound = {ENOENT, SLDIR_NOT_FOUND};
constexpr ErrorClass kDenied = {EACCES, SLDIR_PERMISSION_DENIED};
constexpr ErrorClass kTooLong = {ENAMETOOLONG, SLDIR_NAME_TOO_LONG};
constexpr ErrorClass kOpeningErrors[] = {kNotFound, kDenied, kTooLong};
constexpr ErrorClass kPathErrors[] = {
    kNotFound, kDenied, kTooLong, {ENOTDIR, SLDIR_NOT_A_DIRECTORY}};
constexpr ErrorClass kReadingErrors[] = {
    kNotFound, {EBADF, SLDIR_BAD_STREAM}, {EOVERFLOW, SLDIR_OVERFLOW}};
constexpr ErrorClass kCountingErrors[] = {kNotFound, kDenied};
constexpr ErrorClass kClosingErrors[] = {{EBADF, SLDIR_BAD_STREAM_AT_CLOSE}};

// Reports for one entry point. Each call returns the code that it recorded.
struct Reporter {
  // May be null: slosFillErr() then records nothing, and the code is still returned.
  SlosError* error;
  const char* location;

  int refuse(const char* reason, int code = SLDIR_FAILED) const {
    slosFillErr(error, code, 0, reason, location);
    return code;
  }

  int from_errno(ErrorClasses classes, const char* call) const {
    const int code = class_of(errno, classes);
    slosFillErr(error, code, errno, call, location);
    return code;
  }
};

// Null at the end, with errno 0, and on failure.
const dirent* next_entry(DIR* stream) {
  // readdir() returns null both at the end and on failure, and leaves errno alone at the end. Only
  // an errno cleared beforehand tells the two apart.
  errno = stream == nullptr ? EBADF : 0;
  return stream == nullptr ? nullptr : readdir(stream);
}

ub4 type_of(mode_t mode) {
  switch (mode & S_IFMT) {
    case S_IFIFO: return SLDIR_TYPE_FIFO;
    case S_IFCHR: return SLDIR_TYPE_CHARACTER_DEVICE;
    case S_IFDIR: return SLDIR_TYPE_DIRECTORY;
    case S_IFBLK: return SLDIR_TYPE_BLOCK_DEVICE;
    case S_IFREG: return SLDIR_TYPE_FILE;
    case S_IFLNK: return SLDIR_TYPE_SYMBOLIC_LINK;
    case S_IFSOCK: return SLDIR_TYPE_SOCKET;
    default: return SLDIR_TYPE_OTHER;
  }
}

// Looks the name up in the open directory, so the working directory does not matter, and describes
// a link itself instead of its target. The full name is used for this, not the copy in the entry.
// On failure the entry is partly written, and errno tells why.
bool describe(DIR* stream, const char* name, SldirEntry& entry) {
  copy_terminated(entry.name, name);
  struct stat status;
  if (fstatat(dirfd(stream), name, &status, AT_SYMLINK_NOFOLLOW) != 0) return false;
  entry.size = status.st_size;
  // Keeps the nine permission bits. A mode of 0104755 gives 0755 here and SLDIR_TYPE_FILE below,
  // and its set-user-ID bit is dropped.
  entry.permissions = status.st_mode & (S_IRWXU | S_IRWXG | S_IRWXO);
  entry.type = type_of(status.st_mode);
  return true;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel;
using namespace tessel::platform;

int SldirOpen(const char* path, SldirHandle** directory, SlosError* error) {
  const Reporter report = {error, "SldirOpen"};
  if (path == nullptr) return report.refuse("Path string is empty", SLDIR_NOT_FOUND);
  if (directory == nullptr) return report.refuse("Directory handle is null");
  if (error == nullptr) return SLDIR_FAILED;
  DIR* stream = opendir(path);
  if (stream == nullptr) return report.from_errno(kOpeningErrors, "directory open failed");

  const size_t path_size = std::strlen(path) + 1;
  Owned<SldirHandle> handle = make_owned<SldirHandle>(allocate_array<char>(path_size), stream);
  if (!handle || !handle->path) {
    // Nothing else would close the stream, as the handle holds it as a plain pointer.
    closedir(stream);
    return report.refuse("Memory allocation failure");
  }
  std::memcpy(handle->path.get(), path, path_size);
  *directory = handle.release();
  return 0;
}

// Returns the number of entries filled, or a code. With five entries left and a count of 3, the
// calls give 3, then 2, then SLDIR_END. A count of 0 gives 0 without reading. "." and ".." are
// passed on like other entries.
int SldirRead(SldirHandle** directory, SldirEntry* entries, ub4 count, SlosError* error) {
  const Reporter report = {error, "SldirRead"};
  if (directory == nullptr || *directory == nullptr) return report.refuse("Null Directory handle");
  if (entries == nullptr) return report.refuse("Empty Directory entry");
  DIR* stream = (*directory)->stream;
  // The result is an int, so a larger count is cut to what it can hold.
  const int wanted = static_cast<int>(std::min<ub4>(count, INT32_MAX));
  for (int filled = 0; filled < wanted;) {
    const dirent* found = next_entry(stream);
    if (found == nullptr && errno != 0)
      return report.from_errno(kReadingErrors, "readdir_r failed");
    if (found == nullptr) return filled == 0 ? SLDIR_END : filled;
    if (describe(stream, found->d_name, entries[filled])) {
      ++filled;
    } else if (errno != ENOENT) {  // which is an entry no more
      // An entry removed between readdir() and the look at it is skipped, and the next one takes
      // its place in the array. Another failure ends the call with its code, even if entries were
      // filled before.
      return report.from_errno(kPathErrors, "stat failed");
    }
  }
  return wanted;
}

int SldirCount(SldirHandle** directory, ub8* count, SlosError* error) {
  const Reporter report = {error, "SldirCount"};
  if (directory == nullptr || error == nullptr) return report.refuse("Null Directory handle");
  if (count == nullptr) return report.refuse("Count is null");
  if (*directory == nullptr) return report.refuse("Null Directory handle");

  // next_entry() clears errno, so the caller's value is put back on the way out. This guard is
  // declared before the one that closes the stream and thus runs after it, which also covers a
  // change made by closedir().
  ScopeGuard restore_errno([callers_errno = errno] { errno = callers_errno; });
  // A relative path is resolved again, from the working directory of this moment.
  DIR* stream = opendir((*directory)->path.get());
  if (stream == nullptr) return report.from_errno(kOpeningErrors, "directory open failed");
  ScopeGuard close_stream([stream] { closedir(stream); });
  ub8 found = 0;
  while (next_entry(stream) != nullptr) ++found;
  // The loop ends in the same way at the end and on failure. Here errno is still that of the last
  // next_entry(), as the guards have not run yet.
  if (errno != 0) return report.from_errno(kCountingErrors, "readdir_r failed");
  *count = std::max<ub8>(found, 1);
  return 0;
}

int SldirClose(SldirHandle** directory, SlosError* error) {
  const Reporter report = {error, "SldirClose"};
  if (directory == nullptr || *directory == nullptr)
    return report.refuse("Directory handle is null");
  // The system releases a stream even when closing it fails.
  DIR* stream = std::exchange((*directory)->stream, nullptr);
  // After a failed close the handle stays, with a null stream. Reading from it then gives
  // SLDIR_BAD_STREAM, and a second SldirClose() skips this step and frees it.
  if (stream != nullptr && closedir(stream) != 0) {
    return report.from_errno(kClosingErrors, "closedir failed");
  }
  destroy(std::exchange(*directory, nullptr));
  return 0;
}

// Returns 0 only for a path that is already in canonical form. One that cannot be resolved gets a
// code by its errno, and one that resolves to something else gets SLDIR_FAILED.
int SldirPthChk(const char* path, SlosError* error) {
  const Reporter report = {error, "SldirPthChk"};
  if (path == nullptr || *path == '\0') {
    return report.refuse("Input string is empty or null", SLDIR_NOT_FOUND);
  }
  const PathForm form = form_of_path(path);
  if (form == PathForm::kUnresolved) return report.from_errno(kPathErrors, "realpath failed");
  return form == PathForm::kCanonical ? 0 : report.refuse("Path has symlinks");
}
