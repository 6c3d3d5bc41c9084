/*
 * Opens a file relative to a folder that is held open, so that a change to the path above it has
 * no effect any more. open_guarded() looks at the name, opens it with flags that neither empty nor
 * wait, and compares the open file with the one it looked at. Only then are the caller's remaining
 * flags carried out. If the file appears or vanishes in between, the round starts again. Refusals
 * travel as a Refusal with the reason in errno, so the closing of descriptors on the way must not
 * change errno.
 */
#include "platform/files/guarded_open.h"

#include <poll.h>

#include <climits>
#include <string_view>

#include "platform/system/file_system.h"

namespace tessel::platform {
namespace {

// O_PATH gives a descriptor that serves as a starting point for openat() and fstatat() and needs
// no read permission on the folder.
constexpr int kHolding = O_PATH | O_DIRECTORY | O_CLOEXEC;
constexpr int kMostAttempts = 100;  // while others create and remove the file
// While a file server that has a lease on the file gives it back, for which it has 45 seconds.
constexpr int kMostNaps = 6000;
// 6000 naps of 10 ms make 60 seconds, which is longer than the 45 that the server has.
constexpr int kNap = 10;  // milliseconds

void close_keeping_errno(int descriptor) {
  const int reason = errno;
  ::close(descriptor);
  errno = reason;
}

// The view need not end in a terminator, so it is copied first. A name that was cut short could be
// that of another folder, hence the comparison of lengths.
int open_folder(int from, std::string_view name, int flags) {
  char text[PATH_MAX];
  if (copy_terminated(text, name) == name.size()) return ::openat(from, text, kHolding | flags);
  errno = ENAMETOOLONG;
  return -1;
}

// Goes from folder to folder, so that a link on the way ends the walk.
int walk_to(std::string_view path) {
  int folder = open_folder(AT_FDCWD, path.starts_with('/') ? "/" : ".", 0);
  while (folder >= 0) {
    // Skips a run of slashes, also at the end. For "/srv//data/" the walk opens "/", then "srv",
    // then "data", and stops because only a slash is left.
    path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
    if (path.empty()) break;
    const std::string_view name = path.substr(0, path.find('/'));
    path.remove_prefix(name.size());
    // A link makes this open fail, the loop ends with -1, and errno still has the reason after the
    // close of the folder before it.
    const int next = open_folder(folder, name, O_NOFOLLOW);
    close_keeping_errno(folder);
    folder = next;
  }
  return folder;
}

// The folder of a path, held open, and the name in it.
class HeldFolder {
 public:
  HeldFolder(std::string_view path, FolderLinks links) {
    const size_t name_start = path.rfind('/') + 1;
    const std::string_view folder = path.substr(0, name_start);
    // Points into the caller's path, which must end in a terminator and outlive this object.
    // "/a/b" gives the folder "/a/" and the name "b". "/a/" gives the name ".", so the folder
    // itself is looked at and open_guarded() refuses it as a directory.
    name_ = name_start == path.size() ? "." : path.data() + name_start;
    descriptor_ = links == FolderLinks::kRefuse
                      ? walk_to(folder)
                      : open_folder(AT_FDCWD, folder.empty() ? "." : folder, 0);
  }
  HeldFolder(const HeldFolder&) = delete;
  HeldFolder& operator=(const HeldFolder&) = delete;
  ~HeldFolder() {
    if (is_open()) close_keeping_errno(descriptor_);
  }

  bool is_open() const { return descriptor_ >= 0; }
  bool get_link_status(FileStatus& status) const {
    return ::fstatat(descriptor_, name_, &status, AT_SYMLINK_NOFOLLOW) == 0;
  }
  int open(int flags, mode_t permissions) const {
    for (int naps = 0;;) {
      const int file = ::openat(descriptor_, name_, flags, permissions);
      if (file >= 0) return file;
      if (errno == EINTR) continue;
      // With O_NONBLOCK a lease shows as EWOULDBLOCK instead of a wait in the system. Interrupted
      // calls are repeated without being counted as naps.
      if (errno != EWOULDBLOCK || ++naps > kMostNaps) return file;
      ::poll(nullptr, 0, kNap);
    }
  }

