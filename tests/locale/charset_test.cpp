// Lookups in character-set objects.
#include <gtest/gtest.h>
#include <tesselcore/locale_text.h>
#include <tesselcore/text_cursor.h>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/private_data.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// The newest id comes first. Looking up 1000, 799 and 31 between 873 and 871 does not push 873
// out.
TEST(Charsets, TheCacheKeepsTheLastTwoIdsOfTheBootFile) {
  const Locale area;
  for (const ub2 id : {31, 873, 1000, 799, 31, 871})
    EXPECT_EQ(lxhh2ci(area.charset(id), area.glo()), id);
  EXPECT_EQ(area.results().lxlocid[0], 871);
  EXPECT_EQ(area.results().lxlocid[1], 873);
  EXPECT_EQ(lxhci2h(0, area.glo()), nullptr);
  EXPECT_EQ(area.charset("al16utf16le"), area.charset(2002));
  for (const auto& [id, size] : {std::pair{31, 1u}, {873, 0u}, {2000, 2u}, {9999, 0u}}) {
    EXPECT_EQ(lxhnsize(area.charset(id)), size) << id;
  }
}

// MINE is a copy of a shipped set's data under an id of its own. The first name is the would-be
// superset, so swapping the two can change the answer.
TEST(Charsets, AUsersOwnSetIsTakenForASubsetOfItsFamily) {
  const DataFolder folder;
  folder.add(LX_OBJECT_CHARSET, 8200, "MINE", folder.read("lx2001f"));
  PrivateArea area;
  EXPECT_TRUE(lxdsupsn("AL32UTF8", "MINE", area.glo()));
  EXPECT_FALSE(lxdsupsn("IBM037", "MINE", area.glo()));
  EXPECT_FALSE(lxdsupsn("MINE", "US7ASCII", area.glo()));
  EXPECT_TRUE(lxdcmptbl("IBM037", "IBM930", area.glo()));
  EXPECT_FALSE(lxdcmptbl("IBM037", "UTF8", area.glo()));
  // An unknown name gives false like a plain no; the status tells them apart.
  EXPECT_FALSE(lxdsupsn("", "MINE", area.glo()));
  EXPECT_EQ(area.status(), LX_STATUS_BAD_CHARSET);
}

TEST(Charsets, CharacterLengths) {
  // The field whole is the width found from the bytes at hand, by_lead the one found with
  // LX_WIDTH_BY_LEAD. Some texts end within their character: in set 854, 81 30 gives 4 although
  // two bytes are there. In 871, ED A0 80 may begin a pair of six bytes; unless B0 follows the
  // next ED, whole stays at 3 while by_lead says 6. In 2002 the deciding byte comes last, so 3D D8
  // 00 still gives a whole of 2.
  const struct {
    ub2 id;
    std::string text;
    size_t whole, by_lead;
  } cases[] = {
      {854, "\x81\x30", 4, 4},
      {854, "\x81\x40", 2, 2},
      {854, "\x81", 2, 2},
      {873, "\xF0\x9F", 4, 4},
      {871, "\xED\xA0\x80\xED\xB0", 6, 6},
      {871, "\xED\xA0\x80\xED", 3, 6},
      {871, "\xED\x9F\xBF", 3, 3},
      {2000, "\xD8\x3D\xDE", 4, 4},
      {2000, "\xD8\x3D\0A"s, 2, 4},
      {2002, "\x3D\xD8\0\xDE"s, 4, 4},
      {2002, "\x3D\xD8\0"s, 2, 4},
      {2002, "\xD8\0"s, 2, 2},
  };
  const Locale area;
  for (const auto& c : cases) {
    const ExactBuffer text(c.text);
    EXPECT_EQ(lxcgbgwt(area.charset(c.id), text.data(), text.size(), 0), c.whole) << c.id;
    EXPECT_EQ(lxcgbgwt(area.charset(c.id), text.data(), text.size(), LX_WIDTH_BY_LEAD), c.by_lead)
        << c.id;
  }
  const Locale chinese(".GB18030");
  EXPECT_TRUE(lxcdone("\x81\x30", chinese.handle(), 2, chinese.glo()));
  EXPECT_FALSE(lxcdone2("\x81\x30", 2, 2, chinese.handle(), chinese.glo()));
  const ExactBuffer four(4);
  // The linear number of 90 30 81 30 is ((0x90 * 10 + 0x30) * 126 + 0x81) * 10 + 0x30 = 1876218,
  // which is 0x10000 + 1810682.
  lxcgbunLinear(0x10000 + 1810682, four.data());
  EXPECT_EQ(four.text(), "\x90\x30\x81\x30");
}

