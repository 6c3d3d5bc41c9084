/*
 * Checks the operations on whole UTF-16 texts: copying, joining, comparing, measuring, padding,
 * searching, dividing, case conversion and numerals. Most tests walk a table and give the call a
 * buffer that just holds the expected result. Searches return pointers, which `place` turns into
 * offsets in the text. Two tests need special data: one sets a sort on its context, the other
 * patches a folding object before it builds the context.
 */
#include <vector>

#include "locale/format/folding.h"
#include "support/private_data.h"
#include "support/unicode_files.h"
#include "unicode/context.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// Where a search ended, in units; -1 for nothing.
ptrdiff_t place(const std::u16string& text, const lxuchar* found) {
  // `found` must point into this very string, so callers search `units_of` the same object that
  // they pass here.
  return found == nullptr ? -1 : found - units_of(text);
}

TEST(Strings, AreNeverCutInsideAPair) {
  const Context context;
  UnitBuffer out(6);
  // A limit of 3 units would split the pair, so only "ab" is copied.
  EXPECT_EQ(lxuCpStr(context, out, units_of(u"ab😀"), 3), 2U);
  EXPECT_EQ(out.terminated(), u"ab");
  // Again one pair fits in 3 units. With "ab", the "c" added next and the terminator, the 6 units
  // of the buffer are then exactly full.
  EXPECT_EQ(lxuAddToStr(context, out, units_of(u"😀😀"), 3, LXU_AT_START), 2U);
  EXPECT_EQ(lxuAddToStr(context, out, units_of(u"cd"), 1, LXU_AT_END), 1U);
  // Removing 1 unit would leave half of the first pair, so nothing is removed.
  EXPECT_EQ(lxuRmFromStr(context, out, 1), 0U);
  EXPECT_EQ(out.terminated(), u"😀abc");
  EXPECT_EQ(lxuRmFromStr(context, out, 3), 3U);
  EXPECT_EQ(out.terminated(), u"bc");
}

TEST(Strings, CopyOneCharacter) {
  const Context context;
  const std::pair<std::u16string, ub4> kCases[] = {
      {u"e\u0301x", 2}, {u"\u0301", 0},  {u"\u1100\u1161\u11A8\u11A8", 3},
      {u"\u1100a", 0},  {u"😀\u0301", 2}, {u"\xD83Dx", 0},
      {u"", 0}};
  for (const auto& [text, length] : kCases) {
    // The room equals the expected length. Texts that don't begin with a complete character thus
    // get no room at all and nothing may be written; only the empty text is given one unit.
    UnitBuffer out(text.empty() ? 1 : length);
    EXPECT_EQ(out.first(lxuCpChar(context, out, units_of(text), 0)), text.substr(0, length));
  }
}

TEST(Strings, Compare) {
  const Context context;
  UnitBuffer out(4);
  EXPECT_EQ(lxuCpCplrStr(context, out, "abc", 3), 3U);
  // When the limit lies beyond the end, the terminator is counted too: 3 characters give 4, which
  // fills the buffer. The call above stops at its limit and returns 3.
  EXPECT_EQ(lxuCpCplrStr(context, out, "ab\xE9", 9), 4U);
  EXPECT_EQ(lxuCmpCplrStrBin(context, out, "ab\xE9", 9), 0);
  EXPECT_EQ(lxuCmpCplrStrBin(context, out, "ab", 9), 1);
  EXPECT_EQ(lxuCmpCplrStrBin(context, units_of(u"ab"), "abc", 9), -1);
  EXPECT_EQ(lxuCmpBinStr(context, units_of(u"A𐐀"), units_of(u"a𐐨"), 9, LXU_IGNORE_CASE), 0);
  // With the lowest flag bit set as well, case counts again and the result is the difference of
  // the units, 65 - 97 = -32.
  EXPECT_EQ(lxuCmpBinStr(context, units_of(u"A"), units_of(u"a"), 9, LXU_IGNORE_CASE | 1),
            'A' - 'a');
  // Only the first unit is compared, so "b" against "C" doesn't matter.
  EXPECT_EQ(lxuCmpBinStr(context, units_of(u"ab"), units_of(u"AC"), 1, LXU_IGNORE_CASE), 0);
}

