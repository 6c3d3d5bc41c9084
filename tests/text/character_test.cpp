/*
 * Tests the functions that handle single characters: encoding, decoding, case, class, width,
 * ligatures and blanks. What is expected comes from iconv, from the files of the Unicode Character
 * Database or from tables of chosen bytes. Code points travel in packed form, in which one beyond
 * U+FFFF is its surrogate pair in 32 bits: U+10000 is 0xD800DC00. A character that a set lacks is
 * replaced, and the locale's results note it. Where a test asks both_versions_know, code points on
 * which the two Unicode versions differ are passed over.
 */
#include <iconv.h>
#include <unicode/uchar.h>

#include "base/utf16.h"
#include "locale/format/charset.h"
#include "support/unicode_files.h"
#include "support/unicode_versions.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

std::string encoded(lxcsu2mf encode, const Locale& set, uint32_t value, ub1 choice = 0) {
  ExactBuffer out(LX_MAX_CHARACTER_BYTES);
  // The encoder returns how many bytes it wrote; 0 makes an empty string.
  return out.text(encode(set.charset(), out.data(), value, choice, set.glo()));
}

using Decoder = decltype(&lxcsm2ux);

uint32_t decoded(Decoder decode, const Locale& set, std::string_view character) {
  return decode(set.charset(), ExactBuffer(character).data(), character.size());
}

// No such set is shipped: this one borrows tables that hold neither block.
TEST(Codecs, TabledUtf8IsArithmeticOutsideItsTwoBlocks) {
  const Locale locale(".EUC-JP");
  // The locale's set is const, so the flag goes into a copy, as long as the size in the set's
  // header.
  const ExactBuffer copy(
      {reinterpret_cast<const char*>(locale.charset()), locale.charset()->lxdcsoh.lxdohsiz});
  auto* set = copy.as<lxdcs>();
  set->lxdcsfl |= locale::kCharsetTabledUtf8;
  const ExactBuffer out(3);
  const auto encode = [&](uint32_t value) {
    return out.text(lxcsu2mx(set, out.data(), value, LX_REPLACE_SINGLE_BYTE, locale.glo()));
  };
  // U+3400 and U+AC00 each lie in one of the two blocks and get the one-byte replacement; the
  // other two are computed.
  EXPECT_EQ(encode(0xE9) + encode(0x4E00) + encode(0x3400) + encode(0xAC00), "é一??");
  EXPECT_EQ(lxcsm2ux(set, "é", 2), 0xE9U);
  EXPECT_EQ(lxcsm2ux(set, "一", 3), 0x4E00U);
  EXPECT_EQ(lxcsm2ux(set, "가", 3), kReplacementCharacter);
}

TEST(Codecs, AgreeWithIconvOnEveryCodePoint) {
  const struct {
    const char* set;
    const char* peer;
    lxcsu2mf encode;
    Decoder decode;
  } forms[] = {{"AL32UTF8", "UTF-8", lxcsu2mAL32UTF8, lxcsm2uAL32UTF8},
               {"AL16UTF16", "UTF-16BE", lxcsu2mAL16UTF16, lxcsm2uAL16UTF16},
               {"AL16UTF16LE", "UTF-16LE", lxcsu2mAL16UTF16LE, lxcsm2uAL16UTF16LE}};
  for (const auto& form : forms) {
    const SetLocale set(form.set);
    const iconv_t peer = iconv_open(form.peer, "UTF-32LE");
    // Each code point up to U+10400, which takes in a full run of low surrogates, and then one in
    // 97.
    for (uint32_t point = 0x80; point <= kLastCodePoint; point += point < 0x10400 ? 1 : 97) {
      if (is_surrogate(point)) continue;
      char expected[4];
      // The loop variable itself is read as UTF-32LE, so this needs a little-endian machine.
      char* in = reinterpret_cast<char*>(&point);
      char* out = expected;
      size_t in_left = 4;
      size_t out_left = 4;
      // iconv moves both pointers on, so they are set anew for each character; `out` then marks
      // the end of the result.
      ASSERT_EQ(iconv(peer, &in, &in_left, &out, &out_left), 0U);
      const std::string character(expected, out);
      ASSERT_EQ(encoded(form.encode, set, pack_code_point(point)), character) << point;
      ASSERT_EQ(decoded(form.decode, set, character), pack_code_point(point));
    }
    iconv_close(peer);
  }
}

