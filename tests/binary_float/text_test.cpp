// Plain texts. The format models are tested beside NUMBER's, which share their engine.
#include <gmock/gmock.h>
#include <tesselcore/binary_float_text.h>

#include <cfloat>
#include <cmath>

#include "support/host_allocator.h"
#include "support/locale.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

// A new instance is built for each test and set, so a change to `locale` or `context` does not
// reach the next test. The parameter starts with a dot because it names the set alone, without
// language and territory.
class FloatText : public testing::TestWithParam<const char*> {
 protected:
  FloatText() { lfpfastinit(&context); }
  ~FloatText() override { lfpfastterm(&context); }

  // `width` counts characters and is scaled to bytes. A negative one keeps its sign on the way to
  // slfpd2s, and the buffer takes the absolute value: -6 in a two-byte set gives 12 bytes of room
  // and an argument of -12.
  std::string write(double x, int width, int align = 0) {
    const ExactBuffer field(std::abs(width) * unit);
    return locale.decode(field.text(
        slfpd2s(&context, field.data(), width * unit, align, locale.handle(), locale.glo(), x)));
  }

  struct Reading {
    double value = 0;
    size_t characters = 0;
    int status = -1;
  };

  Reading read(std::string_view text) {
    const ExactBuffer input(locale.encode(text));
    Reading reading;
    slfps2de(&context, &reading.status, &reading.value, &reading.characters, input.data(),
             input.size(), locale.handle(), locale.glo());
    reading.characters /= unit;
    return reading;
  }

  Locale locale{GetParam()};
  // Bytes per character, 2 in AL16UTF16 and 1 in the two others. The initializer uses `locale`,
  // which must stay declared above it.
  const int unit = static_cast<int>(locale.encode("0").size());
  lfpctx context;
};

// IBM277 has "#" in another place than the other EBCDIC sets.
INSTANTIATE_TEST_SUITE_P(Sets, FloatText, testing::Values(".AL32UTF8", ".IBM277", ".AL16UTF16"));

TEST_P(FloatText, IsWrittenWithTheDigitsThatFit) {
  // The width decides how many digits remain. -123.456 takes 13 characters in full and at 11 keeps
  // four digits, rounded to 1.235. Width 8 leaves room for two digits, so 9.96 becomes 10 and the
  // carry goes into the exponent, while -1.5 would need 9 and fills the field with "#". Zero is a
  // bare "0", but with a negative width it takes the exponent form, which needs 6.
  const struct {
    double x;
    int width;
    const char* text;
  } cases[] = {
      {1, 30, "1.0E+000"},
      {0.1, 30, "1.0000000000000001E-001"},
      {-123.456, 13, "-1.23456E+002"},
      {-123.456, 11, "-1.235E+002"},
      {9.96, 8, "1.0E+001"},
      {-1.5, 8, "########"},
      {DBL_TRUE_MIN, 8, "4.9E-324"},
      {-0.0, 5, "0"},
      {0, -6, "0E+000"},
      {0, -5, "#####"},
      {-HUGE_VAL, 4, "-Inf"},
      {-HUGE_VAL, 3, "###"},
      {-NAN, 3, "Nan"},
      {1, 0, ""},
  };
  for (const auto& [x, width, text] : cases) EXPECT_EQ(write(x, width), text);
  EXPECT_EQ(write(1.5, 3000, 1), std::string(2992, ' ') + "1.5E+000");
}

