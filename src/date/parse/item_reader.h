// Reads one item of a model from a text: the step that the full parser, and the check of a text
// against a model, take again and again.
#pragma once

#include <tesselcore/calendar.h>

#include <utility>

#include "date/format/model.h"
#include "date/parse/element_reader.h"
#include "date/parse/offset_watch.h"
#include "date/parse/shared_digits.h"

namespace tessel::date {

// What a lenient reading gives in place of an error number.
inline constexpr Error kNoMatch = -1;

// Gives a failure to the caller as its LDX_PARSE_ mode asks: in `result`, or as the error to raise.
inline Error report_by_mode(Error error, ub4 mode, lxglo& glo, sb4& result) {
  if (error == kOk || !(mode & (LDX_PARSE_LENIENT | LDX_PARSE_RETURN_ERROR))) return error;
  locale::set_status(glo, LX_STATUS_OK);
  result = mode & LDX_PARSE_LENIENT ? kNoMatch : error;
  return kOk;
}

inline bool at_wildcard(const TextInput& input) {
  return input.basic() == '%' || input.basic() == '_';
}

// The value of the name that an element stands for, in exactly the form that it asks for.
std::optional<int> read_name_of(int code, ElementReader& reader);

struct ItemValue {
  int code = LDX_ELEMENT_END;  // the element read, which may stand in for the one asked for
  int32_t value = 0;
  size_t characters = 0;  // of a number
};

class ItemReader {
 public:
  // `mode` has the LDX_PARSE_ bits; `format_exact` says whether FX is in effect. Both are updated.
  ItemReader(TextInput& input, const NameCache* cache, ub4& mode, ub4& format_exact)
      : input_(input), elements_(input, cache), mode_(mode), format_exact_(format_exact) {}

  // Begins an item: FX is obeyed, and for any other the blanks before it are passed unless FX is in
  // effect. Returns whether there is something to read.
  bool begin(Item item);

  Error read_literal(Item item);
  Error read_element(Item item, ItemValue& result);

  // For a caller that reads each item by a reader of its own: moves back from `start`, where the
  // item began, to the blanks that a literal has left for the next.
  void give_back_spare_blanks(const TextInput& start) {
    if (spare_blanks_ == 0) return;
    input_ = start;
    input_.skip(blanks_ - spare_blanks_);
  }

  // See SharedDigits and OffsetWatch.
  bool has_torn_digits() const { return digits_.are_torn(); }
  void take_minus_for_separator() { offsets_.take_minus_for_separator(); }

  // Makes a lenient MON try the abbreviations before the full names.
  void prefer_abbreviations() { prefers_abbreviations_ = true; }

 private:
  bool is_lenient() const { return (mode_ & LDX_PARSE_LENIENT) != 0; }
  ub2 calendar() const { return input_.alphabet().handle().calendar; }

  // Whether the text goes on with an offset, which DATE does not have, in place of the element.
  bool at_offset(int element) {
    return !input_.at_alphanumeric() && is_part_of_time(element) && find_offset(element);
  }
  bool find_offset(int element);
  Error read_any_literal(Item item);
  bool at_sign_before_digit(char sign) const;
  Error match_exactly(TextInput literal);
  Error match_quoted(TextInput literal);
  size_t pass_signs(Item separator, size_t most);
  Error pass_separator_strictly(Item separator, size_t characters);
  Error pass_separator_leniently(Item separator, size_t characters);

  Error read_number(Item item, ItemValue& result);
  bool needs_full_width(Item item, size_t characters) const;
  Error read_in_place_of_number(ItemValue& result);
  Error read_text_element(ItemValue& result);
  std::optional<int> read_name(ItemValue& result);
  std::optional<int> read_either_month_name(NameForm first, ItemValue& result);

