// Writers that share a directory take turns by a lock on the current file, so that one whose write
// stops short can cut its fragment off again. The file is only ever created exclusively, and
// rotation replaces nothing: a writer that loses a race finds its bytes in a rotated file.
//
// A holder may be stopped, or be the very call that a signal handler has interrupted. So nobody
// waits long for the lock: the file is rotated away, and its holder ends its turn there.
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
constexpr int kMostAttemptsToLock = 200;  // about a second
// Pauses grow by steps, since most waits are for a turn, and a turn is short.
constexpr sb4 kPauseStepMicroseconds = 100;
constexpr sb4 kLongestPauseMicroseconds = 6000;

// Before another attempt.
void pause(int attempt) {
  SlosPayload payload;
  sslsleep(&payload, std::min(attempt * kPauseStepMicroseconds, kLongestPauseMicroseconds));
}

// Repeats a call while it fails with one of the errors that may pass. An outage is waited out only
// once. False leaves errno.
template <typename Call>
bool wait_out(TurnMemory& memory, std::initializer_list<int> passing, Call call) {
  for (int attempt = 1; !call(); ++attempt) {
    if (std::find(passing.begin(), passing.end(), errno) == passing.end()) return false;
    memory.has_given_up |= attempt == kMostAttempts;
    if (memory.has_given_up) return false;
    pause(attempt);
  }
  return true;
}

bool wait_for_turn(int descriptor) {
  for (int attempt = 1; !platform::try_to_lock(descriptor); ++attempt) {
    if (attempt == kMostAttemptsToLock) return false;
    pause(attempt);
  }
  return true;
}

bool close_log(sldmrepository& repository) {
  const int descriptor = std::exchange(repository.descriptor, -1);
  if (descriptor < 0) return true;
  platform::unlock(descriptor);
  return ssOswClose(descriptor) == 0;
}

// Between any two calls here another writer may create the file, or rotate it away.
bool open_log(sldmrepository& repository, TurnMemory& memory) {
  const char* path = repository.log_file;
  const auto open_by = [&](auto open) {
    return wait_out(memory, {EMFILE, ENFILE, EWOULDBLOCK}, [&] {
      repository.descriptor = open();
      return repository.descriptor >= 0;
    });
  };
  for (int attempt = 0; attempt < kMostAttempts; ++attempt) {
    if (open_by([&] { return platform::open_for_appending(repository.directory, path); })) {
      return true;
    }
    if (errno != ENOENT) return false;
    if (open_by([&] { return platform::create_for_appending(path); })) return prune(repository);
    const bool has_vanished = errno == ENOENT && ensure_directory(repository);
    if (errno != EEXIST && !has_vanished) return false;
  }
  return false;
}

bool was_rotated_by_another(const sldmrepository& repository, const FileStatus& file) {
  FileStatus current;
  if (!platform::get_link_status(repository.log_file, current)) return errno == ENOENT;
  return current.st_ino != file.st_ino || current.st_dev != file.st_dev;
}

bool move_aside(sldmrepository& repository, const FileStatus& file, TurnMemory& memory) {
  const auto rename = [&] {
    return platform::rename_to_new_path(repository.log_file, repository.rotated_file);
  };
  for (uint64_t number = next_number(repository, file.st_mtime);; ++number) {
    if (!name_rotated_file(repository, number)) return false;
    if (wait_out(memory, {EACCES, EMFILE, ENFILE, ENOSPC}, rename)) return true;
    if (errno != EEXIST) return errno == ENOENT;
  }
}

// What a writer leaves that is killed in its turn.
bool is_torn(int descriptor, const FileEnd& end, const MessageMarks& marks,
             const TurnMemory& memory) {
  const int64_t size = end.size;
  return !marks.closing.empty() && !(memory.last_end == end) &&
         !platform::has_bytes_at(descriptor, size - std::ssize(marks.closing), marks.closing) &&
         platform::has_bytes_at(descriptor, 0,
                                marks.opening.first(std::min<size_t>(size, marks.opening.size())));
}

}  // namespace

Appender::Appender(sldmrepository& repository, size_t length, MessageMarks marks,
                   TurnMemory& memory)
    : repository_(repository), memory_(memory), result_(open(length, marks)) {}

ub4 Appender::open(size_t length, MessageMarks marks) {
  for (int attempt = 0; attempt < kMostAttempts; ++attempt) {
    if (!open_log(repository_, memory_))
      return attempt == 0 ? ZIR_OPEN_FAILED : ZIR_ROTATION_FAILED;
    const bool has_turn = wait_for_turn(repository_.descriptor);
    FileStatus file;
    if (!platform::get_status(repository_.descriptor, file)) break;
    start_ = {file.st_dev, file.st_ino, file.st_size};
    const bool has_room = (start_.size + length) >> 10 <= repository_.segment_kib;
    if (has_turn && (start_.size == 0 ||
                     (has_room && !is_torn(repository_.descriptor, start_, marks, memory_)))) {
      return ZIR_OK;
    }
    if (!was_rotated_by_another(repository_, file) && !move_aside(repository_, file, memory_)) {
      break;
    }
    close_log(repository_);
  }
  return ZIR_ROTATION_FAILED;
}

void Appender::write(ByteSpan bytes) {
  if (result_ != ZIR_OK) return;
  // No fragment stands in the file while a full disk is waited out.
  const auto write_whole = [&] {
    ByteSpan rest = bytes;
    if (platform::write_rest(repository_.descriptor, rest)) return true;
    const int reason = errno;
    if (rest.size() == bytes.size() ||
        platform::set_length(repository_.descriptor, start_.size + written_))
      errno = reason;
    return false;
  };
  if (wait_out(memory_, {ENOSPC}, write_whole)) {
    written_ += std::ssize(bytes);
    return;
  }
  if (written_ != 0) platform::set_length(repository_.descriptor, start_.size);
  result_ = ZIR_WRITE_FAILED;
}

ub4 Appender::finish() {
  const bool closed = close_log(repository_);
  if (result_ != ZIR_OK) return result_;
  if (!closed) return ZIR_WRITE_FAILED;
  memory_ = {{start_.device, start_.file, start_.size + written_}, /*has_given_up=*/false};
  return ZIR_OK;
}

void end_abandoned_turn(sldmrepository& repository) { close_log(repository); }

ub4 append_to_log(sldmrepository& repository, ByteSpan bytes, MessageMarks marks,
                  TurnMemory& memory) {
  if (bytes.empty()) return ZIR_OK;
  Appender appender(repository, bytes.size(), marks, memory);
  appender.write(bytes);
  return appender.finish();
}

}  // namespace tessel::diaglog

ub4 sldmWrite(sldmrepository* repository, const void* bytes, sb4 length) {
  if (length < 1) return ZIR_OK;
  if (repository == nullptr || bytes == nullptr) return ZIR_NULL_POINTER;
  tessel::diaglog::TurnMemory memory{};
  return tessel::diaglog::append_to_log(*repository, tessel::byte_span(bytes, length), {}, memory);
}
