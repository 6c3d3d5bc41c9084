#include <algorithm>

#include "url/syntax.h"

namespace tessel::url {
namespace {

bool is_local(const char* host) {
  return host == nullptr || ascii::equal_ignoring_case(host, "localhost");
}

void write_system_path(ByteWriter& path, const lpuparts& parts) {
  if (parts.rooted != 0) path.put('/');
  path.append(text_of(parts.directory));
  if (parts.directory != nullptr && parts.file_name != nullptr) path.put('/');
  path.append(text_of(parts.file_name));
}

// A relative directory is written "[.a.b]".
void write_device_path(ByteWriter& path, const lpuparts& parts) {
  std::string_view directory = text_of(parts.directory);
  if (parts.rooted != 0 && parts.directory != nullptr) {
    const std::string_view device = directory.substr(0, directory.find('/'));
    path.append(device);
    path.put(':');
    directory.remove_prefix(std::min(device.size() + 1, directory.size()));
  }
  if (!directory.empty()) {
    path.append(parts.rooted != 0 ? "[" : "[.");
    for (const char c : directory) path.put(c == '/' ? '.' : c);
    path.put(']');
  }
  path.append(text_of(parts.file_name));
}

// With forward slashes.
void write_drive_path(ByteWriter& path, const lpuparts& parts) {
  const std::string_view first =
      text_of(parts.directory != nullptr ? parts.directory : parts.file_name);
  const bool has_drive = first.size() >= 2 && first[1] == ':';
  const bool from_root = parts.rooted != 0 && !has_drive;
  if (!is_local(parts.host)) {
    path.append("//");
    path.append(parts.host);
    if (parts.directory != nullptr || (parts.file_name != nullptr && parts.rooted != 0)) {
      path.put('/');
    }
  } else if (from_root) {
    path.put('/');
  }
  path.append(text_of(parts.directory));
  if (parts.directory != nullptr && parts.file_name != nullptr) path.put('/');
  path.append(text_of(parts.file_name));
}

}  // namespace

char* lpuospath(const lpuparts& parts, std::span<char> output, ub4 style) {
  ByteWriter path(output.first(output.size() - 1));
  char* const start = output.data();
  switch (style) {
    case LPU_PATH_DEFAULT:
    case LPU_PATH_SYSTEM: write_system_path(path, parts); break;
    case LPU_PATH_DEVICE:
      write_device_path(path, parts);
      std::transform(start, start + path.size(), start, ascii::to_upper<char>);
      break;
    case LPU_PATH_DRIVE:
      write_drive_path(path, parts);
      std::replace(start, start + path.size(), '/', '\\');
      break;
    default: return nullptr;
  }
  return path.terminate() ? start : nullptr;
}

}  // namespace tessel::url

using namespace tessel::url;

char* lpupath(const char* url, char* output, ub4 style) {
  char work[LPU_TEXT_SIZE];
  lpuparts parts;
  if (output == nullptr || !lpuparse(url, work, &parts) || !is_local(parts.host)) return nullptr;
  const std::string_view scheme = parts.scheme != nullptr ? parts.scheme : "file";
  if (scheme != "file" && scheme != "cache") return nullptr;
  if (lpuospath(parts, {output, LPU_TEXT_SIZE}, style) == nullptr) return nullptr;
  // Decoded, it would end the path early, and so name another file.
  if (std::string_view(output).find("%00") != kNowhere) return nullptr;
  return lpudecode(output);
}
