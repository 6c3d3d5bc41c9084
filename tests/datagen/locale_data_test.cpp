// Languages, territories and the named objects, as a client sees them.
#include <gmock/gmock.h>
#include <tesselcore/calendar.h>
#include <tesselcore/convert.h>
#include <tesselcore/date_format.h>
#include <unicode/udat.h>
#include <unicode/uloc.h>
#include <unicode/ustring.h>

#include <chrono>
#include <set>

#include "locale/format/charset.h"
#include "shipped.h"
#include "support/datetime_texts.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

using testing::Contains;
using testing::ElementsAre;

// Items of a series count from zero: month 2 is March, and day 0 is Sunday, so day 2 is "salı",
// Tuesday. A name without a territory, such as "KOREAN", takes the language's own default.
TEST(LocaleDataTest, TextsAreTheRealOnes) {
  const struct {
    const char* locale;
    ub4 item;
    const char* text;
  } cases[] = {
      {"GERMAN_GERMANY", LX_ITEM_MONTH + 2, "märz"},
      {"GERMAN_GERMANY", LX_ITEM_NUMERIC_CHARACTERS, ",."},
      {"GERMAN_GERMANY", LX_ITEM_LONG_DATE_FORMAT, "fmDay, dd. Month yyyy"},
      {"GERMAN_SWITZERLAND", LX_ITEM_NUMERIC_CHARACTERS, ".'"},
      {"FRENCH_FRANCE", LX_ITEM_MONTH_ABBREVIATION + 1, "févr"},
      {"FRENCH_FRANCE", LX_ITEM_NUMERIC_CHARACTERS, ", "},
      {"FRENCH_FRANCE", LX_ITEM_YES, "oui"},
      {"RUSSIAN_RUSSIA", LX_ITEM_MONTH, "января"},
      {"RUSSIAN_RUSSIA", LX_ITEM_MONTH_ABBREVIATION + 4, "мая"},
      {"GREEK_GREECE", LX_ITEM_MONTH_ABBREVIATION + 2, "μαρ"},
      {"GERMAN_GERMANY", LX_ITEM_MONTH_ABBREVIATION + 5, "jun"},
      {"CATALAN_SPAIN", LX_ITEM_MONTH_ABBREVIATION, "gen"},
      {"TURKISH_TURKEY", LX_ITEM_NO, "hayır"},
      {"SPANISH_SPAIN", LX_ITEM_NO, "no"},
      {"CANADIAN FRENCH", LX_ITEM_NUMERIC_CHARACTERS, ", "},
      {"CANADIAN FRENCH_CANADA", LX_ITEM_NUMERIC_CHARACTERS, ", "},
      {"ENGLISH_CANADA", LX_ITEM_NUMERIC_CHARACTERS, ".,"},
      {"KOREAN", LX_ITEM_CURRENCY, "￦"},
      {"TURKISH_TURKEY", LX_ITEM_DAY + 2, "salı"},
      {"ENGLISH_UNITED KINGDOM", LX_ITEM_CURRENCY, "£"},
      {"ENGLISH_INDIA", LX_ITEM_GROUPING, "3;2"},
      {"SWEDISH_SWEDEN", LX_ITEM_DATE_FORMAT, "RR-MM-DD"},
      {"JAPANESE_JAPAN", LX_ITEM_DAY, "日曜日"},
      {"JAPANESE_JAPAN", LX_ITEM_ISO_CURRENCY_SYMBOL, "JPY"},
      {"TRADITIONAL CHINESE_TAIWAN", LX_ITEM_YES, "是"},
      {"ARABIC_EGYPT", LX_ITEM_DISPLAY_DIRECTION, "RTL"},
  };
  for (const auto& one : cases) {
    EXPECT_EQ(Locale(one.locale + std::string(".AL32UTF8")).item(one.item), one.text) << one.locale;
  }
}

