/*
 * Checks the conversions between calendar dates, day numbers, the stored seven-byte form and
 * packed numbers, together with the validity checks and the clock. Day numbers are compared with
 * std::chrono from 1582-10-15 on and with ICU before it, so both sides of the calendar change have
 * an independent reference. The other tests use tables, in which faults are bit masks. Calls that
 * may raise go through a DateContext, while many of the others take a null context.
 */
#include <gtest/gtest.h>
#include <tesselcore/calendar.h>
#include <unicode/gregocal.h>

#include <chrono>
#include <cstring>

#include "support/dates.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

// Day number of 1970-01-01. Subtracting it turns a day number into the day count that chrono and
// ICU start from.
constexpr sb4 kUnixEpochDay = 2440588;

TEST(DayNumbers, AgreeWithChronoOnEveryGregorianDay) {
  using namespace std::chrono;
  DateContext dates;
  // Runs from 1582-10-15, the first Gregorian day, to 9999-12-31, the last day allowed.
  for (sb4 number = 2299161; number <= 5373484; ++number) {
    const sys_days day{days(number - kUnixEpochDay)};
    const year_month_day expected(day);
    const ldxdays day_form = {number, 0};
    ldxdate date;
    ldxdfd(nullptr, &day_form, &date);
    // The comparisons gather in one flag, so that about three million days cost one check each and
    // the first mismatch ends the test. The weekday needs + 1 because chrono counts Sunday as 0
    // and ldxdow as 1.
    bool agrees =
        date.year == int{expected.year()} &&
        date.month == static_cast<int>(unsigned{expected.month()}) &&
        date.day == static_cast<int>(unsigned{expected.day()}) &&
        ldxctj(nullptr, date.year, date.month, date.day) == number &&
        ldxdow(dates.context(), number) == static_cast<int>(weekday(day).c_encoding()) + 1;
    // Earlier weeks belong to 1582, whose 1 January is a different day in chrono, which extends
    // the Gregorian calendar backwards.
    if (number >= 2299241) {  // 1583-01-03. A week belongs to the year of its Thursday.
      // For Sunday 2021-01-03 this is 3 + 4 - 7, so 2020-12-31. That day is 365 days after 1
      // January 2020, and 365 / 7 + 1 gives week 53.
      const sys_days thursday = day + days(4) - days(weekday(day).iso_encoding());
      const year iso_year = year_month_day(thursday).year();
      agrees = agrees && ldxisy(nullptr, &date) == int{iso_year} &&
               ldxisw(nullptr, &date) == (thursday - sys_days(iso_year / 1 / 1)).count() / 7 + 1;
    }
    if (!agrees) FAIL() << number << " gave " << date_text(date);
  }
}

TEST(DayNumbers, AgreeWithIcuOnJulianDaysAndComeBackFromAllEarlierOnes) {
  UErrorCode status = U_ZERO_ERROR;
  icu::GregorianCalendar icu(*icu::TimeZone::getGMT(), status);
  for (sb4 number = 1; number <= 2299160; ++number) {
    ldxdate date{};
    ldxjtc(nullptr, number, &date.year, &date.month, &date.day);
    // Day numbers run through a year 0 without a gap, but the check reports that year as a fault,
    // so the expected result depends on it.
    bool agrees = ldxctj(nullptr, date.year, date.month, date.day) == number &&
                  ldxchk(nullptr, &date, LDX_FORM_INTERNAL) ==
                      (date.year == 0 ? ub4{LDX_FAULT_YEAR_ZERO} : 0U);
    // ICU counts the years before 1 within their era, so its year can be compared directly only
    // from 1 on. Its months start at 0.
    if (date.year >= 1) {
      icu.setTime((number - kUnixEpochDay) * 86400e3, status);
      agrees = agrees && date.year == icu.get(UCAL_YEAR, status) &&
               date.month == icu.get(UCAL_MONTH, status) + 1 &&
               date.day == icu.get(UCAL_DATE, status);
    }
    if (!agrees) FAIL() << number << " gave " << date_text(date);
  }
  // Year -4712 has 365 days here, which is why day 366 opens -4711. The fault table below agrees,
  // as it rejects 29 February of -4712 but accepts it in -4.
  EXPECT_EQ(ldxctj(nullptr, -4712, 1, 1), 1);
  EXPECT_EQ(ldxctj(nullptr, -4711, 1, 1), 366);
  EXPECT_EQ(ldxctj(nullptr, -1, 12, 31), 1721057);
}

