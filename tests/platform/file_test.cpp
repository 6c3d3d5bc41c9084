/*
 * Checks streams, descriptors, directories and mappings on real files, with much weight on what
 * goes wrong: full devices, signals, cancelled threads, missing memory and names swapped during an
 * open. Each test runs inside its own temporary folder, so plain names land there, and has one
 * error record that the calls fill and describe turns into text. The program's own openat stands
 * between the library and the kernel and runs before_next_open once, which lets a test change the
 * folder between a check and the open that follows.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <tesselcore/directory.h>
#include <tesselcore/os_calls.h>
#include <tesselcore/os_file.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <thread>

#include "fixtures.h"
#include "support/exact_buffer.h"
#include "support/host_allocator.h"
#include "support/interruptions.h"
#include "support/temporary_folder.h"

// What an intruder does between the library's check of a name and its next open.
static std::function<void()> before_next_open;

// Replaces the C library's openat for the program and goes to the kernel itself. Opens with O_PATH
// do not run the hook. std::exchange empties the hook before it is called, so it runs once and
// opens made inside it do not start it again.
int openat(int folder, const char* path, int flags, ...) {
  va_list arguments;
  va_start(arguments, flags);
  // The fourth argument is passed only with O_CREAT; reading it otherwise would be undefined.
  const mode_t permissions = (flags & O_CREAT) != 0 ? va_arg(arguments, mode_t) : 0;
  va_end(arguments);
  if (before_next_open && (flags & O_PATH) == 0) std::exchange(before_next_open, nullptr)();
  return static_cast<int>(syscall(SYS_openat, folder, path, flags, permissions));
}

namespace tessel::test {
namespace {

namespace fs = std::filesystem;

// former_ is set while the members are built, before the constructor's body changes the current
// folder. The destructor's body goes back there while the member folder still exists, since
// members are destroyed after it.
class Files : public testing::Test {
 protected:
  Files() { fs::current_path(folder.path()); }
  ~Files() override { fs::current_path(former_); }

  SlfStream* open(const char* name, ub4 mode, ub4 flags = 0, decltype(SlfFopen) call = SlfFopen) {
    return call(name, nullptr, mode, flags, SLF_NAMED_FILE, &error, 0);
  }

  // "opened", or the report.
  std::string try_checked_open(const std::string& name, ub4 flags = 0) {
    SlfStream* stream = open(name.c_str(), SLF_WRITE, flags, SlfFopen2);
    return stream != nullptr && SlfFclose(stream, &error, 0) == 0 ? "opened" : describe(error);
  }

  const TemporaryFolder folder;
  SlosError error = {};

 private:
  const fs::path former_ = fs::current_path();
};

TEST_F(Files, NamesAreJoinedAndSplit) {
  const ExactBuffer buffer(10);
  const auto join = [&](const char* directory, const char* name, const char* extension) {
    const int result = Slfgfn(name, directory, extension, nullptr, buffer.chars(), 10, &error);
    return result == 0 ? buffer.chars() : describe(error);
  };
  // The slash of /tmp/ is not doubled, and an empty directory puts nothing before the name.
  EXPECT_EQ(join("/tmp/", "x", "c"), "/tmp/x.c");
  EXPECT_EQ(join("", "x", nullptr), "x");
  EXPECT_EQ(join("/tmp", "x123", nullptr), "-9 Buffer too short at Slfgfn");
  EXPECT_EQ(SlfAccess(std::string(1021, 'n').c_str(), "d", F_OK, &error, 0), -1);
  EXPECT_EQ(describe(error), "-11 file name too long at SlfAccess");

  // The first dot after the last slash ends the name, so a.b.c gives a and b.c, and the dot in d.e
  // is left alone. Blanks at both ends are dropped.
  const auto split = [](const char* path) {
    char name[16], directory[16], extension[16], version[1];
    Slfpfn(name, directory, extension, version, path, nullptr);
    return std::string(directory) + "|" + name + "|" + extension + version;
  };
  EXPECT_EQ(split("  /d.e/a.b.c  "), "/d.e/|a|b.c");
  EXPECT_EQ(split("plain"), "|plain|");
  EXPECT_EQ(split("  "), "||");
}

TEST_F(Files, BothOpensGiveEachModeItsMeaning) {
  const struct {
    ub4 mode, flags;
    bool reads;
    const char* content;
  } cases[] = {{SLF_READ, 0, true, "old"},
               {SLF_READ, SLF_UPDATE, true, "Nld"},
               {SLF_WRITE, 0, false, "N"},
               {SLF_WRITE, SLF_UPDATE, true, "N"},
               {SLF_WRITE, SLF_APPEND, false, "oldN"},
               {SLF_READ_WRITE, SLF_APPEND, true, "oldN"}};
  for (const auto call : {SlfFopen, SlfFopen2}) {
    for (const auto& c : cases) {
      folder.write("f", "old");
      SlfStream* stream = open("f", c.mode, c.flags, call);
      // Only the low byte is written, so 0x100 + 'N' gives N. A stream open for reading alone
      // refuses it, which leaves old in the file.
      SlfFptc(stream, 0x100 + 'N', &error);
      SlfFseek(stream, SEEK_SET, 0, 0, &error);
      EXPECT_EQ(SlfFgtc(stream, &error), c.reads ? c.content[0] : -1);
      SlfFclose(stream, &error, 0);
      EXPECT_EQ(read_file("f"), c.content);
    }
    EXPECT_EQ(open("missing", SLF_READ, 0, call), nullptr);
    EXPECT_EQ(describe(error), "-5 open failed at SlfFopen1");
  }
}

TEST_F(Files, AStreamIsWrittenAndReadToItsEnd) {
  SlfStream* stream = SlfTmpfile(&error);
  EXPECT_EQ(SlfFprintf(stream, &error, 0, "%d apples\n", 12), 10);
  EXPECT_GE(SlfFpts(stream, "ta", &error), 0);
  EXPECT_EQ(SlfFwrite(stream, "il", 2, &error), 2);
  // 10 + 2 + 2 bytes have been written, so 14 back from the end is the start.
  EXPECT_EQ(SlfFseekn(stream, SEEK_END, 14, /*negate=*/1, &error), 0);

  int number;
  char text[16];
  EXPECT_EQ(SlfFscanf(stream, &error, 0, "%d ", &number), 1);
  EXPECT_EQ(SlfFtell(stream, &error), 3);
  EXPECT_EQ(SlfUngtc(stream, '#', &error), '#');
  EXPECT_EQ(SlfFgts(stream, text, sizeof text, &error), 0);
  EXPECT_STREQ(text, "#apples\n");
  EXPECT_EQ(SlfFread(stream, text, sizeof text, &error), 4);
  EXPECT_EQ(SlfFread(stream, text, sizeof text, &error), SLF_END_OF_FILE);
  EXPECT_EQ(SlfFgts(stream, text, sizeof text, &error), SLF_END_OF_FILE);
  // Reaching the end is not an error for a read, so the record is still empty here; a scan that
  // finds nothing does fill it.
  EXPECT_EQ(error.code, 0);
  EXPECT_EQ(SlfFscanf(stream, &error, 0, "%d", &number), -1);
  EXPECT_EQ(describe(error), "-10 failed while scanning at SlfFscanf");
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
}

