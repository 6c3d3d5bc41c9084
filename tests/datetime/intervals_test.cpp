/*
 * Checks interval arithmetic: construction, conversion between types, rounding copies, sums,
 * comparison, conversion to and from NUMBER, and scaling. Most tests are tables in which
 * outcome_of or outcome turns a result or an error status into text, so both are compared the same
 * way. Scaling is also run on pseudo-random values against exact rationals from GMP, which serve
 * as an independent model of the rounding rules.
 */
#include <gmpxx.h>

#include <random>

#include "cases.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

TEST(IntervalTest, ConstructionKeepsTheFieldsOfTheType) {
  LdiInter value;
  LdiInterConstruct(&value, 1, 2, 3, 4, 5, 6, 7, 0, 0, LDI_HOUR_TO_MINUTE);
  // Widening the type after construction makes the text show the fields that HOUR TO MINUTE does
  // not have; the days and seconds passed in must have become zero.
  value.type = LDI_DAY_TO_SECOND;
  EXPECT_EQ(text_of(value), "DAY_TO_SECOND 0 4 5 0 0");
  LdiInterConstruct(&value, 1, 2, 3, 4, 5, 6, 7, 0, 0, LDI_MONTH);
  value.type = LDI_YEAR_TO_MONTH;
  EXPECT_EQ(text_of(value), "YEAR_TO_MONTH 0 2");
}

TEST(IntervalTest, ConversionFoldsSpreadsAndDrops) {
  // Fields are folded into the target's smallest unit and what is left over is dropped: 1 day
  // 12:30:45 is 36 hours 30, or 36 * 60 + 30 = 2190 minutes. Negative values are cut toward zero
  // and each part keeps the sign. Months and days belong to different families, hence error 1870.
  const struct {
    Interval value;
    LdiInterType type;
    const char* expected;
  } cases[] = {{"MONTH 14", LDI_YEAR, "YEAR 1"},
               {"MONTH -14", LDI_YEAR_TO_MONTH, "YEAR_TO_MONTH -1 -2"},
               {"YEAR_TO_MONTH 1 2", LDI_MONTH, "MONTH 14"},
               {"YEAR 999999999", LDI_MONTH, "error 1873"},
               {"DAY_TO_SECOND 1 12 30 45 5", LDI_HOUR_TO_MINUTE, "HOUR_TO_MINUTE 36 30"},
               {"DAY_TO_SECOND 1 12 30 45 5", LDI_MINUTE, "MINUTE 2190"},
               {"DAY_TO_SECOND -1 -12 -30 -45 -5", LDI_SECOND, "SECOND -131445 -5"},
               {"SECOND 3700 25", LDI_HOUR_TO_SECOND, "HOUR_TO_SECOND 1 1 40 25"},
               {"MINUTE -1501", LDI_DAY_TO_SECOND, "DAY_TO_SECOND -1 -1 -1 0 0"},
               {"HOUR 1000000000", LDI_MINUTE, "error 1873"},
               {"MONTH 1", LDI_DAY, "error 1870"}};
  for (const auto& test : cases) {
    const auto convert = [&](auto in, auto out) {
      return LdiInterInterConvert(in, out, test.type);
    };
    EXPECT_EQ(outcome_of(*test.value, convert), test.expected) << test.value;
  }
}

TEST(IntervalTest, CopyingRoundsAndThenChecksTheLeadingField) {
  // A carry stops at the leading field of the type, so SECOND 59 becomes 60 and not a minute.
  // Halves go away from zero: -500 nanoseconds become -1000, but -499 become 0.
  const std::pair<Interval, const char*> cases[] = {
      {"DAY_TO_SECOND 0 23 59 59 999999900", "DAY_TO_SECOND 1 0 0 0 0"},
      {"HOUR_TO_SECOND 23 59 59 999999900", "HOUR_TO_SECOND 24 0 0 0"},
      {"MINUTE_TO_SECOND -59 -59 -999999900", "MINUTE_TO_SECOND -60 0 0"},
      {"SECOND 59 999999900", "SECOND 60 0"},
      {"SECOND 0 -500", "SECOND 0 -1000"},
      {"SECOND 0 -499", "SECOND 0 0"},
      {"SECOND 99 999999900", "error 1873"},
      {"MONTH -100", "error 1873"},
      {"NONE", "NONE"}};
  for (const auto& [value, expected] : cases) {
    // Two leading digits and six fractional digits are allowed. Since rounding comes first,
    // 99.9999999 seconds turn into 100 and no longer fit.
    EXPECT_EQ(outcome_of(*value, [](auto in, auto out) { return LdiInterCopy(in, out, 2, 6); }),
              expected);
  }
}

