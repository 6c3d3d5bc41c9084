#pragma once

#include <cstdlib>

#include "support/install_root.h"
#include "support/temporary_folder.h"
#include "support/zones.h"

namespace tessel::test {

// An install root without files, which VELMAR_HOME names for as long as it lives.
class ZoneHome : public TemporaryFolder {
 public:
  ZoneHome() {
    installed_zones();  // starts the runtime, and reads the real file while it can be found
    setenv("VELMAR_HOME", path().c_str(), 1);
  }
  ~ZoneHome() { use_install_root(); }

  std::string install(const std::string& name, std::string_view bytes) const {
    return write("zazevuv/zoneinfo/" + name, bytes);
  }
};

}  // namespace tessel::test
