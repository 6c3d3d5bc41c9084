/*
 * Checks conversion, classification and arithmetic of binary floats against fixed results. The
 * canonical tests work on big-endian bytes in which a positive value has its sign bit set and a
 * negative one has its bits inverted, while the native tests pass ordinary floats and doubles.
 * Decimal numbers link the two, as the form through which values make round trips. Coercion turns
 * minus zero into zero and any NaN into a single one; it works in place, so a test has to look at
 * the raw value first.
 */
#include <gmock/gmock.h>
#include <pmmintrin.h>
#include <tesselcore/binary_float_text.h>

#include <bit>
#include <cfloat>
#include <cmath>
#include <random>

#include "support/numbers.h"

namespace tessel::test {
namespace {

constexpr double kInf = HUGE_VAL;
// The quiet NaN with a clear sign and no payload, to which coercion leads. Its negation differs in
// the sign bit alone.
const double kNan = std::bit_cast<double>(0x7FF8000000000000);

// Tells the zeros apart, and one NaN from another.
MATCHER_P(HasBitsOf, expected, "") {
  // `expected` is cast first, so that an integer can be given too. `arg` has to be a double
  // already, since bit_cast needs equal sizes.
  return std::bit_cast<uint64_t>(arg) == std::bit_cast<uint64_t>(static_cast<double>(expected));
}

TEST(Canonical, FloatsAreCoercedClassifiedAndWidened) {
  // The fields are those of the value behind the bytes: "40 3F FF FF" inverts to BF C0 00 00,
  // which is -1.5, with biased exponent 127 and fraction 0x400000. Zero counts as normal; infinity
  // and NaN are neither normal nor subnormal. `wide` is already coerced even where `given` is not,
  // so narrowing it must yield `coerced`.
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
  // Inverted, these bytes are 80 01 23 45 67 89 AB CD: exponent 0, the upper 20 bits of the
  // fraction 0x12345 and the lower 32 bits 0x6789ABCD.
  const ExactBuffer value(from_hex("7F FE DC BA 98 76 54 32"));
  uint32_t high = 0;
  uint32_t low = 0;
  lfpcdmant(nullptr, value.data(), &high, &low);
  EXPECT_EQ(std::pair(high, low), std::pair(0x12345U, 0x6789ABCDU));
  EXPECT_EQ(lfpcdbexp(nullptr, value.data()), 0U);
  EXPECT_EQ(lfpcdissubn(nullptr, value.data()), 1);
  // Source and target are the same buffer, and the float takes its first four bytes. The value is
  // far below the smallest float, so it becomes minus zero, which is coerced to zero.
  lfpcd2cf(nullptr, value.data(), value.data());
  EXPECT_EQ(to_hex(value.text(4)), "80 00 00 00");
}

TEST(Canonical, SubnormalsSurviveAThreadThatFlushesThem) {
  // With these modes SSE arithmetic takes subnormal operands for zero and replaces subnormal
  // results by zero. They belong to the thread, so the old mode is put back at the end for the
  // tests that follow.
  const unsigned mode = _mm_getcsr();
  _mm_setcsr(mode | _MM_FLUSH_ZERO_ON | _MM_DENORMALS_ZERO_ON);
  const ExactBuffer narrow(from_hex("7F FF FF FC")), wide(from_hex("7F FF FF FF FF FF FF FE"));
  const ExactBuffer text(30), again(LFP_DOUBLE_SIZE);
  lfpcfcoerce(nullptr, narrow.data());
  lfpcdcoerce(nullptr, wide.data());
  EXPECT_EQ(lfpcfissubn(nullptr, narrow.data()) + lfpcdissubn(nullptr, wide.data()), 2);
  EXPECT_EQ(lfpcfisnorm(nullptr, narrow.data()) + lfpcdisnorm(nullptr, wide.data()), 0);
  EXPECT_EQ(slfpdispzero(nullptr, DBL_TRUE_MIN) + slfpfisnzero(nullptr, -FLT_TRUE_MIN), 0);

  const size_t length = lfpcd2s(nullptr, wide.data(), text.data(), 30, 0, nullptr, nullptr);
  EXPECT_EQ(text.text(length), "-4.9406564584124654E-324");
  lfps2cde(nullptr, nullptr, again.data(), nullptr, text.data(), length, nullptr, nullptr);
  EXPECT_EQ(to_hex(again.text()), "7F FF FF FF FF FF FF FE");

  // Widening and narrowing back must keep the value, -3 times 2 to the power of -149, which the
  // nine digits of the number then have to carry as well.
  lfpcf2cd(nullptr, again.data(), narrow.data());
  lfpcd2cf(nullptr, narrow.data(), again.data());
  NumberResult result;
  lfpcf2lnx(nullptr, narrow.data(), result.data(), &result.length);
  EXPECT_EQ(result.bytes(), number("-4.20389539E-45"));
  lfplnx2cf(nullptr, result.data(), result.length, narrow.data());
  EXPECT_EQ(to_hex(narrow.text()), "7F FF FF FC");

  const float smallest = -FLT_TRUE_MIN;
  lnxren(&smallest, sizeof smallest, result.data(), &result.length);
  EXPECT_EQ(result.bytes(), number("-1.4013E-45"));
  _mm_setcsr(mode);
}

TEST(Canonical, StoredDoublesComeAndGoAsNumbersAndTexts) {
  lfpctx context;
  lfpinit(&context);
  const std::string value = number("-1.5");
  const ExactBuffer stored(LFP_DOUBLE_SIZE), text(10);
  lfplnx2cd(&context, bytes_of(value), value.size(), stored.data());
  EXPECT_EQ(to_hex(stored.text()), "40 07 FF FF FF FF FF FF");

  const lfpcd* const column[] = {stored.data()};
  NumberResult result;
  lnxnum* const outs[] = {result.data()};
  uint16_t length = 0;
  int32_t cell = 0;
  EXPECT_EQ(lfpcd2lnxarr(&context, column, 1, outs, &length, 0, nullptr, &cell, 1), LFP_OK);
  EXPECT_EQ(result.buffer.text(length), value);
  uint8_t* start = nullptr;
  // "-1.5E+000" has 9 characters and its NUL fills the tenth byte exactly.
  EXPECT_EQ(lfpcd2sarr(&context, column, 1, &start, text.data(), 10, 0, nullptr, nullptr, &cell, 1),
            LFP_OK);
  EXPECT_STREQ(text.chars(), "-1.5E+000");
}

// The same operation in both widths.
template <typename Double, typename Float>
struct Twins {
  // The template arguments are function types, as decltype gives them for a plain function name,
  // so the pointer is added here.
  Double* wide;
  Float* narrow;
  double results[3];
};

TEST(Native, BothWidthsCalculateAndCompare) {
  // These operands are exact in a float, so one row of results serves both widths.
  constexpr float kOperands[3][2] = {{7, -2}, {-0.0, 0}, {NAN, 1}};
  const auto expect_all = [&](const auto& operations) {
    for (const auto& [wide, narrow, results] : operations) {
      for (size_t i = 0; i < 3; ++i) {
        const auto [a, b] = kOperands[i];
        EXPECT_THAT(double(wide(nullptr, a, b)), testing::NanSensitiveDoubleEq(results[i]));
        EXPECT_THAT(double(narrow(nullptr, a, b)), testing::NanSensitiveDoubleEq(results[i]));
      }
    }
  };
  // The two remainders differ in the quotient they use. 7 / -2 is -3.5: slfpmod cuts it to -3 and
  // leaves 1, slfprem takes the even neighbour -4 and leaves -1. With a zero divisor slfpmod gives
  // back the dividend, slfprem NaN.
  const Twins<decltype(slfpdadd), decltype(slfpfadd)> arithmetic[] = {
      {slfpdadd, slfpfadd, {5, 0, kNan}},   {slfpdsub, slfpfsub, {9, 0, kNan}},
      {slfpdmul, slfpfmul, {-14, 0, kNan}}, {slfpddiv, slfpfdiv, {-3.5, kNan, kNan}},
      {slfpmod, slfpfmod, {1, 0, kNan}},    {slfprem, slfpfrem, {-1, kNan, kNan}}};
  const Twins<decltype(slfpdgt), decltype(slfpfgt)> comparisons[] = {
      {slfpdgt, slfpfgt, {1, 0, 0}}, {slfpdlt, slfpflt, {0, 0, 0}}, {slfpdge, slfpfge, {1, 1, 0}},
      {slfpdle, slfpfle, {0, 1, 0}}, {slfpdeq, slfpfeq, {0, 1, 0}}, {slfpdne, slfpfne, {1, 0, 1}}};
  expect_all(arithmetic);
  expect_all(comparisons);
}

TEST(Native, BothWidthsRoundAndClassify) {
  constexpr float kOperands[3] = {-2.5, 6.25, INFINITY};
  const auto expect_all = [&](const auto& operations) {
    for (const auto& [wide, narrow, results] : operations) {
      for (size_t i = 0; i < 3; ++i) {
        EXPECT_THAT(double(wide(nullptr, kOperands[i])), testing::NanSensitiveDoubleEq(results[i]));
        EXPECT_THAT(double(narrow(nullptr, kOperands[i])),
                    testing::NanSensitiveDoubleEq(results[i]));
      }
    }
  };
  const Twins<decltype(slfpabs), decltype(slfpfabs)> functions[] = {
      {slfpabs, slfpfabs, {2.5, 6.25, kInf}},  {slfpdneg, slfpfneg, {2.5, -6.25, -kInf}},
      {slfpdround, slfpfround, {-2, 6, kInf}}, {slfpdfloor, slfpffloor, {-3, 6, kInf}},
      {slfpdceil, slfpfceil, {-2, 7, kInf}},   {slfpdsqrt, slfpfsqrt, {kNan, 2.5, kInf}}};
  const Twins<decltype(slfpdsgn), decltype(slfpfsgn)> tests[] = {
      {slfpdsgn, slfpfsgn, {1, 0, 0}},
      {slfpdisinf, slfpfisinf, {0, 0, 1}},
      {slfpdisnan, slfpfisnan, {0, 0, 0}}};
  expect_all(functions);
  expect_all(tests);
}

TEST(Native, ElementaryFunctionsOfAHalf) {
  const std::pair<decltype(&slfpsin), double> cases[] = {
      {slfpsin, 0.479425538604},  {slfpcos, 0.877582561890},  {slfptan, 0.546302489844},
      {slfpasin, 0.523598775598}, {slfpacos, 1.047197551197}, {slfpatan, 0.463647609001},
      {slfpsinh, 0.521095305494}, {slfpcosh, 1.127625965206}, {slfptanh, 0.462117157260},
      {slfpexp, 1.648721270700},  {slfpln, -0.693147180560}};
  for (const auto& [function, result] : cases) EXPECT_NEAR(function(nullptr, 0.5), result, 1e-12);
  EXPECT_NEAR(slfpatan2(nullptr, 1, -2), 2.677945044589, 1e-12);
}

TEST(Native, RoundingIsExactWithTiesToEven) {
  // The last odd cases defeat the shortcut of adding one half: 0x1p52 + 1 has no room for a
  // fraction, and the sum would round to the next even integer.
  const std::pair<double, double> cases[] = {
      {2.5, 2}, {-3.5, -4}, {0.5000000000000001, 1}, {0x1p52 + 1, 0x1p52 + 1}, {-kInf, -kInf}};
  for (const auto& [x, nearest] : cases) EXPECT_EQ(slfpdround(nullptr, x), nearest);
  EXPECT_EQ(slfpd2sb(nullptr, 2147483646.5), 2147483646);
  // Out of range, the integer conversions stop at the nearest limit, and NaN becomes 0. 0x1p63 is
  // one more than INT64_MAX.
  EXPECT_EQ(slfpf2sb(nullptr, 3e9F), INT32_MAX);
  EXPECT_EQ(slfpd2sb(nullptr, kNan), 0);
  EXPECT_EQ(slfpd2sb8(nullptr, 0x1p63), INT64_MAX);
  EXPECT_EQ(slfpd2sb8(nullptr, -1e19), INT64_MIN);
  EXPECT_THAT(slfpdceil(nullptr, -0.5), HasBitsOf(-0.0));
  // Unlike slfpdceil above, slfpdtrunc drops the sign of a zero result.
  EXPECT_THAT(slfpdtrunc(nullptr, -0.5), HasBitsOf(0.0));
  EXPECT_EQ(slfpftrunc(nullptr, -2.7F), -2);
}

TEST(Native, SpecialArgumentsAreDecidedHere) {
  // Several results differ from those of C's pow and fmod. There 1 to the power of NaN is 1, as is
  // -1 to an infinite power, the odd power 3 of -0.0 keeps the minus sign, and a remainder by zero
  // is NaN. slfplog takes the base first: 2 and 8 give 3.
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
  // The bits matter here: x86 arithmetic makes its default NaN with the sign set, and the result
  // must have it clear.
  EXPECT_THAT(slfpln(nullptr, -1), HasBitsOf(kNan));
  EXPECT_THAT(slfpacos(nullptr, 1.0000001), HasBitsOf(kNan));
  EXPECT_THAT(slfpexp(nullptr, -kInf), HasBitsOf(0.0));
  for (double odd : {-0.0, -kNan}) {
    // The float is taken before slfpdcoerce overwrites `odd`; afterwards there would be no sign
    // left to remove.
    float narrow = slfpd2f(nullptr, odd);
    EXPECT_EQ(slfpfcoerce(nullptr, &narrow), 1);
    EXPECT_THAT(slfpf2d(nullptr, narrow), HasBitsOf(std::abs(odd)));
    EXPECT_EQ(slfpdcoerce(nullptr, &odd), 1);
    EXPECT_EQ(slfpdsgn(nullptr, odd), 0);
  }
  EXPECT_EQ(slfpdisnzero(nullptr, -0.0) - slfpdisnzero(nullptr, 0), 1);
  EXPECT_EQ(slfpfispzero(nullptr, 0) - slfpfispzero(nullptr, -0.0F), 1);
  EXPECT_EQ(slfpisnorm(nullptr, DBL_MIN) - slfpisnorm(nullptr, DBL_TRUE_MIN), 1);
  EXPECT_EQ(slfpsb2d(nullptr, INT32_MAX), 2147483647);
  // A float has 24 significant bits, so INT32_MAX rounds up to 2 to the power of 31.
  EXPECT_EQ(slfpsb2f(nullptr, INT32_MAX), 2147483648);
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
  // The digit limit is far beyond what a number holds, and 40 digits of the double's exact value
  // remain.
  slfpd2lnxl(nullptr, UINT16_MAX, result.data(), &result.length, 0.1);
  EXPECT_EQ(result.text(), "0.1000000000000000055511151231257827021182");
}

TEST(Numbers, GiveBackTheSameDouble) {
  std::mt19937_64 random(1);
  for (int i = 0; i < 5000; ++i) {
    // The exponent runs from -460 to 319, so the magnitude stays below about 1e115, well inside
    // the range in which a number neither turns infinite nor vanishes. Seventeen digits are enough
    // to tell any two doubles apart. The fixed seed makes a failure repeatable.
    const double x = std::ldexp(static_cast<double>(static_cast<int64_t>(random())), i % 780 - 460);
    const std::string bytes = number(as_number(x));
    double back = 0;
    slfplnx2d(nullptr, bytes_of(bytes), bytes.size(), &back);
    ASSERT_EQ(back, x);
  }
  const ExactBuffer canonical(LFP_FLOAT_SIZE);
  // A length of 0 does not mean an empty number here: these bytes give minus infinity. The lone
  // byte C1 below gives the canonical NaN.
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
  // Flag 8 goes on past a NaN and needs the counter, hence the refusal of a null one. The counter
  // is added to, not reset: it still holds 1, the index of the cell that stopped the first run,
  // and the single NaN makes it 2.
  EXPECT_EQ(run(8, &errors), LFP_OK);
  EXPECT_EQ(errors, 2U);
  EXPECT_THAT(statuses, testing::ElementsAre(LFP_OK, LFP_NAN, LFP_OK));
}

}  // namespace
}  // namespace tessel::test
