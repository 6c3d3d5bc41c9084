// Packed and zoned decimal fields.
#include <tesselcore/number_field.h>

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <optional>

#include "base/bytes.h"
#include "base/ebcdic.h"
#include "number/decimal.h"
#include "number/field/field_code.h"
#include "number/packed_results.h"

namespace tessel::number {
namespace {

// A kernel's way to its error record.
class Reporter {
 public:
  // Keeps both pointers without owning them. Copies are cheap and report to the same record.
  Reporter(SlosError* error, const char* location) : error_(error), location_(location) {}

  void operator()(int code, const char* text) const {
    slosFillErr(error_, code, code, text, location_);
  }

  template <typename... Values>
  void operator()(int code, const char* text, const char* further, Values... values) const {
    (*this)(code, text);
    // As large as the record's own text, so snprintf cuts a longer message to what fits. sizeof
    // doesn't evaluate its operand, so error_ isn't read here.
    char formatted[sizeof error_->other_info];
    std::snprintf(formatted, sizeof formatted, further, values...);
    slosOtherInfo(error_, formatted);
  }

  void empty_field() const { (*this)(SLNX_BAD_INPUT, kBadInput); }
  void bad_byte(unsigned byte) const {
    (*this)(SLNX_BAD_INPUT, kBadInput, "hi nibble = %u low nibble = %u\n", byte >> 4, byte & 0xF);
  }
  // For a first byte whose high nibble is 0, so that the whole byte equals its low nibble: 0x0B is
  // reported as 11.
  void bad_first_digit(unsigned digit) const {
    (*this)(SLNX_BAD_INPUT, kBadInput, "byte 1 = %u\n", digit);
  }
  void bad_last_digit(unsigned digit) const {
    (*this)(SLNX_BAD_INPUT, kBadInput, "low nibble = %u\n", digit);
  }

 private:
  static constexpr const char* kBadInput = "input conversion";

