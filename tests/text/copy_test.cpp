/*
 * Checks the text copying calls against strings built from small patterns or written out as bytes.
 * The TEST_P cases run on the kinds of character set that TEST_IN_EVERY_KIND sets up and spell
 * their text as a pattern, in which ~ becomes the terminator. The TEST cases name a set and use
 * exact text for what is special to it, such as shift bytes and cut characters. The amounts read
 * and written and the status come from the locale object and describe the latest call on it, so
 * they must be checked before the next one.
 */
#include "text_fixture.h"

namespace tessel::test {
namespace {

constexpr std::string_view kSample = "a*@@b**c";

TEST_IN_EVERY_KIND(Copy);

TEST_P(Copy, TakesTheWholeCharactersThatFitAtEverySize) {
  const std::string source = text(kSample);
  // Two bytes past the end leave room for a terminator of one or two bytes, so the sizes cover
  // text cut short, text that just fits without a terminator, and text with one.
  for (size_t size = 0; size <= source.size() + 2; ++size) {
    SCOPED_TRACE(size);
    const std::string expected = text(fitting(kSample, size));
    EXPECT_EQ(hex(output_of(lxsCpStr, set, source, kRaw, size)), hex(expected));
    const bool nul_fits = expected.size() + set.nul_width() <= size;
    const std::string terminated = expected + text(nul_fits ? "~" : "");
    EXPECT_EQ(hex(output_of(lxsCpStr, set, source, kNulEnded, size)), hex(terminated));
    EXPECT_EQ(hex(output_of(lxsCnvEqui, set, source, 0, size)), hex(terminated));

    // From here on the size would claim more bytes than the cut buffer holds.
    if (size > source.size()) continue;
    const ExactBuffer cut(source.substr(0, size));
    EXPECT_EQ(hex(cut.text(lxsTrnStr(cut.data(), size, kRaw, set.handle(), set.glo()))),
              hex(expected));
  }
}

TEST_P(Copy, CursorFormsResumeWhereTheyStopped) {
  const std::string source = text(kSample);
  for (const ub4 flags : {kRaw, kNulEnded}) {
    for (size_t room = 0; room <= source.size(); ++room) {
      Cursor in(set, source);
      Cursor out(set, source.size());
      EXPECT_LE(lxoCpStr(&out, room, &in, LX_UNBOUNDED, flags, set.glo()), room);
      // Both cursors keep their place and shift state, so this call must supply exactly what the
      // first left out, whatever the room was. A limit of 100 columns is far above what eight
      // characters need and cuts nothing off.
      lxoCpDisp(&out, LX_UNBOUNDED, &in, LX_UNBOUNDED, 100, flags, set.glo());
      EXPECT_EQ(hex(out.passed()), hex(source)) << room;
    }
  }
}

TEST_P(Copy, JoinsPiecesAtACursor) {
  Cursor out(set, text("a**@b").size());
  // A length of 0 stands for the whole piece; another length is passed on in the unit that the
  // flags choose.
  const auto add = [&](std::string_view pattern, size_t length, ub4 flags) {
    const ExactBuffer piece(text(pattern));
    lxoCpToOp(&out, 100, piece.data(), length != 0 ? length : piece.size(), flags, set.glo());
  };
  add("a*", 0, kRaw);
  // Cleared so that the count below covers the next piece alone, which reads *, @ and the
  // terminator, three characters, but counts two as written.
  out.written = 0;
  add("*@~x", 0, kNulEnded);
  EXPECT_EQ(bytes_read(set), text("*@~").size());
  EXPECT_EQ(set.results().lxloccrd, 3U);
  EXPECT_EQ(out.written, 2);
  // Counted in characters, a length of 1 takes b and leaves c.
  add("bc", 1, LX_TEXT_LENGTH_IN_CHARACTERS);
  // Pieces encoded one by one must equal the text encoded at once, so no shift byte may stay at a
  // seam where the whole text has none.
  EXPECT_EQ(hex(out.passed()), hex(text("a**@b")));
}

TEST_P(Copy, StopsAtATerminatorWithoutALength) {
  const ExactBuffer in(text("a*~"));
  ExactBuffer out(text("a*@b~").size());
  // With no length on either side the terminator alone ends the copy, and the returned size
  // includes it. The target is sized for the longer text that is joined on below.
  EXPECT_EQ(lxsCpStr(out.data(), LX_UNBOUNDED, in.data(), LX_UNBOUNDED, kNulEnded, set.handle(),
                     set.glo()),
            in.size());
  EXPECT_EQ(bytes_read(set), in.size());
  const ExactBuffer more(text("@b~"));
  lxsCatStr(out.data(), out.size(), more.data(), LX_UNBOUNDED, 0, set.handle(), set.glo());
  // The written count covers the joined text from its start, terminator included, not just the
  // part added.
  EXPECT_EQ(hex(out.text(set.results().lxlocbwr)), hex(text("a*@b~")));

  EXPECT_EQ(lxscop(out.data(), in.data(), set.handle(), set.glo()), in.size());
  lxscat(out.data(), more.data(), set.handle(), set.glo());
  EXPECT_EQ(hex(out.text(set.results().lxlocbwr)), hex(text("a*@b~")));
  EXPECT_EQ(bytes_read(set), more.size());

  const ExactBuffer unterminated(text("ab"));
  // Appending starts at the target's own terminator, so a target without one inside its given size
  // yields 0.
  EXPECT_EQ(lxsCatStr(unterminated.data(), unterminated.size(), more.data(), more.size(), 0,
                      set.handle(), set.glo()),
            0U);
}

TEST_P(Copy, GoesThroughWideCharacters) {
  const std::string source = text(kSample);
  const ExactBuffer in(source);
  // A null target asks for the size only: 8 characters at 4 bytes each make 32, with no terminator
  // counted.
  EXPECT_EQ(lxsCpToWide(nullptr, 0, in.data(), in.size(), 0, set.handle(), set.glo()),
            4 * kSample.size());
  // With nine slots the terminator fits too and is counted, giving 36 bytes. Smaller buffers are
  // filled to the last slot with characters alone, so the way back relies on the length it is
  // given and adds the terminator itself.
  for (size_t count = 1; count <= kSample.size() + 1; ++count) {
    const ExactBuffer wide(4 * count);
    EXPECT_EQ(lxsCpToWide(wide.as<lxwchar>(), wide.size(), in.data(), in.size(), 0, set.handle(),
                          set.glo()),
              wide.size());
    if (count > kSample.size()) continue;
    const std::string expected = text(std::string(kSample.substr(0, count)) + "~");
    const ExactBuffer out(expected.size());
    const size_t written = lxsCpFrWide(out.data(), out.size(), wide.as<lxwchar>(), wide.size(), 0,
                                       set.handle(), set.glo());
    EXPECT_EQ(hex(out.text(written)), hex(expected));
  }
}

TEST_P(Copy, PadsAfterTheTextInEveryForm) {
  const std::string source = text("a*");
  const std::string expected = text("a*...");
  // The pad is passed as a number: the code unit where units are two bytes wide, otherwise the
  // byte the set uses for a dot, which in EBCDIC is not the ASCII one. The cast keeps a byte above
  // 0x7F from being sign extended.
  const ub4 dot = set.nul_width() == 2 ? '.' : static_cast<ub1>(text(".")[0]);
  {
    Cursor in(set, source + text("~"));
    Cursor out(set, expected.size());
    // With a source given, the total of 100 is cut down to the room in the target; in the loop
    // below, without a source, the same number fails.
    EXPECT_EQ(lxoPadStr(&out, &in, LX_UNBOUNDED, dot, 100, 0, set.glo()), expected.size());
    EXPECT_EQ(hex(out.passed()), hex(expected));
  }
  {
    Cursor out(set, expected.size());
    source.copy(out.buffer.chars(), source.size());
    // One cursor is both source and target. The text was put in the buffer without moving the
    // cursor, so the call passes over it, adds the pads and returns the size of both.
    EXPECT_EQ(lxoPadStr(&out, &out, source.size(), dot, expected.size(), 0, set.glo()),
              expected.size());
    EXPECT_EQ(hex(out.passed()), hex(expected));
  }
  for (const size_t mode : {LX_PAD_TO_TOTAL, LX_PAD_BY_COUNT}) {
    Cursor out(set, expected.size());
    const size_t used = lxoCpToOp(&out, 100, source.data(), source.size(), kRaw, set.glo());
    // A failed call must leave the cursor where it was, because the next call pads on from the
    // same place.
    EXPECT_EQ(lxoPadStr(&out, nullptr, mode, dot, 100, 0, set.glo()), 0U);
    EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);
    // The count is simply three pads, while the total includes the text already there and is given
    // in units of the terminator's width: 10 bytes at two bytes a unit would make 5.
    const size_t target = mode == LX_PAD_BY_COUNT ? 3 : expected.size() / set.nul_width();
    EXPECT_EQ(lxoPadStr(&out, nullptr, mode, dot, target, LX_TEXT_LENGTH_IN_CHARACTERS, set.glo()),
              expected.size() - used);
    EXPECT_EQ(hex(out.passed()), hex(expected));
  }
  Cursor in(set, source);
  Cursor out(set, 20);
  // The target's 20 bytes could hold the text. It is the total, one byte less than the text, that
  // makes the call fail.
  EXPECT_EQ(lxoPadStr(&out, &in, source.size(), dot, source.size() - 1, 0, set.glo()), 0U);
  EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);
}

