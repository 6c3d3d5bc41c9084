// Number format models, for NUMBER and for doubles: the two agree but for a few corners.
#include <gtest/gtest.h>
#include <tesselcore/binary_float_text.h>
#include <tesselcore/locale_settings.h>

#include <cmath>

#include "reference.h"
#include "support/locale.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

TEST(ModelCompiler, FillsTheDescriptor) {
  const struct {
    std::string model;
    uint32_t flags;
    // For "999,999.99" the width 0B is eleven: a sign, six digits, a comma, a period and two
    // places. A group entry counts the digits before the separator, with the high bit set for G:
    // "9,9" would give 01, while "s9g9G99d9" gives 81 and 82. The least counts come from the
    // zeros: "FM909.0009" needs two digits and three places.
    std::string fields;  // digits, places, width, least digits, least places, groups
  } cases[] = {
      {"999,999.99", 0x60080, "06 02 0B 00 02 03 00"},
      {"FM909.0009", 0x20080, "03 04 09 02 03 00 00"},
      {"s9g9G99d9", 0x40180, "04 01 09 00 01 81 82"},
      {"FM9V99", 0x1010080, "01 02 04 00 02 00 00"},
      {"099.9EEEE", 0x600C0, "01 01 09 01 01 00 00"},
      {"FML9", 0x10480, "01 00 0C 00 00 00 00"},
      {"9CPR", 0x58884, "01 00 0A 00 00 00 00"},
      {"9U95MI", 0x941081, "01 02 0E 00 02 00 00"},
      {"0xxX", 0x254080, "04 00 05 04 00 00 00"},
      {"tme", 0x4000C0, "00 00 40 00 00 00 00"},
      {"FMrn", 0x6080, "00 00 0F 00 00 00 00"},
      {"EDate", 0x400B0, "00 00 08 00 00 00 00"},
      {"", 0x50080, "00 00 01 00 00 00 00"},
      {repeated("9,", 31) + "9", 0x50080, "20 00 40 00 00 01 02"},
  };
  for (const auto& [model, flags, fields] : cases) {
    const ExactBuffer text(model);
    lnxfmt format{};
    EXPECT_EQ(lnxpfl(text.data(), text.size(), &format, nullptr), 0) << model;
    EXPECT_EQ(format.flags, flags) << model;
    // Reads seven bytes straight from the descriptor, so it depends on these fields being single
    // bytes that follow one another in this order.
    EXPECT_EQ(to_hex({reinterpret_cast<char*>(&format.integer_digits), 7}), fields) << model;
  }
}

TEST(ModelCompiler, RefusesWhatContradicts) {
  // The rows mix literal separators with local ones, repeat or misplace an element, or go past a
  // limit. Thirty-one commas are accepted in the test above; thirty-two are refused here.
  const std::string models[] = {"9,999D99",
                                "9G999.99",
                                "9,9G9",
                                ",9",
                                "9.9,9",
                                "9..9",
                                "9,999EEEE",
                                "9EeEE",
                                "9EEE",
                                ".9EEEE",
                                "9EEEE9",
                                "9EEEE,",
                                "RNX",
                                "9RN",
                                "TMX",
                                "09X",
                                "X9",
                                "XS",
                                "9599",
                                "95.9",
                                "5L9",
                                "$L9",
                                "$$",
                                "BB",
                                "S9S",
                                "S9MI",
                                "9S9",
                                "9PRS",
                                "9F",
                                "F9",
                                "9,9L9",
                                "9M",
                                "FMFM9",
                                "9FM",
                                "date9",
                                "9 9",
                                repeated("9,", 32) + "9",
                                repeated("9", 257),
                                "9" + repeated(",", 40)};
  const Locale locale;
  for (const std::string& model : models) {
    const ExactBuffer text(model);
    lnxfmt format;
    EXPECT_EQ(lnxpfl(text.data(), text.size(), &format, locale.handle()), 1) << model;
    // A refused model still fills the descriptor, with the valid flag clear and a fixed width.
    // Code that ignores the status, as compile() below does, can therefore go on to write and gets
    // a field of "#".
    EXPECT_EQ(format.flags & LNX_FORMAT_VALID, 0U);
    EXPECT_EQ(format.width, LNX_FORMAT_INVALID_WIDTH);
  }
  EXPECT_EQ(lnxgfs("9,999", locale.handle()), 6U);
  EXPECT_EQ(lnxgfsg("9,999", nullptr, locale.glo()), 6U);
  EXPECT_EQ(lnxgfs("9,999", nullptr), 10U);
}

