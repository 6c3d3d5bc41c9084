/*
 * Checks how the number 250 is written as hexadecimal or decimal digits in several character sets,
 * comparing the output bytes and the locale's status with a table.
 */
#include <gtest/gtest.h>
#include <tesselcore/xml.h>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

TEST(ReferenceDigits, InEveryKindOfSet) {
  constexpr ub4 kHex = LX_XML_HEXADECIMAL;
  // Width counts bytes, and 0 means no padding. In set 2000 a digit takes two bytes, so width 7
  // fits three digits, "0fa". Status 6 comes when "fa" exceeds the room or the width, and 26 when
  // no base flag is given.
  const struct {
    ub2 set;
    size_t room, width;
    ub4 flags;
    const char* expected;
    ub4 status;
  } cases[] = {
      {1, 4, 4, kHex, "30 30 66 61"},
      {1, 3, 0, LX_XML_DECIMAL, "32 35 30"},
      {5, 3, 3, kHex | LX_XML_UPPER_CASE, "F0 C6 C1"},
      {835, 2, 0, kHex, "67 62"},
      {2000, 7, 7, kHex, "00 30 00 66 00 61"},
      {2000, 3, 0, kHex, "", 6},
      {1, 4, 1, kHex, "", 6},
      {1, 4, 0, 0, "", 26},
  };
  const Locale locale;
  for (const auto& test : cases) {
    const ExactBuffer out(test.room);
    const size_t size = lxXmlCnvIntToNumStr(out.data(), out.size(), 250, test.width, test.flags,
                                            locale.charset(test.set), locale.glo());
    EXPECT_EQ(to_hex(out.text(size)), test.expected);
    EXPECT_EQ(locale.status(), test.status) << test.expected;
  }
}

}  // namespace
}  // namespace tessel::test
