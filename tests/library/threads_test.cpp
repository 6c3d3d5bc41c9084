#include <tesselcore/threads.h>

#include <functional>
#include <thread>
#include <vector>

#include "library/tour.h"
#include "support/fresh_process.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

void in_eight_threads(const std::function<void()>& work) {
  std::vector<std::jthread> threads;
  for (int count = 0; count < 8; ++count) threads.emplace_back(work);
}

void take_tours(lpmctx* program, const ltzfile* zones) {
  for (int count = 0; count < 5; ++count) {
    Client client(program, zones);
    ASSERT_TRUE(client.ready);
    for (const Step& step : all_steps()) EXPECT_TRUE(step.take(client)) << step.module;
  }
}

TEST_IN_FRESH_PROCESS(Threads, ShareTheRuntimeAndTheData) {
  lpmctx* program = lpminit();
  const ltzfile* zones = installed_zones();
  in_eight_threads([&] { take_tours(program, zones); });
  EXPECT_EQ(lpmterm(program), 0);
}

TEST_IN_FRESH_PROCESS(Threads, HaveTheirOwnInRunMode2) {
  slts_runmode = SLTS_RUN_PER_THREAD;
  const ltzfile* zones = installed_zones();
  in_eight_threads([&] {
    lpmctx* program = lpminit();
    take_tours(program, zones);
    EXPECT_EQ(lpmshut(), 0);
  });
}

}  // namespace
}  // namespace tessel::test
