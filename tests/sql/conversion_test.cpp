// UNISTR, ASCIISTR and the test for a lossless conversion.
#include <tesselcore/convert.h>
#include <tesselcore/locale_loader.h>

#include "functions.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// Returns the output bytes undecoded. charset_id picks the output set, with 0 standing for the set
// of the second handle, which here is the same as the first. The status word is reset first, so a
// test can tell whether lxkUnistr wrote to it.
std::string unistr(Sql& sql, const std::string& text, ub4 charset_id) {
  const ExactBuffer in(sql.bytes(text));
  const ExactBuffer out(sql.capacity);
  sql.word = Sql::kUntouched;
  return out.text(lxkUnistr(out.data(), out.size(), in.data(), in.size(), charset_id, &sql.word,
                            sql.handle(), sql.handle(), sql.glo()));
}

// Here charset_id names the set of the input, and 0 leaves it to the handle. The status word is
// not reset, so it keeps an earlier value if the call does not write it.
std::string asciistr(Sql& sql, const std::string& text, ub4 charset_id = 0) {
  const ExactBuffer in(sql.bytes(text));
  const ExactBuffer out(sql.capacity);
  return out.text(lxkAsciistr(out.data(), out.size(), in.data(), in.size(), charset_id, &sql.word,
                              sql.handle(), sql.glo()));
}

TEST(Unistr, LeavesATextThatIsConvertedInPiecesAlone) {
  Sql ebcdic("IBM930");
  ub1& shifted = ebcdic.glo()->lxgloloc.lxlocnst.lxgstsss;
  shifted = 1;
  EXPECT_EQ(unistr(ebcdic, "ab", LX_CHARSET_UTF8), "ab");
  EXPECT_EQ(shifted, 1);
}

TEST(Unistr, ExpandsEscapesFromEverySet) {
  // The UTF8 set writes 😀 as two halves of three bytes each, so the expected text must be encoded
  // in that set and not be compared as plain UTF-8.
  const Sql cesu8("UTF8");
  const Sql utf16("AL16UTF16");
  in_every_set([&](Sql& sql) {
    const std::string expected = sql.decode(sql.bytes("я")) + "é\\😀z";
    const std::string text = "я\\00e9\\\\\\D83D\\DE00z";
    EXPECT_EQ(unistr(sql, text, LX_CHARSET_UTF8), cesu8.encode(expected));
    EXPECT_EQ(unistr(sql, text, LX_CHARSET_AL16UTF16), utf16.encode(expected));
    // Counted for the AL16UTF16 call: я, é, the backslash, both halves of 😀 and z.
    EXPECT_EQ(sql.results().lxloccwr, 6);
    EXPECT_EQ(sql.word, Sql::kUntouched);
    // The four are a backslash at the end, too few digits, a digit that is not hexadecimal and a
    // letter beyond ASCII. Output stops before the bad escape, so the a stays.
    for (const char* bad : {"a\\", "a\\00E", "a\\00Gx", "a\\00я1"}) {
      EXPECT_EQ(unistr(sql, bad, LX_CHARSET_UTF8), "a");
      EXPECT_EQ(sql.word, LXK_STATUS_BAD_UNISTR) << bad;
    }
  });
  Sql little("AL16UTF16LE");
  EXPECT_EQ(unistr(little, "я\\00E9", 0), little.encode("яé"));
  Sql japanese("SHIFT-JIS");
  // Searched byte by byte, the text would seem to hold the escape \0041 and give an A.
  EXPECT_EQ(unistr(japanese, "表0041", LX_CHARSET_UTF8), "表0041");  // its trail byte is 5C
}

TEST(Unistr, WritesEscapesInTheSetOfTheNationalHandle) {
  in_every_set([](Sql& sql) {
    EXPECT_EQ(unistr(sql, "A\\00A7\\\\z", 0), sql.encode("A§\\z"));
    EXPECT_EQ(sql.results().lxloccwr, 4);
  });
  for (const char* set : {"AL32UTF8", "UTFE", "GB18030", "BIG5-HKSCS"}) {
    Sql sql(set);
    // The halves have to be joined before they are encoded: D840 and DD0C make U+2010C, a single
    // character.
    EXPECT_EQ(unistr(sql, "\\D840\\DD0Cz", 0), sql.encode("𠄌z")) << set;
  }
  Sql ascii("US7ASCII");
  EXPECT_EQ(unistr(ascii, "a\\00E9", 0), ascii.encode("aé"));
  EXPECT_EQ(ascii.results().lxlocwarn, LX_WARNING_REPLACED);
}

