/*
 * Holds the rounding, truncating, shifting and scaling functions against exact rationals.
 * `rounded` is the reference: it scales the magnitude, cuts it to an integer, decides whether to
 * step up and restores the sign. Random values are compared with it first, then tables cover
 * extreme counts, infinities, floor and ceiling, and the overflow flag.
 */
#include <gtest/gtest.h>
#include <tesselcore/number.h>

#include "reference.h"

namespace tessel::test {
namespace {

enum class Mode { kAway, kEven, kTruncate };

std::string rounded(const mpq_class& value, long places, Mode mode) {
  const mpq_class scaled = abs(value) * power_of_ten(places);
  mpz_class whole(scaled);
  // `whole` was cut down from a non-negative value, so the difference is the fraction. A fraction
  // of exactly one half is a tie: 2.5 becomes 3 under kAway and 2 under kEven.
  const int against_half = cmp(scaled - whole, mpq_class(1, 2));
  const bool tie_goes_up = mode == Mode::kAway || whole % 2 != 0;
  if (mode != Mode::kTruncate && (against_half > 0 || (against_half == 0 && tie_goes_up))) ++whole;
  return number_text(nearest(sgn(value) * whole * power_of_ten(-places)));
}

TEST(Rounding, AgreesWithExactArithmeticAtEveryPlace) {
  RandomNumbers random;
  for (int i = 0; i < 10'000; ++i) {
    const int exponent = random.between(-65, 62);
    const std::string text = number_text(random.next(exponent, exponent));
    const mpq_class value = exact(number(text));
    const int digits = random.between(0, 42);
    // For exponent 0 the places run from -4, well above the first digit, to 38, the last place
    // that 20 base-100 digits reach.
    const int places = digits - 2 * exponent - 4;
    SCOPED_TRACE(text + " at " + std::to_string(places));
    ASSERT_EQ(unary(lnxrou, text, places), rounded(value, places, Mode::kAway));
    ASSERT_EQ(unary(lnxrou2e, text, places), rounded(value, places, Mode::kEven));
    ASSERT_EQ(unary(lnxtru, text, places), rounded(value, places, Mode::kTruncate));
    ASSERT_EQ(unary(lnxshift, text, places), number_text(nearest(value * power_of_ten(places))));
    // Digits before the decimal point, zero or negative for small fractions. 123 has exponent 1
    // and lies below 1000, giving 3, so keeping 2 significant digits means rounding at place -1.
    const int whole_digits = 2 * exponent + (abs(value) < power_of_ten(2 * exponent + 1) ? 1 : 2);
    ASSERT_EQ(unary(lnxfpr, text, digits), rounded(value, digits - whole_digits, Mode::kAway));
  }
}

TEST(Rounding, ExtremeCountsAndSpecialValues) {
  for (auto function : {lnxrou, lnxrou2e, lnxtru, lnxfpr}) {
    EXPECT_EQ(unary(function, "-1.5", INT32_MAX), "-1.5");
    EXPECT_EQ(unary(function, "-1.5", INT32_MIN), "0");
    for (const char* special : {"0", "inf", "-inf"})
      EXPECT_EQ(unary(function, special, -1), special);
  }
  // Rounding the largest magnitude at this place takes it to 10^126, which is out of range.
  EXPECT_EQ(unary(lnxrou, "-" + kLargest, -126), "-inf");
  EXPECT_EQ(unary(lnxshift, "-15", INT32_MAX), "-inf");
  EXPECT_EQ(unary(lnxshift, "-15", INT32_MIN), "0");
}

TEST(Rounding, FloorAndCeiling) {
  const struct {
    const char *value, *floor, *ceiling;
  } cases[] = {{"-0.5", "-1", "0"}, {"99.01", "99", "100"}, {"1E-130", "0", "1"},
               {"2", "2", "2"},     {"0", "0", "0"},        {"-inf", "-inf", "-inf"}};
  for (const auto& [value, floor, ceiling] : cases) {
    EXPECT_EQ(unary(lnxflo, value, 0), floor);
    EXPECT_EQ(unary(lnxflo, value, 7), ceiling);
  }
}

TEST(Rounding, ScaleChecksTheIntegerDigitsAfterRounding) {
  const struct {
    const char* value;
    int integer_digits;
    const char* result;
    int overflow;
  } cases[] = {{"123.456", 3, "123.46", 0}, {"123.456", 2, "123.46", 1}, {"999.996", 3, "1000", 1},
               {"0.004", 0, "0", 0},        {"0.5", 0, "0.5", 0},        {"inf", 125, "inf", 1},
               {"-inf", 125, "-inf", 1}};
  for (const auto& [value, integer_digits, result, overflow] : cases) {
    // Neither outcome is -1, so a flag left unset shows.
    int32_t flag = -1;
    EXPECT_EQ(unary(lnxsca, value, integer_digits, 2, &flag), result);
    EXPECT_EQ(flag, overflow) << value;
  }
}

}  // namespace
}  // namespace tessel::test
