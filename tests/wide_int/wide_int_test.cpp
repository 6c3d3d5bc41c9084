/*
 * Compares fixed-width integer arithmetic, shifts, division and text conversion with results
 * computed by GMP. Two structs give the functions of the 16- and 24-byte records common names, so
 * each typed test runs one body for both widths. Operands start as random GMP values, are stored
 * as record bytes and are read back as GMP values, from which the expected results come. Fixed
 * tables then pin down parsing errors, limits and carries, and the closing tests cover text
 * conversion of 8-byte words, including UTF-16.
 */
#include <gmock/gmock.h>
#include <tesselcore/wide_integer.h>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "wide_int/reference.h"

namespace tessel::test {
namespace {

// The functions of one width.
struct Bits128 {
  using Record = Sls16;
  // One `auto` declaration must deduce the same type for all its names, so functions can share a
  // declaration only when their signatures are identical.
  static constexpr auto add = Sls16pAdd, subtract = Sls16pSub, multiply = Sls16pMul;
  static constexpr auto quotient = Sls16Div, remainder = Sls16Rem;
  static constexpr auto divide = Sls16QuoRem, divide_unsigned = Slu16QuoRem;
  static constexpr auto equal = Sls16pEqual, less = Sls16pLess, greater = Sls16pGreater;
  static constexpr auto unsigned_less = Slu16pLess;
  static constexpr auto is_word = Sls16pIsSb8;
  static constexpr auto left = Sls16pLeft, right = Sls16pRight, logical = Sls16pRightLogical;
  static constexpr auto increase = Sls16IncSb8, decrease = Sls16DecSb8;
  static constexpr auto write = Sls16ToText, write_unsigned = Slu16ToText;
  static constexpr auto read = Sls16FrTextErr, read_unsigned = Slu16FrTextErr;
  static constexpr size_t kTextSize = SLS16_TEXT_SIZE;
};

struct Bits192 {
  using Record = Sls24;
  static constexpr auto add = Sls24pAdd, subtract = Sls24pSub, multiply = Sls24Mul;
  static constexpr auto quotient = Sls24Div, remainder = Sls24Rem;
  static constexpr auto divide = Sls24QuoRem, divide_unsigned = Slu24QuoRem;
  static constexpr auto equal = Sls24pEqual, less = Sls24pLess, greater = Sls24pGreater;
  static constexpr auto unsigned_less = Slu24pLess;
  static constexpr auto is_word = Sls24pIsSb8;
  static constexpr auto left = Sls24Left, right = Sls24Right, logical = Sls24RightLogical;
  static constexpr auto increase = Sls24IncSb8, decrease = Sls24DecSb8;
  static constexpr auto write = Sls24ToText, write_unsigned = Slu24ToText;
  static constexpr auto read = Sls24FrTextErr, read_unsigned = Slu24FrTextErr;
  static constexpr size_t kTextSize = SLS24_TEXT_SIZE;
};

// Reads the whole object, least significant byte first, so a Record must hold its integer's bytes
// and nothing else.
template <typename Record>
mpz_class value_of(const Record* record) {
  return signed_value(record, sizeof *record);
}

// Takes the same bytes without a sign: 16 bytes of all ones give 2^128 - 1 here and -1 from
// value_of.
template <typename Record>
mpz_class unsigned_of(const Record* record) {
  return unsigned_value(record, sizeof *record);
}

template <typename Functions>
class WideInteger : public testing::Test {
 protected:
  using Record = typename Functions::Record;
  static constexpr size_t kWidth = sizeof(Record);

  Record next() {
    Record record;
    integer_bytes(random_value(random_, kWidth), kWidth)
        .copy(reinterpret_cast<char*>(&record), kWidth);
    return record;
  }

