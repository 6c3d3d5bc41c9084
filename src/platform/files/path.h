// The paths of the file calls.
#pragma once

#include <tesselcore/os_error.h>

#include <span>
#include <string_view>

namespace tessel::platform {

inline constexpr size_t kFullNameSize = 1024;

// A directory and a name, joined.
class FullName {
 public:
  // False, with a report from `location`, when they are too long.
  bool build(const char* name, const char* directory, SlosError* error, const char* location);
  const char* c_str() const { return text_; }

 private:
  char text_[kFullNameSize];
};

enum class PathForm {
  kCanonical,  // absolute, and through no link, "." or ".."; extra slashes do not matter
  kNotCanonical,
  kUnresolved,  // errno tells why
};

PathForm form_of_path(std::string_view path);

// The offset of a seek, turned round on request.
inline sb8 seek_offset(sb8 offset, ub1 negate) {
  return negate == 1 ? static_cast<sb8>(0 - static_cast<ub8>(offset)) : offset;
}

}  // namespace tessel::platform
