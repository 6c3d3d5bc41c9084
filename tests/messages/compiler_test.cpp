/*
 * Compiles small message sources and compares the diagnostics, the result and the bytes of the
 * file with exact expectations. The fixture's compile() returns the captured standard error with 1
 * or 0 at its end, and fields() then reads numbers out of the 512-byte blocks of the file. Further
 * down, tests call the line parsers, the counting passes and the block-building steps directly.
 * Those that read through MemorySource call MemorySource::use() first to set the source that its
 * callbacks deliver.
 */
#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>

#include "catalogue.h"
#include "support/install_root.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::internal::CaptureStderr;
using testing::internal::GetCapturedStderr;

class CompilerTest : public testing::Test {
 protected:
  // The diagnostics, and last the result.
  std::string compile(const std::string& source, bool wide_numbers = true, bool strict = false) {
    CaptureStderr();
    const bool compiled = folder.compile(source, english, wide_numbers, strict);
    return GetCapturedStderr() + (compiled ? "1" : "0");
  }

  // Blocks count from 1 and the offset is in bytes, so block 2 at offset 0 starts at byte 512 of
  // the file. The values asked for must lie before its end.
  template <typename T>
  std::vector<T> fields(size_t block, size_t offset, size_t count) const {
    std::vector<T> values(count);
    const std::string bytes = read_file(folder.file()).substr((block - 1) * 512 + offset);
    std::memcpy(values.data(), bytes.data(), count * sizeof(T));
    return values;
  }

  const Locale english;
  MessageFolder folder;
};

TEST_F(CompilerTest, WritesTheNarrowFormat) {
  const std::string text(200, 't');
  ASSERT_EQ(compile("# note\n\n \t\n" + message_line(1, text, 7) + message_line(2, text) +
                    "/c ab\n/ note\n/c cd\n" + message_line(3, text)),
            "1");
  EXPECT_EQ(read_file(folder.file()).size(), 8 * 512);
  EXPECT_THAT(fields<ub1>(1, 0, 9), ElementsAre(21, 19, 34, 1, 19, 3, 9, 9, 0));  // us7ascii
  EXPECT_THAT(fields<ub4>(1, 52, 9), ElementsAre(2, 1, 1, 1, 2, 1, 3, 3, 600));
  EXPECT_THAT(fields<ub1>(1, 138, 4), ElementsAre(1, 2, 3, 0));
  EXPECT_THAT(fields<ub4>(1, 240, 8), ElementsAre(3, 1, 1, 1, 0, 0, 0, 0));
  EXPECT_THAT(fields<ub2>(2, 0, 2), ElementsAre(3, 0));
  // The index holds the highest number of each data block. Message 3 starts a second one, since
  // three texts with their entries would need 2 + 4 * 6 + 600 = 626 bytes.
  EXPECT_THAT(fields<ub2>(3, 0, 3), ElementsAre(2, 3, 0));
  // A data block has a count, 6 bytes for each message (number, auxiliary number, offset of the
  // text) and a closing entry with the offset of the end. Two messages put the first text at 2 + 3
  // * 6 = 20, the second at 220 and the end at 420.
  EXPECT_THAT(fields<ub2>(4, 0, 10), ElementsAre(2, 1, 7, 20, 2, 0, 220, 0, 0, 420));
  EXPECT_THAT(fields<ub2>(6, 0, 2), ElementsAre(2, 0));
  // Classes use the same layout, with the count of names in place of the auxiliary number. Both
  // class lines belong to message 2, the last one before them.
  EXPECT_THAT(fields<ub2>(8, 0, 7), ElementsAre(1, 2, 2, 14, 0, 0, 20));
  EXPECT_THAT(fields<char>(8, 14, 7), ElementsAre('a', 'b', 0, 'c', 'd', 0, 0));
}

TEST_F(CompilerTest, PassesAByteOrderMark) {
  EXPECT_EQ(compile("\xEF\xBB\xBF" + message_line(1, "x")), "1");
  EXPECT_EQ(compile("\xEF\xBB\xBF# note\n" + message_line(1, "x")), "1");
}

