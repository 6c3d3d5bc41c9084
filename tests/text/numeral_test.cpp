/*
 * Converts numbers to text and back: decimal, hexadecimal, grouped and Roman numerals, and English
 * words. Most tests walk a table of cases and pass each row to `written`, `result_of` or
 * `spelled`, which turn a library call into a value that can be compared. Sizes are often chosen
 * to fit exactly, and then one byte less, because a number must be written whole or not at all.
 * The count of bytes read and the status are left by the latest conversion, so they are checked
 * right after it. The Numeral tests run on the fixture's sets; the others choose their own.
 */
#include "support/dates.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

constexpr ub4 kDecimal = LX_NUMERAL_DECIMAL;
constexpr ub4 kHex = LX_NUMERAL_HEX;
constexpr ub4 kGrouped = LX_NUMERAL_DECIMAL | LX_NUMERAL_GROUPED;
constexpr ub4 kRoman = LX_NUMERAL_ROMAN;
// Read this way a numeral stops before it would pass twelve: `xiii` gives 12 and leaves the last
// `i` unread.
constexpr ub4 kMonth = LX_NUMERAL_ROMAN | LX_NUMERAL_MONTH;

// Returns the part of the buffer that the call says it wrote, so a failure, which writes nothing,
// comes back as an empty string.
std::string written(const Locale& set, sb8 value, size_t width, ub4 flags, size_t size = 100) {
  ExactBuffer out(size);
  return out.text(
      lxsCnvLongToNumStr(out.data(), size, value, width, flags, set.handle(), set.glo()));
}

TEST_IN_EVERY_KIND(Numeral);

TEST_P(Numeral, IsWrittenOnlyWhereItFits) {
  const struct {
    sb8 value;
    // Counts characters, including the sign and the commas, and is turned into bytes in the loop.
    // 1234567 in 11 is padded to `001,234,567`, while -123 in 5 becomes `-0123`, since `-0,123`
    // would take six.
    size_t width;
    ub4 flags;
    const char* text;
  } cases[] = {
      {0, 0, kDecimal, "0"},
      {-12, 5, kDecimal, "-0012"},
      {INT64_MIN, 0, kDecimal, "-9223372036854775808"},
      {-1, 0, kDecimal | LX_NUMERAL_UNSIGNED, "18446744073709551615"},
      {-31, 0, kHex, "-1f"},
      {0xABC, 4, kHex | LX_NUMERAL_UNSIGNED_UPPER, "0ABC"},
      {1234567, 0, kGrouped, "1,234,567"},
      {1234567, 11, kGrouped, "001,234,567"},
      {-123, 5, kGrouped, "-0123"},
      {123, 5, kGrouped, "0,123"},
      {1994, 0, kRoman, "mcmxciv"},
      {3888, 0, kRoman | LX_NUMERAL_ROMAN_UNICODE, "mmmdccclxxxviii"},
  };
  for (const auto& each : cases) {
    const std::string expected = text(each.text);
    const size_t width = each.width * set.nul_width();
    EXPECT_EQ(hex(written(set, each.value, width, each.flags, expected.size())), hex(expected))
        << each.text;
    // This result counts characters and not bytes, so it is compared with the length of the ASCII
    // text in the table.
    EXPECT_EQ(set.results().lxloccwr, std::string_view(each.text).size());
    EXPECT_EQ(written(set, each.value, width, each.flags, expected.size() - 1), "");
    EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  }
  // A width of two characters is too small for three digits, and the call writes nothing instead
  // of cutting the number.
  EXPECT_EQ(written(set, 123, 2 * set.nul_width(), kDecimal), "");
}