TEST(Padding, StartsAfterTheLastWholeCharacter) {
  const SetLocale set("GB18030");
  Cursor in(set, bytes("41 81 30"));
  Cursor out(set, 4);
  // 81 30 begins a four-byte character that the length cuts off, so both bytes are dropped and
  // three pads follow the A.
  EXPECT_EQ(lxoPadStr(&out, &in, 3, '.', 4, 0, set.glo()), 4U);
  EXPECT_EQ(out.passed(), "A...");
}

TEST(Padding, LeavesDoubleByteTextOpenWhereNoPadFits) {
  const SetLocale set("IBM930");
  const std::string source = bytes("0E 45 41 0F");
  Cursor in(set, source);
  Cursor out(set, 4);
  // A pad is a single-byte character and needs 0F ahead of it. That would make 3 + 1 + 1 = 5 bytes
  // where 4 fit, so the text is left in double-byte mode without 0F.
  EXPECT_EQ(lxoPadStr(&out, &in, 3, '@', 4, 0, set.glo()), 3U);
  EXPECT_EQ(hex(out.passed()), "0E 45 41");
  Cursor in_place(set, 4);
  source.copy(in_place.buffer.chars(), source.size());
  // The text already fills the total, so nothing is added, and the 0 returned here goes with an OK
  // status.
  EXPECT_EQ(lxoPadStr(&in_place, &in_place, 4, '@', 4, 0, set.glo()), 0U);
  EXPECT_EQ(set.status(), LX_STATUS_OK);
  EXPECT_EQ(in_place.buffer.text(), source);
}

