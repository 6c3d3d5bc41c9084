// A position in a text that is being parsed, or in a model that is being compiled. It is a value:
// copy it to look ahead, assign it to go back.
#pragma once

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
  ByteSpan peek() const { return rest_.first(encoding_.width(rest_)); }
  // See Alphabet::basic().
  char basic() const { return alphabet_->basic(peek()); }
  bool has_class(uint16_t any_of) const {
    const ByteSpan character = peek();
    return !character.empty() && (alphabet_->charset().class_of(character) & any_of) != 0;
  }
  bool at_alphanumeric() const { return has_class(LX_CLASS_ALPHANUMERIC); }
  bool at_nul() const { return encoding_.at_nul(rest_); }

  // Passes whole characters, and the shift bytes after them.
  void advance(size_t bytes) {
    rest_ = rest_.subspan(bytes);
    rest_ = rest_.subspan(encoding_.pass_shifts(rest_));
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
  const Alphabet* alphabet_;
  text::AnyEncoding encoding_;
  ByteSpan rest_;
};

}  // namespace tessel::date
