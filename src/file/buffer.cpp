#include "file/buffer.h"

#include "file/lines.h"

namespace tessel::file {
namespace {

// Block mode: the channel does the buffering.
class BlockBuffer final : public Buffer {
 public:
  explicit BlockBuffer(Channel& channel) : channel_(channel) {}

  int64_t read(const Step& step, MutableByteSpan out) override {
    if (at_end_) return LFI_END_OF_FILE;
    const int64_t count = channel_.read_stream(step, out);
    at_end_ = count == LFI_END_OF_FILE;
    return count != LFI_FAILED ? count : step.fail(kErrorReadingBlock);
  }

  int64_t write(const Step& step, ByteSpan bytes) override {
    if (at_end_) return LFI_END_OF_FILE;
    if (channel_.write_stream(step, bytes, "slfiwrb") == 0) return std::ssize(bytes);
    return step.fail(kErrorCallFailed, "lfibwrb()");
  }

  void forget_end() override { at_end_ = false; }

 private:
  Channel& channel_;
  bool at_end_ = false;
};

Owned<Buffer> buffer_of_mode(const Step& step, Channel& channel, const Options& options) {
  if (options.has_format(LFIRF_BLOCK)) return Owned<Buffer>(create<BlockBuffer>(channel));
  if (options.has_format(LFIRF_RECORD)) return make_record_buffer(channel, options);
  const std::optional<LineEnds> ends = LineEnds::of_service(step);
  if (!ends) return {};
  return options.has_format(LFIRF_STDSTREAM | LFILRF_FORCE_NL | LFILRF_WR_ASIS)
             ? make_line_buffer(channel, options, *ends)
             : make_text_buffer(channel, options, *ends);
}

}  // namespace

Owned<Buffer> make_buffer(const Step& step, Channel& channel, const Options& options) {
  Owned<Buffer> buffer = buffer_of_mode(step, channel, options);
  if (!buffer) step.fail(kErrorCallFailed, "lfibini()");
  return buffer;
}

}  // namespace tessel::file
