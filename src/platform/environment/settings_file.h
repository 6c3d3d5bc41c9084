// What the env file and the base table share: both are read by lines, with comments after "#".
#pragma once

#include <tesselcore/os_file.h>

#include <cctype>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "base/utf8.h"
#include "platform/environment/setting.h"
#include "platform/system/shortage.h"

namespace tessel::platform {

inline constexpr size_t kSettingSize = 1024;  // of a directory's name, with its terminator

inline bool is_white_space(char c) { return std::isspace(static_cast<unsigned char>(c)) != 0; }

inline std::string_view trimmed(std::string_view text) {
  while (!text.empty() && is_white_space(text.front())) text.remove_prefix(1);
  while (!text.empty() && is_white_space(text.back())) text.remove_suffix(1);
  return text;
}

class SettingsFile {
 public:
  SettingsFile() = default;
  SettingsFile(const SettingsFile&) = delete;
  SettingsFile& operator=(const SettingsFile&) = delete;
  ~SettingsFile() {
    // The second call frees a handle whose close failed.
    if (stream_ != nullptr && SlfFclose(stream_, nullptr, 0) != 0) SlfFclose(stream_, nullptr, 0);
  }

  bool open(const char* name, const char* directory) {
    SlosError error = {};
    stream_ = SlfFopen(name, directory, SLF_READ, 0, SLF_NAMED_FILE, &error, 0);
    shortage_ = stream_ == nullptr && is_shortage(error.os_error) ? error.os_error : 0;
    return stream_ != nullptr;
  }

  // The error number of an open() that failed and says nothing about the file, or 0.
  int shortage() const { return shortage_; }

  // The next line, without its comment and outer white space; nothing at the end of the file. A
  // line longer than `buffer` comes in pieces.
  std::optional<std::string_view> next_line(std::span<char> buffer) {
    if (SlfFgts(stream_, buffer.data(), buffer.size(), nullptr) != 0) return std::nullopt;
    std::string_view line = buffer.data();
    if (std::exchange(is_at_start_, false)) line = utf8::without_byte_order_mark(line);
    return trimmed(line.substr(0, line.find('#')));
  }

 private:
  SlfStream* stream_ = nullptr;
  int shortage_ = 0;
  bool is_at_start_ = true;
};

}  // namespace tessel::platform
