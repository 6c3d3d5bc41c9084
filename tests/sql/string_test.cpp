// The string functions under the binary collation.
#include "functions.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

constexpr ub4 kBothEnds = LXK_TRIM_LEADING | LXK_TRIM_TRAILING;

TEST(Strings, GiveTheSameResultsInEverySet) {
  in_every_set([](Sql& sql) {
    // The calls run while the table is built, in the current set. In the first TRANSLATE я becomes
    // x by its first place in the list, its second place is ignored and so y goes unused, and 漢
    // has no counterpart and is dropped: "Яxbcx". SUBSTR treats position 0 as 1, but a negative
    // position that reaches before the text, such as -3 in "aя", gives nothing.
    const std::pair<std::string, const char*> cases[] = {
        {sql.concat("aя", "漢b"), "aя漢b"},
        {sql.concat("", "я"), "я"},
        {sql.initcap("яЯ o'NEIL 2ND"), "Яя O'Neil 2nd"},
        {sql.to_case("aя漢", LX_CASE_UPPER), "AЯ漢"},
        {sql.to_case("AЯ漢", LX_CASE_LOWER | LXK_CASE_LINGUISTIC), "aя漢"},
        {sql.to_case("яЯ 漢 aB", LX_CASE_INITIAL_CAPITALS), "Яя 漢 Ab"},
        {sql.replace("aяяяb", "яя", "漢x"), "a漢xяb"},
        {sql.replace("aяb", "я", ""), "ab"},
        {sql.replace("aяb", "", "x"), "aяb"},
        {sql.translate("aяb漢cя", "яaя漢", "xЯy"), "Яxbcx"},
        {sql.translate("aя", "", "x"), "aя"},
        {sql.pad("ab", "xyz", 7, LXK_PAD_RIGHT), "abxyzxy"},
        {sql.pad("ab", "", 4, LXK_PAD_LEFT), "  ab"},
        {sql.pad("abc", "x", 2, LXK_PAD_LEFT), "ab"},
        {sql.trim("  я b  ", "", LXK_TRIM_ONE_CHARACTER), "я b"},
        {sql.trim("яxя漢aяx", "xя", LXK_TRIM_LEADING), "漢aяx"},
        {sql.trim("яa漢яxя", "xя", LXK_TRIM_TRAILING), "яa漢"},
        {sql.trim("漢漢", "漢", kBothEnds), ""},
        {sql.substr("aя漢Яb", 2, 2), "я漢"},
        {sql.substr("aя漢Яb", 0, 2), "aя"},
        {sql.substr("aя漢Яb", -3, 99), "漢Яb"},
        {sql.substr("aя", 3, 1), ""},
        {sql.substr("aя", -3, 3), ""},
        {sql.substr("aя", 1, 0), ""},
    };
    // The expected texts are written in UTF-8 and encoded for the set, so one table serves them
    // all.
    for (const auto& [result, expected] : cases) EXPECT_EQ(result, sql.bytes(expected)) << expected;
  });
}

// At every capacity the result is the longest prefix that fits, with its shift bytes.
TEST(Strings, AreCutBetweenCharacters) {
  // All five calls below yield these characters when there is room, whatever their arguments, so
  // one expected value fits them all.
  const std::vector<std::string> characters = {"a", "я", "漢", "b", "Я"};
  const struct {
    const char* name;
    std::function<std::string(Sql&)> call;
    // TRANSLATE and REPLACE leave the word alone when they are cut, and report it through the
    // status only.
    lxkstatus word_when_cut;
  } functions[] = {
      {"concat", [](Sql& sql) { return sql.concat("aя", "漢bЯ"); }, LXK_STATUS_CUT},
      {"substr", [](Sql& sql) { return sql.substr("Яaя漢bЯЯ", 2, 5); }, LXK_STATUS_CUT},
      {"trim", [](Sql& sql) { return sql.trim(" aя漢bЯ ", "", kBothEnds); }, LXK_STATUS_TRIM_CUT},
      {"translate", [](Sql& sql) { return sql.translate("ax漢яЯ", "xя", "яb"); }, Sql::kUntouched},
      {"replace", [](Sql& sql) { return sql.replace("axx漢bЯ", "xx", "я"); }, Sql::kUntouched},
  };
  in_every_set([&](Sql& sql) {
    const size_t whole = sql.bytes("aя漢bЯ").size();
    // The last round has exactly enough room, and there the status must be 0.
    for (sql.capacity = 1; sql.capacity <= whole; ++sql.capacity) {
      std::string expected;
      for (const std::string& next : characters) {
        // The candidate is encoded as a whole, so closing a double-byte run counts against the
        // capacity. In AL32UTF8 the prefixes take 1, 3, 6, 7 and 9 bytes, and a capacity of 5
        // leaves "aя".
        if (sql.bytes(expected + next).size() > sql.capacity) break;
        expected += next;
      }
      for (const auto& function : functions) {
        SCOPED_TRACE(function.name + " into "s + std::to_string(sql.capacity));
        EXPECT_EQ(function.call(sql), sql.bytes(expected));
        EXPECT_EQ(sql.status(), sql.capacity < whole ? LX_STATUS_OUTPUT_TOO_SMALL : 0);
        // The word is checked for cut results alone.
        EXPECT_TRUE(sql.capacity == whole || sql.word == function.word_when_cut) << sql.word;
      }
    }
  });
}

