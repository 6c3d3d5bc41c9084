// What is printed by a model reads back, in every territory and each kind of set.
#include <gtest/gtest.h>
#include <tesselcore/binary_float_text.h>

#include "reference.h"
#include "support/dates.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// These models hold seven digits before the decimal character, or an exponent with eight places,
// and two places where they have a fraction at all. The values below therefore print without
// rounding; new ones must fit too, or they cannot read back equal.
constexpr const char* kModels[] = {"L9G999G990D99",       "FM9G999G990D99US",  "S0G000G000C99",
                                   "9G999G990D99LMI",     "FMC9,999,990.00PR", "9D99999999EEEE",
                                   "99G999D99999999EEEE", "9,999,990",         "9G999G990MI",
                                   "FM9G999G990L99",      "099999G9G99"};
constexpr std::string_view kValues[] = {"0", "-0.25", "1234.5", "-1234567.75", "1234567"};

std::string print(const std::string& value, const lnxfmt& format, const Locale& locale) {
  // The width counts characters, so it is multiplied by the bytes of one digit in the set: 2 in
  // AL16UTF16, 1 in IBM037.
  const ExactBuffer field(format.width * locale.encode("0").size());
  return field.text(lnxnft(bytes_of(value), value.size(), &format, field.data(), locale.handle()));
}

// Prints and reads by the NUMBER functions, then by those for doubles, and requires the same text
// from both. The decimal must be spelled as number_text() writes it, "-0.25" and not "-.25", since
// the result is compared as text.
void expect_to_read_back(const char* decimal, const lnxfmt& format, const Locale& locale) {
  const ExactBuffer text(print(number(decimal), format, locale));
  SCOPED_TRACE(locale.decode(text.text()));
  NumberResult result;
  EXPECT_EQ(
      lnxfcn(text.data(), text.size(), &format, result.data(), &result.length, locale.handle()),
      text.size());
  EXPECT_EQ(result.text(), decimal);

  const ExactBuffer field(format.width * locale.encode("0").size());
  const size_t length = slfpd2fs(nullptr, field.data(), static_cast<int>(field.size()), &format,
                                 locale.handle(), locale.glo(), std::stod(decimal));
  EXPECT_EQ(field.text(length), text.text());
  double value = 0;
  slfpfs2d(nullptr, &value, text.data(), text.size(), &format, locale.handle(), locale.glo());
  EXPECT_EQ(value, std::stod(decimal));
}

void expect_units_as_bytes(const char* decimal, const lnxfmt& format, const Locale& locale) {
  const std::string value = number(decimal);
  const ExactBuffer units(2 * format.width);
  const size_t count =
      lnxnftu(bytes_of(value), value.size(), &format, units.as<lxuchar>(), locale.handle());
  NumberResult result;
  EXPECT_EQ(
      lnxfcnu(units.as<lxuchar>(), count, &format, result.data(), &result.length, locale.handle()),
      count);
  EXPECT_EQ(result.text(), decimal);

  // The units are 16-bit integers in the order of the machine, while the AL16UTF16 text is
  // big-endian. Swapping the bytes of each pair makes them comparable on a little-endian
  // processor.
  std::string big_endian = units.text(2 * count);
  for (size_t at = 0; at < big_endian.size(); at += 2)
    std::swap(big_endian[at], big_endian[at + 1]);
  EXPECT_EQ(locale.decode(big_endian), locale.decode(print(value, format, locale)));
}

