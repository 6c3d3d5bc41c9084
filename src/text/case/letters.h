// Which letters a conversion of case may take from a text, and which it may write.
#pragma once

#include "locale/format/escape_charset.h"
#include "text/charset.h"

namespace tessel::text {

// In text that escape sequences switch, a byte that looks like a letter may belong to a sequence or
// to a double-byte character. Such text has no letters, even if its set has tables.
inline Charset charset_for_case(const lxhnd& handle, lxglo& glo) {
  const Charset charset(handle, glo);
  return locale::is_switched_by_escapes(charset.object()) ? Charset(&kTablelessCharset) : charset;
}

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
