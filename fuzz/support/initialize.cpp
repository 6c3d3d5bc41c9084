/*
 * Calls use_install_root once at startup, before any input runs.
 */
#include "support/install_root.h"

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  tessel::test::use_install_root();
  return 0;
}
