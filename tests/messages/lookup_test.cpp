/*
 * Compiles message files and looks messages up through a handle, by bytes in the first fixture and
 * by UTF-16 units in the second. The tests compile in one character set and often read in another,
 * so they cover the conversion, the cut to the size of the output, and the terminator together.
 * Where a German and an English file are both compiled, a number not found in the German one is
 * looked for in the other, and the status tells which of them answered.
 */
#include <tesselcore/text_string.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "catalogue.h"
#include "support/text_sets.h"
#include "support/texts.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

class LookupTest : public testing::Test {
 protected:
  // All of an output of `size` bytes, without the bytes at its end that were not written.
  static std::string written(Messages& messages, ub4 number, size_t size) {
    const ExactBuffer out(size);
    EXPECT_EQ(lmsagbf(&messages.handle, number, out.chars(), size), out.chars());
    const std::string bytes = out.text();
    // If nothing was written the search gives npos, and npos + 1 is 0, so the result is an empty
    // string.
    return bytes.substr(0, bytes.find_last_not_of(char(ExactBuffer::kUnwritten)) + 1);
  }

  const Locale english;
  const Locale german{"GERMAN_GERMANY.AL32UTF8"};
  MessageFolder folder;
};

TEST_F(LookupTest, TheFallbackFileHasItsOwnFormatSetAndClasses) {
  const Locale latin("AMERICAN_AMERICA.ISO-8859-1");
  // Number 70000 makes this file wide, while the German one stays narrow, and the two also differ
  // in character set. A lookup that falls back must use the format and the set of the file it then
  // reads.
  folder.compile("1,0,\"one\"\n2,8,\"caf\xE9\"\n/c english\n4,0,\"four\"\n70000,0,\"far\"\n",
                 latin);
  folder.compile("1,0,\"eins\"\n/c a\n3,0,\"größer\"\n/c b\n", german);
  for (const bool cached : {false, true}) {
    Messages messages(folder, german);
    if (cached) messages.cache_everything();
    EXPECT_EQ(messages.find(2),
              (FoundMessage{"café", LMS_STATUS_FOUND_IN_FALLBACK, 8, "english "}));
    EXPECT_EQ(messages.find(3), (FoundMessage{"größer", LMS_STATUS_FOUND, 0, "b "}));
    EXPECT_EQ(messages.find(70000), (FoundMessage{"far", LMS_STATUS_FOUND_IN_FALLBACK}));
    EXPECT_EQ(messages.find(5), missing(5));
    EXPECT_EQ(messages.find(131071), missing(131071));
  }
  Messages messages(folder, german);
  // Leaves only the header of the German file, which is already open, so reading its blocks fails.
  // Message 1 then comes from the fallback, and 3, which only the German file had, is missing.
  std::filesystem::resize_file(folder.file("d"), 512);
  EXPECT_EQ(messages.find(1), (FoundMessage{"one", LMS_STATUS_FOUND_IN_FALLBACK}));
  EXPECT_EQ(messages.find(3), missing(3));
}

TEST_F(LookupTest, TextsAreCutToTheirOutputAndTerminated) {
  const std::string long_text(300, 'x');
  folder.compile(message_line(1, "short") + message_line(2, long_text) + message_line(3, ""),
                 english);
  const Locale units(".AL16UTF16");
  // Sizes are in bytes and include the terminator, which takes 2 bytes in UTF-16. Of 7 bytes, "sh"
  // and its zero unit use 6 and the last stays untouched; a single byte has no room for the
  // terminator, so nothing is written.
  const struct {
    const Locale& locale;
    ub4 number;
    size_t size;
    std::string text;
  } cases[] = {{english, 1, 6, "short\0"s},
               {english, 1, 5, "shor\0"s},
               {english, 1, 0, ""},
               {english, 2, 100, long_text.substr(201) + '\0'},
               {english, 3, 9, "\0"s},
               {german, 2, 1, "\0"s},
               {german, 2, 400, long_text + '\0'},
               {units, 1, 40, units.encode("short") + "\0\0"s},
               {units, 1, 7, units.encode("sh") + "\0\0"s},
               {units, 1, 1, ""},
               {units, 2, 101, units.encode(long_text.substr(251)) + "\0\0"s},
               {units, 2, 1, ""}};
  for (const auto& row : cases) {
    Messages messages(folder, row.locale);
    EXPECT_EQ(written(messages, row.number, row.size), row.text) << row.number << " " << row.size;
  }
  Messages messages(folder, english);
  // Without an output the call returns a text of its own, here cut to 300 - 45 = 255 characters.
  EXPECT_EQ(lmsagbf(&messages.handle, 2, nullptr, 0), long_text.substr(45));
}

