// Literals, intervals and zones as text.
#include "sets.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// These texts need nothing of the handle but its set, so they are in UTF-16 too when the handle was
// given that later.
template <typename Check>
void in_every_set(Check check) {
  in_every_kind_of_set(check);
  for (const char* former : {"US7ASCII", "IBM930", "AL16UTF16"}) {
    SCOPED_TRACE("UTF16 after "s + former);
    DateTimeTexts texts("AMERICAN_AMERICA."s + former);
    const LdiDate date = stored(LDI_DATE, "2024-05-15");
    // The model is compiled while the handle is still in its former set, so the 1890 expected at
    // the end answers a valid date and a valid model, and comes from the state of the handle.
    const Model model = texts.for_printing("YYYY Month");
    // This changes the set of a handle that already exists. The check must then pass in UTF-16,
    // with the language and the territory still those the handle was built with.
    lxhnmod(texts.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, texts.glo());
    check(texts);

    // "YYYY Month" takes at most 14 characters in this language, 28 bytes in UTF-16, so the
    // refusal below is not one of size.
    char text[100];
    ub4 length = 0;
    EXPECT_EQ(LdiDateToString(texts.handle(), texts.glo(), &date, 0, model.data(), text,
                              sizeof text, &length, nullptr, &texts.defaults, nullptr),
              1890U);
  }
}

// An expected value starts with the number of the resulting type, which the text can change:
// LDI_TIMESTAMP gives 3 without a zone and 5 with one, and LDI_TIME gives 4 with one. The fields
// after it are in UTC, so 01:00:00+02:00 on 1 January reads as 23:00:00 on 31 December.
TEST(Literal, IsRead) {
  // Some rows turn on arithmetic. 10:00 at -15:59 is 25:59 in UTC, and a time without a date keeps
  // 01:59 of it. 23:00 at -05:00 on 9999-12-31 is 04:00 in the year 10000, hence 1841. The days
  // from 5 to 14 October 1582 were left out of the calendar, so the 10th becomes the 15th.
  const std::tuple<const char*, LdiDateType, const char*> cases[] = {
      {"-4712-01-01", LDI_DATE, "1: -4712-01-01"},
      {"+ 2024 - 1 - 5 ", LDI_DATE, "1: 2024-01-05"},
      {"1582-10-10", LDI_DATE, "1: 1582-10-15"},
      {"2024-01-01  10:00:00 . 5", LDI_TIMESTAMP, "3: 2024-01-01 10:00:00.5"},
      {"2024-01-01 10:00:00", LDI_TIMESTAMP_TZ, "5: 2024-01-01 10:00:00 +00:00"},
      {"2024-01-01 01:00:00+02:00", LDI_TIMESTAMP, "5: 2023-12-31 23:00:00 +02:00"},
      {"1582-10-10 12:00:00+02:00", LDI_TIMESTAMP, "5: 1582-10-15 10:00:00 +02:00"},
      {"10:00:00 -15:59", LDI_TIME, "4: 01:59:00 -15:59"},
      {"10:00:00 asia/tokyo", LDI_TIME, "4: 01:00:00 +09:00 Asia/Tokyo"},
      {"2024-10-27 02:30:00 Europe/Paris CEST", LDI_TIMESTAMP,
       "5: 2024-10-27 00:30:00 +02:00 Europe/Paris"},
      {"2024-10-27 02:30:00 Europe/Paris", LDI_TIMESTAMP, "error 1883"},
      {"2024-03-31 02:30:00 Europe/Paris", LDI_TIMESTAMP, "error 1878"},
      {"9999-12-31 23:00:00-05:00", LDI_TIMESTAMP, "error 1841"},
      {"", LDI_DATE, "error 1841"},
      {" -4712-01-01", LDI_DATE, "error 1841"},
      {"002024-01-01", LDI_DATE, "error 1841"},
      {"10000-01-01", LDI_DATE, "error 1841"},
      {"4294967296-01-01", LDI_DATE, "error 1873"},
      {"2024-13-01", LDI_DATE, "error 1843"},
      {"2024-", LDI_DATE, "error 1843"},
      {"1900-02-29", LDI_DATE, "error 1847"},
      {"2024/01/01", LDI_DATE, "error 1861"},
      {"2024-01-01 1", LDI_DATE, "error 1861"},
      {"2024-01-01", LDI_TIMESTAMP, "error 1861"},
      {"2024-01-01", LDI_TIMESTAMP_LTZ, "error 1866"},
      {"24:00:00", LDI_TIME, "error 1850"},
      {"4294967296:00:00", LDI_TIME, "error 1873"},
      {"1:002:00", LDI_TIME, "error 1851"},
      {"1:00:", LDI_TIME, "error 1852"},
      {"1:00:00.", LDI_TIME, "error 1861"},
      {"1:00:00.0000000000", LDI_TIME, "error 1861"},
      {"1:00:00.0000000001", LDI_TIME, "error 1873"},
      {"1:00:00+02", LDI_TIME, "error 1861"},
      {"1:00:00+16:00", LDI_TIME, "error 1874"},
      {"1:00:00+15:01", LDI_TIME, "error 1875"},
      {"1:00:00 Nowhere", LDI_TIME, "error 1882"},
      {"1:00:00 UTC CET", LDI_TIME, "error 1857"},
      {"1:00:00 UTC UTC x", LDI_TIME, "error 1861"}};
  in_every_set([&](DateTimeTexts& texts) {
    // In Paris 02:30 occurs twice on 2024-10-27. The row with CEST says which one is meant; the
    // row without it expects 1883, which depends on this switch.
    texts.refuses_ambiguous = true;
    for (const auto& [text, type, value] : cases)
      EXPECT_EQ(texts.from_literal(text, type), value) << text;
  });
  // The Ethiopian year has thirteen months, yet month 13 is refused: a literal keeps to twelve
  // whatever calendar the handle has. Intervals differ, as IntervalText.IsRead shows.
  EXPECT_EQ(DateTimeTexts("", "Ethiopian").from_literal("2015-13-01", LDI_DATE), "error 1843");
}

