/*
 * Tests the conversions between a character set and native 16-bit units in both directions, and
 * the simpler pair for UTF-8 of at most three bytes. Two adapters turn byte strings and rooms into
 * the arguments of lxgt2u and lxgu2t, so that tables of cases can run through check_cases. A
 * Conversion supplies the sets and the global area, where errors and shift state are left. Calls
 * that continue one text must therefore share one Conversion.
 */
#include "cases.h"

namespace tessel::test {
namespace {

// Rooms and results are in bytes throughout.
Converted to_units(Conversion& conversion, const std::string& text, size_t room) {
  return conversion.call(text, room, [&](ub1* out, const ub1* in) {
    // lxgt2u counts in units, so the room is halved, an odd byte being dropped, and the result
    // doubled.
    return 2 * lxgt2u(reinterpret_cast<lxuchar*>(out), room / 2, in, conversion.from(), text.size(),
                      0, conversion.glo());
  });
}

auto from_units(ub2 flags) {
  // The flags are captured by value because the returned function is called after from_units has
  // ended.
  return [flags](Conversion& conversion, const std::string& text, size_t room) {
    return conversion.call(text, room, [&](ub1* out, const ub1* in) {
      return lxgu2t(out, conversion.to(), room, reinterpret_cast<const lxuchar*>(in),
                    text.size() / 2, flags, conversion.glo());
    });
  };
}

TEST(ToUtf16, EndsAndFlags) {
  // Status 34 goes with a source that ends inside a character, 6 with a lack of room. A UTF-8
  // character of four bytes needs room for both its surrogates or writes nothing, but in CESU-8
  // each half is a sequence of its own, so room for one unit takes the first three bytes. A
  // replacement character already in the source is not flagged as replaced here. Lone shift bytes
  // are read without giving a unit.
  check_cases(
      {
          {kCommon, kNative, "", 2, {"", 7}},
          {kNoSet, kNative, "41", 2, {"", 7}},
          {kUtf8, kNative, "41 E2 82", 8, {"41 00", 34, 1}},
          {kUtf8, kNative, "F0 41", 8, {"FD FF 41 00", 0, 2, 0, kReplaced}},
          {kUtf8, kNative, "F0 9F 98 80", 2, {"", 6}},
          {kUtf8, kNative, "E2 82 41", 4, {"FD FF 41 00", 0, 3, 0, kReplaced}},
          {kUtf8, kNative, "EF BF BD", 2, {"FD FF", 0, 3}},
          {kUtfe, kNative, "DD 73 73 71", 2, {"FD FF", 0, 4}},
          {kCesu, kNative, "ED A0 BD ED B8 80", 2, {"3D D8", 6, 3}},
          {kBig, kNative, "00 41 FF FD 00", 2, {"41 00", 6, 2}},
          {kBig, kNative, "00 41 FF FD 00", 4, {"41 00 FD FF", 34, 4}},
          {kGb18030, kNative, "90 30 81 30 81 30", 8, {"00 D8 00 DC", 34, 4}},
          {kIbm930, kNative, "0E 0F 0E", 2, {"", 0, 3}},
      },
      to_units);
}

TEST(FromUtf16, EndsAndFlags) {
  // What was read is counted in units: the surrogate pair and the lone low surrogate make 3 units
  // but 2 characters. For kIbm930 one double-byte character needs 4 bytes, since the closing 0F
  // must fit as well, so room 3 writes nothing.
  check_cases(
      {
          {kNative, kNative, "41 00", 2, {"", 7}},
          {kNative, kUtf8, "3D D8 00 DE 00 DC", 8, {"F0 9F 98 80 EF BF BD", 0, 3, 2, kReplaced}},
          {kNative, kCesu, "3D D8 00 DE", 5, {"ED A0 BD", 6, 1, 1}},
          {kNative, kLatin1, "3D D8 00 DE", 8, {"3F 3F", 0, 2, 2, kReplaced}},
          {kNative, kShiftJis, "E9 00 00 AC", 8, {"3F 81 48", 0, 2, 2, kReplaced}},
          {kNative, kBig, "FD FF 41 00", 3, {"FF FD", 6, 1, 1, kReplaced}},
          {kNative, kLittle, "FD FF", 2, {"FD FF", 0, 1, 1}},
          {kNative, kIbm930, "42 30", 3, {"", 6}},
          {kNative, kIbm930, "42 30", 4, {"0E 44 81 0F", 0, 1, 1}},
      },
      from_units(0));
}

TEST(FromUtf16, InPieces) {
  // In pieces, a high surrogate at the end is left unread without an error, and a character may be
  // split: of E2 82 AC the first two bytes are written and the unit counts as read.
  check_cases({{kNative, kUtf8, "41 00 3D D8", 8, {"41", 0, 1, 1}},
               {kNative, kUtf8, "AC 20", 2, {"E2 82", 6, 1}}},
              from_units(LXG_PIECEWISE | LXG_PIECE_LAST));
  // With this flag the same unit is still counted as read, but no part of it is written.
  check_cases({{kNative, kUtf8, "AC 20", 2, {"", 6, 1}}},
              from_units(LXG_PIECEWISE | LXG_PIECE_LAST_FIXED));

  // After a split the text goes on in double-byte mode.
  Conversion conversion(kNative, kIbm930);
  // Whole, the first character would be 0E 44 81 0F. Room 2 takes 0E 44, and lxgstdlen is 1 for
  // the byte left over. The next call starts from that state, so it writes the 0F before the C1.
  const auto piece = from_units(LXG_PIECEWISE);
  EXPECT_EQ(to_hex(piece(conversion, from_hex("42 30"), 2).bytes), "0E 44");
  EXPECT_EQ(conversion.state().lxgstdlen, 1);
  EXPECT_EQ(to_hex(piece(conversion, from_hex("41 00"), 2).bytes), "0F C1");
  EXPECT_EQ(conversion.state().lxgstdss, 0);
}

TEST(Utf16, AUnicodeContextIsToldOfReplacements) {
  Conversion conversion(kCesu, kUtf8);
  conversion.results().lxlocflg = LX_AREA_OWNS_REFERENCE;
  // from_units uses the target set and to_units the source set, so one Conversion serves both
  // directions. The first text is a lone low surrogate, the second a lead byte without its
  // continuation.
  EXPECT_TRUE(from_units(0)(conversion, from_hex("00 DC"), 4).replaced);
  EXPECT_TRUE(to_units(conversion, from_hex("C3 41"), 4).replaced);
}

TEST(Utf16, MeasuresWhatConversionWrites) {
  const std::u16string units = u"aé日本\U0001F600b語";
  for (const ub2 id :
       {kLatin1, kShiftJis, kIbm930, kGb18030, kCesu, kUtfe, kUtf8, kBig, kIsoJp, kIsoCn}) {
    Conversion conversion(id, id);
    const auto* source = reinterpret_cast<const lxuchar*>(units.data());
    ub1 bytes[80];
    lxuchar back[40];
    // A null output only measures. The second call gets exactly the measured size, so a measure
    // that forgot an escape or a closing shift would end in an error. Both calls share one state,
    // which measuring must not disturb.
    const ub4 size = lxgu2t(nullptr, conversion.to(), 0, source, units.size(), 0, conversion.glo());
    EXPECT_EQ(lxgu2t(bytes, conversion.to(), size, source, units.size(), 0, conversion.glo()),
              size);
    EXPECT_EQ(conversion.results().lxlocerr, 0U) << id;
    const ub4 count = lxgt2u(nullptr, 0, bytes, conversion.from(), size, 0, conversion.glo());
    EXPECT_EQ(count, units.size()) << id;
    EXPECT_EQ(lxgt2u(back, count, bytes, conversion.from(), size, 0, conversion.glo()), count);
    EXPECT_EQ(conversion.results().lxlocerr, 0U) << id;
  }
}

TEST(ThreeByteUtf8, TransformsBitsWithoutChecks) {
  const lxuchar units[] = {0x41, 0xE9, 0xD83D, 0x20AC};
  char bytes[8];
  size_t remaining = 0;
  // The first three units take 1 + 2 + 3 = 6 bytes. 20AC needs three more and only two are left,
  // so one unit remains.
  ASSERT_EQ(lxgucs2utf(bytes, sizeof bytes, units, 4, &remaining), 6U);
  EXPECT_EQ(to_hex({bytes, 6}), "41 C3 A9 ED A0 BD");
  EXPECT_EQ(remaining, 1U);

  lxuchar back[4];
  ASSERT_EQ(lxgutf2ucs(back, 4, bytes, 6, nullptr), 3U);
  EXPECT_TRUE(std::equal(back, back + 3, units));
  ASSERT_EQ(lxgutf2ucs(back, 4, "\xF0\x9F\x98\x80", 4, &remaining), 1U);
  // F0 is taken as the lead of three bytes: its low four bits give 0, 9F gives 1F << 6 = 7C0 and
  // 98 gives 18, together 7D8. The byte 80 remains.
  EXPECT_EQ(back[0], 0x07D8);
  EXPECT_EQ(remaining, 1U);
}

}  // namespace
}  // namespace tessel::test
