// The SQL functions under linguistic collations.
#include "like_model.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

// A check run under these sorts may expect only what all four give, so results that hang on one
// sort's weights have tests of their own.
constexpr const char* kCaselessSorts[] = {"BINARY_CI", "MULTILINGUAL_CI", "UCA1400_ROOT_CI",
                                          "CODED_THAI_CI"};

void under_every_caseless_sort(const std::function<void(Sql&)>& check) {
  for (const char* sort : kCaselessSorts) in_every_set(check, sort);
}

TEST(Linguistic, StringFunctionsIgnoreCase) {
  under_every_caseless_sort([](Sql& sql) {
    // In the translation A becomes я and Я becomes 1, while b, the third member, has no
    // counterpart in "я1" and is dropped, which gives "я11". Trimming stops at the first character
    // outside the set, so the Я between x and y stays.
    const std::pair<std::string, const char*> cases[] = {
        {sql.replace("xAЯbaя", "aя", "1"), "x1b1"},
        {sql.translate("AЯbЯ", "aяB", "я1"), "я11"},
        {sql.trim("AЯaxЯyяAЯ", "aя", LXK_TRIM_LEADING | LXK_TRIM_TRAILING), "xЯy"},
        {sql.trim("AЯ", "aя", LXK_TRIM_TRAILING), ""},
    };
    for (const auto& [result, expected] : cases) EXPECT_EQ(result, sql.bytes(expected)) << expected;
    // The search string stands at 2 and at 6. A negative start counts from the end and searches
    // backwards: -3 is position 5, from where the match at 6 is out of reach and the one at 2 is
    // found.
    EXPECT_EQ(sql.instr("xЯAbяЯa", "яa"), 2);
    EXPECT_EQ(sql.instr("xЯAbяЯa", "яa", 1, 2), 6);
    EXPECT_EQ(sql.instr("xЯAbяЯa", "яa", 3), 6);
    EXPECT_EQ(sql.instr("xЯAbяЯa", "яa", -1), 6);
    EXPECT_EQ(sql.instr("xЯAbяЯa", "яa", -1, 2), 2);
    EXPECT_EQ(sql.instr("xЯAbяЯa", "яa", -3), 2);
    EXPECT_EQ(sql.instr("xЯAbяЯa", "яa", 1, 3), 0);
  });
}

TEST(Linguistic, LikeAgreesWithItsDefinition) {
  in_every_set(
      [](Sql& sql) { expect_like_as_defined(sql, kCapitalSymbols, std::size(kCapitalSymbols)); },
      "BINARY_CI");
  // The real sorts ignore punctuation, which the definition does not.
  under_every_caseless_sort([](Sql& sql) {
    // This leaves A and Я for the texts, and a, я and the wildcards for the patterns.
    expect_like_as_defined(sql, kCapitalSymbols, kLetters - 1);
    // The first "a" is followed by "Xc" and fails, so the search has to go on to "aYb".
    EXPECT_TRUE(sql.like("aXcaYb", "%A_B%"));
    EXPECT_TRUE(sql.like("xya", "%_A%"));
    EXPECT_TRUE(sql.like("a%b", "A!%%", "!"));
    EXPECT_FALSE(sql.like("axb", "A!%%", "!"));
  });
}

TEST(Linguistic, AnEscapedWildcardIsNoLetterThatTheSortCannotWeigh) {
  for (const char* sort : {"CODED_JAPANESE", "CODED_JAPANESE_CI", "CODED_THAI_CI"}) {
    in_every_set(
        [](Sql& sql) {
          // The sort may have no weight for я or 漢. Such a letter must not pass for the literal
          // sign, as it could if two characters without weights were taken as equal.
          EXPECT_FALSE(sql.like("яя", "я!%", "!"));
          EXPECT_FALSE(sql.like("漢", "!_", "!"));
          EXPECT_TRUE(sql.like("я%_", "я!%!_", "!"));
        },
        sort);
  }
}

TEST(Linguistic, TheDefaultCollationDependsOnTheFunction) {
  Sql sql("AL32UTF8");
  // The sort of the handle alone does not touch LIKE, which stays binary until the comparison is
  // set to LINGUISTIC. Case conversion follows the sort as soon as its own flag asks for it. The
  // steps build on each other, as they share one handle.
  sql.set(LX_ITEM_SORT, "GERMAN_CI");
  EXPECT_FALSE(sql.like("A", "a"));
  EXPECT_EQ(sql.to_case("ß", LX_CASE_UPPER | LXK_CASE_LINGUISTIC), "SS");
  EXPECT_EQ(sql.to_case("ß", LX_CASE_UPPER), "ß");
  sql.set(LX_ITEM_COMPARISON, "LINGUISTIC");
  EXPECT_TRUE(sql.like("A", "a"));
  // A collation given with the call goes before the settings of the handle.
  sql.collation = LX_COLL_BINARY;
  EXPECT_FALSE(sql.like("A", "a"));
}

