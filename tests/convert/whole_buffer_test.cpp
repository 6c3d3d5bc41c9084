/*
 * Tests lxgcnv, which converts a whole buffer at once, and a few neighbours that share its sets
 * and global area. Most tests are tables: source and target set, source bytes and room, then the
 * expected bytes, status, bytes read, characters and whether something was replaced. Others run
 * the same text whole and in small pieces and demand agreement, since different loops do the work.
 * The last ones cover conversion in place, the clearing of a global area, the growth ratio and the
 * environment switch.
 */
#include <cstring>
#include <numeric>

#include "cases.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

TEST(WholeBuffer, EmptyBuffersAndMissingSets) {
  // Without a usable set the bytes are copied as they come, up to the room and even through the
  // middle of C3 A9, with status 8. With no room at all the status is 6 instead.
  check_whole({
      {kUtf8, kLatin1, "", 4, {""}},
      {kUtf8, kLatin1, "41", 0, {"", 6}},
      {kUtf8, kNoSet, "41 C3 A9", 2, {"41 C3", 8, 2, 2}},
      {kNoSet, kUtf8, "41", 0, {"", 6}},
      {kCommon, kCommon, "00 41 00", 8, {"00 41 00", 8, 3, 3}},
  });
}

TEST(WholeBuffer, StopsBeforeWhatDoesNotFitOrIsCut) {
  // Output, bytes read and characters all stop after the last character that was written whole.
  // Lack of room comes before a cut source: after 00 41 a room of 3 has one byte left, so the cut
  // C3 gives 6, and with room 8 it gives 34. A surrogate pair is not split here, so three free
  // bytes take none of it.
  check_whole({
      {kLatin1, kUtf8, "41 E9", 2, {"41", 6, 1, 1}},
      {kBig, kUtf8, "00 41 20 AC", 3, {"41", 6, 2, 1}},
      {kShiftJis, kUtf8, "41 82 A0", 3, {"41", 6, 1, 1}},
      {kUtf8, kShiftJis, "41 E3 81 82", 2, {"41", 6, 1, 1}},
      {kBig, kCesu, "00 41 D8 3D DE 00", 6, {"41", 6, 2, 1}},
      {kCesu, kLittle, "41 ED A0 BD ED B8 80", 5, {"41 00", 6, 1, 1}},
      {kLatin1, kEbcdic, "41 42 43", 2, {"C1 C2", 6, 2, 2}},
      {kUtf8, kBig, "41 C3", 8, {"00 41", 34, 1, 1}},
      {kUtf8, kBig, "41 C3", 3, {"00 41", 6, 1, 1}},
      {kShiftJis, kEucJp, "41 82", 8, {"41", 34, 1, 1}},
      {kCesu, kUtf8, "41 ED A0 BD ED B8", 8, {"41", 34, 1, 1}},
      {kBig, kLatin1, "00 41 D8 3D", 8, {"41", 34, 2, 1}},
      {kBig, kUtf8, "00 41 00", 8, {"41", 34, 2, 1}},
      {kGb18030, kUtf8, "41 81 30", 8, {"41", 34, 1, 1}},
  });
}