TEST(Charsets, UnicodeProperties) {
  const Locale area;
  const lxdcs* utf16 = area.charset(LX_CHARSET_AL16UTF16);
  EXPECT_EQ(lxcsugcm(utf16, "\x03\x01", 2), 230);
  EXPECT_EQ(lxcsugcm(utf16, "\xD8\x34\xDD\x65", 4), 216);
  EXPECT_EQ(lxcsugdd(utf16, "\x06\x67", 2), 7);
  EXPECT_EQ(lxcsugdd(utf16, "\0A", 2), LX_NO_DIGIT);
  EXPECT_EQ(lxcsugnv(utf16, "\x21\x6F", 2), 1000);
  EXPECT_EQ(lxcsugnv(area.charset(LX_CHARSET_COMMON_CODES), "\0A", 2), LX_NO_NUMERIC_VALUE);
  EXPECT_EQ(lxcsugpv(utf16, "\x4E\x00") >> 6 & 3, 2);
  EXPECT_EQ(lxcsugpv(utf16, "\0A") & 0x3F, lxcsugpv(utf16, "\x04\x10") & 0x3F);
  EXPECT_EQ(lxcsuglbdt(utf16, "\0("), lxcsuglbdt(utf16, "\0["));
  const ExactBuffer out(2);
  // U+01C6 has a title case of its own, U+01C5, which differs from its upper case U+01C4.
  lxcsuti(utf16, out.data(), "\x01\xC6", 2);
  EXPECT_EQ(out.text(), "\x01\xC5");
}

TEST(Charsets, HangulComesApartAndTogether) {
  // The input for composing stays in UTF-16 whatever the output set, so the offsets 6, 10 and 12
  // below count two bytes a character.
  const std::string jamo = Locale(".AL16UTF16").encode("\u1111\u1171\u11B6\uAC00\u11A8\u11A7");
  for (const char* set : {".AL16UTF16", ".AL32UTF8", ".UTFE"}) {
    SCOPED_TRACE(set);
    const Locale locale(set);
    // U+D4DB lies 10459 past U+AC00, and 10459 = 17 * 588 + 16 * 28 + 15, which gives U+1111,
    // U+1171 and U+11B6. The x is no Hangul and stays unread.
    const ExactBuffer in(locale.encode("\uD4DB\uAC00x"));
    const std::string expected = locale.encode("\u1111\u1171\u11B6\u1100\u1161");
    // With one byte too few, the second syllable is neither written in part nor counted as read.
    for (const size_t size : {expected.size(), expected.size() - 1}) {
      const ExactBuffer out(size);
      size_t written = 0;
      size_t read = 0;
      const ub4 result = lxcsjmd(out.data(), &written, size, in.data(), &read, in.size(),
                                 locale.charset(), locale.glo());
      const bool fits = size == expected.size();
      EXPECT_EQ(result, fits ? 0 : LX_HANGUL_FAILED);
      EXPECT_EQ(out.text(written), fits ? expected : locale.encode("\u1111\u1171\u11B6"));
      EXPECT_EQ(in.text(read), locale.encode(fits ? "\uD4DB\uAC00" : "\uD4DB"));
    }

    // Without U+11A7 the input ends in a syllable that could still grow.
    const bool holds_back = set != ".AL16UTF16"s;
    const ExactBuffer out(24);
    // These carry over from the first call to the second, which sees the same input with two more
    // bytes and then lets go of the syllable that was held back.
    size_t written = 0, resume = 0, read = 0;
    lxcsjmc(out.data(), &written, jamo.data(), &resume, &read, 10, false, locale.charset(),
            locale.glo());
    EXPECT_EQ(out.text(written), locale.encode(holds_back ? "\uD4DB" : "\uD4DB\uAC01"));
    EXPECT_EQ(read, holds_back ? 6u : 10u);
    EXPECT_EQ(resume, 10u);
    lxcsjmc(out.data(), &written, jamo.data(), &resume, &read, 12, true, locale.charset(),
            locale.glo());
    EXPECT_EQ(out.text(written), locale.encode(holds_back ? "\uD4DB\uAC01" : "\uD4DB\uAC01\u11A7"));
  }
}

TEST(Charsets, SmallConversions) {
  const Locale area;
  char text[] = "?A\xE9.";
  // Source and target overlap by one byte: 3F 41 becomes 6F C1 one place further on. Writing the
  // 6F before the A is read would lose the A.
  lxhmcnv(text + 1, text, 2, area.charset("IBM037"), area.charset("ISO-8859-1"), area.glo());
  EXPECT_STREQ(text, "?\x6F\xC1.");
  EXPECT_EQ(area.results().lxlocwarn, LX_WARNING_NONE);
  lxhmcnv(text, "\xE9", 1, area.charset(), area.charset("ISO-8859-1"), area.glo());
  EXPECT_EQ(area.results().lxlocwarn, LX_WARNING_REPLACED);

  EXPECT_EQ(lxhschar(area.charset("SHIFT-JIS"), text, 0x3042), 2u);
  EXPECT_EQ(lxhschar(area.charset("SHIFT-JIS"), text, 0xAC00), 0u);
  EXPECT_EQ(lxhschar(area.charset("AL32UTF8"), text, 0xFFFD), 3u);

  // There is room for three codes, or 6 bytes, and the returned byte count is halved. Longer names
  // are cut: aéiou leaves the codes of A, É and I.
  const auto codes = [&](const char* set, const char* utf8) {
    const Locale locale(set);
    const std::string name = locale.encode(utf8);
    std::vector<ub2> out(3);
    out.resize(lxhmnorm(out.data(), 6, name.data(), name.size(), locale.charset(), locale.glo()) /
               2);
    return out;
  };
  EXPECT_EQ(codes(".IBM037", "aéiou"), (std::vector<ub2>{'A', 0xC9, 'I'}));
  // The three bytes EF BC A1 are folded into one code: 0xBCA1 ^ 0xEF = 0xBC4E.
  EXPECT_EQ(codes(".AL32UTF8", "éａ"), (std::vector<ub2>{0xC389, 0xEF ^ 0xBCA1}));
  EXPECT_EQ(codes(".IBM930", "ａ1"), (std::vector<ub2>{0x42C1, 0xF1}));
}