TEST(Linguistic, InitcapGoesByTheHandlesOwnSort) {
  // Only the first entry names std::tuple, from which the type of the whole list is deduced.
  for (const auto& [set, sort, expected] : {std::tuple("AL32UTF8", "BINARY", "Izmir Ili"),
                                            {"AL32UTF8", "TURKISH", "İzmir İli"},
                                            {"AL16UTF16", "TURKISH", "İzmir İli"}}) {
    Sql sql(set);
    sql.set(LX_ITEM_SORT, sort);
    const ExactBuffer text(sql.encode("izmir ili"));
    // The buffer has exactly the size of the expected result, which can exceed that of the input:
    // in AL32UTF8 each İ takes two bytes for the one of i, so 9 bytes become 11.
    const ExactBuffer out(sql.encode(expected).size());
    EXPECT_EQ(sql.decode(out.text(lxkInitcap(out.data(), out.size(), text.data(), text.size(),
                                             nullptr, sql.handle(), sql.glo()))),
              expected);
  }
}

TEST(Linguistic, AMatchMayHaveAnotherLength) {
  for (const char* set : {"ISO-8859-1", "AL32UTF8", "AL16UTF16"}) {
    SCOPED_TRACE(set);
    Sql sql(set, "UCA1400_ROOT_AI");
    // Here ß weighs as much as "ss", in the text as in the pattern. In "strass_" the run takes
    // "Straß" and the underscore the e.
    EXPECT_TRUE(sql.like("Straße x", "strass_ X"));
    EXPECT_TRUE(sql.like("xMaßy", "%ASS_"));
    EXPECT_TRUE(sql.like("xMassyz", "%aß_Z%"));
    EXPECT_EQ(sql.instr("ß", "ss"), 1);
    EXPECT_EQ(sql.instr("Maß", "ss", -1), 3);
    // The result is the byte position of the second ß, so it depends on the set: 4 in ISO-8859-1,
    // 6 in AL32UTF8 and 7 in AL16UTF16.
    EXPECT_EQ(sql.instr("éßxßy", "ss", 1, 2, LXK_BYTES), sql.bytes("éßx").size() + 1);
    // One member of the set takes two letters of the text, and both give way to a single z.
    EXPECT_EQ(sql.translate("Masse", "ß", "z"), sql.bytes("Maze"));
    EXPECT_EQ(sql.trim("ssxß", "ß", LXK_TRIM_ONE_CHARACTER), sql.bytes("x"));
  }
}

// Under a monolingual sort most letters equal only themselves, and are sought by their bytes.
TEST(Linguistic, FindsLettersThatHaveASecondCodeOrJoinOthers) {
  for (const char* set : {"AL32UTF8", "AL16UTF16"}) {
    SCOPED_TRACE(set);
    Sql greek(set, "GREEK");
    // U+1F71 and U+03AC are two codes of the same letter, so a search for the bytes of one would
    // miss the other.
    EXPECT_TRUE(greek.like("x\u1F71y", "%\u03AC%"));
    EXPECT_EQ(greek.instr("x\u1F71y", "\u03ACy"), 2);
    EXPECT_EQ(greek.replace("x\u1F71y", "\u03AC", "z"), greek.bytes("xzy"));
    Sql czech(set, "CZECH");
    // In Czech "ch" is a letter of its own, so its c is not found by itself, though its h is. In
    // "ch co" the first c that counts is therefore at 4.
    EXPECT_FALSE(czech.like("chata", "%c%"));
    EXPECT_TRUE(czech.like("chata", "%h%"));
    EXPECT_EQ(czech.instr("ch co", "c"), 4);
    EXPECT_EQ(czech.replace("ch co", "c", "z"), czech.bytes("ch zo"));
  }
}

TEST(Linguistic, ReplaceRemovesWhatEndsATextThoughTheOutputIsFull) {
  const std::tuple<const char*, const char*, ub4> cases[] = {
      {"xyab", "", LX_STATUS_OK},
      {"xyab", "z", LX_STATUS_OUTPUT_TOO_SMALL},
      {"xyac", "", LX_STATUS_OUTPUT_TOO_SMALL}};
  for (const char* set : {"ISO-8859-1", "AL32UTF8"}) {
    Sql sql(set, "GERMAN");
    // The output is full after "xy". The function must still look at the rest: if that is only an
    // "ab" to be removed, nothing is lost and the status is OK, while anything left to write makes
    // the output too small.
    sql.capacity = 2;
    for (const auto& [text, by, status] : cases) {
      EXPECT_EQ(sql.replace(text, "ab", by), "xy");
      EXPECT_EQ(sql.status(), status) << text << " in " << set;
    }
  }
}

