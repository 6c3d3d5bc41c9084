// The C interface to wide arithmetic.
#include "wide_int/division.h"
#include "wide_int/records.h"

using namespace tessel;
using namespace tessel::wide_int;

namespace {

// Gives C callers signed and unsigned arithmetic on records of two and three 64-bit words. An
// operation copies its operands out of their records with value_of, computes on the WideInt values
// and stores the outcome through put, which hands the result pointer back. Since the operands are
// read before a result is stored, the result may be the same record as an operand. The signed and
// unsigned functions read the same words and differ in how they compare, divide or shift them.
// Pointers are dereferenced without a check, so they must not be null.
constexpr ub4 kShiftMask = 0xFF;

// Only a sign of exactly 1 keeps the magnitude; -1, and also 0, negate it.
template <size_t N>
WideInt<N> with_sign(sb1 sign, const WideInt<N>& magnitude) {
  return sign == 1 ? magnitude : -magnitude;
}

// Both values are already computed here, so the two stores cannot disturb the operands. If both
// pointers name one record, the remainder is what stays in it.
template <typename Record, size_t N>
void put_both(Record* quotient, Record* remainder, const Division<N>& result) {
  put(quotient, result.quotient);
  put(remainder, result.remainder);
}

}  // namespace

// constinit has these values computed at compile time, so code that runs during static
// initialization can already read them.
constinit const Sls16 Sls16ConstZero = record_of(Int128(0));
constinit const Sls16 Sls16ConstOne = record_of(Int128(1));
constinit const Sls16 Sls16ConstMinusOne = record_of(Int128(-1));
constinit const Sls16 Sls16ConstMax = record_of(Int128::max());
constinit const Sls16 Sls16ConstMin = record_of(Int128::min());
// This is -(2^127 - 1), one above the minimum, and so the lowest value whose negation still fits.
constinit const Sls16 Sls16ConstPMin = record_of(-Int128::max());

const Sls16* Sls16GetConstZero() { return &Sls16ConstZero; }
const Sls16* Sls16GetConstOne() { return &Sls16ConstOne; }
const Sls16* Sls16GetConstMinusOne() { return &Sls16ConstMinusOne; }
const Sls16* Sls16GetConstMax() { return &Sls16ConstMax; }
const Sls16* Sls16GetConstMin() { return &Sls16ConstMin; }
const Sls16* Sls16GetConstPMin() { return &Sls16ConstPMin; }

constinit const Sls24 Sls24ConstZero = record_of(Int192(0));
constinit const Sls24 Sls24ConstOne = record_of(Int192(1));
constinit const Sls24 Sls24ConstMinusOne = record_of(Int192(-1));
constinit const Sls24 Sls24ConstMax = record_of(Int192::max());
constinit const Sls24 Sls24ConstMin = record_of(Int192::min());
// As with 128 bits, this is one above the minimum, here -(2^191 - 1).
constinit const Sls24 Sls24ConstPMin = record_of(-Int192::max());

const Sls24* Sls24GetConstZero() { return &Sls24ConstZero; }
const Sls24* Sls24GetConstOne() { return &Sls24ConstOne; }
const Sls24* Sls24GetConstMinusOne() { return &Sls24ConstMinusOne; }
const Sls24* Sls24GetConstMax() { return &Sls24ConstMax; }
const Sls24* Sls24GetConstMin() { return &Sls24ConstMin; }
const Sls24* Sls24GetConstPMin() { return &Sls24ConstPMin; }

// The words come most significant first but are stored least significant first, hence the swapped
// order. High 1 and low 0 give 2^64, or -2^64 with sign -1. A magnitude of 2^127 or more wraps
// into the sign bit.
Sls16* Sls16pMake(Sls16* result, sb1 sign, ub8 high, ub8 low) {
  const Sls16 magnitude = {{low, high}};
  return put(result, with_sign(sign, value_of(&magnitude)));
}
Sls24* Sls24pMake(Sls24* result, sb1 sign, ub8 top, ub8 middle, ub8 low) {
  const Sls24 magnitude = {{low, middle, top}};
  return put(result, with_sign(sign, value_of(&magnitude)));
}

