/*
 * Tests the case conversion of encoded text: what comes out, how much is read, and the status when
 * the room runs out. The parameterised tests use a notation in which `&` is a capital, `@` its
 * small letter, `*` a character without case and `~` the terminator; text() puts it into the set
 * under test. The other tests name their sets, and one compares initial capitals with ICU's over
 * words from real text. Status and counts are read from the locale right after the call they
 * belong to.
 */
#include <unicode/ucasemap.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <set>

#include "support/real_text.h"
#include "text_fixture.h"

namespace tessel::test {
namespace {

TEST_IN_EVERY_KIND(Case);

TEST_P(Case, ConvertsWithAndWithoutTheShortCuts) {
  const std::string source = text("@b& wORLD 1st-&*x");
  const std::pair<ub4, const char*> cases[] = {{LX_CASE_UPPER, "&B& WORLD 1ST-&*X"},
                                               {LX_CASE_LOWER, "@b@ world 1st-@*x"},
                                               {LX_CASE_INITIAL_CAPITALS, "&b@ World 1st-&*X"}};
  for (const auto& [operation, expected] : cases) {
    // LX_CASE_PLAIN must make no difference to the result for these texts.
    for (const ub4 plain : {0U, LX_CASE_PLAIN}) {
      EXPECT_EQ(set.decode(output_of(lxsCnvCase, set, source, operation | plain | kRaw)),
                set.decode(text(expected)));
      // The conversion ends with the terminator, which is part of the result, and the x behind it
      // is left out.
      EXPECT_EQ(hex(output_of(lxsCnvCase, set, text("1~x"), operation | plain | kNulEnded)),
                hex(text("1~")));
    }
  }
  EXPECT_EQ(hex(output_of(lxsCnvCase, set, source, LX_CASE_FOLD | kNulEnded)),
            hex(text("@b@ world 1st-@*x~")));
  EXPECT_EQ(hex(output_of(lxsCnvCase, set, text("Ab"), LX_CASE_BASE_LETTERS | kRaw)),
            hex(text("ab")));
}

TEST_P(Case, StopsBetweenCharactersAtEverySize) {
  const std::string source = text("A&&*B&");
  for (const ub4 operation : {LX_CASE_LOWER, LX_CASE_FOLD}) {
    for (size_t size = 0; size <= source.size(); ++size) {
      SCOPED_TRACE(size);
      const std::string_view kept = fitting("a@@*b@", size);
      EXPECT_EQ(hex(output_of(lxsCnvCase, set, source, operation | kRaw, size)), hex(text(kept)));
      EXPECT_EQ(set.status(), size < source.size() ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
      // One sign of the notation is one character, so this counts characters and not bytes.
      EXPECT_EQ(set.results().lxloccrd, kept.size());
    }
  }
}

TEST_P(Case, CopiesTerminatedStrings) {
  if (set.nul_width() == 2) return;
  const ExactBuffer in(text("a@*&~"));
  ExactBuffer out(in.size());
  EXPECT_EQ(hex(out.text(lxsbcpu(out.data(), in.data(), set.handle(), set.glo()))),
            hex(text("A&*&~")));
  EXPECT_EQ(hex(out.text(lxsbcpl(out.data(), in.data(), set.handle(), set.glo()))),
            hex(text("a@*@~")));
  EXPECT_EQ(bytes_read(set), in.size());
}

TEST(CaseOfTerminatedStrings, TakesNoMoreRoomThanATextLeftInDoubleByteMode) {
  const SetLocale set("IBM930");
  const ExactBuffer in(bytes("81 0E 45 41 00"));
  // 0E switches to double-byte mode and nothing switches back. The buffer has just the 5 bytes of
  // the input, so no closing byte may be added.
  const ExactBuffer out(in.size());
  EXPECT_EQ(hex(out.text(lxsbcpu(out.data(), in.data(), set.handle(), set.glo()))),
            "81 0E 45 41 00");
}

TEST(InitialCapitals, ALetterAfterAMarkIsInTheSameWord) {
  for (const char* name : {"AL32UTF8", "UTF8", "AL16UTF16", "GB18030", "WINDOWS-1258"}) {
    const SetLocale set(name);
    // U+0323 is a mark of its own after the ê, and the t behind it must stay small.
    const std::string source = set.encode("viê\u0323t nam");
    for (const ub4 rules : {0U, ub4{LX_CASE_PLAIN}}) {
      EXPECT_EQ(
          set.decode(output_of(lxsCnvCase, set, source, LX_CASE_INITIAL_CAPITALS | rules | kRaw)),
          "Viê\u0323t Nam")
          << name;
    }
  }
}

std::string title_by_icu(const std::string& word) {
  UErrorCode error = U_ZERO_ERROR;
  std::string title(3 * word.size() + 1, '\0');
  // The options take the string as a single word and put the capital on its first cased letter, so
  // that ʻokina becomes ʻOkina.
  const icu::LocalUCaseMapPointer map(
      ucasemap_open("", U_TITLECASE_WHOLE_STRING | U_TITLECASE_ADJUST_TO_CASED, &error));
  title.resize(ucasemap_utf8ToTitle(map.getAlias(), title.data(), title.size(), word.data(),
                                    word.size(), &error));
  // No tested word is empty, so a failure in ICU shows as a mismatch.
  return U_SUCCESS(error) ? title : "";
}

// The runs of letters and marks.
std::set<std::string> words_of(std::string_view language) {
  std::set<std::string> words;
  for (const std::string& phrase : real_phrases(language)) {
    std::string word;
    for (int32_t at = 0, start = 0; at < std::ssize(phrase); start = at) {
      UChar32 c;
      U8_NEXT(phrase.data(), at, std::ssize(phrase), c);
      if (u_isalpha(c) != 0 || (U_GET_GC_MASK(c) & U_GC_M_MASK) != 0) {
        // U8_NEXT has moved `at` past the code point, so these are its bytes.
        word += phrase.substr(start, at - start);
      } else {
        words.insert(std::exchange(word, ""));
      }
    }
    words.insert(word);
  }
  // Separators in a row put in an empty word.
  words.erase("");
  return words;
}

TEST(InitialCapitals, AreThoseOfUnicodeInEveryLanguage) {
  std::set<std::string> words = {"ʻokina", "ǆungla",   "Ǆungla",           "ǅungla",       "ǲ", "Ǳ",
                                 "ჽ",      "juǀʼhoan", "donau\u00ADdampf", "hənʼqʼəminʼəm"};
  for (const char* language : {"az", "be", "br", "cs", "cy", "de", "el", "fr", "hy", "is", "ka",
                               "kk", "lt", "nl", "pl", "ru", "sr", "to", "uz", "vi", "yo"}) {
    words.merge(words_of(language));
  }
  words.insert("𞤀𞤤𞤦𞤢𞤲𞤭𞥅𞤪𞤫");
  words.erase("և");  // its capital is two letters
  // Neither word is in the list above, so this fails when the real text was not read; the loops
  // alone would still pass.
  ASSERT_TRUE(words.contains("oʻyin") && words.contains("ადამიანი"));
  for (const char* name : {"AL32UTF8", "AL16UTF16", "GB18030"}) {
    const SetLocale set(name);
    for (const std::string& word : words) {
      for (const ub4 rules : {0U, ub4{LX_CASE_PLAIN}}) {
        EXPECT_EQ(set.decode(output_of(lxsCnvCase, set, set.encode(word),
                                       LX_CASE_INITIAL_CAPITALS | rules | kRaw)),
                  title_by_icu(word))
            << name;
      }
    }
  }
}

TEST(CaseUtf8, OnlyTheShortCutNeverGrows) {
  for (const char* name : {"AL32UTF8", "UTF8"}) {
    const SetLocale set(name);
    // The capital of U+0250 is a byte longer, and that of U+0131 a byte shorter.
    const std::string source = set.encode("ɐı𐐨 a long enough run of ASCII text é");
    EXPECT_EQ(set.decode(output_of(lxsCnvCase, set, source, LX_CASE_UPPER | LX_CASE_PLAIN | kRaw)),
              "ɐI𐐀 A LONG ENOUGH RUN OF ASCII TEXT É");
    EXPECT_EQ(
        set.decode(output_of(lxsCnvCaseUTF8, set, set.encode("𐐨𐐀 élan"), LX_CASE_INITIAL_CAPITALS)),
        "𐐀𐐨 Élan");
    EXPECT_EQ(output_of(lxsCnvCase, set, "ɐı", LX_CASE_UPPER | kRaw), "ⱯI");
    // The capital of ɐ takes 3 bytes, and no part of it is written.
    EXPECT_EQ(output_of(lxsCnvCase, set, "ɐ", LX_CASE_UPPER | kRaw, 2), "");
    EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);

    // A character cut off by the end of the input is dropped without a status.
    EXPECT_EQ(output_of(lxsCnvCaseUTF8, set, "a\xC3", LX_CASE_UPPER), "A");
    EXPECT_EQ(set.status(), LX_STATUS_OK);
    EXPECT_EQ(output_of(lxsCnvCaseUTF8, set, "aé", LX_CASE_UPPER, 2), "A");
    EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);
    EXPECT_EQ(output_of(lxsCnvCaseUTF8, set, "a", LX_CASE_BASE_LETTERS), "");
    EXPECT_EQ(set.status(), LX_STATUS_NOT_FOUND);
  }
}

TEST(CaseUtf8, BlocksStopAtWhatHasCaseOrIsDamaged) {
  const SetLocale set("AL32UTF8");
  // Leads of 0 to 19 hyphens move the text a byte at a time, so its characters fall at different
  // places in a block.
  for (std::string lead; lead.size() < 20; lead += '-') {
    EXPECT_EQ(output_of(lxsCnvCase, set, lead + "かなa漢字ｂ漢é漢\xE6xy漢字のz文字列です",
                        LX_CASE_UPPER | kRaw),
              lead + "かなA漢字Ｂ漢É漢\xE6xy漢字のZ文字列です");
    // The lead byte E6 and the xy after it count as one character of three bytes, which is why xy
    // stays small: 9 characters come before it and 9 after it.
    EXPECT_EQ(set.results().lxloccrd, lead.size() + 19);
  }
}

TEST(CaseInPlace, DoesNotWriteOverWhatIsStillToRead) {
  const SetLocale utf8("AL32UTF8");
  // The capitals of the two ı take 2 bytes in place of 4, so writing falls behind reading in the
  // shared buffer.
  std::string text = "ıı then a long enough run of ascii text";
  text.resize(lxsCnvCaseUTF8(text.data(), text.size(), text.data(), text.size(), LX_CASE_UPPER,
                             utf8.handle(), utf8.glo()));
  EXPECT_EQ(text, "II THEN A LONG ENOUGH RUN OF ASCII TEXT");

  // A block that is stored whole, though it ends early, reaches what is still to be read.
  text = "ıı abé then " + std::string(99, 'x');
  text.resize(lxsCnvCaseUTF8(text.data(), text.size(), text.data(), text.size(), LX_CASE_UPPER,
                             utf8.handle(), utf8.glo()));
  EXPECT_EQ(text, "II ABÉ THEN " + std::string(99, 'X'));

  const SetLocale ascii("US7ASCII");
  text = "abcd.";
  // The target begins one byte after the source, so storing each byte as it is read would
  // overwrite b too early.
  lxsCnvSimple(text.data() + 1, text.data(), 4, LX_CASE_UPPER | kRaw, ascii.handle(), ascii.glo());
  EXPECT_EQ(text, "aABCD");
}

// The Kelvin sign takes three or four bytes, and its small letter one.
TEST(CaseInSufficientRoom, WritesNothingBeyondTheResult) {
  for (const char* name : {"AL32UTF8", "GB18030"}) {
    const SetLocale set(name);
    std::string source = "AB";
    for (std::string expected = "ab"; expected.size() < 30; expected += 'k') {
      const std::string text = set.encode(source);
      std::string out(40, '#');
      // The function is given no limit, so the # signs behind the result show how far it wrote. At
      // the end 83 bytes of UTF-8 become 29, in a buffer of 40.
      lxsCnvCase(out.data(), LX_UNBOUNDED, text.data(), text.size(), LX_CASE_LOWER | kRaw,
                 set.handle(), set.glo());
      EXPECT_EQ(out, expected + std::string(out.size() - expected.size(), '#')) << name;
      source += "\u212A";
    }
  }
}

TEST(CaseFolding, ReportsEveryLoss) {
  // ß folds to ss: after the a, one byte of 2 is left, so nothing of it is written and reading
  // stops at 1. In UTF-16 the pair needs 4 bytes where 2 are left.
  const struct {
    const char* set;
    const char* input;
    size_t size;
    const char* output;
    size_t read;
  } cases[] = {{"ISO-8859-1", "Aß", 2, "a", 1},
               {"AL32UTF8", "ß", 1, "", 0},
               {"AL16UTF16", "ß", 2, "", 0},
               {"AL16UTF16", "A𐐀", 4, "a", 2}};
  for (const auto& each : cases) {
    const SetLocale set(each.set);
    EXPECT_EQ(set.decode(output_of(lxsCnvCase, set, set.encode(each.input), LX_CASE_FOLD | kRaw,
                                   each.size)),
              each.output);
    EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL) << each.set;
    EXPECT_EQ(bytes_read(set), each.read) << each.set;
  }
}

