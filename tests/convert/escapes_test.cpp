// The sets that switch by escape sequences.
#include <tesselcore/convert_special.h>

#include "cases.h"
#include "locale/format/escape_charset.h"

namespace tessel::test {
namespace {

// ASCII between two kanji needs a return and a new sequence, and the end of the text needs a
// return as well. A plain tilde is doubled in HZ, so that "~{" in the text cannot open a shift.
TEST(SecondGeneration, WritesOnlyTheSequencesThatAreNeeded) {
  EXPECT_EQ(convert_text(kUtf8, kIsoJp, "A亜B亜"), "A\x1B$B0!\x1B(BB\x1B$B0!\x1B(B");
  // The literal is broken after \x0E and \x0F because a following 0 or A would be taken as another
  // digit of the escape.
  EXPECT_EQ(convert_text(kUtf8, kIsoKr, "가A가"),
            "\x1B$)C\x0E"
            "0!\x0F"
            "A\x0E"
            "0!\x0F");
  // The designation is written again before the second character, although it has not changed.
  EXPECT_EQ(convert_text(kUtf8, kIsoCn, "乂乂"), "\x1B$*H\x1BN!!\x1B$*H\x1BN!!");
  EXPECT_EQ(convert_text(kUtf8, kHz, "~{啊"), "~~{~{0!~}");
}

// ESC N takes only the next character from the other member, so the second 0! is again 啊. The
// designation that follows changes what the shift selects without leaving it, and D! is then 一.
TEST(SecondGeneration, EachCharacterComesFromItsOwnMember) {
  // A designation while shifted, and a single shift that leaves the locking one alone.
  EXPECT_EQ(convert_text(kIsoCn, kUtf8,
                         "\x1B$)A\x1B$*H\x0E"
                         "0!\x1BN!!0!\x1B$)GD!\x0F"
                         "a"),
            "啊乂啊一a");
}

TEST(SecondGeneration, Ends) {
  // 亜 takes 5 bytes with its sequence, and the way back 3 more. In a room of 7 the text is
  // therefore complete but left open, which gives status 30. In the fourth row 41 and 亜 need 6
  // bytes of 5, so the conversion stops after 41 with nothing open and status 6.
  check_whole({
      {kIsoJp, kUtf8, "41 1B 24", 8, {"41", 34, 1, 1}},
      {kUtf8, kIsoJp, "E4 BA 9C", 7, {"1B 24 42 30 21", 30, 3, 1}},
      {kUtf8, kIsoJp, "E4 BA 9C E4 BA 9C", 7, {"1B 24 42 30 21 30 21", 30, 6, 2}},
      {kUtf8, kIsoJp, "41 E4 BA 9C", 5, {"41", 6, 1, 1}},
      {kUtf8, kIsoJp, "EA B0 80", 8, {"1B 24 42 21 29 1B 28 42", 0, 3, 1, kReplaced}},
      {kIsoJp, kCommon, "41", 8, {"", 7}},
  });
  // A full fixed piece is closed with the first member's sequence.
  check_cases({{kUtf8, kIsoJp, "E4 BA 9C E4 BA 9C", 9, {"1B 24 42 30 21 1B 28 42", 6, 6, 1}}},
              [](Conversion& conversion, const std::string& text, size_t room) {
                // Two characters and the closing sequence need 10 bytes of the 9, so only one is
                // written. The second is dropped, yet all 6 bytes count as read.
                return conversion.piece(Conversion::kPlain, text, room, LXG_PIECE_LAST_FIXED);
              });
}

// Each part is converted on its own and the parts are joined, so a part that ends early must leave
// the next one a state in which it reads correctly. Eight bytes is the least room: a sequence of
// 3, a character of 2 and a return of 3.
TEST(Escapes, OutputThatStopsShortCanBeContinued) {
  const std::string text = "日本A本B中C";
  for (const ub2 to : {kIsoJp, kIsoKr, kIsoCn, kHz, kJisFull}) {
    Conversion conversion(kUtf8, to);
    for (size_t room = 8; room < 20; ++room) {
      std::string joined;
      for (std::string_view rest = text; !rest.empty();) {
        const Converted part = conversion.whole(rest, room);
        // Without progress the loop would never end.
        ASSERT_NE(part.read, 0U);
        joined += part.bytes;
        rest.remove_prefix(part.read);
      }
      EXPECT_EQ(convert_text(to, kUtf8, joined), text) << to << " into " << room;
    }
  }
}

// `read` counts characters in these rows, not bytes: B0 A1 is 1. A lone ESC in the text is written
// as 3F, so it cannot begin a sequence, and 90, which no member claims, ends the conversion after
// the 41 before it.
TEST(SecondGeneration, SpellsIntermediateTextUpToWhatNoMemberClaims) {
  check_cases({{kEucJp, kIsoJp, "41 B0 A1 B0", 16, {"41 1B 24 42 30 21 1B 28 42", 0, 2}},
               {kEucJp, kIsoJp, "1B 41", 16, {"3F 41", 0, 2, 0, kReplaced}},
               {kEucJp, kIsoJp, "41 90 41", 16, {"41", 0, 1}},
               {kEucJp, kIsoJp, "B0 A1", 5, {"1B 24 42 30 21", 30, 1}},
               {kEucJp, kUtf8, "41", 5, {"", 7}}},
              [](Conversion& c, const std::string& text, size_t room) {
                return c.call(text, room, [&](ub1* out, const ub1* in) {
                  return lxg2o2i(out, c.to(), room, in, c.from(), text.size(), c.glo());
                });
              });
}

TEST(SecondGeneration, ReportsAMemberSetThatCannotBeFound) {
  Conversion c(kIsoCn, kUtf8);
  // A copy, so the change below does not reach the set that the conversion holds.
  locale::EscapeCharset damaged = locale::as_escape_charset(c.from());
  // No set has this number. The 61 and the sequences are still read, 6 bytes in all, and the
  // conversion stops at the first character that needs the member.
  damaged.members[1].set_id = 8888;
  const std::string text =
      "a\x1B$)A\x0E"
      "0!";
  const Converted converted = c.call(text, 8, [&](ub1* out, const ub1* in) {
    return lxgcnv(out, c.to(), 8, in, reinterpret_cast<lxdcs*>(&damaged), text.size(), c.glo());
  });
  EXPECT_EQ(outcome_of(converted), (Outcome{"61", 7, 6, 1}));
}

// The two sets treat half-width kana differently: kJisFull writes the full-width form from the
// kanji set, while kJisKana designates the kana set before each letter.
TEST(JapaneseEscapes, Encodes) {
  EXPECT_EQ(convert_text(kUtf8, kJisFull, "A亜ｱB"), "A\x1B$B0!%\"\x1B(BB");
  EXPECT_EQ(convert_text(kUtf8, kJisKana, "ｱｲ"), "\x1B(I1\x1B(I2\x1B(B");
  // A bad or cut sequence yields no output at all, not even the 41 before it. Copying a set to
  // itself does not look at the sequences, so 1B 24 passes with status 8.
  check_whole({
      {kUtf8, kJisFull, "C2 BD", 8, {"1B 24 42 21 29 1B 28 42", 0, 2, 1, kReplaced}},
      {kJisFull, kJisFull, "1B 24", 8, {"1B 24", 8, 2, 2}},
      {kJisFull, kUtf8, "41 1B 25 47", 8, {"", 10}},
      {kJisFull, kUtf8, "41 1B 24", 8, {"", 10}},
      // A fault counts once the room reaches it.
      {kUtf8, kJisFull, "41 42 43 C3", 3, {"", 34}},
      {kUtf8, kJisFull, "41 42 43 C3", 2, {"41 42", 6, 2, 2}},
  });
}

// An unknown sequence drops the text after it until a known one: in "41 1B 25 47 42 1B 28 42 43"
// the 42 disappears and 43 is kept. The reported count is again of characters, and a room of 3
// bytes holds a single unit.
TEST(JapaneseEscapes, Decodes) {
  check_cases({{kJisKana,
                kNative,
                "1B 28 49 31 60 20 1B 28 4A 41",
                8,
                {"71 FF 81 00 20 00 41 00", 0, 4, 4}},
               {kJisFull,
                kNative,
                "1B 24 40 30 21 30 1B 24 42 30",
                8,
                {"9C 4E FD FF FD FF", 0, 3, 3, kReplaced}},
               {kJisFull, kNative, "1B 24 28 44 30 21", 8, {"02 4E", 0, 1, 1}},
               {kJisFull, kNative, "41 1B 25 47 42 1B 28 42 43", 8, {"41 00 43 00", 10, 2, 2}},
               {kJisFull, kNative, "41 42", 3, {"41 00", 6, 1, 1}}},
              [](Conversion& c, const std::string& text, size_t room) {
                return c.call(text, room, [&](ub1* out, const ub1* in) {
                  // The room is passed in bytes although the output is made of units: 8 allows
                  // four of them.
                  return lxg2olt2u(reinterpret_cast<lxuchar*>(out), room, in, c.from(), text.size(),
                                   0, c.glo());
                });
              });
}

// In pieces, the text before a bad sequence is delivered, where the whole conversion gives
// nothing. An encoded piece is closed although more follows, so in a room of 9 only one character
// of 5 bytes fits with its return of 3.
TEST(JapaneseEscapes, Pieces) {
  check_cases({{kJisFull, kUtf8, "1B 24 42 1B 28 42 41", 8, {"41", 0, 7, 1}},
               {kJisFull, kUtf8, "41 1B 25 47 42", 8, {"41", 10, 5, 1}},
               {kJisFull, kUtf8, "1B 24 42 30 21 30 21", 5, {"E4 BA 9C", 6, 5, 1}},
               {kUtf8, kJisFull, "E4 BA 9C E4 BA 9C", 9, {"1B 24 42 30 21 1B 28 42", 6, 3, 1}}},
              [](Conversion& conversion, const std::string& text, size_t room) {
                return conversion.piece(Conversion::kPlain, text, room, LXG_PIECE_MORE);
              });
  // That text is dropped counts for more than that the closing sequence waits.
  Conversion conversion(kJisFull, kIsoJp);
  // 亜 takes 5 of the 6 bytes, so only the ESC of the closing sequence fits. The unknown sequence
  // decides the status, and the 42 after it is read but dropped.
  const std::string text = from_hex("1B 24 42 30 21 1B 25 47 42");
  EXPECT_EQ(outcome_of(conversion.piece(Conversion::kPlain, text, 6, LXG_PIECE_LAST)),
            (Outcome{"1B 24 42 30 21 1B", LXG_STATUS_BAD_ESCAPE, 9, 1}));
  // An empty last piece brings out the two bytes that were waiting.
  EXPECT_EQ(conversion.piece(Conversion::kPlain, "", 2, LXG_PIECE_LAST).bytes, "(B");
}

}  // namespace
}  // namespace tessel::test
