/*
 * Searches and replaces text by exact comparison, ignoring case, and under a collation. `found_at`
 * runs the cursor search and `replaced` the string replacement; the tests compare the offsets, the
 * output and the number of bytes read. With kRaw a NUL is an ordinary character, and with
 * kNulEnded it ends the text. The collation comes from the handle, so a test sets it there before
 * the call, except where it passes an id. The Search tests run on the fixture's sets, while the
 * others name charsets whose bytes invite false matches.
 */
#include <tesselcore/collation_match.h>

#include "support/texts.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

constexpr ub4 kLinguistic = LX_MATCH_LINGUISTIC | LX_MATCH_PIECE | kRaw;

std::string replaced(const Locale& set, std::string_view text, std::string_view search,
                     std::string_view replacement, ub4 flags, size_t size = 200) {
  const ExactBuffer from(search);
  const ExactBuffer to(replacement);
  // Adapts lxsRepStr to the parameters that output_of passes. The unnamed one is not needed,
  // because `flags` is captured.
  const auto replace = [&](void* out, size_t room, const void* in, size_t length, ub4,
                           const lxhnd* handle, lxglo* glo) {
    return lxsRepStr(out, room, in, length, from.data(), from.size(), to.data(), to.size(), flags,
                     handle, glo);
  };
  return output_of(replace, set, text, flags, size);
}

size_t found_at(const Locale& set, std::string_view text, std::string_view pattern, ub4 flags) {
  Cursor haystack(set, text);
  const Cursor needle(set, pattern);
  const size_t offset =
      lxoSchPat(&haystack, text.size(), &needle, pattern.size(), flags, set.glo());
  // A find moves the haystack to the match and a miss leaves it at the start. Leading shift bytes
  // that were passed on opening are taken off first.
  EXPECT_EQ(haystack.offset() - haystack.skipped, offset == LX_NOT_FOUND ? 0 : offset);
  return offset;
}

TEST_IN_EVERY_KIND(Search);

TEST_P(Search, FindsTheFirstOccurrence) {
  const std::string source = text("a*@b@*c~d");
  EXPECT_EQ(found_at(set, source, text("b@*"), kRaw), text("a*@").size());
  // After a find the bytes read reach to the end of the match; after a miss they cover the whole
  // text.
  EXPECT_EQ(bytes_read(set), text("a*@b@*").size());
  EXPECT_EQ(found_at(set, source, text("B&"), kRaw), LX_NOT_FOUND);
  EXPECT_EQ(bytes_read(set), source.size());
  EXPECT_EQ(found_at(set, source, text("B&"), kRaw | LX_MATCH_IGNORE_CASE), text("a*@").size());

  EXPECT_EQ(found_at(set, source, text("d"), kRaw), text("a*@b@*c~").size());
  // Without kRaw the `~` ends the text, so the `d` behind it is out of reach. The bytes read still
  // include the terminator.
  EXPECT_EQ(found_at(set, source, text("d"), 0), LX_NOT_FOUND);
  EXPECT_EQ(bytes_read(set), text("a*@b@*c~").size());
  // The pattern ends at its NUL as well, which leaves only `c` to be found.
  EXPECT_EQ(found_at(set, source, text("c~x"), 0), text("a*@b@*").size());
  // A pattern that holds just the NUL is found at the NUL of the text, whereas an empty pattern is
  // not found at all.
  EXPECT_EQ(found_at(set, source, text("~"), 0), text("a*@b@*c").size());
  EXPECT_EQ(found_at(set, source, "", kRaw), LX_NOT_FOUND);
}

TEST_P(Search, ReplacesFromTheLeft) {
  // Matches are taken from the left and do not overlap, so `aaa` becomes `ba`. Replacement text is
  // not searched again: the `a` within `@a@` stays as it is. In `@@*@` the first `@` starts a
  // match that fails, and the search must try again from the second.
  const struct {
    const char *text, *search, *replacement;
    ub4 flags;
    const char* result;
  } cases[] = {
      {"aaa", "aa", "b", kRaw, "ba"},
      {"*a*@*", "*", "", kRaw, "a@"},
      {"*a*@*", "a", "@a@", kRaw, "*@a@*@*"},
      {"@@*@", "@*", "x", kRaw, "@x@"},
      {"a@&Ab", "A&", "-", kRaw | LX_MATCH_IGNORE_CASE, "-&Ab"},
      {"a*a", "*", "@~b", kRaw, "a@~ba"},
      {"a*", "", "x", kRaw, "a*"},
      {"a*", "a*b", "x", kRaw, "a*"},
      {"a*~", "~", "x", kNulEnded, "a*~"},
      {"a*a~", "a", "x", kNulEnded, "x*x~"},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(
        hex(replaced(set, text(each.text), text(each.search), text(each.replacement), each.flags)),
        hex(text(each.result)))
        << each.text << " / " << each.search;
    EXPECT_EQ(bytes_read(set), text(each.text).size());
  }
}

