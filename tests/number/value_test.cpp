/*
 * Checks numbers kept as bytes in three ways: against bytes and digits written by hand, against
 * exact rationals made from random numbers, and by unpacking a number and packing it again.
 * Infinities, which a rational cannot hold, have lines of their own. Each test builds what it
 * needs, so their order is free.
 */
#include <gtest/gtest.h>
#include <tesselcore/number.h>

#include "reference.h"

namespace tessel::test {
namespace {

TEST(Check, TellsValidBytesWithAndWithoutPadding) {
  const std::string nineteen(19, '\x02');
  // Zero bytes after a complete number pass with LNX_CHECK_PADDED alone, as in C1 02 00 00, but 80
  // 00 and FF 65 00 fail both ways. With nineteen digits in the middle, 21 bytes can still be
  // valid, while 22 are too many.
  const struct {
    std::string bytes;
    int plain, padded;
  } cases[] = {
      {from_hex("80"), 1, 1},
      {from_hex("80 02"), 1, 1},
      {from_hex("C1"), 0, 0},
      {from_hex("FF 65"), 1, 1},
      {from_hex("FF 65 02"), 0, 0},
      {from_hex("C1 65"), 0, 0},
      {from_hex("00"), 1, 1},
      {from_hex("00 66"), 0, 0},
      {from_hex("3E 64 66"), 1, 1},
      {from_hex("3E 64 64"), 0, 0},
      {from_hex("3E 65 64 66"), 0, 0},
      {from_hex("3E 64 65 66"), 0, 0},
      {from_hex("3E 64 01 64 66"), 0, 0},
      {from_hex("C1 02 01"), 0, 0},
      {from_hex("C1 01 02"), 0, 0},
      {from_hex("C1 02 00 02"), 0, 0},
      {from_hex("C1 02 00 00"), 0, 1},
      {from_hex("3E 64 66 00"), 0, 1},
      {from_hex("00 00 00"), 0, 1},
      {from_hex("80 00"), 0, 0},
      {from_hex("FF 65 00"), 0, 0},
      {"\x3E" + nineteen + "\x02", 1, 1},
      {"\x3E" + nineteen + "\x66", 1, 1},
      {"\xC1" + nineteen + "\x02\x02", 0, 0},
  };
  for (const auto& [bytes, plain, padded] : cases) {
    // The length byte in front serves lnxchk, which is told 0; lnxqchk starts behind it with an
    // explicit length.
    const ExactBuffer prefixed(static_cast<char>(bytes.size()) + bytes);
    EXPECT_EQ(lnxchk(prefixed.data(), 0), plain) << to_hex(bytes);
    EXPECT_EQ(lnxqchk(prefixed.data() + 1, bytes.size(), LNX_CHECK_PADDED), padded)
        << to_hex(bytes);
  }
  EXPECT_EQ(lnxchk(nullptr, 2), 0);
  EXPECT_EQ(lnxchk(bytes_of(from_hex("00")), 0), 0);
}

TEST(Value, OrderSignAndClassAgreeWithTheValue) {
  RandomNumbers random;
  for (int i = 0; i < 3000; ++i) {
    const std::string a = random.next(-25, 25);
    const std::string b = random.near(a);
    const mpq_class value = exact(a);
    SCOPED_TRACE(number_text(a) + ", " + number_text(b));
    const int order = lnxcmp(bytes_of(a), a.size(), bytes_of(b), b.size());
    ASSERT_EQ((order > 0) - (order < 0), sgn(value - exact(b)));
    ASSERT_EQ(lnxsgn(bytes_of(b), b.size()), sgn(exact(b)));
    ASSERT_EQ(lnxint(bytes_of(a), a.size()), value.get_den() == 1 ? LNX_INTEGER : LNX_FRACTIONAL);
    ASSERT_EQ(unary(lnxneg, number_text(a)), number_text(nearest(-value)));
    ASSERT_EQ(unary(lnxabs, number_text(a)), number_text(nearest(abs(value))));
  }
  EXPECT_EQ(unary(lnxneg, "inf"), "-inf");
  EXPECT_EQ(unary(lnxabs, "-inf"), "inf");
  EXPECT_EQ(unary(lnxneg, "0"), "0");
  EXPECT_EQ(lnxint(bytes_of(number("inf")), 2), LNX_POSITIVE_INFINITY);
  EXPECT_EQ(lnxint(bytes_of(number("-inf")), 1), LNX_NEGATIVE_INFINITY);
}

TEST(Value, CopyAddsTheLengthByteInPlace) {
  uint8_t bytes[4] = {0x3E, 0x64, 0x66};
  // Source and target overlap, so the bytes have to move up before the length goes in front: 3E 64
  // 66 becomes 03 3E 64 66.
  lnxcopy(bytes, 3, bytes, nullptr);
  EXPECT_EQ(memcmp(bytes, *lnxqgtneg1(), 4), 0);
}

TEST(Digits, UnpackAndPackAgain) {
  const std::string value = number("-1200.05");
  int32_t digits[23] = {};
  int32_t exponent = 0;
  int32_t* start = nullptr;
  int32_t* end = nullptr;
  EXPECT_EQ(lnxqosb(bytes_of(value), value.size(), digits, &exponent, &start, &end), 0);
  EXPECT_EQ(std::vector(start, end), (std::vector{12, 0, 5}));
  NumberResult result;
  lnxqsbo(result.data(), &result.length, 0, exponent + 1, digits, end + 2);
  EXPECT_EQ(result.text(), "-1200.05");

  std::fill_n(digits, 23, 99);
  // Rounding 23 digits of 99 carries out of the first one, and at exponent 62 that gives infinity.
  lnxqsbo(result.data(), &result.length, 1, 62, digits, digits + 23);
  EXPECT_EQ(result.text(), "inf");

  const ExactBuffer record(6);
  EXPECT_EQ(lnxqgnm(record.data(), record.size(), bytes_of(value), value.size()), 1);
  EXPECT_EQ(to_hex(record.text()), "03 42 0C 00 05 00");
  lnxqgnm(record.data(), record.size(), bytes_of(number("-inf")), 1);
  EXPECT_EQ(to_hex(record.text(3)), "01 7F 64");
}

TEST(Digits, CarryRunsLeftThroughNines) {
  uint8_t digits[] = {'1', '9', '9' + 1};
  // The last place stands for ten, so the carry makes 200 of it, and the result points behind the
  // 2, where the zeros begin. With nines alone the carry leaves the front, which gives null.
  EXPECT_EQ(LnxqdCarry(digits + 2, digits, '0'), digits + 1);
  EXPECT_EQ(digits[0], '2');
  uint8_t nines[] = {0xF9, 0xF9 + 1};
  EXPECT_EQ(LnxqdCarry(nines + 1, nines, 0xF0), nullptr);
}

}  // namespace
}  // namespace tessel::test