TEST(Linguistic, ASyllableMatchesWholeHoweverItIsWritten) {
  for (const char* sort : {"UCA1400_ROOT", "UCA1400_ROOT_AI", "MULTILINGUAL_KOREAN_CI"}) {
    for (const char* set : {"AL32UTF8", "AL16UTF16", "GB18030"}) {
      Sql sql(set, sort);
      // The same two syllables, once as single codes and once as their parts. 하 is 1112 1161 and 한
      // is 1112 1161 11AB, so a match part by part would take 하 and leave the final consonant
      // behind. In the same way 구 is the beginning of 국.
      for (const char* text : {"한국", "\u1112\u1161\u11AB\u1100\u116E\u11A8"}) {
        SCOPED_TRACE(testing::Message() << set << " " << sort << " " << text);
        EXPECT_TRUE(sql.like(text, "한%"));
        EXPECT_FALSE(sql.like(text, "하%"));
        EXPECT_FALSE(sql.like(text, "%\u1100\u116E%"));
        EXPECT_EQ(sql.instr(text, "구"), 0);
        EXPECT_EQ(sql.replace(text, "하", "x"), sql.bytes(text));
      }
    }
  }
}

TEST(Linguistic, AMatchLeavesTheBlanksAroundIt) {
  under_every_caseless_sort([](Sql& sql) {
    // Blanks and control characters may have no weight, so a match found by weights could stretch
    // over them. What is replaced or trimmed must be the letter alone. In " sa s" the blank in
    // front also stops the trimming, although it weighs nothing.
    const std::pair<std::string, const char*> cases[] = {
        {sql.translate("john smith", "s", "X"), "john Xmith"},
        {sql.translate("a - s  ", "S", "X"), "a - X  "},
        {sql.replace("a \x01s\x01 b", "S", "X"), "a \x01X\x01 b"},
        {sql.trim(" sa s", "S", LXK_TRIM_LEADING | LXK_TRIM_TRAILING), " sa "},
        {sql.trim("s as ", "S", LXK_TRIM_LEADING | LXK_TRIM_TRAILING), " as "},
    };
    for (const auto& [result, expected] : cases) EXPECT_EQ(result, sql.bytes(expected)) << expected;
    // The underscore takes the blank, which therefore must not be swallowed by the match of "N"
    // before it.
    EXPECT_TRUE(sql.like("john smith", "%N_Smith"));
  });
}

TEST(Linguistic, LikeTakesWhatIsIgnorableAtTheEndsOfARun) {
  // A run may take ignorable characters around its match, such as the ")" after "lehrer(in", but
  // an underscore still needs a character of its own: "ab" has none between a and b. After a final
  // underscore there is no run left to take the blank of "ab ". A run of ignorable characters
  // needs one in the text, though not the same: "-" finds the blank in "a b" and nothing in "ab".
  const std::tuple<const char*, const char*, bool> cases[] = {
      {"Lehrer(in)", "lehrer(in", true},
      {"  ab                    ", "%AB", true},
      {"a - b", "a_b", true},
      {"ab ", "a_", false},
      {"ab", "a_b", false},
      {"ab", "%-%", false},
      {"a b", "%-%", true},
      {"ab", "%a!%b%", false},
      {"    a    c    a b", "%-_a_b%", true},
      {"    a  b    a  bc", "%-_ab_", true},
      {"    a    b", "%-_a_b_", false}};
  for (const char* sort : {"MULTILINGUAL_CI", "UCA1400_ROOT_AI"}) {
    in_every_set(
        [&](Sql& sql) {
          for (const auto& [text, pattern, expected] : cases) {
            EXPECT_EQ(sql.like(text, pattern, "!"), expected) << text << " like " << pattern;
          }
        },
        sort);
  }
}