TEST(Codecs, KnownCharactersGoBothWays) {
  // The values are packed: 0xDBFFDFFF is U+10FFFF and 0xD840DD0C is U+2010C. UTF8 keeps a lone
  // surrogate and writes a pair as two characters of three bytes, where AL32UTF8 replaces the lone
  // one.
  const struct {
    const char* set;
    lxcsu2mf encode;
    Decoder decode;
    uint32_t value;
    const char* bytes;
  } cases[] = {
      {"UTF8", lxcsu2mUTF8, lxcsm2uUTF8, 0xD800, "ED A0 80"},
      {"UTF8", lxcsu2mUTF8, lxcsm2uUTF8, 0xD800DC00, "ED A0 80 ED B0 80"},
      {"UTFE", lxcsu2mUTFE, lxcsm2uUTFE, 0xA0, "80 41"},
      {"UTFE", lxcsu2mUTFE, lxcsm2uUTFE, 0x20AC, "CA 46 53"},
      {"UTFE", lxcsu2mUTFE, lxcsm2uUTFE, 0xFEFF, "DD 73 66 73"},
      {"UTFE", lxcsu2mUTFE, lxcsm2uUTFE, 0xD800DC00, "DD 65 41 41 DD 66 41 41"},
      {"GB18030", lxcsu2mGB18030, lxcsm2uGB18030, 0x80, "81 30 81 30"},
      {"GB18030", lxcsu2mGB18030, lxcsm2uGB18030, 0x4E00, "D2 BB"},
      {"GB18030", lxcsu2mGB18030, lxcsm2uGB18030, 0xFFFF, "84 31 A4 39"},
      {"GB18030", lxcsu2mGB18030, lxcsm2uGB18030, 0xD800DC00, "90 30 81 30"},
      {"GB18030", lxcsu2mGB18030, lxcsm2uGB18030, 0xDBFFDFFF, "E3 32 9A 35"},
      {"SHIFT-JIS", lxcsu2mx, lxcsm2ux, 0x3042, "82 A0"},
      {"EUC-JP", lxcsu2mx, lxcsm2uxLight, 0x4E02, "8F B0 A1"},
      {"BIG5-HKSCS", lxcsu2mUTF32, lxcsm2uUTF32, 0xD840DD0C, "88 45"},
  };
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    EXPECT_EQ(hex(encoded(each.encode, set, each.value)), each.bytes);
    EXPECT_EQ(decoded(each.decode, set, bytes(each.bytes)), each.value) << each.bytes;
    EXPECT_EQ(set.results().lxlocwarn, LX_WARNING_NONE);
  }
}

TEST(Codecs, MalformedAndShortCharactersAreTheReplacement) {
  // Among the UTF-8 rows are forms longer than needed (C0 AF), a surrogate (ED A0 80) and a value
  // past U+10FFFF (F4 90 80 80). The lone 41 is refused too, so this decoder does not serve for
  // single bytes. In GB18030, 84 31 A5 30 is one past the code of U+FFFF, and E3 32 9A 36 one past
  // that of U+10FFFF.
  const struct {
    const char* set;
    Decoder decode;
    std::vector<const char*> characters;
  } cases[] = {
      {"AL32UTF8",
       lxcsm2uAL32UTF8,
       {"41", "C0 AF", "C1 BF", "C3 41", "E0 80 80", "ED A0 80", "F0 8F BF BF", "F4 90 80 80",
        "F5 80 80 80"}},
      {"UTF8", lxcsm2uUTF8, {"C0 80", "E0 9F BF", "F0 90 80 80", "ED A0 80 ED B0"}},
      {"UTFE", lxcsm2uUTFE, {"C1", "80 C1", "74 41", "B7 41 41", "DE 41 41 41"}},
      {"AL16UTF16", lxcsm2uAL16UTF16, {"00", "D8 00 DC"}},
      {"GB18030", lxcsm2uGB18030, {"81 30 20 30", "84 31 A5 30", "E3 32 9A 36"}},
      {"SHIFT-JIS", lxcsm2ux, {"82 20", "FF FF"}},
      {"UTF16", lxcsm2ux, {"41 00"}},
  };
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    for (const char* character : each.characters) {
      EXPECT_EQ(decoded(each.decode, set, bytes(character)), kReplacementCharacter) << character;
    }
  }
}

