#include "file/channel.h"

#include <stdio_ext.h>
#include <tesselcore/os_calls.h>

#include <algorithm>
#include <utility>

#include "platform/system/file_system.h"

namespace tessel::file {

static_assert(LFI_FROM_START == SEEK_SET && LFI_FROM_POSITION == SEEK_CUR &&
              LFI_FROM_END == SEEK_END);

namespace {

// The count, or -1 when nothing was taken. One call would stop where a signal finds a pipe full.
ssize_t write_until_failure(int descriptor, ByteSpan bytes) {
  ByteSpan rest = bytes;
  if (!platform::write_rest(descriptor, rest) && rest.size() == bytes.size()) return -1;
  return std::ssize(bytes) - std::ssize(rest);
}

}  // namespace

int open_descriptor(const char* path, int flags, uint32_t permissions) {
  for (;;) {
    const int descriptor = ssOswOpen(path, flags, permissions);
    if (descriptor >= 0 || errno != EINTR) return descriptor;
  }
}

sword remove_file(const Step& step, const char* path) {
  return platform::remove_file(path) ? 0 : step.fail_system(kErrorRemove, "slfirf");
}

sword Channel::close(const Step& step) {
  const int descriptor = std::exchange(descriptor_, -1);
  if (FILE* stream = std::exchange(stream_, nullptr)) {
    return ssOswFclose(stream) == 0 ? 0 : step.fail_system(kErrorStreamClose, "slficl");
  }
  return ssOswClose(descriptor) == 0 ? 0 : step.fail_system(kErrorClose, "slficl");
}

int64_t Channel::read_some(MutableByteSpan buffer) {
  return position_ ? platform::read_some_at(descriptor_, buffer, *position_)
                   : platform::read_some(descriptor_, buffer);
}

int64_t Channel::write_some(const Step& step, ByteSpan bytes) {
  const ssize_t count = position_ ? platform::write_some_at(descriptor_, bytes, *position_)
                                  : write_until_failure(descriptor_, bytes);
  if (std::cmp_not_equal(count, bytes.size())) note_lost_data();
  return count >= 0 ? count : step.fail_system(kErrorWrite, "slfiwb");
}

sword Channel::write_all(const Step& step, ByteSpan& bytes) {
  if (platform::write_rest(descriptor_, bytes)) return 0;
  note_lost_data();
  return step.fail_system(kErrorWrite, "slfiwl");
}

sword Channel::seek_record(const Step& step, uint64_t record, uint64_t record_size) {
  int64_t offset = 0;
  if (__builtin_mul_overflow(record, record_size, &offset)) {
    errno = EOVERFLOW;
  } else if (position_) {
    position_ = offset;
    return 0;
  } else if (platform::seek(descriptor_, offset, SEEK_SET) >= 0) {
    return 0;
  }
  return step.fail_system(kErrorSeek, "slfisk");
}

// The count, which is short only at the end or before a failure; or -1.
int64_t Channel::read_through_window(MutableByteSpan buffer) {
  for (size_t done = 0;;) {
    const size_t taken = std::min(buffer.size() - done, unread_.size());
    copy_bytes(buffer.data() + done, unread_.first(taken));
    unread_ = unread_.subspan(taken);
    done += taken;
    const MutableByteSpan rest = buffer.subspan(done);
    if (rest.empty()) return std::ssize(buffer);

    const bool is_direct = rest.size() >= window_size_;
    const int64_t count =
        read_some(is_direct ? rest : MutableByteSpan(window_.get(), window_size_));
    if (count <= 0) return done != 0 ? static_cast<int64_t>(done) : count;
    if (is_direct) {
      done += count;
    } else {
      unread_ = ByteSpan(window_.get(), count);
    }
  }
}

// False leaves errno.
bool Channel::move_position(int origin, int64_t offset) {
  int64_t target = origin == SEEK_CUR ? *position_ - std::ssize(unread_) : 0;
  if (origin == SEEK_END) {
    platform::FileStatus status;
    if (!platform::get_status(descriptor_, status)) return false;
    target = status.st_size;
  }
  if (__builtin_add_overflow(target, offset, &target) || target < 0) {
    errno = EINVAL;
    return false;
  }
  position_ = target;
  unread_ = {};
  return true;
}

int64_t Channel::read_stream(const Step& step, MutableByteSpan buffer) {
  if (position_) {
    const int64_t count = read_through_window(buffer);
    if (count < 0) return step.fail_system(kErrorStreamRead, "slfirdb");
    return count != 0 ? count : int64_t{LFI_END_OF_FILE};
  }
  const bool is_ready = write_out();
  const size_t count = is_ready ? platform::read_stream(stream_, buffer) : 0;
  if (count != 0) return static_cast<int64_t>(count);
  const bool has_ended = is_ready && std::feof(stream_);
  return has_ended ? LFI_END_OF_FILE : step.fail_system(kErrorStreamRead, "slfirdb");
}

int Channel::read_byte() {
  const int byte = platform::read_stream_byte(stream_);
  if (byte != EOF) return byte;
  return std::feof(stream_) ? LFI_END_OF_FILE : LFI_FAILED;
}

sword Channel::write_stream(const Step& step, ByteSpan bytes, const char* routine) {
  if (platform::write_stream(stream_, bytes) == bytes.size()) return 0;
  note_lost_data();
  return step.fail_system(kErrorStreamWrite, routine);
}

sword Channel::seek_stream(const Step& step, int origin, uint64_t distance, bool forward) {
  const auto offset = static_cast<int64_t>(forward ? distance : -distance);
  if (distance > INT64_MAX) {
    errno = EOVERFLOW;
  } else if (position_ ? move_position(origin, offset)
                       : write_out() && fseeko(stream_, offset, origin) == 0) {
    return 0;
  }
  return step.fail_system(kErrorStreamSeek, "slfiskb");
}

sword Channel::tell_stream(const Step& step, uint64_t& position) {
  const off_t offset = position_ ? *position_ - std::ssize(unread_) : ftello(stream_);
  if (offset < 0) return step.fail(kErrorStreamPosition, "slfipstl");
  position = offset;
  return 0;
}

sword Channel::flush(const Step& step) {
  const bool is_flushed = stream_ == nullptr || (write_out() && std::fflush(stream_) == 0);
  return is_flushed ? 0 : step.fail_system(kErrorStreamFlush);
}

bool Channel::write_out() {
  if (__fwriting(stream_) == 0 || std::fflush(stream_) == 0) return true;
  note_lost_data();
  return false;
}

}  // namespace tessel::file
