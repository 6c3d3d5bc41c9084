/*
 * Runs the library's XML escaping, unescaping, converting and identifier calls on text in many
 * character sets and checks the output, the status and the counts. Most tests wrap a library call
 * as an Escaper, through by_handle, converter or a lambda, so that in_pieces can feed it a text
 * bit by bit and join what it writes. EverySet repeats its tests for each Set, and the later tests
 * call the library on single cases. Status and counts are read from the Locale that made the call,
 * so they must be checked before its next call.
 */
#include <expat.h>
#include <gmock/gmock.h>
#include <tesselcore/convert.h>
#include <tesselcore/locale.h>
#include <tesselcore/xml.h>

#include <functional>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/real_text.h"

namespace tessel::test {
namespace {

using Escaper =
    std::function<sb8(void* out, size_t size, const ub1** in, size_t* length, ub4 flags)>;

// Offers `step` more bytes of `text` at each call, with what the last one left.
std::string in_pieces(const Locale& locale, const Escaper& escape, const std::string& text,
                      size_t step = 100000, size_t room = 100000) {
  // Each text starts afresh in the global area, which the calls for all its pieces then share.
  lxgcvp_init(locale.glo());
  std::string result;
  // The text from done to offered is what the next call gets. With a step of 5, a call that leaves
  // 2 bytes of the first 5 sets done to 3, and the next piece is bytes 3 to 9. An escaper that
  // takes nothing is thus given a longer piece each time, so the loop reaches the last piece. An
  // empty text still gets one call, marked as the last piece.
  for (size_t done = 0, offered = 0;;) {
    offered = std::min(offered + step, text.size());
    const ExactBuffer piece(text.substr(done, offered - done));
    const ExactBuffer out(room);
    const ub1* in = piece.data();
    size_t left = piece.size();
    const bool last = offered == text.size();
    const sb8 written = escape(out.data(), room, &in, &left, last ? LX_XML_LAST_PIECE : 0);
    result += out.text(written);
    done = offered - left;
    // The last piece is offered again while input is left and output comes, since room may be
    // smaller than the result. A call that writes nothing or fails also ends the loop, which would
    // otherwise never end.
    if (last && (left == 0 || written <= 0)) return result;
  }
}

// Adapts a call that takes the locale handle and the global area. The locale is captured by
// reference, so it must outlive the Escaper; more_flags is joined to the piece flag that in_pieces
// passes.
template <typename Function>
Escaper by_handle(Function* function, const Locale& locale, ub4 more_flags = 0) {
  return [=, &locale](void* out, size_t size, const ub1** in, size_t* length, ub4 flags) {
    return function(out, size, in, length, flags | more_flags, locale.handle(), locale.glo());
  };
}

// Adapts the converting call, whose source set is that of the locale and whose target is given.
// The locale is held by reference here too.
Escaper converter(const Locale& from, const lxdcs* to) {
  return [=, &from](void* out, size_t size, const ub1** in, size_t* length, ub4 flags) {
    return lxXmlCvEsc(out, to, size, in, from.charset(), length, flags, from.glo());
  };
}

// The character data of <a>content</a>, as expat reads it.
std::string parsed(const std::string& content) {
  std::string text;
  const std::string document = "<a>" + content + "</a>";
  XML_Parser parser = XML_ParserCreate("UTF-8");
  XML_SetUserData(parser, &text);
  // Expat may deliver one run of text in several calls, so each part is appended. The lambda
  // captures nothing, as expat takes a plain function pointer, and reaches the string through the
  // user data.
  XML_SetCharacterDataHandler(parser, [](void* data, const char* part, int length) {
    static_cast<std::string*>(data)->append(part, length);
  });
  EXPECT_EQ(XML_Parse(parser, document.data(), document.size(), true), XML_STATUS_OK);
  XML_ParserFree(parser);
  return text;
}

struct Set {
  std::string name;
  std::string sample;  // of what it holds beyond ASCII
};

// The tests below run once for each Set, with a locale that names only the character set and
// leaves language and territory out.
class EverySet : public testing::TestWithParam<Set> {
 protected:
  // Encodes text into the set under test, rewrites it with every pairing of step and room, and
  // compares the decoded result. The default steps give 12 runs. A step of 1 splits every
  // character of more than one byte, and the small rooms fill up at different points of the
  // output.
  void expect_rewritten(const Escaper& escape, const std::string& text, const std::string& expected,
                        std::initializer_list<size_t> steps = {1, 5, 1000}) {
    for (const size_t step : steps) {
      for (const size_t room : {20, 21, 23, 1000}) {
        const std::string result = in_pieces(locale_, escape, locale_.encode(text), step, room);
        ASSERT_EQ(locale_.decode(result), expected) << step << " " << room;
      }
    }
  }

