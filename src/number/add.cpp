// Generic addition and subtraction: schoolbook, one base-100 digit at a time, exact until the
// writer rounds. This is the plain form that the SSE kernels are held against.
#include <tesselcore/number_kernels.h>

#include <algorithm>
#include <utility>

#include "number/arithmetic.h"
#include "number/constants.h"

namespace tessel::number {
namespace {

// When the shared digits agree the longer operand is the larger, which relies on no operand ending
// in a zero digit. Equal magnitudes give false.
bool magnitude_below(View a, View b) {
  if (a.exponent() != b.exponent()) return a.exponent() < b.exponent();
  const int common = std::min(a.digit_count(), b.digit_count());
  for (int i = 0; i < common; ++i) {
    if (a.digit(i) != b.digit(i)) return a.digit(i) < b.digit(i);
  }
  return a.digit_count() < b.digit_count();
}

void combine(View a, View b, bool subtracting, Output out) {
  if (!digits_interact(a, b)) return write_dominant_operand(a, b, subtracting, out);

  // Subtracting turns the sign of b, so one loop serves both operations: equal signs add the
  // magnitudes, unequal ones subtract the smaller from the larger.
  const bool b_negative = b.negative() != subtracting;
  const int direction = a.negative() == b_negative ? 1 : -1;
  bool negative = a.negative();
  // With the larger magnitude in `a`, nothing is borrowed out of place 0, and b_start is at least
  // 1.
  if (magnitude_below(a, b)) {
    std::swap(a, b);
    negative = b_negative;
  }

  // Place 0 takes the carry; the larger operand starts at place 1.
  uint8_t digits[1 + kMaxAlignment + kMaxDigits] = {};
  const int a_count = a.digit_count();
  const int b_count = b.digit_count();
  const int b_start = 1 + a.exponent() - b.exponent();
  for (int i = 0; i < a_count; ++i) digits[1 + i] = static_cast<uint8_t>(a.digit(i));

  int carry = 0;
  // Digits of a beyond the last of b are final already. For 99.5 + 0.5, place 2 gives 50 + 50 =
  // 100, so 0 and carry 1; place 1 gives 99 + 1, again 0 and carry 1; place 0 becomes 1, which is
  // 100 at exponent 1.
  for (int place = b_start + b_count - 1; place >= 0; --place) {
    if (place < b_start && carry == 0) break;
    const int b_digit = place >= b_start ? b.digit(place - b_start) : 0;
    const int total = digits[place] + direction * b_digit + carry;
    // The total lies between -100 and 199, so the carry is -1, 0 or 1.
    carry = static_cast<int>(total >= kBase) - static_cast<int>(total < 0);
    digits[place] = static_cast<uint8_t>(total - carry * kBase);
  }
  write_digits(out, negative, a.exponent() + 1, digits, std::max(1 + a_count, b_start + b_count));
}

// Counters run from 1 up to 10^38.
bool is_counter(View value) {
  // Only sign and exponent are tested, so 1.5 passes too. Exponent 18 ends just below 100^19 =
  // 10^38.
  return value.is_ordinary() && !value.negative() && value.exponent() >= 0 &&
         value.exponent() <= 18;
}

}  // namespace

void write_dominant_operand(View a, View b, bool subtracting, Output out) {
  if (subtracting && a.is_positive_infinity() && b.is_positive_infinity()) return write_zero(out);
  // An infinite a wins whatever b is. Where b wins a subtraction its sign turns: 0 - 5 gives -5.
  const bool b_dominates =
      !a.is_infinite() && (b.is_infinite() || a.is_zero() || b.exponent() > a.exponent());
  if (b_dominates) return write_with_sign(out, b, b.negative() != subtracting);
  write_copy(out, a);
}

void add(View a, View b, Output out) { combine(a, b, false, out); }

void subtract(View a, View b, Output out) { combine(a, b, true, out); }

}  // namespace tessel::number

using namespace tessel::number;

void lnxaddgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length) {
  add({a, a_length}, {b, b_length}, {out, out_length});
}

void lnxsubgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length) {
  subtract({a, a_length}, {b, b_length}, {out, out_length});
}

void lnxsumgen(lnxnum* sum, size_t* sum_length, const lnxnum* num, size_t length) {
  add(View::in_place(sum, sum_length), {num, length}, {sum, sum_length});
}

int lnxvsumgen(lnxnum* sum, size_t* sum_length, size_t capacity, const lnxnum* num, size_t length,
               lnxnum* spill, size_t* spill_length) {
  const View before = View::in_place(sum, sum_length);
  Number total;
  add(before, {num, length}, total.output());
  // A sum already longer than the capacity still fits if it does not grow.
  const size_t room = std::max(capacity, before.size());
  return store_bounded(total, {sum, sum_length}, room, {spill, spill_length}) ? 1 : 0;
}

void lnxinc(lnxnum* num, size_t* length) {
  const View value = View::in_place(num, length);
  // A value outside the range restarts at 1, as 10^38 does.
  add(is_counter(value) ? value : kZero, kOne, {num, length});
}

void lnxdec(lnxnum* num, size_t* length) {
  const View value = View::in_place(num, length);
  // Outside the range this is 1 - 1, so a negative value becomes 0.
  subtract(is_counter(value) ? value : kOne, kOne, {num, length});
}