  TextInput& input_;
  ElementReader elements_;
  SharedDigits digits_;
  OffsetWatch offsets_;
  ub4& mode_;
  ub4& format_exact_;
  size_t blanks_ = 0;        // passed before the current item
  size_t spare_blanks_ = 0;  // passed already, but left for the next item
  bool after_filled_name_ = false;
  bool allows_fraction_ = false;
  bool prefers_abbreviations_ = false;
};

// The steps that an all-numeric text takes are here, so that they become one loop in the parser.

inline bool ItemReader::begin(Item item) {
  allows_fraction_ = (mode_ & LDX_PARSE_FRACTION) != 0;
  mode_ &= ~LDX_PARSE_FRACTION;
  if (item.code() == LDX_ELEMENT_FX) {
    format_exact_ = !format_exact_;
    return false;
  }
  blanks_ = format_exact_ ? 0 : input_.skip_blanks() + std::exchange(spare_blanks_, 0);
  return true;
}

inline Error ItemReader::read_literal(Item item) {
  if (is_lenient()) mode_ |= LDX_PARSE_SEPARATED;
  const bool is_as_in_model =
      same_bytes(text::prefix(item.text(), 1), text::prefix(input_.rest(), 1));
  if (!is_as_in_model && at_offset(item.next().code())) return LDX_ERROR_LITERAL_MISMATCH;
  // Whatever rule applies to it, a lone sign takes one character that is no letter or digit.
  const bool is_lone_sign = item.text().size() == 1 && item.kind() == LDX_LITERAL_PUNCTUATION &&
                            !format_exact_ && blanks_ == 0 && !item.next().is_literal();
  if (!is_lone_sign || input_.at_alphanumeric()) return read_any_literal(item);
  input_.step();
  return kOk;
}

// Without a separator before it, only its width tells where a number ends.
inline bool ItemReader::needs_full_width(Item item, size_t characters) const {
  if (format_exact_ && item.has(LDX_MODIFIER_FILL)) return true;
  const bool may_be_short = (item.code() == LDX_ELEMENT_RRRR && characters == 2) ||
                            digits_.is_hour_after_name(item.code());
  return is_lenient() && !(mode_ & LDX_PARSE_SEPARATED) && !may_be_short;
}

inline Error ItemReader::read_number(Item item, ItemValue& result) {
  if (at_offset(item.code())) return LDX_ERROR_NUMBER_EXPECTED;
  if (!format_exact_) result.code = digits_.element_for(item, input_, is_lenient());
  // Of the years with four digits, only RRRR may have two.
  const bool is_cut_year = result.code == LDX_ELEMENT_YY && result.code != item.code();
  if (is_cut_year) return LDX_ERROR_NUMBER_WIDTH;
  if (kYears.contains(item.code()) && elements_.take_first_year()) {
    result = {LDX_ELEMENT_YYYY, 1, kElements[LDX_ELEMENT_YYYY].width};
    return kOk;
  }
  const Element& element = kElements[result.code];
  const std::optional<Number> number =
      elements_.number(element.width - (element.has(kSigned) ? 1 : 0), element.has(kGrouped));
  if (!number) return read_in_place_of_number(result);
  result.value = number->value;
  result.characters = number->characters;
  if (number->characters != element.width && needs_full_width(item, number->characters)) {
    return LDX_ERROR_NUMBER_WIDTH;
  }
  if (number->value >= element.minimum && number->value <= element.maximum) return kOk;
  const bool is_thirteenth_month =
      item.code() == LDX_ELEMENT_MM && number->value == 13 && calendar() == LX_CALENDAR_ETHIOPIAN;
  return is_thirteenth_month ? kOk : element.error;
}

inline Error ItemReader::read_element(Item item, ItemValue& result) {
  result = {item.code()};
  after_filled_name_ = item.element().has(kText) && item.has(LDX_MODIFIER_FILL);
  if (kMonthNames.contains(item.code())) elements_.end_month_before(item.next());
  const Error error =
      item.element().is_readable_number() ? read_number(item, result) : read_text_element(result);
  if (error == kOk && is_lenient()) mode_ &= ~LDX_PARSE_SEPARATED;
  return error;
}

}  // namespace tessel::date
