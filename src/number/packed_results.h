// The output of the array forms that produce NUMBERs: values laid end to end in one buffer.
#pragma once

#include <tesselcore/number.h>

#include <algorithm>

#include "base/array_form.h"

namespace tessel::number {

class PackedResults {
 public:
  PackedResults(lnxnum** results, uint16_t* lengths, lnxnum* buffer, size_t size)
      : results_(results), lengths_(lengths), next_(buffer), room_(size) {}

  // Whether the buffer has a full slot for every element that is not null.
  bool can_hold(uint32_t count, NullBitmap nulls) const {
    const size_t slots = room_ / LNX_PREFIXED_SIZE;
    return slots >= count || slots >= nulls.present(count);
  }

  size_t room() const { return room_; }

  void skip(uint32_t index) const {
    results_[index] = nullptr;
    lengths_[index] = 0;
  }

  void skip_all(uint32_t count) const {
    std::fill_n(results_, count, nullptr);
    std::fill_n(lengths_, count, 0);
  }

  // Has `produce(out, out_length)` write element `index`; if it writes nothing the length is 0.
  template <typename Produce>
  void append(uint32_t index, Produce produce) {
    size_t length = 0;
    produce(next_, &length);
    results_[index] = next_;
    lengths_[index] = static_cast<uint16_t>(length);
    next_ += length;
    room_ -= length;
  }

  // Appends every element that is not null; `produce(index, out, out_length)` says if it succeeded.
  template <typename Produce>
  ArrayOutcome fill(uint32_t count, NullBitmap nulls, OnFailure policy, Produce produce) {
    return run_elements(count, policy, [&](uint32_t index) {
      bool succeeded = true;
      if (nulls.is_null(index)) {
        skip(index);
      } else {
        append(index,
               [&](lnxnum* out, size_t* length) { succeeded = produce(index, out, length); });
      }
      return succeeded;
    });
  }

 private:
  lnxnum** results_;
  uint16_t* lengths_;
  lnxnum* next_;
  size_t room_;
};

}  // namespace tessel::number