TEST(Strings, RefuseAnUnknownCollation) {
  Sql sql("AL32UTF8");
  sql.collation = 12345;
  // The lambdas hold sql by reference, so they see the collation set above, and its word and
  // status can be read after each call.
  const std::function<std::string()> calls[] = {
      [&] { return sql.initcap("a"); }, [&] { return sql.to_case("a", LX_CASE_UPPER); },
      [&] { return sql.replace("a", "a", "b"); }, [&] { return sql.trim("a", "", kBothEnds); }};
  for (const auto& call : calls) {
    EXPECT_EQ(call(), "");
    EXPECT_EQ(sql.word, LXK_STATUS_BAD_COLLATION);
    EXPECT_EQ(sql.status(), LX_STATUS_UNKNOWN_COLLATION);
  }
  // For these two the test asks only for an empty result and for 0, not for a particular word.
  EXPECT_EQ(sql.translate("a", "a", "b"), "");
  EXPECT_EQ(sql.instr("a", "a"), 0);
  // The collation is still unknown here, yet the word is CUT: a lack of room is reported ahead of
  // a bad collation.
  sql.capacity = 0;
  sql.initcap("a");
  EXPECT_EQ(sql.word, LXK_STATUS_CUT);
}

// In Shift JIS ア is 83 41; in GB18030 U+0080 and U+0081 share their first half.
TEST(Strings, NeverTakePartOfACharacter) {
  Sql japanese("SHIFT-JIS");
  // The text is 83 41 41. Only the last 41 is a letter, and a trim by bytes would go on to take
  // the second half of ア too.
  EXPECT_EQ(japanese.trim("アA", "A", kBothEnds), japanese.bytes("ア"));
  EXPECT_EQ(japanese.translate("アA", "A", "x"), japanese.bytes("アx"));
  EXPECT_EQ(japanese.instr("アアA", "A"), 3);
  // Read backwards, the last byte is 41 as well, but it belongs to ア, so the search has to go on
  // to the first character.
  EXPECT_EQ(japanese.instr("Aアア", "A", -1), 1);
  Sql chinese("GB18030");
  // U+0080 is 81 30 81 30 and U+0081 is 81 30 81 31, so a comparison that stopped after two bytes
  // would take one for the other.
  EXPECT_EQ(chinese.trim("\u0081a", "\u0080", kBothEnds), chinese.bytes("\u0081a"));
  // Bytes 3 to 5 are 81 31 61. The first two are the rear half of a character and each becomes a
  // blank.
  EXPECT_EQ(chinese.substr("\u0081a", 3, 3, LXK_BYTES), "  a");
  Sql utf8("AL32UTF8");
  utf8.raw = true;
  // The bytes are D1 8F 8F. The first 8F completes я, and only the stray one after it, the second
  // character, may match.
  EXPECT_EQ(utf8.instr("я\x8F", "\x8F"), 2);
  Sql utf16("AL16UTF16");
  // The text is 01 41 42 00 41 42. The pair 41 42 also stands across the first two characters,
  // where it must not be found.
  EXPECT_EQ(utf16.instr("\u0141\u4200\u4142", "\u4142"), 3);
}

constexpr const char* kEscapeSwitchedSets[] = {"X-JIS-FULLWIDTH-KANA", "X-JIS-HALFWIDTH-KANA",
                                               "HZ-GB-2312",           "ISO-2022-KR",
                                               "ISO-2022-CN",          "ISO-2022-JP"};

