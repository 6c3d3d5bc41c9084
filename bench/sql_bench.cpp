// LIKE and INSTR against memmem, on real text in UTF-8.
#include <tesselcore/sql.h>

#include <cstring>
#include <random>

#include "support/compare.h"
#include "support/locale.h"
#include "support/real_text.h"

namespace tessel::bench {
namespace {

constexpr double kTarget = 2;

const test::Locale& utf8() {
  static const test::Locale locale("AMERICAN_AMERICA.AL32UTF8");
  return locale;
}

// Runs a search over all the rows.
template <typename Search>
auto over(const std::vector<std::string>& rows, Search search) {
  return [rows, search] {
    size_t found = 0;
    for (const std::string& row : rows) found += search(row);
    return found;
  };
}

// Values of a column, of 10 to 100 bytes: phrases in a row, with `word` anywhere among them.
std::vector<std::string> column_values(const std::string& language, const std::string& word) {
  constexpr size_t kValues = 10000;
  const std::vector<std::string> phrases = test::real_phrases(language);
  std::mt19937 random(15);
  std::vector<std::string> values;
  while (values.size() < kValues) {
    const size_t count = 1 + random() % 8;
    const size_t place = random() % (count + 1);
    std::string value;
    for (size_t index = 0; index <= count; ++index) {
      if (index != 0) value += ' ';
      value += index == place ? word : phrases[random() % phrases.size()];
    }
    if (value.size() >= 10 && value.size() <= 100) values.push_back(value);
  }
  return values;
}

void compare_searches(const std::string& what, const std::vector<std::string>& rows,
                      const std::string& word) {
  const lxhnd* handle = utf8().handle();
  lxglo* glo = utf8().glo();
  const auto peer = over(rows, [word](const std::string& row) {
    return memmem(row.data(), row.size(), word.data(), word.size()) != nullptr;
  });
  const auto like = [=, pattern = "%" + word + "%"](const std::string& row) {
    lxkstatus status = 0;
    return lxkLike(row.data(), row.size(), pattern.data(), pattern.size(), nullptr, 0, 0, 0, 0, 0,
                   nullptr, 0, &status, handle, glo);
  };
  const auto instr = [=](const std::string& row) {
    return lxkInstr(row.data(), row.size(), word.data(), word.size(), 1, 1, 0, handle, glo);
  };
  compare("LIKE '%word%', " + what, "memmem", kTarget, over(rows, like), peer);
  compare("INSTR, " + what, "memmem", kTarget, over(rows, instr), peer);
}

}  // namespace

void add_comparisons() {
  const std::pair<std::string, std::string> words[] = {
      {"en", "harbour"}, {"ru", "пристань"}, {"ja", "波止場"}};
  for (const auto& [language, word] : words) {
    compare_searches(language + ", at the end of 4 KB", {test::real_text(language, 4000) + word},
                     word);
    compare_searches(language + ", short rows", test::real_phrases(language), word);
    compare_searches(language + ", 10-100 bytes with the word", column_values(language, word),
                     word);
    compare_searches(language + ", 10-100 bytes without it", column_values(language, ""), word);
  }
}

}  // namespace tessel::bench
