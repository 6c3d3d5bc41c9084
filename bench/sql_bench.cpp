// LIKE and INSTR on real text in UTF-8: in binary against memmem, under a collation against ICU's
// string search; and how their time grows with the text. Letter case under various settings.
#include <tesselcore/collation_match.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/sql.h>
#include <tesselcore/text.h>
#include <unicode/unistr.h>
#include <unicode/usearch.h>
#include <unicode/ustring.h>

#include <cstring>
#include <random>

#include "support/growth.h"
#include "support/locale.h"
#include "support/prose.h"
#include "support/real_text.h"

namespace tessel::bench {
namespace {

constexpr double kTarget = 2;

// Built at the first call and kept to the end, so closures may hold its handle and glo after the
// function that made them has returned.
const test::Locale& utf8() {
  static const test::Locale locale("AMERICAN_AMERICA.AL32UTF8");
  return locale;
}

// Runs a search over all the rows.
template <typename Search>
auto over(const std::vector<std::string>& rows, Search search) {
  // The rows are copied into the closure, so a caller may pass a temporary. The results are added
  // up whatever they mean, so the sum is a number of matches only where each result is 0 or 1. It
  // makes the closure depend on every call.
  return [rows, search] {
    size_t found = 0;
    for (const std::string& row : rows) found += search(row);
    return found;
  };
}

// Values of a column, of 10 to 100 bytes: phrases in a row, with `word` anywhere among them.
std::vector<std::string> phrases_with(const std::string& language, const std::string& word) {
  constexpr size_t kValues = 10000;
  const std::vector<std::string> phrases = test::real_phrases(language);
  std::mt19937 random(15);
  std::vector<std::string> values;
  // Rows of the wrong length are drawn again until 10000 fit, so the language needs phrases that
  // can make a row of 10 to 100 bytes; without them the loop would not end.
  while (values.size() < kValues) {
    const size_t count = 1 + random() % 8;
    const size_t place = random() % (count + 1);
    std::string value;
    // There is one place more than there are phrases, for the word: a count of 3 and a place of 1
    // give phrase, word, phrase, phrase. An empty word still takes its place, and leaves only the
    // blanks around it.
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

// The usual loop for bytes, which goes back to the last percent sign.
bool like_by_loop(const char* text, const char* pattern) {
  const char* retry_text = nullptr;
  const char* retry_pattern = nullptr;
  while (*text != 0) {
    if (*pattern == '%') {
      // Remembers where to resume: the pattern after the sign, and the text from which the sign
      // has so far taken nothing. Only the last sign is kept, because whatever an earlier one
      // could take, the last can take as well.
      retry_pattern = ++pattern;
      retry_text = text;
    } else if (*pattern == '_' || *pattern == *text) {
      ++pattern;
      ++text;
    } else if (retry_pattern != nullptr) {
      // The sign takes one byte more, and the rest of the pattern starts again. With "aab" and
      // "%ab", the first a matches, b fails against the second a, and the retry from there
      // succeeds.
      pattern = retry_pattern;
      text = ++retry_text;
    } else {
      return false;
    }
  }
  while (*pattern == '%') ++pattern;
  // Percent signs match an empty rest too; anything else still in the pattern would need more
  // text.
  return *pattern == 0;
}

void compare_underscores() {
  const std::string text = test::real_text("en", 4000);
  // Each pattern opens with a letter common in English, so partial matches begin often, and the
  // rarer characters behind the underscores then decide. This exercises the way back to the
  // percent sign.
  for (const std::string pattern : {"%e_~%", "%a__q_%", "%n_~_%s_t%"}) {
    const auto ours = [=] {
      return lxkLike(text.data(), text.size(), pattern.data(), pattern.size(), nullptr, 0, 0, 0, 0,
                     0, nullptr, 0, nullptr, utf8().handle(), utf8().glo());
    };
    compare("LIKE '" + pattern + "' in 4 KB", "a loop", kTarget, ours,
            [=] { return like_by_loop(text.c_str(), pattern.c_str()); });
  }
}

// Where a trail byte may look like a lead byte, a text is still not walked to find its last
// character.
void compare_ends() {
  // Static, because the closures made below hold references to these locales.
  static const test::Locale japanese("JAPANESE_JAPAN.SHIFT-JIS");
  static const test::Locale chinese("SIMPLIFIED CHINESE_CHINA.GB18030");
  const auto compare_in = [](const test::Locale& set, const std::string& name,
                             const std::string& text) {
    const auto add = [&](const std::string& call, auto operation) {
      const auto in = [&](const test::Locale& locale) {
        // The text is encoded for each locale when the closure is made, so the conversion is not
        // timed. Both sides work on the same characters, though in different bytes and perhaps
        // another length.
        return [=, &locale, encoded = locale.encode(text)] {
          return operation(encoded, locale.handle(), locale.glo());
        };
      };
      compare(call + ", 4 KB in " + name, "in AL32UTF8", kTarget, in(set), in(utf8()));
    };
    add("RTRIM", [](const std::string& value, const lxhnd* handle, lxglo* glo) {
      size_t length = 0;
      lxkTrim(&length, nullptr, 0, value.data(), value.size(), nullptr, 0, LXK_TRIM_TRAILING,
              nullptr, handle, glo);
      return length;
    });
    add("LIKE '%x'", [](const std::string& value, const lxhnd* handle, lxglo* glo) {
      // The pattern needs no encoding: a percent sign and an x have the same single bytes in all
      // three sets.
      return lxkLike(value.data(), value.size(), "%x", 2, nullptr, 0, 0, 0, 0, 0, nullptr, 0,
                     nullptr, handle, glo);
    });
    add("LENGTH", [](const std::string& value, const lxhnd* handle, lxglo* glo) {
      return lxsCntChar(value.data(), value.size(), LX_TEXT_RAW, handle, glo);
    });
  };
  compare_in(japanese, "SHIFT-JIS", test::real_text("ja", 4000));
  compare_in(chinese, "GB18030", test::real_text("zh", 4000));
}

lxcollid id_of(std::string_view collation) {
  return lxGetCollationID(collation.data(), collation.size(), utf8().glo());
}

ub8 like(const std::string& text, const std::string& pattern, lxcollid id, ub4 unit = 0) {
  lxkstatus status = 0;
  return lxkLike2(text.data(), text.size(), pattern.data(), pattern.size(), nullptr, 0, 0, 0, 0, 0,
                  nullptr, unit, &status, utf8().handle(), id, utf8().glo());
}

// The peer is given its rows in UTF-16, and prepares the word only once.
auto search_by_icu(const std::vector<std::string>& rows, const std::string& word,
                   UCollationStrength strength) {
  std::vector<icu::UnicodeString> texts;
  for (const std::string& row : rows) texts.push_back(icu::UnicodeString::fromUTF8(row));
  // ICU's search keeps pointers to the word and the collator and does not copy them. Both have to
  // live as long as the closure that holds the search, so neither may be a local object.
  const auto* wanted = new icu::UnicodeString(icu::UnicodeString::fromUTF8(word));
  UErrorCode status = U_ZERO_ERROR;
  UCollator* collator = ucol_open("root", &status);
  ucol_setStrength(collator, strength);
  // The strength must be set by now, as the search takes it from the collator when it is opened.
  // The blank only fills the place of a text until usearch_setText gives the first row.
  UStringSearch* search = usearch_openFromCollator(wanted->getBuffer(), wanted->length(), u" ", 1,
                                                   collator, nullptr, &status);
  // One test covers the calls above, since ICU functions do nothing when they are handed a status
  // that has failed.
  if (U_FAILURE(status)) throw std::runtime_error(u_errorName(status));
  return [texts, search] {
    size_t found = 0;
    for (const icu::UnicodeString& text : texts) {
      UErrorCode error = U_ZERO_ERROR;
      // Changes the one search object, which copies of the closure share, so two of them must not
      // run at the same time.
      usearch_setText(search, text.getBuffer(), text.length(), &error);
      found += usearch_first(search, &error) != USEARCH_DONE;
    }
    return found;
  };
}

void compare_collations(const std::string& language, const std::string& word) {
  // Each collation is paired with the strength that ignores the same things: the primary one
  // ignores case and accents, as _AI does, the secondary one only case, as _CI does, and the
  // tertiary one neither. The number is the target.
  const std::tuple<std::string, UCollationStrength, double> collations[] = {
      {"BINARY_CI", UCOL_SECONDARY, 0.5},    {"BINARY_AI", UCOL_PRIMARY, 0.7},
      {"GERMAN", UCOL_TERTIARY, 0.3},        {"GERMAN_CI", UCOL_SECONDARY, 1},
      {"GERMAN_AI", UCOL_PRIMARY, 1},        {"MULTILINGUAL_CI", UCOL_SECONDARY, 1},
      {"UCA1400_ROOT_VN", UCOL_TERTIARY, 1}, {"UCA1400_ROOT_S1_VN", UCOL_PRIMARY, 1}};
  const std::vector<std::string> rows = column_values(language);
  for (const auto& [name, strength, target] : collations) {
    const auto ours = [id = id_of(name), pattern = "%" + word + "%"](const std::string& row) {
      return like(row, pattern, id);
    };
    compare("LIKE '%word%', " + name + ", " + language + " prose", "usearch", target,
            over(rows, ours), search_by_icu(rows, word, strength));
  }
}

// For those who ignore case or accents. The peer only searches.
void compare_finding_and_replacing() {
  const std::vector<std::string> rows = column_values("fr");
  const std::string word = "système";
  const std::pair<std::string, UCollationStrength> collations[] = {{"BINARY_CI", UCOL_SECONDARY},
                                                                   {"BINARY_AI", UCOL_PRIMARY},
                                                                   {"GERMAN_CI", UCOL_SECONDARY},
                                                                   {"GERMAN_AI", UCOL_PRIMARY}};
  for (const auto& [name, strength] : collations) {
    const lxcollid id = id_of(name);
    const auto instr = [=](const std::string& row) {
      return lxkInstr2(row.data(), row.size(), word.data(), word.size(), 1, 1, 0, utf8().handle(),
                       id, utf8().glo());
    };
    const auto replace = [=](const std::string& row) {
      // One byte replaces each match, so a result is never longer than its row; the rows
      // themselves have to fit in 1000 bytes.
      char out[1000];
      return lxkReplace2(out, sizeof out, row.data(), row.size(), word.data(), word.size(), "x", 1,
                         0, nullptr, utf8().handle(), id, utf8().glo());
    };
    const auto peer = search_by_icu(rows, word, strength);
    compare("INSTR, " + name + ", fr prose", "usearch", 1, over(rows, instr), peer);
    compare("REPLACE, " + name + ", fr prose", "usearch", 1, over(rows, replace), peer);
  }
}

// Of a text that repeats one character.
template <typename Operation>
void compare_growth_under(const std::string& what, const std::string& collation,
                          const std::string& character, Operation operation) {
  // Counts characters, not bytes: 8,000 of the ideograph used below are 24,000 bytes. It refers to
  // the arguments of this function and so is good only until the return, but the closures it gives
  // back own their text.
  const auto on = [&](size_t count) {
    std::string text;
    while (count-- != 0) text += character;
    return [=, id = id_of(collation)] { return operation(text, id); };
  };
  compare_growth(what + ", " + collation, 2000, on);
}

// Converts phrases in the set and under the sort of a locale.
auto change_case(const std::string& set, const std::string& sort, const std::string& language,
                 ub4 flags) {
  // The closure keeps a share in the locale, so the handle and glo stay valid for as long as it
  // exists.
  const auto locale = std::make_shared<test::Locale>("AMERICAN_AMERICA." + set);
  locale->set(LX_ITEM_SORT, sort);
  std::vector<std::string> rows;
  for (const std::string& row : test::real_phrases(language)) rows.push_back(locale->encode(row));
  return over(rows, [=](const std::string& row) {
    char out[1000];
    if (flags == LX_CASE_INITIAL_CAPITALS) {
      return lxkInitcap(out, sizeof out, row.data(), row.size(), nullptr, locale->handle(),
                        locale->glo());
    }
    return lxkToUL(out, sizeof out, row.data(), row.size(), flags, nullptr, locale->handle(),
                   locale->glo());
  });
}

auto change_case_by_icu(const std::string& language) {
  std::vector<icu::UnicodeString> rows;
  for (const std::string& row : test::real_phrases(language)) {
    rows.push_back(icu::UnicodeString::fromUTF8(row));
  }
  return [rows] {
    size_t length = 0;
    for (const icu::UnicodeString& row : rows) {
      char16_t out[1000];
      UErrorCode error = U_ZERO_ERROR;
      length += u_strToUpper(out, std::size(out), row.getBuffer(), row.length(), "", &error);
    }
    return length;
  };
}

void compare_letter_case() {
  for (const std::string language : {"en", "de", "ru", "ja"}) {
    compare("UPPER in AL16UTF16, " + language, "u_strToUpper", 1.5,
            change_case("AL16UTF16", "BINARY", language, LX_CASE_UPPER),
            change_case_by_icu(language));
  }
  constexpr ub4 kNlsUpper = LX_CASE_UPPER | LXK_CASE_LINGUISTIC;
  // The peer is our own call with one setting changed: here the sort, in the next loop the
  // character set. So the comparison shows what that setting costs.
  for (const auto& [sort, language] : {std::pair("GERMAN", "de"), std::pair("TURKISH", "tr")}) {
    for (const std::string set : {"AL32UTF8", "AL16UTF16", "GB18030"}) {
      compare("NLS_UPPER under " + std::string(sort) + " in " + set, "BINARY", 2,
              change_case(set, sort, language, kNlsUpper),
              change_case(set, "BINARY", language, kNlsUpper));
    }
  }
  for (const std::string set : {"SHIFT-JIS", "EUC-JP", "GB18030"}) {
    for (const ub4 operation : {LX_CASE_UPPER, LX_CASE_INITIAL_CAPITALS}) {
      const std::string name = operation == LX_CASE_UPPER ? "UPPER" : "INITCAP";
      compare(name + " of Japanese in " + set, "AL32UTF8", 2,
              change_case(set, "BINARY", "ja", operation),
              change_case("AL32UTF8", "BINARY", "ja", operation));
    }
  }
}

void compare_growths() {
  const lxhnd* handle = utf8().handle();
  lxglo* glo = utf8().glo();
  for (const char* collation : {"MULTILINGUAL_CI", "UCA1400_ROOT_CI"}) {
    // The text has no a, so each possible start fails. If every start read on to the end, 8,000
    // blanks would take about 32 million steps, and twice as many blanks four times that.
    for (const std::string pattern : {"%a%", "%_a", "%-_a"}) {
      compare_growth_under(
          "LIKE '" + pattern + "' on 8,000 blanks", collation, " ",
          [=](const std::string& text, lxcollid id) { return like(text, pattern, id); });
    }
    for (const ub4 unit : {0U, LX_UNIT_COMPLETE}) {
      compare_growth_under(
          std::string("LIKE '%-_a_b%' across blanks") + (unit != 0 ? ", complete" : ""), collation,
          " ", [=](const std::string& blanks, lxcollid id) {
            // There is an a to match but no b after it, so an attempt can get past the letter and
            // still fail across the second run of blanks. The text is put together within the
            // timed call; that copying grows only in line with its length.
            const std::string text = blanks + "a" + blanks + "c";
            return lxkLike2(text.data(), text.size(), "%-_a_b%", 7, nullptr, 0, 0, 0, 0, 0, nullptr,
                            unit, nullptr, handle, id, glo);
          });
    }
    compare_growth_under("INSTR on 8,000 control characters", collation, "\x01",
                         [=](const std::string& text, lxcollid id) {
                           return lxkInstr2(text.data(), text.size(), "a", 1, 1, 1, 0, handle, id,
                                            glo);
                         });
    compare_growth_under("INSTR of an accent and a letter on 8,000 accented blanks", collation,
                         " \u0301", [=](const std::string& text, lxcollid id) {
                           // The accent is two bytes in UTF-8, so the pattern has three. The
                           // accent occurs after every blank, but the a never follows it.
                           return lxkInstr2(text.data(), text.size(), "\u0301a", 3, 1, 1, 0, handle,
                                            id, glo);
                         });
    compare_growth_under("lxpLinMatch on 8,000 blanks", collation, " ",
                         [=](const std::string& text, lxcollid id) {
                           ub4 offset = 0;
                           ub4 length = 0;
                           // This call takes an internal id, so the conversion from the ordinary
                           // one is part of each timed call.
                           return lxpLinMatch(text.data(), text.size(), " a", 2, &offset, &length,
                                              LX_MATCH_MAY_START_IGNORABLE, handle,
                                              lxpGetInternalCollationID(handle, id, glo), glo);
                         });
  }
  const auto translate = [=](const std::string& text, lxcollid id) {
    // Room for 8,000 characters of three bytes each, the ideographs below. The text has no a to
    // replace, so the result is as long as the text; more characters would need more room.
    static char out[3 * 8000];
    return lxkTranslate2(out, sizeof out, text.data(), text.size(), "a", 1, "b", 1, handle, id,
                         glo);
  };
  compare_growth_under("TRANSLATE of 8,000 ideographs", "GERMAN", "漢", translate);
  compare_growth_under("TRANSLATE of 8,000 blanks", "MULTILINGUAL_CI", " ", translate);
}

}  // namespace

void add_comparisons() {
  const std::pair<std::string, std::string> words[] = {
      {"en", "harbour"}, {"ru", "пристань"}, {"ja", "波止場"}};
  for (const auto& [language, word] : words) {
    // A single row, with the word added at its end, so that there is a match even if the prose has
    // none, and the search may have to go through the whole text.
    compare_searches(language + ", at the end of 4 KB", {test::real_text(language, 4000) + word},
                     word);
    compare_searches(language + ", short rows", test::real_phrases(language), word);
    compare_searches(language + ", 10-100 bytes with the word", phrases_with(language, word), word);
    compare_searches(language + ", 10-100 bytes without it", phrases_with(language, ""), word);
  }
  // A word that some of the rows have, and whose first letter most have.
  const std::pair<std::string, std::string> common_words[] = {
      {"en", "system"}, {"fr", "système"}, {"ru", "систем"}, {"ja", "システム"}};
  for (const auto& [language, word] : common_words) compare_collations(language, word);
  compare_finding_and_replacing();
  compare_letter_case();
  compare_underscores();
  compare_ends();
  compare_growths();
}

}  // namespace tessel::bench
