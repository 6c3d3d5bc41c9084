/*
 * Gives the two root paths that the build compiles in, and prepares the environment of the process
 * for the library.
 */
#include "support/install_root.h"

#include <unistd.h>

#include <cstdlib>
#include <string_view>
#include <vector>

namespace tessel::test {

std::string install_root() { return TESSEL_INSTALL_ROOT; }

std::string source_root() { return TESSEL_SOURCE_ROOT; }

void use_install_root() {
  std::vector<std::string> settings = {"http_proxy", "no_proxy"};
  // The names are collected first, because unsetenv() changes the array that this loop walks.
  for (char** entry = environ; *entry != nullptr; ++entry) {
    const std::string_view text = *entry;
    if (text.starts_with("NLS_") || text.starts_with("VLM_NLS") || text.starts_with("VLM_TZ") ||
        text.starts_with("VELMAR_")) {
      settings.emplace_back(text.substr(0, text.find('=')));
    }
  }
  for (const std::string& name : settings) unsetenv(name.c_str());
  // Set last, since the removal above also takes an inherited VELMAR_HOME.
  setenv("VELMAR_HOME", TESSEL_INSTALL_ROOT, 1);
}

}  // namespace tessel::test
