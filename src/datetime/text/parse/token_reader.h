// The steps by which a text is matched against single tokens, which the general parser shares with
// LdiGetFormatItem(). They keep the LDI_PARSE_ bits of a state word.
#pragma once

#include "date/parse/element_reader.h"
#include "date/parse/offset_watch.h"
#include "date/parse/shared_digits.h"
#include "datetime/text/model/token.h"
#include "datetime/types.h"

namespace tessel::datetime {

struct NumberReading {
  int32_t value = 0;
  size_t signs = 0;   // seen before the digits
  size_t digits = 0;  // with group separators; 0: there was no number

  size_t characters() const { return signs + digits; }
};

class TokenReader {
 public:
  // `names` may be null.
  TokenReader(date::TextInput& input, ub4& state, const date::NameCache* names)
      : input_(input),
        before_blanks_(input),
        state_(state),
        names_(names),
        elements_(input, names) {}

  bool has(ub4 state_bit) const { return (state_ & state_bit) != 0; }
  bool is_lenient() const { return has(LDI_PARSE_LENIENT); }

  // Passes the blanks before a token, if the reading is lenient.
  void begin();
  // For a decimal character or a fraction that turned out to be absent: the blanks belong to the
  // next separator.
  void give_back_blanks() {
    if (blanks_ != 0) input_ = before_blanks_;
  }

  // For a caller that reads each token by a reader of its own: those that a literal has left for
  // the next are not passed yet.
  void give_back_spare_blanks() {
    if (spare_blanks_ == 0) return;
    input_ = before_blanks_;
    input_.skip(blanks_ - spare_blanks_);
  }

  // Whether the text goes on with an offset in place of a part of the time: that of the token, or
  // that after that separator.
  bool at_offset(Token token) {
    const int element = token.is_literal() ? token.next().code() : token.code();
    return is_lenient() && date::is_part_of_time(element) && !at_literal(token) &&
           offsets_.at_offset(input_, blanks_, element);
  }
  // Whether the input begins as the literal does.
  bool at_literal(Token token) const;
  // Also where no digit follows the decimal character: that is how ".FF" prints with precision 0. A
  // sign there is the fraction's own, unless blanks come before it or, in the model, what follows
  // may begin with one.
  bool lacks_fraction(Token fraction) const;
  // Whether the digits that a fraction has left over would be taken for an offset.
  bool runs_into_offset(Token fraction) const;

  // A minus sign between a separator and a signed number is the number's own when the blanks passed
  // have stood for the separator: for just that, or for at least that.
  enum class SignAfter { kAsManyBlanks, kEnoughBlanks };
  bool read_literal(Token token, SignAfter rule);

  // The element to read for one of the model, which differs for some years.
  int element_for(Token token) {
    if (date::kMonthNames.contains(token.code())) elements_.end_month_before(token.next());
    return is_lenient() ? digits_.element_for(token, input_, true) : token.code();
  }
  // See date::SharedDigits and date::OffsetWatch.
  bool has_torn_digits() const { return digits_.are_torn(); }
  void take_minus_for_separator() { offsets_.take_minus_for_separator(); }

  // See date::ElementReader.
  bool take_first_year(int code) {
    return date::kYears.contains(code) && elements_.take_first_year();
  }

  // Passes the decimal character, or notes that no fraction follows.
  Status read_radix();

  // A sign without digits is not passed.
  NumberReading read_number(const LdiAttributes& element);
  bool has_wrong_width(int code, const LdiAttributes& element, uint8_t modifier,
                       const NumberReading& number) const;
  bool is_in_range(int code, const LdiAttributes& element, int32_t value) const;

  // The value of the name that an element stands for, in exactly the form that it asks for.
  std::optional<int> read_name(int code);
  // An era cannot be read under the Gregorian calendar.
  Status check_calendar(int code) const;

 private:
  const lxhnd& handle() const { return input_.alphabet().handle(); }
  bool pass_separator(Token token, SignAfter rule);
  bool pass_separator_before_zone(ByteSpan separator, size_t length);

  date::TextInput& input_;
  date::TextInput before_blanks_;
  ub4& state_;
  const date::NameCache* names_;
  date::ElementReader elements_;
  date::SharedDigits digits_;
  date::OffsetWatch offsets_;
  size_t blanks_ = 0;        // passed before the current token
  size_t spare_blanks_ = 0;  // passed already, but left for the next token
};

// Whether an offset may stand for the token.
inline bool begins_zone(Token token) {
  return token.code() == LDI_ELEMENT_TZH || token.code() == LDI_ELEMENT_TZR;
}

// For a name that is not known.
inline Status error_of_name(int code) {
  if (code == LDI_ELEMENT_E || code == LDI_ELEMENT_EE) return LDX_ERROR_ERA;
  return Ldifcd[code].error != 0 ? Status{Ldifcd[code].error} : Status{LDX_ERROR_UNKNOWN_ELEMENT};
}

// For a number that is not there.
inline bool is_missing_year(int code, const NumberReading& number) {
  constexpr ElementSet kPlainYears = kShortYears | ElementSet{LDI_ELEMENT_YYYY, LDI_ELEMENT_RRRR};
  return number.characters() == 0 && kPlainYears.contains(code);
}

}  // namespace tessel::datetime
