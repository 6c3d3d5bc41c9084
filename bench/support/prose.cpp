/*
 * Cuts a compressed FAQ into distinct short phrases for use as test values. The file is unpacked,
 * its lines are filtered and joined into one string, and column_values() walks that string word by
 * word, taking a few words at a time. A set drops repeats before the phrases are shuffled. A file
 * that cannot be opened ends in an exception.
 */
#include "support/prose.h"

#include <zlib.h>

#include <algorithm>
#include <random>
#include <set>
#include <sstream>
#include <stdexcept>

namespace tessel::bench {
namespace {

constexpr size_t kMostValues = 3000;
constexpr size_t kFewestWords = 2;
constexpr size_t kMostWords = 5;
constexpr size_t kCharactersInJapaneseWord = 3;

bool is_ascii(char byte) { return (byte & 0x80) == 0; }
bool is_continuation(char byte) { return (byte & 0xC0) == 0x80; }

std::string read_faq(std::string_view language) {
  const std::string path =
      "/usr/share/doc/debian/FAQ/debian-faq." + std::string(language) + ".txt.gz";
  gzFile file = gzopen(path.c_str(), "rb");
  if (file == nullptr) throw std::runtime_error("cannot read " + path);
  std::string text;
  char block[4096];
  for (int size; (size = gzread(file, block, sizeof block)) > 0;) text.append(block, size);
  gzclose(file);
  return text;
}

// The text as one line with single blanks. A translation keeps some paragraphs in English: those,
// and the listings, are left out.
std::string running_text(std::string_view language) {
  std::istringstream file(read_faq(language));
  std::string text;
  for (std::string line; std::getline(file, line);) {
    // A no-break space takes two bytes in UTF-8, and both must go.
    for (size_t at; (at = line.find("\u00A0")) != std::string::npos;) line.replace(at, 2, " ");
    if (language != "en" && std::all_of(line.begin(), line.end(), is_ascii)) continue;
    std::istringstream words(line);
    for (std::string word; words >> word;) text += word + " ";
    if (language == "ja" && text.ends_with(' ')) text.pop_back();  // lines break inside words
  }
  return text;
}

size_t end_of_word(const std::string& text, size_t at, std::string_view language) {
  // In Japanese text a run of ASCII is one word, ending at a blank or at the first other
  // character.
  if (language != "ja" || is_ascii(text[at])) {
    const auto ends_word = [&](char byte) {
      return byte == ' ' || (language == "ja" && !is_ascii(byte));
    };
    return std::find_if(text.begin() + at, text.end(), ends_word) - text.begin();
  }
  for (size_t i = 0; i < kCharactersInJapaneseWord && !is_ascii(text[at]); ++i) {
    // Moves over a lead byte and its continuation bytes. The string's closing NUL is ASCII, so
    // both loops stop there without a test of the length.
    do ++at;
    while (is_continuation(text[at]));
  }
  return at;
}

}  // namespace

std::vector<std::string> column_values(std::string_view language) {
  const std::string text = running_text(language);
  std::mt19937 random;
  std::set<std::string> different;
  for (size_t at = 0; at < text.size();) {
    const size_t start = at;
    size_t end = at;
    // 2 + random() % 4 gives two to five words.
    size_t words = kFewestWords + random() % (kMostWords - kFewestWords + 1);
    for (; words > 0 && at < text.size(); --words) {
      end = end_of_word(text, at, language);
      // Only `at` skips the blank, so a value never ends with the one after its last word.
      at = text[end] == ' ' ? end + 1 : end;
    }
    different.insert(text.substr(start, end - start));
  }
  std::vector<std::string> values(different.begin(), different.end());
  // The set is sorted, so cutting it before the shuffle would keep only the values that sort
  // first.
  std::shuffle(values.begin(), values.end(), random);
  values.resize(std::min(values.size(), kMostValues));
  return values;
}

}  // namespace tessel::bench
