/*
 * Checks what the library finds in a text under a given sort: substring matches, matches at one
 * end, trimmed punctuation, the length of a collation element, and replacement. Most searches go
 * through expect_match, which encodes a bracketed text in a character set, calls the matcher it
 * was handed, turns the byte offset and length back into brackets and compares the strings, so a
 * failure prints the stretch that was found. Tests of cursors, status, edited data and damaged
 * bytes call the library directly, because they need inputs or results that brackets cannot
 * express.
 */
#include <tesselcore/text_string.h>

#include "locale/format/folding.h"
#include "sorting.h"
#include "support/private_data.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// `marked` is the text with the expected match in brackets.
struct MatchCase {
  const char* sort;
  // A text without brackets, such as "xABC", expects no match. It cannot hold a bracket of its
  // own, since both kinds are stripped before the search.
  const char* marked;
  const char* pattern;
  ub4 flags = 0;
};

// The offset and length arrive in bytes of the character set, but the brackets belong in the text
// as the test spells it. Decoding the bytes before each position and taking the size of the result
// gives the index to insert at.
void expect_match(decltype(lxpLinMatch) matcher, const MatchCase& test, const char* charset) {
  const Sorting sorting(test.sort, charset);
  std::string plain = test.marked;
  std::erase_if(plain, [](char c) { return c == '[' || c == ']'; });
  const std::string bytes = sorting.encode(plain);
  const ExactBuffer text(bytes);
  const ExactBuffer pattern(sorting.encode(test.pattern));
  ub4 offset = 0;
  ub4 length = 0;
  // When the matcher returns false this text stays without brackets, which is how the rows that
  // expect no match pass.
  std::string found = plain;
  if (matcher(text.data(), text.size(), pattern.data(), pattern.size(), &offset, &length,
              test.flags, sorting.handle(), sorting.collation(), sorting.glo())) {
    // Shift bytes at the start are not counted.
    const size_t start =
        offset + (sorting.shift_sensitive() && bytes[0] == sorting.handle()->shift_out);
    // The closing bracket goes in first, because the opening one would move the end by one. For
    // "ab[cab]c" in ISO-8859-1 the offset is 2 and the length 3, so "]" goes to index 5 and then
    // "[" to index 2. In AL16UTF16 the same match is reported as 4 and 6, and its ten leading
    // bytes decode to index 5 again.
    found.insert(sorting.decode(bytes.substr(0, start + length)).size(), "]");
    found.insert(sorting.decode(bytes.substr(0, start)).size(), "[");
  }
  EXPECT_EQ(found, test.marked) << test.sort << " " << charset << " " << test.pattern;
}

