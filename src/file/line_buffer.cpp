// Line mode: a stream of bytes that is made of whole lines. A file's terminator is the caller's
// line feed on this system, so lines pass unchanged; the last one is given a line feed if need be.
#include "file/lines.h"
#include "text/reader.h"

namespace tessel::file {
namespace {

// What a file's buffer holds beyond one block.
constexpr size_t kGatheredSize = 1024;

sword fail_to_refill(const Step& step) {
  step.fail(kErrorFilling);
  return step.fail(kErrorRefill, "lfibrdl()");
}

class LineInput final : public Buffer {
 public:
  // Lines are gathered at the start of the area; the rest is the reader's.
  static size_t area_size(size_t block_size) {
    return block_size + kGatheredSize + LineReader::area_size(block_size);
  }

  LineInput(Owned<uint8_t> area, Channel& channel, const Options& options, const LineEnds& ends)
      : area_(std::move(area)),
        reader_(area_.get() + options.block_size + kGatheredSize, channel, options.block_size,
                ends) {}

  int64_t read(const Step& step, MutableByteSpan out) override {
    size_t done = 0;
    while (done < out.size()) {
      if (held_.empty() && ending_ == 0) gather();
      if (held_.empty()) break;
      done += deliver(held_, out.subspan(done));
    }
    if (done != 0) return static_cast<int64_t>(done);
    if (ending_ == LFI_END_OF_FILE) return LFI_END_OF_FILE;
    ending_ = 0;
    reader_.report_failure(step);
    return fail_to_refill(step);
  }

 private:
  void gather() {
    ByteSpan line;
    while (held_.size() <= kGatheredSize && (ending_ = reader_.next(line)) == 0) {
      copy_bytes(area_.get() + held_.size(), line);
      held_ = {area_.get(), held_.size() + line.size()};
    }
    // A terminal may go on after its end, so that counts only when nothing comes before it.
    if (!held_.empty() && ending_ == LFI_END_OF_FILE) ending_ = 0;
  }

  const Owned<uint8_t> area_;
  LineReader reader_;
  ByteSpan held_;
  sword ending_ = 0;  // LFI_END_OF_FILE or LFI_FAILED, once what is held has been read
};

// It takes nothing from the stream beyond the line that it delivers, since the host may read too.
class StandardInput final : public Buffer {
 public:
  static size_t area_size(size_t block_size) {
    return block_size + LX_MAX_CHARACTER_BYTES + LineEnds::kMaxSize;
  }

  StandardInput(Owned<uint8_t> area, Channel& channel, const Options& options, const LineEnds& ends)
      : area_(std::move(area)),
        channel_(channel),
        piece_size_(options.block_size - ends.terminator().size()),
        ends_(ends) {}

  int64_t read(const Step& step, MutableByteSpan out) override {
    if (held_.empty() && !at_end_ && !read_piece()) {
      step.fail(kErrorCallFailed, "lfibgl()");
      return fail_to_refill(step);
    }
    return held_.empty() ? LFI_END_OF_FILE : static_cast<int64_t>(deliver(held_, out));
  }

 private:
  bool is_full() const {
    const ByteSpan piece(area_.get(), size_);
    return size_ >= piece_size_ && text::measure(ends_.encoding(), piece).bytes == size_;
  }

  // A line, or of a long one as many whole characters as fit. After a failure, or a jump out of a
  // signal handler, the next call goes on with the same piece.
  bool read_piece() {
    uint8_t* piece = area_.get();
    if (!std::exchange(is_interrupted_, false)) size_ = 0;
    bool is_line = false;
    while (!is_line && !is_full()) {
      is_interrupted_ = true;
      const int byte = channel_.read_byte();
      is_interrupted_ = byte == LFI_FAILED;
      if (is_interrupted_) return false;
      if (byte == LFI_END_OF_FILE) {
        at_end_ = size_ == 0 && !is_within_line_;
        if (at_end_) return true;
        size_ += ends_.write({piece, size_}, piece + size_);
        is_line = true;
      } else {
        piece[size_++] = byte;
        is_line = ends_.end({piece, size_});
      }
    }
    is_within_line_ = !is_line;
    held_ = {piece, size_};
    return true;
  }

  const Owned<uint8_t> area_;
  Channel& channel_;
  const size_t piece_size_;
  const LineEnds ends_;
  ByteSpan held_;
  bool at_end_ = false;
  bool is_within_line_ = false;  // the last piece was not the end of its line

  // Of the piece that is being read.
  size_t size_ = 0;
  bool is_interrupted_ = false;
};

// Everything passes at once, so that a prompt is seen, and lines may have any length.
class StandardOutput final : public Buffer {
 public:
  explicit StandardOutput(Channel& channel) : channel_(channel) {}

