// How an open file moves bytes between the caller and its channel: one class for each mode. All
// operations run under the file's mutex, and give the results of lfird() and lfiwr().
#pragma once

#include "base/owned_memory.h"
#include "file/channel.h"

namespace tessel::file {

class Buffer {
 public:
  Buffer() = default;
  Buffer(const Buffer&) = delete;
  Buffer& operator=(const Buffer&) = delete;
  virtual ~Buffer() = default;
  // A virtual destructor refers to this, which would otherwise be the global one.
  static void operator delete(void* block) { ssMemFree(block); }

  // The file's direction is checked first, so a mode has only those that it needs. `out` is not
  // empty.
  virtual int64_t read(const Step&, MutableByteSpan /*out*/) { return LFI_FAILED; }
  virtual int64_t write(const Step&, ByteSpan) { return LFI_FAILED; }

  virtual sword flush(const Step&) { return 0; }
  // The last flush, before the close.
  virtual sword finish(const Step& step) { return flush(step); }

  virtual sword seek_record(const Step&, uint64_t) { return LFI_FAILED; }
  // The channel's stream has been repositioned.
  virtual void forget_end() {}
};

// The buffer of the mode that the options choose, or null, which is reported.
Owned<Buffer> make_buffer(const Step& step, Channel& channel, const Options& options);

// Those of single modes; null when memory runs out.
class LineEnds;
Owned<Buffer> make_record_buffer(Channel& channel, const Options& options);
Owned<Buffer> make_text_buffer(Channel& channel, const Options& options, const LineEnds& ends);
Owned<Buffer> make_line_buffer(Channel& channel, const Options& options, const LineEnds& ends);

// A buffer of the class T, whose constructor takes an area of `size` bytes and the other arguments.
template <typename T, typename... Arguments>
Owned<Buffer> make_with_area(size_t size, Arguments&&... arguments) {
  Owned<uint8_t> area = allocate_array<uint8_t>(size);
  if (!area) return {};
  return Owned<Buffer>(create<T>(std::move(area), std::forward<Arguments>(arguments)...));
}

}  // namespace tessel::file