TEST(Search, FindsTheFirstEqualStretch) {
  // With both flags the punctuation before a match belongs to it: "x[..AB].." starts at the first
  // dot, while "x..[A-B]..c", searched without flags, starts at the letter.
  constexpr ub4 kLikePiece = LX_MATCH_PIECE | LX_MATCH_MAY_START_IGNORABLE;
  // Equal stretches can differ in length: Straße has six letters and matches the seven of STRASSE.
  // A match must not begin or end inside a character or a contraction, so "s" is not found in ß,
  // and the "uc" of mucho is passed over where the sort takes "ch" as one letter. The anchored
  // search for "cab" in "abcabc" fails because the only match lies at offset 2.
  const MatchCase cases[] = {{"BINARY", "ab[cab]c", "cab"},
                             {"BINARY", "abcabc", "cab", LX_MATCH_ANCHORED},
                             {"BINARY", "xABC", "abc"},
                             {"BINARY_CI", "xAB[ABC]", "abc"},
                             {"BINARY_CI", "Die [Straße]!", "STRASSE"},
                             {"BINARY_CI", "ß [s]", "S"},
                             {"BINARY_CI", "µ[?]", "?"},
                             {"BINARY_AI", "caf[É]s", "e"},
                             {"CODED_CANADIAN_FRENCH", "a[A]", "A"},
                             {"GERMAN", "a[ä]", "ä"},
                             {"GERMAN_CI", "Die [Straße]!", "STRASSE"},
                             {"GERMAN_CI", "ß [S]", "s"},
                             {"GERMAN_AI", "[Bär]en", "BAR", LX_MATCH_ANCHORED},
                             {"GERMAN", "a[A]", "A", LX_COMPARE_BINARY | LX_MATCH_PIECE},
                             {"SPANISH_TRADITIONAL", "mucho [uc]a", "uc"},
                             {"MULTILINGUAL", "Ab áb [ab]", "ab"},
                             {"MULTILINGUAL_CI", "x..[A-B]..c", "ab"},
                             {"MULTILINGUAL_CI", "x[..AB]..", "ab", kLikePiece},
                             {"MULTILINGUAL_CI", "a[,]b", ".", LX_MATCH_PIECE},
                             {"MULTILINGUAL_AI", "æ [Á]", "a"},
                             {"MULTILINGUAL_AI", "un [très long motif à chercher].",
                              "TRES LONG MOTIF A CHERCHER", LX_MATCH_PIECE},
                             {"MULTILINGUAL_SPANISH", "mucho [uc]a", "uc"},
                             {"UCA1400_ROOT", "é E [e]", "e"},
                             {"UCA1400_ROOT_CI", "x- [A-B] c", "ab"},
                             {"UCA1400_ROOT_AI", "Die [Straße]!", "strasse"},
                             {"UCA1400_TSPANISH", "mucho [uc]a", "uc"}};
  // The brackets count characters, so one table serves all four sets, although É is one byte in
  // ISO-8859-1 and two in AL32UTF8.
  for (const char* charset : {"ISO-8859-1", "IBM037", "AL32UTF8", "AL16UTF16"}) {
    for (const MatchCase& test : cases) expect_match(lxpLinMatch, test, charset);
  }
}

TEST(Search, StartsOnlyOnCharacters) {
  for (const char* sort :
       {"BINARY", "BINARY_CI", "GERMAN", "MULTILINGUAL", "MULTILINGUAL_JAPANESE", "UCA1400_ROOT"}) {
    // GB18030 writes U+10000 as 90 30 81 30, and 30 is also the digit 0. A search by bytes alone
    // would stop at offset 1, inside the character.
    expect_match(lxpLinMatch, {sort, "\U00010000[0]", "0"}, "GB18030");
    // The second byte of ア is 41 in Shift-JIS, the same as the letter A.
    expect_match(lxpLinMatch, {sort, "ア[A]", "A"}, "SHIFT-JIS");
    // The two characters are the bytes 41 00 41 00, and the middle two would read as A if the
    // search could start at an odd offset.
    expect_match(lxpLinMatch, {sort, "\u4100\u4100[A]", "A"}, "AL16UTF16");
    // IBM930 marks each change between one-byte and two-byte characters with a shift byte. This
    // text starts with one, so expect_match has to add it to the reported offset.
    expect_match(lxpLinMatch, {sort, "日本[語]学A", "語"}, "IBM930");
    // The encoded pattern begins with a shift byte, but in the text that byte stands before 日. The
    // match is therefore not a plain copy of the pattern's bytes.
    expect_match(lxpLinMatch, {sort, "A日[本B]C", "本B"}, "IBM930");
    // The text's last byte is 41, but it is the second half of ア, so the text does not end in A.
    expect_match(lxpLinDirMatch, {sort, "Bア", "A", LX_MATCH_SUFFIX}, "SHIFT-JIS");
    expect_match(lxpLinDirMatch, {sort, "A日本日本日本日[本語]", "本語", LX_MATCH_SUFFIX},
                 "IBM930");
    expect_match(lxpLinDirMatch, {sort, "abcdefghijklmnop[日本語]", "日本語", LX_MATCH_SUFFIX},
                 "AL32UTF8");
  }
}