TEST(Strings, TrimAndCheck) {
  const Context context;
  UnitBuffer text(u"\u3000 \ta \u2028");
  // The result is the length that remains. Of 6 units the two spaces in front go and 4 are left;
  // the tab is not trimmed and stops the search.
  EXPECT_EQ(lxuTrimStr(context, text, LXU_AT_START), 4U);
  EXPECT_EQ(lxuTrimStr(context, text, LXU_AT_END), 2U);
  EXPECT_EQ(text.terminated(), u"\ta");

  EXPECT_TRUE(lxuVlmIdentifier(context, units_of(u"я$1#_𐐀"), 9));
  // The limit is 3 units, so "ab𐐀" fails because its pair is cut in half. A digit or an underscore
  // is refused only as the first character.
  for (const char16_t* bad : {u"1a", u"_a", u"a-", u"ab𐐀", u""}) {
    EXPECT_FALSE(lxuVlmIdentifier(context, units_of(bad), 3));
  }
  const std::pair<std::u16string, int> kFirstInvalid[] = {
      {u"a😀", -1}, {u"\u0301a", 0}, {u"ab\xDC00", 2}, {u"a\uFFFE", 1}, {u"", 0}};
  for (const auto& [each, index] : kFirstInvalid) {
    EXPECT_EQ(place(each, lxuVldStr(context, units_of(each), LXU_TERMINATED)), index);
  }
}

TEST(Measure, CountsBothWays) {
  const Context context;
  const struct {
    const char16_t* text;
    // `elements` and `length`, in units, must follow from each other in both directions. In the
    // last row "一a" is 2 units but 2 + 1 = 3 columns.
    ub4 mode, elements, length;
  } kCases[] = {{u"😀ab", LXU_CODE_POINTS, 2, 3},
                {u"e\u0301\U0001D165f", LXU_CHARACTERS, 1, 4},
                {u"\u1100\u1161\u11A8A", LXU_CHARACTERS, 1, 3},
                {u"\u1161\u1100", LXU_CHARACTERS, 1, 1},
                {u"👩\u200D👦🇩🇪", LXU_CHARACTERS, 2, 9},
                {u"हिंदी", LXU_CHARACTERS, 2, 5},
                {u"一a一", LXU_COLUMNS, 3, 2}};
  for (const auto& each : kCases) {
    EXPECT_EQ(lxuCntCodepointGivenElement(context, units_of(each.text), each.elements, each.mode),
              each.length);
    EXPECT_EQ(lxuCntElementGivenCodepoint(context, units_of(each.text), each.length, each.mode),
              each.elements);
  }
  EXPECT_EQ(lxuCntElementGivenCodepoint(context, units_of(u"😀"), 1, LXU_CODE_POINTS), 0U);
  // Two wide characters need 4 columns, so 3 columns hold just one.
  EXPECT_EQ(lxuCntCodepointGivenElement(context, units_of(u"一一"), 3, LXU_COLUMNS), 1U);
}

TEST(Measure, PadsWithWholeCharacters) {
  const Context context;
  const struct {
    const char16_t *text, *pad;
    ub4 target, flags;
    const char16_t* padded;
    ub4 result;
  } kCases[] = {{u"", u"#", 3, LXU_AT_START, u"###", 3},
                {u"x", u"ab", 4, LXU_AT_END, u"xaba", 4},
                {u"x", u"😀", 4, LXU_AT_START, u"😀x", 3},
                {u"x", u"一a", 5, LXU_COLUMNS, u"一ax", 4},
                {u"long", u"-", 2, 0, u"long", 4}};
  for (const auto& each : kCases) {
    // The second argument is the extra room for padding, exactly what the expected text adds.
    UnitBuffer text(
        each.text, std::u16string_view(each.padded).size() - std::u16string_view(each.text).size());
    // The target may be missed, as padding characters aren't split: "x" with one "😀" has 3 units,
    // and another would make 5. With LXU_COLUMNS the result counts columns, so "一ax" gives 2 + 1 +
    // 1 = 4.
    EXPECT_EQ(lxuPadStr(context, text, units_of(each.pad), each.target, each.flags), each.result);
    EXPECT_EQ(text.terminated(), each.padded);
  }
}

