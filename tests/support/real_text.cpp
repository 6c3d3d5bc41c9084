/*
 * Collects the phrases of a CLDR annotation file line by line, and strings them together into a
 * text of a wanted size.
 */
#include "support/real_text.h"

#include <sstream>

#include "support/temporary_folder.h"

namespace tessel::test {

std::vector<std::string> real_phrases(std::string_view language) {
  constexpr std::string_view kSeparator = " | ";
  std::istringstream file(
      read_file("/usr/share/unicode/cldr/common/annotations/" + std::string(language) + ".xml"));
  std::vector<std::string> phrases;
  for (std::string line; std::getline(file, line);) {
    const size_t end = line.find("</annotation>");
    if (end == std::string::npos) continue;
    // Searching backwards from the closing tag finds the end of the opening tag, whatever
    // attributes it has.
    const size_t start = line.rfind("\">", end) + 2;
    // With a separator added, the last phrase ends like the others, and the loop needs no special
    // case.
    const std::string list = line.substr(start, end - start) + std::string(kSeparator);
    for (size_t at = 0, next; (next = list.find(kSeparator, at)) != std::string::npos;
         at = next + kSeparator.size()) {
      if (next > at) phrases.push_back(list.substr(at, next - at));
    }
  }
  return phrases;
}

std::string real_text(std::string_view language, size_t size) {
  const std::vector<std::string> phrases = real_phrases(language);
  std::string text;
  for (size_t i = 0;; ++i) {
    const std::string& phrase = phrases.at(i % phrases.size());
    // The 1 is the blank that follows the phrase.
    if (text.size() + phrase.size() + 1 > size) return text;
    text += phrase + " ";
  }
}

}  // namespace tessel::test
