// REGEXP_LIKE decides on a short value in a way of its own, which must agree with a search.
#include <gtest/gtest.h>

#include <random>

#include "support/exact_buffer.h"
#include "support/patterns.h"

namespace tessel::test {
namespace {

// A search gives the expected answer. The ASSERT leaves only this helper, so a caller that must
// stop at the first mismatch wraps the call in ASSERT_NO_FATAL_FAILURE.
void expect_like_as_search(const Locale& locale, Pattern& pattern, const std::string& value) {
  const ExactBuffer exact(value);
  const sb4 searched = lxregexec(pattern.get(), exact.data(), exact.size(), nullptr, 0, 1, nullptr,
                                 nullptr, LXREG_OFFSETS, nullptr, 0, locale.handle(), locale.glo());
  // A search that fails gives no verdict to compare with.
  if (searched == LXREG_FAILED) return;
  ASSERT_EQ(lxkRegexpLike(pattern.get(), exact.data(), exact.size(), locale.handle(), locale.glo()),
            searched == LXREG_MATCH)
      << "on " << value;
}

TEST(ShortValue, IsLikeARandomPatternIfASearchFindsIt) {
  // Tokens listed twice, such as the parentheses and the star, are drawn twice as often.
  constexpr const char* kTokens[] = {
      "a",   "b",      "B",    "é",     "Я",     "s",      "ß",    "[k]", "漢", "1",
      ".",   "[ab]",   "[^a]", "[A-Z]", "[!-_]", "[b-я]",  "\\w",  "\\D", "^",  "$",
      "\\z", "[é-漢]", "[^я]", "(",     "(",     ")",      ")",    "|",   "*",  "*",
      "+",   "?",      "*?",   "{2}",   "{0,2}", "{1,3}?", "{2,}", "{0}", "\\1"};
  // The order matters, because values are drawn from a growing prefix: with a variety of 2 they
  // hold only the letter a. The last two entries are single bytes, which make up я in UTF-8 when
  // they meet in this order.
  constexpr const char* kCharacters[] = {"a", "a", "b",      "A",  "B",    "1",   "_",
                                         "é", "É", "я",      "s",  "ß",    "漢",  "字",
                                         "😀", "ı", "\u212A", "\n", "\xD1", "\x8F"};
  constexpr const char* kLetters[] = {"", "", "i", "n", "m"};
  // The fixed seed brings a failure back with the same patterns and values.
  std::mt19937 random(19);
  for (const char* name : {".AL32UTF8", ".ISO-8859-1"}) {
    const Locale locale(name);
    for (int round = 0; round < 10000; ++round) {
      std::string text;
      for (size_t left = 1 + random() % 8; left > 0; --left) {
        text += kTokens[random() % std::size(kTokens)];
      }
      const char* letters = kLetters[random() % std::size(kLetters)];
      Pattern pattern(locale, text, letters);
      if (pattern.code() != 0) continue;
      SCOPED_TRACE(text + " (" + letters + ") in " + name);
      for (size_t variety = 2; variety <= std::size(kCharacters); ++variety) {
        std::string value;
        for (size_t left = random() % 7; left > 0; --left) value += kCharacters[random() % variety];
        ASSERT_NO_FATAL_FAILURE(expect_like_as_search(locale, pattern, value));
      }
    }
  }
}

TEST(ShortValue, MayHaveAnyLength) {
  const Locale locale(".AL32UTF8");
  for (const char* text : {"^a*я$", "^\\w+$", "[ю-я]$", "aя", "^.{40,70}$", "^(aa)*[^a]"}) {
    Pattern pattern(locale, text);
    // For ^.{40,70}$ the first value begins to match at 39 letters, which are 40 characters with
    // the я, and no longer matches at 70.
    for (size_t length = 0; length < 131; ++length) {
      SCOPED_TRACE(text);
      expect_like_as_search(locale, pattern, std::string(length, 'a') + "я");
      expect_like_as_search(locale, pattern, std::string(length, 'a') + "я.");
    }
  }
}

}  // namespace
}  // namespace tessel::test
