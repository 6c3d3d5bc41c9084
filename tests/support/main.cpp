#include <gmock/gmock.h>

#include <chrono>
#include <thread>

#include "support/install_root.h"

int main(int argc, char** argv) {
  // The thread sanitizer loses a signal that comes before a thread's first blocking call.
  std::this_thread::sleep_for(std::chrono::microseconds(1));
  tessel::test::use_install_root();
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