// The signed source is extended by its sign and the unsigned one by zeros: an sb8 of -1 stays -1,
// while the ub8 with the same bits becomes 2^64 - 1.
Sls16* Sls16pFrSb8(Sls16* result, sb8 value) { return put(result, Int128(value)); }
Sls16* Sls16pFrUb8(Sls16* result, ub8 value) { return put(result, Int128(value)); }
Sls24* Sls24pFrSb8(Sls24* result, sb8 value) { return put(result, Int192(value)); }
Sls24* Sls24pFrUb8(Sls24* result, ub8 value) { return put(result, Int192(value)); }
Sls24* Sls24pFrSb16(Sls24* result, const Sls16* value) {
  return put(result, Int192(value_of(value)));
}
// Drops the top word without a range check, so 2^128 becomes 0. Sls24pIsSb16 tells beforehand
// whether the value survives.
Sls16* Sls24pToSb16(Sls16* result, const Sls24* value) {
  return put(result, Int128(value_of(value)));
}

boolean Sls16pIsZero(const Sls16* value) { return value_of(value) == Int128(0); }
boolean Sls16pIsSb8(const Sls16* value) { return value_of(value).fits<sb8>(); }
boolean Sls24pIsZero(const Sls24* value) { return value_of(value) == Int192(0); }
// A negative value is refused, because it comes back from ub8 extended by zeros: -1 would return
// as 2^64 - 1.
boolean Sls24pIsUb8(const Sls24* value) { return value_of(value).fits<ub8>(); }
boolean Sls24pIsSb8(const Sls24* value) { return value_of(value).fits<sb8>(); }
boolean Sls24pIsSb16(const Sls24* value) { return value_of(value).fits<Int128>(); }

boolean Sls16pEqual(const Sls16* a, const Sls16* b) { return value_of(a) == value_of(b); }
boolean Sls16pLess(const Sls16* a, const Sls16* b) { return value_of(a) < value_of(b); }
boolean Sls16pGreater(const Sls16* a, const Sls16* b) { return value_of(a) > value_of(b); }
// A record with all bits set is the largest value here, whereas Sls16pLess takes the same bits for
// -1.
boolean Slu16pLess(const Slu16* a, const Slu16* b) {
  return unsigned_less(value_of(a), value_of(b));
}
boolean Sls24pEqual(const Sls24* a, const Sls24* b) { return value_of(a) == value_of(b); }
boolean Sls24pLess(const Sls24* a, const Sls24* b) { return value_of(a) < value_of(b); }
boolean Sls24pGreater(const Sls24* a, const Sls24* b) { return value_of(a) > value_of(b); }
boolean Slu24pLess(const Slu24* a, const Slu24* b) {
  return unsigned_less(value_of(a), value_of(b));
}
boolean Slu24pGreater(const Slu24* a, const Slu24* b) { return Slu24pLess(b, a); }

// Sums, differences and products wrap around without notice. In two's complement their low bits
// are the same for both readings, so these functions serve unsigned records too.
Sls16* Sls16pAdd(Sls16* result, const Sls16* a, const Sls16* b) {
  return put(result, value_of(a) + value_of(b));
}
Sls16* Sls16pSub(Sls16* result, const Sls16* a, const Sls16* b) {
  return put(result, value_of(a) - value_of(b));
}
Sls16* Sls16pMul(Sls16* result, const Sls16* a, const Sls16* b) {
  return put(result, value_of(a) * value_of(b));
}
Sls24* Sls24pAdd(Sls24* result, const Sls24* a, const Sls24* b) {
  return put(result, value_of(a) + value_of(b));
}
Sls24* Sls24pSub(Sls24* result, const Sls24* a, const Sls24* b) {
  return put(result, value_of(a) - value_of(b));
}
Sls24* Sls24Mul(Sls24* result, const Sls24* a, const Sls24* b) {
  return put(result, value_of(a) * value_of(b));
}

// Read as unsigned, a sum that wrapped is smaller than either operand: 2^128 - 1 plus 1 gives 0
// and a carry of 1. The carry is worked out first because storing the result may overwrite an
// operand.
Sls16* Sls16pAddCarry(Sls16* result, const Sls16* a, const Sls16* b, ub4* carry) {
  *carry = unsigned_less(value_of(a) + value_of(b), value_of(a));
  return Sls16pAdd(result, a, b);
}
// A borrow is needed exactly when a is below b as unsigned values: 3 - 5 sets it and leaves 2^128
// - 2. Here too the comparison must come before the result is stored.
Sls16* Sls16pSubBorrow(Sls16* result, const Sls16* a, const Sls16* b, ub4* borrow) {
  *borrow = Slu16pLess(a, b);
  return Sls16pSub(result, a, b);
}

