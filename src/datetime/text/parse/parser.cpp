// The general parser. It walks the model and the text side by side and never goes back more than a
// token.
#include "datetime/text/parse/parser.h"

#include "datetime/text/fixed/fixed_text.h"
#include "datetime/text/parse/token_reader.h"

namespace tessel::datetime {
namespace {

// Returns the position of the first token with that code, the one at `model` included, or null. A
// position in the middle of a model works too, and then just the rest from there is searched.
const LdiFmt* find_element(const LdiFmt* model, int code) {
  for (Token token(model); !token.is_end(); token = token.next()) {
    if (token.code() == code) return token.position();
  }
  return nullptr;
}

// What may follow the first element of a part that a text leaves out; nothing if it may not.
std::optional<ElementSet> optional_after(int first) {
  // The sets nest, from what may follow a decimal character up to what may follow minutes. Hours
  // add MI on top of that.
  constexpr ElementSet kAfterRadix = kFractions | kOffsetElements;
  constexpr ElementSet kAfterSeconds = kAfterRadix | ElementSet{LDI_ELEMENT_X};
  constexpr ElementSet kAfterMinutes = kAfterSeconds | ElementSet{LDI_ELEMENT_SS};
  switch (first) {
    case LDI_ELEMENT_HH12:
    case LDI_ELEMENT_HH24:
    case LDI_ELEMENT_SSSSS: return kAfterMinutes | ElementSet{LDI_ELEMENT_MI};
    case LDI_ELEMENT_MI: return kAfterMinutes;
    case LDI_ELEMENT_SS: return kAfterSeconds;
    case LDI_ELEMENT_X: return kAfterRadix;
    case LDI_ELEMENT_TZH:
    case LDI_ELEMENT_TZD: return ElementSet{LDI_ELEMENT_TZM};
    case LDI_ELEMENT_TZM: return ElementSet{};
    case LDI_ELEMENT_TZR: return ElementSet{LDI_ELEMENT_TZD};
    // Null is not the same as an empty set. TZM gives an empty set, so it may be absent if no
    // element comes after it, whereas a day or a year gives null and has to be in the text.
    default: return kFractions.contains(first) ? std::optional(kOffsetElements) : std::nullopt;
  }
}

// The first element that counts picks the set, and the later ones must all be in it. If a text
// "12" ends before ":MI:SS", MI picks the set and SS is in it, so the result is true. With ":MI
// DD" it is false because of DD. A rest without such elements may be left out as well.
bool may_be_left_out(Token token) {
  constexpr ElementSet kPassed = kMeridians | ElementSet{LDI_ELEMENT_FM, LDI_ELEMENT_FX};
  std::optional<ElementSet> allowed;
  for (; !token.is_end(); token = token.next()) {
    if (token.is_literal() || kPassed.contains(token.code())) continue;
    // Later elements are held against the set of the first, not against sets of their own, and
    // their order among themselves is not checked.
    if (allowed && !allowed->contains(token.code())) return false;
    if (!allowed) allowed = optional_after(token.code());
    if (!allowed) return false;
  }
  return true;
}

// What a text may lack of a time before an offset: the end, or all.
constexpr ElementSet kAfterHour =
    kRadixOrFraction | kMeridians | ElementSet{LDI_ELEMENT_MI, LDI_ELEMENT_SS};
constexpr ElementSet kWholeTime = kAfterHour | ElementSet{LDI_ELEMENT_HH12, LDI_ELEMENT_HH24};

// The zone after the token and what else is absent, if there is one.
Token find_zone_after(Token token, ElementSet absent) {
  // A quoted literal ends the search, since it is text that has to be matched. The result may be
  // the end or a token that is no zone, so callers test it with begins_zone().
  const auto may_be_absent = [&](Token part) {
    return part.is_literal() ? part.kind() != LDI_LITERAL_QUOTED : absent.contains(part.code());
  };
  while (!token.is_end() && may_be_absent(token)) token = token.next();
  return token;
}

// "-5:30", "+05:30" or "5" under TZR. Whatever follows the minutes is dropped.
Status read_offset_word(ZoneFields& zone) {
  FixedReader word(byte_span(zone.region));
  // The sign is looked at before take_sign() passes it, because "-0:30" has an hour of 0, which
  // cannot carry a minus.
  const bool is_negative = word.peek() == '-';
  const int64_t sign = word.take_sign();
  // A word such as "+abc" is kept as a name. One that begins with a minus goes on, and fails below
  // if no digits follow.
  if (!is_negative && !word.at_digit()) return 0;  // the name of a region

  const Digits hours = word.digits();
  // If not, these are digits of a fraction that the model lacks, and the zone follows them.
  const bool are_whole = hours.count <= 2 && !word.at_sign() && !ascii::is_letter(word.peek());
  // "123" fails for its three digits, "5a" for the letter and "5+3" for the sign right after the
  // hours.
  if (hours.count == 0 || !are_whole || hours.value > kMostOffsetHours) return LDI_ERROR_ZONE_HOUR;
  int64_t minutes = 0;
  if (!word.at_end()) {
    // Whatever single character follows the hours is passed as the separator. The minutes may then
    // have a sign of their own.
    word.advance();
    minutes = word.take_sign();
    minutes *= word.digits().value;
  }
  // The hours were bounded above, so a 0 stands in for them and just the minutes are checked.
  if (const Status status = check_offset(0, minutes)) return status;
  // "-5:30" becomes hours -5, minutes 30 and is_west. The minus is not carried over to the minutes
  // here.
  zone.hours = sign * hours.value;
  zone.minutes = minutes;
  zone.is_west = is_negative;
  // With the region emptied, the word counts as an offset and no longer as a name.
  zone.region[0] = 0;
  return 0;
}

// One reading of one text, for a single call of run(). The reader holds references to `input_` and
// `state_` and copies the input when it is built, so both must stay declared before it. The
// request is held by reference too and has to outlive the pass.
class Pass {
 public:
  Pass(const date::Alphabet& alphabet, const ParseRequest& request, ByteSpan text,
       const LdiFmt* model, const date::NameCache* names)
      : request_(request),
        model_(model),
        input_(alphabet, text),
        reader_(input_, state_, names),
        fields_(alphabet.handle(), request) {}