// Users set such currencies beside numeric characters that they begin with.
TEST(Laws, WhatAModelPrintsReadsBackWhenTheCurrencyBeginsLikeASeparator) {
  constexpr const char* kCurrencyModels[] = {"FM9G999G990L", "9G999G990LMI", "9G999G990D99LS",
                                             "9G999G990L99", "9,999,990LPR", "L9G999G990D99"};
  // The first string holds the decimal character and then the group separator; the second is the
  // currency, which starts with one of the two. In the last pair the currency is the separator
  // itself.
  for (const auto& [characters, currency] : {std::pair(", ", " €"),
                                             {", ", ",-"},
                                             {",.", ",-"},
                                             {".'", ".-"},
                                             {".,", ",kr"},
                                             {".,", ","}}) {
    for (const char* set : {".AL32UTF8", ".AL16UTF16", ".IBM1047"}) {
      Locale locale(set);
      const std::string text = locale.encode(currency);
      // A set that lacks a character of the currency, as IBM1047 lacks the euro sign, changes it
      // on the way through and has nothing to test.
      if (locale.decode(text) != currency) continue;
      locale.set(LX_ITEM_NUMERIC_CHARACTERS, locale.encode(characters));
      locale.set(LX_ITEM_CURRENCY, text);
      for (const std::string_view model : kCurrencyModels) {
        SCOPED_TRACE(std::string(model) + set);
        lnxfmt format;
        ASSERT_EQ(lnxpfl(model.data(), model.size(), &format, nullptr), 0);
        for (const char* value : {"-1234567", "-12"}) expect_to_read_back(value, format, locale);
      }
      // L stands in place of the decimal character here, and FM prints no zero before it. With the
      // currency ",-" the text is ",-25", so it opens with the very symbol that resembles a
      // separator.
      lnxfmt no_zero;
      ASSERT_EQ(lnxpfl("FM9L99", 6, &no_zero, nullptr), 0);
      expect_to_read_back("0.25", no_zero, locale);
    }
  }
}

// "g" and "d" stand for the territory's separator and decimal character.
TEST(Laws, WhatPeopleTypeReadsAsWhatItSaysOrIsRefused) {
  constexpr struct {
    std::string_view typed;
    std::string_view value;  // by a model without separators; empty: refused
  } kCases[] = {{"3g99", ""},          {"2g5", ""},
                {"12g50", ""},         {"g5", ""},
                {"g500", ""},          {"0g125", ""},
                {"1g2345", ""},        {"1g234g56", ""},
                {"1g2g345", ""},       {"12g34", ""},
                {"1250g500", ""},      {"1250g500g250", ""},
                {"1250g500d", ""},     {"1250g", "1250"},
                {"-2g5", ""},          {"1g234", "1234"},
                {"-12g345", "-12345"}, {"1g234g567", "1234567"},
                {"12g", "12"},         {"12g34g567", "1234567"},
                {"0g000", "0"},        {"1g2g34d50", "1234.5"},
                {"2d5", "2.5"},        {"1g234d5", "1234.5"},
                {"2g5d", ""},          {"1g234d", "1234"}};
  for (const std::string& territory : all_names(LX_ITEM_TERRITORY)) {
    for (const std::string set : {"ISO-8859-1", "IBM037", "AL32UTF8", "AL16UTF16"}) {
      const Locale locale("AMERICAN_" + territory + "." + set);
      const std::string symbols = locale.item(LX_ITEM_NUMERIC_CHARACTERS);
      // Both symbols take the same number of bytes in these sets, so half the item is the decimal
      // character and the other half the separator.
      const size_t unit = symbols.size() / 2;
      for (const std::string_view model :
           {"999999999D99", "999999999.99", "999999999", "99999999L99", "999G999G999D99",
            "999,999,999.99", "999,999,999"}) {
        lnxfmt format;
        ASSERT_EQ(lnxpfl(model.data(), model.size(), &format, nullptr), 0);
        // Without this flag the model takes its symbols from the locale; with it, it expects a
        // literal period and comma, whatever the territory.
        const bool is_local = (format.flags & LNX_FORMAT_PERIOD) == 0;
        for (const auto& [typed, expected] : kCases) {
          if (format.fraction_digits == 0 && typed.find('d') != typed.npos) continue;
          // Where the separator is a blank, one in front of the digits is ordinary padding and may
          // be read, so the refusals listed for such texts do not apply.
          const bool is_padding = typed[0] == 'g' && is_local && locale.decode(symbols)[1] == ' ';
          if (is_padding) continue;
          std::string text;
          for (const char c : typed) {
            if (c != 'd' && c != 'g') {
              text += locale.encode({&c, 1});
            } else if (is_local) {
              text += symbols.substr(c == 'd' ? 0 : unit, unit);
            } else {
              text += locale.encode(c == 'd' ? "." : ",");
            }
          }
          SCOPED_TRACE(locale.decode(text) + " by " + std::string(model) + " in " + territory);
          const ExactBuffer bytes(text);
          NumberResult result;
          const size_t read = lnxfcn(bytes.data(), bytes.size(), &format, result.data(),
                                     &result.length, locale.handle());
          // A model without separators must give exactly the listed outcome. One with separators
          // may be stricter and refuse "12g34g567", but whatever it does read must have the listed
          // value, so it can never accept a text listed as refused.
          if (read != 0 || format.groups[0] == 0) {
            EXPECT_EQ(read != 0 ? result.text() : "", expected);
          }
          double value = 0;
          // The reader for doubles has to accept and refuse the same texts and consume as many
          // bytes.
          EXPECT_EQ(slfpfs2d(nullptr, &value, bytes.data(), bytes.size(), &format, locale.handle(),
                             locale.glo()),
                    read);
        }
      }
    }
  }
}

