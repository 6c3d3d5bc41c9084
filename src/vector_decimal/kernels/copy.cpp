// Copying integers between widths: from array to array, and through arrays of pointers.
#include <tesselcore/vector_kernels.h>

#include "base/bytes.h"
#include "vector_decimal/classes.h"

namespace tessel::vector_decimal {
namespace {

// The class of the side behind pointers is not used when each has its own width.
sb4 check(const ldsbopctx& record, bool source_class_used, bool result_class_used) {
  // Copies can neither skip elements nor report bounds, so such a request is refused and not
  // quietly ignored.
  if (skip_bitmap(record.opt) != nullptr || record.minmax != nullptr) return LDSB_ERROR_NO_KERNEL;
  const bool sound = (!source_class_used || is_class(record.prec1)) &&
                     (!result_class_used || is_class(record.precres));
  return sound ? LDSB_OK : LDSB_ERROR_CLASS;
}

// Calls `copy(index, class)` for each pointer, with its own class or the common one.
template <typename Copy>
sb4 for_each_pointer(size_t count, const void* widths, ub4 common_class, Copy copy) {
  for (size_t i = 0; i < count; ++i) {
    const ub4 prec = widths == nullptr ? common_class : class_of(Elements<ub2>(widths)[i]);
    // Stops at the first unsupported width. Elements copied before it stay copied.
    if (prec == 0) return LDSB_ERROR_WIDTH;
    copy(i, prec);
  }
  return LDSB_OK;
}

// Turns widths into classes for a kernel. An unsupported width becomes class 0, which the kernel's
// check refuses unless individual widths replace it. The options and the bounds stay null, as
// check() demands.
sb4 run_by_widths(ldsbkernel* kernel, const ldsbctx* context, size_t count, const void* in,
                  size_t in_width, const ub2* widths, void* out, size_t out_width) {
  const ldsbopctx record = {
      .ctx = context, .prec1 = class_of(in_width), .precres = class_of(out_width)};
  const sb4 status = kernel(count, in, widths, out, &record);
  // Callers of these functions gave widths, not classes, so the error is put in their terms.
  return status == LDSB_ERROR_CLASS ? LDSB_ERROR_WIDTH : status;
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

sb4 ldsbcopyop(size_t count, const void* first, const void*, void* result,
               const ldsbopctx* record) {
  if (const sb4 error = check(*record, true, true)) return error;
  // Equal classes need no conversion and are copied as plain bytes.
  if (record->prec1 == record->precres) {
    copy_bytes(result, byte_span(first, count * width_of(record->prec1)));
    return LDSB_OK;
  }
  // The nested calls make one loop for each pair of classes. Widening keeps the sign; narrowing
  // keeps the low bits without a range test, so 300 as 16 bits becomes 44 as 8 bits.
  with_class(record->prec1, [=]<typename In>(In) {
    with_class(record->precres, [=]<typename Out>(Out) {
      const Elements<In> in(first);
      for (size_t i = 0; i < count; ++i) store_element(result, i, static_cast<Out>(in[i]));
    });
  });
  return LDSB_OK;
}

// `first` is an array of pointers, and `second` their widths as ub2, or null if all sources have
// the class prec1.
sb4 ldsbcopy_gatherop(size_t count, const void* first, const void* second, void* result,
                      const ldsbopctx* record) {
  if (const sb4 error = check(*record, second == nullptr, true)) return error;
  const Elements<const void*> pointers(first);
  return with_class(record->precres, [&]<typename Out>(Out) {
    return for_each_pointer(count, second, record->prec1, [&](size_t i, ub4 prec) {
      const void* element = pointers[i];
      // A null pointer yields zero. Its width must be a supported one all the same, since
      // for_each_pointer tests that first.
      const Int192 value = element != nullptr ? load_widened(element, prec) : Int192();
      store_element(result, i, static_cast<Out>(value));
    });
  });
}

// The mirror image of the gathering kernel: `result` is the array of pointers, which is itself
// just read, and `second` holds the widths of the targets.
sb4 ldsbcopy_scatterop(size_t count, const void* first, const void* second, void* result,
                       const ldsbopctx* record) {
  if (const sb4 error = check(*record, true, second == nullptr)) return error;
  const Elements<void*> pointers(result);
  return with_class(record->prec1, [&]<typename In>(In) {
    return for_each_pointer(count, second, record->precres, [&](size_t i, ub4 prec) {
      // Going through Int192 lets the target's class vary from one element to the next while the
      // source's class stays fixed for the loop.
      store_narrowed(pointers[i], prec, Int192(Elements<In>(first)[i]));
    });
  });
}

sb4 ldsbcopydsbs(const ldsbctx* context, size_t count, void* out, size_t out_width, const void* in,
                 size_t in_width) {
  return run_by_widths(ldsbcopyop, context, count, in, in_width, nullptr, out, out_width);
}

// `width` counts only if `widths` is null.
sb4 ldsbcopydsbs_gather(const ldsbctx* context, size_t count, void* out, size_t out_width,
                        const void* const* pointers, const ub2* widths, size_t width) {
  return run_by_widths(ldsbcopy_gatherop, context, count, pointers, width, widths, out, out_width);
}

sb4 ldsbcopydsbs_scatter(const ldsbctx* context, size_t count, void* const* pointers,
                         const ub2* widths, size_t width, const void* in, size_t in_width) {
  // The kernel's signature wants a plain void* for its result, hence the cast; the pointers are
  // not changed.
  return run_by_widths(ldsbcopy_scatterop, context, count, in, in_width, widths,
                       const_cast<void**>(pointers), width);
}