// Changes the record in place. The amount is extended by its sign, so a negative one counts down.
Sls16* Sls16IncSb8(Sls16* value, sb8 amount) {
  return put(value, value_of(value) + Int128(amount));
}
Sls16* Sls16Inc(Sls16* value) { return Sls16IncSb8(value, 1); }
// The amount is widened before it is subtracted, so even the lowest sb8 is handled exactly instead
// of being negated in 64 bits.
Sls16* Sls16DecSb8(Sls16* value, sb8 amount) {
  return put(value, value_of(value) - Int128(amount));
}
Sls16* Sls16Dec(Sls16* value) { return Sls16DecSb8(value, 1); }
Sls24* Sls24IncSb8(Sls24* value, sb8 amount) {
  return put(value, value_of(value) + Int192(amount));
}
Sls24* Sls24Inc(Sls24* value) { return Sls24IncSb8(value, 1); }
Sls24* Sls24DecSb8(Sls24* value, sb8 amount) {
  return put(value, value_of(value) - Int192(amount));
}
Sls24* Sls24Dec(Sls24* value) { return Sls24DecSb8(value, 1); }

// Rounds toward zero, and the remainder takes the sign of the dividend: -7 by 2 gives -3 and -1. A
// zero divisor gives the quotient 0 and leaves the dividend as the remainder. The minimum divided
// by -1 wraps back to the minimum.
Sls16* Sls16Div(Sls16* quotient, const Sls16* a, const Sls16* b) {
  return put(quotient, divide_signed(value_of(a), value_of(b)).quotient);
}
Sls16* Sls16Rem(Sls16* remainder, const Sls16* a, const Sls16* b) {
  return put(remainder, divide_signed(value_of(a), value_of(b)).remainder);
}
void Sls16QuoRem(const Sls16* a, const Sls16* b, Sls16* quotient, Sls16* remainder) {
  put_both(quotient, remainder, divide_signed(value_of(a), value_of(b)));
}
void Slu16QuoRem(const Slu16* a, const Slu16* b, Slu16* quotient, Slu16* remainder) {
  put_both(quotient, remainder, divide_unsigned(value_of(a), value_of(b)));
}

Sls24* Sls24Div(Sls24* quotient, const Sls24* a, const Sls24* b) {
  return put(quotient, divide_signed(value_of(a), value_of(b)).quotient);
}
Sls24* Sls24Rem(Sls24* remainder, const Sls24* a, const Sls24* b) {
  return put(remainder, divide_signed(value_of(a), value_of(b)).remainder);
}
void Sls24QuoRem(const Sls24* a, const Sls24* b, Sls24* quotient, Sls24* remainder) {
  put_both(quotient, remainder, divide_signed(value_of(a), value_of(b)));
}
// Divides the words as they are, without taking magnitudes first, so a set top bit counts as part
// of the value.
void Slu24QuoRem(const Slu24* a, const Slu24* b, Slu24* quotient, Slu24* remainder) {
  put_both(quotient, remainder, divide_unsigned(value_of(a), value_of(b)));
}

// Only the low eight bits of the count matter: 256 shifts by nothing, while 128 to 255 push out
// all the bits and leave 0.
Sls16* Sls16pLeft(Sls16* result, const Sls16* value, ub4 bits) {
  return put(result, value_of(value).shifted_left(bits & kShiftMask));
}
// Copies of the sign bit move in, so this rounds down where division rounds toward zero: -7
// shifted by 1 is -4. Large counts end at -1 or 0.
Sls16* Sls16pRight(Sls16* result, const Sls16* value, ub4 bits) {
  return put(result, value_of(value).shifted_right(bits & kShiftMask, /*keep_sign=*/true));
}
Sls16* Sls16pRightLogical(Sls16* result, const Sls16* value, ub4 bits) {
  return put(result, value_of(value).shifted_right(bits & kShiftMask));
}
Sls24* Sls24Left(Sls24* result, const Sls24* value, ub4 bits) {
  return put(result, value_of(value).shifted_left(bits & kShiftMask));
}
Sls24* Sls24Right(Sls24* result, const Sls24* value, ub4 bits) {
  return put(result, value_of(value).shifted_right(bits & kShiftMask, /*keep_sign=*/true));
}
// Zeros move in from the top, which makes this the right shift for unsigned records.
Sls24* Sls24RightLogical(Sls24* result, const Sls24* value, ub4 bits) {
  return put(result, value_of(value).shifted_right(bits & kShiftMask));
}
