/*
 * Checks how the names of days and months and the answers yes and no are found in a text and read
 * back by item number. The matching functions take a cursor, a range of items and an optional
 * lookup table built from a locale's handle; 109 is the answer when nothing fits. A match moves
 * the cursor past the word and leaves its length in the results. The longest-word test expects the
 * same outcome with no table, the handle's own and a foreign one. Settings are changed before the
 * table is built from the handle.
 */
#include <gtest/gtest.h>
#include <tesselcore/text_cursor.h>

#include "support/exact_buffer.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

ExactBuffer table_of(const Locale& locale) {
  ExactBuffer table(lxlDateItemLookupTableSize());
  EXPECT_TRUE(
      lxlCreateDateItemLookupTable(table.data(), table.size(), locale.handle(), locale.glo()));
  return table;
}

TEST(DateWords, TheLongestWordAtTheCursorWins) {
  // Items 0 to 6 are the days, 7 to 13 their short forms, 14 to 25 the months and 26 to 37 theirs.
  // So JANUARY is 14 with 7 bytes, or 26 with 3 if the range begins at 26. May is spelled alike in
  // full and in short, and the lower number, 18, wins.
  const struct {
    const char* locale;
    const char* text;
    ub4 first, last, item;
    size_t bytes;
  } cases[] = {
      {"", "JANUARY 1", 14, 37, 14, 7},
      {"", "JANUARY 1", 26, 37, 26, 3},
      {"", "maybe", 14, 37, 18, 3},
      {"", "Sunda", 0, 13, 7, 3},
      {"", "sunday", 0, 44, 109, 0},
      {"", "x", 0, 43, 109, 0},
      {"", "Yak", 38, 39, 38, 1},
      {"", "Y", 38, 39, 109, 0},
      {"", "", 0, 6, 109, 0},
      {".IBM037", "Friday", 0, 13, 5, 6},
      {"GERMAN", "MÄRZ", 14, 25, 16, 4},
      {"GERMAN.AL32UTF8", "MÄRZ!", 14, 25, 16, 5},
      {"GERMAN.AL32UTF8", "Nöö!", 38, 39, 39, 1},
      {"RUSSIAN.AL16UTF16", "СРЕДА", 0, 13, 3, 10},
      {"JAPANESE.IBM930", "木曜日1", 0, 13, 4, 7},
  };
  // Its names would be wrong for every one of these handles, though the calendar is the same.
  const ExactBuffer other_table = table_of(Locale("FRENCH.UTF8"));
  for (const auto& c : cases) {
    const Locale locale(c.locale);
    const ExactBuffer own_table = table_of(locale);
    const ExactBuffer text(locale.encode(c.text));
    for (const void* table :
         std::initializer_list<const void*>{nullptr, own_table.data(), other_table.data()}) {
      lxmcur in;
      // Opening skips a leading shift byte, which counts toward the offset but not toward the
      // match. In IBM930, 木曜日 then takes six bytes, and the shift back makes 7.
      const size_t shifts = lxmcpen(text.data(), text.size(), &in, locale.handle(), locale.glo());
      EXPECT_EQ(lxlMatchWithLookupTable(&in, text.size() - shifts, c.first, c.last,
                                        LX_MATCH_LONGEST, table, locale.glo()),
                c.item)
          << c.text;
      EXPECT_EQ(locale.results().lxlocbrd, c.bytes) << c.text;
      EXPECT_EQ(LXMCUR_OFFSET(&in), shifts + c.bytes) << c.text;
    }
  }
}

TEST(DateWords, TheFirstWordWinsIfAskedFor) {
  const Locale locale(".AL32UTF8");
  lxmcur in;
  lxmcpen("monday", 6, &in, locale.handle(), locale.glo());
  // Monday in full is item 1 and outside the range, so the short form matches with three bytes.
  EXPECT_EQ(lxlMatch(&in, 6, 7, 44, LX_MATCH_FIRST, locale.glo()), 8u);
  EXPECT_EQ(LXMCUR_OFFSET(&in), 3u);
}

TEST(DateWords, AWholeWordIsFoundWithinOneGroup) {
  // The range must lie within one group: 0 to 13 finds nothing although Tuesday is in it, and
  // neither does the reversed 5 to 3. A final zero is ignored.
  const struct {
    const char* locale;
    std::string text;
    ub4 first, last, item;
  } cases[] = {{"", "Tuesday", 0, 6, 2},        {"", "tuesday\0"s, 0, 6, 2},
               {"", "tuesdays", 0, 6, 109},     {"", "tuesday", 0, 13, 109},
               {"", "friday", 5, 3, 109},       {"", "N", 38, 39, 39},
               {".AL32UTF8", "N", 38, 39, 109}, {"GERMAN.AL16UTF16", "MÄRZ\0"s, 14, 25, 16}};
  for (const auto& c : cases) {
    const Locale locale(c.locale);
    const ExactBuffer text(locale.encode(c.text));
    EXPECT_EQ(lxhlfind(locale.handle(), text.data(), text.size(), c.first, c.last, locale.glo()),
              c.item)
        << c.text;
  }
}

// Without accents Wednesday and Thursday are both "st".
TEST(DateWords, OfWordsThatSortAlikeTheOneWithTheLettersOfTheTextIsMeant) {
  Locale locale("SLOVAK.ISO-8859-2");
  // Has to come before the table is built. Under this sort the two names are equal, so the accent
  // must decide; case still does not, as ŠT finds item 11.
  locale.set(LX_ITEM_SORT, "BINARY_AI");
  const ExactBuffer table = table_of(locale);
  const void* tables[] = {nullptr, table.data()};
  const std::pair<const char*, ub4> cases[] = {{"St", 10}, {"ŠT", 11}};
  for (const auto& [name, item] : cases) {
    const ExactBuffer text(locale.encode(name));
    EXPECT_EQ(lxhlfind(locale.handle(), text.data(), 2, 7, 13, locale.glo()), item);
    for (const void* words : tables) {
      lxmcur in;
      lxmcpen(text.data(), 2, &in, locale.handle(), locale.glo());
      EXPECT_EQ(lxlMatchWithLookupTable(&in, 2, 7, 13, LX_MATCH_LONGEST, words, locale.glo()),
                item);
    }
  }
}

TEST(DateWords, ATableGivesWhatTheHandleWould) {
  for (const char* text : {"", "GERMAN.AL32UTF8", "RUSSIAN.AL16UTF16"}) {
    Locale locale(text);
    locale.set(LX_ITEM_DATE_LANGUAGE, "FRENCH");
    const ExactBuffer table = table_of(locale);
    for (ub4 item = 0; item <= LX_ITEM_TERRITORY_DECIMAL; ++item) {
      // The small sizes make both ways cut the text, which must happen at the same place.
      for (const size_t size : {1, 3, 4, 50}) {
        const ExactBuffer expected(size), found(size);
        lxhlinfo(locale.handle(), item, expected.data(), size, locale.glo());
        lxlGetDateLookupItem(locale.handle(), item, found.data(), size, table.data(), locale.glo());
        EXPECT_EQ(found.text(), expected.text()) << text << item;
      }
    }
    EXPECT_FALSE(lxlCreateDateItemLookupTable(table.data(), table.size() - 1, locale.handle(),
                                              locale.glo()));
  }
}

}  // namespace
}  // namespace tessel::test
