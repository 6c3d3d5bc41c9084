// Division: long division in binary, seven base-100 digits (one "limb") at a step, so three steps
// give the 21 digits that the writer needs to round. Each limb is estimated in double precision
// and then made exact against the remainder.
#include <tesselcore/number_kernels.h>

#include "base/integers.h"
#include "number/arithmetic.h"
#include "number/constants.h"

namespace tessel::number {
namespace {

constexpr uint64_t kLimbBase = 100'000'000'000'000;  // 100^7

// An integer modulo 2^192. Twenty digits need 133 bits.
struct Wide {
  Uint128 upper;  // bits 64 to 191
  uint64_t lower;

  Wide operator*(uint64_t factor) const {
    const Uint128 product = Uint128{lower} * factor;
    return {upper * factor + (product >> 64), static_cast<uint64_t>(product)};
  }
  Wide operator-(const Wide& other) const {
    return {upper - other.upper - (lower < other.lower ? 1 : 0), lower - other.lower};
  }
  bool operator<(const Wide& other) const {
    return upper != other.upper ? upper < other.upper : lower < other.lower;
  }
  bool is_zero() const { return upper == 0 && lower == 0; }

  // The top of a value below 2^133. A mantissa keeps 56 bits or more.
  double leading_bits() const { return static_cast<double>(static_cast<int64_t>(upper >> 6)); }
};

// The digits padded to twenty, as an integer from 100^19 up to 100^20.
Wide integer_of(const Mantissa& digits) {
  const Uint128 sixteen = Uint128{integer_of_lanes(digits.high)} * 10'000'000'000'000'000 +
                          integer_of_lanes(digits.middle);
  const Uint128 lower =
      Uint128{static_cast<uint64_t>(sixteen)} * 100'000'000 + integer_of_lanes(digits.low >> 32);
  return {(sixteen >> 64) * 100'000'000 + (lower >> 64), static_cast<uint64_t>(lower)};
}

class LongDivision {
 public:
  LongDivision(Wide dividend, Wide divisor)
      : remainder_(dividend), divisor_(divisor), reciprocal_(kUnderOne / divisor.leading_bits()) {}

  // The integer part of remainder * scale / divisor, which must be below kLimbBase, as lanes.
  uint64_t next_limb(uint64_t scale) {
    if (remainder_.is_zero()) return 0;
    const double estimate = remainder_.leading_bits() * (reciprocal_ * static_cast<double>(scale));
    auto limb = static_cast<uint64_t>(static_cast<int64_t>(estimate));
    remainder_ = remainder_ * scale - divisor_ * limb;
    if (!(remainder_ < divisor_)) {
      remainder_ = remainder_ - divisor_;
      ++limb;
    }
    return lanes_of_integer(limb);
  }

 private:
  // Five roundings and the divisor's cut bits put an estimate off by less than 5.1 * 2^-52 of
  // itself, in any rounding mode. This margin keeps it from ever being too high, and as a limb is
  // below 2^47 it is then too low by less than 0.5: one correction is enough.
  static constexpr double kUnderOne = 1 - 6 * 0x1p-52;

  Wide remainder_;
  Wide divisor_;
  double reciprocal_;
};

}  // namespace

[[gnu::flatten]] void divide(View a, View b, Output out) {
  const bool negative = a.negative() != b.negative();
  if (!a.is_ordinary() || !b.is_ordinary()) {
    const bool infinite = b.is_zero() || a.is_infinite();
    return infinite ? write_infinity(out, negative) : write_zero(out);
  }

  const Wide dividend = integer_of(Mantissa::of(a));
  const Wide divisor = integer_of(Mantissa::of(b));
  const bool below_one = dividend < divisor;
  LongDivision division(dividend, divisor);
  const uint64_t first = division.next_limb(below_one ? kLimbBase : kLimbBase / kBase);
  const uint64_t second = division.next_limb(kLimbBase);
  const uint64_t third = division.next_limb(kLimbBase);
  write_mantissa(out, negative, a.exponent() - b.exponent() - (below_one ? 1 : 0),
                 {first << 8 | second >> 48, second << 16 | third >> 40, third << 24});
}

}  // namespace tessel::number

using namespace tessel::number;

void lnxdiv(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  divide({a, a_length}, {b, b_length}, {out, out_length});
}

void lnxdivgen(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
               size_t* out_length) {
  divide({a, a_length}, {b, b_length}, {out, out_length});
}

void lnxmod(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  const View dividend(a, a_length);
  const View divisor(b, b_length);
  const Number quotient = Number::from(lnxtru, dividend / divisor, 0);
  write_copy({out, out_length}, dividend - divisor * quotient);
}

int lnxrem(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
           size_t* out_length) {
  const View dividend(a, a_length);
  const View divisor(b, b_length);
  const Number quotient = dividend / divisor;
  if (quotient.view().is_infinite()) return LNX_FAILED;
  const Number multiple = Number::from(lnxrou2e, quotient, 0) * divisor;
  if (multiple.view().is_infinite()) return LNX_FAILED;
  const Number remainder = dividend - multiple;
  write_copy({out, out_length}, remainder);
  return remainder.view().is_infinite() ? LNX_FAILED : LNX_OK;
}

void lnxqIDiv(const lnxnum* num, size_t length, int32_t divisor, lnxnum* out, size_t* out_length) {
  divide({num, length}, Number(divisor), {out, out_length});
}

void lnxqIMod(const lnxnum* num, size_t length, int32_t divisor, lnxnum* out, size_t* out_length) {
  write_copy({out, out_length}, View(num, length) % Number(divisor));
}
