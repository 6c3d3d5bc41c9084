// What must hold in every kind of set: one meaning of a range, and one of equal characters.
#include <gtest/gtest.h>
#include <tesselcore/collation_names.h>

#include <algorithm>
#include <cstring>
#include <tuple>
#include <vector>

#include "locale/format/charset.h"
#include "support/exact_buffer.h"
#include "support/patterns.h"
#include "support/sort_versions.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

// A character, and its code in a set without shift bytes and with the high byte first.
struct Coded {
  std::string utf8;
  std::string code;
};

// Those of a mixed alphabet that the set has, shorter codes first.
std::vector<Coded> alphabet_in_binary_order(const SetLocale& locale, std::string_view set) {
  std::vector<Coded> alphabet;
  for (const char* utf8 : {"1", "A", "j", "z", "~", "§", "à", "ÿ", "ω", "я", "ｱ", "ﾝ", "あ", "亜",
                           "漢", "熙", "丂", "𠄌"}) {
    std::string code = locale.encode(utf8);
    // In these two sets a character beyond the first plane is stored as a pair of surrogates,
    // which counts as two characters and can't be the end of a range.
    const bool is_two_characters = set == "UTF8" || set == "UTFE" ? code.size() > 4 : false;
    // A character that the set lacks does not come back unchanged from encoding and decoding.
    if (locale.decode(code) != utf8 || is_two_characters) continue;
    // The code is taken without the shift bytes around it, as they say nothing about the order.
    if (locale.shift_sensitive() && code.size() > 1) code = code.substr(1, 2);
    // With the low byte first, comparing bytes would not give the order of the codes, so the other
    // byte order stands in.
    if (set == "AL16UTF16LE") code = SetLocale("AL16UTF16").encode(utf8);
    alphabet.push_back({utf8, code});
  }
  std::ranges::sort(alphabet, {}, [&](const Coded& each) {
    // In sets with a one-byte zero shorter codes come first. UTF-16 goes by the units alone, so a
    // character whose surrogates start with D840 sorts before the halfwidth ones at FF71 and
    // above.
    return std::pair(locale.nul_width() == 1 ? each.code.size() : 0, each.code);
  });
  return alphabet;
}

// Asks in each of the ways that have a test of their own: a search, a run, and a short value.
void expect_member(const Locale& locale, const std::string& list, const std::string& character,
                   bool is_member) {
  const ExactBuffer value(locale.encode(character));
  // The list alone can match anywhere, while the anchored one has to take the value as a run from
  // start to end.
  for (const std::string& text : {list, "^" + list + "+$"}) {
    Pattern pattern(locale, text);
    // A failed ASSERT leaves just this helper, and the caller goes on with the next character.
    ASSERT_EQ(pattern.code(), 0) << text;
    EXPECT_EQ(pattern.find(character) != "none", is_member) << text << " on " << character;
    EXPECT_EQ(
        lxkRegexpLike(pattern.get(), value.data(), value.size(), locale.handle(), locale.glo()),
        is_member)
        << text << " on " << character;
  }
}

bool is_like(const Locale& locale, const std::string& text, const char* letters,
             const std::string& subject, lxcollid id) {
  Pattern pattern(locale, text, letters);
  EXPECT_EQ(pattern.code(), 0) << text;
  const ExactBuffer value(locale.encode(subject));
  // The id counts for the search alone. Compiling above used the collation of the handle.
  return lxkRegexpLike2(pattern.get(), value.data(), value.size(), locale.handle(), id,
                        locale.glo());
}

