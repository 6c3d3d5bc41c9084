// What compiling leaves in the record: the program, the start-up flags, and the errors.
#include <gtest/gtest.h>
#include <tesselcore/regex_program.h>

#include "support/patterns.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// Compiles small patterns and checks what that leaves behind: states and arcs as text, exact
// program bytes, flags and error codes. Two helpers turn a compiled record into comparable
// strings, one by capturing what lxregdumppat prints to standard output, the other by copying the
// program by its length, since it holds zero bytes. Another test rebuilds a program through the
// accessors, where the operation and flags of an arc are written before the parts that depend on
// them.
std::string dump(Pattern& pattern) {
  testing::internal::CaptureStdout();
  lxregdumppat(pattern.get());
  return testing::internal::GetCapturedStdout();
}

std::string program_of(Pattern& pattern) {
  return {reinterpret_cast<const char*>(pattern.get()->program), pattern.get()->program_length};
}

// Arcs of a state stand in the order of preference, and a bare 1 is the accepting arc. So "a*"
// lists the loop before accepting, while "a*?" lists accepting first. A counted loop enters
// through a {DUMMY} arc, and its {2, 5} arc stands both before and after the body.
TEST(Compile, OrdersStatesAndArcsByPreference) {
  const std::pair<const char*, const char*> kCases[] = {
      {"", "(0) 1\n"},
      {"a*", "(0) a -> 0 | 1\n"},
      {"a*?", "(0) 1 | a -> 0\n"},
      {"abc*", "(0) ab -> 1\n(1) c -> 1 | 1\n"},
      {"a{,3}]", "(0) a{,3}] -> 1\n(1) 1\n"},
      {"a|b|", "(0) a -> 1 | b -> 1\n(1) 1\n"},
      {"ab.|c$", "(0) ab -> 2 | c -> 1\n(1) $ -> 3\n(2) . -> 3\n(3) 1\n"},
      {"^(x)\\1", "(0) ^ -> 1\n(1) ( -> 2\n(2) x -> 3\n(3) ) -> 4\n(4) \\1 -> 5\n(5) 1\n"},
      {"[xy][^x]\\d\\D", "(0) [x] -> 1\n(1) [^x] -> 2\n(2) [LIST] -> 3\n(3) [^LIST] -> 4\n(4) 1\n"},
      {"a{2,5}", "(0) {DUMMY} C0-> 1\n(1) {2, 5} C0-> 2\n(2) a -> 3\n(3) {2, 5} C0-> 2 | 1\n"},
      {"a{0}b{0,}",
       "(0) {DUMMY} C0-> 1\n(1) {0} C0-> 3 | {DUMMY} C1-> 2\n(2) {0,} C1-> 4 | 1\n(3) a -> 1\n"
       "(4) b -> 2\n"}};
  const Locale locale;
  for (const auto& [text, expected] : kCases) {
    Pattern pattern(locale, text);
    EXPECT_EQ(dump(pattern), expected) << text;
  }
}

TEST(Compile, WhatIsFreedFindsNothingAndMayBeFreedAgain) {
  const Locale locale;
  Pattern pattern(locale, "a");
  lxregfree(pattern.get());
  // After the free, find gives "-1", an error code, and not the "none" of a search without a
  // match.
  EXPECT_EQ(pattern.find("a"), "-1");
}

TEST(Compile, WritesTheDocumentedBytes) {
  const Locale locale;
  const std::string accept = "\1\0\0\0\4\0\0\0"s;
  // One entry of each kind, kept in the order of the pattern: a range, a class, a single character
  // and an equivalence class. The s suffix on the expected literals keeps their zero bytes.
  Pattern list(locale, "[^a-c[:digit:]x[=e=]]");
  EXPECT_EQ(program_of(list),
            "\6\1\1\0\4\0\26\0"
            "\2\0\1\0\1\0ac"
            "\10\0\0\0"
            "\1\0\1\0x"
            "\20\0\1\0e"s +
                accept);
  // The second state starts after the 8-byte header and 22 bytes of entries (8 + 4 + 5 + 5), which
  // is the octal 26 in the length field.
  EXPECT_EQ(list.get()->state_table[1], 30);

  // The bound 258 has two different non-zero bytes, so it shows that numbers are stored low byte
  // first: \2\1 is 2 + 256. Being lazy, the loop has its accepting arc ahead of the state for "a".
  Pattern lazy(locale, "a{0,258}?");
  EXPECT_EQ(program_of(lazy),
            "\12\1\1\0\4\0\2\0\0\0"
            "\12\30\2\0\3\0\6\0\0\0\0\0\2\1"s +
                accept + "\2\0\1\0\4\0\1\0a"s);
}