TEST_F(CompilerTest, WritesTheWideFormatOnlyForNumbersThatNeedIt) {
  ASSERT_EQ(compile(message_line(65535, "x")), "1");
  EXPECT_THAT(fields<ub4>(1, 52, 1), ElementsAre(2));

  // A number above 65535 makes the whole file wide: a header and four groups of two index blocks
  // and a data block, 1 + 4 * 3 = 13. Messages and classes of the lower half come first, here
  // empty, then those of the upper half.
  ASSERT_EQ(compile(message_line(65536, "x", 9) + "/c k\n"), "1");
  EXPECT_EQ(read_file(folder.file()).size(), 13 * 512);
  EXPECT_THAT(fields<ub4>(1, 240, 10), ElementsAre(4, 1, 1, 1, 1, 1, 1, 1, 1, 1));
  for (const size_t empty_index : {2, 3, 5, 6}) {
    EXPECT_THAT(fields<ub2>(empty_index, 0, 2), ElementsAre(65535, 0));
  }
  // Wide entries take 8 bytes, so an empty block, which still has its closing entry, ends at 2 + 8
  // = 10.
  EXPECT_THAT(fields<ub2>(4, 0, 5), ElementsAre(0, 0, 0, 0, 10));
  EXPECT_THAT(fields<ub2>(10, 0, 9), ElementsAre(1, 0, 0, 9, 18, 0, 0, 0, 19));
  EXPECT_THAT(fields<ub2>(13, 0, 9), ElementsAre(1, 0, 0, 1, 18, 0, 0, 0, 20));
}

TEST_F(CompilerTest, StartsASecondIndexBlockAfter256DataBlocks) {
  std::string source;
  for (ub4 number = 1; number <= 256; ++number) {
    source += message_line(number, std::string(493, 'x'));
  }
  ASSERT_EQ(compile(source), "1");
  // Each text of 493 bytes needs a data block of its own, and 256 numbers of 2 bytes fill an index
  // block exactly. Message 300 therefore opens a second index block.
  EXPECT_THAT(fields<ub2>(2, 0, 2), ElementsAre(256, 0));
  ASSERT_EQ(compile(source + message_line(300, "x")), "1");
  EXPECT_THAT(fields<ub4>(1, 64, 2), ElementsAre(2, 257));
  EXPECT_THAT(fields<ub2>(2, 0, 3), ElementsAre(256, 300, 0));
  EXPECT_THAT(fields<ub2>(4, 0, 2), ElementsAre(300, 0));
}

TEST_F(CompilerTest, AFaultySourceLeavesAnExistingFileAlone) {
  std::string too_many;
  for (ub4 number = 0; number < 65300; ++number) {
    // Two such texts would need 2 + 3 * 6 + 520 = 540 bytes, so each message takes up a whole
    // block.
    too_many += message_line(number, std::string(260, 'x'));
  }
  const std::pair<std::string, const char*> cases[] = {
      {"/ note\n/c name\n", "No messages defined in abc.msg\n0"},
      {"\n1, 0, \"a\"\n1, 0, \"b\"\n", "Messages NOT sorted!; see line 3\n0"},
      {"1, 0, \"a\"\n # indented\n", "Error occurred on line 2\n0"},
      {"65536, 0, \"a\"\n", "Maximum message number exceeded\nError occurred on line 1\n0"},
      {too_many, "Message file contains to many messages\n0"}};
  folder.write("abcus.msb", "old");
  for (const auto& [source, outcome] : cases) {
    EXPECT_EQ(compile(source, /*wide_numbers=*/false), outcome);
    EXPECT_EQ(read_file(folder.file()), "old");
  }
}

TEST_F(CompilerTest, StrictModeRefusesCutTextsAndNotesLongOnes) {
  const std::string source = message_line(4, std::string(600, 'x'));
  const std::string cut =
      "WARNING: Message 4 has been truncated to the maximum length of 493 bytes\n";
  const std::string note =
      "INFO: Message 4 exceeds the recommended English message length of 390 bytes\n";
  EXPECT_EQ(compile(source), cut + cut + cut + cut + "1");
  EXPECT_EQ(compile(source, false, true), cut + cut + cut + note + cut + "0");
  EXPECT_EQ(Messages(folder, english).text(4), std::string(493, 'x'));
  // One byte over the recommended 390 but below the limit of 493, so nothing is cut and even a
  // strict compile succeeds.
  EXPECT_EQ(compile(message_line(4, std::string(391, 'x')), false, true), note + "1");
}

