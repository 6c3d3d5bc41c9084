// Vectors from and to binary integers.
#include "vector_decimal/vector.h"

namespace tessel::vector_decimal {
namespace {

// A caller's integers: an array of them, or of pointers to them.
struct Integers {
  // Integers lying side by side, or, if `indirect`, pointers to them.
  const void* array;
  const ub2* widths;  // null: all have `width`
  size_t width;
  bool indirect;

  auto pointers() const { return static_cast<void* const*>(array); }
  // The width of each half of the pair that widen() works on. Integers of mixed widths are
  // gathered into a pair of 192 bit numbers; otherwise the pair has the integers' own width, so 4
  // byte integers make a pair of 8 bytes.
  size_t pair_width() const { return indirect && widths != nullptr ? kWidest : width; }

  // Extends the pair and does not reset it, so the caller has to initialize it.
  sb4 widen(const ldsbctx* context, size_t count, void* pair, const ldsbvopt* options) const {
    return indirect
               ? ldsbminmaxdsbs_gather(context, count, pointers(), widths, width, pair, options)
               : ldsbminmaxdsbs(context, count, array, width, pair, options);
  }
  // Takes no options: skipped elements are copied like the others, as the copy kernels refuse a
  // bitmap.
  sb4 copy_to(const ldsbctx* context, size_t count, void* out, size_t out_width) const {
    return indirect ? ldsbcopydsbs_gather(context, count, out, out_width, pointers(), widths, width)
                    : ldsbcopydsbs(context, count, out, out_width, array, width);
  }
};

// Writes the one value of a single vector `count` times, to an array or through pointers.
sb4 repeat(const ldsbv& vector, size_t count, void* array, const ub2* widths, size_t width,
           bool indirect) {
  const Int192 value = load_widened(vector.data, vector.prec);
  if (!indirect) {
    // Tested here because ldsbvget_burst_int returns nothing and would silently leave the array as
    // it was.
    if (class_of(width) == 0) return LDSB_ERROR_WIDTH;
    ldsbvget_burst_int(array, &value, static_cast<ub4>(width), count);  // its low bytes come first
    return LDSB_OK;
  }
  for (size_t i = 0; i < count; ++i) {
    const ub4 prec = class_of(widths == nullptr ? width : widths[i]);
    // Integers written before an unsupported width is met stay written.
    if (prec == 0) return LDSB_ERROR_WIDTH;
    store_narrowed(static_cast<void**>(array)[i], prec, value);
  }
  return LDSB_OK;
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

// Works in up to four steps: measure the integers and choose a class if the caller left it open,
// prepare the vector, copy, then bring its minimum and maximum up to date. The first failure ends
// it.
sb4 ldsbvset_ints_int(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                      size_t count, const void* array, const ub2* widths, size_t width,
                      boolean indirect, const ldsbvopt* options) {
  if (!is_writable(vector)) return LDSB_ERROR_VECTOR;
  // Checks the common width alone. Individual widths are checked by the kernels when they come to
  // them.
  if (widths == nullptr && width > kWidest) return LDSB_ERROR_WIDTH;
  const Integers integers = {array, widths, width, indirect != 0};

  const bool choose_class = prec == LDSB_PREC_ANY;
  // Starts as two zeros, so the measured range includes zero even if no integer is zero. A
  // narrower pair occupies just the first bytes.
  Bounds<Int192> pair;  // room for one of any width
  if (choose_class) {
    // Measuring comes before begin_write, so a width found unsupported here ends the call before
    // writing starts.
    if (const sb4 error = integers.widen(context, count, &pair, options)) return error;
    prec = class_for_append(*vector, start, ldsbget_minprec(context, &pair, integers.pair_width()));
    // A negative class is an error code and is passed on.
    if (prec < 0) return prec;
  }
  if (const sb4 error = begin_write(*context, *vector, scale, prec, start, count)) return error;
  // The address and the width are taken after begin_write, which was given the class and the scale
  // to write with.
  if (const sb4 error =
          integers.copy_to(context, count, element_at(*vector, start), vector->width)) {
    return error;
  }
  // The pair exists only if the class was chosen here; a null tells the callee that it has not
  // been measured.
  return ldsbvset_updminmax(context, vector, start, count, choose_class ? &pair : nullptr,
                            integers.pair_width(), options);
}

sb4 ldsbvget_ints_int(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                      void* array, const ub2* widths, size_t width, boolean indirect) {
  if (!is_valid(vector)) return LDSB_ERROR_VECTOR;
  if (widths == nullptr && width > kWidest) return LDSB_ERROR_WIDTH;
  if (!can_read(*vector, start, count)) return LDSB_ERROR_READ_RANGE;
  if (count == 0) return LDSB_OK;
  // A single vector stores one element, so `start` is not used to address it.
  if (is_single(*vector)) {
    return is_class(vector->prec) ? repeat(*vector, count, array, widths, width, indirect != 0)
                                  : LDSB_ERROR_WIDTH;
  }
  const void* elements = element_at(*vector, start);
  return indirect ? ldsbcopydsbs_scatter(context, count, static_cast<void**>(array), widths, width,
                                         elements, vector->width)
                  : ldsbcopydsbs(context, count, array, width, elements, vector->width);
}

// Copies the first `width` bytes at `element` to `count` places in a row. An unsupported width
// writes nothing and is not reported.
void ldsbvget_burst_int(void* out, const void* element, ub4 width, size_t count) {
  if (class_of(width) == 0) return;
  with_class(class_of(width), [=]<typename T>(T) {
    const T value = load<T>(element);
    for (size_t i = 0; i < count; ++i) store_element(out, i, value);
  });
}

sb4 ldsbvset_ints(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                  size_t count, const void* integers, size_t width, const ldsbvopt* options) {
  return ldsbvset_ints_int(context, vector, scale, prec, start, count, integers, nullptr, width, 0,
                           options);
}

sb4 ldsbvset_pints(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                   size_t count, const void* const* pointers, const ub2* widths, size_t width,
                   const ldsbvopt* options) {
  return ldsbvset_ints_int(context, vector, scale, prec, start, count, pointers, widths, width, 1,
                           options);
}

// The options are ignored, so a skip bitmap does not keep an element from being copied.
sb4 ldsbvget_ints(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                  void* integers, size_t width, const ldsbvopt*) {
  return ldsbvget_ints_int(context, vector, start, count, integers, nullptr, width, 0);
}

sb4 ldsbvget_pints(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                   void* const* pointers, const ub2* widths, size_t width, const ldsbvopt*) {
  // The cast drops a const that ldsbvget_ints_int does not accept. The pointers themselves are
  // just read; the integers behind them are written.
  return ldsbvget_ints_int(context, vector, start, count, const_cast<void**>(pointers), widths,
                           width, 1);
}