// Rebuilds a program arc by arc, at an odd address, with nothing but the accessors.
TEST(Accessors, ReadAndWriteWholePrograms) {
  const Locale locale;
  Pattern pattern(locale, "(ab|[c-f[:alpha:]g]){2,300}h{4}");
  const lxregex& regex = *pattern.get();
  // The spare byte in front puts the copy at an odd address, so the accessors can't rely on
  // two-byte alignment.
  std::vector<ub1> copy(regex.program_length + 1);
  ub1* out = &copy[1];
  for (size_t state = 0; state < regex.state_count; ++state) {
    for (ub1* arc = regex.program + regex.state_table[state]; arc; arc = lxregsergmv(arc)) {
      lxregsersop(out, lxregsergop(arc));
      lxregsersst(out, lxregsergst(arc));
      lxregsersfl(out, lxregsergfl(arc));
      const ub1* from = lxregsergar(arc);
      ub1* to = lxregsergar(out);
      if (lxregsergop(arc) == LXREG_OP_INTERVAL) {
        // The length is worked out from what the copy already holds, so the operation and flags
        // must be set by now. It then tells which bounds follow the counter: over 2 bytes a lower
        // one, over 4 an upper one too.
        lxregsersintlen(out);
        lxregsersintc(to, lxregsergintc(from));
        if (lxregsergln(out) > 2) lxregsersintl(to, lxregsergintl(from));
        if (lxregsergln(out) > 4) lxregsersintu(to, lxregsergintu(from));
      } else if (lxregsergop(arc) == LXREG_OP_GROUP) {
        lxregserssbxln(out);
        lxregserssubx(to, lxregsergsubx(from));
      } else if (lxregsergop(arc) == LXREG_OP_LIST) {
        lxregsersln(out, lxregsergln(arc));
        // Reading stops at the end of the arc, where the step returns null. The step through the
        // copy below gets no end, and finds the next entry from the lengths just written.
        for (; from; from = lxregserglstnx(from, lxregsergem(arc))) {
          to[0] = from[0];
          lxregserslstln1(to, lxregserglstln1(from));
          lxregserslstar1(to, lxregserglstar1(from), lxregserglstln1(from));
          if (from[0] == LXREG_ENTRY_RANGE) {
            lxregserslstln2(to, lxregserglstln2(from));
            lxregserslstar2(to, lxregserglstar2(from), lxregserglstln2(from));
          }
          to = lxregserglstnx(to, nullptr);
        }
      } else {
        lxregsersln(out, lxregsergln(arc));
        lxregsersar(out, from, lxregsergln(arc));
      }
      out = lxregsersmv(out, lxregsergmv(arc) ? LXREG_ARC_MORE : LXREG_ARC_LAST);
    }
  }
  // Equal bytes also show that states and their arcs lie back to back in the order of the state
  // table, as the copy was written without gaps.
  EXPECT_EQ(std::string(copy.begin() + 1, copy.end()), program_of(pattern));
}

// Limits are tried on both sides: 512 characters compile and 513 do not, and a bound may be 65535
// but not 65536. Codes and messages are not one to one, since -4 and -6 share 12725.
TEST(Compile, RefusesBadAndOversizedPatterns) {
  const struct {
    std::string pattern;
    sb4 code;
    ub4 message;
  } kCases[] = {{"a)", -4, 12725},
                {"(a", -6, 12725},
                {"(a|", -6, 12725},
                {"[a", -7, 12726},
                {"[]", -7, 12726},
                {"(a)\\2", -8, 12727},
                {"[z-a]", -9, 12728},
                {"[[:foo:]]", -10, 12729},
                {"[[=ab=]]", -11, 12730},
                {"[[.ab.]]", -12, 12731},
                {"a{3,2}", -13, 12732},
                {repeated("a", 512), 0, 0},
                {repeated("a", 513), -15, 12733},
                {"a{65535}", 0, 0},
                {"a{65536}", -2, 12723},
                {repeated(".", 255), 0, 0},
                {repeated(".", 256), -2, 12723},   // states
                {repeated("(", 300), -2, 12723},   // nesting
                {repeated("\\d", 57), -2, 12723},  // token texts
                {repeated("a?", 40), -2, 12723}};  // program bytes
  const Locale locale;
  for (const auto& [text, code, message] : kCases) {
    EXPECT_EQ(Pattern(locale, text).code(), code) << text;
    EXPECT_EQ(lxkRegexpErr(code), message) << text;
  }
  EXPECT_EQ(lxkRegexpErr(Pattern(locale, "a", "iI").code()), 1760);
  EXPECT_EQ(lxkRegexpErr(LXREG_FAILED), 12722);
  EXPECT_EQ(Pattern(locale, "a", "", 0, /*charset_id=*/9).code(), LXREG_ERROR_UNUSABLE);
}

