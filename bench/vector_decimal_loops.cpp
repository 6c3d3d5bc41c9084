/*
 * Defines the loops that serve as the yardstick for the kernels. add_loop and multiply_loop hand
 * fill a function for one element, and fill stores the results and, given a pair, their bounds;
 * sum_loop adds on its own. The header only declares the templates, so a pair of types without a
 * LOOPS line here would fail to link.
 */
#include "vector_decimal_loops.h"

#include <cstdint>

namespace tessel::bench {
namespace {

template <typename Out, typename Element>
void fill(size_t count, Out* result, Out* pair, Element element) {
  // Testing once, outside the loop, leaves a loop with no bounds to carry.
  if (pair == nullptr) {
    for (size_t i = 0; i < count; ++i) result[i] = element(i);
    return;
  }
  Out minimum = 0;
  Out maximum = 0;
  for (size_t i = 0; i < count; ++i) {
    const Out value = result[i] = element(i);
    minimum = value < minimum ? value : minimum;
    maximum = value > maximum ? value : maximum;
  }
  pair[0] = minimum;
  pair[1] = maximum;
}

}  // namespace

template <typename In, typename Out>
void add_loop(size_t count, const In* first, const In* second, Out* result, Out* pair) {
  // The first operand is widened before the addition, so int32_t elements with an int64_t result
  // are added in 64 bits.
  fill(count, result, pair, [=](size_t i) { return static_cast<Out>(Out{first[i]} + second[i]); });
}

template <typename In, typename Out>
void multiply_loop(size_t count, const In* first, const In* second, Out* result, Out* pair) {
  fill(count, result, pair, [=](size_t i) { return static_cast<Out>(Out{first[i]} * second[i]); });
}

template <typename In, typename Out>
void sum_loop(size_t count, const In* first, const In*, Out* result, Out*) {
  Out sum = 0;
  for (size_t i = 0; i < count; ++i) sum += first[i];
  *result = sum;
}

#define LOOPS(In, Out)                                                   \
  template void add_loop(size_t, const In*, const In*, Out*, Out*);      \
  template void multiply_loop(size_t, const In*, const In*, Out*, Out*); \
  template void sum_loop(size_t, const In*, const In*, Out*, Out*);

LOOPS(int8_t, int8_t)
LOOPS(int8_t, int16_t)
LOOPS(int16_t, int16_t)
LOOPS(int16_t, int32_t)
LOOPS(int32_t, int32_t)
LOOPS(int32_t, int64_t)
LOOPS(int64_t, int64_t)

}  // namespace tessel::bench
