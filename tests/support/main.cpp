#include <gmock/gmock.h>

#include "support/install_root.h"

int main(int argc, char** argv) {
  tessel::test::use_install_root();
  testing::InitGoogleMock(&argc, argv);
  return RUN_ALL_TESTS();
}
