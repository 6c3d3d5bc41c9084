#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <tesselcore/os_calls.h>

#include <functional>

#include "diaglog/fixtures.h"
#include "support/fresh_process.h"

namespace {

// While set, it stands in for the library's open().
std::function<int(const char* path, int flags, ub4 permissions)> open_hook;

// How many writes find the disk full.
int refused_writes = 0;

// While set, pauses are only counted.
bool is_impatient = false;
int pauses = 0;

}  // namespace

int nanosleep(const timespec* time, timespec* left) {
  if (!is_impatient) return syscall(SYS_nanosleep, time, left);
  ++pauses;
  return 0;
}

ssize_t write(int descriptor, const void* bytes, size_t size) {
  if (refused_writes == 0) return syscall(SYS_write, descriptor, bytes, size);
  --refused_writes;
  errno = ENOSPC;
  return -1;
}

int ssOswOpen(const char* path, int flags, ub4 permissions) {
  return open_hook ? open_hook(path, flags, permissions) : ss_osw_wopen(path, flags, permissions);
}

namespace tessel::test {
namespace {

using testing::ElementsAre;

class System : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(sldmOpen(&repository_, nullptr, folder_.path().c_str()), 0);
    is_impatient = true;
  }
  void TearDown() override {
    is_impatient = false;
    open_hook = nullptr;
  }

  ub4 write(const std::string& bytes) {
    return sldmWrite(&repository_, bytes.data(), bytes.size());
  }
  std::string content(const char* name) const { return read_file(folder_.path(name)); }

  void add_file(const char* name, size_t size, time_t changed) const {
    const timespec times[] = {{changed, 0}, {changed, 0}};
    utimensat(AT_FDCWD, folder_.write(name, std::string(size, 'x')).c_str(), times, 0);
  }

  const TemporaryFolder folder_;
  sldmrepository repository_{.segment_kib = 64, .bus_stop_kib = 640};
};

TEST_F(System, RotatesAtTheLimitToTheFirstFreeNumber) {
  add_file("log.xml", 65 * 1024 - 2, 1000);
  EXPECT_EQ(write("a"), 0);
  EXPECT_THAT(file_names(folder_.path()), ElementsAre("log.xml"));

  add_file("log.xml", 65 * 1024 - 1, 1000);
  add_file("log1000.xml", 1, 1000);
  add_file("log1001.xml", 2, 1000);
  EXPECT_EQ(write("b"), 0);
  EXPECT_EQ(content("log.xml"), "b");
  EXPECT_EQ(content("log1000.xml") + content("log1001.xml"), "xxx");
  EXPECT_EQ(content("log1002.xml").size(), 65 * 1024 - 1);
  EXPECT_EQ(std::filesystem::status(folder_.path("log.xml")).permissions(),
            std::filesystem::perms{0600});
}

TEST_F(System, PrunesOnlyTheOldestOfItsOwnFiles) {
  for (const char* name :
       {"notes.txt", "log1.xml.bak", "log1a.xml", "blog1.xml", "log2.xml/inner"}) {
    add_file(name, 700 * 1024, 1);
  }
  std::filesystem::create_symlink("notes.txt", folder_.path("log3.xml"));
  add_file("log10.xml", 576 * 1024, 5);  // the clock was set back
  add_file("log8.xml", 1023, 10);
  add_file("log9.xml", 1023, 10);
  EXPECT_EQ(write("a"), 0);
  Texts names = file_names(folder_.path());
  EXPECT_EQ(names.size(), 10);

  add_file("log9.xml", 1024, 10);
  std::filesystem::remove(folder_.path("log.xml"));
  EXPECT_EQ(write("a"), 0);
  std::erase(names, "log8.xml");
  std::erase(names, "log9.xml");
  EXPECT_EQ(file_names(folder_.path()), names);
}

TEST_F(System, PrunesUntilThereIsRoom) {
  for (int number = 100; number < 150; ++number) {
    add_file(("log" + std::to_string(number) + ".xml").c_str(), 64 * 1024, number);
  }
  EXPECT_EQ(write("a"), 0);
  const Texts names = file_names(folder_.path());
  ASSERT_EQ(names.size(), 10);
  EXPECT_EQ(names[1], "log141.xml");
}

