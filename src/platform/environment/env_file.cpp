/*
 * Finds settings in a home's env.vlm file, limited to the keys of the white list. The file of
 * VELMAR_HOME is read once, under a lock, and its values are then served from static storage
 * without it; for a home that the caller names, the file is read on each call. Both paths share
 * one line reader, whose visitor decides when to stop.
 */
#include "platform/environment/env_file.h"

#include <tesselcore/environment.h>

#include <atomic>
#include <cstdlib>

#include "base/bytes.h"
#include "platform/environment/settings_file.h"
#include "platform/threads/guards.h"

// A key's position here is its row in kept_values. A key may have at most 31 characters, since
// read_variable() refuses longer names.
const char* const slzgetevarf_wlist[] = {"PXR_ADMIN", "DISABLE_LARCH_FEATURES"};

namespace tessel::platform {
namespace {

constexpr size_t kLongestValue = 1024;
// 31 + 1 + 1024 + 1 = 1057 bytes: key, equals sign, value and terminator.
constexpr size_t kLineSize = kLongestSettingName + 1 + kLongestValue + 1;
constexpr size_t kKeys = std::size(slzgetevarf_wlist);

// The first value of each key, in the order of the white list; complete once `file_was_read`.
constinit char kept_values[kKeys][kLongestValue + 1] = {};
constinit std::atomic<bool> file_was_read = false;
constinit SltsFirstUseMutex reading_mutex = {};

std::optional<size_t> key_index(std::string_view key) {
  for (size_t index = 0; index < kKeys; ++index) {
    if (key == slzgetevarf_wlist[index]) return index;
  }
  return std::nullopt;
}

// Calls visit(key index, value) for each valid line of a home's env file until it returns false.
// Returns false when the file may be there but cannot be opened now.
template <typename Visit>
bool for_each_setting(const char* home, Visit visit) {
  SettingsFile file;
  if (!file.open("env.vlm", home)) return file.shortage() == 0;
  char buffer[kLineSize];
  while (const std::optional<std::string_view> line = file.next_line(buffer)) {
    // Only the first equals sign splits the line, so "PXR_ADMIN = a=b" gives the value "a=b".
    const size_t equals = line->find('=');
    if (equals == std::string_view::npos) continue;
    const std::optional<size_t> index = key_index(trimmed(line->substr(0, equals)));
    const std::string_view value = trimmed(line->substr(equals + 1));
    if (!index || value.empty() || value.size() > kLongestValue) continue;
    if (!visit(*index, value)) break;
  }
  return true;
}

bool read_own_file() {
  const char* home = place_variable(kHomeVariable.data());
  if (home == nullptr || *home == '\0' || std::strlen(home) >= kSettingSize) return false;
  const NoCancellation no_cancellation;
  const LockGuard lock(reading_mutex);
  // Another thread may have read the file while this one waited for the lock.
  if (file_was_read) return true;
  // The flag is set after the last value is written, because env_file_value() reads both without
  // the lock.
  file_was_read = for_each_setting(home, [](size_t index, std::string_view value) {
    // A visited value is never empty, so an empty row means that no line has filled it yet.
    if (kept_values[index][0] == '\0') copy_terminated(kept_values[index], value);
    return true;
  });
  return file_was_read;
}

}  // namespace

std::string_view env_file_value(std::string_view key) {
  if (key == kHomeVariable || (!file_was_read && !read_own_file())) return {};
  const std::optional<size_t> index = key_index(key);
  return index ? kept_values[*index] : std::string_view();
}

int deliver_file_value(std::string_view value, uint32_t& error, char* output, size_t size) {
  if (value.empty()) {
    error = SLZ_ERROR_NOT_FOUND;
    return SLZ_NOT_FOUND;
  }
  // An exact fit is enough, as the value gets no terminator.
  if (value.size() > size) {
    error = SLZ_ERROR_BAD_ARGUMENT;
    return SLZ_FAILED;
  }
  error = 0;
  return static_cast<int>(value.copy(output, size));
}

}  // namespace tessel::platform

using namespace tessel::platform;

int slzgetevarf_ohome(const char* home, size_t home_length, ub4* error, const char* key,
                      size_t key_length, char* value, size_t size) {
  if (error == nullptr) return SLZ_FAILED;
  *error = SLZ_ERROR_BAD_ARGUMENT;
  if (home == nullptr || key == nullptr || value == nullptr) return SLZ_FAILED;
  *error = SLZ_ERROR_NOT_FOUND;
  if (home_length > kSettingSize) return SLZ_FAILED;

  char directory[kSettingSize + 1];
  tessel::copy_terminated(directory, {home, home_length});
  const std::string_view wanted = tessel::bounded_text(key, key_length);
  // Stands when the file cannot be opened or no line matches; *error already holds the code for
  // that.
  int result = SLZ_NOT_FOUND;
  for_each_setting(directory, [&](size_t index, std::string_view found) {
    if (!std::string_view(slzgetevarf_wlist[index]).starts_with(wanted)) return true;
    result = deliver_file_value(found, *error, value, size);
    return false;
  });
  return result;
}
