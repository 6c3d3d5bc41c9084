// Comparing vectors element by element, and a value with a vector's bounds.
//
// All six comparisons are "less" or "equal", with the operands exchanged or the outcome inverted,
// so two loops for each class make eight result bits at a time.
#include <functional>

#include "vector_decimal/operands.h"

namespace tessel::vector_decimal {
namespace {

// One value at every index.
template <typename T>
struct Repeated {
  T value;
  T operator[](size_t) const { return value; }
};

// Bit i % 8 of byte i / 8 in `bits` is the outcome for element i, so `bits` needs (count + 7) / 8
// bytes. `skip` has the same layout and may be null.
struct Outcomes {
  ub1* bits;
  size_t count;
  const ub1* skip;
  bool inverted;
};

template <typename Test, typename Left, typename Right>
void compare_all(Left left, Right right, Outcomes out) {
  const auto compare_group = [&](size_t group, size_t size) {
    // The bits that may be set in this byte: a last group of 3 with a skip byte of 0b010 gives
    // 0b111 & ~0b010 = 0b101.
    const unsigned taken = ((1U << size) - 1) & ~(out.skip == nullptr ? 0U : out.skip[group / 8]);
    unsigned bits = 0;
    // A group that is skipped whole is not read, yet its byte is still written, as zero.
    if (taken != 0) {
#pragma GCC unroll 8
      for (size_t i = 0; i < size; ++i) bits |= Test()(left[group + i], right[group + i]) << i;
    }
    // Inverting has to come before masking, or skipped elements and the bits past the count would
    // come out as 1.
    out.bits[group / 8] = static_cast<ub1>((out.inverted ? ~bits : bits) & taken);
  };
  size_t group = 0;
  // `group` never passes the count, so the unsigned difference cannot wrap around.
  for (; out.count - group >= 8; group += 8) compare_group(group, 8);
  if (group < out.count) compare_group(group, out.count - group);
}

template <typename Test>
void compare_vectors(const ldsbv& left, const ldsbv& right, Outcomes out) {
  // The class of `left` serves for both operands, so the caller must have brought them to one
  // class.
  with_class(left.prec, [&]<typename T>(T) {
    const Elements<T> a(left.data);
    const Elements<T> b(right.data);
    if (is_single(left)) return compare_all<Test>(Repeated<T>{a[0]}, b, out);
    if (is_single(right)) return compare_all<Test>(a, Repeated<T>{b[0]}, out);
    compare_all<Test>(a, b, out);
  });
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

sb4 ldsbvcompare(const ldsbctx* context, ub4 comparison, const ldsbv* left, const ldsbv* right,
                 ub1* result, const ldsbvopt* options) {
  if (!is_valid(left) || !is_valid(right)) return LDSB_ERROR_VECTOR;
  if (comparison > LDSBVCMP_LE) return LDSB_ERROR_OPERATION;
  if (!is_single(*left) && !is_single(*right) && left->count != right->count) {
    return LDSB_ERROR_COUNTS_DIFFER;
  }
  Operands operands(*context, *left, *right, options);
  if (const sb4 error = operands.align_scales(Wrapping::kHarmful)) return error;
  // Read after the scales are aligned, from the operands and not from the arguments. The wider
  // class is taken so that neither side has to be narrowed.
  const ub4 prec = std::max(operands.first().prec, operands.second().prec);
  if (const sb4 error = operands.convert_to(prec)) return error;
  if (!is_class(prec)) return LDSB_ERROR_CLASS;

  // a != b is the inverse of a == b, a >= b of a < b, and a <= b of b < a.
  const bool inverted =
      comparison == LDSBVCMP_NE || comparison == LDSBVCMP_GE || comparison == LDSBVCMP_LE;
  const Outcomes out = {result, is_single(*right) ? left->count : right->count,
                        skip_bitmap(options), inverted};
  if (comparison == LDSBVCMP_EQ || comparison == LDSBVCMP_NE) {
    compare_vectors<std::equal_to<>>(operands.first(), operands.second(), out);
  } else if (comparison == LDSBVCMP_LT || comparison == LDSBVCMP_GE) {
    compare_vectors<std::less<>>(operands.first(), operands.second(), out);
  } else {
    // Left for GT and LE: a > b is computed as b < a.
    compare_vectors<std::less<>>(operands.second(), operands.first(), out);
  }
  return LDSB_OK;
}

// Answers 1 or 0 from the stored bounds alone, without reading an element, or returns an error
// code. The value is compared with the integers as stored; the scale plays no part. With bounds 3
// and 9, LT gives 1 for the value 5 and 0 for the value 3.
sb4 ldsbvcompare_minmax_sb8(const ldsbctx*, const ldsbv* vector, ub4 comparison, sb8 value) {
  if (!is_valid(vector)) return LDSB_ERROR_VECTOR;
  if (!is_class(vector->prec)) return LDSB_ERROR_CLASS;
  const auto [minimum, maximum] = load_bounds(vector->minmax, vector->prec);
  const Int192 wide(value);
  switch (comparison) {
    case LDSBVCMP_EQ: return !(wide < minimum || wide > maximum);
    case LDSBVCMP_NE: return wide < minimum || wide > maximum;
    case LDSBVCMP_LT: return minimum < wide;
    case LDSBVCMP_GE: return !(maximum < wide);
    case LDSBVCMP_GT: return maximum > wide;
    case LDSBVCMP_LE: return !(minimum > wide);
    default: return LDSB_ERROR_OPERATION;
  }
}
