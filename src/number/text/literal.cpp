// Plain text to NUMBER.
#include "number/text/literal.h"

#include <bit>
#include <cstring>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "base/decimal.h"
#include "number/decimal.h"
#include "number/packed_results.h"

namespace tessel::number {
namespace {

// Large enough to lie outside every NUMBER, yet small enough that adding the point of a literal
// cannot overflow 64 bits.
constexpr int64_t kSaturatedExponent = int64_t{1} << 48;

size_t skip_digits(ByteSpan text, size_t position, Characters code) {
  for (; position + kLanes <= text.size(); position += kLanes) {
    // A digit differs from zero by less than 10, so adding 118 leaves its top bit clear.
    const uint64_t values = load<uint64_t>(&text[position]) ^ (code.zero() * kEveryLane);
    // OR-ing in the values themselves catches bytes whose top bit was set before the addition.
    // Such a byte may carry into the next lane and falsify it, but only lanes after a non-digit
    // are affected, and the lowest marked lane is the one that counts.
    const uint64_t others = (values | (values + 118 * kEveryLane)) & (0x80 * kEveryLane);
    if (others != 0) return position + static_cast<size_t>(std::countr_zero(others)) / 8;
  }
  while (position < text.size() && code.is_digit(text[position])) ++position;
  return position;
}

// A cursor over the characters that starts after leading blanks. Each `take` moves it only past
// what it matches, so a failed attempt can be followed by another at the same place.
class Scanner {
 public:
  explicit Scanner(const PlainText& text)
      : text_(text.characters), code_(text.code), position_(text.skip_blanks(0)) {}

  size_t position() const { return position_; }
  bool at_end() const { return position_ == text_.size(); }

  bool take_byte(uint8_t byte) {
    if (at_end() || text_[position_] != byte) return false;
    ++position_;
    return true;
  }
  bool take(char ascii) { return take_byte(code_(ascii)); }

  // Whether the sign, if there is one, is a minus.
  bool take_sign() { return !take('+') && take('-'); }

  size_t take_zeros() {
    size_t zeros = 0;
    while (take_byte(code_.zero())) ++zeros;
    return zeros;
  }

  // The result is a view into the text, not a copy. A Literal is therefore usable only as long as
  // the characters it was scanned from, which for narrowed UTF-16 is the duration of the `read`
  // callback.
  ByteSpan take_digits() {
    const size_t first = position_;
    position_ = skip_digits(text_, first, code_);
    return text_.subspan(first, position_ - first);
  }

