// Whose digits a text's are. People leave out separators and what a model has at its end, write a
// year in full where it has two digits, or follow another model altogether. So digits in a row are
// one number, unless they are just as many as belong together:
//
//   DD.MM.RR HH24:MI    "04.02.2007"       four by themselves are a year
//                       "04022007 0930"    the whole date, and the time from its hour on
//                       "0402070930"       both
//                       "0402 2007"        day and month, beside a year in full
//                       "2007-02-04"       none of these: the text is refused
//   YYYYMMDDHH24        "2007020409"       what the model itself writes together
#pragma once

#include <tesselcore/calendar.h>

#include <utility>

#include "date/characters/input.h"
#include "date/format/element_set.h"
#include "date/format/model.h"
#include "date/parse/colon_watch.h"
#include "date/parse/offset_watch.h"

namespace tessel::date {

// The numbers that may share digits, which the date-time types number alike.
inline constexpr ElementSet kYears = {LDX_ELEMENT_Y,     LDX_ELEMENT_YY,    LDX_ELEMENT_YYY,
                                      LDX_ELEMENT_YYYY,  LDX_ELEMENT_RR,    LDX_ELEMENT_RRRR,
                                      LDX_ELEMENT_Y_YYY, LDX_ELEMENT_SYYYY, LDX_ELEMENT_SY_YYY};
inline constexpr ElementSet kSignedYears = {LDX_ELEMENT_SYYYY, LDX_ELEMENT_SY_YYY};
inline constexpr ElementSet kGroupedYears = {LDX_ELEMENT_Y_YYY, LDX_ELEMENT_SY_YYY};
inline constexpr ElementSet kDayAndMonth = {LDX_ELEMENT_DD, LDX_ELEMENT_MM};
inline constexpr ElementSet kTimeNumbers = {LDX_ELEMENT_HH24, LDX_ELEMENT_HH12, LDX_ELEMENT_MI,
                                            LDX_ELEMENT_SS, LDX_ELEMENT_SSSSS};
inline constexpr ElementSet kNumbers = kYears | kDayAndMonth | kTimeNumbers |
                                       ElementSet{LDX_ELEMENT_DDD, LDX_ELEMENT_J, LDX_ELEMENT_D};

inline constexpr ElementSet kMonthNames = {LDX_ELEMENT_MONTH, LDX_ELEMENT_MON};
// Without the weekday, which adds nothing to a date.
inline constexpr ElementSet kDateParts = kYears | kDayAndMonth | kMonthNames |
                                         ElementSet{LDX_ELEMENT_DDD, LDX_ELEMENT_J, LDX_ELEMENT_RM};

// What to read for a year that the text has in another width. RR and RRRR stay near the reference.
constexpr int year_of_width(int code, size_t digits) {
  const bool is_near = code == LDX_ELEMENT_RR || code == LDX_ELEMENT_RRRR;
  if (digits == 4) return is_near ? LDX_ELEMENT_RRRR : LDX_ELEMENT_YYYY;
  return is_near ? LDX_ELEMENT_RR : LDX_ELEMENT_YY;
}

// It is told of each number and name in turn, before that is read.
class SharedDigits {
 public:
  // What to read for a number, which differs for some years. Only a lenient reading takes digits
  // together that the model does not.
  template <typename Item>
  int element_for(Item number, const TextInput& input, bool is_lenient) {
    const int code = number.code();
    if (!kNumbers.contains(code)) return code;
    const bool begins_group = number.position() != after_number_;
    after_number_ = number.next().position();
    is_after_name_ = std::exchange(ends_in_name_, false);
    if (input.rest().data() >= end_) begin(number, input, begins_group, is_lenient);
    colons_.pass(number, input, kDateParts);
    seen_.add(code);
    const bool has_own_width = year_digits_ == 0 || year_digits_ == number.digits();
    return kYears.contains(code) && !has_own_width ? year_of_width(code, year_digits_) : code;
  }
  void pass_name(int code) {
    seen_.add(code);
    ends_in_name_ = true;
  }

  // Whether the last number was the hour right after a name: "PM3:30" needs no separator there.
  bool is_hour_after_name(int code) const { return is_after_name_ && is_hour(code); }

