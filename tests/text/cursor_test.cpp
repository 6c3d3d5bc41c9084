/*
 * Steps over, compares, converts and copies text one character at a time through cursors, and
 * passes characters through stream callbacks. The CursorWalk tests take their samples from the
 * fixture's `text`, while the plain Cursor tests name a charset and mostly spell out the bytes. A
 * Cursor is opened either on input or on a number of bytes of room; the test drives it with
 * library calls and then looks at `passed()`, `offset()` or the shift state. The status belongs to
 * the latest call that reports one, so its checks come directly after that call.
 */
#include <tesselcore/convert.h>
#include <tesselcore/wide_character.h>

#include <cstring>

#include "locale/format/charset.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

TEST_IN_EVERY_KIND(CursorWalk);

TEST_P(CursorWalk, ClassifiesAndCopiesEachCharacter) {
  const std::string source = text("&@F7 *\t,g");
  Cursor in(set, source);
  Cursor out(set, source.size());
  std::string seen;
  while (!LXMCUR_AT_END(&in)) {
    // Marks are added in the order of this table and `|` closes each character, so `F` gives
    // `Uxgp|` but `g`, which is no hex digit, gives `lgp|`. The tab comes out as `sc`: space and
    // control, but neither blank nor printable.
    const std::pair<decltype(&lxmalpx), char> tests[] = {
        {lxmuppx, 'U'}, {lxmlowx, 'l'}, {lxmdigx, 'd'}, {lxmxdix, 'x'}, {lxmblax, 'b'},
        {lxmspax, 's'}, {lxmcntx, 'c'}, {lxmgrax, 'g'}, {lxmprix, 'p'}};
    for (const auto& [test, mark] : tests) {
      if (test(&in, set.glo()) != 0) seen += mark;
    }
    seen += '|';
    lxmcur stepped = in;
    // This copy has to leave both cursors where they are. The next call copies the same character
    // again, and the output must still hold each one only once.
    const size_t expected = lxmcpbx(&out, &in, set.glo());
    ASSERT_EQ(lxoCpChar(&out, 8, &in, 8, 0, set.glo()), expected);
    EXPECT_EQ(lxmfwdx(&stepped, set.glo()), bytes_read(set));
    EXPECT_EQ(stepped.position, in.position);
  }
  EXPECT_EQ(seen, "Ugp|lgp|Uxgp|dxgp|bsp|gp|sc|gp|lgp|");
  EXPECT_EQ(hex(out.passed()), hex(source));
}

TEST_P(CursorWalk, ComparesAndChangesCase) {
  const Cursor small(set, text("@"));
  Cursor capital(set, text("&"));
  EXPECT_TRUE(lxmbeqn(&small, &capital, set.glo()));
  const Cursor other(set, text("*"));
  EXPECT_FALSE(lxmbteqn(&small, &other, nullptr, set.glo()));
  // The upper-case code of the small letter must be the plain code of the capital; the next check
  // goes the other way.
  EXPECT_EQ(lxm2wux(&small, set.glo()), lxmc2wx(&capital, set.glo()));
  EXPECT_EQ(lxoCnvCh2Wide(&capital, LX_CASE_LOWER, set.glo()), lxmc2wx(&small, set.glo()));

  // Room for exactly the three characters, of which `~` is the terminator that lxmwterm writes.
  Cursor out(set, text("@&~").size());
  lxoCpChar(&out, 8, &capital, 8, LX_CASE_LOWER, set.glo());
  lxoWriWChar(&out, lxm2wux(&small, set.glo()), 0, set.glo());
  lxmwterm(&out);
  EXPECT_EQ(hex(out.passed()), hex(text("@&~")));
}

TEST_P(CursorWalk, ACutCharacterIsNothing) {
  if (set.single_byte()) return;
  const std::string whole = text("*");
  // Where text carries shift bytes, both ends are left out of the cutting. For four bytes such as
  // 0E 45 41 0F the only length tried is 2; for a three-byte character without shifts it is 1 and
  // 2.
  for (size_t length = 1 + set.shift_sensitive(); length < whole.size() - set.shift_sensitive();
       ++length) {
    Cursor cut(set, whole.substr(0, length));
    Cursor out(set, 8);
    EXPECT_EQ(lxmalpx(&cut, set.glo()) | lxmc2wx(&cut, set.glo()) | lxm2wux(&cut, set.glo()), 0U);
    EXPECT_EQ(lxmdspx(&cut, set.glo()), 1U);
    // A cut character is not even equal to itself.
    EXPECT_FALSE(lxmbeqn(&cut, &cut, set.glo()));
    EXPECT_FALSE(lxmbteqx(&cut, &cut, locale::CharsetView(set.charset()).class_table()));
    EXPECT_EQ(lxmtos(&cut, set.glo()), 0);
    EXPECT_EQ(lxoCpChar(&out, 8, &cut, 8, 0, set.glo()), 0U);
    EXPECT_EQ(set.status(), LX_STATUS_CUT_CHARACTER);
    // Converting also yields 0 bytes for the cut character, but unlike the plain copy above it
    // reports LX_STATUS_OK.
    EXPECT_EQ(lxoCvChar(&out, 8, &cut, 8, LX_CASE_UPPER, set.glo()), 0U);
    EXPECT_EQ(set.status(), LX_STATUS_OK);
  }
}

