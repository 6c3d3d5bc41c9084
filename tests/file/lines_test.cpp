// Text mode, line mode and the standard streams.
#include <fcntl.h>
#include <tesselcore/os_file.h>
#include <unistd.h>

#include "files.h"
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

TEST_F(TextTest, ALineEndsOnlyBetweenCharactersAndUnshifted) {
  const std::string cut = "LFI-5 LFI-1006*";
  use_charset("SHIFT-JIS");
  EXPECT_THAT(read_all(open_content("\x81\x81\n\x81\nx\n\x81", LFIRF_TEXT)),
              ElementsAre("\x81\x81", "\x81\nx", cut));

  use_charset("IBM930");
  const std::string newline = locale->encode("\n");
  const std::string shifted = "\x0E\x45" + newline;
  EXPECT_THAT(read_all(open_content(shifted, LFIRF_TEXT)), ElementsAre(shifted + "\x0F"));
  EXPECT_THAT(read_all(open_content("\xF1\x0E", LFIRF_TEXT)), ElementsAre(cut));
  for (const ub2 format : {LFIRF_TEXT, LFILRF_WR_ASIS}) {
    lfifile* file = open(name("f"), kReplace, format);
    write(file, shifted);
    lficls(context, file);
    EXPECT_EQ(content("f"), shifted + "\x0F" + newline);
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

TEST_F(LineTest, ALineBeyondTheBlockSizeFails) {
  for (const char* rest : {"1234\nlost\n", "1234", "12345"}) {
    lfifile* file = open(name("f"), kReplace, LFILRF_WR_ASIS, 4);
    write(file, "123\n"s + rest);
    EXPECT_EQ(errors_of(lfiflu(context, file)), "LFI-1007*");
    write(file, "on");
    EXPECT_EQ(lficls(context, file), 0);
    EXPECT_EQ(content("f"), "123\non\n");
  }
  EXPECT_THAT(read_all(open_content("12\n3\n1234\n5", LFILRF_FORCE_NL, 4)),
              ElementsAre("12\n3\n", "LFI-5 LFI-1005 LFI-1007*", "5\n"));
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
  const std::string path = folder.write("in", "one\nfor the host\n" + piece + "yz\nlast");
  ASSERT_NE(std::freopen(path.c_str(), "r", stdin), nullptr);
  lfifile* in = context->service->standard_input;
  EXPECT_EQ(read(in, 2), "on");
  EXPECT_EQ(read(in), "e\n");
  char line[20];
  EXPECT_STREQ(std::fgets(line, sizeof line, stdin), "for the host\n");
  EXPECT_THAT(read_all(in, 40000), ElementsAre(piece + "\n", "yz\n", "last\n"));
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