// After a hyphen, a blank or a note of music a mark has no weight, unless a match starts between.
TEST(Search, StartsWhereMarksHaveTheWeightsOfThePattern) {
  // In the second row the hyphen weighs nothing and the accent after the blank loses its weight,
  // so "-a" is equal to the lone "a". In the fourth, the pattern's U+0338 stands behind a hyphen
  // and drops out, leaving U+0E38 to be found. The text's own U+0338 follows an x and does count,
  // so the match has to begin after it.
  const MatchCase cases[] = {{"UCA1400_ROOT_CI", "- \x01[\x01\u0E48]a", "\x01\u0E48"},
                             {"UCA1400_ROOT_CI", "- \u0301[a]", "-a"},
                             {"UCA1400_ROOT_CI", "-[ \u0301a]", " \u0301a"},
                             {"UCA1400_ROOT_CI", "x\u0338[\u0E38]", "-\u0338\u0E38"},
                             {"UCA1400_ROOT_CI", "x[-\u0338\u0E38]", "-\u0338\u0E38"},
                             {"UCA1400_ROOT_CI", "\u0301\u0301[\u0300]", "\u0300"},
                             {"UCA1500_DUCET_CI", "\U0001D15E[\u0301]", "\u0301"},
                             {"UCA1500_DUCET_CI", "[a-]", "a\U0001D15E"}};
  for (const MatchCase& test : cases) expect_match(lxpLinMatch, test, "AL32UTF8");
}

// Under a multilingual sort, that mark keeps its weight.
TEST(Search, PartsNoPunctuationFromAnAccentThatCounts) {
  // All punctuation is equal here, so "." would match the first hyphen too. The accent behind that
  // hyphen counts and would be cut off from it, so the search goes on to the last one.
  expect_match(lxpLinMatch, {"MULTILINGUAL_CI", "-\u0301a[-]", "."}, "AL32UTF8");
  // The pattern weighs the same as "a". Its match would normally take the hyphen along, but stops
  // before it because an accent follows.
  expect_match(lxpLinMatch, {"MULTILINGUAL_CI", "[a]-\u0301", "a-"}, "AL32UTF8");
}

// The Thai vowel comes first, and takes the other marks out of the hyphen's shadow.
TEST(Search, WeighsAMarkTogetherWithThoseAfterIt) {
  for (const ub4 flags : {0U, LX_MATCH_ANCHORED}) {
    // The combining classes of the three marks are 220, 230 and 103, so canonical order moves
    // U+0E38 directly behind the hyphen and the other two after it. Weighing them in the order of
    // the text would drop the first two.
    expect_match(lxpLinMatch,
                 {"UCA1400_ROOT_CI", "[-\u0323\u0301\u0E38]a", "-\u0323\u0301\u0E38", flags},
                 "AL32UTF8");
  }
}

// No shipped character does, so the first sequence of the base letters, that of Æ, is emptied.
TEST(Search, PassesOverCharactersThatFoldToNothing) {
  const DataFolder folder;
  folder.edit<locale::NamedObject>("lx40010", [](locale::NamedObject& letters) {
    reinterpret_cast<char*>(&letters)[letters.offsets[locale::kFoldingSequenceItem]] = 0;
  });
  PrivateArea area;
  const std::string text = "aÆ eÆb";
  std::pair<ub4, ub4> found;
  // The collation argument is 0, so the flag alone asks for the folding that makes "EB" equal to
  // "eb".
  EXPECT_TRUE(lxpLinMatch(text.data(), text.size(), "EB", 2, &found.first, &found.second,
                          LX_COMPARE_IGNORE_ACCENTS, area.build(".AL32UTF8"), 0, area.glo()));
  // The bytes are a at 0, Æ at 1 and 2, the blank at 3, e at 4, Æ at 5 and 6, and b at 7. The
  // match runs from e to b and includes the two bytes of the Æ that folds to nothing.
  EXPECT_EQ(found, std::pair(4U, 4U));
}

