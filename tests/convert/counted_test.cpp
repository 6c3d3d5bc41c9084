/*
 * Tests the conversions that limit and report characters as well as bytes, for whole buffers and
 * for pieces. check_counted passes the limits of a row in a Counts, lets the function overwrite
 * them, and copies two of the results into the Converted that check_cases compares. What comes
 * back depends on the function: lxgcnvc and lxgcvpc report what was used, while the two for
 * GB18030 can lower the limits by it or report the rest of the source. The last test calls lxgu2tc
 * without an output buffer, to measure only.
 */
#include <tesselcore/convert_special.h>

#include "cases.h"

namespace tessel::test {
namespace {

// More characters than any row here holds, so a limit of kMany never decides where a conversion
// stops.
constexpr size_t kMany = 100;

// An outcome's characters are those of the destination.
struct CountedCase {
  // The two limits go in. `source_characters` is the value expected back in the place of the
  // source limit.
  Case bytes;
  size_t source_limit;
  size_t destination_limit;
  size_t source_characters;
};

// Each field is a limit before the call and a result after it. The whole-buffer functions take
// size_t and the piecewise ones ub4, hence the parameter.
template <typename Count>
struct Counts {
  Count written, characters, read, source_characters;
};

template <typename Count, typename Convert>
void check_counted(std::initializer_list<CountedCase> cases, Convert convert) {
  for (const CountedCase& test : cases) {
    // A list of one row lets check_cases make the conversion and compare, while this lambda can
    // still see the limits of the row.
    check_cases({test.bytes}, [&](Conversion& conversion, const std::string& text, size_t room) {
      // The order follows the fields: room in bytes, destination limit, source length, source
      // limit.
      Counts<Count> counts{Count(room), Count(test.destination_limit), Count(text.size()),
                           Count(test.source_limit)};
      Converted converted = conversion.call(text, room, [&](ub1* out, const ub1* in) {
        return convert(conversion, out, in, counts);
      });
      // Outcome has no field for this count, so it is compared here.
      EXPECT_EQ(counts.source_characters, test.source_characters) << test.bytes.source;
      // After a failure there are no bytes whose number could be compared.
      EXPECT_TRUE(converted.failed || counts.written == converted.bytes.size());
      // From here the row is checked against the counts that the function itself reported.
      converted.read = counts.read;
      converted.characters = counts.characters;
      return converted;
    });
  }
}

// Characters are counted in the terms of each side: F0 9F 98 80 is one in UTF-8 but two in UTF-16,
// so a source limit of 2 on "41 F0 9F 98 80 42" gives three on the other side. A pair that the
// destination limit would split is not written at all. Reaching the source limit exactly gives
// status 0, but a limit that falls inside a pair gives 6. A cut character at the end is read but
// not counted, as in "41 E2 82": three bytes read, one character.
TEST(Counted, WholeBuffer) {
  check_counted<size_t>(
      {
          {{kUtf8, kBig, "41", 0, {"", 6}}, kMany, kMany, 0},
          {{kUtf8, kNoSet, "41 42 43", 8, {"41 42", 8, 2, 2}}, 2, kMany, 2},
          {{kIsoJp, kUtf8, "41", 8, {"", 7}}, kMany, kMany, 0},
          {{kLatin1, kCommon, "41", 8, {"", 7}}, kMany, kMany, 0},
          {{kUtf8, kLittle, "41 F0 9F 98 80 42", 8, {"41 00 3D D8 00 DE", 0, 5, 3}}, 2, kMany, 2},
          {{kUtf8, kLittle, "F0 9F 98 80", 8, {"", 6}}, kMany, 1, 0},
          {{kBig, kUtf8, "00 41 D8 3D DE 00", 8, {"41", 6, 2, 1}}, 2, kMany, 1},
          {{kUtf8, kCesu, "F0 9F 98 80 F0 9F 98 80", 7, {"ED A0 BD ED B8 80", 6, 4, 2}},
           kMany,
           kMany,
           1},
          {{kUtf8, kLatin1, "41 E2 82", 8, {"41", 34, 3, 1}}, kMany, kMany, 1},
          {{kBig, kLatin1, "D8 3D DE 00 00", 8, {"3F 3F", 34, 5, 2, kReplaced}}, kMany, kMany, 2},
          {{kIbm930, kUtf8, "0E 44 81 0F C1", 8, {"E3 81 82", 0, 4, 1}}, 1, kMany, 1},
          {{kIbm930, kIbm930, "0E 44 81 44 82 0F", 8, {"0E 44 81 0F", 6, 3, 1}}, kMany, 1, 1},
          {{kUtf8, kUtf8, "C3 A9 C3 A9", 8, {"C3 A9", 0, 2, 1}}, 1, kMany, 1},
          {{kGb18030, kBig, "90 30 81 30 41 81", 8, {"D8 00 DC 00 00 41", 34, 5, 3}},
           kMany,
           kMany,
           2},
          {{kNative, kUtf8, "3D D8 00 DE 41 00", 8, {"F0 9F 98 80", 6, 4, 1}}, kMany, 1, 2},
          {{kUtf8, kNative, "41 E2 C3", 8, {"41 00 FD FF", 0, 2, 2, kReplaced}}, kMany, kMany, 2},
          {{kUtf8, kNative, "F0 9F 98 80", 8, {"", 6}}, kMany, 1, 0},
      },
      [](Conversion& c, ub1* out, const ub1* in, Counts<size_t>& n) {
        return lxgcnvc(out, c.to(), &n.written, &n.characters, in, c.from(), &n.read,
                       &n.source_characters, 0, 0, c.glo());
      });
}

// Unlike a whole buffer, a piece may end between surrogates: with a destination limit of 1 it
// writes 3D D8 and has read all four bytes. The refused call in the last row leaves its counts as
// they were passed, namely 1 byte, 5 and 4 characters.
TEST(Counted, Pieces) {
  check_counted<ub4>(
      {
          {{kLatin1, kEbcdic, "41 42 43", 8, {"C1 C2", 0, 2, 2}}, 2, kMany, 2},
          {{kLatin1, kEbcdic, "41 42 43", 2, {"C1 C2", 6, 2, 2}}, kMany, kMany, 2},
          {{kUtf8, kLittle, "F0 9F 98 80", 4, {"3D D8", 6, 4, 1}}, kMany, 1, 1},
          {{kBig, kUtf8, "00 41 D8 3D DE 00", 8, {"41", 6, 2, 1}}, 2, kMany, 1},
          {{kUtf8, kJisKana, "41", 8, {"failed", 7, 1, 5}}, 4, 5, 4},
      },
      [](Conversion& c, ub1* out, const ub1* in, Counts<ub4>& n) {
        return lxgcvpc(out, c.to(), &n.written, &n.characters, &in, c.from(), &n.read,
                       &n.source_characters, LXG_PIECE_MORE, 0, c.glo());
      });
}

// Here the character counts come back as what is left of the limits: one source character from 1
// leaves 0, and two UTF-16 units from 5 leave 3. The byte counts are still what was used.
TEST(Counted, Gb18030LowersTheCharacterLimits) {
  const std::initializer_list<CountedCase> cases = {
      {{kGb18030, kBig, "90 30 81 30 41", 8, {"D8 00 DC 00", 0, 4, 3}}, 1, 5, 0}};
  check_counted<size_t>(cases, [](Conversion& c, ub1* out, const ub1* in, Counts<size_t>& n) {
    return lxgbcnv(out, c.to(), &n.written, &n.characters, in, c.from(), &n.read,
                   &n.source_characters, LXG_REPORT_IN_ARGUMENTS, c.glo());
  });
  check_counted<ub4>(cases, [](Conversion& c, ub1* out, const ub1* in, Counts<ub4>& n) {
    return lxgbcvp(out, c.to(), &n.written, &n.characters, &in, c.from(), &n.read,
                   &n.source_characters, LXG_PIECE_LAST, LXG_REPORT_IN_ARGUMENTS, c.glo());
  });
}

// With LXG_REPORT_IN_STATUS, `left` goes in as the length of the piece and comes back as the bytes
// not read. D6 is kept from the first call, D0 completes it and fills the two bytes of room, so
// "xy" remains.
TEST(Counted, Gb18030PiecesMayReportWhatRemainsInstead) {
  Conversion c(kGb18030, kBig);
  ub4 left = 0;
  const auto convert = [&](std::string_view piece, ub4 room) {
    left = piece.size();
    const auto call = [&](ub1* out, const ub1* in) {
      return lxgbcvp(out, c.to(), &room, nullptr, &in, c.from(), &left, nullptr, LXG_PIECE_MORE,
                     LXG_REPORT_IN_STATUS, c.glo());
    };
    return c.call(piece, room, call).bytes;
  };
  EXPECT_EQ(convert("\xD6", 2), "");
  EXPECT_EQ(convert("\xD0xy", 2), "\x4E\x2D");
  EXPECT_EQ(left, 2U);
  EXPECT_EQ(c.results().lxlocerr, LX_STATUS_OUTPUT_TOO_SMALL);
}

// The whole path measures 4 bytes, one for 41 and three for the lone surrogate. The piecewise path
// stops before the surrogate and lowers the count to 1, so the caller can pass it again.
TEST(Counted, MeasuresUnitsAndLeavesAFinalHighSurrogateToTheNextPiece) {
  Conversion conversion(kNative, kUtf8);
  const lxuchar units[] = {0x41, 0xD83D};
  for (const ub4 path : {0U, LXG_PATH_PIECEWISE}) {
    // Set anew in each round, because the call replaces it with the units it took.
    ub4 count = 2;
    EXPECT_EQ(lxgu2tc(nullptr, conversion.to(), nullptr, nullptr, units, nullptr, &count, path,
                      conversion.glo()),
              path != 0 ? 1U : 4U);
    EXPECT_EQ(count, path != 0 ? 1U : 2U);
    EXPECT_EQ(conversion.results().lxlocerr, 0U);
  }
}

}  // namespace
}  // namespace tessel::test
