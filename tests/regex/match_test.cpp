// What a pattern matches, in every kind of set and under the case options and collations.
#include <gtest/gtest.h>
#include <tesselcore/charset.h>
#include <tesselcore/regex_program.h>

#include "support/patterns.h"
#include "support/private_data.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

// The result is in the form of Pattern::find(): the subject with the match in angle brackets, then
// the captures, so "(a$)" with "m" on "a\nb" shows as "<a>\nb 1=a". It is "none" without a match,
// and an error shows as its number.
struct Case {
  std::string pattern;
  std::string letters;
  std::string subject;
  std::string expected;
};

// Compiles each row afresh. EXPECT lets the rows after a failed one still run, and the message
// names the pattern and its letters, since the rows share one source line.
void expect_all(const Locale& locale, std::initializer_list<Case> cases) {
  for (const Case& each : cases) {
    EXPECT_EQ(Pattern(locale, each.pattern, each.letters).find(each.subject), each.expected)
        << each.pattern << " with '" << each.letters << "'";
  }
}

// Put in front of a pattern, these make its own first group the eleventh. The expected text then
// lists the ten empty captures and nothing of the later groups, as for "(x)(^|y)+" on "xyy".
const std::string kTenGroups = "()()()()()()()()()()";
const std::string kTenEmptyCaptures = " 1= 2= 3= 4= 5= 6= 7= 8= 9= 10=";

// Some rows pin down unusual readings. A pattern ends at a NUL, so the length 3 is given to keep
// what lies behind it in the string. A single bound that is too large turns the braces into plain
// text, while too large an upper bound still makes a quantifier. A quantifier at the very start
// has no effect, and a trailing bar adds no empty alternative: "a|b|" would otherwise match
// nothing before the "c" of "ca".
TEST(Match, ReadsTheSyntax) {
  expect_all(Locale(), {{"[]a]+", "", "x]a", "x<]a>"},
                        {"[^]]", "", "]b", "]<b>"},
                        {"[a-]+[-a][a^]", "", "ba--^", "b<a--^>"},
                        {"[[:alpha]+", "", "b[:pa", "b<[:pa>"},
                        {"[[.].][...]]+", "", "a].", "a<].>"},
                        {"[\\d]+", "", "1\\d", "1<\\d>"},
                        {"[[:blank:]][[:xdigit:]][[:punct:]]", "", "\tf! f!", "\tf!< f!>"},
                        {"\\n\\0\\q\\.\\", "", "n0q.\\", "<n0q.\\>"},
                        {std::string("a\0b", 3), "", "ac", "<a>c"},
                        {"a{99999999999}", "", "a{99999999999}", "<a{99999999999}>"},
                        {"a{1,99999999999}", "", "aaa", "<aaa>"},
                        {"a b *\n[ ]\\ ", "x", "abb  ", "<abb  >"},
                        {"*a", "", "*a", "*<a>"},
                        {"a|b|", "", "ca", "c<a>"},
                        {"a*?ba*", "", "baa", "<baa>"},
                        {"a?|a", "", "a", "<a>"}});
}

// Without "m", $ also holds before a final line feed, which \z does not accept. The rows with
// something in front of ^ show that it fails once the match has taken a character: ".*^b" on
// "a\nb" may not take "a\n" first, so the match is "b" alone. Likewise "a$\nb" finds nothing, even
// with "m".
TEST(Match, AnchorsAndLineFeeds) {
  expect_all(Locale(), {{"a.b", "", "a\nb", "none"},
                        {"a.b", "n", "a\nb", "<a\nb>"},
                        {"$", "", "a\n", "a<>\n"},
                        {"\\z", "", "a\n", "none"},
                        {"a\\z|a$", "", "a\n", "<a>\n"},
                        {"a$", "", "a\nb", "none"},
                        {"(a$)", "m", "a\nb", "<a>\nb 1=a"},
                        {"a\\Z", "m", "a\nb", "none"},
                        {"a$\nb", "m", "a\nb", "none"},
                        {"^b", "", "a\nb", "none"},
                        {"^b", "nm", "a\nb", "a\n<b>"},
                        {"(^b)", "m", "a\nb", "a\n<b> 1=b"},
                        {"^b", "m", "\nb", "\n<b>"},
                        {"\\Ab|^c", "m", "\nb\nc", "\nb\n<c>"},
                        {"^(^b)", "m", "a\nb", "a\n<b> 1=b"},
                        {".*^b", "nm", "a\nb", "a\n<b>"},
                        {"a\n^b", "m", "a\nb", "none"},
                        {"a*^a", "", "aa", "<a>a"},
                        {"^\\w*^b", "m", "a\nb", "a\n<b>"}});
}

