#include "diaglog/log_directory.h"

#include <tesselcore/os_file.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <optional>

#include "base/byte_writer.h"
#include "base/decimal.h"
#include "platform/environment/setting.h"
#include "platform/files/path.h"
#include "platform/system/file_system.h"

namespace tessel::diaglog {
namespace {

using platform::FileStatus;

constexpr char kCurrentName[] = "log.xml";
constexpr char kLongestRotatedName[] = "log9999999999.xml";
constexpr std::string_view kPrefix = "log";
constexpr std::string_view kSuffix = ".xml";
constexpr unsigned kDirectoryPermissions = 0770;

// Null counts as an empty name.
constexpr auto join = platform::join_path<sizeof(Path)>;

constexpr uint64_t kCurrentFile = UINT64_MAX;
constexpr uint64_t kLargestNumber = 9'999'999'999;  // that the paths are sure to have room for

// The number in "log", any number of digits, ".xml". The current file, which has none, counts as
// the last.
std::optional<uint64_t> number_in(std::string_view name) {
  if (!name.starts_with(kPrefix)) return std::nullopt;
  name.remove_prefix(kPrefix.size());
  const DigitRun digits = leading_digits(name);
  if (name.substr(digits.count) != kSuffix) return std::nullopt;
  return digits.count != 0 ? digits.value : kCurrentFile;
}

struct LogFile {
  uint64_t number;
  uint64_t kib;
  char name[NAME_MAX + 1];

  bool is_current() const { return number == kCurrentFile; }
  bool operator<(const LogFile& other) const { return number < other.number; }
};

// The size of a directory's log files, and the oldest few, so that one reading of it serves for
// several removals.
class Census {
 public:
  bool take(const char* directory) {
    platform::DirectoryNames names(directory);
    if (!names.is_open()) return false;
    for (std::string_view name; !(name = names.next()).empty();) {
      const std::optional<uint64_t> number = number_in(name);
      if (!number) continue;
      Path path;
      FileStatus status;
      if (!join(path, directory, name.data())) return false;
      if (platform::get_link_status(path, status)) {
        count(*number, name, status);
      } else if (errno != ENOENT) {
        return false;
      }
    }
    return true;
  }

  uint64_t total_kib() const { return total_kib_; }
  std::span<const LogFile> oldest() const { return {oldest_, known_}; }

 private:
  static constexpr size_t kMostKnown = 16;

  void count(uint64_t number, std::string_view name, const FileStatus& status) {
    LogFile file{number, static_cast<uint64_t>(status.st_size) >> 10};
    if (!file.is_current() && !S_ISREG(status.st_mode)) return;
    copy_terminated(file.name, name);
    total_kib_ += file.kib;
    LogFile* last = oldest_ + known_;
    *last = file;
    std::rotate(std::upper_bound(oldest_, last, file), last, last + 1);
    if (known_ < kMostKnown) ++known_;
  }

  uint64_t total_kib_ = 0;
  size_t known_ = 0;
  LogFile oldest_[kMostKnown + 1];  // in order; the last is room for a newcomer
};

}  // namespace

bool find_default_directory(Path& path) {
  const platform::Setting<sizeof path - 1> home(platform::kHomeVariable);
  return home.is_set() && join(path, home.c_str(), "logs");
}

uint64_t next_number(const sldmrepository& repository, int64_t time) {
  uint64_t next = std::max<int64_t>(time, 0);
  platform::DirectoryNames names(repository.directory);
  if (!names.is_open()) return next;
  for (std::string_view name; !(name = names.next()).empty();) {
    const uint64_t number = number_in(name).value_or(0);
    if (number < kLargestNumber) next = std::max(next, number + 1);
  }
  return next;
}

bool name_rotated_file(sldmrepository& repository, uint64_t number) {
  char name[32];
  ByteWriter writer(name, sizeof name);
  writer.append(kPrefix);
  writer.append_decimal(number);
  writer.append(kSuffix);
  return writer.terminate() && join(repository.rotated_file, repository.directory, name);
}

bool ensure_directory(const sldmrepository& repository) {
  FileStatus status;
  const auto is_missing = [&] {
    return !platform::get_status(repository.directory, status) && errno == ENOENT;
  };
  // Another writer may create it first.
  return !is_missing() || platform::make_directory(repository.directory, kDirectoryPermissions) ||
         !is_missing();
}

// A file that another writer has removed first is gone from the total all the same.
bool prune(const sldmrepository& repository) {
  while (true) {
    Census census;
    if (!census.take(repository.directory)) return false;
    uint64_t needed_kib = census.total_kib() + repository.segment_kib;
    for (const LogFile& file : census.oldest()) {
      if (needed_kib <= repository.bus_stop_kib || file.is_current()) return true;
      Path path;
      if (!join(path, repository.directory, file.name)) return false;
      if (!platform::remove_file(path) && errno != ENOENT) return false;
      needed_kib -= file.kib;
    }
    if (census.oldest().empty()) return true;
  }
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
  Path rotated;  // has to fit as well, or the log could not go on after its first segment
  if (!join(repository->directory, directory, name) ||
      !join(repository->log_file, repository->directory, kCurrentName) ||
      !join(rotated, repository->directory, kLongestRotatedName)) {
    return ZIR_PATH_TOO_LONG;
  }
  if (!ensure_directory(*repository)) return ZIR_DIRECTORY_FAILED;
  repository->is_open = 1;
  return ZIR_OK;
}

ub4 sldmClose(sldmrepository* repository) {
  if (repository == nullptr) return ZIR_NULL_POINTER;
  repository->is_open = 0;
  return ZIR_OK;
}
