// Text mode: one line a call, whose terminator is taken off in reading and added in writing.
#include "file/lines.h"
#include "text/reader.h"
#include "text/writer.h"

namespace tessel::file {
namespace {

class TextInput final : public Buffer {
 public:
  TextInput(Owned<uint8_t> area, Channel& channel, const Options& options, const LineEnds& ends)
      : area_(std::move(area)),
        reader_(area_.get(), channel, options.block_size, ends),
        as_is_(options.has_format(LFILRF_RD_ASIS)) {}

  int64_t read(const Step& step, MutableByteSpan out) override {
    if (at_end_) return LFI_END_OF_FILE;
    if (pending_.empty()) {
      ByteSpan line;
      const sword result = reader_.next(line);
      if (result == LFI_FAILED) {
        reader_.report_failure(step);
        return step.fail(kErrorRefill, "lfibrdt()");
      }
      at_end_ = result == LFI_END_OF_FILE;
      if (at_end_) return LFI_END_OF_FILE;
      pending_ = as_is_ ? line : line.first(line.size() - reader_.terminator_size());
    }
    if (!as_is_ && pending_.size() > out.size()) return step.fail(kErrorLineCut, "lfibrdt()");
    return static_cast<int64_t>(deliver(pending_, out));
  }

 private:
  const Owned<uint8_t> area_;
  LineReader reader_;
  const bool as_is_;
  ByteSpan pending_;
  bool at_end_ = false;
};

// Each line is written at once. When the system takes only the start of one, that call fails, and
// the next finishes the line: if the caller has repeated it, that is all.
class TextOutput final : public Buffer {
 public:
  // A line that was cut stays beside the next one.
  static size_t area_size(size_t block_size) { return 2 * block_size; }

  TextOutput(Owned<uint8_t> area, Channel& channel, const Options& options, const LineEnds& ends)
      : area_(std::move(area)), channel_(channel), block_size_(options.block_size), ends_(ends) {}

  int64_t write(const Step& step, ByteSpan text) override {
    uint8_t* place = area_.get() + (cut_line_.data() == area_.get() ? block_size_ : 0);
    text::TextWriter line(place, block_size_, ends_.encoding().shift_bytes());
    if (text.size() > block_size_ || !copy_text(line, text) || !line.put(ends_.terminator())) {
      channel_.note_lost_data();
      return step.fail(kErrorLineTooLong, "lfibwrt()");
    }
    if (flush(step) != 0) return step.fail(kErrorCallFailed, "lfibwrt()");
    const bool is_repeated = same_bytes(std::exchange(cut_line_, {}), line.written());
    if (!is_repeated && send(step, line.written()) != 0) {
      return step.fail(kErrorCallFailed, "lfibwrt()");
    }
    return std::ssize(text);
  }

  sword flush(const Step& step) override { return channel_.write_all(step, unsent_); }

 private:
  sword send(const Step& step, ByteSpan line) {
    unsent_ = line;
    if (flush(step) == 0) return 0;
    if (unsent_.size() != line.size()) {
      cut_line_ = line;
    } else {
      unsent_ = {};
    }
    return LFI_FAILED;
  }

  bool copy_text(text::TextWriter& line, ByteSpan text) const {
    if (!ends_.encoding().shift_bytes().used) return line.append(text);
    text::Reader reader(ends_.encoding(), text);
    for (ByteSpan character; !(character = reader.next()).empty();) {
      if (!line.put(character)) return false;
    }
    return line.shift_to(reader.shifted()) && line.append(reader.rest());
  }

  const Owned<uint8_t> area_;
  Channel& channel_;
  const size_t block_size_;
  const LineEnds ends_;

  ByteSpan cut_line_;  // until the next write
  ByteSpan unsent_;    // of it
};

}  // namespace

Owned<Buffer> make_text_buffer(Channel& channel, const Options& options, const LineEnds& ends) {
  const size_t size = options.block_size;
  if (options.writes()) {
    return make_with_area<TextOutput>(TextOutput::area_size(size), channel, options, ends);
  }
  return make_with_area<TextInput>(LineReader::area_size(size), channel, options, ends);
}

}  // namespace tessel::file