TEST_P(Search, NoKindOfMatchingReadsPastTheNul) {
  set.set(LX_ITEM_SORT, "MULTILINGUAL_CI");
  const ExactBuffer source(text("a*@a~"));
  const ExactBuffer search(text("a~"));
  const ExactBuffer replacement(text("x"));
  for (const ub4 matching : {0U, LX_MATCH_IGNORE_CASE, LX_MATCH_LINGUISTIC | LX_MATCH_PIECE}) {
    const ExactBuffer out(source.size());
    // The lengths of 100 are larger than both buffers, and the output is said to be unbounded, so
    // only the NUL can stop the call. The output still fits its buffer because `x` replaces a
    // single `a`.
    const size_t written = lxsRepStr(out.data(), LX_UNBOUNDED, source.data(), 100, search.data(),
                                     100, replacement.data(), replacement.size(),
                                     matching | kNulEnded, set.handle(), set.glo());
    EXPECT_EQ(hex(out.text(written)), hex(text("x*@x~"))) << matching;
    EXPECT_EQ(bytes_read(set), source.size());
  }
}

// The text is searched in stretches, the first of a few hundred bytes.
TEST_P(Search, FindsWhatTheRoomJustReaches) {
  // Moves the match byte by byte through the text, so that it also falls across the end of a
  // stretch. The output has room up to the end of the replacement and no further, and the long
  // tail keeps the text from ending there.
  for (size_t before = 60; before < 300; ++before) {
    const std::string start = repeated("*", before);
    const std::string source = text(start + "a*a*" + repeated("b", 1000));
    for (const ub4 flags : {kRaw, kNulEnded}) {
      const std::string expected = text(start + "x");
      // Compared inside EXPECT_TRUE so that a failure prints `before` instead of two long texts.
      EXPECT_TRUE(replaced(set, source, text("a*a*"), text("x"), flags, expected.size()) ==
                  expected)
          << before;
    }
  }
}

TEST_P(Search, WritesAReplacementWholeOrNotAtAll) {
  const std::string source = text("@*-*b");
  for (size_t size = 0; size <= text("@*x*y*b").size(); ++size) {
    std::string_view kept = fitting("@*x*y*b", size);
    // Up to `@*x*` the replacement is incomplete, so none of it may appear and only the `@*`
    // before it remains. From five characters on it is whole.
    if (kept.size() < 5) kept = kept.substr(0, 2);
    EXPECT_EQ(hex(replaced(set, source, text("-"), text("x*y"), kRaw, size)), hex(text(kept)))
        << size;
    // The source counts as read to its end only when all seven characters of the result fit.
    EXPECT_EQ(bytes_read(set) == source.size(), kept.size() == 7);
  }
}

TEST_P(Search, ReplacesUnderACollationAndStopsBetweenCharacters) {
  // kLinguistic includes kRaw, so the `~` is copied and the search goes on behind it. `&A` differs
  // from `@a` only in case, which these collations ignore.
  const std::string source = text("*&A~*@a*b");
  const std::string_view result = "*x~*x*b";
  for (const char* sort : {"BINARY_CI", "MULTILINGUAL_CI", "UCA1400_ROOT_CI"}) {
    set.set(LX_ITEM_SORT, sort);
    for (size_t size = 0; size <= text(result).size(); ++size) {
      const std::string_view kept = fitting(result, size);
      EXPECT_EQ(hex(replaced(set, source, text("@a"), text("x"), kLinguistic, size)),
                hex(text(kept)))
          << sort << ' ' << size;
      EXPECT_EQ(bytes_read(set) == source.size(), kept == result);
    }
  }
}