TEST_F(Files, AByteMayBePushedBackRightAfterAWrite) {
  // The bytes may still wait in the buffer or have been flushed. The pushed-back 8 must come first
  // in both cases, and the end right after it.
  for (const bool flushes : {false, true}) {
    SlfStream* stream = SlfTmpfile(&error);
    EXPECT_EQ(SlfFwrite(stream, "abc", 3, &error), 3);
    if (flushes) SlfFflush(stream, &error);
    EXPECT_EQ(SlfUngtc(stream, '8', &error), '8');
    EXPECT_EQ(SlfFgtc(stream, &error), '8');
    EXPECT_EQ(SlfFgtc(stream, &error), SLF_END_OF_FILE);
    EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
  }
}

TEST_F(Files, AWriteTakesThePlaceOfBytesPushedBack) {
  folder.write("f", "abcdef");
  SlfStream* stream = open("f", SLF_READ, SLF_UPDATE);
  EXPECT_EQ(SlfUngtc(stream, '8', &error), '8');
  EXPECT_EQ(SlfFptc(stream, 'A', &error), 0);
  EXPECT_EQ(SlfFgtc(stream, &error), 'b');
  EXPECT_EQ(SlfFgtc(stream, &error), 'c');
  // After b and c the position is 3, and pushing back moves it to 2. CD therefore overwrites c and
  // d, which gives AbCDef; the 8 never reaches the file.
  EXPECT_EQ(SlfUngtc(stream, '8', &error), '8');
  EXPECT_EQ(SlfFwrite(stream, "CD", 2, &error), 2);
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
  EXPECT_EQ(read_file("f"), "AbCDef");

  // Here seeks have filled the buffer, and nothing has been read.
  folder.write("f", std::string(400, '.'));
  stream = open("f", SLF_READ, SLF_UPDATE);
  SlfFseek(stream, SEEK_END, 0, 0, &error);
  SlfFseek(stream, SEEK_SET, 50, 0, &error);
  EXPECT_EQ(SlfUngtc(stream, '8', &error), '8');
  EXPECT_EQ(SlfFptc(stream, 'X', &error), 0);
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
  EXPECT_EQ(read_file("f").find('X'), 49);
}