TEST(Search, TakesAPatternOfAnyLength) {
  for (const char* sort : {"BINARY_CI", "GERMAN_CI", "MULTILINGUAL_CI", "UCA1400_ROOT_CI"}) {
    const std::string letters(300, 'a');
    // The text has 302 letters a before the B, and the pattern 300 before its b. The tries at
    // offsets 0 and 1 agree for 300 letters and then fail, so only the one at offset 2 succeeds.
    // The temporary strings behind both c_str() calls live until expect_match returns.
    expect_match(lxpLinMatch, {sort, ("aa[" + letters + "B]c").c_str(), (letters + "b").c_str()},
                 "AL32UTF8");
  }
}

TEST(Search, AtOneEnd) {
  // Without LX_MATCH_SUFFIX the pattern must stand at the start of the text. "chico" does not
  // start with "c" where "ch" is one letter, and " É" does not start with "e" although the sort
  // ignores the blank. At the end, ignored characters are passed over, as the blanks before the
  // final É are, but "xÉ....." has too many dots after the letter.
  const MatchCase cases[] = {
      {"BINARY", "[abc]def", "abc"},
      {"BINARY", "xabc", "abc"},
      {"BINARY", "xyz[abc]", "abc", LX_MATCH_SUFFIX},
      {"BINARY_CI", "AB[AB]", "ab", LX_MATCH_SUFFIX},
      {"BINARY_CI", "ABc", "ab", LX_MATCH_SUFFIX},
      {"GERMAN_CI", "[Maß]e", "mass"},
      {"GERMAN_CI", "Ma[ß]", "SS", LX_MATCH_SUFFIX},
      {"SPANISH_TRADITIONAL", "chico", "c"},
      {"CODED_CANADIAN_FRENCH_CI", "Abc", "a"},
      {"MULTILINGUAL_AI", "[É-t]é", "et"},
      {"MULTILINGUAL_AI", " É", "e"},
      {"MULTILINGUAL_AI", "[É]  ", "e"},
      {"MULTILINGUAL_AI", "a  [É]", "e", LX_MATCH_SUFFIX},
      {"MULTILINGUAL_AI", "x[É...]", "e", LX_MATCH_SUFFIX | LX_MATCH_PIECE},
      {"MULTILINGUAL_AI", "xÉ.....", "e", LX_MATCH_SUFFIX},  // beyond the window
      {"UCA1400_ROOT_AI", "[É]té", "e"},
      {"UCA1400_ROOT_AI", "ét[É]", "e", LX_MATCH_SUFFIX},
      {"UCA1400_ROOT", "été", "e", LX_MATCH_SUFFIX}};
  for (const char* charset : {"ISO-8859-1", "AL32UTF8", "UTF8", "AL16UTF16"}) {
    for (const MatchCase& test : cases) expect_match(lxpLinDirMatch, test, charset);
  }
}

TEST(Search, AFoldedPrefixTestClearsTheStatus) {
  const Sorting sorting("BINARY_CI");
  // An error is planted first, so the final check shows that a successful match resets the status
  // and does not merely leave it alone.
  sorting.glo()->lxgloloc.lxlocerr = LX_STATUS_OUTPUT_TOO_SMALL;
  ub4 offset = 0;
  ub4 length = 0;
  EXPECT_TRUE(lxpLinDirMatch("ABC", 3, "a", 1, &offset, &length, LX_MATCH_PREFIX, sorting.handle(),
                             sorting.collation(), sorting.glo()));
  EXPECT_EQ(sorting.status(), LX_STATUS_OK);
}

TEST(Search, ReadsNoFurtherThanTheLengthGiven) {
  const Sorting sorting("MULTILINGUAL");
  lxmcur text;
  lxmcur pattern;
  lxmcpen("abcd", 4, &text, sorting.handle(), sorting.glo());
  lxmcpen("cd", 2, &pattern, sorting.handle(), sorting.glo());
  ub4 offset = 9;
  ub4 length = 9;
  // The cursor was opened on four bytes, but the call allows three. "cd" would match at offset 2
  // if the search read the fourth.
  EXPECT_FALSE(lxpoLinMatch(&text, 3, &pattern, 2, &offset, &length, 0, sorting.handle(),
                            sorting.collation(), sorting.glo()));
  // A failed search sets the length to 0 and leaves the offset as it was. Both started at 9 to
  // make the difference visible.
  EXPECT_EQ(std::pair(offset, length), std::pair(9U, 0U));
}

