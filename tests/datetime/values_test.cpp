// Checking, building and rounding values; day numbers; the clock.
#include <cstdlib>
#include <ctime>

#include "cases.h"
#include "support/fresh_process.h"
#include "support/locale.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

// LdiDateCheck collects the faults of a value in one mask, while LdiDateConstruct returns a single
// error, the year before the month and the month before the day. So -4713-00-00 gives 1841, as the
// bad year 10000 does, and 2000-200-200 gives the mask 0x5 but only error 1843.
TEST(DateTimeCheckTest, ValuesGiveTheirFaultsAndConstructionTheFirst) {
  const struct {
    // Fields that a type lacks are not checked: a DATE passes with hour 99. 1500 is a leap year of
    // the Julian calendar, 1700 is none of the Gregorian, and 1582-10-10 falls among the days
    // dropped between the two. LTZ alone passes with minute 119 here, and 120 is too much for it
    // as well.
    Value value;
    ub4 faults;
    ub4 error;
  } cases[] = {{"DATE 1500-02-29 99:00:00", 0, 0},
               {"DATE -4-02-29", 0, 0},
               {"DATE 1700-02-29", 0x1, 1847},
               {"DATE -4712-02-29", 0x1, 1847},
               {"DATE 1582-10-10", 0x1000, 1847},
               {"DATE 0-01-01", 0x2000, 1841},
               {"DATE -4713-00-00", 0x3F, 1841},
               {"DATE 10000-01-01", 0x10, 1841},
               {"TS 2000-200-200", 0x5, 1843},
               {"TIME 24:60:60 +99:00", 0x540, 1850},
               {"TS 2000-01-01 00:60:00", 0x100, 1851},
               {"TIME 00:00:255.9", 0x400, 1852},
               {"LTZ 2000-01-01 00:119:00 -15:59", 0, 0},
               {"LTZ 2000-01-01 00:120:00", 0x100, 1851},
               {"LTZ 2000-01-01 +16:00", 0x4000, 1882},
               {"TIMETZ 00:00:00 -00:60", 0x4000, 1882},
               {"TSTZ 2000-01-01 -03:30", 0, 0},
               {"STORED 2000-01-01", 1, 1847}};
  for (const auto& test : cases) {
    const LdiDate& v = *test.value;
    EXPECT_EQ(LdiDateCheck(&v, LDI_FORM_DATE, 0), test.faults) << test.value;
    LdiDate out;
    EXPECT_EQ(
        LdiDateConstruct(&out, v.year, v.month, v.day, v.hour, v.minute, v.second, v.nanoseconds, 0,
                         v.type, v.zone_hour, v.zone_minute, nullptr, nullptr),
        test.error)
        << test.value;
  }
  // Hour and minute of an offset must not differ in sign. The same offset written as -03:30 passes
  // in the table above.
  LdiDate out;
  EXPECT_EQ(
      LdiDateConstruct(&out, 2000, 1, 1, 0, 0, 0, 0, 0, LDI_TIMESTAMP_TZ, -3, 30, nullptr, nullptr),
      1882u);
  EXPECT_EQ(LdiDateCheck(Value("TSTZ 2000-01-01 #8192"), LDI_FORM_DATE, 0), 0x4000u);
  EXPECT_EQ(LdiDateCheck(nullptr, 3, 0), 0x8000u);
  // Both parts are one too high: day 5373484 is 9999-12-31, and a day has the seconds 0 to 86399.
  // The mask has a bit for each.
  const ldxdays late{5373485, 86400};
  EXPECT_EQ(LdiDateCheck(&late, LDI_FORM_DAYS, 0), 0x401u);
}

