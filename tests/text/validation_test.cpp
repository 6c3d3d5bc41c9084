/*
 * Feeds sound, cut and malformed byte sequences to the calls that validate text, locate bytes
 * within characters, scan for characters to report and prepare strings, and compares lengths,
 * counts and status codes with expected ones. The tests of sound text run once for each kind of
 * character set, with patterns that the fixture turns into that set's bytes. The others use byte
 * strings in hex for chosen sets. Results come back both as return values and in the locale's
 * shared state, so a status or count has to be read before the next call replaces it. String
 * preparation is also checked against ICU as a peer.
 */
#include <unicode/usprep.h>
#include <unicode/ustring.h>

#include "base/utf16.h"
#include "support/texts.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

TEST_IN_EVERY_KIND(Validation);

// In raw mode the NUL is a character like others and the whole text is valid. Otherwise the two
// calls differ: lxsVldStr counts the NUL in its length, while lxsVldStr2 stops before it.
TEST_P(Validation, AcceptsSoundTextUpToItsNul) {
  const std::string source = text("a*@b~*");
  const size_t to_nul = text("a*@b").size();
  EXPECT_EQ(result_of(lxsVldStr, set, source, kRaw), source.size());
  EXPECT_EQ(result_of(lxsVldStr, set, source, 0), to_nul + set.nul_width());
  EXPECT_EQ(result_of(lxsVldStr2, set, source, kRaw), source.size());
  EXPECT_EQ(result_of(lxsVldStr2, set, source, kNulEnded), to_nul);
  // The count is that of the last call, which ended before the NUL: a, the longest character, the
  // small letter and b. The character 𠄌 counts as two, which makes five.
  EXPECT_EQ(set.results().lxloccrd, GetParam().longest == "𠄌"s ? 5U : 4U);

  Cursor cursor(set, source);
  const size_t first = lxmfwdx(&cursor, set.glo());
  // Measures from where the cursor stands, behind the first character, and does not move it: the
  // next call starts from the same place. Here the length up to the NUL includes the NUL.
  EXPECT_EQ(lxoVldStr(&cursor, 100, kRaw, set.glo()), source.size() - first);
  EXPECT_EQ(lxoVldStr(&cursor, 100, kNulEnded, set.glo()), to_nul + set.nul_width() - first);
}

// lxovid takes no length, so each name gets the set's own NUL. A name has to start with a letter;
// digits, _, $ and # may follow, and a hyphen may not.
TEST_P(Validation, KnowsIdentifiers) {
  for (const char* name : {"a", "@_9$#&"}) {
    EXPECT_TRUE(lxovid(ExactBuffer(text(name + "~"s)).data(), set.handle(), set.glo())) << name;
  }
  for (const char* name : {"", "9a", "_a", "a-b"}) {
    EXPECT_FALSE(lxovid(ExactBuffer(text(name + "~"s)).data(), set.handle(), set.glo())) << name;
  }
}

// Steps through the text by character to know the true place of each byte, then asks about each
// byte alone. "Unknown" is accepted as an answer, but a wrong place is not.
TEST_P(Validation, NeverMisplacesAByte) {
  const std::string source = text("a@@b*c**dd@");
  const ExactBuffer in(source);
  Cursor cursor(set, source);
  for (size_t start = 0, width; (width = lxmfwdx(&cursor, set.glo())) != 0; start += width) {
    for (size_t at = 0; at < width; ++at) {
      ub4 truth = at == 0 ? LX_BYTE_FIRST : at == width - 1 ? LX_BYTE_LAST : LX_BYTE_MIDDLE;
      if (width == 1) truth = LX_BYTE_SINGLE;
      const ub4 answer = lxsBytePos(in.data(), in.size(), start + at, set.handle(), set.glo());
      EXPECT_TRUE(answer == truth || answer == LX_BYTE_UNKNOWN) << start + at << ": " << answer;
      if (set.shift_sensitive() || set.nul_width() == 2) continue;
      // The length start + at ends inside the character or just before it, so the last whole
      // character ends at `start`.
      EXPECT_EQ(lxptmult(in.data(), start + at, set.handle(), set.glo()), in.data() + start);
    }
  }
  // Index 2 in a text of two bytes is the first one outside.
  EXPECT_EQ(lxsBytePos(in.data(), 2, 2, set.handle(), set.glo()), ub4{LX_BYTE_PAST_END});
}

