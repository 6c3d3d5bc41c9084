// Running prose, with capitals, digits and punctuation as they come: the Debian FAQ and its
// translations, cut into values such as a table's column holds.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace tessel::bench {

// Up to 3,000 different values of two to five words, in UTF-8 and in no order; the same on every
// call. `language` is "en", "fr", "ru" or "ja", where every three characters count as a word.
std::vector<std::string> column_values(std::string_view language);

}  // namespace tessel::bench
