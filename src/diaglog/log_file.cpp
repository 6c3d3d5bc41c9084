// Writers share a directory without a lock. That is safe because every write appends, the current
// file is only ever created exclusively, and rotation replaces nothing: a writer that loses a race
// finds its bytes in a rotated file, or at worst rotates a file that was not yet full.
#include "diaglog/log_file.h"

#include <tesselcore/process.h>

#include <algorithm>
#include <cerrno>
#include <utility>

#include "diaglog/log_directory.h"
#include "platform/system/appending.h"

namespace tessel::diaglog {
namespace {

using platform::FileStatus;

constexpr int kMostAttempts = 10000;
constexpr ub4 kPauseMicroseconds = 6000;

// Repeats a call while it fails with one of the errors that may pass. False leaves errno.
template <typename Call>
bool wait_out(std::initializer_list<int> passing, Call call) {
  for (int attempt = 1; !call(); ++attempt) {
    const bool may_pass = std::find(passing.begin(), passing.end(), errno) != passing.end();
    if (!may_pass || attempt == kMostAttempts) return false;
    SlosPayload payload;
    sltrusleep(&payload, kPauseMicroseconds, nullptr);
  }
  return true;
}

bool close_log(sldmrepository& repository) {
  const int descriptor = std::exchange(repository.descriptor, -1);
  return descriptor < 0 || ssOswClose(descriptor) == 0;
}

// Between any two calls here another writer may create the file, or rotate it away.
bool open_log(sldmrepository& repository) {
  const auto open_by = [&](int (*open)(const char* path)) {
    return wait_out({EMFILE, ENFILE}, [&] {
      repository.descriptor = open(repository.log_file);
      return repository.descriptor >= 0;
    });
  };
  for (int attempt = 0; attempt < kMostAttempts; ++attempt) {
    if (open_by(platform::open_for_appending)) return true;
    if (errno != ENOENT) return false;
    if (open_by(platform::create_for_appending)) return prune(repository);
    if (errno != EEXIST) return false;
  }
  return false;
}

bool was_rotated_by_another(const sldmrepository& repository, const FileStatus& file) {
  FileStatus current;
  if (!platform::get_status(repository.log_file, current)) return errno == ENOENT;
  return current.st_ino != file.st_ino || current.st_dev != file.st_dev;
}

bool move_aside(sldmrepository& repository, const FileStatus& file) {
  const auto rename = [&] {
    return platform::rename_to_new_path(repository.log_file, repository.rotated_file);
  };
  for (uint64_t number = std::max<int64_t>(file.st_mtime, 0);; ++number) {
    if (!name_rotated_file(repository, number)) return false;
    if (wait_out({EACCES, EMFILE, ENFILE, ENOSPC}, rename)) return true;
    if (errno != EEXIST) return errno == ENOENT;
  }
}

// Leaves a file open that may take `length` more bytes.
bool rotate_if_full(sldmrepository& repository, size_t length) {
  FileStatus file;
  if (!platform::get_status(repository.descriptor, file)) return false;
  if ((file.st_size + length) >> 10 <= repository.segment_kib) return true;

  const bool is_moved = was_rotated_by_another(repository, file);
  close_log(repository);
  return (is_moved || move_aside(repository, file)) && open_log(repository);
}

ub4 open_and_write(sldmrepository& repository, ByteSpan& bytes) {
  if (!open_log(repository)) return ZIR_OPEN_FAILED;
  if (repository.ends_inside_message == 0 && !rotate_if_full(repository, bytes.size())) {
    return ZIR_ROTATION_FAILED;
  }
  const auto write = [&] { return platform::write_rest(repository.descriptor, bytes); };
  return wait_out({ENOSPC}, write) ? ZIR_OK : ZIR_WRITE_FAILED;
}

}  // namespace

ub4 append_to_log(sldmrepository& repository, ByteSpan& bytes, Boundary end) {
  const size_t length = bytes.size();
  if (length == 0) return ZIR_OK;
  const ub4 result = open_and_write(repository, bytes);
  if (bytes.size() < length) {
    repository.ends_inside_message = !bytes.empty() || end == Boundary::kInsideMessage;
  }
  const bool closed = close_log(repository);
  return result == ZIR_OK && !closed ? ub4{ZIR_WRITE_FAILED} : result;
}

}  // namespace tessel::diaglog

ub4 sldmWrite(sldmrepository* repository, const void* bytes, sb4 length) {
  if (length < 1) return ZIR_OK;
  if (repository == nullptr || bytes == nullptr) return ZIR_NULL_POINTER;
  tessel::ByteSpan rest = tessel::byte_span(bytes, length);
  return append_to_log(*repository, rest, tessel::diaglog::Boundary::kAfterMessage);
}