TEST(Trimming, KeepsWhatTheCollationWeighs) {
  // Punctuation is trimmed only where the sort gives it no weight: MULTILINGUAL_CI reduces
  // "..a.c," to "a.c", while MULTILINGUAL and GERMAN_CI keep it whole. Marks inside the text stay
  // in either case.
  const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
      {"MULTILINGUAL_CI", "ISO-8859-1", "..a.c,", "a.c"},
      {"MULTILINGUAL", "ISO-8859-1", "..a.c,", "..a.c,"},
      {"GERMAN_CI", "ISO-8859-1", "..a.c,", "..a.c,"},
      {"MULTILINGUAL_AI", "AL32UTF8", "«é»", "é"},
      {"MULTILINGUAL_AI", "AL32UTF8", "..", ""},
      {"MULTILINGUAL_AI", "AL16UTF16", ".,", ","},
      {"MULTILINGUAL_AI", "SHIFT-JIS", "「あ」", "あ"},
      {"MULTILINGUAL_AI", "IBM930", "..あい..", "あい"},
      {"UCA1400_ROOT_AI", "AL32UTF8", "  a e\u0301  ", "a e\u0301"},
      {"UCA1400_ROOT_AI", "AL32UTF8", "  ", ""},
      {"UCA1400_ROOT", "AL32UTF8", " a ", " a "}};
  for (const auto& [sort, charset, text, kept] : cases) {
    const Sorting sorting(sort, charset);
    const ExactBuffer bytes(sorting.encode(text));
    ub4 first = 0;
    ub4 last = 0;
    lxpLinTrimPunc(bytes.data(), bytes.size(), 0, &first, &last, sorting.handle(),
                   sorting.collation(), sorting.glo());
    // The last position is inclusive. For "..a.c," the kept bytes are 2 to 4, so the length is 4 +
    // 1 - 2 = 3.
    EXPECT_EQ(sorting.decode(bytes.text().substr(first, last + 1 - first)), kept)
        << sort << " " << charset;
  }
}

TEST(Trimming, KeepsACutCharacter) {
  // C2 opens a two-byte character that never ends, and a single byte is half a unit of UTF-16.
  // Such a remnant is kept, and with it the dot before C2, so that text is trimmed only at its
  // start.
  const std::tuple<const char*, const char*, ub4, ub4> cases[] = {{"AL32UTF8", ".a.\xC2", 1, 3},
                                                                  {"AL16UTF16", ".", 0, 0}};
  for (const auto& [charset, text, start, end] : cases) {
    const Sorting sorting("MULTILINGUAL_AI", charset);
    // These bytes are passed as they stand, without encode, since they are broken on purpose.
    const ExactBuffer bytes{std::string_view(text)};
    std::pair<ub4, ub4> kept;
    lxpLinTrimPunc(bytes.data(), bytes.size(), 0, &kept.first, &kept.second, sorting.handle(),
                   sorting.collation(), sorting.glo());
    EXPECT_EQ(kept, std::pair(start, end)) << charset;
  }
}

