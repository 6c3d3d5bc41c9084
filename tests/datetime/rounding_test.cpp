/*
 * Checks truncation and rounding of datetimes to a calendar or clock unit. Each row holds a value,
 * a unit and the two expected texts, and expect_results runs both operations on it through one
 * shared lambda. The later tests deal with zoned values, where the unit applies to the wall clock
 * and the result may have another offset than the input.
 */
#include <tesselcore/datetime_model.h>

#include "cases.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

struct Case {
  Value value;
  ub1 unit;
  const char* truncated;
  const char* rounded;
};

// A nonzero refuse_ambiguous turns a result inside a repeated hour into error 1883; by default
// such a result is accepted.
void expect_results(std::initializer_list<Case> cases, ub1 refuse_ambiguous = 0,
                    const Locale& locale = Locale()) {
  for (const Case& test : cases) {
    const auto by = [&](auto operation) {
      return outcome_of(*test.value, [&](auto in, auto out) {
        return operation(locale.handle(), locale.glo(), in, test.unit, out, refuse_ambiguous,
                         installed_zones());
      });
    };
    // The unary plus prints the one-byte unit as a number instead of a character.
    EXPECT_EQ(by(LdiTruncate), test.truncated) << test.value << +test.unit;
    EXPECT_EQ(by(LdiRound), test.rounded) << test.value << +test.unit;
  }
}

TEST(DateTimeRoundingTest, DateUnits) {
  // Centuries start in year 1, so 2051 already rounds up to 2101, and -30 rounds straight to year
  // 1 because no year 0 is used. A quarter rounds up from the 16th of its second month, a month
  // from its own 16th. IW weeks start on Monday, W weeks on the weekday of the 1st of the month,
  // WW weeks on that of January 1st. Thursday noon is the middle of a Monday week and rounds up.
  expect_results({{"DATE 2051-01-01", LDI_ELEMENT_CC, "DATE 2001-01-01", "DATE 2101-01-01"},
                  {"DATE -30-01-01", LDI_ELEMENT_SCC, "DATE -100-01-01", "DATE 1-01-01"},
                  {"DATE 2024-07-01", LDI_ELEMENT_NYYYY, "DATE 2024-01-01", "DATE 2025-01-01"},
                  {"DATE 2024-12-30", LDI_ELEMENT_IYYY, "DATE 2024-12-30", "DATE 2025-12-29"},
                  {"DATE 2024-02-16", LDI_ELEMENT_Q, "DATE 2024-01-01", "DATE 2024-04-01"},
                  {"DATE 2024-12-16", LDI_ELEMENT_MON, "DATE 2024-12-01", "DATE 2025-01-01"},
                  {"DATE 2024-05-17", LDI_ELEMENT_IW, "DATE 2024-05-13", "DATE 2024-05-20"},
                  {"DATE 2027-12-31", LDI_ELEMENT_IW, "DATE 2027-12-27", "DATE 2028-01-03"},
                  {"DATE 2023-02-26", LDI_ELEMENT_W, "DATE 2023-02-22", "DATE 2023-03-01"},
                  {"DATE 2024-05-17", LDI_ELEMENT_DAY, "DATE 2024-05-12", "DATE 2024-05-19"},
                  {"TS 2024-05-16 12:00:00.5", LDI_ELEMENT_WW, "TS 2024-05-13 00:00:00",
                   "TS 2024-05-20 00:00:00"},
                  {"TS 2024-05-17 11:59:59.9", LDI_ELEMENT_DD, "TS 2024-05-17 00:00:00",
                   "TS 2024-05-17 00:00:00"}});
  // The territory decides the first day of the week for D: Monday here, Sunday for DAY under the
  // default locale above.
  expect_results({{"DATE 2024-05-17", LDI_ELEMENT_D, "DATE 2024-05-13", "DATE 2024-05-20"}}, 0,
                 Locale("GERMAN_GERMANY.AL32UTF8"));
  // The text of a DATE shows no hour, so the field is read directly. IW does not depend on the
  // territory, and null handles are passed for it.
  LdiDate out;
  LdiRound(nullptr, nullptr, Value("DATE 2024-05-17"), LDI_ELEMENT_IW, &out, 0, nullptr);
  EXPECT_EQ(out.hour, 0);
}

