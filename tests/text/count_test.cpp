/*
 * Checks the counting of characters, bytes and columns, the skipping of units, the dropping of
 * trailing blanks and validation. Expected values are fixed numbers for short texts, or come from
 * a cursor moved one character at a time with lxmfwdx. That walk is the yardstick for calls that
 * take a whole text at once, and the random and row-by-row tests compare the two over much input.
 * Counts beyond the return value, and the status, are read from the locale object straight after
 * the call they belong to.
 */
#include <numeric>
#include <random>

#include "support/unicode_files.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

// The reverse of counting: returns the bytes that the first count units take, with the flags
// choosing the unit. A unit is not split, so the result may cover fewer than asked: 2 UTF-16 units
// of a letter and a surrogate pair give the letter alone.
size_t bytes_of(const Locale& set, std::string_view text, size_t count, ub4 flags) {
  const ExactBuffer in(text);
  return lxsCntByte(in.data(), in.size(), count, flags, set.handle(), set.glo());
}

TEST_IN_EVERY_KIND(Count);

TEST_P(Count, AgreesWithSteppingInEveryForm) {
  const std::string source = text("a*@@b**c~d");
  EXPECT_EQ(result_of(lxsCntChar, set, source, kRaw), 10U);
  EXPECT_EQ(result_of(lxsCntChar, set, source, kNulEnded), 8U);
  // The count stops in front of the terminator and does not include it in the bytes read.
  EXPECT_EQ(bytes_read(set), text("a*@@b**c").size());

  Cursor stepped(set, source);
  // The stepped cursor stands after count characters in each round, and it moves only in the loop
  // header. The counting calls must leave their cursors in place, or the offsets compared after
  // them would be wrong.
  for (size_t count = 0; count <= 8; ++count, lxmfwdx(&stepped, set.glo())) {
    Cursor cursor(set, source);
    EXPECT_EQ(bytes_of(set, source, count, kRaw), stepped.offset());
    EXPECT_EQ(lxoCntByte(&cursor, 100, count, kNulEnded, set.glo()), stepped.offset());
    EXPECT_EQ(set.results().lxloccwr, count);
    EXPECT_EQ(lxoCntChar(&stepped, 100, kNulEnded, set.glo()), 8 - count);
    // The skip does move its cursor and must arrive in the same shift state as single steps, not
    // just at the same offset.
    EXPECT_EQ(lxoSkip(&cursor, count, LX_UNIT_CHARACTER, set.glo()), stepped.offset());
    EXPECT_EQ(cursor.shifted, stepped.shifted);

    Cursor by_bytes(set, source);
    // Without a unit flag the amount is in bytes.
    EXPECT_EQ(lxoSkip(&by_bytes, stepped.offset(), 0, set.glo()), stepped.offset());
    // One more than is left: at count 3, five characters remain before the terminator and six are
    // asked for. The skip is all or nothing, so it returns 0 and the cursor stays.
    EXPECT_EQ(lxoSkip(&cursor, 9 - count, LX_UNIT_CHARACTER | kNulEnded, set.glo()), 0U);
    EXPECT_EQ(set.status(), LX_STATUS_EXHAUSTED);
    EXPECT_EQ(cursor.offset(), stepped.offset());
  }
}

TEST_P(Count, LeavesOutACutCharacter) {
  const std::string source = text("ab*");
  // Takes one byte off the last character. In a shift-sensitive set the closing shift byte comes
  // after it and has to go as well.
  const std::string cut = source.substr(0, source.size() - 1 - set.shift_sensitive());
  EXPECT_EQ(result_of(lxsCntChar, set, cut, kRaw), 2U);
  EXPECT_EQ(result_of(lxsCntDisp, set, cut, kRaw), 2U);
  EXPECT_EQ(result_of(lxsVldStr, set, cut, kRaw), text("ab").size());
}

TEST_P(Count, DropsTrailingBlanks) {
  const size_t kept = text("a *").size();
  // Only blanks at the end are dropped. The one between a and * stays, which makes three
  // characters, while the bytes read still run through the terminator.
  EXPECT_EQ(result_of(lxsCntExc, set, text("a * \t ~b"), LX_BLANK_MULTIBYTE_TOO), kept);
  EXPECT_EQ(set.results().lxloccwr, 3U);
  EXPECT_EQ(bytes_read(set), text("a * \t ~").size());
  // With this flag a tab is not a blank, so dropping stops at it and takes only the last space.
  EXPECT_EQ(result_of(lxsCntExc, set, text("a * \t "), LX_BLANK_PAD_ONLY), text("a * \t").size());

  const ExactBuffer in(text("a *    b"));
  size_t length = in.size();
  size_t count = 5;
  // Length and count are limits on the way in and results on the way out. The first five
  // characters are a, a blank, * and two blanks, so three are kept and the b beyond the limit
  // plays no part.
  EXPECT_EQ(lxsCntXExc(in.data(), &length, &count, LX_BLANK_PAD_ONLY, set.handle(), set.glo()),
            kept);
  EXPECT_EQ(length, kept);
  EXPECT_EQ(count, 3U);
}

