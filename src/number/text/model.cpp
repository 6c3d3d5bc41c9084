// The compiler of number format models: one pass, an element at a time.
#include "number/text/model.h"

#include <tesselcore/locale_items.h>
#include <tesselcore/text_string.h>

#include <algorithm>
#include <cstring>

#include "base/ascii.h"
#include "number/text/characters.h"

namespace tessel::number {
namespace {

constexpr int kInvalidModel = 1;
constexpr uint8_t kDateWidth = 8;
constexpr uint8_t kRomanWidth = 15;
constexpr size_t kExponentWidth = 5;
constexpr size_t kIsoCurrencyWidth = 7;
constexpr size_t kCurrencyWidth = 10;

// Walks the model once with next_ and keeps what it has seen in the format's flags and a few
// counters. Each element is checked against the flags set before it, so the order of elements
// matters: "$9EEEE" passes, but "9EEEE$" does not. The first refusal ends the compilation, and
// LNX_FORMAT_VALID is set only by finish_whole, as the last step.
class Compiler {
 public:
  Compiler(ByteSpan model, bool utf16, lnxfmt& format)
      : model_(model), unit_(utf16 ? 2 : 1), size_(model.size() / unit_), format_(format) {}

  bool compile() {
    format_.flags = LNX_FORMAT_FILL;
    if (is_keyword("date")) return finish_whole(LNX_FORMAT_DATE, kDateWidth);
    if (is_keyword("edate"))
      return finish_whole(LNX_FORMAT_DATE | LNX_FORMAT_DAY_FIRST, kDateWidth);
    std::memset(format_.groups, 0, sizeof format_.groups);
    while (next_ < size_) {
      if (next_ == start_ && peek(0) == 'r') return left() == 2 && finish_roman();
      if (next_ == start_ && peek(0) == 't') return finish_minimum();
      const char element = peek(0);
      // Moved on before `accept`, so within the element methods written(next_ - 1) is the element
      // itself and peek(0) the character after it.
      ++next_;
      if (has(format_, LNX_FORMAT_HEX) && element != 'x') return false;
      if (!accept(element)) return false;
      previous_ = element;
    }
    return finish();
  }

 private:
  size_t left() const { return size_ - next_; }
  // In UTF-16 this is the second, low byte of the unit, as the model is big-endian.
  char written(size_t index) const { return static_cast<char>(model_[index * unit_ + unit_ - 1]); }
  char peek(size_t ahead) const {
    return ahead < left() ? ascii::to_lower(written(next_ + ahead)) : '\0';
  }

  bool rest_is(std::string_view text) const {
    if (left() != text.size()) return false;
    for (size_t i = 0; i < text.size(); ++i) {
      if (peek(i) != text[i]) return false;
    }
    return true;
  }

  // A keyword must match in whole units, where an element need only match in its low byte.
  bool is_keyword(std::string_view keyword) const {
    if (!rest_is(keyword)) return false;
    const auto zeros = static_cast<size_t>(std::count(model_.begin(), model_.end(), 0));
    // The low bytes have matched letters and so are not zero. "date" in UTF-16 must then have
    // exactly four zero bytes, its high ones, in eight; at one byte a character there may be none.
    return model_.size() == size_ * unit_ && zeros == model_.size() - size_;
  }

  bool only_a_sign_follows() const {
    return rest_is("") || rest_is("s") || rest_is("pr") || rest_is("pt") || rest_is("mi");
  }

  bool was_first() const { return next_ - 1 == start_; }
  bool after_exponent() const { return has(format_, LNX_FORMAT_SCIENTIFIC); }

  // Sets `flags` and widens the text, unless one of `excluded` is set already.
  bool add(uint32_t flags, uint32_t excluded, size_t width = 0) {
    if (has(format_, excluded)) return false;
    format_.flags |= flags;
    extra_width_ += width;
    return true;
  }