TEST(Search, FindsTheRequestedOccurrence) {
  const Context context;
  const std::u16string text = u"aaaA𐐀z𐐨";
  const auto pattern = [&](const char16_t* sought, ub4 occurrence, ub4 flags) {
    return place(text, lxuSchPattern(context, units_of(text), LXU_TERMINATED, units_of(sought),
                                     LXU_TERMINATED, occurrence, flags));
  };
  // Occurrences may overlap: "aa" is found at 0 and again at 1.
  EXPECT_EQ(pattern(u"aa", 2, 0), 1);
  EXPECT_EQ(pattern(u"aa", 3, 0), -1);
  EXPECT_EQ(pattern(u"aa", 1, LXU_BACKWARDS | LXU_IGNORE_CASE), 2);
  EXPECT_EQ(pattern(u"a𐐨", 1, LXU_IGNORE_CASE), 3);
  EXPECT_EQ(place(text, lxu4SchChar(context, units_of(text), U'𐐨', 2, LXU_IGNORE_CASE)), 7);
  EXPECT_EQ(place(text, lxu4SchChar(context, units_of(text), 'a', 1, LXU_BACKWARDS)), 2);
  EXPECT_EQ(place(text, lxu4SchChar(context, units_of(text), 0, 1, 0)), -1);
  EXPECT_EQ(place(text, lxuSchSet(context, units_of(text), 9, units_of(u"z𐐨"), 3, 0)), 6);
  EXPECT_EQ(place(text, lxuSchSet(context, units_of(text), 9, units_of(u"a𐐀"), 3, LXU_BACKWARDS)),
            4);
  // A length of 5 ends between the halves of the pair at 4, so the character isn't found.
  EXPECT_EQ(place(text, lxuSchSet(context, units_of(text), 5, units_of(u"𐐀"), 2, 0)), -1);
}

TEST(Boundaries, DivideAText) {
  const Context context;
  const struct {
    std::u16string text;
    ub4 flags;
    // Going forward, neither the start nor the end of the text is listed: "😀ab" has 4 units and
    // gives 2 and 3. Going backwards the list does end with 0, the start.
    std::vector<ptrdiff_t> places;
  } kCases[] = {
      {u"😀ab", 0, {2, 3}},
      {u"a😀", LXU_BACKWARDS, {1, 0}},
      {u"e\u0301\r\n\u1100\u1161\u11A8😀क्षx", LXU_CHARACTERS, {2, 4, 7, 9, 12}},
      {u"e\u0301😀x", LXU_CHARACTERS | LXU_BACKWARDS, {4, 2, 0}},
      {u"can't  3.14 𐐀𐐨!", LXU_WORDS, {5, 7, 11, 12, 16}},
      {u"हिंदी ภาษาไทย 漢字かな", LXU_WORDS, {5, 6, 13, 14, 16}},
      {u"one two", LXU_WORDS | LXU_BACKWARDS, {4, 3, 0}},
      {u"un cafe\u0301", LXU_WORDS | LXU_BACKWARDS, {3, 2, 0}},
      {u"तुम हैं", LXU_WORDS | LXU_BACKWARDS, {4, 3, 0}},
      {u"It is 3.5 m. Really? Yes", LXU_SENTENCES, {13, 21}},
      {u"It is far. Really? Yes", LXU_SENTENCES | LXU_BACKWARDS, {19, 11, 0}},
      {u"Go! See e.g. this. ", LXU_SENTENCES | LXU_BACKWARDS, {4, 0}},
      {u"well-known (yes) 一二😀😀", LXU_LINE_BREAKS, {5, 11, 17, 18, 19, 21}},
      {u"ab cd", LXU_LINE_BREAKS | LXU_BACKWARDS, {3, 0}},
      {u"Balance: -5 EUR, 2024-12-31, 5\u00A0°C", LXU_LINE_BREAKS, {9, 12, 17, 29}},
      {u"a\n  b ที่นี่", LXU_LINE_BREAKS, {2, 4, 6}},
  };
  for (const auto& each : kCases) {
    std::vector<ptrdiff_t> places;
    // Asks for the first, second, third boundary and so on; the number grows with each place
    // stored, until nothing is found.
    while (const lxuchar* found = lxuSchBoundary(context, units_of(each.text), LXU_TERMINATED,
                                                 places.size() + 1, each.flags)) {
      places.push_back(place(each.text, found));
    }
    EXPECT_EQ(places, each.places) << std::hex << each.flags;
  }
}

