// Names, ids, outside names, and the lists and tables of the language data.
#include <gmock/gmock.h>
#include <tesselcore/locale_tables.h>

#include "sample_sort.h"
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;

TEST(Names, AndIds) {
  const Locale area;
  const struct {
    ub4 group;
    const char* name;
    ub2 id;
    ub4 status;
  } cases[] = {{LX_ITEM_CHARSET, "us7ascii", 1, 0},
               {LX_ITEM_CHARSET, "US7ASCI", 0, 14},
               {LX_ITEM_TERRITORY, "ucs2x", 1000, 0},
               {LX_ITEM_LANGUAGE_NAME, "German Din", 41, 0},
               {LX_ITEM_CALENDAR, "Persian", 0, 13}};
  for (const auto& c : cases) {
    EXPECT_EQ(lxhname2id(c.group, c.name, area.glo()), c.id) << c.name;
    EXPECT_EQ(area.status(), c.status) << c.name;
  }
  EXPECT_STREQ(lxhid2name(LX_ITEM_CHARSET, 2002, area.glo()), "AL16UTF16LE");
  // The name "ucs2x" gave this id above, but the way back finds no name for it.
  EXPECT_EQ(lxhid2name(LX_ITEM_TERRITORY, 1000, area.glo()), nullptr);
  EXPECT_EQ(area.status(), LX_STATUS_NOT_FOUND);

  std::vector<std::string> calendars;
  ub4 cursor = 0;
  while (const char* name = lxhdata(LX_ITEM_CALENDAR, &cursor, area.glo()))
    calendars.emplace_back(name);
  EXPECT_EQ(calendars.size(), 8u);
  EXPECT_EQ(calendars.front(), "GREGORIAN");
  cursor = 0;
  EXPECT_STREQ(lxhdata(LX_ITEM_SORT, &cursor, area.glo()), "BINARY");
}

TEST(Names, SupportLevels) {
  const Locale area(".AL16UTF16");
  EXPECT_TRUE(lxIsValidDatabaseCharacterSet("AL32UTF8", area.glo()));
  EXPECT_FALSE(lxIsValidDatabaseCharacterSet("AL16UTF16", area.glo()));
  EXPECT_FALSE(lxIsValidDatabaseCharacterSet("RUNES", area.glo()));
  const ub2 slot = area.handle()->charset_slot;
  // With a null name the slot selects the entry. The same slot together with a name gives 0 and a
  // status of not found.
  EXPECT_NE(lxhdStatus(LX_ITEM_CHARSET, nullptr, slot, area.glo()), 0u);
  EXPECT_EQ(lxhdStatus(LX_ITEM_CHARSET, "AL16UTF16", slot, area.glo()), 0u);
  EXPECT_EQ(area.status(), LX_STATUS_NOT_FOUND);
}

TEST(OutsideNames, LocaleCodesAndFailures) {
  // A hyphen serves as well as an underscore, and a part after the territory is ignored, so
  // "de-fr-1996" is GERMAN_FRANCE. A missing territory follows from the language, as in "de", but
  // a missing language is English here, even for "-SPAIN".
  const struct {
    ub4 mode;
    const char* name;
    const char* mapped;  // null: it fails
  } cases[] = {
      {LX_MAP_FROM_ISO_LOCALE, "", "AMERICAN_AMERICA"},
      {LX_MAP_FROM_ISO_LOCALE, "de", "GERMAN_GERMANY"},
      {LX_MAP_FROM_ISO_LOCALE, "de-fr-1996", "GERMAN_FRANCE"},
      {LX_MAP_FROM_ISO_LOCALE, "_GB", "ENGLISH_UNITED KINGDOM"},
      {LX_MAP_FROM_ISO_LOCALE, "es_IT", "LATIN AMERICAN SPANISH_ITALY"},
      {LX_MAP_FROM_ISO_LOCALE, "d", nullptr},
      {LX_MAP_FROM_ISO_LOCALE, "d_", nullptr},
      {LX_MAP_FROM_ISO_LOCALE, "de_QQ", nullptr},
      {LX_MAP_TO_ISO_LOCALE, "french", "fr_FR"},
      {LX_MAP_TO_ISO_LOCALE, "-SPAIN", "en_ES"},
      {LX_MAP_TO_ISO_LOCALE, "KLINGON", nullptr},
      {LX_MAP_FROM_IANA_CHARSET, "X-Velmar-utfe", "UTFE"},
      {LX_MAP_TO_ISO_LANGUAGE, "utf16", nullptr},  // id 1000, beyond the table
      {LX_MAP_TO_ISO_TERRITORY_3, "utf16", nullptr},
      {10, "de", nullptr},
  };
  const Locale area;
  for (const auto& c : cases) {
    const ExactBuffer out(LX_MAPPED_LOCALE_SIZE);
    const char* result = lxhnmap(c.name, out.chars(), c.mode, area.glo());
    EXPECT_EQ(area.status(), c.mapped != nullptr ? 0u : 26u) << c.name;
    if (area.status() == LX_STATUS_OK) {
      // The answer is either returned or left in out. A null result is therefore no sign of
      // failure; the status is.
      EXPECT_STREQ(result != nullptr ? result : out.chars(), c.mapped);
    }
  }
}

