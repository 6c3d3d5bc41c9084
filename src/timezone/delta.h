// Which zones differ between two images, and which values that touches.
#pragma once

#include <tesselcore/timezone_upgrade.h>

#include "timezone/image.h"

namespace tessel::timezone {

// Which of two transitions that should be the same comes first: the earlier, or else the one with
// the smaller offset. The second counts as first when only the flags differ.
enum class Lead { kNeither, kFirst, kSecond };

inline Lead lead_of(const Transition& first, const Transition& second) {
  const int64_t first_time = time_key(&first.time);
  const int64_t second_time = time_key(&second.time);
  if (first_time != second_time) return first_time < second_time ? Lead::kFirst : Lead::kSecond;
  if (first.offset < second.offset) return Lead::kFirst;
  return first.offset == second.offset && first.flag == second.flag ? Lead::kNeither
                                                                    : Lead::kSecond;
}

}  // namespace tessel::timezone
