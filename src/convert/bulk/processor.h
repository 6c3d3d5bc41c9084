// Whether the bulk loops may use the instructions beyond SSE2 that they know.
#pragma once

#include <atomic>

#include "platform/processor/features.h"

namespace tessel::convert {

inline bool has_shuffle_and_popcount() {
  enum Answer : uint8_t { kNotAsked, kNo, kYes };
  static constinit std::atomic<Answer> remembered = kNotAsked;
  Answer answer = remembered.load(std::memory_order_relaxed);
  if (answer == kNotAsked) [[unlikely]] {
    answer = platform::has_feature(LARCH_SSSE3) && platform::has_feature(LARCH_POPCNT) ? kYes : kNo;
    remembered.store(answer, std::memory_order_relaxed);
  }
  return answer == kYes;
}

}  // namespace tessel::convert