TEST(CopyString, ReportsWhatItRead) {
  // The read count can differ from the output. A terminator counts as read even when it does not
  // fit, so 61 62 00 into 2 bytes reads 3. A cut character is neither copied nor read. In IBM930 a
  // character needs room for its closing 0F as well: 0E 45 41 0F into 3 bytes copies no character,
  // yet the leading 0E counts as read.
  const struct {
    const char* set;
    const char* input;
    ub4 flags;
    size_t size;
    const char* output;
    size_t read;
  } cases[] = {
      {"US7ASCII", "61 62 00 63 64", kNulEnded, 10, "61 62 00", 3},
      {"US7ASCII", "61 62 00", kNulEnded, 2, "61 62", 3},
      {"US7ASCII", "61 00 00", kRaw, 2, "61 00", 2},
      {"US7ASCII", "61 62 00", kRaw, 2, "61 62", 2},
      {"AL32UTF8", "80 80 80 80", kRaw, 4, "80 80 80 80", 4},
      {"AL32UTF8", "41 F0 90 80", kRaw, 4, "41", 1},
      {"US7ASCII", "", kRaw, 2, "", 0},
      {"AL16UTF16", "", kNulEnded, 2, "00 00", 0},
      {"AL16UTF16", "D8 3D DE 00", kRaw, 3, "D8 3D", 2},
      {"AL32UTF8", "61 E2 82 AC 62 E2 82", kRaw, 7, "61 E2 82 AC 62", 5},
      {"AL32UTF8", "61 E2 00 62 63", kNulEnded, 9, "61 00", 1},
      {"SHIFT-JIS", "82 82 82 82 82", kRaw, 9, "82 82 82 82", 4},
      {"IBM930", "0E 45 41 0F", kRaw, 3, "", 1},
      {"IBM930", "0E 45 41 0F", kNulEnded, 3, "00", 1},
      {"IBM930", "0E 45 41", kNulEnded, 9, "0E 45 41 0F 00", 3},
  };
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    EXPECT_EQ(hex(output_of(lxsCpStr, set, bytes(each.input), each.flags, each.size)), each.output);
    EXPECT_EQ(bytes_read(set), each.read) << each.input;
  }
}

