// Orders that can be checked by eye, through every form of text.
#include <tesselcore/collation_multilingual.h>
#include <tesselcore/collation_uca.h>
#include <tesselcore/collation_wide.h>

#include "sorting.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

TEST(Order, LeavesNoEarlierStatus) {
  for (const char* sort : {"BINARY", "BINARY_CI", "GERMAN", "UCA1400_ROOT"}) {
    const Sorting sorting(sort);
    // Empty texts are included because a comparison can be decided there without weighing
    // anything, and the status must be cleared on that path too.
    for (const auto& [a, b] : {std::pair("a", "b"), {"", "a"}, {"a", ""}, {"", ""}}) {
      sorting.glo()->lxgloloc.lxlocerr = LX_STATUS_LOAD_FAILED;
      sorting.compare_bytes(a, b);
      EXPECT_EQ(sorting.status(), LX_STATUS_OK) << sort << ": " << a << ", " << b;
    }
  }
}

TEST(Order, FollowsTheLanguage) {
  // The accents of the cote words show the direction of the second level. Read forwards, coté and
  // côte first differ at the o, where côte has the accent, so coté comes first. The French sorts
  // read from the end, meet the é of coté first and put côte before it. Under UCA1400_ROOT
  // punctuation only breaks ties, _S4_VB ignores it completely, and with _VN it counts like a
  // letter, so "a_z" comes before "a-b" in spite of the z.
  const std::pair<const char*, const char*> chains[] = {
      {"BINARY_AI", "außen < Auswirkung < strasse = Straße < Straßen"},
      {"GERMAN", "1 < a < A < ä < a.b < ab < ab. < Ab < b < Masse < Maße < Mast"},
      {"GERMAN_CI", "a = A < ä = Ä < Masse = Maße"},
      {"GERMAN_AI", "a = A = ä = Ä < b"},
      {"GERMAN_DIN", "ad < ae < ä < af"},
      {"SWEDISH_AI", "a = á < z < å = Å < ä < ö"},
      {"DANISH", "A < a < z < ø < å < aa"},
      {"SPANISH_TRADITIONAL", "cz < ch = cH < Ch < CH < d < lz < ll < nz < ñ"},
      {"HUNGARIAN", "cz < cs < d < oz < ö < sz < t"},
      {"MULTILINGUAL", "ab < a-b < Ab < áb < ábc < cote < coté < côte < côté"},
      {"MULTILINGUAL_CI", "ab = a-b = AB. < áb"},
      {"MULTILINGUAL_AI", "ab = -ÁB < abc"},
      {"MULTILINGUAL_FRENCH", "cote < Cote < côte < coté < côté"},
      {"MULTILINGUAL_FRENCH_CI", "cote < côte < coté < côté"},
      {"MULTILINGUAL_FRENCH_AI", "cote = côté"},
      {"MULTILINGUAL_SPANISH", "cz < ch < Ch < d < nz < ñ"},
      {"UCA1400_ROOT", "a_b < a-b < ab < Ab < áb < abc < cote < coté < côte"},
      {"UCA1400_ROOT_VN", "a_z < a-b < ab"},
      {"UCA1400_ROOT_S4_VB", "a_b = a-b = ab < Ab"},
      {"UCA1400_ROOT_CI", "ab = A-B < áb"},
      {"UCA1400_ROOT_AI", "ab = ÁB < ss = ß"},
      {"UCA1400_CFRENCH", "cote < côte < coté < côté"},
      {"UCA1400_DANISH", "A < a < z < Å < å < aa"}};
  // The sets give these characters very different bytes, EBCDIC and both byte orders of UTF-16
  // among them. Each chain must hold in all of them, so the byte values cannot be what decides.
  for (const char* charset :
       {"ISO-8859-1", "IBM037", "AL32UTF8", "UTF8", "UTFE", "AL16UTF16", "AL16UTF16LE"}) {
    for (const auto& [sort, chain] : chains) {
      Sorting(sort, charset).expect_chain(chain);
    }
  }
}

