// The laws of support/conversion_laws.h, over every set.
#include <unicode/ucnv.h>

#include <map>
#include <random>

#include "cases.h"
#include "support/conversion_laws.h"

namespace tessel::test {
namespace {

// Mixes scripts, half of which any one legacy set may lack, with two characters that need
// surrogate pairs, the markup signs that matter in XML, and "~{", which opens a shift in HZ.
constexpr std::u16string_view kSample = u"a<é€ЖΩשبก日本ア한乂😀𠄌~{b>";

// Goes through native UTF-16, two bytes to a unit. What the set lacks is already replaced here, so
// the result is a text the set can hold.
std::string in_set(ub2 set, std::u16string_view text) {
  return convert_text(kNative, set, {reinterpret_cast<const char*>(text.data()), 2 * text.size()});
}

// In the last one, nothing but the limit of the source meets each surrogate pair.
constexpr Cutting kCuttings[] = {{1, 1, {1, 1}}, {2, 3, {2, 9}}, {3, 4, {9, 1}},
                                 {5, 2, {3, 2}}, {99, 5, {}},    {99, 99, {1, 9}}};

// Runs each way of converting that the pair offers under every cutting. The measure is the text as
// `from` holds it, not the sample, since characters may have been lost on the way into `from`.
void check_pair(ub2 from, ub2 to) {
  const std::string text = in_set(from, kSample);
  const std::u16string source = read_text(from, text);
  // If `to` lacks some of the characters, the text cannot come back the same, and only the general
  // laws and a complete read are required.
  const bool holds_all = read_text(to, in_set(to, source)) == source;
  for (int number = 0; number < kWays; ++number) {
    const auto way = static_cast<Way>(number);
    if (!is_offered(way, from, to)) continue;
    for (const Cutting& cutting : kCuttings) {
      try {
        const Converted converted = check_conversion_laws(way, from, to, text, cutting);
        require(converted.status == LX_STATUS_OK && converted.read == text.size(), "it stops");
        require(!holds_all || read_text(to, converted.bytes) == source, "the text changes");
      } catch (const std::exception& broken) {
        // A broken law arrives as an exception. It is recorded with its pair, and the rest of the
        // cuttings for this way are skipped, while the next way still runs.
        ADD_FAILURE() << broken.what() << ": " << from << " to " << to << ", way " << number << ", "
                      << cutting.piece << " into " << cutting.room;
        break;
      }
    }
  }
}

// One set of each kind, against all.
class EveryPair : public testing::TestWithParam<ub2> {};

// Each listed set is tried as source and as destination against all the others, which is far less
// work than all pairs.
TEST_P(EveryPair, NothingIsLostHoweverItIsCut) {
  for (const ub2 set : convertible_sets()) {
    check_pair(set, GetParam());
    check_pair(GetParam(), set);
  }
}

INSTANTIATE_TEST_SUITE_P(Laws, EveryPair,
                         testing::Values(kLatin1, kEucJp, kIbm930, kGb18030, kCesu, kUtfe, kUtf8,
                                         kNative, kBig, kLittle, kJisKana, kIsoCn));

TEST(Laws, EverySetIsCopiedHoweverItIsCut) {
  // An empty or shortened list would let the loop below pass without checking much.
  ASSERT_GT(convertible_sets().size(), 80U);
  for (const ub2 set : convertible_sets()) check_pair(set, set);
}

// The last character is a high surrogate without its partner, in the bytes of the source set. Sets
// that write surrogates separately may pass it on, so the laws must hold for a half as well.
TEST(Laws, ATextMayEndInsideASurrogatePair) {
  const auto expect_laws = [](Way way, ub2 from, ub2 to) {
    const std::string text = in_set(from, u"aé😀") + std::string(high_surrogate(from));
    for (const Cutting& cutting : kCuttings) {
      EXPECT_NO_THROW(check_conversion_laws(way, from, to, text, cutting))
          << from << " to " << to << ", " << cutting.piece << " into " << cutting.room;
    }
  };
  for (const Way way : {Way::kPieces, Way::kCountedPieces}) {
    for (const ub2 from : {kNative, kBig, kLittle, kCesu}) {
      for (const ub2 to : {kNative, kBig, kLittle, kCesu, kUtf8}) {
        ASSERT_TRUE(writes_half(way, from, to));
        expect_laws(way, from, to);
      }
    }
  }
}

// Not in XML, where a reference comes back as the same character.
TEST(Laws, WhatASetLacksIsWrittenWithWhatIsLikeIt) {
  constexpr ub2 kCp1258 = 45;
  constexpr ub2 kWindows31j = 838;
  constexpr ub2 kGb2312 = 850;
  // Each row gives a text, a target that lacks one of its characters, and what reading the result
  // returns. The full-width hyphen and the minus sign, or the two wave dashes, stand in for each
  // other. For Vietnamese, one letter becomes a letter and a combining mark.
  const struct {
    std::u16string_view text;
    ub2 to;
    std::u16string_view result;
  } cases[] = {
      {u"４－２－８", kEucJp, u"４−２−８"},
      {u"４－２－８", kIsoJp, u"４−２−８"},
      {u"４－２－８", kJisKana, u"４−２−８"},
      {u"10～12", kShiftJis, u"10〜12"},
      {u"10〜12", kWindows31j, u"10～12"},
      {u"¥100", kWindows31j, u"￥100"},
      {u"中国——美国", kGb2312, u"中国――美国"},
      {u"中国——美国", kHz, u"中国――美国"},
      {u"約翰‧史密斯", kEucTw, u"約翰・史密斯"},
      {u"‧—", kIsoCn, u"・—"},  // the second member set has the dash itself
      {u"Tiếng Việt", kCp1258, u"Tiê\u0301ng Viê\u0323t"},
  };
  for (const auto& test : cases) {
    for (const ub2 from : {kUtf8, kCesu, kNative, kBig, kLittle}) {
      const std::string text = in_set(from, test.text);
      for (int number = 0; number < kWays; ++number) {
        const auto way = static_cast<Way>(number);
        if (!is_offered(way, from, test.to)) continue;
        // The XML ways write a reference for a missing character and report a replacement. The
        // other ways write the similar character and report none. The laws are checked for both
        // before the loop moves on.
        const bool refers =
            way == Way::kXmlPieces || way == Way::kXmlFixedPieces || way == Way::kXmlResumed;
        for (const Cutting& cutting : kCuttings) {
          Converted converted;
          ASSERT_NO_THROW(converted = check_conversion_laws(way, from, test.to, text, cutting))
              << from << " to " << test.to << ", way " << number;
          EXPECT_EQ(converted.replaced, refers);
          if (refers) continue;
          EXPECT_EQ(read_text(test.to, converted.bytes), test.result) << from;
          if (way == Way::kStream || way == Way::kStreamOfCharacters) continue;
          // The count is that of the result, not of the source: the Vietnamese text grows from 10
          // characters to 12.
          EXPECT_EQ(converted.characters, test.result.size()) << from << " way " << number;
        }
      }
    }
  }
}

// The set lacks ã and could only spell it as two bytes, a letter and a mark. Between two
// single-byte sets it becomes one question mark instead, so three bytes stay three.
TEST(Laws, ATextOfSingleBytesNeverGrowsInAnotherSuchSet) {
  const Converted converted = Conversion(kLatin1, 45).whole("S\xE3o");
  EXPECT_EQ(converted.bytes, "S?o");
  EXPECT_TRUE(converted.replaced);
}

// A room of 2 holds one unit, so each call stops within the run and the next begins at a
// continuation byte with no lead before it. It must still give one replacement for each byte.
TEST(Laws, StrayContinuationBytesAreReplacedWhereverTheTextIsResumed) {
  for (const ub2 from : {kUtf8, kCesu}) {
    for (const ub2 to : {kNative, kBig}) {
      for (const Way way : {Way::kResumed, Way::kCountedResumed, Way::kXmlResumed}) {
        EXPECT_NO_THROW(check_conversion_laws(way, from, to, "a\x80\x80\x80\x80", {99, 2, {}}))
            << from << " to " << to;
      }
    }
  }
}

// True for sets read byte by byte without shifts or escapes, where a damaged byte cannot change
// the meaning of all that follows.
bool is_in_bytes(ub2 set) {
  return !has_state(set) && set != kNative && set != kBig && set != kLittle;
}

// What looks like a lead byte is a letter of another set as often as not.
TEST(Laws, DamageCostsOneCharacterInEverySet) {
  for (const ub2 set : convertible_sets()) {
    // The texts below are spelled in ASCII bytes, so a set that writes "a" otherwise is left out.
    if (!is_in_bytes(set) || set == kUtfe || in_set(set, u"a") != "a") continue;
    for (int lead = 0x80; lead <= 0xFF; ++lead) {
      // With 128 lead bytes and 117 neighbours this makes 14976 texts for each set.
      for (char neighbour = '\n'; neighbour <= '~'; ++neighbour) {
        const std::string text = {'<', static_cast<char>(lead), neighbour, '4', '>', 'z'};
        ASSERT_NO_THROW(check_damage_stays(set, text)) << set << ": " << to_hex(text);
      }
      // The comma stands directly after the suspect byte, and digits, quotes and a tag follow, so
      // anything swallowed beyond that byte shows up as a difference.
      const std::string text = std::string("caf") + static_cast<char>(lead) + ",42 \"x\"</a>";
      for (const Way way : {Way::kPieces, Way::kCountedPieces, Way::kStream, Way::kResumed,
                            Way::kCountedResumed, Way::kXmlPieces, Way::kXmlResumed}) {
        Converted converted;
        ASSERT_NO_THROW(converted = check_conversion_laws(way, set, kBig, text, {2, 3, {3, 2}}))
            << set << ": " << lead;
        std::u16string result = read_text(kBig, converted.bytes);
        // The XML ways spell the replacement character as this reference of eight characters.
        // Folding it back into one keeps the positions below the same for every way.
        constexpr std::u16string_view kReference = u"&#xfffd;";
        if (result.substr(3, kReference.size()) == kReference) {
          result.replace(3, kReference.size(), u"�");
        }
        ASSERT_EQ(result.substr(0, 3), u"caf") << set << ": " << lead;
        // Exactly one character, at index 3, may stand for the suspect byte. All that follows it
        // must be unchanged.
        ASSERT_EQ(result.substr(4), u",42 \"x\"</a>") << set << ": " << lead;
        // In some sets the byte is a letter, and then no replacement may be reported.
        ASSERT_EQ(converted.replaced, result[3] == 0xFFFD) << set << ": " << lead;
      }
    }
  }
}

// The first byte that cannot go on with a character begins the next.
TEST(Laws, DamageGivesBackWhatFollowsIt) {
  // In E2 82 E8 AA 9E the E8 cannot continue the first character, so E2 82 becomes one replacement
  // and E8 AA 9E is read whole. In GB18030, E9 34 81 2C costs only E9 and 81, and gives back the 4
  // and the comma. For the sets with shifts, a half character before a shift, an escape or a line
  // feed costs one replacement, and the sequence still takes effect.
  const struct {
    ub2 set;
    const char* bytes;
    std::u16string_view text;
  } cases[] = {
      {kUtf8, "E2 82 E8 AA 9E", u"�語"},
      {kUtf8, "F0 9F 98 F0 9F 98 80", u"�😀"},
      {kUtf8, "ED A0 80 C0 AF", u"�����"},
      {kCesu, "ED A0 ED A0 BD ED B8 80", u"�😀"},
      {kCesu, "F0 9F 41", u"��A"},
      {kUtfe, "DC C1", u"�A"},
      {kUtfe, "DC 41 41 41 C1", u"����A"},
      {kUtfe, "B8 C1", u"�A"},
      {kEucJp, "A4 8E B1", u"�ｱ"},
      {kEucJp, "8F B0 41", u"�A"},
      {kEucTw, "8E A2 A1 41", u"�A"},
      {kShiftJis, "FC 6C", u"�l"},
      {kShiftJis, "82 FD 82 A0", u"��あ"},
      {kGb18030, "E9 34 32", u"�42"},
      {kGb18030, "E9 34 81 2C", u"�4�,"},
      {kGb18030, "84 31 A5 30 41", u"�A"},
      {kEucKr, "B0 0A B0 A1", u"�\n가"},
      {kBig, "D8 3D 00 41",
       u"\xD83D"
       u"A"},
      {kLittle, "3D D8 41 00",
       u"\xD83D"
       u"A"},
      {kIbm930, "0E 44 81 44 0F C1", u"あ�A"},
      {kIbm930, "0E 25 44 81 0F", u"�あ"},
      {kIsoJp, "1B 24 42 30 1B 28 42 41", u"�A"},
      {kIsoJp, "1B 24 42 30 0A 30 21 1B 28 42", u"�\n亜"},
      {kIsoKr, "1B 24 29 43 0E 30 0F 41", u"�A"},
      {kJisFull, "1B 24 42 30 0A 30 21 1B 28 42", u"�\n亜"},
  };
  for (const auto& test : cases) {
    const std::string text = from_hex(test.bytes);
    EXPECT_EQ(read_text(test.set, text), test.text) << test.set << ": " << test.bytes;
    for (const Way way : {Way::kPieces, Way::kCountedPieces, Way::kStream, Way::kXmlPieces}) {
      // A copy within the set and a true conversion must both obey the laws on damaged text.
      for (const ub2 to : {test.set, kBig}) {
        if (!is_offered(way, test.set, to)) continue;
        for (const Cutting& cutting : kCuttings) {
          EXPECT_NO_THROW(check_conversion_laws(way, test.set, to, text, cutting))
              << test.set << " to " << to << ": " << test.bytes;
        }
      }
    }
  }
}

// An independent decoder to compare with. The pointer class closes the converter when the function
// returns.
std::u16string read_by_icu(const char* name, const std::string& text) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::LocalUConverterPointer converter(ucnv_open(name, &error));
  // No input used here yields more units than it has bytes, so this is room enough. The call
  // returns the true length, to which the string is cut.
  std::u16string units(text.size(), u'\0');
  units.resize(ucnv_toUChars(converter.getAlias(), units.data(), units.size(), text.data(),
                             text.size(), &error));
  EXPECT_TRUE(U_SUCCESS(error)) << name;
  return units;
}

TEST(Laws, DamagedUtf8ReadsAsOthersReadIt) {
  // The values lie at the edges of the UTF-8 rules: the second byte must be at least A0 after E0
  // and 90 after F0, and at most 9F after ED and 8F after F4. C1, F5 and FF never occur in valid
  // text.
  constexpr uint8_t kBytes[] = {'A',  0x80, 0x8F, 0x90, 0x9F, 0xA0, 0xBF, 0xC1, 0xC2,
                                0xE0, 0xE2, 0xED, 0xEF, 0xF0, 0xF1, 0xF4, 0xF5, 0xFF};
  // The fixed seed gives the same texts in every run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 20000; ++round) {
    std::string text(random() % 12, '\0');
    for (char& byte : text) byte = static_cast<char>(kBytes[random() % std::size(kBytes)]);
    // Something always follows a cut character, so the two decoders need not agree on how a text
    // ends.
    text += '.';
    ASSERT_EQ(read_text(kUtf8, text), read_by_icu("UTF-8", text)) << to_hex(text);
  }
}

