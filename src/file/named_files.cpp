// Operations on files that are named and not open: measuring, cutting, deleting, copying, renaming.
#include <fcntl.h>
#include <tesselcore/os_calls.h>

#include <functional>

#include "base/scope_guard.h"
#include "file/channel.h"
#include "file/name.h"
#include "platform/system/file_system.h"

namespace tessel::file {
namespace {

using platform::FileStatus;

constexpr size_t kCopyBlockSize = 65536;

// These two need the name's mutex, and report under `routine`.
sword require_file(const Step& step, lfiname& name, const char* routine,
                   uint32_t when_missing = kErrorNoSuchFile) {
  const sword found = find_file(step, name);
  if (found == LFI_FAILED) return step.fail(kErrorCallFailed, routine);
  return found == LFI_FOUND ? 0 : fail_on(step, when_missing, name);
}

// Needs the name's mutex, under which opening and closing change the mark.
sword require_unused(const Step& step, const lfiname& name, const char* routine) {
  return name.in_use ? step.fail(kErrorWrongState, routine, "opened") : 0;
}

// Takes the mutex itself, so a caller must not hold it. The status is filled only when 0 is
// returned.
sword read_status(const Step& step, lfiname& name, const char* routine, FileStatus& status) {
  const LockGuard lock(name.mutex);
  if (require_file(step, name, routine) != 0) return LFI_FAILED;
  if (platform::get_status(name.full_name.c_str(), status)) return 0;
  step.fail(kErrorStatus);
  return step.fail(kErrorCallFailed, routine);
}

// A read may bring less than a block, so only the bytes it brought are written. With full reads,
// 70000 bytes pass as 65536 and 4464, and a count of 0 ends the loop.
sword copy_content(const Step& step, int source, int target, MutableByteSpan buffer) {
  for (;;) {
    const ssize_t count = platform::read_some(source, buffer);
    if (count <= 0) return count == 0 ? 0 : step.fail_system(kErrorRead, "slfifcp");
    if (!platform::write_fully(target, buffer.first(count))) {
      return step.fail_system(kErrorWrite, "slfifcp");
    }
  }
}

// The target is opened last, so a source that cannot be opened or a lack of memory leaves no new
// file behind.
sword copy_file(const Step& step, const char* source_name, const char* target_name) {
  const int source = open_descriptor(source_name, O_RDONLY | O_CLOEXEC, 0);
  if (source < 0) return step.fail_system(kErrorOpen);
  const ScopeGuard close_source([&] { ssOswClose(source); });
  FileStatus status;
  if (!platform::get_status(source, status)) return step.fail(kErrorStatus);
  const Owned<uint8_t> buffer = allocate_array<uint8_t>(kCopyBlockSize);
  if (!buffer) return step.fail(kErrorOutOfMemory, "slfifcp");

  // O_EXCL refuses a target that has appeared since the search. The system takes the umask off the
  // source's permission bits.
  const int target = ssOswOpen(target_name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC,
                               status.st_mode & kPermissionBits);
  if (target < 0) return step.fail_system(kErrorOpen);
  const sword result = copy_content(step, source, target, {buffer.get(), kCopyBlockSize});
  // A failed write may show only at the close, so its result counts too. The close stands first
  // because it is due even after a failed copy, whose own error is then kept.
  if (ssOswClose(target) != 0 && result == 0) return step.fail_system(kErrorWrite, "slfifcp");
  return result;
}

// Runs `work` with both names locked, if the source exists and the target does not.
template <typename Work>
sword with_source_and_target(const Step& step, lfiname& source, lfiname& target,
                             const char* routine, Work work) {
  // One name for both would lock one mutex twice. A file found as the source is the target as
  // well, so this ends in a failure either way.
  if (&source == &target) {
    const LockGuard lock(source.mutex);
    if (require_file(step, source, routine) != 0) return LFI_FAILED;
    return fail_on(step, kErrorTargetExists, target);
  }
  // In the order of their addresses, so that calls in opposite directions cannot block each other.
  const bool source_first = std::less<>()(&source, &target);
  // The work needs a target that is not found, whose full name the search has left in the last
  // directory tried: with a/ and b/ and the file in neither, an unbound target is made in b/.
  const auto find_both_and_work = [&] {
    if (require_file(step, source, routine) != 0) return LFI_FAILED;
    const sword found = find_file(step, target);
    if (found == LFI_FAILED) return step.fail(kErrorCallFailed, routine);
    if (found == LFI_FOUND) return fail_on(step, kErrorTargetExists, target);
    return work(source.full_name.c_str(), target.full_name.c_str());
  };
  return with_locks(find_both_and_work, (source_first ? source : target).mutex,
                    (source_first ? target : source).mutex);
}

}  // namespace
}  // namespace tessel::file

using namespace tessel;
using namespace tessel::file;

// The arguments are tested first in the condition, so a null name is not read. On failure the
// caller's length keeps its old value.
sword lfilenn(lfictx* context, lfiname* name, ub8* length) {
  const Operation step(context);
  FileStatus status;
  if (!step.accepts(name != nullptr && length != nullptr, "lfilen().") ||
      read_status(step, *name, "lfilen()", status) != 0) {
    return LFI_FAILED;
  }
  *length = status.st_size;
  return 0;
}