// Whatever CLDR says where this runs.
TEST(LocaleDataTest, EveryTerritorysFormatsAreThoseOfTheCatalogue) {
  // Field 4 lists the territory's languages, of which the first is used. Fields 5 to 7 hold the
  // short date, the short time and the long date.
  for (const auto& territory : read_catalogue("territories.txt")) {
    const std::string language = territory[4].substr(0, territory[4].find(','));
    const Locale locale(language + "_" + territory[1] + ".AL32UTF8");
    SCOPED_TRACE(territory[1]);
    EXPECT_EQ(locale.item(LX_ITEM_SHORT_DATE_FORMAT), territory[5]);
    EXPECT_EQ(locale.item(LX_ITEM_SHORT_TIME_FORMAT), territory[6]);
    EXPECT_EQ(locale.item(LX_ITEM_LONG_DATE_FORMAT), territory[7]);
    if (territory[1] == "AMERICA") continue;  // its defaults are compiled into the library too
    // The default format is derived from the short one: a leading "fm" goes, and the four-digit
    // year becomes a two-digit one. So "DD/MM/RRRR" gives "DD/MM/RR". The format must contain
    // "RR", or erase() throws.
    std::string date = territory[5].substr(territory[5].starts_with("fm") ? 2 : 0);
    date.erase(date.find("RR"), 2);
    EXPECT_EQ(locale.item(LX_ITEM_DATE_FORMAT), date);
    std::string time = territory[6];
    // The fraction goes directly after the seconds, so "HH24:MI:SS" becomes "HH24:MI:SSXFF".
    time.insert(time.find("SS") + 2, "XFF");
    EXPECT_EQ(locale.item(LX_ITEM_TIMESTAMP_FORMAT), date + " " + time);
  }
}

// A name without a set selects the language's default one. A character that this set lacks would
// come back changed after decoding, and so differ from the text read in Unicode.
TEST(LocaleDataTest, ALanguagesDefaultSetHoldsItsWordsAndItsTerritorysTexts) {
  for (const auto& language : read_catalogue("languages.txt")) {
    const Locale native(language[1]);
    const Locale unicode(language[1] + ".AL32UTF8");
    // Relies on the items from the first day's name to the BC text having consecutive numbers.
    for (ub4 item = LX_ITEM_DAY; item <= LX_ITEM_BC; ++item) {
      EXPECT_EQ(native.decode(native.item(item)), unicode.item(item)) << language[1];
    }
    for (const ub4 item : {LX_ITEM_CURRENCY, LX_ITEM_DUAL_CURRENCY, LX_ITEM_LONG_DATE_FORMAT}) {
      EXPECT_EQ(native.decode(native.item(item)), unicode.item(item)) << language[1];
    }
  }
}

// One moment, a Tuesday evening, shows the inflected month names, the order of the parts and the
// native words for the half of the day.
TEST(LocaleDataTest, DatesAndTimesAreWrittenAsNativesWriteThem) {
  const struct {
    const char* language;
    const char* model;
    const char* text;
  } cases[] = {
      {"RUSSIAN", "DL", "вторник, 5 марта 2024 г."},
      {"POLISH", "DL", "wtorek, 5 marca 2024"},
      {"CZECH", "DL", "úterý 5. března 2024"},
      {"FINNISH", "DL", "tiistai 5. maaliskuuta 2024"},
      {"GREEK", "DL", "Τρίτη 5 Μαρτίου 2024"},
      {"CATALAN", "fmdd month yyyy", "5 de març 2024"},
      {"CANADIAN FRENCH", "DL", "mardi 5 mars 2024"},
      {"KOREAN", "TS", "오후 08:15:07"},
      {"TRADITIONAL CHINESE", "TS", "下午 08:15:07"},
  };
  const LdiDate value = stored(LDI_TIMESTAMP, "2024-03-05 20:15:07");
  for (const auto& one : cases) {
    EXPECT_EQ(DateTimeTexts(one.language + std::string(".AL32UTF8")).print(value, one.model),
              one.text);
  }
}

// A genitive often begins with the month's abbreviation, which must not be taken for the whole.
TEST(LocaleDataTest, EveryLanguageReadsItsLongDates) {
  for (const auto& language : read_catalogue("languages.txt")) {
    DateTimeTexts texts(language[1]);
    for (int month = 1; month <= 12; ++month) {
      // Adding 100 and dropping the first digit pads the month: 3 becomes 103 and then "03".
      const std::string digits = std::to_string(100 + month).substr(1);
      const LdiDate date = stored(LDI_DATE, "2024-" + digits + "-05");
      EXPECT_EQ(texts.parse(texts.print(date, "DL"), "DL", LDI_DATE), stored_fields(date))
          << language[1];
      // The text is printed without padding but read with a model that has no "fm", so the reader
      // must also accept a day of one digit.
      EXPECT_EQ(texts.parse(texts.print(date, "fmDD month YYYY"), "DD MONTH YYYY", LDI_DATE),
                stored_fields(date))
          << language[1];
    }
  }
}

