// The major section grows from the start of the output and the minor one from its middle.
#include "collation/monolingual/monolingual.h"

namespace tessel::collation::monolingual {
namespace {

class KeyWriter {
 public:
  // There is room for `middle` - 1 major weights, and no more keys than `most_keys` are taken.
  KeyWriter(MutableByteSpan out, size_t middle, size_t most_keys)
      : out_(out), keys_left_(most_keys), minor_start_(middle), minor_end_(middle) {}

  // All of them or none.
  bool put(std::span<const Key> keys) {
    size_t minor_bytes = 1;  // the closing one
    for (const Key key : keys) minor_bytes += key.major != 0 ? 1 : 2;
    if (keys.size() > keys_left_) return false;
    if (minor_bytes > out_.size() - minor_end_) hand_over();
    if (minor_bytes > out_.size() - minor_end_) return false;
    keys_left_ -= keys.size();
    for (const Key key : keys) {
      if (key.major != 0) {
        out_[major_end_++] = key.major;
      } else {
        out_[minor_end_++] = key.minor >> 8;
        ++unused_majors_;
      }
      out_[minor_end_++] = key.minor & 0xFF;
    }
    return true;
  }

  size_t close() {
    out_[major_end_] = 0;
    move_minors_to(major_end_ + 1);
    out_[minor_end_] = 0;
    return minor_end_ + 1;
  }

 private:
  // Each key was allowed a major byte. Those that had none leave it to the minor section.
  void hand_over() {
    move_minors_to(minor_start_ - unused_majors_);
    std::fill_n(out_.data() + minor_end_, std::exchange(unused_majors_, 0), 0);
  }

  void move_minors_to(size_t start) {
    const ByteSpan minors = out_.subspan(minor_start_, minor_end_ - minor_start_);
    copy_bytes(&out_[start], minors);
    minor_start_ = start;
    minor_end_ = start + minors.size();
  }

  MutableByteSpan out_;
  size_t keys_left_;
  size_t major_end_ = 0;
  size_t minor_start_;
  size_t minor_end_;
  size_t unused_majors_ = 0;
};

size_t count_majors(Stream text) {
  size_t count = 0;
  for (Key key; text.next(key);) count += key.major != 0 ? 1 : 0;
  return count;
}

}  // namespace

WrittenKey write_key(MutableByteSpan out, const Stream& text) {
  // An output without a size has no middle; the sections are then measured to meet.
  KeyWriter writer = text::is_unbounded(out.size())
                         ? KeyWriter(out, count_majors(text) + 1, SIZE_MAX)
                         : KeyWriter(out, out.size() / 2, out.size() / 2 - 1);
  Stream stream = text;
  size_t covered = 0;
  for (Key keys[2]; stream.next(keys[0]);) {
    const bool expands = stream.inside_expansion() && stream.next(keys[1]);
    if (!writer.put({keys, expands ? 2U : 1U})) return {writer.close(), covered, false};
    if (stream.at_boundary()) covered = stream.offset();
  }
  return {writer.close(), covered, true};
}

}  // namespace tessel::collation::monolingual