TEST(DayNumbers, RaiseForDaysThatDoNotExist) {
  DateContext dates;
  // Only month and day are filled in, so the year in the expected text stays 0.
  const auto day_of_year = [&](int year, int day) {
    return dates.date_from(
        [&](ldxdate* date) { ldxdyc(dates.context(), year, day, &date->month, &date->day); });
  };
  EXPECT_EQ(day_of_year(2000, 60), "0-02-29");
  EXPECT_EQ(day_of_year(1900, 60), "0-03-01");
  EXPECT_EQ(day_of_year(1900, 366), "error 1848");

  const ldxdays good = {2440588, 86399};
  const ldxdays bad = {0, 0};
  const ldxdays* days[] = {&good, &bad, &good};
  ldxdate results[3]{};
  ldxdate* outputs[] = {&results[0], &results[1], &results[2]};
  ub4 done = 9;
  // The second value raises, and the count keeps the one conversion finished before it.
  EXPECT_EQ(dates.error_of([&] { ldxdfdarr(dates.context(), days, 3, outputs, &done); }), 1854);
  EXPECT_EQ(done, 1U);
  EXPECT_EQ(date_text(results[0]), "1970-01-01 23:59:59");
}

TEST(Check, ReportsEveryFaultOfAValue) {
  // Faults add up. In 2024-04-31 24:60:60, 0x1 is the day and 0x540 the three time fields.
  // 1500-02-29 is valid because that year is still Julian, whereas 1900 is no leap year.
  const std::pair<const char*, ub4> dates[] = {{"1582-10-10", 0x1000},
                                               {"1900-02-29", 0x1},
                                               {"1500-02-29", 0},
                                               {"-4712-02-29", 0x1},
                                               {"-4-02-29", 0},
                                               {"-1-02-29", 0x1},
                                               {"0-01-01", 0x2000},
                                               {"-4713-00-00", 0x3F},
                                               {"10000-13-31", 0x14},
                                               {"2024--1--1", 0x5},
                                               {"2024-04-31 24:60:60", 0x541},
                                               {"2024-01-01 -1:0:-1", 0x50440}};
  for (const auto& [text, faults] : dates) {
    const ldxdate date = date_of(text);
    EXPECT_EQ(ldxrck(nullptr, &date, LDX_FORM_INTERNAL), faults) << text;
    // ldxchk returns only the low 16 bits. A negative hour or second also sets higher bits, which
    // ldxrck alone reports.
    EXPECT_EQ(ldxchk(nullptr, &date, LDX_FORM_INTERNAL), faults & 0xFFFF) << text;
  }
  // Stored fields are offset: 100 is added to century and year, and 1 to hour, minute and second.
  // The last row is therefore 9999-12-31 23:59:59, while 100, 100 is year 0.
  const std::pair<ldxedate, ub4> stored[] = {{{0, 0, 0, 0, 0, 0, 0}, 0x70FFF},
                                             {{100, 100, 1, 1, 1, 1, 1}, 0x2000},
                                             {{53, 87, 1, 1, 1, 1, 1}, 0x30},
                                             {{120, 200, 1, 1, 25, 61, 61}, 0x550},
                                             {{199, 199, 12, 31, 24, 60, 60}, 0}};
  for (const auto& [value, faults] : stored)
    EXPECT_EQ(ldxrck(nullptr, &value, LDX_FORM_STORED), faults);
  const std::pair<ldxdays, ub4> days[] = {
      {{0, 0}, 0x3}, {{5373485, 86400}, 0x401}, {{-1, -1}, 0x401}, {{1721058, 0}, 0}};
  for (const auto& [value, faults] : days)
    EXPECT_EQ(ldxchk(nullptr, &value, LDX_FORM_DAYS), faults);
  // An unknown form is reported even though the value pointer is null.
  EXPECT_EQ(ldxchk(nullptr, nullptr, 7), 0x8000U);
}

TEST(Check, ArrayStopsAtTheFirstFaultUnlessToldToGoOn) {
  const ldxdate good = date_of("2024-02-29");
  const ldxdate bad = date_of("2023-02-29");
  const void* values[] = {&good, &bad, &bad, &bad};
  const ub4 form = LDX_FORM_INTERNAL;
  ub4 faults[] = {9, 9, 9, 9};
  ub4 invalid = 9;
  // Four faults of four bytes need 16 bytes, so 15 is refused.
  EXPECT_EQ(ldxchkarr(nullptr, values, &form, 4, faults, 15, LDX_ARRAY_ONE_KIND, &invalid), 1801U);
  ldxchkarr(nullptr, values, &form, 4, faults, 16, LDX_ARRAY_ONE_KIND, &invalid);
  // The check ended at the second value and left the third fault untouched. With
  // LDX_ARRAY_CHECK_ALL the same counter gives the three bad values.
  EXPECT_EQ(invalid, 2U);
  EXPECT_EQ(faults[2], 9U);
  ldxchkarr(nullptr, values, &form, 4, faults, 16, LDX_ARRAY_ONE_KIND | LDX_ARRAY_CHECK_ALL,
            &invalid);
  EXPECT_EQ(invalid, 3U);
  EXPECT_EQ(faults[3], 1U);
}

