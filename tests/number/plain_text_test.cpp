/*
 * Checks the conversions between NUMBER bytes and plain text in both directions. The parameterised
 * tests share a fixture whose `read` and `write` encode text into the set under test, call the
 * library and turn byte counts back into characters, so one table of expectations serves sets of
 * one and two bytes per digit. The later tests switch a handle's character set after its creation,
 * pass null or zero arguments, and compare hexadecimal conversion with GMP integers.
 */
#include <gtest/gtest.h>
#include <tesselcore/binary_float_text.h>

#include "reference.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// Every case runs in each kind of character set.
class PlainText : public testing::TestWithParam<const char*> {
 protected:
  // The value and the characters consumed; a negative precision or scale is none.
  std::pair<std::string, size_t> read(std::string_view text, int precision = -1, int scale = -1) {
    const ExactBuffer input(locale.encode(text));
    NumberResult result;
    size_t consumed = 99;
    lnxcpn(input.data(), input.size(), result.data(), &result.length, precision >= 0, precision,
           scale >= 0, scale, &consumed, locale.handle());
    return {result.text(), consumed / unit};
  }

  // The sign of `size` is passed on to the library, where the cases below show a negative one
  // giving scientific notation, while the buffer is sized by its magnitude. Only the first
  // `written` bytes of the field are decoded.
  std::pair<std::string, int> write(std::string_view value, int size, int pad = 0) {
    const ExactBuffer bytes(number(value));
    const ExactBuffer field(std::abs(size) * unit);
    uint32_t written = 0;
    const int status = lnxn2copt(bytes.data(), bytes.size(), field.data(), size * unit,
                                 locale.handle(), &written, pad);
    return {locale.decode(field.text(written)), status};
  }

  Locale locale{GetParam()};
  // Declared after `locale`, which its initialiser uses. It is a signed int so that `size * unit`
  // stays negative for a negative size.
  const int unit = static_cast<int>(locale.encode("0").size());
};

INSTANTIATE_TEST_SUITE_P(Sets, PlainText, testing::Values(".AL32UTF8", ".IBM037", ".AL16UTF16"));

TEST_P(PlainText, IsReadAsFarAsItIsANumber) {
  // These 39 digits follow a leading 1 to make 40. A value keeps 20 base-100 digits, so the
  // position of the decimal point matters: 0.1234… pairs up as 12, 34 … 90 and the extra 5 counts
  // as 50, rounding the end up to 91, while 1.2345… starts with the pair 01 and its remainder 05
  // is dropped.
  const std::string digits = "234567890123456789012345678901234567890";
  const struct {
    std::string text, value;
    // `consumed` is what the reader takes and `measured` what the scanner reports. They part at an
    // unfinished exponent: in "12E   " the reader stops after 12, but the scanner counts the E and
    // the spaces too.
    size_t consumed, measured;
  } cases[] = {
      {"  -12.3400E+2  ", "-1234", 15, 15},
      {"12é", "12", 2, 2},
      {"+007.e01 x", "70", 9, 9},
      {"1E", "1", 1, 2},
      {"1e+", "1", 1, 3},
      {"12E   ", "12", 2, 6},
      {"5E+ ", "5", 1, 4},
      {"5 EUR", "5", 2, 2},
      {"5EUR", "5", 1, 2},
      {".", "0", 0, 0},
      {" +", "0", 0, 0},
      {"E5", "0", 0, 0},
      {"-.000", "0", 5, 5},
      {"0.1" + digits + "5", "0.1" + digits.substr(0, 38) + "1", 43, 43},
      {"1." + digits + "5", "1." + digits.substr(0, 38), 42, 42},
      {std::string(41, '9'), "1E41", 41, 41},
      {"0." + std::string(3000, '0') + "1", "0", 3003, 3003},
      {"1" + std::string(1000, '0') + "E-1000", "1", 1007, 1007},
      {"-." + std::string(1999, '0') + "25E2000", "-2.5", 2008, 2008},
      {"-1E126", "-inf", 6, 6},
      {"1E-131", "0", 6, 6},
      {"1E99999999999999999999999", "inf", 25, 25},
      {"0E9999", "0", 6, 6},
  };
  for (const auto& [text, value, consumed, measured] : cases) {
    EXPECT_EQ(read(text), std::pair(value, consumed)) << text;
    const ExactBuffer input(locale.encode(text));
    EXPECT_EQ(lnxscn(input.data(), input.size(), locale.handle()), measured * unit) << text;
  }
}

