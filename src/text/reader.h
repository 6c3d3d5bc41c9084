// Reads a text one character at a time and never passes its end or, when asked, its NUL.
//
//   Reader reader(charset.encoding(), text, Ending::kNul);
//   for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
//     if (!writer.put(character)) break;
//   }
//   reader.pass_terminator();
//   bytes_read = reader.offset();
//
// Shift bytes are never handed out: those at the start and those after a character are passed at
// once, so shifted() is always the mode of the character that comes next.
#pragma once

#include <tesselcore/text_flags.h>

#include "base/terminator.h"
#include "text/encoding.h"

namespace tessel::text {

// What ends a text: its length alone, or also its first NUL.
enum class Ending : bool { kLength, kNul };

// The one rule for how a text ends. One without a length can end only at its NUL, and
// LX_TEXT_NUL_ENDED counts whatever else is set: there may be no memory after the terminator.
constexpr Ending ending_of(ByteSpan text, ub4 flags = 0, Ending by_default = Ending::kLength) {
  if (is_unbounded(text.size()) || (flags & LX_TEXT_NUL_ENDED) != 0) return Ending::kNul;
  return (flags & LX_TEXT_RAW) != 0 ? Ending::kLength : by_default;
}

// Operations differ in which way they lean when a flag word has neither flag.
constexpr Ending nul_if_flagged(ub4 flags, ByteSpan text = {}) { return ending_of(text, flags); }
constexpr Ending nul_unless_raw(ub4 flags, ByteSpan text = {}) {
  return ending_of(text, flags, Ending::kNul);
}

template <Encoding E>
class Reader {
 public:
  Reader(E encoding, ByteSpan text, Ending ending = Ending::kLength)
      : encoding_(encoding), text_(text), ending_(ending) {
    advance(0);
  }

  // The next character. Empty at the end, at a terminator, and for a cut character.
  ByteSpan peek() const {
    const ByteSpan text = rest();
    const size_t width = encoding_.width(text);
    if (ending_ == Ending::kNul) {
      // A NUL inside a character still ends the text: there may be no memory after it.
      for (size_t at = 0; at < width; at += encoding_.nul_width()) {
        if (encoding_.at_nul(text.subspan(at))) return {};
      }
    }
    return text.first(width);
  }
  void advance(size_t width) {
    offset_ += width;
    offset_ += encoding_.pass_shifts(rest());
  }
  void advance(ByteSpan character) { advance(character.size()); }
  ByteSpan next() {
    const ByteSpan character = peek();
    if (!character.empty()) advance(character);
    return character;
  }

  // Passes up to `most` characters, and returns how many.
  size_t pass(size_t most = SIZE_MAX) {
    size_t count = 0;
    while (count < most && !next().empty()) ++count;
    return count;
  }

  bool at_end() const { return offset_ == text_.size(); }
  bool at_nul() const { return encoding_.at_nul(rest()); }
  bool at_terminator() const { return ending_ == Ending::kNul && at_nul(); }
  // Passes the terminator if it comes next, and returns its length or 0. Read no further after it.
  size_t pass_terminator() {
    const size_t width = at_terminator() ? encoding_.nul_width() : 0;
    offset_ += width;
    return width;
  }

  size_t offset() const { return offset_; }
  ByteSpan passed() const { return text_.first(offset_); }
  ByteSpan rest() const { return text_.subspan(offset_); }
  bool shifted() const { return encoding_.shifted(); }

 private:
  E encoding_;
  ByteSpan text_;
  size_t offset_ = 0;
  Ending ending_;
};

using AnyReader = Reader<AnyEncoding>;

// A stretch of text, measured both ways.
struct Extent {
  size_t bytes = 0;
  size_t characters = 0;
};

// The whole characters that `text` begins with, at most `most` of them, and their shift bytes.
template <Encoding E>
Extent measure(const E& encoding, ByteSpan text, Ending ending = Ending::kLength,
               size_t most = SIZE_MAX) {
  Reader reader(encoding, text, ending);
  const size_t count = reader.pass(most);
  return {reader.offset(), count};
}

// The bytes before the first NUL of `nul_width` bytes; all whole units if there is none.
inline ByteSpan before_nul(ByteSpan text, size_t nul_width) {
  return text.first(find_terminator(text, nul_width) & -nul_width);
}

// The same if its NUL ends the text; else all of it.
inline ByteSpan before_end(ByteSpan text, size_t nul_width, Ending ending) {
  return ending == Ending::kNul ? before_nul(text, nul_width) : text;
}

// As before_nul(), but with the NUL if there is one.
inline ByteSpan through_nul(ByteSpan text, size_t nul_width) {
  const size_t length = before_nul(text, nul_width).size();
  return text.first(text.size() - length >= nul_width ? length + nul_width : length);
}

}  // namespace tessel::text