TEST(StorageForm, HasFixedBytesInDateOrder) {
  // Each row must be later than the one before, because the loop also compares neighbours. For
  // 2024, 0x78 and 0x7C are 120 and 124, and hour 14 is stored as 0x0F.
  const std::pair<const char*, const char*> ascending[] = {
      {"-4712-01-01", "35 58 01 01 01 01 01"},
      {"-1-12-31", "64 63 0C 1F 01 01 01"},
      {"1-01-01", "64 65 01 01 01 01 01"},
      {"2024-05-17 14:35:50", "78 7C 05 11 0F 24 33"},
      {"2024-05-17 14:35:51", "78 7C 05 11 0F 24 34"},
      {"9999-12-31 23:59:59", "C7 C7 0C 1F 18 3C 3C"}};
  ldxdate previous = date_of("-4713-01-01");
  for (const auto& [text, hex] : ascending) {
    const ldxdate date = date_of(text);
    ldxedate stored;
    ldxite(nullptr, &date, &stored);
    EXPECT_EQ(to_hex({reinterpret_cast<char*>(&stored), sizeof stored}), hex);
    ldxdate back;
    ldxeti(nullptr, &stored, &back);
    EXPECT_EQ(ldxcmp(&back, &date), 0) << text;
    EXPECT_EQ(ldxcmp(&previous, &date), -1) << text;
    EXPECT_EQ(ldxcmp(&date, &previous), 1) << text;
    previous = date;
  }
}

TEST(DayCount, RoundsToTheNearestSecond) {
  // The fraction is multiplied by 86400 and rounded. 0.99999 gives 86399.136, so 86399, while
  // 0.999999 gives 86399.91, which rounds to a whole day and carries. Negative values keep the
  // sign on the seconds, and a value too large ends at INT32_MAX.
  const std::tuple<const char*, sb4, sb4> cases[] = {{"2451545.5", 2451545, 43200},
                                                     {"2451545.99999", 2451545, 86399},
                                                     {"1.00001", 1, 1},
                                                     {"7.999999", 8, 0},
                                                     {"-7.999999", -8, 0},
                                                     {"-0.25", 0, -21600},
                                                     {"1E20", INT32_MAX, 0}};
  for (const auto& [text, day, seconds] : cases) {
    const std::string value = number(text);
    ldxdays days;
    ldxftd(nullptr, bytes_of(value), value.size(), &days);
    EXPECT_EQ(std::pair(days.day, days.seconds), std::pair(day, seconds)) << text;
  }
  const ldxdays noon = {2451545, 43200};
  const ExactBuffer prefixed(22);
  ldxdyfl(nullptr, &noon, prefixed.data());
  // The first byte written is the length of the number that follows.
  EXPECT_EQ(number_text({prefixed.chars() + 1, prefixed.data()[0]}), "2451545.5");
}

TEST(Clock, GivesLocalTimeUnlessFixed) {
  DateContext dates;
  const ldxdate fixed = date_of("1999-12-31 23:59:59");
  ldxdate now;
  ub4 milliseconds = 1;
  ldxfxd(dates.context(), &fixed);
  sldxgd(dates.context(), &now, &milliseconds);
  EXPECT_EQ(date_text(now), date_text(fixed));
  EXPECT_EQ(milliseconds, 0U);

  // A null date lifts the fixed one, so that the system clock counts again.
  ldxfxd(dates.context(), nullptr);
  sldxgd(dates.context(), &now, &milliseconds);
  // The -1 leaves it to mktime to decide whether summer time applies.
  std::tm fields = {now.second,      now.minute, now.hour, now.day, now.month - 1,
                    now.year - 1900, 0,          0,        -1};
  EXPECT_NEAR(std::mktime(&fields), std::time(nullptr), 3700);  // an hour may repeat
  EXPECT_LT(milliseconds, 1000U);
}

}  // namespace
}  // namespace tessel::test
