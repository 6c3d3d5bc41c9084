// Text mode: one line a call, whose terminator is taken off in reading and added in writing.
#include "file/lines.h"
#include "text/reader.h"
#include "text/writer.h"

namespace tessel::file {
namespace {

class TextInput final : public Buffer {
 public:
  TextInput(Owned<uint8_t> area, Channel& channel, const Options& options, const LineScanner& lines)
      : area_(std::move(area)),
        reader_(area_.get(), channel, options.block_size, lines),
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

// Each line is written at once, so there is nothing to flush.
class TextOutput final : public Buffer {
 public:
  TextOutput(Owned<uint8_t> area, Channel& channel, const Options& options,
             const LineScanner& lines)
      : area_(std::move(area)), channel_(channel), block_size_(options.block_size), lines_(lines) {}

  int64_t write(const Step& step, ByteSpan text) override {
    text::TextWriter line(area_.get(), block_size_, lines_.encoding().shift_bytes());
    if (text.size() > block_size_ || !copy_text(line, text) || !line.put(lines_.terminator())) {
      channel_.note_lost_data();
      return step.fail(kErrorLineTooLong, "lfibwrt()");
    }
    if (channel_.write_all(step, line.written()) == 0) return std::ssize(text);
    return step.fail(kErrorCallFailed, "lfibwrt()");
  }

 private:
  bool copy_text(text::TextWriter& line, ByteSpan text) const {
    if (!lines_.encoding().shift_bytes().used) return line.append(text);
    text::Reader reader(lines_.encoding(), text);
    for (ByteSpan character; !(character = reader.next()).empty();) {
      if (!line.put(character)) return false;
    }
    return line.append(reader.rest());
  }

  const Owned<uint8_t> area_;
  Channel& channel_;
  const size_t block_size_;
  const LineScanner lines_;
};

}  // namespace

Owned<Buffer> make_text_buffer(Channel& channel, const Options& options, const LineScanner& lines) {
  const size_t size = options.block_size;
  return options.writes()
             ? make_with_area<TextOutput>(size, channel, options, lines)
             : make_with_area<TextInput>(LineReader::area_size(size), channel, options, lines);
}

}  // namespace tessel::file