TEST(Case, ConvertsWholeTexts) {
  const Context context;
  const struct {
    std::u16string text;
    ub4 flags;
    // Also the exact room for the output. A zero in the text ends the conversion but is itself
    // copied and counted, so "a\0b" gives "A\0". Without LXU_CASE_LINGUISTIC "ß" stays as it is in
    // upper case.
    std::u16string expected;
  } kCases[] = {
      {u"straße ÿ𐐨\xD801", LXU_CASE_UPPER, u"STRAßE Ÿ𐐀\xD801"},
      {u"ДОСТАТОЧНО ДЛИННЫЙ ТЕКСТ, Ā AND Ȁ", LXU_CASE_LOWER, u"достаточно длинный текст, ā and ȁ"},
      {u"LETTERS THAT SHARE THEIR LOW BITS: ĀԀĀ 𐐀Ѐ𐐀\0X"s, LXU_CASE_LOWER,
       u"letters that share their low bits: āԁā 𐐨ѐ𐐨\0"s},
      {u"ǆEM o'brien", LXU_CASE_TITLE | LXU_CASE_LINGUISTIC, u"ǅem O'Brien"},
      {u"co\u00ADop e\u0301t", LXU_CASE_TITLE | LXU_CASE_LINGUISTIC, u"Co\u00ADop E\u0301t"},
      {u"hawaiʻi ʻokina ნინო", LXU_CASE_TITLE | LXU_CASE_LINGUISTIC, u"Hawaiʻi ʻOkina ნინო"},
      {u"Crème", LXU_CASE_FOLD, u"creme"},
      {u"a\0b"s, LXU_CASE_UPPER, u"A\0"s},
  };
  for (const auto& each : kCases) {
    UnitBuffer out(each.expected.size());
    EXPECT_EQ(
        out.first(lxuCnvCase(context, out, units_of(each.text), each.text.size(), each.flags)),
        each.expected);
  }
  UnitBuffer out(1);
  EXPECT_EQ(out.first(lxuCnvCaseSimple(context, out, units_of(u"A"), 1, LXU_CASE_FOLD)), u"\0"s);
  EXPECT_EQ(lxu4CnvCase(context, U'É', LXU_CASE_FOLD), U'e');
  EXPECT_FALSE(lxUseSimpleCasing(context, LX_COLL_BINARY, context.glo()));
}

TEST(Case, FollowsTheSpecialCasesOfTheSort) {
  const struct {
    const char* sort;
    ub4 flags;
    std::u16string text, expected;
  } kCases[] = {
      {"GERMAN", LXU_CASE_UPPER, u"straße", u"STRASSE"},
      {"TURKISH", LXU_CASE_UPPER, u"iı", u"İI"},
      {"TURKISH", LXU_CASE_LOWER, u"İII\u0307", u"iıi"},
      {"TURKISH", LXU_CASE_TITLE, u"ilI iI", u"İlı İı"},
      {"GENERIC_BASELETTER", LXU_CASE_FOLD, u"Éßœ", u"essoe"},
  };
  for (const auto& each : kCases) {
    // A fresh context for each row, because the last steps of the loop change its character set.
    Context context(".ISO-8859-9");
    context.set(LX_ITEM_SORT, each.sort);
    UnitBuffer out(each.expected.size());
    EXPECT_EQ(out.first(lxuCnvCase(context, out, units_of(each.text), each.text.size(),
                                   each.flags | LXU_CASE_LINGUISTIC)),
              each.expected);
    EXPECT_FALSE(lxUseSimpleCasing(context, context.handle()->sort_slot, context.glo()));
    EXPECT_TRUE(lxUseSimpleCasing(context, LX_COLL_BINARY, context.glo()));
    // Must come last: the same binary sort allows simple casing in the single-byte set but no
    // longer in UTF-16.
    lxhnmod(context, LX_CHARSET_AL16UTF16LE, LX_ITEM_CHARSET, 0, context.glo());
    EXPECT_FALSE(lxUseSimpleCasing(context, LX_COLL_BINARY, context.glo()));
  }
}

TEST(Case, AResultThatOverwritesTheTerminatorStillEnds) {
  Context context(".ISO-8859-9");
  context.set(LX_ITEM_SORT, "GERMAN");
  UnitBuffer text(u"fuß", 1);
  // The text is converted in place. "ß" at index 2 becomes "SS" and its second "S" lands on the
  // terminator at index 3. The end must still be noticed, since the limit of 50 reaches far beyond
  // the buffer; the result is "FUSS" and a new zero, 5 units.
  EXPECT_EQ(text.first(lxuCnvCase(context, text, text, 50, LXU_CASE_UPPER | LXU_CASE_LINGUISTIC)),
            u"FUSS\0"s);
}