TEST(DateTimeCheckTest, StoredFormsAreReadNoFurtherThanTheirType) {
  // The rows have the length of their type, 4 bytes for DATE, 7 for the timestamps and 9 for
  // TIME_TZ, and the call is given no length. The type alone must tell it where to stop.
  const struct {
    LdiDateType type;
    const char* hex;
    ub4 faults;
  } cases[] = {{LDI_DATE, "35 58 01 01", 0},
               {LDI_DATE, "FF FF 00 01", 0x1C},
               {LDI_TIMESTAMP, "78 64 01 01 18 3C 3C", 0},
               {LDI_TIMESTAMP, "78 64 01 01 00 00 00", 0xFC0},
               {LDI_TIMESTAMP_LTZ, "78 64 01 01 19 78 01", 0x40},
               {LDI_TIMESTAMP_LTZ, "78 64 01 01 01 79 01", 0x100},
               {LDI_TIME_TZ, "01 01 01 FF FF FF FF 80 00", 0},
               {LDI_TIME_TZ, "01 01 01 00 00 00 00 24 3C", 0x4000},
               {LDI_TIME_TZ, "01 01 01 00 00 00 00 14 78", 0x4000},
               {8, "00", 1}};
  for (const auto& test : cases) {
    // The buffer is made from just the bytes of the row, so that a longer read would leave it.
    EXPECT_EQ(LdiDateCheck(ExactBuffer(from_hex(test.hex)).data(), LDI_FORM_STORED_DATE, test.type),
              test.faults)
        << test.hex;
  }
}

// The same fields, 05:00 on the day the clocks go forward in New York, give two offsets. TSTZ
// holds UTC, and 05:00 UTC is midnight there, before the change; LTZ holds the wall clock time,
// and 05:00 is after it.
TEST(DateTimeConstructTest, ARegionGivesTheOffsetOfTheFieldsAsTheTypeHoldsThem) {
  const Locale ebcdic(".IBM037");
  const auto build = [&](LdiDateType type, const char* region, const ltzfile* zones) {
    const std::string name = ebcdic.encode(region);
    LdiDate out;
    // An offset of +01:00 is passed along with the region, and the region wins: Tokyo comes out at
    // +09:00.
    const ub4 status = LdiDateConstructN(ebcdic.handle(), ebcdic.glo(), &out, 2024, 3, 10, 5, 0, 0,
                                         0, 9, type, 1, 0, name.c_str(), zones);
    // The caller's name must still be the same EBCDIC text after the call.
    EXPECT_EQ(ebcdic.decode(name), region);
    return outcome(status, out);
  };
  EXPECT_EQ(build(LDI_TIMESTAMP_TZ, NEW_YORK, installed_zones()), "TSTZ 2024-03-10 05:00:00 " EST);
  EXPECT_EQ(build(LDI_TIMESTAMP_LTZ, NEW_YORK, installed_zones()), "LTZ 2024-03-10 05:00:00 " EDT);
  EXPECT_EQ(build(LDI_TIME_TZ, "Asia/Tokyo", installed_zones()),
            "TIMETZ 05:00:00 +09:00 Asia/Tokyo");
  EXPECT_EQ(build(LDI_TIMESTAMP_TZ, "Atlantis", installed_zones()), "error 1882");
  EXPECT_EQ(build(LDI_TIMESTAMP_TZ, NEW_YORK, nullptr), "error 1804");
}

// A half rounds up, and the carry runs through the time into the date, over the dropped days of
// 1582 and from year -1 to year 1. TIME has no date and wraps to 00:00:00, and a day that does not
// exist, such as 2023-02-30, stays while its time wraps. An LTZ minute carries into the hour only
// after 119, so 01:90:59.5 becomes 01:91:00.
TEST(DateTimeFractionTest, RoundingCarriesAsFarAsTheDate) {
  const struct {
    Value value;
    // More than nine digits act like nine: with 200 the fraction .999999999 is left as it is.
    ub1 precision;
    const char* expected;
  } cases[] = {{"TIME 10:00:00.1235", 3, "TIME 10:00:00.124"},
               {"TIME 10:00:00.499999999", 0, "TIME 10:00:00"},
               {"TIME 10:00:00.999999999", 200, "TIME 10:00:00.999999999"},
               {"TIME 23:59:59.9996", 3, "TIME 00:00:00"},
               {"TS 1582-10-04 23:59:59.9999999", 6, "TS 1582-10-15 00:00:00"},
               {"TS -1-12-31 23:59:59.6", 0, "TS 1-01-01 00:00:00"},
               {"TS 2023-02-30 23:59:59.6", 0, "TS 2023-02-30 00:00:00"},
               {"TS 9999-12-31 23:59:59.999999996", 8, "error 1841"},
               {"LTZ 2024-11-03 01:90:59.5", 0, "LTZ 2024-11-03 01:91:00 +00:00"},
               {"LTZ 2024-11-03 01:119:59.5", 0, "LTZ 2024-11-03 02:00:00 +00:00"}};
  for (const auto& test : cases) {
    const auto round = [&](auto in, auto out) { return LdiDateCopy(in, out, test.precision); };
    EXPECT_EQ(outcome_of(*test.value, round), test.expected) << test.value;
  }
}

