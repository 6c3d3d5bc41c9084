/*
 * Checks the elementary functions on decimal numbers, and the conversions to and from native
 * reals, against values computed with MPFR. Arguments travel as decimal text; the result comes
 * back as text, is turned into an exact rational, and agrees() compares it with the rational from
 * true_value() to a given count of digits. Further tests pin exact texts, the ends of the range,
 * arguments outside the domains and bytes that encode no number.
 */
#include <gtest/gtest.h>
#include <mpfr.h>
#include <tesselcore/binary_float.h>

#include <cfloat>
#include <cmath>

#include "reference.h"

namespace tessel::test {
namespace {

using Reference = int (*)(mpfr_ptr, mpfr_srcptr, mpfr_rnd_t);

// Works in place at 400 bits, about 120 decimal digits, so its roundings vanish beside the 38
// digits or fewer that the tests ask for. The function must be finite at x, as a rational has no
// infinity or NaN.
mpq_class true_value(Reference function, const mpq_class& x) {
  MPFR_DECL_INIT(value, 400);
  mpfr_set_q(value, x.get_mpq_t(), MPFR_RNDN);
  function(value, value, MPFR_RNDN);
  mpq_class result;
  mpfr_get_q(result.get_mpq_t(), value);
  return result;
}

// Within `digits` digits of the true value, or of `floor` where the true value is smaller.
testing::AssertionResult agrees(const std::string& text, const mpq_class& expected, int digits,
                                const mpq_class& floor = 0) {
  // For an expected 1E-20 and 36 digits, a floor of 0 allows an error of 1E-56 and a floor of 1
  // allows 1E-36. The explicit mpq_class is needed because abs() yields a GMP expression, which
  // std::max cannot compare with a plain mpq_class.
  const mpq_class scale = std::max(mpq_class(abs(expected)), floor);
  if (abs(exact(number(text)) - expected) <= scale * power_of_ten(-digits)) {
    return testing::AssertionSuccess();
  }
  return testing::AssertionFailure() << text << " should be " << number_text(nearest(expected));
}

TEST(Functions, AgreeWithMultiplePrecision) {
  const auto direct = [](uint32_t function) {
    return [=](const std::string& x) { return unary(lnxqtra, x, function); };
  };
  const auto inverse = [](uint32_t function) {
    return [=](const std::string& x) { return unary(lnxqtri, x, function); };
  };
  // Near their zeros the circular functions and the logarithm keep an absolute error only.
  const struct {
    const char* name;
    std::function<std::string(const std::string&)> ours;
    Reference reference;
    int lowest_exponent, highest_exponent;
    bool positive;
    int digits, floor;
  } cases[] = {
      {"sin", direct(LNX_SIN), mpfr_sin, -30, 0, false, 36, 1},
      {"cos", direct(LNX_COS), mpfr_cos, -30, 0, false, 36, 1},
      {"tan", direct(LNX_TAN), mpfr_tan, -30, -1, false, 36, 0},
      {"sinh", direct(LNX_SINH), mpfr_sinh, -30, 0, false, 36, 0},
      {"cosh", direct(LNX_COSH), mpfr_cosh, -30, 0, false, 36, 0},
      {"tanh", direct(LNX_TANH), mpfr_tanh, -30, 2, false, 36, 0},
      {"exp", direct(LNX_EXP), mpfr_exp, -30, 0, false, 35, 0},
      {"asin", inverse(LNX_ASIN), mpfr_asin, -12, -1, false, 29, 1},
      {"acos", inverse(LNX_ACOS), mpfr_acos, -12, -1, false, 29, 1},
      {"atan", inverse(LNX_ATAN), mpfr_atan, -30, 30, false, 29, 0},
      {"ln", [](const auto& x) { return unary(lnxln, x); }, mpfr_log, -65, 62, true, 37, 1},
      {"sqrt", [](const auto& x) { return unary(lnxsqr, x); }, mpfr_sqrt, -65, 62, true, 38, 0},
  };
  RandomNumbers random;
  for (const auto& test : cases) {
    for (int i = 0; i < 600; ++i) {
      // Odd rounds start at -1 so that larger arguments are not rare. For ln, two rounds of four
      // draw from -65 to 62, one from -1 to 0 and one from -1 to 62.
      const int lowest = i % 2 == 0 ? test.lowest_exponent : -1;
      mpq_class x = exact(random.next(
          lowest, i % 4 == 1 ? std::min(test.highest_exponent, 0) : test.highest_exponent));
      if (test.positive) x = abs(x);
      const std::string text = number_text(nearest(x));
      ASSERT_TRUE(agrees(test.ours(text), true_value(test.reference, x), test.digits, test.floor))
          << test.name << " of " << text;
    }
  }
}

TEST(Functions, HyperbolicOnesReachTheEndOfTheRange) {
  // Numbers end below 1E126. At 290.8 both functions reach about 9.8E125 in magnitude and still
  // fit, although the exponential inside them, about 1.96E126, does not. At 291 they would be
  // about 1.2E126.
  for (const char* x : {"280", "283", "-290.8"}) {
    EXPECT_TRUE(agrees(unary(lnxqtra, x, LNX_SINH), true_value(mpfr_sinh, exact(number(x))), 35));
    EXPECT_TRUE(agrees(unary(lnxqtra, x, LNX_COSH), true_value(mpfr_cosh, exact(number(x))), 35));
  }
  EXPECT_EQ(unary(lnxqtra, "-291", LNX_SINH), "-inf");
  EXPECT_EQ(unary(lnxqtra, "-inf", LNX_COSH), "inf");
  EXPECT_EQ(unary(lnxqtra, "-inf", LNX_TANH), "-1");
}

TEST(Functions, StayWithinTheirRangesForAnyArgument) {
  RandomNumbers random;
  for (int i = 0; i < 300; ++i) {
    const std::string x = i == 0 ? kLargest : number_text(random.next(15, 62));
    const mpq_class sine = exact(number(unary(lnxqtra, x, LNX_SIN)));
    const mpq_class cosine = exact(number(unary(lnxqtra, x, LNX_COS)));
    // The rational sum adds no error of its own, so this measures the errors of the sine and the
    // cosine together.
    ASSERT_TRUE(agrees("1", sine * sine + cosine * cosine, 35)) << x;
  }
  for (int x = -99; x < 100; ++x) {
    EXPECT_LE(abs(exact(number(unary(lnxqtra, std::to_string(x), LNX_TANH)))), 1) << x;
  }
}

TEST(Functions, ExactResultsAndConstants) {
  const auto constant = [](const lnxnum* const* cell) {
    // A constant is stored with its byte count in front: the first byte is the length, the number
    // starts behind it.
    return number_text({reinterpret_cast<const char*>(*cell + 1), **cell});
  };
  EXPECT_EQ(constant(lnxqgtpi()), number_text(nearest(true_value(mpfr_acos, -1))));
  EXPECT_EQ(constant(lnxqgte()), number_text(nearest(true_value(mpfr_exp, 1))));
  EXPECT_EQ(constant(lnxqgtln10()), number_text(nearest(true_value(mpfr_log, 10))));
  EXPECT_EQ(unary(lnxqtra, "1", LNX_EXP), constant(lnxqgte()));
  // The constant is off from pi by less than 1E-37, and the cosine there changes by half the
  // square of that, far below its last digit.
  EXPECT_EQ(unary(lnxqtra, constant(lnxqgtpi()), LNX_COS), "-1");
  EXPECT_EQ(unary(lnxqtri, "-1", LNX_ACOS), constant(lnxqgtpi()));
  EXPECT_EQ(binary(lnxatn2, "0", "-1"), constant(lnxqgtpi()));
  EXPECT_EQ(unary(lnxln, "1"), "0");
  EXPECT_EQ(unary(lnxsqr, "2"), "1.41421356237309504880168872420969807857");
  EXPECT_EQ(unary(lnxsqr, "1E-130"), "1E-65");
  EXPECT_EQ(unary(lnxsqr, "15241578750190521"), "123456789");
  EXPECT_EQ(unary(lnxpow, "-2", 11), "-2048");
  EXPECT_EQ(unary(lnxpow, "2", -2), "0.25");
  EXPECT_EQ(unary(lnxpow, "-1", INT32_MIN), "1");
  EXPECT_TRUE(agrees(binary(lnxbex, "-2", "3"), -8, 37));
  EXPECT_TRUE(agrees(binary(lnxbex, "6.25", "-0.5"), mpq_class(2, 5), 37));
  EXPECT_TRUE(agrees(binary(lnxlog, "10", "1000"), 3, 37));
  EXPECT_TRUE(agrees(binary(lnxlog, "0.5", "8"), -3, 37));
  EXPECT_TRUE(agrees(binary(lnxatn2, "-1", "-1"), true_value(mpfr_atan, 1) * -3, 29));
  EXPECT_TRUE(agrees(binary(lnxatn2, "-1", "0"), true_value(mpfr_asin, -1), 37));
}

TEST(Functions, OutsideTheirDomains) {
  // An undefined result has no mark of its own: it comes out as minus infinity, which is also the
  // limit of ln at 0.
  for (const std::string& undefined :
       {unary(lnxsqr, "-4"), unary(lnxln, "0"), unary(lnxln, "-1"), binary(lnxbex, "-8", "0.5"),
        binary(lnxlog, "0", "8"), binary(lnxlog, "2", "-8"), binary(lnxlog, "0.5", "-8")}) {
    EXPECT_EQ(undefined, "-inf");
  }
  for (const std::string& infinite :
       {unary(lnxsqr, "inf"), unary(lnxln, "inf"), unary(lnxqtra, "1E6", LNX_EXP),
        unary(lnxqtra, "291", LNX_EXP), unary(lnxpow, "10", 200), binary(lnxbex, "0", "-1")}) {
    EXPECT_EQ(infinite, "inf");
  }
  EXPECT_EQ(unary(lnxqtra, "-999999", LNX_EXP), "0");
  EXPECT_EQ(binary(lnxbex, "0", "0"), "1");
  EXPECT_EQ(lnxqtri(*lnxqgtten(), 0, nullptr, nullptr, LNX_ASIN), LNX_FAILED);
  EXPECT_EQ(lnxatn2(*lnxqgtzero(), 0, *lnxqgtzero(), 0, nullptr, nullptr), LNX_FAILED);
}

TEST(Functions, ReturnForBytesThatAreNoNumber) {
  // Nothing is asserted about the results; the test passes if the calls return. Which functions
  // the inner loop reaches depends on the numeric order of the codes.
  for (const char* hex : {"C1 01", "BF 01 01", "2F D6 29 46 F5 0F FB 71", "FF FF FF"}) {
    const std::string bytes = from_hex(hex);
    NumberResult result;
    lnxln(bytes_of(bytes), bytes.size(), result.data(), &result.length);
    lnxbex(bytes_of(bytes), bytes.size(), *lnxqgtten(), 0, result.data(), &result.length);
    for (uint32_t function = LNX_COS; function <= LNX_EXP; ++function) {
      lnxqtra(bytes_of(bytes), bytes.size(), result.data(), &result.length, function);
    }
  }
}

template <typename Real>
std::string from_real(Real value) {
  // The type is passed by its size alone. A two-byte short matches no real type and gives 0 in the
  // test below.
  NumberResult result;
  lnxren(&value, sizeof value, result.data(), &result.length);
  return result.text();
}

template <typename Real>
Real to_real(std::string_view text) {
  const std::string bytes = number(text);
  Real value = 0;
  lnxnur(bytes_of(bytes), bytes.size(), &value, sizeof value);
  return value;
}

TEST(QuickReals, KeepTheDigitsThatTheTypeCarries) {
  EXPECT_EQ(from_real(0.1), "0.1");
  EXPECT_EQ(from_real(-1.0 / 3), "-0.333333333333333");
  // A double counts for 15 digits and a float for 6, so the rest is rounded off: 16777216 becomes
  // 16777200.
  EXPECT_EQ(from_real(123456789012345678.0), "123456789012346000");
  EXPECT_EQ(from_real(16777216.0F), "16777200");
  EXPECT_EQ(from_real(9.9999999999999999e125), "inf");
  EXPECT_EQ(from_real(-HUGE_VAL), "-inf");
  EXPECT_EQ(from_real(1e-131), "0");
  EXPECT_EQ(from_real(short{1}), "0");
  EXPECT_EQ(to_real<double>("0.1"), 0.1);
  EXPECT_EQ(to_real<double>("inf"), 1e126);
  EXPECT_EQ(to_real<float>("-1E100"), -FLT_MAX);
  EXPECT_EQ(to_real<float>("1E-50"), 0);
  // Thirteen digits are within the 15 that a double keeps, so the way back has to give the same
  // bytes.
  for (int exponent = -129; exponent < 125; ++exponent) {
    const std::string text = "-1.234567890123E" + std::to_string(exponent);
    ASSERT_DOUBLE_EQ(to_real<double>(text), std::stod(text));
    ASSERT_EQ(number(from_real(std::stod(text))), number(text));
  }
}

TEST(QuickReals, LongDoubleKeepsItsPrecisionUnderAFloatContext) {
  lfpctx context;
  lfpinit(&context);
  EXPECT_EQ(from_real(1.23456789012345678L), "1.23456789012345678");
  EXPECT_EQ(to_real<long double>("123456789012345679"), 123456789012345679.0L);
  // volatile keeps the compiler from folding the sum. With a full 64-bit significand it would
  // differ from one; equality shows that the shorter rounding is in force again after the
  // conversions.
  const volatile long double one = 1;
  EXPECT_EQ(one + LDBL_EPSILON, one) << "the context's precision is back";
}

}  // namespace
}  // namespace tessel::test