TEST(Linguistic, LikeFindsASuffixHoweverLongItsMatchIs) {
  // All cases put these 3000 characters before the end of the text, so the suffix lies far from
  // the start.
  const std::string start(3000, 'x');
  // With these blanks the two letters of "%AB" match 802 characters, so the length of the pattern
  // sets no bound on how far back a suffix may begin. U+FDFA is another case: one character that
  // matches a phrase of 18.
  const std::string blanks(400, ' ');
  const std::tuple<std::string, const char*, bool> cases[] = {
      {"ab", "%AB", true},
      {"abx", "%AB", false},
      {"aяb", "%A_B", true},
      {"a" + blanks + "b" + blanks, "%AB", true},
      {"ab" + start, "%AB%X", true},
      {"ab" + start, "%AB", false},
      {"صلى الله عليه وسلم", "%\uFDFA", true}};
  for (const char* set : {"AL32UTF8", "UTF8", "AL16UTF16"}) {
    Sql sql(set, "UCA1400_ROOT_AI");
    for (const auto& [end, pattern, expected] : cases) {
      EXPECT_EQ(sql.like(start + end, pattern), expected) << set << " " << pattern;
    }
  }
}

TEST(Linguistic, TrimAndTranslateKeepSurrogatePairsWhole) {
  for (const char* set : {"UTF8", "UTFE", "AL16UTF16", "AL16UTF16LE"}) {
    for (const char* sort : kCaselessSorts) {
      SCOPED_TRACE(std::string(set) + " " + sort);
      Sql sql(set, sort);
      // The ideographs are U+20000 to U+20002, whose pairs share the high surrogate D840. Working
      // on halves would find the first half of 𠀀 in 𠀁 and tear the pair apart.
      EXPECT_EQ(sql.trim("𠀀𠀁a𠀁𠀀", "𠀀", LXK_TRIM_LEADING | LXK_TRIM_TRAILING),
                sql.bytes("𠀁a𠀁"));
      EXPECT_EQ(sql.translate("𠀀𠀁a", "𠀀a", "1𠀂"), sql.bytes("1𠀁𠀂"));
    }
  }
}

TEST(Linguistic, InstrKeepsCharactersWholeAmongRawBytes) {
  under_every_caseless_sort([](Sql& sql) {
    const std::string text = "aЯ漢яЯA漢";
    for (const char* search : {"A", "я", "漢"}) {
      for (const sb4 from : {1, 2, 4, -1, -3}) {
        for (const ub8 occurrence : {1, 2, 3}) {
          // Both calls answer in bytes, so they must agree for each start and occurrence, even if
          // a start falls inside a character.
          EXPECT_EQ(sql.instr(text, search, from, occurrence, LXK_RAW_BYTES),
                    sql.instr(text, search, from, occurrence, LXK_BYTES))
              << search << " " << from << " " << occurrence;
        }
      }
    }
    EXPECT_EQ(sql.instr(text, "A", 1, 2, LXK_RAW_BYTES), sql.instr(text, "A", -1, 1, LXK_BYTES));
    // Without this the line before would also hold if both searches found nothing.
    EXPECT_NE(sql.instr(text, "A", 1, 2, LXK_RAW_BYTES), 0);
  });
}

TEST(Linguistic, LikeKeepsCharactersWholeAmongRawBytes) {
  for (const char* set : {"EUC-JP", "GB18030", "IBM930", "AL32UTF8"}) {
    for (const char* sort : {"BINARY_CI", "GERMAN", "MULTILINGUAL", "UCA1400_ROOT_CI"}) {
      Sql sql(set, sort);
      // Among raw bytes an underscore takes one byte and may stand for a part of 漢, while the
      // letters of the pattern must still be found as whole characters. Each pattern matches on
      // those terms.
      for (const char* pattern : {"%я", "Яя%я", "%__я", "%_%_я%я", "%я_%я", "%я漢я"}) {
        EXPECT_TRUE(sql.like("Яяя漢я", pattern, "", LXK_RAW_BYTES))
            << pattern << " in " << set << " under " << sort;
      }
    }
  }
}

TEST(Linguistic, AMatchDoesNotEndInsideALetter) {
  const std::tuple<const char*, const char*, const char*, const char*> cases[] = {
      {"UCA1400_ROOT", "한국 구", "구", "한국 #"},
      {"UCA1400_ROOT_AI", "Maße mas", "mas", "Maße #"},
      {"BINARY_CI", "Maße se", "se", "Maße #"},
      {"UCA1400_ROOT_CI", "e\u0301 a\u0302\u0301 a\u0302", "â", "e\u0301 a\u0302\u0301 #"},
      {"UCA1400_ROOT_CI", "e\u0301 q\u0301 e", "e", "e\u0301 q\u0301 #"},
      {"UCA1400_ROOT_CI", "กุ่ ก่", "ก", "#ุ่ #่"},  // these marks compose with nothing
      {"UCA1400_ROOT", "-\u0E38", "-", "#\u0E38"},
      {"UCA1400_ROOT_AI", "e\u0301 e x", "é", "# # x"},
      {"UCA1400_ROOT_AI", "⑴ 1", "⑴", "# #"},
      {"MULTILINGUAL_CI", "q\u0301 q", "q", "q\u0301 #"},
      {"UCA1400_TSPANISH", "chic", "c", "chi#"}};
  for (const char* set : {"AL32UTF8", "UTFE", "GB18030", "AL16UTF16"}) {
    for (const auto& [sort, text, search, expected] : cases) {
      Sql sql(set, sort);
      EXPECT_EQ(sql.decode(sql.replace(text, search, "#")), expected) << set << " " << sort;
    }
  }
}