  Status run(LdiDate& value);

 private:
  Status read_tokens();
  Status skip_to_offset(Token& token);
  Status end_early(Token rest);
  Status read_element(int code, Token token);
  Status read_number(int code, uint8_t modifier, NumberReading& number);
  bool is_separator(Token radix) const;
  Status read_fraction(int code, Token token);
  Status read_name(int code);
  std::optional<int> read_either_month_name(bool abbreviations_first);
  Status read_offset_element(int code, uint8_t modifier);
  Status read_region_element(Token token);
  void copy_zone_word(char* target, size_t limit);

  const ParseRequest& request_;
  const LdiFmt* model_;
  date::TextInput input_;
  ub4 state_ = LDI_PARSE_LENIENT;
  TokenReader reader_;
  Fields fields_;
};

// ---- The walk -----------------------------------------------------------------------------------

Status Pass::run(LdiDate& value) {
  // The order decides which error is reported: first that of a token, then that of resolving the
  // fields, then text left over, then that of building the value. Torn digits are reported only if
  // all else went well.
  if (const Status status = read_tokens()) return status;
  if (const Status status = fields_.resolve()) return status;
  // Under FX a trailing blank or NUL is not passed, and so counts as text left over.
  while (reader_.is_lenient() && !input_.at_end() &&
         (input_.has_class(LX_CLASS_SPACE) || input_.at_nul())) {
    input_.step();
  }
  if (!input_.at_end()) return LDX_ERROR_TEXT_LEFT_OVER;
  if (const Status status = fields_.build(value)) return status;
  return reader_.has_torn_digits() ? LDX_ERROR_LITERAL_MISMATCH : 0;
}

Status Pass::read_tokens() {
  for (Token token(model_); !token.is_end(); token = token.next()) {
    if (token.code() == LDI_ELEMENT_FX) {
      // A second FX makes the reading lenient again. The switch comes before the test for the end,
      // so end_early() judges by the new mode.
      state_ ^= LDI_PARSE_LENIENT;
      if (input_.at_end()) return end_early(token.next());
      continue;
    }
    // Blanks are passed before the test for the end, so in a lenient reading a text with nothing
    // but blanks left has ended.
    reader_.begin();
    if (input_.at_end()) return end_early(token);
    if (!input_.at_alphanumeric() && !reader_.at_literal(token)) {
      // This may move `token` ahead to the zone. The code below then reads the zone at once, and
      // the loop goes on after it.
      if (const Status status = skip_to_offset(token)) return status;
    }
    if (token.is_literal()) {
      if (!reader_.read_literal(token, TokenReader::SignAfter::kEnoughBlanks))
        return LDX_ERROR_LITERAL_MISMATCH;
      continue;
    }
    // The element read may differ from that of the token, which is passed along for its modifier
    // and for what follows it.
    if (const Status status = read_element(reader_.element_for(token), token)) return status;
    // The bit is set by a separator that was not in the text and concerns just the number right
    // after it.
    state_ &= ~LDI_PARSE_UNSEPARATED;
  }
  return 0;
}

// Where the text has an offset before the model does.
Status Pass::skip_to_offset(Token& token) {
  const int element = token.is_literal() ? token.next().code() : token.code();
  // There are two cases. Either the offset stands where a number of the time should be, or a sign
  // with a digit stands where a decimal character, a fraction or a meridian should be.
  const bool lacks_number = reader_.at_offset(token);
  const bool lacks_rest = (kRadixOrFraction | kMeridians).contains(element) &&
                          reader_.is_lenient() && input_.sign_before_digit() != 0;
  if (!lacks_number && !lacks_rest) return 0;
  // In the second case the hour has been read or is still due, so the search may not pass over an
  // hour element. In the first the whole time may be absent.
  const Token zone = find_zone_after(token, lacks_number ? kWholeTime : kAfterHour);
  if (begins_zone(zone)) token = zone;
  // Without a zone to go to, a missing number is an error. In the other case the token stays as it
  // was and is read in the usual way.
  return lacks_number && !begins_zone(zone) ? LDX_ERROR_LITERAL_MISMATCH : 0;
}

Status Pass::end_early(Token rest) {
  return reader_.is_lenient() && may_be_left_out(rest) ? 0 : LDX_ERROR_TEXT_TOO_SHORT;
}

// `code` may stand in for that of the token.
Status Pass::read_element(int code, Token token) {
  // These elements have no value to read. The error depends on the type asked for.
  if (kOutputOnly.contains(code) || code == LDI_ELEMENT_FM) {
    return request_.type == LDI_DATE ? Status{LDX_ERROR_UNKNOWN_ELEMENT} : Status{LDI_ERROR_TYPE};
  }
  if (kOffsetElements.contains(code)) return read_offset_element(code, token.modifier());
  if (kRegionElements.contains(code)) return read_region_element(token);
  if (kRadixOrFraction.contains(code)) return read_fraction(code, token);
  if (has_attribute(Ldifcd[code], LDI_ATTRIBUTE_TEXT)) return read_name(code);

  // Where the reader supplies the first year itself, it is stored as a year 1 of four digits,
  // whichever year element the model has.
  if (reader_.take_first_year(code)) return fields_.store(LDI_ELEMENT_YYYY, 1, 4);
  // A short year is completed from a reference, which has to be there before store() is called.
  if (const Status status = kShortYears.contains(code) ? fields_.fetch_reference() : 0)
    return status;
  NumberReading number;
  if (const Status status = read_number(code, token.modifier(), number)) return status;
  return fields_.store(code, number.value, number.characters());
}

// ---- Numbers ------------------------------------------------------------------------------------

Status Pass::read_number(int code, uint8_t modifier, NumberReading& number) {
  const LdiAttributes& element = Ldifcd[code];
  number = reader_.read_number(element);
  // A lenient MM also takes a month name, but only if there is neither a digit nor a sign.
  if (code == LDI_ELEMENT_MM && number.characters() == 0 && reader_.is_lenient()) {
    const std::optional<int> month = read_either_month_name(false);
    if (!month) return LDX_ERROR_MONTH;
    number.value = *month;
  } else if (number.digits == 0 && !input_.at_end()) {
    return is_missing_year(code, number) ? LDX_ERROR_YEAR : LDX_ERROR_NUMBER_EXPECTED;
  }
  // The width is checked before the range, so a number that is wrong in both reports its width.
  if (reader_.has_wrong_width(code, element, modifier, number)) return LDX_ERROR_NUMBER_WIDTH;
  return reader_.is_in_range(code, element, number.value) ? 0 : element.error;
}

// Whether what looks like a decimal character is the literal after a fraction that is absent, as in
// "30, -05:00" by "SSXFF, TZR".
bool Pass::is_separator(Token radix) const {
  const Token fraction = radix.next();
  if (!reader_.is_lenient() || !kFractions.contains(fraction.code())) return false;
  // In "30, -05:00" the comma is the first character of the literal ", " and a blank follows it,
  // so it is the separator. In "30,5, -05:00" a digit follows, so it is the decimal character.
  return reader_.at_literal(fraction.next()) && !input_.next().has_class(LX_CLASS_DIGIT);
}

// X, or the digits after it.
Status Pass::read_fraction(int code, Token token) {
  if (code == LDI_ELEMENT_X) {
    Status status = 0;
    if (is_separator(token)) {
      // The character is not passed here. It is left for the literal after the fraction.
      state_ |= LDI_PARSE_NO_FRACTION;
    } else {
      status = reader_.read_radix();
    }
    if (reader_.has(LDI_PARSE_NO_FRACTION)) reader_.give_back_blanks();
    return status;
  }
  NumberReading number;
  // An absent fraction is stored as 0 with no digits. The bit is cleared because it has served for
  // this one fraction.
  if (reader_.lacks_fraction(token)) {
    reader_.give_back_blanks();
    state_ &= ~LDI_PARSE_NO_FRACTION;
  } else if (const Status status = read_number(code, token.modifier(), number)) {
    return status;
  } else if (reader_.runs_into_offset(token)) {
    return LDI_ERROR_FRACTION;
  }
  // The count matters as much as the value: "5" and "05" are both 5, but as fractions they differ
  // by a factor of ten.
  const Digits digits = {static_cast<uint32_t>(number.value), number.digits};
  return fields_.store(code, static_cast<int32_t>(digits.nanoseconds()), number.digits);
}

// ---- Names --------------------------------------------------------------------------------------

std::optional<int> Pass::read_either_month_name(bool abbreviations_first) {
  // The other form is tried only if the first is not found, which relies on a failed reading
  // leaving the input in place.
  const std::optional<int> month =
      reader_.read_name(abbreviations_first ? LDI_ELEMENT_MON : LDI_ELEMENT_MONTH);
  return month ? month
               : reader_.read_name(abbreviations_first ? LDI_ELEMENT_MONTH : LDI_ELEMENT_MON);
}

Status Pass::read_name(int code) {
  if (const Status status = reader_.check_calendar(code)) return status;
  const lxhnd& handle = input_.alphabet().handle();
  const bool is_month_name = code == LDI_ELEMENT_MONTH || code == LDI_ELEMENT_MON;
  // A strict reading takes just the form that the element names. A lenient one takes both, and the
  // abbreviation goes first only for MON and only where the language prefers it.
  const std::optional<int> value =
      is_month_name && reader_.is_lenient()
          ? read_either_month_name(code == LDI_ELEMENT_MON && date::prefers_abbreviations(handle))
          : reader_.read_name(code);
  return value ? fields_.store(code, *value, 0) : error_of_name(code);
}

// ---- Zones --------------------------------------------------------------------------------------

Status Pass::read_offset_element(int code, uint8_t modifier) {
  ZoneFields& zone = fields_.zone();
  const bool is_hour = code == LDI_ELEMENT_TZH;
  // An upper-case Z stands for an offset of zero and sets the minutes too. If the text ends there,
  // may_be_left_out() accepts the absence of ":TZM".
  if (is_hour && input_.basic() == 'Z' && input_.has_class(LX_CLASS_UPPER)) {
    input_.step();
    zone.hours = zone.minutes = 0;
    return 0;
  }
  // Noted from the sign itself, as "-00" gives an hour of 0 and its minus would be lost.
  if (is_hour) zone.is_west = input_.basic() == '-';
  NumberReading number;
  if (const Status status = read_number(code, modifier, number)) return status;
  if (!has_zone(request_.type)) return LDX_ERROR_UNKNOWN_ELEMENT;
  (is_hour ? zone.hours : zone.minutes) = number.value;
  return 0;
}

// The blank of either family of sets ends a word in both.
void Pass::copy_zone_word(char* target, size_t limit) {
  // `limit` is compared before a character is written, so up to limit + 1 characters and the final
  // 0 are stored, and `target` needs room for limit + 2. Bytes of the text are counted, not
  // characters written, so a character of three bytes uses up three.
  for (size_t bytes = 0; bytes <= limit && !input_.at_end(); input_.step()) {
    const ByteSpan character = input_.peek();
    const bool is_single = character.size() == 1;
    if (is_single && (character[0] == ' ' || character[0] == date::to_ebcdic(' '))) break;
    *target++ = is_single ? ascii_of(input_.alphabet(), character[0]) : kOtherCharacter;
    bytes += std::max<size_t>(character.size(), 1);
  }
  *target = 0;
}

Status Pass::read_region_element(Token token) {
  ZoneFields& zone = fields_.zone();
  if (token.code() == LDI_ELEMENT_TZD) {
    if (!has_zone(request_.type) || zone.has_offset()) return LDX_ERROR_UNKNOWN_ELEMENT;
    copy_zone_word(zone.abbreviation, kLongestAbbreviation);
    // "TZD TZR" prints a zone without a region as just an offset, which would be lost here. Its
    // sign may have been taken for a separator.
    FixedReader word(byte_span(zone.abbreviation));
    word.take_sign();
    const bool is_offset = word.at_digit() && std::strchr(zone.abbreviation, ':') != nullptr;
    // "-05:00" read by TZD is an error only if a TZR comes later in the model. Otherwise it stays
    // as the abbreviation.
    const bool is_for_region = is_offset && find_element(token.position(), LDI_ELEMENT_TZR);
    return is_for_region ? Status{LDX_ERROR_ZONE} : 0;
  }
  if (!has_zone(request_.type)) return LDX_ERROR_UNKNOWN_ELEMENT;
  // An offset that is already known wins. The word is not read, and run() will find it left over.
  if (zone.has_offset()) return 0;
  copy_zone_word(zone.region, kLongestRegionName);
  return read_offset_word(zone);
}

}  // namespace

Status parse_text(const lxhnd& handle, const ParseRequest& request, ByteSpan text,
                  const LdiFmt* model, const date::NameCache* names, LdiDate& value) {
  if (!is_date_time_type(request.type)) return LDI_ERROR_TYPE;
  const date::Alphabet alphabet(handle, request.glo);
  // A false here is no error: the pass starts again from the beginning of the text. With a name
  // cache this step is skipped.
  if (names == nullptr && parse_plain_numbers(alphabet, request, text, model, value)) return 0;
  return Pass(alphabet, request, text, model, names).run(value);
}

}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 Ldistdotf(const LdiFmt* rest) {
  return may_be_left_out(Token(rest)) ? 0 : LDI_ERROR_INCONSISTENT;
}

// Copies the model and replaces the first `from` in it by `to`. The bit in `state` limits this to
// one replacement, and a second call fails before it writes anything.
ub4 Ldistdyfr(const LdiFmt* model, LdiFmt* copy, ub4* state, ub1 from, ub1 to) {
  if (*state & LDI_PARSE_REWRITTEN) return LDI_ERROR_INCONSISTENT;
  Token end(model);
  while (!end.is_end()) end = end.next();
  // The end token has a head of its own, which is copied along so that the copy ends as the model
  // does.
  const size_t size = end.position() + tessel::date::kItemHeadSize - model;
  if (size > LDI_MODEL_SIZE) return LDI_ERROR_INCONSISTENT;
  std::memmove(copy, model, size);
  const LdiFmt* element = find_element(model, from);
  // At this point the copy has been written, but the state is not marked, so a later call may
  // still replace an element.
  if (element == nullptr) return LDI_ERROR_INCONSISTENT;
  copy[element - model] = to;
  *state |= LDI_PARSE_REWRITTEN;
  return 0;
}