TEST(Strings, KeepWhatEscapeSequencesSwitchWhole) {
  for (const char* name : kEscapeSwitchedSets) {
    SCOPED_TRACE(name);
    Sql sql(name);
    // From here on arguments are passed as the bytes they are, so texts are encoded by hand and
    // single bytes can be sought.
    sql.raw = true;
    const std::string text = sql.encode("a文字B山");
    // Every letter and sign is also a byte of some sequence or double-byte character.
    for (char letter = '!'; letter < '~'; ++letter) {
      const std::string set(1, letter);
      // For letters other than a and B nothing may change, even where the same byte stands in an
      // escape sequence or in half of a character.
      EXPECT_EQ(sql.decode(sql.translate(text, set, "+")), replaced("a文字B山", set, "+"));
      // Of the letters, only a stands at an end of the text; B is enclosed and stays.
      EXPECT_EQ(sql.decode(sql.trim(text, set, LXK_TRIM_ONE_CHARACTER)),
                letter == 'a' ? "文字B山" : "a文字B山");
    }
    // SUBSTR blanks the bytes of what it splits.
    const std::string split = sql.substr(text, 1, static_cast<sb4>(text.size() - 1));
    // One byte short of the whole, 山 cannot be kept. What stands before the first blank must still
    // decode to all that precedes it.
    EXPECT_EQ(sql.decode(split.substr(0, split.find(' '))), "a文字B");
    for (sql.capacity = 1; sql.capacity < 20; ++sql.capacity) {
      const std::string run = sql.encode("文字山山文字山山B山");
      for (const std::string& cut : {sql.replace(run, "B", "+"), sql.initcap(run),
                                     sql.to_case(run, LX_CASE_UPPER), sql.concat(run, "a")}) {
        // The appended B is read as a letter only if the cut result has returned to single-byte
        // mode. After an unclosed run it would be taken for half of a character.
        EXPECT_TRUE(sql.decode(cut + "B").ends_with("B")) << sql.capacity;
      }
    }
    sql.capacity = 400;
    // Where LPAD and RPAD leave out a whole run, blanks fill its place.
    const std::string padding = sql.encode("x字y");
    // The widths run from cutting the text down to nearly doubling it, so both branches of the
    // padding are passed through.
    for (size_t width = 1; width < 2 * text.size(); ++width) {
      const std::string left = sql.pad(text, padding, width, LXK_PAD_LEFT);
      const std::string right = sql.pad(text, padding, width, LXK_PAD_RIGHT);
      // Width is measured in bytes in these sets, escape sequences included, and blanks make up
      // what a run cannot fill.
      EXPECT_EQ(left.size() + right.size(), 2 * width);
      // With the blanks removed, what is left must be a beginning of the text followed by the
      // repeated padding.
      EXPECT_TRUE("a文字B山x字yx字yx字y"s.starts_with(replaced(sql.decode(right), " ", "")));
      // Once the width has room for the whole text, left padding must leave it complete at the
      // end; below that the text itself is cut.
      EXPECT_TRUE(width < text.size() || sql.decode(left).ends_with("a文字B山"));
    }
    for (sql.capacity = 1; sql.capacity < text.size(); ++sql.capacity) {
      // With enough room each of these calls would return at least the whole text, so at every
      // smaller capacity the result is a cut one.
      for (const std::string& cut : {sql.concat(text, "x"), sql.trim(text, "x", LXK_TRIM_LEADING),
                                     sql.substr(text, 1, 99)}) {
        // The result must be a beginning of the text in bytes as well as in characters. A run
        // closed early, after 文 and without 字, would fail the first condition, since the text goes
        // on with 字 there.
        EXPECT_TRUE(text.starts_with(cut) && "a文字B山"s.starts_with(sql.decode(cut))) << cut;
      }
    }
  }
}

TEST(Strings, MatchNoPartOfWhatEscapeSequencesSwitch) {
  for (const char* name : kEscapeSwitchedSets) {
    for (const char* sort : {"BINARY", "MULTILINGUAL_CI", "UCA1400_ROOT_CI"}) {
      SCOPED_TRACE(name + " "s + sort);
      Sql sql(name, sort);
      sql.raw = true;
      const std::string text = sql.encode("aア字B山");
      // The loop stops short of the tilde, which introduces the escape sequences of HZ and is no
      // plain letter there.
      for (char letter = '!'; letter < '~'; ++letter) {
        const std::string sought(1, letter);
        // Positions count bytes in these sets, so the place of B is the encoded length of
        // everything up to and including it. All other letters must give 0.
        const size_t place = letter == 'a' ? 1 : letter == 'B' ? sql.encode("aア字B").size() : 0;
        EXPECT_EQ(sql.instr(text, sought), place) << sought;
        EXPECT_EQ(sql.instr(text, sought, -1), place) << sought;
        // The escape character goes before each letter because the loop also passes through %, _
        // and # itself, which would otherwise act as pattern signs.
        EXPECT_EQ(sql.like(text, "%#" + sought + "%", "#", LXK_LIKE_CHECKED), place != 0) << sought;
        EXPECT_EQ(sql.decode(sql.replace(text, sought, "+")), replaced("aア字B山", sought, "+"));
      }
      // The word is the double-byte run with its opening and closing sequences, taken out of the
      // text after the one byte of a.
      const std::string word = text.substr(1, sql.encode("ア字").size());
      EXPECT_EQ(sql.instr(text, word), 2);
      EXPECT_EQ(sql.decode(sql.replace(text, word, "+")), "a+B山");
      EXPECT_TRUE(sql.like(text, "%" + word + "%") && sql.like(text, "a%" + word + "B%"));
      // Without its last three bytes the word is an unfinished piece of the run. Its bytes do
      // stand in the text, but that must not count as a match.
      EXPECT_FALSE(sql.like(text, "%" + word.substr(0, word.size() - 3) + "%"));
    }
  }
}

