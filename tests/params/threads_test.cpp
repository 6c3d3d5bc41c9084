/*
 * Four threads each alternate two kinds of failing read on a Parameters of their own, so that
 * state shared between handles could show up as a wrong status.
 */
#include <gtest/gtest.h>
#include <tesselcore/runtime.h>

#include <thread>

#include "support/parameters.h"

namespace tessel::test {
namespace {

TEST(Threads, FailingReadsOnSeparateHandlesKeepToTheirOwnStacks) {
  ASSERT_NE(lpminit(), nullptr);
  // Each jthread joins when the vector is destroyed, so the test waits for all four.
  std::vector<std::jthread> threads;
  for (int count = 0; count < 4; ++count) {
    threads.emplace_back([] {
      Parameters parameters;
      for (int turn = 0; turn < 300; ++turn) {
        ASSERT_EQ(parameters.read_text("list=a b c int=x"), LRM_ERROR_NOT_INTEGER);
        ASSERT_EQ(parameters.read_text("list='a"), LRM_ERROR_UNCLOSED_QUOTE);
      }
    });
  }
}

}  // namespace
}  // namespace tessel::test