TEST(Case, FoldsAsCaseFoldingTxtSays) {
  const Context context;
  for (const auto& fields : unicode_records("CaseFolding.txt")) {
    // C and F together are the full folding. S would repeat some characters with a shorter result,
    // and T holds only for Turkic languages.
    if (fields[1] != "C" && fields[1] != "F") continue;
    const std::u16string text = to_utf16(code_points(fields[0]));
    UnitBuffer out(to_utf16(code_points(fields[2])).size());
    ASSERT_EQ(out.first(lxuCnvCase(context, out, units_of(text), text.size(), LXU_CASE_CASELESS)),
              to_utf16(code_points(fields[2])));
  }
}

TEST(Case, LeavesACharacterWhoseFoldingIsLongerThanCallersExpect) {
  const DataFolder folder;
  std::string object = folder.read("lx40011");
  const auto& folding = *reinterpret_cast<const locale::NamedObject*>(object.data());
  // Claims a folding one longer than the longest allowed. `folding` is a view into `object`, so
  // the string must not be reallocated before this write. The context is built after the file is
  // written and has to leave "ß" alone rather than write more than a caller has room for.
  object[folding.offsets[locale::kFoldingSequenceItem]] = locale::kLongestFolding + 1;
  folder.write("lx40011", object);
  PrivateArea area;
  const lxuctx* context = lxuCvtToCtx(area.build("AMERICAN"), area.glo());
  UnitBuffer out(1);
  EXPECT_EQ(out.first(lxuCnvCase(context, out, units_of(u"ß"), 1, LXU_CASE_CASELESS)), u"ß");
}

TEST(Numerals, AreWrittenAndReadBack) {
  const Context context;
  const struct {
    sb8 value;
    ub4 width, flags;
    std::u16string text;
  } kCases[] = {
      {-5, 4, LXU_NUMBER_DECIMAL, u"-005"},
      {1234567, 0, LXU_NUMBER_DECIMAL | LXU_NUMBER_GROUPED, u"1,234,567"},
      {12, 6, LXU_NUMBER_DECIMAL | LXU_NUMBER_GROUPED, u"00,012"},
      {INT64_MAX, 0, LXU_NUMBER_HEX | LXU_NUMBER_UPPER_CASE, u"7FFFFFFFFFFFFFFF"},
      {1994, 0, LXU_NUMBER_ROMAN, u"mcmxciv"},
      {3888, 0, 0, u"ⅿⅿⅿⅾⅽⅽⅽⅼⅹⅹⅹⅷ"},
      {12, 0, LXU_NUMBER_ROMAN_CLOCK, u"ⅻ"},
  };
  for (const auto& each : kCases) {
    UnitBuffer out(each.text.size());
    const ub4 length = each.text.size();
    // One unit less than needed must be refused. This comes first because the call below fills the
    // same buffer for the reading that follows.
    EXPECT_EQ(lxuCnvLongToNumStr(context, out, length - 1, each.value, each.width, each.flags),
              LXU_NUMBER_NO_ROOM);
    EXPECT_EQ(
        out.first(lxuCnvLongToNumStr(context, out, length, each.value, each.width, each.flags)),
        each.text);
    sb8 value = 0;
    EXPECT_EQ(lxuCnvNumStrToLong(context, &value, out, length, each.flags), LXU_NUMBER_OK);
    EXPECT_EQ(value, each.value);
  }
  UnitBuffer out(20);
  // INT64_MIN has no positive counterpart in 64 bits, so its sign can't simply be removed first.
  // The sign and 19 digits fill the 20 units.
  EXPECT_EQ(out.first(lxuCnvLongToNumStr(context, out, 20, INT64_MIN, 0, LXU_NUMBER_DECIMAL)),
            u"-9223372036854775808");
  EXPECT_EQ(lxuCnvIntToNumStr(context, out, 20, 4000, 0, LXU_NUMBER_ROMAN),
            LXU_NUMBER_OUT_OF_RANGE);
}