TEST(OutsideNames, TheBuiltInAbbreviationsAreThoseOfTheData) {
  const Locale area;
  ub4 cursor = 0;
  while (const char* language = lxhdata(LX_ITEM_LANGUAGE_NAME, &cursor, area.glo())) {
    char abbreviation[4];
    char name[32];
    lxhdab2f_f2ab(abbreviation, language, sizeof abbreviation, LX_NAME_TO_ABBREVIATION, area.glo());
    // lxhab2f is given no area and so works from the built-in abbreviations, while lxhdab2f below
    // gets the loaded data. Both have to lead back to the name that gave the abbreviation.
    lxhab2f(name, abbreviation, sizeof name);
    EXPECT_STREQ(name, language);
    lxhdab2f(name, abbreviation, sizeof name, area.glo());
    EXPECT_STREQ(name, language);
  }
  const ExactBuffer out(8);
  EXPECT_EQ(lxhab2f(out.chars(), "US", out.size()), 8u);
  EXPECT_EQ(out.text(), std::string(8, '\0'));
  EXPECT_EQ(lxhdab2f(out.chars(), "zzz", out.size(), area.glo()), 0u);
  // The keys are eight bytes wide: shorter ones end with a zero byte, and "ABCDEFGH" fills its
  // place without one. Bounds 0 and 2 cover the three keys, and the match, which ignores case, is
  // at index 2.
  EXPECT_EQ(lxhbsfnip(0, 2, "ab\0.....abc\0....ABCDEFGH", "abcdefgh"), 2u);
}

// The elements of a list; "!" for a failure.
std::vector<std::string> list_of(const Locale& locale, ub4 item, std::string_view key,
                                 size_t size = 80) {
  std::vector<std::string> elements;
  const ExactBuffer key_bytes(key);
  // An index of 0 asks for the first element and comes back as 0 after the last one, so the loop
  // tests it at its end. A negative length throws away what was gathered, while a length of 0
  // counts as an element with empty text.
  sb4 index = 0;
  do {
    const ExactBuffer out(size);
    const sb4 length = lxhnlsdata(out.data(), size, item, key_bytes.data(), key.size(), &index,
                                  locale.handle(), locale.glo());
    if (length < 0) return {"!"};
    elements.push_back(out.text(length));
  } while (index != 0);
  return elements;
}

TEST(DataLists, AreWalkedInTheHandlesSet) {
  for (const char* text : {"GERMAN_SWITZERLAND.AL32UTF8", "GERMAN_SWITZERLAND.AL16UTF16",
                           "GERMAN_SWITZERLAND.IBM037"}) {
    const Locale locale(text);
    // List elements come back in the handle's character set, so expected names are encoded the
    // same way. Email character set names are the exception and are compared as plain text.
    const auto own = [&](const char* utf8) { return locale.encode(utf8); };
    // An empty key stands for the handle's own territory, here SWITZERLAND.
    EXPECT_THAT(list_of(locale, LX_ITEM_TERRITORY_LANGUAGES, ""),
                ElementsAre(own("GERMAN"), own("FRENCH"), own("ITALIAN")));
    EXPECT_THAT(list_of(locale, LX_ITEM_LANGUAGE_CHARSETS, "greek"),
                ElementsAre(own("ISO-8859-7"), own("AL32UTF8")));
    EXPECT_EQ(list_of(locale, LX_ITEM_LANGUAGE_SORTS, "").back(), own("BINARY"));
    EXPECT_THAT(list_of(locale, LX_ITEM_TERRITORY_TIME_ZONES, "FRANCE"),
                ElementsAre(own("Europe/Paris")));
    EXPECT_THAT(list_of(locale, LX_ITEM_TIME_ZONES, ""), testing::Contains(own("Asia/Tokyo")));
    EXPECT_THAT(list_of(locale, LX_ITEM_LANGUAGE_EMAIL_CHARSETS, own("RUSSIAN")),
                ElementsAre("KOI8-R"));
    EXPECT_THAT(list_of(locale, LX_ITEM_CHARSET_EMAIL_CHARSETS, own("RUNES")),
                ElementsAre("AL32UTF8"));
    // An entity is found by its whole name only.
    EXPECT_THAT(list_of(locale, LX_ITEM_CHARACTER_ENTITY, own("sup2")), ElementsAre(own("²")));
    // An unknown entity is no failure: one empty element comes back, whereas an unknown language
    // such as KLINGON below fails.
    EXPECT_THAT(list_of(locale, LX_ITEM_CHARACTER_ENTITY, own("eac")), ElementsAre(""));
    EXPECT_THAT(list_of(locale, LX_ITEM_CHARACTER_ENTITY, own("a name longer than any key")),
                ElementsAre(""));

    // One byte less than the first element needs, such as 5 in AL32UTF8 and 11 in AL16UTF16: the
    // call fails and does not cut the text.
    EXPECT_THAT(list_of(locale, LX_ITEM_TERRITORY_LANGUAGES, "", own("GERMAN").size() - 1),
                ElementsAre("!"));
    EXPECT_THAT(list_of(locale, LX_ITEM_LANGUAGE_SORTS, "KLINGON"), ElementsAre("!"));
    EXPECT_THAT(list_of(locale, LX_ITEM_LONG_DATE_FORMAT, ""), ElementsAre("!"));
    EXPECT_THAT(list_of(locale, LX_ITEM_LANGUAGE_SORTS, std::string(40, 'x')), ElementsAre("!"));
    EXPECT_EQ(locale.status(), LX_STATUS_INVALID_ARGUMENT);
  }
}