TEST(Order, ReachesBeyondLatin1) {
  const std::pair<const char*, const char*> chains[] = {
      {"TURKISH_AI", "h < ı = I < i = İ"},
      {"HUNGARIAN_AI", "dy < dz = Ǆ < e"},
      {"GERMAN", "a\U00010000 < a\U00010400 < a\U00020400"},
      {"MULTILINGUAL", "é = e\u0301 < \U00010428 < \U00010400 < 一 < 丁 < \U00020000 < \U00020400"},
      {"MULTILINGUAL", "tắm < tằm < tấm < tầm < 一丁, = 一,丁 < 一丁!"},
      {"CODE_POINT", "\uD7FF < \uFFFD < \U00010400"},
      {"MULTILINGUAL_SPANISH", "nz < ñ = n\u0303"},
      {"MULTILINGUAL_THAI", "กา < ก่า < เก < ขา"},
      {"MULTILINGUAL_KOREAN", "가 = \u1100\u1161 < 伽 < 각 = \u1100\u1161\u11A8 < a"},
      {"MULTILINGUAL_JAPANESE", "かー < かあ < かい < かゝ < かか"},
      {"UCA1400_JAPANESE", "かー < かあ < カア < かゝ < かか < かゞ < かが"},
      {"UCA1400_ROOT", "ậ = a\u0302\u0323 = a\u0323\u0302 < и\u0323я < й\u0323 = и\u0323\u0306"},
      {"UCA1400_TSPANISH", "cĥ = ch\u0302 < cz < ch"}};
  for (const char* charset : {"AL32UTF8", "UTF8", "UTFE", "AL16UTF16"}) {
    for (const auto& [sort, chain] : chains) Sorting(sort, charset).expect_chain(chain);
  }
  for (const char* charset : {"IBM930", "EUC-JP", "GB18030"}) {
    // The chain mixes Latin and Japanese, so in IBM930 the shift bytes fall at different places in
    // each text. They must not influence the order.
    Sorting("UCA1400_JAPANESE", charset)
        .expect_chain("Aか < Aかか < AかかB < かー < かあ < 亜 < 愛");
    Sorting("MULTILINGUAL_JAPANESE", charset)
        .expect_chain("Aか < Aかか < AかかB < かー < かあ < 亜 < 愛");
  }
}

// Both would be "ı", which the first set lacks.
TEST(Order, LeavesLettersWhoseBaseLetterTheSetLacks) {
  Sorting("TURKISH_AI", "ISO-8859-1").expect_chain("Î < Ï");
  Sorting("TURKISH_AI", "ISO-8859-9").expect_chain("Î = Ï");
}

TEST(Order, IsBinaryWhereAMonolingualSortCannotWeighTheSet) {
  // The result is the order of the bytes 42, 61 and 62. Even the _CI of the name has no effect, or
  // "B" and "b" would be equal.
  Sorting("GERMAN_CI", "SHIFT-JIS").expect_chain("B < a < b");
}

TEST(Order, IsThatOfBytesInASetThatEscapeSequencesSwitch) {
  const lxwchar wide[] = {'a', 'b'};
  for (const char* charset : {"ISO-2022-JP", "ISO-2022-KR", "HZ-GB-2312", "X-JIS-FULLWIDTH-KANA"}) {
    for (const char* sort : {"BINARY", "GERMAN", "MULTILINGUAL", "UCA1400_ROOT", "CODE_POINT"}) {
      const Sorting sorting(sort, charset);
      sorting.expect_chain("abc < abd < xyz");
      EXPECT_LT(lxwCmpStr(&wide[0], 1, &wide[1], 1, LX_COMPARE_LINGUISTIC, sorting.handle(),
                          sorting.glo()),
                0);
    }
  }
  // The bytes of these two characters differ as "A" and "a" do.
  for (const char* sort : {"BINARY_CI", "BINARY_AI", "CODED_JAPANESE_CI"})
    Sorting(sort, "X-JIS-FULLWIDTH-KANA").expect_chain("Aち < aめ < b");
}

TEST(Order, DoesNotDependOnWhereInALongTextADifferenceLies) {
  const Sorting backwards("UCA1400_CFRENCH");
  const Sorting tibetan("UCA1400_ROOT");
  // Most of these lengths lie in close steps around 498 and 1000, so that the significant
  // characters fall on either side of such a position.
  for (const size_t length : {497, 498, 499, 998, 999, 1000, 1001, 2500}) {
    const std::string letters(length, 'x');
    const std::string blanks(length, '_');
    // Accents are compared from the end. The last text has one on its final letter, which
    // outweighs the é at the start of the second, however many letters lie between them.
    backwards.expect_chain("eß" + letters + " < éß" + letters + " < eß" + letters + "\u0301");
    // Underscores are only weighed on the last level, so the comparison has to get past all of
    // them and still find the accent at the start.
    backwards.expect_chain("e" + blanks + " < é" + blanks);
    // U+0F81 decomposes into U+0F71 and U+0F80, so both texts are canonically equivalent. The
    // sequence must be recognized as a whole even when it starts near the end of a long stretch.
    tibetan.expect_chain(letters + "\u0FB2\u0F71\u0F80 = " + letters + "\u0FB2\u0F81");
  }
  std::string marks;
  // All 1200 accents belong to one letter. One more must still count, but only as an accent, so
  // the result stays before "b".
  for (int count = 0; count < 1200; ++count) marks += "\u0301";
  tibetan.expect_chain("a" + marks + " < a" + marks + "\u0301 < b");
}

