#include "diaglog/log_directory.h"

#include <tesselcore/os_file.h>

#include <cerrno>
#include <optional>
#include <tuple>

#include "base/byte_writer.h"
#include "base/decimal.h"
#include "platform/environment/setting.h"
#include "platform/files/path.h"
#include "platform/system/file_system.h"

namespace tessel::diaglog {
namespace {

using platform::FileStatus;

constexpr char kCurrentName[] = "log.xml";
constexpr std::string_view kPrefix = "log";
constexpr std::string_view kSuffix = ".xml";
constexpr unsigned kDirectoryPermissions = 0770;

// Null counts as an empty name.
constexpr auto join = platform::join_path<sizeof(Path)>;

// "log", any number of digits, ".xml".
bool is_log_name(std::string_view name) {
  if (!name.starts_with(kPrefix)) return false;
  name.remove_prefix(kPrefix.size());
  return name.substr(leading_digits(name).count) == kSuffix;
}

struct LogFile {
  FileStatus status;
  bool is_current;
  Path path;

  // Files can share a time, whose steps are coarser than they look: then the names decide.
  auto order() const {
    return std::tuple(status.st_mtim.tv_sec, status.st_mtim.tv_nsec, is_current,
                      std::string_view(path));
  }
};

struct Census {
  uint64_t total_kib = 0;
  std::optional<LogFile> oldest;
};

bool count_log_files(const char* directory, Census& census) {
  platform::DirectoryNames names(directory);
  if (!names.is_open()) return false;
  for (std::string_view name; !(name = names.next()).empty();) {
    if (!is_log_name(name)) continue;
    LogFile file{.is_current = name == kCurrentName};
    if (!join(file.path, directory, name.data())) return false;
    if (!platform::get_link_status(file.path, file.status)) {
      if (errno == ENOENT) continue;
      return false;
    }
    if (!file.is_current && !S_ISREG(file.status.st_mode)) continue;
    census.total_kib += file.status.st_size >> 10;
    if (!census.oldest || file.order() < census.oldest->order()) census.oldest = file;
  }
  return true;
}

}  // namespace

bool find_default_directory(Path& path) {
  const platform::Setting<sizeof path - 1> home(platform::kHomeVariable);
  return home.is_set() && join(path, home.c_str(), "logs");
}

bool name_rotated_file(sldmrepository& repository, uint64_t number) {
  char name[32];
  ByteWriter writer(name, sizeof name);
  writer.append(kPrefix);
  writer.append_decimal(number);
  writer.append(kSuffix);
  return writer.terminate() && join(repository.rotated_file, repository.directory, name);
}

bool prune(const sldmrepository& repository) {
  Census census;
  if (!count_log_files(repository.directory, census)) return false;
  const bool has_room = census.total_kib + repository.segment_kib <= repository.bus_stop_kib;
  if (has_room || !census.oldest || census.oldest->is_current) return true;
  return platform::remove_file(census.oldest->path) || errno == ENOENT;
}

}  // namespace tessel::diaglog

using namespace tessel;
using namespace tessel::diaglog;

const char* sldmGetDefPath() {
  static Path path;
  return find_default_directory(path) ? path : nullptr;
}

ub4 sldmOpen(sldmrepository* repository, const char* directory, const char* name) {
  if (repository == nullptr) return ZIR_NULL_POINTER;
  repository->descriptor = -1;
  if (!join(repository->directory, directory, name) ||
      !join(repository->log_file, repository->directory, kCurrentName)) {
    return ZIR_PATH_TOO_LONG;
  }
  FileStatus status;
  const auto is_missing = [&] {
    return !platform::get_status(repository->directory, status) && errno == ENOENT;
  };
  // Another writer may create it first.
  if (is_missing() && !platform::make_directory(repository->directory, kDirectoryPermissions) &&
      is_missing()) {
    return ZIR_DIRECTORY_FAILED;
  }
  repository->is_open = 1;
  return ZIR_OK;
}

ub4 sldmClose(sldmrepository* repository) {
  if (repository == nullptr) return ZIR_NULL_POINTER;
  repository->is_open = 0;
  return ZIR_OK;
}
