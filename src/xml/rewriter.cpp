#include "xml/rewriter.h"

namespace tessel::xml {

ByteSpan Rewriter::peek(bool nothing_follows) {
  while (copy_shift_byte()) continue;
  return full_ ? ByteSpan() : first_character(charset_, shifted(), rest_, nothing_follows);
}

bool Rewriter::copy_shift_byte() {
  const text::ShiftBytes shifts = charset_.shift_bytes();
  if (rest_.empty() || !shifts.contains(rest_[0])) return false;
  const bool shifting_out = rest_[0] == shifts.out;
  if (!has_room(1, shifting_out)) return false;
  if (shifting_out == shifted()) writer_.append(rest_.first(1));
  writer_.shift_to(shifting_out);
  skip(1);
  return true;
}

bool Rewriter::copy(ByteSpan characters) {
  if (!has_room(characters.size(), shifted())) return false;
  writer_.append(characters);
  skip(characters.size());
  return true;
}

bool Rewriter::replace(size_t bytes, const Markup& markup) {
  const bool mode = shifted();
  if (!has_room(markup.bytes().size() + (mode ? 2 : 0), mode)) return false;
  markup.write(writer_);
  writer_.shift_to(mode);
  skip(bytes);
  return true;
}

bool Rewriter::replace(size_t bytes, const text::Character& character) {
  const bool mode = shifted();
  const bool framed = charset_.is_shift_sensitive() && (character.size() > 1) != mode;
  if (!has_room(character.size() + (framed ? 2 : 0), mode)) return false;
  writer_.put(character);
  writer_.shift_to(mode);
  skip(bytes);
  return true;
}

bool Rewriter::has_room(size_t bytes, bool ends_shifted) {
  full_ |= bytes + (ends_shifted ? closing_room_ : 0) > writer_.room();
  return !full_;
}

}  // namespace tessel::xml