TEST(DateTimeRoundingTest, TimeUnits) {
  // A TIME has no day to carry into, so 23:30 rounds to 00:00. The fractional units keep one, two
  // and three digits, and 157 keeps eight.
  expect_results(
      {{"TIME 23:30:00", LDI_ELEMENT_HH24, "TIME 23:00:00", "TIME 00:00:00"},
       {"TIME 10:20:29.9", LDI_ELEMENT_MI, "TIME 10:20:00", "TIME 10:20:00"},
       {"TIME 10:00:59.5", LDI_ELEMENT_SS, "TIME 10:00:59", "TIME 10:01:00"},
       {"TIME 10:00:00.55", LDI_UNIT_F, "TIME 10:00:00.5", "TIME 10:00:00.6"},
       {"TIME 10:00:00.555", LDI_ELEMENT_FF, "TIME 10:00:00.55", "TIME 10:00:00.56"},
       {"TIME 10:00:00.1234", LDI_UNIT_FFF, "TIME 10:00:00.123", "TIME 10:00:00.123"},
       {"TIME 10:00:00.123456785", 157, "TIME 10:00:00.12345678", "TIME 10:00:00.12345679"}});
}

TEST(DateTimeRoundingTest, WrongUnitsAndResultsOutOfRangeFail) {
  // Error 1899 means that the unit does not suit the type, 1841 that the result leaves the
  // calendar. The two operations are judged apart: the century of -4701 starts in -4800, before
  // the first year -4712, but rounding up to -4700 works.
  expect_results(
      {{"DATE 2024-01-01", LDI_ELEMENT_HH12, "error 1899", "error 1899"},
       {"TIMETZ 10:00:00", LDI_ELEMENT_DD, "error 1899", "error 1899"},
       {"TS 2024-01-01", LDI_ELEMENT_SSSSS, "error 1899", "error 1899"},
       {"TS 2024-01-01", 45, "error 1899", "error 1899"},
       {"TS 2024-01-01", 158, "error 1899", "error 1899"},
       {"DATE -4701-01-01", LDI_ELEMENT_CC, "error 1841", "DATE -4700-01-01"},
       {"DATE 9999-07-01", LDI_ELEMENT_YYYY, "DATE 9999-01-01", "error 1841"},
       {"TS 9999-12-31 23:59:30", LDI_ELEMENT_MI, "TS 9999-12-31 23:59:00", "error 1841"}});
}

TEST(DateTimeRoundingTest, AWallClockMayBeInYearZero) {
  // Midnight UTC at -05:00 is 19:00 on the day before, so the wall clock leaves year 1 although
  // the value itself is valid. Intermediate steps must not refuse that date.
  const char* const first = "TSTZ 1-01-01 00:00:00 -05:00";
  expect_results({{first, LDI_ELEMENT_MI, first, first},
                  {"TSTZ 1-01-01 04:59:59.5 -05:00", LDI_ELEMENT_SS, "TSTZ 1-01-01 04:59:59 -05:00",
                   "TSTZ 1-01-01 05:00:00 -05:00"},
                  {"TSTZ -1-12-31 23:20:00 +05:00", LDI_ELEMENT_DD, "TSTZ -1-12-31 19:00:00 +05:00",
                   "TSTZ -1-12-31 19:00:00 +05:00"}});
}

