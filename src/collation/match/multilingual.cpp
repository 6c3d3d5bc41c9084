// Matching under a multilingual sort: the values that count are the same, one for one.
#include "collation/match/matchers.h"

namespace tessel::collation {

using namespace multilingual;

// What the levels leave of a value.
ub4 MultilingualMatcher::weight_of(ub4 value) const {
  if (rules_.levels == Levels::kPrimary) return primary_of(value);
  return rules_.levels == Levels::kSecondary ? value - tertiary_of(value) : value;
}

Initial MultilingualMatcher::initial(Decoded character, Decoded next) const {
  constexpr uint32_t kFirstAccent = 0x100;
  if (is_packed_pair(character.value)) return kUnknownInitial;
  if (rules_.composes && next.value >= kFirstAccent &&
      is_accent(first_value(rules_.sort, next.value))) {
    return kUnknownInitial;
  }
  ub4 values[LXUC_MOST_VALUES];
  const size_t count = classify(rules_.sort, character.value, values).values;
  if (count == 0) return kUnknownInitial;
  if (count == 1 && multilingual::is_punctuation(values[0])) return weight_of(values[0]);
  const uint16_t primary = primary_of(values[0]);
  if (count > 1 && primary == 0) return kUnknownInitial;
  const bool is_long = count > 1 && primary >= locale::kFirstSpecialPrimary;
  return locale::tagged(primary, is_long ? primary_of(values[1]) : 0);
}

size_t MultilingualMatcher::ignorable_start(const Source& text, size_t enough) const {
  // The stream reads on to a character that has values, which may be far.
  Source window = text;
  if (enough < text.size()) {
    while (window.offset() < enough) window.advance(window.peek());
    window.advance(window.peek());
    window = text.up_to(window.offset());
  }
  Stream values(rules_.sort, window, rules_.composes, rules_.glo);
  while (values.head() != 0 && weight_of(values.head()) == 0) values.pop();
  return values.offset();
}

size_t MultilingualMatcher::match(const Source& text, const Source& pattern) const {
  Stream found(rules_.sort, text, rules_.composes, rules_.glo);
  Stream wanted(rules_.sort, pattern, rules_.composes, rules_.glo);
  size_t end = 0;
  for (; wanted.head() != 0; wanted.pop()) {
    const ub4 weight = weight_of(wanted.head());
    if (weight == 0) continue;
    while (found.head() != 0 && weight_of(found.head()) == 0) found.pop();
    if (weight_of(found.head()) != weight) return 0;
    end = found.element_end();
    found.pop();
  }
  // The rest of the last character and its accents are part of the match.
  for (; found.head() != 0 && (!found.at_boundary() || is_accent(found.head())); found.pop()) {
    if (weight_of(found.head()) != 0) return 0;
    end = found.element_end();
  }
  return end;
}

}  // namespace tessel::collation