// Group 1 is empty when there is no minus sign, so the optional reference can be taken or left out
// after each digit with the same outcome. Trying both would give 2 to the power of 60 ways for 60
// digits.
TEST(Match, TakesNoDetourThroughAnOptionalEmptyCapture) {
  const Locale locale;
  for (const char* reference : {"\\1?", "\\1??", "\\1*", "\\1*?"}) {
    Pattern pattern(locale, "^(-?)([0-9]" + std::string(reference) + ")*$");
    // Ends a search at the first call. An interrupted search does not show as "none", so that
    // result proves that the search finished by itself.
    pattern.get()->interrupt = [](void*) -> boolean { return 1; };
    // The "x" keeps $ from holding, so a search that tried both ways would have to go through them
    // all before it could give up.
    EXPECT_EQ(pattern.find(std::string(60, '1') + "x"), "none") << reference;
    // A reference that is not empty must still be taken: group 1 is "-", the first pass takes
    // "1-", and the second takes "2" and leaves the reference out.
    EXPECT_EQ(pattern.find("-1-2"), "<-1-2> 1=- 2=2") << reference;
  }
}

// The captures show how the passes were divided. In "(a{0,2}){2}" on "aaa" the first pass takes
// two and the second the last one, so group 1 is "a". After "(a*)*" a final empty pass leaves the
// group empty. A reference to a group that took no part fails, hence "none" for "(a)|b\\1" on
// "bb".
TEST(Match, CountsAndEndsItsLoops) {
  expect_all(Locale(), {{"(a{0,2}){2}", "", "aaa", "<aaa> 1=a"},
                        {"a?((a{1,2}){1,2}){2}b", "", "aab", "<aab> 1=a 2=a"},
                        {"^(b?(a?)c{0,2}){2}$", "", "b", "<b> 1= 2="},
                        {"a{2,}?", "", "aaaa", "<aa>aa"},
                        {"(a{1,3}?)a$", "", "aaa", "<aaa> 1=aa"},
                        {"^[a]+?{2}b", "", "aaab", "<aaab>"},
                        {kTenGroups + "^(.b*?){2}c", "", "aabc", "<aabc>" + kTenEmptyCaptures},
                        {"(a*)*b", "", "aab", "<aab> 1="},
                        {"a**?+b", "", "aab", "<aab>"},
                        {"(a)|b\\1", "", "bb", "none"},
                        {"(a?)\\1\\1b", "", "b", "<b> 1="},
                        {"(a?)(\\1|b)*\\1*c", "", "bc", "<bc> 1= 2="},
                        {kTenGroups + "(\\1|\\2{2,})*c", "", "c", "<c>" + kTenEmptyCaptures},
                        {"(a*)b\\1c", "", "aabac", "a<abac> 1=a"},
                        {kTenGroups + "(^$)*a", "", "", "none"},
                        {kTenGroups + "(x)(^|y)+", "", "xyy", "<xyy>" + kTenEmptyCaptures}});

  const Locale locale;
  EXPECT_EQ(Pattern(locale, "a+b*", "", LXREG_PREFER_SHORT).find("aab"), "<a>ab");
  // There is no "c" to find, so this row is about coming to an end, with loops around bodies that
  // can match nothing.
  EXPECT_EQ(Pattern(locale, "a{0,1}*b?{1}*c", "", LXREG_PREFER_SHORT).find("aab"), "none");
}

// More than 16 bits of passes and of captured bytes, and choices far beyond the inline ones.
TEST(Match, HasNoLimitOnTheSubject) {
  const Locale locale;
  // A count or length kept in 16 bits ends at 65,535, so 70,000 passes or captured bytes would
  // wrap around.
  const std::string half(70000, 'a');
  const std::string subject = half + "-" + half;
  for (const char* text : {"^(a{2,})-\\1$", "^(a|-)*$"}) {
    EXPECT_TRUE(lxkRegexpLike(Pattern(locale, text).get(), subject.data(), subject.size(),
                              locale.handle(), locale.glo()));
  }
  // The subject is one byte shorter here. The hyphen forces group 1 to take all 70,000 letters,
  // and only 69,999 follow, so the reference must fail at the last one.
  EXPECT_FALSE(lxkRegexpLike(Pattern(locale, "^(a+)-\\1").get(), subject.data(), subject.size() - 1,
                             locale.handle(), locale.glo()));
}

