/*
 * Checks mutexes, conditions, read-write locks and semaphores that refuse misuse, count their
 * waiters and can be searched for deadlocks. The tests start threads and use has_waiters to see
 * that one is really blocked before they take the next step, so the order does not hang on sleeps.
 * name_of writes an object the way the reports do, which lets a test compare a whole cycle as
 * text. Threads are joined before the locks they use are destroyed.
 */
#include <tesselcore/checked_locks.h>

#include <atomic>
#include <latch>

#include "fixtures.h"
#include "support/host_allocator.h"
#include "support/temporary_folder.h"
#include "support/threads.h"

namespace tessel::test {
namespace {

using testing::HasSubstr;

// The cast keeps the low 32 bits and the stream adds neither 0x nor leading zeros, so
// 0x7f0000001234 becomes 1234.
std::string name_of(const void* handle) {
  std::ostringstream text;
  text << std::hex << static_cast<unsigned>(reinterpret_cast<uintptr_t>(handle));
  return text.str();
}

// Waits until exactly count threads are queued on the object. Starting a thread does not mean that
// it has blocked yet, so a test must pass here before it wakes or releases anything.
bool has_waiters(const void* handle, ub4 kind, int count) {
  return eventually([=] { return sltskgwcount(handle, kind) == count; });
}

TEST(CheckedLocks, AMutexRefusesMisuse) {
  const Context context;
  sltsmx mutex;
  ASSERT_EQ(sltskminit(context, &mutex), 0);
  sltskmacq(context, &mutex);
  testing::internal::CaptureStdout();
  // The second acquire by the same thread only prints an error. It neither blocks nor nests, which
  // is why the one release further down is enough for the destroy to succeed.
  sltskmacq(context, &mutex);
  std::thread([&] {
    sltskmrel(context, &mutex);
    EXPECT_EQ(sltskmtacq(context, &mutex), -1);
    SlosError error;
    EXPECT_EQ(sltskmtimacq(&error, context, &mutex, 5), SLTS_TIMED_OUT);
    EXPECT_STREQ(error.other_info, "Conditional Wait Timed-out");
  }).join();
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Error: Thread is acquiring object it holds: -6\n"
            "Error: Thread is releasing object it doesn't hold: -7\n");
  EXPECT_EQ(sltskmdes(context, &mutex), SLTS_HELD);
  sltskmrel(context, &mutex);
  EXPECT_EQ(sltskmdes(context, &mutex), 0);
  EXPECT_EQ(sltskmtacq(context, &mutex), -1);
}

TEST(CheckedLocks, AConditionWakesOneOrAll) {
  const Context context;
  sltsmx mutex;
  sltskc condition;
  sltskminit(context, &mutex);
  sltskcinit(context, &condition);
  sltskcsignal(context, &condition);  // nobody waits, so it is lost
  std::vector<std::jthread> waiters;
  for (int count = 0; count < 3; ++count) {
    waiters.emplace_back([&] {
      sltskmacq(context, &mutex);
      EXPECT_EQ(sltskcwait(context, &condition, &mutex), 0);
      sltskmrel(context, &mutex);
    });
  }
  ASSERT_TRUE(has_waiters(&condition, SLTSK_CONDITION, 3));
  EXPECT_EQ(sltskcdestroy(context, &condition), SLTS_HAS_WAITERS);
  sltskcsignal(context, &condition);
  ASSERT_TRUE(has_waiters(&condition, SLTSK_CONDITION, 2));
  sltskcbroadcast(context, &condition);
  // Clearing the vector joins the threads, so none is still in the wait or holds the mutex when
  // both objects are destroyed.
  waiters.clear();
  EXPECT_EQ(sltskcdestroy(context, &condition) + sltskmdes(context, &mutex), 0);
}

// Holds the four calls of one kind of condition, so that take_turns can put both kinds through the
// same game. The mutex guards turn, and each thread keeps it for all its rounds except while it
// waits.
template <typename Condition>
struct Waiting {
  void (*acquire)(sltsctx*, sltsmx*);
  void (*release)(sltsctx*, sltsmx*);
  int (*wait)(sltsctx*, Condition*, sltsmx*);
  int (*wake)(sltsctx*, Condition*);