// The hyphen takes the weight of the stroke, though not that of the vowel.
TEST(Linguistic, LikeDoesNotPartAHyphenFromItsMarks) {
  Sql sql("AL32UTF8", "UCA1400_ROOT_CI");
  // The first hyphen can be passed over as ignorable. The second can not while U+0338 follows, so
  // the pattern has to name it too; before U+0E38 alone it can.
  EXPECT_FALSE(sql.like("--\u0338\u0E38", "\u0338\u0E38"));
  EXPECT_TRUE(sql.like("--\u0338\u0E38", "-\u0338\u0E38"));
  EXPECT_TRUE(sql.like("--\u0E38", "\u0E38"));
}

// A letter of Latin-1 may look like the start of a longer character.
TEST(Linguistic, TranslateSkipsNoNeighboursOfAStrayLeadByte) {
  for (const char* sort : {"GERMAN_CI", "MULTILINGUAL_CI", "UCA1400_ROOT_CI"}) {
    SCOPED_TRACE(sort);
    Sql sql("UTF8", sort);
    // The stray bytes are no valid UTF8 and must reach the function as they are.
    sql.raw = true;
    // F0 announces four bytes. If they were skipped as one character, "aba" would go with it and
    // the first two letters a would stay untranslated.
    for (const std::string stray : {"\xF0", "\xF0\x9F", "\xF1", "\xF4\x80", "\xE9", "\xF5"}) {
      EXPECT_EQ(sql.translate(stray + "abab", "a", "x"), stray + "xbxb");
    }
  }
}

TEST(Linguistic, TrimAndTranslateKeepAnAccentWithItsLetter) {
  for (const char* set : {"AL32UTF8", "UTFE", "GB18030", "AL16UTF16"}) {
    for (const std::string sort : {"MULTILINGUAL", "UCA1400_ROOT"}) {
      SCOPED_TRACE(set + (" " + sort));
      Sql exact(set, sort.c_str());
      EXPECT_EQ(exact.translate("c\u0301c", "c", "1"), exact.bytes("c\u03011"));
      EXPECT_EQ(exact.trim("c\u0301c", "c", LXK_TRIM_LEADING), exact.bytes("c\u0301c"));
      Sql lax(set, (sort + "_AI").c_str());
      // Without regard to accents ć counts as c, and its accent disappears together with it.
      EXPECT_EQ(lax.translate("c\u0301c", "c", "1"), lax.bytes("11"));
      EXPECT_EQ(lax.trim("c\u0301ac", "c", LXK_TRIM_LEADING), lax.bytes("ac"));
      EXPECT_EQ(lax.trim("cac\u0301", "c", LXK_TRIM_TRAILING), lax.bytes("ca"));
    }
  }
}

TEST(Linguistic, InstrCountsInTheUnitAskedFor) {
  // The first x is at byte 8 in AL32UTF8, at 5 in UTF-16 units, at 4 in code points and at 3 in
  // complete characters.
  const std::string text = "😀e\u0301xe\u0301x";
  for (const char* set : {"AL32UTF8", "UTF8", "AL16UTF16"}) {
    Sql binary(set, "BINARY");
    for (const char* sort : kCaselessSorts) {
      Sql sql(set, sort);
      for (const ub4 unit : {0U, LXK_BYTES, LX_UNIT_UTF16, LX_UNIT_CODE_POINT, LX_UNIT_COMPLETE}) {
        for (const sb4 from : {1, 4, -1, -2}) {
          // The binary search for the small letter gives the expected position, so the unit has to
          // be counted alike in both ways of searching.
          EXPECT_EQ(sql.instr(text, "X", from, 1, unit), binary.instr(text, "x", from, 1, unit))
              << set << " " << sort << " " << unit << " " << from;
        }
      }
      EXPECT_EQ(sql.instr(text, "X", 1, 2, LX_UNIT_COMPLETE), 5);
      EXPECT_EQ(sql.instr(text, "é", 1, 1, LX_UNIT_COMPLETE), 2);
    }
  }
}

