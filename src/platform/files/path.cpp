#include "platform/files/path.h"

#include <tesselcore/os_file.h>

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "base/byte_writer.h"
#include "platform/files/failure.h"

namespace tessel::platform {
namespace {

// The text must leave a byte free beyond its terminator.
bool join(std::span<char> buffer, const char* directory, const char* name, const char* extension) {
  ByteWriter path(buffer);
  if (directory != nullptr) append_folder(path, directory);
  if (name != nullptr) path.append(name);
  if (extension != nullptr) {
    path.put('.');
    path.append(extension);
  }
  return path.fill('\0', 2);
}

void store_part(char* output, std::string_view part) {
  copy_terminated({output, part.size() + 1}, part);
}

}  // namespace

bool FullName::build(const char* name, const char* directory, SlosError* error,
                     const char* location) {
  if (join(text_, directory, name, nullptr)) return true;
  slosFillErr(error, SLOS_NAME_TOO_LONG, 0, "file name too long", location);
  return false;
}

PathForm form_of_path(std::string_view path) {
  char plain[PATH_MAX];
  ByteWriter writer(plain);
  for (size_t i = 0; i < path.size(); ++i) {
    const bool is_last = i + 1 == path.size();
    const bool is_extra_slash =
        path[i] == '/' && (is_last ? writer.size() != 0 : path[i + 1] == '/');
    if (!is_extra_slash) writer.put(path[i]);
  }
  if (!writer.terminate()) {
    errno = ENAMETOOLONG;
    return PathForm::kUnresolved;
  }
  char resolved[PATH_MAX];
  if (realpath(plain, resolved) == nullptr) return PathForm::kUnresolved;
  return writer.text() == resolved ? PathForm::kCanonical : PathForm::kNotCanonical;
}

}  // namespace tessel::platform

using namespace tessel::platform;

int Slfgfn(const char* name, const char* directory, const char* extension, const void*,
           char* buffer, size_t size, SlosError* error) {
  std::fill_n(buffer, size, '\0');
  if (join({buffer, size}, directory, name, extension)) return 0;
  std::fill_n(buffer, size, '\0');
  return report_refusal(error, "Buffer too short", "Slfgfn");
}

int Slfpfn(char* name, char* directory, char* extension, char* version, const char* path,
           const void*) {
  std::string_view rest = path + std::strspn(path, " ");
  rest = rest.substr(0, rest.find_last_not_of(' ') + 1);

  const size_t name_start = rest.rfind('/') + 1;
  store_part(directory, rest.substr(0, name_start));
  rest.remove_prefix(name_start);

  const size_t dot = rest.find('.');
  store_part(name, rest.substr(0, dot));
  store_part(extension, dot == std::string_view::npos ? "" : rest.substr(dot + 1));
  store_part(version, "");
  return 0;
}
