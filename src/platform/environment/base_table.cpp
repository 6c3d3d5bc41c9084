/*
 * Looks up a home's line in the base table, taken from /etc or else from the home's own install
 * folder, and copies its fields into the caller's entry. The look-up for VELMAR_HOME goes through
 * the same search and keeps its outcome for the life of the process, be it an entry or the lack of
 * one. An outcome of SLZ_FAILED is not kept, so the next call tries again.
 */
#include "platform/environment/base_table.h"

#include "base/byte_writer.h"
#include "platform/environment/setting.h"

namespace tessel::platform {
namespace {

constexpr const char* kTableName = "vlmbasetab";
constexpr std::string_view kTableFolder = "/install";
// 1024 - 8 - 1 = 1015, so that a home, "/install" and a terminator fit a buffer of kSettingSize.
constexpr size_t kLongestHome = kSettingSize - kTableFolder.size() - 1;
constexpr size_t kLineSize = 3072;
constexpr int kMostLines = 4096;
constexpr size_t kNone = std::string_view::npos;

constinit Kept<BaseEntry> own_entry;
constinit std::atomic<bool> own_entry_is_absent = false;

// The texts point into the buffer that was parsed, so they last only until the next line is read
// into it.
struct Line {
  std::string_view home;
  std::string_view base;
  std::string_view home_name;
  bool read_only;
};

// "home:base" or "home:base:name:flag". With only two colons, the second belongs to the base.
std::optional<Line> parse_line(std::string_view text) {
  while (text.ends_with(':')) text = trimmed(text.substr(0, text.size() - 1));
  // Final colons are gone by now, so "/h:" has no colon left and is no entry.
  const size_t first = text.find(':');
  if (first == kNone) return std::nullopt;
  Line line = {.home = text.substr(0, first), .base = text.substr(first + 1)};

  const size_t second = text.find(':', first + 1);
  const size_t third = second == kNone ? kNone : text.find(':', second + 1);
  if (third == kNone) return line;
  line.base = text.substr(first + 1, second - first - 1);
  line.home_name = text.substr(second + 1, third - second - 1);
  line.read_only = text.substr(third + 1).starts_with('Y');
  if (line.home_name.empty()) return std::nullopt;
  return line;
}

bool open_table(SettingsFile& table, std::string_view home) {
  if (table.open(kTableName, "/etc")) return true;
  // A table may exist in /etc after all, so the home's own must not answer in its place.
  if (table.shortage() != 0) return false;
  char folder[kSettingSize];
  ByteWriter path(folder);
  path.append(home);
  path.append(kTableFolder);
  return path.terminate() && table.open(kTableName, folder);
}

}  // namespace

int find_base_entry(SlosPayload& payload, std::string_view home, BaseEntry& entry) {
  if (home.size() > kLongestHome) return report_at(payload, SLZ_CODE_TOO_LONG, 0, 4, SLZ_FAILED);
  SettingsFile table;
  if (!open_table(table, home)) {
    report_at(payload, SLZ_CODE_TOO_LONG, 0, 6, SLZ_NOT_FOUND);
    // Set after report_at(), which overwrites the whole payload.
    payload.os_error = table.shortage();
    return table.shortage() != 0 ? SLZ_FAILED : SLZ_NOT_FOUND;
  }

  size_t base_length = 0;
  char buffer[kLineSize];
  for (int count = 0; count < kMostLines; ++count) {
    const std::optional<std::string_view> text = table.next_line(buffer);
    if (!text) break;
    const std::optional<Line> line = parse_line(*text);
    // The search goes on after a match, so the last matching line wins: with "/h:/a" and then
    // "/h/:/b", the base is /b.
    if (!line || without_final_slashes(line->home) != without_final_slashes(home)) continue;
    if (line->base.size() >= kSettingSize || line->home_name.size() >= kSettingSize) {
      return report_at(payload, SLZ_CODE_TOO_LONG, 0, 0, SLZ_FAILED);
    }
    base_length = copy_terminated(entry.base, line->base);
    copy_terminated(entry.home_name, line->home_name);
    entry.read_only = line->read_only;
  }
  // Also reached when the last matching line has an empty base, as in "/h::n:Y".
  if (base_length == 0) return report_at(payload, SLZ_CODE_NO_VALUE, 0, 4, SLZ_NOT_FOUND);
  return static_cast<int>(base_length);
}

int find_own_base_entry(SlosPayload& payload, BaseEntry& entry) {
  if (const BaseEntry* kept = own_entry.get()) {
    entry = *kept;
    return static_cast<int>(std::strlen(entry.base));
  }
  if (own_entry_is_absent) return report_at(payload, SLZ_CODE_NO_VALUE, 0, 2, SLZ_NOT_FOUND);

  char home[kLongestHome];
  const int length = read_setting(kHomeVariable, home);
  if (length < 0) return report_at(payload, SLZ_CODE_NO_VALUE, 0, 3, length);

  const int result = find_base_entry(payload, std::string_view(home, length), entry);
  if (result > 0) own_entry.keep(entry);
  if (result == SLZ_NOT_FOUND) own_entry_is_absent = true;
  return result;
}

}  // namespace tessel::platform