TEST(Laws, ARangeHoldsTheCharactersBetweenItsEnds) {
  for (const SetKind& set : kSetKinds) {
    SCOPED_TRACE(set.name);
    const SetLocale locale(set.name);
    const std::vector<Coded> alphabet = alphabet_in_binary_order(locale, set.name);
    for (size_t low = 0; low < alphabet.size(); ++low) {
      // Starting at the lower end keeps the ends in order, as a reversed range would not compile.
      // It includes ranges of a single character.
      for (size_t high = low; high < alphabet.size(); ++high) {
        const std::string range = alphabet[low].utf8 + "-" + alphabet[high].utf8 + "]";
        for (size_t at = 0; at < alphabet.size(); ++at) {
          // Both ends belong to the range, and the negated list must give the opposite for each
          // character.
          const bool is_between = low <= at && at <= high;
          expect_member(locale, "[" + range, alphabet[at].utf8, is_between);
          expect_member(locale, "[^" + range, alphabet[at].utf8, !is_between);
        }
      }
    }
  }
}

TEST(Laws, IgnoringCaseOrAccentsAddsNothingToARangeOfCharactersThatHaveNeither) {
  for (const SetKind& set : kSetKinds) {
    SCOPED_TRACE(set.name);
    SetLocale locale(set.name);
    std::vector<Coded> alphabet = alphabet_in_binary_order(locale, set.name);
    // The letters with case or accents go, because folding would rightly add their relatives to a
    // range. Digits, signs, kana and ideographs stay.
    std::erase_if(alphabet, [](const Coded& each) {
      return std::string_view("Ajzàÿωя").find(each.utf8) != std::string_view::npos;
    });
    for (const char* sort : {"BINARY_CI", "BINARY_AI"}) {
      const lxcollid id = lxGetCollationID(sort, std::strlen(sort), locale.glo());
      // Compiling checks the ends under the handle's own strength.
      locale.handle()->options &= ~LX_COLL_STRENGTH_MASK;
      // The strength is taken from the id, so compiling and searching agree on it.
      locale.handle()->options |= id & LX_COLL_STRENGTH_MASK;
      for (size_t low = 0; low < alphabet.size(); ++low) {
        for (size_t high = low; high < alphabet.size(); ++high) {
          const std::string list = "[" + alphabet[low].utf8 + "-" + alphabet[high].utf8 + "]";
          for (size_t at = 0; at < alphabet.size(); ++at) {
            EXPECT_EQ(is_like(locale, list, "", alphabet[at].utf8, id), low <= at && at <= high)
                << list << " on " << alphabet[at].utf8 << " under " << sort;
          }
        }
      }
    }
  }
}

TEST(Laws, WithoutAccentsARangeGoesByAllTheBaseLetters) {
  for (const char* set : {"ISO-8859-1", "AL32UTF8", "UTFE", "AL16UTF16LE"}) {
    const SetLocale locale(set);
    const lxcollid id = lxGetCollationID("BINARY_AI", 9, locale.glo());
    // The ends lose their accents as well: "[à-ÿ]" works as "[a-y]" and so holds "j". The sharp s
    // falls between "s" and "t", which is why "[s-t]" has it and "[r-s]" does not. The
    // multiplication sign is no letter and has no base letter to go by.
    for (const auto& [list, subject, is_member] :
         {std::tuple("[a-z]", "É", true), std::tuple("[à-ÿ]", "j", true),
          std::tuple("[a-z]", "×", false), std::tuple("[s-t]", "ß", true),
          std::tuple("[r-s]", "ß", false)}) {
      EXPECT_EQ(is_like(locale, list, "", subject, id), is_member) << list << " in " << set;
    }
  }
}

TEST(Laws, ACollationMatchesAlikeByIdAndAsTheHandles) {
  for (const char* set : {"AL32UTF8", "EUC-JP", "SHIFT-JIS", "GB18030"}) {
    for (const char* sort : {"UCA1400_ROOT", "UCA1400_ROOT_CI", "UCA1400_ROOT_VB_CI"}) {
      SCOPED_TRACE(std::string(sort) + " in " + set);
      const SetLocale binary(set);
      SetLocale sorted(set);
      sorted.set(LX_ITEM_SORT, sort);
      // The id is looked up under the name with its versions, while the handle above was given the
      // short name.
      const std::string name = with_built_versions(sort);
      const lxcollid id = lxGetCollationID(name.data(), name.size(), binary.glo());
      for (const char* letters : {"", "c", "i"}) {
        // An ideograph must not match just because the punctuation of the subject weighs nothing.
        EXPECT_FALSE(is_like(binary, "字", letters, "a, b", id));
        for (const char* subject : {"a-b", "a b", "A-B"}) {
          // The two ways are compared with each other, so the test does not say which of the
          // subjects match under which sort.
          EXPECT_EQ(is_like(binary, "a-b", letters, subject, id),
                    is_like(sorted, "a-b", letters, subject, LX_COLL_USING_NLS_SORT))
              << subject << " with " << letters;
        }
      }
    }
  }
}

