#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <thread>

#include "files.h"

namespace tessel::test {
namespace {

namespace fs = std::filesystem;

constexpr ub2 kFormats[] = {LFIRF_TEXT, LFILRF_WR_ASIS, LFIRF_RECORD, LFIRF_BLOCK};

class OpenTest : public Files {
 protected:
  std::string newest_text() {
    char text[300];
    lemgem(errors, lemged(errors), text, sizeof text);
    lemces(errors);
    return text;
  }
};

TEST_F(OpenTest, OptionsThatConflictAreRefused) {
  constexpr ub2 kIn = LFIOPTY_INPUT;
  constexpr ub2 kOut = LFIOPTY_OUTPUT;
  constexpr ub2 kAppend = LFIOPTY_APPEND;
  constexpr ub2 kRandom = LFIOPTY_RANDOM;
  const struct {
    ub2 type, access, format;
    int error;  // 0: accepted
    ub8 block_size = 0;
  } cases[] = {{kIn, 0, LFIRF_RECORD | LFIRF_TEXT, 126},
               {kIn, 0, LFIRF_BLOCK | LFIRF_TEXT, 0},
               {kUpdate | LFIOPTY_RAW, LFIOPTY_SEQUENTIAL, LFIRF_TEXT, 0, 10000001},
               {kIn, 0, LFIRF_STDSTREAM, 128},
               {kIn, 0, LFIRF_RECORD | LFILRF_RD_ASIS, 111},
               {kIn, 0, LFILRF_FORCE_NL | LFILRF_RD_ASIS, 139},
               {kOut, 0, LFILRF_WR_ASIS | LFILRF_RD_ASIS, 139},
               {kIn, 3, LFIRF_TEXT, 123},
               {kIn, kRandom, 0, 125},
               {0, 0, 0, 131},
               {kIn | kAppend, 0, 0, 114},
               {kIn | LFIOPTY_DIRECT, 0, 0, 148},
               {kIn | LFIOPTY_DIRECT | LFILOPTY_NODIRECT, 0, LFIRF_BLOCK, 139},
               {kIn | LFIOPTY_OVERWRITE | LFIOPTY_PROT, 0, 0, 0},
               {kIn | LFIOPTY_DELETE, 0, 0, 129},
               {kIn, 0, LFILRF_WR_ASIS, 129},
               {kProtect | LFIOPTY_DELETE, 0, 0, 139},
               {kProtect | LFIOPTY_DELETE | LFIOPTY_OVERWRITE, 0, 0, 121},
               {kOut, 0, LFILRF_FORCE_NL, 130},
               {kUpdate | LFIOPTY_PROT, kRandom, LFIRF_RECORD, 134},
               {kUpdate, 0, LFIRF_RECORD, 140},
               {kUpdate | LFIOPTY_DELETE, kRandom, LFIRF_RECORD, 140},
               {kAppend | LFIOPTY_PROT, 0, 0, 114},
               {kAppend | LFIOPTY_DELETE, 0, 0, 114},
               {kAppend, 0, LFILRF_RD_ASIS, 114},
               {kAppend, kRandom, LFIRF_RECORD, 114},
               {kAppend, kRandom, LFIRF_BLOCK, 0},
               {kIn, 0, 0, 0, 10000000},
               {kIn, 0, 0, 132, 10000001}};
  for (const auto& row : cases) {
    lfifile* file =
        lfifini(context, row.type, row.access, row.format, row.block_size, 0, "a long caller text");
    EXPECT_EQ(errors_of(file), row.error ? "LFI-" + std::to_string(row.error) + "*" : "result 0")
        << "row " << &row - cases;
  }
}

TEST_F(OpenTest, TheOpenTypeDecidesWhetherTheFileMustExist) {
  for (const ub2 type : {ub2{LFIOPTY_INPUT}, kUpdate, kProtect, ub2{LFIOPTY_APPEND}}) {
    EXPECT_EQ(errors_of(open(name("f"), type, LFIRF_BLOCK, 0, LFIOPTY_RANDOM)), "LFI-108*");
  }
  for (const ub2 format : kFormats) {
    folder.write("f", "old\n");
    EXPECT_EQ(errors_of(open(name("f"), LFIOPTY_OUTPUT, format)), "LFI-107*");
    lfifile* file = open(name("f"), LFIOPTY_APPEND | LFIOPTY_OVERWRITE, format, 4);
    write(file, format == LFIRF_TEXT ? "new" : "new\n");
    lficls(context, file);
    EXPECT_EQ(content("f"), "old\nnew\n");
    lficls(context, open(name("f"), kReplace, format));
    EXPECT_EQ(content("f"), "");
  }
}

TEST_F(OpenTest, AnObjectAndANameServeOneUseAtATime) {
  lfiname* named = name("f");
  lfifile* file = lfilini(context, LFIOPTY_INPUT, 0, 0, 0, 0, nullptr);
  EXPECT_EQ(errors_of(lfiopn(context, file, named)), "LFI-108*");
  EXPECT_EQ(read(file), "LFI-100*");
  folder.write("f", "");
  EXPECT_EQ(lfiopn(context, file, named), 0);
  EXPECT_EQ(errors_of(lfiopn(context, file, name("f"))), "LFI-109*");
  EXPECT_EQ(errors_of(open(named, LFIOPTY_INPUT)), "LFI-109*");
  EXPECT_EQ(errors_of(write(file, "x")), "LFI-101*");
  EXPECT_EQ(errors_of(lfiflu(context, file)), "LFI-137*");
  EXPECT_EQ(read(open(name("g"), LFIOPTY_OUTPUT)), "LFI-104*");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(errors_of(lfiabt(context, file)), "LFI-119 LFI-116 LFI-3/7*");

  program->active = 0;
  EXPECT_EQ(errors_of(lficls(context, nullptr)), "");
}

TEST_F(OpenTest, NothingThatAppearsAfterTheSearchIsWrittenThrough) {
  const std::string victim = folder.write("victim", "precious");
  const std::string path = folder.path("f");
  const std::pair<std::function<void()>, const char*> plants[] = {
      {[&] { fs::create_symlink(victim, path); }, "lstat"},
      {[&] { fs::create_hard_link(victim, path); }, "lstat"}};
  for (const ub2 format : {LFIRF_TEXT, LFIRF_BLOCK}) {
    for (const auto& [plant, check] : plants) {
      faults.before_open = plant;
      EXPECT_EQ(errors_of(open(name("f"), LFIOPTY_OUTPUT, format)), "LFI-107*");
      EXPECT_EQ(errors_of(open(name("f"), kReplace | LFIOPTY_NOLINK, format)), "LFI-1509*");
      fs::remove(path);
      faults.before_open = plant;
      EXPECT_EQ(open(name("f"), kReplace | LFIOPTY_NOLINK, format), nullptr);
      EXPECT_THAT(newest_text(), testing::HasSubstr(check));
      fs::remove(path);
    }
  }
  folder.write("f", "swapped");
  faults.before_open = [&] { fs::rename(victim, path); };
  EXPECT_EQ(errors_of(open(name("f"), kReplace | LFIOPTY_NOLINK)), "LFI-1509*");
  EXPECT_EQ(content("f"), "precious");
  EXPECT_NE(open(name("f"), kReplace | LFIOPTY_NOLINK), nullptr);
  EXPECT_EQ(content("f"), "");
}

TEST_F(OpenTest, OptionsReachTheSystem) {
  for (const ub2 format : kFormats) {
    open(name("f"), kReplace | LFIOPTY_SYNC | LFIOPTY_CLOEXEC, format);
    EXPECT_EQ(faults.last_open_flags & (O_SYNC | O_CLOEXEC), O_SYNC | O_CLOEXEC);
  }
  write(open(name("f"), kReplace | LFIOPTY_DIRECT, LFIRF_BLOCK), "at once");
  EXPECT_EQ(content("f"), "at once");
  EXPECT_EQ(errors_of(open(name("no/f"), kReplace, LFIRF_BLOCK)), "LFI-1509*");
  EXPECT_EQ(errors_of(open(name("no/f"), kReplace | LFIOPTY_DIRECT, LFIRF_BLOCK)), "LFI-1517*");
  EXPECT_EQ(errors_of(open(name("no/f"), kReplace)), "LFI-1517*");
}

TEST_F(OpenTest, ARealPathGoesThroughNoLink) {
  folder.write("real/f", "");
  fs::create_directory_symlink(folder.path("real"), folder.path("link"));
  const auto outcome = [&](const char* text) {
    const std::string path = fs::canonical(folder.path()).string() + text;
    return errors_of(
        open(lfimknam(context, nullptr, path.c_str(), 0, 1), kReplace | LFIOPTY_REALPATH));
  };
  EXPECT_EQ(outcome("/real//f"), "result 0");
  EXPECT_EQ(outcome("/link/f"), "LFI-1509*");
  EXPECT_EQ(outcome("/real/../real/f"), "LFI-1509*");
  open(name("none/f"), kReplace | LFIOPTY_REALPATH);
  EXPECT_EQ(lemgia(errors, 1), 5);
}

TEST_F(OpenTest, AFolderSwappedAfterTheCheckIsNotEntered) {
  folder.write("victims/f", "precious");
  const std::string real = fs::canonical(folder.path());
  for (const ub2 links : {ub2{LFIOPTY_REALPATH}, ub2{LFIOPTY_REALPATH | LFIOPTY_NOLINK}}) {
    folder.write("d/f", "old");
    faults.before_open = [&] {
      fs::rename(real + "/d", real + "/moved");
      fs::create_directory_symlink("victims", real + "/d");
    };
    lfiname* named = lfimknam(context, nullptr, (real + "/d/f").c_str(), 0, 1);
    EXPECT_EQ(errors_of(open(named, kReplace | links)), "result 0");
    EXPECT_EQ(content("victims/f") + content("moved/f"), "precious");
    fs::remove_all(real + "/moved");
    fs::remove(real + "/d");
  }
}

// A folder in which everybody may write, as another user sees it.
class AsNobody {
 public:
  explicit AsNobody(const TemporaryFolder& folder) {
    chmod(folder.path().c_str(), 0777);
    EXPECT_EQ(setegid(kNobody), 0);
    EXPECT_EQ(seteuid(kNobody), 0);
  }
  ~AsNobody() {
    EXPECT_EQ(seteuid(0), 0);
    EXPECT_EQ(setegid(0), 0);
  }

