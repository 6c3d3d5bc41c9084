// LIKE under the binary collation, and the prefix of a pattern.
#include "like_model.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

TEST(Like, AgreesWithItsDefinitionInEverySetAndUnit) {
  in_every_set(
      [](Sql& sql) { expect_like_as_defined(sql, kTextSymbols, std::size(kTextSymbols)); });
}

TEST(Like, RefusesAMisusedEscapeUnlessToldThatItWasChecked) {
  in_every_set([](Sql& sql) {
    // Each pattern has an escape at its end or before an ordinary character. The last one,
    // "x%!!!", holds an escaped "!" and then a lone one, and is refused although "ab" already
    // differs at its first letter.
    for (const char* pattern : {"a!", "a!b", "!a", "x%!!!"}) {
      EXPECT_FALSE(sql.like("ab", pattern, "!"));
      EXPECT_EQ(sql.word, LXK_STATUS_BAD_PATTERN) << pattern;
    }
    // With LXK_LIKE_CHECKED the character after an escape is taken as it is, so "a!b" stands for
    // "ab"; an escape at the very end just makes the match fail.
    EXPECT_TRUE(sql.like("ab", "a!b", "!", LXK_LIKE_CHECKED));
    EXPECT_TRUE(sql.like("ab", "%!b", "!", LXK_LIKE_CHECKED));
    EXPECT_FALSE(sql.like("ab", "%!", "!", LXK_LIKE_CHECKED));
  });
}

TEST(Like, ReportsOnlyWhatThisCallMet) {
  Sql sql("ISO-8859-1");
  // An empty text does not match even "%", and the status is then not written at all.
  EXPECT_FALSE(sql.like("", "%"));
  EXPECT_EQ(sql.word, Sql::kUntouched);
  // A failure left in the global area before the call must not show up as the status of this one.
  sql.glo()->lxgloloc.lxlocerr = LX_STATUS_OUTPUT_TOO_SMALL;
  EXPECT_TRUE(sql.like("a", "%"));
  EXPECT_EQ(sql.word, LXK_STATUS_OK);
  sql.collation = 12345;
  EXPECT_FALSE(sql.like("a", "%"));
  EXPECT_EQ(sql.word, LXK_STATUS_BAD_COLLATION);
}

