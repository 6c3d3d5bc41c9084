/*
 * Checks date arithmetic, weekday lookup, zone shifts and rounding against tables of dates written
 * as text. Each test makes a DateContext, which supplies the language and catches the errors that
 * the calls raise. A result is turned back into text, and a failure into "error" and its number,
 * so one column can expect either. The array forms are also checked for how many elements they
 * finished before they failed.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "support/dates.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

// The last day of a month leads to the last day of the target, so 28 February 2023 gives 31 March
// while the 27th stays the 27th. A day that the target lacks is cut to its last. Year -1 is
// followed by year 1. 10 October 1582 lies in the days skipped by the calendar change and becomes
// the 15th. Results outside the years -4712 to 9999 are errors, even for the largest count.
TEST(Arithmetic, AddsMonths) {
  const std::tuple<const char*, sb4, const char*> cases[] = {
      {"2024-01-31 10:20:30", 1, "2024-02-29 10:20:30"},
      {"2023-02-28", 1, "2023-03-31"},
      {"2023-02-27", 1, "2023-03-27"},
      {"2024-03-30", -1, "2024-02-29"},
      {"-1-12-15", 1, "1-01-15"},
      {"1-05-15", -6, "-1-11-15"},
      {"1582-09-10", 1, "1582-10-15"},
      {"9999-12-01", 1, "error 1841"},
      {"-4712-01-01", -1, "error 1841"},
      {"2024-01-01", INT32_MAX, "error 1841"}};
  DateContext dates;
  for (const auto& [start, months, expected] : cases) {
    ldxdate date = date_of(start);
    const sb4 amount = months;
    // Operand and result are the same date, so the function must also work in place.
    const int error = dates.error_of([&] { ldxadm(dates.context(), &date, &date, amount); });
    EXPECT_EQ(error ? error_text(error) : date_text(date), expected) << start;
  }
}

// Days and seconds may have opposite signs: 3 days less 2 * 86400 seconds is one day. The cases
// around year 1 fix the leap years there. Sixty days after -1-12-31 is 1 March, so year 1 has 28
// days in February. From 1-01-01, 306 days back is 1 March of year -1 and 307 is 28 February, so
// that year has no 29th either.
TEST(Arithmetic, AddsDaysAndSeconds) {
  const struct {
    const char* start;
    ldxdays interval;
    const char* expected;
  } cases[] = {{"2023-12-31 23:59:59", {0, 1}, "2024-01-01"},
               {"2024-01-01", {0, -1}, "2023-12-31 23:59:59"},
               {"2024-01-01", {3, -2 * 86400}, "2024-01-02"},
               {"1582-10-04", {1, 0}, "1582-10-15"},
               {"-1-12-31", {1, 0}, "1-01-01"},
               {"1-01-01", {-1, 0}, "-1-12-31"},
               {"-1-12-31", {60, 0}, "1-03-01"},
               {"1-01-01", {-307, 0}, "-1-02-28"},
               {"9999-12-31", {1, 0}, "error 1841"},
               {"-4712-01-01", {0, -1}, "error 1841"},
               {"2024-01-01", {INT32_MAX, INT32_MAX}, "error 1841"}};
  DateContext dates;
  for (const auto& c : cases) {
    const ldxdate start = date_of(c.start);
    EXPECT_EQ(
        dates.date_from([&](ldxdate* out) { ldxads(dates.context(), out, &start, &c.interval); }),
        c.expected)
        << c.start;
  }
}

TEST(Arithmetic, FindsTheLastDayAndTheNextWeekday) {
  DateContext dates("GERMAN_GERMANY.ISO-8859-1");  // weeks start on Monday
  const auto last_day = [&](const char* text) {
    const ldxdate date = date_of(text);
    return dates.date_from([&](ldxdate* out) { ldxldd(dates.context(), out, &date); });
  };
  EXPECT_EQ(last_day("1900-02-10 01:02:03"), "1900-02-28 01:02:03");
  // Before the change of 1582 each fourth year is a leap year, so 1500 has a 29 February, which
  // 1900 lacks.
  EXPECT_EQ(last_day("1500-02-10"), "1500-02-29");

  // The result is strictly later than the start: 17 May 2024 is itself a Friday and gives the
  // 24th. The name is looked up inside the callback, so that an unknown name is reported as the
  // result. English names are unknown to this German context.
  const auto next = [&](const char* text, const char* day) {
    const ldxdate date = date_of(text);
    return dates.date_from([&](ldxdate* out) {
      ldxnxd(dates.context(), out, &date,
             static_cast<sb1>(ldxdyn(dates.context(), day, std::strlen(day), 0)));
    });
  };
  EXPECT_EQ(next("2024-05-17 08:00:00", "Freitag"), "2024-05-24 08:00:00");
  EXPECT_EQ(next("2024-05-17", "SONNTAG"), "2024-05-19");
  EXPECT_EQ(next("-1-12-31", "Freitag"), "1-01-02");
  EXPECT_EQ(next("9999-12-31", "Montag"), "error 1841");
  EXPECT_EQ(next("2024-05-17", "Tuesday"), "error 1846");
  // Sunday is 7 here because the week starts on Monday.
  EXPECT_EQ(ldxdyn(dates.context(), "Sonntag", 7, 0), 7U);

  // The fraction is dropped, so 7.9 is the valid weekday 7, while 8 is out of range. The call
  // stops there with one element done and its result already stored. One kind serves both
  // operands, and the 8 is the size of the result array in bytes.
  const std::string operands[] = {number("7.9"), number("8")};
  const void* pointers[] = {operands[0].data(), operands[1].data()};
  const size_t lengths[] = {operands[0].size(), operands[1].size()};
  const ub1 kind = LDX_WEEKDAY_NUMBER;
  ub4 weekdays[2];
  ub4 done;
  EXPECT_EQ(dates.error_of([&] {
    ldxdynarr(dates.context(), pointers, lengths, 2, &kind, weekdays, 8, &done, LDX_ARRAY_ONE_KIND);
  }),
            1846);
  EXPECT_EQ(done, 1U);
  EXPECT_EQ(weekdays[0], 7U);
}

// The same day of the month, or two last days, gives a whole number whatever the times are.
// Otherwise the rest counts in months of 31 days: from 1 March to noon on 16 March is 15.5 days,
// and 15.5 / 31 is the .5 in 12.5. One day is 1 / 31.
TEST(Arithmetic, CountsMonthsBetween) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"2024-03-31", "2024-02-29", "1"},
      {"2024-03-15 12:00:00", "2024-02-15", "1"},
      {"2024-01-01", "2024-03-01", "-2"},
      {"2025-03-16 12:00:00", "2024-03-01", "12.5"},
      {"2024-03-16", "2024-03-15", "0.0322580645161290322580645161290322580645"}};
  DateContext dates;
  for (const auto& [to_text, from_text, expected] : cases) {
    const ldxdate to = date_of(to_text);
    const ldxdate from = date_of(from_text);
    NumberResult months;
    months.length = ldxsbm(dates.context(), months.data(), &to, &from);
    EXPECT_EQ(months.text(), expected);
    const ExactBuffer prefixed(22);
    ldxsbml(dates.context(), prefixed.data(), &to, &from);
    // This form writes the length in front of the same bytes, so the result is one byte longer.
    EXPECT_EQ(prefixed.text(months.length + 1), static_cast<char>(months.length) + months.bytes());
  }
}

TEST(Arithmetic, MovesBetweenFixedZones) {
  DateContext dates;
  const ldxdate start = date_of("2024-01-01 01:00:00");
  // The target zone comes before the date in ldxatz and the source zone after it. The source name
  // is cut to three characters, so "EST5EDT" is read as EST.
  const auto moved = [&](const char* from, const char* to) {
    return dates.date_from([&](ldxdate* out) {
      ldxatz(dates.context(), out, ldxgtz(dates.context(), to, 0), &start,
             ldxgtz(dates.context(), from, 3));
    });
  };
  EXPECT_EQ(moved("EST5EDT", "pst"), "2023-12-31 22:00:00");
  // Newfoundland is three and a half hours behind GMT, which shows that offsets are not whole
  // hours only.
  EXPECT_EQ(moved("nst", "GMT"), "2024-01-01 04:30:00");
  EXPECT_EQ(moved("gmt", "es"), "error 1857");
  EXPECT_EQ(dates.date_from([&](ldxdate* out) { ldxatz(dates.context(), out, 18, &start, 0); }),
            "error 1857");

  const char* names[] = {"est"};
  const size_t length = 3;
  // One name needs four bytes of room although its zone takes one, so a size of 3 is refused. The
  // count starts at 9 to show that a refused call sets it to 0.
  ub1 zones[4];
  ub4 done = 9;
  EXPECT_EQ(ldxgtzarr(dates.context(), names, &length, 1, zones, 3, &done), 1801U);
  EXPECT_EQ(done, 0U);
  EXPECT_EQ(ldxgtzarr(dates.context(), names, &length, 1, zones, 4, &done), 0U);
  EXPECT_EQ(zones[0], 7);
}

TEST(Arithmetic, ArrayFormsShareAnOperandAndCountTheirProgress) {
  DateContext dates;
  ldxdate values[] = {date_of("2024-01-31"), date_of("9999-11-30"), date_of("9999-12-01")};
  ldxdate* pointers[] = {&values[0], &values[1], &values[2]};
  const sb4 one_month = 1;
  ub4 done;
  // The dates are changed in place and share one month. The third would leave the year 9999, so
  // the call fails with two done, and those two keep their new values.
  EXPECT_EQ(dates.error_of([&] {
    ldxadmarr(dates.context(), pointers, pointers, 3, &one_month, LDX_ARRAY_ONE_OPERAND, &done);
  }),
            1841);
  EXPECT_EQ(done, 2U);
  EXPECT_EQ(date_text(values[1]), "9999-12-31");
  // Without the flag each date has its own weekday, and in this context 1 is Sunday. The first
  // date is now Thursday 29 February, so it moves to 3 March. The other is the one that failed
  // above, and 3 December shows that it was still 1 December.
  const sb1 weekdays[] = {1, 6};
  ldxdate* ends[] = {&values[0], &values[2]};
  ldxnxdarr(dates.context(), ends, ends, 2, weekdays, 0, &done);
  EXPECT_EQ(date_text(values[0]) + " " + date_text(values[2]), "2024-03-03 9999-12-03");
}

// A century begins with its year 1, so 2050 rounds down to 2001 and 2051 up to 2101. Years round
// up from 1 July, months from the 16th, quarters from the 16th of their middle month, and days
// from noon. Truncating and rounding can leave the valid years separately: the century of -4712
// begins too early, but the next one is valid, and at the end of 9999 it is the other way round.
TEST(Rounding, TruncatesAndRoundsToEachUnit) {
  // Weeks turn at three and a half days, so an IW week, which starts on Monday, rounds up from
  // Thursday noon. WW weeks start on the weekday of 1 January. W weeks start on days 1, 8, 15, 22
  // and 29, so after 22 February the next start is 1 March in 2023 but the 29th in 2024. DAY
  // follows the context, here from Sunday.
  const struct {
    const char* unit;
    const char* date;
    const char* truncated;
    const char* rounded;
  } cases[] = {{"CC", "2050-12-31", "2001-01-01", "2001-01-01"},
               {"CC", "2051-01-01", "2001-01-01", "2101-01-01"},
               {"SCC", "-50-01-01", "-100-01-01", "1-01-01"},
               {"CC", "-101-01-01", "-200-01-01", "-100-01-01"},
               {"CC", "-4712-01-01", "error 1841", "-4700-01-01"},
               {"CC", "9950-01-01", "9901-01-01", "9901-01-01"},
               {"YEAR", "2024-06-30 23:59:59", "2024-01-01", "2024-01-01"},
               {"yyyy", "-1-07-01", "-1-01-01", "1-01-01"},
               {"RR", "9999-07-01", "9999-01-01", "error 1841"},
               {"IYYY", "2021-01-01", "2019-12-30", "2019-12-30"},
               {"I", "2024-07-01", "2024-01-01", "2024-12-30"},
               {"Q", "2024-02-15", "2024-01-01", "2024-01-01"},
               {"Q", "2024-11-16", "2024-10-01", "2025-01-01"},
               {"MM", "2024-05-15 23:59:59", "2024-05-01", "2024-05-01"},
               {"Month", "2024-12-16", "2024-12-01", "2025-01-01"},
               {"IW", "2024-05-16 11:59:59", "2024-05-13", "2024-05-13"},
               {"IW", "2024-05-19", "2024-05-13", "2024-05-20"},
               {"IW", "2026-12-31 11:59:59", "2026-12-28", "2026-12-28"},
               {"IW", "2026-12-31 12:00:00", "2026-12-28", "2027-01-04"},
               {"WW", "2023-12-30", "2023-12-24", "2023-12-31"},
               {"WW", "2026-12-31 23:00:00", "2026-12-31", "2026-12-31"},
               {"W", "2023-02-26", "2023-02-22", "2023-03-01"},
               {"W", "2024-02-26", "2024-02-22", "2024-02-29"},
               {"W", "2024-05-30", "2024-05-29", "2024-05-29"},
               {"DAY", "2024-05-15 12:00:00", "2024-05-12", "2024-05-19"},
               {"DD", "2024-05-17 12:00:00", "2024-05-17", "2024-05-18"},
               {"J", "9999-12-31 12:00:00", "9999-12-31", "error 1841"},
               {"HH", "2024-05-17 14:30:00", "2024-05-17 14:00:00", "2024-05-17 15:00:00"},
               {"MI", "2024-05-17 23:59:30", "2024-05-17 23:59:00", "2024-05-18"},
               {"SS", "2024-05-17", "error 1899", "error 1899"},
               {"", "2024-05-17", "error 1899", "error 1899"},
               {"EE", "2024-05-17", "error 1899", "error 1899"},
               {"MMDD", "2024-05-17", "error 1898", "error 1898"}};
  DateContext dates;
  for (const auto& c : cases) {
    const ldxdate date = date_of(c.date);
    // The unit is parsed inside the callback, so a bad one shows up as the result of both
    // operations. An unknown unit gives 1899, and "MMDD", which holds two units, gives 1898.
    const auto apply = [&](auto operation) {
      return dates.date_from([&](ldxdate* out) {
        operation(dates.context(), out, &date,
                  ldxgpc(dates.context(), c.unit, std::strlen(c.unit)));
      });
    };
    EXPECT_EQ(apply(ldxtrn), c.truncated) << c.unit << " " << c.date;
    EXPECT_EQ(apply(ldxrnd), c.rounded) << c.unit << " " << c.date;
  }
}

}  // namespace
}  // namespace tessel::test