TEST_F(CompilerTest, ReportsFailingSourcesAndFiles) {
  MemorySource::use("1, 0, \"a\"\n");
  const auto run = [&](lmsgopenf open, lmsgclosef close, const std::string& directory) {
    CaptureStderr();
    EXPECT_FALSE(lmsggfx("abc.msg", open, MemorySource::read, close, directory.c_str(), "shop",
                         "abc", english.handle(), english.glo()));
    return GetCapturedStderr();
  };
  const lmsgopenf no_source = [](const char*, const char*, int) -> void* { return nullptr; };
  // Really closes the source, then returns a result one higher, so that the compiler sees a close
  // that failed.
  const lmsgclosef bad_close = [](void* source) { return MemorySource::close(source) + 1; };
  EXPECT_EQ(run(no_source, MemorySource::close, folder.path()), "Couldn't open abc.msg\n");
  EXPECT_EQ(run(MemorySource::open, bad_close, folder.path()), "Message text file not closed!\n");
  EXPECT_THAT(run(MemorySource::open, MemorySource::close, std::string(250, 'd')),
              HasSubstr("7242"));
  EXPECT_THAT(run(MemorySource::open, MemorySource::close, "/no/such"),
              HasSubstr("Unable to create binary file /no/such/abcus.msb\n"));
  // On Linux /dev/full can be opened but refuses each write for lack of space, which gets past the
  // creation of the file to the write error. No earlier run may have left a file here, or the link
  // could not be made.
  std::filesystem::create_symlink("/dev/full", folder.file());
  EXPECT_THAT(run(MemorySource::open, MemorySource::close, folder.path()),
              HasSubstr("Unable to write"));
}

TEST_F(CompilerTest, WritesBelowTheInstallRootWithoutADirectory) {
  folder.write("shop/mesg/placeholder", "");
  setenv("VELMAR_HOME", folder.path().c_str(), 1);
  MemorySource::use("1, 0, \"a\"\n");
  EXPECT_TRUE(lmsggfl("abc.msg", MemorySource::open, MemorySource::read, MemorySource::close,
                      "SHOP", "ABC", english.handle(), english.glo()));
  MemorySource::use("70000, 0, \"a\"\n");
  EXPECT_TRUE(lmsggfl2("abc.msg", MemorySource::open, MemorySource::read, MemorySource::close,
                       "SHOP", "ABC", 1, 0, english.handle(), english.glo()));
  use_install_root();
  EXPECT_TRUE(std::filesystem::exists(folder.path("shop/mesg/abcus.msb")));
}

TEST_F(CompilerTest, TheCountingPassMeasuresEachHalf) {
  const std::string text(300, 'x');
  const std::string source =
      message_line(5, text) + message_line(6, text) + message_line(70000, "yz");
  MemorySource::use(source);
  ub4 n[8];
  ASSERT_TRUE(lmsgpas2("", MemorySource::open, MemorySource::read, MemorySource::close, &n[0],
                       &n[1], &n[2], &n[3], &n[4], &n[5], &n[6], &n[7], nullptr, nullptr, 0,
                       english.handle(), english.glo()));
  // The two texts of 300 bytes do not fit in one block, so the lower half needs two data blocks
  // and the upper half one. The text size is 300 + 300 + 2, and each half has a class block even
  // without classes.
  EXPECT_THAT(n, ElementsAre(5, 70000, 3, 2, 1, 602, 1, 1));
}

// "number/auxiliary number/text", or "error".
std::string parse(const std::string& line, const Locale* locale = nullptr) {
  lmswiderecord record;
  const ExactBuffer input(line + "\0\0"s);
  const ExactBuffer text(LMS_MAX_TEXT_SIZE);
  CaptureStderr();
  // Without a locale the backslash is the ASCII one; with a locale it is whatever lmsgbsl() gives
  // for that set.
  const char* result = lmsgln(input.chars(), &record, text.chars(),
                              locale ? locale->handle() : nullptr, locale ? locale->glo() : nullptr,
                              locale ? lmsgbsl(locale->handle(), locale->glo()) : '\\', true);
  GetCapturedStderr();
  if (result == nullptr) return "error";
  return std::to_string(record.key[0] + record.key[1]) + "/" + std::to_string(record.value) + "/" +
         text.text(record.length);
}