TEST(WholeBuffer, ReplacesWhatIsInvalidOrLacking) {
  // A sequence is dropped up to the byte that breaks it. E0 80 and ED A0 can begin no character,
  // so each of the four bytes is replaced alone. In F5 F4 90 F1 80 80 41 the first three bytes are
  // replaced singly and the cut F1 80 80 once, which with the 41 makes 5 characters.
  check_whole({
      {kUtf8, kBig, "E0 80 ED A0", 8, {"FF FD FF FD FF FD FF FD", 0, 4, 4, kReplaced}},
      {kUtf8, kBig, "C0 AF", 8, {"FF FD FF FD", 0, 2, 2, kReplaced}},
      {kUtf8, kLatin1, "F5 F4 90 F1 80 80 41", 8, {"3F 3F 3F 3F 41", 0, 7, 5, kReplaced}},
      {kUtf8, kBig, "EF BF BD", 8, {"FF FD", 0, 3, 1, kReplaced}},
      {kAscii, kUtf8, "E9", 8, {"EF BF BD", 0, 1, 1, kReplaced}},
      {kUtf8, kAscii, "3F", 8, {"3F", 0, 1, 1}},
      // A lone high surrogate does not take the next character with it.
      {kBig, kUtf8, "D8 3D 00 41 D8 3D", 8, {"EF BF BD 41 EF BF BD", 0, 6, 3, kReplaced}},
      {kBig, kLatin1, "D8 00 00 3C", 8, {"3F 3C", 0, 4, 2, kReplaced}},
      // The width of the source character picks the replacement.
      {kLatin1, kShiftJis, "E9", 8, {"3F", 0, 1, 1, kReplaced}},
      {kUtf8, kShiftJis, "C3 A9", 8, {"81 48", 0, 2, 1, kReplaced}},
  });
}

TEST(WholeBuffer, SupplementaryCharacters) {
  // Characters are counted as the target sees them: one of four bytes in UTF-8 is 2 in UTF-16 or
  // CESU-8, and 1 on the way back. From CESU-8 to a set without it, each half gets its own
  // replacement.
  check_whole({
      {kUtf8, kBig, "F0 9F 98 80", 4, {"D8 3D DE 00", 0, 4, 2}},
      {kBig, kUtf8, "D8 3D DE 00", 4, {"F0 9F 98 80", 0, 4, 1}},
      {kUtf8, kCesu, "F0 9F 98 80", 6, {"ED A0 BD ED B8 80", 0, 4, 2}},
      {kLittle, kGb18030, "00 D8 00 DC", 4, {"90 30 81 30", 0, 4, 1}},
      {kUtf8, kLatin1, "F0 9F 98 80", 4, {"3F", 0, 4, 1, kReplaced}},
      {kCesu, kLatin1, "ED A0 BD ED B8 80", 4, {"3F 3F", 0, 6, 2, kReplaced}},
  });
}

TEST(WholeBuffer, CopiesWholeCharactersWithinASet) {
  // Within one set nothing is checked for validity, so FF passes unflagged, but a character is
  // never cut. In kIbm930 a run left open is closed, so 3 bytes can become 4. Room 3 cannot hold
  // 0E 44 81 0F, and the result is the empty run 0E 0F with only the 0E read.
  check_whole({
      {kUtf8, kUtf8, "41 FF C3", 8, {"41 FF", 34, 2, 2}},
      {kUtf8, kUtf8, "41 C3 A9", 2, {"41", 6, 1, 1}},
      {kBig, kBig, "00 41 00", 8, {"00 41", 34, 2, 1}},
      {kGb18030, kGb18030, "41 81 30 81 30", 4, {"41", 6, 1, 1}},
      {kIbm930, kIbm930, "0E 44 81 0F", 4, {"0E 44 81 0F", 0, 4, 1}},
      {kIbm930, kIbm930, "0E 44 81", 4, {"0E 44 81 0F", 0, 3, 1}},
      {kIbm930, kIbm930, "0E 44 81", 3, {"0E 0F", 6, 1, 0}},
      {kIbm930, kIbm930, "0E 44 81 44 82 0F", 5, {"0E 44 81 0F", 6, 3, 1}},
  });
}