TEST(Replace, FollowsTheStrengthAndWhatTheCollationIgnores) {
  // Each row turns on one property of its collation. BINARY_AI takes `Éla` and `ela` alike, and
  // MULTILINGUAL keeps them apart. The punctuation in `.ela,` is ignored under MULTILINGUAL_AI,
  // and the comma behind the match stays in the text. In the keycap row the second `#` matches
  // without the two marks that follow the first. A control character is still found when it is
  // searched for by itself.
  const struct {
    const char *sort, *text, *search, *result;
  } cases[] = {{"BINARY_AI", "Élan elan", "ela", "-n -n"},
               {"MULTILINGUAL", "Élan elan", "ela", "Élan -n"},
               {"MULTILINGUAL_AI", "e\u0301la, Ela", ".ela,", "-, -"},
               {"MULTILINGUAL_CI", "x(Ela)x[ela]", "(ela)", "x-x[-]"},
               {"UCA1400_ROOT", "1#\uFE0F\u20E3 2#", "#\uFE0F\u20E3", "1- 2-"},
               {"UCA1400_ROOT", "a\u0001b", "\u0001", "a-b"}};
  for (const char* name : {"AL32UTF8", "AL16UTF16"}) {
    SetLocale set(name);
    for (const auto& each : cases) {
      set.set(LX_ITEM_SORT, each.sort);
      EXPECT_EQ(set.decode(replaced(set, set.encode(each.text), set.encode(each.search),
                                    set.encode("-"), kLinguistic)),
                each.result)
          << name << ' ' << each.sort;
    }
    // Four bytes hold the `a` but not the emoji as well: that takes 5 bytes in UTF-8 and 6 in
    // UTF-16, where half of the pair would still have fitted.
    EXPECT_EQ(replaced(set, set.encode("a😀b"), set.encode("b"), "", kLinguistic, 4),
              set.encode("a"));
  }
}

// A text that was cut within a pair and then went on, and one that is to be rid of such halves.
TEST(Replace, ALoneSurrogateHidesNothingAndAPairStaysWhole) {
  const SetLocale set("AL16UTF16");
  // D8 01 is the first half of a pair and DC 37 the second. A search for D8 01 in D8 01 DC 37 D8
  // 01 must replace only the last one, since the first belongs to a pair.
  const std::array<const char*, 3> cases[] = {{"D8 01 00 61 D8 01", "00 61", "D8 01 00 78 D8 01"},
                                              {"D8 01 00 61 D8 01", "D8 01", "00 78 00 61 00 78"},
                                              {"D8 01 DC 37 DC 37", "DC 37", "D8 01 DC 37 00 78"},
                                              {"D8 01 DC 37 D8 01", "D8 01", "D8 01 DC 37 00 78"},
                                              {"D8 01 D8 01 DC 37", "D8 01 DC 37", "D8 01 00 78"}};
  for (const auto& [text, search, result] : cases) {
    for (const ub4 flags : {kRaw, kRaw | LX_MATCH_IGNORE_CASE}) {
      EXPECT_EQ(hex(replaced(set, bytes(text), bytes(search), bytes("00 78"), flags)), result);
    }
  }
}

TEST(Replace, ALetterWhoseFoldingTheSetLacksMatchesOnlyItself) {
  // µ folds to a Greek letter that ISO-8859-1 lacks, and IBM437 has no small letters for these
  // three capitals. If a folding turned into a replacement character, `?` would match µ and `Ω`
  // would match all three.
  const std::array<const char*, 4> cases[] = {{"ISO-8859-1", "5 µm?", "?", "5 µmx"},
                                              {"IBM437", "ΓΘΩ", "Ω", "ΓΘx"}};
  for (const auto& [name, text, search, result] : cases) {
    SetLocale set(name);
    for (const char* sort : {"BINARY_CI", "BINARY_AI"}) {
      set.set(LX_ITEM_SORT, sort);
      EXPECT_EQ(set.decode(replaced(set, set.encode(text), set.encode(search), "x", kLinguistic)),
                result)
          << sort;
    }
  }
}

TEST(Replace, AnExplicitCollationTakesThePlaceOfTheHandles) {
  const std::pair<ub4, const char*> cases[] = {
      {LX_COLL_BINARY, "É E -"},
      {LX_COLL_USING_NLS_SORT, "É - -"},
      {LX_COLL_BINARY | LX_COLL_ACCENT_INSENSITIVE, "- - -"},
      {2, "É E -"},
      {2 | LX_COLL_ACCENT_INSENSITIVE, "- - -"},
      {12345, ""}};
  for (const char* name : {"ISO-8859-1", "AL32UTF8", "AL16UTF16"}) {
    SetLocale set(name);
    // The handle ignores case, so `E` staying in place under LX_COLL_BINARY shows that the
    // argument was used. LX_COLL_USING_NLS_SORT goes back to the handle and replaces both `E` and
    // `e`. The id 12345 yields no output.
    set.set(LX_ITEM_SORT, "BINARY_CI");
    const ExactBuffer text(set.encode("É E e"));
    const ExactBuffer search(set.encode("e"));
    const ExactBuffer dash(set.encode("-"));
    for (const auto& [id, result] : cases) {
      const ExactBuffer out(text.size());
      const size_t written =
          lxsRepStr2(out.data(), out.size(), text.data(), text.size(), search.data(), search.size(),
                     dash.data(), dash.size(), kLinguistic, set.handle(), id, set.glo());
      EXPECT_EQ(set.decode(out.text(written)), result) << name << ' ' << id;
    }
  }
}