TEST(Charsets, ByteOrderMarks) {
  // With 0 declared, the mark decides, and an incomplete one such as EF BB leaves the 0. With a
  // set declared, the mark has to suit it: FF FE turns both 1000 and 2000 into 2002, and for 2000
  // the declared id is also left as the warning, while 873 keeps its id and skips nothing.
  const struct {
    ub2 declared;
    const char* text;
    size_t length;
    ub2 id;
    ub2 warning;
  } cases[] = {{0, "\xFE\xFF", 2, 2000, 0},
               {0, "\xDD\x73\x66\x73", 4, 872, 0},
               {0,
                "\xEF\xBB"
                "A",
                0, 0, 0},
               {871, "\xEF\xBB\xBF", 3, 871, 0},
               {873, "\xFF\xFE", 0, 873, 0},
               {1000, "\xFF\xFE", 2, 2002, 0},
               {2000, "\xFF\xFE", 2, 2002, 2000},
               {2002, "\xFF\xFE", 2, 2002, 0},
               {1000, "\xEF\xBB\xBF", 0, 1000, 0}};
  const Locale area;
  for (const auto& c : cases) {
    const ExactBuffer text(c.text);
    ub2 id = c.declared;
    EXPECT_EQ(lxBomDetect(text.data(), text.size(), &id, area.glo()), c.length) << c.declared;
    EXPECT_EQ(id, c.id);
    EXPECT_EQ(area.results().lxlocwarn, c.warning);
  }
}

TEST(Charsets, ACodeThatIsNoCharacterIsReplaced) {
  // The code holds the character's bytes, the first one highest: 0xE282AC is E2 82 AC. The UTF16
  // rows have theirs in little-endian order.
  const struct {
    const char* set;
    ub4 code;
    const char* written;
    bool replaced;
  } cases[] = {{"US7ASCII", 0x41, "A", false},       {"US7ASCII", 0x4142, "?", true},
               {"US7ASCII", 0, "?", true},           {"AL32UTF8", 0xE282AC, "€", false},
               {"AL32UTF8", 0xE282, "\uFFFD", true}, {"AL32UTF8", 0xE2, "?", true},
               {"AL16UTF16", 0x41, "A", false},      {"AL16UTF16", 0xD83DDE00, "😀", false},
               {"AL16UTF16LE", 0x4100, "A", false},  {"UTF16", 0x3DD800DE, "😀", false},
               {"UTF16", 0x3DD8, "\uFFFD", true},    {"GB18030", 0x81308130, "\u0080", false},
               {"IBM930", 0x42C1, "Ａ", false},      {"IBM930", 0x0E, "?", true}};
  for (const auto& c : cases) {
    const SetLocale locale(c.set);
    const ExactBuffer out(6);
    lxmcur cursor;
    lxmopen(out.data(), out.size(), &cursor, locale.handle(), locale.glo(), 1);
    const size_t length = lxdn2m(c.code, &cursor, locale.glo());
    // Closing the cursor may write more bytes, and they belong to the text.
    EXPECT_EQ(out.text(length + lxmwclose(&cursor)), locale.encode(c.written)) << c.set << c.code;
    EXPECT_EQ(locale.results().lxlocwarn != 0, c.replaced) << c.set << c.code;
  }
}

TEST(Charsets, MembersOfAnEscapeSwitchedSet) {
  const Locale area;
  const lxdcs* japanese = area.charset(LX_CHARSET_ISO_2022_JP);
  // The index is widened to int, so the -1 for not found cannot collide with a member.
  const auto member = [&](std::string_view bytes, ub1 what) {
    ub1 index = 0;
    return lx2seq(japanese, ExactBuffer(bytes).data(), &index, what, bytes.size()) ? index : -1;
  };
  const int kanji = member("\x1B$Bxx", LX_FIND_DESIGNATION);
  EXPECT_GT(kanji, 0);
  EXPECT_EQ(member("\xB0\xA1", LX_FIND_LEAD_BYTE), kanji);
  EXPECT_EQ(member("A", LX_FIND_LEAD_BYTE), 0);
  EXPECT_EQ(member("\x1B(", LX_FIND_DESIGNATION), 0);
  EXPECT_EQ(member("\x1B!", LX_FIND_DESIGNATION), -1);
  ub2 id = 0;
  EXPECT_TRUE(lxmatch(area.charset(LX_CHARSET_EUC_JP), japanese, &id));
  EXPECT_EQ(id, LX_CHARSET_EUC_JP);
}

}  // namespace
}  // namespace tessel::test