TEST_F(Files, AStreamThatOnlyWritesLosesNothingToARead) {
  char text[BUFSIZ];
  int number;
  SlfStream* stream = open("f", SLF_WRITE);
  // The three bytes are still in the buffer while the reads fail, and they must reach the file at
  // the close.
  EXPECT_EQ(SlfFwrite(stream, "abc", 3, &error), 3);
  EXPECT_EQ(SlfFread(stream, text, sizeof text, &error), -1);
  EXPECT_EQ(SlfFgts(stream, text, sizeof text, &error), -1);
  EXPECT_EQ(SlfFgtc(stream, &error), -1);
  EXPECT_EQ(SlfFscanf(stream, &error, 0, "%d", &number), -1);
  EXPECT_EQ(SlfUngtc(stream, '8', &error), -1);
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
  EXPECT_EQ(read_file("f"), "abc");
}

TEST_F(Files, AStreamKeepsWhatFitsItsBufferUntilItIsFlushed) {
  const ExactBuffer buffer(256);
  SlfStream* stream = open("f", SLF_WRITE);
  EXPECT_EQ(SlfSetvbuf(stream, buffer.chars(), _IOFBF, buffer.size(), &error), 0);
  SlfFpts(stream, "kept", &error);
  // The position counts the buffered bytes, although the file is still empty.
  EXPECT_EQ(SlfFtelln(stream, &error), 4);
  EXPECT_EQ(read_file("f"), "");
  EXPECT_EQ(SlfFflush(stream, &error), 0);
  EXPECT_EQ(read_file("f"), "kept");
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
}

TEST_F(Files, AWriteThatLosesWhatIsBufferedFails) {
  const std::string bytes(100, 'x');
  const ExactBuffer buffer(128);
  for (const int mode : {_IOFBF, _IOLBF}) {
    SlfStream* stream = open("/dev/full", SLF_WRITE);
    SlfSetvbuf(stream, buffer.chars(), mode, buffer.size(), &error);
    // /dev/full refuses everything written to it. The first 100 bytes fit into the buffer of 128
    // and seem to succeed; the next 100 force it out, and the loss must show. They contain no line
    // end, so line buffering acts alike.
    EXPECT_EQ(SlfFwrite(stream, bytes.data(), bytes.size(), &error), 100);
    EXPECT_EQ(SlfFwrite(stream, bytes.data(), bytes.size(), &error), -1);
    EXPECT_EQ(describe(error), "-6 write failed at SlfFwrite");
    EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
  }
}

TEST_F(Files, SignalsCutNoReadShort) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  const std::jthread writer([&] {
    for (const char byte : std::string_view("abc\n12")) {
      usleep(20'000);
      EXPECT_EQ(write(ends[1], &byte, 1), 1);
    }
    // The end of the pipe tells the scan that 12 is complete and lets the loop below finish.
    close(ends[1]);
  });
  SlfStream stream = {fdopen(ends[0], "r"), 0};
  const Interruptions interruptions;
  char line[8] = "";
  int number = 0;
  EXPECT_EQ(SlfFgtc(&stream, &error), 'a');
  EXPECT_EQ(SlfFgts(&stream, line, sizeof line, &error), 0);
  EXPECT_STREQ(line, "bc\n");
  EXPECT_EQ(SlfFscanf(&stream, &error, 0, "%d", &number), 1);
  EXPECT_EQ(number, 12);
  while (SlfFgtc(&stream, &error) != SLF_END_OF_FILE) continue;
  std::fclose(static_cast<FILE*>(stream.stream));
}