TEST(CountExcluding, KeepsNoShiftByteOfATextOfBlanks) {
  const SetLocale set("IBM930");
  // When all characters go, the shift bytes around the ideographic space must go too, leaving 0
  // and not an empty run.
  EXPECT_EQ(result_of(lxsCntExc, set, set.encode("\u3000 "), LX_BLANK_MULTIBYTE_TOO), 0U);
}

// The first of these blanks ends a damaged character.
TEST(CountExcluding, FindsTheBlanksFromTheEnd) {
  // In GBK, 81 is a lead byte and takes the first space with it, so 3 bytes are kept as two
  // characters. In ISO-8859-1 it is a character by itself and all the spaces go, leaving 2 bytes.
  // Blanks found from the end thus still depend on where characters begin.
  for (const auto& [set, text, kept] : {std::tuple("GBK", "a\x81" + std::string(20, ' '), 3U),
                                        {"ISO-8859-1", "a\x81" + std::string(20, ' '), 2U},
                                        {"GBK", "ab  \t" + std::string(20, ' ') + "\t", 2U}}) {
    const SetLocale locale(set);
    EXPECT_EQ(result_of(lxsCntExc, locale, text, 0), kept) << set;
    EXPECT_EQ(locale.results().lxloccwr, 2U) << set;
  }
}

TEST(CountUnits, DifferForPairsMarksAndJamo) {
  // A supplementary character, a letter with two marks, a syllable spelt in jamo, a letter.
  const char* sample = "😀e\u0301\u0323\u1100\u1161\u11A8z";
  // The sample has 8 code points and one more UTF-16 unit, for the surrogate pair. UTF8 and UTFE
  // store that pair as two characters, hence 9. Complete characters are the emoji, the letter with
  // its marks, the syllable and z, so 4.
  const struct {
    const char* set;
    ub4 characters, code_points, complete, utf16;
  } cases[] = {{"AL32UTF8", 8, 8, 4, 9},
               {"UTF8", 9, 8, 4, 9},
               {"UTFE", 9, 8, 4, 9},
               {"AL16UTF16", 9, 8, 4, 9},
               {"AL16UTF16LE", 9, 8, 4, 9}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.set);
    const SetLocale set(each.set);
    const std::string text = set.encode(sample);
    EXPECT_EQ(result_of(lxsCntChar, set, text, LX_UNIT_CHARACTER), each.characters);
    EXPECT_EQ(result_of(lxsCntChar, set, text, LX_UNIT_CODE_POINT), each.code_points);
    EXPECT_EQ(result_of(lxsCntChar, set, text, LX_UNIT_COMPLETE), each.complete);
    EXPECT_EQ(result_of(lxsCntChar, set, text, LX_UNIT_UTF16), each.utf16);
    // A mark with no letter before it adds nothing to the count of complete characters.
    EXPECT_EQ(result_of(lxsCntChar, set, set.encode("\u0301a"), LX_UNIT_COMPLETE), 1U);
    Cursor cursor(set, text);
    // Three complete characters are all but the z, which is as wide as the terminator in these
    // sets.
    EXPECT_EQ(lxoSkip(&cursor, 3, LX_UNIT_COMPLETE, set.glo()), text.size() - set.nul_width());
  }
  for (const char* name : {"AL32UTF8", "BIG5-HKSCS"}) {
    const SetLocale set(name);
    EXPECT_EQ(result_of(lxsCntChar, set, set.encode("a𠄌"), LX_UNIT_UTF16), 3U);
    // The second unit is only half of a pair, so the result stops after the letter, even in
    // BIG5-HKSCS, which holds no surrogates.
    EXPECT_EQ(bytes_of(set, set.encode("a𠄌"), 2, LX_UNIT_UTF16), 1U);
  }
}