TEST(DayNumberTest, DatesAndNumbersMapBothWays) {
  // Days 1 and 366 are a year apart, so -4712 has 365 days, in line with the refusal of
  // -4712-02-29 above. The numbers run on over the dropped days: 2299160 is 1582-10-04 and 2299161
  // is 1582-10-15.
  const std::pair<sb4, const char*> cases[] = {{1, "TS -4712-01-01 06:00:00"},
                                               {366, "TS -4711-01-01 06:00:00"},
                                               {1721058, "TS 0-01-01 06:00:00"},
                                               {2299160, "TS 1582-10-04 06:00:00"},
                                               {2299161, "TS 1582-10-15 06:00:00"},
                                               {5373484, "TS 9999-12-31 06:00:00"},
                                               {0, "error 1854"},
                                               {5373485, "error 1841"},
                                               {-1, "error 1841"}};
  for (const auto& [number, expected] : cases) {
    // 21600 seconds are 06:00:00, and must come back unchanged with the day.
    ldxdays days{number, 21600};
    LdiDate value{};
    const ub4 status = LdiJulianToDate(&days, &value);
    EXPECT_EQ(outcome(status, value), expected);
    if (status != 0) continue;
    LdiDateToJulian(&value, &days);
    EXPECT_EQ(std::pair(days.day, days.seconds), std::pair(number, 21600));
  }
  ub1 month;
  ub1 day;
  // 1900 is no leap year, so it has no day 366, and day 60 is 1 March, after 31 + 28 = 59 days.
  EXPECT_EQ(LdiDays2Cal(1900, 366, &month, &day), 1848u);
  EXPECT_EQ(LdiDays2Cal(1900, 60, &month, &day), 0u);
  EXPECT_EQ(month * 100 + day, 301);
  ub4 weekday;
  const Locale german("GERMAN_GERMANY.AL32UTF8");
  // 1970-01-01 was a Thursday, which is 4 where the week begins on Monday, as in Germany.
  LdiDayofWeek(german.handle(), german.glo(), LdiDateToJDays(1970, 1, 1), &weekday);
  EXPECT_EQ(weekday, 4u);
}

TEST(DayNumberTest, NumbersOfDaysRoundToTheSecond) {
  // 0.9999999 days are 86399.99 seconds, which round to a full day and carry to 1. The same carry
  // takes 2147483647.9999999 past the largest 32-bit day, hence the error.
  const std::pair<const char*, const char*> cases[] = {
      {"2440588.25", "2440588.25"}, {"0.9999999", "1"},
      {"7.500001", "7.5"},          {"-1", "1854"},
      {"2147483648", "1854"},       {"2147483647.9999999", "1854"}};
  for (const auto& [given, expected] : cases) {
    const std::string bytes = number(given);
    ldxdays days;
    const ub4 status = LdiJulianFromNumber(bytes_of(bytes), bytes.size(), &days);
    const ExactBuffer back(21);
    ub4 length = 0;
    if (status == 0) LdiJulianToNumber(&days, back.data(), &length);
    EXPECT_EQ(status != 0 ? std::to_string(status) : number_text(back.text(length)), expected);
  }
}

