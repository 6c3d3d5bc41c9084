// Sums, differences and order of date-time values.
#include <cctz/civil_time.h>

#include <random>

#include "cases.h"
#include "support/dates.h"

namespace tessel::test {
namespace {

// One addition: expected holds either the text of the result or "error" and its number.
struct Sum {
  Value value;
  Interval interval;
  const char* expected;
};

// Runs each case twice, once adding the interval and once subtracting its opposite, and expects
// the same outcome from both. Errors must agree as well, so a range or day check that works in one
// direction only is caught.
void expect_sums(const Locale& locale, std::initializer_list<Sum> cases) {
  for (const Sum& test : cases) {
    const auto add = [&](auto in, auto out) {
      return LdiDateInterAddTZ(locale.handle(), locale.glo(), in, test.interval, out,
                               installed_zones());
    };
    LdiInter opposite;
    LdiIIntMult(test.interval, -1, &opposite);
    const auto subtract = [&](auto in, auto out) {
      return LdiDateInterSubtractTZ(locale.handle(), locale.glo(), in, &opposite, out,
                                    installed_zones());
    };
    EXPECT_EQ(outcome_of(*test.value, add), test.expected) << test.value << test.interval;
    EXPECT_EQ(outcome_of(*test.value, subtract), test.expected) << test.value << test.interval;
  }
}

// A type ignores the parts it does not hold. The DATE with time 99:99:99 is accepted, and TIME
// wraps at midnight, so 23:00 plus 120 minutes is 01:00. The day before 1582-10-15 is 1582-10-04.
// In an LTZ value a minute of 60 or more marks the second pass of a repeated hour, so 01:90 means
// 01:30 and one minute more gives 01:31.
TEST(DateAdditionTest, TimeCarriesIntoTheDate) {
  expect_sums(Locale(),
              {{"TS 1999-12-31 23:59:59.999999999", "SECOND 0 1", "TS 2000-01-01 00:00:00"},
               {"TS 2000-01-01 00:00:00", "SECOND 0 -1", "TS 1999-12-31 23:59:59.999999999"},
               {"DATE 1582-10-15", "DAY -1", "DATE 1582-10-04"},
               {"DATE 2024-01-01 99:99:99", "DAY 1", "DATE 2024-01-02"},
               {"TIME 23:00:00", "MINUTE 120", "TIME 01:00:00"},
               {"TS 9999-12-31 23:00:00", "HOUR 1", "error 1841"},
               {"TS -4712-01-01", "SECOND -1 0", "error 1841"},
               {"TS 2000-01-01", "DAY 2147483647", "error 1841"},
               {"LTZ 2000-01-01 01:90:00", "MINUTE 1", "LTZ 2000-01-01 01:31:00 +00:00"}});
}

// The day of the month is kept, never moved to the end of a shorter month: 30 January plus one
// month raises 1839. So does 1582-09-10 plus one month, since 10 October 1582 does not exist. Year
// 0 is an ordinary result here, and a TIME has no months to add to.
TEST(DateAdditionTest, GregorianMonthsKeepTheDayOrFail) {
  expect_sums(Locale(), {{"TS 2020-01-29 01:02:03.5", "MONTH 1", "TS 2020-02-29 01:02:03.5"},
                         {"DATE 2020-01-30", "MONTH 1", "error 1839"},
                         {"DATE 2000-02-29", "YEAR 1", "error 1839"},
                         {"DATE 1582-09-10", "MONTH 1", "error 1839"},
                         {"DATE 2000-01-15", "YEAR_TO_MONTH -1 -1", "DATE 1998-12-15"},
                         {"DATE -1-06-01", "YEAR 1", "DATE 0-06-01"},
                         {"DATE -4712-01-31", "MONTH -1", "error 1841"},
                         {"DATE 2000-01-01", "YEAR 65536", "error 1841"},
                         {"TIME 01:00:00", "MONTH 1", "error 1870"}});
}

// TSTZ fields are in UTC, LTZ fields are wall-clock time. 05:00 UTC plus two hours is 07:00 UTC,
// the instant at which New York changes to summer time, so the result carries the summer offset.
// Adding a day to an LTZ value keeps 12:00 on the clock and changes only the offset. At 01:15 in
// the repeated hour, one minute more stays in the first pass.
TEST(DateAdditionTest, ARegionGivesTheOffsetAtTheResult) {
  expect_sums(Locale(),
              {{"TSTZ 2024-03-10 05:00:00 " EST, "HOUR 2", "TSTZ 2024-03-10 07:00:00 " EDT},
               {"TSTZ 2024-01-10 17:00:00 " EST, "MONTH 6", "TSTZ 2024-07-10 17:00:00 " EDT},
               {"LTZ 2024-03-09 12:00:00 " EST, "DAY 1", "LTZ 2024-03-10 12:00:00 " EDT},
               {"LTZ 2024-01-09 12:00:00 " EST, "MONTH 6", "LTZ 2024-07-09 12:00:00 " EDT},
               {"LTZ 2024-11-03 01:15:00 " EDT, "MINUTE 1", "LTZ 2024-11-03 01:16:00 " EDT},
               {"TSTZ 2024-01-01 #8000", "DAY 1", "error 1882"}});
  // Without zone rules the winter offset stays, although 182 days lead to 1 July.
  LdiDate out;
  LdiDateInterAdd(nullptr, nullptr, Value("TSTZ 2024-01-01 " EST), Interval("DAY 182"), &out);
  EXPECT_EQ(text_of(out), "TSTZ 2024-07-01 00:00:00 " EST);
  // An interval must name its type, even if its fields are filled in.
  const LdiInter without_type = {.days = 1};
  EXPECT_EQ(LdiDateInterAdd(nullptr, nullptr, Value("DATE 2024-01-01"), &without_type, &out),
            1867u);
}

// The fields are computed as they stand and the offset is copied. Going back 30 days from 31 March
// gives 1 March 12:00, and 13 hours more give 29 February 23:00. One month back would be 31
// February, hence the error.
TEST(DateAdditionTest, WithoutZoneRulesTheOffsetStays) {
  const Locale locale;
  const auto minus = [&](const char* interval) {
    return outcome_of(*Value("TSTZ 2024-03-31 12:00:00 " EDT), [&](auto in, auto out) {
      return LdiDateInterSubtract(locale.handle(), locale.glo(), in, Interval(interval), out);
    });
  };
  EXPECT_EQ(minus("DAY_TO_HOUR 30 13"), "TSTZ 2024-02-29 23:00:00 " EDT);
  EXPECT_EQ(minus("YEAR_TO_MONTH 1 2"), "TSTZ 2023-01-31 12:00:00 " EDT);
  EXPECT_EQ(minus("MONTH 1"), "error 1839");
}

// In the Persian calendar the day is cut to the length of the month. 2024-09-21 is the 31st of the
// sixth month, and one month later is the 30th of the seventh, 2024-10-21. Months are also added
// to local time here: 02:00 UTC is 22:00 in New York, and keeping 22:00 across the end of summer
// time gives 03:00 UTC.
TEST(DateAdditionTest, OtherCalendarsHaveTheirOwnMonths) {
  // The first six Persian months have 31 days, and 1403 began on 2024-03-20.
  expect_sums(DateContext("AMERICAN_AMERICA.AL32UTF8", "Persian"),
              {{"TS 2024-04-20 01:02:03.25", "MONTH 2", "TS 2024-06-21 01:02:03.25"},
               {"DATE 2024-09-21", "MONTH 1", "DATE 2024-10-21"},
               {"TSTZ 2024-10-23 02:00:00 " EDT, "MONTH 1", "TSTZ 2024-11-22 03:00:00 " EST},
               {"DATE 9999-12-01", "YEAR 1", "error 1841"},
               {"DATE 2024-01-01", "YEAR 999999999", "error 1841"}});
  // The Thai calendar has the Gregorian months, so a missing day is an error again.
  expect_sums(DateContext("AMERICAN_AMERICA.AL32UTF8", "Thai Buddha"),
              {{"DATE 2024-01-31", "MONTH 1", "error 1839"}});
}

TEST(DateArithmeticTest, AgreesWithCctzAcrossTheGregorianRange) {
  // The fixed seed makes a failing round repeatable.
  std::mt19937_64 random(3);
  // Adds at most about 8,400 years to 1583, so values stay within the Gregorian years up to 9999,
  // where cctz uses the same calendar.
  const auto any_time = [&] { return cctz::civil_second(1583) + random() % 265'000'000'000; };
  const auto value_of = [](cctz::civil_second time) {
    LdiDate value;
    LdiDateConstruct(&value, time.year(), time.month(), time.day(), time.hour(), time.minute(),
                     time.second(), 0, 9, LDI_TIMESTAMP, 0, 0, nullptr, nullptr);
    return value;
  };
  for (int round = 0; round < 5000; ++round) {
    const cctz::civil_second start = any_time();
    // Odd rounds end within 35 days of the start, which exercises short spans across month ends.
    // Even rounds may run backwards and give negative spans.
    const cctz::civil_second end = round % 2 == 0 ? any_time() : start + random() % 3'000'000;
    LdiDate from = value_of(start);
    LdiDate to = value_of(end);
    // Equal nanoseconds on both sides keep the span in whole seconds, the unit in which cctz
    // counts.
    to.nanoseconds = from.nanoseconds = random() % 1'000'000'000;
    LdiInter span;
    LdiDateDateSubtract(nullptr, nullptr, &to, &from, &span, LDI_DAY_TO_SECOND, nullptr);
    // The fields carry one common sign, so they can be added up directly. The 24LL keeps the sum
    // in 64 bits, as seconds over thousands of years overflow 32.
    ASSERT_EQ(((span.days * 24LL + span.hours) * 60 + span.minutes) * 60 + span.seconds,
              end - start);
    // Input and output are the same object, so the addition must read the fields it needs before
    // it overwrites them.
    LdiDateIntertimeAdd(&from, &span, &from);
    ASSERT_EQ(text_of(from), text_of(to));
  }
}

// One subtraction, first minus second.
struct Difference {
  Value first;
  Value second;
  const char* expected;
};

// The session zone is the one in which values without a zone are read when the other operand has
// one. The type says whether the result is in days and seconds or in years and months.
void expect_differences(const Locale& locale, ub4 type, const Zone& session,
                        std::initializer_list<Difference> cases) {
  for (const Difference& test : cases) {
    LdiInter out{};
    const ub4 status = LdiDateDateSubtractWithTZ(locale.handle(), locale.glo(), session, test.first,
                                                 test.second, &out, type, installed_zones());
    EXPECT_EQ(outcome(status, out), test.expected) << test.first << test.second;
  }
}

// LDI_HOUR still gives the full set of fields from day to nanosecond. Times are subtracted without
// wrapping, so 01:00 minus 23:00 is -22 hours. The DATE row gives one day, as its 05:00 is ignored
// and the dropped days of 1582 do not count. TSTZ values at the same UTC time differ by zero
// whatever their offsets.
TEST(DateDifferenceTest, AllFieldsGetOneSign) {
  expect_differences(
      Locale(), LDI_HOUR, NEW_YORK,
      {{"TS 2020-03-01", "TS 2020-02-29 00:00:00.5", "DAY_TO_SECOND 0 23 59 59 500000000"},
       {"TS 2020-02-29 12:00:00", "TS 2020-03-01", "DAY_TO_SECOND 0 -12 0 0 0"},
       {"TIME 01:00:00", "TIME 23:00:00", "DAY_TO_SECOND 0 -22 0 0 0"},
       {"DATE 1582-10-15 05:00:00", "DATE 1582-10-04", "DAY_TO_SECOND 1 0 0 0 0"},
       {"TSTZ 2020-01-01 +05:00", "TSTZ 2020-01-01 -05:00", "DAY_TO_SECOND 0 0 0 0 0"},
       {"DATE 2020-01-01", "TS 2020-01-01", "error 1870"}});
}

// Both sides are brought to UTC before subtracting. 01:75 in winter time is the second 01:15, so
// 06:15 UTC, and 01:45 in summer time is 05:45 UTC, which leaves 30 minutes. A value without a
// zone is taken in the session zone, so the DATE 2024-07-01 in New York starts at 04:00 UTC. For
// the same reason 9999-12-31 23:00 falls past the last year and raises 1841.
TEST(DateDifferenceTest, WallClocksAreBroughtToOneZone) {
  expect_differences(
      Locale(), LDI_DAY_TO_SECOND, NEW_YORK,
      {{"LTZ 2024-11-03 01:75:00 " EST, "LTZ 2024-11-03 01:45:00 " EDT, "DAY_TO_SECOND 0 0 30 0 0"},
       {"LTZ 2024-11-03 01:75:00 " EST, "LTZ 2024-11-03 03:00:00 " EST,
        "DAY_TO_SECOND 0 -1 -45 0 0"},
       {"LTZ 2024-07-01 Asia/Tokyo", "LTZ 2024-07-01 " NEW_YORK, "DAY_TO_SECOND 0 -13 0 0 0"},
       {"LTZ 2024-07-01 " NEW_YORK, "LTZ 2024-07-01 +01:00", "DAY_TO_SECOND 0 5 0 0 0"},
       {"TSTZ 2024-03-10 09:00:00", "TS 2024-03-10 04:00:00", "DAY_TO_SECOND 0 1 0 0 0"},
       {"DATE 2024-07-01", "TSTZ 2024-07-01", "DAY_TO_SECOND 0 4 0 0 0"},
       {"TSTZ 2024-07-01", "TS 9999-12-31 23:00:00", "error 1841"}});
  // 10:00 in Tokyo is 01:00 UTC, four hours before the first value.
  expect_differences(Locale(), LDI_DAY_TO_SECOND, "Asia/Tokyo",
                     {{"TIMETZ 05:00:00", "TIME 10:00:00", "DAY_TO_SECOND 0 4 0 0 0"}});
}

// Within one month, 15 days forward round up to a month, but going back takes 16. The 20th minus
// the 5th is 1, the 5th minus the 20th is 0, and the 5th minus the 21st is -1. Swapping the
// operands therefore does not simply change the sign.
TEST(DateDifferenceTest, MonthsAreRoundedByTheDays) {
  expect_differences(Locale(), LDI_YEAR_TO_MONTH, "+00:00",
                     {{"DATE 2000-01-20", "DATE 2000-01-05", "YEAR_TO_MONTH 0 1"},
                      {"DATE 2000-01-05", "DATE 2000-01-20", "YEAR_TO_MONTH 0 0"},
                      {"DATE 2000-01-05", "DATE 2000-01-21", "YEAR_TO_MONTH 0 -1"},
                      {"DATE 2000-02-05", "DATE 2000-01-20", "YEAR_TO_MONTH 0 1"},
                      {"DATE 1998-12-05", "DATE 2000-01-20", "YEAR_TO_MONTH -1 -2"},
                      {"TIME 01:00:00", "TIME 02:00:00", "error 1870"}});
}

// Twelve months have 30 days each and a short one follows. Twelve months after 2014-09-11 is thus
// 360 days later, 2015-09-06, the start of the thirteenth month, while a year leads to 2015-09-12.
// The difference up to 2015-09-06 is nevertheless reported as one year, so adding it back does not
// return to the same day.
TEST(DateDifferenceTest, AnEthiopianYearHasThirteenMonths) {
  const DateContext ethiopian("AMERICAN_AMERICA.AL32UTF8", "Ethiopian");
  // 2007 began on 2014-09-11 and 2008 on 2015-09-12.
  expect_sums(ethiopian, {{"DATE 2014-09-11", "YEAR 1", "DATE 2015-09-12"},
                          {"DATE 2015-10-12", "YEAR_TO_MONTH -1 -1", "DATE 2014-09-11"},
                          {"DATE 2014-09-11", "MONTH 12", "DATE 2015-09-06"}});
  // The last month is counted with the year, for no interval has twelve months beside its years.
  expect_differences(ethiopian, LDI_YEAR_TO_MONTH, "+00:00",
                     {{"DATE 2015-10-12", "DATE 2014-09-11", "YEAR_TO_MONTH 1 1"},
                      {"DATE 2015-08-07", "DATE 2014-09-11", "YEAR_TO_MONTH 0 11"},
                      {"DATE 2015-09-06", "DATE 2014-09-11", "YEAR_TO_MONTH 1 0"},
                      {"DATE 2014-09-11", "DATE 2015-09-06", "YEAR_TO_MONTH -1 0"}});
}

// DATE compares without its time and TIME without its date. Zoned values compare as instants:
// 01:75 in winter time is 06:15 UTC, after 01:45 in summer time but before 01:30 in winter time.
// The last row is equal because the region's rules, not the offset stored with the value, decide
// what applies on 1 July.
TEST(DateComparisonTest, ValuesAreOrderedByWhatTheirTypeHolds) {
  const struct {
    Value first;
    Value second;
    sb4 order;
  } cases[] = {{"DATE -1-12-31", "DATE 1-01-01", -1},
               {"DATE 2000-01-01 05:00:00", "DATE 2000-01-01", 0},
               {"TIME 2001-01-01 05:00:00", "TIME 2000-01-01 06:00:00", -1},
               {"TS 2000-01-01 00:00:00.000000001", "TS 2000-01-01", 1},
               {"TSTZ 2000-01-01 +05:00", "TSTZ 2000-01-01 -05:00", 0},
               {"LTZ 2000-01-01 12:00:00 +01:00", "LTZ 2000-01-01 06:00:00 " NEW_YORK, 0},
               {"LTZ 2024-11-03 01:45:00 " EDT, "LTZ 2024-11-03 01:75:00 " EST, -1},
               {"LTZ 2024-11-03 01:75:00 " EST, "LTZ 2024-11-03 01:30:00 " EST, -1},
               {"LTZ 2024-11-03 01:45:00 " EDT, "LTZ 2024-11-03 06:15:00 +00:00", -1},
               {"LTZ 2024-07-01 " EST, "LTZ 2024-07-01 " EDT, 0}};
  sb4 order;
  for (const auto& test : cases) {
    EXPECT_EQ(LdiDateCompare(test.first, test.second, &order, installed_zones()), 0u);
    EXPECT_EQ(order, test.order) << test.first << test.second;
    // Swapping the operands must give the opposite order, and equal values must stay equal.
    LdiDateCompare(test.second, test.first, &order, installed_zones());
    EXPECT_EQ(order, -test.order) << test.second << test.first;
  }
  EXPECT_EQ(LdiDateCompare(Value("DATE"), Value("TS"), &order, nullptr), 1870u);
  EXPECT_EQ(LdiDateCompare(Value("STORED"), Value("STORED"), &order, nullptr), 1866u);
  // Two regional values cannot be ordered without zone rules, so the null pointer leads to an
  // error instead of a guess.
  EXPECT_EQ(LdiDateCompare(Value("LTZ " EST), Value("LTZ " EDT), &order, nullptr), 1804u);
}

TEST(OverlapsTest, PeriodsMustMoreThanTouch) {
  const struct {
    // Two periods, each as a pair of hours. The ends may come in either order, so 12 to 10 is the
    // same period as 10 to 12. A single missing end is allowed, but a period with both missing
    // raises 1870.
    int hours[4];  // 0 is a missing end
    ub4 expected;
  } cases[] = {{{10, 12, 11, 13}, 1}, {{10, 12, 12, 13}, 0}, {{12, 10, 13, 11}, 1},
               {{11, 13, 10, 11}, 0}, {{10, 0, 9, 11}, 1},   {{0, 10, 10, 0}, 0},
               {{10, 12, 10, 10}, 1}, {{10, 10, 10, 12}, 0}, {{10, 12, 0, 0}, 1870}};
  for (const auto& test : cases) {
    LdiDate values[4];
    const LdiDate* ends[4];
    for (int i = 0; i < 4; ++i) {
      values[i] = {.hour = static_cast<ub1>(test.hours[i]), .type = LDI_TIME};
      ends[i] = test.hours[i] != 0 ? &values[i] : nullptr;
    }
    ub4 overlap;
    const ub4 status = LdiDateDateOverlap(ends[0], ends[1], ends[2], ends[3], &overlap, nullptr);
    // Status and result can share one column because the result is 0 or 1 and the error numbers
    // are far larger.
    EXPECT_EQ(status != 0 ? status : overlap, test.expected) << &test - cases;
  }
}

TEST(OverlapsTest, AnEndThatCannotBeComputedFailsTheTest) {
  // Each period is a start and a length, and its other end is computed first.
  const auto overlap = [](Value start1, Interval length1, Value start2, Interval length2) {
    ub4 result;
    const ub4 status =
        LdiInterInterOverlap(nullptr, nullptr, start1, length1, start2, length2, &result, nullptr);
    return status != 0 ? status : result;
  };
  // The first period ends on 15 February. Six days back from the 20th is the 14th, so the periods
  // overlap. Five days back is the 15th, where they only touch.
  EXPECT_EQ(overlap("DATE 2024-01-15", "MONTH 1", "DATE 2024-02-20", "DAY -6"), 1u);
  EXPECT_EQ(overlap("DATE 2024-01-15", "MONTH 1", "DATE 2024-02-20", "DAY -5"), 0u);
  // 31 January plus one month has no result, and the error of that addition is passed on instead
  // of an answer.
  EXPECT_EQ(overlap("DATE 2024-01-31", "MONTH 1", "DATE 2024-02-20", "DAY 1"), 1839u);
  EXPECT_EQ(overlap(nullptr, "MONTH 1", "DATE 2024-02-20", "DAY 1"), 1870u);
  EXPECT_EQ(overlap("DATE 2024-01-15", "MONTH 1", "DATE 2024-02-20", nullptr), 1870u);
  EXPECT_EQ(overlap("DATE 2024-01-15", "MONTH 1", "TS 2024-02-20", "DAY 1"), 1870u);
}

}  // namespace
}  // namespace tessel::test
