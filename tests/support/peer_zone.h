// cctz's zone of a name. Debian 13 installs no files for the older names, so these are followed
// through the links of tzdata's source.
#pragma once

#include <cctz/time_zone.h>

#include <fstream>
#include <sstream>
#include <string>

namespace tessel::test {

inline bool load_peer_zone(const std::string& name, cctz::time_zone* zone) {
  if (cctz::load_time_zone(name, zone)) return true;
  std::ifstream lines("/usr/share/zoneinfo/tzdata.zi");
  for (std::string line; std::getline(lines, line);) {
    if (!line.starts_with("L ")) continue;
    std::string target;
    std::string link;
    std::istringstream(line.substr(2)) >> target >> link;
    if (link == name) return load_peer_zone(target, zone);
  }
  return false;
}

}  // namespace tessel::test
