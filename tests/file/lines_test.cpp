// Text mode, line mode and the standard streams.
#include <fcntl.h>
#include <tesselcore/os_file.h>
#include <unistd.h>

#include "files.h"
#include "support/conversion.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStdout;

using TextTest = Files;
using LineTest = Files;

TEST_F(TextTest, ReadsOneLineACall) {
  const std::string bytes = "ab\n\nc\0d\r\nlast"s;
  EXPECT_THAT(read_all(open_content(bytes, LFIRF_TEXT)), ElementsAre("ab", "", "c\0d\r"s, "last"));
  EXPECT_THAT(read_all(open_content("abcd\ne", LFILRF_RD_ASIS), 2),
              ElementsAre("ab", "cd", "\n", "e\n"));

  lfifile* file = open_content("0123456789\n", LFIRF_TEXT);
  EXPECT_EQ(read(file, 9), "LFI-1006*");
  EXPECT_EQ(read(file, 0), "");
  EXPECT_EQ(read(file, 10), "0123456789");
  EXPECT_EQ(read(open(name(""), LFIOPTY_INPUT)), "LFI-5 LFI-4*");
}

TEST_F(TextTest, ALineBeyondTheBlockSizeFailsAndIsSkipped) {
  const std::string too_long = "LFI-5 LFI-1007*";
  const std::string bytes = "abc\nabcd\n" + std::string(100000, 'x') + "\nz\nwxyz";
  for (const size_t most_per_read : {SIZE_MAX, size_t{3}}) {
    lfifile* file = open_content(bytes, LFIRF_TEXT, 4);
    faults.most_per_read = most_per_read;
    EXPECT_THAT(read_all(file), ElementsAre("abc", too_long, too_long, "z", too_long));
  }
}

TEST_F(TextTest, WritesEachLineWholeAndAtOnce) {
  lfifile* file = open(name("f"), LFIOPTY_OUTPUT, LFIRF_TEXT, 6);
  faults.most_per_write = 2;
  EXPECT_EQ(write(file, "12345"), 5);
  EXPECT_EQ(write(file, ""), 0);
  EXPECT_EQ(errors_of(write(file, "123456")), "LFI-1007*");
  EXPECT_EQ(content("f"), "12345\n\n");
  const sb8 on_full_disk = (FullDisk(9), write(file, "abc"));
  EXPECT_EQ(errors_of(on_full_disk), "LFI-4 LFI-1518*");
  EXPECT_EQ(write(file, "d"), 1);
  EXPECT_EQ(content("f"), "12345\n\nabc\nd\n");
}

TEST_F(TextTest, LinesAreFoundInEveryKindOfSet) {
  for (const SetKind& kind : kSetKinds) {
    if (kind.name == "AL16UTF16LE"s) continue;  // has no locale text
    SCOPED_TRACE(kind.name);
    use_charset(kind.name);
    // In UTF-16 these hold the bytes of a line feed, across two units.
    const std::string tricky = kind.name == "AL16UTF16"s ? "Āਊ" : "";
    std::vector<std::string> lines;
    std::string whole;
    for (const std::string& line : {tricky + kind.longest, ""s, "1"s + kind.small + kind.longest}) {
      lines.push_back(locale->encode(line));
      whole += locale->encode(line + "\n");
    }
    lfifile* text = open(name("text"), kReplace);
    for (const std::string& line : lines) write(text, line);
    EXPECT_EQ(content("text"), whole);

    lfifile* stream = open(name("stream"), kReplace, LFILRF_WR_ASIS);
    const std::string unfinished = whole.substr(0, whole.size() - locale->encode("\n").size());
    for (const char byte : unfinished) {
      write(stream, {byte});
      lfiflu(context, stream);
    }
    lficls(context, stream);
    EXPECT_EQ(content("stream"), whole);

    for (const size_t most_per_read : {SIZE_MAX, size_t{1}}) {
      faults.most_per_read = most_per_read;
      EXPECT_EQ(read_all(open_content(unfinished, LFIRF_TEXT)), lines);
      EXPECT_THAT(read_all(open_content(unfinished, LFILRF_FORCE_NL)), ElementsAre(whole));
    }
    faults = {};
  }
}

TEST_F(TextTest, NoDamageTakesALineFeedAlong) {
  for (const ub2 set : convertible_sets()) {
    if (set == LX_CHARSET_UTF16 || set == LX_CHARSET_AL16UTF16LE) continue;  // never a locale's
    SCOPED_TRACE(set);
    use_charset(set);
    const std::string newline = locale->encode("\n");
    std::vector<std::string> lines;
    std::string whole;
    // The last of these begins a character in most sets. In UTF-16 they belong to a surrogate.
    for (int byte = 0xE9 - 255; byte <= 0xE9; ++byte) {
      const std::string cut = newline.substr(1).empty() ? "" : "\xD8";
      lines.push_back(locale->encode("1") + cut + static_cast<char>(byte));
      if (lines.back().ends_with(newline)) lines.back() = "";
      whole += lines.back() + newline;
    }
    const std::string unfinished = whole.substr(0, whole.size() - newline.size());
    EXPECT_EQ(read_all(open_content(unfinished, LFIRF_TEXT)), lines);
    EXPECT_THAT(read_all(open_content(unfinished, LFILRF_FORCE_NL), 10000), ElementsAre(whole));

    lfifile* stream = open(name("stream"), kReplace, LFILRF_WR_ASIS);
    for (const std::string& line : lines) write(stream, line + newline);
    lficls(context, stream);
    EXPECT_EQ(content("stream"), whole);
  }
}