TEST(Codecs, WhatASetLacksIsReplacedAndNoted) {
  // The note tells a replacement from a character with the same bytes: a real question mark is not
  // noted, but U+00E9 in US7ASCII is. U+FFFD is noted although it is encoded as itself. 0x1F600 is
  // not in packed form and so is replaced. By value, U+00E9 gets the one-byte replacement and
  // U+AC00 the two-byte one.
  const struct {
    const char* set;
    lxcsu2mf encode;
    uint32_t value;
    ub1 choice;
    const char* bytes;
    bool noted;
  } cases[] = {
      {"AL32UTF8", lxcsu2mAL32UTF8, 0xD800, 0, "EF BF BD", true},
      {"AL32UTF8", lxcsu2mAL32UTF8, 0xFFFD, 0, "EF BF BD", true},
      {"AL16UTF16", lxcsu2mAL16UTF16, 0x1F600, 0, "FF FD", true},
      {"SHIFT-JIS", lxcsu2mx, 0xE9, LX_REPLACE_BY_VALUE, "3F", true},
      {"SHIFT-JIS", lxcsu2mx, 0xAC00, LX_REPLACE_BY_VALUE, "81 48", true},
      {"SHIFT-JIS", lxcsu2mx, 0xAC00, LX_REPLACE_SINGLE_BYTE, "3F", true},
      {"SHIFT-JIS", lxcsu2mx, 0xE9, LX_REPLACE_MULTIBYTE, "81 48", true},
      {"SHIFT-JIS", lxcsu2mx, 0, 0, "00", false},
      {"US7ASCII", lxcsu2mx, 0xE9, 0, "3F", true},
      {"US7ASCII", lxcsu2mx, '?', 0, "3F", false},
      {"UTF16", lxcsu2mx, 'A', 0, "", false},
  };
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    EXPECT_EQ(hex(encoded(each.encode, set, each.value, each.choice)), each.bytes) << each.set;
    EXPECT_EQ(set.results().lxlocwarn == LX_WARNING_REPLACED, each.noted) << each.set;
  }
}

// The database tests run in the sets that have tables of their own for all of Unicode.
class UnicodeSet : public testing::TestWithParam<const char*> {
 protected:
  std::string character(uint32_t point) const {
    // Two sets are instantiated, and a two-byte terminator tells AL16UTF16 from AL32UTF8.
    return encoded(set.nul_width() == 2 ? lxcsu2mAL16UTF16 : lxcsu2mAL32UTF8, set,
                   pack_code_point(point));
  }