// In every size of output: the longest run of whole characters that fits with its terminator.
TEST_F(LookupTest, TextsAreCutBetweenCharactersInEverySet) {
  for (const SetKind& set : kSetKinds) {
    SCOPED_TRACE(set.name);
    const SetLocale locale(set.name, "GERMAN");
    const std::string pair = "𠄌";
    // The character outside the basic plane is used only if the set can carry it there and back;
    // otherwise the set's own longest character takes its place.
    const std::string longest = locale.decode(locale.encode(pair)) == pair ? pair : set.longest;
    for (const size_t count : {4, 100}) {
      // Each text is the one before it plus one character, in turn the longest and an a, so the
      // encoded sizes rise and the texts can be searched in order.
      std::vector<std::string> texts = {""};
      while (texts.size() <= count) {
        texts.push_back(texts.back() + (texts.size() % 2 != 0 ? longest : "a"));
      }
      folder.compile(message_line(1, texts.back()), german);
      Messages messages(folder, locale);
      for (size_t size = locale.nul_width(); size < 24; ++size) {
        const auto fits = [&](const std::string& text) {
          return locale.encode(text).size() + locale.nul_width() <= size;
        };
        const ExactBuffer out(size);
        lmsagbf(&messages.handle, 1, out.chars(), size);
        const size_t length =
            locale.nul_width() == 1 ? std::strlen(out.chars()) : lxsulen(out.data());
        // The first text that does not fit comes just after the expected one. Sizes start at the
        // width of the terminator, so the empty text fits and there is an element to step back to.
        EXPECT_EQ(locale.decode(out.text(length)),
                  *(std::ranges::partition_point(texts, fits) - 1));
      }
    }
  }
}

TEST_F(LookupTest, ALongTextIsWholeHoweverMuchItsSetAddsToIt) {
  // Each change between a and я can cost an escape sequence. In ISO-2022-JP a pair grows from 3
  // bytes to 1 + 3 + 2 + 3 = 9, so 160 pairs need about 1440 of the 2000 bytes.
  std::string text;
  while (text.size() < 480) text += "aя";
  folder.compile(message_line(1, text), german);
  for (const char* set : {"X-JIS-FULLWIDTH-KANA", "HZ-GB-2312", "ISO-2022-KR", "ISO-2022-JP"}) {
    const Locale locale(std::string("GERMAN_GERMANY.") + set);
    Messages messages(folder, locale);
    EXPECT_EQ(locale.decode(written(messages, 1, 2000).c_str()), text) << set;
  }
}

TEST_F(LookupTest, TheTextForAMissIsConvertedAndBounded) {
  const Locale ebcdic(".IBM037");
  const std::string product(300, 'p');
  lmshnd handle;
  lmsaicmt(&handle, nullptr, product.c_str(), "abc", nullptr, ebcdic.handle(), ebcdic.glo(),
           nullptr, nullptr, nullptr, 0, nullptr);
  // Larger than the 255 bytes expected, so the cut comes from the limit on the text for a miss and
  // not from this output.
  char out[400];
  EXPECT_EQ(ebcdic.decode(lmsagbf(&handle, 1, out, sizeof out)),
            ("Message 1 not found; No message file for product=" + product).substr(0, 255));
  lmsatrm(&handle);
}

class Utf16LookupTest : public LookupTest {
 protected:
  ~Utf16LookupTest() override { lmsatrm(&handle); }

