/*
 * Checks which source answers for a file below the home folder: memory served by a caller's
 * callback, a data library or the disk. serve_nls_below sets the home and then registers the
 * component nls with look_up, which hands out ten bytes; lfvopen, lfvread and the Slf calls then
 * reach them by path. Home and components belong to the process, or to the thread in run mode 2,
 * so the tests that set them each run in a fresh process.
 */
#include <sys/resource.h>
#include <tesselcore/os_calls.h>
#include <tesselcore/os_file.h>
#include <tesselcore/packed_file.h>

#include <fstream>

#include "fixtures.h"
#include "support/fresh_process.h"
#include "support/temporary_folder.h"

namespace {
bool has_no_descriptor_for_libraries = false;
}

// The last descriptor may go just before a library is opened.
void* ssOswDlopen(const char* name, int flags) {
  rlimit limit;
  getrlimit(RLIMIT_NOFILE, &limit);
  // Only the soft limit is lowered. The hard one stays, which is what allows the old value to be
  // restored after the call.
  const rlim_t all = limit.rlim_cur;
  if (has_no_descriptor_for_libraries) limit.rlim_cur = 0;
  setrlimit(RLIMIT_NOFILE, &limit);
  void* library = ss_osw_wdlopen(name, flags);
  limit.rlim_cur = all;
  setrlimit(RLIMIT_NOFILE, &limit);
  return library;
}