  // The fixed seed makes failures repeatable. Each test gets a new fixture, so adding draws to one
  // test leaves the operands of the others unchanged.
  std::mt19937_64 random_{1};
};

using Widths = testing::Types<Bits128, Bits192>;
TYPED_TEST_SUITE(WideInteger, Widths);

TYPED_TEST(WideInteger, ArithmeticAgreesWithGmp) {
  using F = TypeParam;
  constexpr size_t kBytes = TestFixture::kWidth;
  for (int round = 0; round < 30000; ++round) {
    const auto a = this->next();
    // Equal operands are forced in rounds 0, 50, 100 and so on, so the comparisons do not depend
    // on chance for them.
    const auto b = round % 50 == 0 ? a : this->next();
    const mpz_class x = value_of(&a), y = value_of(&b);
    auto r = a;
    // The output is also the left operand here, and the right operand in the multiplication below.
    // This is why x and y are taken beforehand and why r is reloaded with b.
    ASSERT_EQ(value_of(F::add(&r, &r, &b)), wrapped(x + y, kBytes));
    ASSERT_EQ(value_of(F::subtract(&r, &a, &b)), wrapped(x - y, kBytes));
    ASSERT_EQ(value_of(F::multiply(&(r = b), &a, &r)), wrapped(x * y, kBytes));
    ASSERT_EQ(F::equal(&a, &b), x == y);
    ASSERT_EQ(F::less(&a, &b), x < y);
    ASSERT_EQ(F::greater(&a, &b), x > y);
    ASSERT_EQ(F::unsigned_less(&a, &b), unsigned_of(&a) < unsigned_of(&b));
    ASSERT_EQ(F::is_word(&a), x.fits_slong_p());

    // The word is signed, so increase and decrease are also given negative amounts.
    const auto word = static_cast<sb8>(b.words[0]);
    ASSERT_EQ(value_of(F::increase(&(r = a), word)), wrapped(x + word, kBytes));
    ASSERT_EQ(value_of(F::decrease(&(r = a), word)), wrapped(x - word, kBytes));
    // Counts run from 0 to 299 and are expected to wrap at 256 for both widths: 299 shifts by 43,
    // while 200 shifts every bit out of a 16-byte value.
    const ub4 bits = round % 300;
    ASSERT_EQ(value_of(F::left(&r, &a, bits)), wrapped(x << (bits % 256), kBytes));
    // GMP's >> rounds down, which matches an arithmetic shift: -1 stays -1 at any count. The
    // logical shift is compared through unsigned values, so zeros come in at the top.
    ASSERT_EQ(value_of(F::right(&r, &a, bits)), x >> (bits % 256));
    ASSERT_EQ(unsigned_of(F::logical(&r, &a, bits)), unsigned_of(&a) >> (bits % 256));
  }
}

TYPED_TEST(WideInteger, DivisionAgreesWithGmp) {
  using F = TypeParam;
  for (int round = 0; round < 100000; ++round) {
    const auto a = this->next();
    const auto b = this->next();
    const mpz_class x = value_of(&a), y = value_of(&b);
    // GMP cannot divide by zero. A nonzero signed value has nonzero bytes, so this check also
    // covers the unsigned division below.
    if (y == 0) continue;
    auto quotient = a, remainder = a;
    // The quotient's record is also the dividend, so the function must finish with the dividend
    // before overwriting it.
    F::divide(&quotient, &b, &quotient, &remainder);
    // GMP's / truncates and % takes the dividend's sign: -7 / 2 gives -3 and -1. Wrapping matters
    // for the lowest value divided by -1, whose true quotient is one above the maximum.
    ASSERT_EQ(value_of(&quotient), wrapped(x / y, sizeof a)) << x << " / " << y;
    ASSERT_EQ(value_of(&remainder), x % y);
    ASSERT_EQ(value_of(F::quotient(&remainder, &a, &b)), value_of(&quotient));
    ASSERT_EQ(value_of(F::remainder(&remainder, &a, &b)), x % y);
    F::divide_unsigned(&a, &b, &quotient, &remainder);
    ASSERT_EQ(unsigned_of(&quotient), unsigned_of(&a) / unsigned_of(&b));
    ASSERT_EQ(unsigned_of(&remainder), unsigned_of(&a) % unsigned_of(&b));
  }
}

TYPED_TEST(WideInteger, TextAgreesWithGmp) {
  using F = TypeParam;
  // A negative base makes GMP write upper-case digits. Signed hexadecimal is a minus sign and a
  // magnitude, so -255 is "-ff", while the unsigned writer shows the two's-complement bits.
  const std::pair<char, int> kFormats[] = {{'d', 10}, {'x', 16}, {'X', -16}, {'O', 8}};
  const ExactBuffer text(F::kTextSize);
  for (int round = 0; round < 5000; ++round) {
    const auto a = this->next();
    const auto [format, gmp_base] = kFormats[round % 4];
    F::write(&a, format, text.chars());
    ASSERT_EQ(text.chars(), value_of(&a).get_str(gmp_base));
    F::write_unsigned(&a, format, text.chars());
    ASSERT_EQ(text.chars(), unsigned_of(&a).get_str(gmp_base));

    const int base = 2 + round % 15;
    auto back = this->next();
    // Starting at 1 means the check for 0 passes only if the reader stores its status.
    ub4 error = 1;
    ASSERT_EQ(value_of(F::read(&back, value_of(&a).get_str(base).c_str(), base, &error)),
              value_of(&a));
    ASSERT_EQ(error, 0U);
  }
}

TYPED_TEST(WideInteger, BadTextGivesAnErrorAndTheNearestValue) {
  // For 16 bytes this is 2^127, so the signed range runs from -half to half - 1.
  const mpz_class half = power_of_two(8 * TestFixture::kWidth - 1);
  // Base 0 lets the prefix choose: "017" is 1 * 8 + 7 = 15, and "08" stops at 0 with an error
  // because 8 is no octal digit. An explicit base 16 does not accept "0x". Trailing characters
  // keep the digits read so far, and values out of range become the nearest limit; seventy nines
  // exceed both widths.
  const struct {
    std::string text;
    ub1 base;
    mpz_class value;
    ub4 error;
  } kCases[] = {{" \t+123", 10, 123, 0},
                {"- +5", 10, -5, 0},
                {"0x1F", 0, 31, 0},
                {"017", 0, 15, 0},
                {"0", 0, 0, 0},
                {"12 ", 10, 12, 1},
                {"08", 0, 0, 1},
                {"0x", 0, 0, 1},
                {"0x1F", 16, 0, 1},
                {" ", 10, 0, 1},
                {"1", 17, 0, 1},
                {half.get_str(), 10, half - 1, 1},
                {mpz_class(-half - 1).get_str(), 10, -half, 1},
                {std::string(70, '9'), 10, half - 1, 1}};
  typename TypeParam::Record result;
  ub4 error = 9;
  for (const auto& each : kCases) {
    EXPECT_EQ(value_of(TypeParam::read(&result, each.text.c_str(), each.base, &error)), each.value);
    EXPECT_EQ(error, each.error) << each.text;
  }
  // The first text is the unsigned maximum, whose bits read as -1. The second is one more and must
  // stay at that maximum with an error; wrapping would give 0.
  for (const int beyond : {0, 1}) {
    const std::string text = "000" + mpz_class(2 * half - 1 + beyond).get_str();
    EXPECT_EQ(value_of(TypeParam::read_unsigned(&result, text.c_str(), 10, &error)), -1);
    EXPECT_EQ(error, ub4(beyond));
  }
}

TEST(WideInteger, ConstantsCarriesAndWidths) {
  Sls16 narrow;
  Sls24 wide;
  ub4 carry = 9;
  // Braced entries are evaluated in order and each becomes a GMP value at once, so they can reuse
  // narrow and wide. Stepping from UINT64_MAX or INT64_MIN makes the carry or borrow leave the
  // lowest word.
  const std::pair<mpz_class, mpz_class> constants[] = {
      {value_of(Sls16GetConstZero()), 0},
      {value_of(Sls16GetConstOne()), 1},
      {value_of(Sls16GetConstMinusOne()), -1},
      {value_of(Sls16GetConstMax()), power_of_two(127) - 1},
      {value_of(Sls16GetConstPMin()), 1 - power_of_two(127)},
      {value_of(Sls24GetConstZero()), 0},
      {value_of(Sls24GetConstOne()), 1},
      {value_of(Sls24GetConstMinusOne()), -1},
      {value_of(Sls24GetConstMax()), power_of_two(191) - 1},
      {value_of(Sls24GetConstMin()), -power_of_two(191)},
      {value_of(Sls24GetConstPMin()), 1 - power_of_two(191)},
      {value_of(Sls16Inc(Sls16pFrUb8(&narrow, UINT64_MAX))), power_of_two(64)},
      {value_of(Sls16Dec(Sls16pFrSb8(&narrow, INT64_MIN))), -power_of_two(63) - 1},
      {value_of(Sls24Inc(Sls24pFrUb8(&wide, UINT64_MAX))), power_of_two(64)},
      {value_of(Sls24Dec(Sls24pFrSb8(&wide, 0))), -1}};
  for (const auto& [value, expected] : constants) EXPECT_EQ(value, expected);
  EXPECT_TRUE(Slu24pGreater(&Sls24ConstMinusOne, &Sls24ConstMax));
  EXPECT_FALSE(Sls24pIsZero(Sls24pMake(&wide, 0, 0, 1, 0)));
  // The carry is the unsigned one: the maximum plus one changes sign without leaving the top bit,
  // whereas all ones plus one does leave it.
  EXPECT_EQ(value_of(Sls16pAddCarry(&narrow, &Sls16ConstMax, &Sls16ConstOne, &carry)),
            value_of(Sls16GetConstMin()));
  EXPECT_EQ(carry, 0U);
  EXPECT_TRUE(Sls16pIsZero(Sls16pAddCarry(&narrow, &Sls16ConstMinusOne, &Sls16ConstOne, &carry)));
  EXPECT_EQ(carry, 1U);
  // Relies on narrow still holding the zero from the addition above.
  EXPECT_EQ(value_of(Sls16pSubBorrow(&narrow, &narrow, &Sls16ConstOne, &carry)), -1);
  EXPECT_EQ(carry, 1U);
  // The first 0 makes the value negative, and the words follow from the top: 1 and 0 give a
  // magnitude of 2^64. The next lines reuse this value.
  EXPECT_EQ(value_of(Sls16pMake(&narrow, 0, 1, 0)), -power_of_two(64));
  EXPECT_EQ(value_of(Sls24pFrSb16(&wide, &narrow)), -power_of_two(64));
  EXPECT_TRUE(Sls24pIsSb16(&wide));
  // This makes 2^128 + 5, which needs a third word; the conversion below keeps the low 16 bytes,
  // leaving 5.
  EXPECT_FALSE(Sls24pIsSb16(Sls24pMake(&wide, 1, 1, 0, 5)));
  EXPECT_EQ(value_of(Sls24pToSb16(&narrow, &wide)), 5);
  EXPECT_TRUE(Sls24pIsUb8(Sls24pFrUb8(&wide, UINT64_MAX)));
  EXPECT_FALSE(Sls24pIsUb8(Sls24pFrSb8(&wide, -1)));
}

TEST(WordText, TheTwoReadersDiffer) {
  // The signed reader ignores trailing letters and accepts "0x" in base 16; the unsigned one
  // reports an error for both. Each clamps at its own limits.
  const struct {
    const char* text;
    ub1 base;
    sb8 as_signed;
    ub4 signed_error;
    ub8 as_unsigned;
    ub4 unsigned_error;
  } kCases[] = {{"", 10, 0, 0, 0, 0},
                {"12ab", 10, 12, 0, 12, 1},
                {"0x1f", 16, 31, 0, 0, 1},
                {"1", 1, 0, 1, 0, 1},
                {"-9223372036854775808", 10, INT64_MIN, 0, 0, 1},
                {"-9223372036854775809", 10, INT64_MIN, 1, 0, 1},
                {"18446744073709551615", 0, INT64_MAX, 1, UINT64_MAX, 0},
                {"18446744073709551616", 0, INT64_MAX, 1, UINT64_MAX, 1}};
  for (const auto& each : kCases) {
    ub4 error = 9;
    EXPECT_EQ(Sls8FrTextErr(each.text, each.base, &error), each.as_signed);
    EXPECT_EQ(error, each.signed_error) << each.text;
    EXPECT_EQ(Slu8FrTextErr(each.text, each.base, &error), each.as_unsigned);
    EXPECT_EQ(error, each.unsigned_error) << each.text;
  }
}

TEST(WordText, InUtf16) {
  using namespace std::string_literals;
  const Locale big(".AL16UTF16");
  // Eight bytes hold exactly "-ff" and its terminator at two bytes a unit.
  const ExactBuffer out(8);
  Sls8ToTextl(big.handle(), big.glo(), -255, "\0x", out.data());
  // The s suffix keeps the embedded zero bytes, which a plain C string would end at.
  EXPECT_EQ(out.text(), "\0-\0f\0f\0\0"s);
  EXPECT_EQ(Sls8FrTextl(big.handle(), out.data(), 16, big.glo()), -255);
  Slu8ToTextl(nullptr, nullptr, 255, "O", out.data());
  EXPECT_EQ(Slu8FrTextl(nullptr, out.data(), 8, nullptr), 255U);

  // A separate locale is used because the next call modifies its handle, and big is needed again
  // below.
  const Locale little(".AL16UTF16");
  lxhnmod(little.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, little.glo());
  Sls8ToTextl(little.handle(), little.glo(), -255, "x", out.data());
  EXPECT_STREQ(out.chars(), "-ff");

  const lxuchar format[] = {'d', 0};
  // The nines reveal which units get written.
  lxuchar units[3] = {9, 9, 9};
  ub4 length = 0;
  EXPECT_EQ(Slu8ToTextu(big.handle(), 7, format, units, &length), 2U);
  EXPECT_THAT(units, testing::ElementsAre('7', 0, 0));
  EXPECT_EQ(Sls8FrTextu(big.handle(), units, 10), 7);
  EXPECT_EQ(Sls8FrTextu(nullptr, units, 10), 0);

  const Locale ascii;
  EXPECT_EQ(Sls8UtfConv(ascii.handle(), "123", 3, big.handle(), out.data(), 8), 6U);
  // Six bytes of digits need two more for a terminator, so seven are too few and the result is 0.
  EXPECT_EQ(Sls8UtfConv(ascii.handle(), "123", 3, big.handle(), out.data(), 7), 0U);
}

}  // namespace
}  // namespace tessel::test
