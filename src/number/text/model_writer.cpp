// A text is drafted without any leading blanks, since justifying it in the field supplies them all.
#include "number/text/model_writer.h"

#include <tesselcore/convert.h>
#include <tesselcore/date_format.h>
#include <tesselcore/locale.h>
#include <tesselcore/text_case.h>
#include <tesselcore/text_numeral.h>

#include <csetjmp>
#include <cstdlib>

#include "base/ascii.h"
#include "base/byte_writer.h"
#include "base/integers.h"
#include "locale/objects.h"
#include "number/text/hex.h"
#include "text/utf16_adapter.h"

namespace tessel::number {
namespace {

// deliver builds a UTF-16 field of `format_.width` bytes in a buffer of this size, so no width may
// exceed it.
constexpr size_t kLongestField = UINT8_MAX;

// Whether a model can be written by a UTF-16 handle itself. Its twin has the same marks if they are
// ASCII and differ.
bool takes_no_twin(const lnxfmt& format, const lxhnd& handle) {
  const uint8_t decimal = decimal_character(&handle);
  const uint8_t separator = group_separator(handle);
  return !has(format, kAnyCurrency | LNX_FORMAT_ROMAN | LNX_FORMAT_DATE) && decimal != 0 &&
         separator != 0 && decimal != separator;
}

bool is_ascii(ByteSpan text) {
  uint8_t bits = 0;
  for (const uint8_t byte : text) bits |= byte;
  return bits < 0x80;
}

// The model that TM stands for: just the positions that the value needs.
lnxfmt fit_to_value(lnxfmt format, const Decimal& value) {
  // A zero gets one integer position, but a value below 1 gets none: 0.001, with point -2 and
  // scale 3, has length 4 as ".001".
  const int64_t whole = value.is_zero() ? 1 : std::max<int64_t>(value.point, 0);
  const int64_t places = std::max<int64_t>(value.scale(), 0);
  const int64_t length = (value.negative ? 1 : 0) + whole + (places > 0 ? places + 1 : 0);
  if (length > LNX_FORMAT_MAX_WIDTH) format.flags |= LNX_FORMAT_SCIENTIFIC;
  const bool scientific = has(format, LNX_FORMAT_SCIENTIFIC);
  format.integer_digits = static_cast<uint8_t>(scientific ? 1 : whole);
  // One digit stands before the decimal character and the rest after it: 123.45 has five digits,
  // so four places, as in 1.2345E+02. A zero has no digits, hence the floor of 0.
  format.fraction_digits = static_cast<uint8_t>(scientific ? std::max(value.count - 1, 0) : places);
  format.min_integer_digits = 0;
  format.min_fraction_digits = 0;
  // A first group position of 0 ends the list for write_integer, so no separators are written.
  format.groups[0] = 0;
  if (format.fraction_digits == 0) format.flags |= LNX_FORMAT_NO_DECIMAL;
  return format;
}

// A last digit that stands in the model's last position goes to the nearer of 0, 5 and 10. A zero
// in its place is written even by FM, except that a NUMBER sheds the zeros of a carry.
void round_to_five(Decimal& value, int places, ValueType type) {
  // The caller has just rounded to `places`, so a smaller scale means that the last position
  // already holds a 0.
  if (value.is_zero() || value.scale() != places) return;
  char& last = value.digits()[value.count - 1];
  // With two places, 1.28 loses its 8 to a carry and becomes 1.3, which a NUMBER keeps; a binary
  // float gets its zeros back, as 1.30. The carry may run further: 9.98 becomes 10, and then
  // 10.00.
  if (last >= '8') {
    value.round_to(value.count - 1);
    while (type == ValueType::kBinaryFloat && value.scale() < places)
      value.digits()[value.count++] = '0';
    return;
  }
  last = last >= '3' ? '5' : '0';
  if (type == ValueType::kBinaryFloat && value.text() == "0") value.count = 0;
}

// Returns whether the integer part fits the model.
bool round_to_model(Decimal& value, const lnxfmt& format, ValueType type) {
  if (has(format, LNX_FORMAT_SCIENTIFIC)) {
    // This counts significant digits, not places. Rounding may carry into a higher exponent, so
    // the limit for a NUMBER is tested after it.
    value.round_to(format.integer_digits + format.fraction_digits);
    return value.is_zero() || type != ValueType::kNumber || value.exponent() <= kMaxExponent;
  }
  // The integer part is tested after rounding, because a carry can lengthen it: 99.96 with two
  // integer digits and one place becomes 100.0, whose point of 3 no longer fits.
  value.round_to_places(format.fraction_digits);
  if (has(format, LNX_FORMAT_FIVES)) round_to_five(value, format.fraction_digits, type);
  return value.is_zero() || value.point <= format.integer_digits;
}

// Drafts one value that round_to_model has fitted, from left to right in the working character
// set. It keeps references to the format, handle and buffer, which must outlive it.
class Layout {
 public:
  Layout(const lnxfmt& format, const lxhnd& handle, lxglo& glo, ByteWriter& text)
      : format_(format),
        handle_(handle),
        code_(Characters::of(&handle)),
        currency_(format, handle, glo),
        text_(text) {}

