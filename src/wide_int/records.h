// Between the C records and the values that they hold.
#pragma once

#include <tesselcore/wide_integer.h>

#include "wide_int/wide_int.h"

namespace tessel::wide_int {

// Converts between C records and WideInt by copying their words, least significant first;
// std::bit_cast compiles only while both have the same size.
constexpr Int128 value_of(const Sls16* record) { return std::bit_cast<Int128>(*record); }
constexpr Int192 value_of(const Sls24* record) { return std::bit_cast<Int192>(*record); }

constexpr Sls16 record_of(const Int128& value) { return {{value.words[0], value.words[1]}}; }
constexpr Sls24 record_of(const Int192& value) {
  return {{value.words[0], value.words[1], value.words[2]}};
}

// Returns the pointer so that an entry point can store and return in one expression.
template <typename Record, size_t N>
Record* put(Record* result, const WideInt<N>& value) {
  *result = record_of(value);
  return result;
}

}  // namespace tessel::wide_int