  int64_t write(const Step& step, ByteSpan bytes) override {
    return channel_.write_stream(step, bytes, "slfiws") == 0 ? std::ssize(bytes) : LFI_FAILED;
  }

 private:
  Channel& channel_;
};

// The file gets whole lines only, and what the system does not take is kept for the next flush.
class LineOutput final : public Buffer {
 public:
  // With room for a whole block behind an unfinished line, so that one call takes all of it or, on
  // a full disk, nothing.
  static size_t capacity_of(const Options& options) {
    return options.block_size + std::max<size_t>(options.block_size, kGatheredSize);
  }

  LineOutput(Owned<uint8_t> area, Channel& channel, const Options& options, const LineEnds& ends)
      : area_(std::move(area)),
        capacity_(capacity_of(options)),
        channel_(channel),
        block_size_(options.block_size),
        ends_(ends) {}

  // A line that is too long is refused, and the rest of the bytes taken.
  int64_t write(const Step& step, ByteSpan bytes) override {
    // If this fails nothing has been taken, and the caller may repeat the call.
    if (make_room(step, bytes.size()) != 0) return LFI_FAILED;
    bool all_fit = true;
    for (ByteSpan rest = bytes; !rest.empty();) {
      const ByteSpan part = part_of_line(rest);
      rest = rest.subspan(part.size());
      const bool may_fit = unfinished().size() + part.size() <= block_size_;
      if (may_fit && make_room(step, part.size()) != 0) return LFI_FAILED;
      if (!may_fit || !append(part)) {
        all_fit = false;
        refuse(part);
      }
    }
    return all_fit ? std::ssize(bytes) : step.fail(kErrorLineTooLong, "lfibfll()");
  }

  sword flush(const Step& step) override {
    if (send_up_to(step, whole_) != 0) return LFI_FAILED;
    copy_bytes(area_.get(), unfinished());
    fill_ -= whole_;
    sent_ -= whole_;
    whole_ = 0;
    return 0;
  }

  sword finish(const Step& step) override {
    if (fill_ != whole_) fill_ += ends_.write(unfinished(), area_.get() + fill_);
    return send_up_to(step, fill_);
  }

 private:
  ByteSpan unfinished() const { return {area_.get() + whole_, fill_ - whole_}; }

  // What of `bytes` belongs to the unfinished line. The other half of a cut unit comes alone.
  ByteSpan part_of_line(ByteSpan bytes) const {
    const size_t unit = ends_.terminator().size();
    if (unfinished().size() % unit != 0) return bytes.first(1);
    size_t end = 0;
    return ends_.find(bytes, end) ? bytes.first(end + unit) : bytes;
  }

  sword make_room(const Step& step, size_t size) {
    return fill_ + size <= capacity_ ? 0 : flush(step);
  }

  // False if there would be no room for the line's end.
  bool append(ByteSpan part) {
    copy_bytes(area_.get() + fill_, part);
    fill_ += part.size();
    if (ends_.end(unfinished())) {
      whole_ = fill_;
    } else if (unfinished().size() == block_size_) {
      fill_ -= part.size();
      return false;
    }
    return true;
  }

  // What earlier calls wrote of the line stays, and joins no other line.
  void refuse(ByteSpan part) {
    channel_.note_lost_data();
    if (fill_ == whole_ || !ends_.end(part)) return;
    fill_ += ends_.write(unfinished(), area_.get() + fill_);
    whole_ = fill_;
  }

  sword send_up_to(const Step& step, size_t end) {
    ByteSpan rest(area_.get() + sent_, end - sent_);
    sent_ = end;
    const sword result = channel_.write_all(step, rest);
    sent_ -= rest.size();
    return result;
  }

  const Owned<uint8_t> area_;  // with room for a line's ending behind the capacity
  const size_t capacity_;
  Channel& channel_;
  const size_t block_size_;
  const LineEnds ends_;

  // Offsets in the area, which begins with a line.
  size_t fill_ = 0;
  size_t whole_ = 0;  // the end of the last whole line
  size_t sent_ = 0;
};

}  // namespace

Owned<Buffer> make_line_buffer(Channel& channel, const Options& options, const LineEnds& ends) {
  const bool is_standard = options.has_format(LFIRF_STDSTREAM);
  if (options.writes()) {
    if (is_standard) return Owned<Buffer>(create<StandardOutput>(channel));
    const size_t size = LineOutput::capacity_of(options) + LineEnds::kMaxSize;
    return make_with_area<LineOutput>(size, channel, options, ends);
  }
  if (is_standard) {
    const size_t size = StandardInput::area_size(options.block_size);
    return make_with_area<StandardInput>(size, channel, options, ends);
  }
  return make_with_area<LineInput>(LineInput::area_size(options.block_size), channel, options,
                                   ends);
}

}  // namespace tessel::file
