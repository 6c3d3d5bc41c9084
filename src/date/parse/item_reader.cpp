#include "date/parse/item_reader.h"

#include <tesselcore/calendar.h>
#include <tesselcore/collation.h>

namespace tessel::date {
namespace {

constexpr Error mismatch_if(bool condition) {
  return condition ? Error{LDX_ERROR_LITERAL_MISMATCH} : kOk;
}

// The wildcards of LIKE are not taken for separators or for a missing number.
bool at_wildcard(const TextInput& input) { return input.basic() == '%' || input.basic() == '_'; }

constexpr bool is_plain_year(int code) {
  return kElements[code].error == LDX_ERROR_YEAR && kElements[code].traits == 0;
}

}  // namespace

bool ItemReader::begin(Item item) {
  allows_fraction_ = (mode_ & LDX_PARSE_FRACTION) != 0;
  mode_ &= ~LDX_PARSE_FRACTION;
  if (item.code() == LDX_ELEMENT_FX) {
    format_exact_ = !format_exact_;
    return false;
  }
  blanks_ = format_exact_ ? 0 : input_.skip_blanks();
  return true;
}

// Literals.

bool ItemReader::at_sign_before_digit(char sign) const {
  return input_.basic() == sign && input_.next().has_class(LX_CLASS_DIGIT);
}

// By characters, not bytes: in a shift-sensitive set the text's shift bytes are not the literal's.
Error ItemReader::match_exactly(TextInput literal) {
  const TextInput start = input_;
  const size_t characters = TextInput(literal).skip(SIZE_MAX);
  if (input_.skip(characters) < characters) return LDX_ERROR_LITERAL_MISMATCH;
  const ByteSpan text = start.rest().first(start.rest().size() - input_.rest().size());
  if (start.shifted() == literal.shifted() && same_bytes(text, literal.rest())) return kOk;
  lxmcur in_text = start.cursor();
  lxmcur in_literal = literal.cursor();
  return mismatch_if(lxoCmpStr(&in_text, text.size(), &in_literal, literal.rest().size(),
                               LX_TEXT_NUL_ENDED | LX_COMPARE_IGNORE_CASE,
                               &input_.alphabet().glo()) != 0);
}

// Any characters but letters and digits stand for a separator, and so do the blanks passed.
Error ItemReader::pass_separator_strictly(size_t characters, int kind) {
  if (input_.at_alphanumeric()) {
    return mismatch_if(blanks_ == 0 || (kind == LDX_LITERAL_PUNCTUATION && blanks_ < characters));
  }
  for (; characters > 0 && !input_.at_end(); --characters) {
    if (input_.at_alphanumeric()) return LDX_ERROR_LITERAL_MISMATCH;
    input_.step();
  }
  return kOk;
}

Error ItemReader::pass_separator_leniently(size_t characters, size_t bytes) {
  while (characters > 0 && !input_.at_end() && !input_.at_alphanumeric()) {
    input_.step();
    --characters;
  }
  if (blanks_ != 0) return kOk;
  // Digits run on after a two-digit year: it may have four.
  const bool may_widen = (mode_ & LDX_PARSE_SHORT_YEAR) && !(mode_ & LDX_PARSE_RETRY);
  if (may_widen && characters > 0 && !input_.at_end()) return kNoMatch;
  if (characters == bytes) mode_ &= ~LDX_PARSE_SEPARATED;
  return kOk;
}

Error ItemReader::read_literal(Item item) {
  TextInput literal(input_.alphabet(), item.text());
  if (is_lenient()) mode_ |= LDX_PARSE_SEPARATED;
  if (format_exact_) return match_exactly(literal);

  const size_t characters = TextInput(literal).skip(SIZE_MAX);
  const Item next = item.next();
  if (allows_fraction_ && at_sign_before_digit('.')) {
    input_.skip(characters);
    return kOk;
  }
  if (next.is_literal()) return kOk;  // of a run of literals only the last is matched
  if (item.kind() == LDX_LITERAL_QUOTED) {
    return literal.skip(blanks_) < blanks_ ? Error{LDX_ERROR_LITERAL_MISMATCH}
                                           : match_exactly(literal);
  }
  if (next.element().has(kSigned) && at_sign_before_digit('-')) {
    // The minus is the year's sign if the blanks have stood for the whole separator.
    if (characters == blanks_ + 1) input_.step();
    return mismatch_if(characters > blanks_ + 1);
  }
  if (item.kind() == LDX_LITERAL_BLANKS && blanks_ > 0 && at_wildcard(input_))
    return LDX_ERROR_LITERAL_MISMATCH;
  return is_lenient() ? pass_separator_leniently(characters, item.text().size())
                      : pass_separator_strictly(characters, item.kind());
}

// Elements.

// Without a separator before it, only its width tells where a number ends.
bool ItemReader::needs_full_width(Item item, size_t characters) const {
  if (format_exact_ && item.has(LDX_MODIFIER_FILL)) return true;
  const bool is_short_rrrr = item.code() == LDX_ELEMENT_RRRR && characters == 2;
  return is_lenient() && !(mode_ & LDX_PARSE_SEPARATED) && !is_short_rrrr;
}

Error ItemReader::read_number(Item item, ItemValue& result) {
  const Element& element = item.element();
  const std::optional<Number> number =
      elements_.number(element.width - (element.has(kSigned) ? 1 : 0), element.has(kGrouped));
  if (!number) {
    if (item.code() == LDX_ELEMENT_MM && is_lenient()) {
      if (const std::optional<int> month = read_either_month_name(NameForm::kFull, result)) {
        result.value = *month;
        return kOk;
      }
    }
    if (is_plain_year(item.code())) return LDX_ERROR_YEAR;
    return at_wildcard(input_) ? LDX_ERROR_LITERAL_MISMATCH : LDX_ERROR_NUMBER_EXPECTED;
  }
  result.value = number->value;
  result.characters = number->characters;
  if (number->characters != element.width && needs_full_width(item, number->characters)) {
    return LDX_ERROR_NUMBER_WIDTH;
  }
  const bool has_13_months =
      item.code() == LDX_ELEMENT_MM && input_.alphabet().handle().calendar == LX_CALENDAR_ETHIOPIAN;
  if (number->value < element.minimum || number->value > element.maximum + has_13_months)
    return element.error;
  return kOk;
}

std::optional<int> ItemReader::read_either_month_name(NameForm first, ItemValue& result) {
  const NameForm second = first == NameForm::kFull ? NameForm::kAbbreviated : NameForm::kFull;
  for (const NameForm form : {first, second}) {
    const int code = form == NameForm::kFull ? LDX_ELEMENT_MONTH : LDX_ELEMENT_MON;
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
  if (!is_month || !is_lenient()) return read_name_of(result.code, elements_);
  const bool abbreviated_first = result.code == LDX_ELEMENT_MON && prefers_abbreviations_;
  return read_either_month_name(abbreviated_first ? NameForm::kAbbreviated : NameForm::kFull,
                                result);
}

Error ItemReader::read_element(Item item, ItemValue& result) {
  const Element& element = item.element();
  result = {item.code()};
  if (element.error == LDX_ERROR_ERA &&
      input_.alphabet().handle().calendar == LX_CALENDAR_GREGORIAN) {
    return LDX_ERROR_CALENDAR_WITHOUT_ERAS;
  }
  if (element.error == kOk) {
    // The compiler lets no such element into a model for parsing. It reads nothing.
  } else if (!element.has(kText)) {
    if (const Error error = read_number(item, result)) return error;
  } else {
    const std::optional<int> value = read_name(result);
    if (!value) return element.error;
    result.value = *value;
  }
  if (is_lenient()) mode_ &= ~LDX_PARSE_SEPARATED;
  return kOk;
}

}  // namespace tessel::date