class Models : public testing::TestWithParam<const char*> {
 protected:
  Models() { locale.set(LX_ITEM_CURRENCY, locale.encode("kr")); }

  static lnxfmt compile(std::string_view model) {
    // The status is dropped on purpose of the "9..9" row, which needs the descriptor of a refused
    // model.
    lnxfmt format;
    lnxpfl(model.data(), model.size(), &format, nullptr);
    return format;
  }

  std::string write_number(std::string_view value, std::string_view model) {
    const lnxfmt format = compile(model);
    const ExactBuffer bytes(number(value));
    const ExactBuffer out(format.width * unit);
    return locale.decode(
        out.text(lnxnft(bytes.data(), bytes.size(), &format, out.data(), locale.handle())));
  }

  // The size counts characters, not bytes; 0 stands for the width of the model.
  std::string write_double(double value, std::string_view model, int size = 0) {
    const lnxfmt format = compile(model);
    const ExactBuffer out((size != 0 ? size : format.width) * unit);
    return locale.decode(out.text(slfpd2fs(nullptr, out.data(), static_cast<int>(out.size()),
                                           &format, locale.handle(), locale.glo(), value)));
  }

  // "refused", or the value, on which both readers must agree.
  std::string read(std::string_view text, std::string_view model) {
    const lnxfmt format = compile(model);
    const ExactBuffer input(locale.encode(text));
    // The length starts at 9 so that a refusal has to set it to 0 to be noticed. "half refused"
    // means that one of the two readers left its output as if a value had been read.
    NumberResult result{.length = 9};
    const size_t consumed =
        lnxfcn(input.data(), input.size(), &format, result.data(), &result.length, locale.handle());
    double value = 0;
    EXPECT_EQ(slfpfs2d(nullptr, &value, input.data(), input.size(), &format, locale.handle(),
                       locale.glo()),
              consumed);
    if (consumed == 0) return result.length == 0 && std::isnan(value) ? "refused" : "half refused";
    EXPECT_EQ(consumed, input.size());
    EXPECT_EQ(value, std::stod(result.text()));
    return result.text();
  }

  // Must stay declared before unit, whose initializer encodes a digit through it; members are
  // initialized in the order of their declaration.
  Locale locale{GetParam()};
  const size_t unit = locale.encode("0").size();
};

INSTANTIATE_TEST_SUITE_P(Sets, Models, testing::Values(".AL32UTF8", ".IBM037", ".AL16UTF16"));

