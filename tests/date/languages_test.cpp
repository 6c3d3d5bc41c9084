// The shipped data, through printing and parsing.
#include <gtest/gtest.h>
#include <tesselcore/calendar.h>

#include "support/dates.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

// An error from printing comes back as text such as "error 1863", so a failed print also ends as a
// mismatch here, and the message shows what was read.
void expect_round_trip(DateContext& dates, const ldxdate& date, const char* model) {
  const std::string text = dates.print(date, model);
  EXPECT_EQ(dates.parse(text, model), date_text(date)) << model << ": " << text;
}

TEST(Languages, EveryNamePrintsWithinItsSizeAndParsesBack) {
  for (const std::string& language : all_names(LX_ITEM_LANGUAGE_NAME)) {
    for (const char* set : {"", ".AL32UTF8", ".UTFE", ".AL16UTF16"}) {
      SCOPED_TRACE(language + set);
      DateContext dates(language + set);
      // The hour is 2 * month - 1, so January to June give 1 to 11 in the morning and July to
      // December 13 to 23 in the afternoon. Both markers are thus printed, as are both eras
      // through the year -44 of January.
      for (int month = 1; month <= 12; ++month) {
        // The first days of the months fall on every weekday.
        const ldxdate date = {static_cast<sb2>(month == 1 ? -44 : 2024), static_cast<sb1>(month), 1,
                              static_cast<sb1>(2 * month - 1)};
        for (const char* model : {"Day/DD/MONTH/YYYY/HH/AM/BC", "fmDY/DD/mon/YYYY/HH/a.m./B.C."}) {
          expect_round_trip(dates, date, model);
          // The bound comes from the compiled model, without a date. Printing into exactly that
          // size must give the same text as with the default room, so a bound below the length of
          // some name shows as a difference.
          const size_t size = ldxmxsz(dates.context(), dates.for_printing(model).data());
          EXPECT_EQ(dates.print(date, model, size), dates.print(date, model)) << model;
        }
      }
    }
  }
}

TEST(Languages, EveryTerritorysFormatsCompileAndParseBack) {
  const ldxdate date = date_of("2024-11-23");
  for (const std::string& territory : all_names(LX_ITEM_TERRITORY)) {
    for (const char* set : {".AL32UTF8", ".AL16UTF16"}) {
      SCOPED_TRACE(territory + set);
      DateContext dates("AMERICAN_" + territory + set);
      for (const char* model : {"", "DL", "DS"}) expect_round_trip(dates, date, model);
      // A time without a date is read back with the first day of the reference's month, so this
      // date has to be 2031-06-01 to survive "TS". The seconds are zero so that a format without
      // them loses nothing, and 15 hours needs its marker in a twelve-hour format.
      expect_round_trip(dates, date_of("2031-06-01 15:04:00"), "TS");
      expect_round_trip(dates, date_of("2024-11-23 15:04:00"), "DL TS");
    }
  }
}

// A set without some of a language's letters has question marks for them: in Russian, "???" is
// April in short and May in full. The last set writes its names between escape sequences.
TEST(Languages, NamesWithoutTheirLettersAreReadOnlyIfNoOtherLooksAlike) {
  // In Turkish "?UBAT" still fits a single month; the two blanks after it are fill up to the
  // longest month name. Eleven marks in Greek fit both February and September, and "?.?." fits
  // both halves of the day, so the parser has to refuse them instead of taking the first match.
  const struct {
    const char* locale;
    const char* model;
    const char* date;
    const char* text;
    const char* parsed;
  } cases[] = {
      {"TURKISH_TURKEY.ISO-8859-1", "DD MONTH", "2031-02-03", "03 ?UBAT  ", "2031-02-03"},
      {"GREEK_GREECE.ISO-8859-1", "fmDD Month", "2031-02-03", "3 ???????????", "error 1843"},
      {"RUSSIAN_RUSSIA.US7ASCII", "fmDD-MON", "2031-04-03", "3-???", "error 1843"},
      {"GREEK_GREECE.IBM037", "AM HH", "2031-06-01 14:00:00", "?.?. 02", "error 1855"},
      {"JAPANESE_JAPAN.X-JIS-FULLWIDTH-KANA", "HH AM", "2031-06-01 14:00:00", "02 午後",
       "2031-06-01 14:00:00"}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.locale);
    DateContext dates(test.locale);
    EXPECT_EQ(dates.print(date_of(test.date), test.model), test.text);
    EXPECT_EQ(dates.parse(test.text, test.model), test.parsed);
  }
}

// There the bytes of two letters may differ as those of "q" and "Q" do.
TEST(Languages, NamesBetweenEscapeSequencesAreReadInEitherCase) {
  for (const char* set : {".X-JIS-FULLWIDTH-KANA", ".X-JIS-HALFWIDTH-KANA"}) {
    SCOPED_TRACE(set);
    DateContext russian(std::string("RUSSIAN") + set);
    EXPECT_EQ(russian.parse("04 МАРТА 0044 ДО Н. Э.", "DD MONTH YYYY BC"), "-44-03-04");
    EXPECT_EQ(russian.parse("Вторник 04 марта 2031", "DAY DD MONTH YYYY"), "2031-03-04");
    EXPECT_EQ(russian.parse("04 мая 2031", "DD MONTH YYYY"), "2031-05-04");
    EXPECT_EQ(russian.parse("04 маа 2031", "DD MONTH YYYY"), "error 1843");
  }
}