  void open() {
    const std::u16string directory(folder.path().begin(), folder.path().end());
    lxumsicmt(&handle, units_of(directory.c_str()), units_of(u"shop"), units_of(u"abc"),
              german.handle(), nullptr, nullptr, nullptr, 0, nullptr);
  }
  std::u16string text(ub4 number, size_t size = 1000) {
    const ExactBuffer out(size);
    lxumsgbcmt(&handle, number, out.as<lxuchar>(), size, nullptr, nullptr, 0, nullptr, &status);
    return out.as<char16_t>();
  }

  // Starts as zeros because one test ends the handle before it has opened it for the first time.
  lmshnd handle = {};
  ub4 status = 0;
};

TEST_F(Utf16LookupTest, ConvertsFromTheSetOfEachFile) {
  const Locale big_endian(".AL16UTF16");
  folder.compile("5,0,\"" + big_endian.encode("fünf\"\n") + "6,0,\"" +
                     big_endian.encode(repeated("ж", 200) + "\"\n"),
                 big_endian);
  folder.compile(message_line(1, "größer 𠄌") + message_line(2, std::string(200, 'x')), german);
  open();
  EXPECT_EQ(text(1), u"größer 𠄌");
  // The size is in bytes: three units and the zero take 8 of the 9. With 18 bytes the space still
  // fits, but the pair after it would need 20.
  EXPECT_EQ(text(1, 9), u"grö");
  EXPECT_EQ(text(1, 18), u"größer ");
  EXPECT_EQ(text(1, 3), u"");
  EXPECT_EQ(text(2), std::u16string(200, u'x'));
  EXPECT_EQ(text(2, 101), std::u16string(49, u'x'));
  EXPECT_EQ(text(2, 2), u"");
  EXPECT_EQ(text(5), u"fünf");
  EXPECT_EQ(status, LMS_STATUS_FOUND_IN_FALLBACK);
  EXPECT_EQ(text(6), std::u16string(200, u'ж'));
}

TEST_F(Utf16LookupTest, CutsNoSurrogatePairInTwo) {
  for (const char* set : {"AL16UTF16", "UTF8", "UTFE", "AL32UTF8"}) {
    SCOPED_TRACE(set);
    const SetLocale source(set, "GERMAN");
    // In a set of two-byte units the closing quote and the newline must be units too; the other
    // sets take them as ASCII bytes.
    const std::string quote = source.nul_width() == 2 ? source.encode("\"\n") : "\"\n";
    for (const size_t pairs : {2, 80}) {
      folder.compile("1,0,\"" + source.encode("a" + repeated("𠄌", pairs)) + quote, source);
      lmsatrm(&handle);
      open();
      EXPECT_EQ(text(1, 8), u"a𠄌");
      // The two bytes more than above would hold half a pair, so they go unused; a second pair
      // needs 12.
      EXPECT_EQ(text(1, 10), u"a𠄌");
    }
  }
}

TEST_F(Utf16LookupTest, AClassGetsAZeroUnitWhereThereIsRoom) {
  folder.compile(message_line(1, "x") + "/c ä, b\n", german);
  open();
  for (const auto& [size, expected] :
       {std::pair{0, u""s}, {8, u"ä\0b\0"s}, {10, u"ä\0b\0\0"s}, {2, u"ä"s}}) {
    const ExactBuffer names(size);
    ub2 count = 0;
    lxumsgbcmt(&handle, 1, nullptr, 0, &count, names.as<lxuchar>(), size, nullptr, nullptr);
    // Compares the whole output by its size, since with 2 bytes there is no zero after the name.
    // The count stays 2 however little fits.
    EXPECT_EQ(std::u16string(names.as<char16_t>(), size / 2), expected);
    EXPECT_EQ(count, 2);
  }
}

TEST_F(Utf16LookupTest, AReadErrorIsAPlainMiss) {
  folder.compile(message_line(1, "x"), german);
  open();
  std::filesystem::resize_file(folder.file("d"), 512);
  EXPECT_EQ(text(1), u"Message 1 not found;  product=shop; facility=abc\n");
  EXPECT_EQ(status, LMS_STATUS_NOT_FOUND);
}

}  // namespace
}  // namespace tessel::test