TEST_P(PlainText, IsRoundedToAScaleAndHeldToAPrecision) {
  using Read = std::pair<std::string, size_t>;
  EXPECT_EQ(read("1.5", 1), Read("2", 3));
  EXPECT_EQ(read("123.456", 5, 2), Read("123.46", 7));
  // When the integer digits exceed precision minus scale, the rounded value is still delivered but
  // the count drops to 0. Here 4 - 2 allows two integer digits, and 123 needs three.
  EXPECT_EQ(read("123.456", 4, 2), Read("123.46", 0));
  // Rounding comes before that check: 99.995 has two integer digits until it becomes 100.
  EXPECT_EQ(read("99.995", 4, 2), Read("100", 0));
  EXPECT_EQ(read("-0.005", -1, 2), Read("-0.01", 6));
  EXPECT_EQ(read("0.0009", 1, 2), Read("0", 6));
  EXPECT_EQ(read("0", 1, 2), Read("0", 1));
  EXPECT_EQ(read("1.25", -1, INT32_MAX), Read("1.25", 4));
}

TEST_P(PlainText, IsWrittenAsExactlyAsTheFieldAllows) {
  const struct {
    const char* value;
    int size;
    const char* text;
    // Zero when the text fits, otherwise the width that would do: 99999.7 rounds to 100000 and so
    // asks for 6, and 9.96E99 becomes 1.0E+100, which takes 8.
    int needed;
  } cases[] = {
      {"1234.5", 10, "1234.5", 0},
      {"-0.05", 10, "-.05", 0},
      {"100", 3, "100", 0},
      {"1.23456", 4, "1.23", 0},
      {"12.7", 3, "13", 0},
      {"0.7", 1, "1", 0},
      {"-0.0001", 3, "0", 0},
      {"0.0001234", 6, ".00012", 0},
      {"0.00001234", 8, ".0000123", 0},
      {"0.000001234", 8, "1.23E-06", 0},
      {"1234567890", 8, "1.23E+09", 0},
      {"9.999E99", 8, "1.0E+100", 0},
      {"123456", 5, "#####", 6},
      {"99999.7", 4, "####", 6},
      {"-1E100", 8, "########", 9},
      {"9.96E99", 6, "######", 8},
      {"1234.5", -10, "1.2345E+03", 0},
      {"-1E100", -12, "-1.0000E+100", 0},
      {"0", -10, "0E+00", 0},
      {"0", -4, "####", 5},
      {"inf", 1, "~", 0},
      {"-inf", 1, "#", 2},
  };
  for (const auto& [value, size, text, needed] : cases) {
    EXPECT_EQ(write(value, size), std::pair(std::string(text), needed)) << value;
  }
  EXPECT_EQ(write("-1.5", 300, 1).first, std::string(296, ' ') + "-1.5");
}

TEST_P(PlainText, IsTheSameWithAndWithoutPadding) {
  RandomNumbers random;
  for (int i = 0; i < 3000; ++i) {
    const std::string value = number_text(random.next(-2, 26));
    const int size = 1 + i % 56;
    const auto [text, needed] = write(value, size);
    ASSERT_EQ(write(value, size, 1), std::pair(std::string(size - text.size(), ' ') + text, needed))
        << value;
  }
}

TEST_P(PlainText, GoesThereAndBackWithTheHandlesDecimalCharacter) {
  locale.set(LX_ITEM_NUMERIC_CHARACTERS, locale.encode(",."));
  EXPECT_EQ(write("1.5", 9).first, "1,5");
  EXPECT_EQ(read("1.5").second, 1U);
  RandomNumbers random;
  for (int i = 0; i < 1000; ++i) {
    const std::string value = number_text(random.next());
    // 47 positions hold a sign, 40 digits, a decimal character and an exponent such as E-130, so
    // no digit has to be rounded away. 175 leaves room for the smallest values written out, whose
    // last digit can lie 168 places after the decimal character.
    const std::string text = write(value, i % 2 == 0 ? 47 : 175).first;
    ASSERT_EQ(read(text), std::pair(value, text.size())) << text;
  }
}