  // Whoever wakes the others begins to wait at once, and must not take their wake-up.
  void take_turns(size_t threads, sltsmx& mutex, Condition& condition) const {
    size_t turn = 0;
    in_threads(threads, [&](size_t own_turn) {
      acquire(nullptr, &mutex);
      for (int round = 0; round < 200; ++round) {
        while (turn != own_turn) wait(nullptr, &condition, &mutex);
        turn = (turn + 1) % threads;
        wake(nullptr, &condition);
      }
      release(nullptr, &mutex);
    });
  }
};

TEST(Conditions, OfBothKindsLetThreadsTakeTurns) {
  const Context context;
  sltsmx plain_mutex, checked_mutex;
  sltspc plain;
  sltskc checked;
  ASSERT_EQ(sltsmxi(context, &plain_mutex) + sltspcinit(context, &plain), 0);
  ASSERT_EQ(sltskminit(context, &checked_mutex) + sltskcinit(context, &checked), 0);
  const auto lock = [](sltsctx*, sltsmx* mutex) { sltsmna(nullptr, mutex); };
  const auto unlock = [](sltsctx*, sltsmx* mutex) { sltsmnr(nullptr, mutex); };
  for (const size_t threads : {2, 3}) {
    // With two threads the only possible waiter is the next in turn, so a signal is enough. With
    // three, a signal might wake one whose turn it is not; that one would wait again and the right
    // one would sleep on, so all are woken.
    const bool all = threads > 2;
    Waiting<sltspc>{lock, unlock, sltspcwait, all ? sltspcbroadcast : sltspcsignal}.take_turns(
        threads, plain_mutex, plain);
    Waiting<sltskc>{sltskmacq, sltskmrel, sltskcwait, all ? sltskcbroadcast : sltskcsignal}
        .take_turns(threads, checked_mutex, checked);
  }
  EXPECT_EQ(sltspcdestroy(context, &plain) + sltsmxd(context, &plain_mutex), 0);
  EXPECT_EQ(sltskcdestroy(context, &checked) + sltskmdes(context, &checked_mutex), 0);
}

TEST(CheckedLocks, AWaitingWriterGoesBeforeNewReaders) {
  const Context context;
  sltskr lock;
  sltskrinit(context, &lock);
  EXPECT_EQ(sltskrunlock(context, &lock), SLTS_NOT_OWNER);
  sltskrread(context, &lock);
  // The thread would wait for its own read lock here, so the call has to return at once.
  EXPECT_EQ(sltskrwrite(context, &lock), SLTS_ALREADY_OWNER);
  std::string order;
  const auto take_turn = [&](int (*take)(sltsctx*, sltskr*), char mark) {
    take(context, &lock);
    order += mark;
    sltskrunlock(context, &lock);
  };
  std::thread writer(take_turn, sltskrwrite, 'w');
  ASSERT_TRUE(has_waiters(&lock, SLTSK_READ_WRITE_LOCK, 1));
  std::thread reader(take_turn, sltskrread, 'r');
  // Both must be queued before the unlock. If the reader came later, the order wr would prove
  // nothing.
  ASSERT_TRUE(has_waiters(&lock, SLTSK_READ_WRITE_LOCK, 2));
  sltskrunlock(context, &lock);
  writer.join();
  reader.join();
  EXPECT_EQ(order, "wr");
  EXPECT_EQ(sltskrdestroy(context, &lock), 0);
}

TEST(CheckedLocks, APostWakesTheWaiterOfASemaphore) {
  const Context context;
  sltsks semaphore;
  ASSERT_EQ(sltsksinit(context, &semaphore, 0), 0);
  std::thread waiter([&] { EXPECT_EQ(sltskswait(context, &semaphore), 0); });
  EXPECT_EQ(sltskspost(context, &semaphore), 0);
  waiter.join();
  EXPECT_EQ(sltsksdestroy(context, &semaphore), 0);
}

TEST(CheckedLocks, ASemaphoreWorksOrSaysThatMemoryRanOut) {
  const Context context;
  for_each_allocation_failure([&] {
    sltsks semaphore;
    // The count of 1 lets the wait pass without a post. The destroy is called after a failed init
    // too, and the returned value tells the helper whether this round ran without a failure.
    int result = sltsksinit(context, &semaphore, 1);
    if (result == 0) result = sltskswait(context, &semaphore);
    sltsksdestroy(context, &semaphore);
    EXPECT_THAT(result, testing::AnyOf(0, SLTS_NO_MEMORY));
    return result == 0;
  });
}

// Two threads each hold one mutex and want the other's, in timed waits so that they can give up.
TEST(CheckedLocks, TheSearchNamesTheThreadsAndObjectsOfADeadlock) {
  const Context context;
  const TemporaryFolder folder;
  const std::string report = folder.path("report");
  const std::string cycles = folder.path("cycles");
  EXPECT_EQ(sltskretrievedata(context, report.c_str()), SLTS_NOTHING_TO_REPORT);

  sltsmx a, b;
  sltskminit(context, &a);
  sltskminit(context, &b);
  std::latch both_hold(2);
  std::atomic<bool> found = false;
  std::atomic<ub4> numbers[2];
  const auto cross = [&](int index, sltsmx* own, sltsmx* other) {
    numbers[index] = ThreadId::own_number();
    sltskmacq(context, own);
    // Neither thread goes on until both hold their own mutex, which makes the circle certain.
    both_hold.arrive_and_wait();
    while (!found) {
      if (sltskmtimacq(nullptr, context, other, 100) == 0) sltskmrel(context, other);
    }
    sltskmrel(context, own);
  };
  std::thread first(cross, 0, &a, &b), second(cross, 1, &b, &a);
  // A timed wait may run out just as the search looks, so the search is repeated until it has
  // written a cycle.
  EXPECT_TRUE(eventually([&] {
    return sltskdetection(context, report.c_str(), cycles.c_str()) == 0 && read_file(cycles) != "";
  }));
  found = true;
  first.join();
  second.join();

  const std::string one = "Thread " + std::to_string(numbers[0]) + "\n";
  const std::string two = "Thread " + std::to_string(numbers[1]) + "\n";
  EXPECT_EQ(read_file(cycles), "CYCLE:\n" + two + "Object " + name_of(&b) + "\n" + one + "Object " +
                                   name_of(&a) + "\n\n");
  EXPECT_THAT(read_file(report),
              HasSubstr("Total Threads: 2\n" + one + two + "\nTotal Objects: 3\n"));
  EXPECT_THAT(read_file(report),
              HasSubstr("Mutex " + name_of(&b) +
                        "\n\nObjects and their owners/waiters: \nObject:\t" + name_of(&a) +
                        "\tOwner:\t" + one + "Object:\t" + name_of(&a) + "\tWaiter:\t" + two));
  EXPECT_EQ(sltskmdes(context, &a) + sltskmdes(context, &b), 0);
}

TEST(CheckedLocks, AreFreeAgainWhenAReportIsCancelled) {
  const Context context;
  const TemporaryFolder folder;
  const std::string report = folder.path("report");
  sltsmx mutex;
  ASSERT_EQ(sltskminit(context, &mutex), 0);
  std::thread([&] {
    // The request stays pending until the thread reaches a cancellation point, which here lies
    // inside the making of the report. Locks that the report has taken by then must be given back.
    pthread_cancel(pthread_self());
    sltskretrievedata(context, report.c_str());
  }).join();
  sltskmacq(context, &mutex);  // would wait for ever
  sltskmrel(context, &mutex);
  EXPECT_EQ(sltskmdes(context, &mutex), 0);
}

}  // namespace
}  // namespace tessel::test