TEST(CopyString, OnlyARawCopyWritesAShiftByteAhead) {
  const SetLocale set("IBM930");
  for (const ub4 flags : {kRaw, kNulEnded}) {
    Cursor out(set, 8);
    out.shifted = 1;
    // C1 is a single-byte character, so in double-byte mode it needs 0F first, two bytes where one
    // is allowed. The raw copy writes the 0F and changes mode; the other writes nothing and keeps
    // the mode.
    EXPECT_EQ(lxoCpToOp(&out, 1, "\xC1", 1, flags, set.glo()), flags == kRaw ? 1U : 0U);
    EXPECT_EQ(out.shifted, flags == kRaw ? 0U : 1U);
  }
}

TEST(CopyString, ARedundantShiftByteKeepsTheMode) {
  const SetLocale set("IBM930");
  // The first 0F and the second 0E ask for the mode already in force and are dropped. The text
  // ends in double-byte mode, so 0F goes in before the terminator.
  EXPECT_EQ(hex(output_of(lxsCnvEqui, set, bytes("C1 0F C2 C3 0E 45 41 0E 45 42"), 0)),
            "C1 C2 C3 0E 45 41 45 42 0F 00");
}

TEST(CopyString, AppendsInTheModeOfTheTextBefore) {
  const SetLocale set("IBM930");
  for (const auto& [before, after] : {std::pair{"0E 45 41 00", "0E 45 41 0F C1 00"},
                                      {"0E 45 41 0E 00", "0E 45 41 0F C1 00"},
                                      {"C1 0F 00", "C1 C1 00"}}) {
    const ExactBuffer out(8);
    bytes(before).copy(out.chars(), out.size());
    // The length of 2 takes in the literal's own NUL. A redundant shift byte at the end of the old
    // text is not kept: C1 0F becomes C1 C1, and the second 0E gives way to the 0F that C1 needs.
    lxsCatStr(out.data(), out.size(), "\xC1", 2, 0, set.handle(), set.glo());
    EXPECT_EQ(hex(out.text(set.results().lxlocbwr)), after);
  }
}

TEST(CopyString, JoinsOnlyRunsThatTheShiftBytesPart) {
  const SetLocale set("IBM930");
  const ExactBuffer more(bytes("0E 45 42 0F 00"));
  // The pair 0F 0E vanishes only where that 0F closes a double-byte run. After C1, or after
  // another 0F, it closes nothing, so it stays and the new text keeps its 0E.
  for (const auto& [before, after] : {std::pair{"0E 45 41 0F 00", "0E 45 41 45 42 0F 00"},
                                      {"C1 0F 00", "C1 0F 0E 45 42 0F 00"},
                                      {"0E 45 41 0F 0F 00", "0E 45 41 0F 0F 0E 45 42 0F 00"}}) {
    const ExactBuffer out(bytes(after).size());
    bytes(before).copy(out.chars(), out.size());
    lxscat(out.data(), more.data(), set.handle(), set.glo());
    EXPECT_EQ(hex(out.text(set.results().lxlocbwr)), after);
  }
}

