// The generic arithmetic, and the rules that the SSE kernels share with it.
#pragma once

#include <algorithm>

#include "number/number.h"
#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {

void add(View a, View b, Output out);
void subtract(View a, View b, Output out);
void multiply(View a, View b, Output out);
void divide(View a, View b, Output out);

// An operand whose exponent is lower by more than this cannot reach the digit that decides the
// rounding of a sum.
inline constexpr int kMaxAlignment = kMaxDigits + 1;

// Whether the sum or difference needs arithmetic, rather than being one of the operands.
inline bool digits_interact(View a, View b) {
  if (!a.is_ordinary() || !b.is_ordinary()) return false;
  const int distance = a.exponent() - b.exponent();
  return distance >= -kMaxAlignment && distance <= kMaxAlignment;
}

// The sum or difference of operands whose digits do not interact.
void write_dominant_operand(View a, View b, bool subtracting, Output out);

// The product when an operand is zero or infinite.
void write_special_product(View a, View b, Output out);

// The last step of a bounded running sum: `total` replaces `sum` if it fits. Returns whether it
// did.
inline bool store_bounded(View total, Output sum, size_t room, Output spill) {
  const bool fits = total.size() <= room;
  write_copy(fits ? sum : spill, total);
  return fits;
}

}  // namespace tessel::number
