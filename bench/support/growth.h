// A row that shows an operation to be linear: its peer is itself, on a quarter of the input.
#pragma once

#include "support/compare.h"

namespace tessel::bench {

// `step_for(size)` gives the step that handles an input of that size.
template <typename StepFor>
void compare_growth(const std::string& operation, size_t quarter, StepFor step_for) {
  compare(operation, "a quarter of the text", 5, step_for(4 * quarter), step_for(quarter));
}

}  // namespace tessel::bench
