// Opening a file at the system.
#include <fcntl.h>
#include <tesselcore/os_calls.h>

#include "file/channel.h"
#include "platform/files/guarded_open.h"
#include "platform/files/path.h"
#include "platform/system/error_text.h"
#include "platform/system/file_system.h"

namespace tessel::file {
namespace {

using platform::FileStatus;
using platform::GuardedFile;
using platform::Refusal;

constexpr size_t kWindowSize = 4096;
constexpr uint32_t kGroupBits = 0070;

struct Mode {
  const char* letters;
  int flags;
};

Mode mode_of(const Options& options) {
  switch (options.direction()) {
    case LFIOPTY_INPUT: return {"r", O_RDONLY};
    case LFIOPTY_APPEND: return {"a", O_WRONLY | O_APPEND};
    case LFIOPTY_OUTPUT:
      return options.is_random() ? Mode{"w+", O_RDWR | O_CREAT} : Mode{"w", O_WRONLY | O_CREAT};
    default: return {"r+", O_RDWR};
  }
}

int open_flags(const Options& options) {
  int flags = mode_of(options).flags;
  if (options.has(LFIOPTY_SYNC)) flags |= O_SYNC;
  if (options.has(LFIOPTY_CLOEXEC)) flags |= O_CLOEXEC;
  if ((flags & O_CREAT) == 0) return flags;
  return flags | (options.has(LFIOPTY_OVERWRITE) ? O_TRUNC : O_EXCL);
}

// The message takes three arguments. Without a code before errno, the last is the system's text.
sword fail_check(const Step& step, const char* text) {
  const sb4 error = errno;
  return step.fail_with(kErrorOpenCheck, kNoCode, LSFSB4, &error, LSFTXTP, text, LSFTXTP,
                        platform::describe_error(error));
}

// A buffered stream reports as if one call had opened it.
sword fail_to_open(const Step& step, const Options& options, uint32_t number, const char* text) {
  if (options.has_format(LFIRF_BLOCK) && !options.has(LFIOPTY_DIRECT)) {
    return fail_check(step, "Function fopen() failed");
  }
  return step.fail_system(number, text);
}

GuardedFile open_as_asked(const char* path, int flags, uint32_t permissions,
                          const Options& options) {
  const bool is_real = options.has(LFIOPTY_REALPATH);
  if (options.has(LFIOPTY_NOLINK)) {
    using platform::FolderLinks;
    return platform::open_guarded(path, flags, permissions,
                                  is_real ? FolderLinks::kRefuse : FolderLinks::kFollow);
  }
  const int descriptor = is_real ? platform::open_in_real_folder(path, flags, permissions)
                                 : open_descriptor(path, flags, permissions);
  return {.descriptor = descriptor, .refusal = descriptor < 0 ? Refusal::kOpen : Refusal::kNone};
}

// The texts that LFIOPTY_NOLINK has for a file that is refused.
sword report_refused(const Step& step, const Options& options, const GuardedFile& file) {
  switch (file.refusal) {
    case Refusal::kOpen: return fail_to_open(step, options, kErrorOpen, "Function open() failed");
    case Refusal::kEmptying: return step.fail(kErrorTruncate);
    default:
      return fail_check(step,
                        file.was_open ? "Function fstat() failed" : "Function lstat() failed");
  }
}

}  // namespace

sword check_no_link(const Step& step, const char* path) {
  FileStatus status;
  if (!platform::get_link_status(path, status)) return 0;
  const bool is_link = S_ISLNK(status.st_mode);
  if (!is_link && status.st_nlink <= 1) return 0;
  errno = is_link ? ELOOP : EMLINK;
  return fail_check(step, "Function lstat() failed");
}

sword check_real_path(const Step& step, std::string_view directory) {
  char path[LFI_MAX_FULL_NAME + 1];
  if (directory.empty()) {
    if (!platform::get_current_directory({path, LFI_MAX_FULL_NAME})) {
      return fail_check(step, "Function getcwd() failed");
    }
  } else {
    copy_terminated(path, directory);
    FileStatus status;
    if (!platform::get_status(path, status)) {
      constexpr const char* kText = "Path does not exist";
      const bool is_missing = errno == ENOENT || errno == ENOTDIR;
      return is_missing ? step.fail_system(kErrorOpenCheck, kText, kMissing)
                        : fail_check(step, kText);
    }
  }
  const platform::PathForm form = platform::form_of_path(path);
  if (form == platform::PathForm::kCanonical) return 0;
  if (form == platform::PathForm::kNotCanonical) errno = EINVAL;
  return fail_check(step, "Function realpath() failed");
}

Channel::Opened Channel::open(const Step& step, const char* path, const Options& options,
                              uint32_t permissions) {
  const int flags = open_flags(options);
  const GuardedFile file = open_as_asked(path, flags, permissions, options);
  if (file.refusal != Refusal::kNone) {
    const bool is_taken =
        file.refusal == Refusal::kOpen && errno == EEXIST && (flags & O_EXCL) != 0;
    if (!is_taken) report_refused(step, options, file);
    return is_taken ? Opened::kNameTaken : Opened::kFailed;
  }
  descriptor_ = file.descriptor;
  if (prepare(step, options) == 0) return Opened::kYes;
  close(step);
  if ((flags & O_EXCL) != 0) platform::remove_file(path);
  return Opened::kFailed;
}

void Channel::take_rights_of(const FileStatus& replaced) {
  uint32_t bits = replaced.st_mode & kPermissionBits;
  const bool keeps_group = platform::set_owner(descriptor_, replaced.st_uid, replaced.st_gid) ||
                           platform::set_group(descriptor_, replaced.st_gid);
  if (!keeps_group) bits &= ~kGroupBits | (bits << 3);
  platform::set_permissions(descriptor_, bits);
}

sword Channel::prepare(const Step& step, const Options& options) {
  const bool is_block = options.has_format(LFIRF_BLOCK);
  const bool wants_position =
      options.direction() == LFIOPTY_INPUT || (!is_block && options.is_random());
  FileStatus status;
  const bool is_positioned =
      wants_position && platform::get_status(descriptor_, status) && S_ISREG(status.st_mode);
  position_ = is_positioned ? std::optional<int64_t>(0) : std::nullopt;
  if (!is_block || (is_positioned && options.has(LFIOPTY_DIRECT))) return 0;
  if (is_positioned) {
    window_size_ = kWindowSize;
    window_ = allocate_array<uint8_t>(window_size_);
    return window_ ? 0 : step.fail(kErrorOutOfMemory, "slfiop");
  }
  // A device may have no position, and needs none.
  if (options.has(LFIOPTY_APPEND)) platform::seek(descriptor_, 0, SEEK_END);
  stream_ = ssOswFdopen(descriptor_, mode_of(options).letters);
  if (stream_ == nullptr) {
    return fail_to_open(step, options, kErrorAttachStream, "Function fdopen() failed");
  }
  // The system's own direct I/O would refuse transfers that are not aligned.
  if (!options.has(LFIOPTY_DIRECT) || std::setvbuf(stream_, nullptr, _IONBF, 0) == 0) return 0;
  return step.fail_system(kErrorUnbuffer, "Function setvbuf() failed");
}

}  // namespace tessel::file