TEST(ChrAndAscii, AreInverse) {
  const struct {
    const char* set;
    // Not every code is taken whole: 0x141 keeps its low byte in ISO-8859-1, and 0xD8404100 its
    // last two bytes in AL16UTF16LE.
    lxwchar code;
    std::string bytes;
    // What is read back equals the code only where no part of it was dropped or replaced. In UTF8
    // the code 0xF0908080 is written as EF BF BD and read back as that.
    lxwchar read_back;
  } cases[] = {
      {"ISO-8859-1", 0x141, "A", 0x41},
      {"AL32UTF8", 0xE6BCA2, "\xE6\xBC\xA2", 0xE6BCA2},
      {"UTF8", 0xF0908080, "\xEF\xBF\xBD", 0xEFBFBD},
      {"GB18030", 0x81308130, "\x81\x30\x81\x30", 0x81308130},
      {"AL16UTF16", 0x41, "\0A"s, 0x41},
      {"AL16UTF16LE", 0xD8404100, "A\0"s, 0x4100},
      {"IBM930", 0x4541, "\x0E\x45\x41\x0F", 0x4541},
  };
  for (const auto& c : cases) {
    const Sql sql(c.set);
    // The buffer has exactly the size of the expected result, so that the call below with one byte
    // less must write nothing and return 0.
    const ExactBuffer out(c.bytes.size());
    EXPECT_EQ(lxkChr(out.data(), out.size() - 1, c.code, sql.handle(), sql.glo()), 0) << c.set;
    EXPECT_EQ(out.text(lxkChr(out.data(), out.size(), c.code, sql.handle(), sql.glo())), c.bytes);
    EXPECT_EQ(lxkAscii(out.data(), out.size(), sql.handle(), sql.glo()), c.read_back) << c.set;
    // Half of the bytes never make a whole character: one of three in AL32UTF8, or the shift byte
    // and a single half in IBM930.
    EXPECT_EQ(lxkAscii(out.data(), out.size() / 2, sql.handle(), sql.glo()), 0) << c.set;
  }
}

// Texts are cut by the byte, and arrive in another set than was said.
TEST(Strings, LeaveDamagedBytesWhereTheyAre) {
  in_every_set([](Sql& sql) {
    // Where each character is one byte, none can be cut.
    if (sql.single_byte()) return;
    const std::string letters = sql.encode("ab");
    // The shift bytes are left out of the comparison, so it does not matter where a function
    // closes the run that was cut.
    const auto without_shift_bytes = [&](const std::string& text) {
      return sql.shift_sensitive() ? replaced(replaced(text, "\x0E", ""), "\x0F", "") : text;
    };
    const auto expect = [&](const std::string& result, const std::string& expected) {
      EXPECT_EQ(without_shift_bytes(result), without_shift_bytes(expected));
    };
    const std::string longest = sql.bytes("漢");
    const std::string a = sql.encode("a");
    const std::string x = sql.encode("x");
    sql.raw = true;
    const size_t closing = sql.shift_sensitive() ? 1 : 0;
    // With shift bytes 漢 takes four bytes, and the one value tried is 2, the shift-out byte and
    // the first half. In AL32UTF8 it takes three, and 1 and 2 are tried.
    for (size_t kept = 1 + closing; kept + closing < longest.size(); ++kept) {
      SCOPED_TRACE(kept);
      const std::string cut = longest.substr(0, kept);
      const std::string text = letters + cut;
      // Both the plain binary sort and its case-insensitive form must pass the damaged bytes
      // through unchanged.
      for (const lxcollid id : {0u, LX_COLL_CASE_INSENSITIVE}) {
        sql.collation = LX_COLL_BINARY | id;
        expect(sql.to_case(text, LX_CASE_UPPER), sql.encode("AB") + cut);
        expect(sql.to_case(text, LX_CASE_LOWER | LXK_CASE_LINGUISTIC), text);
        expect(sql.initcap(text), sql.encode("Ab") + cut);
        expect(sql.replace(text, a, x), sql.encode("xb") + cut);
        expect(sql.translate(text, a, x), sql.encode("xb") + cut);
        expect(sql.trim(text, a, kBothEnds), sql.encode("b") + cut);
        // Damage in the text is no error: the status stays 0.
        EXPECT_EQ(sql.status(), 0);
      }
      // The two pieces make up the whole text only if the damaged rest counts as a single third
      // character, even where it is two bytes long.
      expect(sql.substr(text, 1, 2) + sql.substr(text, 3, 1), text);
      expect(sql.substr(text, 2, 99), sql.encode("b") + cut);
      expect(sql.concat(text, ""), text);
      // Two letters and the damaged rest, counted as one column, make three, so a width of 5
      // leaves room for two x.
      expect(sql.pad(text, x, 5, LXK_PAD_LEFT), sql.encode("xx") + text);
      // A short output says so.
      sql.capacity = letters.size() + kept - 1;
      // The capacity is now one byte below the length of the text, so even a plain copy does not
      // fit.
      sql.to_case(text, LX_CASE_UPPER);
      EXPECT_EQ(sql.status(), LX_STATUS_OUTPUT_TOO_SMALL);
      // The text holds no x, so nothing is replaced and the lack of room comes from copying alone.
      sql.replace(text, x, a);
      EXPECT_EQ(sql.status(), LX_STATUS_OUTPUT_TOO_SMALL);
      sql.capacity = 400;
    }
  });
  // E9 opens a multibyte character in each of these sets, but neither a comma nor a blank can
  // continue one. They must be read as characters of their own instead of being swallowed.
  for (const char* set : {"AL32UTF8", "UTF8", "EUC-JP", "EUC-KR", "GB18030", "SHIFT-JIS"}) {
    SCOPED_TRACE(set);
    Sql sql(set);
    sql.raw = true;
    EXPECT_EQ(sql.to_case("caf\xE9, tea \xE9", LX_CASE_UPPER), "CAF\xE9, TEA \xE9");
    EXPECT_EQ(sql.initcap("caf\xE9 tea"), "Caf\xE9 Tea");
    EXPECT_EQ(sql.replace("caf\xE9,42,", ",", "."), "caf\xE9.42.");
    // The expected literal is in two pieces because the digits would otherwise be read as part of
    // the hexadecimal escape.
    EXPECT_EQ(sql.translate("caf\xE9,42", ",", ""),
              "caf\xE9"
              "42");
  }
}

