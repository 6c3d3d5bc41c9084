// The fast parser: one walk over the bytes of an ASCII-based text, with no leniency and no second
// try. It gives up, without a message, at the first thing that is not plain.
#include "date/context.h"
#include "datetime/text/fixed/fixed_text.h"
#include "datetime/text/parse/parser.h"

namespace tessel::datetime {
namespace {

constexpr ElementSet kPlainNumbers =
    kShortYears | ElementSet{LDI_ELEMENT_YYYY, LDI_ELEMENT_RRRR, LDI_ELEMENT_MM, LDI_ELEMENT_D,
                             LDI_ELEMENT_DD,   LDI_ELEMENT_DDD,  LDI_ELEMENT_J,  LDI_ELEMENT_HH12,
                             LDI_ELEMENT_HH24, LDI_ELEMENT_HH25, LDI_ELEMENT_MI, LDI_ELEMENT_SS,
                             LDI_ELEMENT_SSSSS};

// Each step returns whether the text was plain. Without `names` only plain numbers, fractions and
// offsets are, between the very separators of the model.
class PlainReader {
 public:
  PlainReader(const lxhnd& handle, const ParseRequest& request, ByteSpan text,
              const date::NameCache* names, Fields& fields)
      : handle_(handle),
        glo_(request.glo),
        names_(names),
        fields_(fields),
        text_(text),
        held_(elements_of(request.type)) {}

  // Model and text must end together.
  bool read(const LdiFmt* model);
  // After a step that was not plain: 0, or a failure of the reference date, which no other reading
  // would mend.
  Status failure() const { return failure_; }

 private:
  bool read_literal(Token token);
  bool read_element(Token token);
  bool read_own_number(Token token);
  bool read_whole_offset();
  bool read_number(Token token);
  bool read_year(Token token);
  bool read_fraction(Token token);
  bool read_name(int code);
  std::optional<int> find_name(ub4 first_item, int count, bool dotted = false);
  bool read_offset_element(Token token);
  bool read_region_element(int code);

  bool store(int code, int32_t value, size_t characters = 0) {
    failure_ = fields_.store(code, value, characters);
    return failure_ == 0;
  }