TEST_F(Files, AThreadCancelledAsItReadsALineLeavesTheStreamToOthers) {
  SlfStream* stream = open("f", SLF_READ_WRITE);
  std::thread([&] {
    char line[8];
    // The request is pending when the read begins, so the thread ends inside the call. The lock on
    // the FILE must be let go on the way out, or ftrylockfile below would fail.
    pthread_cancel(pthread_self());
    SlfFgts(stream, line, sizeof line, &error);
  }).join();
  ASSERT_EQ(ftrylockfile(static_cast<FILE*>(stream->stream)), 0);
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
}

TEST_F(Files, SignalsEndNoWaitForTheOtherEndOfAPipe) {
  constexpr const char* kPipes[] = {"first", "second"};
  for (const char* pipe : kPipes) ASSERT_EQ(mkfifo(pipe, 0600), 0);
  const std::jthread writer([&] {
    for (const char* pipe : kPipes) {
      // Opening a pipe for reading waits until a writer opens it. The delay gives the signals time
      // to interrupt that wait, which must then be taken up again.
      usleep(20'000);
      close(::open(pipe, O_WRONLY));
    }
  });
  const Interruptions interruptions;
  SlfStream* stream = open("first", SLF_READ);
  SlfDescriptor* file = SlfOpen("second", nullptr, O_RDONLY, 0, SLF_NAMED_FILE, 0, &error, 0);
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);
  EXPECT_EQ(SlfClose(file, &error), 0);
}

TEST_F(Files, AFailedCloseIsNotRepeated) {
  SlfStream* stream = open("/dev/full", SLF_WRITE);
  SlfFpts(stream, "lost", &error);
  // The text was only buffered, so its loss shows at the close. The stream counts as closed from
  // then on: a write fails, and a second close just returns 0.
  EXPECT_EQ(SlfFclose(stream, &error, 0), -1);
  EXPECT_EQ(describe(error), "-8 fclose failed at SlfFclose1");
  EXPECT_EQ(SlfFwrite(stream, "x", 1, &error), -1);
  EXPECT_EQ(SlfFclose(stream, &error, 0), 0);

  SlfDescriptor* file = SlfOpen("/dev/full", nullptr, O_WRONLY, 0, SLF_NAMED_FILE, 0, &error, 0);
  EXPECT_EQ(SlfWrite(file, "x", 1, &error), -1);
  EXPECT_EQ(describe(error), "-6 write failed at SlfWrite");
  const int number = file->descriptor;
  close(number);
  EXPECT_EQ(SlfClose(file, &error), -1);
  EXPECT_EQ(describe(error), "-4 close failed at SlfClose1");

  // The next descriptor has that number again, and is someone else's.
  SldirHandle* directory;
  // The system gives out the lowest free number, so the directory gets this one. The second
  // SlfClose must leave it open, which the successful close(number) proves.
  ASSERT_EQ(SldirOpen(".", &directory, &error), 0);
  EXPECT_EQ(SlfClose(file, &error), 0);
  ASSERT_EQ(close(number), 0);
  EXPECT_EQ(SldirClose(&directory, &error), SLDIR_BAD_STREAM_AT_CLOSE);
  EXPECT_EQ(SldirClose(&directory, &error), 0);
  EXPECT_EQ(SldirClose(&directory, &error), SLDIR_FAILED);
}

TEST_F(Files, StandardStreamsStayOpen) {
  EXPECT_EQ(SlfFclose(SlfFopen2(nullptr, nullptr, SLF_WRITE, 0, SLF_STANDARD_OUTPUT, &error, 0),
                      &error, 0),
            0);
  SlfDescriptor* file = SlfOpen(nullptr, nullptr, 0, 0, SLF_STANDARD_OUTPUT, 0, &error, 0);
  EXPECT_EQ(file->descriptor, STDOUT_FILENO);
  EXPECT_EQ(SlfClose(file, &error), 0);
  // F_GETFD fails on a closed number, so this shows that the descriptor is still open.
  EXPECT_NE(fcntl(STDOUT_FILENO, F_GETFD), -1);
}

