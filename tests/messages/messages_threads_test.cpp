#include <random>
#include <thread>

#include "catalogue.h"

namespace tessel::test {
namespace {

TEST(MessagesThreadsTest, ShareAHandleItsCacheAndItsFallback) {
  const Locale german("GERMAN_GERMANY.AL32UTF8");
  const MessageFolder folder;
  Catalogue primary;
  Catalogue fallback;
  primary.add(0, 300, 3);
  fallback.add(0, 300, 2);
  folder.compile(primary.source, Locale("GERMAN_GERMANY.ISO-8859-1"));
  folder.compile(fallback.source, Locale());
  for (auto& [number, message] : fallback.messages) message.status = LMS_STATUS_FOUND_IN_FALLBACK;
  primary.messages.merge(fallback.messages);

  Messages messages(folder, german, /*threads=*/true);
  ASSERT_EQ(messages.thread_failure, 0);
  messages.attach_cache(4000, 2000, LMS_CACHE_WHOLE_BLOCKS, false);
  std::vector<std::jthread> threads;
  for (int seed = 0; seed < 4; ++seed) {
    threads.emplace_back([&, seed] {
      std::minstd_rand random(seed + 1);
      for (int count = 0; count < 2000; ++count) {
        const ub4 number = random() % 310;
        ASSERT_EQ(messages.find(number), primary.expected(number));
      }
    });
  }
}

}  // namespace
}  // namespace tessel::test