TEST_F(System, NumbersFilesInTheirOrderThoughTheClockIsSetBack) {
  add_file("log2000.xml", 576 * 1024, 2000);
  add_file("log99999999999999999999.xml", 1, 1);  // not of this log's making
  add_file("log.xml", 65 * 1024, 1000);
  EXPECT_EQ(write("a"), 0);
  EXPECT_THAT(file_names(folder_.path()),
              ElementsAre("log.xml", "log2001.xml", "log99999999999999999999.xml"));
}

TEST_F(System, WaitsOnceForAnOutageToEnd) {
  const Context context;
  sldmrepository* repository = context.open(folder_);
  const auto pauses_of = [&](int refusals, ub4 expected) {
    refused_writes = refusals;
    pauses = 0;
    EXPECT_EQ(context.log(repository, "a", true), expected);
    refused_writes = 0;
    return pauses;
  };
  for (int outage = 0; outage < 2; ++outage) {
    EXPECT_EQ(pauses_of(3, 0), 3);
    EXPECT_EQ(pauses_of(INT_MAX, ZIR_WRITE_FAILED), 9999);
    EXPECT_EQ(pauses_of(INT_MAX, ZIR_WRITE_FAILED), 0);
    repository = context.open(folder_);
    EXPECT_EQ(pauses_of(INT_MAX, ZIR_WRITE_FAILED), 0);
    EXPECT_EQ(pauses_of(0, 0), 0);
  }
}

TEST_F(System, WaitsOnceAlsoWhileAnotherLogCanBeWritten) {
  const TemporaryFolder other_folder;
  const Context context;
  sldmrepository* repository = context.open(folder_);
  sldmrepository* other = context.open(other_folder);
  open_hook = [&](const char* path, int flags, ub4 permissions) {
    errno = EMFILE;
    return std::string_view(path).starts_with(folder_.path()) ? -1 : open(path, flags, permissions);
  };
  pauses = 0;
  for (int turn = 0; turn < 3; ++turn) {
    EXPECT_EQ(context.log(repository, "a", true), ZIR_OPEN_FAILED);
    context.log(other, "b", true);
    EXPECT_EQ(pauses, 9999);
  }
  EXPECT_EQ(logged_texts(other_folder).size(), 3);
}

TEST_IN_FRESH_PROCESS(DefaultLog, WaitsOnceForAnOutageThoughItsContextEnds) {
  const TemporaryFolder home;
  use_home(home);
  is_impatient = true;
  refused_writes = INT_MAX;
  for (int life = 0; life < 3; ++life) Context().log(nullptr, "a");
  refused_writes = 0;
  EXPECT_EQ(pauses, 9999);
}

TEST_F(System, WaitsForDescriptorsAFileServerAndRoomOnTheDisk) {
  folder_.write("log.xml", "");
  int refusals = 4;
  refused_writes = 3;
  open_hook = [&](const char* path, int flags, ub4) {
    EXPECT_EQ(flags & (O_DSYNC | O_APPEND), O_DSYNC | O_APPEND);
    errno = refusals % 2 == 0 ? EMFILE : EWOULDBLOCK;
    return refusals-- > 0 ? -1 : open(path, flags);
  };
  EXPECT_EQ(write("patience"), 0);
  EXPECT_EQ(content("log.xml"), "patience");
}

TEST_F(System, WritesThroughNothingThatWasPlanted) {
  const std::string victim = folder_.write("victim", "precious");
  const std::string path = folder_.path("log.xml");
  const std::function<int()> plants[] = {
      [&] { return symlink(victim.c_str(), path.c_str()); },
      [&] { return link(victim.c_str(), path.c_str()); },
      [&] { return mkfifo(path.c_str(), 0600); },
      [&] { return chown(folder_.write("log.xml", "").c_str(), geteuid() + 1, -1); }};
  for (const auto& plant : plants) {
    if (plant() != 0) continue;  // only root can give a file away
    EXPECT_EQ(write("a"), ZIR_OPEN_FAILED);
    std::filesystem::remove(path);
  }
  EXPECT_EQ(content("victim"), "precious");
  EXPECT_EQ(write("a"), 0);
}

