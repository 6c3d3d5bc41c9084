/*
 * Reads semicolon-separated data files of the Unicode database from the system's folder and turns
 * their hexadecimal fields into text. Records come out as trimmed strings, which the other
 * functions parse into code points and encode as UTF-16, UTF-8 or big-endian bytes.
 */
#include "support/unicode_files.h"

#include <cstdio>
#include <sstream>
#include <stdexcept>

#include "base/utf16.h"

namespace tessel::test {
namespace {

std::string unicode_file(const std::string& name) {
  const std::string command =
      (name.ends_with(".bz2") ? "bzcat" : "cat") + (" /usr/share/unicode/" + name);
  FILE* pipe = popen(command.c_str(), "r");
  if (pipe == nullptr) throw std::runtime_error("cannot run " + command);
  std::string content;
  char block[65536];
  while (const size_t count = std::fread(block, 1, sizeof block, pipe))
    content.append(block, count);
  // A missing file shows only here, in the command's exit status, since popen succeeds once the
  // shell has started.
  if (pclose(pipe) != 0) throw std::runtime_error("failed: " + command);
  return content;
}

}  // namespace

std::vector<std::vector<std::string>> unicode_records(const std::string& name) {
  std::vector<std::vector<std::string>> records;
  std::istringstream file(unicode_file(name));
  for (std::string line; std::getline(file, line);) {
    line.resize(std::min(line.size(), line.find('#')));
    if (line.find(';') == std::string::npos) continue;
    std::vector<std::string>& fields = records.emplace_back();
    // The added semicolon keeps an empty last field: "0041;" gives "0041" and "", where getline
    // alone would drop the second.
    std::istringstream rest(line + ";");
    for (std::string field; std::getline(rest, field, ';');) {
      field.erase(0, field.find_first_not_of(' '));
      // For a blank field the search gives npos, and adding 1 wraps to 0, so everything is erased.
      field.erase(field.find_last_not_of(' ') + 1);
      fields.push_back(field);
    }
  }
  return records;
}

std::u32string code_points(std::string_view field) {
  std::u32string text;
  std::istringstream words{std::string(field)};
  for (uint32_t value; words >> std::hex >> value;) text += static_cast<char32_t>(value);
  return text;
}

std::pair<char32_t, char32_t> code_point_range(std::string_view field) {
  const size_t dots = field.find("..");
  // Without dots the whole field is parsed: "0041..005A" gives 41 and 5A, "00AA" gives AA twice. A
  // field without a number throws std::out_of_range.
  const char32_t first = code_points(field.substr(0, dots)).at(0);
  return {first, dots == field.npos ? first : code_points(field.substr(dots + 2)).at(0)};
}

std::u16string to_utf16(std::u32string_view text) {
  std::u16string units;
  for (const char32_t value : text) {
    if (value >= kFirstSupplementary) units += high_surrogate(value);
    units += value >= kFirstSupplementary ? low_surrogate(value) : static_cast<char16_t>(value);
  }
  return units;
}

std::string to_utf8(std::u32string_view text) {
  std::string bytes;
  for (const char32_t value : text) {
    const int trails = (value >= 0x80) + (value >= 0x800) + (value >= 0x10000);
    // The shifted mask leaves the lead byte's marker in its low eight bits. U+6F22 has two trails:
    // 0xE0 | 6 gives E6, then BC and A2 follow.
    bytes += static_cast<char>((trails == 0 ? 0 : 0xFF80 >> trails) | value >> (6 * trails));
    for (int i = trails; i-- > 0;) bytes += static_cast<char>(0x80 | (value >> (6 * i) & 0x3F));
  }
  return bytes;
}

std::string to_big_endian(std::u16string_view text) {
  std::string bytes;
  for (const char16_t unit : text) bytes += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
  return bytes;
}

}  // namespace tessel::test
