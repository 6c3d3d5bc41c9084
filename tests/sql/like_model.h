// LIKE by its definition, on random small cases.
#pragma once

#include <random>
#include <span>

#include "functions.h"

namespace tessel::test {

// Characters and pattern elements, by their index. Those below kLetters are ordinary.
inline constexpr const char* kTextSymbols[] = {"a", "я", "漢", "!", "%"};
// Each index names the same letter as in kPatternSymbols but in the other case, so comparing
// indices stays right under a caseless collation.
inline constexpr const char* kCapitalSymbols[] = {"A", "Я", "漢", "!", "%"};
// Indices 3 and 4 are the escaped signs, so they equal those of the plain "!" and "%" in a text.
// The percent sign stands twice and so is drawn twice as often as the underscore.
inline constexpr const char* kPatternSymbols[] = {"a", "я", "漢", "!!", "!%", "_", "%", "%"};
inline constexpr size_t kLetters = 3;
inline constexpr size_t kAnyOne = 5;

inline bool like_by_definition(std::span<const size_t> text, std::span<const size_t> pattern) {
  if (pattern.empty()) return text.empty();
  if (pattern[0] > kAnyOne) {
    // A percent sign takes nothing, or takes one character and stays for the next. The branching
    // grows fast, which the short texts drawn below allow.
    return like_by_definition(text, pattern.subspan(1)) ||
           (!text.empty() && like_by_definition(text.subspan(1), pattern));
  }
  return !text.empty() && (pattern[0] == kAnyOne || pattern[0] == text[0]) &&
         like_by_definition(text.subspan(1), pattern.subspan(1));
}

// The texts are made of the first `symbols` of `alphabet`.
inline void expect_like_as_defined(Sql& sql, std::span<const char* const> alphabet,
                                   size_t symbols) {
  // The fixed seed draws the same cases for each set.
  std::mt19937 random(15);
  const auto draw = [&](size_t most, bool wildcards) {
    std::vector<size_t> drawn(1 + random() % most);
    for (size_t& symbol : drawn) {
      // About half of the pattern elements are wildcards, 5 to 7; the others stay below `symbols`,
      // like those of the texts.
      symbol = wildcards && random() % 2 == 0 ? kAnyOne + random() % 3 : random() % symbols;
    }
    return drawn;
  };
  for (int round = 0; round < 600; ++round) {
    const std::vector<size_t> text = draw(7, false);
    const std::vector<size_t> pattern = draw(6, true);
    std::string spelt_text;
    std::string spelt_pattern;
    for (const size_t symbol : text) spelt_text += alphabet[symbol];
    for (const size_t symbol : pattern) spelt_pattern += kPatternSymbols[symbol];
    for (const ub4 unit : {0U, LX_UNIT_CODE_POINT, LX_UNIT_COMPLETE}) {
      ASSERT_EQ(sql.like(spelt_text, spelt_pattern, "!", unit), like_by_definition(text, pattern))
          << spelt_text << " like " << spelt_pattern << " by " << unit;
      ASSERT_EQ(sql.word, LXK_STATUS_OK);
    }
  }
}

}  // namespace tessel::test
