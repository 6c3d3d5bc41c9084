// How literals are matched in a lenient reading, by models of DATE and of the date-time types.
#pragma once

#include <tesselcore/date_format.h>

#include "date/parse/element_reader.h"

namespace tessel::date {

// How many of the `blanks` in the text are left for a literal of blanks when `first`, another such
// one of `length` characters, comes before it. An empty one, as `""` is, may stand between them.
template <typename Literal>
size_t blanks_left_by(Literal first, size_t length, size_t blanks) {
  Literal second = first.next();
  while (second.is_literal() && second.text().empty()) second = second.next();
  const bool are_both_blank =
      first.kind() == LDX_LITERAL_BLANKS && second.kind() == LDX_LITERAL_BLANKS;
  return are_both_blank && blanks > length ? blanks - length : 0;
}

// For a literal that another follows. As a rule it reads nothing, and the last of the run stands
// for all of it. But a text that has the whole run as it is printed must read back, so there the
// literal is passed.
template <typename Literal>
void pass_literal_of_whole_run(TextInput& input, Literal first) {
  const Literal second = first.next();
  // The blank of the usual ", " takes the sign before it, and leaves the text's own blank to the
  // next element. Under FX that would take none.
  const bool is_sign_and_blanks = first.kind() == LDX_LITERAL_PUNCTUATION &&
                                  first.text().size() == 1 && second.kind() == LDX_LITERAL_BLANKS &&
                                  !second.next().is_literal() &&
                                  second.next().code() != LDX_ELEMENT_FX;
  if (first.kind() == LDX_LITERAL_BLANKS || is_sign_and_blanks) return;

  TextInput ahead = input;
  ElementReader reader(ahead, nullptr);
  if (!reader.literal({input.alphabet(), first.text()})) return;
  const TextInput after_first = ahead;
  for (Literal literal = second; literal.is_literal(); literal = literal.next()) {
    if (!reader.literal({input.alphabet(), literal.text()})) return;
  }
  input = after_first;
}

// Passes at most `most` characters that stand for a separator, and so are neither letters nor
// digits; returns how many. Before a signed number, those after the first end at its sign, unless
// that is where `separator` has it.
inline size_t pass_separator(TextInput& input, size_t most, TextInput separator,
                             bool is_before_signed) {
  size_t count = 0;
  for (; count < most && !input.at_end() && !input.at_alphanumeric(); ++count) {
    if (is_before_signed) {
      const char sign = count != 0 ? input.sign_before_digit() : '\0';
      if (sign != 0 && sign != separator.basic()) break;
      separator.step();
    }
    input.step();
  }
  return count;
}

}  // namespace tessel::date