TEST(Literal, IsWritten) {
  // The fields are stored in UTC, so 00:10 at -00:30 is written as 23:40. A year that is not
  // negative gets a blank where the minus would stand. Digits beyond the precision are cut, not
  // rounded: .123999 gives .123. Out of range minutes wrap without a carry, so 03:75 gives 03:15.
  // New York has 01:30 twice that night, and EDT tells which one 05:30 UTC is.
  const std::tuple<LdiDateType, const char*, std::string> cases[] = {
      {LDI_DATE, "5-01-01", " 0005-01-01"},
      {LDI_TIMESTAMP, "-44-03-15 12:00:00.123999", "-0044-03-15 12:00:00.123"},
      {LDI_TIME_TZ, "00:10:00 -00:30", "23:40:00.000-00:30"},
      {LDI_TIMESTAMP_LTZ, "2024-01-01 03:75:00", " 2024-01-01 03:15:00.000+00:00"},
      {LDI_TIMESTAMP_TZ, "2024-11-03 05:30:00 America/New_York",
       " 2024-11-03 01:30:00.000 America/New_York EDT"}};
  in_every_set([&](DateTimeTexts& texts) {
    const bool is_utf16 = texts.encode("X").size() == 2;
    for (const auto& [type, fields, text] : cases) {
      // In UTF-16 the length that comes back takes in one terminating zero, which therefore
      // belongs to the expected text.
      const std::string counted = is_utf16 ? text + '\0' : text;
      // The smallest buffer that works holds one zero more than the counted text. For the 11
      // characters of " 0005-01-01" that is 12 bytes in a single-byte set, and 13 units or 26
      // bytes in UTF-16.
      const size_t size = texts.encode(counted + '\0').size();
      EXPECT_EQ(texts.to_literal(stored(type, fields), size), counted);
      EXPECT_EQ(texts.to_literal(stored(type, fields), size - 1), "error 1877");
    }
  });
  DateTimeTexts texts;
  EXPECT_EQ(texts.to_literal(stored(6, "")), "error 1866");
  // With no digits asked for, the point goes too, and .9 does not round the second up to 04.
  texts.precision = 0;
  EXPECT_EQ(texts.to_literal(stored(LDI_TIME, "01:02:03.9")), "01:02:03");
  // Nanoseconds have nine digits; a precision of ten is refused rather than lowered to nine.
  texts.precision = 10;
  EXPECT_EQ(texts.to_literal(stored(LDI_TIME, "01:02:03.9")), "error 1899");
}

