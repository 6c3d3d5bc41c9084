// Generic multiplication: schoolbook over limbs of two digits (base 10,000), at most 10 by 10.
#include <tesselcore/number_kernels.h>

#include "number/arithmetic.h"

namespace tessel::number {
namespace {

constexpr int kMaxLimbs = kMaxDigits / 2;
constexpr uint32_t kLimbBase = kBase * kBase;

// Returns the count of limbs; an odd last digit is paired with a zero.
int load_limbs(View value, uint32_t (&limbs)[kMaxLimbs]) {
  const int count = (value.digit_count() + 1) / 2;
  for (int i = 0; i < count; ++i) {
    limbs[i] = static_cast<uint32_t>(value.digit(2 * i) * kBase + value.digit_or_zero(2 * i + 1));
  }
  return count;
}

}  // namespace

void write_special_product(View a, View b, Output out) {
  if (a.is_zero() || b.is_zero()) return write_zero(out);
  write_infinity(out, a.negative() != b.negative());
}

void multiply(View a, View b, Output out) {
  if (!a.is_ordinary() || !b.is_ordinary()) return write_special_product(a, b, out);

  uint32_t a_limbs[kMaxLimbs];
  uint32_t b_limbs[kMaxLimbs];
  const int a_count = load_limbs(a, a_limbs);
  const int b_count = load_limbs(b, b_limbs);

  // A column sums at most ten products of 9999 * 9999 and a carry, which fits 32 bits.
  uint8_t digits[4 * kMaxLimbs];
  uint32_t carry = 0;
  for (int limb = a_count + b_count - 1; limb >= 0; --limb) {
    uint32_t column = carry;
    const int last = std::min(limb, a_count);
    for (int i = std::max(limb - b_count, 0); i < last; ++i) {
      column += a_limbs[i] * b_limbs[limb - 1 - i];
    }
    carry = column / kLimbBase;
    const auto place = 2 * static_cast<size_t>(limb);
    digits[place] = static_cast<uint8_t>(column % kLimbBase / kBase);
    digits[place + 1] = static_cast<uint8_t>(column % kBase);
  }
  write_digits(out, a.negative() != b.negative(), a.exponent() + b.exponent() + 1, digits,
               2 * (a_count + b_count));
}

}  // namespace tessel::number

void lnxmulgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length) {
  tessel::number::multiply({a, a_length}, {b, b_length}, {out, out_length});
}