 private:
  ByteSpan text_;
  Characters code_;
  size_t position_;
};

void scan_exponent(const PlainText& text, Scanner& scanner, Literal& literal) {
  if (!scanner.take('E') && !scanner.take('e')) return;
  const bool negative = scanner.take_sign();
  const ByteSpan digits = scanner.take_digits();
  // Set before the check for digits, so that "1e" has a measured_end of 2 while its end stays 1
  // and its exponent 0.
  literal.measured_end = scanner.position();
  if (digits.empty()) return;
  const auto value = static_cast<int64_t>(leading_digits(digits, text.code.zero()).value);
  literal.exponent = std::min(value, kSaturatedExponent);
  if (negative) literal.exponent = -literal.exponent;
  literal.end = literal.measured_end;
}

// A digit is its low four bits in both codes.
void append_digits(Decimal& value, ByteSpan digits) {
  // Digits that no longer fit are dropped. The point is set from the literal, not from this count,
  // so the magnitude stays right.
  const auto count = static_cast<int>(
      std::min(digits.size(), static_cast<size_t>(Decimal::kCapacity - value.count)));
  auto* const end = reinterpret_cast<uint8_t*>(value.digits()) + value.count;
  // Each step stores eight bytes, so the last one can write up to seven bytes past the new count.
  // The digit buffer needs that room, and the next append overwrites them.
  for (int done = 0; done < count; done += kLanes) {
    const uint64_t word = load_lanes(digits.data() + done, count - done);
    store_big<uint64_t>(end + done, (word & 0x0F * kEveryLane) | '0' * kEveryLane);
  }
  value.count += count;
}

// The precision and scale of a column.
struct Limits {
  bool has_precision;
  int32_t precision;
  bool has_scale;
  int32_t scale;
};

// Writes the value, rounded to the scale, and returns whether it is within the precision.
bool write_literal(const Literal& literal, const Limits& limits, Output out) {
  Decimal value;
  value.negative = literal.negative;
  append_digits(value, literal.integer);
  append_digits(value, literal.fraction);
  // "12.50e3" has the digits 1250 and the point 2 + 3 = 5, which is 0.1250 * 10^5 = 12500.
  value.point = literal.point + literal.exponent;

  bool within_precision = true;
  if (limits.has_precision || limits.has_scale) {
    // A precision without a scale means whole numbers.
    const int64_t scale = limits.has_scale ? limits.scale : 0;
    // A mantissa holds kMaxDigits pairs of decimal digits. With an odd point the first pair has
    // only one significant digit, which costs one place. Where the scale asks for as many digits
    // as that or more, the limit of NUMBER itself decides the rounding.
    const bool rounds_at_scale = value.point + scale < 2 * int64_t{kMaxDigits} - (value.point & 1);
    if (rounds_at_scale) {
      value.round_to_places(scale);
    } else {
      value.round_to_number();
    }
    // Tested after rounding, which can add a digit: at precision 3 and scale 2, 9.995 becomes
    // 10.00, whose point 2 plus scale 2 exceeds 3. Zero fits any precision.
    within_precision =
        !limits.has_precision || value.is_zero() || value.point + scale <= limits.precision;
  }
  value.write(out);
  return within_precision;
}

// Returns the bytes consumed.
[[gnu::flatten, gnu::noinline]] size_t read_any(ByteSpan text, const lxhnd* handle,
                                                const Limits& limits, Output out) {
  return with_plain_text(text, handle, [&limits, out](const PlainText& plain) {
    const Literal literal = scan_literal(plain);
    // Blanks after the number count as consumed. The value is written even if 0 is returned, for
    // want of a digit or for exceeding the precision.
    const size_t end = literal.found() ? plain.skip_blanks(literal.end) : 0;
    return write_literal(literal, limits, out) ? plain.bytes(end) : 0;
  });
}

// Most texts are nothing but a few ASCII digits, perhaps with a minus and a decimal character, and
// can be gathered in one integer. Returns false, with nothing written, for any other.
bool read_short(ByteSpan text, uint8_t decimal, Output out) {
  // At most 15 characters remain, so the value stays below 10^15, and the tenfold one below still
  // fits both 64 bits and eight pairs of digits.
  if (text.empty() || text.size() >= 2 * size_t{kLanes}) return false;
  const bool negative = text[0] == '-';
  const uint8_t* next = text.data() + (negative ? 1 : 0);
  const uint8_t* const end = text.data() + text.size();
  uint64_t value = 0;
  const auto gather_digits = [&] {
    const uint8_t* const first = next;
    for (; next != end && ascii::is_digit(*next); ++next)
      value = value * 10 + (*next - uint64_t{'0'});
    return next - first;
  };
  if (gather_digits() == 0) return false;
  ptrdiff_t places = 0;
  if (next != end && *next == decimal) {
    ++next;
    places = gather_digits();
  }
  if (next != end) return false;
  // Digit pairs must meet at the decimal point, so an odd number of places gets a zero. "1.5"
  // becomes 150, the pairs 1 and 50; the first of the eight lanes then has the exponent 7 - 1 = 6,
  // which leaves the last one for hundredths.
  const uint64_t whole_pairs = places % 2 != 0 ? value * 10 : value;
  write_mantissa(out, negative, kLanes - 1 - (places + 1) / 2,
                 {lanes_of_integer(whole_pairs), 0, 0});
  return true;
}

}  // namespace

ByteSpan narrow(ByteSpan utf16, NarrowedText& storage) {
  // One byte is stored for each unit, so a position in the result times two is a byte position in
  // the given text. An odd last byte is ignored.
  for (size_t i = 0; i + 1 < utf16.size(); i += 2) {
    const uint16_t unit = load_big<uint16_t>(&utf16[i]);
    const bool is_ascii = unit != 0 && unit < 0x80;
    // One character that is no part of a number stands for all the rest.
    if (!storage.push_back(is_ascii ? static_cast<uint8_t>(unit) : 0xFF)) return {};
    if (!is_ascii) break;
  }
  return {storage.data(), storage.size()};
}

Literal scan_literal(const PlainText& text) {
  Scanner scanner(text);
  Literal literal;
  literal.start = scanner.position();
  literal.negative = scanner.take_sign();
  size_t zeros = scanner.take_zeros();
  literal.integer = scanner.take_digits();
  literal.point = static_cast<int64_t>(literal.integer.size());
  if (scanner.take_byte(text.decimal)) {
    // Zeros after the point are skipped only while no significant digit has come: "0.0012" gives
    // the fraction "12" and the point -2, but "7.05" keeps "05".
    if (literal.integer.empty()) {
      const size_t fraction_zeros = scanner.take_zeros();
      literal.point = -static_cast<int64_t>(fraction_zeros);
      zeros += fraction_zeros;
    }
    literal.fraction = scanner.take_digits();
  }
  // The skipped zeros count as digits here, so "0" is a number, while "-" or "." leaves `end` at
  // 0.
  if (zeros == 0 && literal.integer.empty() && literal.fraction.empty()) return literal;
  literal.end = literal.measured_end = scanner.position();
  scan_exponent(text, scanner, literal);
  return literal;
}

// Uses measured_end where read_any uses `end`: "12e" measures 3 characters, though reading it
// consumes 2.
size_t measure_number(const PlainText& text) {
  const Literal literal = scan_literal(text);
  return literal.found() ? text.bytes(text.skip_blanks(literal.measured_end)) : 0;
}

}  // namespace tessel::number

