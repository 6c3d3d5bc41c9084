// Printing by a model.
#include <ctime>

#include "sets.h"

namespace tessel::test {
namespace {

struct Case {
  LdiDateType type;
  const char* value;
  const char* model;
  const char* text;
};

// Prints each value three ways: with no size given, at exactly the size of the encoded text, and
// at each smaller size, which must give "error 1877" rather than a text cut short. For "100" in a
// one-byte set that means size 3, then 0, 1 and 2.
void expect_texts(DateTimeTexts& texts, std::initializer_list<Case> cases) {
  for (const Case& item : cases) {
    const LdiDate value = stored(item.type, item.value);
    EXPECT_EQ(texts.print(value, item.model), item.text) << item.model;
    // An expected error has no text to measure, so the checks of the size are left out for it.
    if (std::string_view(item.text).starts_with("error")) continue;
    // Measured after encoding, since the same text has another length in another set.
    const size_t size = texts.encode(item.text).size();
    EXPECT_EQ(texts.print(value, item.model, size), item.text) << item.model;
    for (size_t less = 0; less < size; ++less) {
      EXPECT_EQ(texts.print(value, item.model, less), "error 1877") << item.model << " in " << less;
    }
  }
}

TEST(Print, AgreesWithStrftime) {
  DateTimeTexts texts;
  // fm stands just before Day because %A and %B write full names without the blanks that would pad
  // them.
  const char* model = "YYYY YY MM DD DDD IYYY IY IW HH24 HH MI SS AM Dy Mon fmDay Month D";
  // A step is 38 days, 13 hours, 55 minutes and 31 seconds, so the date and the time of day both
  // shift from one value to the next. The range runs from 1811 to 2223 in about 3,900 steps.
  for (std::time_t time = -5'000'000'000; time < 8'000'000'000; time += 3'333'331) {
    std::tm fields;
    gmtime_r(&time, &fields);
    char value[32];
    char expected[100];
    std::strftime(value, sizeof value, "%F %T", &fields);
    std::strftime(expected, sizeof expected, "%Y %y %m %d %j %G %g %V %H %I %M %S %p %a %b %A %B ",
                  &fields);
    const LdiDate timestamp = stored(LDI_TIMESTAMP, value);
    // tm_wday counts from 0 for Sunday, while D has 1 for it here. The digit goes after the blank
    // that ends the strftime() format.
    ASSERT_EQ(texts.print(timestamp, model), expected + std::to_string(fields.tm_wday + 1));
    // Multiplying by 100 keeps the zero of a week below 10: year 2024 and week 1 make 202401.
    ASSERT_EQ(std::to_string(ldiisy(&timestamp) * 100 + ldiisw(&timestamp)),
              texts.print(timestamp, "IYYYIW"));
  }
}

TEST(Print, WritesEveryElementOfADate) {
  in_every_kind_of_set([](DateTimeTexts& texts) {
    // The year 9950 lies in century 100, which has three digits. It prints under FM, while plain
    // CC gives the same error as too small a size.
    expect_texts(
        texts,
        {{LDI_DATE, "1982-03-01", "J CC Q WW W Y YYY I RR RRRRFX",
          "2445030 20 1 09 1 2 982 2 82 1982"},
         {LDI_DATE, "1999-08-02", "Y,YYY/SY,YYY/NYYYY/SCC", "1,999/ 1,999/1999/ 20"},
         {LDI_DATE, "-44-03-15", "YYYY/SYYYY/NYYYY/SCC/BC/a.d.", "0044/-0044/-0044/-01/BC/b.c."},
         {LDI_DATE, "44-03-02", "fmSYYYY/DD/MONTH/", " 44/2/MARCH/"},
         {LDI_DATE, "2024-03-02", "MONTH/Month/month/RM/rm/",
          "MARCH    /March    /march    /III /iii /"},
         {LDI_DATE, "1984-03-22", "DDTH ddth DdSp DDSPTH Year",
          "22ND 22nd Twenty-Two TWENTY-SECOND Nineteen Eighty-Four"},
         {LDI_DATE, "-44-03-15", "syyyysp sccsp syear", "-forty-four -one -forty-four"},
         {LDI_DATE, "9950-01-01", "FMCC", "100"},
         {LDI_DATE, "9950-01-01", "CC", "error 1877"},
         {LDI_DATE, "2024-01-01", "HH24", "error 1821"},
         {LDI_DATE, "2024-01-01", "TZR", "error 1821"},
         {LDI_DATE, "2024-01-01", "EE", "error 1822"},
         {6, "2024-01-01", "DD", "error 1891"},
         {6, "2024-01-01", "", "error 1891"}});
  });
}

TEST(Print, WritesEveryElementOfATimeAndAZone) {
  in_every_kind_of_set([](DateTimeTexts& texts) {
    // Fractions are cut, not rounded: .099999999 prints as .099 and as 0 for FF1. Values with a
    // zone are stored in UTC and printed in their zone, so 20:00 at +05:30 becomes 01:30 on the
    // next day, and 23:00 at +05:00 on the last day of 9999 leaves the range of years. An offset
    // of -00:30 keeps its sign in TZH although its hour is zero.
    expect_texts(
        texts,
        {{LDI_TIME, "00:30:01", "HH HH24 HH25 SSSSS P.M.", "12 00 24 01801 A.M."},
         {LDI_TIME, "13:00:09.099999999", "fmSSXFF FF1 FF9 ff2sp", "9.099 0 099999999 nine"},
         {LDI_TIME, "13:00:00", "FX", "error 1821"},
         {LDI_TIME_TZ, "13:00:00", "DD", "error 1821"},
         {LDI_TIMESTAMP, "2024-01-01 +01:00", "TZR/TZD", "+00:00/"},
         {LDI_TIMESTAMP, "2024-01-01", "TZH", "error 1821"},
         {LDI_TIME_TZ, "00:10:00 -00:30", "HH24:MI TZH TZM fmTZR TZH", "23:40 -00 30 -00:30 -0"},
         {LDI_TIME_TZ, "01:00:00 +00:00 Asia/Kolkata", "HH24:MI TZD", "06:30 IST"},
         {LDI_TIMESTAMP_TZ, "2023-12-31 20:00:00 +05:30", "YYYY DDD Dy HH24:MI TZR",
          "2024 001 Mon 01:30 +05:30"},
         {LDI_TIMESTAMP_TZ, "2024-07-01 12:00:00 +00:00 America/New_York", "HH24 TZH tzr TZR Tzd",
          "08 -04 America/New_York AMERICA/NEW_YORK Edt"},
         {LDI_TIMESTAMP_TZ, "9999-12-31 23:00:00 +05:00", "YYYY", "error 1841"}});
  });
}

TEST(Print, TakesThePrecisionForFFAndX) {
  DateTimeTexts german("GERMAN_GERMANY.AL32UTF8");
  const LdiDate value = stored(LDI_TIME, "00:00:07.777777777");
  EXPECT_EQ(german.print(value, "SSXFF"), "07,777");
  // With no digits to print, X leaves out the decimal character too.
  german.precision = 0;
  EXPECT_EQ(german.print(value, "SSXFF"), "07");
  // A precision of 10 is out of range, but matters only to an FF without digits of its own.
  german.precision = 10;
  EXPECT_EQ(german.print(value, "FF2"), "77");
  EXPECT_EQ(german.print(value, "FF"), "error 1899");

  // FFSP has no digits of its own, so it needs a precision of 9 to spell all nine sevens.
  german.precision = 9;
  for (const char* model : {"FFSP", "FF7SPTH", "FF8SP", "FF9SPTH"}) {
    sb4 size = 0;
    // Spelled sevens are among the longest numbers, as in "seven hundred seventy-seven", so they
    // test whether the size promised here is enough. Too small a size would print an error instead
    // of "SEVEN".
    LdiMaxSize(german.handle(), german.glo(), german.for_printing(model).data(), 0, nullptr, &size);
    EXPECT_TRUE(german.print(value, model, size).starts_with("SEVEN")) << model;
  }
}

TEST(Print, ShowsALocalTimeInTheSessionZone) {
  // These values hold the clock at their own offset: 23:15 at +01:00 is 22:15 in UTC and 01:15 at
  // +03:00. A minute raised by 60 marks the second reading of a repeated hour, so 01:90 prints as
  // 01:30 EST and 01:30 at -04:00 as EDT. The mark is dropped where no hour repeats. 02:30 on
  // March 10 is skipped in New York and prints as 03:30 EDT.
  const char* const cases[][3] = {
      {"+00:00", "2024-01-01 23:75:00", "01 23:15 +00:00 "},
      {"+03:00", "2024-01-01 23:15:00 +01:00", "02 01:15 +03:00 "},
      {"-05:00 America/New_York", "2024-11-03 01:90:00 -05:00 America/New_York",
       "03 01:30 America/New_York EST"},
      {"-05:00 America/New_York", "2024-11-03 01:30:00 -04:00 America/New_York",
       "03 01:30 America/New_York EDT"},
      {"-05:00 America/New_York", "2024-03-10 02:30:00 -05:00 America/New_York",
       "10 03:30 America/New_York EDT"},
      {"+09:00 Asia/Tokyo", "2024-07-01 20:00:00 +02:00 Europe/Paris", "02 03:00 Asia/Tokyo JST"}};
  DateTimeTexts texts;
  for (const auto& [session, value, text] : cases) {
    texts.session = zone_of(session);
    EXPECT_EQ(texts.print(stored(LDI_TIMESTAMP_LTZ, value), "DD HH24:MI tzr TZD"), text);
  }
  // The session's zone is needed even for DD, since the day depends on it.
  texts.session.region = LDI_MAX_REGION;
  EXPECT_EQ(texts.print(stored(LDI_TIMESTAMP_LTZ, "2024-01-01"), "DD"), "error 1882");
  EXPECT_EQ(texts.to_literal(stored(LDI_TIMESTAMP_LTZ, "2024-01-01")), "error 1882");
}

TEST(Print, CountsOnTheGregorianDateUnderAnotherCalendar) {
  // 23:30 in UTC is already 00:30 on March 11 in Paris. Year, month and day are Persian, whereas
  // DDD (31 + 29 + 11 = 71), J and CC still count on the Gregorian date.
  DateTimeTexts persian(".AL32UTF8", "Persian");
  expect_texts(persian, {{LDI_TIMESTAMP_TZ, "2024-03-10 23:30:00 +00:00 Europe/Paris",
                          "YYYY-MM-DD Dy DDD J CC TZD", "1402-12-21 Mon 071 2460381 21 CET"}});
  DateTimeTexts thai(".AL32UTF8", "Thai Buddha");
  expect_texts(thai, {{LDI_DATE, "2024-11-01", "fmmonth ee yyyy", "พฤศจิกายน พุทธศักราช 2567"}});
  DateTimeTexts japanese(".IBM930", "Japanese Imperial");
  expect_texts(japanese, {{LDI_DATE, "2024-11-01", "EEYY\"年\"", "令和06年"},
                          {LDI_DATE, "1800-01-01", "YY", "error 1863"}});
}

}  // namespace
}  // namespace tessel::test