// Texts at cursors are read from their start. Others are from where they part, which may be inside
// a character, a contraction or an expansion.
TEST(Order, IsTheSameFromWhereTheTextsPart) {
  struct Case {
    std::vector<const char*> charsets;
    std::vector<const char*> sorts;
    std::vector<const char*> texts;
  };
  // No expected order is written down, as the two ways of reading only have to agree. This also
  // allows characters that one of the sets lacks. In the first row, 表 and ソ both end in the byte
  // 5C in Shift-JIS, so texts can part in the middle of a character. The second row has
  // contractions such as dz and ch, and letters that expand, such as ß and œ.
  const Case cases[] = {
      {{"SHIFT-JIS", "EUC-JP", "GBK", "GB18030", "EUC-TW", "ISO-8859-1"},
       {"BINARY", "BINARY_CI", "MULTILINGUAL_CI", "UCA1400_ROOT", "SPANISH"},
       {"表ソ表ソ12", "表ソ表ソ1a", "表ソ表ソｱ", "ソ表ソ表", "a表丂丂1", "a表丂丂é", "A表丂丂0"}},
      {{"AL32UTF8", "AL16UTF16", "ISO-8859-2", "ISO-8859-15"},
       {"HUNGARIAN", "CZECH", "TURKISH", "GERMAN_DIN"},
       {"dzszs", "ddzs-", "dzz", "cchc", "ch-c", "cč", "aüb", "aueb", "aœb", "aßs", "ass"}}};
  for (const Case& row : cases) {
    for (const char* charset : row.charsets) {
      for (const char* sort : row.sorts) {
        const Sorting sorting(sort, charset);
        // Reading moves a cursor, so each comparison opens a fresh pair at the start of the texts.
        const auto compare_at_cursors = [&](const std::string& a, const std::string& b) {
          lxmcur cursors[2];
          lxmcpen(a.data(), a.size(), &cursors[0], sorting.handle(), sorting.glo());
          lxmcpen(b.data(), b.size(), &cursors[1], sorting.handle(), sorting.glo());
          return lxoCmpStr(&cursors[0], a.size(), &cursors[1], b.size(), 0, sorting.glo());
        };
        for (const char* text : row.texts) {
          const std::string whole = sorting.encode(text);
          for (const char* other : row.texts) {
            // The text is cut after every byte, from nothing to the whole, so many of the pieces
            // end inside a character.
            for (size_t length = 0; length <= whole.size(); ++length) {
              const std::string a = whole.substr(0, length);
              const std::string b = sorting.encode(other);
              EXPECT_EQ(sorting.compare_bytes(a, b), compare_at_cursors(a, b))
                  << charset << " " << sort << " " << text << " " << length << " " << other;
              // The damaged text is tried on the other side as well, because each side is read on
              // its own.
              EXPECT_EQ(sorting.compare_bytes(b, a), compare_at_cursors(b, a))
                  << charset << " " << sort << " " << text << " " << length << " " << other;
            }
          }
        }
      }
    }
  }
}

TEST(Order, KnowsContractionsAfterDamagedBytes) {
  // Each C3 opens a two-byte character that is never completed. The texts part at their last
  // letter, so the comparison must step back over one letter to see "aa" or "ch" without being
  // misled by the broken bytes before it. Letter by letter, "aa" would come before "ac", but as a
  // contraction it sorts near the end of the alphabet.
  const std::string damaged = "\xC3\xC3";
  for (const auto& [sort, joined, apart] :
       {std::tuple("NORWEGIAN", "aa", "ac"), {"CZECH", "ch", "cz"}})
    EXPECT_GT(Sorting(sort).compare_bytes(damaged + joined, damaged + apart), 0) << sort;
}