// The five fields; or, alone, an error.
using Fields = std::array<sb4, 5>;

// An error comes back in the first field with zeros behind it, so {1867} may be a status or a
// count. The cases below hold no interval whose leading field could be taken for a status. For the
// year and month types the first two fields are years and months.
Fields read_interval(const Locale& locale, std::string_view text, LdiInterType type,
                     ub1 precision = 10) {
  const ExactBuffer input(locale.encode(text));
  LdiInter read;
  const ub4 status = LdiInterFromStringPrec(locale.handle(), locale.glo(), input.chars(),
                                            input.size(), 0, type, &read, precision);
  // `read` starts out uninitialized, so its fields may be looked at only once the status is known
  // to be 0.
  if (status != 0) return {static_cast<sb4>(status)};
  return {read.days, read.hours, read.minutes, read.seconds, read.nanoseconds};
}

TEST(IntervalText, IsRead) {
  // Fields in the SQL form must be in range behind the leading one, so "1-12" is refused, while
  // the ISO form carries. In PT35H59M61.000000001S the 61 seconds make 1 minute 1 second, the 60
  // minutes that result make 1 hour, and 36 hours make 1 day 12 hours. -P1Y14M likewise gives -2
  // years -2 months. A ten-digit number passes if it is zero, but 0000000001 gives 1873.
  const std::tuple<const char*, LdiInterType, Fields> cases[] = {
      {"999999999", LDI_YEAR, {999999999}},
      {"0000000000", LDI_YEAR, {}},
      {"  -5  ", LDI_MONTH, {0, -5}},
      {"P5", LDI_DAY, {5}},
      {"+1 - 11", LDI_YEAR_TO_MONTH, {1, 11}},
      {"-1   2:3 : 4. 5", LDI_DAY_TO_SECOND, {-1, -2, -3, -4, -500000000}},
      {"100:00", LDI_HOUR_TO_MINUTE, {0, 100}},
      {"90:1.0000000000", LDI_MINUTE_TO_SECOND, {0, 0, 90, 1}},
      {"-P1Y14M", LDI_YEAR_TO_MONTH, {-2, -2}},
      {"P1Y2M3DT4H5M6.7S", LDI_YEAR_TO_MONTH, {1, 2}},
      {"PT35H59M61.000000001S", LDI_DAY_TO_SECOND, {1, 12, 0, 1, 1}},
      {"1-12", LDI_YEAR_TO_MONTH, {1843}},
      {"1 24", LDI_DAY_TO_HOUR, {1850}},
      {"23:60", LDI_HOUR_TO_MINUTE, {1851}},
      {"0:0:60", LDI_HOUR_TO_SECOND, {1852}},
      {"0000000001", LDI_YEAR, {1873}},
      {"P999999999DT999999999H", LDI_DAY_TO_SECOND, {1873}},
      {"P999999999Y12M", LDI_YEAR_TO_MONTH, {1873}},
      {"1", 14, {1891}}};
  // The ISO form is the stricter one here: capital letters, designators in falling order and
  // without repeats, no blank at the end, and a fraction on the seconds alone. The SQL form does
  // allow blanks at the end, as "  -5  " shows above.
  const std::pair<LdiInterType, std::vector<const char*>> malformed[] = {
      {LDI_SECOND, {"", " ", "-", "4.", "4x"}},
      {LDI_DAY_TO_MINUTE, {"1:2", "1 2", "1 2:3.4"}},
      {LDI_YEAR_TO_MONTH, {"1 2", "P", "PT", "+P1Y", "- P1Y", "P2M1Y", "P1Y ", "p1y", "P1.5Y"}},
      {LDI_DAY_TO_SECOND, {"P1DT", "P1Y", "PT1M1H", "PT1M2M", "PT5", "PT1.5M", "PT1.S", "PT1S2"}}};
  in_every_set([&](DateTimeTexts& texts) {
    for (const auto& [text, type, fields] : cases)
      EXPECT_EQ(read_interval(texts, text, type), fields) << text;
    for (const auto& [type, examples] : malformed) {
      for (const char* text : examples)
        EXPECT_EQ(read_interval(texts, text, type)[0], 1867) << text;
    }
    // The value would be zero and in range, so it is the length of 256 characters that is refused.
    EXPECT_EQ(read_interval(texts, std::string(256, '0'), LDI_DAY)[0], 1877);
    // The sign does not count as a digit, so -99 fits a precision of 2.
    EXPECT_EQ(read_interval(texts, "-99:0", LDI_HOUR_TO_MINUTE, 2), (Fields{0, -99}));
    // 240 hours are 10 days, and a day count of two digits exceeds the precision of 1.
    EXPECT_EQ(read_interval(texts, "PT240H", LDI_DAY_TO_SECOND, 1)[0], 1873);
  });
  const DateTimeTexts ethiopian(".AL16UTF16", "Ethiopian");
  // Thirteen months make a year in this calendar. Month 12 is therefore in range behind a year,
  // and 14 months are 1 year and 1 month, not 1 year and 2.
  EXPECT_EQ(read_interval(ethiopian, "1-12", LDI_YEAR_TO_MONTH), (Fields{1, 12}));
  EXPECT_EQ(read_interval(ethiopian, "P14M", LDI_YEAR_TO_MONTH), (Fields{1, 1}));
}

