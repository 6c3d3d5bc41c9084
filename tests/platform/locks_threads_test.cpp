/*
 * Checks the thread context, the mutexes, the condition variable and the read-write lock, both by
 * their return values and by letting threads compete for them. The competing threads change plain
 * integers under the lock, so a lock that let two in at once could show up as a wrong total. Tests
 * that depend on the context's count or change process-wide state run in a fresh process, and the
 * others clean up what they set up.
 */
#include <tesselcore/locks.h>

#include <atomic>
#include <csignal>

#include "fixtures.h"
#include "support/fresh_process.h"
#include "support/host_allocator.h"
#include "support/threads.h"

namespace tessel::test {
namespace {

TEST_IN_FRESH_PROCESS(ThreadContext, LivesAsLongAsItsReferences) {
  const HostAllocator allocator;
  sltsctx* context = sltsini();
  EXPECT_EQ(allocator.requests(), 0u);  // so that a host's allocator may be the one who asks
  EXPECT_EQ(sltsini(), context);
  EXPECT_EQ(sltster(context), 0);
  EXPECT_EQ(sltster(context), 0);
  EXPECT_EQ(sltster(context), -1);

  // The last reference is gone, so this call would have to make a new context, which it must
  // refuse in this mode and status. Neither variable is set back.
  slts_runmode = SLTS_RUN_PER_THREAD;
  slts_set_running_status(SLTS_STATUS_ENDING);
  EXPECT_EQ(sltsini(), nullptr);
}

TEST(ThreadContext, ThreadsMayRaceToMakeAndFreeIt) {
  int total = 0;
  in_threads(4, [&] {
    for (int round = 0; round < 2000; ++round) {
      const Context context;
      // Odd rounds lock and unlock by one pair of names and even rounds by the other. Both guard
      // the same total, so 4 times 2000 rounds give 8000 only if the two pairs exclude each other.
      const bool by_older_name = round % 2 != 0;
      (by_older_name ? sltsrsa : sltspla)(context);
      ++total;
      (by_older_name ? sltsrsr : sltsplr)(context);
    }
  });
  EXPECT_EQ(total, 8000);
}

TEST_IN_FRESH_PROCESS(ThreadContext, RaisesDeferredSignalsWhenTheCountReturnsToZero) {
  static volatile std::sig_atomic_t raised = 0;
  std::signal(SIGUSR1, [](int) { raised = raised + 1; });
  // The bit's position is the signal's number. The first sltspin() must hold the signal back while
  // the count is 1, the second raises it, and the third must find nothing pending.
  sslss_sig_pending_ = 1 << SIGUSR1;
  sslss_async_call_cnt_ = 1;
  sltspin();
  EXPECT_EQ(raised, 0);
  sslss_async_call_cnt_ = 0;
  sltspin();
  sltspin();
  EXPECT_EQ(raised, 1);
}

TEST(Locks, SetUpsLeaveNothingBehindWithoutMemory) {
  for_each_allocation_failure([] {
    sltsmx mutex;
    sltspc condition;
    sltsps semaphore;
    SltsPr lock;
    const int failures = sltsmxi(nullptr, &mutex) + sltspcinit(nullptr, &condition) +
                         sltspsinit(nullptr, &semaphore, 0) + SltsPrInit(nullptr, &lock);
    // Everything is destroyed even if its set-up failed, so a failed set-up must leave an object
    // that its destroy function can take.
    sltsmxd(nullptr, &mutex);
    sltspcdestroy(nullptr, &condition);
    sltspsdestroy(nullptr, &semaphore);
    SltsPrDestroy(nullptr, &lock);
    return failures == 0;
  });
}

TEST(Mutex, AFirstUseMutexIsMadeOnce) {
  static SltsFirstUseMutex mutex;
  int total = 0;
  in_threads(4, [&] {
    for (int round = 0; round < 1000; ++round) {
      // The threads race to the first use of a mutex that nobody has set up. A nonzero result
      // means that the attempt did not get it, and sltsima() then waits for it.
      if (sltsimt(&mutex) != 0) sltsima(&mutex);
      ++total;
      sltsimr(&mutex);
    }
  });
  EXPECT_EQ(total, 4000);
}

TEST(Mutex, WhileHeldItRefusesOthersAndRunsItsCallback) {
  std::atomic<int> calls = 0;
  sltsmx mutex;
  sltsmdi(
      nullptr, &mutex, [](void* count) { return ++*static_cast<std::atomic<int>*>(count); },
      &calls);
  EXPECT_EQ(sltsmda(nullptr, &mutex), 1);
  std::thread([&] {
    EXPECT_EQ(sltsmdt(nullptr, &mutex), -1);
    // A refused destroy must leave the mutex usable, since the timed attempt and the holder's
    // release still follow.
    EXPECT_EQ(sltsmxd(nullptr, &mutex), SLTS_HELD);
    SlosError error;
    EXPECT_EQ(sltsmdta(&error, nullptr, &mutex, 5), SLTS_TIMED_OUT);
    EXPECT_EQ(describe(error), "-2 pthread_mutex_timedlock at sltsmnta_2");
    EXPECT_STREQ(error.other_info, "Lock Acquire Timed-out");
  }).join();
  EXPECT_EQ(sltsmdr(nullptr, &mutex), 0);
  EXPECT_EQ(calls, 3);
  EXPECT_EQ(sltsmxd(nullptr, &mutex), 0);
}

TEST(Condition, TimesOutOrIsSignalled) {
  sltsmx mutex;
  sltspc condition;
  sltsps go;
  sltsmxi(nullptr, &mutex);
  sltspcinit(nullptr, &condition);
  // Starts at 0, so the helper cannot signal before the first timed wait has run out.
  sltspsinit(nullptr, &go, 0);
  bool ready = false;
  std::thread helper([&] {
    sltspswait(nullptr, &go);
    sltsmna(nullptr, &mutex);
    ready = true;
    sltspcbroadcast(nullptr, &condition);
    sltsmnr(nullptr, &mutex);
  });
  sltsmna(nullptr, &mutex);
  EXPECT_EQ(sltspctimewait(nullptr, &condition, &mutex, 5), SLTS_TIMED_OUT);
  // Posted with the mutex held. The helper gets the mutex only once the next wait gives it up, so
  // its broadcast cannot come too early.
  sltspspost(nullptr, &go);
  while (!ready) EXPECT_EQ(sltspctimewait(nullptr, &condition, &mutex, 99'999), 0);
  sltsmnr(nullptr, &mutex);
  helper.join();
  EXPECT_EQ(sltspsdestroy(nullptr, &go) + sltspcdestroy(nullptr, &condition), 0);
  sltsmxd(nullptr, &mutex);
}

TEST(Condition, AWaiterGivesUpItsMutexUntilItIsSignalled) {
  sltsmx mutex;
  sltspc condition;
  sltsmxi(nullptr, &mutex);
  sltspcinit(nullptr, &condition);
  bool ready = false;
  // Taken before the helper starts, so ready is still false at the first check. The helper can
  // only go on if the wait releases the mutex.
  sltsmna(nullptr, &mutex);
  std::thread helper([&] {
    sltsmna(nullptr, &mutex);
    ready = true;
    EXPECT_EQ(sltspcsignal(nullptr, &condition), 0);
    sltsmnr(nullptr, &mutex);
  });
  while (!ready) EXPECT_EQ(sltspcwait(nullptr, &condition, &mutex), 0);
  sltsmnr(nullptr, &mutex);
  helper.join();
  sltspcdestroy(nullptr, &condition);
  sltsmxd(nullptr, &mutex);
}

TEST(ReadWriteLock, ReadersNeverSeeHalfAWrite) {
  SltsPr lock;
  SltsPrInit(nullptr, &lock);
  EXPECT_EQ(SltsPrUnlock(nullptr, &lock), SLTS_NOT_OWNER);
  int first = 0;
  int second = 0;
  in_threads(4, [&] {
    for (int round = 0; round < 300; ++round) {
      SltsPrWrite(nullptr, &lock);
      ++first;
      // Invites other threads to run between the two increments, when a reader let in by mistake
      // would see first one ahead of second.
      sltstyield(nullptr);
      ++second;
      SltsPrUnlock(nullptr, &lock);
      SltsPrRead(nullptr, &lock);
      EXPECT_EQ(first, second);
      SltsPrUnlock(nullptr, &lock);
    }
  });
  EXPECT_EQ(second, 1200);
  SltsPrDestroy(nullptr, &lock);
}

}  // namespace
}  // namespace tessel::test
