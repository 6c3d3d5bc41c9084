// The laws of support/conversion_laws.h, over every set.
#include <unicode/ucnv.h>

#include <map>

#include "cases.h"
#include "support/conversion_laws.h"

namespace tessel::test {
namespace {

constexpr std::u16string_view kSample = u"a<é€ЖΩשبก日本ア한乂😀𠄌~{b>";

std::string in_set(ub2 set, std::u16string_view text) {
  return convert_text(kNative, set, {reinterpret_cast<const char*>(text.data()), 2 * text.size()});
}

// In the last one, nothing but the limit of the source meets each surrogate pair.
constexpr Cutting kCuttings[] = {{1, 1, {1, 1}}, {2, 3, {2, 9}}, {3, 4, {9, 1}},
                                 {5, 2, {3, 2}}, {99, 5, {}},    {99, 99, {1, 9}}};

void check_pair(ub2 from, ub2 to) {
  const std::string text = in_set(from, kSample);
  const std::u16string source = read_text(from, text);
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
        ADD_FAILURE() << broken.what() << ": " << from << " to " << to << ", way " << number << ", "
                      << cutting.piece << " into " << cutting.room;
        break;
      }
    }
  }
}

// One set of each kind, against all.
class EveryPair : public testing::TestWithParam<ub2> {};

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
  ASSERT_GT(convertible_sets().size(), 80U);
  for (const ub2 set : convertible_sets()) check_pair(set, set);
}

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

TEST(Laws, ACountOfCharactersBoundsWhatIsRead) {
  for (const ub2 set : convertible_sets()) {
    if (has_escapes(set) || set == kNative) continue;
    Conversion conversion(set, kNative);
    std::u16string text;
    for (ub4 count = 1; count <= 50; ++count) {
      text += count <= 20 ? u'a' : u"é日Жa"[count % 4];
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

std::u16string read_by_icu(const char* name, const std::string& text) {
  UErrorCode error = U_ZERO_ERROR;
  const icu::LocalUConverterPointer converter(ucnv_open(name, &error));
  std::u16string units(text.size(), u'\0');
  units.resize(ucnv_toUChars(converter.getAlias(), units.data(), units.size(), text.data(),
                             text.size(), &error));
  EXPECT_TRUE(U_SUCCESS(error)) << name;
  return units;
}

TEST(Laws, NoTextSwitchesTheSetThatCarriesIt) {
  const std::map<ub2, const char*> icu_names = {
      {kIbm930, "ibm-930"},    {kJisFull, "JIS7"},      {kJisKana, "JIS7"},     {kHz, "HZ"},
      {kIsoKr, "ISO-2022-KR"}, {kIsoCn, "ISO-2022-CN"}, {kIsoJp, "ISO-2022-JP"}};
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
        EXPECT_TRUE(converted.replaced || result == text);
        if (!has_state(set)) continue;
        EXPECT_TRUE(keeps_plain_characters(text, read_by_icu(icu_names.at(set), converted.bytes)));
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
