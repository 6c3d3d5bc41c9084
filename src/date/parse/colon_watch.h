// Tells a time in the place of a date, by its colon:
//
//   DD.MM.YYYY HH24:MI:SS    "10:30 5.3.24"        the time comes first
//                            "10:30:15 5/3/24"     likewise: no time has slashes
//                            "5.3. 10:30"          the year is missing
//                            "5/3/2024:10:30"      a date and a time
//                            "5:3:2024 10:30"      likewise: cameras write such dates
//                            "5.3. 24:10:30:15"    likewise: no time has four numbers
#pragma once

#include <utility>

#include "date/characters/input.h"
#include "date/format/element_set.h"

namespace tessel::date {

class ColonWatch {
 public:
  // For each number in turn, at its beginning. `dates` are the elements of a date.
  template <typename Item>
  void pass(Item number, const TextInput& input, ElementSet dates) {
    constexpr size_t kMost = 20;
    const ByteSpan text = input.unshifted_run(kMost);
    const Alphabet& alphabet = input.alphabet();
    const size_t digits = leading_digits(text, alphabet.native('0')).count;
    const uint8_t* const end_before = std::exchange(end_, text.data() + digits);
    const Item separator = number.next();
    const bool may_differ = separator.is_literal() && separator.kind() != LDX_LITERAL_QUOTED;
    if (digits == text.size() || !may_differ) return;

    const bool precedes_colon = text[digits] == alphabet.native(':');
    if (!dates.contains(number.code())) {
      has_slash_in_time_ |= text[digits] == alphabet.native('/');
    } else if (has_colon(separator.text(), alphabet)) {
      return;
    } else if (is_before(separator, dates)) {
      (precedes_colon ? has_colon_in_date_ : has_other_in_date_) = true;
    } else {
      const bool follows_blank = end_before != nullptr && end_before < text.data() &&
                                 text.data()[-1] == alphabet.native(' ');
      has_time_for_year_ = precedes_colon && follows_blank && digits <= 2 &&
                           !is_longer_than_time(text, alphabet, separator);
    }
  }

  bool has_time_for_date() const {
    return has_time_for_year_ || (has_colon_in_date_ && (has_other_in_date_ || has_slash_in_time_));
  }

 private:
  // No time has as many numbers as colons join here: it has three, and a fourth only where the
  // model has a colon before the fraction.
  template <typename Item>
  static bool is_longer_than_time(ByteSpan text, const Alphabet& alphabet, Item item) {
    while (!item.is_end() && item.code() != LDX_ELEMENT_SS) item = item.next();
    const bool has_colon_after_seconds =
        !item.is_end() && item.next().is_literal() && has_colon(item.next().text(), alphabet);
    for (int most = has_colon_after_seconds ? 4 : 3; most > 0; --most) {
      const size_t digits = leading_digits(text, alphabet.native('0')).count;
      if (digits == text.size() || text[digits] != alphabet.native(':')) return false;
      text = text.subspan(digits + 1);
    }
    return leading_digits(text, alphabet.native('0')).count != 0;
  }

  static bool has_colon(ByteSpan text, const Alphabet& alphabet) {
    return as_text(text).find(static_cast<char>(alphabet.native(':'))) != std::string_view::npos;
  }

  template <typename Item>
  static bool is_before(Item separator, ElementSet dates) {
    Item next = separator;
    while (next.is_literal()) next = next.next();
    return dates.contains(next.code());
  }

  const uint8_t* end_ = nullptr;  // of the last number
  bool has_colon_in_date_ = false;
  bool has_other_in_date_ = false;  // another separator
  bool has_slash_in_time_ = false;
  bool has_time_for_year_ = false;
};

}  // namespace tessel::date