// The 5th of each month of 2024, as CLDR writes it by the pattern.
std::vector<std::string> cldr_dates(const std::string& language, const char16_t* pattern) {
  UErrorCode error = U_ZERO_ERROR;
  // Without these keywords some locales would write another calendar's year or their own digits,
  // which the expected Gregorian dates could not match.
  const std::string locale = language + "@calendar=gregorian;numbers=latn";
  UDateFormat* format =
      udat_open(UDAT_PATTERN, UDAT_PATTERN, locale.c_str(), u"UTC", -1, pattern, -1, &error);
  std::vector<std::string> dates;
  for (unsigned month = 1; month <= 12; ++month) {
    // The day begins at midnight UTC and the formatter is opened for UTC as well, so the date
    // cannot slip to a neighbouring day.
    const std::chrono::sys_days day = std::chrono::year(2024) / month / 5;
    char16_t units[100];
    char utf8[300];
    // ICU takes a date as milliseconds since 1970, hence the change of unit.
    udat_format(format, std::chrono::milliseconds(day.time_since_epoch()).count(), units, 100,
                nullptr, &error);
    dates.emplace_back(u_strToUTF8(utf8, sizeof utf8, nullptr, units, -1, &error));
  }
  udat_close(format);
  return dates;
}

TEST(LocaleDataTest, EveryLanguageReadsTheMonthsOfCldrsDates) {
  // MMM is the abbreviation used inside a date and LLL the one that stands alone. They differ in
  // some languages, and the same model has to read both.
  const std::pair<const char16_t*, const char*> cases[] = {
      {u"d MMM y", "DD MON YYYY"}, {u"d LLL y", "DD MON YYYY"}, {u"d MMMM y", "DD MONTH YYYY"}};
  for (const auto& language : read_catalogue("languages.txt")) {
    DateTimeTexts texts(language[1] + ".AL32UTF8");
    for (const auto& [pattern, model] : cases) {
      // The dates come in the order of the months, so a counter that starts anew for each pattern
      // gives the expected month.
      int month = 0;
      for (const std::string& date :
           cldr_dates(language[3].substr(0, language[3].find(',')), pattern)) {
        const std::string digits = std::to_string(100 + ++month).substr(1);
        EXPECT_EQ(texts.parse(date, model, LDI_DATE), "2024-" + digits + "-05")
            << date << " in " << language[1];
      }
    }
  }
}

// Regions abbreviate some months in ways of their own. What a language reads of these, it reads as
// the right month.
TEST(LocaleDataTest, LanguagesReadAbbreviationsOfOtherRegions) {
  // These have to be readable. Without such a list the test would pass even if every foreign
  // abbreviation were refused.
  constexpr std::pair<const char*, const char*> kRead[] = {
      {"AMERICAN", "5 Sept 2024"},         {"ENGLISH", "5 Sept 2024"},
      {"GERMAN", "5 Jän. 2024"},           {"FRENCH", "5 juill. 2024"},
      {"CANADIAN FRENCH", "5 juil. 2024"}, {"ARABIC", "5 تشرين الثاني 2024"}};
  std::set<std::pair<std::string, std::string>> read;
  for (const auto& language : read_catalogue("languages.txt")) {
    DateTimeTexts texts(language[1] + ".AL32UTF8");
    for (int32_t i = 0; i < uloc_countAvailable(); ++i) {
      const std::string region = uloc_getAvailable(i);
      // Compares the language code before the first underscore with the first two letters of the
      // catalogue's locale, so all regions of one language are tried.
      if (region.substr(0, region.find('_')) != language[3].substr(0, 2)) continue;
      int month = 0;
      for (const std::string& date : cldr_dates(region, u"d MMM y")) {
        const std::string digits = std::to_string(100 + ++month).substr(1);
        const std::string result = texts.parse(date, "DD MON YYYY", LDI_DATE);
        // An abbreviation that is refused is acceptable here; one that is read as another month is
        // not.
        if (result.starts_with("error")) continue;
        EXPECT_EQ(result, "2024-" + digits + "-05") << date << " in " << language[1];
        read.emplace(language[1], date);
      }
    }
  }
  for (const auto& [language, date] : kRead) {
    EXPECT_TRUE(read.contains({language, date})) << date << " in " << language;
  }
}

