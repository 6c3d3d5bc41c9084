/*
 * Tests conversion in pieces and as a stream, where a text arrives and leaves in parts. Between
 * calls the conversion keeps cut characters, output that did not fit, a pending high surrogate and
 * the shift state, so the rows given to check_calls share one Conversion and their order matters.
 * The mode says whether more follows, and decides whether a leftover is kept, finished or dropped.
 * The tests at the end cut the same texts in many ways and require the result of a single whole
 * conversion.
 */
#include <tesselcore/text_case.h>

#include "cases.h"

namespace tessel::test {
namespace {

constexpr ub2 kMore = LXG_PIECE_MORE;
constexpr ub2 kLast = LXG_PIECE_LAST;
constexpr ub2 kFixed = LXG_PIECE_LAST_FIXED;

// One step in a series: it may depend on what the steps before it left behind.
struct Call {
  std::string source;
  size_t room;
  ub2 mode;
  Outcome expected;
};

void check_calls(ub2 from, ub2 to, std::initializer_list<Call> calls,
                 Conversion::PieceForm form = Conversion::kPlain) {
  // Shared by all the calls, unlike in check_cases, since what one call leaves for the next is
  // what is being tested.
  Conversion conversion(from, to);
  for (const Call& call : calls) {
    EXPECT_EQ(outcome_of(conversion.piece(form, from_hex(call.source), call.room, call.mode)),
              call.expected)
        << from << " to " << to << ": " << call.source << " into " << call.room;
  }
}

TEST(Pieces, ACutCharacterIsKeptOnlyIfMoreFollows) {
  // E2 82 is read and kept without output, and AC completes it to 20 AC.
  check_calls(kUtf8, kBig, {{"E2 82", 8, kMore, {"", 0, 2}}, {"AC", 8, kLast, {"20 AC", 0, 1, 1}}});
  // In a last piece the same two bytes are reported with status 34 and dropped, so 41 starts
  // afresh.
  check_calls(kUtf8, kBig,
              {{"E2 82", 8, kLast, {"", 34, 2}}, {"41", 8, kLast, {"00 41", 0, 1, 1}}});
  // What an earlier piece began outlives a last piece, but not a fixed one.
  check_calls(kUtf8, kBig,
              {{"E2", 8, kMore, {"", 0, 1}},
               {"82", 8, kLast, {"", 34, 1}},
               {"AC E2", 8, kMore, {"20 AC", 0, 2, 1}},
               {"", 8, kFixed, {"", 34}},
               {"41", 8, kLast, {"00 41", 0, 1, 1}}});
}

TEST(Pieces, ACharacterThatDoesNotFitIsSplitOrDropped) {
  // The character needs four bytes. One goes out at once and three wait. A fixed piece may not
  // split them, so it fails and leaves them waiting, and the next calls deliver 9F 98 and then 80
  // before the 41.
  check_calls(kBig, kUtf8,
              {{"D8 3D DE 00 00 41", 1, kMore, {"F0", 6, 4}},
               {"00 41", 2, kFixed, {"failed", 6}},
               {"00 41", 2, kMore, {"9F 98", 6}},
               {"00 41", 2, kLast, {"80 41", 0, 2, 2}}});
  // A fixed piece drops a character that does not fit: its 4 bytes are read, nothing is written,
  // and nothing comes out later.
  check_calls(kBig, kUtf8, {{"D8 3D DE 00", 2, kFixed, {"", 6, 4}}, {"", 2, kLast, {""}}});
  // An odd room can split a single unit, here into 00 and DE.
  check_calls(kUtf8, kNative,
              {{"F0 9F 98 80", 3, kMore, {"3D D8 00", 6, 4, 1}}, {"", 2, kLast, {"DE", 0, 0, 1}}});
}

TEST(Pieces, LoneHighSurrogates) {
  check_calls(kBig, kUtf8, {{"00 41 D8 3D", 8, kLast, {"41 EF BF BD", 0, 4, 2, kReplaced}}});
  // The replacement itself can be split. It is counted in the call that completes it, and reported
  // in the call that begins it.
  check_calls(kBig, kUtf8,
              {{"00 41 D8 3D", 2, kLast, {"41 EF", 6, 4, 1, kReplaced}},
               {"", 2, kLast, {"BF BD", 0, 0, 1}}});
  check_calls(kBig, kUtf8, {{"D8 3D", 2, kFixed, {"", 6, 2}}});
  check_calls(kNative, kUtf8, {{"41 00 3D D8", 1, kLast, {"41", 6, 2, 1}}});
  for (const auto form : {Conversion::kPlain, Conversion::kCounted}) {
    // A surrogate at the end of a piece waits for its partner. The last piece settles that there
    // is none, but without room the surrogate goes on waiting, and the next call writes the
    // replacement.
    check_calls(kBig, kUtf8,
                {{"D8 3D", 8, kMore, {"", 0, 2}},
                 {"", 0, kLast, {"", 6}},
                 {"", 8, kLast, {"EF BF BD", 0, 0, 1, kReplaced}}},
                form);
  }
  // One that was consumed earlier needs no character of the source any more.
  Conversion counted(kBig, kUtf8);
  counted.piece(Conversion::kCounted, "\xD8\x3D", 8, kMore);
  // With no source characters allowed the replacement is still written, because the surrogate was
  // taken in the earlier call.
  counted.limits.source = 0;
  EXPECT_EQ(outcome_of(counted.piece(Conversion::kCounted, "", 8, kLast)),
            (Outcome{"EF BF BD", 0, 0, 1, kReplaced}));
  // Where the target can hold a lone surrogate it passes through unreplaced, even before a cut
  // character.
  check_calls(kCesu, kLittle, {{"ED A0 BD ED", 8, kLast, {"3D D8", 34, 4, 1}}});
  check_calls(kCesu, kBig, {{"ED A0 BD 41", 8, kLast, {"D8 3D 00 41", 0, 4, 2}}});
  // The third byte is half a unit. Only when 00 completes it to 0041 is it certain that the
  // surrogate has no partner.
  check_calls(
      kLittle, kLatin1,
      {{"3D D8 41", 8, kMore, {"", 0, 3}}, {"00", 8, kLast, {"3F 41", 0, 1, 2, kReplaced}}});
}

TEST(Pieces, ClosesTheShiftStateAtTheEndOfTheText) {
  // The first piece leaves the shift open, and so the last needs no 0E. It has no room for the
  // closing 0F, which the next empty call writes, and a further one finds nothing to do.
  check_calls(kUtf8, kIbm930,
              {{"E3 81 82", 8, kMore, {"0E 44 81", 0, 3, 1}},
               {"E3 81 82", 2, kLast, {"44 81", 6, 3, 1}},
               {"", 1, kLast, {"0F"}},
               {"", 1, kLast, {""}}});
  // Two characters with both shifts need 6 bytes of 5. The second is dropped but read, and the 41
  // is not reached.
  check_calls(kUtf8, kIbm930, {{"E3 81 82 E3 81 82 41", 5, kFixed, {"0E 44 81 0F", 6, 6, 1}}});
  // Before a cut character too, however little room there is.
  check_calls(kUtf8, kHz,
              {{"E4 B8 AD E4", 4, kLast, {"7E 7B 56 50", 6, 3, 1}},
               {"E4", 1, kLast, {"7E", 6}},
               {"E4", 1, kLast, {"7D", 6, 0, 1}},
               {"E4", 1, kLast, {"", 34, 1}}});
}

TEST(Pieces, UnitsAndCommonCodes) {
  // The half unit 42 is kept and joined with the 00 of the next piece.
  check_calls(
      kNative, kNative,
      {{"41 00 42", 2, kMore, {"41 00", 0, 3, 1}}, {"00 43", 8, kLast, {"42 00", 34, 2, 1}}});
  check_calls(kCommon, kLatin1,
              {{"00 41 00", 8, kLast, {"41", 34, 3, 1}}, {"42", 8, kLast, {"42", 0, 1, 1}}});
  check_calls(kLatin1, kCommon,
              {{"41 42", 3, kMore, {"00 41 00", 6, 2, 1}}, {"", 1, kLast, {"42", 0, 0, 1}}});
  // The common codes convert to and from Latin-1 above, but not to UTF-8.
  check_calls(kCommon, kUtf8, {{"00 41", 8, kLast, {"failed", 7}}});
  check_calls(kUtf8, kNoSet, {{"41", 8, kLast, {"failed", 7}}});
}

TEST(Pieces, RefusesUnitsAtAnOddAddress) {
  // The alignment guarantees that buffer + 1 and buffer + 5 are odd. Each round puts the native
  // units on one side only, so the source and the destination are tested separately.
  alignas(2) ub1 buffer[8] = {};
  for (const bool odd_source : {false, true}) {
    Conversion conversion(odd_source ? kNative : kUtf8, odd_source ? kUtf8 : kNative);
    const ub1* source = buffer + 1;
    ub4 length = 2;
    EXPECT_EQ(lxgcvp(buffer + 5, conversion.to(), 2, &source, conversion.from(), &length, kLast,
                     conversion.glo()),
              SIZE_MAX);
    EXPECT_EQ(conversion.results().lxlocerr, 500U);
    // A refused call must not report any of the source as read.
    EXPECT_EQ(length, 2U);
  }
}

constexpr ub2 kWithState[] = {kIbm930, kJisFull, kJisKana, kHz, kIsoKr, kIsoCn, kIsoJp};

// Formatting a number, say, converts with the area that is at hand.
void convert_something_else(lxglo* glo) {
  // Only the sets come from these conversions. The calls use the area of the caller, where another
  // text is still unfinished. The function returns void because ASSERT_EQ can only be used in such
  // a function.
  const Conversion other(kShiftJis, kEucJp);
  const Conversion supplementary(kGb18030, kShiftJis);
  for (const Conversion* each : {&other, &supplementary}) {
    char out[8];
    ASSERT_EQ(lxgcnv(out, each->to(), sizeof out, "ab", each->from(), 2, glo), 2U);
  }
  // Names are compared in ASCII, whatever their own set.
  char codes[4];
  ASSERT_EQ(
      lxsNormStr(codes, sizeof codes, "\xC1\xC2", 2, 0, Conversion(kIbm930, kUtf8).from(), glo),
      4U);
}

TEST(Pieces, ATextSurvivesOtherConversionsWithItsArea) {
  for (const ub2 set : kWithState) {
    const std::string text = convert_text(kUtf8, set, "中中a");
    Conversion from(set, kUtf8);
    std::string result;
    for (size_t at = 0; at < text.size(); ++at) {
      // Single bytes cut every character and sequence, so the other conversions run while
      // something is kept.
      result += from.piece(Conversion::kPlain, text.substr(at, 1), 8, kMore).bytes;
      convert_something_else(from.glo());
    }
    EXPECT_EQ(result, "中中a") << set;

    Conversion to(kUtf8, set);
    // The first piece may leave a shift open. If the other conversions lost that state, "a" would
    // be written without the return it needs and be misread.
    result = to.piece(Conversion::kPlain, "中", 16, kMore).bytes;
    convert_something_else(to.glo());
    result += to.piece(Conversion::kPlain, "a", 16, kLast).bytes;
    EXPECT_EQ(convert_text(set, kUtf8, result), "中a") << set;
  }
}

TEST(Pieces, ATextThatHasEndedLeavesNothingForTheNext) {
  for (const ub2 set : kWithState) {
    for (const auto form : {Conversion::kPlain, Conversion::kXml}) {
      // The numbers from kHz upwards are the sets that the XML form is not tried with here.
      if (form == Conversion::kXml && set >= kHz) continue;
      for (const auto& [from, to] : {std::pair{set, kUtf8}, {kUtf8, set}}) {
        Conversion conversion(from, to);
        conversion.in_pieces(form, convert_text(kUtf8, from, "a中"), 2, 16);
        const lxgst& state = conversion.state();
        // One sum checks that no shift state, kept length or remainder is left on either side.
        EXPECT_EQ(state.lxgstsss + state.lxgstdss + state.lxgstslen + state.lxgstdlen +
                      state.lxgstsrst + state.lxgstdrst,
                  0)
            << from << " to " << to;
      }
    }
  }
}

TEST(Stream, KeepsWhatTheOutputDidNotTake) {
  // The unit takes two bytes, so 00 waits and comes out before the next character.
  check_calls(kLatin1, kNative, {{"41", 1, 0, {"41", 0, 1}}, {"42", 8, 0, {"00 42 00", 0, 1}}},
              Conversion::kStream);
  // With no room at all the character is still read, and an empty call delivers it.
  check_calls(kUtf8, kShiftJis, {{"E3 81 82", 0, 0, {"", 15, 3}}, {"", 8, 0, {"82 A0"}}},
              Conversion::kStream);
  // The same bytes as in the first row above, but the character form reports status 6 where the
  // byte form reports 0.
  check_calls(kLatin1, kNative, {{"41", 1, 0, {"41", 6, 1}}}, Conversion::kStreamOfCharacters);
  // The second character waits, with the shift-out that it needs after this call's shift-in.
  check_calls(kUtf8, kIbm930,
              {{"E3 81 82 E3 81 84", 5, 0, {"0E 44 81 0F", 6, 6}}, {"", 8, 0, {"0E 44 82 0F"}}},
              Conversion::kStreamOfCharacters);
}

TEST(Stream, Refusals) {
  for (const auto& [from, to] :
       {std::pair{kIsoKr, kUtf8}, {kUtf8, kJisFull}, {kCommon, kUtf8}, {kUtf8, kCommon}}) {
    check_calls(from, to, {{"41 41", 8, 0, {"", 7}}}, Conversion::kStream);
  }
  Conversion conversion(kUtf8, kBig);
  // The source ends at once, so nothing is converted. The result is 0 with status 15.
  EXPECT_EQ(lxgstm([](void*, const ub1*) { return 1; }, kBig, [](void*, ub1*) { return -1; }, kUtf8,
                   conversion.glo(), nullptr, LXG_STREAM_BYTES),
            0);
  EXPECT_EQ(conversion.results().lxlocerr, 15U);
}

TEST(Stream, CallbacksMayConvertWithTheSameArea) {
  Conversion conversion(kUtf8, kIbm930);
  // The callbacks capture nothing, as they must to serve as plain function pointers, so their
  // state travels through this pointer.
  struct Context {
    lxglo* glo;
    std::string_view input;
  } context{conversion.glo(), "中"};
  const auto write = [](void* opaque, const ub1*) -> sb4 {
    convert_something_else(static_cast<Context*>(opaque)->glo);
    return 100;
  };
  // Gives one byte at a time and then -1 for the end, so the three bytes of the character arrive
  // separately.
  const auto read = [](void* opaque, ub1* byte) -> sb4 {
    std::string_view& input = static_cast<Context*>(opaque)->input;
    if (input.empty()) return -1;
    *byte = input.front();
    input.remove_prefix(1);
    return 1;
  };
  // Four bytes are two for the character and its two shifts. The end of the input is reported as
  // status 15 here too, although all was written.
  EXPECT_EQ(lxgstm(write, kIbm930, read, kUtf8, conversion.glo(), &context, LXG_STREAM_CHARACTERS),
            4);
  EXPECT_EQ(conversion.results().lxlocerr, 15U);
}

// The forms that never split a character need room for the longest, with its shifts.
size_t least_room(Conversion::PieceForm form, ub2 from, ub2 to) {
  const auto is_japanese = [](ub2 id) { return id == kJisFull || id == kJisKana; };
  // Eight bytes hold a sequence of 3, a character of 2 and the return of 3.
  if (is_japanese(from) || is_japanese(to) || (form == Conversion::kCounted && from == kNative))
    return 8;
  // Two bytes are one whole native unit, or one unit passed between UTF-16 sets. Elsewhere a
  // single byte is enough, since what does not fit is kept.
  return to == kNative || (from == kNative && (to == kBig || to == kLittle)) ? 2 : 1;
}

// Takes every ordered pair of the sets. Each of them must hold all characters of the text, or the
// check on the whole conversion fails before any cutting is tried.
void check_every_cutting(const std::string& utf8, std::initializer_list<ub2> sets) {
  for (const ub2 from : sets) {
    const std::string source = convert_text(kUtf8, from, utf8);
    for (const ub2 to : sets) {
      if (from == to && has_escapes(to)) continue;
      SCOPED_TRACE(testing::Message() << from << " to " << to);
      Conversion conversion(from, to);
      const std::string whole = conversion.whole(source).bytes;
      ASSERT_EQ(convert_text(to, kUtf8, whole), utf8);
      for (const auto form : {Conversion::kPlain, Conversion::kCounted, Conversion::kStream,
                              Conversion::kStreamOfCharacters}) {
        // The counted and stream forms refuse sets with escapes.
        if (form != Conversion::kPlain && (has_escapes(from) || has_escapes(to))) continue;
        for (const size_t piece : {1, 2, 3, 5, 7, 64}) {
          for (const size_t extra_room : {0, 1, 2, 4, 64}) {
            const size_t room = least_room(form, from, to) + extra_room;
            // The same Conversion serves all cuttings, so one that left something behind would
            // spoil the next.
            const std::string cut = conversion.in_pieces(form, source, piece, room);
            const bool stateful = has_state(to);
            // With a character after it, a text that was left open does not read the same.
            const std::string mark = stateful ? convert_text(kUtf8, to, "A") : "";
            // Cut text may carry more shifts than the whole, so for sets with a state the meaning
            // is compared. For the others the bytes must be identical.
            ASSERT_EQ(stateful ? convert_text(to, kUtf8, cut + mark) : cut,
                      stateful ? utf8 + "A" : whole)
                << "form " << form << ", " << piece << " into " << room;
          }
        }
      }
    }
  }
}

TEST(AnyCutting, UnicodeSets) {
  // Two equal characters outside the basic plane stand side by side, so that halves of
  // neighbouring pairs could be confused.
  check_every_cutting("a😀é𠀋𠀋日ß€z", {kUtf8, kCesu, kUtfe, kBig, kLittle, kNative, kGb18030});
}

TEST(AnyCutting, JapaneseSets) {
  check_every_cutting("A日本B語", {kUtf8, kNative, kShiftJis, kEucJp, kIbm930, kGb18030, kIsoJp,
                                   kJisFull, kJisKana});
}

TEST(AnyCutting, SetsWithShiftsAndDesignations) {
  // The text itself holds "~{" and a line break between the shifted parts, which a set that
  // switches by such signs must keep apart from its own.
  check_every_cutting("中~{文\n日a本", {kUtf8, kIbm930, kHz, kIsoKr, kIsoCn});
  // 乂 uses a single shift in ISO-2022-CN, so here it is mixed with characters from the other
  // designations.
  check_every_cutting("简體乂字a乂\n體", {kUtf8, kBig, kIsoCn});
  check_every_cutting("Grüße", {kUtf8, kNative, kLatin1, kEbcdic});
}

}  // namespace
}  // namespace tessel::test