TEST_P(Models, LayOutNumbersAndDoublesAlike) {
  // Rows to know before changing anything: a final 5 rounds the last place to a multiple of five,
  // so 1.32 by "9.5" gives 1.5 and 9.8 would become 10.0, which does not fit. Ties go away from
  // zero, 0.0625 to .063. A value that grows a digit by rounding, 999.5 by "999", fills the field
  // with "#", one more than the digits because of the sign.
  const struct {
    const char *value, *model, *text;
  } cases[] = {
      {"1234.5", "999,999.99", "   1,234.50"},
      {"1234.5", "FM999G999D99", "1,234.5"},
      {"234.5", "FM9,990.00", "234.50"},
      {"5", "0,000", " 0,005"},
      {"-1234.5", "9999.9PR", "<1234.5>"},
      {"1234.5", "9999.9PT", " 1234.5 "},
      {"-1.5", "FM9.9PT", "(1.5)"},
      {"-1234.5", "9999.9MI", "1234.5-"},
      {"12", "S999", " +12"},
      {"-12", "$999S", " $12-"},
      {"-5", "L9", "        -kr5"},
      {"1.25", "FM9C99", "1USD25"},
      {"5", "FM9LS", "5kr+"},
      {"0.0625", "9.999", "  .063"},
      {"0", "9.99", "  .00"},
      {"0", "FM9.99", "0."},
      {"0.001", "B9.99", "     "},
      {"0", "FMB9.99", ""},
      {"0.0001", ".99", " .00"},
      {"12.34", "99V99", " 1234"},
      {"12345", "999", "####"},
      {"999.5", "999", "####"},
      {"inf", "9", "##"},
      {"-inf", "9", "##"},
      {"1", "9..9", "##########"},
      {"1234.5678", "9.99EEEE", "  1.23E+03"},
      {"-9.96E-101", "9.9EEEE", "-1.0E-100"},
      {"0", "FM9.0EEEE", ".0E+00"},
      {"1.32", "9.5", " 1.5"},
      {"1.2", "9.5", " 1.0"},
      {"9.8", "9.5", "####"},
      {"128", "995", " 130"},
      {"1.31", "FM9.95", "1.30"},
      {"0.5", "TM", ".5"},
      {"-1.5", "TM9", "-1.5"},
      {"0", "TM", "0"},
      {"123", "TME", "1.23E+02"},
      {"1E100", "TM", "1E+100"},
      {"254.6", "xx", " ff"},
      {"255", "0XXX", " 00FF"},
      {"0", "FMXX", "0"},
      {"256", "XX", "###"},
      {"-1", "XX", "###"},
      {"1994", "RN", "        MCMXCIV"},
      {"3.6", "FMrn", "iv"},
      {"4000", "RN", "###############"},
  };
  for (const auto& [value, model, text] : cases) {
    EXPECT_EQ(write_number(value, model), text) << value << " by " << model;
    EXPECT_EQ(write_double(std::stod(value), model), text) << value << " by " << model;
  }
}

TEST_P(Models, ReadTheirOwnCommasBesideADecimalCommaOnlyInPlace) {
  locale.set(LX_ITEM_NUMERIC_CHARACTERS, locale.encode(",."));
  // The decimal character is now the comma that the model also uses to separate groups. "1,234"
  // passes because the comma stands where the model has one, and a last comma may end the number.
  // "1,5" would need a place that the model lacks. With G the comma is never a separator, so the
  // same "1,234" is refused.
  EXPECT_EQ(read("1,234", "9,999"), "1234");
  EXPECT_EQ(read("1.234", "9,999"), "1234");
  EXPECT_EQ(read("12,", "9,999"), "12");
  EXPECT_EQ(read("1,5", "9,999"), "refused");
  EXPECT_EQ(read("1,23,4", "9,999"), "refused");
  EXPECT_EQ(read("1,234", "9G999"), "refused");
}

