// Copies a text within one character set, replacing some of it.
//
//   Rewriter text(charset, input, out, size);
//   for (ByteSpan character; !(character = text.peek()).empty();) {
//     if (is_special(character)) {
//       text.replace(character.size(), entity);
//     } else {
//       text.copy(character);
//     }
//   }
//
// Shift bytes are copied as they come, so input and output are always in the same mode. A
// replacement of the other mode is framed by shift bytes of its own.
#pragma once

#include "xml/markup.h"

namespace tessel::xml {

class Rewriter {
 public:
  // A null `out` measures. With `will_close`, double-byte text leaves room for a shift-in byte.
  Rewriter(const Charset& charset, ByteSpan input, void* out, size_t size, bool will_close,
           bool shifted = false)
      : charset_(charset),
        input_(input),
        rest_(input),
        writer_(out, size, charset.shift_bytes(), shifted),
        closing_room_(will_close ? 1 : 0) {}

  ByteSpan rest() const { return rest_; }
  bool shifted() const { return writer_.shifted(); }
  bool full() const { return full_; }  // something did not fit
  size_t bytes_read() const { return input_.size() - rest_.size(); }
  size_t bytes_written() const { return writer_.size(); }
  size_t room() const { return writer_.room(); }

  // Copies the shift bytes that come next and gives the character after them. Empty at the end, for
  // a cut character, and once the output is full. A high surrogate at the end counts as cut, unless
  // `nothing_follows` the input.
  ByteSpan peek(bool nothing_follows = false);

  // These consume input only if all that they write fits.
  bool copy_shift_byte();  // false if none comes next
  bool copy(ByteSpan characters);
  bool replace(size_t bytes, const Markup& markup);
  bool replace(size_t bytes, const text::Character& character);

  void skip(size_t bytes) { rest_ = rest_.subspan(bytes); }
  void close() { full_ |= !writer_.close(); }

 private:
  bool has_room(size_t bytes, bool ends_shifted);

  const Charset& charset_;
  ByteSpan input_;
  ByteSpan rest_;
  text::TextWriter writer_;
  size_t closing_room_;
  bool full_ = false;
};

}  // namespace tessel::xml