  const lxhnd& handle_;
  lxglo& glo_;
  const date::NameCache* names_;
  Fields& fields_;
  FixedReader text_;
  ElementSet held_;
  const LdiFmt* after_number_ = nullptr;  // in the model
  Status failure_ = 0;
};

bool PlainReader::read(const LdiFmt* model) {
  Token token(model);
  for (; !text_.at_end(); token = token.next()) {
    if (!(token.is_literal() ? read_literal(token) : read_element(token))) return false;
  }
  return token.is_end();
}

bool PlainReader::read_literal(Token token) {
  const ByteSpan literal = token.text();
  // The general parser may pass more than the literal there.
  if (names_ == nullptr && token.next().code() == LDI_ELEMENT_X) return false;
  // Nearly every literal is one sign, which is there.
  if (literal.size() == 1 && text_.take(static_cast<char>(literal[0]))) return true;
  for (const uint8_t byte : literal) {
    const auto expected = static_cast<char>(byte);
    if (text_.take(expected)) continue;
    // Blanks may stand for the separator, and a minus after them be the next number's sign.
    if (names_ == nullptr || has_attribute(Ldifcd[token.next().code()], LDI_ATTRIBUTE_SIGNED))
      return false;
    text_.skip_blanks();
    if (!text_.take(expected)) return false;
  }
  return !literal.empty();
}

bool PlainReader::read_element(Token token) {
  const int code = token.code();
  if (!held_.contains(code)) return false;
  if (names_ == nullptr) return read_own_number(token);
  if (kPlainNumbers.contains(code)) return read_number(token);
  if (kOffsetElements.contains(code)) return read_offset_element(token);
  if (kRegionElements.contains(code)) return read_region_element(code);
  if (code == LDI_ELEMENT_X) {
    if (!text_.take('.')) text_.take(static_cast<char>(handle_.numeric_characters[0]));
    return true;
  }
  if (kFractions.contains(code)) return read_fraction(token);
  return kWholeYears.contains(code) ? read_year(token) : read_name(code);
}

// What the general parser reads in the same way: a number, a decimal character that is the handle's
// own, a fraction of no more digits than the element has, or an offset.
bool PlainReader::read_own_number(Token token) {
  const int code = token.code();
  if (kPlainNumbers.contains(code)) return code != LDI_ELEMENT_HH25 && read_number(token);
  if (code == LDI_ELEMENT_X) return text_.take(static_cast<char>(handle_.numeric_characters[0]));
  if (kOffsetElements.contains(code)) return read_offset_element(token);
  if (code == LDI_ELEMENT_TZR) return read_whole_offset();
  if (!kFractions.contains(code)) return false;
  const size_t before = text_.rest().size();
  return read_fraction(token) && before != text_.rest().size() &&
         before - text_.rest().size() <= token.element().digits;
}

bool PlainReader::read_number(Token token) {
  const LdiAttributes& element = token.element();
  // With the usual width as a constant, the compiler unrolls the loop.
  const Digits number = element.digits == 2 ? text_.digits(2) : text_.digits(element.digits);
  const auto value = static_cast<int32_t>(number.value);
  // Next to another number, only its width tells where this one ends.
  if (number.count != element.digits && token.position() == after_number_) return false;
  after_number_ = token.position() + date::kItemHeadSize;
  return number.count != 0 && value >= element.minimum && number.value <= element.maximum &&
         store(token.code(), value, number.count);
}

// Its range is checked with the date's.
bool PlainReader::read_year(Token token) {
  constexpr size_t kDigits = 4;
  const int sign = has_attribute(token.element(), LDI_ATTRIBUTE_SIGNED) ? text_.take_sign() : 1;
  Digits year = text_.digits(kDigits);
  if (year.count == 0) return false;
  if (has_attribute(token.element(), LDI_ATTRIBUTE_GROUPED)) {
    if (text_.take(',')) {
      const Digits rest = text_.digits(kDigits - year.count);
      if (rest.count != 3) return false;
      year.value = year.value * power_of_ten(rest.count) + rest.value;
    } else if (text_.peek() == static_cast<char>(handle_.numeric_characters[1])) {
      return false;  // this may be a group separator or a literal
    }
  }
  return store(token.code(), sign * static_cast<int32_t>(year.value));
}

bool PlainReader::read_fraction(Token token) {
  const Digits fraction = text_.digits(LDI_MAX_PRECISION);
  // Digits beyond its own may be those of the next number.
  const bool runs_on = fraction.count > token.element().digits;
  if (runs_on && (kPlainNumbers | kWholeYears).contains(token.next().code())) return false;
  return fraction.value <= token.element().maximum &&
         store(token.code(), static_cast<int32_t>(fraction.nanoseconds()));
}

std::optional<int> PlainReader::find_name(ub4 first_item, int count, bool dotted) {
  const auto match = names_->find(text_.rest(), first_item, count, dotted, handle_, glo_);
  if (!match) return std::nullopt;
  // A name without all its letters may look like another.
  if (as_text(text_.rest().first(match->length)).find('?') != std::string_view::npos) {
    return std::nullopt;
  }
  text_.advance(match->length);
  return match->index;
}

bool PlainReader::read_name(int code) {
  const ub4 own_items = Ldifcd[code].minimum;
  std::optional<int> index;
  switch (code) {
    case LDI_ELEMENT_MONTH:
    case LDI_ELEMENT_MON:
      index = find_name(own_items, 12);
      if (!index) {
        index = find_name(code == LDI_ELEMENT_MON ? LX_ITEM_MONTH : LX_ITEM_MONTH_ABBREVIATION, 12);
      }
      return index && store(code, *index + 1);
    case LDI_ELEMENT_DAY:
    case LDI_ELEMENT_DY:
      index = find_name(own_items, 7);
      return index && store(code, date::weekday_after_sunday(
                                      *index, date::first_day_of_week(&handle_, glo_)));
    case LDI_ELEMENT_AM:
    case LDI_ELEMENT_AM_DOTTED: index = find_name(LX_ITEM_AM, 2, code != LDI_ELEMENT_AM); break;
    case LDI_ELEMENT_AD:
    case LDI_ELEMENT_AD_DOTTED: index = find_name(LX_ITEM_AD, 2, code != LDI_ELEMENT_AD); break;
    default: break;
  }
  return index && store(code, *index);
}

bool PlainReader::read_offset_element(Token token) {
  ZoneFields& zone = fields_.zone();
  const bool is_hour = token.code() == LDI_ELEMENT_TZH;
  if (is_hour && text_.take('Z')) {
    zone.hours = zone.minutes = 0;
    return true;
  }
  // Hours without a sign may be other digits, and a minus before the minutes a separator.
  if (text_.at_sign() != is_hour) return false;
  const int sign = text_.take_sign();
  if (is_hour) zone.is_west = sign < 0;
  const Digits number = text_.digits(2);
  (is_hour ? zone.hours : zone.minutes) = sign * static_cast<int>(number.value);
  return number.count != 0 && number.value <= token.element().maximum;
}

// "+05:30" under TZR.
bool PlainReader::read_whole_offset() {
  ZoneFields& zone = fields_.zone();
  if (!text_.at_sign()) return false;
  const int sign = text_.take_sign();
  const Digits hours = text_.digits(2);
  if (hours.count != 2 || hours.value > kMostOffsetHours || !text_.take(':')) return false;
  const Digits minutes = text_.digits(2);
  zone.hours = sign * static_cast<int>(hours.value);
  zone.minutes = static_cast<int>(minutes.value);
  zone.is_west = sign < 0;
  return minutes.count == 2 && check_offset(0, minutes.value) == 0 && text_.at_end();
}

// Not an offset, nor a word that follows more blanks or punctuation than the model has.
bool PlainReader::read_region_element(int code) {
  ZoneFields& zone = fields_.zone();
  if (!ascii::is_letter(text_.peek()) || zone.has_offset()) return false;
  if (code == LDI_ELEMENT_TZD) {
    text_.word(zone.abbreviation, kLongestAbbreviation);
  } else {
    text_.word(zone.region, kLongestRegionName);
  }
  return true;
}

}  // namespace

[[gnu::flatten]] Status parse_plain_text(const lxhnd& handle, const ParseRequest& request,
                                         ByteSpan text, const LdiFmt* model,
                                         const date::NameCache& names, LdiDate& value) {
  if (text.empty() || !is_date_time_type(request.type)) return kNotPlain;
  Fields fields(handle, request);
  PlainReader reader(handle, request, text, &names, fields);
  if (!reader.read(model)) return reader.failure() != 0 ? reader.failure() : kNotPlain;
  const Status status = fields.resolve();
  return status != 0 ? status : fields.build(value);
}

bool parse_plain_numbers(const date::Alphabet& alphabet, const ParseRequest& request, ByteSpan text,
                         const LdiFmt* model, LdiDate& value) {
  if (alphabet.is_ebcdic() || alphabet.charset().is_shift_sensitive() || text.empty()) return false;
  if (alphabet.charset().tables().class_table()[text.back()] & LX_CLASS_SPACE) return false;
  Fields fields(alphabet.handle(), request);
  LdiDate built = {};
  if (!PlainReader(alphabet.handle(), request, text, nullptr, fields).read(model) ||
      fields.resolve() != 0 || fields.build(built) != 0) {
    return false;
  }
  value = built;
  return true;
}

}  // namespace tessel::datetime