  SetLocale set{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Text, UnicodeSet, testing::Values("AL32UTF8", "AL16UTF16"));

TEST_P(UnicodeSet, CaseAndClassFollowUnicodeData) {
  for (const auto& fields : unicode_records("UnicodeData.txt")) {
    const uint32_t point = code_points(fields[0])[0];
    if (is_surrogate(point) || point == 0 || !both_versions_know(point)) continue;
    const std::string self = character(point);
    const auto partner = [&](const std::string& field) {
      // An empty field means that the character is its own partner.
      return field.empty() ? self : character(code_points(field)[0]);
    };
    EXPECT_EQ(output_of(lxsCnvCase, set, self, LX_CASE_UPPER | kRaw), partner(fields[12]))
        << fields[0];
    EXPECT_EQ(output_of(lxsCnvCase, set, self, LX_CASE_LOWER | kRaw), partner(fields[13]))
        << fields[0];
    const Cursor cursor(set, self);
    // Digits must match in both directions. Letters and punctuation are checked one way, so other
    // characters may belong to those classes too.
    EXPECT_EQ(lxmdigx(&cursor, set.glo()) != 0, fields[2] == "Nd") << fields[0];
    EXPECT_TRUE(fields[2][0] != 'L' || lxmalpx(&cursor, set.glo()) != 0) << fields[0];
    EXPECT_TRUE(fields[2][0] != 'P' || lxmpunx(&cursor, set.glo()) != 0) << fields[0];
  }
}

TEST_P(UnicodeSet, FoldsAsCaseFoldingSays) {
  std::string all;
  std::string folded;
  for (const auto& fields : unicode_records("CaseFolding.txt")) {
    // C and F together are the full folding, in which ß becomes ss; the S and T lines are
    // alternatives to them.
    if (fields[1] != "C" && fields[1] != "F") continue;
    all += character(code_points(fields[0])[0]);
    for (const char32_t result : code_points(fields[2])) folded += character(result);
  }
  // The room is just what the result takes, and folding the result again must change nothing.
  EXPECT_EQ(output_of(lxsCnvCase, set, all, LX_CASE_FOLD | kRaw, folded.size()), folded);
  EXPECT_EQ(output_of(lxsCnvCase, set, folded, LX_CASE_FOLD | kRaw, folded.size()), folded);
}

TEST_P(UnicodeSet, WidthsFollowEastAsianWidth) {
  for (const auto& fields : unicode_records("EastAsianWidth.txt")) {
    const auto [first, last] = code_point_range(fields[0]);
    const bool wide = fields[1][0] == 'W' || fields[1][0] == 'F';
    for (uint32_t point = first; point <= last; ++point) {
      if (!both_versions_know(point)) continue;
      const Cursor cursor(set, character(point));
      if (is_surrogate(point) || lxmprix(&cursor, set.glo()) == 0) continue;
      const bool mark = (U_GET_GC_MASK(point) & (U_GC_MN_MASK | U_GC_ME_MASK)) != 0;
      // A mark such as U+0301 takes no column in AL16UTF16 but one in AL32UTF8; U+4E00 takes 1 + 1
      // = 2 in both.
      const ub4 columns = mark && set.nul_width() == 2 ? 0 : 1 + wide;
      ASSERT_EQ(lxmdspx(&cursor, set.glo()), columns) << std::hex << point;
    }
  }
}

TEST(Character, AmbiguousWidthGoesByLanguage) {
  for (const auto& [language, columns] :
       {std::pair{"JAPANESE", 2U}, {"VIETNAMESE", 1U}, {"GERMAN", 1U}}) {
    const SetLocale set("AL16UTF16", language);
    // The set calls the width of α ambiguous whatever the language; the count, which is given the
    // whole locale, settles it.
    EXPECT_EQ(lxcsgmw(set.charset(), "\x03\xB1"), ub4{LX_WIDTH_AMBIGUOUS});
    EXPECT_EQ(result_of(lxsCntDisp, set, "\x03\xB1", kRaw), columns) << language;
  }
}

TEST(Character, IsLookedUpByItsBytesOrCode) {
  const SetLocale japanese("SHIFT-JIS");
  const void* trie = lxmbctype(japanese.handle(), japanese.glo());
  EXPECT_TRUE(lxmtblank("\x81\x40", trie));
  EXPECT_EQ(lxcsgmt("\x82\x60", trie) & LX_CLASS_UPPER, LX_CLASS_UPPER);
  EXPECT_EQ(lxcsgmc(japanese.charset(), "\xFC\xFC"), 0);
  // These take the code as a number with the lead byte high: 0x8260 is the full-width A and 0x8281
  // the full-width a.
  EXPECT_EQ(lxcswlo(japanese.charset(), 0x8260), 0x8281U);
  EXPECT_EQ(lxcswup(japanese.charset(), 'a'), ub4{'A'});

  const SetLocale chinese("GB18030");
  // 20 cannot be the third byte of a code, and these four bytes are classed as wide.
  EXPECT_EQ(lxcgbgmt(chinese.charset(), "\x81\x30\x20\x30", 4), LX_CLASS_WIDE);
  EXPECT_EQ(lxcgbgmw(chinese.charset(), "\x81\x30\x87\x37", 4), 1U);  // U+00C9
  ExactBuffer out(4);
  // The small letter has a two-byte code, so four bytes become two.
  EXPECT_EQ(hex(out.text(lxcsmlo(chinese.charset(), out.data(), "\x81\x30\x87\x37", 4))), "A8 A6");
}

TEST(Character, LigaturesSplitAndJoin) {
  const SetLocale set("US7ASCII");
  const lxdcs* visual_arabic = set.charset(72);
  int ligatures = 0;
  for (int byte = 1; byte < 256; ++byte) {
    ub1 second = 0;
    const ub1 first = lxcsgcm(visual_arabic, &second, byte);
    if (first == 0) continue;
    ++ligatures;
    // The isolated and the final form of a ligature have the same components.
    ub1 second_again = 0;
    // Joining may therefore give another byte than the one that was split, so the components are
    // compared and not the bytes.
    EXPECT_EQ(lxcsgcm(visual_arabic, &second_again, lxcsglg(visual_arabic, first, second)), first);
    EXPECT_EQ(second_again, second);
    EXPECT_NE(lxcsccm(visual_arabic, first), 0U);
    EXPECT_EQ(lxcsglg(set.charset(), first, second), 0);
  }
  // Without a single ligature the loop would have checked nothing.
  EXPECT_GT(ligatures, 0);
}

TEST(Character, PadFillsWithWholeBlanks) {
  for (const auto& [name, expected] : {std::pair{"IBM037", "40 40 40 40 40"},
                                       {"AL16UTF16", "00 20 00 20"},
                                       {"AL16UTF16LE", "20 00 20 00"},
                                       {"UTF16", "20 00 20 00"}}) {
    const SetLocale set(name);
    ExactBuffer out(5);
    // Two-byte blanks fill 4 of the 5 bytes, and the odd one is not counted.
    EXPECT_EQ(hex(out.text(lxnpdp(out.data(), 5, set.charset()))), expected);
    size_t size = 4;
    size_t characters = 1;
    // Both numbers go in as limits, and `size` comes back as the bytes written: one blank although
    // 4 bytes are free, or nothing in UTF16.
    lxnpdpc(out.data() + 1, &size, &characters, set.charset());
    EXPECT_EQ(size, name == "UTF16"s ? 0 : set.nul_width());
  }
}

}  // namespace
}  // namespace tessel::test