// The library reports its errors through this callback. Throwing leaves the library call at once
// and lets the test see the failure as an exception.
void throw_error(ldxctx* /*context*/, sword error) {
  throw std::runtime_error(std::to_string(error));
}

TEST(LocaleDataTest, EveryTerritorysDateFormatsCompileForInput) {
  for (const auto& territory : read_catalogue("territories.txt")) {
    // The three sets differ in how they store a format's letters: as ASCII bytes, in a set with
    // multibyte characters, and as EBCDIC codes.
    for (const char* charset : {".AL32UTF8", ".GB18030", ".IBM037"}) {
      SCOPED_TRACE(territory[1] + charset);
      const Locale locale("AMERICAN_" + territory[1] + charset);
      ldxctx context;
      ldxbegin(&context, locale.handle(), throw_error, nullptr);  // compiles the default format
      for (const char* element : {"DL", "DS", "TS"}) {
        // The model must be in the locale's own set; under IBM037 even the letters of "DL" have
        // other codes.
        const std::string text = locale.encode(element);
        ldxfmt model[255];
        // The capacity is passed in bytes, not in elements.
        EXPECT_NO_THROW(ldxsti(&context, text.data(), text.size(), model, sizeof model)) << element;
      }
      ldxend(&context);
    }
  }
}

// The fraction and the zone of minus three and a half hours would expose a default format that
// drops either of them, or one that loses the sign or the minutes of a zone.
TEST(LocaleDataTest, EveryTerritorysDefaultFormatsReadWhatTheyPrint) {
  const LdiDate values[] = {stored(LDI_DATE, "2024-03-01"), stored(LDI_TIME, "20:15:07.25"),
                            stored(LDI_TIMESTAMP, "2024-03-01 20:15:07.25"),
                            stored(LDI_TIME_TZ, "20:15:07.25 -03:30"),
                            stored(LDI_TIMESTAMP_TZ, "2024-03-01 20:15:07.25 -03:30")};
  for (const auto& territory : read_catalogue("territories.txt")) {
    const std::string language = territory[4].substr(0, territory[4].find(','));
    // An empty set name leaves the choice to the language's default. The empty model below
    // likewise selects the default format for the type of the value.
    for (const char* charset : {"", ".AL32UTF8", ".AL16UTF16"}) {
      SCOPED_TRACE(territory[1] + charset);
      DateTimeTexts texts(language + "_" + territory[1] + charset);
      for (const LdiDate& value : values) {
        EXPECT_EQ(texts.parse(texts.print(value, ""), "", value.type), stored_fields(value));
      }
    }
  }
}

TEST(LocaleDataTest, EveryTerritorysFormatsReadWhatTheyPrintInEveryCalendar) {
  const std::pair<LdiDateType, const char*> formats[] = {
      {LDI_TIMESTAMP, ""}, {LDI_TIMESTAMP_TZ, ""}, {LDI_DATE, "DS"}, {LDI_DATE, "DL"}};
  for (const auto& territory : read_catalogue("territories.txt")) {
    const std::string language = territory[4].substr(0, territory[4].find(','));
    // The Gregorian calendar is left out, as the test above has already covered it.
    for (int calendar = LX_CALENDAR_GREGORIAN + 1; calendar < LX_CALENDAR_COUNT; ++calendar) {
      // Alternating by the calendar's number runs both encodings without doubling the time.
      const char* charset = calendar % 2 == 0 ? ".AL32UTF8" : ".AL16UTF16";
      DateTimeTexts texts(language + "_" + territory[1] + charset, lxetbn[calendar]->name);
      for (const auto& [type, model] : formats) {
        for (const char* day : {"1930-02-03", "2000-06-15", "2024-03-01"}) {
          const LdiDate value = stored(type, day);
          const std::string text = texts.print(value, model);
          EXPECT_EQ(texts.parse(text, model, type), stored_fields(value))
              << text << " in " << territory[1] << ", " << lxetbn[calendar]->name;
        }
      }
    }
  }
}

