/*
 * Runs every step of the tour in eight threads at once, with five clients in turn per thread. The
 * threads either share one program context, ended after in_threads returns, or each start and shut
 * down their own.
 */
#include <tesselcore/threads.h>

#include <vector>

#include "library/tour.h"
#include "support/fresh_process.h"
#include "support/threads.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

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
  in_threads(8, [&] { take_tours(program, zones); });
  EXPECT_EQ(lpmterm(program), 0);
}

TEST_IN_FRESH_PROCESS(Threads, HaveTheirOwnInRunMode2) {
  // Set before any thread calls lpminit, since the mode decides what that call sets up.
  slts_runmode = SLTS_RUN_PER_THREAD;
  const ltzfile* zones = installed_zones();
  in_threads(8, [&] {
    lpmctx* program = lpminit();
    take_tours(program, zones);
    EXPECT_EQ(lpmshut(), 0);
  });
}

}  // namespace
}  // namespace tessel::test