// Reading stops at the first character that does not belong, and `read` is the part before it. On
// overflow the value is 0 and the offending digit stays unread: 4294967296 in the ub4 range stops
// after 429496729. Roman digits need not be in proper order, as `ixv` gives 14 and `iix` gives 12.
// A trailing `.` makes a plain Roman numeral fail, whereas a month ends quietly before `-` or a
// space.
TEST_P(Numeral, IsReadAsFarAsItGoes) {
  const struct {
    const char* text;
    ub4 flags;
    sb8 value;
    const char* read;
    // Rows that leave this out expect 0.
    ub4 status;
  } cases[] = {
      {"-123", kDecimal, -123, "-123"},
      {"+12ab", kDecimal, 12, "+12"},
      {"12aF", kHex, 0x12AF, "12aF"},
      {"1,234", kDecimal, 1, "1"},
      {"1,234,,5", kGrouped, 1234, "1,234,"},
      {"12,34,567", kGrouped, 1234567, "12,34,567"},
      {"1,234,5", kGrouped, 1234, "1,234"},
      {"2,5", kGrouped, 2, "2"},
      {"12,50,", kGrouped, 12, "12"},
      {"1250,500", kGrouped, 1250, "1250"},
      {"0001,234", kGrouped, 1234, "0001,234"},
      {"", kDecimal, 0, ""},
      {"+", kDecimal, 0, "", LX_NUMERAL_STATUS_NO_DIGIT},
      {"-1", kHex, 0, "", LX_NUMERAL_STATUS_NO_DIGIT},
      {"9223372036854775807", kDecimal, INT64_MAX, "9223372036854775807"},
      {"-9223372036854775808", kDecimal, 0, "-922337203685477580", LX_NUMERAL_STATUS_OUT_OF_RANGE},
      {"18446744073709551615", kDecimal | LX_NUMERAL_RANGE_FULL_UNSIGNED, -1,
       "18446744073709551615"},
      {"4294967296", kDecimal | LX_NUMERAL_RANGE_UB4, 0, "429496729",
       LX_NUMERAL_STATUS_OUT_OF_RANGE},
      {"MCMxciv", kRoman, 1994, "MCMxciv"},
      {"ixv", kRoman, 14, "ixv"},
      {"iix", kRoman, 12, "iix"},
      {"XIV.", kRoman, 0, "", LX_NUMERAL_STATUS_NO_DIGIT},
      {"viii-", kMonth, 8, "viii"},
      {"xiii", kMonth, 12, "xii"},
      {"x ", kMonth, 10, "x"},
      {"q", kMonth, 0, "", LX_NUMERAL_STATUS_NO_MONTH},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.text);
    EXPECT_EQ(result_of(lxsCnvNumStrToLong, set, text(each.text), each.flags), each.value);
    EXPECT_EQ(bytes_read(set), text(each.read).size());
    EXPECT_EQ(set.status(), each.status);
  }
}

TEST(GroupedNumeral, HasTypographicSeparatorsForPlainOnes) {
  for (const std::string& set : all_names(LX_ITEM_CHARSET)) {
    for (const auto& [language, typed] : {std::pair("FRENCH_FRANCE.", "12\u00A0345\u00A0678"),
                                          {"GERMAN_SWITZERLAND.", "12\u2019345\u2019678"}}) {
      const Locale locale(language + set);
      const std::string text = locale.encode(typed);
      // A set that lacks the separator does not give the typed text back, and is passed over.
      if (locale.decode(text) != typed) continue;
      EXPECT_EQ(result_of(lxsCnvNumStrToLong, locale, text, kGrouped), 12345678) << language << set;
    }
  }
}

TEST_P(Numeral, GoesThroughCursors) {
  // Each turn of the loop below writes one `*` and one number, first 42 in decimal and then 4 in
  // Roman digits.
  const std::string expected = text("*42*iv");
  Cursor out(set, expected.size());
  const std::string wide = text("*");
  for (const auto& [value, flags] : {std::pair{42, kDecimal}, {4, kRoman}}) {
    lxoCpToOp(&out, 100, wide.data(), wide.size(), kRaw, set.glo());
    lxoCnvIntToNumStr(&out, 100, value, 0, flags, set.glo());
  }
  EXPECT_EQ(hex(out.passed()), hex(expected));

  Cursor in(set, expected);
  // The cursor stands on `*`, so no number is read and it must not move; the step that follows is
  // what passes the `*`.
  EXPECT_EQ(lxoCnvNumStrToInt(&in, 100, kDecimal, set.glo()), 0);
  lxmfwdx(&in, set.glo());
  EXPECT_EQ(lxoCnvNumStrToInt(&in, 100, kDecimal, set.glo()), 42);
  lxmfwdx(&in, set.glo());
  EXPECT_EQ(lxoCnvNumStrToLong(&in, 100, kRoman, set.glo()), 4);
}

