// Element-wise arithmetic and sums. The kernels check nothing, so all the care is here: the bits
// that a result can have follow from the operands' minimum and maximum, and decide its class.
#include "vector_decimal/operands.h"
#include "wide_int/records.h"

namespace tessel::vector_decimal {
namespace {

// The caller has given the class and vouches for the range.
bool is_unchecked(const ldsbvopt* options) {
  return has_option(options, LDSBVOPT_NOMINMAX) && has_option(options, LDSBVOPT_PREC);
}

// The significant bits that an operand can have; 0 if it has no class.
int operand_bits(const ldsbv& operand, const ldsbvopt* options) {
  if (!has_option(options, LDSBVOPT_NOMINMAX)) {
    return ldsbget_minmaxsigbits(operand.minmax, operand.prec);
  }
  const bool by_value = is_single(operand) && !has_option(options, LDSBVOPT_PREC);
  return by_value ? ldsbget_valsigbits(operand.data, operand.prec) : 8 * operand.width;
}

// 0 if an operand has no class.
int result_bits(bool product, const ldsbv& first, const ldsbv& second, const ldsbvopt* options) {
  const int first_bits = operand_bits(first, options);
  const int second_bits = operand_bits(second, options);
  if (first_bits == 0 || second_bits == 0) return 0;
  if (!product) return std::max(first_bits, second_bits) + 1;
  // Whole widths count their sign bits, of which the product needs only one.
  const bool by_widths = is_unchecked(options) || (has_option(options, LDSBVOPT_NOMINMAX) &&
                                                   !is_single(first) && !is_single(second));
  return first_bits + second_bits - (by_widths ? 1 : 0);
}

// The significant bits that the elements really have, found by reading them.
int scanned_bits(const ldsbv& operand, const ldsbvopt* options) {
  Bounds<Int192> pair;  // room for one of any width
  ldsbminmaxdsbs(nullptr, operand.count, operand.data, operand.width, &pair,
                 is_single(operand) ? nullptr : options);
  return ldsbget_minmaxsigbits(&pair, operand.prec);
}

constexpr int kMostBits = Int192::kBits - 1;

// Widths can predict more bits than any class has; then only the elements can say what fits.
bool overflows_every_class(int predicted, bool product, const Operands& operands,
                           const ldsbvopt* options) {
  if (predicted <= kMostBits) return false;
  const int first = scanned_bits(operands.first(), options);
  const int second = scanned_bits(operands.second(), options);
  return (product ? first + second : std::max(first, second) + 1) > kMostBits;
}

bool sum_overflows_every_class(const ldsbv& source, const ldsbvopt* options) {
  return has_option(options, LDSBVOPT_PRECCHK) &&
         scanned_bits(source, options) + std::bit_width(source.count) > kMostBits;
}

struct Classes {
  ub4 operands;
  ub4 result;
};

sb4 choose_classes(int bits, ub4 wider_operand, const ldsbvopt* options, Classes& classes) {
  const ub4 needed = class_of(ldsbcnbits2width[std::min<size_t>(bits, Int192::kBits)]);
  classes = {wider_operand, std::max(needed, wider_operand)};
  if (!has_option(options, LDSBVOPT_PREC | LDSBVOPT_MINPREC)) return LDSB_OK;

  const bool exact = has_option(options, LDSBVOPT_PREC);
  if (!exact && options->prec == 0) return LDSB_OK;  // it widens nothing
  if (!is_class(options->prec)) return LDSB_ERROR_CLASS;
  const auto given = static_cast<ub4>(options->prec);
  if (exact && has_option(options, LDSBVOPT_PRECCHK) && needed > given) return LDSB_ERROR_OVERFLOW;
  if (exact || given >= classes.result)
    classes = {std::clamp(wider_operand, given - 1, given), given};
  return LDSB_OK;
}

// If one of the two is a single value, it is `first`.
[[gnu::flatten]] sb4 operate(const ldsbctx& context, ub4 operation, const ldsbv& first,
                             const ldsbv& second, ldsbv& result, const ldsbvopt* options) {
  if (!is_single(first) && first.count != second.count) return LDSB_ERROR_COUNTS_DIFFER;
  const bool product = operation == LDSB_OP_MUL;
  Operands operands(context, first, second, options);
  if (const sb4 error = product ? LDSB_OK : operands.align_scales(Wrapping::kHarmless))
    return error;

  int64_t scale = int64_t{operands.first().scale} + (product ? operands.second().scale : 0);
  if (has_option(options, LDSBVOPT_NOSCALE)) scale = 0;
  const int bits = result_bits(product, operands.first(), operands.second(), options);
  if (bits == 0) return LDSB_ERROR_CLASS;
  if (is_unchecked(options) ? scale != static_cast<sb4>(scale) : !fits_number(bits, scale)) {
    return LDSB_ERROR_OVERFLOW;
  }
  Classes classes;
  const ub4 wider = std::max(operands.first().prec, operands.second().prec);
  if (const sb4 error = choose_classes(bits, wider, options, classes)) return error;
  if (has_option(options, LDSBVOPT_PRECCHK) &&
      overflows_every_class(bits, product, operands, options)) {
    return LDSB_ERROR_OVERFLOW;
  }
  for (const ldsbv* operand : {&operands.first(), &operands.second()}) {
    // Wider results, or more of them, would overwrite what is yet to be read.
    const bool is_read_in_place = operand->data == result.data && operand->prec == classes.operands;
    const bool grows = classes.result != classes.operands || operand->count < second.count;
    if (is_read_in_place && grows) return LDSB_ERROR_VECTOR;
  }

  result.scale = static_cast<sb4>(scale);
  if (const sb4 error = ldsbvresize(&context, &result, second.count, classes.result, 0))
    return error;
  if (const sb4 error = operands.convert_to(classes.operands)) return error;

  if (is_single(first)) operation += LDSB_OP_ADDS;
  ldsbkernel* kernel =
      ldsbget_operation(&context, operation, classes.operands, classes.operands, classes.result);
  if (kernel == nullptr) return LDSB_ERROR_NO_KERNEL;
  void* minmax = has_option(options, LDSBVOPT_NOMINMAX) ? nullptr : result.minmax;
  const ldsbopctx record = {options,          &context,         minmax,
                            classes.operands, classes.operands, classes.result};
  return kernel(result.count, operands.first().data, operands.second().data, result.data, &record);
}

// The negation of a single value, one class wider if it needs that.
sb4 make_negated(const ldsbctx* context, const ldsbv& value, ldsbv& negated) {
  if (!is_class(value.prec)) return LDSB_ERROR_CLASS;
  const Int192 integer = load_widened(value.data, value.prec);
  if (integer == Int192::min()) return LDSB_ERROR_OVERFLOW;
  const Int192 opposite = -integer;
  const bool wider = ldsbget_valsigbits(value.data, value.prec) == 8 * value.width;
  return ldsbvinit_sint(context, &negated, value.scale, value.prec + (wider ? 1 : 0), &opposite,
                        sizeof opposite);
}

// How a sum is taken: in runs of elements whose sum cannot overflow the class.
struct SumPlan {
  ub4 prec;
  size_t run;
};

sb4 plan_sum(const ldsbv& source, const ldsbvopt* options, SumPlan& plan) {
  const auto room_of = [](ub4 prec) { return 8 * static_cast<int>(width_of(prec)) - 1; };
  const bool by_width = has_option(options, LDSBVOPT_NOMINMAX);
  const int bits =
      by_width ? room_of(source.prec) : ldsbget_minmaxsigbits(source.minmax, source.prec);
  if (!is_unchecked(options) && !fits_number(bits + std::bit_width(source.count), source.scale)) {
    return LDSB_ERROR_OVERFLOW;
  }
  plan.prec = source.prec;
  int headroom = room_of(plan.prec) - bits;
  if (headroom < 8 && source.count > (headroom < 0 ? 0 : size_t{1} << headroom)) {
    if (plan.prec == LDSB_PREC_192 && (!by_width || sum_overflows_every_class(source, options))) {
      return LDSB_ERROR_OVERFLOW;
    }
    if (plan.prec != LDSB_PREC_192) headroom = room_of(++plan.prec) - bits;
  }
  // A run that is not the whole is a multiple of 8, so that the next begins at a bitmap byte.
  plan.run = headroom >= 3 && headroom < 64 ? size_t{1} << headroom : source.count;
  return LDSB_OK;
}

sb4 add_up(const ldsbctx& context, const ldsbv& source, const ldsbvopt* options, Int192& total) {
  SumPlan plan;
  if (const sb4 error = plan_sum(source, options, plan)) return error;
  ldsbkernel* kernel =
      ldsbget_operation(&context, LDSB_OP_SUM, source.prec, source.prec, plan.prec);
  if (kernel == nullptr) return LDSB_ERROR_NO_KERNEL;

  ldsbvopt run_options = {};
  const ldsbopctx record = {&run_options, &context, nullptr, source.prec, 0, plan.prec};
  for (size_t done = 0; done < source.count; done += plan.run) {
    if (skip_bitmap(options) != nullptr) run_options.skipbv = options->skipbv + done / 8;
    alignas(16) Int192 part;
    if (const sb4 error = kernel(std::min(plan.run, source.count - done), element_at(source, done),
                                 nullptr, &part, &record)) {
      return error;
    }
    total = total + load_widened(&part, plan.prec);
  }
  return LDSB_OK;
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

sb4 ldsbvop(const ldsbctx* context, sb1 operation, const ldsbv* left, const ldsbv* right,
            ldsbv* result, const ldsbvopt* options) {
  if (!is_valid(left) || !is_valid(right) || !is_writable(result)) return LDSB_ERROR_VECTOR;
  // The result's scale and class are set before the operands are read.
  if (result == left || result == right) return LDSB_ERROR_VECTOR;
  if (operation < LDSB_OP_ADD || operation > LDSB_OP_MUL) return LDSB_ERROR_OPERATION;
  if (!is_single(*right)) return operate(*context, operation, *left, *right, *result, options);
  if (operation != LDSB_OP_SUB)
    return operate(*context, operation, *right, *left, *result, options);
  // The kernels subtract from a constant only: x - c is (-c) + x.
  ldsbv negated;
  if (const sb4 error = make_negated(context, *right, negated)) return error;
  return operate(*context, LDSB_OP_ADD, negated, *left, *result, options);
}

sb4 ldsbvsum(const ldsbctx* context, const ldsbv* source, ldsbv* result, const ldsbvopt* options) {
  if (!is_valid(source) || !is_valid(result)) return LDSB_ERROR_VECTOR;
  Int192 total(0);
  if (const sb4 error = add_up(*context, *source, options, total)) return error;

  const Bounds<Int192> pair = {total, total};
  ub4 prec = ldsbget_minprec(context, &pair, kWidest);
  if (has_option(options, LDSBVOPT_PREC) && options->prec != 0) {
    if (!is_class(options->prec)) return LDSB_ERROR_CLASS;
    prec = std::max<ub4>(prec, options->prec);
  }
  if (!is_constant(*result) && result->capacity < width_of(prec)) return LDSB_ERROR_CAPACITY;
  if (unsigned_less(wide_int::value_of(&ldsbcmaxmantissa), total.magnitude())) {
    return LDSB_ERROR_OVERFLOW;
  }
  set_single(*result, prec, source->scale, total);
  return LDSB_OK;
}