TEST(CountColumns, ChargeWideCharactersAndShiftBytes) {
  const SetLocale utf8("AL32UTF8");
  // The s suffix keeps the bytes after the embedded NUL. Up to it there are 1 + 2 = 3 columns, and
  // 1 + 3 + 1 = 5 bytes are read, the terminator among them. In raw text the NUL takes a column
  // itself: 1 + 2 + 1 + 2 = 6.
  EXPECT_EQ(result_of(lxsCntDisp, utf8, "a漢\0字"s, kNulEnded), 3U);
  EXPECT_EQ(bytes_read(utf8), 5U);
  EXPECT_EQ(result_of(lxsCntDisp, utf8, "a漢\0字"s, kRaw), 6U);
  EXPECT_EQ(bytes_of(utf8, "漢\0字"s, 3, LX_COLUMNS | kRaw), 4U);
  EXPECT_EQ(utf8.results().lxloccwr, 2U);

  const SetLocale shifted("IBM930");
  const std::string text = shifted.encode("漢A字");
  EXPECT_EQ(result_of(lxsCntDisp, shifted, text, kNulEnded), 5U);
  // The two double-byte runs have four shift bytes, at one column each on top of the 5.
  EXPECT_EQ(result_of(lxsCntDisp, shifted, text, kNulEnded | LX_COLUMNS_FOR_SHIFTS), 9U);
  const Cursor cursor(shifted, text);
  // The first 0E and ideograph use 3 of the 4 columns. The A would need two more, for 0F and
  // itself, and the 0F is not taken without it, so the result is 3 bytes.
  EXPECT_EQ(
      lxoCntByte(&cursor, 20, 4, LX_COLUMNS | kNulEnded | LX_COLUMNS_FOR_SHIFTS, shifted.glo()),
      3U);
}

TEST(CountColumns, TakeTwoSurrogatesForOneCharacter) {
  for (const char* name : {"UTF8", "UTFE"}) {
    const SetLocale set(name);
    const std::string text = set.encode("a😀b");
    EXPECT_EQ(result_of(lxsCntDisp, set, text, kRaw), 4U);
    // The pair takes two columns together, so at limit 2 neither half may follow the a; at limit 3
    // both do.
    EXPECT_EQ(bytes_of(set, text, 2, LX_COLUMNS | kRaw), 1U);
    EXPECT_EQ(bytes_of(set, text, 3, LX_COLUMNS | kRaw), text.size() - 1);
  }
}

TEST(CountColumns, InUtf16MarksTakeNoneAndWhatIsUnassignedOne) {
  for (const char* name : {"AL16UTF16", "AL16UTF16LE"}) {
    const SetLocale set(name, "JAPANESE");
    // Two unassigned characters, one of them a surrogate pair, give one column each.
    EXPECT_EQ(result_of(lxsCntDisp, set, set.encode("\u0378\U00050000"), kRaw), 2U);
    Cursor in(set, set.encode("e\u0301か\u3099\u20DDx"));
    // The letters use up the limit of 3 columns, 1 + 2. Marks take none, so those after the second
    // letter are still copied, and x is the first to be left out.
    Cursor out(set, 20);
    lxoCpDisp(&out, 20, &in, 20, 3, kRaw, set.glo());
    EXPECT_EQ(set.decode(out.passed()), "e\u0301か\u3099\u20DD");
  }
}

TEST(CountColumns, OfATextAreThoseOfItsCharacters) {
  for (const char* name : {"AL32UTF8", "UTF8", "GB18030", "AL16UTF16", "AL16UTF16LE"}) {
    for (const char* language : {"GERMAN", "JAPANESE"}) {
      const SetLocale set(name, language);
      // Rows of 32 code points run from the space up to the last one before the surrogates, which
      // cannot be encoded alone.
      for (char32_t first = 0x20; first < 0xD800; first += 0x20) {
        std::u32string row(0x20, first);
        std::iota(row.begin(), row.end(), first);
        const std::string text = set.encode(to_utf8(row));
        size_t columns = 0;
        for (Cursor cursor(set, text); cursor.offset() < text.size(); lxmfwdx(&cursor, set.glo())) {
          // The width has to be taken before the loop header moves the cursor on.
          columns += lxmdspx(&cursor, set.glo());
        }
        ASSERT_EQ(result_of(lxsCntDisp, set, text, kRaw), columns)
            << name << ' ' << language << ' ' << std::hex << unsigned{first};
      }
    }
  }
}

TEST(CountBlanks, Utf16MustBeAligned) {
  const SetLocale set("UTF16");
  const char16_t units[] = u"ab\t ";
  // Eight bytes are the four units without the literal's own NUL. The tab and the space go,
  // leaving 2 units or 4 bytes.
  EXPECT_EQ(lxsCntExc(units, 8, 0, set.handle(), set.glo()), 4U);
  EXPECT_EQ(lxsCntExc(reinterpret_cast<const char*>(units) + 1, 6, 0, set.handle(), set.glo()), 0U);
  EXPECT_EQ(set.status(), LX_STATUS_MISALIGNED);
}

