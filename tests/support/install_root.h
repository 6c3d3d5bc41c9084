// Where tests, fuzzers and benchmarks find the built data and the source tree.
#pragma once

#include <string>

namespace tessel::test {

// The build's install root, which holds lib/, nls/ and zazevuv/.
std::string install_root();

// The root of the source tree.
std::string source_root();

// Points VELMAR_HOME at the install root and removes every other setting of the library from the
// environment, so that a run does not depend on who starts it.
void use_install_root();

}  // namespace tessel::test
