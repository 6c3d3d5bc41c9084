// The driver behind the array forms ("...arr") of NUMBER, DATE and date-time operations.
//
//   const Column precision(precisions, (flags & kOnePrecision) != 0);
//   if (!run_with_statuses({statuses, status_bytes, counter}, count, on_failure(flags),
//                          [&](uint32_t i) { return round_fraction(*values[i], precision[i]); })) {
//     return kStatusArrayTooSmall;
//   }
//
// Nothing here has a destructor, so an element may leave by longjmp.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include "base/integers.h"

namespace tessel {

// An operand array that a flag may reduce to one value, its first, for all elements.
template <typename T>
class Column {
 public:
  constexpr Column(const T* values, bool one_for_all)
      : values_(values), stride_(one_for_all ? 0 : 1) {}

  constexpr const T& operator[](uint32_t index) const { return values_[index * stride_]; }

 private:
  const T* values_;
  size_t stride_;
};

// One bit an element, least significant first; a set bit marks SQL NULL. No bitmap, no nulls.
class NullBitmap {
 public:
  constexpr explicit NullBitmap(const uint8_t* bits) : bits_(bits) {}

  constexpr bool is_null(uint32_t index) const {
    return bits_ != nullptr && test_bit(bits_, index);
  }

  // How many of the first `count` elements are not null.
  constexpr uint32_t present(uint32_t count) const {
    if (bits_ == nullptr) return count;
    uint32_t nulls = 0;
    for (uint32_t byte = 0; byte < count / 8; ++byte) {
      nulls += static_cast<uint32_t>(std::popcount(bits_[byte]));
    }
    for (uint32_t index = count - count % 8; index < count; ++index) {
      nulls += is_null(index) ? 1 : 0;
    }
    return count - nulls;
  }

 private:
  const uint8_t* bits_;
};

template <typename... Pointers>
bool any_null(const Pointers*... pointers) {
  return ((pointers == nullptr) || ...);
}

enum class OnFailure { kStop, kContinue };

// Every family asks to go on after a failure with the lowest bit of its flag word.
constexpr OnFailure on_failure(uint32_t flags) {
  return (flags & 1) != 0 ? OnFailure::kContinue : OnFailure::kStop;
}

struct ArrayOutcome {
  uint32_t failures = 0;
  bool stopped = false;
  uint32_t stop_index = 0;  // from 0; meaningful when `stopped`

  // What the NUMBER forms report: where the walk stopped, or else how many elements failed.
  constexpr uint32_t index_or_failures() const { return stopped ? stop_index : failures; }
  // What the DATE and date-time forms report: the same, but with the place counted from 1.
  constexpr uint32_t position_or_failures() const { return stopped ? stop_index + 1 : failures; }
};

// Calls `succeeded(i)` for each element in order, until one returns false under kStop.
template <typename Element>
ArrayOutcome run_elements(uint32_t count, OnFailure policy, Element succeeded) {
  ArrayOutcome outcome;
  for (uint32_t index = 0; index < count; ++index) {
    if (succeeded(index)) continue;
    ++outcome.failures;
    if (policy == OnFailure::kStop) {
      outcome.stopped = true;
      outcome.stop_index = index;
      break;
    }
  }
  return outcome;
}

// For elements that fail by not returning: `*finished` always counts those that did return.
template <typename Element>
void run_with_progress(uint32_t count, uint32_t* finished, Element element) {
  *finished = 0;
  for (uint32_t index = 0; index < count; ++index) {
    element(index);
    *finished = index + 1;
  }
}

// Whether a caller's array of `bytes` bytes has a 32-bit entry for every element.
constexpr bool holds_statuses(size_t bytes, uint32_t count) {
  return bytes / sizeof(uint32_t) >= count;
}

struct StatusArray {
  uint32_t* statuses;
  size_t bytes;
  uint32_t* counter;  // the position of the failure that stopped the walk (from 1), or the failures
};

// Stores `status_of(i)`, 0 for success, for each element that the walk reaches. Returns false, with
// only the counter cleared, when the status array is too small.
template <typename Element>
bool run_with_statuses(StatusArray report, uint32_t count, OnFailure policy, Element status_of) {
  *report.counter = 0;
  if (!holds_statuses(report.bytes, count)) return false;
  const ArrayOutcome outcome = run_elements(count, policy, [&](uint32_t index) {
    report.statuses[index] = static_cast<uint32_t>(status_of(index));
    return report.statuses[index] == 0;
  });
  *report.counter = outcome.position_or_failures();
  return true;
}

}  // namespace tessel