  SlosError* error_;
  const char* location_;
};

// Every other nibble is positive, including the digits 0 to 9 that end an unsigned field.
constexpr bool is_negative_nibble(int nibble) { return nibble == 0xB || nibble == kNegativeNibble; }

// ---- Writing ----

// The value in at most `most_digits` digits (0: no limit), unless it is or becomes infinite.
std::optional<Decimal> digits_to_write(View number, size_t most_digits, Reporter report) {
  // Rounding is tried only when the digits don't fit. It can carry into a higher exponent, which
  // is why the range is tested after it and not just on the input.
  Decimal value = Decimal::of(number);
  const bool rounded = most_digits != 0 && most_digits < static_cast<size_t>(value.count) &&
                       value.round_to(static_cast<int64_t>(most_digits));
  if (number.is_infinite() || value.exponent() > kMaxExponent) {
    report(SLNX_OUT_OF_RANGE, "infinity input", "%s", "Velmar Number was infinity");
    return std::nullopt;
  }
  // Rounding is reported but doesn't stop the conversion: the caller still gets a value and writes
  // it.
  if (rounded) report(SLNX_ROUNDED, "round input");
  return value;
}

// The two writers fill a whole field with the value at `scale`, zeros leading.

void write_packed(const Decimal& value, int64_t scale, MutableByteSpan field) {
  // A field of n bytes has 2n - 1 digit positions and a sign nibble. 123.45 at scale 2 in four
  // bytes starts at 3 + 2 - 7 = -2 and gives 00 12 34 5C. `scale` must not be below the value's
  // own, or a further digit would land in the sign nibble.
  int64_t index = value.point + scale - (2 * static_cast<int64_t>(field.size()) - 1);
  for (uint8_t& byte : field) {
    byte = static_cast<uint8_t>(value.digit(index) << 4 | value.digit(index + 1));
    index += 2;
  }
  // The loop left this nibble 0, as it lies one position past the last digit, so OR is enough to
  // set the sign.
  field.back() |= sign_nibble(value.negative);
}

// One digit to a byte, with the sign in the last one. -12 becomes "1K" in ASCII and F1 D2 in
// EBCDIC. The field must have at least one byte.
void write_zoned(const Decimal& value, int64_t scale, MutableByteSpan field, Characters code) {
  int64_t index = value.point + scale - static_cast<int64_t>(field.size());
  for (uint8_t& byte : field) byte = code.zero() + value.digit(index++);
  const int last = std::min(field.back() & 0xF, 9);  // an invalid NUMBER can have more
  const char* const overpunches = value.negative ? "}JKLMNOPQR" : "{ABCDEFGHI";
  field.back() = static_cast<uint8_t>(code.ebcdic() ? sign_nibble(value.negative) << 4 | last
                                                    : overpunches[last]);
}

// ---- Reading ----

void write_number(Decimal value, Output out, const char* rounded_text, Reporter report) {
  // Rounds before looking at the exponent, so that a carry out of range is noticed. `out` is
  // written in every case, also when an error is reported after it. A zero has no exponent to test
  // and returns early.
  const bool rounded = value.round_to_number();
  value.write(out);
  if (value.is_zero()) return;
  const int64_t exponent = value.exponent();
  if (exponent > kMaxExponent || exponent < kMinExponent) {
    // Out of range takes precedence over rounding, so a value that is both gives one report.
    report(SLNX_OUT_OF_RANGE, exponent > 0 ? "Exponent Overflow" : "Exponent Underflow",
           "exponent = %" PRId64, exponent + kExponentBias);
  } else if (rounded) {
    report(SLNX_ROUNDED, rounded_text);
  }
}

// An unsigned field could have these digits too. In a single byte, and as the year 2020, they are
// too usual to refuse.
bool is_blank(ByteSpan field) {
  // The field must not be empty. 20 20 20 is blank while 20 20 reads as 2020; with EBCDIC spaces,
  // 40 40 is already blank and a single 40 reads as 40.
  const uint8_t first = field.front();
  const bool is_long_enough = field.size() > (first == ' ' ? 2 : 1);
  return is_long_enough && (first == ' ' || first == ebcdic::from_ascii(' ')) &&
         std::ranges::all_of(field, [first](uint8_t byte) { return byte == first; });
}

bool check_packed(ByteSpan field, Reporter report) {
  // Comes before the nibble test, which spaces would pass: 0x20 and 0x40 are both made of valid
  // digits.
  if (is_blank(field)) {
    report.bad_byte(field.front());
    return false;
  }
  for (size_t i = 0; i < field.size(); ++i) {
    const uint8_t byte = field[i];
    // Both nibbles must be digits, except that the last byte's low nibble may be anything, since
    // it can be a sign. So 12 3C passes, and 1A 3C fails at its first byte with nibbles 1 and 10.
    if (byte >> 4 <= 9 && ((byte & 0xF) <= 9 || i + 1 == field.size())) continue;
    if (i == 0 && byte >> 4 == 0) {
      report.bad_first_digit(byte);
    } else {
      report.bad_byte(byte);
    }
    return false;
  }
  return true;
}

// `digit` can exceed 9 when it comes from an EBCDIC byte: 0xFB gives 11. slnxz2n refuses that only
// when it is asked to check.
struct SignedDigit {
  int digit;
  bool negative;
};

// The last byte of a zoned field that has no separate sign. ASCII has several conventions.
std::optional<SignedDigit> read_overpunch(uint8_t byte, Characters code) {
  if (code.ebcdic()) {
    // Zones 0xA to 0xF are accepted, with 0xB and 0xD negative. A plain digit such as 0xF5 is
    // therefore +5.
    if (byte >> 4 < 0xA) return std::nullopt;
    return SignedDigit{byte & 0xF, is_negative_nibble(byte >> 4)};
  }
  if (byte >= '0' && byte <= '9') return SignedDigit{byte - '0', false};
  // The letters count from the character before them: 'A' - '@' is 1 and 'J' - 'I' is 1. '@'
  // itself is a positive zero, but 'I' is +9, so a negative zero needs one of the signs below.
  if (byte >= '@' && byte <= 'I') return SignedDigit{byte - '@', false};
  if (byte >= 'J' && byte <= 'R') return SignedDigit{byte - 'I', true};
  // A digit with bit 0x40 set, the same form that display.cpp writes for a negative signed digit.
  if (byte >= 'p' && byte <= 'y') return SignedDigit{byte - 'p', true};
  if (byte == '?' || byte == '[' || byte == '{') return SignedDigit{0, false};
  if (byte == ':' || byte == ']' || byte == '}' || byte == '!') return SignedDigit{0, true};
  return std::nullopt;
}

// For the last byte after a separate sign, where the zone adds nothing to the value. The low
// nibble isn't tested here: '?' passes with 15 and fails later as a digit.
bool has_digit_or_sign_zone(uint8_t byte, Characters code) {
  const int zone = byte >> 4;
  return code.ebcdic() ? zone >= 0xA : (zone >= 3 && zone <= 5) || zone == 7;
}

// ---- The NUMBER-facing forms ----

template <typename Kernel>
int run_kernel(Kernel kernel) {
  SlosError error;
  // The kernels touch the record only to report, so without this a success would be judged by an
  // uninitialized code.
  error.code = 0;
  kernel(&error);
  switch (error.code) {
    case 0: return LNX_OK;
    case SLNX_BAD_INPUT: return LNX_BAD_FIELD;
    case SLNX_OUT_OF_RANGE: return LNX_OUT_OF_RANGE;
    // A status other than LNX_OK, although the kernel has written its rounded result.
    case SLNX_ROUNDED: return LNX_ROUNDED;
    default: return LNX_FAILED;
  }
}

// The first appends zeros until a negative scale is 0: 1200, held as 12 at scale -2, becomes four
// digits. The second keeps the scale and adds leading zeros until there are as many digits as the
// scale says: 0.0012 becomes 0012.
enum class Widen { kToScaleZero, kToScaleDigits };

// Converts, and then writes the field again with more zeros. `code` is that of a zoned field.
template <typename Convert>
int convert_and_widen(View number, int32_t* scale, uint8_t* field, size_t* field_length,
                      Widen widen, std::optional<Characters> code, Convert convert) {
  // `convert` replaces *field_length with the length it used, so the room available must be saved
  // first.
  const size_t capacity = *field_length;
  const Decimal value = Decimal::of(number);  // before the field, which may overlap it, is written
  // A rounded result also returns here, without added zeros. That is what allows the exact `value`
  // to be written below: it is known to have fitted.
  if (const int result = convert(); result != LNX_OK) return result;

  size_t length = *field_length;
  const int32_t new_scale = widen == Widen::kToScaleZero ? std::max(*scale, 0) : *scale;
  const auto added_zeros = static_cast<size_t>(new_scale - *scale);
  // Two zeros fill a packed byte, and an odd one takes a whole byte: 01 2C with two more zeros
  // becomes 01 20 0C.
  length += code ? added_zeros : (added_zeros + 1) / 2;
  if (widen == Widen::kToScaleDigits && new_scale > 0) {
    // A packed field of n / 2 + 1 bytes holds at least n digits beside the sign: scale 4 needs 3
    // bytes, which have 5 positions.
    length = std::max<size_t>(length, static_cast<size_t>(code ? new_scale : new_scale / 2 + 1));
  }
  if (length == *field_length) return LNX_OK;
  // The shorter field from `convert` stays in place, and *field_length and *scale still describe
  // it.
  if (length > capacity) return LNX_OUT_OF_RANGE;
  if (code) {
    write_zoned(value, new_scale, {field, length}, *code);
  } else {
    write_packed(value, new_scale, {field, length});
  }
  *field_length = length;
  *scale = new_scale;
  return LNX_OK;
}

}  // namespace
}  // namespace tessel::number