using namespace tessel::number;

void lnxcpng_int(const void* text, size_t length, lnxnum* out, size_t* out_length,
                 uint8_t has_precision, int32_t precision, uint8_t has_scale, int32_t scale,
                 size_t* consumed, const lxhnd* handle, lxglo* glo) {
  // Takes the value when the caller wants only the number of bytes consumed.
  lnxnum unwanted[LNX_PREFIXED_SIZE];
  const Output output(out != nullptr ? out : unwanted, out_length);
  size_t bytes = 0;
  if (handle == nullptr || glo != nullptr) {
    const tessel::ByteSpan given = counted_text(text, length);
    // The short path knows neither limits nor other codes. UTF-16 under a handle with a built-in
    // set still falls through to read_any, since read_short stops at its zero bytes.
    const bool is_plain =
        (has_precision | has_scale) == 0 && (handle == nullptr || has_ascii_bytes(*handle));
    bytes = is_plain && read_short(given, decimal_character(handle), output)
                ? given.size()
                : read_any(given, handle, {has_precision != 0, precision, has_scale != 0, scale},
                           output);
  }
  if (consumed != nullptr) *consumed = bytes;
}

void lnxcpng(const void* text, size_t length, lnxnum* out, size_t* out_length,
             uint8_t has_precision, int32_t precision, uint8_t has_scale, int32_t scale,
             size_t* consumed, const lxhnd* handle, lxglo* glo) {
  lnxcpng_int(text, length, out, out_length, has_precision, precision, has_scale, scale, consumed,
              handle, glo);
}

void lnxcpn(const void* text, size_t length, lnxnum* out, size_t* out_length, uint8_t has_precision,
            int32_t precision, uint8_t has_scale, int32_t scale, size_t* consumed,
            const lxhnd* handle) {
  lnxcpng_int(text, length, out, out_length, has_precision, precision, has_scale, scale, consumed,
              handle, area_of(handle));
}

void lnxcpngarr(const void* const* texts, const uint16_t* lengths, uint32_t count, lnxnum** results,
                uint16_t* result_lengths, lnxnum* buffer, size_t buffer_size, uint8_t has_precision,
                int32_t precision, uint8_t has_scale, int32_t scale, size_t* const* consumed,
                const lxhnd* handle, lxglo* glo) {
  PackedResults packed(results, result_lengths, buffer, buffer_size);
  packed.skip_all(count);
  for (uint32_t i = 0; i < count && packed.room() > 0; ++i) {
    // The length is known only after conversion, so each value is built here and copied once it is
    // sure to fit.
    lnxnum value[LNX_MAX_SIZE];
    size_t length = 0;
    lnxcpng_int(texts[i], lengths[i], value, &length, has_precision, precision, has_scale, scale,
                consumed != nullptr ? consumed[i] : nullptr, handle, glo);
    // The first value that does not fit ends the run, even if later ones are shorter. Its
    // `consumed` entry has been set by then; those of later texts are left alone.
    if (length > packed.room()) break;
    packed.append(i, [&](lnxnum* out, size_t* out_length) {
      std::memcpy(out, value, length);
      *out_length = length;
    });
  }
}

size_t lnxscng(const void* text, size_t length, const lxhnd* handle, lxglo* glo) {
  // Only UTF-16 handles need the area for measuring; for them, the result without one is 0.
  if (has_al16utf16_settings(handle) && glo == nullptr) return 0;
  return with_plain_text(counted_text(text, length), handle, measure_number);
}

size_t lnxscn(const void* text, size_t length, const lxhnd* handle) {
  return lnxscng(text, length, handle, area_of(handle));
}