  bool accept(char element) {
    switch (element) {
      case '0':
      case '9': return add_digit(element == '0');
      case '5':
        // A 5 must be the last digit. A currency may follow, but add_currency then refuses it as
        // the decimal character, so "995L" passes and "995L99" fails.
        return (only_a_sign_follows() || peek(0) == 'c' || peek(0) == 'l' || peek(0) == 'u') &&
               add(LNX_FORMAT_FIVES, LNX_FORMAT_FIVES) && add_digit(false);
      case 'x': return add_hex_digit();
      case ',':
      case 'g': return add_group(element);
      // Fixed and local symbols do not mix: a period cannot follow G separators, nor D a comma.
      // The other order needs no check, since no separator is accepted in the fraction.
      case '.': return separator_ != 'g' && end_integer(LNX_FORMAT_PERIOD, 1);
      case 'd': return separator_ != ',' && end_integer(0, 1);
      case 'v': return end_integer(LNX_FORMAT_IMPLIED_DECIMAL | LNX_FORMAT_NO_DECIMAL, 0);
      case '$':
        return add(LNX_FORMAT_DOLLAR, LNX_FORMAT_DOLLAR | LNX_FORMAT_SCIENTIFIC | kAnyCurrency, 1);
      case 'c': return add_currency(LNX_FORMAT_ISO_CURRENCY, kIsoCurrencyWidth);
      case 'l': return add_currency(0, kCurrencyWidth);
      case 'u': return add_currency(LNX_FORMAT_DUAL_CURRENCY, kCurrencyWidth);
      case 'b': return add(LNX_FORMAT_BLANK_ZERO, LNX_FORMAT_BLANK_ZERO | LNX_FORMAT_SCIENTIFIC);
      case 'e': return add_exponent();
      case 'f': return end_fill_mode();
      default: return add_sign(element);
    }
  }

  bool add_digit(bool zero) {
    if (after_exponent()) return false;
    ++digits_;
    // The integer keeps its first 0, from which leading zeros are written; the fraction keeps its
    // last 0, up to which places are written.
    if (zero && (in_fraction_ || zero_position_ == 0)) zero_position_ = digits_;
    return true;
  }

  bool add_hex_digit() {
    // An X may come first, after FM, or after a 0 or another X. After FM, previous_ is 'f',
    // because end_fill_mode takes the M itself.
    const bool may_follow =
        previous_ == '\0' || previous_ == 'f' || previous_ == '0' || previous_ == 'x';
    const uint32_t letter_case = written(next_ - 1) == 'x' ? LNX_FORMAT_LOWER_CASE : 0;
    return may_follow && add_digit(false) && add(LNX_FORMAT_HEX | letter_case, 0);
  }

  bool add_group(char element) {
    if (in_fraction_ || after_exponent() || digits_ == 0 || groups_ == LNX_FORMAT_MAX_GROUPS) {
      return false;
    }
    if (separator_ != '\0' && separator_ != element) return false;
    separator_ = element;
    const size_t kind = element == 'g' ? LNX_FORMAT_LOCAL_GROUP : 0;
    // Stores how many digit positions lie to the left, so "9,999" stores 1. The first separator
    // needs a digit before it, which keeps 0 free to mark the end of the list.
    format_.groups[groups_++] = static_cast<uint8_t>(digits_ | kind);
    return true;
  }

  bool end_integer(uint32_t flags, size_t width) {
    if (in_fraction_ || !add(flags, LNX_FORMAT_SCIENTIFIC, width)) return false;
    close_integer();
    return true;
  }

  void close_integer() {
    integer_digits_ = digits_;
    // In "9909" the first 0 is at position 3 of 4, so at least 4 - 3 + 1 = 2 integer digits are
    // written.
    min_integer_digits_ = zero_position_ != 0 ? digits_ - zero_position_ + 1 : 0;
    // Both counters start again for the fraction.
    digits_ = 0;
    zero_position_ = 0;
    in_fraction_ = true;
  }

  bool add_currency(uint32_t kind, size_t width) {
    if (!add(kind, LNX_FORMAT_DOLLAR | LNX_FORMAT_SCIENTIFIC | kAnyCurrency, width)) return false;
    // The place decides the role: first is leading, last but for a sign is trailing, and anywhere
    // else the currency replaces the decimal character and ends the integer. The last case adds no
    // width, as the currency's own is already counted.
    if (was_first()) return add(LNX_FORMAT_LEADING_CURRENCY, 0);
    if (only_a_sign_follows()) return add(LNX_FORMAT_TRAILING_CURRENCY, 0);
    return !has(format_, LNX_FORMAT_FIVES) && separator_ != ',' &&
           end_integer(LNX_FORMAT_DECIMAL_CURRENCY, 0);
  }