// The offset is added first, so 23:00 UTC at +02:00 is 01:00 of the next day, and on 9999-12-31
// that leaves the range. The fraction .9 is cut off, not rounded, and the LTZ minute 75 becomes 15
// of the same hour.
TEST(DateFormTest, ADateGetsTheWallClockTimeWithoutTheFraction) {
  const std::pair<Value, const char*> cases[] = {
      {"TSTZ 2000-01-01 23:00:00.9 +02:00", "TS 2000-01-02 01:00:00"},
      {"LTZ 2000-01-01 01:75:00 +02:00", "TS 2000-01-01 01:15:00"},
      {"DATE 2000-01-01 05:00:00", "TS 2000-01-01 00:00:00"},
      {"TSTZ 9999-12-31 23:00:00 +02:00", "error 1841"},
      {"TIME 01:00:00", "error 1866"}};
  for (const auto& [value, expected] : cases) {
    // Zeroed so that LdiDateFromLDX has defined fields to read even when the conversion before it
    // has failed.
    ldxdate date{};
    LdiDate back;
    const ub4 status = LdiDateToLDX(value, &date);
    LdiDateFromLDX(&date, &back);
    EXPECT_EQ(outcome(status, back), expected);
  }
}

// The test changes TZ, which holds for the whole process.
TEST_IN_FRESH_PROCESS(ClockTest, AReadingBecomesEachType) {
  LdiLazyDate reading;
  ASSERT_EQ(sLdiInitLazyDt(&reading), 0u);
  // Fixed values replace the clock's, so the outcomes do not depend on when the test runs.
  reading.seconds = 1719793800;  // 2024-07-01 00:30:00 UTC
  reading.microseconds = 250000;
  const struct {
    // POSIX counts offsets westward, so XXX3:30 is -03:30 and 00:30 UTC is 21:00 of the day
    // before. The rule J1,J365 puts July in summer time and J1,J2 does not.
    const char* system_zone;
    ub4 type;
    // A session zone replaces the system's for the types with a zone. TIME ignores it: 21:00 is
    // the system's time, where New York would have 20:30.
    Zone session;
    const char* expected;
  } cases[] = {{"XXX3:30", LDI_DATE, nullptr, "DATE 2024-06-30"},
               {"XXX3:30", LDI_TIME, NEW_YORK, "TIME 21:00:00.25"},
               {"XXX3:30", LDI_TIMESTAMP, nullptr, "TS 2024-06-30 21:00:00.25"},
               {"XXX3:30", LDI_TIMESTAMP_TZ, nullptr, "TSTZ 2024-07-01 00:30:00.25 -03:30"},
               {"XXX-15", LDI_TIME_TZ, nullptr, "TIMETZ 00:30:00.25 +15:00"},
               {"XXX-15:30", LDI_TIME_TZ, nullptr, "TIMETZ 00:30:00.25 +00:00"},
               {"EST5EDT,J1,J365", LDI_TIMESTAMP_TZ, nullptr, "TSTZ 2024-07-01 00:30:00.25 -04:00"},
               {"EST5EDT,J1,J2", LDI_TIMESTAMP_TZ, nullptr, "TSTZ 2024-07-01 00:30:00.25 -05:00"},
               {"UTC0", LDI_TIMESTAMP_TZ, "+02:00", "TSTZ 2024-07-01 00:30:00.25 +02:00"},
               {"UTC0", LDI_TIME_TZ, NEW_YORK, "TIMETZ 00:30:00.25 " EDT},
               {"UTC0", LDI_TIMESTAMP_TZ, "#8000", "error 1882"},
               {"UTC0", LDI_TIMESTAMP_LTZ, nullptr, "error 1866"}};
  LdiDate out;
  for (const auto& test : cases) {
    setenv("TZ", test.system_zone, 1);
    // The C library takes up the new TZ here.
    tzset();
    const ub4 status = sLdiGetLazyDt(&reading, &out, test.type, test.session, installed_zones());
    EXPECT_EQ(outcome(status, out), test.expected);
  }
  // Without the marker that sLdiInitLazyDt has set, the reading is refused.
  reading.marker = 0;
  EXPECT_EQ(sLdiGetLazyDt(&reading, &out, LDI_DATE, nullptr, nullptr), 1891u);
  EXPECT_EQ(sLdiGetDate(&out, LDI_TIMESTAMP, nullptr, nullptr), 0u);
  // sLdiGetDate reads the clock itself, so only a lower bound can be checked.
  EXPECT_GE(out.year, 2024);
}

}  // namespace
}  // namespace tessel::test
