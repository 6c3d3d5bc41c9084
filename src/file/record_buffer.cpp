// Record mode: only whole records move, through a window on the file. With random access the window
// is read before it is written to, so that the records around the written ones are kept.
#include <algorithm>

#include "file/buffer.h"

namespace tessel::file {
namespace {

constexpr size_t kLeastWindowSize = 1024;

class RecordBuffer final : public Buffer {
 public:
  RecordBuffer(Owned<uint8_t> window, size_t capacity, Channel& channel, const Options& options)
      : window_(std::move(window)),
        capacity_(capacity),
        channel_(channel),
        record_size_(options.block_size),
        is_random_(options.is_random()) {}

  int64_t read(const Step& step, MutableByteSpan out) override {
    const size_t wanted = whole_records(out.size());
    if (wanted == 0) return 0;
    // A failure to write must come before any record is copied.
    if (is_dirty_ && position_ + wanted > fill_ && move_window(step) != 0) {
      return step.fail(kErrorFilling);
    }
    size_t done = 0;
    while (done < wanted) {
      if (position_ >= fill_) {
        if (move_window(step) != 0) return step.fail(kErrorFilling);
        const bool is_filled = fill_window();
        if (!is_filled && done == 0) {
          fail_to_read(step);
          return step.fail(kErrorFilling);
        }
        if (fill_ == 0) break;  // the end, or a failure that the next call meets again
      }
      const size_t count = std::min(wanted - done, fill_ - position_);
      copy_bytes(&out[done], {window_.get() + position_, count});
      position_ += count;
      done += count;
    }
    return done != 0 ? static_cast<int64_t>(done) : LFI_END_OF_FILE;
  }

  int64_t write(const Step& step, ByteSpan bytes) override {
    const size_t size = whole_records(bytes.size());
    for (size_t done = 0; done < size;) {
      if (make_room(step) != 0) return LFI_FAILED;
      const size_t count = std::min(size - done, capacity_ - position_);
      copy_bytes(window_.get() + position_, bytes.subspan(done, count));
      position_ += count;
      fill_ = std::max(fill_, position_);
      is_dirty_ = true;
      done += count;
    }
    return static_cast<int64_t>(size);
  }

  // Moves the window to the position, empty.
  sword flush(const Step& step) override {
    if (is_dirty_ && write_window(step) != 0) return LFI_FAILED;
    first_record_ += position_ / record_size_;
    fill_ = position_ = written_ = 0;
    is_dirty_ = false;
    return 0;
  }

  sword seek_record(const Step& step, uint64_t record) override {
    if (record >= first_record_ && record - first_record_ < capacity_ / record_size_) {
      position_ = (record - first_record_) * record_size_;
      return 0;
    }
    if (flush(step) != 0) return step.fail(kErrorPositioning);
    first_record_ = record;
    return 0;
  }

 private:
  size_t whole_records(size_t size) const { return size - size % record_size_; }

  sword make_room(const Step& step) {
    if (!is_random_) {
      return position_ < capacity_ || flush(step) == 0 ? 0 : step.fail(kErrorFlushingRecords);
    }
    // Between what the window holds and the position, the file may have more.
    if (fill_ != 0 && position_ <= fill_ && position_ < capacity_) return 0;
    if (move_window(step) == 0 && (fill_window() || fail_to_read(step) == 0)) return 0;
    channel_.note_lost_data();
    return step.fail(kErrorCallFailed, "lfibwrr()");
  }

  sword write_window(const Step& step) {
    if (is_random_ && channel_.seek_record(step, first_record_, record_size_) != 0) {
      return LFI_FAILED;
    }
    const ByteSpan bytes(window_.get() + written_, fill_ - written_);
    const int64_t count = channel_.write_some(step, bytes);
    if (count == std::ssize(bytes)) return 0;
    if (!is_random_ && count > 0) written_ += count;
    const auto held = static_cast<sb4>(fill_);
    return step.fail_with(kErrorShortWrite, kNoCode, LSFSB4, &held);
  }

  // To the position, empty.
  sword move_window(const Step& step) {
    if (flush(step) != 0) return step.fail(kErrorFlushingRecords);
    return is_random_ ? channel_.seek_record(step, first_record_, record_size_) : 0;
  }

  // Fills an empty window. False leaves errno.
  bool fill_window() {
    if (at_end_) return true;
    // A pipe or a device may stop in the middle of a record, and so may a failure.
    size_t held = interrupted_;
    int64_t count = 0;
    do {
      if (!is_random_) interrupted_ = held;
      count = channel_.read_some({window_.get() + held, capacity_ - held});
      if (count < 0) return false;
      held += count;
    } while (count != 0 && held != whole_records(held));
    interrupted_ = 0;
    fill_ = whole_records(held);
    at_end_ = count == 0 && !is_random_;
    return true;
  }

  sword fail_to_read(const Step& step) const {
    step.fail_system(kErrorRead, "slfirb");
    const auto asked = static_cast<ub4>(capacity_);
    return step.fail_with(kErrorReadingRecords, kNoCode, LSFUB4, &asked);
  }

  const Owned<uint8_t> window_;
  const size_t capacity_;  // this and the other sizes: bytes of whole records
  Channel& channel_;
  const size_t record_size_;
  const bool is_random_;

  uint64_t first_record_ = 0;  // of the window
  size_t fill_ = 0;
  size_t position_ = 0;
  size_t written_ = 0;      // any bytes that a short write took, which the next must not repeat
  size_t interrupted_ = 0;  // bytes that an unfinished sequential read left at the window's start
  bool is_dirty_ = false;
  bool at_end_ = false;
};

}  // namespace

Owned<Buffer> make_record_buffer(Channel& channel, const Options& options) {
  const size_t capacity =
      std::max<size_t>(kLeastWindowSize / options.block_size, 1) * options.block_size;
  return make_with_area<RecordBuffer>(capacity, capacity, channel, options);
}

}  // namespace tessel::file
