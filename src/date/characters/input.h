// A position in a text that is being parsed, or in a model that is being compiled. It is a value:
// copy it to look ahead, assign it to go back.
#pragma once

#include <tesselcore/date_format.h>

#include "date/characters/alphabet.h"
#include "text/cursor.h"

namespace tessel::date {

class TextInput {
 public:
  TextInput(const Alphabet& alphabet, ByteSpan text, bool shifted = false)
      : alphabet_(&alphabet), encoding_(alphabet.charset().encoding(shifted)), rest_(text) {
    advance(0);
  }

  const Alphabet& alphabet() const { return *alphabet_; }
  ByteSpan rest() const { return rest_; }
  bool at_end() const { return rest_.empty(); }
  bool shifted() const { return encoding_.shifted(); }

  // Empty at the end, and for a character that the end cuts.
  ByteSpan peek() const { return rest_.first(width_); }
  // See Alphabet::basic().
  char basic() const { return alphabet_->basic(peek()); }
  bool has_class(uint16_t any_of) const { return (class_ & any_of) != 0; }
  bool at_alphanumeric() const { return has_class(LX_CLASS_ALPHANUMERIC); }
  bool at_nul() const { return encoding_.at_nul(rest_); }
  // '+' or '-' if a digit follows such a sign; else 0. U+2212 is a minus, too.
  char sign_before_digit() const {
    if (at_alphanumeric()) return 0;
    const char sign = basic();
    return sign == '+' || sign == '-' || sign == 0 ? confirm_sign(sign) : '\0';
  }

  // Passes whole characters, and the shift bytes after them.
  void advance(size_t bytes) {
    rest_ = rest_.subspan(bytes);
    width_ = 0;
    class_ = 0;
    if (rest_.empty()) return;
    width_ = 1;
    class_ = encoding_.classes()[rest_[0]];
    const bool is_whole =
        text::is_in_plain_bytes(encoding_.kind()) && !(class_ & LX_CLASS_TRAIL_BYTES);
    if (!is_whole) [[unlikely]]
      find_character();
  }
  // A cut character is passed a byte at a time.
  void step() {
    if (!at_end()) advance(std::max<size_t>(peek().size(), 1));
  }
  // Returns how many characters there were to pass.
  size_t skip(size_t characters) {
    size_t count = 0;
    for (; count < characters && !at_end(); ++count) step();
    return count;
  }
  size_t skip_blanks() {
    size_t count = 0;
    for (; has_class(LX_CLASS_SPACE); ++count) step();
    return count;
  }
  TextInput next() const {
    TextInput ahead = *this;
    ahead.step();
    return ahead;
  }

  // The bytes up to the next shift byte, at most `limit`; none in double-byte mode.
  ByteSpan unshifted_run(size_t limit) const {
    const ByteSpan run = text::prefix(rest_, shifted() ? 0 : limit);
    const text::ShiftBytes shifts = encoding_.shift_bytes();
    if (!shifts.used) return run;
    size_t length = 0;
    while (length < run.size() && !shifts.contains(run[length])) ++length;
    return run.first(length);
  }

  // A C cursor on the rest of the text, and moving to where such a cursor has got.
  lxmcur cursor() const {
    lxmcur cursor;
    lxmcpen(rest_.data(), rest_.size(), &cursor, &alphabet_->handle(), &alphabet_->glo());
    cursor.shifted = shifted();
    return cursor;
  }
  void move_to(const lxmcur& cursor) {
    const size_t passed = std::min<size_t>(cursor.position - rest_.data(), rest_.size());
    *this = TextInput(*alphabet_, rest_.subspan(passed), cursor.shifted != 0);
  }

 private:
  void find_character();
  char confirm_sign(char basic_code) const;

  const Alphabet* alphabet_;
  text::AnyEncoding encoding_;
  ByteSpan rest_;
  uint16_t width_;  // of the current character
  uint16_t class_;
};

// For the fast parsers, in whose sets a blank is a single byte that no other character holds. The
// blanks before a text stay where the model begins with a separator: it is they that stand for it,
// and not the minus of the number after them.
template <typename Item>
ByteSpan without_outer_blanks(ByteSpan text, const text::Charset& charset, Item model) {
  const uint16_t* classes = charset.tables().class_table();
  const auto is_blank = [classes](uint8_t byte) { return (classes[byte] & LX_CLASS_SPACE) != 0; };
  const bool begins_in_separator = model.is_literal() && model.kind() != LDX_LITERAL_QUOTED;
  while (!text.empty() && is_blank(text.back())) text = text.first(text.size() - 1);
  while (!begins_in_separator && !text.empty() && is_blank(text.front())) text = text.subspan(1);
  return text;
}

}  // namespace tessel::date
