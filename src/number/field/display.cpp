// Display numbers: digit characters in a field of fixed length and scale.
#include <tesselcore/number_field.h>

#include "base/bytes.h"
#include "number/decimal.h"
#include "number/field/field_code.h"

namespace tessel::number {
namespace {

// Turns '0' to '9' (0x30 to 0x39) into 'p' to 'y' (0x70 to 0x79).
constexpr uint8_t kAsciiNegativeBit = 0x40;
// Tells zone 0xD from zone 0xC, the two that lnxdispchk accepts on a signed digit.
constexpr uint8_t kEbcdicNegativeBit = 0x10;

// The parts of a field that is not empty.
struct Layout {
  // Points into the caller's field, so even a const Layout writes through it. A separate sign is
  // cut off from it, while a signed digit stays in it. At most one of the two pointers is set.
  MutableByteSpan digits;
  uint8_t* separate_sign = nullptr;
  uint8_t* signed_digit = nullptr;

  // front() and back() need at least one byte, so callers turn an empty field away first. A lone
  // separate sign leaves `digits` empty.
  explicit Layout(const lnxdisp& display) : digits(display.field, display.length) {
    if (display.sign == LNX_SIGN_LEADING) {
      separate_sign = &digits.front();
      digits = digits.subspan(1);
    } else if (display.sign == LNX_SIGN_TRAILING) {
      separate_sign = &digits.back();
      digits = digits.first(digits.size() - 1);
    } else if (display.sign == LNX_SIGN_IN_FIRST_DIGIT) {
      signed_digit = &digits.front();
    } else if (display.sign == LNX_SIGN_IN_LAST_DIGIT) {
      signed_digit = &digits.back();
    }
  }

  bool is_negative(Characters code) const {
    // Any byte other than '-' counts as positive here; lnxdispchk is what refuses it.
    if (separate_sign != nullptr) return *separate_sign == code('-');
    const uint8_t bit = code.ebcdic() ? kEbcdicNegativeBit : kAsciiNegativeBit;
    return signed_digit != nullptr && (*signed_digit & bit) != 0;
  }

  // Call this after the digits are written, because a signed digit is changed in place. A 5 that
  // becomes negative goes from 0x35 to 0x75 in ASCII and from 0xF5 to 0xD5 in EBCDIC. A positive
  // ASCII digit stays as it is.
  void write_sign(bool negative, Characters code) const {
    if (separate_sign != nullptr) *separate_sign = code(negative ? '-' : '+');
    if (signed_digit == nullptr) return;
    if (code.ebcdic()) {
      *signed_digit = static_cast<uint8_t>(sign_nibble(negative) << 4 | (*signed_digit & 0xF));
    } else if (negative) {
      *signed_digit |= kAsciiNegativeBit;
    }
  }

  // A byte of `digits` without the sign that it may carry.
  uint8_t plain(const uint8_t& byte, Characters code) const {
    // Compares addresses, not values, so the caller must pass the element of `digits` itself and
    // not a copy.
    if (&byte != signed_digit) return byte;
    return static_cast<uint8_t>(code.ebcdic() ? byte | code.zero() : byte & ~kAsciiNegativeBit);
  }
};

}  // namespace
}  // namespace tessel::number

using namespace tessel::number;

int lnxn2disp(const lnxnum* num, size_t length, const lnxdisp* display, const lxhnd* handle,
              lxglo* glo) {
  const View number(num, length);
  if (number.is_infinite()) return LNX_OUT_OF_RANGE;
  if (display->length == 0) return LNX_NO_ROOM;
  const Layout layout(*display);
  Decimal value = Decimal::of(number);
  value.round_to_places(display->scale);
  // The position, among the value's digits, of the field's first byte. 12.34 at scale 2 in six
  // bytes gives 2 + 2 - 6 = -2, hence two leading zeros. Above 0, leading digits would be lost.
  // Rounding comes first because a carry can add a digit, as when 99.995 becomes 100.00.
  int64_t index = value.point + display->scale - static_cast<int64_t>(layout.digits.size());
  if (!value.is_zero() && index > 0) return LNX_NO_ROOM;

  const Characters code = field_code(handle, glo);
  for (uint8_t& byte : layout.digits) byte = code.zero() + value.digit(index++);
  layout.write_sign(value.negative, code);
  // The field is already filled at this point: a negative value in an unsigned field leaves its
  // digits there without a sign.
  return value.negative && display->sign == LNX_SIGN_NONE ? LNX_NEGATIVE_IN_UNSIGNED : LNX_OK;
}

int lnxdisp2num(const lnxdisp* display, lnxnum* out, size_t* out_length, const lxhnd* handle,
                lxglo* glo) {
  Decimal value;
  if (display->length != 0) {
    const Layout layout(*display);
    // The low nibble is the digit in both codes, with or without a sign in the zone. Nothing is
    // validated here; that is left to lnxdispchk.
    value = Decimal::of_digits(layout.digits.size(), display->scale,
                               layout.is_negative(field_code(handle, glo)),
                               [&](size_t i) { return layout.digits[i] & 0xF; });
  }
  value.write({out, out_length});
  return LNX_OK;
}

int lnxdispchk(const lnxdisp* display, const lxhnd* handle, lxglo* glo) {
  if (display == nullptr) return LNX_NO_DESCRIPTOR;
  // The sign is tested before the cast, which would turn a negative scale into a huge length.
  if (display->scale < 0 || static_cast<size_t>(display->scale) > display->length) {
    return LNX_BAD_SCALE;
  }
  if (display->length == 0) return LNX_EMPTY_FIELD;
  const Layout layout(*display);
  const Characters code = field_code(handle, glo);
  if (layout.separate_sign != nullptr) {
    const uint8_t sign = *layout.separate_sign;
    if (sign != code('+') && sign != code('-')) return LNX_BAD_SIGN;
    if (layout.digits.empty()) return LNX_EMPTY_FIELD;
  } else if (layout.signed_digit != nullptr) {
    // Just EBCDIC is tested here. In ASCII a wrong zone survives plain() and fails as a bad digit
    // below.
    const int zone = *layout.signed_digit >> 4;
    if (code.ebcdic() && zone != kPositiveNibble && zone != kNegativeNibble) return LNX_BAD_SIGN;
  } else if (display->sign != LNX_SIGN_NONE) {
    // Layout set neither pointer, so the sign kind is none that it knows.
    return LNX_BAD_SIGN_KIND;
  }
  for (const uint8_t& byte : layout.digits) {
    if (!code.is_digit(layout.plain(byte, code))) return LNX_BAD_DIGIT;
  }
  return LNX_OK;
}
