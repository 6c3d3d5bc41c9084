/*
 * Matches the literals of a model and its named elements against the text. begin() has already
 * passed the blanks before an item and counted them in blanks_, and the literal rules here let
 * those blanks stand for separator characters. Under FX a literal must match exactly; otherwise
 * its kind, what follows it and the lenient mode choose the rule. Mode bits carry findings on to
 * later items and to the caller, such as whether a separator was seen or a month name was read in
 * another form.
 */
#include "date/parse/item_reader.h"

#include "date/parse/literal_run.h"

namespace tessel::date {
namespace {

constexpr Error mismatch_if(bool condition) {
  return condition ? Error{LDX_ERROR_LITERAL_MISMATCH} : kOk;
}

// Years with a sign or a group separator have traits and so do not count.
constexpr bool is_plain_year(int code) {
  return kElements[code].error == LDX_ERROR_YEAR && kElements[code].traits == 0;
}

}  // namespace

// Literals.

bool ItemReader::at_sign_before_digit(char sign) const {
  return input_.basic() == sign && input_.next().has_class(LX_CLASS_DIGIT);
}

Error ItemReader::match_exactly(TextInput literal) {
  return mismatch_if(!elements_.literal(literal));
}

// The blanks passed stand for as many characters of the literal, unless they are the fill of the
// name before it.
Error ItemReader::match_quoted(TextInput literal) {
  if (blanks_ > 0 && after_filled_name_) {
    const TextInput start = input_;
    if (elements_.literal(literal)) return kOk;
    // The failed attempt may have moved the input, and the rule below must start from where it
    // stood.
    input_ = start;
  }
  // With one blank passed, the literal ' of ' has only 'of ' left to match. More blanks than the
  // literal has characters are a mismatch.
  return literal.skip(blanks_) < blanks_ ? Error{LDX_ERROR_LITERAL_MISMATCH}
                                         : match_exactly(literal);
}

size_t ItemReader::pass_signs(Item separator, size_t most) {
  const Item next = separator.next_read();
  const bool is_before_signed = !next.is_literal() && next.element().has(kSigned);
  return pass_separator(input_, most, {input_.alphabet(), separator.text()}, is_before_signed);
}

// The blanks passed stand for a separator, too.
Error ItemReader::pass_separator_strictly(Item separator, size_t characters) {
  if (input_.at_alphanumeric()) {
    const bool needs_all = separator.kind() == LDX_LITERAL_PUNCTUATION;
    // No sign is left to read here, so blanks must have replaced the separator: two of them for
    // the punctuation '--', but a single one for other kinds.
    return mismatch_if(blanks_ == 0 || (needs_all && blanks_ < characters));
  }
  const size_t passed = pass_signs(separator, characters);
  // Too few signs are accepted if no letter or digit follows, as at the end of the text.
  return mismatch_if(passed < characters && input_.at_alphanumeric());
}

Error ItemReader::pass_separator_leniently(Item separator, size_t characters) {
  characters -= pass_signs(separator, characters);
  if (blanks_ != 0) return kOk;
  // Digits run on after a two-digit year: it may have four.
  const bool may_widen = (mode_ & LDX_PARSE_SHORT_YEAR) && !(mode_ & LDX_PARSE_RETRY);
  if (may_widen && characters > 0 && !input_.at_end()) return kNoMatch;
  // Nothing of the separator was found, so the bit that read_literal set is taken back;
  // needs_full_width then holds the next number to its full width, with few exceptions.
  if (characters == separator.text().size()) mode_ &= ~LDX_PARSE_SEPARATED;
  return kOk;
}

Error ItemReader::read_any_literal(Item item) {
  // Builds a new input at each call, because counting the characters with skip() uses one up.
  const auto literal = [&] { return TextInput(input_.alphabet(), item.text()); };
  if (format_exact_) return match_exactly(literal());

  const size_t characters = literal().skip(SIZE_MAX);
  if (allows_fraction_ && at_sign_before_digit('.')) {
    input_.skip(characters);
    return kOk;
  }
  if (item.next().is_literal()) {
    // In a run of literals, blanks not used up by this one are kept for the next: begin() adds
    // them to those it passes itself.
    spare_blanks_ = blanks_left_by(item, characters, blanks_);
    pass_literal_of_whole_run(input_, item);
    return kOk;
  }
  if (item.kind() == LDX_LITERAL_QUOTED) return match_quoted(literal());
  const Item next_read = item.next_read();
  const auto is_before = [&](ElementTrait trait) {
    return !next_read.is_literal() && next_read.element().has(trait);
  };
  if (is_before(kSigned) && at_sign_before_digit('-')) {
    // The minus is the year's sign if the blanks have stood for the whole separator.
    if (characters == blanks_ + 1) input_.step();
    return mismatch_if(characters > blanks_ + 1);
  }
  // The wildcards of LIKE are not taken for more of a blank separator.
  if (item.kind() == LDX_LITERAL_BLANKS && blanks_ > 0 && at_wildcard(input_))
    return LDX_ERROR_LITERAL_MISMATCH;
  if (item.kind() == LDX_LITERAL_BLANKS && blanks_ > 0 && is_before(kText) &&
      at_name_without_letter(input_)) {
    // The name's first character is no letter and would otherwise be passed as a separator sign.
    return kOk;
  }
  return is_lenient() ? pass_separator_leniently(item, characters)
                      : pass_separator_strictly(item, characters);
}

bool ItemReader::find_offset(int element) {
  return !format_exact_ && offsets_.at_offset(input_, blanks_, element);
}

// Elements.

Error ItemReader::read_in_place_of_number(ItemValue& result) {
  // For MM, a lenient reading of a text with the name of March gives 3, and the code becomes that
  // of the name form found.
  if (result.code == LDX_ELEMENT_MM && is_lenient()) {
    if (const std::optional<int> month = read_either_month_name(NameForm::kFull, result)) {
      result.value = *month;
      return kOk;
    }
  }
  return is_plain_year(result.code) ? LDX_ERROR_YEAR : LDX_ERROR_NUMBER_EXPECTED;
}

std::optional<int> ItemReader::read_either_month_name(NameForm first, ItemValue& result) {
  const NameForm second = first == NameForm::kFull ? NameForm::kAbbreviated : NameForm::kFull;
  for (const NameForm form : {first, second}) {
    const int code = form == NameForm::kFull ? LDX_ELEMENT_MONTH : LDX_ELEMENT_MON;
    // Set before the attempt and kept whatever comes of it, so it tells that another form was
    // tried, not that one was found.
    if (code != result.code) mode_ |= LDX_PARSE_MONTH_SUBSTITUTED;
    if (const std::optional<int> month = elements_.month(form)) {
      result.code = code;
      return month;
    }
  }
  return std::nullopt;
}

std::optional<int> read_name_of(int code, ElementReader& reader) {
  switch (code) {
    case LDX_ELEMENT_MONTH: return reader.month(NameForm::kFull);
    case LDX_ELEMENT_MON: return reader.month(NameForm::kAbbreviated);
    case LDX_ELEMENT_RM: return reader.roman_month();
    case LDX_ELEMENT_DAY: return reader.weekday(NameForm::kFull);
    case LDX_ELEMENT_DY: return reader.weekday(NameForm::kAbbreviated);
    case LDX_ELEMENT_AM: return reader.indicator(LX_ITEM_AM, false);
    case LDX_ELEMENT_AM_DOTTED: return reader.indicator(LX_ITEM_AM, true);
    case LDX_ELEMENT_AD: return reader.indicator(LX_ITEM_AD, false);
    case LDX_ELEMENT_AD_DOTTED: return reader.indicator(LX_ITEM_AD, true);
    case LDX_ELEMENT_E: return reader.era(NameForm::kAbbreviated);
    case LDX_ELEMENT_EE: return reader.era(NameForm::kFull);
    default: return std::nullopt;
  }
}

std::optional<int> ItemReader::read_name(ItemValue& result) {
  const bool is_month = result.code == LDX_ELEMENT_MONTH || result.code == LDX_ELEMENT_MON;
  // Outside lenient mode only the form that the model names is tried.
  if (!is_month || !is_lenient()) return read_name_of(result.code, elements_);
  const bool abbreviated_first = result.code == LDX_ELEMENT_MON && prefers_abbreviations_;
  return read_either_month_name(abbreviated_first ? NameForm::kAbbreviated : NameForm::kFull,
                                result);
}

Error ItemReader::read_text_element(ItemValue& result) {
  digits_.pass_name(result.code);
  // Looked up before read_name, which may replace the code, so that a failure reports the error of
  // the element asked for.
  const Element& element = kElements[result.code];
  if (element.error == kOk) return kOk;  // FM, or the end of the model
  if (element.error == LDX_ERROR_ERA && calendar() == LX_CALENDAR_GREGORIAN) {
    return LDX_ERROR_CALENDAR_WITHOUT_ERAS;
  }
  const std::optional<int> value = read_name(result);
  if (!value) return element.error;
  result.value = *value;
  return kOk;
}

}  // namespace tessel::date