TEST(DataLists, AnIndexBeyondATableGivesItsLastElementIfItHasOne) {
  const Locale area;
  const void* zones = lxhtn2h("timezones", 9, area.glo());
  size_t size = 0;
  for (const ub4 table : {1, 2, 1000}) {
    // Starts above 0 so that the 0 expected afterwards must have been written by the call.
    // Otherwise a walk that begins out of range would not end.
    sb4 next = 5;
    EXPECT_EQ(lxtaGetElementGivenIndex(zones, table, 1 << 20, &size, &next) != nullptr, table == 1);
    EXPECT_EQ(next, 0);
  }
}

TEST(SortTables, RowsAndPages) {
  SampleSort sample(7, "SAMPLE");
  sample.add<lxexpansion>(locale::kSortExpansionsItem, {{0xDF, 0, {1, 2}, {3, 4}}});
  sample.add<lxcontraction>(locale::kSortContractionsItem, {{'c', 'h', {5, 6}}});
  std::vector<lxspecial> specials;
  for (ub2 code = 'X'; code <= 'b'; ++code)
    specials.push_back({code, 0, {}, LX_SPECIAL_IN_ANY_CONTEXT});
  // Three records share a code and differ by context. Their result repeats the context, so the
  // lookups below show which one was found.
  for (const ub2 context : {1, 2, 3}) specials.push_back({0x3A3, context, {context}, 2});
  sample.add(locale::kSortSpecialUpperCaseItem, specials);
  sample.add(locale::kSortSpecialLowerCaseItem, specials);
  // Three page heads of 4 bytes take 12, so the first table of 256 weights begins at 12 and the
  // second at 12 + 256 = 268. Pages 0 and 9 share the table of sevens, and page 3 has the eights.
  sample.add<locale::SortPage>(locale::kSortMajorPagesItem, {{0, 0, 12}, {3, 0, 268}, {9, 0, 12}});
  sample.add(locale::kSortMajorPagesItem, std::vector<ub1>(256, 7), false);
  sample.add(locale::kSortMajorPagesItem, std::vector<ub1>(256, 8), false);
  sample.add<locale::SortPage>(locale::kSortBaseLetterPagesItem, {{1, 0, 4}});
  sample.add(locale::kSortBaseLetterPagesItem, std::vector<ub2>(512, 'a'), false);
  const ExactBuffer image(sample.image());
  const auto* sort = image.as<lxsortobj>();
  ASSERT_TRUE(lxlchkobj(sort));

  const auto weights = [&](ub2 code, ub2 next) {
    ub1 major[2] = {};
    ub1 minor[2] = {};
    const int contracted = lxphlc(major, minor, code, next, sort);
    // The plus signs turn the bytes into int, since the elements must share one type for the
    // vector's type to be deduced.
    return std::vector{contracted, +major[0], +minor[0], +major[1], +minor[1]};
  };
  EXPECT_THAT(weights(0xDF, 'h'), ElementsAre(0, 1, 2, 3, 4));
  // A contraction has one pair of weights, so the second pair stays 0. Before 'k' there is none,
  // and 'c' falls back to its page: 0x63 is on page 0, weight 7.
  EXPECT_THAT(weights('c', 'h'), ElementsAre(1, 5, 6, 0, 0));
  EXPECT_THAT(weights('c', 'k'), ElementsAre(0, 7, 0, 0, 0));
  // 0x3FF is on page 3, hence 8; 0x400 is on page 4, which has no head, hence 0.
  EXPECT_THAT(weights(0x3FF, 0), ElementsAre(0, 8, 0, 0, 0));
  EXPECT_THAT(weights(0x400, 0), ElementsAre(0, 0, 0, 0, 0));

  for (const ub2 context : {1, 2, 3}) EXPECT_EQ(lxligsu(sort, 0x3A3, context)->result[0], context);
  EXPECT_EQ(lxligsu(sort, 0x3A3, 4), nullptr);
  EXPECT_NE(lxligsl(sort, 'Z', 9), nullptr);
  EXPECT_EQ(lxligsl(sort, 'a', 9), nullptr);
  EXPECT_EQ(lxligsbl(sort, 'Z', 0), nullptr);
  // 0x101 lies in page 1, the only one listed; 0x201 lies in page 2 and comes back unchanged.
  EXPECT_EQ(lxligbl(sort, 0x101), 'a');
  EXPECT_EQ(lxligbl(sort, 0x201), 0x201);
}

}  // namespace
}  // namespace tessel::test
