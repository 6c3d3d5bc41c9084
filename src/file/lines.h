// Lines in the character set of the service's language, for text mode and line mode. A line ends in
// that set's line feed. No set uses its code inside another character, so a line ends there
// whatever comes before: the lead byte of a character that was cut, or a run that was not shifted
// back.
#pragma once

#include <optional>

#include "file/buffer.h"
#include "text/character.h"
#include "text/encoding.h"

namespace tessel::file {

class LineEnds {
 public:
  // The most that write() writes.
  static constexpr size_t kMaxSize = LX_MAX_CHARACTER_BYTES + 1;

  // Nothing, which is reported, when there is no language.
  static std::optional<LineEnds> of_service(const Step& step);

  const text::AnyEncoding& encoding() const { return encoding_; }
  ByteSpan terminator() const { return terminator_; }

  // Moves `at`, where a character may begin, to the next terminator; or, for false, to the end, but
  // for what could be the start of one.
  bool find(ByteSpan text, size_t& at) const;

  // Whether a text, which began with a character, ends in one.
  bool end(ByteSpan text) const;

  // Ends a line at `place`: with a shift-in byte if one is due, and the terminator.
  size_t write(ByteSpan line, uint8_t* place) const;

 private:
  LineEnds(const text::AnyEncoding& encoding, const text::Character& terminator)
      : encoding_(encoding), terminator_(terminator) {}

  text::AnyEncoding encoding_;
  text::Character terminator_;
};

// Reads the lines of a descriptor, through an area of which it hands out pieces.
class LineReader {
 public:
  static size_t area_size(size_t block_size) {
    return block_size + kReadAhead + LineEnds::kMaxSize;
  }

  LineReader(uint8_t* area, Channel& channel, size_t block_size, const LineEnds& ends)
      : area_(area), channel_(channel), block_size_(block_size), ends_(ends) {}

  size_t terminator_size() const { return ends_.terminator().size(); }

  // The next line with its terminator, which a last line is given; valid until the next call.
  // Returns 0, LFI_END_OF_FILE or LFI_FAILED. A line beyond the block size fails and is skipped.
  sword next(ByteSpan& line);

  // Of the last next().
  void report_failure(const Step& step) const { step.fail(error_, "lfibgl()"); }

 private:
  // Lines are short next to the cost of a system call.
  static constexpr size_t kReadAhead = 32768;

  int64_t read_more();
  sword take_line(size_t end, ByteSpan& line);
  sword take_last_line(ByteSpan& line);
  sword fail(uint32_t error) {
    error_ = error;
    return LFI_FAILED;
  }

  uint8_t* const area_;
  Channel& channel_;
  const size_t block_size_;
  const LineEnds ends_;

  // Offsets in the area, in ascending order.
  size_t start_ = 0;
  size_t scanned_ = 0;
  size_t fill_ = 0;
  bool skipping_ = false;  // the rest of a line that was too long
  uint32_t error_ = 0;
};

// Moves the front of `held` to the front of `out`, as far as both reach, and returns the count.
inline size_t deliver(ByteSpan& held, MutableByteSpan out) {
  const size_t count = std::min(held.size(), out.size());
  copy_bytes(out.data(), held.first(count));
  held = held.subspan(count);
  return count;
}

}  // namespace tessel::file