TEST(Linguistic, InstrTrimsAndChecksItsSearchString) {
  Sql sql("AL32UTF8", "UCA1400_ROOT_CI");
  // The control characters around the A are trimmed, or the match would need them in the text. The
  // literal is split because "\x01A" would be read as one longer escape.
  EXPECT_EQ(sql.instr("xab",
                      "\x01"
                      "A\x01"),
            2);
  // A search string of nothing but such characters is kept and found as it stands.
  EXPECT_EQ(sql.instr("x\x01", "\x01"), 2);
  Sql binary("AL32UTF8", "BINARY_CI");
  binary.raw = true;
  // The search string ends within a character. That gives 0 as if nothing were found, so only the
  // status tells the difference.
  EXPECT_EQ(binary.instr("abc", "a\xE3", 1, 1, LX_UNIT_CODE_POINT), 0);
  EXPECT_EQ(binary.status(), LX_STATUS_CUT_CHARACTER);
}

TEST(Linguistic, ASensitiveCollationFindsPunctuationWhateverTheHandleIgnores) {
  for (const char* own : {"BINARY", "BINARY_CI", "GERMAN_AI", "MULTILINGUAL_CI"}) {
    SCOPED_TRACE(own);
    Sql sql("AL32UTF8", "MULTILINGUAL");
    // The sort of the handle now differs from the collation of the call, and it is the latter that
    // decides whether blanks and hyphens can be found.
    sql.set(LX_ITEM_SORT, own);
    EXPECT_EQ(sql.instr("New Zealand", " "), 4);
    // The match begins at the blank and not at the Z, so the blank counts as part of it.
    EXPECT_EQ(sql.instr("New Zealand", " Z"), 4);
    EXPECT_EQ(sql.replace("1-2-3", "-", ""), "123");
  }
}

TEST(Linguistic, TrimRemovesALongTrailingRun) {
  in_every_set(
      [](Sql& sql) {
        // Room for the longest text that is kept, 900 times "Яb".
        sql.capacity = 8000;
        for (const size_t kept : {0, 1, 150, 900}) {
          const std::string start = replaced(std::string(kept, '*'), "*", "Яb");
          // The run is 1200 characters, all in the trimmed set. The b at the end of the text
          // before it is what stops the trimming; with nothing kept the result is empty.
          const std::string run = replaced(std::string(400, '*'), "*", "ЯЯA");
          EXPECT_EQ(sql.trim(start + run, "aя", LXK_TRIM_TRAILING), sql.bytes(start)) << kept;
        }
      },
      "MULTILINGUAL_CI");
}

// Of characters that come twice, the first counts.
TEST(Linguistic, ALargeSetIsSearchedLikeASmallOne) {
  std::string ideographs;
  // These are 64 ideographs, none of which occurs in the texts, so they enlarge a set without
  // changing the result. The loop counts right whether char is signed or not.
  for (char last = '\x80'; last < '\xC0'; ++last) ideographs += std::string("\xE4\xB8") + last;
  // One x for each ideograph, so that "12" still falls to the first two members of the set behind
  // them.
  const std::string replaced_by(ideographs.size() / 3, 'x');
  for (const char* sort : {"GERMAN_CI", "SPANISH", "MULTILINGUAL_CI", "MULTILINGUAL_AI",
                           "UCA1400_ROOT_CI", "UCA1400_TSPANISH", "BINARY_AI", "BINARY"}) {
    SCOPED_TRACE(sort);
    Sql sql("AL32UTF8", sort);
    for (const std::string text :
         {"chaÉ a\u0301bC", "\u0301ab", "Straße", "x\x01- ab", "lLama ch"}) {
      for (const std::string set : {"aé", "cb", "ßs", "\u0301", "\x01-xb", "Lh"}) {
        // The second copy of the set has no counterpart and would delete its characters if it
        // counted.
        EXPECT_EQ(sql.translate(text, set + ideographs + set, "12"),
                  sql.translate(text, set, "12"));
        EXPECT_EQ(sql.translate(text, ideographs + set, replaced_by + "12"),
                  sql.translate(text, set, "12"));
        for (const ub4 side : {LXK_TRIM_LEADING, LXK_TRIM_TRAILING}) {
          EXPECT_EQ(sql.trim(text, ideographs + set, side), sql.trim(text, set, side));
        }
      }
    }
  }
}

