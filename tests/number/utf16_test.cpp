/*
 * Exercises the entry points that take UTF-16 units: reading, writing, format models and, beside
 * them, conversion between character sets. The tests share a fixture with a German UTF-16 handle,
 * the NUMBER 1234.5 and an output field of eight units, which successive calls overwrite. Text
 * lengths are given in units, except in the buffer conversion, which counts bytes.
 */
#include <gtest/gtest.h>
#include <tesselcore/number_text.h>

#include "reference.h"
#include "support/locale.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

// Exactly the units of a text, with no terminator.
ExactBuffer units(std::u16string_view text) {
  return ExactBuffer({reinterpret_cast<const char*>(text.data()), 2 * text.size()});
}

class Utf16Forms : public testing::Test {
 protected:
  std::u16string_view written(size_t count) const { return {out.as<char16_t>(), count}; }

  const Locale locale{"GERMAN_GERMANY.AL16UTF16"};
  // Initialised from `locale`, so it must stay declared after it.
  const lxhnd* const context = locale.handle();
  const std::string value = number("1234.5");
  const ExactBuffer out{2 * 8};
};

TEST_F(Utf16Forms, ReadExactlyTheGivenUnits) {
  const ExactBuffer text = units(u"12,5");
  NumberResult result;
  size_t consumed = 0;
  lnxcpnu(text.as<lxuchar>(), 4, result.data(), &result.length, 0, 0, 0, 0, &consumed, context);
  EXPECT_EQ(result.text(), "12.5");
  EXPECT_EQ(consumed, 4U);
  EXPECT_EQ(lnxscnu(text.as<lxuchar>(), 4, context), 4U);
  EXPECT_EQ(lnxscnu(units_of(u"7 €"), 0, context), 2U);
  EXPECT_EQ(lnxscnu(units_of(u""), 0, context), 0U);
  // With a length of 0 the terminator ends the text, and 256 digits passed that way scan as 0
  // rather than 256.
  EXPECT_EQ(lnxscnu(units_of(std::u16string(256, u'1').c_str()), 0, context), 0U);
}

TEST_F(Utf16Forms, WritePlainTextWithinTheField) {
  lxuchar* const field = out.as<lxuchar>();
  EXPECT_EQ(written(lnxnucu(bytes_of(value), value.size(), field, 8, context)), u"  1234,5");
  EXPECT_EQ(written(lnxnucu(bytes_of(value), value.size(), field, -8, context)), u"1,23E+03");
  EXPECT_EQ(written(lnxnucu(bytes_of(value), value.size(), field, 8, nullptr)), u"########");
  EXPECT_EQ(lnxn2cu(bytes_of(value), value.size(), field, 3, context), 4);
  EXPECT_EQ(lnxn2cu(bytes_of(value), 1, field, 8, context), LNX_FAILED);
  // Failure puts a terminator in the first unit, while the second still holds the # of an earlier
  // call.
  EXPECT_EQ(written(2), std::u16string_view(u"\0#", 2));
  EXPECT_EQ(lnxn2cu(bytes_of(value), 1, field, 8, nullptr), LNX_NO_CONTEXT);
}

TEST_F(Utf16Forms, GoThereAndBackByAModel) {
  lnxfmt format;
  ASSERT_EQ(lnxpflu(units(u"FM9G999D9L").as<lxuchar>(), 10, &format, context), 0);
  EXPECT_EQ(lnxgfsu(units_of(u"FM9G999D9L"), context), format.width);
  EXPECT_EQ(written(lnxnftu(bytes_of(value), value.size(), &format, out.as<lxuchar>(), context)),
            u"1.234,5€");
  NumberResult back;
  EXPECT_EQ(lnxfcnu(out.as<lxuchar>(), 8, &format, back.data(), &back.length, context), 8U);
  EXPECT_EQ(back.bytes(), value);
  // 1234.5 is rounded to 1235, which is 4D3 in hexadecimal (4 * 256 + 13 * 16 + 3), and set to the
  // right in five units.
  EXPECT_EQ(written(lnxnfnu(bytes_of(value), value.size(), units_of(u"XXXX"), out.as<lxuchar>(),
                            context)),
            u"  4D3");
  EXPECT_EQ(lnxpflu(units_of(u"9"), 0, &format, nullptr), LNX_NO_CONTEXT);
}

TEST_F(Utf16Forms, FillTheFieldForACurrencyThatOutgrowsTheirTwin) {
  Locale chinese(".GB18030");
  const ExactBuffer field(2 * 16);
  const auto with_symbol = [&](const char* symbol) {
    chinese.set(LX_ITEM_CURRENCY, chinese.encode(symbol));
    const size_t count = lnxnfnu(bytes_of(value), value.size(), units_of(u"FM9999L"),
                                 field.as<lxuchar>(), chinese.handle());
    return std::u16string(field.as<char16_t>(), count);
  };
  EXPECT_EQ(with_symbol("人民币"), u"1235人民币");
  // The fourth character takes the symbol from 9 to 12 bytes in UTF-8, and the result turns into #
  // throughout instead of showing a shortened symbol.
  EXPECT_EQ(with_symbol("人民币元"), std::u16string(15, u'#'));
}

TEST_F(Utf16Forms, ConvertABufferWithRoomForItsTerminator) {
  const std::string text = locale.encode("5€");
  const lxdcs* const utf8 = locale.charset("AL32UTF8");
  size_t length = 0;
  // The text takes 1 + 3 bytes in UTF-8 and its terminator two more, so 5 bytes are too few and 6
  // just enough. `length` leaves the terminator out.
  EXPECT_EQ(LnxqBufConv(context, text.data(), text.size(), utf8, out.data(), 5, &length),
            LNX_NO_ROOM);
  EXPECT_EQ(LnxqBufConv(context, text.data(), text.size(), utf8, out.data(), 6, &length), LNX_OK);
  EXPECT_EQ(out.text(length + 2), std::string("5€\0\0", 6));

  lxhnd twin;
  ASSERT_EQ(LnxqLid2Utf(context, &twin, locale.glo()), &twin);
  EXPECT_STREQ(reinterpret_cast<char*>(twin.currency), "€");
}

}  // namespace
}  // namespace tessel::test