  bool add_exponent() {
    const char letter = written(next_ - 1);
    // The other three letters must repeat the first in the same case: "EEEE" or "eeee", but not
    // "EeEe".
    for (int i = 0; i < 3; ++i) {
      if (left() == 0 || written(next_++) != letter) return false;
    }
    return separator_ != ',' &&
           add(LNX_FORMAT_SCIENTIFIC, LNX_FORMAT_SCIENTIFIC | LNX_FORMAT_FIVES, kExponentWidth);
  }

  bool end_fill_mode() {
    // The fill flag is set at the start and cleared here, so a second FM is refused.
    if (!was_first() || peek(0) != 'm' || !has(format_, LNX_FORMAT_FILL)) return false;
    format_.flags &= ~LNX_FORMAT_FILL;
    start_ = ++next_;
    return true;
  }

  bool add_sign(char element) {
    if (element == 's' && was_first()) {
      // What follows a leading S still counts as first, so that "SL999" has a leading currency.
      start_ = next_;
      return add(LNX_FORMAT_LEADING_SIGN, LNX_FORMAT_LEADING_SIGN);
    }
    const auto ends_with = [&](char first, std::string_view rest, uint32_t flag, size_t width) {
      if (element != first || !rest_is(rest)) return false;
      // Ends the loop in `compile`, since these signs must close the model. S and MI use the sign
      // position that extra_width_ starts with; PR and PT need one more for the closing character.
      next_ = size_;
      return add(flag, LNX_FORMAT_LEADING_SIGN, width);
    };
    return ends_with('s', "", LNX_FORMAT_TRAILING_SIGN, 0) ||
           ends_with('m', "i", LNX_FORMAT_TRAILING_MINUS, 0) ||
           ends_with('p', "r", LNX_FORMAT_ANGLE_BRACKETS, 1) ||
           ends_with('p', "t", LNX_FORMAT_PARENTHESES, 1);
  }

  bool finish_whole(uint32_t flags, size_t width) {
    format_.flags |= flags | LNX_FORMAT_VALID;
    format_.width = static_cast<uint8_t>(width);
    return true;
  }

  bool finish_roman() {
    const uint32_t letter_case = written(next_) == 'r' ? LNX_FORMAT_LOWER_CASE : 0;
    return finish_whole(LNX_FORMAT_ROMAN | letter_case, kRomanWidth);
  }

  bool finish_minimum() {
    // next_ still points at the T, so the whole remainder is compared.
    if (!rest_is("tm") && !rest_is("tm9") && !rest_is("tme")) return false;
    format_.flags &= ~LNX_FORMAT_FILL;
    store_digit_counts(0, 0);
    const uint32_t notation = rest_is("tme") ? LNX_FORMAT_SCIENTIFIC : 0;
    return finish_whole(LNX_FORMAT_MINIMUM | notation, LNX_FORMAT_MAX_WIDTH);
  }

  void store_digit_counts(size_t fraction, size_t min_fraction) {
    format_.integer_digits = static_cast<uint8_t>(integer_digits_);
    format_.min_integer_digits = static_cast<uint8_t>(min_integer_digits_);
    format_.fraction_digits = static_cast<uint8_t>(fraction);
    format_.min_fraction_digits = static_cast<uint8_t>(min_fraction);
  }

  bool finish() {
    if (!in_fraction_) {
      close_integer();
      format_.flags |= LNX_FORMAT_NO_DECIMAL;
    }
    if (after_exponent()) {
      // Scientific notation writes one integer digit, however many the model has, but the model
      // must have at least one.
      if (integer_digits_ == 0) return false;
      integer_digits_ = 1;
      min_integer_digits_ = std::min<size_t>(min_integer_digits_, 1);
    }
    // Only FM with a decimal character drops trailing zeros: "FM9.909" has three places but writes
    // at least two, up to its last 0.
    const bool writes_every_place = has(format_, LNX_FORMAT_FILL | LNX_FORMAT_NO_DECIMAL);
    store_digit_counts(digits_, writes_every_place ? digits_ : zero_position_);
    // "9,990.99" takes 4 + 2 digits, 1 separator, the sign position and the decimal character: 9
    // in all.
    const size_t width = integer_digits_ + digits_ + groups_ + extra_width_;
    return width <= LNX_FORMAT_MAX_WIDTH && finish_whole(0, width);
  }

