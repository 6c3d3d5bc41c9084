#include "number/text/model_reader.h"

#include <tesselcore/collation.h>

#include <algorithm>

#include "base/ascii.h"
#include "base/digit_groups.h"
#include "number/text/characters.h"
#include "text/charset.h"
#include "text/reader.h"
#include "text/utf16_adapter.h"

namespace tessel::number {
namespace {

constexpr uint32_t kUnreadable = LNX_FORMAT_IMPLIED_DECIMAL | LNX_FORMAT_MINIMUM |
                                 LNX_FORMAT_ROMAN | LNX_FORMAT_DATE | LNX_FORMAT_DAY_FIRST;

constexpr std::string_view kSigns = "+- >)";

class Reader {
 public:
  Reader(ByteSpan text, const lnxfmt& format, ValueType type, const lxhnd& handle, lxglo& glo)
      : rest_(text),
        format_(format),
        type_(type),
        handle_(handle),
        glo_(glo),
        code_(Characters::of(&handle)),
        currency_(format, handle, glo) {}

  bool read(ByteWriter& plain) {
    if (currency_.failed()) return false;
    while (take(' ')) ++padding_;
    if (rest_.empty()) {
      return has(format_, LNX_FORMAT_BLANK_ZERO) && padding_ == format_.width && plain.put('0');
    }
    const bool matches = read_leading_sign() && read_leading_currency() && read_body() &&
                         (!has(format_, LNX_FORMAT_TRAILING_CURRENCY) || take_currency(0)) &&
                         read_trailing_sign() && rest_.empty() && ends_on_a_five();
    if (!matches || (signed_ && has(format_, LNX_FORMAT_HEX))) return false;
    if (negative_) plain.put('-');
    return plain.append(body_.written()) && !body_.overflowed();
  }

 private:
  char next() const { return rest_.empty() ? '\0' : code_.ascii(rest_.front()); }

  bool take_byte(uint8_t byte) {
    if (rest_.empty() || rest_.front() != byte) return false;
    rest_ = rest_.subspan(1);
    return true;
  }
  bool take(char ascii) { return take_byte(code_(ascii)); }

  bool take_sign(char ascii) {
    if (!take(ascii)) return false;
    signed_ = true;
    negative_ = ascii != '+';
    return true;
  }

  // The currency as far as it is still to come: blanks that it begins with have been taken for
  // padding, unless a sign or a digit came first.
  ByteSpan currency_ahead() const {
    ByteSpan symbol = currency_.text();
    if (signed_ || body_.size() != 0) return symbol;
    for (size_t left = padding_; left > 0 && !symbol.empty(); --left) {
      if (symbol[0] != code_(' ')) break;
      symbol = symbol.subspan(1);
    }
    return symbol;
  }

  // Whether a sign stands where `symbol` has none. A sort that ignores the symbol would take it for
  // that, and "-5" for 5.
  bool has_other_sign(ByteSpan symbol) const {
    return !std::equal(symbol.begin(), symbol.end(), rest_.begin(), [&](uint8_t a, uint8_t b) {
      return a == b || (b != code_('-') && b != code_('+'));
    });
  }

  bool take_currency(ub4 options) {
    const ByteSpan symbol = currency_ahead();
    if (symbol.size() > rest_.size() || has_other_sign(symbol) ||
        lxsCmpStr(rest_.data(), symbol.size(), symbol.data(), symbol.size(),
                  LX_TEXT_NUL_ENDED | options, &handle_, &glo_) != 0) {
      return false;
    }
    rest_ = rest_.subspan(symbol.size());
    return true;
  }

  // Copies a run of digits and returns its length.
  size_t copy_digits(bool hex) {
    size_t count = 0;
    for (;; ++count) {
      const auto digit = static_cast<uint8_t>(next());
      if (!(hex ? ascii::hex_value(digit) >= 0 : ascii::is_digit(digit))) return count;
      body_.put(digit);
      last_digit_ = static_cast<char>(digit);
      rest_ = rest_.subspan(1);
    }
  }

  bool read_leading_sign() {
    if (has(format_, LNX_FORMAT_LEADING_SIGN)) return take_sign('-') || take_sign('+');
    if (has(format_, LNX_FORMAT_ANGLE_BRACKETS)) {
      take_sign('<');
    } else if (has(format_, LNX_FORMAT_PARENTHESES)) {
      take_sign('(');
    } else if (!has(format_, LNX_FORMAT_TRAILING_MINUS | LNX_FORMAT_TRAILING_SIGN)) {
      take_sign('-');
    }
    return true;
  }

  bool read_leading_currency() {
    if (has(format_, LNX_FORMAT_DOLLAR)) return take('$');
    return !has(format_, LNX_FORMAT_LEADING_CURRENCY) || take_currency(LX_COMPARE_IGNORE_CASE);
  }