TEST(CaseOfSwitchedText, ChangesOnlyWhatIsAscii) {
  const SetLocale set("X-JIS-FULLWIDTH-KANA");
  // Between the escape sequences the bytes 4a0A are two-byte characters and not letters.
  const std::string run = "\x1B$B4a0A\x1B(B";
  const std::string source = "aB" + run + "cD";
  const std::pair<ub4, std::string> cases[] = {{LX_CASE_UPPER, "AB" + run + "CD"},
                                               {LX_CASE_INITIAL_CAPITALS, "Ab" + run + "Cd"},
                                               {LX_CASE_FOLD, "ab" + run + "cd"}};
  for (const auto& [operation, expected] : cases) {
    EXPECT_EQ(output_of(lxsCnvCase, set, source, operation | kRaw), expected);
    // The two letters and the run need 2 + 10 bytes. In 11 the run is not begun.
    EXPECT_EQ(output_of(lxsCnvCase, set, source, operation | kRaw, 11), expected.substr(0, 2));
    EXPECT_EQ(set.status(), LX_STATUS_OUTPUT_TOO_SMALL);
  }
  const ExactBuffer out(source.size() + 1);
  lxsbcpl(out.data(), source.c_str(), set.handle(), set.glo());
  EXPECT_EQ(out.text(source.size()), "ab" + run + "cd");
}