// To test each place against each member, or to the end of the row, would take hours.
TEST(Linguistic, LongRowsAreWalkedOnce) {
  constexpr size_t kLength = 300'000;
  // The only member that matches stands last, behind 300,000 others, so comparing each A with each
  // member would take some 90 billion steps.
  const std::string others = std::string(kLength, 'b') + "a";
  for (const char* sort : {"BINARY_CI", "GERMAN_CI", "MULTILINGUAL_CI", "UCA1400_ROOT_CI"}) {
    SCOPED_TRACE(sort);
    Sql sql("AL32UTF8", sort);
    sql.capacity = kLength;
    const std::string row(kLength, 'A');
    EXPECT_EQ(sql.trim(row, others, LXK_TRIM_LEADING), "");
    EXPECT_EQ(sql.trim(row, others, LXK_TRIM_TRAILING), "");
    // Compared by hand, since EXPECT_EQ would print both long strings on a failure.
    EXPECT_TRUE(sql.translate(row, others, std::string(kLength, 'x') + "y") ==
                std::string(kLength, 'y'));
    std::string accents;
    while (accents.size() < kLength) accents += "\u0301";
    // The row is one unbroken sequence of 150,000 accents. Looking for its end anew from each
    // place would take quadratic time.
    EXPECT_EQ(sql.instr(accents, "a"), 0);
    // Control characters can be ignorable, so a search that tried to pass over them from each
    // place would also walk the row again and again.
    EXPECT_FALSE(sql.like(std::string(kLength, '\0'), "%a%", "", LX_UNIT_COMPLETE));
  }
}

TEST(Linguistic, TrimKeepsASurrogatePairWholeWhenItCuts) {
  Sql sql("AL16UTF16", "BINARY_CI");
  // After the trimming "a😀" needs six bytes. Five would hold the a and the first half of the pair,
  // but only the a may be written.
  sql.capacity = 5;
  EXPECT_EQ(sql.trim("Xa😀", "x", LXK_TRIM_LEADING), sql.bytes("a"));
}

TEST(Linguistic, CompleteCharactersAreComposedFirst) {
  for (const char* set : {"AL32UTF8", "AL16UTF16"}) {
    Sql sql(set, "BINARY_CI");
    // The decomposed É of the text counts as one character, so the underscore falls on the y.
    EXPECT_TRUE(sql.like("xE\u0301yz", "%é_Z", "", LX_UNIT_COMPLETE));
    EXPECT_TRUE(sql.like(std::string(5000, 'x') + "Éy", "%e\u0301_", "", LX_UNIT_COMPLETE));
    // The letter alone is not enough: a grave accent does not match an acute.
    EXPECT_FALSE(sql.like("xE\u0300y", "%é_", "", LX_UNIT_COMPLETE));

    const std::string text = sql.bytes("aE\u0301x");
    const std::string piece = sql.bytes("Aé");
    ub4 offset = 9;
    ub4 length = 0;
    EXPECT_TRUE(lxkCompMatchLin(piece.data(), piece.size(), text.data(), text.size(), &offset,
                                &length, sql.handle(), LX_COLL_CASE_INSENSITIVE, sql.glo()));
    EXPECT_EQ(offset, 0);
    // The length is that of the match in the text as it was given, not in its composed form: 4
    // bytes in AL32UTF8, though the piece has 3.
    EXPECT_EQ(length, sql.bytes("aE\u0301").size());
  }
}