TEST(Order, EndsAtANulOnlyWhenAsked) {
  for (const char* sort :
       {"GERMAN", "MULTILINGUAL", "UCA1400_ROOT", "CODED_CANADIAN_FRENCH", "CODE_POINT"}) {
    for (const char* charset : {"ISO-8859-1", "AL32UTF8", "AL16UTF16"}) {
      const Sorting sorting(sort, charset);
      // The s suffix keeps the bytes after the NUL in the string. With the flag both texts are
      // just "a"; without it the third byte decides.
      EXPECT_EQ(sorting.order("a\0b"s, "a\0c"s, LX_TEXT_NUL_ENDED), 0) << sort << charset;
      EXPECT_EQ(sorting.order("a\0b"s, "a\0c"s), -1) << sort << charset;
      // The first text is empty once it ends at its NUL, so it comes before a blank.
      EXPECT_EQ(sorting.order("\0b"s, " ", LX_TEXT_NUL_ENDED | LX_COMPARE_IGNORE_CASE), -1)
          << sort << charset;
      EXPECT_EQ(sorting.order("ab", "AB", LX_COMPARE_IGNORE_CASE), 0) << sort << charset;
      // The flag overrides the sort of the handle: 61 is greater than 42.
      EXPECT_EQ(sorting.order("a", "B", LX_COMPARE_BINARY), 1) << sort << charset;
    }
  }
}

TEST(ByteStrings, AreWeighedWithoutRowsUnlessTheCollationIsInsensitive) {
  const auto order = [](const char* sort, const char* a, const char* b, ub4 flags) {
    const Sorting sorting(sort, "ISO-8859-1");
    // The first text is given without a length and is read up to its NUL, the second with its
    // exact length.
    return sign(lxCmpStr(a, b, LX_UNBOUNDED, strlen(b), flags, sorting.handle(), sorting.glo()));
  };
  // Here "ch" is compared letter by letter, and h comes before z. The _CI collation below does
  // apply the contraction, so the same pair is ordered the other way.
  EXPECT_EQ(order("SPANISH_TRADITIONAL", "ch", "cz", LX_COMPARE_LINGUISTIC), -1);
  EXPECT_EQ(order("SPANISH_TRADITIONAL_CI", "ch", "CZ", LX_COMPARE_LINGUISTIC), 1);
  EXPECT_EQ(order("GERMAN", "ab", "ab.", LX_COMPARE_LINGUISTIC), -1);
  EXPECT_EQ(order("GERMAN", "\xC4", "\xE4", LX_COMPARE_LINGUISTIC | LX_COMPARE_IGNORE_CASE), 0);
  for (const char* sort : {"GERMAN", "MULTILINGUAL", "UCA1400_ROOT", "CODED_CANADIAN_FRENCH"}) {
    EXPECT_EQ(order(sort, "a", "B", LX_COMPARE_LINGUISTIC), -1) << sort;
    // The handle's sort is not enough for byte strings. Without LX_COMPARE_LINGUISTIC the bytes
    // decide, and "a" comes after "B".
    EXPECT_EQ(order(sort, "a", "B", 0), 1) << sort;
  }
}

struct CursorCase {
  const char* sort;
  const char* text;
  const char* pattern;
  ub4 flags;
  // Here 1 means that the pattern matches the start of the text. A text that is greater for
  // another reason gives 2, and a smaller one -1.
  sb4 result;
  size_t consumed = 0;  // of the text, for a leading match
};