TEST_F(Files, TheCheckedOpenRefusesLinksAndParents) {
  folder.write("d/victim", "precious");
  fs::create_symlink("d/victim", "soft");
  fs::create_directory_symlink("d", "way");
  fs::create_hard_link(folder.write("twin", ""), "hard");
  ASSERT_EQ(mkfifo("pipe", 0600), 0);
  const std::string parent = "-9 parent directory references exis at slsfopen2";
  // Two dots are fine inside a name but not at the start of a part. The link way in the path is
  // refused only with SLF_CHECK_DIRECTORY; a link as the last part is refused without it.
  const struct {
    std::string name;
    ub4 flags;
    std::string result;
  } cases[] = {{"d/b..c", 0, "opened"},
               {"..x", 0, parent},
               {"d/../x", 0, parent},
               {"soft", 0, "-9 soft link detected at slsfopen4"},
               {"hard", 0, "-9 hard links detected at slsfopen5"},
               {"d", 0, "-9 Input is a Directory at slsfopen5"},
               {"pipe", 0, "-9 named pipe detected at slsfopen5"},
               {"twin/x", 0, "-8 lstat failed at slsfopen3"},
               {"way/new", 0, "opened"},
               {"way/new", SLF_CHECK_DIRECTORY, "-9 soft link in path at slsfopen4"},
               {"none/new", SLF_CHECK_DIRECTORY, "-8 realpath failed at slsfopen3"},
               {"new", SLF_CHECK_DIRECTORY, "opened"},
               {"d//new", SLF_CHECK_DIRECTORY, "opened"},
               {fs::current_path() / "d/new", SLF_CHECK_DIRECTORY, "opened"}};
  for (const auto& c : cases) EXPECT_EQ(try_checked_open(c.name, c.flags), c.result) << c.name;
  // None of the refused opens may have emptied the file before it was refused.
  EXPECT_EQ(read_file("d/victim"), "precious");
}

TEST_F(Files, ALinkPlantedAfterTheCheckDoesNoHarm) {
  const auto make_pipe = [](const char*, const char* name) { return mkfifo(name, 0600); };
  const struct {
    // existed tells whether log is there at the check. The hook then replaces it, so the library
    // must also look at what it really opened: a planted hard link shows by its number of links or
    // as another file than the one checked.
    bool existed;
    int (*plant)(const char*, const char*);
    const char* result;
  } cases[] = {{false, make_pipe, "-9 named pipe detected at slsfopen5"},
               {true, make_pipe, "-8 open failed at SlfFopen1"},
               {false, symlink, "-9 soft link detected at slsfopen4"},
               {true, symlink, "-9 soft link detected at slsfopen4"},
               {false, link, "-9 hard links detected at slsfopen5"},
               {true, link, "-9 target altered at slsfopen7"}};
  folder.write("victim", "precious");
  for (const auto& c : cases) {
    fs::remove("log");
    if (c.existed) folder.write("log", "");
    before_next_open = [&] {
      fs::remove("log");
      ASSERT_EQ(c.plant("victim", "log"), 0);
    };
    EXPECT_EQ(try_checked_open("log"), c.result);
    EXPECT_EQ(read_file("victim"), "precious");
  }
}

TEST_F(Files, AFolderSwappedAfterTheCheckDoesNoHarm) {
  folder.write("victims/log", "precious");
  for (const bool existed : {false, true}) {
    fs::create_directory("d");
    if (existed) folder.write("d/log", "old");
    // The library keeps hold of the folder it has checked, so the file is opened or made in moved,
    // and not in victims through the new link.
    before_next_open = [&] {
      fs::rename("d", "moved");
      fs::create_directory_symlink("victims", "d");
    };
    EXPECT_EQ(try_checked_open("d/log", SLF_CHECK_DIRECTORY), "opened");
    EXPECT_EQ(read_file("victims/log"), "precious");
    EXPECT_EQ(read_file("moved/log"), "");
    fs::remove_all("moved");
    // This removes the link d and not the folder it points to.
    fs::remove("d");
  }
}

