// Between the way in which an element is spelled in the text of a model and its LDX_MODIFIER_ bits,
// which the date-time types share.
#pragma once

#include <tesselcore/date_format.h>

#include <optional>

#include "date/characters/input.h"
#include "date/characters/output.h"
#include "locale/format/escape_charset.h"

namespace tessel::date {

// Whether a character of the text has a byte that would be taken for a quote. That can only be in a
// set that escape sequences switch, between a sequence and the next return to ASCII.
inline bool hides_quote(const TextInput& input) {
  if (!locale::is_switched_by_escapes(input.alphabet().charset().object())) return false;
  bool switched = false;
  for (std::string_view rest = as_text(input.rest()); !rest.empty(); rest.remove_prefix(1)) {
    if (rest[0] == '\x1B') switched = !rest.starts_with("\x1B(B") && !rest.starts_with("\x1B(J");
    if (switched && rest[0] == '"') return true;
  }
  return false;
}

// Whether the text of a model has a multibyte character outside its quotes, or one that hides where
// they end.
inline bool has_unquoted_multibyte(TextInput input) {
  if (hides_quote(input)) return true;
  for (bool quoted = false; !input.at_end(); input.step()) {
    if (input.basic() == '"') quoted = !quoted;
    if (!quoted && input.peek().size() != 1) return true;
  }
  return false;
}

// The capitals of the one-byte characters with which the input begins, as many as `word` holds.
inline std::string_view leading_capitals(TextInput input, std::span<char> word,
                                         std::optional<uint8_t> stop = {}) {
  const text::Charset& charset = input.alphabet().charset();
  size_t length = 0;
  for (; length < word.size(); input.step()) {
    const ByteSpan character = input.peek();
    if (character.size() != 1 || character[0] == stop) break;
    word[length++] =
        static_cast<char>(*charset.change_case(text::LetterCase::kUpper, character).data());
  }
  return {word.data(), length};
}

// The case bits of the element at the input. The first two letters decide, even when the second
// belongs to the next element.
inline uint8_t case_of_element(const TextInput& input) {
  TextInput second = input.next();
  if (second.at_end() || !input.has_class(LX_CLASS_UPPER)) return 0;
  if (!second.has_class(LX_CLASS_LETTER)) second.step();
  return second.has_class(LX_CLASS_LOWER) ? LDX_MODIFIER_INITIAL_CAPITAL : LDX_MODIFIER_CAPITALS;
}

// Writes a name, given in capitals, in the case and with the suffixes of `modifier`.
inline void spell_element(TextOutput& output, std::string_view name, uint8_t modifier) {
  bool starts_word = true;
  for (const char capital : name) {
    const bool as_capital = modifier & LDX_MODIFIER_INITIAL_CAPITAL
                                ? starts_word
                                : (modifier & LDX_MODIFIER_CAPITALS) != 0;
    output.repeat_basic(as_capital ? capital : ascii::to_lower(capital), 1);
    starts_word = !ascii::is_letter(capital);
  }
  if (modifier & LDX_MODIFIER_SPELLED) output.append_basic("sp");
  if (modifier & LDX_MODIFIER_ORDINAL) output.append_basic("th");
}

}  // namespace tessel::date