TEST_P(CursorWalk, StepsPastTheEndWithoutReading) {
  Cursor cursor(set, text("a"));
  EXPECT_NE(lxmfwdx(&cursor, set.glo()), 0U);
  for (size_t beyond = 1; beyond <= 3; ++beyond) {
    EXPECT_EQ(lxmfwdx(&cursor, set.glo()), 0U);
    // A step beyond the end reports 0 bytes yet still moves the position by one, so an offset can
    // exceed the length.
    EXPECT_EQ(cursor.offset(), cursor.length + beyond);
    EXPECT_EQ(lxmalnx(&cursor, set.glo()), 0U);
  }
}

TEST_P(CursorWalk, PassesCharactersThroughStreams) {
  std::string stream;
  const lxmputf put = [](void* context, const ub1* data, size_t count) {
    static_cast<std::string*>(context)->append(data, data + count);
    return count;
  };
  struct Input {
    std::string_view rest;
    lxglo* glo;
  };
  // It may use the area for something else, which here fails.
  const lxmgetf get = [](void* context) -> ub2 {
    auto& [rest, glo] = *static_cast<Input*>(context);
    // The failure lands in the area that lxmnsg is working with, yet the status after the loop
    // must be LX_STATUS_OK.
    lxgcnv(nullptr, nullptr, 0, nullptr, nullptr, 0, glo);
    if (rest.empty()) return LX_END_OF_STREAM;
    // Going through ub1 keeps a byte above 0x7F from being sign-extended when it is widened to
    // ub2.
    const ub1 byte = rest[0];
    rest.remove_prefix(1);
    return byte;
  };
  const std::string source = text("a*@b*");
  Input input{source, set.glo()};
  Cursor out(set, 40);
  ub4 ended = 0;
  // `ended` is tested after the read, so the code returned at the end of the stream is not passed
  // on to `put`.
  for (lxwchar code; (code = lxmnsg(get, &input, &out, 40, set.glo(), &ended)), ended == 0;) {
    lxmnsp(code, put, &stream, set.handle(), set.glo());
  }
  EXPECT_EQ(set.status(), LX_STATUS_OK);
  // The source ends in `*`. In a set with shift bytes it therefore ends with a shift back, which
  // no further character would cause to be written.
  lxmnspt(put, &stream, set.handle(), set.glo());
  EXPECT_EQ(hex(out.passed()), hex(source));
  EXPECT_EQ(hex(stream), hex(source));

  // Takes off the last byte of the last character, and the shift byte behind it if there is one.
  // In a single-byte set that is a whole character, so the input ends normally; elsewhere it ends
  // within a character.
  input.rest = std::string_view(source).substr(0, source.size() - 1 - set.shift_sensitive());
  do {
    lxmnsg(get, &input, &out, 40, set.glo(), &ended);
  } while (ended == 0);
  EXPECT_EQ(set.status(), set.single_byte() ? LX_STATUS_OK : LX_STATUS_ENDS_SHIFTED);
  // A callback that takes fewer bytes than it was offered has to show up as a short write.
  lxmnsp(
      'a', [](void*, const ub1*, size_t) { return size_t{0}; }, nullptr, set.handle(), set.glo());
  EXPECT_EQ(set.status(), LX_STATUS_SHORT_WRITE);
}

TEST(Cursor, ANewAreaStartsStreamsInSingleByteMode) {
  const SetLocale set("IBM930");
  const lxmgetf get = [](void*) -> ub2 { return 0xC1; };
  const lxmputf put = [](void* context, const ub1* data, size_t count) {
    static_cast<std::string*>(context)->append(data, data + count);
    return count;
  };
  for (const bool borrowed : {false, true}) {
    lxglo area;
    // Filled with ones so that stream state which the set-up call leaves untouched shows in the
    // results below.
    std::memset(&area, 0xFF, sizeof area);
    if (borrowed) {
      lxGetGloPtr(set.handle(), &area);
    } else {
      lxinitc(&area, nullptr, nullptr, 0);
    }
    Cursor out(set, 8);
    ub4 ended = 0;
    // In double-byte mode 0xC1 would be taken as half of a character instead of a character by
    // itself.
    EXPECT_EQ(lxmnsg(get, nullptr, &out, 8, &area, &ended), 0xC1U);
    EXPECT_EQ(lxwwsg(get, nullptr, set.handle(), &area, &ended), 0xC1U);
    std::string stream;
    lxmnsp(0x4541, put, &stream, set.handle(), &area);
    EXPECT_EQ(hex(stream), hex(bytes("0E 45 41")));
  }
}