TEST(WholeBuffer, BalancesShiftBytes) {
  // A double-byte character is written only if the closing 0F fits too: two in a row need 6 bytes,
  // so room 5 takes one and closes the run. An empty run in the source gives no output.
  check_whole({
      {kUtf8, kIbm930, "41 E3 81 82 42", 6, {"C1 0E 44 81 0F C2", 0, 5, 3}},
      {kUtf8, kIbm930, "E3 81 82", 3, {"", 6}},
      {kUtf8, kIbm930, "E3 81 82 E3 81 82", 5, {"0E 44 81 0F", 6, 3, 1}},
      {kIbm930, kUtf8, "0E 0F 0E 44 81 0F", 3, {"E3 81 82", 0, 6, 1}},
      {kIbm930, kUtf8, "C1 0E 44", 8, {"41", 34, 2, 1}},
  });
  // The source shift outlives the call: after a trailing 0E the state stands in double-byte mode.
  Conversion conversion(kIbm930, kUtf8);
  conversion.whole("\xC1\x0E");
  EXPECT_EQ(conversion.state().lxgstsss, 1);
}

TEST(WholeBuffer, CommonCodeMeetsOnlySingleByteSets) {
  // When kCommon takes part, the bytes read stay 0 and only the characters are counted. Against a
  // multi-byte set the bytes are merely copied, with status 8.
  check_whole({
      {kCommon, kLatin1, "00 41 07 CF 00", 8, {"41 BF", 34, 0, 2}},
      {kCommon, kLatin1, "00 41 00 42", 1, {"41", 6, 0, 1}},
      {kEbcdic, kCommon, "C1 C2", 3, {"00 41", 6, 0, 1}},
      {kCommon, kUtf8, "00 41", 8, {"00 41", 8, 0, 1}},
  });
}

TEST(WholeBuffer, NativeUnits) {
  // Room 5 holds two units, and the odd byte stays unused.
  check_whole({
      {kUtf8, kNative, "41 C3 A9", 5, {"41 00 E9 00", 0, 3, 2}},
      {kUtf8, kNative, "41", 1, {"", 6}},
      {kNative, kUtf8, "41 00 E9 00 42", 8, {"41 C3 A9", 34, 4, 2}},
  });
  Conversion conversion(kUtf8, kNative);
  lxuchar units[4];
  const auto convert = [&](void* out, size_t room) {
    return lxgcnv(out, conversion.to(), room, "abc", conversion.from(), 3, conversion.glo());
  };
  EXPECT_EQ(convert(nullptr, 0), 6U);
  // The low 32 bits of this room are zero, so it would look like no room if it were narrowed. Only
  // 6 bytes are written.
  EXPECT_EQ(convert(units, size_t{1} << 33), 6U);
  // Units cannot be written at an odd address. Nothing is converted and the error is 500.
  EXPECT_EQ(convert(reinterpret_cast<ub1*>(units) + 1, 6), 0U);
  EXPECT_EQ(conversion.results().lxlocerr, 500U);
}

TEST(WholeBuffer, SomePairsCountModulo65536) {
  // 65537 is 65536 + 1, so a count kept in 16 bits comes out as 1.
  const std::string text(65537, 'a');
  EXPECT_EQ(Conversion(kLatin1, kUtf8).whole(text).characters, 1U);
  EXPECT_EQ(Conversion(kLatin1, kShiftJis).whole(text).characters, 1U);
  EXPECT_EQ(Conversion(kShiftJis, kEucJp).whole(text).characters, text.size());
}

// Short texts and long ones have loops of their own; a piece of one character takes neither.
TEST(WholeBuffer, ACharacterConvertsAlikeInShortAndLongTexts) {
  constexpr size_t kRepeats = 17;
  for (const ub2 set : {kEbcdic, kCp1251, kShiftJis, kEucJp, kEucTw, kGb18030, kUtf8}) {
    Conversion conversion(kBig, set);
    // Every unit below 0x500 is tried and each seventh above it, without the surrogates, which are
    // no characters alone.
    for (unsigned unit = 0; unit <= 0xFFFF; unit += unit < 0x500 ? 1 : 7) {
      if (unit >= 0xD800 && unit <= 0xDFFF) continue;
      const std::string character{static_cast<char>(unit >> 8), static_cast<char>(unit)};
      // A single character converted as a piece is the reference from which the expected result of
      // the longer texts is put together.
      const Converted plain = conversion.piece(Conversion::kPlain, character, 8, LXG_PIECE_LAST);
      std::string text;
      Converted expected{.replaced = plain.replaced};
      for (size_t count = 1; count <= kRepeats; ++count) {
        text += character;
        expected.bytes += plain.bytes;
        expected.read = text.size();
        expected.characters = count;
        // Only 1, 16 and 17 repeats are converted. The expected result above must still grow on
        // each round.
        if (count != 1 && count < kRepeats - 1) continue;
        ASSERT_TRUE(conversion.whole(text) == expected) << set << ": " << count << " of " << unit;
      }
    }
  }
}

