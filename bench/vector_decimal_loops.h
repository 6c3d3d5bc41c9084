// The plain loops that the kernels are measured against, compiled apart with -O3 -msse4.2.
#pragma once

#include <cstddef>

namespace tessel::bench {

// With a `pair`, these also keep the minimum and the maximum.
template <typename In, typename Out>
void add_loop(size_t count, const In* first, const In* second, Out* result, Out* pair);
template <typename In, typename Out>
void multiply_loop(size_t count, const In* first, const In* second, Out* result, Out* pair);

template <typename In, typename Out>
void sum_loop(size_t count, const In* first, const In*, Out* result, Out*);

}  // namespace tessel::bench