TEST(CursorComparers, KeepOneForALeadingMatch) {
  const CursorCase cases[] = {
      {"GERMAN", "äbc", "äb", 0, 1, 3},
      {"GERMAN", "ÄBc", "äb", LX_COMPARE_IGNORE_CASE, 1, 3},
      {"GERMAN", "Abc", "ab", 0, 2},
      {"GERMAN", "ab", "abc", 0, -1},
      {"GERMAN", "ßa", "s", LX_COMPARE_IGNORE_CASE, 2},
      {"CZECH", "aca", "ac", 0, 1, 2},
      {"MULTILINGUAL", "e\u0301b", "é", 0, 1, 3},
      {"MULTILINGUAL", "e\u0301b", "e", 0, 2},
      {"MULTILINGUAL", "e\u0301..b", "E", LX_COMPARE_IGNORE_ACCENTS, 1, 3},
      {"MULTILINGUAL", "ab.", "ab", 0, 1, 2},
      {"MULTILINGUAL", "ac", "ab", 0, 2},
      {"UCA1400_ROOT", "ab", "a", 0, 1, 2},
      {"UCA1400_ROOT", "b", "a", 0, 2},
      {"UCA1400_ROOT", "a", "\x01", 0, 2},
      {"UCA1400_ROOT", "ab", "a", LXUCA_INCREMENTAL, 1, 1},
      {"UCA1400_ROOT", "a", "ab", LXUCA_INCREMENTAL, -1},
      {"UCA1400_ROOT", "e\u0301", "e", LXUCA_INCREMENTAL, 2},
      {"UCA1400_ROOT", "ế", "e", LXUCA_INCREMENTAL, 2},
      {"UCA1400_ROOT_AI", "e\u0301b", "e", LXUCA_INCREMENTAL, 1, 3},
      {"UCA1400_ROOT_CI", "-ab", "a", LXUCA_INCREMENTAL, -1},
      {"UCA1400_ROOT_CI", "-ab", "a", LXUCA_INCREMENTAL | LX_MATCH_MAY_START_IGNORABLE, 1, 2},
      {"UCA1400_ROOT_CI", "ab", "a-", LXUCA_INCREMENTAL, 1, 1},
      {"UCA1400_ROOT_CI", "a bc", "-a--", LXUCA_INCREMENTAL, 1, 2},
      {"UCA1400_ROOT_CI", "ﬃ", "f-", LXUCA_INCREMENTAL, 2},
      {"UCA1400_TSPANISH", "clh", "c", LXUCA_INCREMENTAL, 1, 1}};
  for (const CursorCase& test : cases) {
    SCOPED_TRACE(std::string(test.sort) + " " + test.text + " " + test.pattern);
    const Sorting sorting(test.sort);
    lxmcur text;
    lxmcur pattern;
    lxmcpen(test.text, strlen(test.text), &text, sorting.handle(), sorting.glo());
    lxmcpen(test.pattern, strlen(test.pattern), &pattern, sorting.handle(), sorting.glo());
    size_t consumed[2] = {};
    // Two of the comparers take a level before the output arguments and the UCA one does not. The
    // parameter pack lets one lambda call all three.
    const auto call = [&](auto comparer, auto... level) {
      return comparer(&text, text.length, &pattern, pattern.length, test.flags, level...,
                      &consumed[0], &consumed[1], sorting.collation(), sorting.glo());
    };
    // The comparer is chosen by the first letter of the sort's name: U for UCA, M for
    // multilingual, anything else for monolingual. A new row has to fit this.
    const char kind = test.sort[0];
    EXPECT_EQ(kind == 'U'   ? call(lxoCmpStrUCA)
              : kind == 'M' ? call(lxoUcCmp, 4)
                            : call(lxoMonoCmp, 4),
              test.result);
    // The consumed lengths are only checked for a leading match.
    if (test.result != 1) continue;
    EXPECT_EQ(consumed[0], test.consumed);
    // The pattern must be used up completely, with its ignorable tail, as in "-a--".
    EXPECT_EQ(consumed[1], pattern.length);
  }
}

