/*
 * Turns doubles into decimal digits and rounds digit strings that callers hold. Digits converts
 * through std::to_chars, and slfpdtoa copies its result into a caller's buffer. slfprp and slfpsca
 * round such a string in place, to a count of digits or of decimal places, both through
 * round_string. For a finite value the point is counted from the first digit, so 123.4 is "1234"
 * with point 3.
 */
#include "binary_float/digits.h"

#include <tesselcore/binary_float_text.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/bytes.h"
#include "binary_float/traits.h"

namespace tessel::binary_float {
namespace {

// Rounds a caller's digit string, in which zero is the digit "0".
void round_string(char* digits, size_t& count, int& point, int64_t kept) {
  const bool zero = count == 1 && digits[0] == '0';
  if (kept >= 0 && (zero || static_cast<size_t>(kept) >= count)) return;
  int64_t new_point = point;
  count = number::round_digits(digits, kept, new_point);
  point = static_cast<int>(new_point);
  if (count != 0) return;
  digits[0] = '0';
  count = 1;
  // Zero needs a digit here, unlike in Digits, so an empty result becomes "0". After a negative
  // count its point is 1, as slfpdtoa also gives for zero.
  point = kept < 0 ? 1 : point + 1;
}

}  // namespace

Digits::Digits(double x, int significant) : negative_(is_negative(x)) {
  if (is_zero(x)) return;
  // std::to_chars counts the digits after the period, one fewer than the significant ones. The
  // upper limit keeps the text within buffer_.
  const int places = std::clamp(significant, 1, kMostDigits) - 1;
  const auto write = [&](auto magnitude) {
    return std::to_chars(buffer_, std::end(buffer_), magnitude, std::chars_format::scientific,
                         places)
        .ptr;
  };
  // As a long double the value is not subnormal, so std::to_chars cannot take it for zero.
  const char* const end =
      is_subnormal(x) ? write(static_cast<long double>(std::abs(x))) : write(std::abs(x));
  // "d.ddde+dd", or "de+dd". The first digit moves onto the period, to join the others.
  const char* const exponent = buffer_ + (places > 0 ? places + 2 : 1) + 1;
  // std::from_chars accepts no plus sign, so it starts after the sign. One digit stands before the
  // period but none in 0.d1d2, hence the added 1: 1.5e+02 is 0.15 * 10^3.
  std::from_chars(exponent + 1, end, point);
  point = (*exponent == '-' ? -point : point) + 1;
  buffer_[1] = buffer_[0];
  // Dropping zeros needs no lower bound, since the first digit of a nonzero value is not zero.
  count = static_cast<size_t>(places) + 1;
  while (text()[count - 1] == '0') --count;
}

number::Decimal Digits::decimal() const {
  // The second argument is the number of digits after the decimal point: 4 - 3 = 1 for 123.4, and
  // 2 - 4 = -2 for 1200.
  return number::Decimal::of_digits(count, static_cast<int64_t>(count) - point, negative_,
                                    [&](size_t i) { return buffer_[1 + i] - '0'; });
}

}  // namespace tessel::binary_float

using namespace tessel;
using namespace tessel::binary_float;

int slfpdtoa(lfpctx*, int count, int* point, int* negative, char* digits, char** end, double x) {
  const std::span<char> out(digits, static_cast<size_t>(std::max(count, 0)) + 1);
  const auto write = [&](std::string_view text, int64_t position, int kind) {
    const size_t length = copy_terminated(out, text);
    if (end != nullptr) *end = digits + length;
    if (kind == LFP_KIND_ORDINARY) {
      // Pads to the requested count: 1.5 with a count of 5 gives "15000", while *end stays just
      // after the "15".
      std::fill(digits + length, &out.back(), '0');
      out.back() = '\0';
    }
    *point = static_cast<int>(position);
    *negative = std::signbit(x) ? 1 : 0;
    return kind;
  };
  if (std::isinf(x)) return write("Infinity", LFP_NO_POINT, LFP_KIND_INFINITY);
  if (std::isnan(x)) return write("NaN", LFP_NO_POINT, LFP_KIND_NAN);
  if (is_zero(x)) return write("0", 1, LFP_KIND_ZERO);
  Digits value(x, count);
  return write({value.text(), value.count}, value.point, LFP_KIND_ORDINARY);
}

void slfprp(lfpctx*, char* digits, size_t* count, int* point, int32_t kept) {
  round_string(digits, *count, *point, kept);
}

void slfpsca(lfpctx*, char* digits, size_t* count, int* point, int integer_digits, int places,
             int* overflow) {
  // Places become a count of digits by adding those before the point: 12.345 has point 2, so two
  // places keep 4 digits.
  round_string(digits, *count, *point, int64_t{places} + *point);
  const bool zero = *count == 1 && digits[0] == '0';
  *overflow = !zero && *point > integer_digits ? 1 : 0;
}