TEST(Unistr, TakesUtf16AtAnyAddress) {
  Sql utf16("UTF16");
  Sql utf8("AL32UTF8");
  for (const auto& [from, to] : {std::pair{&utf16, &utf8}, {&utf8, &utf16}}) {
    const std::string text = from->encode("aя\\00E9z");
    const std::string expected = to->encode("aяéz");
    // The extra byte in front puts both texts at an odd offset, where 16-bit units cannot be taken
    // as aligned.
    const ExactBuffer in("." + text);
    const ExactBuffer out(1 + expected.size());
    lxkUnistr(out.data() + 1, expected.size(), in.data() + 1, text.size(), 0, nullptr,
              from->handle(), to->handle(), to->glo());
    EXPECT_EQ(out.text().substr(1), expected);
  }
}

TEST(Unistr, WorksWithoutDataFiles) {
  lxglo glo = {};
  lxinitc(&glo, lxdoblx(), nullptr, 0);
  lxhnd handle;
  ASSERT_NE(lxhLaToId("", 0, &handle, LX_LOCALE_LENIENT, &glo), nullptr);
  char out[4];
  lxkstatus status;
  EXPECT_EQ(lxkUnistr(out, sizeof out, "\\0041\\\\b", 8, 0, &status, &handle, &handle, &glo), 3U);
  EXPECT_EQ(std::string(out, 3), "A\\b");
}

TEST(Unistr, FindsNoBackslashAmongWhatEscapeSequencesSwitch) {
  for (const char* set : {"X-JIS-FULLWIDTH-KANA", "ISO-2022-JP"}) {
    Sql sql(set);
    // Makes sure that the test means something: the encoded form of 俑 must contain the byte of a
    // backslash.
    ASSERT_NE(sql.encode("俑").find('\\'), std::string::npos);
    EXPECT_EQ(unistr(sql, "a俑\\0042", LX_CHARSET_UTF8), "a俑B") << set;
    EXPECT_EQ(asciistr(sql, "a\\俑"), "a\\005C");
    EXPECT_EQ(sql.status(), LXK_AREA_UNSUPPORTED_CHARSET);
  }
}