// The conversion, too, obeys a shift byte in the place of the missing half.
TEST(Strings, ReadOnAfterADoubleByteRunThatLacksAByte) {
  Sql sql("IBM930");
  const std::string run = sql.encode("漢字");
  const std::string letters = sql.encode("ab,");
  const std::string after = sql.encode("山a");
  sql.raw = true;
  // The run is six bytes, 0E, two pairs and 0F, so lost goes from 1 to 4: each byte of the two
  // characters is removed in turn and the shift bytes stay. The closing 0F then stands where the
  // second half of a character is due.
  for (size_t lost = 1; lost + 1 < run.size(); ++lost) {
    SCOPED_TRACE(lost);
    std::string damaged = run;
    damaged.erase(lost, 1);
    // The damaged run comes twice, so the functions have to find their way back to single bytes in
    // the middle of the text as well as before its end.
    const std::string text = damaged + letters + damaged + after;
    // The damaged runs must come back byte for byte, while the letters between and after them are
    // converted.
    const auto expect = [&](const std::string& result, const char* small, const char* last) {
      EXPECT_EQ(result, damaged + sql.encode(small) + damaged + sql.encode(last));
      EXPECT_EQ(sql.status(), 0);
    };
    for (const lxcollid id : {0u, LX_COLL_CASE_INSENSITIVE}) {
      sql.collation = LX_COLL_BINARY | id;
      expect(sql.to_case(text, LX_CASE_UPPER), "AB,", "山A");
      expect(sql.initcap(text), "Ab,", "山A");
      expect(sql.replace(text, sql.encode("a"), sql.encode("x")), "xb,", "山x");
      // Here 山 is replaced too, which shows that an intact double-byte run after the damage is
      // read correctly.
      expect(sql.translate(text, sql.encode("a山"), sql.encode("x川")), "xb,", "川x");
      sql.capacity = text.size();
      // The text holds no y and the room is exactly its own length, so reading damaged runs must
      // not cost a single extra byte.
      expect(sql.replace(text, sql.encode("y"), letters), "ab,", "山a");
      sql.capacity = 400;
    }
  }
}

// A quadratic walk over any of these texts would take hours.
TEST(Strings, WalkLongRowsOfDamagedCharacters) {
  const struct {
    const char* set;
    // The unit is repeated until the text has at least two million bytes. None of the units holds
    // the byte of the letter a, so the calls below have nothing to replace.
    std::string unit;
  } cases[] = {{"AL32UTF8", "\xF5\xA3"},  {"AL32UTF8", "\xE3\x81"}, {"AL32UTF8", "\xFE"},
               {"UTF8", "\xF0\x9D"},      {"GB18030", "\x81\x30"},  {"SHIFT-JIS", "\x81\x20"},
               {"IBM930", "\x0E\x41\x0F"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.set);
    Sql sql(c.set);
    sql.raw = true;
    std::string text;
    while (text.size() < 2'000'000) text += c.unit;
    sql.capacity = text.size();
    // The comparison is made inside EXPECT_TRUE, as EXPECT_EQ would print both texts on a failure.
    EXPECT_TRUE(sql.to_case(text, LX_CASE_UPPER) == text);
    EXPECT_TRUE(sql.replace(text, "a", "") == text);
    EXPECT_TRUE(sql.translate(text, "a", "") == text);
  }
}

