#include <tesselcore/runtime.h>

#include <thread>

#include "diaglog/fixtures.h"

namespace tessel::test {
namespace {

// Segments of 1 KiB make the writers race to create the directory and to rotate, many times a
// second.
TEST(Threads, ShareADirectoryAndLoseNothing) {
  constexpr int kWriters = 4;
  constexpr int kMessages = 150;
  ASSERT_NE(lpminit(), nullptr);
  const TemporaryFolder folder;
  const auto text_of = [](int writer, int index) {
    return std::to_string(writer * kMessages + index);
  };
  {
    std::vector<std::jthread> writers;
    for (int writer = 0; writer < kWriters; ++writer) {
      writers.emplace_back([&, writer] {
        const Context context;
        sldmrepository* repository = nullptr;
        ASSERT_EQ(zirOpen(context, &repository, folder.path().c_str(), "shared", 1, 1 << 20), 0);
        for (int index = 0; index < kMessages; ++index) {
          EXPECT_EQ(context.log(repository, text_of(writer, index)), 0);
        }
        EXPECT_EQ(zirClose(repository), 0);
      });
    }
  }
  const Texts texts = logged_texts(folder.path("shared"));
  EXPECT_EQ(texts.size(), kWriters * kMessages);
  EXPECT_EQ(std::set(texts.begin(), texts.end()).size(), texts.size());
}

}  // namespace
}  // namespace tessel::test