TEST_F(TextTest, AnEndThatIsAddedComesUnshifted) {
  use_charset("IBM930");
  const std::string newline = locale->encode("\n");
  EXPECT_THAT(read_all(open_content("\x0E\x45", LFILRF_FORCE_NL)),
              ElementsAre("\x0E\x45\x0F" + newline));
  for (const ub2 format : {LFIRF_TEXT, LFILRF_WR_ASIS}) {
    lfifile* file = open(name("f"), kReplace, format);
    write(file, "\x0E\x45");
    lficls(context, file);
    EXPECT_EQ(content("f"), "\x0E\x45\x0F" + newline);
  }
}

TEST_F(LineTest, IsAStreamOfWholeLines) {
  std::string bytes;
  for (int number = 0; number < 20000; ++number) bytes += std::to_string(number) + "\n";
  lfifile* out = open(name("f"), LFIOPTY_OUTPUT, LFILRF_WR_ASIS, 6);
  EXPECT_EQ(write(out, bytes + "end"), bytes.size() + 3);
  EXPECT_EQ(lfiflu(context, out), 0);
  EXPECT_EQ(content("f"), bytes);
  EXPECT_EQ(lficls(context, out), 0);

  std::string seen;
  for (const std::string& piece : read_all(open(name("f"), LFIOPTY_INPUT, LFILRF_FORCE_NL), 777)) {
    EXPECT_EQ(seen.size() % 777, 0);
    seen += piece;
  }
  EXPECT_EQ(seen, bytes + "end\n");
}

TEST_F(LineTest, ALineBeyondTheBlockSizeIsRefusedAlone) {
  lfifile* file = open(name("f"), kReplace, LFILRF_WR_ASIS, 4);
  for (const std::string text :
       {"1\n", "1234\n", "2\n", "1234", "12345", "3\n", "a", "1234\n", "b\n", "c"}) {
    const bool fits = text.size() < 4;
    EXPECT_EQ(write(file, text), fits ? text.size() : LFI_FAILED);
    EXPECT_EQ(take_errors(), fits ? "" : "LFI-1007*");
  }
  EXPECT_EQ(errors_of(write(file, "d\n1234\ne\n")), "LFI-1007*");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(content("f"), "1\n2\n3\na\nb\ncd\ne\n");
  EXPECT_THAT(read_all(open_content("12\n3\n1234\n5", LFILRF_FORCE_NL, 4)),
              ElementsAre("12\n3\n", "LFI-5 LFI-1005 LFI-1007*", "5\n"));
}

// Whoever repeats the lines that failed has each of them once.
TEST_F(LineTest, AFullDiskLosesAndDoublesNoLine) {
  for (const ub2 format : {LFIRF_TEXT, LFILRF_WR_ASIS}) {
    lfifile* file = open(name("f"), kReplace, format);
    std::string expected;
    for (int number = 0; number < 1000; ++number) {
      const std::string line = "line " + std::to_string(number);
      expected += line + "\n";
      const std::string text = format == LFIRF_TEXT ? line : line + "\n";
      const size_t most = expected.size() - number % 3 * 5;
      const sb8 on_full_disk = (FullDisk(most), write(file, text));
      if (on_full_disk == LFI_FAILED) {
        EXPECT_EQ(write(file, text), text.size());
      }
    }
    EXPECT_EQ(lfiflu(context, file), 0);
    EXPECT_EQ(content("f"), expected);
    EXPECT_EQ(lficls(context, file), 0);
  }
}

TEST_F(LineTest, AFullDiskRefusesAPieceThatEndsALineWhole) {
  lfifile* file = open(name("f"), kReplace, LFILRF_WR_ASIS, 4000);
  const std::string piece = "end\n" + std::string(3000, 'x');
  std::string expected;
  for (int count = 0; count < 9; ++count) {
    const sb8 on_full_disk = (FullDisk(0), write(file, piece));
    if (on_full_disk == LFI_FAILED) {
      EXPECT_EQ(write(file, piece), piece.size());
    }
    expected += piece;
  }
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(content("f"), expected + "\n");
}

TEST_F(LineTest, StandardOutputShowsAPromptOnce) {
  lfifile* out = context->service->standard_output;
  CaptureStdout();
  write(out, "first\nname? ");
  EXPECT_EQ(GetCapturedStdout(), "first\nname? ");
  CaptureStdout();
  lficls(context, out);
  write(out, "x");
  write(out, "y\nz");
  EXPECT_EQ(GetCapturedStdout(), "xy\nz");
}