// The same rows run in each set, with letters that the set supplies. The small and the capital one
// are a pair, which the rows with "i" rely on, and the longest one shows whether a dot, a list, a
// capture and a reference step over whole characters.
TEST(Match, WorksInEveryKindOfSet) {
  for (const SetKind& set : kSetKinds) {
    SCOPED_TRACE(set.name);
    const std::string s = set.small;
    const std::string c = set.capital;
    const std::string w = set.longest;
    expect_all(
        SetLocale(set.name),
        {{w + "+", "", "a" + s + w + w + "b", "a" + s + "<" + w + w + ">b"},
         {"^(.)(.)$", "", w + "a", "<" + w + "a> 1=" + w + " 2=a"},
         {"(.)\\1", "", s + w + w + "a", s + "<" + w + w + ">a 1=" + w},
         {"(.)a\\1", "i", s + "a" + c, "<" + s + "a" + c + "> 1=" + s},
         {"[^a" + s + "]\\d{2}", "", "a12" + s + "12" + w + "345", "a12" + s + "12<" + w + "34>5"},
         {"[[:upper:]]\\w", "", s + c + s, s + "<" + c + s + ">"},
         {"[b-d" + s + "-" + s + "]+", "", c + "ac" + s + "e", c + "a<c" + s + ">e"},
         {"[b-d" + s + "-" + s + "]+", "i", "AC" + c + "E", "A<C" + c + ">E"},
         {"X" + c, "", "x" + s, "none"},
         {"X" + c + "[" + c + "]", "i", w + "x" + s + s, w + "<x" + s + s + ">"}});
  }
  // 𠄌 takes two 16-bit units, and the dot must take both for $ to hold behind it. Ţ is U+0162,
  // whose low byte 62 is that of "b", so a comparison by single bytes would find a letter from a
  // to z in it.
  for (const char* set : {"AL16UTF16", "AL16UTF16LE"}) {
    expect_all(SetLocale(set),
               {{"^b.$", "m", "a\nb𠄌\nc", "a\n<b𠄌>\nc"}, {"[a-z]", "", "Ţ", "none"}});
  }
}

// A search for single bytes would stop inside these characters. The row with a real backslash at
// the end checks that stepping over them does not go too far.
TEST(Match, NeverStartsInsideACharacter) {
  // The second byte of 表 is a backslash, and 𠄌 has two digits among its four.
  expect_all(Locale(".SHIFT-JIS"),
             {{"\\\\", "", "a表表", "none"}, {"[\\]", "", "aa表\\", "aa表<\\>"}});
  expect_all(Locale(".GB18030"), {{"[0-9]", "", "aa𠄌", "none"}});
}

// A range keeps what lies between its ends although case is ignored: "_" is 5F, between "Z" at 5A
// and "a" at 61, so "[A-z]" must find it. A list entry can also take more than one character, as
// "[ß]" does with "SS".
TEST(Match, FoldsCaseAndAccentsAsTheOptionsAndTheCollationSay) {
  Locale locale(".AL32UTF8");
  expect_all(locale, {{"strasse", "i", "Die Straße", "Die <Straße>"},
                      {"k", "i", "a\u212A", "a<\u212A>"},
                      {"[ß]", "i", "sxSS", "sx<SS>"},
                      {"[A-z]", "i", "1~_", "1~<_>"},
                      {"[0-Z]+", "i", "!~a1", "!~<a1>"},
                      {"[!-_]", "i", "A", "<A>"},
                      {"[[=e=]]+", "", "aéEèb", "a<éEè>b"}});
  // The collation now ignores case without any option, but accents still count, so "éf" is passed
  // over. The letter "c" brings case back.
  locale.set(LX_ITEM_SORT, "BINARY_CI");
  expect_all(locale, {{"e[f-g]", "", "éf EG", "éf <EG>"}, {"e|[f-g]", "c", "EG", "none"}});
  // Here accents are ignored as well, and "c" makes them count again along with case.
  locale.set(LX_ITEM_SORT, "BINARY_AI");
  expect_all(locale, {{"cafe[a-z]", "", "CAFÉñ", "<CAFÉñ>"}, {"cafe", "c", "café", "none"}});
  // The micro sign folds to a letter that this set lacks.
  expect_all(Locale(".ISO-8859-1"), {{"\\?|¿", "i", "µ", "none"}, {"µ", "i", "?µ", "?<µ>"}});
}