TEST(Numeral32, HasItsOwnRange) {
  const SetLocale set("US7ASCII");
  // Just enough for the ten digits of 4294967295, with no room for a terminator.
  char out[10];
  EXPECT_EQ(std::string(out, lxsCnvIntToNumStr(out, 10, -1, 0, kDecimal | LX_NUMERAL_UNSIGNED,
                                               set.handle(), set.glo())),
            "4294967295");
  EXPECT_EQ(result_of(lxsCnvNumStrToInt, set, "4294967295", kDecimal | LX_NUMERAL_RANGE_UB4), -1);
  // One more than the largest signed 32-bit value.
  EXPECT_EQ(result_of(lxsCnvNumStrToInt, set, "2147483648", kDecimal), 0);
  EXPECT_EQ(set.status(), ub4{LX_NUMERAL_STATUS_OUT_OF_RANGE});
}

TEST(NumeralInUtf16, TakesTheDigitsOfAnyScriptButNoLargerValues) {
  const SetLocale set("AL16UTF16");
  // The Arabic four and the full-width two both count as decimal digits, and the Roman sign after
  // them ends the number.
  EXPECT_EQ(result_of(lxsCnvNumStrToLong, set, set.encode("٤２Ⅿ"), kDecimal), 42);
  // A single sign worth ten is not a digit.
  EXPECT_EQ(result_of(lxsCnvNumStrToLong, set, set.encode("⑩"), kDecimal), 0);
  EXPECT_EQ(set.status(), ub4{LX_NUMERAL_STATUS_NO_DIGIT});
  EXPECT_EQ(result_of(lxsCnvNumStrToLong, set, set.encode("10²"), kDecimal), 10);
  // Two digits of two bytes each; the superscript is left unread.
  EXPECT_EQ(bytes_read(set), 4U);
  // The second digit is a surrogate pair in UTF-16, so digits may differ in width within one
  // number.
  EXPECT_EQ(result_of(lxsCnvNumStrToLong, set, set.encode("1𝟑"), kDecimal), 13);
}

TEST(RomanNumerals, AllReadBackInBothScripts) {
  const SetLocale set("AL32UTF8");
  for (const ub4 flags : {kRoman, LX_NUMERAL_ROMAN_UNICODE}) {
    for (int value = 1; value <= 3999; ++value) {
      // Numerals in either script are read with the same flag, kRoman.
      ASSERT_EQ(result_of(lxsCnvNumStrToLong, set, written(set, value, 0, flags), kRoman), value);
    }
  }
  // Eleven has a sign of its own. 1994 is put together from several, the last of them a single
  // sign for four.
  EXPECT_EQ(written(set, 11, 0, LX_NUMERAL_ROMAN_UNICODE), "ⅺ");
  EXPECT_EQ(written(set, 1994, 0, LX_NUMERAL_ROMAN_UNICODE), "ⅿⅽⅿⅹⅽⅳ");
  // Reading goes beyond the 3999 that can be written: twice 10000, then 1000 before 5000 for 4000,
  // then 12.
  EXPECT_EQ(result_of(lxsCnvNumStrToLong, set, "ↂↂⅯↁⅫ", kRoman), 24012);
  for (const auto& [value, flags, status] :
       {std::tuple{0, kRoman, 10U}, {4000, kRoman, 10U}, {1, 0U, 11U}}) {
    EXPECT_EQ(written(set, value, 0, flags), "");
    EXPECT_EQ(set.status(), status);
  }
}

