#include <algorithm>
#include <thread>

#include "files.h"

namespace tessel::test {
namespace {

using FileThreadsTest = Files;

TEST_F(FileThreadsTest, ShareAFileAPathAndTheService) {
  constexpr int kRounds = 200;
  lfipath* path = lfimkpth(context, nullptr, folder.path().c_str(), LFI_PATH_DIRECTORY);
  lfifile* log = open(name("log"), LFIOPTY_OUTPUT, LFILRF_WR_ASIS);
  const auto work = [&](const std::string& own) {
    folder.write(own, own);
    for (int round = 0; round < kRounds; ++round) {
      lfiname* named = lfimknam(context, path, own.c_str(), 0, 1);
      lfifile* file = open(named, LFIOPTY_INPUT);
      write(log, read(file) + "\n");
      EXPECT_EQ(lficls(context, file) + lfifno(context, named), 0);
    }
  };
  {
    const std::jthread threads[] = {std::jthread(work, "first"), std::jthread(work, "second"),
                                    std::jthread(work, "third")};
  }
  lficls(context, log);
  const std::vector<std::string> lines = read_all(open(name("log"), LFIOPTY_INPUT));
  for (const char* own : {"first", "second", "third"}) {
    EXPECT_EQ(std::count(lines.begin(), lines.end(), own), kRounds);
  }
}

}  // namespace
}  // namespace tessel::test