// To look again at all of them after each would take hours.
TEST(Laws, ShiftBytesAndSequencesWithoutTextArePassedOnce) {
  // Each unit switches the state, or opens and closes it, without a character between.
  const struct {
    ub2 set;
    std::string unit;
  } cases[] = {{LX_CHARSET_IBM930, "\x0E"},
               {LX_CHARSET_IBM930, "\x0E\x0F"},
               {LX_CHARSET_HZ, "~{~}"},
               {LX_CHARSET_ISO_2022_KR, "\x0E\x0F"},
               {LX_CHARSET_ISO_2022_JP, "\x1B(J"},
               {LX_CHARSET_ISO_2022_JP, "\x1B$B\x1B(B"},
               {LX_CHARSET_JAPANESE_ESCAPED_1, "\x1B$B"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.set);
    // At two million bytes, work that grew with the square of the length would be noticed, while a
    // single pass is quick.
    std::string text;
    while (text.size() < 2'000'000) text += c.unit;
    EXPECT_EQ(convert_text(c.set, LX_CHARSET_AL32UTF8, text), "");
  }
}

// Four characters must be counted even where a set lacks the two kanji, as a replacement counts as
// one. The first cutting feeds single bytes, so none may be counted twice.
TEST(Laws, EverySetCountsItsCharacters) {
  for (const ub2 set : convertible_sets()) {
    const std::string utf8 = "a日本b";
    for (const Way way : {Way::kPieces, Way::kResumed}) {
      EXPECT_EQ(check_conversion_laws(way, kUtf8, set, utf8, kCuttings[0]).characters, 4U) << set;
    }
    const std::string text = convert_text(kUtf8, set, utf8);
    Conversion back(set, kUtf8);
    EXPECT_EQ(back.whole(text).characters, 4U) << set;
    EXPECT_EQ(back.piece(Conversion::kPlain, text, 20, LXG_PIECE_LAST).characters, 4U) << set;
  }
}