// TSTZ texts give the time in UTC, LTZ texts the wall clock: 23:30 at +02:00 is 01:30 on the 18th,
// whose midnight is 22:00 UTC.
TEST(DateTimeRoundingTest, ZonedValuesAreRoundedOnTheirWallClock) {
  // The offset is chosen anew for the result: a March day in EDT truncates to midnight EST.
  // Rounding 01:45 EDT up reaches the second 1:00, written 01:60, and 01:45 EST in March skips to
  // 03:00. Lord Howe turns back by half an hour, so its 02:00 after 01:50 lies 40 minutes ahead.
  // In Sao Paulo that day had no midnight, so truncation fails.
  expect_results({{"TSTZ 2024-05-17 23:30:00 +02:00", LDI_ELEMENT_DD,
                   "TSTZ 2024-05-17 22:00:00 +02:00", "TSTZ 2024-05-17 22:00:00 +02:00"},
                  {"TIMETZ 10:10:00 +05:30", LDI_ELEMENT_HH24, "TIMETZ 09:30:00 +05:30",
                   "TIMETZ 10:30:00 +05:30"},
                  {"TSTZ 2024-03-20 12:00:00 " EDT, LDI_ELEMENT_MM, "TSTZ 2024-03-01 05:00:00 " EST,
                   "TSTZ 2024-04-01 04:00:00 " EDT},
                  {"TSTZ 2024-11-03 05:30:00.5 " EDT, LDI_ELEMENT_SS,
                   "TSTZ 2024-11-03 05:30:00 " EDT, "TSTZ 2024-11-03 05:30:01 " EDT},
                  {"LTZ 2024-11-03 01:30:30 " EDT, LDI_ELEMENT_MI, "LTZ 2024-11-03 01:30:00 " EDT,
                   "LTZ 2024-11-03 01:31:00 " EDT},
                  {"LTZ 2024-11-03 01:90:00 " EST, LDI_ELEMENT_HH24, "LTZ 2024-11-03 01:60:00 " EST,
                   "LTZ 2024-11-03 02:00:00 " EST},
                  {"LTZ 2024-07-01 00:00:00 " EDT, LDI_ELEMENT_YYYY, "LTZ 2024-01-01 00:00:00 " EST,
                   "LTZ 2025-01-01 00:00:00 " EST},
                  {"LTZ 2024-11-03 01:45:00 " EDT, LDI_ELEMENT_HH24, "LTZ 2024-11-03 01:00:00 " EDT,
                   "LTZ 2024-11-03 01:60:00 " EST},
                  {"TSTZ 2024-04-06 14:50:00 +11:00 Australia/Lord_Howe", LDI_ELEMENT_HH24,
                   "TSTZ 2024-04-06 14:00:00 +11:00 Australia/Lord_Howe",
                   "TSTZ 2024-04-06 15:30:00 +10:30 Australia/Lord_Howe"},
                  {"LTZ 2024-03-10 01:45:00 " EST, LDI_ELEMENT_HH24, "LTZ 2024-03-10 01:00:00 " EST,
                   "LTZ 2024-03-10 03:00:00 " EDT},
                  // A stored time that the clocks skipped is the instant 07:59:32 UTC.
                  {"LTZ 2024-03-10 02:59:32 " EST, LDI_ELEMENT_MI, "LTZ 2024-03-10 03:59:00 " EDT,
                   "LTZ 2024-03-10 04:00:00 " EDT},
                  {"LTZ 2017-10-15 12:00:00 -02:00 America/Sao_Paulo", LDI_ELEMENT_DD, "error 1878",
                   "LTZ 2017-10-16 00:00:00 -02:00 America/Sao_Paulo"}});
  // The check concerns the result and not the input: 01:45 may round to 02:00, while 00:45 may not
  // round to 01:00.
  expect_results({{"LTZ 2024-11-03 01:45:00 " EST, LDI_ELEMENT_HH24, "error 1883",
                   "LTZ 2024-11-03 02:00:00 " EST},
                  {"TSTZ 2024-11-03 04:45:00 " EDT, LDI_ELEMENT_HH24,
                   "TSTZ 2024-11-03 04:00:00 " EDT, "error 1883"}},
                 1);
}

}  // namespace
}  // namespace tessel::test