TEST(Like, KnowsWhatOneCharacterIs) {
  std::string marks;
  // U+0316 comes before the acute in canonical order, so the acute has to compose with its letter
  // across all hundred marks.
  for (int count = 0; count < 100; ++count) marks += "\u0316";
  // The emoji is one character in AL32UTF8 but two in UTF8 and AL16UTF16, unless the unit is the
  // code point. A match must begin where a character does: U+0141 U+4200 is the bytes 01 41 42 00,
  // whose middle looks like U+4142, and the GB18030 code of the emoji, 94 39 FC 36, holds the byte
  // of "9". The escape "!x" acts as "!" in AL16UTF16 but as no escape in AL32UTF8 and ISO-8859-1,
  // where "!%" matches "!a".
  const struct {
    const char* set;
    ub4 flags;
    std::string text;
    std::string pattern;
    const char* escape;
    bool matches;
  } cases[] = {
      {"AL32UTF8", 0, "😀", "_", "", true},
      {"AL32UTF8", LXK_RAW_BYTES, "é", "__", "", true},
      {"UTF8", 0, "😀", "__", "", true},
      {"UTF8", LX_UNIT_CODE_POINT, "😀", "%__", "", false},
      {"AL16UTF16", 0, "😀", "__", "", true},
      {"AL16UTF16", LX_UNIT_CODE_POINT, "aa😀b", "%a_b%", "", true},
      {"AL16UTF16", LX_UNIT_CODE_POINT, "%", "😀%", "😀", true},
      {"AL16UTF16", 0, "\u0141\u4200", "%\u4142%", "", false},
      {"AL16UTF16", 0, "%", "!%", "!x", true},
      {"AL32UTF8", LX_UNIT_COMPLETE | LX_UNIT_CODE_POINT, "e\u0301", "_", "", true},
      {"AL32UTF8", LX_UNIT_COMPLETE, "xéy", "%e\u0301%", "", true},
      {"AL16UTF16LE", LX_UNIT_COMPLETE, "xéy", "%e\u0301%", "", true},
      {"AL32UTF8", LX_UNIT_COMPLETE, "e\u0301", "e%", "", false},
      {"AL32UTF8", LX_UNIT_COMPLETE, "e\u0301" + marks, "é" + marks, "", true},
      {"AL32UTF8", LX_UNIT_COMPLETE, "a", "%\u0301", "", false},
      {"AL16UTF16", LX_UNIT_COMPLETE, "a", "%\u0301", "", true},
      {"GB18030", 0, "😀", "_", "", true},
      {"GB18030", 0, "😀", "%9%", "", false},
      {"SHIFT-JIS", 0, "ア", "%A", "", false},
      {"SHIFT-JIS", 0, "Xあ", "X＼", "", false},  // the trail byte of ＼ is that of "_"
      {"SHIFT-JIS", 0, "a%", "aア%", "ア", true},
      {"SHIFT-JIS", 0, "ab", "aア%", "ア", false},
      {"AL32UTF8", 0, "a long row of words", "%long r_w of words%", "", true},
      {"AL32UTF8", 0, "a long row of words", "%long row of w%s%", "", true},
      {"AL32UTF8", 0, "a long row of words", "%long row of words.%", "", false},
      {"AL32UTF8", 0, "5% off", "%5!% o%", "!", true},
      {"AL32UTF8", 0, "5!! off", "%5!! o%", "!", false},
      {"AL32UTF8", 0, "!a", "!%", "!x", true},
      {"UTF8", LX_UNIT_COMPLETE,
       "\xED\xA0\xBD"
       "a",
       "\xED\xA0\xBD_", "", true},
      {"ISO-8859-1", 0, "!a", "!%", "!x", true},
  };
  for (const auto& c : cases) {
    Sql sql(c.set);
    EXPECT_EQ(sql.like(c.text, c.pattern, c.escape, c.flags), c.matches)
        << c.set << " " << c.pattern;
    // A text that does not match is no failure, so the status is OK for the false cases too.
    EXPECT_EQ(sql.word, LXK_STATUS_OK);
  }
}

TEST(Like, JudgesBrokenInput) {
  // No case matches, so the status is what tells them apart. A text cut off within its last
  // character gives OK, or LX_STATUS_EXHAUSTED for complete characters; a pattern cut off so gives
  // LXK_STATUS_BAD_PATTERN. A stray byte inside a pattern is no error, but must not match half a
  // letter: я is D1 8F, and "%\x8F%" does not find it.
  const struct {
    const char* set;
    ub4 flags;
    std::string text;
    std::string pattern;
    std::string escape;
    lxkstatus word;
  } cases[] = {
      {"SHIFT-JIS", 0, "a\x83", "%", "", LXK_STATUS_OK},
      {"SHIFT-JIS", 0, "a", "%\x83", "", LXK_STATUS_BAD_PATTERN},
      {"AL32UTF8", 0, "\xE3", "%", "", LXK_STATUS_OK},
      {"AL32UTF8", 0, "a", "\xE3", "!", LXK_STATUS_BAD_PATTERN},
      {"AL32UTF8", 0, "aя", "%\x8F%", "", LXK_STATUS_OK},
      {"AL32UTF8", 0, "aя", "%a\xD1%", "", LXK_STATUS_OK},
      {"AL32UTF8", LX_UNIT_COMPLETE, "a\xE3", "%", "", LX_STATUS_EXHAUSTED},
      {"AL32UTF8", LX_UNIT_COMPLETE, "a", "%\xE3", "", LXK_STATUS_BAD_PATTERN},
      {"AL32UTF8", LX_UNIT_COMPLETE, "\x80\u0301", "\x81\u0301", "", LXK_STATUS_OK},
      {"UTF8", LX_UNIT_CODE_POINT, "a", "%", "\xED\xA0\x80!", LXK_STATUS_BAD_ESCAPE},
      {"UTF8", LX_UNIT_CODE_POINT, "\xED\xA0\x80\xED\xB0\x80", "%\xED\xA0\x80%", "", LXK_STATUS_OK},
      {"AL16UTF16", 0, "\0a\0"s, "\0%"s, "", LXK_STATUS_OK},
      {"AL16UTF16", 0, "\0a"s, "\0%\0"s, "", LXK_STATUS_BAD_PATTERN},
      {"AL16UTF16", 0, "\0a"s, "\0%"s, "!", LXK_STATUS_BAD_ESCAPE},
      {"AL16UTF16", LX_UNIT_CODE_POINT, "\0a"s, "\0%"s, "\xDC\x01", LXK_STATUS_BAD_ESCAPE},
  };
  for (const auto& c : cases) {
    Sql sql(c.set);
    // The strings below are already bytes of the set and must reach the matcher unchanged.
    sql.raw = true;
    // The failure message gives the index of the case, since the strings themselves may not be
    // printable.
    EXPECT_FALSE(sql.like(c.text, c.pattern, c.escape, c.flags)) << &c - cases;
    EXPECT_EQ(sql.word, c.word) << &c - cases;
  }
}

