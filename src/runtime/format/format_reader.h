// Reads a format in the output's character set: its literal text is copied, and its directives are
// seen as ASCII.
//
// In an ASCII-based set without shift bytes, no byte of a longer character is ever a '%', so the
// format is searched as bytes; but what escape sequences switch is passed over. Any other set is
// walked with a cursor.
#pragma once

#include "runtime/arguments/entries.h"
#include "runtime/format/output.h"

namespace tessel::runtime {

class FormatReader {
 public:
  static constexpr int kEnd = 0;

  FormatReader(const void* format, const Output& out)
      : out_(out),
        as_bytes_(out.alphabet().is_ascii() &&
                  (!locale::text_traits(out.language()).is_shift_sensitive() ||
                   out.alphabet().switched_runs().occur())) {
    cursor_.position = static_cast<uint8_t*>(const_cast<void*>(format));
    if (as_bytes_) return;
    const size_t length = text_length(format, SIZE_MAX, has_wide_units(&out.language()));
    lxmcpen(format, length, &cursor_, &out.language(), out.area());
  }

  // The current character: kEnd, its ASCII code, or something above that.
  int peek() const { return as_bytes_ ? *cursor_.position : peek_at_cursor(); }
  // Its first byte.
  uint8_t byte() const { return *cursor_.position; }

  void advance() {
    if (as_bytes_) {
      ++cursor_.position;
    } else {
      lxmfwdx(&cursor_, out_.area());
    }
  }
  bool skip(int character) {
    const bool is_there = peek() == character;
    if (is_there) advance();
    return is_there;
  }

  // Copies up to the next '%' or the end; false when that does not fit.
  bool copy_literal(Output& out) {
    if (as_bytes_) {
      uint8_t* const start = cursor_.position;
      if (*start == '%' || *start == '\0') return true;
      const text::SwitchedRuns& runs = out.alphabet().switched_runs();
      cursor_.position = runs.occur() ? end_of_literal(start, runs) : end_of_literal(start + 1);
      return out.put_text({start, cursor_.position});
    }
    while (!LXMCUR_AT_END(&cursor_) && peek_at_cursor() != '%') {
      if (!out.put_character(cursor_)) return false;
    }
    return true;
  }

 private:
  // Separators of a byte or two are common, and not worth a call.
  static uint8_t* end_of_literal(uint8_t* at) {
    if (at[0] == '%' || at[0] == '\0') return at;
    if (at[1] == '%' || at[1] == '\0') return at + 1;
    return reinterpret_cast<uint8_t*>(strchrnul(reinterpret_cast<char*>(at + 2), '%'));
  }
  static uint8_t* end_of_literal(uint8_t* at, const text::SwitchedRuns& runs) {
    while (*at != '%' && *at != '\0') {
      at += runs.first_piece(text::input_span(at, LX_UNBOUNDED)).size();
    }
    return at;
  }

  [[gnu::noinline]] int peek_at_cursor() const {
    if (LXMCUR_AT_END(&cursor_)) return kEnd;
    // In double-byte mode, the wide form of a character counts as that character.
    const uint8_t narrow = cursor_.shifted != 0 ? lxmtos(&cursor_, out_.area()) : 0;
    const int character =
        out_.alphabet().ascii_at(cursor_.shifted != 0 ? &narrow : cursor_.position);
    return character != kEnd ? character : Alphabet::kNotAscii;
  }

  const Output& out_;
  bool as_bytes_;
  lxmcur cursor_;  // as bytes, only its position is used
};

}  // namespace tessel::runtime