// Long UTF-8 text goes by blocks. Damage at any place in a block must give what stepping gives.
TEST(CountUtf8, BlocksAgreeWithSteppingOnDamagedText) {
  const char* const pieces[] = {"a", "plain text ", "é",      "я",     "漢",
                                "😀", "\uD7FF",      "\uFFFD", "\u0FFE"};
  const char* const damage[] = {
      "\x80",         "\xC0\x80",     "\xC3",         "\xE0\x9F\xBF",     "\xE2\x82",
      "\xED\xA0\x80", "\xEF\xBF\xBE", "\xEF\xB7\x90", "\xF0\x8F\xBF\xBF", "\xF4\x90\x80\x80",
      "\xF8"};
  // A fixed seed and plain remainders give the same texts in each run, so a failure can be
  // repeated.
  std::mt19937 random(1);
  for (const char* name : {"AL32UTF8", "UTF8"}) {
    const SetLocale set(name);
    for (int round = 0; round < 2000; ++round) {
      const auto sound_text = [&] {
        std::string utf8;
        for (size_t count = random() % 30; count > 0; --count)
          utf8 += pieces[random() % std::size(pieces)];
        return set.encode(utf8);
      };
      const std::string head = sound_text();
      const std::string bad = damage[random() % std::size(damage)];
      // The z keeps the damage from ever ending the text, so it is not just a character cut off by
      // the length.
      const std::string text = head + bad + "z" + sound_text();
      ASSERT_EQ(result_of(lxsVldStr2, set, text, kRaw), head.size()) << hex(text);
      // The two validators part on EF B7 90, the noncharacter U+FDD0: lxsVldStr2 stops at it,
      // lxsVldStr passes it and reaches the end.
      ASSERT_EQ(result_of(lxsVldStr, set, text, kRaw), bad == "\uFDD0" ? text.size() : head.size());

      const size_t most = random() % 120;
      Cursor cursor(set, text);
      size_t count = 0;
      size_t length = 0;
      // A width of 0 means that the cursor can go no further, so count may end below the limit.
      for (size_t width; count < most && (width = lxmfwdx(&cursor, set.glo())) != 0; ++count)
        length += width;
      ASSERT_EQ(bytes_of(set, text, most, kRaw), length) << hex(text);
      ASSERT_EQ(result_of(lxsCntChar, set, text.substr(0, length), kRaw), count) << hex(text);
    }
  }
}

// So does long text of one and two bytes a character, of which a row of lead bytes gives no sign
// where the characters in it begin.
TEST(CountMultibyte, BlocksAgreeWithSteppingOnAnyBytes) {
  constexpr std::string_view kBytes = "a0\x40\x8E\x8F\xFF\xA1\xE0\xFE";
  std::mt19937 random(1);
  for (const char* name : {"SHIFT-JIS", "EUC-JP", "EUC-TW", "GBK", "GB18030"}) {
    const SetLocale set(name);
    for (int round = 0; round < 2000; ++round) {
      const bool in_rows = round % 2 != 0;
      std::string text;
      for (size_t length = random() % 300; text.size() < length;) {
        // In odd rounds 49 picks in 50 come from the last three bytes, A1, E0 and FE, which makes
        // long rows of high bytes with a rare break. Even rounds draw from all nine.
        const size_t first = in_rows && random() % 50 != 0 ? kBytes.size() - 3 : 0;
        text += kBytes[first + random() % (kBytes.size() - first)];
      }
      // Every third round has a limit below 200. The others use the byte length, which no count
      // can exceed, as a character takes at least one byte.
      const size_t most = round % 3 == 0 ? random() % 200 : text.size();
      Cursor cursor(set, text);
      size_t count = 0;
      size_t length = 0;
      for (size_t width; count < most && (width = lxmfwdx(&cursor, set.glo())) != 0; ++count)
        length += width;
      ASSERT_EQ(bytes_of(set, text, most, kRaw), length) << name << ' ' << hex(text);
      ASSERT_EQ(result_of(lxsCntChar, set, text.substr(0, length), kRaw), count) << hex(text);
      // Only a walk not held back by a smaller limit shows where the whole characters end, which
      // is where validation must stop.
      if (most == text.size()) {
        ASSERT_EQ(result_of(lxsVldStr, set, text, kRaw), length) << name << ' ' << hex(text);
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