  bool read_body() {
    const bool period = has(format_, LNX_FORMAT_PERIOD);
    const bool hex = has(format_, LNX_FORMAT_HEX);
    size_t digits = copy_digits(hex);
    const bool foreign_commas = !period && at_foreign_comma();
    const uint8_t separator = period || foreign_commas ? code_(',') : handle_.numeric_characters[1];
    while (!at_blank_sign() && take_mark(separator)) {
      // No model has more separators to match; a NUMBER text may not have more either.
      if (separator_count_ < LNX_FORMAT_MAX_GROUPS) {
        separators_[separator_count_++] = digits;
      } else if (type_ == ValueType::kNumber) {
        return false;
      }
      digits += copy_digits(hex);
    }
    if (digits < format_.min_integer_digits || digits > format_.integer_digits) return false;

    bool has_point = take_mark(period ? code_('.') : decimal_character(&handle_));
    bool checks_groups = true;
    if (!has_point && !rest_.empty() && has(format_, LNX_FORMAT_DECIMAL_CURRENCY)) {
      has_point = take_currency(0);
      if (!has_point && !at_exponent()) return false;
      checks_groups = !has_point || type_ == ValueType::kBinaryFloat;
    }
    if (checks_groups && !groups_match(digits, foreign_commas)) return false;
    if (has_point ? hex : digits == 0) return false;
    if (has_point) {
      if (digits == 0) body_.put('0');
      body_.put('.');
      places_ = copy_digits(false);
    }
    if (places_ == 0 && may_have_meant_a_point(separator, digits)) return false;
    return places_ <= format_.fraction_digits && (!at_exponent() || read_exponent());
  }

  // The blank that MI writes for a positive value is no separator, even where blanks separate.
  bool at_blank_sign() const {
    return rest_.size() == 1 && next() == ' ' && has(format_, LNX_FORMAT_TRAILING_MINUS) &&
           has(format_, LNX_FORMAT_FILL);
  }

  // Takes a separator or the decimal character. A currency after the integer may begin like one:
  // " kr", ",-".
  bool take_mark(uint8_t byte) {
    const size_t width = width_of_mark(byte);
    if (width == 0 || at_currency()) return false;
    rest_ = rest_.subspan(width);
    return true;
  }

  // 0 if the next character is another one.
  size_t width_of_mark(uint8_t byte) const {
    if (rest_.empty()) return 0;
    if (rest_.front() == byte) return 1;
    const auto known = static_cast<uint8_t>(next());
    const bool may_be_typographic = known == 0 || known >= 0x80;
    return may_be_typographic ? width_of_typographic_mark(byte) : 0;
  }

  [[gnu::noinline]] size_t width_of_typographic_mark(uint8_t byte) const {
    if (byte != code_(' ') && byte != code_('\'')) return 0;
    const text::Charset charset(handle_, glo_);
    text::AnyReader reader(charset.encoding(), rest_);
    const char separator = plain_separator(charset.decode(reader.next()).value);
    return byte == code_(separator) ? reader.offset() : 0;
  }

  // At the end of the text, only a sign can follow the currency.
  bool at_currency() const {
    const ByteSpan symbol = currency_ahead();
    if (symbol.empty() || symbol.size() > rest_.size() ||
        !same_bytes(symbol, rest_.first(symbol.size()))) {
      return false;
    }
    const ByteSpan after = rest_.subspan(symbol.size());
    if (has(format_, LNX_FORMAT_TRAILING_CURRENCY)) {
      return after.empty() ||
             (after.size() == 1 && kSigns.find(code_.ascii(after[0])) != kSigns.npos);
    }
    return has(format_, LNX_FORMAT_DECIMAL_CURRENCY) &&
           (symbol.size() > 1 || is_last_separator(symbol[0], after));
  }

  // Whether a separator that is the currency too stands in the decimal position. It is printed
  // there every time, after all others, but a text may also leave it out.
  bool is_last_separator(uint8_t symbol, ByteSpan after) const {
    size_t places = 0;
    while (places < after.size() && code_.is_digit(after[places])) ++places;
    return symbol == handle_.numeric_characters[1] && places <= format_.fraction_digits &&
           (places == after.size() || after[places] != symbol);
  }

  // A model with "," but no "." is read with the handle's separator, yet it writes commas.
  bool at_foreign_comma() const {
    const bool has_commas =
        group_position(format_, 0) != 0 && (format_.groups[0] & LNX_FORMAT_LOCAL_GROUP) == 0;
    return has_commas && next() == ',' && handle_.numeric_characters[1] != code_(',');
  }

