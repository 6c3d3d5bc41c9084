// The directives f, e and g. The digits come from the NUMBER formatter, in ASCII; the zeros that a
// precision asks for beyond them are added here, since they may pass the width of a format model.
#include <tesselcore/number_text.h>

#include "number/view.h"
#include "runtime/format/conversions.h"
#include "text/numeral/digits.h"

namespace tessel::runtime {
namespace {

constexpr size_t kDefaultPrecision = 6;
constexpr int kSmallestFixedExponent = -4;
constexpr int kMostSignificantDigits = 2 * number::kMaxDigits;
constexpr int kExponentColumns = 5;  // E+123

struct Layout {
  bool scientific;
  int decimals;
};

int decimal_exponent(const number::View& value) {
  return value.is_zero() ? 0 : value.decimal_exponent();
}

// How many decimals the value has, up to the last that is not 0.
int own_decimals(const number::View& value) {
  if (value.is_zero()) return 0;
  const int last = value.digit_count() - 1;
  return std::max(2 * (last - value.exponent()) - (value.digit(last) % 10 == 0 ? 1 : 0), 0);
}

Layout choose_layout(const Directive& directive, char letter, const number::View& value) {
  const int precision = static_cast<int>(directive.precision_or(kDefaultPrecision));
  if (letter != 'g') return {letter == 'e', precision};
  const int needed = own_decimals(value);
  const int decimals =
      std::max(needed > 0 ? precision : 0, directive.has(LSF_FLAG_ALTERNATE) ? 1 : 0);
  return {needed > decimals && decimal_exponent(value) < kSmallestFixedExponent, decimals};
}

// A model that holds the value, with a sign and a carry, and no more decimals than it can have.
lnxfmt model_for(const Layout& layout, const number::View& value) {
  const int integer_digits = layout.scientific ? 1 : std::max(decimal_exponent(value), 0) + 2;
  const int most_decimals =
      layout.scientific ? kMostSignificantDigits - 1 : std::max(own_decimals(value), 1);
  const int decimals = std::min(layout.decimals, most_decimals);
  lnxfmt model{.flags = LNX_FORMAT_VALID | LNX_FORMAT_PERIOD};
  if (layout.scientific) model.flags |= LNX_FORMAT_SCIENTIFIC;
  if (decimals == 0) model.flags |= LNX_FORMAT_NO_DECIMAL;
  model.integer_digits = integer_digits;
  model.min_integer_digits = 1;
  model.fraction_digits = decimals;
  model.min_fraction_digits = decimals;
  model.width = 1 + integer_digits + 1 + decimals + kExponentColumns;
  return model;
}

// Takes the front of `text`, up to `end` or all of it.
std::string_view take_until(std::string_view& text, char end) {
  const std::string_view front = text.substr(0, text.find(end));
  text.remove_prefix(front.size());
  return front;
}

bool put_decimal_character(Output& out) {
  const lxhnd& language = out.language();
  if (!locale::has_built_in_charset(language)) return out.put_unit(language.numeric_characters);
  const uint16_t unit = text::numeric_character(language, 0);
  return out.put_unit(byte_span(&unit, sizeof unit).data());
}

// `text` has no sign.
int write_digits(Output& out, const Directive& directive, bool negative, std::string_view text,
                 size_t zeros) {
  const size_t columns = text.size() + zeros;
  std::string_view digits = take_until(text, 'E');
  const std::string_view integer = take_until(digits, '.');
  const auto write_fraction = [&] {
    return put_decimal_character(out) && out.put(digits.substr(1)) && out.repeat('0', zeros);
  };
  const auto write_exponent = [&] {
    return out.put(directive.has(LSF_FLAG_UPPER_CASE) ? "E" : "e") && out.put(text.substr(1));
  };
  return write_field(out, directive, directive.sign(negative), columns, [&] {
    return out.put(integer) && (digits.empty() || write_fraction()) &&
           (text.empty() || write_exponent());
  });
}

}  // namespace

int write_number(Output& out, const Directive& directive, char letter, const uint8_t* number,
                 size_t length, const lxhnd& ascii) {
  if (lnxchk(number, length) == 0) return LSF_BAD_NUMBER;
  const number::View value(number, length);
  char buffer[UINT8_MAX];
  uint32_t size = 0;
  size_t zeros = 0;
  Directive field = directive;
  if (value.is_infinite()) {
    lnxnucoptg(number, length, buffer, LNX_FORMAT_MAX_WIDTH, &ascii, &size, 0, out.area());
    field.flags &= ~LSF_FLAG_ZEROS;
  } else {
    const Layout layout = choose_layout(directive, letter, value);
    const lnxfmt model = model_for(layout, value);
    size = lnxnftg(number, length, &model, buffer, &ascii, out.area());
    zeros = layout.decimals - model.fraction_digits;
  }
  const std::string_view text(buffer, size);
  const bool negative = text.starts_with('-');
  return write_digits(out, field, negative, text.substr(negative ? 1 : 0), zeros);
}

}  // namespace tessel::runtime