// Plants 77 as the count of an earlier call. Where the end of the text settles the answer at once,
// 77 remains; otherwise the call writes its own count. Four bytes 82 in SHIFT-JIS have to be
// paired off, which gives two characters and keeps all four bytes.
TEST(LastCharacter, AQuickAnswerThatKeepsAllLeavesTheCounts) {
  constexpr size_t kEarlier = 77;
  const std::tuple<const char*, const char*, size_t, size_t> cases[] = {
      {"SHIFT-JIS", "41 42 43 44", 4, kEarlier},
      {"EUC-JP", "41 42 43 44", 4, kEarlier},
      {"SHIFT-JIS", "", 0, kEarlier},
      {"SHIFT-JIS", "41 42 43 82", 3, 0},
      {"AL32UTF8", "41 42 43 44", 4, 0},
      {"SHIFT-JIS", "82 82 82 82", 4, 2},
      {"US7ASCII", "41 42 43 44", 4, 4}};
  for (const auto& [name, text, whole, count] : cases) {
    const SetLocale set(name);
    const ExactBuffer in(bytes(text));
    set.glo()->lxgloloc.lxloccrd = kEarlier;
    EXPECT_EQ(lxptmult(in.data(), in.size(), set.handle(), set.glo()), in.data() + whole);
    EXPECT_EQ(set.results().lxloccrd, count) << name << ' ' << text;
  }
}

// Each digit is the answer for one byte. In the first row 41 is single (3), E2 is first (1), 82 is
// in the middle (4) and AC is last (2). An 8 stands where the place is not told, as for the second
// 82 in SHIFT-JIS, which could be a lead byte or a trail byte.
TEST(BytePosition, IsToldWhereItCanBe) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"AL32UTF8", "41 E2 82 AC", "3142"},
      {"SHIFT-JIS", "41 82 82 42 82 A0", "318312"},
      {"EUC-JP", "41 42 8F B0 A1 43", "831883"},
      {"GB18030", "81 30 81 30 30", "14423"}};
  for (const auto& [name, input, expected] : cases) {
    const SetLocale set(name);
    const ExactBuffer in(bytes(input));
    std::string answers;
    for (size_t at = 0; at < in.size(); ++at) {
      answers += std::to_string(lxsBytePos(in.data(), in.size(), at, set.handle(), set.glo()));
    }
    EXPECT_EQ(answers, expected) << name;
  }
}

// `lenient` is the length from lxsVldStr and `strict` that from lxsVldStr2, which also refuses
// noncharacters: EF B7 90 is U+FDD0, so the second row gives 6 and 3. Strict is not always
// shorter, as the IBM930 row shows. Rows without a status expect zero, and the status checked is
// that of the strict call, which runs last.
TEST(ValidPrefix, EndsAtTheFirstFault) {
  const struct {
    const char *set, *text;
    size_t lenient, strict;
    ub4 status;
  } cases[] = {
      {"AL32UTF8", "41 C3 A9 ED A0 80 42", 3, 3},
      {"AL32UTF8", "EF BF BD EF B7 90", 6, 3},
      {"AL32UTF8", "F1 80 BF BE F1 8F BF BE", 8, 4},
      {"AL32UTF8", "41 E2 82", 1, 1, LX_STATUS_CUT_CHARACTER},
      {"UTF8", "ED A0 BD ED B8 80 ED A0 BD 41", 6, 6},
      {"UTF8", "ED A0 BF ED BF BE", 6, 0},
      {"UTF8", "41 F0 90 80 80", 1, 1},
      {"UTFE", "DD 41 41 41 DC 41 41 41", 4, 4},
      {"UTFE", "DD 65 41 41 DD 66 41 41 DD 66 41 41", 8, 8},
      {"AL16UTF16", "00 41 D8 3D", 2, 2, LX_STATUS_CUT_CHARACTER},
      {"AL16UTF16", "D8 3F DF FF DC 00", 4, 0},
      {"AL16UTF16LE", "D0 FD FE FF", 2, 0},
      {"US7ASCII", "41 80", 2, 1},
      {"WINDOWS-1252", "80 81", 2, 1},
      {"ISO-8859-1", "80 81", 2, 2},
      {"SHIFT-JIS", "82 A0 82 20", 4, 2},
      {"GB18030", "81 30 81 30 84 31 A5 30", 8, 4},
      {"GB18030", "41 81 30 81", 1, 1, LX_STATUS_CUT_CHARACTER},
      {"IBM930", "C1 0E 45 41 0F 0E 45 41 45 42", 1, 5},
      {"ISO-2022-JP", "41", 1, 0, LX_STATUS_BAD_CHARSET},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.set + " "s + each.text);
    const SetLocale set(each.set);
    EXPECT_EQ(result_of(lxsVldStr, set, bytes(each.text), kRaw), each.lenient);
    EXPECT_EQ(result_of(lxsVldStr2, set, bytes(each.text), kNulEnded), each.strict);
    EXPECT_EQ(set.status(), each.status);
  }
}

