/*
 * Compares the text that dates print as with fixed tables, with strftime, and with output buffers
 * of limited size. Most tests hand a date and a model to DateContext and get the printed text
 * back. A failed print comes back as "error" and its number, so one column of expected strings
 * covers both outcomes. The last two tests call the library's print functions directly to look at
 * the terminator and at the counts left by an array call.
 */
#include <gtest/gtest.h>

#include <ctime>

#include "support/dates.h"

namespace tessel::test {
namespace {

TEST(Print, WritesEveryElementInEveryKindOfSet) {
  // A few rows show the counting rules. 2021-01-03 is a Sunday in ISO week 53 of 2020, yet W and
  // WW, which count from the 1st, give 1. The ten days dropped in 1582 still count, so 15 October
  // is day 288. Century 100 does not fit the two places of CC and raises 1801, while fmCC prints
  // it.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"2024-09-05 14:03:09", "CC SCC Y YY YYY YYYY Y,YYY SYYYY SY,YYY NYYYY RR RRRR",
       "21  21 4 24 024 2024 2,024  2024  2,024 2024 24 2024"},
      {"-44-03-15", "CC SCC YYYY Y,YYY SYYYY SY,YYY NYYYY fmSYYYY BC b.c.",
       "01 -01 0044 0,044 -0044 -0,044 -0044 -44 BC b.c."},
      {"2021-01-03", "I IY IYY IYYY IW WW W Q D DDD J", "0 20 020 2020 53 01 1 1 1 003 2459218"},
      {"1582-10-15", "DDD WW", "288 42"},
      {"2024-09-05 00:03:09", "HH HH24 MI SS SSSSS AM a.m. Pm fmHH24:MI",
       "12 00 03 09 00189 AM a.m. Am 0:3"},
      {"2024-09-05 12:00:00", "HH12 P.M. Ad", "12 P.M. Ad"},
      {"2024-05-05", "MONTH,Month,month,Mon,DAY,Dy,fmMonth,day",
       "MAY      ,May      ,may      ,May,SUNDAY   ,Sun,May,sunday"},
      {"2024-09-05", "RM,fmrm", "IX  ,ix"},
      {"1984-09-22", "YEAR,Syear", "NINETEEN EIGHTY-FOUR, Nineteen Eighty-Four"},
      {"1984-09-22", "DDth,Ddth,DdSp,ddspth,fmMMTH", "22ND,22nd,Twenty-Two,twenty-second,9TH"},
      {"-44-03-15", "Syyyysp,syear,sccspth", "-Forty-Four,-forty-four,-first"},
      {"2024-09-05", "FX\"week \"W", "week 1"},
      {"9901-01-01", "CC", "error 1801"},
      {"9901-01-01", "fmCC", "100"},
      {"2024-09-05", "E", "error 1822"}};
  for (const char* locale :
       {".US7ASCII", ".AL32UTF8", ".IBM037", ".IBM930", ".UTFE", ".GB18030", ".AL16UTF16"}) {
    DateContext dates(locale);
    for (const auto& [date, model, expected] : cases) {
      EXPECT_EQ(dates.print(date_of(date), model), expected) << locale << " " << model;
    }
  }
}

TEST(Print, AgreesWithStrftime) {
  DateContext dates;
  // The step is 114 days, 7:29:03, so the time of day, weekday and month shift together between
  // about 1843 and 2255.
  for (std::time_t time = -4'000'000'000; time < 9'000'000'000; time += 9'876'543) {
    std::tm fields;
    gmtime_r(&time, &fields);
    char stamp[32];
    char expected[100];
    std::strftime(stamp, sizeof stamp, "%F %T", &fields);
    std::strftime(expected, sizeof expected, "%F %T %I %p %j %G-%V %a %b %A %B", &fields);
    // The fm before Day drops the padding from there on, as %A and %B write none, but leaves the
    // zeros of the earlier numbers.
    ASSERT_EQ(
        dates.print(date_of(stamp), "YYYY-MM-DD HH24:MI:SS HH AM DDD IYYY-IW Dy Mon fmDay Month"),
        expected);
  }
}

TEST(Print, UsesTheDateLanguageAndTheTerritory) {
  const ldxdate date = date_of("2024-03-03 15:00:00");
  DateContext german("GERMAN_GERMANY.IBM273");
  // Sunday is day 7 and the group mark is a dot because of the territory. MÄRZ is padded to nine
  // characters, not bytes.
  EXPECT_EQ(german.print(date, "MONTH,fmDay D Y,YYY"), "MÄRZ     ,Sonntag 7 2.024");
  EXPECT_EQ(german.print(date, "P.M."), german.print(date, "PM"));
  for (const char* set : {"AL32UTF8", "AL16UTF16"}) {
    DateContext mixed(std::string("AMERICAN_AMERICA.") + set);
    mixed.set(LX_ITEM_DATE_LANGUAGE, "FRENCH");
    // The language is French but the territory is still America, so the same weekday prints as day
    // 1.
    EXPECT_EQ(mixed.print(date_of("2024-02-04"), "fmDAY MONTH D"), "DIMANCHE FÉVRIER 1");
  }
}

TEST(Print, NeedsRoomForTheTextButNotForItsTerminator) {
  const ldxdate date = date_of("2024-12-01");
  const std::string model = "YYYY\"年\"fmMonth Day";
  for (const char* set : {"EUC-JP", "IBM930", "AL32UTF8", "AL16UTF16"}) {
    DateContext dates(std::string("JAPANESE_JAPAN.") + set);
    const std::string expected = dates.encode("2024年12月 日曜日");
    // Each size below the encoded length must fail, including those that end inside a character.
    for (size_t size = 0; size < expected.size(); ++size) {
      EXPECT_EQ(dates.print(date, model, size), "error 1801") << set << " " << size;
    }
    EXPECT_EQ(dates.print(date, model, expected.size()), "2024年12月 日曜日") << set;

    // The terminator is a character of the set, so it takes two bytes in AL16UTF16. It is written
    // once there is room for it.
    const std::string terminated = expected + dates.encode(std::string(1, '\0'));
    const ExactBuffer text(terminated.size());
    ldxdts(dates.context(), text.chars(), static_cast<ub2>(text.size()), &date,
           dates.for_printing(model).data());
    EXPECT_EQ(text.text(), terminated) << set;
  }
}

TEST(Print, ArrayStopsAtTheTextThatDoesNotFit) {
  DateContext dates;
  const ldxdate date = date_of("2024-12-01");
  const ldxdate* values[] = {&date, &date};
  const Model model = dates.for_printing("YYYY");
  const ldxfmt* models = model.data();
  char buffers[2][5];
  char* texts[] = {buffers[0], buffers[1]};
  // "2024" needs four bytes, so the second text fails with three. The count of finished texts then
  // stays at 1, and the first result remains usable.
  const ub2 sizes[] = {5, 3};
  ub4 lengths[2];
  ub4 done;
  EXPECT_EQ(dates.error_of([&] {
    ldxdtsarr(dates.context(), texts, sizes, values, 2, &models, lengths, LDX_ARRAY_ONE_FORMAT,
              &done);
  }),
            1801);
  EXPECT_EQ(done, 1U);
  EXPECT_EQ(lengths[0], 4U);
  EXPECT_STREQ(buffers[0], "2024");
}

}  // namespace
}  // namespace tessel::test