// As a file server has one while a client uses the file.
TEST_F(Files, TheCheckedOpenWaitsForALeaseToEnd) {
  const int leased = ::open(folder.write("f", "old").c_str(), O_RDONLY);
  // The usual signal for a lease, SIGIO, would end the process.
  fcntl(leased, F_SETSIG, SIGURG);  // which does nothing
  if (fcntl(leased, F_SETLEASE, F_RDLCK) != 0) GTEST_SKIP() << "no leases on this file system";
  const std::jthread server([&] {
    // Opening for writing conflicts with the read lease, so the open must wait until this close
    // gives the lease up.
    usleep(50'000);
    close(leased);
  });
  EXPECT_EQ(try_checked_open("f", 0), "opened");
}

TEST_F(Files, DescriptorsCreateWithTheirPermissions) {
  // With no mask the bits of the new file are just those the library asked for. Kind 9 gets the
  // same as 0.
  const mode_t mask = umask(0);
  for (const auto& [kind, bits] : {std::pair{0, 0644}, {1, 0660}, {2, 0600}, {9, 0644}}) {
    SlfDescriptor* file = SlfOpen("f", ".", O_RDWR, O_CREAT, SLF_NAMED_FILE, kind, &error, 0);
    char byte;
    EXPECT_EQ(SlfWrite(file, "abc", 3, &error), 3);
    EXPECT_EQ(SlfLseek(file, SEEK_CUR, 2, /*negate=*/1, &error) + SlfFsync(file, &error), 0);
    EXPECT_EQ(SlfRead(file, &byte, 1, &error), 1);
    EXPECT_EQ(byte, 'b');
    SlfClose(file, &error);
    EXPECT_EQ(static_cast<int>(fs::status("f").permissions()), bits);
    // Without the removal the next kind would open this file and keep its bits.
    EXPECT_EQ(SlfRemove("f", nullptr, &error, 0), 0);
  }
  umask(mask);
  EXPECT_EQ(SlfOpen("/dev/null", nullptr, SLF_DIRECT_IO, 0, SLF_NAMED_FILE, 0, &error, 0), nullptr);
  EXPECT_EQ(describe(error), "-14 direct I/O not supported at SlfOpen4");
}

TEST_F(Files, AreMeasuredAndRenamedByName) {
  folder.write("d/f", "12345");
  ub8 size;
  EXPECT_EQ(SlfRename("f", "d", "g", nullptr, &error, 0), 0);
  EXPECT_EQ(SlfStat("g", nullptr, &size, SLF_QUERY_SIZE, &error, 0), 0);
  EXPECT_EQ(size, 5u);
  EXPECT_EQ(SlfStat("g", nullptr, &size, 1, &error, 0), -1);
  EXPECT_EQ(error.code, 0);
  EXPECT_EQ(SlfStat("f", "d", &size, SLF_QUERY_SIZE, &error, 0), -1);
  EXPECT_EQ(describe(error), "-5 stat failed at SlfStat1");

  const ExactBuffer name(SLF_TEMPORARY_NAME_SIZE);
  EXPECT_EQ(SlfTmpnam(name.chars(), &error, 0), 0);
  EXPECT_THAT(name.chars(), testing::StartsWith("/var/tmp//vlm_tfil"));
  EXPECT_FALSE(fs::exists(name.chars()));
}

TEST_F(Files, MappingsArePrivate) {
  folder.write("f", "data");
  folder.write("empty", "");
  const auto map = [&](const char* name, sb4 access, ub4 flags) {
    void* address;
    size_t size;
    SlfMapping* mapping;
    if (SlfMmap(name, nullptr, access, flags, &address, &size, &mapping, 0, &error, 0) != 0) {
      return describe(error);
    }
    if (flags != SLF_MAP_READ_ONLY) *static_cast<char*>(address) = 'D';
    // The file is emptied while mapped. Pages that still belonged to it could no longer be read,
    // so the content survives only if the mapping has its own copy.
    folder.write(name, "");
    const std::string content(static_cast<char*>(address), size);
    return SlfMunmap(mapping, &error) == 0 ? content : describe(error);
  };
  EXPECT_EQ(map("f", 0, SLF_MAP_WRITABLE), "Data");
  folder.write("f", "data");
  EXPECT_EQ(map("f", 0, SLF_MAP_READ_ONLY), "data");
  EXPECT_EQ(map("f", 0, 1), "-9 invalid 'flags' parameter at SlfMmap");
  EXPECT_EQ(map("f", 1, 0), "-9 invalid 'fileAccess' parameter at SlfMmap");
  EXPECT_EQ(map("none", 0, 0), "-5 open failed at SlfMmap");
  EXPECT_EQ(map("empty", 0, 0), "-8 mmap failed at SlfMmap");
}

TEST_F(Files, WithoutMemoryNothingStaysOpen) {
  // The iterator's own descriptor is in both counts, so it cancels out.
  const auto open_descriptors = [] {
    return std::distance(fs::directory_iterator("/proc/self/fd"), {});
  };
  const auto before = open_descriptors();
  // Each round makes another allocation fail, and handles that did not open are still passed to
  // the closes. The sum is 0 once every step has worked, which tells the helper that no failure
  // struck.
  for_each_allocation_failure([&] {
    char name[SLF_TEMPORARY_NAME_SIZE];
    SlfStream* stream = open("f", SLF_WRITE, 0, SlfFopen2);
    SlfDescriptor* file = SlfOpen("f", nullptr, O_RDONLY, 0, SLF_NAMED_FILE, 0, &error, 0);
    SldirHandle* directory = nullptr;
    SldirOpen(".", &directory, &error);
    const int failures = SlfTmpnam(name, &error, 0) + SlfFclose(stream, &error, 0) +
                         SlfClose(file, &error) + SldirClose(&directory, &error);
    EXPECT_FALSE(fs::exists(name));
    return failures == 0;
  });
  EXPECT_EQ(open_descriptors(), before);
}

TEST_F(Files, ADirectoryIsReadWhileItsFilesAreRemoved) {
  for (const char* name : {"a", "b", "c"}) folder.write(name, "");
  SldirHandle* directory;
  SldirEntry entries[6];
  ASSERT_EQ(SldirOpen(folder.path().c_str(), &directory, &error), 0);
  ASSERT_EQ(SldirRead(&directory, entries, 1, &error), 1);
  for (const char* name : {"a", "b", "c"}) fs::remove(name);
  // The order of the entries is open. If the first was a file, both dot entries remain; if it was
  // one of them, only the other does. The removed files must not be returned.
  const bool had_a_file = entries[0].name[0] != '.';
  EXPECT_EQ(SldirRead(&directory, entries, 6, &error), had_a_file ? 2 : 1);  // "." and ".."
  SldirClose(&directory, &error);
}

TEST_F(Files, ADirectoryIsReadInBatches) {
  fs::permissions(folder.write("file", "12345"), fs::perms(04751));
  fs::create_symlink("file", "link");
  mkfifo("pipe", 0600);
  SldirHandle* directory;
  EXPECT_EQ(SldirOpen("none", &directory, &error), SLDIR_NOT_FOUND);
  ASSERT_EQ(SldirOpen(folder.path().c_str(), &directory, &error), 0);
  std::vector<SldirEntry> entries(6);
  ub8 count;
  // Three files and the two dot entries make 5. Counting after the first 3 must not move the
  // reading on: the next batch still brings the other 2.
  EXPECT_EQ(SldirRead(&directory, &entries[0], 3, &error), 3);
  EXPECT_EQ(SldirCount(&directory, &count, &error), 0);
  EXPECT_EQ(count, 5u);
  EXPECT_EQ(SldirRead(&directory, &entries[3], 3, &error), 2);
  EXPECT_EQ(SldirRead(&directory, &entries[5], 1, &error), SLDIR_END);
  SldirClose(&directory, &error);

  using testing::FieldsAre;
  std::map<std::string, std::tuple<ub4, ub8, ub4>> found;
  for (const SldirEntry& entry : entries)
    found[entry.name] = {entry.type, entry.size, entry.permissions};
  EXPECT_THAT(found["file"], FieldsAre(SLDIR_TYPE_FILE, 5, 0751));
  // The size of a link is the length of its target, 4 for file.
  EXPECT_THAT(found["link"], FieldsAre(SLDIR_TYPE_SYMBOLIC_LINK, 4, 0777));
  EXPECT_THAT(found["pipe"], FieldsAre(SLDIR_TYPE_FIFO, 0, 0600));
  EXPECT_EQ(std::get<0>(found[".."]), SLDIR_TYPE_DIRECTORY);
}

TEST_F(Files, OnlyCanonicalPathsPassTheCheck) {
  folder.write("d/f", "");
  fs::create_directory_symlink("d", "way");
  const std::string here = fs::current_path();
  // Doubled and trailing slashes are allowed, but a relative path, a "." part or a link on the way
  // is not. The path through the file f fails because f is no folder.
  const std::pair<std::string, int> cases[] = {{"/", 0},
                                               {"///", 0},
                                               {here + "//d//", 0},
                                               {"d", SLDIR_FAILED},
                                               {here + "/./d", SLDIR_FAILED},
                                               {here + "/way", SLDIR_FAILED},
                                               {here + "/d/f/x", SLDIR_NOT_A_DIRECTORY},
                                               {"", SLDIR_NOT_FOUND},
                                               {std::string(9000, 'x'), SLDIR_NAME_TOO_LONG}};
  for (const auto& [path, result] : cases)
    EXPECT_EQ(SldirPthChk(path.c_str(), &error), result) << path;
}

}  // namespace
}  // namespace tessel::test