TEST_P(FloatText, IsReadAsFarAsItIsANumber) {
  // Blanks on both sides count as read, hence 10 for the first text. An exponent without digits is
  // left behind, so "1e+" consumes one character, and "infin" falls back to "inf". Where no number
  // starts, the result is NaN with nothing consumed, and the status is still LFP_OK.
  const struct {
    const char* text;
    double value;
    size_t characters;
    int status;
  } cases[] = {
      {" \t-1.5e3  ", -1500, 10, LFP_OK},
      {"+.5.", 0.5, 3, LFP_OK},
      {"1e+", 1, 1, LFP_OK},
      {"0x10", 0, 1, LFP_OK},
      {"5n", 5, 1, LFP_OK},
      {"12-3", 12, 2, LFP_OK},
      {"-INFINITY", -HUGE_VAL, 9, LFP_OK},
      {"infin", HUGE_VAL, 3, LFP_OK},
      {"1e-400", 0, 6, LFP_UNDERFLOW},
      {"-1e400é", -HUGE_VAL, 6, LFP_OVERFLOW},
      {"4.9e-324", DBL_TRUE_MIN, 8, LFP_OK},
      {"0e99999999999999999999", 0, 22, LFP_OK},
      {"-nan(1)", NAN, 4, LFP_OK},
      {"+-1", NAN, 0, LFP_OK},
      {" .", NAN, 0, LFP_OK},
      {"", NAN, 0, LFP_OK},
  };
  for (const auto& [text, value, characters, status] : cases) {
    const Reading reading = read(text);
    EXPECT_THAT(reading.value, testing::NanSensitiveDoubleEq(value)) << text;
    EXPECT_EQ(reading.characters, characters) << text;
    EXPECT_EQ(reading.status, status) << text;
  }
  EXPECT_EQ(read(std::string(2048, '1')).status, LFP_TEXT_TOO_LONG);
}

TEST_P(FloatText, HasTheHandlesDecimalCharacter) {
  // The first of the two characters becomes the decimal one. A point then ends the number, so
  // "1.5" reads as 1.
  locale.set(LX_ITEM_NUMERIC_CHARACTERS, locale.encode(",."));
  EXPECT_EQ(write(1.5, 20), "1,5E+000");
  EXPECT_EQ(read("1,5E+000").value, 1.5);
  EXPECT_EQ(read("1.5").value, 1);
  EXPECT_EQ(read("1,5,5").characters, 3U);
}

TEST(FloatTexts, EndWhereThoseOfANumberDo) {
  for (const char* set : {".ISO-8859-1", ".IBM037", ".IBM930"}) {
    Locale locale(set);
    locale.set(LX_ITEM_NUMERIC_CHARACTERS, locale.encode("£,"));
    // 0E and 0F open and close a double-byte stretch in IBM930, here an empty one between two
    // digits. In the other two sets they are plain control characters.
    std::vector<std::string> texts = {locale.encode("1") + "\x0E\x0F" + locale.encode("5")};
    for (const char* text : {"1£5", "1?5", "1¢5", "1.5", "£5 ", "1５"}) {
      texts.push_back(locale.encode(text));
    }
    for (const std::string& text : texts) {
      const ExactBuffer input(text);
      NumberResult expected;
      size_t consumed[2] = {};
      double value = 0;
      lnxcpn(input.data(), input.size(), expected.data(), &expected.length, 0, 0, 0, 0,
             &consumed[0], locale.handle());
      slfps2de(nullptr, nullptr, &value, &consumed[1], input.data(), input.size(), locale.handle(),
               locale.glo());
      EXPECT_EQ(std::pair(value, consumed[1]), std::pair(std::stod(expected.text()), consumed[0]))
          << to_hex(text) << " in " << set;
    }
  }
}

TEST(FloatTexts, ReadBackOrAreRefusedOnceTheHandleIsInUtf16) {
  for (const char* set : {".US7ASCII", ".AL32UTF8", ".IBM273", ".IBM930", ".AL16UTF16"}) {
    const Locale locale(std::string("GERMAN_GERMANY") + set);
    lxhnmod(locale.handle(), LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, locale.glo());
    const ExactBuffer field(20);
    const std::string text =
        field.text(slfpd2s(nullptr, field.data(), 20, 0, locale.handle(), locale.glo(), -1234.5));
    size_t consumed = 0;
    double value = 0;
    slfps2de(nullptr, nullptr, &value, &consumed, text.data(), text.size(), locale.handle(),
             locale.glo());
    // A refused value leaves nothing but "#", which is 7B in EBCDIC, and the zero bytes that
    // UTF-16 adds. The length 3 must be given because the literal starts with a NUL, where a plain
    // C string would end.
    const bool refused = text.find_first_not_of(std::string_view("\0#\x7B", 3)) == text.npos;
    EXPECT_TRUE(refused || (value == -1234.5 && consumed == text.size())) << set << to_hex(text);
  }
}