// In these sorts ñ is a letter between n and o, and "ch" is one element that comes after c. So
// "[^x]" takes both characters of "ch", and "[a-c]" does not match at the start of "cha".
TEST(Match, FollowsALinguisticSort) {
  for (const char* set : {"ISO-8859-1", "AL32UTF8", "AL16UTF16"}) {
    for (const char* sort : {"SPANISH_TRADITIONAL", "MULTILINGUAL_SPANISH", "UCA1400_TSPANISH"}) {
      SCOPED_TRACE(std::string(set) + " " + sort);
      SetLocale locale(set);
      expect_all(locale.set(LX_ITEM_SORT, sort), {{"[m-o]+", "", "añoz", "a<ño>z"},
                                                  {"^[^x]", "", "cha", "<ch>a"},
                                                  {"^[a-c]", "", "cha", "none"},
                                                  {"[[.ch.]]a", "", "ca cha", "ca <cha>"},
                                                  {"año", "", "ano Año año", "ano Año <año>"}});
      // "cd" is no element of these sorts, and "[o-ñ]" runs backwards because ñ comes before o.
      // Both are refused when the pattern is compiled.
      EXPECT_EQ(Pattern(locale, "[[.cd.]]").code(), LXREG_ERROR_COLLATING_ELEMENT);
      EXPECT_EQ(Pattern(locale, "[o-ñ]").code(), LXREG_ERROR_RANGE);
      // Ignoring case must not make ñ equal to n: "ANOB" is passed over and "AÑOB" found.
      expect_all(locale.set(LX_ITEM_SORT, std::string(sort) + "_CI"),
                 {{"año[a-b]", "", "ANOB AÑOB", "ANOB <AÑOB>"}, {"a", "c", "Aa", "A<a>"}});
    }
    SetLocale locale(set);
    expect_all(locale.set(LX_ITEM_SORT, "GERMAN_AI"),
               {{"strasse", "", "Straße", "<Straße>"}, {"[ß]", "", "ASS", "A<SS>"}});
  }
  Locale locale(".AL32UTF8");
  // Under a linguistic sort a range goes by the letters: "ä" counts as an a and "B" lies between a
  // and c, although neither has a code from 61 to 63.
  expect_all(locale.set(LX_ITEM_SORT, "GERMAN"), {{"[a-c]+", "", "zäBa", "z<äBa>"}});
  expect_all(locale.set(LX_ITEM_SORT, "GENERIC_BASELETTER"), {{"ete", "", "un ÉTÉ", "un <ÉTÉ>"}});
}

TEST(Match, IgnoresCaseByTheSetsTablesWithoutTheFoldingData) {
  const DataFolder folder;
  // This comes before the area builds its handle, so the handle is set up without that data.
  folder.remove("lx40011");
  PrivateArea area;
  const lxhnd* handle = area.build(".ISO-8859-1");
  lxregex regex;
  ASSERT_EQ(lxregcomp(&regex, "\xE9t", 2, 0, LXREG_IGNORE_CASE, nullptr, handle, area.glo()), 0);
  // E9 and C9 are é and É in this set. The match begins at the fourth character, as the plain "e"
  // at the first must not count as é.
  EXPECT_EQ(lxkRegexpInstrNSub(&regex, "et \xC9T", 5, 1, 1, 0, 0, handle, area.glo()), 4);
  // The lack of the data is not to be reported as an error.
  EXPECT_EQ(area.status(), LX_STATUS_OK);
  lxregfree(&regex);
}

// Each pattern compiles properly and is then altered in place, so it is the search that must
// notice and return an error instead of a match.
TEST(Match, ReportsACorruptProgram) {
  const Locale locale;
  Pattern group(locale, "(a)");
  lxregsersfl(group.get()->program, 3);
  EXPECT_EQ(group.find("a"), "-1");
  Pattern list(locale, "[a]");
  lxregsergar(list.get()->program)[0] = 3;
  EXPECT_EQ(list.find("a"), "-1");
}

