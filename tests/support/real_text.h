// Real text in many languages, in UTF-8: the keywords and names of CLDR's annotations.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace tessel::test {

// Some ten thousand words and short phrases of a language ("en", "fr", "ru", "ja", "zh" ...).
std::vector<std::string> real_phrases(std::string_view language);

// Those phrases, joined by blanks and repeated as needed, up to the last that fits in `size` bytes.
std::string real_text(std::string_view language, size_t size);

}  // namespace tessel::test
