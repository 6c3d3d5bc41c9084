// Integer texts and the maths wrappers.
#include <gmock/gmock.h>
#include <tesselcore/integer_text.h>
#include <tesselcore/maths.h>
#include <tesselcore/processor.h>
#include <tesselcore/threads.h>

#include <cmath>

#include "support/exact_buffer.h"
#include "support/fresh_process.h"

namespace tessel::test {
namespace {

TEST(IntegerText, TheRadixDecidesTheSign) {
  const struct {
    sb4 value, radix;
    std::string text;
  } cases[] = {{-1, 0, "-1"},
               {-1, 10, "4294967295"},
               {-1, 16, "ffffffff"},
               {-255, -16, "-ff"},
               {0, 2, "0"},
               {35, 36, "z"},
               {5, 1, ""},
               {5, INT32_MIN, ""},
               {INT32_MIN, -2, "-1" + std::string(31, '0')}};
  for (const auto& c : cases) {
    for (const auto write : {lcv42b, lcvw2b}) {
      const ExactBuffer buffer(c.text.size());
      ASSERT_EQ(write(buffer.data(), c.value, c.radix), c.text.size());
      EXPECT_EQ(buffer.text(), c.text);
    }
  }
  const ExactBuffer buffer(LCV_LONGEST_64);
  EXPECT_EQ(buffer.text(lcvbg2b(buffer.data(), INT64_MIN, -2)), "-1" + std::string(63, '0'));
  EXPECT_EQ(buffer.text(lcvbg2b(buffer.data(), -1, 10)), "18446744073709551615");
  EXPECT_EQ(buffer.text(lcv42h(buffer.data(), 0x123, 2)), "23");
  EXPECT_EQ(buffer.text(lcv42h(buffer.data(), 0xFEDCBA98, 10)), "00FEDCBA98");
}

TEST(IntegerText, ReadsLenientlyAndStrictly) {
  constexpr sb4 kLeft = 77;
  const struct {
    std::string_view text;
    sb4 radix;
    size_t read;
    sb4 value;
    sb8 strict;
  } cases[] = {{" \t-42xyz", 10, 5, -42, LCV_NOT_A_DIGIT},
               {"+0X1f", 16, 5, 31, 5},
               {"0x1f", 0, 1, 0, LCV_NOT_A_DIGIT},
               {"0", 16, 1, 0, 1},
               {"0x", 16, 0, 0, 2},
               {"1012", 2, 3, 5, LCV_NOT_A_DIGIT},
               {"2147483647", 10, 10, INT32_MAX, 10},
               {"2147483648", 10, 0, kLeft, LCV_OVERFLOW},
               {"-2147483648", 10, 0, kLeft, LCV_OVERFLOW},
               {"   ", 10, 0, 0, 3},
               {"-", 10, 0, 0, 1},
               {"1", 17, 0, kLeft, LCV_BAD_RADIX},
               {"1", -1, 0, kLeft, LCV_BAD_RADIX}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const ExactBuffer text(c.text);
    for (const auto read : {lcvb24, lcvb2w}) {
      sb4 value = kLeft;
      EXPECT_EQ(read(text.data(), text.size(), &value, c.radix), c.read);
      EXPECT_EQ(value, c.value);
    }
    sb4 value = kLeft;
    EXPECT_EQ(lcvb2werr(text.data(), text.size(), &value, c.radix), c.strict);
    EXPECT_EQ(value, c.strict < 0 ? kLeft : c.value);
  }
  sb8 big;
  EXPECT_EQ(lcvb2bg("-9223372036854775807", 20, &big, 10), 20u);
  EXPECT_EQ(lcvb2bg("-9223372036854775808", 20, &big, 10), 0u);
  EXPECT_EQ(lcvb2bg("10000000000000000", 17, &big, 16), 0u);
  EXPECT_EQ(big, -INT64_MAX);
}

TEST(IntegerText, WritesExponentsOfTwoDigits) {
  const struct {
    size_t digits, more;
    double value;
    std::string_view text;
  } cases[] = {{2, 1, 1234.5, "1.23e+03"},
               {1, 0, -0.096, "-1.e-01"},
               {1, 1, -0.0, "0.0e+00"},
               {SIZE_MAX, 2, 1.0 / 3, "3.33333333333333e-01"},
               {1, 1, 9.99e99, ""},
               {1, 1, 1e-100, ""},
               {1, 1, NAN, ""},
               {0, 0, 1, ""}};
  for (const auto& c : cases) {
    const ExactBuffer buffer(c.text.size());
    EXPECT_EQ(slcvd2e(buffer.data(), c.digits, c.more, c.value),
              c.text.empty() ? LCV_EXPONENT_FAILED : c.text.size());
    EXPECT_EQ(buffer.text(), c.text);
  }
}

TEST(IntegerText, AnAddressMustBeTheWholeText) {
  ub8 value;
  EXPECT_TRUE(slcvs2ptr("0x10", &value));
  for (const char* text : {"12 ", "", "99999999999999999999"})
    EXPECT_FALSE(slcvs2ptr(text, &value));
  EXPECT_EQ(value, 16u);
}

TEST(Maths, WrappersReportOnlyTheirOwnErrors) {
  using Wrapper = double (*)(ub4*, double);
  const struct {
    Wrapper wrapper;
    double good, expected, bad;
    int status;
  } cases[] = {{slmttacos, -1, M_PI, 2, EDOM},        {slmttasin, 1, M_PI_2, 2, EDOM},
               {slmttcosh, M_LN2, 1.25, 1e9, ERANGE}, {slmttsinh, M_LN2, 0.75, 1e9, ERANGE},
               {slmttexp, 1, M_E, 1e9, ERANGE},       {slmttlog, 2, M_LN2, -1, EDOM},
               {slmttl10, 1000, 3, 0, ERANGE},        {slmttsqrt, 9, 3, -1, EDOM}};
  ub4 status;
  for (const auto& c : cases) {
    c.wrapper(&status, c.bad);
    EXPECT_EQ(status, c.status);
    EXPECT_DOUBLE_EQ(c.wrapper(&status, c.good), c.expected);
    EXPECT_EQ(status, 0u);
  }
  const auto with_status = [&](double value) { return std::pair<double, int>(value, status); };
  using testing::Pair;
  EXPECT_THAT(with_status(slmttpow(&status, 2, 10)), Pair(1024, 0));
  EXPECT_THAT(with_status(slmttatan2(&status, 1, 0)), Pair(M_PI_2, 0));
  EXPECT_THAT(with_status(slmttldexp(9999, &status, 1)), Pair(INFINITY, ERANGE));
  EXPECT_THAT(with_status(slmttfmod(&status, 5.5, 2)), Pair(1.5, 0));
  EXPECT_THAT(with_status(slmttfmod(&status, 5, -0.0)), Pair(0, EDOM));
  EXPECT_THAT(with_status(slmttatof("1.5", &status)), Pair(1.5, 0));
  EXPECT_THAT(with_status(slmttatof("abc", &status)), Pair(0, EINVAL));
  EXPECT_THAT(with_status(slmttatol("4294967297", &status)), Pair(1, 0));
  EXPECT_THAT(with_status(slmttatol("12x", &status)), Pair(0, 0));
}

TEST_IN_FRESH_PROCESS(Maths, WorksWithoutAThreadContext) {
  slts_runmode = SLTS_RUN_PER_THREAD;
  slts_set_running_status(SLTS_STATUS_ENDING);
  ub4 status;
  EXPECT_EQ(slmttfmod(&status, 5.5, 2), 1.5);
  EXPECT_EQ(status, SLMT_NO_THREAD_CONTEXT);
}

TEST_IN_FRESH_PROCESS(Maths, AsksForRdrandOnceAWidth) {
  ub4 narrow = 7;
  ub8 wide = 7;
  LarchAnswer answer;
  larch_query(LARCH_RDRAND, &answer);
  const ub4 at_first = answer.value ? SLMT_RDRAND_PRESENT : SLMT_RDRAND_ABSENT;
  EXPECT_EQ(slmtrdrand32(&narrow), at_first);
  setenv("DISABLE_LARCH_FEATURES", "rdrand", 1);
  slarch_osd_init();
  EXPECT_EQ(slmtrdrand32(&narrow), at_first);
  EXPECT_EQ(slmtrdrand64(&wide), SLMT_RDRAND_ABSENT);
  EXPECT_EQ(narrow + wide, 14u);
}

TEST(Maths, FindsPrimesUpToTheLastOf32Bits) {
  const std::pair<ub4, ub4> cases[] = {
      {0, 3},         {2, 3}, {4, 5}, {8, 11}, {24, 29}, {97, 97}, {4294967280, 4294967291},
      {4294967292, 0}};
  for (const auto& [least, prime] : cases) EXPECT_EQ(lmtprime(least), prime);
}

TEST(Maths, ComparesWithinATolerance) {
  const struct {
    double a, b, tolerance;
    int absolute, relative;
  } cases[] = {{1, 1.05, 0.1, 0, 0},   {1, 1.2, 0.1, -1, -1},   {1.2, 1, 0.1, 1, 1},
               {2, 2, 0, 1, 0},        {100, 101, 0.02, -1, 0}, {0, 1e-300, 2, 0, -1},
               {-1e-300, 0, 2, 0, -1}, {NAN, 1, 2, 1, 1},       {0, NAN, 2, 1, -1}};
  for (const auto& c : cases) {
    EXPECT_EQ(lmtdcabs(c.a, c.b, c.tolerance), c.absolute) << c.a << " " << c.b;
    EXPECT_EQ(lmtdcrel(c.a, c.b, c.tolerance), c.relative) << c.a << " " << c.b;
  }
}

}  // namespace
}  // namespace tessel::test
