// Reads the value of one format element from a text: a number, or a name in the handle's language
// or calendar. It knows nothing of models or of element codes, so it serves DATE and the date-time
// types alike. The input moves past what was read; a name that is not found leaves it where it was.
#pragma once

#include <optional>

#include "base/decimal.h"
#include "date/characters/input.h"
#include "date/parse/name_cache.h"

namespace tessel::date {

struct Number {
  int32_t value;
  size_t characters;  // with the sign and group separators
};

// Whether a name may begin with something that is no letter: the sign for one that the set lacks,
// or an escape sequence.
inline bool at_name_without_letter(const TextInput& input) {
  return input.basic() == '?' || input.basic() == '\x1B';
}

struct RecognisedName;

class ElementReader {
 public:
  // `cache` may be null.
  ElementReader(TextInput& input, const NameCache* cache)
      : input_(input),
        cache_(cache),
        handle_(input.alphabet().handle()),
        glo_(input.alphabet().glo()) {}

  // An optional sign, then at most `width` (1 to 9) digits and group separators.
  std::optional<Number> number(size_t width, bool grouped) {
    // Nearly every number is a few plain digits.
    const ByteSpan run = input_.unshifted_run(grouped ? 0 : width);
    const DigitRun digits = leading_digits(run, input_.alphabet().native('0'));
    if (digits.count == 0) return any_number(width, grouped);
    input_.advance(digits.count);
    return Number{static_cast<int32_t>(digits.value), digits.count};
  }

  // The first year of an era, where it is written with a sign of its own.
  bool take_first_year();

  // The rest of `expected`, in either case. After a mismatch the input may have moved.
  bool literal(TextInput expected);

  // Told of the model's item after a name of a month: quoted text there is no part of the month,
  // although some months have a longer abbreviation, too. "SEPT10" is September by 'MON"T"HH24'.
  template <typename Item>
  void end_month_before(Item next) {
    if (next.is_literal() && next.kind() == LDX_LITERAL_QUOTED) text_after_month_ = next.text();
  }
  // Months count from 1, in the handle's calendar.
  std::optional<int> month(NameForm form);
  std::optional<int> roman_month();
  // 1 to 7, from the territory's first day of the week.
  std::optional<int> weekday(NameForm form) { return weekday_among(first_weekday_item(form), 7); }
  std::optional<int> weekday_in_either_form() { return weekday_among(LX_ITEM_DAY, 14); }
  // For LX_ITEM_AM: 0 for AM, 1 for PM. For LX_ITEM_AD: 0 for AD, 1 for BC.
  std::optional<int> indicator(ub4 item, bool dotted);
  std::optional<int> era(NameForm form);

  // The longest name that the text begins with, among `count` of the date language's items, from
  // `first` on. With `dotted`, among their dotted forms if the language has them.
  std::optional<int> search_item(ub4 first, int count, bool dotted = false);

 private:
  std::optional<Number> any_number(size_t width, bool grouped);
  ByteSpan without_partial_group(ByteSpan run) const;
  std::optional<int> weekday_among(ub4 first, int count);
  std::optional<int> language_item(ub4 first, int count, bool dotted = false);
  std::optional<int> closest_item(ub4 first, int count, bool dotted);
  bool has_double(ub4 item) const;
  bool may_lack_letters(ByteSpan name) const;
  std::optional<int> take(const RecognisedName& name);
  bool at_text_after_month();
  std::optional<int> month_abbreviation();
  std::optional<int> other_month_abbreviation(const TextInput& start);
  std::optional<int> item_by_small_letters(ub4 first, int count, bool dotted);
  std::optional<int> item_without_cache(ub4 first, int count);
  std::optional<int> item_by_capitals(ub4 first, int count);
  template <typename NameOf>
  std::optional<int> longer_by_capitals(const TextInput& start, int count, NameOf name_of);
  std::optional<int> break_tie(int index, const TextInput& start, ub4 first, int count);
  std::optional<int> calendar_item(ub4 item);
  std::optional<int> dotted_indicator();

  TextInput& input_;
  const NameCache* cache_;
  const lxhnd& handle_;
  lxglo& glo_;
  ByteSpan text_after_month_;
};

}  // namespace tessel::date