TEST(Linguistic, LongTextsAreMatchedElementByElement) {
  const std::string tail(4001, 'z');
  const struct {
    const char* sort;
    const char* piece;
    const char* text;   // before the tail
    const char* taken;  // null: no match
  } cases[] = {
      {"BINARY_CI", "aé", "AE\u0301x", "AE\u0301"},
      {"BINARY_CI", "aq", "Aq\u0301", nullptr},
      {"GERMAN_CI", "ä-b", "A\u0308-Bc", "A\u0308-B"},
      {"GERMAN_CI", "ab", "a-b", nullptr},
      {"MULTILINGUAL", "é", "E\u0301", nullptr},
      {"MULTILINGUAL_CI", "é-b", "E\u0301B--c", "E\u0301B--"},
      {"MULTILINGUAL_CI", "e", "E\u0301", nullptr},
      {"MULTILINGUAL_CI", "-", "a", ""},
      {"UCA1400_ROOT", "é😀", "e\u0301😀b", "e\u0301😀"},
      {"UCA1400_ROOT", "ss", "ß", nullptr},
      {"UCA1400_ROOT_AI", "mass", "\x01Maß\x01y", "\x01Maß\x01"},
      {"UCA1400_ROOT_AI", "ßé", "SSEx", "SSE"},
      {"UCA1400_ROOT_AI", "mas", "Maß", nullptr},
      {"CODED_JAPANESE", "漢", "б", nullptr},
      {"CODED_JAPANESE", "é", "e\u0301x", "e\u0301"},
      {"UCA1400_TSPANISH", "ac", "ach", nullptr},
      {"UCA1400_TSPANISH", "ach", "ache", "ach"},
  };
  for (const char* set : {"AL32UTF8", "UTF8", "AL16UTF16"}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(std::string(set) + " " + c.sort + " " + c.piece);
      Sql sql(set, c.sort);
      // The matcher wants the internal number of the collation, which is looked up through the
      // handle.
      const lxcollid collation = lxpGetInternalCollationID(sql.handle(), sql.collation, sql.glo());
      const ExactBuffer text(sql.bytes(c.text + tail));
      const ExactBuffer piece(sql.bytes(c.piece));
      ub4 offset = 9;
      ub4 length = 9;
      const bool matched = lxkCompMatchLin(piece.data(), piece.size(), text.data(), text.size(),
                                           &offset, &length, sql.handle(), collation, sql.glo());
      EXPECT_EQ(matched, c.taken != nullptr);
      // Without a match the length is not written and keeps its 9.
      EXPECT_EQ(length, c.taken != nullptr ? sql.bytes(c.taken).size() : 9);
      // For these long texts the offset is not written, with or without a match; the short text in
      // the test before this one gets 0.
      EXPECT_EQ(offset, 9);
    }
    // LIKE comes this way with a long run; and before a long text, but not with a run without
    // weights, which would begin any.
    Sql sql(set, "UCA1400_ROOT_CI");
    const std::string run(2001, 'Z');
    EXPECT_TRUE(sql.like("xe\u0301" + run + "y", "%É" + run + "_", "", LX_UNIT_COMPLETE));
    // The pattern asks for one z more than the text has.
    EXPECT_FALSE(sql.like("xe\u0301" + run, "xÉ" + run + "z", "", LX_UNIT_COMPLETE));
    // Once with a text of a few characters and once with more than 4000, as the answer must not
    // depend on the length.
    for (const char* rest : {"z", tail.c_str()}) {
      EXPECT_FALSE(sql.like(std::string("a") + rest, "%\x01%", "", LX_UNIT_COMPLETE));
      EXPECT_TRUE(sql.like(std::string("a\x01") + rest, "%\x01%", "", LX_UNIT_COMPLETE));
    }
  }
}

TEST(Linguistic, LikeReportsThatItCouldNotCompose) {
  Sql sql("AL32UTF8", "BINARY_CI");
  const std::string text = std::string(2000, 'x') + "E\u0301";
  // With enough memory the text does match, so a false result below can only come from the failed
  // allocation.
  ASSERT_TRUE(sql.like(text, "%é", "", LX_UNIT_COMPLETE));
  for_each_allocation_failure([&] {
    const bool matched = sql.like(text, "%é", "", LX_UNIT_COMPLETE);
    // A call without memory must not pass for a plain mismatch. A match found in spite of the
    // failure has to report success.
    EXPECT_EQ(sql.word, matched ? 0 : LX_STATUS_OUT_OF_MEMORY);
    return matched;
  });
}

TEST(Linguistic, ExportsEachMatcher) {
  const struct {
    decltype(&lxkLikeSB_COL) matcher;
    const char* set;
    const char* text;
  } cases[] = {
      {lxkLikeSB_COL, "ISO-8859-1", "Aé"},
      {lxkLikeMBNS_COL, "EUC-JP", "A漢"},
      {lxkLikeMBS_COL, "IBM930", "A漢"},
      {lxkLikeUTF8_COL, "UTF8", "A😀"},
      {lxkLikeUTF8A_COL, "UTF8", "A😀"},
      {lxkLikeUTF8C_COL, "UTF8", "Ae\u0301"},
      {lxkLikeUTF16_COL, "AL16UTF16", "A漢"},
      {lxkLikeUTF16A_COL, "AL16UTF16", "A😀"},
      {lxkLikeUTF16C_COL, "AL16UTF16", "Ae\u0301"},
  };
  for (const auto& c : cases) {
    const Sql sql(c.set);
    const std::string text = sql.bytes(c.text);
    // The pattern tests both things at once: the small a needs the collation, and the underscore
    // must take the whole second character.
    const std::string pattern = sql.bytes("a_");
    // The collation is passed as an argument here, so the handle needs no sort of its own.
    EXPECT_TRUE(c.matcher(text.data(), text.size(), pattern.data(), pattern.size(), nullptr, 0, 0,
                          nullptr, sql.handle(), LX_COLL_CASE_INSENSITIVE, sql.glo()))
        << &c - cases;
  }
}

}  // namespace
}  // namespace tessel::test