  const Locale locale_{"." + GetParam().name};
  const std::string sample_ = GetParam().sample;
};

TEST_P(EverySet, EscapesMarkup) {
  // No flag asks for the carriage return, so it is expected unchanged while tab and line feed
  // become references.
  const ub4 flags = LX_XML_ESCAPE_TAB | LX_XML_ESCAPE_LINE_FEED;
  expect_rewritten(by_handle(lxXmlGEntEsc, locale_, flags),
                   "a<" + sample_ + "&\"'>\t\n\r" + sample_,
                   "a&lt;" + sample_ + "&amp;&quot;&apos;&gt;&#x9;&#xA;\r" + sample_);
}

TEST_P(EverySet, UnescapesWhatIsAReferenceAndNothingElse) {
  // Each of these must survive as it stands: an unknown name, a number just above the last code
  // point 0x10FFFF, a letter among decimal digits, a capital X, a sign, a long name and a bare
  // ampersand.
  const std::string others = "&b; &#x110000; &#12a; &#X41; &#+65; &toolongname; &";
  expect_rewritten(by_handle(lxXmlGEntUnEsc, locale_), sample_ + "&amp;&#65;&#x42;&lt;" + others,
                   sample_ + "&AB<" + others, {1000});
  // Characters that ASCII lacks come out as references, é as &#xe9; for example. The result is
  // plain ASCII, so it can be encoded into the set under test and unescaped back to the sample.
  const std::string references = in_pieces(
      locale_, converter(locale_, locale_.charset(LX_CHARSET_US7ASCII)), locale_.encode(sample_));
  if (GetParam().name == "GB18030") return;  // which the converter refuses
  expect_rewritten(by_handle(lxXmlGEntUnEsc, locale_), references, sample_, {1000});
}

TEST_P(EverySet, BreaksUpSectionEnds) {
  // Only the > of a ]]> is replaced. Of the three brackets at the start the last two belong to the
  // end mark, while ]> and ]] before a space are left alone. The closing ]] might begin an end
  // mark, but the last piece settles that it does not.
  expect_rewritten(by_handle(lxXmlCDataEsc, locale_), "]]]>" + sample_ + "]>]] ]]>x]]",
                   "]]]&gt;" + sample_ + "]>]] ]]&gt;x]]");
}

TEST_P(EverySet, ReferencesForbiddenCharacters) {
  // This call takes the character set where others take the locale handle, so by_handle does not
  // fit.
  const Escaper escape = [&](void* out, size_t size, const ub1** in, size_t* length, ub4 flags) {
    return lxXmlCharRefEsc(out, size, in, length, flags, locale_.charset(), locale_.glo());
  };
  // XML 1.0 allows the tab but not U+0001, so only the latter becomes a reference. The < stays, as
  // this call does not escape markup.
  expect_rewritten(escape, "\t" + sample_ + "\x01<" + sample_, "\t" + sample_ + "&#x1;<" + sample_);
}

TEST_P(EverySet, ConvertsSoThatAParserGetsTheTextBack) {
  const Locale source(".UTF8");
  // Pieces of 7 bytes cut through characters of three and four bytes. What the target set lacks
  // arrives as a reference, which the parser resolves, so the full text comes back even from a
  // small set.
  const std::string text = "<😀&> " + real_text("ja", 500) + real_text("fr", 500) + "日本";
  const std::string result =
      in_pieces(source, converter(source, locale_.charset()), source.encode(text), 7, 23);
  if (GetParam().name == "GB18030") {
    EXPECT_EQ(source.status(), LX_STATUS_COPIED_UNCONVERTED);
  } else {
    EXPECT_EQ(parsed(locale_.decode(result)), text);
  }
}

TEST_P(EverySet, ConvertsIdentifiersBothWays) {
  const auto convert = [&](const std::string& text, ub4 flags) {
    const ExactBuffer in(locale_.encode(text));
    // The call without output returns the size the result needs. The second call gets a buffer of
    // exactly that size and must fill it.
    const ExactBuffer out(
        lxXmlIdConv(nullptr, 0, in.data(), in.size(), flags, locale_.handle(), locale_.glo()));
    EXPECT_EQ(lxXmlIdConv(out.data(), out.size(), in.data(), in.size(), flags, locale_.handle(),
                          locale_.glo()),
              out.size());
    return locale_.decode(out.text());
  };
  if (GetParam().name == "GB18030") {
    EXPECT_EQ(convert("a", LX_XML_ENCODE), "");
    EXPECT_EQ(locale_.status(), LX_XML_STATUS_CHARSET_REFUSED);
    return;
  }
  // A digit cannot begin a name and a space cannot be in one, so both are escaped. The underscore
  // before a stays, but the one before x becomes _x005F_, or decoding could take it for the start
  // of an escape.
  EXPECT_EQ(convert("1 _a_x:.", LX_XML_ENCODE), "_x0031__x0020__a_x005F_x:.");
  // Full escaping also puts _xFFFF_ before a name that begins with xml in any case, and escapes
  // the colon. Decoding drops the prefix again, as the round trips below show.
  EXPECT_THAT(convert("XmL:a", LX_XML_ENCODE | LX_XML_FULL_ESCAPING),
              testing::StrCaseEq("_xFFFF_XmL_x003A_a"));
  for (const std::string& name : {sample_ + " " + sample_, "xml" + sample_}) {
    EXPECT_EQ(convert(convert(name, LX_XML_ENCODE | LX_XML_FULL_ESCAPING), LX_XML_DECODE), name);
  }
}

// The samples hold characters that a search by bytes would misread. In Shift JIS, ゾ is 83 5D and
// 5D alone is a bracket, so ゾ followed by ]> has the bytes of ]]> without being a section end.
INSTANTIATE_TEST_SUITE_P(Xml, EverySet,
                         testing::Values(Set{"ISO-8859-1", "é§"}, Set{"IBM037", "é§"},
                                         Set{"IBM1026", "Ü§"}, Set{"SHIFT-JIS", "評、ゾ"},
                                         Set{"GB18030", "中😀"}, Set{"IBM930", "日、本"},
                                         Set{"AL32UTF8", "é€😀"}, Set{"UTF8", "é€😀"},
                                         Set{"UTFE", "é€😀"}, Set{"AL16UTF16", "…😀"}));

TEST(Escape, AMalformedCharacterIsKeptAndHidesNoMarkup) {
  const Locale utf8(".AL32UTF8");
  // E0 announces a character of three bytes, but < cannot continue it. The stray byte is kept and
  // the < after it is still escaped.
  EXPECT_EQ(in_pieces(utf8, by_handle(lxXmlGEntEsc, utf8), "\xE0<b>\xE0 b"), "\xE0&lt;b&gt;\xE0 b");
  // Taken by themselves, 98 and the bracket after it could form one character, which would hide
  // the section end. After the broken start 89 30 the end must be escaped all the same.
  const Locale chinese(".GB18030");
  EXPECT_EQ(in_pieces(chinese, by_handle(lxXmlCDataEsc, chinese), "\x89\x30<\x98]]>"),
            "\x89\x30<\x98]]&gt;");
}

TEST(Escape, AHighSurrogateThatEndsTheLastPieceIsReferenced) {
  const Locale utf16(".AL16UTF16");
  // The length is given because the text holds zero bytes: 00 61 is the letter a, and D8 00 is a
  // high surrogate without its partner.
  const std::string text("\0a\xD8\0", 4);
  const Escaper escape = [&](void* out, size_t size, const ub1** in, size_t* length, ub4 flags) {
    return lxXmlCharRefEsc(out, size, in, length, flags, utf16.charset(), utf16.glo());
  };
  EXPECT_EQ(utf16.decode(in_pieces(utf16, escape, text)), "a&#xd800;");
  EXPECT_EQ(utf16.status(), LX_STATUS_OK);
  EXPECT_EQ(in_pieces(utf16, converter(utf16, utf16.charset(LX_CHARSET_US7ASCII)), text),
            "a&#xd800;");
}

TEST(Escape, HoldsBackBracketsAndReportsCounts) {
  const Locale ascii;
  char out[16];
  const auto* in = reinterpret_cast<const ub1*>("]]>a]]");
  size_t left = 6;
  // The section end becomes ]]&gt; of 6 bytes, which does not fit into 5. Nothing is written or
  // read, so the same input can be offered again.
  EXPECT_EQ(lxXmlCDataEsc(out, 5, &in, &left, 0, ascii.handle(), ascii.glo()), 0);
  EXPECT_EQ(ascii.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  // Four bytes are read and ]]&gt;a is written, 7 bytes in all. The final ]] is held back because
  // this is not the last piece and the next one could start with >.
  EXPECT_EQ(lxXmlCDataEsc(out, 16, &in, &left, 0, ascii.handle(), ascii.glo()), 7);
  EXPECT_EQ(ascii.status(), LX_STATUS_OK);
  EXPECT_EQ(left, 2U);
  EXPECT_EQ(ascii.results().lxlocbrd, 4U);
  EXPECT_EQ(ascii.results().lxloccwr, 7U);
  EXPECT_EQ(lxXmlGEntEsc2(out, 16, &in, &left, 0, ascii.charset(LX_CHARSET_UTF16), ascii.handle(),
                          ascii.glo()),
            -1);
  EXPECT_EQ(ascii.status(), LX_STATUS_BAD_CHARSET);
}

TEST(Escape, AnEmptyPieceClosesTheOutputIfThereIsRoom) {
  const Locale utf8(".AL32UTF8");
  const Escaper convert = converter(utf8, utf8.charset(LX_CHARSET_IBM930));
  for (const ub4 closing : {LX_XML_LAST_PIECE, LX_XML_CLOSE_IF_ROOM}) {
    ub1 out[8];
    const auto* in = reinterpret_cast<const ub1*>("日");
    size_t left = 3;
    // The three bytes of 日 in UTF-8 become a shift-out byte and two bytes of the character. The
    // output is left in double-byte mode, and the empty piece that follows only has to add the
    // shift-in byte 0F.
    EXPECT_EQ(convert(out, 8, &in, &left, 0), 3);
    EXPECT_EQ(convert(out, 0, &in, &left, closing), 0);
    EXPECT_EQ(utf8.status(), LX_STATUS_OUTPUT_TOO_SMALL);
    EXPECT_EQ(convert(out, 1, &in, &left, closing), 1);
    EXPECT_EQ(out[0], 0x0F);
  }
}

TEST(Escape, ATextThatEndsInDoubleByteModeLeavesTheNextAlone) {
  const Locale source(".IBM930");
  const Escaper convert = converter(source, source.charset(LX_CHARSET_AL32UTF8));
  ub1 out[8];
  const auto next_text = [&] {
    // In single-byte mode these two bytes are A and B. If double-byte mode were carried over from
    // the text before, they would be read as one character.
    const auto* in = reinterpret_cast<const ub1*>("\xC1\xC2");
    size_t left = 2;
    return std::string(out, out + convert(out, 8, &in, &left, LX_XML_LAST_PIECE));
  };
  for (const ub4 flags : {LX_XML_LAST_PIECE, 0U}) {
    const auto* in = reinterpret_cast<const ub1*>("\x0E\x45\x66");
    size_t left = 3;
    EXPECT_EQ(convert(out, 8, &in, &left, flags), 3);
    // A text can also be ended by an empty last piece, which must reset the mode just as the flag
    // on its own last bytes does.
    if (flags == 0) convert(out, 8, &in, &left, LX_XML_LAST_PIECE);
    EXPECT_EQ(next_text(), "AB") << flags;
  }
}

TEST(Reference, LimitsDifferByKindOfSet) {
  const Locale ascii;
  size_t length = 0;
  const auto match = [&](auto* function, std::string_view text) {
    const ExactBuffer in(text);
    return function(in.data(), in.size(), &length, LX_XML_ROW_ASCII, ascii.handle(), ascii.glo());
  };
  // This function gives back a number one above the last code point, a reference that
  // lxXmlGEntUnEsc leaves untouched in the test above. The length counts the whole reference, from
  // & to the semicolon.
  EXPECT_EQ(match(lxXmlMatchRefSingle, "&#x110000;"), 0x110000U);
  EXPECT_EQ(length, 10U);
  // Eight digits are too many for the first function, even though the value is only 65, while
  // lxXmlMatchRef accepts them. Neither kind of leniency extends to a missing semicolon.
  EXPECT_EQ(match(lxXmlMatchRefSingle, "&#00000065;"), LX_XML_NO_REFERENCE);
  EXPECT_EQ(match(lxXmlMatchRef, "&#00000065;"), 65U);
  EXPECT_EQ(match(lxXmlMatchRef, "&#65"), LX_XML_NO_REFERENCE);
}

TEST(Reference, HasNoDigitsOfOtherScripts) {
  const Locale utf16(".AL16UTF16");
  // The digits are full-width forms, which XML does not allow in a reference. Only the ASCII
  // reference added below may turn into A.
  const std::string text = "&#６５; &#x４１; ";
  EXPECT_EQ(utf16.decode(in_pieces(utf16, by_handle(lxXmlGEntUnEsc, utf16),
                                   utf16.encode(text + "&#65;"), 1000, 1000)),
            text + "A");
}

TEST(SectionEnd, SharesItsAreaWithTheConversionThatFeedsIt) {
  const Locale utf8(".AL32UTF8");
  const lxdcs* chinese = lxhci2h(LX_CHARSET_ISO_2022_CN, utf8.glo());
  // The first piece designates the member that the last one invokes.
  const std::string_view pieces[] = {"\x1B$)G\016D!\017", ">a", "]]", ">", "\016D!\017"};
  std::string result;
  for (const std::string_view& piece : pieces) {
    // The loop variable has to be a reference, since the last piece is recognised by its address
    // in the array.
    const bool last = &piece == std::end(pieces) - 1;
    ub1 converted[8];
    ub1 escaped[8];
    const auto* in = reinterpret_cast<const ub1*>(piece.data());
    ub4 length = piece.size();
    // Converting and escaping take turns on one global area, so neither may upset what the other
    // keeps there between pieces. The section end is split between the third and fourth pieces and
    // must still be found.
    size_t left = lxgcvp(converted, utf8.charset(), sizeof converted, &in, chinese, &length,
                         last ? LXG_PIECE_LAST : LXG_PIECE_MORE, utf8.glo());
    in = converted;
    const sb4 written = lxXmlCDataEsc(escaped, sizeof escaped, &in, &left,
                                      last ? LX_XML_LAST_PIECE : 0, utf8.handle(), utf8.glo());
    result.append(escaped, escaped + written);
  }
  EXPECT_EQ(result, "一>a]]&gt;一");
}

TEST(SectionEnd, IsNotFoundInSoundTextAfterAMalformedCharacter) {
  const Locale locale(".SHIFT-JIS");
  // 83 5D is the single character ゾ, so only one bracket stands before the > and nothing is to be
  // escaped. The malformed start must not change how this later text is read.
  const std::string text = "\x85\x40 \x83]]>";
  EXPECT_EQ(in_pieces(locale, by_handle(lxXmlCDataEsc, locale), text), text);
}

TEST(Identifier, StopsWhereItCannotGoOn) {
  using namespace std::string_literals;
  const Locale utf8(".AL32UTF8");
  // Here size is the room for output and read is the count of input bytes taken. A bad or cut
  // escape stops the call before its underscore, so a_x00G0_b yields a and a count of 1. A space
  // needs the 7 bytes of _x0020_, but only 6 are left after a. With LX_TEXT_NUL_ENDED the input
  // ends at its NUL, and the output's own NUL gets its place first, even when no text fits.
  const struct {
    std::string text;
    ub4 flags;
    size_t size;
    std::string expected;
    ub4 status;
    size_t read;
  } kCases[] = {
      {"a_x00G0_b", LX_XML_DECODE, 20, "a", LX_XML_STATUS_BAD_ESCAPE, 1},
      {"_x00110000_", LX_XML_DECODE, 20, "", LX_XML_STATUS_BAD_ESCAPE, 0},
      {"ab_x00", LX_XML_DECODE, 20, "ab", LX_STATUS_OK, 2},
      {"a b", LX_XML_ENCODE, 7, "a", LX_STATUS_OUTPUT_TOO_SMALL, 1},
      {"ab\0cd"s, LX_XML_ENCODE | LX_TEXT_NUL_ENDED, 20, "ab\0"s, LX_STATUS_OK, 3},
      {"ab", LX_XML_ENCODE | LX_TEXT_NUL_ENDED, 1, "\0"s, LX_STATUS_OUTPUT_TOO_SMALL, 0},
      {"ab", 0, 20, "", LX_XML_STATUS_NO_DIRECTION, 0},
  };
  for (const auto& each : kCases) {
    const ExactBuffer in(each.text);
    const ExactBuffer out(each.size);
    EXPECT_EQ(out.text(lxXmlIdConv(out.data(), out.size(), in.data(), in.size(), each.flags,
                                   utf8.handle(), utf8.glo())),
              each.expected);
    EXPECT_EQ(utf8.status(), each.status) << each.text;
    EXPECT_EQ(utf8.results().lxlocbrd, each.read) << each.text;
  }
}

TEST(Identifier, InUtf16) {
  const Locale locale;
  const lxuctx* context = lxuCvtToCtx(locale.handle(), locale.glo());
  const auto convert = [&](std::u16string_view text, ub4 flags) {
    std::u16string out(40, u'?');
    // The count returned is one more than the length of the text, so one is taken off.
    out.resize(lxuXmlIdConv(context, reinterpret_cast<lxuchar*>(out.data()), out.size(),
                            reinterpret_cast<const lxuchar*>(text.data()), text.size(), flags) -
               1);
    return out;
  };
  // The pair D834 DD1E is the code point 1D11E, which needs the form with eight digits. A
  // surrogate on its own gets four.
  EXPECT_EQ(convert(u"é𝄞\xD800", LX_XML_ENCODE), u"é_x0001D11E__xD800_");
  EXPECT_EQ(convert(u"_xFFFF_é_x0001D11E_", LX_XML_DECODE), u"é𝄞");
  // The first has eight digits for a value that fits into four, and the second has no underscore
  // after its four digits. Both stop after the a.
  for (const char16_t* bad : {u"a_x00000041_", u"a_x0041xxxxxxx"}) {
    EXPECT_EQ(convert(bad, LX_XML_DECODE), u"a");
    EXPECT_EQ(locale.status(), LX_XML_STATUS_BAD_ESCAPE);
  }
}

TEST(SingleByteSets, AreConvertedFromAPlainText) {
  const Locale latin(".ISO-8859-1");
  const ExactBuffer in("<\xE9>");
  const ExactBuffer out(20);
  // This call takes its input by value and whole, so the count of bytes read can only be seen in
  // the results. Without a target set the text is copied as it is, markup included.
  const auto convert = [&](const lxdcs* to) {
    return out.text(lxXmlCvEscSingle(out.data(), out.size(), in.data(), in.size(),
                                     LX_XML_ESCAPE_GREATER_THAN, to, latin.charset(), latin.glo()));
  };
  EXPECT_EQ(convert(latin.charset("US7ASCII")), "&lt;&#xe9;&gt;");
  EXPECT_EQ(latin.results().lxlocbrd, 3U);
  EXPECT_EQ(convert(nullptr), "<\xE9>");
  EXPECT_EQ(latin.status(), LX_STATUS_COPIED_UNCONVERTED);
}

}  // namespace
}  // namespace tessel::test