TEST(SourceLineTest, MessageLines) {
  // The auxiliary number keeps 16 bits: 70000 - 65536 = 4464. Two backslashes are no escape: the
  // first stays and the second goes with the n after it. A backslash before the last quote of the
  // line is text too, because that quote has to close the message.
  const std::pair<const char*, const char*> cases[] = {
      {" 12 , 0 ,\t\"abc\"  \n", "12/0/abc"},
      {"131070,70000,\"\"", "131070/4464/"},
      {"0000000019999,0,\"x\"", "1/0/x"},
      {R"(1,0,"a\nb\tc\qd\\n")", "1/0/a\nb\tc\\qd\\\n"},
      {R"(1,0,"say \"x\"")", "1/0/say \"x\""},
      {R"(1,0,"end\"  )", "1/0/end\\"},
      {"131071,0,\"x\"", "error"},
      {"1,,0,\"x\"", "error"},
      {"1 0,\"x\"", "error"},
      {"1,,\"x\"", "error"},
      {"1,0,x", "error"},
      {"1,0,\"x", "error"},
      {"1,0,\"x\\", "error"},
      {"1,0,\"x\" y", "error"}};
  const Locale unicode(".AL32UTF8");
  for (const auto& [line, parsed] : cases) {
    EXPECT_EQ(parse(line), parsed) << line;
    EXPECT_EQ(parse(line, &unicode), parsed) << line;
  }
}

TEST(SourceLineTest, TextsAreReadAndCutByWholeCharacters) {
  const Locale japanese(".SHIFT-JIS");  // the second byte of this character is a backslash
  // The n after the first character must stay an n, as the backslash byte before it is half of a
  // character. The two bytes after the quote are a wide space, allowed like other space at the
  // end.
  EXPECT_EQ(parse("1,0,\"\x95\x5Cn\\n\"\x81\x40\n", &japanese), "1/0/\x95\x5Cn\n");

  const Locale units(".AL16UTF16");
  // Both bytes of ∢, U+2222, equal an ASCII quote, so a search by bytes would end the text there.
  // The numbers before the text stay in single bytes.
  EXPECT_EQ(parse("1,0,\"" + units.encode("∢a\\n\" \n"), &units), "1/0/" + units.encode("∢a\n"));

  std::string kanji;
  for (int count = 0; count < 300; ++count) kanji += "漢";
  const Locale unicode(".AL32UTF8");
  // 164 characters of 3 bytes make 492 of the 493 allowed. The final a would fit in the byte left
  // over, but the cut ends at the first character that does not fit.
  EXPECT_EQ(parse("1,0,\"" + kanji + "a\"", &unicode), "1/0/" + kanji.substr(0, 164 * 3));
  const Locale shifted(".IBM930");  // 245 characters between two shift bytes
  EXPECT_EQ(parse("1,0,\"" + shifted.encode(kanji) + "\"\n", &shifted),
            "1/0/" + shifted.encode(kanji.substr(0, 245 * 3)));

  const Locale ebcdic(".IBM037");
  // Only E0, the backslash of this set, starts an escape, while the n after it and the quotes are
  // ASCII. The ASCII backslash is plain text here.
  EXPECT_EQ(parse("1,0,\"\xC1\xE0n\\n\"", &ebcdic), "1/0/\xC1\n\\n");
}

TEST(SourceLineTest, NoByteThatEscapeSequencesSwitchIsAQuoteOrABackslash) {
  const std::string quoted =
      "中、a＋▲b";  // 、 has the byte of a quote, ＋ or ▲ that of a backslash
  std::string long_text;
  for (int count = 0; count < 60; ++count) long_text += "中、、a";
  for (const char* name : {".X-JIS-FULLWIDTH-KANA", ".X-JIS-HALFWIDTH-KANA", ".HZ-GB-2312",
                           ".ISO-2022-KR", ".ISO-2022-CN", ".ISO-2022-JP"}) {
    const Locale set(name);
    EXPECT_EQ(parse("1,0,\"" + set.encode(quoted) + "\\n\"\n", &set),
              "1/0/" + set.encode(quoted + "\n"))
        << name;
    const std::string cut = parse("1,0,\"" + set.encode(long_text) + "\"", &set);
    const std::string text = set.decode(cut.substr(std::min<size_t>(cut.size(), 4)));
    EXPECT_TRUE(long_text.starts_with(text)) << name;
    // The four characters of the "1/0/" prefix are counted, so the text itself must keep more than
    // 476 of its 493 bytes.
    EXPECT_GT(cut.size(), 480) << name;
  }
  const Locale tildes(".HZ-GB-2312");
  // A tilde starts the escapes of this set, yet the odd one before \n and the one before the
  // closing quote must not hide what follows them.
  EXPECT_EQ(parse(R"(1,0,"~~~\n~")", &tildes), "1/0/~~~\n~");
}