  // Returns whether the text is whole.
  bool write(Decimal value) {
    // Taken before the point is moved below, which would lose it: 123.45 has point 3 and so
    // exponent 2.
    const int64_t exponent = value.is_zero() ? 0 : value.point - 1;
    if (value.is_zero()) {
      // A zero shows a single 0 if the model has integer positions and demands no places.
      // Otherwise its point is 0 and only the demanded digits appear, as in ".00".
      value.point = format_.integer_digits > 0 && format_.min_fraction_digits == 0 ? 1 : 0;
    } else if (has(format_, LNX_FORMAT_SCIENTIFIC)) {
      value.point = 1;
    }
    write_leading_sign(value.negative);
    if (has(format_, LNX_FORMAT_DOLLAR)) {
      put('$');
    } else if (has(format_, LNX_FORMAT_LEADING_CURRENCY)) {
      text_.append(currency_.text());
    }
    write_integer(value);
    write_decimal_character();
    const int64_t places = std::max<int64_t>(value.scale(), format_.min_fraction_digits);
    for (int64_t place = 0; place < places; ++place) put_digit(value.digit(value.point + place));
    if (has(format_, LNX_FORMAT_SCIENTIFIC)) write_exponent(exponent);
    if (has(format_, LNX_FORMAT_TRAILING_CURRENCY)) text_.append(currency_.text());
    write_trailing_sign(value.negative);
    // Failures do not stop the draft; they are gathered here, and decimal turns a false into a
    // field of "#".
    return !has_split_symbol_ && !currency_.failed() && !text_.overflowed();
  }

 private:
  void put(char ascii) { text_.put(code_(ascii)); }
  void put_digit(int64_t digit) { text_.put(static_cast<uint8_t>(code_.zero() + digit)); }

  // The handle's decimal character or group separator. A model has one byte for it, which in a
  // UTF-8 twin may be only a part of the character that the original handle had.
  void put_symbol(uint8_t byte) {
    const bool is_utf8 =
        has_ascii_bytes(handle_) && locale::setting_traits(handle_).is_in_utf8_family();
    if (is_utf8 && byte >= 0x80) has_split_symbol_ = true;
    text_.put(byte);
  }

  void write_leading_sign(bool negative) {
    // The sign is shared with write_trailing_sign: a bracket opened here is closed there, and a
    // model with a trailing sign or minus writes nothing here.
    if (has(format_, LNX_FORMAT_TRAILING_MINUS | LNX_FORMAT_TRAILING_SIGN)) return;
    if (!negative) {
      if (has(format_, LNX_FORMAT_LEADING_SIGN)) put('+');
    } else if (has(format_, LNX_FORMAT_ANGLE_BRACKETS)) {
      put('<');
    } else {
      put(has(format_, LNX_FORMAT_PARENTHESES) ? '(' : '-');
    }
  }

  void write_integer(const Decimal& value) {
    const int64_t shown = std::max<int64_t>(value.point, format_.min_integer_digits);
    // Positions count from the left of the model, and the first digit shown starts at `position`.
    // Groups at or before it are skipped, so no separator leads the text. Under 999,999 the value
    // 1234 starts at position 2 and gets its comma on reaching 3, while 123 starts at 3 and gets
    // none.
    int64_t position = format_.integer_digits - shown;
    size_t group = 0;
    const auto group_due = [&] {
      return group_position(format_, group) != 0 && group_position(format_, group) <= position;
    };
    while (group_due()) ++group;
    for (int64_t index = value.point - shown; index < value.point; ++index) {
      put_digit(value.digit(index));
      for (++position; group_due(); ++group) {
        const bool local = (format_.groups[group] & LNX_FORMAT_LOCAL_GROUP) != 0;
        put_symbol(local ? group_separator(handle_) : code_(','));
      }
    }
  }

