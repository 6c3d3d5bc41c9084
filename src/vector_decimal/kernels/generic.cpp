// The arithmetic kernels for any processor: one loop that maps and one that sums, over all classes.
#include <tesselcore/vector_kernels.h>

#include <functional>

#include "vector_decimal/classes.h"

namespace tessel::vector_decimal {
namespace {

using Add = std::plus<>;
using Subtract = std::minus<>;
using Multiply = std::multiplies<>;

// Wraps around at the width of T.
template <typename Operation, typename T>
T compute(const T& a, const T& b) {
  // Signed overflow would be undefined, so the operation is done on unsigned words and cut back to
  // T. For 8 bits, 100 + 100 = 200 becomes -56.
  if constexpr (std::integral<T>) {
    return static_cast<T>(Operation()(static_cast<uint64_t>(a), static_cast<uint64_t>(b)));
  } else {
    return Operation()(a, b);
  }
}

// Bounds seldom move, and behind this one test no element has to wait for the one before it.
template <typename T>
bool is_within(const Bounds<T>& bounds, const T& value) {
  // One unsigned comparison replaces two signed ones. With 8 bit bounds -2 and 5 the range is 7:
  // the value 3 lies 5 above the minimum and is inside, while -3 lies -1 above it, which reads as
  // 255 and is outside. This needs minimum <= maximum.
  if constexpr (std::integral<T>) {
    const auto above_minimum = [&](T other) {
      return static_cast<std::make_unsigned_t<T>>(compute<Subtract>(other, bounds.minimum));
    };
    return above_minimum(value) <= above_minimum(bounds.maximum);
  } else {
    return !(value < bounds.minimum) && !(bounds.maximum < value);
  }
}

// Calls `work` with a value of the result's type, if that is In or the next wider one.
template <typename In, typename Wider, typename Work>
sb4 with_result_class(const ldsbopctx& record, Work work) {
  if (record.precres == kClassOf<In>) {
    work(In{});
  } else if (record.precres == kClassOf<Wider>) {
    work(Wider{});
  } else {
    // Reached before `work` runs, so nothing has been written.
    return LDSB_ERROR_NO_KERNEL;
  }
  return LDSB_OK;
}

// Combines the operands element by element, or, with kConstantFirst, the first element of `first`
// with each element of `second`. Skipped elements are neither computed nor stored.
template <typename Operation, bool kConstantFirst, typename In, typename Wider>
sb4 map(size_t count, const void* first, const void* second, void* result,
        const ldsbopctx& record) {
  const Elements<In> left(first);
  const Elements<In> right(second);
  return with_result_class<In, Wider>(record, [&]<typename Out>(Out) {
    // Read before the loop, so `first` must hold an element even if the count is zero.
    const Out constant = kConstantFirst ? static_cast<Out>(left[0]) : Out{};
    const auto write = [=](size_t i) {
      const Out a = kConstantFirst ? constant : static_cast<Out>(left[i]);
      // Both operands are widened before the operation: 8 bit 100 + 100 with a 16 bit result gives
      // 200 and does not wrap.
      const Out value = compute<Operation>(a, static_cast<Out>(right[i]));
      store_element(result, i, value);
      return value;
    };
    if (record.minmax == nullptr) return for_each_taken(count, skip_bitmap(record.opt), write);
    // Starts at zero and zero, not at the first result, so the range includes zero: results 5 and
    // 9 give 0 and 9. Unlike in ldsbminmaxop, the old contents of record.minmax are overwritten.
    Bounds<Out> bounds;
    for_each_taken(count, skip_bitmap(record.opt), [&](size_t i) {
      const Out value = write(i);
      if (!is_within(bounds, value)) [[unlikely]] {
        bounds.include(value);
      }
    });
    store<Bounds<Out>>(record.minmax, bounds);
  });
}

// Adds up in the result's class and wraps around there. With no element taken the sum is zero. The
// second operand and record.minmax are not used.
template <typename In, typename Wider>
sb4 sum(size_t count, const void* first, const void*, void* result, const ldsbopctx& record) {
  const Elements<In> elements(first);
  return with_result_class<In, Wider>(record, [&]<typename Out>(Out) {
    Out total{};
    for_each_taken(count, skip_bitmap(record.opt),
                   [&](size_t i) { total = compute<Add>(total, static_cast<Out>(elements[i])); });
    store<Out>(result, total);
  });
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

// The function is a variadic argument because the commas in its template arguments would otherwise
// split it.
#define KERNEL(name, ...)                                                     \
  sb4 name(size_t count, const void* first, const void* second, void* result, \
           const ldsbopctx* record) {                                         \
    return __VA_ARGS__(count, first, second, result, *record);                \
  }

// The names carry the operand's width alone; the result's class is chosen at run time from the
// record.
#define KERNELS(bits, In, Wider)                                     \
  KERNEL(ldsbgopadd##bits##x##bits, map<Add, false, In, Wider>)      \
  KERNEL(ldsbgopsub##bits##x##bits, map<Subtract, false, In, Wider>) \
  KERNEL(ldsbgopmul##bits##x##bits, map<Multiply, false, In, Wider>) \
  KERNEL(ldsbgopadds##bits##x##bits, map<Add, true, In, Wider>)      \
  KERNEL(ldsbgopsubs##bits##x##bits, map<Subtract, true, In, Wider>) \
  KERNEL(ldsbgopmuls##bits##x##bits, map<Multiply, true, In, Wider>) \
  KERNEL(ldsbgopsum##bits, sum<In, Wider>)

// The second type has to be the next class after the first, as find_kernel lets just these two
// through. The widest class has no next one and names itself twice.
KERNELS(8, int8_t, int16_t)
KERNELS(16, int16_t, int32_t)
KERNELS(32, int32_t, int64_t)
KERNELS(64, int64_t, Int128)
KERNELS(128, Int128, Int192)
KERNELS(192, Int192, Int192)