  // The model's separators that lie among the digits must have come first, each in its place. No
  // further foreign comma may precede a digit: it may have been meant as the decimal character.
  bool groups_match(size_t digits, bool foreign_commas) const {
    const int unused_positions = format_.integer_digits - static_cast<int>(digits);
    size_t seen = 0;
    for (size_t group = 0; group_position(format_, group) != 0; ++group) {
      const int after = group_position(format_, group) - unused_positions;
      // EEEE leaves one integer position, and the separators of the others beyond it.
      if (after <= 0 || after > static_cast<int>(digits)) continue;
      if (seen == separator_count_ || separators_[seen++] != static_cast<size_t>(after))
        return false;
    }
    return !foreign_commas || seen == separator_count_ || separators_[seen] == digits;
  }

  // Whether a separator of a text without a fraction, "2,5" or "0,125", may be its decimal
  // character. Where the model has a separator or writes a leading zero, it is not; nor is a blank
  // before the digits, as in "€ 12".
  bool may_have_meant_a_point(uint8_t separator, size_t digits) const {
    size_t first = 0;
    while (separator == code_(' ') && first < separator_count_ && separators_[first] == 0) ++first;
    size_t end = digits;
    for (size_t i = separator_count_; i-- > first; end = separators_[i]) {
      const bool is_group = is_digit_group(end - separators_[i], end == digits);
      if (!is_group && !has_group_at(separators_[i], digits)) return true;
    }
    if (first == separator_count_) return false;
    if (!is_first_digit_group(end) && end != digits && !has_group_at(end, digits)) return true;
    if (end > 1) return false;
    const size_t zeros = as_text(body_.written()).substr(0, digits).find_first_not_of('0');
    return zeros != std::string_view::npos && zeros >= end &&
           (end == 0 || digits > format_.min_integer_digits);
  }

  bool has_group_at(size_t position, size_t digits) const {
    const size_t unused_positions = format_.integer_digits - digits;
    for (size_t group = 0; group_position(format_, group) != 0; ++group) {
      if (position + unused_positions == static_cast<size_t>(group_position(format_, group))) {
        return true;
      }
    }
    return false;
  }

  bool at_exponent() const {
    return has(format_, LNX_FORMAT_SCIENTIFIC) && (next() == 'E' || next() == 'e');
  }

  bool read_exponent() {
    rest_ = rest_.subspan(1);
    body_.put('E');
    if (!take('+') && take('-')) body_.put('-');
    return copy_digits(false) > 0;
  }

  bool read_trailing_sign() {
    if (has(format_, LNX_FORMAT_TRAILING_SIGN)) return take_sign('-') || take_sign('+');
    if (has(format_, LNX_FORMAT_TRAILING_MINUS)) {
      return take_sign('-') || take_sign('+') || take(' ') || !has(format_, LNX_FORMAT_FILL);
    }
    if (!negative_) return true;
    if (has(format_, LNX_FORMAT_ANGLE_BRACKETS)) return take('>');
    return !has(format_, LNX_FORMAT_PARENTHESES) || take(')');
  }

  bool ends_on_a_five() const {
    return !has(format_, LNX_FORMAT_FIVES) || places_ != format_.fraction_digits ||
           last_digit_ == '0' || last_digit_ == '5';
  }

  ByteSpan rest_;
  const lnxfmt& format_;
  ValueType type_;
  const lxhnd& handle_;
  lxglo& glo_;
  Characters code_;
  Currency currency_;

  size_t padding_ = 0;  // blanks before the text
  bool signed_ = false;
  bool negative_ = false;
  char last_digit_ = '0';
  size_t places_ = 0;
  size_t separators_[LNX_FORMAT_MAX_GROUPS];  // the digits before each
  size_t separator_count_ = 0;
  uint8_t body_bytes_[kLongestModelText];
  ByteWriter body_{body_bytes_, sizeof body_bytes_};
};

}  // namespace

bool read_by_model(ByteSpan text, size_t longest, const lnxfmt& format, ValueType type,
                   const lxhnd* handle, lxglo* glo, ByteWriter& plain) {
  if (handle == nullptr || glo == nullptr || text.size() > longest) return false;
  if (!has(format, LNX_FORMAT_VALID) || has(format, kUnreadable)) return false;
  if (!has_al16utf16_settings(handle)) return Reader(text, format, type, *handle, *glo).read(plain);

  lxhnd storage;
  const lxhnd* const twin = text::copy_as_utf8(*handle, storage, *glo, twin_use(format));
  text::Utf8Text<kLongestModelText> utf8;
  return twin != nullptr && text.size() % 2 == 0 && utf8.assign(*handle, text, *twin, *glo) &&
         utf8.size() <= longest && Reader(utf8.bytes(), format, type, *twin, *glo).read(plain);
}

}  // namespace tessel::number