// The program is compiled for a set other than that of the handle it is searched with. The
// interrupt would end a search that goes on and on, and the result would then not be "none".
TEST(Match, EndsThoughTheProgramIsInAnotherSet) {
  Locale locale(".AL32UTF8");
  locale.set(LX_ITEM_SORT, "BINARY_CI");
  const Locale latin(".ISO-8859-1");
  Pattern pattern(locale, "[é]{2}+", "", 0, lxhcsn(latin.handle(), latin.glo()));
  pattern.get()->interrupt = [](void*) -> boolean { return 1; };
  EXPECT_EQ(pattern.find("ab"), "none");
}

TEST(Match, CanBeInterrupted) {
  const Locale locale;
  Pattern pattern(locale, "(a+)+[bc]\\1");  // what a back-reference follows takes long
  int calls = 0;
  pattern.get()->interrupt_context = &calls;
  pattern.get()->interrupt = [](void* count) -> boolean {
    // Asks to stop at the second call, so that the test also sees a search go on after a call that
    // returned 0.
    return ++*static_cast<int*>(count) == 2;
  };
  EXPECT_EQ(pattern.find("aaaa"), "none");
  // Four letters are too few steps for the interrupt to be asked at all.
  EXPECT_EQ(calls, 0);

  const std::string subject(60, 'a');
  // An interrupted count returns 0, just as one that found nothing. Only the status tells them
  // apart.
  EXPECT_EQ(lxkRegexpCount(pattern.get(), subject.data(), subject.size(), 1, locale.handle(),
                           locale.glo()),
            0);
  // No further call follows the one that asked to stop.
  EXPECT_EQ(calls, 2);
  EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED);
}

// So many steps are a few hundred for each byte.
TEST(Match, TakesNoPathTwice) {
  // Each pattern comes with the text that is repeated to make its subject. The patterns have
  // nested or adjoining loops that can divide such a text in very many ways.
  constexpr std::pair<const char*, const char*> kCases[] = {
      {"^(\\w+ ?)+$", "a"},
      {"^([a-z0-9]+[._-]?)+[@!][a-z]+$", "a"},
      {"(a|aa)+$", "a"},
      {"(a*)*[bc]", "a"},
      {"(.*)(.*)(.*)(.*)[xy]", "a"},
      {"\\w+[?]|\\w{1,65000}[?]", "a"},
      {"(\\w{2,} ?)+[?]", "ab "},
      {"^((a|b){1,3}c?)+$", "ab"},
      {"^(\\w+ ?){2,500}$", "a"},
      {"(\\d+,?){13}[?]", "1"},
      {"^(((\\w+ ?){1,99};?){1,99}){1,99}$", "a"},
      {"<(.|\\s)*>|(\"[^\"]*\"|[^\"])*;", "<\"a "},
      {"(a+?b?)+?$", "ab"},
      {"(^|a|\n$)+[bc]", "aa\n"}};
  const Locale locale(".AL32UTF8");
  for (const auto& [text, unit] : kCases) {
    std::string subject;
    while (subject.size() < 16'000) subject += unit;
    // None of the patterns can match up to or across this last character, so each search has to
    // fail after it has tried what it can.
    subject += '!';
    Pattern pattern(locale, text, "m");
    pattern.get()->interrupt = [](void*) -> boolean { return 1; };
    EXPECT_EQ(lxkRegexpCount(pattern.get(), subject.data(), subject.size(), 1, locale.handle(),
                             locale.glo()),
              0)
        << text;
    // The interrupt stops at its first call, so this status means that it was never called. The
    // count of 0 alone would not show that.
    EXPECT_EQ(locale.status(), LX_STATUS_OK) << text;
  }
}

// No start position and no occurrence takes long, but all of them together do.
TEST(Match, CountsTheStepsOfAWholeCallForTheInterrupt) {
  // The first pattern never matches and reads on to the end from each start, about 32 million
  // letters in sum for 8000. The second finds each single "a" only after its first alternative has
  // failed in the same way. If the steps were counted anew for each start or each occurrence, the
  // interrupt would not be called.
  const Locale locale;
  const std::string subject(8000, 'a');
  for (const char* text : {"(a|b)*[cd]\\1", "(a|b)*c\\1|a"}) {
    Pattern pattern(locale, text);
    pattern.get()->interrupt = [](void*) -> boolean { return 1; };
    lxkRegexpCount(pattern.get(), subject.data(), subject.size(), 1, locale.handle(), locale.glo());
    EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED) << text;
  }
}

}  // namespace
}  // namespace tessel::test
