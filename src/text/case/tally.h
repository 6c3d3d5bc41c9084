// What case conversion and folding share: how they take a character, and how they count.
#pragma once

#include "text/cursor.h"
#include "text/outcome.h"
#include "text/unicode_codecs.h"

namespace tessel::text {

// As peek(), but a high surrogate without its partner stands alone, so that it is copied and does
// not hide the character after it.
inline ByteSpan peek_mappable(const Charset& charset, const AnyReader& reader) {
  const ByteSpan character = reader.peek();
  if (!charset.in_units() || character.size() == 2 || reader.at_terminator()) return character;
  if (!character.empty() && is_surrogate_pair(charset.to_unicode(character))) return character;
  return reader.rest().size() >= 2 ? reader.rest().first(2) : ByteSpan();
}

// Characters read and written; in 16-bit text, units.
class Tally {
 public:
  explicit Tally(const Charset& charset) : in_units_(charset.in_units()) {}

  void read(ByteSpan character) { read_ += weight(character); }
  bool put(TextWriter& writer, ByteSpan character) {
    if (!writer.put(character)) return false;
    written_ += weight(character);
    return true;
  }
  // All or none, so that the caller can resume. The set has them: see has_letters().
  template <typename Letters>
  bool put_letters(const Charset& charset, TextWriter& writer, const Letters& letters) {
    if (letters.size() == 1) return put(writer, charset.from_unicode(letters[0]));
    TextWriter rehearsal = writer.rehearsal();
    for (size_t index = 0; index < letters.size(); ++index) {
      if (!rehearsal.put(charset.from_unicode(letters[index]))) return false;
    }
    for (size_t index = 0; index < letters.size(); ++index) {
      put(writer, charset.from_unicode(letters[index]));
    }
    return true;
  }
  // Bytes that stay as they are, all or none.
  bool copy(ByteSpan bytes, AnyReader& reader, TextWriter& writer) {
    if (!writer.append(bytes)) return false;
    reader.advance(bytes);
    converted(bytes.size());
    return true;
  }
  void converted(size_t characters) {
    read_ += characters;
    written_ += characters;
  }
  void copied_nul() { converted(1); }

  size_t characters_read() const { return read_; }
  size_t characters_written() const { return written_; }

 private:
  size_t weight(ByteSpan character) const { return in_units_ ? character.size() / 2 : 1; }

  bool in_units_;
  size_t read_ = 0;
  size_t written_ = 0;
};

}  // namespace tessel::text