// A shift-sensitive set folds nothing, so it is not among these. Where punctuation is blanked, it
// weighs as little as a part of a character would.
TEST(Laws, TheSameCharactersMatchAlikeInEverySet) {
  const std::string subjects[] = {"a, b", "字、Я-я", "ａb A.", "漢字 ω。"};
  for (const char* sort : {"BINARY_CI", "BINARY_AI", "MULTILINGUAL_CI", "MULTILINGUAL_AI",
                           "UCA1400_ROOT_CI", "UCA1400_ROOT_AI", "UCA1400_ROOT_VB_CI"}) {
    // UTF-8 serves as the measure. The results come back as text in one encoding, so they can be
    // compared across sets.
    SetLocale reference("AL32UTF8");
    reference.set(LX_ITEM_SORT, sort);
    for (const char* set : {"EUC-JP", "SHIFT-JIS", "GB18030", "UTF8", "UTFE", "AL16UTF16"}) {
      SetLocale locale(set);
      locale.set(LX_ITEM_SORT, sort);
      for (const char* text :
           {"字", "[字]", "[^字]+", "я.я", "、", ", ", "ａ", "a", "Ω。", "[[=a=]]"}) {
        for (const std::string& subject : subjects) {
          EXPECT_EQ(Pattern(locale, text).find(subject), Pattern(reference, text).find(subject))
              << text << " in " << set << " under " << sort;
        }
      }
      // Comparing alone would also pass if both sides were wrong in the same way, so this result
      // is stated outright.
      EXPECT_EQ(Pattern(locale, "字").find("a, b"), "none");
    }
  }
}

TEST(Laws, ALineStartsAfterALineFeedWhereverTheSearchDoes) {
  for (const char* set :
       {"ISO-8859-1", "SHIFT-JIS", "AL32UTF8", "AL16UTF16", "AL16UTF16LE", "IBM037"}) {
    SCOPED_TRACE(set);
    const SetLocale locale(set);
    Pattern comment(locale, "^#.*\n", "m");
    // Each match ends with a line feed, so the next search starts right at a line start and has to
    // notice that. In the last line "#" is not at the start, so that line stays.
    EXPECT_EQ(comment.replace("#1\n#2\n#3\nx#\n", ""), "x#\n");
    // Position 4 is the "#" of the second line, with a line feed before it. In the next case
    // position 2 is in the middle of a line, and nothing is replaced.
    EXPECT_EQ(comment.replace("#1\n#2\n", "-", 4), "#1\n-");
    EXPECT_EQ(comment.replace("##\n", "-", 2), "##\n");
    // The three matches take a line each, the middle one empty. No fourth match follows the final
    // line feed.
    EXPECT_EQ(Pattern(locale, "^.*\n?", "m").replace("a\n\nb\n", "-"), "---");

    LargeObject object(locale.encode("#1\n#2\n#3\n"), locale.nul_width(), 2);
    // Counting from a position in an object needs characters of one width.
    if (!(locale.handle()->flags & LX_HANDLE_FIXED_WIDTH)) continue;
    EXPECT_EQ(lxkRegexpCountLob(comment.get(), &object.lob, 4, locale.handle(), locale.glo()), 2);
  }
  // A shift byte stands between the line feed and the next line.
  const Locale shifting(".IBM930");
  // The dot does not match a line feed here, so the first line stays and the second is replaced.
  EXPECT_EQ(Pattern(shifting, "^漢.", "m").replace("漢\n漢a", "-"), "漢\n-");
  EXPECT_EQ(Pattern(shifting, "^漢\n", "m").replace("漢\n漢\n漢", "-"), "--漢");
}