TEST_P(FloatText, IsReadWithoutMemory) {
  locale.set(LX_ITEM_NUMERIC_CHARACTERS, locale.encode(",."));
  const std::string text = "1,5" + std::string(1000, '0');
  read(text);  // loads the character sets
  lfpfastterm(&context);
  HostAllocator allocator;
  allocator.refuse_request(0);
  EXPECT_EQ(lfpfastinit(&context), -1);
  // Armed again for the read, which runs on the context whose set-up has just failed.
  allocator.refuse_request(0);
  EXPECT_EQ(read(text).value, 1.5);
}

TEST(FloatTexts, AreWrittenInTheirSetWithoutMemory) {
  // Each round refuses a later request and starts from a new locale. The bytes must stay those of
  // 1,5E+000 in EBCDIC, which fill the field of 8.
  for (size_t refused = 0; refused < 10; ++refused) {
    const Locale locale("GERMAN_GERMANY.IBM273");  // loads nothing else
    const ExactBuffer field(8);
    HostAllocator allocator;
    allocator.refuse_request(refused);
    slfpd2s(nullptr, field.data(), 8, 0, locale.handle(), locale.glo(), 1.5);
    EXPECT_EQ(to_hex(field.text()), "F1 6B F5 C5 4E F0 F0 F0") << refused;
  }
}

TEST_P(FloatText, ASuffixChoosesTheTypeOfALiteral) {
  const struct {
    const char* text;
    int type;
    const char* value;
    size_t characters;
    int status;
  } cases[] = {
      {"  -0.050 ", LFP_TYPE_NUMBER, "-0.05", 9, -1},
      {"1234.567", LFP_TYPE_NUMBER, "1234.57", 0, -1},
      {"f", LFP_TYPE_NUMBER, "0", 0, -1},
      {" 1.5f ", LFP_TYPE_FLOAT, "BF C0 00 00", 5, LFP_OK},
      {"1e39F", LFP_TYPE_FLOAT, "FF 80 00 00", 5, LFP_OVERFLOW},
      {"-2D", LFP_TYPE_DOUBLE, "3F FF FF FF FF FF FF FF", 3, LFP_OK},
      {"1Ed", LFP_TYPE_DOUBLE, "0", 0, LFP_OK},
  };
  for (const auto& test : cases) {
    const ExactBuffer text(locale.encode(test.text));
    const ExactBuffer canonical(test.type == LFP_TYPE_FLOAT ? 4 : 8);
    NumberResult result;
    int status = -1;
    int type = 0;
    size_t consumed = 99;
    lfps2cfdlnxe(&context, text.data(), text.size(), &status, &type, result.data(), &result.length,
                 canonical.data(), 1, 5, 1, 2, &consumed, locale.handle(), locale.glo());
    EXPECT_EQ(std::tuple(type, consumed, status),
              std::tuple(test.type, test.characters * unit, test.status))
        << test.text;
    // A binary type leaves the length at 0 and fills `canonical`. The failed "1Ed" does not: its
    // type is reported as double, yet its value arrives as the number 0.
    EXPECT_EQ(result.length != 0 ? result.text() : to_hex(canonical.text()), test.value);
  }
}

