#include <sys/resource.h>

#include <csetjmp>
#include <csignal>

#include "diaglog/fixtures.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;

// While it lives, writes stop short at this size of a file, and then fail.
class FileSizeLimit {
 public:
  explicit FileSizeLimit(rlim_t bytes) : handler_(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit limit{bytes, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FileSizeLimit() {
    setrlimit(RLIMIT_FSIZE, &before_);
    std::signal(SIGXFSZ, handler_);
  }

 private:
  void (*handler_)(int);
  rlimit before_;
};

class Repository : public testing::Test {
 protected:
  // How many messages it takes until the file grows.
  size_t messages_until_written(const Context& context, sldmrepository* repository) {
    const size_t before = logged_texts(folder_).size();
    size_t count = 0;
    for (; count < 100 && logged_texts(folder_).size() == before; ++count)
      context.log(repository, "x");
    return count;
  }

  // Nothing can be logged while a directory has the file's name.
  void block() { std::filesystem::create_directory(folder_.path("log.xml")); }
  void unblock() { std::filesystem::remove(folder_.path("log.xml")); }

  const TemporaryFolder folder_;
};

TEST_F(Repository, ChecksItsLimitsAndItsPath) {
  const Context context;
  const std::string long_name(1024, 'n');
  // The name of a rotated file takes 18 of the 1024 bytes.
  const std::string longest = std::string(1002 - folder_.path().size(), '/') + "new";
  const std::string too_long = "/" + longest;
  const struct {
    const char* name;
    ub4 bus_stop_kib;
    ub4 expected;
  } cases[] = {{"a", 50, ZIR_BAD_LIMITS},
               {"no/parent", 0, ZIR_DIRECTORY_FAILED},
               {long_name.c_str(), 0, ZIR_PATH_TOO_LONG},
               {too_long.c_str(), 0, ZIR_PATH_TOO_LONG},
               {longest.c_str(), 0, ZIR_OK}};
  sldmrepository* repository = nullptr;
  for (const auto& c : cases) {
    EXPECT_EQ(zirOpen(context, &repository, folder_.path().c_str(), c.name, 100, c.bus_stop_kib),
              c.expected);
    EXPECT_EQ(repository != nullptr, c.expected == ZIR_OK);
  }
  EXPECT_THAT(file_names(folder_.path()), ElementsAre("new"));
  EXPECT_EQ(zirSetMaxSizes(repository, 0, 63), ZIR_BAD_LIMITS);
  EXPECT_EQ(zirGetMaxSegmentSize(repository), 100);
  EXPECT_EQ(zirGetMaxBusStopSize(repository), 640);

  EXPECT_EQ(zirOpen(nullptr, &repository, nullptr, nullptr, 0, 0), ZIR_NULL_POINTER);
  EXPECT_EQ(repository, nullptr);
}

TEST_F(Repository, GathersMessagesByTheSizesOfBufferAndSegment) {
  const struct {
    ub4 buffer_size;
    ub4 segment_kib;
    size_t expected;
  } cases[] = {{0, 0, 17}, {4096, 0, 9}, {0, 2, 5}, {1, 0, 1}};
  for (const auto& c : cases) {
    const Context context(nullptr, c.buffer_size);
    sldmrepository* repository = context.open(folder_, c.segment_kib);
    EXPECT_EQ(messages_until_written(context, repository), c.expected);
    EXPECT_EQ(messages_until_written(context, repository), c.expected);
  }
}

TEST_F(Repository, GathersFewerAfterALongMessage) {
  const Context context;
  sldmrepository* repository = context.open(folder_);
  const std::string text(20000, 'x');  // two doublings
  context.log(repository, text);
  EXPECT_EQ(zirFlush(repository), 0);
  EXPECT_THAT(logged_texts(folder_), ElementsAre(text));
  EXPECT_EQ(messages_until_written(context, repository), 5);
}

TEST_F(Repository, SharesTheBufferWithOthersOfItsContext) {
  const TemporaryFolder other_folder;
  {
    const Context context;
    sldmrepository* first = context.open(folder_);
    sldmrepository* second = context.open(other_folder);
    context.log(first, "a");
    context.log(second, "b");
    context.log(first, "c");
    EXPECT_EQ(zirClose(second), 0);
    context.log(first, "d");
  }
  EXPECT_THAT(logged_texts(folder_), ElementsAre("a", "c", "d"));
  EXPECT_THAT(logged_texts(other_folder), ElementsAre("b"));
}

TEST_F(Repository, KeepsWhatCouldNotBeWritten) {
  const Context context;
  sldmrepository* repository = context.open(folder_, 4);
  block();
  EXPECT_EQ(context.log(repository, "a", true), ZIR_OPEN_FAILED);
  unblock();
  const std::string text(1200, 'b');
  {
    const FileSizeLimit limit(1000);
    EXPECT_EQ(context.log(repository, text, true), ZIR_WRITE_FAILED);
  }
  // Another writer finds no fragment.
  const Context other;
  EXPECT_EQ(other.log(other.open(folder_), "c", true), 0);
  EXPECT_EQ(context.log(repository, "d", true), 0);
  EXPECT_THAT(logged_texts(folder_), ElementsAre("c", "a", text, "d"));
}

TEST_F(Repository, MakesItsDirectoryAgainWhenThatHasVanished) {
  const Context context;
  sldmrepository* repository = context.open(folder_);
  EXPECT_EQ(context.log(repository, "a", true), 0);
  std::filesystem::remove_all(folder_.path());
  EXPECT_EQ(context.log(repository, "b", true), 0);
  EXPECT_THAT(logged_texts(folder_), ElementsAre("b"));
}

TEST_F(Repository, KeepsTheNewestInALongOutageAndSaysHowManyAreMissing) {
  constexpr size_t kMessages = 5000;
  constexpr ub4 kSegmentKib = 16;
  const Context context;
  sldmrepository* repository = context.open(folder_, kSegmentKib, 1 << 20);
  block();
  for (size_t number = 0; number < kMessages; ++number) {
    context.log(repository, std::to_string(number), number % 2 == 0);
  }
  unblock();
  EXPECT_EQ(zirFlush(repository), 0);

  const Texts texts = logged_texts(folder_);
  const size_t kept = texts.size() - 1;
  EXPECT_GT(kept, 500);
  EXPECT_LT(kept, 2000);
  EXPECT_THAT(texts[0], testing::EndsWith(" " + std::to_string(kMessages - kept)));
  EXPECT_EQ(texts[1], std::to_string(kMessages - kept));
  EXPECT_EQ(texts.back(), std::to_string(kMessages - 1));
  for (const std::string& name : file_names(folder_.path())) {
    EXPECT_LE(std::filesystem::file_size(folder_.path(name)) >> 10, kSegmentKib);
  }
  EXPECT_EQ(messages_until_written(context, repository), 17);  // as before
}

TEST_F(Repository, CountsWhatItDropsForAnother) {
  const TemporaryFolder other_folder;
  const Context context;
  sldmrepository* repository = context.open(folder_);
  sldmrepository* other = context.open(other_folder);
  block();
  context.log(repository, "a");
  context.log(repository, "b");
  context.log(other, "c");
  unblock();
  EXPECT_EQ(zirFlush(repository), 0);  // though nothing waits
  EXPECT_THAT(logged_texts(folder_), ElementsAre(testing::EndsWith(" 2")));
  EXPECT_EQ(context.log(repository, "d", true), 0);
  EXPECT_THAT(logged_texts(folder_), ElementsAre(testing::EndsWith(" 2"), "d"));
  EXPECT_THAT(logged_texts(other_folder), ElementsAre("c"));
}

TEST_F(Repository, RotatesAwayWhatAKilledWriterLeft) {
  const Context context;
  for (const char* fragment : {"<MES", "<MESSAGE>\n</MESSAGE>\n<MESSAGE>\n  <HEA"}) {
    folder_.write("log.xml", fragment);
    EXPECT_EQ(context.log(context.open(folder_), "a", true), 0);
    EXPECT_THAT(parse_log(read_file(folder_.path("log.xml")))["MSG_TEXT"], ElementsAre("a"));
  }
  EXPECT_EQ(file_names(folder_.path()).size(), 3);
}

TEST_F(Repository, KeepsNoHalfMessageWhenTheAllocatorJumps) {
  static std::jmp_buf way_out;
  const ldmmemcb memory{[](void* armed, size_t size) {
                          if (*static_cast<bool*>(armed)) std::longjmp(way_out, 1);
                          return std::malloc(size);
                        },
                        [](void*, void* block) { std::free(block); }};
  static bool armed;
  armed = false;
  const Context context(nullptr, 0, &memory, &armed);
  sldmrepository* repository = context.open(folder_);
  const std::string text(10000, 'x');
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  zirSetMessageText(messages[0], text.c_str());
  armed = true;
  if (setjmp(way_out) == 0) zirWrite(repository, messages, 1);
  armed = false;
  EXPECT_EQ(context.log(repository, "a", true), 0);
  EXPECT_THAT(logged_texts(folder_), ElementsAre("a"));
}

TEST_F(Repository, ReportsWhatEndingLoses) {
  ub4 error = 0;
  ldmctx* context = zirInit(&error, nullptr, nullptr, nullptr, nullptr, nullptr, 0, nullptr);
  sldmrepository* repository = nullptr;
  ASSERT_EQ(zirOpen(context, &repository, folder_.path().c_str(), nullptr, 0, 0), 0);
  ldmmsg* messages[] = {zirCreateMsg(context), nullptr};
  zirSetMessageText(messages[0], "lost");
  EXPECT_EQ(zirWrite(repository, messages, 0), 0);
  block();
  EXPECT_EQ(zirTerm(context), ZIR_OPEN_FAILED);
}

TEST_F(Repository, ReportsWhatClosingLoses) {
  const Context context;
  sldmrepository* repository = context.open(folder_);
  context.log(repository, "lost");
  block();
  EXPECT_EQ(zirClose(repository), ZIR_OPEN_FAILED);
  unblock();
  EXPECT_EQ(context.log(context.open(folder_), "next", true), ZIR_OPEN_FAILED);  // not cleared yet
  EXPECT_THAT(logged_texts(folder_), ElementsAre("next"));
}

TEST_F(Repository, WritesALongMessageWithoutMemoryWholeOrNotAtAll) {
  Ration ration;
  const Context context(nullptr, 0, &Ration::kCallbacks, &ration);
  sldmrepository* repository = context.open(folder_, 4);
  const std::string text(10000, 'x');
  context.log(repository, "a");
  ration.left = 0;
  block();
  EXPECT_EQ(context.log(repository, text), ZIR_OPEN_FAILED);
  unblock();
  {
    const FileSizeLimit limit(5000);
    EXPECT_EQ(context.log(repository, text), ZIR_WRITE_FAILED);
  }
  EXPECT_EQ(context.log(repository, text), ZIR_OUT_OF_MEMORY);
  EXPECT_EQ(zirClose(repository), 0);
  EXPECT_THAT(logged_texts(folder_), ElementsAre("a", text, testing::EndsWith(" 2")));
}

}  // namespace
}  // namespace tessel::test
