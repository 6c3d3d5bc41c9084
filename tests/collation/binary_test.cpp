#include <gtest/gtest.h>
#include <tesselcore/collation.h>

#include "support/exact_buffer.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

int sign_of(const Locale& locale, std::string_view a, std::string_view b, ub4 flags) {
  const ExactBuffer first(locale.encode(a));
  const ExactBuffer second(locale.encode(b));
  const sb4 order = lxsCmpStr(first.data(), first.size(), second.data(), second.size(), flags,
                              locale.handle(), locale.glo());
  return (order > 0) - (order < 0);
}

TEST(BinaryComparison, FoldsAsTheFlagsAskInEveryKindOfSet) {
  using namespace std::string_view_literals;
  const std::tuple<std::string_view, std::string_view, ub4, int> cases[] = {
      {"abc", "abd", 0, -1},
      {"ab", "abc", LX_COMPARE_IGNORE_CASE, -1},
      {"", "a", 0, -1},
      {"Été", "éTÉ", LX_COMPARE_IGNORE_CASE, 0},
      {"Été", "éTÉ", LX_COMPARE_IGNORE_CASE | LX_TEXT_NUL_ENDED, 0},
      {"été", "ETE", LX_COMPARE_IGNORE_ACCENTS, 0},
      {"étéa", "ETEB", LX_COMPARE_IGNORE_ACCENTS | LX_TEXT_NUL_ENDED, -1},
      {"a\0b"sv, "a\0c"sv, LX_TEXT_NUL_ENDED, 0},
      {"a\0b"sv, "a\0c"sv, 0, -1}};
  for (const char* set : {".ISO-8859-1", ".IBM037", ".AL32UTF8", ".EUC-JP", ".AL16UTF16"}) {
    const Locale locale(set);
    for (const auto& [a, b, flags, sign] : cases) {
      EXPECT_EQ(sign_of(locale, a, b, flags), sign) << set << " " << a << " " << flags;
      EXPECT_EQ(sign_of(locale, b, a, flags), -sign) << set << " " << a << " " << flags;
    }
  }
}

TEST(BinaryComparison, TakesTheStrengthFromTheHandleUnlessToldNotTo) {
  Locale locale(".ISO-8859-1");
  locale.set(LX_ITEM_SORT, "BINARY_AI");
  EXPECT_EQ(sign_of(locale, "é", "E", 0), 0);
  EXPECT_EQ(sign_of(locale, "é", "E", LX_COMPARE_BINARY), 1);
  EXPECT_EQ(
      sign_of(locale, "é", "E", LX_COMPARE_BINARY | LX_COMPARE_LINGUISTIC | LX_TEXT_NUL_ENDED), 1);
  EXPECT_EQ(
      lxCmpStr("\xE9x", "E", 1, LX_UNBOUNDED, LX_COMPARE_LINGUISTIC, locale.handle(), locale.glo()),
      0);
}

TEST(BinaryComparison, ReportsALeadingMatchWithItsShiftBytes) {
  const Locale locale(".IBM930");
  const auto compare = [&](std::string_view a, std::string_view b) {
    const ExactBuffer texts[] = {ExactBuffer(locale.encode(a)), ExactBuffer(locale.encode(b))};
    lxmcur cursors[2];
    size_t lengths[2];
    size_t consumed[] = {99, 99};
    for (int i = 0; i < 2; ++i) {
      lengths[i] = texts[i].size() - lxmcpen(texts[i].data(), texts[i].size(), &cursors[i],
                                             locale.handle(), locale.glo());
    }
    const sb4 order = lxoBinCmpMutl(&cursors[0], lengths[0], &cursors[1], lengths[1], 0,
                                    &consumed[0], &consumed[1], 0, locale.glo());
    return std::tuple(order, consumed[0], consumed[1]);
  };
  EXPECT_EQ(compare("A日本", "A日"), std::tuple(1, size_t{4}, size_t{5}));
  EXPECT_EQ(compare("A日", "A日本"), std::tuple(-1, size_t{5}, size_t{4}));
  EXPECT_EQ(compare("日B", "日A"), std::tuple(2, size_t{99}, size_t{99}));
}

}  // namespace
}  // namespace tessel::test