// A matcher that went back to earlier percent signs would never finish these.
TEST(Like, StaysPolynomialWithManyPercentSigns) {
  std::string pattern;
  for (int count = 0; count < 60; ++count) pattern += "%a_";
  in_every_set([&](Sql& sql) {
    // The text holds no b, so both patterns must fail, while the many runs of "a_" before the b
    // could stand in thousands of places each.
    EXPECT_FALSE(sql.like(std::string(3000, 'a'), pattern + "%a_b%"));
    EXPECT_FALSE(sql.like(std::string(3000, 'a'), pattern + "b", "", LX_UNIT_COMPLETE));
  });
}

TEST(Like, SearchesWithTheCallersSkipTable) {
  // These are the skips of a Sunday search for "aba": the distance from the last place of a byte
  // in the run to the place just after the run, so 1 for "a" and 2 for "b", and the length plus
  // one, 4, for a byte that the run lacks.
  std::vector<sb4> table(256, 4);
  table['a'] = 1;
  table['b'] = 2;
  // The table is captured by reference and read at each call, so the assignment further down
  // reaches the matcher.
  const auto like = [&](const std::string& text) {
    const ExactBuffer in(text);
    return lxkLikeSB(in.data(), in.size(), "x%aba%a", 7, nullptr, 0, table.data(), 0, nullptr);
  };
  // In both texts "aba" is found at offset 8. Only the first has one more "a" behind it for the
  // end of the pattern.
  EXPECT_TRUE(like("xccccabbabaa"));
  EXPECT_FALSE(like("xccccabbaba"));
  table.assign(256, -1);  // a table that would never move the window
  EXPECT_TRUE(like("xcabaa"));
}

TEST(Like, ExportsEachBinaryMatcher) {
  const struct {
    // One pointer type serves the whole table, so its matchers must share a signature.
    // lxkLikeUTF16A takes neither handle nor global area and is called by itself below.
    decltype(&lxkLikeUTF8) matcher;
    const char* set;
    const char* text;
  } cases[] = {
      {lxkLikeMBNS, "EUC-JP", "a漢"},
      {lxkLikeMBS, "IBM930", "a漢"},
      {lxkLikeUTF8, "UTF8", "😀"},
      {lxkLikeUTF8A, "UTF8", "a😀"},
      {lxkLikeUTF8C, "UTF8", "ae\u0301"},
      {lxkLikeUTF16, "AL16UTF16", "😀"},
      {lxkLikeUTF16C, "AL16UTF16", "ae\u0301"},
  };
  for (const auto& c : cases) {
    const Sql sql(c.set);
    const std::string text = sql.bytes(c.text);
    const std::string two = sql.bytes("__");
    EXPECT_TRUE(c.matcher(text.data(), text.size(), two.data(), two.size(), nullptr, 0, 0, nullptr,
                          sql.handle(), sql.glo()))
        << &c - cases;
  }
  // The four bytes are one surrogate pair, which a single underscore takes whole.
  EXPECT_TRUE(lxkLikeUTF16A("\xD8\x3D\xDE\x00", 4, "\0_", 2, nullptr, 0, 0, nullptr));
  const Sql sql("AL32UTF8");
  // The decomposed é of three bytes equals the composed one of two.
  EXPECT_TRUE(lxkCompMatch("e\u0301", 3, "é", 2, sql.handle(), sql.glo()));
  EXPECT_FALSE(lxkCompMatch("a", 1, "b", 1, sql.handle(), sql.glo()));
}