// In UTF-16 such a byte would put the second text out of step.
TEST(Concat, JoinsCutCharactersButNotOddBytes) {
  Sql sql("AL32UTF8");
  sql.raw = true;
  // E6 BC and A2 join to one 漢 across the seam. The D1 at the end has nothing to complete it and
  // is kept, and the zero byte does not end the text.
  EXPECT_EQ(sql.concat("a\0\xE6\xBC"s, "\xA2\xD1"), "a\0漢\xD1"s);
  EXPECT_EQ(sql.word, LXK_STATUS_OK);
  Sql utf16("AL16UTF16");
  utf16.raw = true;
  // The odd 04 of the first text is dropped, which keeps the second in step. The odd byte at the
  // very end disturbs nothing and stays.
  EXPECT_EQ(utf16.concat("\0a\x04"s, "\0b\x04"s), "\0a\0b\x04"s);
  EXPECT_EQ(utf16.status(), LX_STATUS_CUT_CHARACTER);
  EXPECT_EQ(sql.concat("", ""), "");
  EXPECT_EQ(sql.word, Sql::kUntouched);
}

TEST(Replace, TakesAnotherSetWithoutChangingTheHandle) {
  Sql sql("ISO-8859-1");
  sql.raw = true;
  // The handle is compared byte by byte, so even a change that does not show in the results is
  // noticed.
  const std::string before(reinterpret_cast<const char*>(sql.handle()), sizeof(lxhnd));
  // Read in the handle's own set both 41 would be letters. In the set passed to the call the first
  // one belongs to ア and stays.
  EXPECT_EQ(sql.replace("\x83\x41\x41", "A", "x", LX_CHARSET_SHIFT_JIS), "\x83\x41x");
  EXPECT_EQ(sql.replace("A", "A", "x", 4321), "");
  EXPECT_EQ(sql.word, LXK_STATUS_BAD_CHARSET);
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(sql.handle()), sizeof(lxhnd)), before);
}

TEST(Translate, MapsLongSingleByteTextsAsItDoesShortOnes) {
  Sql sql("ISO-8859-1");
  // The second a in the list is ignored, and c, the fourth entry, has no counterpart in "xy". So a
  // becomes x, b becomes y, c is dropped and d stays.
  EXPECT_EQ(sql.translate(std::string(150, 'a') + "bcd", "abac", "xy"),
            std::string(150, 'x') + "yd");
}

TEST(Pad, CountsColumnsAndCutsSilently) {
  const struct {
    const char* text;
    const char* pad;
    // Width counts columns, two for 漢. In the first case 字 and 漢 take four of five, and a blank
    // fills the one that a second 字 cannot.
    ub8 width;
    sb4 side;
    // Capacity counts bytes. With 5 of them, 漢 and two x just fit even at the greatest width.
    // Where the text itself is cut, as 漢字 to 漢, no padding is added although two bytes are free.
    size_t capacity;
    const char* expected;
  } cases[] = {
      {"漢", "字", 5, LXK_PAD_LEFT, 99, " 字漢"}, {"漢", "x字", 7, LXK_PAD_RIGHT, 99, "漢x字x "},
      {"漢字", "", 3, LXK_PAD_RIGHT, 99, "漢 "},  {"漢", "x", UINT64_MAX, LXK_PAD_LEFT, 5, "xx漢"},
      {"漢字", "x", 9, LXK_PAD_LEFT, 5, "漢"},    {"漢字", "x", 9, LXK_PAD_RIGHT, 5, "漢"},
      {"漢字", "x", 4, LXK_PAD_RIGHT, 5, "漢"},
  };
  Sql sql("AL32UTF8");
  for (const auto& c : cases) {
    sql.capacity = c.capacity;
    EXPECT_EQ(sql.pad(c.text, c.pad, c.width, c.side), c.expected);
    // A cut result is not reported through the word, neither by width nor by capacity.
    EXPECT_EQ(sql.word, Sql::kUntouched);
  }
}

TEST(Pad, JoinsShiftStatesAndFailsWithoutRoomToCloseThem) {
  Sql sql("IBM930");
  // The padding and the text share one double-byte run: a blank, 0E, three characters, 0F and A
  // make 1 + 1 + 6 + 1 + 1 = 10 bytes.
  const std::string padded = sql.bytes(" 字字漢A");
  for (const size_t capacity : {400, 10}) {  // ten bytes are just enough
    sql.capacity = capacity;
    EXPECT_EQ(sql.pad("漢A", "字", 8, LXK_PAD_LEFT), padded);
  }
  sql.capacity = 6;
  // The width asks for more than fits, and the padding is shortened to the room: a blank, one 字
  // with its two shift bytes, and A make six bytes.
  EXPECT_EQ(sql.pad("A", "字", 9, LXK_PAD_LEFT), sql.bytes(" 字A"));
  // On the right A and two 字 in a run need 1 + 1 + 4 + 1 = 7 bytes. With six the closing shift
  // byte has no place, and the call fails with an empty result.
  EXPECT_EQ(sql.pad("A", "字", 5, LXK_PAD_RIGHT), "");
  EXPECT_EQ(sql.word, LXK_STATUS_CUT);
}