// The literals contain NUL bytes, so the length passed decides how much is read. F4 8F BF BF is
// U+10FFFF, the last code point. In UTF8 a surrogate pair takes two groups of three bytes: the
// call reaches past the first when six bytes are available and refuses the pair when only five
// are.
TEST(ValidCharacter, IsJudgedByItself) {
  EXPECT_TRUE(lxcsVldAL32UTF8("\xF4\x8F\xBF\xBF", 4));
  EXPECT_FALSE(lxcsVldAL32UTF8("\xE3\xA9", 2));
  EXPECT_FALSE(lxcsVldAL16UTF16("\xD8\x3D", 2));
  EXPECT_FALSE(lxcsVldAL16UTF16("\x00\x41\xDC\x00", 4));
  EXPECT_EQ(lxcsVldUTF8("\xED\xA0\xBD\xED\xB8\x80", 3, 6), 6U);
  EXPECT_EQ(lxcsVldUTF8("\xED\xA0\xBD\xED\xB8\x80", 3, 5), 0U);
  EXPECT_EQ(lxcsVldUTFE("\xDD\x73\x73\x73", 4, 4), 0U);
  EXPECT_EQ(lxcsGetIdxOfInvalidCodeVector(45), 8);
  EXPECT_EQ(lxcsGetIdxOfInvalidCodeVector(41), -1);
}

// Scans with room for one finding at a time, and lists them as "offset+length".
template <typename Scan>
std::string scanned(std::string_view text, Scan scan_once) {
  const ExactBuffer in(text);
  const ub1* position = in.data();
  ub4 length = in.size();
  lxsscan scan = {};
  std::string report;
  // The call moves `position` and shortens `length`, and `scan` has to live across the calls
  // because offsets count from the start of the whole text. A character cut off at the end cannot
  // be finished, so the loop ends there and reports its bytes as left.
  while (length != 0 && scan.end != LX_SCAN_CUT) {
    lxsfinding finding;
    const ub4 count = scan_once(&finding, &position, &length, &scan);
    if (count == LX_SCAN_FAILED) return "status " + std::to_string(scan.status);
    if (count != 0)
      report += std::to_string(finding.offset) + "+" + std::to_string(finding.length) + " ";
  }
  return report + "left " + std::to_string(length);
}