TEST(CaseOfDamagedText, KeepsWhatFollows) {
  const SetLocale utf16("AL16UTF16");
  // Halves of pairs stand around the letter and at the end; the letter alone changes.
  EXPECT_EQ(
      hex(output_of(lxsCnvCase, utf16, bytes("D8 01 00 61 DC 00 D8 01"), LX_CASE_UPPER | kRaw)),
      "D8 01 00 41 DC 00 D8 01");
  const SetLocale utf8("AL32UTF8");
  // E2 announces three bytes, but the terminator behind it must still end the text.
  const ExactBuffer cut("a\xE2\0"s);
  ExactBuffer out(2);
  EXPECT_EQ(out.text(lxsbcpu(out.data(), cut.data(), utf8.handle(), utf8.glo())), "A\0"s);
  EXPECT_EQ(bytes_read(utf8), 1U);
}

TEST(NameKey, IsTheSameInEverySet) {
  for (const char* name : {"US7ASCII", "IBM037", "AL16UTF16"}) {
    const SetLocale set(name);
    const std::string text = set.encode("abc");
    ExactBuffer key(5);
    // The key is big-endian UTF-16 in capitals. Two letters take 4 of the 5 bytes, and the third
    // does not fit.
    const size_t length = lxsNormStr(key.data(), 5, text.data(), text.size(), LX_CASE_UPPER,
                                     set.charset(), set.glo());
    EXPECT_EQ(hex(key.text(length)), "00 41 00 42") << name;
  }
}

}  // namespace
}  // namespace tessel::test
