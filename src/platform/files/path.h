// The paths of the file calls.
#pragma once

#include <tesselcore/os_error.h>

#include <span>
#include <string_view>
#include "base/byte_writer.h"

namespace tessel::platform {

inline constexpr size_t kFullNameSize = 1024;

// Appends a folder's name so that a file's name can follow. An empty name stays empty.
inline void append_folder(ByteWriter& path, std::string_view folder) {
  path.append(folder);
  if (!folder.empty() && !folder.ends_with('/')) path.put('/');
}

// Fills a buffer of `kSize` bytes, in which either text may lie; null counts as empty. False, with
// an empty path, when they are too long.
template <size_t kSize>
bool join_path(char* path, const char* folder, const char* name) {
  char room[kSize];
  ByteWriter joined(room);
  if (folder != nullptr) append_folder(joined, folder);
  if (name != nullptr) joined.append(name);
  const bool fits = joined.terminate();
  copy_terminated({path, kSize}, fits ? joined.text() : "");
  return fits;
}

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
