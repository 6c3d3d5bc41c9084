/*
 * Compares texts byte by byte or folded, and checks the sign, the position or the count of
 * consumed bytes that comes back. The strength comes either from flags or from the sort set on the
 * locale handle. Most tests encode a literal into a character set and pass the bytes to lxsCmpStr;
 * two instead open a cursor on each text with lxmcpen and give both to lxoBinCmpMutl, which also
 * reports how far a leading match reached. One test deletes data files first and expects an order
 * by bytes together with an error status.
 */
#include <gtest/gtest.h>
#include <tesselcore/collation_match.h>
#include <tesselcore/collation_names.h>

#include "sorting.h"
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

// Reduces the result to -1, 0 or 1, because its size tells a position, and that can differ between
// sets for the same text.
int sign_of(const Locale& locale, std::string_view a, std::string_view b, ub4 flags) {
  const ExactBuffer first(locale.encode(a));
  const ExactBuffer second(locale.encode(b));
  const sb4 order = lxsCmpStr(first.data(), first.size(), second.data(), second.size(), flags,
                              locale.handle(), locale.glo());
  return (order > 0) - (order < 0);
}

TEST(BinaryComparison, FoldsAsTheFlagsAskInEveryKindOfSet) {
  using namespace std::string_view_literals;
  // ß folds to ss, so "s" is a mere beginning of it and sorts first. The sv suffix keeps the bytes
  // after the embedded zero: with LX_TEXT_NUL_ENDED both texts end at "a", without it b and c
  // decide.
  const std::tuple<std::string_view, std::string_view, ub4, int> cases[] = {
      {"abc", "abd", 0, -1},
      {"ab", "abc", LX_COMPARE_IGNORE_CASE, -1},
      {"", "a", 0, -1},
      {"Été", "éTÉ", LX_COMPARE_IGNORE_CASE, 0},
      {"Été", "éTÉ", LX_COMPARE_IGNORE_CASE | LX_TEXT_NUL_ENDED, 0},
      {"été", "ETE", LX_COMPARE_IGNORE_ACCENTS, 0},
      {"étéa", "ETEB", LX_COMPARE_IGNORE_ACCENTS | LX_TEXT_NUL_ENDED, -1},
      {"s", "ß", LX_COMPARE_IGNORE_ACCENTS, -1},
      {"a\0b"sv, "a\0c"sv, LX_TEXT_NUL_ENDED, 0},
      {"a\0b"sv, "a\0c"sv, 0, -1}};
  // The letters a to d have consecutive codes in ASCII and in EBCDIC, so one expected sign serves
  // all the sets.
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
  // In ISO-8859-1 é is E9 and E is 45, so the plain bytes give 1. LX_COMPARE_BINARY also wins when
  // LX_COMPARE_LINGUISTIC is set beside it.
  EXPECT_EQ(sign_of(locale, "é", "E", LX_COMPARE_BINARY), 1);
  EXPECT_EQ(
      sign_of(locale, "é", "E", LX_COMPARE_BINARY | LX_COMPARE_LINGUISTIC | LX_TEXT_NUL_ENDED), 1);
  // The limit of 1 hides the x, leaving é against E.
  EXPECT_EQ(
      lxCmpStr("\xE9x", "E", 1, LX_UNBOUNDED, LX_COMPARE_LINGUISTIC, locale.handle(), locale.glo()),
      0);
}

// The blocks that are compared at once, and how they overlap, depend on the length.
TEST(BinaryComparison, FindsTheFirstDifferenceAtAnyPlace) {
  const Locale locale(".ISO-8859-1");
  const auto compare = [&](const std::string& a, const std::string& b) {
    return lxsCmpStr(ExactBuffer(a).data(), a.size(), ExactBuffer(b).data(), b.size(), 0,
                     locale.handle(), locale.glo());
  };
  for (int length = 1; length <= 50; ++length) {
    const std::string text(length, 'm');
    EXPECT_EQ(compare(text, text), 0);
    EXPECT_EQ(compare(text, text + '\0'), -(length + 1));
    for (int at = 0; at < length; ++at) {
      // E9 is above m (6D) only as an unsigned byte, and the a's after it are lower than m, so a
      // later block must not overrule the first difference. With length 4 and at 1, "m\xE9aa"
      // against "mmmmm" gives 2.
      const std::string higher = text.substr(0, at) + '\xE9' + std::string(length - at - 1, 'a');
      EXPECT_EQ(compare(higher, text + 'm'), at + 1) << length;
      EXPECT_EQ(compare(text, higher), -(at + 1)) << length;
    }
  }
}

// Only the common part is read.
TEST(BinaryComparison, KeepsTheSignOfAHugeDifferenceOfLengths) {
  // The lengths differ by exactly 2^32, which is zero in 32 bits; a narrowed difference would call
  // the texts equal.
  constexpr size_t kHuge = (size_t{1} << 32) + 1;
  for (const auto& [set, flags] :
       {std::pair(".AL32UTF8", 0U), {".ISO-8859-1", LX_COMPARE_IGNORE_CASE}}) {
    const Locale locale(set);
    EXPECT_EQ(lxsCmpStr("a", 1, "a", kHuge, flags, locale.handle(), locale.glo()), -0x7FFFFFFE);
    EXPECT_EQ(lxsCmpStr("a", kHuge, "a", 1, flags, locale.handle(), locale.glo()), 0x7FFFFFFE);
  }
}