TEST(SearchBytes, GoesOnAfterManyFindsInsideCharacters) {
  for (const char* name : {"AL16UTF16", "EUC-KR", "GB18030"}) {
    const SetLocale set(name);
    // Read from an odd offset, these bytes look like the pattern. It occurs that way 2000 times,
    // at offsets 1, 3 and so on up to 3999, and each occurrence has to be rejected for starting
    // inside a character.
    const std::string decoys = repeated("\xB0\xB1", 3000);
    const std::string pattern = repeated("\xB1\xB0", 1000);
    for (const ub4 flags : {kRaw, kNulEnded}) {
      EXPECT_EQ(found_at(set, decoys, pattern, flags), LX_NOT_FOUND);
      EXPECT_EQ(found_at(set, decoys + pattern + decoys, pattern, flags), decoys.size());
    }
  }
}

// The offset is the first place where the pattern starts on a character. In 83 41 41 the first 41
// is the second byte of a double-byte character, so the answer is 2. In the UTF-8 row E2 announces
// three bytes, so the two 41 after it are passed over although they are no valid continuation. In
// the IBM930 row the first C2 lies between the shift bytes and belongs to 45 C2.
TEST(SearchBytes, NeverMatchesInsideOrAcrossCharacters) {
  const struct {
    const char *set, *text, *pattern;
    size_t offset;
  } cases[] = {
      {"SHIFT-JIS", "83 41 41", "41", 2},
      {"SHIFT-JIS", "82 82 83 83 82 83", "82 83", 4},
      {"EUC-JP", "8F B0 A1 B0 A1", "B0 A1", 3},
      {"GB18030", "81 30 81 30 30", "30", 4},
      {"AL16UTF16", "41 00 41 42 00 41", "00 41", 4},
      {"AL16UTF16", "D8 00 DC 00 DC 00", "DC 00", 4},
      {"AL32UTF8", "E2 41 41 41", "41", 3},
      {"IBM930", "C1 0E 45 C2 0F C2", "C2", 5},
  };
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    EXPECT_EQ(found_at(set, bytes(each.text), bytes(each.pattern), kRaw), each.offset) << each.text;
  }
}

TEST(Replace, SkipsWhatMatchedWhateverItsLength) {
  const SetLocale set("AL32UTF8");
  // The ohm sign takes three bytes and ω two, so copying must go on behind the bytes that matched,
  // not after the length of the search text.
  EXPECT_EQ(replaced(set, "a\u2126b aωb a", "aΩ", "-", kRaw | LX_MATCH_IGNORE_CASE), "-b -b a");
}

TEST(Replace, LeavesEscapeSequencesAndWhatTheySwitchWhole) {
  for (const char* name : {"X-JIS-FULLWIDTH-KANA", "X-JIS-HALFWIDTH-KANA", "HZ-GB-2312",
                           "ISO-2022-KR", "ISO-2022-CN", "ISO-2022-JP"}) {
    SCOPED_TRACE(name);
    const SetLocale set(name);
    // Every letter and sign is also a byte of some sequence or double-byte character.
    const std::string text = set.encode("a文字}B山C!");
    for (char letter = '!'; letter < '~'; ++letter) {
      std::string expected = "a文字}B山C!";
      const size_t place = expected.find(letter);
      // Only letters that stand in the text as characters are replaced. For the others the text
      // must come back unchanged, even if their byte occurs in an escape sequence or a double-byte
      // character.
      if (place != expected.npos) expected[place] = '+';
      EXPECT_EQ(set.decode(replaced(set, text, std::string(1, letter), "+", kRaw)), expected);
    }
    // The Korean and the Chinese set name their double-byte characters once, before the first.
    const std::string run = set.encode("山");
    // Encoded alone, 山 brings its own switching sequences. Where the text does not contain it in
    // that form, there is nothing to replace.
    if (text.find(run) == text.npos) continue;
    EXPECT_EQ(set.decode(replaced(set, text, run, "-", kRaw)), "a文字}B-C!");
  }
}

}  // namespace
}  // namespace tessel::test