TEST(IntervalText, IsWritten) {
  struct Case {
    LdiInterType type;
    Fields fields;
    ub1 precision, fraction_precision;
    const char *sql, *iso;
  };
  // The precision is a least width for the leading field: 123 at 2 stays whole, and 12 pads to
  // nine digits. Fractions are cut, and a sign goes when nothing negative is left to show, so -0.5
  // seconds at 0 digits is "+0 00:00:00". Fields outside the type are passed over, as are the -9
  // days of LDI_HOUR_TO_MINUTE, and 159 minutes show as 59. The ISO form gives 1878 for types
  // other than the two full ranges.
  const Case cases[] = {
      {LDI_DAY_TO_SECOND,
       {5, 3, 7, 9, 123456789},
       2,
       6,
       "+05 03:07:09.123456",
       "P5DT3H7M9.123456S"},
      {LDI_DAY_TO_SECOND, {-1, 0, -3}, 12, 12, "-000000001 00:03:00.000000000", "-P1DT3M"},
      {LDI_DAY_TO_SECOND, {0, 0, 0, 0, -500000000}, 0, 3, "-0 00:00:00.500", "-PT0.500S"},
      {LDI_DAY_TO_SECOND, {0, 0, 0, 0, -500000000}, 0, 0, "+0 00:00:00", "PT0S"},
      {LDI_DAY_TO_SECOND,
       {INT32_MIN, 0, 0, 0, 5},
       1,
       8,
       "-2147483648 00:00:00.00000000",
       "-P2147483648D"},
      {LDI_YEAR_TO_MONTH, {123, 0}, 2, 9, "+123-00", "P123Y"},
      {LDI_YEAR_TO_MONTH, {0, -5}, 2, 9, "-00-05", "-P5M"},
      {LDI_YEAR_TO_MONTH, {}, 0, 0, "+0-00", "P0M"},
      {LDI_HOUR_TO_MINUTE, {-9, 30, 159, -1, -1}, 3, 9, "+030:59", "error 1878"},
      {LDI_SECOND, {0, 0, 0, 75, 5000}, 1, 6, "+75.000005", "error 1878"},
      {14, {}, 1, 1, "error 1891", "error 1878"}};
  in_every_set([&](DateTimeTexts& texts) {
    for (const Case& item : cases) {
      const auto [first, second, minutes, seconds, nanoseconds] = item.fields;
      const LdiInter interval = {{first}, {second}, minutes, seconds, nanoseconds, item.type};
      const auto write = [&](bool is_iso, size_t size) {
        const ExactBuffer text(size);
        ub4 length = 0;
        const ub4 status =
            is_iso ? LdiInterToStringISO(texts.handle(), texts.glo(), &interval,
                                         item.fraction_precision, text.chars(), size, &length)
                   : LdiInterToString(texts.handle(), texts.glo(), &interval, item.precision,
                                      item.fraction_precision, text.chars(), size, &length);
        return status != 0 ? error_text(status) : texts.decode(text.text(length));
      };
      // Room for the text and one terminating zero, in the bytes of the handle's set.
      const size_t size = texts.encode(item.sql + "\0"s).size();
      EXPECT_EQ(write(false, size), item.sql);
      // For type 14 the status stays 1891 in a short buffer as well, so the type is looked at
      // before the size.
      EXPECT_EQ(write(false, size - 1), item.type == 14 ? "error 1891" : "error 1877");
      EXPECT_EQ(write(true, 100), item.iso);
    }
  });
}