TEST(IntervalTest, SumsAreNormalAndDifferencesAgreeWithTheOrder) {
  // Results have the widest type of their family, whatever the operands were. The sum and the
  // difference fail independently: 999999999 days plus one is out of range, minus one is not.
  const struct {
    Interval first;
    Interval second;
    const char* sum;
    const char* difference;
    sb4 order;
  } cases[] = {{"YEAR 1", "MONTH -3", "YEAR_TO_MONTH 0 9", "YEAR_TO_MONTH 1 3", 1},
               {"YEAR_TO_MONTH 1 2", "MONTH 14", "YEAR_TO_MONTH 2 4", "YEAR_TO_MONTH 0 0", 0},
               {"DAY 1", "HOUR 24", "DAY_TO_SECOND 2 0 0 0 0", "DAY_TO_SECOND 0 0 0 0 0", 0},
               {"DAY_TO_SECOND 10 23 59 59 999999999", "SECOND 0 1", "DAY_TO_SECOND 11 0 0 0 0",
                "DAY_TO_SECOND 10 23 59 59 999999998", 1},
               {"HOUR 1", "HOUR_TO_SECOND 1 0 0 5", "DAY_TO_SECOND 0 2 0 0 5",
                "DAY_TO_SECOND 0 0 0 0 -5", -1},
               {"DAY -1", "SECOND 0 1", "DAY_TO_SECOND 0 -23 -59 -59 -999999999",
                "DAY_TO_SECOND -1 0 0 0 -1", -1},
               {"DAY 999999999", "DAY 1", "error 1873", "DAY_TO_SECOND 999999998 0 0 0 0", 1},
               {"YEAR -999999999", "MONTH 12", "YEAR_TO_MONTH -999999998 0", "error 1873", -1},
               {"MINUTE 1", "YEAR 1", "error 1870", "error 1870", 0}};
  for (const auto& test : cases) {
    // The first operand runs through outcome_of for the sum and the second for the difference, so
    // both positions are exercised.
    const auto add = [&](auto in, auto out) { return LdiInterInterAdd(in, test.second, out); };
    const auto take = [&](auto in, auto out) { return LdiInterInterSubtract(test.first, in, out); };
    EXPECT_EQ(outcome_of(*test.first, add), test.sum);
    EXPECT_EQ(outcome_of(*test.second, take), test.difference);
    sb4 order;
    LdiInterCompare(test.first, test.second, &order);
    EXPECT_EQ(order, test.order) << test.first << test.second;
  }
}

TEST(IntervalNumberTest, AnIntervalIsACountOfAnyUnitOfItsFamily) {
  // The count is the whole interval in that unit, the field just the part found there: 1 day
  // 02:03:36 counts 26.06 hours, but its hour field is 2. Seconds include the fraction in both.
  // Error 1878 answers a unit of the other family or a code that is no unit.
  const struct {
    Interval value;
    ub4 unit;
    const char* count;
    const char* field;
  } cases[] = {
      {"YEAR_TO_MONTH 1 6", LDI_YEAR, "1.5", "1"},
      {"YEAR_TO_MONTH 1 6", LDI_MONTH, "18", "6"},
      {"HOUR_TO_MINUTE 1 30", LDI_DAY, "0.0625", "0"},
      {"DAY_TO_SECOND 1 2 3 36 0", LDI_HOUR, "26.06", "2"},
      {"DAY_TO_SECOND 1 2 3 36 0", LDI_MINUTE, "1563.6", "3"},
      {"DAY_TO_SECOND -999999999 0 0 -3 -500000000", LDI_SECOND, "-86399999913603.5", "-3.5"},
      {"DAY 1", LDI_YEAR, "1878", "1878"},
      {"DAY 1", 14, "1878", "1878"}};
  for (const auto& test : cases) {
    const ExactBuffer out(22);
    ub4 status = LdiInterToNumber(test.value, out.data(), nullptr, test.unit);
    // This call puts the length of the NUMBER in the first byte, so that byte is counted in and
    // then cut off; LdiInterExtract below returns the length separately.
    EXPECT_EQ(status ? std::to_string(status) : number_text(out.text(out.data()[0] + 1).substr(1)),
              test.count);
    ub4 length;
    status = LdiInterExtract(test.value, test.unit, out.data(), &length);
    EXPECT_EQ(status ? std::to_string(status) : number_text(out.text(length)), test.field);
  }
}