TEST(MissingData, LeavesTheBytesToDecideAndSaysSo) {
  const DataFolder folder;
  folder.remove("lx40010");  // the base letters
  folder.remove("lx20029");  // TIS-620
  for (const char* set : {".ISO-8859-1", ".AL32UTF8"}) {
    // A fresh area for each set, built after the files are gone, so that no data or status carries
    // over.
    PrivateArea area;
    const lxhnd* handle = area.build(set);
    EXPECT_LT(lxsCmpStr("xa", 2, "xb", 2, LX_COMPARE_IGNORE_ACCENTS, handle, area.glo()), 0);
    EXPECT_EQ(area.status(), LX_STATUS_NOT_FOUND);

    ub4 offset = 0;
    ub4 length = 0;
    EXPECT_FALSE(lxpLinMatch("ab", 2, "b", 1, &offset, &length, LX_COMPARE_IGNORE_ACCENTS, handle,
                             0, area.glo()));
    EXPECT_EQ(area.status(), LX_STATUS_NOT_FOUND);

    const lxcollid thai = lxGetCollationID("CODED_THAI", 10, area.glo());
    EXPECT_LT(lxsCmpStr2("xa", 2, "xb", 2, 0, handle, thai, area.glo()), 0);
    EXPECT_EQ(area.status(), LX_STATUS_BAD_CHARSET);
  }
}

TEST(BinaryComparison, MatchesWholeCharactersOfTheFoldedTexts) {
  const Locale locale(".AL32UTF8");
  const auto compare = [&](std::string_view a, std::string_view b) {
    lxmcur cursors[2];
    size_t consumed[] = {99, 99};
    lxmcpen(a.data(), a.size(), &cursors[0], locale.handle(), locale.glo());
    lxmcpen(b.data(), b.size(), &cursors[1], locale.handle(), locale.glo());
    const sb4 order =
        lxoBinCmpMutl(&cursors[0], a.size(), &cursors[1], b.size(), LX_COMPARE_IGNORE_ACCENTS,
                      &consumed[0], &consumed[1], 0, locale.glo());
    return std::tuple(order, consumed[0], consumed[1]);
  };
  // Folded, these are "masse" and "mass". The match covers M, Ä and ß, which is 1 + 2 + 2 = 5
  // bytes, against 4. In the next pair "mas" ends inside the ss of ß, so there is no match of
  // whole characters and the counts keep their 99.
  EXPECT_EQ(compare("MÄße", "Mass"), std::tuple(1, size_t{5}, size_t{4}));
  EXPECT_EQ(compare("Maße", "Mas"), std::tuple(2, size_t{99}, size_t{99}));
}

TEST(BinaryComparison, ReportsALeadingMatchWithItsShiftBytes) {
  const Locale locale(".IBM930");
  const auto compare = [&](std::string_view a, std::string_view b) {
    const ExactBuffer texts[] = {ExactBuffer(locale.encode(a)), ExactBuffer(locale.encode(b))};
    lxmcur cursors[2];
    size_t lengths[2];
    size_t consumed[] = {99, 99};
    for (int i = 0; i < 2; ++i) {
      // The length passed on is what remains after the bytes that lxmcpen reports.
      lengths[i] = texts[i].size() - lxmcpen(texts[i].data(), texts[i].size(), &cursors[i],
                                             locale.handle(), locale.glo());
    }
    const sb4 order = lxoBinCmpMutl(&cursors[0], lengths[0], &cursors[1], lengths[1], 0,
                                    &consumed[0], &consumed[1], 0, locale.glo());
    return std::tuple(order, consumed[0], consumed[1]);
  };
  // A, the opening shift byte and 日 make 4 bytes; the shorter text is used up, so its closing
  // shift byte counts too and makes 5.
  EXPECT_EQ(compare("A日本", "A日"), std::tuple(1, size_t{4}, size_t{5}));
  EXPECT_EQ(compare("A日", "A日本"), std::tuple(-1, size_t{5}, size_t{4}));
  EXPECT_EQ(compare("日B", "日A"), std::tuple(2, size_t{99}, size_t{99}));
}

TEST(BinaryComparison, OrdersDamagedDoubleBytesByTheirCodesOnlyWhereCaseIsIgnored) {
  const std::string damaged("\x0E\0\1\x0F", 4);
  // The damaged pair has the code 0001, a smaller number than 41, and only BINARY_CI goes by that.
  for (const auto& [sort, order] : {std::pair("BINARY", 1), {"BINARY_CI", -1}, {"BINARY_AI", 1}})
    EXPECT_EQ(sign(Sorting(sort, "IBM930").compare_bytes(damaged, "\x41")), order) << sort;
}

}  // namespace
}  // namespace tessel::test