using namespace tessel;
using namespace tessel::number;

void slnxn2p(const lnxnum* num, size_t length, uint8_t* field, size_t* field_length, int32_t* scale,
             SlosError* error) {
  const size_t capacity = std::min<size_t>(*field_length, LNX_MAX_SIZE);
  // One nibble goes to the sign, so 3 bytes hold 5 digits. A *field_length of 0 sets no limit, and
  // the field must then have room for every digit.
  const size_t most_digits = capacity != 0 ? 2 * capacity - 1 : 0;
  const auto value = digits_to_write({num, length}, most_digits, {error, "slnxn2p"});
  // The field, its length and the scale are left untouched.
  if (!value) return;
  *field_length = static_cast<size_t>(value->count) / 2 + 1;
  *scale = static_cast<int32_t>(value->scale());
  // count / 2 + 1 bytes never exceed a capacity that isn't 0: the most digits, 2n - 1, need
  // exactly n bytes.
  write_packed(*value, *scale, {field, *field_length});
}

void slnxn2z(lxglo* glo, const lxhnd* handle, const lnxnum* num, size_t length, uint8_t* field,
             size_t* field_length, int32_t* scale, SlosError* error) {
  // The sign shares the last digit's byte, so each byte holds a digit and the field's length is
  // the limit.
  const auto value = digits_to_write({num, length}, *field_length, {error, "slnxn2z"});
  if (!value) return;
  *field_length = static_cast<size_t>(std::max(value->count, 1));
  *scale = static_cast<int32_t>(value->scale());
  // A value without digits still takes one byte, which carries its zero and its sign.
  write_zoned(*value, *scale, {field, *field_length}, field_code(handle, glo));
}