// Runs lxkLikPatPref once and keeps all that it returns. The buffer is as large as the encoded
// pattern, which is room enough because dropping escapes and wildcards only shortens it.
struct Prefix {
  Prefix(const Sql& sql, const std::string& pattern, const char* escape)
      : buffer(sql.bytes(pattern).size()) {
    const ExactBuffer in(sql.bytes(pattern));
    // A null escape means that there is none, while an empty one is passed as a pointer with
    // length zero, which the function must refuse.
    const std::string mark = escape == nullptr ? "" : sql.bytes(escape);
    usable = lxkLikPatPref(in.data(), in.size(), escape == nullptr ? nullptr : mark.data(),
                           mark.size(), buffer.data(), 0, &length, &characters, &kind, &word,
                           sql.handle(), sql.glo()) != 0;
  }

  ExactBuffer buffer;
  // No test expects 99, so an output that the function forgets to write shows up.
  size_t length = 99;
  size_t characters = 99;
  ub1 kind = 99;
  lxkstatus word = 0;
  bool usable;
};

TEST(LikePrefix, ClassifiesPatterns) {
  const struct {
    const char* pattern;
    const char* prefix;
    size_t characters;
    ub1 kind;
  } cases[] = {
      {"a!%漢!!", "a%漢!", 4, LXK_PATTERN_EXACT},   {"", "", 0, LXK_PATTERN_EXACT},
      {"aя%", "aя", 2, LXK_PATTERN_PREFIX_PERCENT}, {"aя_", "aя", 2, LXK_PATTERN_PREFIX_UNDERSCORE},
      {"a%%", "a", 1, LXK_PATTERN_PREFIX_AND_MORE}, {"%!_", "", 0, LXK_PATTERN_NO_PREFIX},
      {"%_", "", 0, LXK_PATTERN_ONLY_WILDCARDS},
  };
  in_every_set([&](Sql& sql) {
    // In these sets the length of a prefix before a wildcard leaves out the closing shift byte, so
    // it would differ from the encoded text; IBM930 has its own test below.
    if (sql.shift_sensitive()) return;
    for (const auto& c : cases) {
      const Prefix found(sql, c.pattern, "!");
      EXPECT_EQ(found.buffer.text(found.length), sql.bytes(c.prefix)) << c.pattern;
      EXPECT_EQ(found.characters, c.characters) << c.pattern;
      EXPECT_EQ(found.kind, c.kind) << c.pattern;
      // Only these two kinds say all that the pattern does. "a%%" is not counted among them,
      // though it matches the same texts as "a%".
      EXPECT_EQ(found.usable, c.kind == LXK_PATTERN_EXACT || c.kind == LXK_PATTERN_PREFIX_PERCENT);
    }
  });
}