TEST_P(Models, WhereNumbersAndDoublesDiffer) {
  // A negative value that rounds to zero loses its sign as a NUMBER and keeps it as a double.
  EXPECT_EQ(write_number("-0.001", "9.99"), "  .00");
  EXPECT_EQ(write_double(-0.001, "9.99"), " -.00");
  // The value is 2^63. As a NUMBER it still has a hexadecimal form; for a double this is the first
  // power of two that is refused, and for a float below it is 2^31.
  EXPECT_EQ(write_number("9223372036854775808", "FM" + repeated("X", 20)), "8000000000000000");
  EXPECT_EQ(write_double(0x1p63, repeated("X", 20)), repeated("#", 21));
  // Rounded to one digit the largest number would become 1E126, which no NUMBER can hold, whereas
  // a double goes on.
  EXPECT_EQ(write_number(kLargest, "9EEEE"), "#######");
  EXPECT_EQ(write_double(1e300, "9EEEE"), " 1E+300");
  EXPECT_EQ(write_number("1.38", "FM9.95"), "1.4");
  EXPECT_EQ(write_double(1.38, "FM9.95"), "1.40");
  EXPECT_EQ(write_double(9.98, "FM99.95"), "10.00");
  // Three characters are fewer than the four that the model needs, and the field given is filled,
  // not exceeded.
  EXPECT_EQ(write_double(1, "999", 3), "###");
  EXPECT_EQ(write_double(NAN, "9"), "##");

  const lnxfmt hex = compile(repeated("X", 9));
  const ExactBuffer out(hex.width * unit);
  const auto write_float = [&](float x) {
    return locale.decode(out.text(slfpf2fs(nullptr, out.data(), static_cast<int>(out.size()), &hex,
                                           locale.handle(), locale.glo(), x)));
  };
  EXPECT_EQ(write_float(0x1p30F), "  40000000");
  EXPECT_EQ(write_float(0x1p31F), "##########");

  const lnxfmt grouped = compile("9,9.9");
  // Forty commas between two digits are too many for the NUMBER reader, while the one for
  // canonical floats passes over them and reads 15.0.
  const ExactBuffer text(locale.encode("1" + repeated(",", 40) + "5.0"));
  lnxnum value[LNX_PREFIXED_SIZE];
  EXPECT_EQ(lnxfcn(text.data(), text.size(), &grouped, value, nullptr, locale.handle()), 0U);
  const ExactBuffer canonical(LFP_FLOAT_SIZE);
  size_t consumed = 0;
  lfpfs2cf(nullptr, canonical.data(), &consumed, text.data(), text.size(), &grouped,
           locale.handle(), locale.glo());
  EXPECT_EQ(consumed, text.size());
  // 15 is 41 70 00 00 as an IEEE float; the canonical form sets the top bit of a positive value.
  EXPECT_EQ(to_hex(canonical.text()), "C1 70 00 00");  // 15
}

TEST_P(Models, WriteDayNumbersAsDates) {
  locale.set(LX_ITEM_DATE_FORMAT, locale.encode("Q"));  // which no DATE context takes
  // The value is a Julian day number: 2451545 is the first of January 2000, and 59 days later
  // comes the 29th of February. "edate" puts the day first, and a fraction does not move the date.
  // 5373485 is the day after the end of the year 9999.
  EXPECT_EQ(write_number("2451604", "date"), "02/29/00");
  EXPECT_EQ(write_number("2451604.5", "edate"), "29/02/00");
  for (const char* outside : {"0", "5373485", "1E30"})
    EXPECT_EQ(write_number(outside, "date"), "########");
}

TEST_P(Models, ReadOnlyWhatMatchesFromEndToEnd) {
  // Without FM the place of a trailing sign must be there, so "12" fails by "99MI" but passes by
  // "FM99MI". Blanks mean zero for a B model only at full width, five for "B9.99". With a final 5
  // in the model the last digit must be a multiple of five, which 12.35 satisfies and 12.34 does
  // not. Currency letters match in either case.
  const struct {
    const char *text, *model, *value;
  } cases[] = {
      {"  1,234.50", "9,999.99", "1234.5"},
      {"234", "9G999", "234"},
      {"1234.50", "9,999.99", "refused"},
      {"12,34.50", "9,999.99", "refused"},
      {"1,2,34.50", "9,999.99", "1234.5"},
      {"1.567", "9.99", "refused"},
      {"123", "99", "refused"},
      {"5", "00", "refused"},
      {"1.5 ", "9.9", "refused"},
      {"<12.50>", "99.99PR", "-12.5"},
      {"<12.50", "99.99PR", "refused"},
      {"12.50)", "99.99PT", "refused"},
      {"12.50-", "99.99MI", "-12.5"},
      {"12.50 ", "99.99MI", "12.5"},
      {"12.50x", "99.99MI", "refused"},
      {"12", "99MI", "refused"},
      {"12", "FM99MI", "12"},
      {"+12", "S99", "12"},
      {"12", "99S", "refused"},
      {"+12", "99", "refused"},
      {"-$12", "$999", "-12"},
      {"12", "$999", "refused"},
      {"KR5", "L9", "5"},
      {"5KR", "9L", "refused"},
      {"1USD25-", "9C99S", "-1.25"},
      {"kr", "L9", "refused"},
      {"1.23e-03", "9.99EEEE", "0.00123"},
      {"E+03", "9.99EEEE", "refused"},
      {"1.5E", "9.99EEEE", "refused"},
      {"fF", "XX", "255"},
      {"f.", "XX", "refused"},
      {"-f", "XX", "refused"},
      {"     ", "B9.99", "0"},
      {"    ", "B9.99", "refused"},
      {".", "FM.99", "0"},
      {"12.35", "99.95", "12.35"},
      {"12.34", "99.95", "refused"},
      {"12", "9V9", "refused"},
  };
  for (const auto& [text, model, value] : cases) {
    EXPECT_EQ(read(text, model), value) << text << " by " << model;
  }
}

