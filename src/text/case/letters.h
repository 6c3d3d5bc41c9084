// Which letters a conversion of case may take from a text, and which it may write.
#pragma once

#include "text/charset.h"
#include "text/switched_runs.h"

namespace tessel::text {

// The runs to leave alone. Most sets that have them have no tables of case, so nothing changes
// there.
inline SwitchedRuns runs_without_case(const Charset& charset) {
  return charset.object().has(locale::kCharsetEscapeSwitched) ? SwitchedRuns()
                                                              : SwitchedRuns(charset);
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