// An engine puts a range of texts, or one text, in place of the predicate.
TEST(LikePrefix, AgreesWithLike) {
  in_every_set([](Sql& sql) {
    for (const char* pattern : {"AB%", "AB_", "A_%", "%AB", "AB", "_", "%%"}) {
      const Prefix found(sql, pattern, nullptr);
      // For "AB_" or "A_%" the prefix alone would let in too many texts, so there is nothing to
      // compare.
      if (!found.usable) continue;
      const std::string prefix = sql.decode(found.buffer.text(found.length));
      for (const std::string text : {"AB", "ABCDEF", "AB%", "AB_", "XAB", "A"}) {
        const bool in_range =
            found.kind == LXK_PATTERN_EXACT ? text == prefix : text.starts_with(prefix);
        EXPECT_EQ(sql.like(text, pattern), in_range) << text << " like " << pattern;
      }
    }
  });
}

TEST(LikePrefix, TakesFullWidthSignsForTextAsLikeDoesAndClosesTheShiftState) {
  for (const char* set : {"SHIFT-JIS", "GBK", "EUC-KR", "UTFE", "AL32UTF8"}) {
    EXPECT_EQ(Prefix(Sql(set), "a％", nullptr).kind, LXK_PATTERN_EXACT) << set;
  }
  const Sql sql("IBM930");
  const Prefix open(sql, "A漢%", nullptr);
  EXPECT_EQ(open.kind, LXK_PATTERN_PREFIX_PERCENT);
  // The byte that closes the shift state is written behind the prefix but not counted in its
  // length; for an exact pattern, below, it is counted.
  EXPECT_EQ(open.buffer.text(open.length + 1), sql.bytes("A漢"));
  const Prefix exact(sql, "A漢", nullptr);
  EXPECT_EQ(exact.buffer.text(exact.length), sql.bytes("A漢"));
}

TEST(LikePrefix, FindsNoWildcardAmongWhatEscapeSequencesSwitch) {
  for (const char* set : {"X-JIS-FULLWIDTH-KANA", "HZ-GB-2312", "ISO-2022-JP"}) {
    Sql sql(set);
    const std::string prefix = sql.encode("aア字");  // with the byte 25
    // Only the last percent sign is a wildcard. A byte 25 taken for one earlier would give a
    // shorter prefix.
    const Prefix found(sql, "aア字%", nullptr);
    EXPECT_EQ(found.kind, LXK_PATTERN_PREFIX_PERCENT) << set;
    EXPECT_EQ(found.buffer.text(found.length), prefix) << set;
  }
}

TEST(LikePrefix, RefusesBadEscapesWithTheStatusOfTheSet) {
  // The pattern is checked to its end, beyond the prefix. In "ab!c" the fault lies in the prefix
  // itself and the length is 0; in "a%b!c" the prefix "a" was already settled and the length is 1.
  // An escape that is not exactly one character is refused even if the pattern has no use for it.
  const struct {
    const char* set;
    const char* pattern;
    const char* escape;
    lxkstatus word;
    size_t length;
  } cases[] = {
      {"ISO-8859-1", "ab!c", "!", LXK_STATUS_BAD_ESCAPE, 0},
      {"ISO-8859-1", "a%b!", "!", LXK_STATUS_BAD_ESCAPE, 1},
      {"AL32UTF8", "ab!c", "!", LXK_STATUS_BAD_PATTERN, 0},
      {"AL32UTF8", "a%b!c", "!", LXK_STATUS_BAD_PATTERN, 1},
      {"IBM930", "A!B", "!", LXK_STATUS_BAD_ESCAPE, 0},
      {"IBM930", "A%!B", "!", LXK_STATUS_BAD_PATTERN, 1},
      {"AL32UTF8", "a", "", LXK_STATUS_BAD_ESCAPE, 0},
      {"AL16UTF16", "a", "!!", LXK_STATUS_BAD_ESCAPE, 0},
  };
  for (const auto& c : cases) {
    const Prefix found(Sql(c.set), c.pattern, c.escape);
    EXPECT_EQ(found.word, c.word) << &c - cases;
    EXPECT_EQ(found.length, c.length) << &c - cases;
    // A refusal sets the kind to 0 and does not leave the 99 from before the call.
    EXPECT_EQ(found.kind, 0);
  }
}

}  // namespace
}  // namespace tessel::test