TEST_P(Models, UseTheHandlesOwnSymbols) {
  locale.set(LX_ITEM_NUMERIC_CHARACTERS, locale.encode(",."));
  locale.set(LX_ITEM_DUAL_CURRENCY, locale.encode("£"));
  EXPECT_EQ(write_number("1234.5", "FMU9G999D00"), "£1.234,50");
  EXPECT_EQ(write_double(1234.5, "FMU9G999D00"), "£1.234,50");
  EXPECT_EQ(read("£1.234,50", "U9G999D00"), "1234.5");
  EXPECT_EQ(read("1,234.50", "9,999.00"), "1234.5");
  // The blank belongs to the currency, so at least one has to stand before the pound sign; further
  // ones are padding.
  locale.set(LX_ITEM_CURRENCY, locale.encode(" £"));
  EXPECT_EQ(read("   £5", "L9"), "5");
  EXPECT_EQ(read(" - £5", "L9"), "-5");
  EXPECT_EQ(read("£5", "L9"), "refused");

  // Apart from its two marks the item is zero, so what gets loaded is a currency of no length. L
  // then prints nothing and asks for nothing when reading.
  lxitm without_currency{};
  without_currency.valid = without_currency.has_currency = 1;
  ASSERT_TRUE(lxhlod(locale.handle(), &without_currency, locale.glo()));
  EXPECT_EQ(write_number("5", "FML9"), "5");
  EXPECT_EQ(read("5", "L9"), "5");
}

TEST_P(Models, RefuseTextsBeyondTheirBuffers) {
  const lnxfmt format = compile("9EEEEMI");
  // The text is exactly 2048 bytes long in either kind of set, which makes 1024 characters in
  // AL16UTF16. The reader for doubles takes that many characters but not 2048; the NUMBER reader
  // refuses both.
  const ExactBuffer text(locale.encode("1E" + repeated("0", 2048 / unit - 4) + "1-"));
  double value = 0;
  EXPECT_EQ(
      slfpfs2d(nullptr, &value, text.data(), text.size(), &format, locale.handle(), locale.glo()),
      unit == 1 ? 0U : 2048U);
  lnxnum out[LNX_PREFIXED_SIZE];
  EXPECT_EQ(lnxfcn(text.data(), text.size(), &format, out, nullptr, locale.handle()), 0U);
}

