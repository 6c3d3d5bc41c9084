// Which letters a conversion of case may take from a text, and which it may write.
#pragma once

#include "locale/format/escape_charset.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::text {

// Two sets that escape sequences switch have tables of case. A byte that looks like a letter may
// there belong to a sequence or to a double-byte character, so what lies between a sequence and the
// next return to ASCII is copied, and in one piece: a call that resumed within it could not tell.
class SwitchedRuns {
 public:
  explicit SwitchedRuns(const Charset& charset)
      : occur_(!charset.object().has(locale::kCharsetEscapeSwitched) &&
               locale::is_switched_by_escapes(charset.object())) {}

  // The run that the reader stands on; empty if there is none.
  ByteSpan at(const AnyReader& reader) const { return occur_ ? find(reader) : ByteSpan(); }

 private:
  static ByteSpan find(const AnyReader& reader);

  bool occur_;
};

// `letters` are the Unicode values that are to take a character's place. Where the set lacks one
// the character stays: a replacement character would lose it, and would match others.
template <typename Letters>
bool has_letters(const Charset& charset, const Letters& letters) {
  for (size_t index = 0; index < letters.size(); ++index) {
    if (charset.from_unicode(letters[index]).empty()) return false;
  }
  return true;
}

// By a sort's table of base letters. Empty for a character to which that gives the letter 0.
Character base_letter(const lxsortobj& sort, const Charset& charset, ByteSpan character);

}  // namespace tessel::text
