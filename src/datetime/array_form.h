// The frame of every array form of a date-time operation.
#pragma once

#include "base/array_form.h"
#include "datetime/types.h"

namespace tessel::datetime {

// An operand array of which the first entry serves all elements when `flags` has `bit`.
template <typename T>
Column<T> column(const T* values, ub4 flags, ub4 bit) {
  return Column<T>(values, (flags & bit) != 0);
}

// The same for an array of pointers that may itself be null, when no element needs the operand.
template <typename T>
class OptionalColumn {
 public:
  OptionalColumn(T* const* values, ub4 flags, ub4 bit)
      : values_(column(values, flags, bit)), given_(values != nullptr) {}

  T* operator[](ub4 index) const { return given_ ? values_[index] : nullptr; }

 private:
  Column<T*> values_;
  bool given_;
};

// Stores `status_of(i)` for each element, and returns the array form's own result.
template <typename Element>
Status run_array(StatusArray report, ub4 count, ub4 flags, Element status_of) {
  return run_with_statuses(report, count, on_failure(flags), status_of) ? 0 : LDI_ERROR_TOO_SMALL;
}

// The same for two operands of which at most one may serve all elements.
template <typename Element>
Status run_array_of_pairs(StatusArray report, ub4 count, ub4 flags, Element status_of) {
  constexpr ub4 kBothShared = LDI_APPLY_ONE_VALUE | LDI_APPLY_ONE_AMOUNT;
  if ((flags & kBothShared) == kBothShared && count > 0 && holds_statuses(report.bytes, count)) {
    *report.counter = 0;
    return LDI_ERROR_INCONSISTENT;
  }
  return run_array(report, count, flags, status_of);
}

}  // namespace tessel::datetime
