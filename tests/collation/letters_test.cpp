// What the shipped sorts add to case conversion.
#include <tesselcore/text_case.h>
#include <tesselcore/unicode_text.h>
#include <tesselcore/wide_character.h>

#include "sorting.h"

namespace tessel::test {
namespace {

struct CaseRow {
  const char* sort;
  ub4 operation;
  const char* text;
  const char* expected;
};

constexpr CaseRow kRows[] = {{"GERMAN", LX_CASE_UPPER, "Maße", "MASSE"},
                             {"FRENCH", LX_CASE_UPPER, "Maße", "MAßE"},
                             {"TURKISH", LX_CASE_UPPER, "iıIİ", "İIIİ"},
                             {"TURKISH", LX_CASE_LOWER, "iıIİI\u0307", "iııii"}};

// Converts in the sort's own character set and decodes the outcome, so that it can be compared
// with the literals of the table.
std::string converted(const Sorting& sorting, const char* text, ub4 operation) {
  const ExactBuffer in(sorting.encode(text));
  const ExactBuffer out(64);
  return sorting.decode(
      out.text(lxsCnvCase(out.data(), out.size(), in.data(), in.size(), operation | LX_TEXT_RAW,
                          sorting.handle(), sorting.glo())));
}

// The bytes of each character of a text, as numbers, and a zero.
template <typename Character>
std::vector<Character> codes_of(const Locale& locale, const char* text) {
  // Needs a name of its own, because the cursor walks over these bytes until the loop ends.
  const std::string bytes = locale.encode(text);
  std::vector<Character> codes;
  lxmcur cursor;
  for (lxmcpen(bytes.data(), bytes.size(), &cursor, locale.handle(), locale.glo());
       !LXMCUR_AT_END(&cursor); lxmfwdx(&cursor, locale.glo())) {
    codes.push_back(lxmc2wx(&cursor, locale.glo()));
  }
  // lxwCnvCase2 gets no length, so only this zero can end its input.
  codes.push_back(0);
  return codes;
}

TEST(SpecialCases, ApplyToBytesUnitsAndWideCharacters) {
  const Locale utf16(".AL16UTF16");
  for (const CaseRow& row : kRows) {
    const Sorting sorting(row.sort);
    EXPECT_EQ(converted(sorting, row.text, row.operation), row.expected);

    const auto wide = codes_of<lxwchar>(sorting, row.text);
    // Three places for each character leave room for ß growing to SS. The call returns the length
    // with the closing zero counted, which is why the expected codes end in zero too.
    std::vector<lxwchar> wide_out(3 * wide.size());
    wide_out.resize(lxwCnvCase2(wide_out.data(), wide.data(),
                                row.operation | LX_WIDE_CASE_LINGUISTIC, sorting.handle(),
                                LX_COLL_USING_NLS_SORT, sorting.glo()));
    EXPECT_EQ(wide_out, codes_of<lxwchar>(sorting, row.expected));

    // Units are taken from the text in UTF-16, whatever set the sort uses.
    const auto units = codes_of<lxuchar>(utf16, row.text);
    std::vector<lxuchar> out(3 * units.size());
    out.resize(lxuCnvCase(lxuCvtToCtx(sorting.handle(), sorting.glo()), out.data(), units.data(),
                          units.size(), row.operation | LXU_CASE_LINGUISTIC));
    EXPECT_EQ(out, codes_of<lxuchar>(utf16, row.expected));
  }
  EXPECT_EQ(converted(Sorting("TURKISH", "ISO-8859-9"), "iki IRMAK", LX_CASE_INITIAL_CAPITALS),
            "İki Irmak");
  // LX_CASE_PLAIN turns the special cases of the sort off, so ß stays.
  EXPECT_EQ(converted(Sorting("GERMAN", "ISO-8859-1"), "ß", LX_CASE_UPPER | LX_CASE_PLAIN), "ß");
}

TEST(SpecialCases, RuleOutSimpleCasing) {
  for (const auto& [sort, simple] :
       {std::pair("BINARY", true), {"MULTILINGUAL", true}, {"GERMAN", false}}) {
    const Sorting sorting(sort, "ISO-8859-1");
    // The sort is named once through the handle and once by its own id, and both must give the
    // same answer. GERMAN has the case ß to SS, which changes the length of the text, so simple
    // casing is out.
    for (const lxcollid id :
         {lxcollid{LX_COLL_USING_NLS_SORT}, lxGetCollationID(sort, strlen(sort), sorting.glo())}) {
      EXPECT_EQ(lxUseSimpleCasing(sorting.handle(), id, sorting.glo()) != 0, simple) << sort;
    }
  }
}

TEST(BaseLetters, AreThoseOfTheSort) {
  EXPECT_EQ(converted(Sorting("GERMAN"), "Ärß-Ñ", LX_CASE_BASE_LETTERS), "arss-n");
  // In Swedish ä is a letter of its own and loses only its case, while É goes down to e, and Ø to
  // ö.
  EXPECT_EQ(converted(Sorting("SWEDISH"), "ÄÉØ", LX_CASE_BASE_LETTERS), "äeö");

  const Locale locale(".AL32UTF8");
  const std::string text = "Ёлка Ά Đé";
  const ExactBuffer out(32);
  lxmcur from;
  lxmcur to;
  lxmcpen(text.data(), text.size(), &from, locale.handle(), locale.glo());
  lxmopen(out.data(), out.size(), &to, locale.handle(), locale.glo(), 1);
  // No sort is set here, so the general base letters apply: Ё becomes е, Ά becomes α and Đ becomes
  // d. The call returns the number of bytes written.
  EXPECT_EQ(out.text(lxilibl(&to, out.size(), &from, text.size(), locale.glo())), "елка α de");
}

TEST(BaseLetters, IgnoreCaseInEveryScript) {
  const Sorting sorting("GERMAN_AI");
  for (const auto& [capital, small] : {std::pair("Ტ", "ტ"),
                                       {"Ꮯ", "ꮯ"},
                                       {"Ꙁ", "ꙁ"},
                                       {"Ⰰ", "ⰰ"},
                                       {"Ꞓ", "ꞓ"},
                                       {"Ⲁ", "ⲁ"},
                                       {"Ⴀ", "ⴀ"},
                                       {"Ⅳ", "ⅳ"},
                                       {"Ⓐ", "ⓐ"},
                                       {"𐐀", "𐐨"},
                                       {"𐒰", "𐓘"},
                                       {"𐕰", "𐖗"},
                                       {"𞤀", "𞤢"}}) {
    EXPECT_EQ(sorting.order(capital, small), 0) << capital;
    // Comparing and building keys are separate calls, so each pair has to agree in both. The last
    // four pairs lie beyond U+FFFF.
    EXPECT_EQ(sorting.key(capital), sorting.key(small)) << capital;
  }
}

// Keys are stored, so they must not change.
TEST(BaseLetters, StayAsTheyAreInKeysWhereTheSetLacksThem) {
  const Sorting cyrillic("BINARY_AI", "IBM866");
  // IBM866 has Ї as F4 and ї as F5 but no і without the dots, so neither is folded, not even for
  // case.
  EXPECT_EQ(cyrillic.key("Її"), bytes_of_hex("F4 F5 00"));
  const Sorting latin("NORWEGIAN_AI", "ISO-8859-2");
  // ISO-8859-2 has both Ä and ä, yet their keys differ although the sort ignores accents.
  EXPECT_NE(latin.key("Ä"), latin.key("ä"));
}

}  // namespace
}  // namespace tessel::test