// CD B8 is U+0378, which is unassigned. A lone surrogate is a finding of its own length, as in
// "0+3", but one at the very end may be half of a pair and is left: ED A0 BD ED B8 leaves 5.
TEST(Scan, FindsUndefinedCharacters) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"US7ASCII", "41 80 81", "1+1 2+1 left 0"},
      {"AL32UTF8", "C3 A9 CD B8 C3", "2+2 left 1"},
      {"UTF8", "ED A0 BD ED B8 80 ED A4 80 ED B0 80", "6+6 left 0"},
      {"UTF8", "ED A0 BD 41 ED A0 BD ED B8", "0+3 left 5"},
      {"UTF16", "3D D8 00 DE 78 03 3D D8 41 00 3D D8", "4+2 6+2 left 2"},
      {"IBM930", "C1", "status 26"}};
  for (const auto& [name, input, expected] : cases) {
    const SetLocale set(name);
    EXPECT_EQ(scanned(bytes(input),
                      [&](auto* finding, auto* text, auto* length, auto* scan) {
                        return lxsUnclassifiedChar(finding, 1, text, length, 0, set.handle(), scan);
                      }),
              expected);
  }
}

// A real question mark (3F) is not mistaken for a failed conversion. Malformed input such as 82 20
// counts as unconvertible.
TEST(Scan, FindsWhatAnotherSetLacks) {
  const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
      {"AL32UTF8", "US7ASCII", "3F C3 A9 F0 9F 98 80", "1+2 3+4 left 0"},
      {"AL16UTF16", "SHIFT-JIS", "30 42 AC 00 30", "2+2 left 1"},
      {"SHIFT-JIS", "UTF16", "82 A0 82 20", "2+2 left 0"},
      {"UTF16", "AL16UTF16", "00 D8 41", "left 0"},
      {"UTFE", "AL32UTF8", "C1", "status 8"},
      {"EUC-JP", "X-JIS-HALFWIDTH-KANA", "8E CA", "status 8"}};
  for (const auto& [from, to, input, expected] : cases) {
    const SetLocale source(from);
    const SetLocale target(to);
    EXPECT_EQ(scanned(bytes(input),
                      [&](auto* finding, auto* text, auto* length, auto* scan) {
                        return lxsUnconvertibleChar(finding, 1, target.charset(), text,
                                                    source.charset(), length, 0, scan);
                      }),
              expected);
  }
}

// A refusal writes nothing and returns "", so callers have to look at the status to tell it from
// an empty result.
std::string prepared(const Locale& locale, std::string_view text, ub2 profile, size_t size = 4096) {
  const ExactBuffer out(size);
  return out.text(lxsStrPrep(out.data(), size, ExactBuffer(text).data(), text.size(), 0, profile,
                             locale.glo()));
}

// Each ǖ takes two bytes but decomposes into three characters, so 680 bytes become 1020. The added
// x's then move the three jamo one place at a time across position 1024, and they have to compose
// to 각 at each place.
TEST(StringPreparation, ComposesWhereverTheDecomposedTextIsLong) {
  const SetLocale utf8("AL32UTF8");
  for (std::string text = repeated("ǖ", 340); text.size() < 690; text += 'x') {
    EXPECT_EQ(prepared(utf8, text + "\u1100\u1161\u11A8", LX_PREP_SASLPREP), text + "각");
  }
  // 341 times three bytes is 1023, the longest text accepted, and each character decomposes into
  // four.
  EXPECT_EQ(prepared(utf8, repeated("ᾂ", 341), LX_PREP_SASLPREP), repeated("ᾂ", 341));
}