TEST(RomanNumerals, FailInASetWithoutTables) {
  const Locale set(".ISO-2022-JP");
  EXPECT_EQ(written(set, 4, 0, kRoman), "");
  EXPECT_EQ(set.status(), LX_STATUS_BAD_CHARSET);
}

// What `spell` writes into `size` bytes, in UTF-8; "null" when it fails.
template <typename Spell>
std::string spelled(const Locale& set, size_t size, Spell spell) {
  const ExactBuffer out(size);
  // The call returns the end of what it wrote, so the length is the distance from the start of the
  // buffer.
  const ub1* end = spell(out.data(), size);
  return end == nullptr ? "null" : set.decode(out.text(end - out.data()));
}

TEST(Spelling, OfNumbers) {
  const struct {
    ub4 number;
    std::string cardinal, ordinal;
  } cases[] = {
      {0, "zero", "zeroeth"},
      {12, "twelve", "twelfth"},
      {20, "twenty", "twentieth"},
      {21, "twenty-one", "twenty-first"},
      {105, "one hundred five", "one hundred fifth"},
      {1001, "one thousand one", "one thousand first"},
      {100000, "one hundred thousand", "one hundred thousandth"},
      {2000300, "two million three hundred", "two million three hundredth"},
      {777777773,
       "seven hundred seventy-seven million seven hundred seventy-seven thousand seven hundred "
       "seventy-three",
       "seven hundred seventy-seven million seven hundred seventy-seven thousand seven hundred "
       "seventy-third"},
      {1000000000, "null", "null"},
  };
  for (const char* name : {"US7ASCII", "IBM037", "AL16UTF16"}) {
    const SetLocale set(name);
    for (const auto& each : cases) {
      const auto spell = [&](size_t size, ub4 flags) {
        return spelled(set, size, [&](ub1* out, ub4 room) {
          return lxspln(set.handle(), each.number, out, room, flags, set.glo());
        });
      };
      // Exactly the size of the words, with no terminator. For the last row it is the length of
      // `null` itself, which does not matter, as that number also fails with room for 300 bytes.
      const size_t size = each.cardinal.size() * set.nul_width();
      EXPECT_EQ(spell(size, 0), each.cardinal);
      EXPECT_EQ(spell(size - 1, 0), "null");
      EXPECT_EQ(spell(300, LX_SPELL_ORDINAL), each.ordinal);
    }
  }
}

TEST(Spelling, OfYearsAndSuffixes) {
  const SetLocale set("IBM037");
  // A year is read in pairs only where that sounds right: 2012 is `twenty twelve`, but 2001 and
  // 1900 are spelled as ordinary numbers.
  const std::tuple<ub4, const char*, const char*> cases[] = {
      {1984, "nineteen eighty-four", "th"},
      {2001, "two thousand one", "st"},
      {2012, "twenty twelve", "th"},
      {1900, "one thousand nine hundred", "th"},
      {22, "twenty-two", "nd"},
      {3, "three", "rd"}};
  for (const auto& each : cases) {
    // A variable of its own because the lambdas capture it, which C++ before C++20 does not allow
    // for a structured binding.
    const ub4 year = std::get<0>(each);
    const auto suffix = [&](ub1* out, sb4 size) {
      return lxsplth(set.handle(), year, out, size, set.glo());
    };
    EXPECT_EQ(spelled(set, 40,
                      [&](ub1* out, sb4 size) {
                        return lxsply(set.handle(), year, out, size, set.glo());
                      }),
              std::get<1>(each));
    EXPECT_EQ(spelled(set, 3, suffix), std::get<2>(each));
    // The suffix has two letters but needs three bytes of room, although the returned end lies
    // after the second letter.
    EXPECT_EQ(spelled(set, 2, suffix), "null");
  }
}

}  // namespace
}  // namespace tessel::test