namespace tessel::test {
namespace {

constexpr std::string_view kContent = "0123456789";

// Asked with a null path, it gives the names of the zone files instead of a file's bytes. It
// compares in small letters only, so serving /h//NLS/Data/X depends on the layer folding the case
// first.
const void* look_up(const char* path, ub4* size) {
  static const char* const kZoneFiles[] = {"small.dat", "large.dat"};
  if (path == nullptr) return kZoneFiles;
  *size = kContent.size();
  return std::string_view(path).ends_with("/data/x") ? kContent.data() : nullptr;
}

void serve_nls_below(const std::string& home, ub4 flags = 0) {
  // lfvSetOHome stores the home in this variable, so an inherited value is cleared first.
  unsetenv("VELMAR_HOME");
  ASSERT_EQ(lfvSetOHome(home.c_str()), 0);
  ASSERT_EQ(lfvini(LFV_MODE_CALLER, "NLS", "mine", look_up, flags), 0);
}

TEST_IN_FRESH_PROCESS(PackedFiles, OnlyPathsInsideAComponentAreServed) {
  EXPECT_FALSE(lfvIsOHSet());
  serve_nls_below("/h");
  EXPECT_EQ(lfvSetOHome("/ignored"), 0);
  EXPECT_STREQ(getenv("VELMAR_HOME"), "/h");
  // Registering nls a second time reports success but changes nothing: the opens below are still
  // served from memory.
  EXPECT_EQ(lfvini(LFV_MODE_FILE_SYSTEM, "nls", "", nullptr, 0), 0);

  const auto open = [](const std::string& path) {
    SlosError error = {};
    LfvFile* file = lfvopen(path.c_str(), &error, 0);
    EXPECT_EQ(lfvIsVfsMode(path.c_str(), LFV_BY_PATH, 0), file != nullptr || error.code != 0);
    if (file == nullptr) return error.code == 0 ? "not served" : describe(error);
    lfvclose(file);
    return std::string("opened");
  };
  EXPECT_EQ(open("/h//NLS/Data/X"), "opened");
  // In turn: a component without a file, a home that matches only as a string prefix, another
  // home, and a component that nobody registered.
  for (const char* path : {"/h/nls", "/hnls/data/x", "/other/nls/data/x", "/h/ldap/data/x"}) {
    EXPECT_EQ(open(path), "not served") << path;
  }
  EXPECT_EQ(open("/h/nls/y"), "-5 could not find file at lfvopen");
  // From nls on, the path has 1025 characters. Cut to 1023, it would end in /data/x and look_up
  // would wrongly find it.
  EXPECT_EQ(open("/h/nls/" + std::string(1012, 'd') + "/data/xyz"),
            "-5 could not find file at lfvopen");

  lfvinit(LFV_MODE_FILE_SYSTEM);
  EXPECT_TRUE(lfvIsDefault());
  EXPECT_EQ(open("/h/nls/data/x"), "not served");
}

TEST_IN_FRESH_PROCESS(PackedFiles, ReadsAndSeeksStayInsideTheFile) {
  serve_nls_below("/h/");
  SlosError error;
  LfvFile* file = lfvopen("/h/nls/data/x", &error, 0);
  EXPECT_EQ(lfvseek(file, &error, 10, LFV_SEEK_FROM_START), -1);
  EXPECT_EQ(lfvseek(file, &error, 2, LFV_SEEK_FROM_START), 0);
  // In 32 bits, 2 + 4294967295 wraps to 1, which would look like a place inside the file. The
  // refused seek leaves the position at 2, so the next one reaches 6 and 4 bytes remain.
  EXPECT_EQ(lfvseek(file, &error, UINT32_MAX, LFV_SEEK_FROM_POSITION), -1);
  EXPECT_EQ(lfvseek(file, &error, 4, LFV_SEEK_FROM_POSITION), 0);
  char text[11] = {};
  EXPECT_EQ(lfvread(file, text, 10), 4);
  EXPECT_STREQ(text, "6789");
  EXPECT_EQ(lfvread(file, text, 10), LFV_END_OF_FILE);
  EXPECT_EQ(lfvpos(file), 10u);
  lfvclose(file);
}

TEST_IN_FRESH_PROCESS(PackedFiles, FileCallsReadThemAndFallBackToTheDisk) {
  const TemporaryFolder home;
  home.write("nls/loose", "on disk");
  serve_nls_below(home.path(), LFV_MAKE_DEFAULT);
  SlosError error = {};
  const auto read = [&](const char* name, ub4 packed_flags) {
    SlfStream* stream =
        SlfFopen(name, home.path().c_str(), SLF_READ, 0, SLF_NAMED_FILE, &error, packed_flags);
    char text[32] = {};
    if (stream != nullptr) SlfFread(stream, text, sizeof text, &error);
    if (stream != nullptr) SlfFclose(stream, &error, 0);
    return std::string(text);
  };
  EXPECT_EQ(read("nls/data/x", SLF_PACKED), kContent);
  EXPECT_EQ(read("nls/loose", SLF_PACKED), "on disk");
  // No component owns this path. SLF_PACKED_DEFAULT sends it to the one registered with
  // LFV_MAKE_DEFAULT; without that flag only the disk is tried.
  EXPECT_EQ(read("other/data/x", SLF_PACKED | SLF_PACKED_DEFAULT), kContent);
  EXPECT_EQ(error.code, 0);
  EXPECT_EQ(read("other/data/x", SLF_PACKED), "");
  EXPECT_EQ(read("nls/data/x", 0), "");

  void* address;
  size_t size;
  SlfMapping* mapping;
  ASSERT_EQ(SlfMmap("nls/data/x", home.path().c_str(), 0, 0, &address, &size, &mapping, 0, &error,
                    SLF_PACKED),
            0);
  // The mapping is the callback's own memory and no copy, and SlfMunmap refuses it.
  EXPECT_EQ(address, kContent.data());
  EXPECT_EQ(SlfMunmap(mapping, &error), -1);
  EXPECT_THAT(error.call, testing::StartsWith("Currently Ostrel Mode"));
}

TEST_IN_FRESH_PROCESS(PackedFiles, WithoutDataLibrariesTheDiskOrTheCallerServes) {
  char name[6];
  EXPECT_EQ(lfvinit(LFV_MODE_LIBRARY), 0);
  EXPECT_EQ(lfvtyp("tagwork", LFV_BY_COMPONENT, 0), LFV_MODE_FILE_SYSTEM);
  EXPECT_EQ(lfvtyp("mine", LFV_BY_COMPONENT, 0), LFV_MODE_UNKNOWN);
  EXPECT_EQ(lfvTZFileName(name, sizeof name, LFV_ZONE_FILE_SMALL), -1);

  EXPECT_EQ(lfvini(LFV_MODE_LIBRARY, "mine", std::string(32, 'p').c_str(), look_up, 0),
            LFV_ERROR_REFUSED);
  EXPECT_EQ(lfvini(LFV_MODE_LIBRARY, "mine", "Absent", look_up, LFV_MAKE_CALLER_DEFAULT), 0);
  EXPECT_EQ(lfvini(LFV_MODE_LIBRARY, "yours", "Absent", nullptr, 0), 0);
  EXPECT_EQ(lfvtyp("mine", LFV_BY_COMPONENT, 0), LFV_MODE_CALLER);
  // The name comes from look_up's list without its extension: large and a terminator fill the 6
  // bytes exactly.
  EXPECT_EQ(lfvTZFileName(name, sizeof name, LFV_ZONE_FILE_LARGE), 0);
  EXPECT_STREQ(name, "large");
  EXPECT_EQ(lfvTZFileName(name, sizeof name, 3), -1);
}

TEST_IN_FRESH_PROCESS(PackedFiles, ALibraryThatCannotBeOpenedNowIsSoughtAgain) {
  has_no_descriptor_for_libraries = true;
  EXPECT_EQ(lfvini(LFV_MODE_LIBRARY, "mine", "absent", nullptr, 0), LFV_ERROR_NO_MEMORY);
  // The failed attempt must leave no registration behind, or the retry below could not settle on
  // the disk.
  EXPECT_EQ(lfvtyp("mine", LFV_BY_COMPONENT, 0), LFV_MODE_UNKNOWN);
  has_no_descriptor_for_libraries = false;
  EXPECT_EQ(lfvini(LFV_MODE_LIBRARY, "mine", "absent", nullptr, 0), 0);
  EXPECT_EQ(lfvtyp("mine", LFV_BY_COMPONENT, 0), LFV_MODE_FILE_SYSTEM);
}

// With little address space a thread gets no arena of its own, and shares the first. A sanitizer
// reserves too much of it.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
TEST_IN_FRESH_PROCESS(PackedFiles, ALackOfMemoryThatPassedMakesNoLibraryMissing) {
  std::ifstream usage("/proc/self/statm");
  rlim_t pages = 0;
  usage >> pages;
  std::thread([&] {
    rlimit limit;
    getrlimit(RLIMIT_AS, &limit);
    // statm counts pages and the limit counts bytes. The 16 MiB on top are measured from before
    // the thread was made, so its stack uses up part of them.
    limit.rlim_cur = pages * getpagesize() + (16 << 20);
    setrlimit(RLIMIT_AS, &limit);
    EXPECT_EQ(lfvini(LFV_MODE_LIBRARY, "mine", "absent", nullptr, 0), 0);
  }).join();
}
#endif

TEST_IN_FRESH_PROCESS(PackedFiles, InRunMode2EachThreadHasItsOwnComponents) {
  slts_runmode = SLTS_RUN_PER_THREAD;
  serve_nls_below("/h");
  std::thread([] {
    EXPECT_FALSE(lfvIsOHSet() || lfvIsVfsMode("nls", LFV_BY_COMPONENT, 0));
  }).join();
  char name[8];
  lfvpkgname("nls", name, sizeof name);
  EXPECT_STREQ(name, "mine");
}

TEST(PackedFiles, ListsKeepNamesUnique) {
  LfvRecord a = {"a"}, b = {"b"}, capital = {"B"};
  LfvRecord* list = &a;
  LfvRecord* found;
  EXPECT_EQ(lfvtlinsert(list, &b), 0);
  // Inserting ignores case, so B collides with b, while removing compares exactly and does not
  // find B.
  EXPECT_EQ(lfvtlinsert(list, &capital), LFV_LIST_DUPLICATE);
  EXPECT_EQ(lfvtlremove(&list, "B", &found), LFV_LIST_NOT_FOUND);
  EXPECT_EQ(lfvtlremove(&list, "a", &found), 0);
  EXPECT_EQ(found, &a);
  EXPECT_EQ(list, &b);
}

}  // namespace
}  // namespace tessel::test
