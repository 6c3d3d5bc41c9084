// The base table, which gives each home its base directory.
#pragma once

#include <tesselcore/environment.h>

#include <atomic>

#include "platform/environment/settings_file.h"

namespace tessel::platform {

struct BaseEntry {
  char base[kSettingSize];
  char home_name[kSettingSize];
  bool read_only;
};

// Find the entry of a home, and of VELMAR_HOME. They return the length of the base, or else fill
// the payload and return SLZ_NOT_FOUND (no table, no line) or SLZ_FAILED.
int find_base_entry(SlosPayload& payload, std::string_view home, BaseEntry& entry);
int find_own_base_entry(SlosPayload& payload, BaseEntry& entry);

inline std::string_view without_final_slashes(std::string_view path) {
  return path.substr(0, path.find_last_not_of('/') + 1);
}

// Fills a payload and returns `result`. `place` tells apart the sites that share a code.
inline int report_at(SlosPayload& payload, ub4 code, ub8 size, ub8 place, int result) {
  payload = {.code = code, .values = {size, place}};
  return result;
}

// A value that the first thread to find it keeps for all, and that is read without a lock.
template <typename T>
class Kept {
 public:
  const T* get() const { return published_ ? &value_ : nullptr; }

  void keep(const T& value) {
    if (claimed_.exchange(true)) return;
    value_ = value;
    published_ = true;
  }

 private:
  std::atomic<bool> claimed_ = false;
  std::atomic<bool> published_ = false;
  T value_ = {};
};

}  // namespace tessel::platform