TEST(Utf16Comparison, TakesItsOwnFlagsAndTheContextsSort) {
  // Some rows differ from the same sort elsewhere: MULTILINGUAL_AI sees the hyphen in "a-b" here.
  // The empty text comes before a blank even where the sort gives blanks no weight.
  const std::tuple<const char*, std::u16string, std::u16string, ub4, int> cases[] = {
      {"BINARY", u"é", u"E", LXU_COLLATE_IGNORE_ACCENTS, 0},
      {"BINARY_CI", u"ab", u"AB", 0, 0},
      {"GERMAN_CI", u"a", u"B", LX_COMPARE_BINARY, 1},
      {"GERMAN", u"a", u"B", 0, -1},
      {"GERMAN", u"ß", u"SS", LXU_IGNORE_CASE, 0},
      {"GERMAN_AI", u"Äß", u"ass", 0, 0},
      {"CZECH", u"ch", u"cz", 0, 1},
      {"MULTILINGUAL_FRENCH", u"côte", u"coté", 0, -1},
      {"MULTILINGUAL_FRENCH_AI", u"côte", u"coté", 0, 0},
      {"MULTILINGUAL_AI", u"a-b", u"ab", 0, 1},
      {"MULTILINGUAL_SPANISH", u"n\u0303", u"ñ", 0, 0},
      {"UCA1400_ROOT", u"a", u"B", 0, -1},
      {"UCA1400_ROOT_CI", u"", u" ", 0, -1},
      {"UCA1400_ROOT", u"é", u"E", LXU_COLLATE_IGNORE_ACCENTS, 0}};
  for (const auto& [sort, a, b, flags, expected] : cases) {
    // The handle's set is ASCII, which has no é or ß. The texts are UTF-16, so this must not
    // matter.
    const Sorting sorting(sort, "US7ASCII");
    const lxuctx* context = lxuCvtToCtx(sorting.handle(), sorting.glo());
    // The second text is read up to its terminator here, and in the swapped call below both
    // lengths are given. The swapped call must return the opposite sign.
    EXPECT_EQ(sign(lxuCmpStr(context, units_of(a), a.size(), units_of(b), LXU_TERMINATED, flags)),
              expected)
        << sort;
    EXPECT_EQ(sign(lxuCmpStr(context, units_of(b), b.size(), units_of(a), a.size(), flags)),
              -expected)
        << sort;
  }
  const Sorting binary("BINARY");
  // Under BINARY the result is the difference of the units, 97 - 122 = -25, and not only a sign.
  EXPECT_EQ(lxuCmpStr(lxuCvtToCtx(binary.handle(), binary.glo()), units_of(u"a"), 1, units_of(u"z"),
                      1, 0),
            -25);
}

TEST(WideComparison, IsLinguisticOnlyWhenAsked) {
  using Wide = std::vector<lxwchar>;
  constexpr ub4 kLinguistic = LX_COMPARE_LINGUISTIC;
  // A wide character holds the bytes of its encoded form as one number, so C384 is Ä and F09F9880
  // an emoji. The handle's sort is used only with LX_COMPARE_LINGUISTIC, and LX_COMPARE_BINARY
  // overrides even that. The _CI of GERMAN_CI has no effect here, where that of MULTILINGUAL_CI
  // does. In the last row the text ends at the 0, so the x is not read.
  const std::tuple<const char*, Wide, Wide, ub4, int> cases[] = {
      {"GERMAN", {'a'}, {'B'}, 0, 1},
      {"GERMAN", {'a'}, {'B'}, kLinguistic, -1},
      {"GERMAN", {0xC384}, {0xC3A4}, LX_COMPARE_IGNORE_CASE, 0},
      {"GERMAN", {0xC384, 'B'}, {0xC3A4, 'b'}, kLinguistic | LX_COMPARE_IGNORE_CASE, 0},
      {"GERMAN_CI", {'A'}, {'a'}, kLinguistic, 1},
      {"GERMAN", {0xF09F9880}, {0xF09F9881}, kLinguistic, -1},
      {"MULTILINGUAL_CI", {'A'}, {'a'}, kLinguistic, 0},
      {"MULTILINGUAL_CI", {'A'}, {'a'}, kLinguistic | LX_COMPARE_BINARY, 1},
      {"MULTILINGUAL", {0xF0909080}, {0xF0A09080}, kLinguistic, -1},
      {"UCA1400_ROOT_AI", {0xC384, 0, 'x'}, {'a'}, kLinguistic | LX_TEXT_NUL_ENDED, 0}};
  for (const auto& [sort, a, b, flags, expected] : cases) {
    const Sorting sorting(sort);
    const sb4 order =
        lxwCmpStr(a.data(), a.size(), b.data(), b.size(), flags, sorting.handle(), sorting.glo());
    EXPECT_EQ(sign(order), expected) << sort << " " << flags;
  }
}

TEST(WideComparison, JoinsTheHalvesOfAPairThatAreTwoCharacters) {
  const Sorting sorting("UCA1400_ROOT", "UTF8");
  // UTF8 stores a character beyond U+FFFF as two halves of three bytes. These are D801 and DC00,
  // which together are U+10400.
  const lxwchar deseret[] = {0xEDA081, 0xEDB080};
  const lxwchar ideograph = 0xE4B880;
  // As plain numbers EDA081 is greater than E4B880, which would put the letter last. Only when the
  // halves are joined does it get its own weight, which is below that of the ideograph.
  EXPECT_LT(
      lxwCmpStr(deseret, 2, &ideograph, 1, LX_COMPARE_LINGUISTIC, sorting.handle(), sorting.glo()),
      0);
}

}  // namespace
}  // namespace tessel::test