// As spreadsheets write a blank or an apostrophe that separates groups.
TEST(Laws, TypographicSeparatorsAreReadAsPlainOnes) {
  // The escapes are the no-break space, the narrow no-break space and the right single quotation
  // mark. Sets that cannot encode them are passed over below.
  constexpr std::pair<const char*, const char*> kCases[] = {
      {"FRENCH_FRANCE.", "-1\u00A0234\u00A0567,5"},
      {"FRENCH_FRANCE.", "-1\u202F234\u202F567,5"},
      {"GERMAN_SWITZERLAND.", "-1\u2019234\u2019567.5"}};
  for (const std::string& set : all_names(LX_ITEM_CHARSET)) {
    for (const auto& [language, typed] : kCases) {
      const Locale locale(language + set);
      const ExactBuffer text(locale.encode(typed));
      if (locale.decode(text.text()) != typed) continue;
      for (const std::string_view model : {"999999999D99", "FM999G999G990D00"}) {
        SCOPED_TRACE(std::string(model) + " in " + language + set);
        lnxfmt format;
        ASSERT_EQ(lnxpfl(model.data(), model.size(), &format, nullptr), 0);
        NumberResult result;
        EXPECT_EQ(lnxfcn(text.data(), text.size(), &format, result.data(), &result.length,
                         locale.handle()),
                  text.size());
        EXPECT_EQ(result.text(), "-1234567.5");
      }
    }
  }
}

TEST(Laws, ABlankBeforeTheDigitsIsNoDecimalCharacterWhereBlanksSeparate) {
  const Locale french("FRENCH_FRANCE.AL32UTF8");
  // A blank after a sign, a bracket or the currency is skipped, while one between digits is the
  // French separator: "1 234" has a full last group and reads as 1234, but "12 50" does not and is
  // refused.
  constexpr std::string_view kCases[][3] = {
      {"999999", "- 12", "-12"},           {"S999999", "+ 5", "5"},
      {"999999PT", "( 100)", "-100"},      {"L999999", "\u20AC 12", "12"},
      {"L999999", "\u20AC 1 234", "1234"}, {"L999999", "\u20AC 12 50", ""}};
  for (const auto& [model, typed, expected] : kCases) {
    lnxfmt format;
    ASSERT_EQ(lnxpfl(model.data(), model.size(), &format, nullptr), 0);
    NumberResult result;
    const size_t read =
        lnxfcn(typed.data(), typed.size(), &format, result.data(), &result.length, french.handle());
    EXPECT_EQ(read != 0 ? result.text() : "", expected) << typed;
  }
}

TEST(Laws, WhatAModelPrintsReadsBack) {
  for (const std::string& territory : all_names(LX_ITEM_TERRITORY)) {
    for (const std::string set : {"ISO-8859-1", "IBM037", "IBM930", "SHIFT-JIS", "GB18030",
                                  "AL32UTF8", "UTFE", "AL16UTF16"}) {
      const Locale locale("AMERICAN_" + territory + "." + set);
      for (const std::string_view model : kModels) {
        SCOPED_TRACE(std::string(model) + " in " + territory + "." + set);
        lnxfmt format;
        ASSERT_EQ(lnxpfl(model.data(), model.size(), &format, nullptr), 0);
        for (const std::string_view value : kValues) {
          if (format.fraction_digits == 0 && value.find('.') != value.npos) continue;
          // data() is used as a terminated string here. That holds because the entries of kValues
          // are whole literals; a substring would run on past its end.
          expect_to_read_back(value.data(), format, locale);
          // The 16-bit functions can be compared byte for byte with this set alone, as the others
          // encode their text differently.
          if (set == "AL16UTF16") expect_units_as_bytes(value.data(), format, locale);
        }
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
