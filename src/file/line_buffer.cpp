// Line mode: a stream of bytes that is made of whole lines. A file's terminator is the caller's
// line feed on this system, so lines pass unchanged; the last one is given a line feed if need be.
#include "file/lines.h"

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

  LineInput(Owned<uint8_t> area, Channel& channel, const Options& options, const LineScanner& lines)
      : area_(std::move(area)),
        reader_(area_.get() + options.block_size + kGatheredSize, channel, options.block_size,
                lines) {}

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
    return block_size + LX_MAX_CHARACTER_BYTES + LineScanner::kMaxEndingSize;
  }

  StandardInput(Owned<uint8_t> area, Channel& channel, const Options& options,
                const LineScanner& lines)
      : area_(std::move(area)),
        channel_(channel),
        piece_size_(options.block_size - lines.terminator().size()),
        lines_(lines) {}

  int64_t read(const Step& step, MutableByteSpan out) override {
    if (held_.empty() && !at_end_ && !read_line()) {
      step.fail(kErrorCallFailed, "lfibgl()");
      return fail_to_refill(step);
    }
    return held_.empty() ? LFI_END_OF_FILE : static_cast<int64_t>(deliver(held_, out));
  }

 private:
  // A line feed ends the line even after a stray lead byte: whoever typed it awaits an answer.
  bool ends_broken_character(uint8_t byte) const {
    return !lines_.encoding().shifted() && same_bytes(lines_.terminator(), ByteSpan(&byte, 1));
  }

  // A line, or a piece of one that ends with the character at the piece size. After a failure, or a
  // jump out of a signal handler, the next call goes on with the same line.
  bool read_line() {
    uint8_t* line = area_.get();
    if (!std::exchange(is_interrupted_, false)) {
      size_ = scanned_ = 0;
      if (lines_.encoding().shifted()) line[size_++] = lines_.encoding().shift_bytes().out;
      start_ = size_;
    }
    while (size_ < piece_size_ || scanned_ < size_) {
      is_interrupted_ = true;
      const int byte = channel_.read_byte();
      is_interrupted_ = byte == LFI_FAILED;
      if (is_interrupted_) return false;
      if (byte == LFI_END_OF_FILE) break;
      line[size_++] = byte;
      if (lines_.find_terminator({line, size_}, scanned_) || ends_broken_character(byte)) {
        held_ = {line, size_};
        return true;
      }
    }
    at_end_ = size_ == start_;
    if (!at_end_) held_ = {line, size_ + lines_.write_ending(line + size_)};
    return true;
  }

  const Owned<uint8_t> area_;
  Channel& channel_;
  const size_t piece_size_;
  LineScanner lines_;
  ByteSpan held_;
  bool at_end_ = false;

  // Of the line that is being read.
  size_t start_ = 0;
  size_t size_ = 0;
  size_t scanned_ = 0;
  bool is_interrupted_ = false;
};

// A file gets whole lines only. A standard stream gets everything at once, so that a prompt is
// seen, and an unfinished line is held on to only in order to measure it.
class LineOutput final : public Buffer {
 public:
  static size_t capacity_of(const Options& options) {
    return options.block_size + (options.has_format(LFIRF_STDSTREAM) ? 0 : kGatheredSize);
  }

  LineOutput(Owned<uint8_t> area, Channel& channel, const Options& options,
             const LineScanner& lines)
      : area_(std::move(area)),
        capacity_(capacity_of(options)),
        channel_(channel),
        block_size_(options.block_size),
        is_standard_(options.has_format(LFIRF_STDSTREAM)),
        lines_(lines) {}

  int64_t write(const Step& step, ByteSpan bytes) override {
    for (ByteSpan rest = bytes; !rest.empty();) {
      fill_ += deliver(rest, {area_.get() + fill_, capacity_ - fill_});
      if ((is_standard_ || fill_ == capacity_) && flush(step) != 0) return LFI_FAILED;
    }
    return std::ssize(bytes);
  }

  sword flush(const Step& step) override {
    if (send_lines(step) == 0) return 0;
    channel_.note_lost_data();
    fill_ = scanned_ = whole_ = sent_ = 0;
    lines_.reset();
    return LFI_FAILED;
  }

  sword finish(const Step& step) override {
    if (flush(step) != 0) return LFI_FAILED;
    if (fill_ == sent_) return 0;
    return send_up_to(step, fill_ + lines_.write_ending(area_.get() + fill_));
  }

 private:
  sword send_lines(const Step& step) {
    bool fits = true;
    while (fits && lines_.find_terminator({area_.get(), fill_}, scanned_)) {
      scanned_ += lines_.terminator().size();
      fits = scanned_ - whole_ <= block_size_;
      if (fits) whole_ = scanned_;
    }
    if (send_up_to(step, whole_) != 0) return LFI_FAILED;
    if (scanned_ - whole_ > block_size_) return step.fail(kErrorLineTooLong, "lfibfll()");
    if (fill_ - whole_ >= block_size_) return step.fail(kErrorLineTooLong, "lfibfl()");

    copy_bytes(area_.get(), {area_.get() + whole_, fill_ - whole_});
    fill_ -= whole_;
    scanned_ -= whole_;
    sent_ -= whole_;
    whole_ = 0;
    return is_standard_ ? send_up_to(step, fill_) : 0;
  }

  sword send_up_to(const Step& step, size_t end) {
    if (end <= sent_) return 0;
    const ByteSpan bytes(area_.get() + sent_, end - sent_);
    sent_ = end;
    return is_standard_ ? channel_.write_stream(step, bytes, "slfiws")
                        : channel_.write_all(step, bytes);
  }

  const Owned<uint8_t> area_;  // with room for a line's ending behind the capacity
  const size_t capacity_;
  Channel& channel_;
  const size_t block_size_;
  const bool is_standard_;
  LineScanner lines_;

  // Offsets in the area, which begins with a line.
  size_t fill_ = 0;
  size_t scanned_ = 0;
  size_t whole_ = 0;  // the end of the lines that are whole and fit
  size_t sent_ = 0;
};

}  // namespace

Owned<Buffer> make_line_buffer(Channel& channel, const Options& options, const LineScanner& lines) {
  if (options.writes()) {
    const size_t size = LineOutput::capacity_of(options) + LineScanner::kMaxEndingSize;
    return make_with_area<LineOutput>(size, channel, options, lines);
  }
  if (options.has_format(LFIRF_STDSTREAM)) {
    const size_t size = StandardInput::area_size(options.block_size);
    return make_with_area<StandardInput>(size, channel, options, lines);
  }
  return make_with_area<LineInput>(LineInput::area_size(options.block_size), channel, options,
                                   lines);
}

}  // namespace tessel::file