void slnxp2n(const uint8_t* field, size_t field_length, lnxnum* out, size_t* out_length,
             int32_t scale, int32_t check, SlosError* error) {
  const Reporter report(error, "slnxp2n");
  // Must come before the last byte is read, as field_length - 1 would wrap around.
  if (field_length == 0) return report.empty_field();
  // With `check` 0, nibbles above 9 go through as digits. When the check fails, `out` isn't
  // written.
  if (check != 0 && !check_packed({field, field_length}, report)) return;
  const int last = field[field_length - 1] & 0xF;
  // A last nibble up to 9 is one more digit of an unsigned field: 12 3C has three digits, 12 34
  // has four.
  const size_t digits = 2 * field_length - (last > 9 ? 1 : 0);
  const auto nibble = [&](size_t i) { return i % 2 == 0 ? field[i / 2] >> 4 : field[i / 2] & 0xF; };
  write_number(Decimal::of_digits(digits, scale, is_negative_nibble(last), nibble),
               {out, out_length}, "Output rounding", report);
}

void slnxz2n(lxglo* glo, const lxhnd* handle, const uint8_t* field, size_t field_length,
             lnxnum* out, size_t* out_length, int32_t scale, int32_t check, SlosError* error) {
  const Reporter report(error, "slnxz2n");
  const Characters code = field_code(handle, glo);
  // Only a leading sign is looked for. The length is tested first, so an empty field is never read
  // and the subspan below stays within it.
  const bool separate_sign = field_length != 0 && (field[0] == code('+') || field[0] == code('-'));
  const ByteSpan digits = ByteSpan(field, field_length).subspan(separate_sign ? 1 : 0);
  // A field with nothing but a sign ends here too.
  if (digits.empty()) return report.empty_field();

  std::optional<SignedDigit> last;
  if (!separate_sign) {
    // Without a separate sign the last byte has to give both digit and sign, so one that can't be
    // read is refused even with `check` 0.
    last = read_overpunch(digits.back(), code);
  } else if (check == 0 || has_digit_or_sign_zone(digits.back(), code)) {
    // The separate sign decides alone; a sign in the last byte's zone is ignored.
    last = SignedDigit{digits.back() & 0xF, field[0] == code('-')};
  }
  if (!last) return report.bad_byte(digits.back());
  if (check != 0) {
    // The last byte is left out because it may carry a sign. Its digit is tested on its own below.
    for (const uint8_t byte : digits.first(digits.size() - 1)) {
      if (!code.is_digit(byte)) return report.bad_byte(byte);
    }
    if (last->digit > 9) return report.bad_last_digit(static_cast<unsigned>(last->digit));
  }
  const auto digit = [&](size_t i) {
    // The last digit can't be masked like the others: in ASCII 'K' is 0x4B, with low nibble 11,
    // but stands for -2.
    return i + 1 < digits.size() ? digits[i] & 0xF : last->digit;
  };
  write_number(Decimal::of_digits(digits.size(), scale, last->negative, digit), {out, out_length},
               "Mantissa Rounded", report);
}

// Each request has its own record, so one that fails doesn't stop those after it. A success leaves
// the record alone: the caller must clear its code beforehand to tell the two apart.
void slnxzpd(uint32_t count, slnxreq* const* requests) {
  for (slnxreq* const request : std::span(requests, count)) {
    // These names are bound by position and refer to the request's own members, so they must
    // follow the order in which slnxreq declares them.
    auto& [source, length, out, out_length, scale, handle, glo, operation, check, error] = *request;
    // Conversions to NUMBER read *scale. Those to a field get the pointer and set it.
    switch (operation) {
      case SLNX_PACKED_TO_NUMBER:
        slnxp2n(source, length, out, out_length, *scale, check, &error);
        break;
      case SLNX_NUMBER_TO_PACKED: slnxn2p(source, length, out, out_length, scale, &error); break;
      case SLNX_ZONED_TO_NUMBER:
        slnxz2n(glo, handle, source, length, out, out_length, *scale, check, &error);
        break;
      case SLNX_NUMBER_TO_ZONED:
        slnxn2z(glo, handle, source, length, out, out_length, scale, &error);
        break;
      default:
        const Reporter report(&error, "SLNXZPD");
        report(SLNX_BAD_REQUEST, "Request Parse", "Bad request is: %d", operation);
    }
  }
}

