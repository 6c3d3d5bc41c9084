// Widening a minimum and a maximum to cover an array.
#include <tesselcore/vector_kernels.h>

#include "vector_decimal/classes.h"

namespace tessel::vector_decimal {
namespace {

// Works on a local copy of the pair and stores it once at the end. What the pair held before
// counts too: {0, 5} with the elements 7 and -2 becomes {-2, 7}. If nothing is taken, it keeps its
// values.
template <typename T, typename ElementAt>
void widen(void* pair, size_t count, const ldsbvopt* options, ElementAt element_at) {
  auto bounds = load<Bounds<T>>(pair);
  for_each_taken(count, skip_bitmap(options), [&](size_t i) { bounds.include(element_at(i)); });
  store<Bounds<T>>(pair, bounds);
}

// Elements of a word or less are compared as words, and reach the pair only if all widths are
// sound.
sb4 widen_by_mixed_widths(void* pair, size_t count, const void* const* pointers, const ub2* widths,
                          const ub1* skip) {
  auto bounds = load<Bounds<Int192>>(pair);
  // Begins inverted, so that the first element sets both ends.
  Bounds<int64_t> narrow = {INT64_MAX, INT64_MIN};
  for (size_t i = 0; i < count; ++i) {
    // Comes first, so neither the width nor the pointer of a skipped element is looked at.
    if (is_skipped(skip, i)) continue;
    const ub4 prec = class_of(widths[i]);
    if (prec == 0) return LDSB_ERROR_WIDTH;
    const Int192 value = load_widened(pointers[i], prec);
    if (prec <= LDSB_PREC_64) {
      narrow.include(static_cast<int64_t>(value));
    } else {
      bounds.include(value);
      // Wider elements are stored at once and so remain in the pair even if a later width ends the
      // loop with an error.
      store<Bounds<Int192>>(pair, bounds);
    }
  }
  // Still inverted if no element of a word or less was taken; including it then would ruin the
  // pair.
  if (narrow.minimum <= narrow.maximum) {
    bounds.include(Int192(narrow.minimum));
    bounds.include(Int192(narrow.maximum));
    store<Bounds<Int192>>(pair, bounds);
  }
  return LDSB_OK;
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

// The result goes to record->minmax, which must hold an initialized pair of the class prec1. The
// second operand and the result pointer are not used.
sb4 ldsbminmaxop(size_t count, const void* first, const void*, void*, const ldsbopctx* record) {
  if (!is_class(record->prec1)) return LDSB_ERROR_CLASS;
  with_class(record->prec1, [&]<typename T>(T) {
    widen<T>(record->minmax, count, record->opt, [=](size_t i) { return Elements<T>(first)[i]; });
  });
  return LDSB_OK;
}

sb4 ldsbminmaxdsbs(const ldsbctx* context, size_t count, const void* in, size_t width, void* pair,
                   const ldsbvopt* options) {
  const ldsbopctx record = {options, context, pair, class_of(width)};
  // Class 0 is caught here, so that the caller hears of a wrong width and not of a wrong class.
  if (record.prec1 == 0) return LDSB_ERROR_WIDTH;
  return ldsbminmaxop(count, in, nullptr, nullptr, &record);
}

// The layout of the pair depends on `widths`: with them it is two 192 bit numbers whatever the
// widths are, without them two numbers of `width` bytes.
sb4 ldsbminmaxdsbs_gather(const ldsbctx*, size_t count, const void* const* pointers,
                          const ub2* widths, size_t width, void* pair, const ldsbvopt* options) {
  if (widths != nullptr) {
    return widen_by_mixed_widths(pair, count, pointers, widths, skip_bitmap(options));
  }
  if (class_of(width) == 0) return LDSB_ERROR_WIDTH;
  with_class(class_of(width), [&]<typename T>(T) {
    widen<T>(pair, count, options, [=](size_t i) { return load<T>(pointers[i]); });
  });
  return LDSB_OK;
}