  ByteSpan model_;
  size_t unit_;
  size_t size_;  // in characters, as are the positions
  lnxfmt& format_;
  size_t next_ = 0;
  size_t start_ = 0;  // where an element counts as the first: after FM and a leading S
  char previous_ = '\0';
  char separator_ = '\0';  // the kind of group separator in use
  bool in_fraction_ = false;
  size_t digits_ = 0;         // of the present part
  size_t zero_position_ = 0;  // from 1: of the integer's first 0, then of the fraction's last
  size_t integer_digits_ = 0;
  size_t min_integer_digits_ = 0;
  size_t groups_ = 0;
  size_t extra_width_ = 1;  // the sign position, and all else but digits and separators
};

// The other fields keep whatever the compiler had stored, so they mean nothing without
// LNX_FORMAT_VALID.
int mark_invalid(lnxfmt& format) {
  format.flags &= ~LNX_FORMAT_VALID;
  format.width = LNX_FORMAT_INVALID_WIDTH;
  return kInvalidModel;
}

}  // namespace

size_t model_length(const void* model, const lxhnd* handle) {
  if (has_al16utf16_settings(handle)) return lxsulen(model);
  return std::strlen(static_cast<const char*>(model));
}

Currency::Currency(const lnxfmt& format, const lxhnd& handle, lxglo& glo) {
  if (!has(format, kAnyCurrency)) return;
  ub4 item = LX_ITEM_CURRENCY;
  // The length that the handle records for the symbol, needed below to tell a symbol that could
  // not be fetched from one that is empty. The ISO symbol has no such check.
  size_t held_length = handle.currency_length;
  if (has(format, LNX_FORMAT_DUAL_CURRENCY)) {
    item = LX_ITEM_DUAL_CURRENCY;
    held_length = handle.dual_currency_length;
  }
  if (has(format, LNX_FORMAT_ISO_CURRENCY)) {
    item = LX_ITEM_ISO_CURRENCY_SYMBOL;
    held_length = 0;
  }
  // Cleared first, so that the status read below belongs to this lookup.
  locale::set_status(glo, LX_STATUS_OK);
  std::ranges::fill(bytes_, 0);  // a call that fails may write nothing
  lxhlinfo(&handle, item, bytes_, sizeof bytes_, &glo);
  size_ = std::strlen(reinterpret_cast<const char*>(bytes_));
  // Of a symbol that is too long for it, a UTF-8 twin has the length alone.
  const bool is_lost = size_ == 0 && held_length != 0;
  const ub4 status = locale::status(glo);
  failed_ = is_lost || status == LX_STATUS_LOAD_FAILED || status == LX_STATUS_NOT_FOR_UTF16;
}

}  // namespace tessel::number

using namespace tessel::number;

int lnxpfl(const void* model, size_t length, lnxfmt* format, const lxhnd* handle) {
  Compiler compiler(tessel::byte_span(model, length), has_al16utf16_settings(handle), *format);
  return compiler.compile() ? 0 : mark_invalid(*format);
}

int lnxpflg(const void* model, size_t length, lnxfmt* format, const lxhnd* handle, lxglo* glo) {
  if (handle != nullptr || glo != nullptr) return lnxpfl(model, length, format, handle);
  // mark_invalid only clears a bit, and the caller's format may be uninitialized. On the other
  // path `compile` sets the flags first.
  format->flags = 0;
  return mark_invalid(*format);
}

size_t lnxgfsg(const void* model, const lxhnd* handle, lxglo* glo) {
  lnxfmt format;
  // The result can be ignored, as a failure stores LNX_FORMAT_INVALID_WIDTH in the width.
  lnxpflg(model, model_length(model, handle), &format, handle, glo);
  // The width counts characters, and a UTF-16 one takes two bytes.
  return size_t{format.width} * (has_al16utf16_settings(handle) ? 2 : 1);
}

size_t lnxgfs(const void* model, const lxhnd* handle) {
  return lnxgfsg(model, handle, area_of(handle));
}