 private:
  static constexpr id_t kNobody = 65534;
};

TEST_F(OpenTest, AProtectedFileOpensToNobodyNew) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  struct stat status;
  const auto replace = [&] {
    lfifile* file = open(name("f"), kProtect);
    write(file, "new");
    EXPECT_EQ(lficls(context, file), 0);
    EXPECT_EQ(stat(folder.path("f").c_str(), &status), 0);
    return status.st_mode & 0777;
  };
  const std::string path = folder.write("f", "old");
  chmod(path.c_str(), 0640);
  ASSERT_EQ(chown(path.c_str(), 12, 34), 0);
  EXPECT_EQ(replace(), 0640u);
  EXPECT_EQ(status.st_uid * 100 + status.st_gid, 1234u);

  chmod(path.c_str(), 0664);
  const AsNobody nobody(folder);
  EXPECT_EQ(replace(), 0644u);
}

TEST_F(OpenTest, ProtectionReplacesTheFileBehindALink) {
  folder.write("real/f", "old");
  fs::create_symlink("real/f", folder.path("f"));
  lfifile* file = open(name("f"), kProtect);
  write(file, "new");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_TRUE(fs::is_symlink(folder.path("f")));
  EXPECT_EQ(content("real/f"), "new\n");
}

TEST_F(OpenTest, AProtectedFileIsFoundAfterAChangeOfFolder) {
  folder.write("f", "old");
  const fs::path former = fs::current_path();
  fs::current_path(folder.path());
  lfifile* file = open(lfimknam(context, nullptr, "f", 0, 1), kProtect);
  fs::current_path(former);
  write(file, "new");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(content("f"), "new\n");
  EXPECT_FALSE(exists("f.temp"));
}

TEST_F(OpenTest, AProtectedFileIsReplacedByTheCloseAlone) {
  chmod(folder.write("f", "old").c_str(), 0660);
  folder.write("f.temp", "someone else's");
  fs::create_symlink(folder.path("victim"), folder.path("f.temp1"));
  for (const auto& [end, outcome] : {std::pair{&lfiabt, "old"}, std::pair{&lficls, "new\n"}}) {
    lfifile* file = open(name("f"), kProtect);
    write(file, "new");
    EXPECT_EQ(content("f") + content("f.temp2"), "oldnew\n");
    EXPECT_EQ(end(context, file), 0);
    EXPECT_EQ(content("f"), outcome);
    EXPECT_EQ(permissions("f"), 0660);
    EXPECT_FALSE(exists("f.temp2") || exists("victim"));
  }
  EXPECT_EQ(content("f.temp"), "someone else's");

  lfifile* unprotected = open(name("f"), kReplace, LFIRF_BLOCK);
  write(unprotected, "stays");
  EXPECT_EQ(lfiabt(context, unprotected), 0);
  EXPECT_EQ(content("f"), "stays");
}

TEST_F(OpenTest, ProtectionReplacesNoPipeOrDevice) {
  ASSERT_EQ(mkfifo(folder.path("pipe").c_str(), 0600), 0);
  EXPECT_EQ(errors_of(open(name("pipe"), kProtect)), "LFI-107*");
  EXPECT_TRUE(fs::is_fifo(folder.path("pipe")));
  EXPECT_FALSE(exists("pipe.temp"));
}

TEST_F(OpenTest, AProtectedFileSurvivesEveryFault) {
  enum Fault { kDiskFullForAWhile, kDiskFullAtClose, kClose, kRename };
  folder.write("f", "old");
  for (const ub2 format : kFormats) {
    for (const Fault fault : {kDiskFullForAWhile, kDiskFullAtClose, kClose, kRename}) {
      lfifile* file = open(name("f"), kProtect, format, 10);
      std::optional<FullDisk> disk;
      if (fault <= kDiskFullAtClose) disk.emplace(5);
      faults = {.close_fails = fault == kClose, .rename_fails = fault == kRename};
      bool has_failed = write(file, format == LFIRF_TEXT ? "123456789" : "123456789\n") < 0;
      if (fault == kDiskFullForAWhile) {
        has_failed |= lfiflu(context, file) != 0;
        disk.reset();
      }
      const sword closed = lficls(context, file);
      disk.reset();
      SCOPED_TRACE(std::to_string(format) + " with fault " + std::to_string(fault));
      EXPECT_TRUE(has_failed || fault != kDiskFullForAWhile);
      EXPECT_THAT(errors_of(closed),
                  testing::StartsWith(fault == kRename ? "LFI-1500" : "LFI-116"));
      EXPECT_EQ(content("f"), "old");
      EXPECT_FALSE(exists("f.temp"));
    }
  }
}

TEST_F(OpenTest, AProtectedFileIsNoLinkAndLacksNoLine) {
  const std::string file = folder.write("f", "old");
  for (const ub2 format : {ub2{LFIRF_TEXT}, ub2{LFILRF_WR_ASIS}}) {
    lfifile* output = open(name("f"), kProtect | LFIOPTY_NOLINK, format, 10);
    EXPECT_EQ(write(output, std::string(2000, 'x')), LFI_FAILED);
    EXPECT_EQ(lficls(context, output), LFI_FAILED);
    EXPECT_EQ(content("f"), "old");
  }
  take_errors();
  fs::create_symlink(file, folder.path("soft"));
  EXPECT_EQ(errors_of(open(name("soft"), kProtect | LFIOPTY_NOLINK)), "LFI-1509*");
  fs::create_hard_link(file, folder.path("hard"));
  EXPECT_EQ(errors_of(open(name("hard"), kProtect | LFIOPTY_NOLINK)), "LFI-1509*");
}

TEST_F(OpenTest, MessagesNameTheCause) {
  open(name("no/f"), kReplace | LFIOPTY_REALPATH);
  EXPECT_THAT(newest_text(), testing::HasSubstr("Path does not exist"));
  open(name("no/f"), kReplace, LFIRF_BLOCK);
  EXPECT_THAT(newest_text(), testing::HasSubstr("fopen() failed, No such file"));
  lfimkpth(context, nullptr, ":", LFI_PATH_LIST);
  EXPECT_THAT(newest_text(), testing::HasSubstr("slfimp"));
}

TEST_F(OpenTest, ABlockFileForAppendingStandsAtItsEnd) {
  folder.write("f", "12345");
  ub8 position = 0;
  EXPECT_EQ(lfitell(context, open(name("f"), LFIOPTY_APPEND, LFIRF_BLOCK), &position), 0);
  EXPECT_EQ(position, 5);
}

TEST_F(OpenTest, AWriteBeyondACutRecordKeepsItsBytes) {
  folder.write("f", "AAAABBBBcc");
  lfifile* file = open(name("f"), kUpdate, LFIRF_RECORD, 4, LFIOPTY_RANDOM);
  EXPECT_EQ(read(file, 4), "AAAA");
  EXPECT_EQ(lfilsek(context, file, 3), 0);
  write(file, "DDDD");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(content("f"), std::string("AAAABBBBcc\0\0DDDD", 16));
}

TEST_F(OpenTest, AForkedReaderTakesNothingFromItsParent) {
  for (const ub2 format : {LFIRF_TEXT, LFIRF_RECORD, LFIRF_BLOCK}) {
    lfifile* file = open_content("abc\n", format, 4);
    const pid_t child = fork();
    if (child == 0) _exit(read(file).starts_with("abc") ? 0 : 1);
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_THAT(read(file), testing::StartsWith("abc"));
  }
}

TEST_F(OpenTest, TheEndOfTheRuntimeCommitsWhatIsLeftOpen) {
  lpmctx* runtime = lpmprinit();
  context = runtime->files->context;
  folder.write("f", "old");
  write(open(name("f"), kProtect, LFILRF_WR_ASIS), "new");
  EXPECT_EQ(lpmprterm(runtime), 0);
  EXPECT_EQ(content("f"), "new\n");
}

TEST_F(OpenTest, TheEndOfTheServiceSavesOtherFilesThanTheOneThatFails) {
  lpmctx process = *context->owner;
  ASSERT_EQ(lfirist(&process, nullptr, LPM_SERVICE_START), 0);
  context = process.files->context;
  lfifile* first = open(name("first"), LFIOPTY_OUTPUT, LFILRF_WR_ASIS);
  lfifile* full = open(lfimknam(context, nullptr, "/dev/full", 0, 0), kReplace, LFIRF_BLOCK);
  lfifile* last = open(name("last"), LFIOPTY_OUTPUT, LFILRF_WR_ASIS);
  for (lfifile* file : {first, full, last}) write(file, "text");
  EXPECT_EQ(lfirist(&process, nullptr, LPM_SERVICE_STOP), -1);
  EXPECT_EQ(content("first") + content("last"), "text\ntext\n");
}

TEST_F(OpenTest, CreatesEmptyFiles) {
  const std::string path = folder.path("f");
  lficreation creation = {
      .name = path.c_str(), .extension = LFI_EXTENSION_DAT, .permissions = 0400};
  EXPECT_EQ(lficrtwp(context, &creation), 0);
  EXPECT_EQ(permissions("f.dat"), 0400);
  EXPECT_EQ(errors_of(lficrt(context, &creation)), "LFI-133*");
  creation.extension = LFI_EXTENSION_LOG;
  const ExactBuffer without_permissions(
      std::string(reinterpret_cast<char*>(&creation), offsetof(lficreation, permissions)));
  EXPECT_EQ(lficrt(context, reinterpret_cast<lficreation*>(without_permissions.data())), 0);
  EXPECT_EQ(permissions("f.log") & 0600, 0600);
  const lfishortcreation short_creation = {.name = path.c_str()};
  EXPECT_EQ(lficr(context, &short_creation), 0);
  EXPECT_EQ(content("f"), "");
  creation.name = "/no/such/folder";
  EXPECT_EQ(errors_of(lficrt(context, &creation)), "LFI-133 LFI-1517*");
}

TEST_F(OpenTest, ErrorsReadAsSentences) {
  open(name("gone.txt"), LFIOPTY_INPUT);
  EXPECT_EQ(newest_text(),
            "LFI-00108: the file \"gone\" (extension \"txt\") must exist to be opened in this way");
  lfifini(context, LFIOPTY_INPUT, 0, 0, 20000000, 0, nullptr);
  EXPECT_EQ(newest_text(), "LFI-00132: the block size 20000000 is above the maximum of 10000000");
  lfimkpth(context, nullptr, "NO_SUCH", LFI_PATH_VARIABLE);
  EXPECT_EQ(newest_text(), "LFI-00003: internal error 4 in the file layer");
  open(name("no/f"), kReplace);
  EXPECT_EQ(newest_text(), "LFI-01517: system error 2: the file could not be opened");
}

sigjmp_buf landing;

// As a signal's handler may do while `work` waits for the system.
template <typename Work>
void jump_out_of(Work work) {
  faults.before_open = faults.before_transfer = [] { siglongjmp(landing, 1); };
  if (sigsetjmp(landing, 1) == 0) work();
  faults = {};
}

TEST_F(OpenTest, AJumpOutOfAnOperationLeavesItsFilesUsable) {
  std::thread([] {}).join();  // files are locked from now on
  for (const ub2 format : {LFIRF_TEXT, LFILRF_FORCE_NL, LFIRF_RECORD, LFIRF_BLOCK}) {
    char out[4];
    lfifile* file = open_content("one\n", format, sizeof out);
    jump_out_of([&] { lfird(context, file, out, sizeof out); });
    EXPECT_EQ(read(file, sizeof out).substr(0, 3), "one");
  }

  lfiname* named = name("log");
  lfifile* log = lfifini(context, LFIOPTY_OUTPUT, 0, LFILRF_WR_ASIS, 0, 0, nullptr);
  jump_out_of([&] { lfiopn(context, log, named); });
  EXPECT_EQ(lfiopn(context, log, named), 0);
  write(log, "one\n");
  jump_out_of([&] { lfiflu(context, log); });
  EXPECT_EQ(write(log, "two\n"), 4);
  EXPECT_EQ(lficls(context, log), 0);
  EXPECT_EQ(content("log"), "two\n");
}

TEST_F(OpenTest, AThreadThatIsCancelledBeforeItClosesAFileLeavesItToOthers) {
  lfifile* log = open(name("log"), LFIOPTY_OUTPUT, LFILRF_WR_ASIS);
  write(log, "one\n");
  std::thread([&] {
    pthread_cancel(pthread_self());
    lficls(context, log);
  }).join();
  EXPECT_EQ(lficls(context, log), 0);
  EXPECT_EQ(content("log"), "one\n");
}

}  // namespace
}  // namespace tessel::test
