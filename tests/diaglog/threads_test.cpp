#include <tesselcore/runtime.h>

#include <thread>

#include "diaglog/fixtures.h"

namespace tessel::test {
namespace {

constexpr int kWriters = 4;
constexpr int kMessages = 150;

// Segments of 1 KiB make the writers race to create the directory, to rotate and to prune, many
// times a second.
Texts race(const TemporaryFolder& folder, ub4 bus_stop_kib) {
  EXPECT_NE(lpminit(), nullptr);
  {
    std::vector<std::jthread> writers;
    for (int writer = 0; writer < kWriters; ++writer) {
      writers.emplace_back([&, writer] {
        const Context context;
        sldmrepository* repository = nullptr;
        ASSERT_EQ(zirOpen(context, &repository, folder.path().c_str(), "shared", 1, bus_stop_kib),
                  0);
        for (int index = 0; index < kMessages; ++index) {
          EXPECT_EQ(context.log(repository, std::to_string(writer * kMessages + index)), 0);
        }
        EXPECT_EQ(zirClose(repository), 0);
      });
    }
  }
  return logged_texts(folder.path("shared"));
}

TEST(Threads, ShareADirectoryAndLoseNothing) {
  const Texts texts = race(TemporaryFolder(), 1 << 20);
  EXPECT_EQ(texts.size(), kWriters * kMessages);
  EXPECT_EQ(std::set(texts.begin(), texts.end()).size(), texts.size());
}

TEST(Threads, KeepTheirDirectoryWithinItsLimit) {
  constexpr ub4 kLimit = 8;
  const TemporaryFolder folder;
  for (int number = 0; number < 40; ++number) {  // a backlog, at which all prune at once
    folder.write("shared/log" + std::to_string(number) + ".xml", std::string(1024, ' '));
  }
  race(folder, kLimit);
  size_t total_kib = 0;
  for (const auto& file : std::filesystem::directory_iterator(folder.path("shared"))) {
    total_kib += file.file_size() >> 10;
  }
  EXPECT_LE(total_kib, kLimit + kWriters);  // each may have been in the middle of a turn
}

}  // namespace
}  // namespace tessel::test