TEST(IntervalNumberTest, ACountIsRoundedHalfAwayFromZero) {
  // Rounding is to whole months or nanoseconds: 0.999 years are 11.988 months and become 12, a
  // full year. The count itself is limited too: 5000000000 seconds are refused although they make
  // fewer than 58000 days.
  const struct {
    const char* count;
    ub4 unit;
    const char* expected;
  } cases[] = {{"1.5", LDI_YEAR, "YEAR_TO_MONTH 1 6"},
               {"0.999", LDI_YEAR, "YEAR_TO_MONTH 1 0"},
               {"-2.5", LDI_MONTH, "YEAR_TO_MONTH 0 -3"},
               {"30.2", LDI_MONTH, "YEAR_TO_MONTH 2 6"},
               {"0.3333333333333333333333333333333333333333", LDI_DAY, "DAY_TO_SECOND 0 8 0 0 0"},
               {"30.5", LDI_HOUR, "DAY_TO_SECOND 1 6 30 0 0"},
               {"-61.0000000005", LDI_SECOND, "DAY_TO_SECOND 0 0 -1 -1 -1"},
               {"5000000000", LDI_SECOND, "error 1873"},
               {"2147483647.9999999999999999", LDI_DAY, "error 1873"},
               {"-inf", LDI_MINUTE, "error 1873"},
               {"1", LDI_DAY_TO_HOUR, "error 1878"}};
  for (const auto& test : cases) {
    const std::string bytes = number(test.count);
    LdiInter out{};
    EXPECT_EQ(outcome(LdiInterFromNumber(bytes_of(bytes), bytes.size(), &out, test.unit), out),
              test.expected);
  }
}

// Multiplication and division take the same arguments, so one helper serves both; the factor is
// passed as a NUMBER with its size beside it.
template <typename Operation>
std::string scaled(Operation operation, const LdiInter& value, const std::string& factor) {
  const std::string bytes = number(factor);
  return outcome_of(
      value, [&](auto in, auto out) { return operation(in, bytes_of(bytes), bytes.size(), out); });
}

TEST(IntervalScalingTest, TheResultKeepsTheType) {
  // MONTH rounds, 6.5 to 7, while YEAR TO MONTH, YEAR and DAY cut: 13 months halved give 6, and 3
  // years by -2 give -1. The last row divides 432000 seconds by 2E8, which is 2160000 nanoseconds.
  const struct {
    Interval value;
    const char* factor;
    const char* product;
    const char* quotient;
  } cases[] = {{"YEAR_TO_MONTH 1 1", "0.5", "YEAR_TO_MONTH 0 6", "YEAR_TO_MONTH 2 2"},
               {"MONTH 13", "0.5", "MONTH 7", "MONTH 26"},
               {"YEAR 3", "-2", "YEAR -6", "YEAR -1"},
               {"HOUR_TO_MINUTE 25 1", "3", "HOUR_TO_MINUTE 75 3", "HOUR_TO_MINUTE 8 20"},
               {"DAY 999999999", "2", "error 1873", "DAY 499999999"},
               {"MONTH -999999999", "0.5", "MONTH -500000000", "error 1873"},
               {"DAY 5", "0", "DAY 0", "error 1884"},
               {"YEAR_TO_MONTH 5 0", "2E8", "error 1873", "YEAR_TO_MONTH 0 0"},
               {"YEAR_TO_MONTH 5 0", "1E-30", "YEAR_TO_MONTH 0 0", "error 1873"},
               {"DAY_TO_SECOND 5 0 0 0 0", "2E8", "error 1873", "DAY_TO_SECOND 0 0 0 0 2160000"}};
  for (const auto& test : cases) {
    EXPECT_EQ(scaled(LdiInterMultiply, *test.value, test.factor), test.product) << test.value;
    EXPECT_EQ(scaled(LdiInterDivide, *test.value, test.factor), test.quotient) << test.value;
  }
}

