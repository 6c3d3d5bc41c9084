#include <gtest/gtest.h>

#include "library/tour.h"
#include "support/host_allocator.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

TEST(Memory, MayRunOutAtEveryStep) {
  const ltzfile* zones = installed_zones();
  const auto start_tour_and_end = [&] {
    lpmctx* program = lpminit();
    if (program == nullptr) return false;
    const bool complete = take_tour(program, zones).empty();
    lpmterm(program);
    return complete;
  };
  // The first run makes what the process keeps for good.
  ASSERT_TRUE(start_tour_and_end());
  for_each_allocation_failure(start_tour_and_end);
}

}  // namespace
}  // namespace tessel::test