TEST(SourceLineTest, ClassLinesAddTheNamesThatFit) {
  lmsrecord record = {};
  const ExactBuffer names(12);
  EXPECT_EQ(lmsgcln("/x ab", &record, names.chars(), 12, false), 0);
  EXPECT_EQ(lmsgcln("/c ab , cd,, ef gh\n", &record, names.chars(), 12, false), 3);
  // The room is the total for all lines, and the result counts all names so far. With 9 of 12
  // bytes used, big needs 4 and is skipped, ok takes the last 3, and x finds no room.
  EXPECT_EQ(lmsgcln("/c big,ok,x", &record, names.chars() + record.length, 12, false), 4);
  EXPECT_EQ(names.text(record.length), "ab\0cd\0ef\0ok\0"s);
}

TEST_F(CompilerTest, LaterClassLinesHaveAllTheRoomThatIsLeft) {
  const std::string first(140, 'a');
  const std::string second(114, 'b');
  // With their zeros the two long names take 141 + 115 = 256 bytes, after which even the
  // one-letter name is dropped.
  ASSERT_EQ(compile(message_line(1, "x") + "/c " + first + "\n/c " + second + ", c\n"), "1");
  EXPECT_EQ(Messages(folder, english).find(1).names, first + " " + second + " ");
}

TEST_F(CompilerTest, ThePassesCountWithoutAFile) {
  const std::string text(300, 't');
  const std::string source = message_line(5, text) + "/c ab\n" + message_line(9, text);
  MemorySource::use(source);
  constexpr auto kOpen = MemorySource::open;
  constexpr auto kRead = MemorySource::read;
  constexpr auto kClose = MemorySource::close;
  ub4 lowest = 0, highest = 0, count = 0, blocks = 0, text_size = 0, class_blocks = 0;
  ASSERT_TRUE(
      lmsgpasmax("", kOpen, kRead, kClose, &highest, false, english.handle(), english.glo()));
  // Resets the value, so that the 9 expected below can only come from lmsgpas().
  EXPECT_EQ(std::exchange(highest, 0), 9);
  ASSERT_TRUE(lmsgpas("", kOpen, kRead, kClose, &lowest, &highest, &count, &blocks, &text_size,
                      &class_blocks, nullptr, nullptr, 0, english.handle(), english.glo()));
  EXPECT_THAT((std::vector{lowest, highest, count, blocks, text_size, class_blocks}),
              ElementsAre(5, 9, 2, 2, 600, 1));

  const char* line = "/c ab";
  EXPECT_TRUE(lmsgskc(&line));
  EXPECT_STREQ(line, " ab");
  EXPECT_FALSE(lmsgskc(&line));
}

TEST_F(CompilerTest, TheStepsBuildAndWriteABlock) {
  for (const auto& [stage, complete] :
       {std::pair{&lmsgcmh, &lmsgcmt}, std::pair{&lmsgcch, &lmsgcct}}) {
    ub1 block[512] = {};
    ub1 texts[8];
    ub1* entry = block + 2;
    ub1* staged = texts;
    const lmsrecord first = {4, 1, 2};
    const lmsrecord second = {6, 7, 3};
    stage(&entry, &first, &staged, "ab", false);
    stage(&entry, &second, &staged, "cde", false);
    // Offsets depend on the number of entries, so the texts are staged apart and placed only once
    // all entries are in: 2 + 3 * 6 = 20 for the first, then 22, and 25 for the end.
    complete(block, 2, 2, entry, block + 2, texts, staged - texts, false);

    slmserr error;
    slmsfile file;
    slmscr(&error, &file, folder.file().c_str());
    EXPECT_TRUE(lmsgfwm(&file, 2, block));
    slmscc(&error, &file);
    EXPECT_THAT(fields<ub2>(2, 0, 10), ElementsAre(2, 4, 1, 20, 6, 7, 22, 0, 0, 25));
    EXPECT_THAT(fields<char>(2, 20, 5), ElementsAre('a', 'b', 'c', 'd', 'e'));
  }
}

}  // namespace
}  // namespace tessel::test