// A separator that is not one byte in UTF-8 gives way to the territory's.
TEST(ModelTexts, NeverHoldHalfOfASymbol) {
  const struct {
    const char *symbols, *model, *text;
  } cases[] = {{",\u00A0", "9G999D9", " 1.234,5"},
               {",\u00A0", "9999D9", " 1234,5"},
               {"·,", "9999D9", " 1234.5"},
               {"·,", "9,999.9", " 1,234.5"}};
  const std::string value = number("1234.5");
  for (const auto& [symbols, model, text] : cases) {
    Locale utf16(".AL16UTF16");
    utf16.set(LX_ITEM_NUMERIC_CHARACTERS, utf16.encode(symbols));
    // The model is passed without a length, so in UTF-16 it has to end with a whole zero
    // character, two bytes.
    const std::string terminated = utf16.encode(model) + std::string(2, '\0');
    // Sixteen bytes hold eight UTF-16 characters, just what " 1.234,5" takes. A longer row needs a
    // larger buffer.
    char out[16];
    const int length =
        lnxnfn(bytes_of(value), value.size(), terminated.data(), out, utf16.handle());
    EXPECT_EQ(utf16.decode(std::string(out, length)), text) << model;
  }
}

TEST(ModelTexts, AreRefusedWhenTheHandleCannotGiveItsCurrency) {
  const Locale locale;
  // Changes the character set that the handle reports. A model without a currency still prints as
  // before, while L gives nothing but "#".
  lxhnmod(locale.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, locale.glo());
  char out[40];
  EXPECT_EQ(std::string(out, lnxnfn(*lnxqgtten(), 0, "FM99", out, locale.handle())), "10");
  const int length = lnxnfn(*lnxqgtten(), 0, "FM99L", out, locale.handle());
  EXPECT_EQ(std::string(out, length), repeated("#", length));
}

// This sort ignores the dollar sign, and signs.
TEST(ModelTexts, HaveNoSignInPlaceOfTheCurrencyWhateverTheSort) {
  Locale locale;
  // A comparison that ignores the dollar sign would find the currency even where it is absent, and
  // one that ignores signs could take the minus for it. A text without "$" in its place must be
  // refused, which leaves an empty result that prints as "invalid: ".
  locale.set(LX_ITEM_SORT, "CODED_JAPANESE");
  const struct {
    const char *model, *text, *value;
  } cases[] = {{"FM99LMI", "12$-", "-12"},
               {"FM99LMI", "12-", "invalid: "},
               {"FML99MI", "$12-", "-12"},
               {"FML99MI", "-12", "invalid: "}};
  for (const auto& [model, text, value] : cases) {
    lnxfmt format;
    ASSERT_EQ(lnxpfl(model, std::strlen(model), &format, nullptr), 0);
    NumberResult result;
    lnxfcn(text, std::strlen(text), &format, result.data(), &result.length, locale.handle());
    EXPECT_EQ(result.text(), value) << text;
  }
}

TEST(ModelTexts, CloseTheShiftStateAndComeAsUtf16) {
  Locale shifted(".IBM930");
  // IBM930 switches to double-byte characters with one shift code and back with another, so a text
  // that ends in this currency has to end with the code that switches back.
  shifted.set(LX_ITEM_CURRENCY, shifted.encode("円"));
  char out[40];
  const int length = lnxnfn(*lnxqgtten(), 0, "FM99L", out, shifted.handle());
  EXPECT_EQ(std::string(out, length), shifted.encode("10円"));

  const Locale utf16(".AL16UTF16");
  const std::string model = utf16.encode("99.0") + std::string(2, '\0');
  // The result counts bytes: a sign, three digits and a period make five characters of two bytes.
  EXPECT_EQ(lnxgfs(model.data(), utf16.handle()), 10U);
  // A warning left over from another call must be cleared by one that succeeds, or the caller
  // would take it for its own.
  utf16.glo()->lxgloloc.lxlocwarn = LX_WARNING_REPLACED;  // by an earlier call
  EXPECT_EQ(std::string(out, lnxnfn(*lnxqgtten(), 0, model.data(), out, utf16.handle())),
            utf16.encode(" 10.0"));
  EXPECT_EQ(utf16.results().lxlocwarn, LX_WARNING_NONE);
  EXPECT_EQ(std::string(out, lnxnfn(*lnxqgtten(), 0, "99D0", out, nullptr)), " 10.0");
}

}  // namespace
}  // namespace tessel::test