TEST(StringPreparation, AgreesWithIcuOnEveryCharacter) {
  const SetLocale utf8("AL32UTF8");
  for (const auto& [profile, type] : {std::pair{LX_PREP_NAMEPREP, USPREP_RFC3491_NAMEPREP},
                                      {LX_PREP_SASLPREP, USPREP_RFC4013_SASLPREP}}) {
    UErrorCode error = U_ZERO_ERROR;
    UStringPrepProfile* peer = usprep_openByType(type, &error);
    ASSERT_TRUE(U_SUCCESS(error));
    // Tries each code point below 0x20000 and every 61st above, which keeps the run short.
    for (UChar32 point = 0; point <= 0x10FFFF; point += point < 0x20000 ? 1 : 61) {
      // A lone surrogate has no UTF-8 form to pass in.
      if (is_surrogate(point)) continue;
      UChar in[4];
      UChar out[40];
      char text[8];
      char expected[120];
      int32_t length = 0;
      int32_t text_length = 0;
      int32_t expected_length = 0;
      error = U_ZERO_ERROR;
      u_strFromUTF32(in, 4, &length, &point, 1, &error);
      u_strToUTF8(text, 8, &text_length, in, length, &error);
      length = usprep_prepare(peer, in, length, out, 40, USPREP_DEFAULT, nullptr, &error);
      // ICU calls do nothing once `error` holds a failure, so after a refusal `expected_length`
      // stays 0 and the expected text is empty, as ours is. A UTF-16 unit takes at most three
      // bytes, so 40 units fit in 120.
      u_strToUTF8(expected, 120, &expected_length, out, length, &error);
      const std::string ours = prepared(utf8, {text, size_t(text_length)}, profile, 120);
      EXPECT_EQ(utf8.status() == LX_STATUS_OK, U_SUCCESS(error)) << std::hex << point;
      EXPECT_EQ(ours, std::string(expected, expected_length)) << std::hex << point;
      // Leaves the loop and not the test, so that the profile is still closed.
      if (HasFailure()) break;
    }
    usprep_close(peer);
  }
}

// The first text shows the steps together: the capital is lowered, the soft hyphen dropped, ß
// becomes ss, and e with its accent composes to é. The last two rows of the table are 1023 bytes
// long, so they pass the limit on the input and fail through their expansion.
TEST(StringPreparation, SaysWhyItRefuses) {
  const SetLocale utf8("AL32UTF8");
  EXPECT_EQ(prepared(utf8, "Stra\u00ADße\u0301", LX_PREP_NAMEPREP), "strassé");
  EXPECT_EQ(prepared(utf8, repeated("a", 1023), LX_PREP_NAMEPREP).size(), 1023U);
  const std::pair<std::string, ub4> cases[] = {
      {"", LX_STATUS_OK},
      {"\u0221", LX_PREP_STATUS_UNASSIGNED},
      {"a\uE000", LX_PREP_STATUS_PROHIBITED},
      {"\u05D0a\u05D0", LX_PREP_STATUS_MIXED_DIRECTIONS},
      {"\u05D0"
       "1",
       LX_PREP_STATUS_DIRECTION_AT_ENDS},
      {"a\u05D0", LX_PREP_STATUS_DIRECTION_AT_ENDS},
      {"a\xC3", LX_PREP_STATUS_MALFORMED},
      {repeated("a", 1024), LX_PREP_STATUS_TOO_LONG},
      {repeated("\uFDFA", 341), LX_STATUS_OUTPUT_TOO_SMALL},
      {"\uFDFA" + repeated("\u0344", 510), LX_STATUS_OUTPUT_TOO_SMALL},
  };
  for (const auto& [text, status] : cases) {
    EXPECT_EQ(prepared(utf8, text, LX_PREP_NAMEPREP), "");
    EXPECT_EQ(utf8.status(), status) << text.substr(0, 9);
  }
  EXPECT_EQ(prepared(utf8, "é", LX_PREP_NAMEPREP, 1), "");
  EXPECT_EQ(utf8.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  EXPECT_EQ(prepared(utf8, "a", 3), "");
  EXPECT_EQ(utf8.status(), LX_STATUS_NOT_FOUND);
}

// The comparison goes on past the NUL: BINARY equals binary, then a sorts before B, which gives
// -1. Only ASCII letters lose their case, so C9 and E9 differ.
TEST(SmallServices, CompareNamesAndKnowTheVersion) {
  EXPECT_EQ(lxpmclo("BINARY\0a", "binary\0B", 8), -1);
  EXPECT_NE(lxpmclo("\xC9", "\xE9", 1), 0);
  EXPECT_EQ(lxsChkVer(0), 19U << 24);
  EXPECT_EQ(lxsChkVer((19U << 24) + 1), 0U);

  const Locale locale;
  const lxlobl* list = *locale.glo()->lxgloshr.lxshrobl;
  EXPECT_EQ(lxpeget("ROC Official", list), lxpeget("japanese imperial", list) + 1);
  EXPECT_EQ(lxpeget("Martian", list), 0);
}

}  // namespace
}  // namespace tessel::test