// The source grows from 1 to 50 characters, first all of one kind and then of mixed lengths.
TEST(Laws, ACountOfCharactersBoundsWhatIsRead) {
  for (const ub2 set : convertible_sets()) {
    if (has_escapes(set) || set == kNative) continue;
    Conversion conversion(set, kNative);
    std::u16string text;
    for (ub4 count = 1; count <= 50; ++count) {
      text += count <= 20 ? u'a' : u"é日Жa"[count % 4];
      // The call is given no length in bytes, so the count of characters alone has to stop it at
      // the end of the source. Its room of 100 units is never reached, and the number of units it
      // returns is doubled into bytes.
      const Converted converted =
          conversion.call(in_set(set, text), 200, [&](ub1* out, const ub1* in) {
            ub4 units = 100;
            ub4 characters = count;
            return 2 * lxgt2uc(reinterpret_cast<lxuchar*>(out), nullptr, &units, in,
                               conversion.from(), nullptr, &characters, LXG_PATH_CHOOSE,
                               conversion.glo());
          });
      ASSERT_EQ(converted.bytes.size(), 2 * count) << set;
      ASSERT_EQ(converted.status, 0U) << set;
    }
  }
}

TEST(Laws, NoTextSwitchesTheSetThatCarriesIt) {
  // Needed for every set with a state. The lookup below throws for one that is not listed.
  const std::map<ub2, const char*> icu_names = {
      {kIbm930, "ibm-930"},    {kJisFull, "JIS7"},      {kJisKana, "JIS7"},     {kHz, "HZ"},
      {kIsoKr, "ISO-2022-KR"}, {kIsoCn, "ISO-2022-CN"}, {kIsoJp, "ISO-2022-JP"}};
  // Texts that contain escape, shift and tilde sequences as characters. Written out unchanged,
  // they would make a reader switch sets and misread the markup after them.
  for (const std::u16string_view text :
       {u"\x1B$B<b>x", u"日\x1B(I<b>", u"日a\x0E<b>x", u"日\x0F本<b>", u"\x1B$*H\x1BN<b>",
        u"~{<b>x", u"日~}本x"}) {
    for (const ub2 set : convertible_sets()) {
      SCOPED_TRACE(set);
      for (const Way way : {Way::kPieces, Way::kResumed, Way::kXmlPieces}) {
        if (!is_offered(way, kUtf8, set)) continue;
        Converted converted;
        ASSERT_NO_THROW(
            converted = check_conversion_laws(way, kUtf8, set, in_set(kUtf8, text), {3, 9, {}}));
        const std::u16string result = read_text(set, converted.bytes);
        // A changed text is accepted only if the conversion reported a replacement.
        EXPECT_TRUE(converted.replaced || result == text);
        if (!has_state(set)) continue;
        // Reading the bytes with ICU as well shows that the plain characters survive for another
        // decoder, not just for the one that belongs to this converter.
        EXPECT_TRUE(keeps_plain_characters(text, read_by_icu(icu_names.at(set), converted.bytes)));
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