  void write_decimal_character() {
    if (has(format_, LNX_FORMAT_NO_DECIMAL)) return;
    if (has(format_, LNX_FORMAT_PERIOD)) {
      put('.');
    } else if (has(format_, LNX_FORMAT_DECIMAL_CURRENCY)) {
      text_.append(currency_.text());
    } else {
      put_symbol(decimal_character(&handle_));
    }
  }

  void write_exponent(int64_t exponent) {
    put('E');
    put(exponent < 0 ? '-' : '+');
    text_.append_decimal(magnitude_of(exponent), 2, code_.zero());
  }

  void write_trailing_sign(bool negative) {
    constexpr uint32_t kOnlyWhenNegative =
        LNX_FORMAT_ANGLE_BRACKETS | LNX_FORMAT_PARENTHESES | LNX_FORMAT_TRAILING_MINUS;
    if (has(format_, LNX_FORMAT_TRAILING_SIGN)) return put(negative ? '-' : '+');
    if (!has(format_, kOnlyWhenNegative)) return;
    if (!negative) {
      // A blank takes the place of the missing minus or bracket, so that digits line up with those
      // of negative values. Without fill nothing is written.
      if (has(format_, LNX_FORMAT_FILL)) put(' ');
    } else if (has(format_, LNX_FORMAT_ANGLE_BRACKETS)) {
      put('>');
    } else {
      put(has(format_, LNX_FORMAT_PARENTHESES) ? ')' : '-');
    }
  }