// An object list keeps what it has learnt about names, but a copy of it keeps nothing.
TEST(Languages, NamesThatAreKeptAreReadAsThoseThatAreSearchedFor) {
  for (const std::string& language : all_names(LX_ITEM_LANGUAGE_NAME)) {
    for (const auto& [set, sort] :
         {std::pair("", ""), {"", "GENERIC_BASELETTER"}, {".GB18030", ""}}) {
      DateContext dates(language + set);
      if (*sort != '\0') dates.set(LX_ITEM_SORT, sort);
      CountingLoader loader;
      const lxlmem memory = loader.memory();
      lxglo forgetful;
      lxinitc(&forgetful, lxlcpol(*dates.glo()->lxgloshr.lxshrobl, &memory), loader.table(), 0);
      // The items are walked by number up to the one before LX_ITEM_YES, so this loop depends on
      // the order of the constants.
      for (ub4 item = LX_ITEM_MONTH; item < LX_ITEM_YES; ++item) {
        const std::string name = dates.decode(dates.item(item));
        for (const char* rest : {"", " 2031", "a 2031", "bre 2031", ". 2031"}) {
          const std::string text = name + rest;
          const std::string kept = dates.parse(text, "MON YYYY");
          // The kept answer has to come first, through the context's own global. The same context
          // then uses the forgetful one for a single parse and is put back, as the next round
          // needs its own. A failed EXPECT does not leave the function, so the line that puts it
          // back is still reached.
          lxglo* const own = std::exchange(dates.context()->global, &forgetful);
          EXPECT_EQ(kept, dates.parse(text, "MON YYYY")) << language << set << " " << text;
          dates.context()->global = own;
        }
      }
      lxlfterm(&forgetful);
    }
  }
}

TEST(Languages, CalendarsPrintTheirOwnNames) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"Japanese Imperial", "IBM930", "令和06年03月11日"},
      {"ROC Official", "BIG5", "中華民國113年03月11日"},
      {"Thai Buddha", "IBM-THAI", "วันที่ 11 มีนาคม     พุทธศักราช 2567"},
      {"Persian", "IBM037", "21 Esfand      1402"},
      {"Arabic Hijrah", "WINDOWS-1256", "01 رمضان         1445"},
      {"English Hijrah", "US7ASCII", "01 Ramadan           1445"},
      {"Ethiopian", "GB18030", "መጋቢት            02 ቀን 2016"}};
  for (const auto& [calendar, own_set, expected] : cases) {
    for (const char* set : {own_set, "AL32UTF8", "AL16UTF16"}) {
      SCOPED_TRACE(std::string(calendar) + " in " + set);
      DateContext dates(std::string(".") + set, calendar);
      const std::string text = dates.print(date_of("2024-03-11"), "");
      // Fill counts columns, of which the marks of Thai take none.
      const auto words = [](std::string line) {
        std::erase(line, ' ');
        return line;
      };
      EXPECT_EQ(words(text), words(expected));
      EXPECT_EQ(dates.parse(text, ""), "2024-03-11");
      for (const char* date : {"1925-03-11", "1972-03-11", "1999-12-31", "2011-01-01"}) {
        EXPECT_EQ(dates.parse(dates.print(date_of(date), ""), ""), date);
      }
      const bool has_eras = lxetbn[dates.handle()->calendar]->era_count != 0;
      // These are 17 dates over about a year. A step of 23 days is shorter than a month of 29 or
      // 30, so no such month is skipped.
      for (sb4 day = 2460190; day < 2460560; day += 23) {
        ldxdate date{};
        ldxjtc(nullptr, day, &date.year, &date.month, &date.day);
        expect_round_trip(dates, date, has_eras ? "Day DD Month E YYYY" : "Day DD Month YYYY");
        // Without E the era is taken from the reference date, which works because these days of
        // 2023 and 2024 lie in the same era as the reference.
        expect_round_trip(dates, date, "DD/Mon/YYYY");
      }
    }
  }
}

TEST(Languages, CalendarsRefuseDatesThatTheyLack) {
  DateContext japanese(".AL32UTF8", "Japanese Imperial");
  EXPECT_EQ(japanese.print(date_of("1868-09-07"), "YYYY"), "error 1863");
  // The era S ends on 1989-01-07, in its year 64, so the next day is no date of that era.
  EXPECT_EQ(japanese.parse("S64-01-07", "EYY-MM-DD"), "1989-01-07");
  EXPECT_EQ(japanese.parse("S64-01-08", "EYY-MM-DD"), "error 1864");
  EXPECT_EQ(japanese.parse("X64", "EYY"), "error 1865");
  EXPECT_EQ(japanese.parse("令和元年5月1日", "EEYY\"年\"MM\"月\"DD\"日\""), "2019-05-01");
  // This reference lies before the first era and so has none to fill in. A text that names its era
  // does not need it, while the bare year below fails.
  japanese.reference = date_of("1800-01-01");
  EXPECT_EQ(japanese.parse("h0001-02-03", "EYYYY-MM-DD"), "1989-02-03");
  EXPECT_EQ(japanese.parse("1-02-03", "YYYY-MM-DD"), "error 1863");

  DateContext ethiopian(".AL32UTF8", "Ethiopian");
  // Month 13 has six days in the Ethiopian year 2015 but five in 2016, so the same day fails on
  // the next line. Year 9999 of this calendar runs past the Gregorian year 9999. 2023-09-11 is a
  // Monday, so "Sun" disagrees with the date.
  EXPECT_EQ(ethiopian.parse("2015-13-06", "YYYY-MM-DD"), "2023-09-11");
  EXPECT_EQ(ethiopian.parse("2016-13-06", "YYYY-MM-DD"), "error 1847");
  EXPECT_EQ(ethiopian.parse("9999-01-01", "YYYY-MM-DD"), "error 1841");
  EXPECT_EQ(ethiopian.parse("Sun 2015-13-06", "Dy YYYY-MM-DD"), "error 1835");
}

}  // namespace
}  // namespace tessel::test