TEST_F(System, AppendsToTheLogOfTheDirectorysOwner) {
  const std::string path = folder_.write("log.xml", "theirs, ");
  for (const std::string& own : {path, folder_.path()}) {
    if (chown(own.c_str(), geteuid() + 1, -1) != 0) GTEST_SKIP() << "only root can give it away";
  }
  EXPECT_EQ(write("ours"), 0);
  EXPECT_EQ(content("log.xml"), "theirs, ours");
}

TEST_F(System, GoesOnBesideAWriterThatIsStoppedInItsTurn) {
  add_file("log.xml", 1, 1000);
  const int stopped = open(folder_.path("log.xml").c_str(), O_WRONLY | O_APPEND);
  ASSERT_EQ(flock(stopped, LOCK_EX), 0);
  EXPECT_EQ(write("a"), 0);
  EXPECT_EQ(::write(stopped, "rest", 4), 4);
  close(stopped);
  EXPECT_EQ(content("log.xml"), "a");
  EXPECT_EQ(content("log1000.xml"), "xrest");
}

TEST_F(System, KeepsTheFileWhenRotationFails) {
  add_file("log.xml", 65 * 1024, 1000);
  open_hook = [](const char* path, int flags, ub4 permissions) {
    errno = EROFS;
    return (flags & O_CREAT) != 0 ? -1 : open(path, flags, permissions);
  };
  EXPECT_EQ(write("a"), ZIR_ROTATION_FAILED);
  EXPECT_EQ(repository_.descriptor, -1);
  EXPECT_EQ(content("log.xml").size(), 65 * 1024);
}

TEST_F(System, MakesUniqueIds) {
  const Context context;
  char process[8];
  std::snprintf(process, sizeof process, "%04X", getpid() & 0xFFFF);
  const std::string id = static_cast<const char*>(zirCreateInstanceId(context));
  EXPECT_THAT(id, testing::MatchesRegex("[0-9A-F]{12}-" + std::string(process) +
                                        "-E106-[0-9A-F][13579BDF][0-9A-F]{10}"));
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  EXPECT_NEAR(std::stoull(id, nullptr, 16), now / std::chrono::microseconds(1), 60e6);
  EXPECT_NE(static_cast<const char*>(zirCreateInstanceId(context)), id);
}

TEST_F(System, FallsBackOnTheHardwareAddress) {
  open_hook = [](const char*, int, ub4) { return open("/dev/null", O_RDONLY); };
  sldmctx system{};
  ub1 id[SLDM_UID_SIZE];
  EXPECT_EQ(sldmrand(&system, id, sizeof id), SLDM_FAILED);
  const ExactBuffer address(4);
  const ub4 found = sldmhostid(&system, address.data(), address.size());
  ASSERT_EQ(sldmui(&system, id), found);
  if (found != 0) GTEST_SKIP() << "no network interface";
  EXPECT_EQ(id[9] & 0xF, 4);
  EXPECT_EQ(std::string(id + 10, id + 14), address.text());
}

TEST_F(System, LooksUpHosts) {
  char address[64];
  char name[256] = "127.0.0.1";
  EXPECT_EQ(sldmGetHostInfo(name, address, sizeof address, name, sizeof name), 0);
  EXPECT_STREQ(address, "127.0.0.1");
  EXPECT_STRNE(name, address);
  EXPECT_EQ(sldmGetHostInfo("127.0.0.1", address, 4, name, sizeof name), ZIR_HOST_LOOKUP_FAILED);
  EXPECT_EQ(sldmGetHostInfo("", address, sizeof address, name, sizeof name), ZIR_HOST_UNKNOWN);
  EXPECT_EQ(
      sldmGetHostInfo(std::string(257, 'h').c_str(), address, sizeof address, name, sizeof name),
      ZIR_HOST_NAME_TOO_LONG);
}

}  // namespace
}  // namespace tessel::test