TEST(CopyString, ByColumns) {
  for (const char* name :
       {"SHIFT-JIS", "GB18030", "AL32UTF8", "AL16UTF16", "AL16UTF16LE", "IBM930"}) {
    const SetLocale set(name);
    // Indexed by the column limit. A takes one column and each ideograph two, so at limit 2 the
    // first ideograph would end in column 3 and is left out. Shift bytes are not charged here, so
    // IBM930 gives the same row.
    const char* const expected[] = {"", "A", "A", "A漢", "A漢", "A漢字", "A漢字B"};
    for (size_t columns = 0; columns < std::size(expected); ++columns) {
      Cursor in(set, set.encode("A漢字BC"));
      Cursor out(set, 20);
      lxoCpDisp(&out, 20, &in, 20, columns, kNulEnded, set.glo());
      lxmwclose(&out);
      EXPECT_EQ(set.decode(out.passed()), expected[columns]) << name;
    }
  }
}

TEST(Truncate, EndsATextAtItsNul) {
  // A text with no terminator loses characters until one fits: 0E 45 41 45 42 gives up its second
  // character for 0F 00. The last row does so although bytes follow its NUL, so the result stays
  // within the text and its old terminator. The US7ASCII rows return a length without the NUL, the
  // others include it.
  const struct {
    const char* set;
    const char* input;
    const char* kept;
    size_t read;
  } cases[] = {
      {"US7ASCII", "61 62 00 63", "61 62", 2},
      {"US7ASCII", "61 62", "61 62", 2},
      {"AL16UTF16LE", "41 00 00 00 42 00", "41 00 00 00", 4},
      {"SHIFT-JIS", "41 82", "41 00", 1},
      {"SHIFT-JIS", "41 00 42", "41 00", 2},
      {"GB18030", "41 81 30 81", "41 00", 1},
      {"IBM930", "0E 45 41 0F 00 C1", "0E 45 41 0F 00", 5},
      {"IBM930", "0E 45 41 45 42", "0E 45 41 0F 00", 3},
      {"IBM930", "C1 0E", "C1 00", 2},
      {"IBM930", "0E 45 41 45 42 00 C1", "0E 45 41 0F 00", 3},
  };
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    const ExactBuffer text(bytes(each.input));
    EXPECT_EQ(hex(text.text(lxsTrnStr(text.data(), text.size(), 0, set.handle(), set.glo()))),
              each.kept);
    EXPECT_EQ(bytes_read(set), each.read) << each.input;
  }
}

TEST(WideCharacters, ACutCharacterNeverTakesInTheTerminator) {
  const struct {
    const char* set;
    const char* input;
    size_t length;
    size_t counted;
  } cases[] = {{"AL32UTF8", "41 E2 00", LX_UNBOUNDED, 2},
               {"AL16UTF16", "00 41 D8 3D 00 00", LX_UNBOUNDED, 2},
               {"AL16UTF16", "00 41 D8 3D", 4, 1}};
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    const ExactBuffer in(bytes(each.input));
    // Filled with ones so that a slot left unwritten shows up in the check below.
    lxwchar wide[2] = {1, 1};
    EXPECT_EQ(lxsCpToWide(wide, LX_UNBOUNDED, in.data(), each.length, 0, set.handle(), set.glo()),
              4 * each.counted);
    // 0x41 << 8 | 0 is 0x4100, so the letter must be followed by a zero. That holds in the last
    // row too, where only one character is counted.
    EXPECT_EQ(wide[0] << 8 | wide[1], 0x4100U);
  }
}

}  // namespace
}  // namespace tessel::test
