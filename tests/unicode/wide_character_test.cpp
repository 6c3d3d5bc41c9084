/*
 * Checks the functions for wide characters in character sets of different kinds: classes, case,
 * width, reading from a byte stream, line breaks and case conversion of strings. A wide character
 * here is the number that its bytes form in the locale's set, so the same letter has another value
 * in each kind of set, and expectations are written per set. Strings of them end in a 0 element.
 * Most tests run a table of cases, and several read the locale's results right after a call, since
 * the next call may replace them.
 */
#include <gmock/gmock.h>
#include <tesselcore/convert.h>
#include <tesselcore/text.h>
#include <tesselcore/wide_character.h>

#include "support/locale.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;

TEST(WideCharacter, HasClassCaseAndWidthInEveryKindOfSet) {
  // The small letter is ж: its UTF-8 bytes D0 B6 give 0xD0B6, while UTF-16 gives 0x436. In .IBM930
  // even the digit differs from ASCII, 0xF7 instead of 0x37.
  const struct {
    const char* set;
    lxwchar small, capital, digit, ideograph;
  } kCases[] = {{".AL32UTF8", 0xD0B6, 0xD096, '7', 0xE4B880},
                {".AL16UTF16", 0x436, 0x416, '7', 0x4E00},
                {".EUC-JP", 0xA7D8, 0xA7A8, '7', 0xB0EC},
                {".GB18030", 0xA7D8, 0xA7A8, '7', 0xD2BB},
                {".IBM930", 0x4281, 0x42C1, 0xF7, 0x4541}};
  for (const auto& each : kCases) {
    SCOPED_TRACE(each.set);
    const Locale locale(each.set);
    // Appends the handle and the global area, which these functions take as their last two
    // arguments.
    const auto ask = [&](auto* function, auto... arguments) {
      return function(arguments..., locale.handle(), locale.glo());
    };
    EXPECT_EQ(ask(lxwlowx, each.small), LX_CLASS_LOWER);
    EXPECT_EQ(ask(lxwuppx, each.small), 0U);
    EXPECT_EQ(ask(lxwalnx, each.digit), LX_CLASS_DIGIT);
    EXPECT_EQ(ask(lxwc2ux, each.small), each.capital);
    EXPECT_EQ(ask(lxwc2lx, each.capital), each.small);
    EXPECT_EQ(ask(lxwcicx, each.small, each.capital), 0);
    EXPECT_EQ(ask(lxwcicx, each.digit, each.small), -1);
    EXPECT_EQ(ask(lxwdspx, each.ideograph), 2U);
    EXPECT_EQ(ask(lxwCvCplrChar, ub4{'7'}), each.digit);
    EXPECT_TRUE(ask(lxwblax, ask(lxwCvCplrChar, ub4{' '})));
    EXPECT_EQ(ask(lxwprix, lxwchar{0xFFFFFFFF}), 0U);
    // What passes each test, and what only a neighbouring test would take.
    const std::tuple<decltype(&lxwalpx), char, char> tests[] = {
        {lxwalpx, 'x', '7'}, {lxwdigx, '7', 'F'}, {lxwpunx, '!', 'x'}, {lxwspax, ' ', '!'},
        {lxwxdix, 'F', 'G'}, {lxwgrax, '!', ' '}, {lxwcntx, '\a', ' '}};
    // The plain characters go through lxwCvCplrChar first, because their ASCII codes mean
    // something else in .IBM930.
    for (const auto& [test, member, other] : tests) {
      EXPECT_NE(ask(test, ask(lxwCvCplrChar, ub4(member))), 0U) << member;
      EXPECT_EQ(ask(test, ask(lxwCvCplrChar, ub4(other))), 0U) << member;
    }
  }
  const Locale japanese(".EUC-JP");
  // The comparison ignores width: 0xA3C1 is the full-width A and 0xA3C2 the full-width B.
  EXPECT_TRUE(lxwctex(0xA3C1, 'A', japanese.handle(), japanese.glo()));
  EXPECT_FALSE(lxwctex(0xA3C2, 'A', japanese.handle(), japanese.glo()));
}

TEST(WideCharacter, IsReadFromAStream) {
  const struct {
    const char* set;
    std::string_view bytes;
    std::vector<lxwchar> characters;
    ub4 status;
  } kCases[] = {{".GB18030", "a\x81\x30\x81\x30\xD2\xBB", {'a', 0x81308130, 0xD2BB}, LX_STATUS_OK},
                {".AL32UTF8", "é\xE2\x82", {0xC3A9}, LX_STATUS_ENDS_SHIFTED},
                {".IBM930", "\xC1\x0E\x45\x41\x45\x42\x0F", {0xC1, 0x4541, 0x4542}, LX_STATUS_OK},
                {".IBM930", "\x0E\x45\x41\x0F\x0E\x45\x42\x0F", {0x4541, 0x4542}, LX_STATUS_OK}};
  struct Stream {
    std::string_view rest;
    lxglo* glo;
  };
  // It may use the area for something else, which here fails.
  const lxmgetf next_byte = [](void* context) -> ub2 {
    auto& [rest, glo] = *static_cast<Stream*>(context);
    lxgcnv(nullptr, nullptr, 0, nullptr, nullptr, 0, glo);
    // The cast keeps bytes from 0x80 up from being sign-extended into values above 255.
    return rest.empty() ? LX_END_OF_STREAM : ub1(std::exchange(rest, rest.substr(1))[0]);
  };
  for (const auto& each : kCases) {
    const Locale locale(each.set);
    Stream stream{each.bytes, locale.glo()};
    std::vector<lxwchar> read;
    size_t bytes = 0;
    for (ub4 end = 0; end == 0;) {
      read.push_back(lxwwsg(next_byte, &stream, locale.handle(), locale.glo(), &end));
      bytes += locale.results().lxlocbrd;
    }
    // Shift bytes and the bytes of a cut character count as read too: the first .IBM930 case has 7
    // bytes for three characters.
    EXPECT_EQ(bytes, each.bytes.size());
    // The call that sets `end` also returns a value, which is no character of the text.
    read.pop_back();
    EXPECT_EQ(read, each.characters);
    EXPECT_EQ(locale.status(), each.status);
  }
}