TEST(Numerals, OfOtherScriptsAndBadOnes) {
  constexpr ub4 kGrouped = LXU_NUMBER_DECIMAL | LXU_NUMBER_GROUPED;
  const Context context;
  const struct {
    const char16_t* text;
    ub4 flags, status;
    // Rows without a value expect the 7 that the variable held before the call. Out of range
    // covers products and sums: 999999999999 * 10^8 is about 10^20, and "1億9223372036854775807"
    // exceeds INT64_MAX only when its parts are added.
    sb8 value = 7;  // untouched
  } kCases[] = {
      {u"１٢𝟑", LXU_NUMBER_DECIMAL, LXU_NUMBER_OK, 123},
      {u"三万一千二百三十四", 0, LXU_NUMBER_OK, 31234},
      {u"二億十", 0, LXU_NUMBER_OK, 200000010},
      {u"ⅠⅤ", 0, LXU_NUMBER_OK, 4},
      {u"十十", 0, LXU_NUMBER_INVALID},
      {u"xi", LXU_NUMBER_DECIMAL, LXU_NUMBER_INVALID},
      {u"1\xD835", LXU_NUMBER_DECIMAL, LXU_NUMBER_INVALID},
      {u"8000000000000000", LXU_NUMBER_HEX, LXU_NUMBER_OUT_OF_RANGE},
      {u"999999999999億", LXU_NUMBER_DECIMAL, LXU_NUMBER_OUT_OF_RANGE},
      {u"1億9223372036854775807", LXU_NUMBER_DECIMAL, LXU_NUMBER_OUT_OF_RANGE},
      {u"二〇二四", 0, LXU_NUMBER_OK, 2024},
      {u"12", 0, LXU_NUMBER_OK, 12},
      {u"⑩", LXU_NUMBER_DECIMAL, LXU_NUMBER_OK, 10},
      {u"兩百", LXU_NUMBER_DECIMAL, LXU_NUMBER_OK, 200},
      {u"一千零十", LXU_NUMBER_DECIMAL, LXU_NUMBER_OK, 1010},
      {u"1,234万", kGrouped, LXU_NUMBER_OK, 12340000},
      {u"12,34,567", kGrouped, LXU_NUMBER_OK, 1234567},
      {u"-1,234,", kGrouped, LXU_NUMBER_OK, -1234},
  };
  for (const auto& each : kCases) {
    // Subtracting the start of the table from the address of the row gives its index for the
    // failure message.
    SCOPED_TRACE(&each - kCases);
    sb8 value = 7;
    EXPECT_EQ(lxuCnvNumStrToLong(context, &value, units_of(each.text), LXU_TERMINATED, each.flags),
              each.status);
    EXPECT_EQ(value, each.value);
  }
  // None of these may be read under any of the flag sets below, and the output must not be relied
  // on after them. With grouping, the last group needs three digits, so "12,50" and "1,2345" fail.
  for (const char16_t* unreadable :
       {u"",    u"-",     u"+",      u"三兆",     u"廿五",         u"10²",     u"①②",  u"፲፪",
        u"2Ⅴ",  u"Ⅴ2",    u"x2",     u"十三百",   u"二百三十四千", u"十25",    u"0百", u"万三",
        u"2,5", u"12,50", u"1,2345", u"1,234,56", u"1,23万",       u"1250,500"}) {
    for (const ub4 flags : {0U, kGrouped, LXU_NUMBER_ROMAN, kGrouped | LXU_NUMBER_ROMAN}) {
      sb8 value = 7;
      EXPECT_EQ(lxuCnvNumStrToLong(context, &value, units_of(unreadable), LXU_TERMINATED, flags),
                LXU_NUMBER_INVALID)
          << testing::PrintToString(std::u16string(unreadable));
    }
  }
  sb4 small = 0;
  EXPECT_EQ(lxuCnvNumStrToInt(context, &small, units_of(u"-2147483648"), 11, LXU_NUMBER_DECIMAL),
            LXU_NUMBER_OUT_OF_RANGE);
  // The group separator comes from the locale. The French one accepts a no-break space and a
  // narrow no-break space within the same number.
  for (const auto& [locale, text] : {std::pair("FRENCH_FRANCE.AL32UTF8", u"12\u00A0345\u202F678"),
                                     {"GERMAN_SWITZERLAND.AL32UTF8", u"12\u2019345\u2019678"}}) {
    EXPECT_EQ(lxuCnvNumStrToInt(Context(locale), &small, units_of(text), LXU_TERMINATED, kGrouped),
              LXU_NUMBER_OK);
    EXPECT_EQ(small, 12345678);
    // Reset so that the second locale can't pass with the value left by the first.
    small = 0;
  }
}

}  // namespace
}  // namespace tessel::test
