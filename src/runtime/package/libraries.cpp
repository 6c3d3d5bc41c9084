#include "runtime/package/libraries.h"

#include <tesselcore/os_calls.h>
#include <tesselcore/packed_file.h>

#include <optional>

#include "base/byte_writer.h"
#include "base/decimal.h"
#include "platform/environment/setting.h"
#include "platform/system/file_system.h"
#include "platform/system/process_image.h"

namespace tessel::runtime {
namespace {

constexpr size_t kPathSize = 1024;
constexpr std::string_view kBeforeVersion = ".so.";
constexpr std::string_view kClientLibrary = "libtessel.so.19.1";

// Takes a decimal number off the front of `text`.
std::optional<uint32_t> take_number(std::string_view& text) {
  const DigitRun number = leading_digits(text);
  if (number.count == 0 || number.value > UINT32_MAX) return std::nullopt;
  text.remove_prefix(number.count);
  return static_cast<uint32_t>(number.value);
}

struct VersionSearch {
  std::string_view prefix;  // up to the major version
  uint32_t major = 0;
  bool found = false;
  std::optional<uint32_t> best_minor;

  void consider(std::string_view name) {
    if (!name.starts_with(prefix)) return;
    name.remove_prefix(prefix.size());
    if (take_number(name) != major) return;
    found = true;
    if (!name.starts_with('.')) return;
    name.remove_prefix(1);
    best_minor = std::max(best_minor, take_number(name));
  }
};

void* open_newest_version(const char* directory, std::string_view file_name) {
  const size_t marker = file_name.find(kBeforeVersion);
  if (marker == std::string_view::npos) return nullptr;
  VersionSearch search{file_name.substr(0, marker + kBeforeVersion.size())};
  file_name.remove_prefix(search.prefix.size());
  const std::optional<uint32_t> major = take_number(file_name);
  if (!major) return nullptr;
  search.major = *major;
  platform::DirectoryNames names(directory);
  if (!names.is_open()) return nullptr;
  for (std::string_view name = names.next(); !name.empty(); name = names.next()) {
    search.consider(name);
  }
  if (!search.found) return nullptr;

  char buffer[kPathSize];
  ByteWriter path(buffer, sizeof buffer);
  path.append(directory);
  path.put('/');
  path.append(search.prefix);
  path.append_decimal(search.major);
  if (search.best_minor) {
    path.put('.');
    path.append_decimal(*search.best_minor);
  }
  return path.terminate() ? platform::open_library(buffer) : nullptr;
}

void* open_in(std::string_view directory, std::string_view name) {
  char buffer[kPathSize];
  ByteWriter path(buffer, sizeof buffer);
  path.append(directory);
  path.put('/');
  path.append(name);
  return path.terminate() ? platform::open_library(buffer) : nullptr;
}

}  // namespace

void* open_under_install_root(std::string_view path) {
  char buffer[kPathSize];
  const int root_length = platform::read_setting(platform::kHomeVariable, buffer);
  if (root_length <= 0) return nullptr;
  ByteWriter rest(buffer + root_length, sizeof buffer - root_length);
  rest.put('/');
  rest.append(path);
  if (!rest.terminate()) return nullptr;
  char* slash = std::strrchr(buffer, '/');
  *slash = '\0';
  return open_newest_version(buffer, slash + 1);
}

void* open_beside_core(std::string_view name) {
  const char* core = platform::own_library_path();
  if (lfvIsDefault() != 0 || core == nullptr) return nullptr;
  const char* slash = std::strrchr(core, '/');
  const std::string_view directory = slash != nullptr ? std::string_view(core, slash - core) : ".";
  void* client = open_in(directory, kClientLibrary);
  if (client == nullptr) return nullptr;
  ssOswDlclose(client);

  void* library = open_in(directory, name);
  if (library == nullptr || lfvIsOHSet() != 0) return library;
  char home[kPathSize];  // the directory fits: a longer path did
  copy_terminated(home, directory);
  if (lfvSetOHome(home) == 0) return library;
  ssOswDlclose(library);
  return nullptr;
}

}  // namespace tessel::runtime