TEST(Unistr, ReportsAShortOutputAndAnUnsupportedSet) {
  Sql sql("AL32UTF8");
  // The a takes one byte and é two, 3 in all, so é is left out whole rather than split.
  sql.capacity = 2;
  for (const char* text : {"a\\00E9", "aé"}) {
    EXPECT_EQ(unistr(sql, text, 0), "a");
    EXPECT_EQ(sql.word, LXK_STATUS_CUT);
    EXPECT_EQ(sql.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  }
  Sql switched("ISO-2022-JP");
  switched.capacity = 8;
  // Escape sequences of three bytes surround the two bytes of 漢: 1 + 3 + 2 + 3 is 9, one more than
  // fits.
  EXPECT_EQ(unistr(switched, "a\\6F22b", 0), "a");  // no room for the return to ASCII
  EXPECT_EQ(switched.word, LXK_STATUS_CUT);
  // This set is not accepted as a charset_id, although it is fine for the handle.
  EXPECT_EQ(unistr(sql, "a", LX_CHARSET_AL32UTF8), "");
  EXPECT_EQ(sql.word, LXK_STATUS_BAD_CHARSET);
  EXPECT_EQ(sql.status(), LXK_AREA_UNSUPPORTED_CHARSET);
}

TEST(Unistr, ReportsWhatIsNotValidInAnyPartOfTheText) {
  struct Case {
    const char* set;
    std::string text, expected;
    ub4 status;
    ub2 warning;
  };
  // A byte that can start no character is replaced with a warning. A lead byte cut off by an
  // escape or by the end is dropped with a status instead, and the text after it is still
  // converted.
  for (const Case& test :
       {Case{"AL32UTF8", "\xFF\\0041b", "\uFFFDAb", LX_STATUS_OK, LX_WARNING_REPLACED},
        Case{"AL32UTF8", "\xC3\\0041b", "Ab", LX_STATUS_CUT_CHARACTER, LX_WARNING_NONE},
        Case{"GB18030", "b\xC3", "b", LX_STATUS_CUT_CHARACTER, LX_WARNING_NONE}}) {
    Sql sql(test.set);
    sql.raw = true;
    EXPECT_EQ(unistr(sql, test.text, LX_CHARSET_UTF8), test.expected);
    EXPECT_EQ(sql.status(), test.status) << test.expected;
    EXPECT_EQ(sql.results().lxlocwarn, test.warning) << test.expected;
  }
}

TEST(Asciistr, EscapesWhatIsNotAscii) {
  in_every_set([](Sql& sql) { EXPECT_EQ(asciistr(sql, "A §."), "A \\00A7."); });
  for (const char* set : {"AL32UTF8", "UTF8", "UTFE", "GB18030", "AL16UTF16"}) {
    Sql sql(set);
    EXPECT_EQ(asciistr(sql, "\\😀"), "\\005C\\D83D\\DE00") << set;
    sql.capacity = 10;
    // An escape takes 5 characters: 1 + 5 fits in 10, 1 + 10 does not, so the pair is cut between
    // its halves.
    EXPECT_EQ(asciistr(sql, "a😀b"), "a\\D83D") << set;
    EXPECT_EQ(sql.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  }
  Sql sql("ISO-8859-1");
  sql.raw = true;
  // The id overrides the handle's set: the bytes are 0061, 044F and a lone 00, which adds nothing
  // to the output.
  EXPECT_EQ(asciistr(sql, "\0a\x04\x4F\0"s, LX_CHARSET_AL16UTF16), "a\\044F");
  EXPECT_EQ(asciistr(sql, "a", LX_CHARSET_AL32UTF8), "");
  EXPECT_EQ(sql.word, LXK_STATUS_BAD_CHARSET);
}

TEST(Asciistr, TakesNothingAlongWithADamagedCharacter) {
  for (const char* set : {"AL32UTF8", "UTF8", "SHIFT-JIS", "EUC-JP", "GB18030", "BIG5-HKSCS"}) {
    Sql sql(set);
    sql.raw = true;
    // E9 would start a longer character in these sets, yet the comma after it must survive. At the
    // end of the text the same byte counts as cut off and is dropped.
    EXPECT_EQ(asciistr(sql, "caf\xE9,42"), "caf\\FFFD,42") << set;
    EXPECT_EQ(sql.status(), LX_STATUS_OK) << set;
    EXPECT_EQ(asciistr(sql, "caf\xE9"), "caf") << set;
    EXPECT_EQ(sql.status(), LX_STATUS_CUT_CHARACTER) << set;
  }
}

TEST(ConversionTest, PredictsTheRealConversionBetweenAllSets) {
  in_every_set([](Sql& from) {
    for (const SetKind& kind : kSetKinds) {
      const Sql to(kind);
      for (const char* sample : {"AB", "Aя", "漢A§ ", "5 ¥", "‾"}) {
        SCOPED_TRACE(kind.name + " "s + sample);
        const ExactBuffer text(from.bytes(sample));
        const ExactBuffer out(99);
        const auto size = static_cast<sb4>(lxgcnv(out.data(), to.charset(), out.size(), text.data(),
                                                  from.charset(), text.size(), from.glo()));
        // The real conversion decides: if the output does not decode to the same characters, the
        // forecast must be negative. Otherwise it is the size in bytes, or 0 if the bytes do not
        // change at all.
        const bool lost = to.decode(out.text(size)) != from.decode(text.text());
        const sb4 result =
            lxkCSConvTest(to.charset(), text.data(), from.charset(), text.size(), 0, from.glo());
        if (lost) {
          EXPECT_LT(result, 0);
        } else {
          EXPECT_EQ(result, out.text(size) == text.text() ? 0 : size);
        }
        EXPECT_EQ(from.results().lxlocbrd, text.size());
      }
    }
  });
}

TEST(ConversionTest, CountsAndJudgesUnusualTexts) {
  // The two halves of 😀 as the UTF8 set writes them, D83D and then DE00. The row with substr(3)
  // has the second half alone, which counts as a loss.
  const std::string pair = "\xED\xA0\xBD\xED\xB8\x80";
  // A negative result gives the size with replacements: the damaged "caf" text becomes 7
  // characters of 2 bytes, hence -14. With blank_padded, blanks at the end are left out of the
  // size: ab, é and three blanks give 4 bytes in AL32UTF8.
  const struct {
    const char* from;
    const char* to;
    std::string text;
    ub1 blank_padded;
    sb4 result;
    size_t characters;
    ub4 status;
  } cases[] = {
      {"ISO-8859-1", "AL32UTF8", "abc  ", 1, 0, 5, 0},
      {"ISO-8859-1", "AL32UTF8", "ab\xE9   ", 1, 4, 3, 0},
      {"ISO-8859-1", "US7ASCII", "ab\xE9", 0, -3, 3, 0},
      {"ISO-8859-1", "ISO-8859-1", "\x85", 0, -1, 1, 0},
      {"US7ASCII", "AL32UTF8", "a\xE9", 0, -4, 2, 0},
      {"AL32UTF8", "AL16UTF16", "é a  ", 1, 6, 3, 0},
      {"AL32UTF8", "AL32UTF8", "\xE0\x80\x80", 0, -3, 1, 0},
      {"AL32UTF8", "UTFE", "😀", 0, 8, 1, 0},
      {"AL32UTF8", "SHIFT-JIS", "😀", 0, -2, 1, 0},
      {"AL32UTF8", "EUC-JP", "－", 0, -2, 1, 0},
      {"AL32UTF8", "WINDOWS-1258", "Việt", 0, -5, 5, 0},
      {"UTF8", "AL32UTF8", pair, 0, 4, 1, 0},
      {"UTF8", "AL16UTF16", pair, 0, 4, 2, 0},
      {"UTF8", "AL16UTF16", pair.substr(3), 0, -2, 1, 0},
      {"UTF8", "AL16UTF16", "\uFFFD", 0, 2, 1, 0},
      {"AL16UTF16", "UTF8", "\xFF\xFD", 0, -3, 1, 0},
      {"UTF8", "AL16UTF16", "a \xE6\xBC", 1, 4, 2, LX_STATUS_CUT_CHARACTER},
      {"UTF8", "AL16UTF16", "\xE6", 1, 0, 0, LX_STATUS_CUT_CHARACTER},
      {"AL32UTF8", "AL16UTF16", "caf\xE9,42", 0, -14, 7, 0},
      {"SHIFT-JIS", "AL32UTF8", "caf\xE9,42", 0, -9, 7, 0},
      {"GB18030", "US7ASCII", "caf\xE9,", 0, -5, 5, 0},
      {"IBM930", "AL32UTF8", "\x0E\x0F", 1, 0, 0, 0},
      {"ISO-8859-1", "AL32UTF8", "\x85", 0, -2, 1, 0},
      {"ISO-8859-1", "ISO-2022-JP", "abc", 0, 0, 3, 0},
      {"X-JIS-FULLWIDTH-KANA", "AL32UTF8", "a\x1B$BJ8\x1B(B", 0, 0, 1, LXG_STATUS_NO_ROUTE},
  };
  const Locale locale;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const ExactBuffer text(c.text);
    EXPECT_EQ(lxkCSConvTest(locale.charset(c.to), text.data(), locale.charset(c.from), text.size(),
                            c.blank_padded, locale.glo()),
              c.result);
    EXPECT_EQ(locale.results().lxloccwr, c.characters);
    EXPECT_EQ(locale.status(), c.status);
    EXPECT_EQ(locale.results().lxlocwarn, c.text == "\uFFFD" ? LX_WARNING_REPLACED : 0);
  }
  // The result is 0 here too, as for an unchanged text, so it takes the status to tell the two
  // apart.
  EXPECT_EQ(lxkCSConvTest(nullptr, "a", locale.charset(), 1, 0, locale.glo()), 0);
  EXPECT_EQ(locale.status(), LXG_STATUS_NO_ROUTE);
}

TEST(ConversionTest, SizesSingleValues) {
  // Both halves of U+2010C in one value, the high one in the upper 16 bits.
  constexpr lxu4char kPair = 0xD840DD0C;
  const struct {
    decltype(&lxkCSU2MXW) size;
    const char* set;
    lxu4char value;
    sb4 expected;
  } cases[] = {
      {lxkCSU2AL32UTF8W, "AL32UTF8", 0xFFFD, 3},  {lxkCSU2AL32UTF8W, "AL32UTF8", 0xD800, -3},
      {lxkCSU2UTF8W, "UTF8", kPair, 6},           {lxkCSU2UTF8W, "UTF8", 0xD800, -3},
      {lxkCSU2AL16UTF16W, "AL16UTF16", kPair, 4}, {lxkCSU2AL16UTF16LEW, "AL16UTF16", 0x10041, -2},
      {lxkCSU2UTFEW, "UTFE", 0x400, 3},           {lxkCSU2GB18030W, "GB18030", 0x80, 4},
      {lxkCSU2UTF32W, "BIG5-HKSCS", kPair, 2},    {lxkCSU2MXW, "EUC-JP", 0x4E02, 3},
      {lxkCSU2MXW, "SHIFT-JIS", 0x4E02, -2},      {lxkCSUReplaceW, "SHIFT-JIS", 0x4E02, 2},
  };
  const Locale locale;
  for (const auto& c : cases) {
    // A negative size means that the set cannot hold the value as it is: U+4E02 gives 3 in EUC-JP
    // but -2 in SHIFT-JIS.
    EXPECT_EQ(c.size(locale.charset(c.set), c.value, 2), c.expected) << &c - cases;
  }
}

}  // namespace
}  // namespace tessel::test