  // Whether several numbers took digits that do not belong together, or a date those of a time.
  // Whatever they are then, the text does not say it.
  bool are_torn() const { return are_torn_ || colons_.has_time_for_date(); }

 private:
  // At the first of some digits in a row.
  template <typename Item>
  void begin(Item first, const TextInput& input, bool begins_group, bool is_lenient) {
    constexpr size_t kMost = 30;  // more than the numbers of a model have
    const ByteSpan text = input.unshifted_run(kMost);
    const uint8_t zero = input.alphabet().native('0');
    const bool is_year = kYears.contains(first.code());
    const bool has_next = kNumbers.contains(first.next().code());
    const size_t own = first.digits();
    const bool may_run_on = text.size() > own && text[own] - unsigned{zero} <= 9;
    const DigitRun run = is_year || may_run_on ? leading_digits(text, zero) : DigitRun{};
    year_digits_ = 0;
    if (begins_group && (has_next || run.count > own) && is_as_printed(first, input)) return;
    if (run.count > own) {
      if (!is_lenient) {
        are_torn_ |= has_next;
        return;
      }
      if (!is_year || run.count != 4) {
        are_torn_ |= !share(first, input, text.first(run.count));
        return;
      }
      year_digits_ = 4;
    }
    // This number has them all.
    are_torn_ |= has_whole_time_ && kTimeNumbers.contains(first.code());
    if (!is_year) return;
    has_full_year_ = run.count == 4 && is_recent(run.value);
    are_torn_ |= needs_full_year_ && !has_full_year_;
  }

  // Whether the text goes on with all that the model writes together, at its full width.
  template <typename Item>
  bool is_as_printed(Item item, const TextInput& input) {
    constexpr size_t kMost = 50;  // more than that has
    const ByteSpan text = input.unshifted_run(kMost);
    const uint8_t zero = input.alphabet().native('0');
    const auto is_quoted_number = [zero](Item literal) {
      return literal.is_literal() &&
             leading_digits(literal.text(), zero).count == literal.text().size();
    };
    size_t length = 0;
    for (; kNumbers.contains(item.code()) || is_quoted_number(item); item = item.next()) {
      const ByteSpan rest = text.subspan(length);
      const size_t width = item.is_literal() ? item.text().size() : full_width(item, rest, input);
      if (width == 0 || width > rest.size()) return false;
      length += width;
    }
    if (leading_digits(text.subspan(length), zero).count > most_digits_after(item, input))
      return false;
    end_ = text.data() + length;
    return true;
  }

  // How far the text has all digits of a number, with the sign and the separator of a year; else 0.
  template <typename Item>
  static size_t full_width(Item number, ByteSpan text, const TextInput& input) {
    const Alphabet& alphabet = input.alphabet();
    const auto is_sign = [&](uint8_t byte) {
      return byte == alphabet.native('-') || byte == alphabet.native(' ');
    };
    const auto group_separator = static_cast<uint8_t>(alphabet.handle().numeric_characters[1]);
    size_t digits = 0;
    size_t length = 0;
    for (; digits < number.digits() && length < text.size(); ++length) {
      const uint8_t byte = text[length];
      if (leading_digits({&byte, 1}, alphabet.native('0')).count == 1) {
        ++digits;
        continue;
      }
      const bool belongs = length == 0
                               ? kSignedYears.contains(number.code()) && is_sign(byte)
                               : kGroupedYears.contains(number.code()) && byte == group_separator;
      if (!belongs) return 0;
    }
    return digits == number.digits() ? length : 0;
  }

  // With how many more digits a text may go on where the numbers of a model end at `item`: those of
  // a fraction, of quoted text, or of the name of a month, before which a separator may be missing.
  template <typename Item>
  static size_t most_digits_after(Item item, const TextInput& input) {
    constexpr size_t kInMonthName = 2;
    size_t most = 0;
    for (; !item.is_literal() && !item.is_end() && item.digits() != 0; item = item.next()) {
      most += item.digits();
    }
    while (item.is_literal() && item.kind() != LDX_LITERAL_QUOTED) item = item.next();
    if (item.is_literal()) {
      return most + leading_digits(item.text(), input.alphabet().native('0')).count;
    }
    return kMonthNames.contains(item.code()) ? most + kInMonthName : most;
  }