sword lfilen(lfictx* context, lfiname* name, ub8* length) { return lfilenn(context, name, length); }

sword lfigblsz(lfictx* context, lfiname* name, ub4* block_size) {
  const Operation step(context);
  FileStatus status;
  if (!step.accepts(name != nullptr && block_size != nullptr, "lfigblsz().") ||
      read_status(step, *name, "lfigblsz()", status) != 0) {
    return LFI_FAILED;
  }
  *block_size = status.st_blksize;
  return 0;
}

// The mutex is held from the search to the cut, so the file cannot be opened through this name in
// between.
sword lfitrimn(lfictx* context, lfiname* name, sb8 length) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfitrim().")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  if (require_file(step, *name, "lfitrim()") != 0) return LFI_FAILED;
  if (require_unused(step, *name, "lfitrim()") != 0) return LFI_FAILED;
  if (platform::set_length(name->full_name.c_str(), length)) return 0;
  step.fail(kErrorTruncate);
  return step.fail(kErrorCallFailed, "lfitrim()");
}

sword lfitrim(lfictx* context, lfiname* name, sb8 length) {
  return lfitrimn(context, name, length);
}

// Does without require_file(), because a missing file is reported here with the routine in place
// of the extension.
sword lfichmod(lfictx* context, lfiname* name, ub4 permissions) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfichmod")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  const sword found = find_file(step, *name);
  if (found == LFI_FAILED) return found;
  if (found == LFI_NOT_FOUND) return step.fail(kErrorNoSuchFile, name->base.c_str(), "lfichmod");
  const char* path = name->full_name.c_str();
  FileStatus status;
  if (!platform::get_status(path, status)) return step.fail(kErrorCallFailed, "stat failed");
  if (S_ISDIR(status.st_mode)) return step.fail(kErrorCallFailed, "Path is dir");
  if (!platform::set_permissions(path, permissions)) {
    return step.fail(kErrorCallFailed, "chmod failed");
  }
  return 0;
}

sword lfidel(lfictx* context, lfiname* name) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfidel()")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  // There is no search here: the full name is deleted as it stands. Before binding it is merely
  // where the last search stopped, or empty, so it settles on no file.
  if (!name->bound) return step.fail(kErrorNotBound, "lfidel()", "not bound to a file");
  if (require_unused(step, *name, "lfidel()") != 0) return LFI_FAILED;
  if (remove_file(step, name->full_name.c_str()) == 0) return 0;
  return step.fail(kErrorCallFailed, "lfidel()");
}

// Unlike lfidel() it searches, and so takes a name that is not bound, but the file found must pass
// is_own_file().
sword lfidlb(lfictx* context, lfiname* name) {
  const Operation step(context);
  if (!step.accepts(name != nullptr, "lfidlb()")) return LFI_FAILED;
  const LockGuard lock(name->mutex);
  if (require_file(step, *name, "lfidlb()", kErrorNothingToDelete) != 0) return LFI_FAILED;
  FileStatus status;
  const bool has_status = platform::get_status(name->full_name.c_str(), status);
  if (!has_status) step.fail(kErrorStatus);
  // A status that could not be read counts as not owned and leaves both records. The order of the
  // test keeps an unfilled status from being looked at.
  if (!has_status || !platform::is_own_file(status)) return fail_on(step, kErrorNotOwner, *name);
  if (require_unused(step, *name, "lfidlb()") != 0) return LFI_FAILED;
  if (remove_file(step, name->full_name.c_str()) == 0) return 0;
  return step.fail(kErrorCallFailed, "lfidlb().");
}

sword lfifcp(lfictx* context, lfiname* source, lfiname* target) {
  const Operation step(context);
  if (!step.accepts(source != nullptr && target != nullptr, "lfifcp().")) return LFI_FAILED;
  // Runs with both mutexes held. Only the source is tested for use, and after the search, so a
  // missing source or a taken target is reported first.
  const auto copy = [&](const char* from, const char* to) {
    if (require_unused(step, *source, "lfifcp()") != 0) return LFI_FAILED;
    return copy_file(step, from, to) == 0 ? 0 : step.fail(kErrorCallFailed, "lfifcp()");
  };
  return with_source_and_target(step, *source, *target, "lfifcp()", copy);
}

sword lfiren(lfictx* context, lfiname* source, lfiname* target) {
  const Operation step(context);
  if (!step.accepts(source != nullptr && target != nullptr, "lfiren().")) return LFI_FAILED;
  const auto rename = [&](const char* from, const char* to) {
    // Another process may have made the target since the search. EEXIST is then reported as if the
    // search had found it; errno is read before a report can change it.
    if (platform::rename_exclusively(from, to)) return 0;
    if (errno == EEXIST) return fail_on(step, kErrorTargetExists, *target);
    step.fail(kErrorRename, "slfiren");
    return step.fail(kErrorCallFailed, "lfiren()");
  };
  return with_source_and_target(step, *source, *target, "lfiren()", rename);
}