TEST(FloatColumns, StopAtTheFirstTextThatDoesNotFit) {
  const lfpcf tenth[] = {0xBD, 0xCC, 0xCC, 0xCD};
  const lfpcf* const values[] = {tenth, tenth};
  lfpctx context{};
  // One text takes 15 characters and a NUL, so two need 32 bytes. With 31 the first is still
  // complete and the second pointer stays null.
  for (const size_t size : {31, 32}) {
    const ExactBuffer buffer(size);
    uint8_t* texts[2] = {};
    int32_t lengths[2] = {};
    EXPECT_EQ(lfpcf2sarr(&context, values, 2, texts, buffer.data(), size, 0, nullptr, nullptr,
                         lengths, 2),
              size == 32 ? LFP_OK : LFP_ARRAY_STOPPED);
    EXPECT_STREQ(buffer.chars(), "1.00000001E-001");
    EXPECT_EQ(texts[1], size == 32 ? buffer.data() + 16 : nullptr);
  }
}

TEST(DigitStrings, AreGeneratedWithinTheirBuffer) {
  // The value is 0.digits times ten to the power of `point`: 1250 with -1 is 0.0125. `end` stops
  // before trailing zeros, so 99999 rounds up to "1000" with one significant digit and point 6.
  // The buffer holds the four digits asked for and a NUL.
  const struct {
    double x;
    const char* digits;
    int significant, point, kind;
  } cases[] = {{-0.0125, "1250", 3, -1, LFP_KIND_ORDINARY},
               {99999, "1000", 1, 6, LFP_KIND_ORDINARY},
               {-0.0, "0", 1, 1, LFP_KIND_ZERO},
               {HUGE_VAL, "Infi", 4, LFP_NO_POINT, LFP_KIND_INFINITY}};
  for (const auto& test : cases) {
    const ExactBuffer digits(5);
    char* end = nullptr;
    int point = 0;
    int negative = -1;
    EXPECT_EQ(slfpdtoa(nullptr, 4, &point, &negative, digits.chars(), &end, test.x), test.kind);
    EXPECT_STREQ(digits.chars(), test.digits);
    EXPECT_EQ(std::tuple(end - digits.chars(), point, negative),
              std::tuple(test.significant, test.point, std::signbit(test.x)));
  }
}

TEST(DigitStrings, AreRoundedHalfUp) {
  // Read as 0.digits again, 0.1205 at 3 places is a tie and goes up to 0.121, and 0.996 at 2
  // places carries to 1, which moves the point. `overflow` is 1 in the two cases whose result
  // reaches 1.
  const struct {
    const char* digits;
    int point, places;
    const char* rounded;
    int new_point, overflow;
  } cases[] = {{"1205", 0, 3, "121", 0, 0}, {"1204", 0, 3, "12", 0, 0}, {"996", 0, 2, "1", 1, 1},
               {"5", -2, 2, "1", -1, 0},    {"1", -3, 2, "0", 1, 0},    {"15", 1, 9, "15", 1, 1}};
  for (const auto& test : cases) {
    const ExactBuffer digits(test.digits);
    size_t count = digits.size();
    int point = test.point;
    int overflow = -1;
    slfpsca(nullptr, digits.chars(), &count, &point, 0, test.places, &overflow);
    EXPECT_EQ(std::tuple(digits.text(count), point, overflow),
              std::tuple(test.rounded, test.new_point, test.overflow));
  }
}

TEST(DigitStrings, TerminatedTextsAreScanned) {
  char text[] = " -1;5 InF";
  char* position = nullptr;
  EXPECT_EQ(slfpstrtod(nullptr, text, &position, ';', nullptr), -1.5);
  EXPECT_EQ(position, text + 5);
  // A word has to match in full. On failure `position` stays where it was, so "inf" can be tried
  // from the same place; that match skips the blank and ignores case.
  EXPECT_EQ(slfpmatch(nullptr, &position, "infinity"), 0);
  EXPECT_EQ(slfpmatch(nullptr, &position, "inf"), 1);
  EXPECT_EQ(position, text + 9);
}

}  // namespace
}  // namespace tessel::test