int lnxn2pd(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field,
            size_t* field_length) {
  // *field_length is the room on entry and the length used on return, also when the status is
  // LNX_ROUNDED.
  return run_kernel(
      [&](SlosError* error) { slnxn2p(num, length, field, field_length, scale, error); });
}

int lnxn2zd(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field, size_t* field_length,
            const lxhnd* handle, lxglo* glo) {
  return run_kernel([&](SlosError* error) {
    slnxn2z(glo, handle, num, length, field, field_length, scale, error);
  });
}

int lnxpd2n(const uint8_t* field, size_t field_length, int32_t scale, lnxnum* out,
            size_t* out_length) {
  // Always checks the field, unlike a direct call of slnxp2n, which leaves that to its caller.
  return run_kernel(
      [&](SlosError* error) { slnxp2n(field, field_length, out, out_length, scale, 1, error); });
}

int lnxzd2n(const uint8_t* field, size_t field_length, int32_t scale, lnxnum* out,
            size_t* out_length, const lxhnd* handle, lxglo* glo) {
  return run_kernel([&](SlosError* error) {
    slnxz2n(glo, handle, field, field_length, out, out_length, scale, 1, error);
  });
}

int lnxn2pps(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field,
             size_t* field_length) {
  // The conversion is handed over as a function because it must run after convert_and_widen has
  // saved the number and the capacity.
  return convert_and_widen({num, length}, scale, field, field_length, Widen::kToScaleZero,
                           std::nullopt,
                           [&] { return lnxn2pd(num, length, scale, field, field_length); });
}

int lnxn2pgp(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field,
             size_t* field_length) {
  return convert_and_widen({num, length}, scale, field, field_length, Widen::kToScaleDigits,
                           std::nullopt,
                           [&] { return lnxn2pd(num, length, scale, field, field_length); });
}

int lnxn2zps(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field, size_t* field_length,
             const lxhnd* handle, lxglo* glo) {
  const auto convert = [&] {
    return lnxn2zd(num, length, scale, field, field_length, handle, glo);
  };
  const Characters code = field_code(handle, glo);
  // field_code takes every handle that isn't ASCII as EBCDIC. If lxhebc denies that too, the plain
  // conversion is returned and no zeros are added. ebcdic() is true only for a handle that isn't
  // null, so handle->glo can be read.
  const bool has_no_zero = code.ebcdic() && lxhebc(handle, glo != nullptr ? glo : handle->glo) == 0;
  if (has_no_zero) return convert();
  return convert_and_widen({num, length}, scale, field, field_length, Widen::kToScaleZero, code,
                           convert);
}

int lnxn2zgp(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field, size_t* field_length,
             const lxhnd* handle, lxglo* glo) {
  return convert_and_widen(
      {num, length}, scale, field, field_length, Widen::kToScaleDigits, field_code(handle, glo),
      [&] { return lnxn2zd(num, length, scale, field, field_length, handle, glo); });
}

int lnxpd2narr(const uint8_t* const* fields, const uint16_t* field_lengths, uint32_t count,
               const uint8_t* nulls, const int32_t* scales, lnxnum** results,
               uint16_t* result_lengths, lnxnum* buffer, size_t buffer_size, int8_t* statuses,
               uint32_t flags, uint32_t* errors) {
  // `nulls` is the one pointer that isn't tested. On this return *errors stays unset.
  if (any_null(fields, field_lengths, scales, results, result_lengths, buffer, statuses, errors)) {
    return LNX_FAILED;
  }
  PackedResults packed(results, result_lengths, buffer, buffer_size);
  // Tested before any field is read, so a buffer that is too small leaves the statuses and *errors
  // as they were.
  if (!packed.can_hold(count, NullBitmap(nulls))) return LNX_BUFFER_TOO_SMALL;
  const auto read = [&](uint32_t i, lnxnum* out, size_t* out_length) {
    // The only place where a status is set. Anything but LNX_OK counts as a failure, so a rounded
    // number does too, although it was written.
    statuses[i] =
        static_cast<int8_t>(lnxpd2n(fields[i], field_lengths[i], scales[i], out, out_length));
    return statuses[i] == LNX_OK;
  };
  // `flags` decides what follows a failed element, and that in turn what *errors holds: an index
  // or a number of failures.
  const ArrayOutcome outcome = packed.fill(count, NullBitmap(nulls), on_failure(flags), read);
  *errors = outcome.index_or_failures();
  return outcome.failures != 0 ? LNX_FAILED : LNX_OK;
}