TEST(Laws, NoMatchDividesWhatEscapeSequencesSwitch) {
  const Locale source(".AL32UTF8");
  const std::string text = "a文字B山";
  for (const char* set : {"X-JIS-FULLWIDTH-KANA", "X-JIS-HALFWIDTH-KANA", "HZ-GB-2312",
                          "ISO-2022-KR", "ISO-2022-CN", "ISO-2022-JP"}) {
    SCOPED_TRACE(set);
    const SetLocale locale(set);
    // Every sign is also a byte of some sequence or double-byte character.
    for (char sign = '!'; sign < '~'; ++sign) {
      // In a list a sign stands for itself, but a caret at its start would negate it and is
      // escaped instead.
      const std::string pattern = sign == '^' ? "\\^" : std::string("[") + sign + "]";
      // Only "a" and "B" are characters of the text. A match of any other sign would have hit a
      // byte inside a sequence or a double-byte character.
      const std::string expected = sign == 'a' ? "+文字B山" : sign == 'B' ? "a文字+山" : text;
      EXPECT_EQ(Pattern(locale, pattern).replace(text, "+"), expected) << pattern;
    }
    // The group moves to the front, so the result needs its switching sequences in other places
    // than the subject had them.
    EXPECT_EQ(Pattern(locale, "(a)(.+)B").replace(text, "\\2\\1-"), "文字a-山");
    EXPECT_EQ(Pattern(locale, "[^B]+").replace(text, "-"), "-B-");
    EXPECT_EQ(Pattern(locale, "(B{1})\\1").replace("a文字BB山", "-"), "a文字-山");

    // The quantifier takes but the last byte of the sequence that ends the character.
    Pattern converted(source, "山?", "", 0, locale.charset()->lxdcsid);
    // Removing the character must also leave the text before and after it readable, with "B" back
    // in the single-byte state.
    const std::string subject = locale.encode("a山B");
    ub1 out[100];
    ub1* start = out;
    const size_t length =
        lxkRegexpReplace(converted.get(), &start, sizeof out, subject.data(), subject.size(), "", 0,
                         1, 0, nullptr, nullptr, locale.handle(), locale.glo());
    EXPECT_EQ(locale.decode({reinterpret_cast<char*>(out), length}), "aB");
  }
}

TEST(Laws, ConvertingAPatternMakesNoOperators) {
  const Locale source(".AL32UTF8");
  for (const char* set : {"US7ASCII", "ISO-8859-1", "IBM037", "IBM930"}) {
    const SetLocale target(set);
    const auto matches = [&](const std::string& text, const std::string& subject) {
      Pattern pattern(source, text, "", 0, target.charset()->lxdcsid);
      const std::string bytes = target.encode(subject);
      // A pattern that does not compile gives false as well. The expectation of a match below is
      // what shows that these patterns do compile.
      return pattern.code() == 0 && lxkRegexpLike(pattern.get(), bytes.data(), bytes.size(),
                                                  target.handle(), target.glo());
    };
    for (const std::string lacking : {"한", "𠄌", "＊", "（", "．"}) {
      SCOPED_TRACE(lacking + " in " + set);
      // If the missing character turned into "?" or "*", the pattern would find "a" in this
      // subject. As a dot it would find "aa".
      EXPECT_FALSE(matches("a" + lacking, "zzz aa"));
      // The count must apply to the one converted character, and the brackets must still pair up.
      // The subject goes through the same conversion, so it holds the same substitute.
      EXPECT_TRUE(matches("^(a" + lacking + "{2}|b)$", "a" + lacking + lacking));
    }
  }
}

}  // namespace
}  // namespace tessel::test