 private:
  int descriptor_;
  const char* name_;
};

Refusal refuse(Refusal refusal, int reason) {
  errno = reason;
  return refusal;
}

// The order matters. A directory usually has a link count above 1 and would otherwise be reported
// as a file with hard links.
Refusal check_kind(const FileStatus& status) {
  if (S_ISLNK(status.st_mode)) return refuse(Refusal::kSoftLink, ELOOP);
  if (S_ISDIR(status.st_mode)) return refuse(Refusal::kDirectory, EISDIR);
  if (S_ISFIFO(status.st_mode)) return refuse(Refusal::kPipe, ENXIO);
  if (status.st_nlink > 1) return refuse(Refusal::kHardLinks, EMLINK);
  return Refusal::kNone;
}

// `named` is null for a file that this call has created, as there was nothing to compare with.
// Device and inode together identify a file. The kind is checked again because a second name can
// have been added since the first look.
Refusal check_opened(int descriptor, const FileStatus* named) {
  FileStatus status;
  if (!get_status(descriptor, status)) return Refusal::kStatus;
  if (named != nullptr && (named->st_dev != status.st_dev || named->st_ino != status.st_ino)) {
    return refuse(Refusal::kAltered, ESTALE);
  }
  return check_kind(status);
}

// What the flags of open() would have done, now that the file is the right one.
Refusal finish_open(int descriptor, int flags) {
  FileStatus status;
  if ((flags & O_TRUNC) != 0 && get_status(descriptor, status) && S_ISREG(status.st_mode) &&
      !set_length(descriptor, 0)) {
    return Refusal::kEmptying;
  }
  // A caller who asked for O_NONBLOCK keeps it. For the others it was only added for the open and
  // is removed here.
  if ((flags & O_NONBLOCK) != 0) return Refusal::kNone;
  const int mode = ::fcntl(descriptor, F_GETFL);
  const bool waits = mode >= 0 && ::fcntl(descriptor, F_SETFL, mode & ~O_NONBLOCK) == 0;
  return waits ? Refusal::kNone : Refusal::kOpen;
}

// A file that is there is not created, and one that is not there is created by this call or not at
// all.
int flags_for(bool exists, int flags) {
  // Without O_CREAT, or with the caller's own O_EXCL, the flags already say exactly what is
  // wanted.
  if ((flags & O_CREAT) == 0 || (flags & O_EXCL) != 0) return flags;
  return exists ? flags & ~O_CREAT : flags | O_EXCL;
}

}  // namespace

GuardedFile open_guarded(const char* path, int flags, mode_t permissions, FolderLinks links) {
  const HeldFolder folder(path, links);
  if (!folder.is_open()) return {.refusal = Refusal::kFolder};
  // O_TRUNC is held back until the file has passed the checks. O_NONBLOCK keeps a pipe put in
  // place of the file from blocking the open.
  const int careful_flags = (flags & ~O_TRUNC) | O_NOFOLLOW | O_NONBLOCK;
  for (int attempt = 1;; ++attempt) {
    FileStatus named;
    const bool exists = folder.get_link_status(named);
    if (!exists && errno != ENOENT) return {.refusal = Refusal::kStatus};
    Refusal refusal = exists ? check_kind(named) : Refusal::kNone;
    if (refusal != Refusal::kNone) return {.refusal = refusal};

    const int exact_flags = flags_for(exists, careful_flags);
    const int descriptor = folder.open(exact_flags, permissions);
    if (descriptor < 0) {
      // A file that was there gives ENOENT if it has vanished, and one that was missing gives
      // EEXIST if it has appeared. This is tried again only if flags_for() changed the flags.
      // Otherwise it is the answer that the caller's own flags ask for.
      const bool has_changed = exact_flags != careful_flags && errno == (exists ? ENOENT : EEXIST);
      if (has_changed && attempt < kMostAttempts) continue;
      return {.refusal = errno == ELOOP ? Refusal::kSoftLink : Refusal::kOpen};
    }
    refusal = check_opened(descriptor, exists ? &named : nullptr);
    if (refusal == Refusal::kNone) refusal = finish_open(descriptor, flags);
    if (refusal == Refusal::kNone) return {.descriptor = descriptor};
    close_keeping_errno(descriptor);
    return {.refusal = refusal, .was_open = true};
  }
}

// The flags go to the open unchanged and the last name gets none of the checks above, so a link
// there is followed unless the flags have O_NOFOLLOW. The folder is closed on return without
// touching errno.
int open_in_real_folder(const char* path, int flags, mode_t permissions) {
  const HeldFolder folder(path, FolderLinks::kRefuse);
  return folder.is_open() ? folder.open(flags, permissions) : -1;
}

}  // namespace tessel::platform