TEST(Cursor, StepsTakeTheShiftBytesThatFollow) {
  const SetLocale set("IBM930");
  EXPECT_EQ(Cursor(set, bytes("0E 0E 0F C1")).skipped, 3U);
  Cursor cursor(set, bytes("C1 0E 45 41 0F C2"));
  EXPECT_EQ(lxmdssln(&cursor, set.glo()), 2U);
  // The count is in characters: two steps cover C1 0E and 45 41 0F and land on C2. Four steps take
  // 2, 3 and 1 bytes and one more beyond the end, hence the 7 bytes read.
  EXPECT_TRUE(lxmnceq(&cursor, 2, 0xC2, set.glo()));
  EXPECT_FALSE(lxmnceq(&cursor, 4, 0xC2, set.glo()));
  EXPECT_EQ(bytes_read(set), 7U);

  lxmcur resumed = cursor;
  EXPECT_EQ(lxmvfwdx(&resumed, set.glo()), 1U);
  EXPECT_EQ(resumed.shifted, 1U);
  EXPECT_EQ(lxpmfwdx(&cursor), 2U);
  EXPECT_EQ(lxmdssln(&cursor, set.glo()), 3U);
  EXPECT_EQ(lxpmfwdx(&cursor), 3U);
  EXPECT_EQ(cursor.shifted, 0U);

  // Goes back over the 0F, which puts the cursor into double-byte mode again. Writing C3 there
  // must first restore the 0F, so two bytes are written.
  EXPECT_EQ(lxmr2w(&cursor, set.glo()), -1);
  EXPECT_EQ(cursor.shifted, 1U);
  EXPECT_EQ(lxoWriChar(&cursor, 0xC3), 2U);
  EXPECT_EQ(hex(cursor.passed()), "C1 0E 45 41 0F C3");

  // No 0E precedes the bytes from offset 2, so double-byte mode has to come from the arguments.
  // The step then covers 45 41 0F.
  EXPECT_EQ(lxmvopen(cursor.start + 2, 4, &resumed, set.handle(), set.glo(), 1, 1), 0U);
  EXPECT_EQ(lxmfwdx(&resumed, set.glo()), 3U);
}

TEST(Cursor, WritesNothingWithoutRoomForTheShiftByte) {
  const SetLocale set("IBM930");
  Cursor in(set, bytes("0E 45 41 0F"));
  // The character needs three bytes here, 0E 45 41, so neither the shift byte alone nor half a
  // character may be left behind.
  Cursor out(set, 2);
  EXPECT_EQ(lxoWriWChar(&out, 0x4541, 0, set.glo()), 0U);
  EXPECT_EQ(lxoCpChar(&out, 8, &in, 8, 0, set.glo()), 0U);
  EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  EXPECT_EQ(out.shifted + out.offset(), 0U);

  Cursor roomy(set, 4);
  // With the room check off, the stated room of 0 does not count. The input stays behind its
  // leading 0E, and closing adds the fourth byte, 0F.
  EXPECT_EQ(lxoCpChar(&roomy, 0, &in, 8, LX_COPY_KEEP_INPUT | LX_TEXT_NO_ROOM_CHECK, set.glo()),
            3U);
  EXPECT_EQ(in.offset(), 1U);
  EXPECT_EQ(lxmwclose(&roomy), 1U);
}

TEST(Cursor, ChangesBetweenTheTwoFormsOfBasicCharacters) {
  for (const char* name : {"SHIFT-JIS", "AL32UTF8", "IBM930"}) {
    const SetLocale set(name);
    const Cursor wide(set, set.encode("Ａ"));
    const ub1 letter = set.encode("A")[0];
    EXPECT_EQ(lxmtos(&wide, set.glo()), letter) << name;
    EXPECT_TRUE(lxmctex(&wide, letter, set.glo())) << name;
    for (const auto& [flag, expected] :
         {std::pair{LX_FORM_SINGLE_BYTE, "A漢1"}, {LX_FORM_MULTIBYTE, "Ａ漢１"}}) {
      Cursor in(set, set.encode("Ａ漢1"));
      Cursor out(set, 20);
      while (lxoCpChar(&out, 20, &in, 20, flag, set.glo()) != 0) continue;
      lxmwclose(&out);
      EXPECT_EQ(hex(out.passed()), hex(set.encode(expected))) << name;
      // Converting the whole string must agree with going character by character, apart from the
      // terminator it adds.
      EXPECT_EQ(output_of(lxsCnvEqui, set, set.encode("Ａ漢1"), flag), out.passed() + '\0') << name;
    }
  }
}

TEST(Cursor, LeavesTheFormsOfSwitchedTextAlone) {
  const SetLocale set("X-JIS-FULLWIDTH-KANA");
  const std::string text = set.encode("A漢1");
  EXPECT_EQ(output_of(lxsCnvEqui, set, text, LX_FORM_MULTIBYTE), text + '\0');
}

TEST(Cursor, LettersOfDifferentLengthsMayBeEqual) {
  for (const char* name : {"AL32UTF8", "GB18030"}) {
    const SetLocale set(name);
    // U+2126 has ω as its small letter, but in UTF-8 it takes three bytes and ω two, so comparing
    // lengths first would give the wrong answer.
    const Cursor ohm(set, set.encode("\u2126"));
    const Cursor omega(set, set.encode("ω"));
    EXPECT_TRUE(lxmbeqn(&ohm, &omega, set.glo())) << name;
  }
}

}  // namespace
}  // namespace tessel::test
