/*
 * Runs the library's XML escaping conversions from several sides and compares text, byte counts
 * and result codes. Whole buffers, successive pieces, UTF-16 units and single characters each go
 * through their own entry point. The round-trip test lets expat resolve the references, so it
 * checks what a parser sees, while the tables pin exact bytes and the behaviour when room or input
 * runs out.
 */
#include <expat.h>
#include <tesselcore/convert_xml.h>

#include "cases.h"

namespace tessel::test {
namespace {

// Wraps the content in one root element and collects its character data. Expat may deliver one run
// of text in several calls, so the handler appends, and it reaches the string through the user
// data because a C callback cannot capture.
std::string parse_back(const std::string& content) {
  const std::string document = "<a>" + content + "</a>";
  std::string text;
  XML_Parser parser = XML_ParserCreate("UTF-8");
  XML_SetUserData(parser, &text);
  XML_SetCharacterDataHandler(parser, [](void* target, const char* part, int size) {
    static_cast<std::string*>(target)->append(part, size);
  });
  EXPECT_EQ(XML_Parse(parser, document.data(), document.size(), 1), XML_STATUS_OK) << content;
  XML_ParserFree(parser);
  return text;
}

TEST(Xml, EveryCharacterSurvives) {
  // In UTF-8 these characters take one to four bytes, 24 in all, so pieces of 1 and 3 are shorter
  // than some characters while 100 exceeds the whole. The ASCII letters between the ideographs
  // make a shifting set switch back and forth.
  const std::string text = "Aé日😀本한B語\U0010FFFD";
  for (const ub2 from : {kUtf8, kCesu, kUtfe, kBig, kNative, kGb18030}) {
    const std::string source = convert_text(kUtf8, from, text);
    for (const ub2 to : {kAscii, kLatin1, kEbcdic, kShiftJis, kIbm930, kJisFull, kUtf8, kBig}) {
      SCOPED_TRACE(testing::Message() << from << " to " << to);
      Conversion conversion(from, to);
      // Converting the output to UTF-8 leaves the references as plain ASCII text, so they are
      // still there for the parser to resolve.
      EXPECT_EQ(parse_back(convert_text(to, kUtf8, conversion.xml(source, 200).bytes)), text);
      for (const size_t piece : {1, 3, 100}) {
        const std::string pieces = conversion.in_pieces(Conversion::kXml, source, piece, 16);
        EXPECT_EQ(parse_back(convert_text(to, kUtf8, pieces)), text);
      }
    }
  }
}

// A reference is written whole or not at all: "?" takes one byte and "&#xe9;" six, so room for 7
// suffices, while room for 6 yields only 3F, code 6 and one source byte used. Native units are
// little-endian here, so "00 DC" is the lone surrogate DC00.
TEST(Xml, WholeBuffer) {
  check_cases(
      {
          {kLatin1, kAscii, "3F E9", 7, {"3F 26 23 78 65 39 3B", 0, 2, 2, kReplaced}},
          {kLatin1, kAscii, "3F E9", 6, {"3F", 6, 1, 1}},
          {kUtf8, kAscii, "41 C3", 8, {"41", 34, 1, 1}},
          {kCesu, kUtf8, "41 ED A0 80", 8, {"41", 34, 1, 1}},
          {kUtf8, kBig, "F0 9F 98 80", 8, {"D8 3D DE 00", 0, 4, 2}},
          {kGb18030, kBig, "90 30 81 30", 8, {"D8 00 DC 00", 0, 4, 1}},
          {kUtf8, kLittle, "41", 8, {"", 8}},
          {kIsoJp, kUtf8, "41", 8, {"", 8}},
          {kNoSet, kUtf8, "41", 8, {"", 7}},
          {kShiftJis, kShiftJis, "41 82 A0", 2, {"41", 6, 1, 1}},
          {kNative, kAscii, "41 00 3D D8 41 00", 8, {"41", 20, 2, 1}},
          {kNative, kUtf8, "00 DC", 8, {"EF BF BD", 0, 2, 1, kReplaced}},
          {kNative,
           kIbm930,
           "00 AC",
           16,
           {"0E 0F 50 7B B7 62 64 F0 F0 5E 0E 0F", 0, 2, 1, kReplaced}},
      },
      &Conversion::xml);
}

TEST(Xml, PiecesCarryOnlyTheShiftState) {
  for (const ub2 from : {kUtf8, kIbm930}) {
    Conversion conversion(from, kIbm930);
    const std::string source = from_hex(from == kUtf8 ? "E3 81 82 E3" : "0E 44 81 44");
    const auto piece = [&](const std::string& text, size_t room, ub2 mode) {
      return outcome_of(conversion.piece(Conversion::kXml, text, room, mode));
    };
    // The trailing E3 only begins a character, so it is neither used nor an error while more may
    // come. The shift stays open, hence no 0F yet.
    EXPECT_EQ(piece(source, 8, LXG_PIECE_MORE), (Outcome{"0E 44 81", 0, 3, 1}));
    // Closing the shift needs one byte. Without room the state survives, and the repeated call
    // below writes the 0F.
    EXPECT_EQ(piece("", 0, LXG_PIECE_LAST), (Outcome{"", 6}));
    EXPECT_EQ(piece("", 1, LXG_PIECE_LAST), (Outcome{"0F"}));
  }
}

TEST(Xml, Units) {
  // This entry point counts its source in 16-bit units, hence the halved size, and the third
  // number of an outcome counts units too.
  const auto convert = [](Conversion& c, const std::string& text, size_t room) {
    return c.call(text, room, [&](ub1* out, const ub1* in) {
      return lxgXmlu2t(out, c.to(), room, reinterpret_cast<const lxuchar*>(in), text.size() / 2, 0,
                       c.glo());
    });
  };
  // A surrogate pair becomes one reference: "&#x1f600;" fills the room of 9 exactly, and an "A"
  // before it leaves too little.
  check_cases({{kNative, kAscii, "3D D8 00 DE", 9, {to_hex("&#x1f600;"), 0, 2, 1, kReplaced}},
               {kNative, kAscii, "41 00 3D D8 00 DE", 9, {"41", 6, 1, 1}},
               {kNative, kShiftJis, "00 DC", 8, {to_hex("&#xdc00;"), 0, 1, 1, kReplaced}},
               {kNative, kUtf8, "41 00 3D D8", 8, {"41", 20, 1, 1}},
               {kNative, kBig, "3D D8 41 00 42 00", 5, {"D8 3D 00 41", 6, 2, 2}},
               {kNative, kNoSet, "41 00", 8, {"", 7}}},
              convert);
}

TEST(Xml, OneCharacter) {
  Conversion sets(kBig, kAscii);
  char text[LXG_REFERENCE_SIZE_UTF16];
  auto* out = reinterpret_cast<ub1*>(text);
  // A value above FFFF holds two units. DBFF and DFFF form a pair and give 10FFFF, but 0041 and
  // 0042 do not, so just the first is written.
  for (const auto& [value, expected] : {std::pair<lxu4char, std::string>{0, "&#x0;"},
                                        {0xDC00, "&#xdc00;"},
                                        {0xDBFFDFFF, "&#x10ffff;"},
                                        {0x00410042, "&#x41;"}}) {
    EXPECT_EQ(
        std::string(text, lxgXmlEscChar(lxgxml_esc_fmt_ascii, out, value, sets.to(), sets.glo())),
        expected);
    EXPECT_EQ(std::string(text, lxgXmlEscChar_utf16(out, value, sets.from(), sets.glo())),
              convert_text(kAscii, kBig, expected));
  }

  Conversion japanese(kBig, kShiftJis);
  const auto write = [&](lxu4char value) {
    return std::string(text, lxgXmlcsu2m(lxcsu2mx, lxgxml_esc_fmt_ascii, japanese.to(), out, value,
                                         1, japanese.glo()));
  };
  EXPECT_EQ(write(0xE9), "&#xe9;");
  EXPECT_EQ(write('a'), "a");
  // This is read after both calls, so the warning must still stand once the plain "a" has been
  // written.
  EXPECT_EQ(japanese.results().lxlocwarn, LX_WARNING_REPLACED);
}

}  // namespace
}  // namespace tessel::test
