/*
 * Rewrites the UCA sort names in a text to the versions stated in the machine's Unicode files,
 * which are read once and remembered.
 */
#include "support/sort_versions.h"

#include <fstream>
#include <stdexcept>

namespace tessel::test {
namespace {

// "@version 15.1.0" is "1510".
std::string version_digits(const std::string& file) {
  constexpr std::string_view kMark = "@version ";
  std::ifstream lines("/usr/share/unicode/" + file);
  for (std::string line; std::getline(lines, line);) {
    if (!line.starts_with(kMark)) continue;
    // The mark has no dot, so its length still fits.
    std::erase(line, '.');
    return line.substr(kMark.size());
  }
  throw std::runtime_error(file + " states no version");
}

void replace_version(std::string& text, const std::string& written, const std::string& built) {
  for (const std::string stem : {"UCA", "uca"}) {
    // Stepping past each hit ends the loop even when both versions are equal.
    for (size_t at = 0; (at = text.find(stem + written, at)) != text.npos; ++at) {
      text.replace(at + stem.size(), written.size(), built);
    }
  }
}

}  // namespace

std::string with_built_versions(std::string_view text) {
  std::string result(text);
  // Texts without such names never need the files.
  if (text.find("UCA") == text.npos && text.find("uca") == text.npos) return result;
  static const std::string root = version_digits("cldr/common/uca/allkeys_CLDR.txt");
  static const std::string ducet = version_digits("allkeys.txt");
  // This order matters: if the root's version were 1500, replacing 1400 first would let the other
  // step change it again.
  replace_version(result, "1500", ducet);
  replace_version(result, "1400", root);
  return result;
}

}  // namespace tessel::test