TEST(WideCharacter, LinesBreakBetweenWords) {
  // Places are indexes into the text. In the first case the only break is at 4, before い, as none
  // may follow the opening bracket or precede the closing one or the full stop. In .UTF8 an emoji
  // takes two elements, one for each surrogate, so the breaks at 1, 2 and 4 become 2, 4 and 6.
  const struct {
    const char* locale;
    std::vector<lxwchar> text;
    std::vector<size_t> places;
    ub4 mark = 0;
  } kCases[] = {
      {"JAPANESE_JAPAN.AL16UTF16", {U'「', U'あ', U'」', U'。', U'い', 0}, {4}},
      {"JAPANESE_JAPAN.SHIFT-JIS", {0x93FA, 0x967B, 0x8CEA, 0}, {1, 2}},
      {".AL32UTF8", {'H', 0xC3A9, 'l', 'o', ' ', ' ', '-', '5', ' ', 'x', 0}, {6, 9}},
      {".ISO-8859-1", {'a', 'b', 0xAD, 'c', 0}, {3}, 1},
      {".ISO-8859-1", {'a', '\n', '!', '\r', '\n', ')', 'b', 0}, {2, 5}},
      {".AL32UTF8", {0xF09F9880, 0xF09F9880, 'a', ' ', 0xF09F9880, 0}, {1, 2, 4}},
      {".UTF8",
       {0xEDA0BD, 0xEDB880, 0xEDA0BD, 0xEDB880, 'a', ' ', 0xEDA0BD, 0xEDB880, 0},
       {2, 4, 6}},
      {".UTF8", {0xEDA0BD, 0}, {}},
      {".ISO-8859-1", {'a', 0}, {}},
      {".ISO-8859-1", {0}, {}},
  };
  for (const auto& each : kCases) {
    const Locale locale(each.locale);
    std::vector<size_t> places;
    // Starts at a value that no case expects, so that a first call which leaves it unset is
    // noticed.
    ub4 mark = 9;
    const lxwchar* rest = each.text.data();
    while ((rest = lxwwrap(locale.handle(), rest, 0, &mark, locale.glo())) != nullptr) {
      EXPECT_EQ(mark, each.mark);
      places.push_back(rest - each.text.data());
    }
    EXPECT_EQ(places, each.places) << each.locale;
  }
}

TEST(WideCharacter, StringsChangeCase) {
  const Locale utf8(".AL32UTF8");
  const lxwchar text[] = {'a', 0xC3A9, 0};
  lxwchar out[3] = {9, 9, 9};
  // text + 2 is the terminator, thus an empty string: one element is written and the others keep
  // their 9.
  EXPECT_EQ(lxwCnvCase(out, text + 2, LX_CASE_UPPER, utf8.handle(), utf8.glo()), 1U);
  EXPECT_THAT(out, ElementsAre(0, 9, 9));
  EXPECT_EQ(lxwCnvCase(out, text, LX_CASE_UPPER, utf8.handle(), utf8.glo()), 3U);
  EXPECT_THAT(out, ElementsAre('A', 0xC389, 0));
  // The count of characters read leaves out the terminator, which the return value of 3 includes.
  EXPECT_EQ(utf8.results().lxlocbrd, 2U);
  EXPECT_EQ(lxwCnvCase2(out, text, LX_CASE_UPPER, utf8.handle(), 16000, utf8.glo()), 0U);
}

TEST(WideCharacter, StringsFollowTheSpecialCasesOfTheSort) {
  const struct {
    const char *set, *sort;
    ub4 flags;
    std::vector<lxwchar> text, expected;
  } kCases[] = {
      {".ISO-8859-9", "GERMAN", LX_CASE_UPPER, {0xDF, 'e', 0}, {'S', 'S', 'E', 0}},
      {".ISO-8859-9", "TURKISH", LX_CASE_UPPER, {'i', 0}, {0xDD, 0}},
      {".AL32UTF8", "TURKISH", 0, {'I', 'I', 0xCC87, 0}, {0xC4B1, 'i', 0}},
      {".AL16UTF16", "TURKISH", LX_CASE_UPPER, {'i', 0x131, 0}, {0x130, 'I', 0}},
  };
  for (const auto& each : kCases) {
    Locale locale(each.set);
    locale.set(LX_ITEM_SORT, each.sort);
    // Text may grow: ß and e become S, S and E, four elements with the terminator where the input
    // had three.
    std::vector<lxwchar> out(3 * each.text.size());
    out.resize(lxwCnvCase(out.data(), each.text.data(), each.flags | LX_WIDE_CASE_LINGUISTIC,
                          locale.handle(), locale.glo()));
    EXPECT_EQ(out, each.expected) << each.set;
    // This counts the input and not the output: 2 for ß and e, although three letters were
    // written.
    EXPECT_EQ(locale.results().lxlocbrd, each.text.size() - 1);
  }
}

}  // namespace
}  // namespace tessel::test
