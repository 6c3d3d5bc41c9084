// Opening a file at the system. Whatever is checked is checked on the open descriptor, before the
// file is changed, so that nothing planted between a search and the open is written through.
#include <fcntl.h>
#include <tesselcore/os_calls.h>

#include "file/channel.h"
#include "platform/files/path.h"
#include "platform/system/error_text.h"
#include "platform/system/file_system.h"

namespace tessel::file {
namespace {

using platform::FileStatus;

constexpr size_t kWindowSize = 4096;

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
  if (options.has(LFIOPTY_NOLINK)) flags |= O_NOFOLLOW;
  if ((flags & O_CREAT) == 0) return flags;
  if (!options.has(LFIOPTY_OVERWRITE)) return flags | O_EXCL;
  return options.has(LFIOPTY_NOLINK) ? flags : flags | O_TRUNC;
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

// What LFIOPTY_NOLINK asks: the name is no link, and the file that was opened is the one it named.
class LinkCheck {
 public:
  sword before_open(const Step& step, const char* path) {
    existed_ = platform::get_link_status(path, named_);
    if (!existed_ || (!S_ISLNK(named_.st_mode) && named_.st_nlink <= 1)) return 0;
    errno = S_ISLNK(named_.st_mode) ? ELOOP : EMLINK;
    return refuse_name(step);
  }

  sword after_open(const Step& step, int descriptor, bool empties_file) const {
    FileStatus opened;
    if (!platform::get_status(descriptor, opened)) return refuse_file(step);
    const bool is_other =
        existed_ && (opened.st_dev != named_.st_dev || opened.st_ino != named_.st_ino ||
                     opened.st_mode != named_.st_mode);
    if (is_other || opened.st_nlink > 1) {
      errno = is_other ? ESTALE : EMLINK;
      return refuse_file(step);
    }
    if (!empties_file || !S_ISREG(opened.st_mode) || platform::set_length(descriptor, 0)) return 0;
    return step.fail(kErrorTruncate);
  }

  static sword refuse_name(const Step& step) { return fail_check(step, "Function lstat() failed"); }

 private:
  static sword refuse_file(const Step& step) { return fail_check(step, "Function fstat() failed"); }

  FileStatus named_;
  bool existed_ = false;
};

}  // namespace

sword check_no_link(const Step& step, const char* path) {
  return LinkCheck().before_open(step, path);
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
  const bool no_link = options.has(LFIOPTY_NOLINK);
  LinkCheck check;
  if (no_link && check.before_open(step, path) != 0) return Opened::kFailed;

  const int flags = open_flags(options);
  descriptor_ = open_descriptor(path, flags, permissions);
  if (descriptor_ < 0) {
    if (errno == EEXIST && (flags & O_EXCL) != 0) return Opened::kNameTaken;
    if (errno == ELOOP && no_link) {
      LinkCheck::refuse_name(step);
    } else {
      fail_to_open(step, options, kErrorOpen, "Function open() failed");
    }
    return Opened::kFailed;
  }
  if ((!no_link || check.after_open(step, descriptor_, options.has(LFIOPTY_OVERWRITE)) == 0) &&
      prepare(step, options, permissions) == 0) {
    return Opened::kYes;
  }
  close(step);
  if ((flags & O_EXCL) != 0) platform::remove_file(path);
  return Opened::kFailed;
}

sword Channel::prepare(const Step& step, const Options& options, uint32_t permissions) {
  // A file system without permission bits may refuse; the file then has fewer rights, not more.
  if (options.has(LFIOPTY_PROT)) platform::set_permissions(descriptor_, permissions);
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