TEST(ZoneText, IsReadAndWrittenBack) {
  // Expected texts include their terminating zero because the whole output buffer is compared. A
  // sign before a region name is passed over, as are letters after an offset. The limits are not
  // symmetrical: +15:01 is refused where -15:59 is taken.
  const std::pair<std::string, std::string> cases[] = {{"05:30", "+05:30\0"s},
                                                       {" - 0 : 3xyz", "-00:03\0"s},
                                                       {"-15:59", "-15:59\0"s},
                                                       {" -asia/kathmandu ", "+05:45\0"s},
                                                       {"+15:01", "error 1875"},
                                                       {"+05: ", "error 1875"},
                                                       {"0:4294967296", "error 1873"},
                                                       {"-16:00", "error 1874"},
                                                       {"+05", "error 1861"},
                                                       {"UTC x", "error 1878"},
                                                       {"", "error 1882"},
                                                       {std::string(65, 'x'), "error 1857"}};
  in_every_set([&](DateTimeTexts& texts) {
    for (const auto& [text, expected] : cases) {
      const ExactBuffer input(texts.encode(text));
      const ExactBuffer output(texts.encode("+05:30\0"s).size());
      // Zeroed so that a failed read leaves a defined value for the writes below, which must
      // answer it with 1891.
      LdiTZInter zone = {};
      const ub4 status = LdiInterFromTZ(texts.handle(), texts.glo(), input.chars(), input.size(),
                                        &zone, installed_zones());
      const auto write = [&](size_t size) {
        return LdiInterToTZ(texts.handle(), texts.glo(), &zone, output.chars(), size);
      };
      // One byte short gives 1877 for a zone that was read. A zone that was not read gives 1891
      // even here, so its type is checked first.
      EXPECT_EQ(write(output.size() - 1), status != 0 ? 1891U : 1877U) << text;
      // This second write fills `output` for the comparison that follows, after the short one was
      // refused.
      write(output.size());
      EXPECT_EQ(status != 0 ? error_text(status) : texts.decode(output.text()), expected) << text;
      // The one text with a slash names a region, and it must be kept as a region, not as the
      // offset it is written with.
      EXPECT_EQ(zone.region != 0, text.find('/') != text.npos) << text;
    }
  });
  const Locale locale;
  // The reader refuses +16:00, so the zone is made by a helper. The buffer has the seven bytes
  // needed, and the 1857 is about the offset.
  const LdiTZInter too_far = zone_of("+16:00");
  char text[7];
  EXPECT_EQ(LdiInterToTZ(locale.handle(), locale.glo(), &too_far, text, sizeof text), 1857U);
}

}  // namespace
}  // namespace tessel::test