TEST_F(LineTest, ALineBufferedStreamReportsEveryLineThatIsLost) {
  const std::unique_ptr<FILE, int (*)(FILE*)> full(std::fopen("/dev/full", "w"), std::fclose);
  std::setvbuf(full.get(), nullptr, _IOLBF, 0);
  SlfStream stream = {.stream = full.get()};
  SlosError error;
  EXPECT_LT(SlfFwrite(&stream, "abc\n", 4, &error), 4);
  EXPECT_EQ(SlfFwrite(&stream, "abc\n", 4, &error), -1);

  // The service takes the standard streams as it starts.
  lpmctx process = *context->owner;
  FILE* const real = std::exchange(stdout, full.get());
  const sword started = lfirist(&process, nullptr, LPM_SERVICE_START);
  stdout = real;
  ASSERT_EQ(started, 0);
  lfictx* files = process.files->context;
  EXPECT_EQ(lfiwr(files, files->service->standard_output, "abc\n", 4), LFI_FAILED);
  EXPECT_EQ(lfirist(&process, nullptr, LPM_SERVICE_STOP), 0);
}

TEST_F(LineTest, ALostWriteIsNoEndOfTheStreamThatIsReadNext) {
  char line[8];
  SlosError error;
  const std::function<int(SlfStream*)> reads[] = {
      [&](SlfStream* stream) { return SlfFgtc(stream, &error); },
      [&](SlfStream* stream) { return SlfFgts(stream, line, sizeof line, &error); }};
  const std::string path = folder.write("f", "");
  for (const auto& read : reads) {
    SlfStream* stream = SlfFopen(path.c_str(), nullptr, SLF_READ, SLF_UPDATE, 0, &error, 0);
    EXPECT_EQ(read(stream), SLF_END_OF_FILE);
    EXPECT_EQ(SlfFwrite(stream, "lost", 4, &error), 4);
    const int on_full_disk = (FullDisk(1), read(stream));
    EXPECT_EQ(on_full_disk, -1);
    EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
    folder.write("f", "");
  }
}

TEST_F(LineTest, StandardInputGivesALineOrAPieceOfOne) {
  const std::string piece(32767, 'x');
  const std::string path =
      folder.write("in", "one\nfor the host\n" + piece + "yz\n" + piece + "\nlast\n" + piece);
  ASSERT_NE(std::freopen(path.c_str(), "r", stdin), nullptr);
  lfifile* in = context->service->standard_input;
  EXPECT_EQ(read(in, 2), "on");
  EXPECT_EQ(read(in), "e\n");
  char line[20];
  EXPECT_STREQ(std::fgets(line, sizeof line, stdin), "for the host\n");
  EXPECT_THAT(read_all(in, 40000), ElementsAre(piece, "yz\n", piece, "\n", "last\n", piece, "\n"));
}

TEST_F(LineTest, AFilterPassesLinesOfAnyLength) {
  use_charset("IBM930");
  std::string text;
  for (const size_t length : {0, 1, 10'900, 11'000, 60'000}) {
    for (size_t count = 0; count < length; ++count) text += "1日本";
    text += "\n";
  }
  const std::string bytes = locale->encode(text);
  ASSERT_NE(std::freopen(folder.write("in", bytes).c_str(), "r", stdin), nullptr);
  CaptureStdout();
  for (const std::string& piece : read_all(context->service->standard_input, 10'000)) {
    EXPECT_EQ(write(context->service->standard_output, piece), piece.size());
  }
  EXPECT_TRUE(GetCapturedStdout() == bytes);
}

TEST_F(LineTest, StandardInputThatDoesNotBlockLosesNoStartOfALine) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  const std::string source = "/dev/fd/" + std::to_string(ends[0]);
  ASSERT_NE(std::freopen(source.c_str(), "r", stdin), nullptr);
  fcntl(fileno(stdin), F_SETFL, O_NONBLOCK);
  lfifile* in = context->service->standard_input;
  for (const size_t size : {0, 2}) {
    ASSERT_EQ(::write(ends[1], "ab", size), size);
    EXPECT_EQ(read(in), "LFI-5 LFI-1005 LFI-4*");
  }
  ASSERT_EQ(::write(ends[1], "c\n", 2), 2);
  EXPECT_EQ(read(in), "abc\n");
  close(ends[0]);
  close(ends[1]);
}

TEST_F(LineTest, StandardInputDoesNotWaitForTheRestOfABrokenCharacter) {
  use_charset("AL32UTF8");
  ASSERT_NE(std::freopen(folder.write("in", "caf\xE9\nnext\n").c_str(), "r", stdin), nullptr);
  EXPECT_THAT(read_all(context->service->standard_input), ElementsAre("caf\xE9\n", "next\n"));
}

}  // namespace
}  // namespace tessel::test
