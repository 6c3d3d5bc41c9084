/*
 * Exercises the shared language data list from several threads and from forked children while it
 * is loaded, used and dropped. Barriers make the threads meet at chosen steps, and what they
 * gather is compared once in_threads returns. When the locales are gone, lxlsaved() has to be
 * false. Forked children report through their exit codes.
 */
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <tesselcore/packed_file.h>
#include <tesselcore/threads.h>
#include <unistd.h>

#include <atomic>
#include <barrier>
#include <chrono>
#include <mutex>
#include <set>
#include <vector>

#include "support/fresh_process.h"
#include "support/locale.h"
#include "support/private_data.h"
#include "support/threads.h"

namespace tessel::test {
namespace {

constexpr size_t kThreads = 6;

TEST(ListThreads, AllGetTheSameObjects) {
  std::barrier together(kThreads);
  std::vector<std::vector<const lxdcs*>> seen(kThreads);
  in_threads(kThreads, [&](size_t thread) {
    together.arrive_and_wait();
    const Locale locale("GERMAN_GERMANY.AL32UTF8");
    together.arrive_and_wait();
    ub4 cursor = 0;
    while (const char* name = lxhdata(LX_ITEM_CHARSET, &cursor, locale.glo())) {
      seen[thread].push_back(locale.charset(name));
      EXPECT_STREQ(
          lxhid2name(LX_ITEM_CHARSET, lxhh2ci(seen[thread].back(), locale.glo()), locale.glo()),
          name);
    }
    lxhnd handle;
    EXPECT_NE(lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, locale.glo()), nullptr);
    lxhclrsave();
    // Keeps each thread's locale alive until the others have finished their walk. If an early
    // thread let go, an object might be freed and loaded again elsewhere, and comparing addresses
    // would prove nothing.
    together.arrive_and_wait();
  });
  for (const auto& objects : seen) EXPECT_EQ(objects, seen[0]);
  EXPECT_FALSE(lxlsaved());
}

TEST(ListThreads, TheListComesAndGoesWhileOthersUseIt) {
  in_threads(kThreads, [] {
    for (int round = 0; round < 50; ++round)
      EXPECT_EQ(Locale("FRENCH").item(LX_ITEM_DAY), "dimanche");
  });
  EXPECT_FALSE(lxlsaved());
}

TEST(ListThreads, AChildCanLoadThoughAThreadOfItsParentWasLoading) {
  lxzinit();
  static std::atomic<bool> loading;
  lxlfn table{};
  table.lxlfnlod = [](void* context, const char* name, lxlobl* list, ub2 slot) {
    loading = true;
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // for the fork to begin
    return lxldlod(context, name, list, slot);
  };
  PrivateArea area(lxldini(&table));
  // Building the area may have run the callback already, so the flag is cleared for the loader
  // thread to raise it.
  loading = false;
  std::jthread loader([&] { lxhci2h(LX_CHARSET_AL32UTF8, area.glo()); });
  while (!loading) std::this_thread::yield();
  const pid_t child = fork();
  if (child == 0) {
    alarm(30);  // ends it if it hangs
    // The child has only the thread that called fork(), so a lock left held by the loader would
    // never be released here. A different character set makes the child do a load of its own.
    const bool loaded = lxhci2h(LX_CHARSET_GB18030, area.glo()) != nullptr;
    // With _exit(), the thread sanitizer would miss the thread that only the parent has.
    syscall(SYS_exit_group, loaded ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST_IN_FRESH_PROCESS(ListThreads, ServeUnderALockThatTheHostTakesToFork) {
  HostsForkLock::install();
  lxzinit();
  HostsForkLock::mutex.lock();
  std::jthread forking([] {
    const pid_t child = fork();
    if (child == 0) syscall(SYS_exit_group, lxlsaved());
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  });
  while (!HostsForkLock::is_wanted) std::this_thread::yield();
  // The forking thread now waits for the mutex held here. This call would hang if that thread
  // already held a lock which lxlsaved() needs.
  EXPECT_FALSE(lxlsaved());
  HostsForkLock::mutex.unlock();
}

TEST(ListThreads, InRunMode2EachThreadHasItsOwn) {
  slts_runmode = SLTS_RUN_PER_THREAD;
  std::barrier together(kThreads);
  std::vector<const void*> lists(kThreads);
  in_threads(kThreads, [&](size_t thread) {
    // Looking for packed data would start a core runtime for the thread, which nothing ends.
    lfvinit(LFV_MODE_FILE_SYSTEM);
    EXPECT_FALSE(lxlsaved());
    const Locale locale(".AL32UTF8");
    lists[thread] = locale.glo()->lxgloshr.lxshrrsv;
    EXPECT_EQ(Locale().glo()->lxgloshr.lxshrrsv, lists[thread]);
    // Keeps the lists alive together, so that no address can be reused and the set below counts
    // one per thread.
    together.arrive_and_wait();
  });
  slts_runmode = SLTS_RUN_PER_PROCESS;
  EXPECT_EQ(std::set(lists.begin(), lists.end()).size(), kThreads);
}

}  // namespace
}  // namespace tessel::test