// Callers size their buffers by the ratio, which follows from the width in the set's object.
TEST(LocaleDataTest, TheWidthOfASwitchingSetAllowsForItsSequences) {
  const Locale locale;
  const lxdcs* from = locale.charset(LX_CHARSET_ISO_8859_1);
  // Relies on the switching sets having consecutive ids.
  for (ub2 id = LX_CHARSET_JAPANESE_ESCAPED_1; id <= LX_CHARSET_ISO_2022_JP; ++id) {
    const lxdcs* to = locale.charset(id);
    // The section sign is one byte in ISO-8859-1 but a two-byte character in the Japanese sets. In
    // ISO-2022-JP it needs three bytes to switch, two for itself and three to switch back, so one
    // byte becomes eight. The hyphens in the second text force that switch again for each sign.
    for (const std::string_view text : {"\xA7", "\xA7-\xA7-\xA7"}) {
      char out[100];
      const size_t size = lxgcnv(out, to, sizeof out, text.data(), from, text.size(), locale.glo());
      EXPECT_LE(size, text.size() * lxgratio(to, from, locale.glo())) << id;
    }
  }
}

TEST(LocaleDataTest, OutsideNamesMapBothWays) {
  const Locale locale;
  // A name that does not map gives "(none)" instead of a null pointer, so a failure shows up as an
  // ordinary difference between strings.
  const auto mapped = [&](const std::string& name, ub4 mode) -> std::string {
    const char* result = lxhnamemap(name.c_str(), mode, locale.glo());
    return result == nullptr ? "(none)" : result;
  };
  for (const auto& charset : read_catalogue("charsets.txt")) {
    // Goes out and back again. Where two of our names share one outside name, the way back can
    // give only one of them: IBM420 returns as AR8EBCDICX, and CATALONIA below returns as SPAIN.
    const std::string outside = mapped(charset[1], LX_MAP_TO_IANA_CHARSET);
    EXPECT_EQ(mapped(outside, LX_MAP_FROM_IANA_CHARSET),
              charset[1] == "IBM420" ? "AR8EBCDICX" : charset[1]);
  }
  EXPECT_EQ(mapped("iso885915", LX_MAP_FROM_IANA_CHARSET), "ISO-8859-15");
  EXPECT_EQ(mapped("CP1251", LX_MAP_FROM_IANA_CHARSET), "WINDOWS-1251");
  // The mapping is not symmetrical for Norwegian: "nb" is understood, but "no" is what gets
  // written.
  EXPECT_EQ(mapped("nb", LX_MAP_FROM_ISO_LANGUAGE), "NORWEGIAN");
  EXPECT_EQ(mapped("NORWEGIAN", LX_MAP_TO_ISO_LANGUAGE), "no");
  for (const auto& territory : read_catalogue("territories.txt")) {
    const std::string expected = territory[1] == "CATALONIA" ? "SPAIN" : territory[1];
    EXPECT_EQ(mapped(mapped(territory[1], LX_MAP_TO_ISO_TERRITORY), LX_MAP_FROM_ISO_TERRITORY),
              expected);
    EXPECT_EQ(mapped(mapped(territory[1], LX_MAP_TO_ISO_TERRITORY_3), LX_MAP_FROM_ISO_TERRITORY_3),
              expected);
  }
  // The compiled-in table of abbreviations is written apart from the catalogue.
  for (const auto& language : read_catalogue("languages.txt")) {
    char name[32];
    // This function receives no globals, while lxhdab2f does. Both must give the same full name
    // for an abbreviation.
    lxhab2f(name, language[2].c_str(), sizeof name);
    EXPECT_EQ(name, language[1]);
    lxhdab2f(name, language[2].c_str(), sizeof name, locale.glo());
    EXPECT_EQ(name, language[1]);
  }
}

// The first name is the set that should contain the second. It has to keep the codes and not just
// the characters: IBM037 has the letters of US7ASCII, but at other positions.
TEST(LocaleDataTest, SupersetsAreThoseThatKeepEveryCode) {
  const Locale locale;
  EXPECT_TRUE(lxdsupsn("AL32UTF8", "US7ASCII", locale.glo()));
  EXPECT_TRUE(lxdsupsn("WINDOWS-1252", "ISO-8859-1", locale.glo()));
  EXPECT_TRUE(lxdsupsn("WINDOWS-949", "US7ASCII", locale.glo()));
  EXPECT_FALSE(lxdsupsn("ISO-8859-1", "WINDOWS-1252", locale.glo()));
  EXPECT_FALSE(lxdsupsn("ISO-8859-15", "ISO-8859-1", locale.glo()));
  EXPECT_FALSE(lxdsupsn("AL32UTF8", "UTF8", locale.glo()));
  EXPECT_FALSE(lxdsupsn("IBM037", "US7ASCII", locale.glo()));
}