TEST(Compile, LeavesTheRecordAloneForAnUnknownCollation) {
  const Locale locale;
  // The 77 is a mark that any write to the record would be likely to disturb.
  lxregex regex{.state_count = 77};
  EXPECT_EQ(lxregcomp2(&regex, "a", 1, 0, 0, nullptr, locale.handle(), 16000, locale.glo()),
            LXREG_ERROR_COLLATION);
  EXPECT_EQ(regex.state_count, 77);
}

// Of "i" and "c" the later letter counts. "^a|b" is not anchored because its second branch can
// start anywhere, and "^b" with "m" is not because each line has a start. A leading .* that
// crosses line feeds needs trying from one place only, but not with a back reference: "(.*)a\1"
// fails at the start of "xyay" and matches "yay" one character later.
TEST(Compile, SetsTheOptionsAndTheStartUpFlags) {
  const std::tuple<const char*, const char*, ub4> kCases[] = {
      {"a", "ic", LXREG_HEED_CASE},
      {"a", "cix", LXREG_IGNORE_CASE | LXREG_IGNORE_BLANKS},
      {"^abc", "", 0},
      {"^abc", "n", 0x8 | LXREG_ANCHORED},
      {"^a|b", "n", 0x8},
      {"^b", "nm", 0x18},
      {"\\Ab", "nm", 0x18 | LXREG_ANCHORED},
      {".*abc", "", 0},
      {".*abc", "n", 0x8 | LXREG_LEADING_LOOP},
      {"..*?abc", "n", 0x8 | LXREG_LEADING_LOOP},
      {"(.*)a\\1", "n", 0x8}};
  const Locale locale;
  for (const auto& [text, letters, flags] : kCases) {
    EXPECT_EQ(Pattern(locale, text, letters).get()->flags, flags | LXREG_FROM_SQL) << text;
  }
  for (const char* set : {".IBM037", ".IBM930"}) {
    const Locale ebcdic(set);
    // The option letters are passed in EBCDIC codes too, so they have to be recognized in the set
    // of the handle.
    EXPECT_EQ(Pattern(ebcdic, "a", ebcdic.encode("cix")).get()->flags,
              LXREG_IGNORE_CASE | LXREG_IGNORE_BLANKS | LXREG_FROM_SQL);
  }
}

TEST(Reusable, NeedsTheSameOptionsSetAndSort) {
  const Locale locale;
  const auto reusable = [&](const char* compiled, std::string_view letters, ub2 charset_id = 0,
                            lxcollid collation = LX_COLL_USING_NLS_COMP) {
    return lxkRegexpReusable2(Pattern(locale, "^a", compiled).get(), nullptr, 0, charset_id,
                              letters.data(), letters.size(), 0, nullptr, locale.handle(),
                              collation, locale.glo());
  };
  // Options are compared by their effect and not as text: "cin" ends up ignoring case just as "ni"
  // does, while "ic" and "ci" differ. With "x", even equal letters do not make a record reusable.
  EXPECT_TRUE(reusable("ni", "cin"));
  EXPECT_TRUE(reusable("", "", 0, LX_COLL_BINARY));
  EXPECT_FALSE(reusable("ic", "ci"));
  EXPECT_FALSE(reusable("x", "x"));
  EXPECT_FALSE(reusable("", "", LX_CHARSET_AL16UTF16));
  EXPECT_FALSE(reusable("", "", 0, 16000));
}

}  // namespace
}  // namespace tessel::test
