#include <gmock/gmock.h>
#include <tesselcore/binary_float.h>

#include <bit>
#include <cfloat>
#include <cmath>
#include <random>

#include "support/numbers.h"

namespace tessel::test {
namespace {

constexpr double kInf = HUGE_VAL;
const double kNan = std::bit_cast<double>(0x7FF8000000000000);

// Tells the zeros apart, and one NaN from another.
MATCHER_P(HasBitsOf, expected, "") {
  return std::bit_cast<uint64_t>(arg) == std::bit_cast<uint64_t>(static_cast<double>(expected));
}

TEST(Canonical, FloatsAreCoercedClassifiedAndWidened) {
  const struct {
    const char *given, *coerced;
    int normal, subnormal;
    uint32_t exponent, fraction;
    const char* wide;
  } cases[] = {
      {"BF 80 00 00", "BF 80 00 00", 1, 0, 127, 0, "BF F0 00 00 00 00 00 00"},
      {"40 3F FF FF", "40 3F FF FF", 1, 0, 127, 0x400000, "40 07 FF FF FF FF FF FF"},
      {"7F FF FF FF", "80 00 00 00", 1, 0, 0, 0, "80 00 00 00 00 00 00 00"},
      {"7F FF FF FE", "7F FF FF FE", 0, 1, 0, 1, "49 5F FF FF FF FF FF FF"},
      {"00 7F FF FF", "00 7F FF FF", 0, 0, 255, 0, "00 0F FF FF FF FF FF FF"},
      {"00 7F FF FE", "FF C0 00 00", 0, 0, 255, 1, "FF F8 00 00 00 00 00 00"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.given);
    const ExactBuffer value(from_hex(test.given));
    EXPECT_EQ(lfpcfisnorm(nullptr, value.data()), test.normal);
    EXPECT_EQ(lfpcfissubn(nullptr, value.data()), test.subnormal);
    EXPECT_EQ(lfpcfbexp(nullptr, value.data()), test.exponent);
    EXPECT_EQ(lfpcfmant(nullptr, value.data()), test.fraction);
    const ExactBuffer wide(LFP_DOUBLE_SIZE);
    lfpcf2cd(nullptr, wide.data(), value.data());
    EXPECT_EQ(to_hex(wide.text()), test.wide);
    lfpcfcoerce(nullptr, value.data());
    EXPECT_EQ(to_hex(value.text()), test.coerced);
    lfpcd2cf(nullptr, value.data(), wide.data());
    EXPECT_EQ(to_hex(value.text()), test.coerced);
  }
}

TEST(Canonical, DoublesGiveUpTheirFields) {
  const ExactBuffer value(from_hex("7F FE DC BA 98 76 54 32"));
  uint32_t high = 0;
  uint32_t low = 0;
  lfpcdmant(nullptr, value.data(), &high, &low);
  EXPECT_EQ(std::pair(high, low), std::pair(0x12345U, 0x6789ABCDU));
  EXPECT_EQ(lfpcdbexp(nullptr, value.data()), 0U);
  EXPECT_EQ(lfpcdissubn(nullptr, value.data()), 1);
  lfpcd2cf(nullptr, value.data(), value.data());
  EXPECT_EQ(to_hex(value.text(4)), "80 00 00 00");
}

TEST(Native, RoundingIsExactWithTiesToEven) {
  const std::pair<double, double> cases[] = {
      {2.5, 2}, {-3.5, -4}, {0.5000000000000001, 1}, {0x1p52 + 1, 0x1p52 + 1}, {-kInf, -kInf}};
  for (const auto& [x, nearest] : cases) EXPECT_EQ(slfpdround(nullptr, x), nearest);
  EXPECT_EQ(slfpd2sb(nullptr, 2147483646.5), 2147483646);
  EXPECT_EQ(slfpf2sb(nullptr, 3e9F), INT32_MAX);
  EXPECT_EQ(slfpd2sb(nullptr, kNan), 0);
  EXPECT_EQ(slfpd2sb8(nullptr, 0x1p63), INT64_MAX);
  EXPECT_EQ(slfpd2sb8(nullptr, -1e19), INT64_MIN);
  EXPECT_THAT(slfpdceil(nullptr, -0.5), HasBitsOf(-0.0));
  EXPECT_THAT(slfpdtrunc(nullptr, -0.5), HasBitsOf(0.0));
  EXPECT_EQ(slfpftrunc(nullptr, -2.7F), -2);
}

TEST(Native, SpecialArgumentsAreDecidedHere) {
  const struct {
    double (*function)(lfpctx*, double, double);
    double x, y, result;
  } cases[] = {
      {slfppow, kNan, 0, 1},        {slfppow, 1, kNan, kNan},   {slfppow, -1, -kInf, kNan},
      {slfppow, 0, -1, kInf},       {slfppow, -0.0, -3, -kInf}, {slfppow, -0.0, 3, 0},
      {slfppow, -0.0, -kInf, kInf}, {slfppow, -kInf, 3, -kInf}, {slfppow, -kInf, -3, 0},
      {slfppow, 0.5, kInf, 0},      {slfppow, -8, 0.5, kNan},   {slfppow, -2, 3, -8},
      {slfpmod, 5, 0, 5},           {slfpmod, 5, kInf, 5},      {slfpmod, kInf, 2, kNan},
      {slfpmod, -7, 3, -1},         {slfprem, 7, 2, -1},        {slfplog, 2, 8, 3},
      {slfplog, 0, 8, -0.0},        {slfplog, -2, 8, kNan},
  };
  for (const auto& [function, x, y, result] : cases) {
    EXPECT_THAT(function(nullptr, x, y), HasBitsOf(result)) << x << ", " << y;
  }
  EXPECT_EQ(slfpln(nullptr, -0.0), -kInf);
  EXPECT_THAT(slfpln(nullptr, -1), HasBitsOf(kNan));
  EXPECT_THAT(slfpacos(nullptr, 1.0000001), HasBitsOf(kNan));
  EXPECT_THAT(slfpexp(nullptr, -kInf), HasBitsOf(0.0));
  for (double odd : {-0.0, -kNan}) {
    EXPECT_EQ(slfpdcoerce(nullptr, &odd), 1);
    EXPECT_EQ(slfpdsgn(nullptr, odd), 0);
  }
}

std::string as_number(double x) {
  NumberResult result;
  return slfpd2lnx(nullptr, result.data(), &result.length, x) == LFP_OK ? result.text() : "refused";
}

TEST(Numbers, TakeSeventeenOrNineDigits) {
  EXPECT_EQ(as_number(0.1), "0.10000000000000001");
  EXPECT_EQ(as_number(-0.0), "0");
  EXPECT_EQ(as_number(-1e300), "-inf");
  EXPECT_EQ(as_number(1e-200), "0");
  EXPECT_EQ(as_number(kInf), "inf");
  EXPECT_EQ(as_number(kNan), "refused");
  NumberResult result;
  slfpf2lnx(nullptr, result.data(), &result.length, 0.1F);
  EXPECT_EQ(result.text(), "0.100000001");
  slfpd2lnxl(nullptr, UINT16_MAX, result.data(), &result.length, 0.1);
  EXPECT_EQ(result.text(), "0.1000000000000000055511151231257827021182");
}

TEST(Numbers, GiveBackTheSameDouble) {
  std::mt19937_64 random(1);
  for (int i = 0; i < 5000; ++i) {
    const double x = std::ldexp(static_cast<double>(static_cast<int64_t>(random())), i % 780 - 460);
    const std::string bytes = number(as_number(x));
    double back = 0;
    slfplnx2d(nullptr, bytes_of(bytes), bytes.size(), &back);
    ASSERT_EQ(back, x);
  }
  const ExactBuffer canonical(LFP_FLOAT_SIZE);
  lfplnx2cf(nullptr, bytes_of(from_hex("01 00")), 0, canonical.data());
  EXPECT_EQ(to_hex(canonical.text()), "00 7F FF FF");
  lfplnx2cf(nullptr, bytes_of("\xC1"), 1, canonical.data());
  EXPECT_EQ(to_hex(canonical.text()), "FF C0 00 00");
}

TEST(Numbers, ColumnsStopAtOrCountNans) {
  const lfpcf one[] = {0xBF, 0x80, 0, 0};
  const lfpcf nan[] = {0xFF, 0xC0, 0, 0};
  const lfpcf* const values[] = {one, nan, one};
  lnxnum numbers[3][LNX_MAX_SIZE];
  lnxnum* const outs[] = {numbers[0], numbers[1], numbers[2]};
  uint16_t lengths[3] = {};
  int32_t statuses[3] = {};
  uint32_t errors = 0;
  lfpctx context{};
  const auto run = [&](int flags, uint32_t* cell) {
    return lfpcf2lnxarr(&context, values, 3, outs, lengths, flags, cell, statuses, 3);
  };
  EXPECT_EQ(run(0, &errors), LFP_ARRAY_STOPPED);
  EXPECT_EQ(errors, 1U);
  EXPECT_THAT(lengths, testing::ElementsAre(2, 0, 0));
  EXPECT_EQ(run(8, nullptr), LFP_BAD_ARGUMENT);
  EXPECT_EQ(run(8, &errors), LFP_OK);
  EXPECT_EQ(errors, 2U);
  EXPECT_THAT(statuses, testing::ElementsAre(LFP_OK, LFP_NAN, LFP_OK));
}

}  // namespace
}  // namespace tessel::test
