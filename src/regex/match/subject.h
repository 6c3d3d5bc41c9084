// What is searched: a text in memory, or a large object seen through a window that follows the
// matcher forwards and back.
//
//   const ByteSpan text = subject.at(position, literal.size());
//   if (subject.failed()) return LXREG_FAILED;
#pragma once

#include <tesselcore/regex.h>

#include "base/bytes.h"
#include "base/owned_memory.h"
#include "text/switched_runs.h"

namespace tessel::regex {

// An offset between two characters, and the shift state there.
struct Place {
  size_t offset = 0;
  bool shifted = false;
};

struct Stretch {
  Place start;
  size_t end = 0;

  size_t length() const { return end - start.offset; }
};

class Subject {
 public:
  // However little a large object allows one read to move, a window can hold this much.
  static constexpr size_t kLeastWindow = 16384;

  explicit Subject(ByteSpan text) : text_(text.data()), length_(text.size()) {}
  explicit Subject(const lxreglob& lob);
  // A large object, if one is given.
  static Subject of(const void* text, size_t length, const lxreglob* lob) {
    return lob != nullptr ? Subject(*lob) : Subject(byte_span(text, length));
  }

  const lxreglob* lob() const { return lob_; }
  size_t length() const { return length_; }
  // As a large object reports them.
  size_t characters() const { return characters_; }

  // The bytes from `position`, which is at most the length: all of them in memory, else at least
  // `need` (up to kLeastWindow) or those up to the end. They last until the next call. After a
  // failure there are none.
  ByteSpan at(size_t position, size_t need) {
    if (lob_ == nullptr) [[likely]]
      return {text_ + position, length_ - position};
    return through_window(position, need);
  }

  // From now on a window cuts nothing that escape sequences switch, unless that fills it.
  void keep_runs_whole(const text::Charset& charset) { charset_ = &charset; }

  // A read failed, or there was no memory for the window.
  bool failed() const { return failed_; }

  // For copying an object that has no length function: it ends where reading stops.
  void extend_to_first_failure();

 private:
  ByteSpan through_window(size_t position, size_t need);
  ByteSpan held(size_t position, size_t need);
  bool refill(size_t position, size_t need);

  const uint8_t* text_ = nullptr;
  size_t length_ = 0;
  const lxreglob* lob_ = nullptr;
  size_t characters_ = 0;
  const text::Charset* charset_ = nullptr;  // only to keep runs whole

  Owned<uint8_t> window_;
  size_t capacity_ = 0;
  size_t window_start_ = 0;
  size_t window_end_ = 0;
  bool open_ended_ = false;
  bool failed_ = false;
};

}  // namespace tessel::regex
