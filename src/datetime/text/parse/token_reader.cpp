/*
 * Matches a text against one token at a time and moves the shared input along. begin() has to come
 * before each token, as it counts the blanks that the later decisions about signs, separators and
 * absent fractions rest on. What one token finds out for the next is kept in bits of the caller's
 * state word: that a fraction is absent, that a separator was missing, or that a minus was seen. A
 * strict reading wants literals as they are, while a lenient one lets separators vary and then
 * relies on width and signs to tell where a number begins or ends.
 */
#include "datetime/text/parse/token_reader.h"

#include <tesselcore/calendar.h>

#include <utility>

#include "date/parse/item_reader.h"
#include "date/parse/literal_run.h"

namespace tessel::datetime {

// pass_separator() hands tokens of this model to helpers of tessel::date, so the kinds of literals
// must have the same numbers on both sides.
static_assert(int{LDI_LITERAL_BLANKS} == LDX_LITERAL_BLANKS &&
              int{LDI_LITERAL_PUNCTUATION} == LDX_LITERAL_PUNCTUATION);

namespace {

// Whether nothing but a separator, which a text may lack, comes before an offset.
bool is_before_offset(Token fraction) {
  Token next = fraction.next();
  while (next.is_literal() && next.kind() != LDI_LITERAL_QUOTED) next = next.next();
  return begins_zone(next);
}

}  // namespace

void TokenReader::begin() {
  // Blanks that the literal before has left over count for this token, though the input is already
  // past them. If more blanks follow, the new count replaces theirs.
  blanks_ = std::exchange(spare_blanks_, 0);
  if (!is_lenient()) return;
  state_ &= ~LDI_PARSE_NEGATIVE;
  if (!input_.has_class(LX_CLASS_SPACE)) return;
  // Kept so that give_back_blanks() can return to this place. Without blanks here the older copy
  // stays, and it still fits blanks left over from the literal before.
  before_blanks_ = input_;
  blanks_ = input_.skip_blanks();
}

// ---- Literals -----------------------------------------------------------------------------------

bool TokenReader::read_literal(Token token, SignAfter rule) {
  if (is_lenient() && input_.at_end()) return true;
  if (is_lenient() && token.kind() != LDI_LITERAL_QUOTED) return pass_separator(token, rule);
  if (token.text().empty()) {
    // An empty literal uses up no blanks, so the next token gets them all.
    spare_blanks_ = blanks_;
    return true;
  }
  const date::TextInput start = input_;
  if (elements_.literal({input_.alphabet(), token.text()})) return true;
  // A literal may have matched in part, so the input goes back to where it began.
  input_ = start;
  return false;
}

// A separator stands for up to as many characters that are neither letters nor digits.
bool TokenReader::pass_separator(Token token, SignAfter rule) {
  const Token next = token.next();
  // Nearly every separator is one sign, which is there, before a plain number.
  if (blanks_ == 0 && token.text().size() == 1 && at_literal(token) &&
      date::kNumbers.contains(next.code()) &&
      !has_attribute(next.element(), LDI_ATTRIBUTE_SIGNED)) {
    // For example the "-" in "05-12" by "DD-MM".
    input_.step();
    return true;
  }
  const date::TextInput separator(input_.alphabet(), token.text());
  // The length is counted in characters, not bytes, by running a copy to its end.
  const size_t length = date::TextInput(separator).skip(SIZE_MAX);
  const LdiAttributes& element_read = Ldifcd[token.next_read().code()];
  const char first = input_.basic();

  if (first == '-' && has_attribute(element_read, LDI_ATTRIBUTE_SIGNED) && !begins_zone(next) &&
      input_.next().has_class(LX_CLASS_DIGIT)) {
    // With a separator of one blank, "05 -12" has a blank that stands for it, so the minus stays
    // for the number. In "05-12" no blank does, so the minus is passed as the separator. After two
    // blanks the two rules differ: only kEnoughBlanks leaves the minus to the number.
    if (rule == SignAfter::kEnoughBlanks ? blanks_ < length : blanks_ != length) input_.step();
    return true;
  }
  // The wildcards of LIKE are not taken for more of a blank separator.
  if (token.kind() == LDI_LITERAL_BLANKS && blanks_ > 0 && !next.is_literal() &&
      (first == '%' || first == '_')) {
    return false;
  }
  // The name begins with a character that is no letter, which would otherwise be passed as part of
  // the separator.
  if (token.kind() == LDI_LITERAL_BLANKS && blanks_ > 0 &&
      has_attribute(element_read, LDI_ATTRIBUTE_TEXT) && date::at_name_without_letter(input_)) {
    return true;
  }
  if (next.is_literal()) {
    spare_blanks_ = date::blanks_left_by(token, length, blanks_);
    date::pass_literal_of_whole_run(input_, token);
  }
  // Before X nothing more is passed, or the decimal character itself could be taken for a part of
  // the separator.
  if (next.is_literal() || next.code() == LDI_ELEMENT_X) return true;
  if (length == 1 && kFractions.contains(next.code()) && !at_literal(token) &&
      (separator.basic() == '.' || offsets_.at_offset(input_, blanks_, next.code()))) {
    // The separator is not in the text and what follows is no fraction, so the fraction is marked
    // absent. The blanks go back for the next separator.
    state_ |= LDI_PARSE_NO_FRACTION;
    give_back_blanks();
    return true;
  }
  // In "0512" by "DD-MM" nothing stands between the numbers. The bit makes has_wrong_width()
  // insist on the full width of the month.
  if (blanks_ == 0 && input_.at_alphanumeric()) state_ |= LDI_PARSE_UNSEPARATED;
  const bool is_signed = has_attribute(element_read, LDI_ATTRIBUTE_SIGNED);
  if (!begins_zone(next)) {
    date::pass_separator(input_, length, separator, is_signed);
    return true;
  }
  return pass_separator_before_zone(token.text(), length);
}

// A sign before digits is the offset's. What comes after another sign is none: the digits of a
// fraction, or an offset whose own sign is apart.
bool TokenReader::pass_separator_before_zone(ByteSpan separator, size_t length) {
  const ByteSpan start = input_.rest();
  for (size_t count = 0; count < length && !input_.at_alphanumeric(); ++count) {
    // The sign stays in the input for the zone to read.
    if (input_.sign_before_digit() != 0) return true;
    input_.step();
  }
  const ByteSpan passed = start.first(start.size() - input_.rest().size());
  // The look ahead works on a copy, so the blanks it passes stay in the input.
  date::TextInput ahead = input_;
  ahead.skip_blanks();
  // Nor are digits that run on.
  const bool is_apart = passed.empty() ? blanks_ != 0 : same_bytes(passed, separator);
  // By a blank separator, "30 05:00" passes because a blank was there. "3005:00" fails, as its
  // digits run on, and so does "30:05", where the character passed is not the separator and digits
  // follow.
  return is_apart || !ahead.has_class(LX_CLASS_DIGIT);
}

// ---- Numbers ------------------------------------------------------------------------------------

Status TokenReader::read_radix() {
  const ByteSpan character = input_.peek();
  // With a name cache a period is accepted next to the decimal character of the handle.
  const bool is_radix = character.size() == 1 && (character[0] == handle().numeric_characters[0] ||
                                                  (names_ != nullptr && character[0] == '.'));
  if (!is_radix && !is_lenient()) return LDX_ERROR_LITERAL_MISMATCH;
  // The bit is set or cleared each time, so nothing from an earlier fraction remains.
  locale::set_bits(state_, LDI_PARSE_NO_FRACTION, !is_radix);
  if (is_radix) input_.step();
  return 0;
}

bool TokenReader::at_literal(Token token) const {
  return token.is_literal() && same_bytes(input_.peek(), text::prefix(token.text(), 1));
}

bool TokenReader::lacks_fraction(Token fraction) const {
  if (has(LDI_PARSE_NO_FRACTION)) return true;
  if (!is_lenient() || input_.has_class(LX_CLASS_DIGIT)) return false;
  const bool has_sign = input_.sign_before_digit() != 0;
  return !has_sign || blanks_ != 0 || is_before_offset(fraction) || at_literal(fraction.next());
}

bool TokenReader::runs_into_offset(Token fraction) const {
  // Digits left over here would be read as hours: a remaining 5 before TZR would become an offset
  // of five hours.
  return input_.has_class(LX_CLASS_DIGIT) && is_before_offset(fraction);
}

NumberReading TokenReader::read_number(const LdiAttributes& element) {
  const char first = input_.basic();
  // The bit is set even if no digits follow. has_wrong_width() uses it to pick the width.
  if (first == '-') state_ |= LDI_PARSE_NEGATIVE;
  const size_t signs = first == '-' || first == '+' ? 1 : 0;
  const size_t width = std::min<size_t>(unsigned_width(element), LDI_MAX_PRECISION);
  const std::optional<date::Number> number =
      width == 0 ? std::nullopt
                 : elements_.number(width, has_attribute(element, LDI_ATTRIBUTE_GROUPED));
  // The sign is still reported, so that callers can tell a lone sign from nothing at all.
  if (!number) return {0, signs, 0};
  return {number->value, signs, number->characters - signs};
}

// Without a separator before it, only its width tells where a number ends.
bool TokenReader::has_wrong_width(int code, const LdiAttributes& element, uint8_t modifier,
                                  const NumberReading& number) const {
  const size_t characters = number.characters();
  // These may be shorter than their full width even without a separator: a fraction, an RRRR of
  // two digits, and an hour that comes after a name.
  const bool may_be_short = kFractions.contains(code) ||
                            (code == LDI_ELEMENT_RRRR && characters == 2) ||
                            digits_.is_hour_after_name(code);
  // A lenient reading checks the width only after a missing separator, a strict one only if the
  // modifier asks for padding.
  const bool is_checked = is_lenient() ? has(LDI_PARSE_UNSEPARATED) && !may_be_short
                                       : (modifier & LDI_MODIFIER_PADDED) != 0;
  // A plus sign fills the place that a signed element has for one: "+05" is how TZH is printed.
  if (!is_checked || (number.signs == 1 && characters == element.digits)) return false;
  // A minus takes up the place for a sign, so a negative number must fill all of `digits` and
  // others just the part without the sign.
  return characters != (has(LDI_PARSE_NEGATIVE) ? element.digits : unsigned_width(element));
}

bool TokenReader::is_in_range(int code, const LdiAttributes& element, int32_t value) const {
  if (value >= element.minimum && value <= int64_t{element.maximum}) return true;
  // The Ethiopian calendar has a thirteenth month, which the range of MM in the table does not
  // cover.
  return code == LDI_ELEMENT_MM && value == 13 && handle().calendar == LX_CALENDAR_ETHIOPIAN;
}

// ---- Names --------------------------------------------------------------------------------------

std::optional<int> TokenReader::read_name(int code) {
  // The element is noted before the reading, so also when no name is found.
  digits_.pass_name(code);
  return date::read_name_of(code, elements_);
}

Status TokenReader::check_calendar(int code) const {
  const bool is_era = code == LDI_ELEMENT_E || code == LDI_ELEMENT_EE;
  return is_era && handle().calendar == LX_CALENDAR_GREGORIAN ? LDX_ERROR_CALENDAR_WITHOUT_ERAS : 0;
}

}  // namespace tessel::datetime