TEST(Trim, ChecksItsSetAndFoldsWideBlanks) {
  Sql sql("IBM930");
  // With this flag the set may hold one character only, so "XY" is refused and nothing is
  // returned.
  EXPECT_EQ(sql.trim("XA", "XY", LXK_TRIM_ONE_CHARACTER), "");
  EXPECT_EQ(sql.word, LXK_STATUS_BAD_TRIM_SET);
  // Without the flag the wide blank is a character like any other: only the narrow blank in front
  // goes, and it stops the trim at both ends.
  EXPECT_EQ(sql.trim(" \u3000漢\u3000", " ", kBothEnds), sql.bytes("\u3000漢\u3000"));
  EXPECT_EQ(sql.trim(" \u3000漢\u3000", " ", kBothEnds | LXK_TRIM_WIDE_BLANKS), sql.bytes("漢"));
}

TEST(Trim, FindsTheLastCharacterThatStays) {
  in_every_set([](Sql& sql) {
    // The kept texts end in a character outside the trim set, but two of them have 漢 further in,
    // which must stay. For the empty one everything is trimmed.
    for (const char* kept : {"", "я", "a漢字", "漢я字字字字字字字字"}) {
      for (const size_t count : {0, 1, 6, 100}) {
        EXPECT_EQ(sql.trim(kept + repeated("漢", count), " 漢", LXK_TRIM_TRAILING), sql.bytes(kept))
            << kept << ' ' << count;
      }
    }
  });
}

TEST(TrimAndSubstr, PointIntoTheTextWithoutAnOutput) {
  in_every_set([](Sql& sql) {
    // The text has to outlive both calls, because the returned pointers lead into it.
    const std::string text = sql.bytes("  я漢 ");
    const auto expect_middle = [&](const ub1* start, size_t length) {
      const size_t offset = reinterpret_cast<const char*>(start) - text.data();
      // The offset is unsigned, so a pointer before the start of the text becomes a huge number
      // and fails here before substr is reached.
      ASSERT_LT(offset, text.size());
      EXPECT_EQ(text.substr(offset, length), sql.bytes("я漢"));
    };
    size_t length = 0;
    // A null trim set stands for blanks, and without an output buffer the length is the only other
    // result.
    const ub1* start = lxkTrim(&length, nullptr, 0, text.data(), text.size(), nullptr, 0, kBothEnds,
                               nullptr, sql.handle(), sql.glo());
    expect_middle(start, length);
    start = lxkSubstr(&length, nullptr, 0, text.data(), text.size(), 3, 2, 0, &sql.word,
                      sql.handle(), sql.glo());
    expect_middle(start, length);
  });
}

TEST(Substr, CountsInEachUnit) {
  const struct {
    const char* set;
    // The flags choose the unit of position and count. In UTF-16 units 😀 takes places 2 and 3, so
    // a start at 3 falls on its second half, which is left out, and the result begins with e.
    ub4 flags;
    // By bytes in AL32UTF8, 2 to 8 cover the second byte of я, all of 😀 and e, and the first byte
    // of the accent. The split ones turn into blanks, or vanish with LXK_SUBSTR_NO_BLANKS.
    sb4 position;
    sb4 count;
    const char* expected;
  } cases[] = {
      {"AL32UTF8", 0, 2, 2, "😀e"},
      {"AL32UTF8", LX_UNIT_UTF16, 2, 3, "😀e"},
      {"AL32UTF8", LX_UNIT_UTF16, 3, 2, "e"},
      {"AL32UTF8", LX_UNIT_UTF16, 1, 2, "я"},
      {"AL32UTF8", LX_UNIT_COMPLETE, -2, 1, "e\u0301"},
      {"AL32UTF8", LXK_BYTES, 2, 7, " 😀e "},
      {"AL32UTF8", LXK_BYTES, 4, 2, "  "},
      {"AL32UTF8", LXK_BYTES | LXK_SUBSTR_NO_BLANKS, 2, 7, "😀e"},
      {"AL32UTF8", LXK_BYTES | LXK_RAW_BYTES, -2, 9, "\x81z"},
      {"UTF8", 0, 4, 1, "e"},
      {"UTF8", LX_UNIT_CODE_POINT, 2, 2, "😀e"},
      {"UTFE", LX_UNIT_CODE_POINT, -4, 2, "😀e"},
      {"AL16UTF16", 0, -3, 1, "e"},
      {"AL16UTF16", LX_UNIT_CODE_POINT, 2, 2, "😀e"},
      {"AL16UTF16", LX_UNIT_COMPLETE, 3, 1, "e\u0301"},
      {"AL16UTF16", LXK_BYTES, 2, 8, "😀e"},
  };
  for (const auto& c : cases) {
    Sql sql(c.set);
    // One expected value starts with the stray byte 81, which is not valid UTF-8 and has to be
    // passed on unconverted.
    sql.raw = c.set == "AL32UTF8"s;
    EXPECT_EQ(sql.substr("я😀e\u0301z", c.position, c.count, c.flags), sql.bytes(c.expected))
        << c.set << " " << c.flags;
  }
}