TEST(WholeBuffer, ConvertsAlikeInBulkAndByteByByte) {
  for (const ub2 set : {kShiftJis, kGb18030, kIbm930, kIsoJp, kIsoKr, kIsoCn, kHz}) {
    Conversion there(kUtf8, set);
    Conversion back(set, kUtf8);
    for (char16_t unit = 0; unit < 0xD800; unit += unit < 0x500 ? 1 : 7) {
      const std::string character =
          convert_text(kNative, kUtf8, {reinterpret_cast<char*>(&unit), 2});
      // The mixture makes sets with shifts or escapes change mode often, around a newline as well,
      // and ~ is the escape character of HZ.
      const std::string text = character + "a" + character + character + "\n語~" + character;
      const std::string whole = there.whole(text).bytes;
      const std::string pieces = there.in_pieces(Conversion::kPlain, text, 1, 32);
      // Whole and in pieces, the escapes may fall differently, so the two outputs are compared by
      // what they decode to, and the whole one is also decoded byte by byte.
      const std::string expected = back.whole(pieces).bytes;
      ASSERT_EQ(back.whole(whole).bytes, expected) << set << ": " << character;
      ASSERT_EQ(back.in_pieces(Conversion::kPlain, whole, 1, 32), expected)
          << set << ": " << character;
    }
  }
}

// Sixteen bytes are decoded at once, and a sequence may lie across two such blocks.
TEST(WholeBuffer, Utf8DecodesAlikeAtEveryPlaceInABlock) {
  Conversion conversion(kUtf8, kBig);
  // The first six are well formed and lie mostly at the limits of their lengths. The rest are
  // overlong, surrogate, cut or stray bytes, and EF BF BD, which counts as replaced.
  for (const char* sequence :
       {"\xC2\x80", "\xDF\xBF", "\xE0\xA0\x80", "\xED\x9F\xBF", "\xEF\xBF\xBF", "\xF0\x9F\x98\x80",
        "\xC1\xBF", "\xE0\x9F\xBF", "\xED\xA0\x80", "\xEF\xBF\xBD", "\x80", "\xC3", "\xE3\x81",
        "\xC3\xA9\xA9", "\xFF"}) {
    for (const std::string after : {"abc", "é", "語"}) {
      // 34 places move the sequence through two blocks of sixteen and over both their ends.
      for (size_t place = 0; place < 34; ++place) {
        std::string text = std::string(place, '.') + sequence;
        for (int i = 0; i < 20; ++i) text += after;
        text += "...";
        const std::string plain = conversion.in_pieces(Conversion::kPlain, text, 1, 32);
        const Converted whole = conversion.whole(text);
        ASSERT_EQ(whole.bytes, plain) << text;
        ASSERT_EQ(whole.replaced, plain.find("\xFF\xFD") != std::string::npos) << text;
      }
    }
  }
}

TEST(WholeBuffer, AShortTextConvertsInPlace) {
  Conversion conversion(kLatin1, kUtf8);
  char text[16] = "\xE9t\xE9";
  // The result has 5 bytes for 3 read, so writing straight over the source would destroy what is
  // still to be read. The zeros behind it end the string for the comparison.
  lxgcnv(text, conversion.to(), sizeof text, text, conversion.from(), 3, conversion.glo());
  EXPECT_STREQ(text, "été");
}

