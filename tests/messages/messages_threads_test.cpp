/*
 * Checks that one handle gives right answers when several threads, or a process and its forked
 * child, look messages up at the same time. Each lookup is compared with a Catalogue that also
 * knows the expected misses.
 */
#include <sys/wait.h>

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
  // Numbers in both catalogues, such as 6, keep the primary entry, as merge() does not replace
  // keys. The fallback status must therefore be set before this.
  primary.messages.merge(fallback.messages);

  Messages messages(folder, german, /*threads=*/true);
  ASSERT_EQ(messages.thread_failure, 0);
  messages.attach_cache(4000, 2000, LMS_CACHE_WHOLE_BLOCKS, false);
  // Declared after messages, so the threads are joined before the handle goes away.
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

TEST(MessagesThreadsTest, AForkedChildAndItsParentShareAHandle) {
  const Locale english;
  const MessageFolder folder;
  Catalogue catalogue;
  catalogue.add(0, 300, 1);
  folder.compile(catalogue.source, english);
  Messages messages(folder, english);
  // Parent and child share one file position after the fork, so lookups must leave it unmoved.
  const off_t position = lseek(messages.handle.primary.source.descriptor, 0, SEEK_CUR);

  const pid_t child = fork();
  bool all_found = true;
  for (ub4 count = 0; count < 2000; ++count) {
    const ub4 number = count * (child == 0 ? 7 : 11) % 300;
    all_found &= messages.find(number) == catalogue.expected(number);
  }
  // Ends the child without running destructors or the remaining tests.
  if (child == 0) _exit(all_found ? 0 : 1);
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_TRUE(all_found);
  EXPECT_EQ(status, 0);
  // On a busy machine the two may not have met.
  EXPECT_EQ(lseek(messages.handle.primary.source.descriptor, 0, SEEK_CUR), position);
}

}  // namespace
}  // namespace tessel::test