TEST(PlainTexts, AreReadWholeOrNotAtAllOnceTheHandleIsInUtf16) {
  for (const char* set : {".US7ASCII", ".AL32UTF8", ".IBM037", ".AL16UTF16"}) {
    for (const ub2 id : {LX_CHARSET_UTF16, LX_CHARSET_AL16UTF16LE}) {
      const Locale locale(set);
      // The first text is encoded before `lxhnmod` changes the handle, so it stays in the earlier
      // set; the others are little-endian and big-endian UTF-16. The escape \000 needs all three
      // octal digits, or the 5 after it would join it, and the s suffix keeps the embedded zeros.
      std::vector<std::string> texts = {locale.encode("1.5"), "1\0.\0005\0"s, "\0001\0.\0005"s};
      lxhnmod(locale.handle(), id, LX_ITEM_CHARSET, 0, locale.glo());
      for (const std::string& text : texts) {
        const ExactBuffer input(text);
        NumberResult result;
        size_t consumed = 0;
        lnxcpn(input.data(), input.size(), result.data(), &result.length, 0, 0, 0, 0, &consumed,
               locale.handle());
        const std::string expected = consumed == 0 ? "0" : "1.5";
        EXPECT_EQ(result.text(), expected) << to_hex(text) << " in " << set;
        EXPECT_EQ(lnxscn(input.data(), input.size(), locale.handle()), consumed);

        double value = 0;
        slfps2de(nullptr, nullptr, &value, &consumed, input.data(), input.size(), locale.handle(),
                 locale.glo());
        EXPECT_TRUE(consumed == 0 || value == 1.5) << to_hex(text) << " in " << set;
      }
      // Callers who stay with the earlier set are served.
      if (set != std::string_view(".AL16UTF16")) {
        EXPECT_EQ(lnxscn(texts[0].data(), texts[0].size(), locale.handle()), 3U) << set;
      }
    }
  }
}

TEST(PlainTextArguments, AreCheckedOrOptional) {
  const Locale locale;
  char text[4] = "abc";
  EXPECT_EQ(lnxn2c(bytes_of("\xC1"), 1, text, 3, nullptr), LNX_FAILED);
  EXPECT_STREQ(text, "");
  EXPECT_EQ(lnxn2cg(*lnxqgtten(), 0, text, 3, locale.handle(), nullptr), LNX_NO_GLOBAL_AREA);
  EXPECT_STREQ(text, "###");
  lnxnuc(bytes_of(from_hex("3E 64 66 00 00")), 5, text, 3, nullptr);
  EXPECT_STREQ(text, " -1");

  const Locale utf16(".AL16UTF16");
  lxhnmod(utf16.handle(), LX_CHARSET_AL16UTF16LE, LX_ITEM_CHARSET, 0, utf16.glo());
  EXPECT_EQ(lnxn2c(*lnxqgtten(), 0, text, 4, utf16.handle()), LNX_CONVERSION_FAILED);
  EXPECT_EQ(std::string(text, 4), "\0#\0#"s);

  size_t consumed = 0;
  // A length of 0 makes the first byte the length, so three of the four digits are read. The
  // literal is split because \x would otherwise take the digits 1234 into its escape.
  lnxcpn(
      "\x03"
      "1234",
      0, nullptr, nullptr, 0, 0, 0, 0, &consumed, nullptr);
  EXPECT_EQ(consumed, 3U);
  lnxcpng("1", 1, nullptr, nullptr, 0, 0, 0, 0, &consumed, locale.handle(), nullptr);
  EXPECT_EQ(consumed, 0U);
}

TEST(Hexadecimal, AgreesWithExactIntegers) {
  RandomNumbers random;
  for (int i = 0; i < 500; ++i) {
    const mpz_class value(abs(exact(random.next(-1, 62))));
    const std::string bytes = nearest(value);
    const std::string digits = value.get_str(16);
    const ExactBuffer out(digits.size() + 1);
    const auto write = [&](size_t positions, uint32_t zeros) {
      return out.text(lnxqn2h(bytes_of(bytes), bytes.size(), out.data(), positions, zeros,
                              LNX_FORMAT_CHARACTERS));
    };
    ASSERT_EQ(write(out.size(), 1), "0" + digits);
    ASSERT_EQ(write(out.size(), 0), digits);
    ASSERT_EQ(write(digits.size() - 1, 0), "");

    // Multiplying and adding 1 often yields more digits than a NUMBER holds, so reading the
    // hexadecimal text has to round just as `nearest` does.
    const mpz_class odd = value * 3 + 1;
    const ExactBuffer text(odd.get_str(i % 2 == 0 ? 16 : -16));
    NumberResult back;
    lnxqh2n(text.data(), text.size(), back.data(), &back.length, LNX_FORMAT_CHARACTERS);
    ASSERT_EQ(back.bytes(), nearest(odd));
  }
}

}  // namespace
}  // namespace tessel::test