TEST(WholeBuffer, ALongTextConvertsInPlaceUnlessItGrows) {
  std::string text(256, '\0');
  std::iota(text.begin(), text.end(), '\0');
  for (const ub2 from : convertible_sets()) {
    // The targets have one byte to a character, so for sets without shifts the output does not
    // overtake the input.
    if (has_state(from)) continue;
    for (const ub2 to : {kLatin1, kEbcdic, kCp1251}) {
      Conversion conversion(from, to);
      std::string same = text;
      same.resize(lxgcnv(same.data(), conversion.to(), same.size(), same.data(), conversion.from(),
                         same.size(), conversion.glo()));
      EXPECT_EQ(same, conversion.whole(text).bytes) << from << " to " << to;
    }
  }
}

TEST(WholeBuffer, ConvertsToUtf8WithoutLoadingIt) {
  for (const Case& test : {Case{kLatin1, kUtf8, "E9", 2, {"C3 A9", 0, 1, 1}},
                           Case{kUtf8, kUtf8, "FF C3 A9", 2, {"FF", 6, 1, 1}},
                           Case{kNoSet, kUtf8, "E9 E9 E9", 2, {"E9 E9", 8, 2, 2}}}) {
    check_cases({test}, [](Conversion& conversion, const std::string& text, size_t room) {
      return conversion.call(text, room, [&](ub1* out, const ub1* in) {
        return lxgConvertToAL32UTF8(out, room, in, conversion.from(), text.size(),
                                    conversion.glo());
      });
    });
  }
}

TEST(GlobalArea, ARecordStartsClearWhateverItHeld) {
  const Locale locale;
  EXPECT_EQ(lxGetGloPtr(locale.handle(), nullptr), locale.glo());

  lxglo record;
  // Filled with ones, so that any field left uncleared shows in the checks below.
  std::memset(&record, 0xFF, sizeof record);
  ASSERT_EQ(lxGetGloPtr(locale.handle(), &record), &record);
  const lxgst clear{};
  EXPECT_EQ(std::memcmp(&record.lxgloloc.lxlocnst, &clear, sizeof clear), 0);
  EXPECT_EQ(record.lxgloloc.lxlocflg, 0U);
  EXPECT_EQ(lxhci2h(kUtf8, &record), locale.charset(kUtf8));
}

TEST(Ratio, BoundsTheGrowth) {
  const struct {
    ub2 from, to;
    // The ratio is a whole number and rounds up: two bytes of UTF-16 become at most three of
    // UTF-8, which gives 2. A missing set gives 0.
    size_t ratio;
  } cases[] = {{kUtf8, kUtf8, 1},     {kUtf8, kAscii, 1}, {kBig, kUtf8, 2},  {kShiftJis, kUtf8, 3},
               {kLatin1, kIbm930, 3}, {kBig, kCesu, 2},   {kNoSet, kUtf8, 0}};
  for (const auto& test : cases) {
    Conversion conversion(test.from, test.to);
    EXPECT_EQ(lxgratio(conversion.to(), conversion.from(), conversion.glo()), test.ratio)
        << test.from << " to " << test.to;
  }
}

TEST(Environment, SwitchesConversionOff) {
  const Locale locale;
  EXPECT_TRUE(lxgncc(locale.glo()));
  // The value is matched without regard to case but in full, so the trailing space below leaves
  // conversion on. The variable is read at each call, and is removed at the end so that later
  // tests do not inherit it.
  setenv("VLM_NLS_CHARACTERSET_CONVERSION", "no_character_set_conversion", 1);
  EXPECT_FALSE(lxgncc(locale.glo()));
  setenv("VLM_NLS_CHARACTERSET_CONVERSION", "NO_CHARACTER_SET_CONVERSION ", 1);
  EXPECT_TRUE(lxgncc(locale.glo()));
  unsetenv("VLM_NLS_CHARACTERSET_CONVERSION");
}

}  // namespace
}  // namespace tessel::test
