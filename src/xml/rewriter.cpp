/*
 * Both replacements check the room for all that they write, shift bytes included, before they
 * write anything; then they bring the output back to the input's mode and skip the replaced input.
 */
#include "xml/rewriter.h"

namespace tessel::xml {

ByteSpan Rewriter::peek(bool nothing_follows) {
  while (copy_shift_byte()) continue;
  return full_ ? ByteSpan() : first_character(charset_, shifted(), rest_, nothing_follows);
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
  // A character whose width does not suit the mode costs two more bytes, one shift on either side.
  const bool framed = charset_.is_shift_sensitive() && (character.size() > 1) != mode;
  if (!has_room(character.size() + (framed ? 2 : 0), mode)) return false;
  writer_.put(character);
  writer_.shift_to(mode);
  skip(bytes);
  return true;
}

}  // namespace tessel::xml