  const lnxfmt& format_;
  const lxhnd& handle_;
  Characters code_;
  Currency currency_;
  ByteWriter& text_;
  bool has_split_symbol_ = false;
};

// Returns the length of the text, or 0 after any DATE error. `handle` is a copy, marked so that its
// date format, which may hold elements that DATE refuses, is left alone.
size_t write_date(View day_number, ByteSpan model, MutableByteSpan out, lxhnd handle, lxglo& glo) {
  // lnxnfterf jumps back through this buffer when an ldx call reports an error, and setjmp then
  // returns non-zero. A jump runs no destructors, so nothing declared below may need one.
  std::jmp_buf on_error;
  if (setjmp(on_error) != 0) return 0;
  locale::forget_changed_formats(handle);
  constexpr ldxfmt kNoDefault[LDX_DEFAULT_FORMAT_SIZE] = {};
  ldxctx context;
  ldxcbeg(&context, &handle, lnxnfterf, &on_error, kNoDefault, locale::object_list(glo), &glo);
  ldxfmt compiled[UINT8_MAX];
  ldxsto(&context, as_text(model).data(), static_cast<ub1>(model.size()), compiled, UINT8_MAX);
  ldxdays days;
  ldxftd(&context, day_number.data(), day_number.size(), &days);
  size_t length = 0;
  if (ldxchk(&context, &days, LDX_FORM_DAYS) == 0) {
    ldxdate date;
    ldxdfd(&context, &days, &date);
    length = ldxdts(&context, reinterpret_cast<char*>(out.data()), static_cast<ub2>(out.size()),
                    &date, compiled);
  }
  ldxend(&context);
  return length;
}

}  // namespace

// Chooses the handle to draft with: the default locale for a null handle, the given handle if it
// is not UTF-16 or the model needs no twin, else a UTF-8 twin. work_ may then point into storage_,
// so a copied writer would refer to the old object. Without a global area work_ stays null and
// ready is false. The format is kept by reference and must outlive the writer.
ModelWriter::ModelWriter(const lnxfmt& format, void* out, const lxhnd* handle, lxglo* glo)
    : format_(format), out_(static_cast<uint8_t*>(out)), given_(handle), glo_(glo) {
  if (glo == nullptr) return;
  if (handle == nullptr) {
    work_ = lxhLaToId("", 0, &storage_, LX_LOCALE_LENIENT, glo);
  } else if (!has_al16utf16_settings(handle)) {
    work_ = handle;
  } else if (takes_no_twin(format, *handle)) {
    work_ = handle;
    locale::set_status(*glo, LX_STATUS_OK);  // as a twin leaves it
  } else {
    work_ = text::copy_as_utf8(*handle, storage_, *glo, twin_use(format));
  }
}

int ModelWriter::fail(size_t characters) const {
  // This uses only the given handle, so it works when ready is false. Single bytes are laid down
  // first and then widened in place, for which a UTF-16 field needs two bytes a character.
  std::fill_n(out_, characters, Characters::of(given_)('#'));
  if (has_al16utf16_settings(given_)) widen_in_place(out_, characters, true);
  return static_cast<int>(characters) * unit();
}

int ModelWriter::deliver(ByteSpan text) const {
  const size_t width = format_.width;
  if (text.size() > width) return fail();
  uint8_t scratch[kLongestField];
  // A UTF-16 field is justified in scratch, so that the conversion below does not read from the
  // bytes it writes. Other fields are built in place.
  ByteWriter field(has_al16utf16_settings(given_) ? scratch : out_, width);
  if (has(format_, LNX_FORMAT_FILL)) field.fill(Characters::of(work_)(' '), width - text.size());
  field.append(text);
  if (!has_al16utf16_settings(given_)) return static_cast<int>(field.size());
  if (is_ascii(field.written())) {
    locale::clear_warning(*glo_);  // as a conversion does
    copy_bytes(out_, field.written());
    widen_in_place(out_, field.size(), true);
    return static_cast<int>(2 * field.size());
  }
  const auto converted =
      text::convert_text(*work_, field.written(), *given_, {out_, 2 * width}, *glo_);
  return converted ? static_cast<int>(converted->length) : fail();
}

int ModelWriter::decimal(Decimal value, ValueType type) const {
  const lnxfmt format = has(format_, LNX_FORMAT_MINIMUM) ? fit_to_value(format_, value) : format_;
  if (!round_to_model(value, format, type)) return fail();
  if (value.is_zero() && has(format, LNX_FORMAT_BLANK_ZERO)) return deliver({});
  // A negative NUMBER that rounds to zero loses its minus: -0.004 with two demanded places gives
  // ".00", where a binary float gives "-.00".
  if (value.is_zero() && type == ValueType::kNumber) value.negative = false;

  uint8_t bytes[kLongestField];
  ByteWriter text(bytes, sizeof bytes);
  return Layout(format, *work_, *glo_, text).write(value) ? deliver(text.written()) : fail();
}

int ModelWriter::roman(int32_t value) const {
  uint8_t lower[kLongestField];
  const size_t length =
      lxsCnvIntToNumStr(lower, format_.width, value, 0, LX_NUMERAL_ROMAN, work_, glo_);
  if (length == 0) return fail();
  if (has(format_, LNX_FORMAT_LOWER_CASE)) return deliver({lower, length});
  uint8_t upper[kLongestField];
  constexpr ub4 kUpperCase = LX_TEXT_RAW | LX_CASE_UPPER | LX_CASE_PLAIN;
  return deliver({upper, lxsCnvCase(upper, sizeof upper, lower, length, kUpperCase, work_, glo_)});
}

int ModelWriter::hex(const BigUnsigned& value) const {
  const std::string_view letters =
      has(format_, LNX_FORMAT_LOWER_CASE) ? ascii::kLowerHexDigits : ascii::kUpperHexDigits;
  // Translating the digits beforehand lets write_hex produce text already in the working character
  // set, as deliver expects.
  HexDigits digits;
  std::transform(letters.begin(), letters.end(), digits.begin(), Characters::of(work_));
  uint8_t text[kLongestField];
  const size_t length =
      write_hex(value, text, format_.integer_digits, format_.min_integer_digits != 0, digits);
  return length == 0 ? fail() : deliver({text, length});
}

int ModelWriter::date(View day_number) const {
  ByteSpan model = byte_span(has(format_, LNX_FORMAT_DAY_FIRST) ? "DD/MM/YY" : "MM/DD/YY");
  uint8_t local_model[kLongestField];
  if (Characters::of(work_).ebcdic()) {
    const auto converted = text::convert_text(
        locale::ascii_charset(*glo_), model, locale::charset_of(*work_, *glo_), local_model, *glo_);
    // A model cut short would lay out a different date, so an incomplete conversion counts as a
    // failure.
    if (!converted || !converted->complete) return fail();
    model = {local_model, converted->length};
  }
  uint8_t text[kLongestField];
  const size_t length = write_date(day_number, model, {text, format_.width}, *work_, *glo_);
  return length == 0 ? fail() : deliver({text, length});
}

}  // namespace tessel::number

void lnxnfterf(ldxctx* context, sword error) {
  // Control does not return to the library. longjmp turns an error of 0 into 1, so the test in
  // write_date holds whatever the code is.
  std::longjmp(*static_cast<std::jmp_buf*>(context->callback_data), error);
}