TEST(Instr, FindsOverlappingOccurrencesBothWays) {
  const struct {
    const char* search;
    // The text has "яя" at 2, 3 and 7. A negative position counts from the end and searches
    // backwards: -3 is character 6, and the nearest start at or before it is 3.
    sb4 position;
    // Overlapping finds count separately. Occurrence 0, like position 0 or an empty search string,
    // gives 0.
    ub8 occurrence;
    sb8 expected;
  } cases[] = {
      {"яя", 1, 1, 2},  {"яя", 1, 2, 3},        {"яя", 1, 3, 7},  {"яя", 1, 4, 0},
      {"яя", 4, 1, 7},  {"яя", -1, 1, 7},       {"яя", -3, 1, 3}, {"яя", -1, 3, 2},
      {"яя", -1, 4, 0}, {"я漢b", 1, 1, 4},      {"a", -8, 1, 1},  {"a", -9, 1, 0},
      {"я", 9, 1, 0},   {"я", 0, 1, 0},         {"я", 1, 0, 0},   {"", 1, 1, 0},
      {"Я", 1, 1, 0},   {"a", INT32_MIN, 1, 0},
  };
  in_every_set([&](Sql& sql) {
    for (const auto& c : cases) {
      EXPECT_EQ(sql.instr("aяяя漢bяя", c.search, c.position, c.occurrence), c.expected)
          << c.search << " " << c.position << " " << c.occurrence;
    }
  });
}

TEST(Instr, CountsInEachUnit) {
  const struct {
    const char* set;
    ub4 flags;
    const char* search;
    // By bytes in AL32UTF8 the text has twelve, with 😀 at 1 and 8. Position -6 is byte 7, inside
    // the accent, and the search backwards from there finds the one at 1.
    sb4 position;
    // In complete characters e and its accent are one unit, so a bare e is not found. Without that
    // flag UTF8 counts 😀 as two, which puts z at 7 where AL32UTF8 has 5.
    sb8 expected;
  } cases[] = {
      {"AL32UTF8", 0, "z", 1, 5},
      {"AL32UTF8", LXK_BYTES, "😀", 2, 8},
      {"AL32UTF8", LXK_BYTES, "😀", -6, 1},
      {"AL32UTF8", LX_UNIT_UTF16, "😀", 2, 5},
      {"AL32UTF8", LX_UNIT_UTF16, "😀", -2, 5},
      {"AL32UTF8", LX_UNIT_COMPLETE, "é😀", 1, 2},
      {"AL32UTF8", LX_UNIT_COMPLETE, "e", 1, 0},
      {"UTF8", 0, "z", 1, 7},
      {"UTF8", LX_UNIT_CODE_POINT, "z", -1, 5},
      {"GB18030", LXK_BYTES, "z", 2, 14},
      {"AL16UTF16", 0, "z", 1, 7},
      {"AL16UTF16", LXK_BYTES, "😀", 2, 9},
      {"AL16UTF16", LX_UNIT_CODE_POINT, "z", 1, 5},
      {"AL16UTF16", LX_UNIT_COMPLETE, "é", -1, 2},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Sql(c.set).instr("😀e\u0301😀z", c.search, c.position, 1, c.flags), c.expected)
        << c.set << " " << c.flags << " " << c.search;
  }
  // With raw bytes the boundary of characters is ignored, and the 41 inside ア is found after all.
  EXPECT_EQ(Sql("SHIFT-JIS").instr("ア", "A", 1, 1, LXK_RAW_BYTES), 2);
  // The shift-out byte takes a place of its own: A is 1, the shift byte 2, 漢 3 and 4, so 字 starts
  // at 5.
  EXPECT_EQ(Sql("IBM930").instr("A漢字", "字", -1, 1, LXK_BYTES), 5);
}

// Every place of a text longer than a block, also after so many near misses that the search
// changes its method.
TEST(Instr, FindsAStringAtAnyPlace) {
  Sql sql("ISO-8859-1");
  for (const std::string& search : {"b"s, "abaaaaaaaaaa"s}) {
    // The starting place moves one byte at a time from 1 to 70, so the find falls on either side
    // of any block border within that stretch.
    for (size_t before = 0; before < 70; ++before) {
      for (const size_t after : {0, 1, 20}) {
        const std::string text = std::string(before, 'a') + search + std::string(after, 'a');
        EXPECT_EQ(sql.instr(text, search), before + 1);
        // The text has a single b, so there is one place to find and a second occurrence must give
        // 0.
        EXPECT_EQ(sql.instr(text, search, 1, 2), 0);
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
