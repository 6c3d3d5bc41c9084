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
  // How much of the input can be copied at once, shift bytes included, as far as room goes.
  size_t room_to_copy() const;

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

inline bool Rewriter::has_room(size_t bytes, bool ends_shifted) {
  full_ |= bytes + (ends_shifted ? closing_room_ : 0) > writer_.room();
  return !full_;
}

inline bool Rewriter::copy_shift_byte() {
  const text::ShiftBytes shifts = charset_.shift_bytes();
  if (rest_.empty() || !shifts.contains(rest_[0])) return false;
  const bool shifting_out = rest_[0] == shifts.out;
  if (!has_room(1, shifting_out)) return false;
  if (shifting_out == shifted()) writer_.append(rest_.first(1));
  writer_.shift_to(shifting_out);
  skip(1);
  return true;
}

inline size_t Rewriter::room_to_copy() const {
  const size_t kept = charset_.is_shift_sensitive() ? closing_room_ : 0;
  return full_ ? 0 : writer_.room() - std::min(writer_.room(), kept);
}

inline bool Rewriter::copy(ByteSpan characters) {
  if (!has_room(characters.size(), shifted())) return false;
  writer_.append(characters);
  skip(characters.size());
  return true;
}

}  // namespace tessel::xml