  // Gives the digits to as many numbers, if they belong together in just one way.
  template <typename Item>
  bool share(Item first, const TextInput& input, ByteSpan digits) {
    size_t ways = 0;
    for (const size_t year_digits : {4, 2}) {
      Item rest = first;
      const ElementSet sharing = take(rest, input, digits, year_digits);
      if (sharing.empty() || !belong_together(sharing, rest)) continue;
      ++ways;
      year_digits_ = year_digits;
      if ((sharing & kYears).empty()) break;
    }
    if (ways == 1) end_ = digits.data() + digits.size();
    return ways == 1;
  }

  // The numbers from `item` on that have just these digits, with their values in range; `item`
  // becomes what follows them. Two digits will do for four of a year only in a date by itself, and
  // but for RRRR only at its beginning.
  template <typename Item>
  static ElementSet take(Item& item, const TextInput& input, ByteSpan digits, size_t year_digits) {
    ElementSet sharing;
    bool has_cut_year = false;
    for (; !digits.empty(); item = item.next()) {
      const int code = item.code();
      if (item.is_literal() && item.kind() != LDX_LITERAL_QUOTED) continue;
      if (!kNumbers.contains(code)) {
        return digits.size() <= most_digits_after(item, input) ? sharing : ElementSet{};
      }
      const size_t width = kYears.contains(code) ? year_digits : item.digits();
      has_cut_year |= width < item.digits();
      const bool may_be_cut = code == LDX_ELEMENT_RRRR || sharing.empty();
      if (width < item.digits() ? !may_be_cut : has_cut_year && kTimeNumbers.contains(code))
        return {};
      if (width > digits.size() || !is_in_range(code, digits.first(width), input)) return {};
      sharing.add(code);
      digits = digits.subspan(width);
    }
    return sharing;
  }

  static bool is_in_range(int code, ByteSpan digits, const TextInput& input) {
    const int64_t value = leading_digits(digits, input.alphabet().native('0')).value;
    if (kYears.contains(code)) return digits.size() == 2 || is_recent(value);
    const bool has_13_months = input.alphabet().handle().calendar == LX_CALENDAR_ETHIOPIAN;
    const int most = code == LDX_ELEMENT_MM && has_13_months ? 13 : kElements[code].maximum;
    return value >= kElements[code].minimum && value <= most;
  }
  // Nobody writes earlier years without separators: such digits are in another order.
  static bool is_recent(uint64_t year) { return year >= 1300; }

  // Whether they are a whole date, a time from its beginning, or both.
  template <typename Item>
  bool belong_together(ElementSet sharing, Item rest) {
    ElementSet others = seen_;
    for (; !rest.is_end(); rest = rest.next()) {
      if (!rest.is_literal()) others.add(rest.code());
    }
    const ElementSet time = sharing & kTimeNumbers;
    const bool has_date = !(sharing & kDateParts).empty();
    if (has_date && !(others & kDateParts).empty()) {
      const bool may_be_full = has_full_year_ || (seen_ & kYears).empty();
      needs_full_year_ = sharing == kDayAndMonth && (others & kDateParts & ~kYears).empty();
      return needs_full_year_ && may_be_full;
    }
    if (time.empty()) return true;
    const bool ends_in_hour = !time.contains(LDX_ELEMENT_MI) && !time.contains(LDX_ELEMENT_SSSSS);
    has_whole_time_ = (seen_ & kTimeNumbers).empty() && !(has_date && ends_in_hour);
    return has_whole_time_;
  }

  const uint8_t* end_ = nullptr;           // of the digits that have been shared out
  const uint8_t* after_number_ = nullptr;  // in the model, after the last number
  size_t year_digits_ = 0;                 // in the current digits; 0: as in the model
  ElementSet seen_;
  bool ends_in_name_ = false;   // what has been read
  bool is_after_name_ = false;  // the last number
  ColonWatch colons_;
  bool has_full_year_ = false;
  bool needs_full_year_ = false;
  bool has_whole_time_ = false;
  bool are_torn_ = false;
};

}  // namespace tessel::date
