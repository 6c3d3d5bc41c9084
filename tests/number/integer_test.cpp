/*
 * Checks the conversions between decimal numbers and integers: native ones of up to eight bytes,
 * big-endian byte strings, and 16-byte two's complement. Expected values come from GMP or
 * std::to_string, and results go back through the opposite conversion where one exists.
 * check_limits() runs the same sequence for a list of types, with to_integer() returning value and
 * status together.
 */
#include <gtest/gtest.h>
#include <tesselcore/number.h>

#include <limits>

#include "reference.h"

namespace tessel::test {
namespace {

template <typename T>
std::pair<T, int> to_integer(std::string_view text, uint32_t kind) {
  const ExactBuffer value(number(text));
  const ExactBuffer out(sizeof(T));
  const int status = lnxsni(value.data(), value.size(), out.data(), sizeof(T), kind);
  return {*out.as<T>(), status};
}

template <typename T>
void check_limits(uint32_t kind) {
  const T lowest = kind == LNX_SIGNED ? std::numeric_limits<T>::min() : 0;
  const T highest = std::numeric_limits<T>::max();
  for (const T value : {lowest, highest, T{100}, static_cast<T>(highest / 7)}) {
    NumberResult result;
    EXPECT_EQ(lnxmin(&value, sizeof value, kind, result.data(), &result.length), LNX_OK);
    EXPECT_EQ(result.text(), std::to_string(value));
    // A fraction is cut off toward zero without a status, even at the limits: "-128.9" still gives
    // -128 for an int8_t. Zero is left out because a value between -1 and 1 other than 0 counts as
    // underflow, as "-0.5" does below.
    if (value != 0) {
      EXPECT_EQ(to_integer<T>(result.text() + ".9", kind), std::pair(value, 0));
    }
  }
  const mpz_class above = mpz_class(std::to_string(highest)) + 1;
  const mpz_class below = mpz_class(std::to_string(lowest)) - 1;
  for (const std::string& text : {above.get_str(), std::string("1E125"), std::string("inf")}) {
    EXPECT_EQ(to_integer<T>(text, kind), (std::pair<T, int>(highest, LNX_INT_OVERFLOW))) << text;
  }
  for (const std::string& text : {below.get_str(), std::string("-1E64"), std::string("-inf")}) {
    EXPECT_EQ(to_integer<T>(text, kind), (std::pair<T, int>(lowest, LNX_INT_OVERFLOW))) << text;
  }
  EXPECT_EQ(to_integer<T>("-0.5", kind), (std::pair<T, int>(0, LNX_INT_UNDERFLOW)));
}

TEST(NativeIntegers, ConvertUpToTheirLimitsAndSaturate) {
  check_limits<uint8_t>(LNX_UNSIGNED);
  check_limits<uint32_t>(LNX_UNSIGNED);
  check_limits<uint64_t>(LNX_UNSIGNED);
  check_limits<int16_t>(LNX_NON_NEGATIVE);
  check_limits<int8_t>(LNX_SIGNED);
  check_limits<int32_t>(LNX_SIGNED);
  check_limits<int64_t>(LNX_SIGNED);
}

TEST(NativeIntegers, WrapOnRequestAndRefuseUnknownTypes) {
  // Wrapping keeps the low bits of the magnitude and then applies the sign: 300 - 256 is 44, and
  // 200 keeps seven bits, 72, which gives -72. The non-negative kind drops the sign. 1E20 less
  // five times 2^64 is 7766279631452241920.
  EXPECT_EQ(to_integer<uint8_t>("300", LNX_WRAP).first, 44);
  EXPECT_EQ(to_integer<int8_t>("-200", LNX_WRAP + LNX_SIGNED).first, -72);
  EXPECT_EQ(to_integer<int16_t>("-5", LNX_WRAP + LNX_NON_NEGATIVE).first, 5);
  EXPECT_EQ(to_integer<uint64_t>("1E20", LNX_WRAP).first, 7766279631452241920U);
  EXPECT_EQ(to_integer<int64_t>("1", LNX_NON_NEGATIVE).second, LNX_INT_BAD_TYPE);
  EXPECT_EQ(lnxmin("abc", 3, LNX_SIGNED, nullptr, nullptr), LNX_INT_BAD_TYPE);
}

std::string big_endian(const mpz_class& value) {
  // GMP counts one binary digit for zero but exports no bytes for it, so the prefilled '\0' is
  // what makes zero a single zero byte. The sign is not exported.
  std::string bytes((mpz_sizeinbase(value.get_mpz_t(), 2) + 7) / 8, '\0');
  mpz_export(bytes.data(), nullptr, 1, 1, 0, 0, value.get_mpz_t());
  return bytes;
}

TEST(LongIntegers, BigEndianFormIsMinimalAndEndsAtFortyDigits) {
  RandomNumbers random;
  for (int i = 0; i < 1000; ++i) {
    const mpz_class value = i == 0 ? mpz_class() : mpz_class(abs(exact(random.next(0, 62))));
    const std::string bytes = nearest(value);
    const std::string expected = big_endian(value);
    const ExactBuffer out(expected.size());
    ASSERT_EQ(lnxn2r(bytes_of(bytes), bytes.size(), out.data(), out.size() - 1), 0U);
    ASSERT_EQ(lnxn2r(bytes_of(bytes), bytes.size(), out.data(), out.size()), out.size());
    ASSERT_EQ(out.text(), expected);

    NumberResult back;
    const ptrdiff_t length =
        lnxr2n(bytes_of('\0' + expected), out.size() + 1, back.data(), &back.length);
    // The extra zero byte in front must not matter. From 1E40 on the conversion returns length 0,
    // although lnxn2r() above still writes such values.
    ASSERT_EQ(back.buffer.text(length), value < power_of_ten(40) ? bytes : "");
  }
  uint8_t out[64];
  for (const char* refused : {"1.5", "-1", "inf"}) {
    EXPECT_EQ(lnxn2r(bytes_of(number(refused)), number(refused).size(), out, sizeof out), 0U);
  }
  EXPECT_EQ(lnxr2n(bytes_of(std::string(500, '\xFF')), 500, out, nullptr), 0);
}

TEST(LongIntegers, SixteenBytesReachBothLimits) {
  const mpz_class limit = mpz_class(1) << 127;
  const mpz_class values[] = {0, -1, 256, limit - 1, -limit, limit, -limit - 1, limit * 29};
  for (const mpz_class& value : values) {
    const std::string bytes = nearest(value);
    const ExactBuffer out(16);
    const bool fits = value >= -limit && value < limit;
    ASSERT_EQ(lnxnba(bytes_of(bytes), bytes.size(), out.data()), fits ? 0 : 1) << value;
    if (!fits) continue;
    // Adding 2^129 makes the value positive without touching its low 128 bits and gives 17 bytes.
    // For -1 these are 01 and sixteen FF; taking sixteen from the back yields the little-endian
    // form and drops the 01.
    const std::string expected = big_endian(value + 4 * limit);
    EXPECT_EQ(out.text(), std::string(expected.rbegin(), expected.rbegin() + 16));
    NumberResult back;
    lnxban(out.data(), back.data(), &back.length);
    EXPECT_EQ(back.bytes(), bytes);
  }
}

}  // namespace
}  // namespace tessel::test