TEST(LocaleDataTest, ListsAndTexts) {
  const Locale locale(".AL32UTF8");
  // Collects a list one element per call. The index starts at 0, the library advances it, and it
  // is 0 again after the last element. A length of zero or less ends the loop early, so an unknown
  // key gives an empty list.
  const auto list = [&](ub4 item, const std::string& key) {
    std::vector<std::string> elements;
    sb4 index = 0;
    do {
      char text[200];
      const sb4 length = lxhnlsdata(text, sizeof text, item, key.data(), key.size(), &index,
                                    locale.handle(), locale.glo());
      if (length <= 0) break;
      // The length is passed on, so the text does not have to end in a null byte.
      elements.emplace_back(text, length);
    } while (index != 0);
    return elements;
  };
  EXPECT_THAT(list(LX_ITEM_LANGUAGE_TERRITORIES, "DUTCH"),
              ElementsAre("THE NETHERLANDS", "BELGIUM"));
  EXPECT_THAT(list(LX_ITEM_TERRITORY_TIME_ZONES, "GERMANY"),
              ElementsAre("Europe/Berlin", "Europe/Busingen"));
  EXPECT_THAT(list(LX_ITEM_TIME_ZONES, ""), Contains("America/Argentina/ComodRivadavia"));
  EXPECT_THAT(list(LX_ITEM_CHARSET_EMAIL_CHARSETS, "SHIFT-JIS"), ElementsAre("ISO-2022-JP"));
  EXPECT_THAT(list(LX_ITEM_LANGUAGE_EMAIL_CHARSETS, "KOREAN"),
              ElementsAre("EUC-KR", "ISO-2022-KR"));
  EXPECT_THAT(list(LX_ITEM_CURRENCY_TEXT, "CHF"), ElementsAre("Swiss Franc"));
  EXPECT_THAT(list(LX_ITEM_CHARACTER_ENTITY, "apos"), ElementsAre("'"));
  EXPECT_THAT(list(LX_ITEM_CHARACTER_ENTITY, "thetasym"), ElementsAre("ϑ"));
}

TEST(LocaleDataTest, AZoneThatDoesNotFitCanBeAskedForAgain) {
  const Locale locale;
  char name[20];
  // Starting at 1 asks for a single element directly. The 7 in the call is the length of
  // "GERMANY".
  sb4 index = 1;
  const auto ask = [&](size_t room) {
    return lxhnlsdata(name, room, LX_ITEM_TERRITORY_TIME_ZONES, "GERMANY", 7, &index,
                      locale.handle(), locale.glo());
  };
  // "Europe/Berlin" has 13 characters. Room for 12 fails without moving the index, so the same
  // zone can be asked for again; 13 is enough, with no byte for a terminator, and only then does
  // the index go to 2.
  EXPECT_EQ(ask(12), -1);
  EXPECT_EQ(ask(13), 13);  // Europe/Berlin
  EXPECT_EQ(index, 2);
}

TEST(LocaleDataTest, EverySingleByteCharacterSurvivesTheCommonCode) {
  const Locale locale;
  const lxdcs* common = locale.charset(LX_CHARSET_COMMON_CODES);
  for (const auto& row : read_catalogue("charsets.txt")) {
    // Only sets whose ids lie below that of the common codes are checked.
    if (std::stoi(row[0]) >= LX_CHARSET_COMMON_CODES) continue;
    const locale::CharsetView set(locale.charset(row[1]));
    for (int byte = 0; byte < 256; ++byte) {
      // Takes each byte to Unicode by way of the common code and directly; both ways have to
      // agree. A character without a common code would break this, and the message says where to
      // add it.
      ASSERT_EQ(locale::as_common_code(common).unicode_of(set.common_code_of_byte(byte)),
                set.unicode_of_byte(byte))
          << row[1] << ": add it to common_codes.txt";
    }
  }
}

}  // namespace
}  // namespace tessel::test
