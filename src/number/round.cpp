// Rounding, truncation and decimal shifts.
#include <tesselcore/number.h>

#include "number/arithmetic.h"
#include "number/constants.h"

namespace tessel::number {
namespace {

// Rounds, truncates and shifts by rewriting the base-100 digits of a value. The rounding entry
// points turn their argument, be it places after the point or significant digits, into a count of
// decimal positions, and keep_positions does the work for all of them. Floor and ceiling truncate
// first and then step by one if needed, and the scale check rounds first and then measures the
// result. Values that are not ordinary have no digits to work on and are set apart before any
// digit is read.
enum class Rounding { kTiesAway, kTiesToEven, kTowardZero };

// Keeps `kept` decimal positions of an ordinary value, counted from the tens of its first digit.
void keep_positions(View value, int64_t kept, Rounding rounding, Output out) {
  const int count = value.digit_count();
  // Nothing lies beyond the kept positions. Past this test `last` is at most `count`, and below it
  // when no digit is split, so the digit reads stay in range.
  if (kept >= 2 * int64_t{count}) return write_copy(out, value);
  // Even the largest value here is under a tenth of the rounding unit: 99 at -3 places is far
  // below 500.
  if (kept < 0) return write_zero(out);

  uint8_t digits[1 + kMaxDigits] = {};  // place 0 takes a carry
  const bool splits_digit = kept % 2 != 0;
  const auto last = static_cast<int>((kept + 1) / 2);
  for (int i = 0; i < last; ++i) digits[1 + i] = static_cast<uint8_t>(value.digit(i));

  // `dropped` is what follows the last kept position, in hundredths of that position's `unit`.
  const int unit = splits_digit ? 10 : 1;
  // 123.45 has digits 1, 23, 45. One place keeps 5 positions, so `last` is 3, `dropped` is 50 and
  // `units` is 4: ties away gives 123.5, ties to even 123.4.
  const int dropped = splits_digit ? digits[last] % 10 * 10 : value.digit(last);
  // A count is enough because a well-formed NUMBER does not end in a zero digit; anything that
  // follows is more than a tie.
  const bool more_follows = count > (splits_digit ? last : last + 1);
  const int units = digits[last] / unit;
  const bool stays_even =
      rounding == Rounding::kTiesToEven && dropped == kBase / 2 && !more_follows && units % 2 == 0;
  const bool up = rounding != Rounding::kTowardZero && dropped >= kBase / 2 && !stays_even;

  digits[last] = static_cast<uint8_t>((units + (up ? 1 : 0)) * unit);
  // 99.99 to one place turns its last digit into 100, and the carry runs through to place 0,
  // giving 100. The loop ends there, as place 0 reaches at most 1.
  for (int place = last; digits[place] == kBase; --place) {
    digits[place] = 0;
    ++digits[place - 1];
  }
  write_digits(out, value.negative(), value.exponent() + 1, digits, last + 1);
}

void keep_places(View value, int32_t places, Rounding rounding, Output out) {
  if (!value.is_ordinary()) return write_copy(out, value);
  // Two positions for each digit before the point, then `places` more. The sum is 64-bit because
  // `places` may be near either end of its range.
  keep_positions(value, 2 * (int64_t{value.exponent()} + 1) + places, rounding, out);
}

// Decimal digits before the point; negative for a small fraction.
int integer_digit_count(View value) {
  if (value.is_ordinary()) return value.decimal_exponent() + 1;
  // Zero gets a very low count and an infinity the count of the largest exponent, so the
  // comparison in lnxsca needs no special cases for rounded results.
  return value.is_zero() ? 2 * kMinExponent + 1 : 2 * (kMaxExponent + 1);
}

}  // namespace
}  // namespace tessel::number

using namespace tessel::number;

void lnxrou_int(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places,
                int ties) {
  const Rounding rounding = ties == LNX_TIES_AWAY ? Rounding::kTiesAway : Rounding::kTiesToEven;
  keep_places({num, length}, places, rounding, {out, out_length});
}

void lnxrou(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places) {
  keep_places({num, length}, places, Rounding::kTiesAway, {out, out_length});
}

void lnxrou2e(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places) {
  keep_places({num, length}, places, Rounding::kTiesToEven, {out, out_length});
}

void lnxtru(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places) {
  keep_places({num, length}, places, Rounding::kTowardZero, {out, out_length});
}

void lnxflo(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t ceiling) {
  const View value(num, length);
  const Number whole = Number::from(lnxtru, value, 0);
  // Floor of a negative or ceiling of a positive moves away from zero, which truncation does not
  // do: -2.5 truncates to -2 and needs one more step to -3.
  const bool outward = value.negative() == (ceiling == 0);
  if (!outward || compare(whole, value) == 0) return write_copy({out, out_length}, whole);
  add(whole, value.negative() ? kMinusOne : kOne, {out, out_length});
}

void lnxfpr_int(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t digits) {
  const View value(num, length);
  if (!value.is_ordinary()) return write_copy({out, out_length}, value);
  if (digits < 0) return write_zero({out, out_length});
  // A first digit below 10 has an empty tens position that is not significant: 1.25 to two digits
  // keeps 3 positions and gives 1.3.
  const int64_t kept = int64_t{digits} + (value.digit(0) < 10 ? 1 : 0);
  keep_positions(value, kept, Rounding::kTiesAway, {out, out_length});
}

void lnxfpr(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t digits) {
  lnxfpr_int(num, length, out, out_length, digits);
}

void lnxsca(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length,
            int32_t integer_digits, int32_t scale, int32_t* overflow) {
  const View value(num, length);
  // Read before `out` is written, in case it shares the operand's buffer.
  const bool was_zero = value.is_zero();
  keep_places(value, scale, Rounding::kTiesAway, {out, out_length});
  // The rounded value is measured, since rounding can add a digit: 99.5 at scale 0 becomes 100. It
  // stays in `out` even when overflow is reported.
  const View rounded = View::in_place(out, out_length);
  *overflow = !was_zero && integer_digit_count(rounded) > integer_digits ? 1 : 0;
}

void lnxshift(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length, int32_t places) {
  const View value(num, length);
  if (!value.is_ordinary()) return write_copy({out, out_length}, value);

  // Whole digits move by the exponent alone; an odd place multiplies the digits by ten.
  const int factor = places % 2 != 0 ? 10 : 1;
  const int count = value.digit_count();
  uint8_t digits[1 + kMaxDigits];
  int carry = 0;
  for (int i = count - 1; i >= 0; --i) {
    const int product = value.digit(i) * factor + carry;
    digits[1 + i] = static_cast<uint8_t>(product % kBase);
    carry = product / kBase;
  }
  digits[0] = static_cast<uint8_t>(carry);
  // The shift rounds down, which matches the factor of ten for negative odd places: 5 moved by -1
  // becomes digit 50 one exponent lower, 0.5. The added 1 accounts for the carry in place 0.
  const int64_t exponent = int64_t{value.exponent()} + 1 + (places >> 1);
  write_digits({out, out_length}, value.negative(), exponent, digits, count + 1);
}