// The days and the rest of a DAY TO SECOND are each rounded to the nanosecond.
std::string exact_product(const LdiInter& value, const mpq_class& factor) {
  // Adding half with the sign of the value before the conversion cuts toward zero gives rounding
  // half away from zero: -2.5 becomes -3.
  const auto nearest = [&](const mpz_class& nanoseconds) {
    const mpq_class exact = nanoseconds * factor;
    return mpz_class(exact + mpq_class(sgn(exact)) / 2);
  };
  const mpz_class second = 1'000'000'000;
  mpz_class rest = nearest(second * 86400 * value.days) +
                   nearest(second * ((value.hours * 60 + value.minutes) * 60 + value.seconds) +
                           value.nanoseconds);
  std::string text;
  // Peels off nanoseconds, seconds, minutes and hours from the right, leaving the days in rest.
  // The remainder takes the sign of the dividend, so a negative product has its sign in each
  // nonzero field.
  for (const int base : {1'000'000'000, 60, 60, 24}) {
    text = " " + mpz_class(rest % base).get_str() + text;
    rest /= base;
  }
  return "DAY_TO_SECOND " + rest.get_str() + text;
}

TEST(IntervalScalingTest, AgreesWithExactRationals) {
  // The fixed seed repeats the same sequence, so a failing round can be reproduced.
  std::mt19937 random(12);
  for (int round = 0; round < 3000; ++round) {
    const int sign = round % 2 == 0 ? 1 : -1;
    const auto below = [&](int limit) { return sign * static_cast<int>(random() % limit); };
    // The factor lies between 0.001 and about 100 in size, so even a quotient of 99999 days stays
    // within nine digits. Its sign follows a period of three and that of the fields a period of
    // two, which covers the four combinations.
    const int numerator =
        (round % 3 == 0 ? -1 : 1) * static_cast<int>(1000 + random() % 99'999'999);
    const std::string text = std::to_string(numerator) + "E-6";
    const mpq_class factor = mpq_class(numerator) / 1'000'000;

    // The first two slots are days and hours here, years and months in the span below. A braced
    // list is evaluated from left to right, which keeps the random draws in order.
    const LdiInter time{{below(100'000)}, {below(24)},          below(60),
                        below(60),        below(1'000'000'000), LDI_DAY_TO_SECOND};
    ASSERT_EQ(scaled(LdiInterMultiply, time, text), exact_product(time, factor)) << text;
    ASSERT_EQ(scaled(LdiInterDivide, time, text), exact_product(time, 1 / factor)) << text;

    const LdiInter span{{below(100'000)}, {below(12)}, 0, 0, 0, LDI_YEAR_TO_MONTH};
    // The conversion to mpz_class cuts toward zero, as YEAR TO MONTH does, so no half is added.
    const auto cut = [&](const mpq_class& by) {
      const long months = mpz_class(by * (span.years * 12 + span.months)).get_si();
      return "YEAR_TO_MONTH " + std::to_string(months / 12) + " " + std::to_string(months % 12);
    };
    ASSERT_EQ(scaled(LdiInterMultiply, span, text), cut(factor)) << text;
    ASSERT_EQ(scaled(LdiInterDivide, span, text), cut(1 / factor)) << text;
  }
}

}  // namespace
}  // namespace tessel::test
