// A test of what the library does once a process, or leaves changed for good. Its body runs in a
// new process, also when the whole test program is run at once.
//
//   TEST_IN_FRESH_PROCESS(EnvFile, IsReadOnce) {
//     ...
//   }
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <iostream>

namespace tessel::test {

// GoogleTest does not print the failures of a child, but it shows the child's standard error.
[[noreturn]] inline void run_and_exit(void (*body)()) {
  body();
  const testing::TestResult& result =
      *testing::UnitTest::GetInstance()->current_test_info()->result();
  for (int index = 0; index < result.total_part_count(); ++index) {
    std::cerr << result.GetTestPartResult(index);
  }
  std::exit(result.Failed() ? 1 : 0);
}

inline void expect_success_in_fresh_process(void (*body)()) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(run_and_exit(body), testing::ExitedWithCode(0), "");
}

}  // namespace tessel::test

#define TEST_IN_FRESH_PROCESS(suite, name)                                                    \
  void suite##_##name##_body();                                                               \
  TEST(suite, name) { tessel::test::expect_success_in_fresh_process(suite##_##name##_body); } \
  void suite##_##name##_body()