TEST(Elements, AreCharactersAndContractions) {
  // The flag tells whether the whole text is one element, and the number gives the length of its
  // first one. "cha" is thus not an element under CZECH, yet its first has length 2. A single "."
  // is no element there, though its length is 1.
  const std::tuple<const char*, std::u16string, bool, ub2> cases[] = {
      {"BINARY", u"ch", false, 1},
      {"CZECH", u"ch", true, 2},
      {"CZECH", u"cha", false, 2},
      {"CZECH", u".", false, 1},
      {"MULTILINGUAL", u"e\u0301", true, 1},
      {"MULTILINGUAL", u"一", true, 1},
      {"MULTILINGUAL", u"ab", false, 1},
      {"MULTILINGUAL", u"\x01", false, 1},
      {"MULTILINGUAL_SPANISH", u"ch", true, 2},
      {"MULTILINGUAL_KOREAN", u"\U0002010Cab", false, 2},
      {"UCA1400_TSPANISH", u"ch", true, 2},
      {"UCA1400_TSPANISH", u"ca", false, 1},
      {"UCA1400_TSPANISH", u"ña", false, 1},
      {"UCA1400_ROOT", u"é", true, 1},
      {"UCA1400_ROOT", u"\U00010400a", false, 2},
      {"UCA1400_ROOT", u"\U0002F800a", false, 2},  // decomposes to one unit
      {"UCA1400_ROOT", u"\u0F75a", false, 1},      // to two, which do not compose again
      {"UCA1400_ROOT", u"", false, 0}};
  for (const auto& [sort, text, is_one, length] : cases) {
    const Sorting sorting(sort);
    // A sort such as BINARY has no slot and so no object to pass.
    const lxsortobj* object = sorting.handle()->sort_slot != 0 ? sorting.object() : nullptr;
    const auto* units = reinterpret_cast<const lxuchar*>(text.data());
    EXPECT_EQ(
        lxpIsACollationElement(sorting.handle(), object, units, text.size(), sorting.glo()) != 0,
        is_one)
        << sort;
    EXPECT_EQ(lxpNumOfUc4CollationElem(sorting.handle(), object, units, text.size(), sorting.glo()),
              length)
        << sort;
  }
}

TEST(Replacing, FindsItsMatchesUnderTheCollation) {
  // A hyphen counts for the first two sorts, so m-ass stays. MULTILINGUAL_AI ignores punctuation
  // in the text and in the search string, and accents as well, so all three words go.
  // UCA1400_ROOT_CI ignores the hyphen but does not take ß for ss.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"BINARY_CI", "MASS", "#, Mäß, m-ass"},
      {"GERMAN_AI", "mass", "#, #, m-ass"},
      {"MULTILINGUAL_AI", ".mass.", "#, #, #"},
      {"UCA1400_ROOT_CI", "m.ass", "Maß, Mäß, #"}};
  const std::string text = "Maß, Mäß, m-ass";
  for (const auto& [sort, search, expected] : cases) {
    const Sorting sorting(sort);
    const ExactBuffer out(64);
    const size_t length =
        lxsRepStr(out.data(), out.size(), text.data(), text.size(), search, strlen(search), "#", 1,
                  LX_TEXT_RAW | LX_MATCH_LINGUISTIC, sorting.handle(), sorting.glo());
    EXPECT_EQ(out.text(length), expected) << sort;
  }
}

// Its last characters are marks without a weight, and the sort ignores punctuation too.
TEST(Replacing, TakesAllOfAnEmojiAndNothingElse) {
  const std::string text = "1\uFE0F\u20E3, \u2764\uFE0F, \u2764, 1, ";
  for (const char* sort :
       {"MULTILINGUAL_CI", "UCA1400_ROOT", "UCA1400_ROOT_CI", "UCA1400_ROOT_AI"}) {
    const Sorting sorting(sort);
    const auto replaced = [&](std::string_view search) {
      const ExactBuffer out(64);
      return out.text(lxsRepStr(out.data(), out.size(), text.data(), text.size(), search.data(),
                                search.size(), "#", 1, LX_TEXT_RAW | LX_MATCH_LINGUISTIC,
                                sorting.handle(), sorting.glo()));
    };
    // The variation selector U+FE0F has no weight, so the heart is found with it and without it.
    // Where it is present it must be replaced too, while the comma and blank after it must
    // survive.
    EXPECT_EQ(replaced("\u2764\uFE0F"), "1\uFE0F\u20E3, #, #, 1, ") << sort;
    // U+20E3 weighs as an accent does, so only the sort that ignores accents takes the plain 1 for
    // the keycap. The s suffix makes this a comparison of contents, not of pointers.
    const char* digit = sort == "UCA1400_ROOT_AI"s ? "#" : "1";
    EXPECT_EQ(replaced("1\uFE0F\u20E3"), "#, \u2764\uFE0F, \u2764, "s + digit + ", ") << sort;
  }
}

}  // namespace
}  // namespace tessel::test
