// Threads, their ids and their storage.
#include <link.h>
#include <sys/wait.h>
#include <tesselcore/process.h>
#include <tesselcore/thread_storage.h>
#include <unistd.h>

#include <atomic>
#include <csetjmp>
#include <csignal>
#include <cstring>
#include <semaphore>
#include <span>

#include "fixtures.h"
#include "platform/threads/jump_watch.h"
#include "support/exact_buffer.h"
#include "support/fresh_process.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

TEST(Thread, IsKnownByOneIdFromStartToJoin) {
  // Static, so that the thread function needs no capture and converts to a plain function pointer.
  static std::binary_semaphore may_end(0);
  const SltsStart note_own_id = [](void* seen) -> void* {
    sltstgi(nullptr, &static_cast<ThreadId*>(seen)->id);
    may_end.acquire();
    // Has to end the thread, as no value is returned after it.
    sltsttr(nullptr);
  };
  ThreadId worker, handle, seen, own;
  ASSERT_EQ(sltstspawn(nullptr, note_own_id, &seen, &worker.id, &handle.id, 1 << 20, 0xF0000000),
            0);
  sltstgi(nullptr, &own.id);
  EXPECT_TRUE(sltstcu(&own.id));
  EXPECT_FALSE(sltstcu(&worker.id));
  EXPECT_EQ(sltstjn(nullptr, &own.id), -1);

  // The priority is set through one id and read through the other, which shows that both name the
  // same thread.
  for (ub4 priority = SLTS_PRIORITY_LOWEST; priority <= SLTS_PRIORITY_HIGHEST; priority <<= 4) {
    SltsSchedule schedule = {};
    EXPECT_EQ(sltstsetp(nullptr, &worker.id, priority), 0);
    EXPECT_EQ(sltstgetsp(nullptr, &handle.id, &schedule), 0);
    EXPECT_EQ(schedule.priority_class, priority);
  }
  EXPECT_EQ(sltstsetp(nullptr, &worker.id, 0x20), -1);
  EXPECT_EQ(ssltstraise(nullptr, &worker.id, 0), 0);

  // The checks above need a living thread, so it is let go only now. `seen` is read only after the
  // join, when the worker's write is complete.
  may_end.release();
  EXPECT_EQ(sltstjn(nullptr, &worker.id), 0);
  EXPECT_TRUE(sltsThrIsSame(&worker.id, &seen.id));
  EXPECT_FALSE(sltsThrIsSame(&worker.id, &own.id));
  // An ended thread can still be compared by id, but a second join gives -1 and a change of
  // priority gives -ESRCH.
  EXPECT_EQ(sltstjn(nullptr, &worker.id), -1);
  EXPECT_EQ(sltstsetp(nullptr, &worker.id, SLTS_PRIORITY_LOW), -ESRCH);
}

TEST(Thread, HandlesAreMadeCopiedComparedAndCleared) {
  sltsthnd own, copy;
  ASSERT_EQ(sltsthndinit(nullptr, &own) + sltsthndinit(nullptr, &copy), 0);
  sltstgh(nullptr, &own);
  // Another thread stores its own handle, so the two differ until one is assigned to the other.
  std::thread([&] { sltstgh(nullptr, &copy); }).join();
  EXPECT_FALSE(sltsThndIsSame(&own, &copy));
  sltstah(nullptr, &copy, &own);
  EXPECT_TRUE(sltsThndIsSame(&own, &copy));
  sltsthan(nullptr, &copy);
  EXPECT_TRUE(sltsThndIsNull(&copy));
  EXPECT_FALSE(sltsThndIsNull(&own));
  EXPECT_EQ(sltsthnddestroy(nullptr, &own) + sltsthnddestroy(nullptr, &copy), 0);
}

// Every thread of the host pays for it, out of its stack.
TEST(Thread, TheLibraryKeepsLittleThreadLocalStorage) {
  size_t size = 0;
  // Returning 0 moves on to the next loaded object; 1 stops the walk and becomes its result.
  // p_memsz also counts the zero-filled part, which each thread pays for too.
  const auto measure = [](dl_phdr_info* object, size_t, void* result) {
    if (std::strstr(object->dlpi_name, "libtesselcore") == nullptr) return 0;
    for (const auto& segment : std::span(object->dlpi_phdr, object->dlpi_phnum)) {
      if (segment.p_type == PT_TLS) *static_cast<size_t*>(result) = segment.p_memsz;
    }
    return 1;
  };
  // Without this check a library that was not found would leave the size at 0 and pass.
  ASSERT_EQ(dl_iterate_phdr(measure, &size), 1);
  EXPECT_LT(size, 4096u);
}

TEST(Thread, DetachedAndForeignThreadsAreForgottenWhenTheyEnd) {
  ThreadId detached, foreign;
  const SltsStart nothing = [](void*) -> void* { return nullptr; };
  ASSERT_EQ(sltstspawn2(nullptr, nothing, 0, &detached.id, nullptr, 0, SLTS_SPAWN_DETACHED), 0);
  EXPECT_EQ(sltstjn(nullptr, &detached.id), -1);
  // A detached thread cannot be joined, so its end has to be polled for. The foreign thread below
  // is joined first and can be checked at once.
  EXPECT_TRUE(eventually([&] { return ssltstraise(nullptr, &detached.id, 0) != 0; }));
  std::thread([&] { sltstgi(nullptr, &foreign.id); }).join();
  EXPECT_EQ(ssltstraise(nullptr, &foreign.id, 0), -1);
}

// Forks again and again while another thread does something. `use_in_child` returns 0.
template <typename Busy, typename Use>
void expect_children_to_work(Busy do_something, Use use_in_child) {
  // fork() copies only the calling thread. A lock that the busy thread holds at that moment stays
  // locked in the child, which then hangs if it needs it. Many rounds make it likelier to meet
  // such a moment.
  std::atomic<bool> done = false;
  std::jthread busy([&] {
    while (!done) do_something();
  });
  for (int round = 0; round < 100 && !done; ++round) {
    const pid_t child = fork();
    // _exit() keeps the child from running the exit handlers and the remaining tests of the
    // parent.
    if (child == 0) _exit(use_in_child());
    // Stays -1 if the child does not end in time, so a hang counts as a failure and ends the
    // rounds.
    int status = -1;
    if (!eventually([&] { return waitpid(child, &status, WNOHANG) == child; }))
      kill(child, SIGKILL);
    EXPECT_EQ(status, 0);
    done = status != 0;
  }
  // Must come before `busy` is destroyed, whose join would otherwise wait for ever.
  done = true;
}

TEST(Thread, OneThatEndsDoesNotStopTheChildOfAFork) {
  ThreadId own;
  // Taken before the fork: the child's single thread is a copy of this one and must still be known
  // by the same id.
  sltstgi(nullptr, &own.id);
  expect_children_to_work([] { std::thread([] { ThreadId::own_number(); }).join(); },
                          [&] { return ssltstraise(nullptr, &own.id, 0); });
}

TEST_IN_FRESH_PROCESS(Thread, OneThatTakesAContextDoesNotStopTheChildOfAFork) {
  const auto take_and_return = [] { return sltster(sltsini()); };
  take_and_return();  // as the thread sanitizer's pthread_once() cannot be forked in its midst
  expect_children_to_work(take_and_return, take_and_return);
}

TEST(Thread, IdsPrintOnlyWhenThereIsRoom) {
  // The room asked for does not follow the digits: 1 is refused 3 bytes though it needs 2, and
  // 1000 is refused 11 though it needs 5. "4294967295" gets its 12. An empty id takes the longer
  // text when it fits: "NULL-thread" is 11 characters and the final zero.
  const struct {
    SltsThread thread;
    ub4 size;
    const char* text;
  } cases[] = {{{999, 1}, 4, "999"},         {{1, 1}, 3, nullptr}, {{1000, 1}, 11, nullptr},
               {{~0u, 1}, 12, "4294967295"}, {{}, 5, "NULL"},      {{}, 12, "NULL-thread"}};
  for (auto c : cases) {
    const ExactBuffer buffer(c.size);
    const sltstid id = &c.thread;
    const int result = sltstprint(nullptr, &id, buffer.chars(), c.size);
    EXPECT_EQ(result, c.text == nullptr ? SLTS_BUFFER_TOO_SMALL : 0);
    // On failure both sides are null, which counts as equal, and the buffer is not read.
    EXPECT_STREQ(result == 0 ? buffer.chars() : nullptr, c.text);
  }
}

TEST(ThreadKeys, EachValueIsEndedOnceNewestFirst) {
  static std::string ended;
  // The string is static and would keep its letters if the test were repeated in one process.
  ended.clear();
  char letters[] = "abcd";
  sltsky keys[3];
  for (sltsky& key : keys) {
    sltskyc(nullptr, &key, [](void* value) { ended += *static_cast<char*>(value); });
  }
  for_each_allocation_failure([&] {
    // Setting null again leaves this thread no value to be ended later.
    return sltskys(nullptr, &keys[0], letters) == 0 && sltskys(nullptr, &keys[0], nullptr) == 0;
  });
  // Keys 0, 1 and 2 get a, b and c; then key 0 gets d and key 1 null. The cleanup ends c, then d:
  // replacing a does not end it, nor does it move key 0 ahead of key 2. The b set after the
  // cleanup is ended with the thread, giving "cdb", without c or d being ended twice.
  std::thread([&] {
    for (int index = 0; index < 3; ++index) sltskys(nullptr, &keys[index], &letters[index]);
    sltskys(nullptr, &keys[0], &letters[3]);
    sltskys(nullptr, &keys[1], nullptr);
    void* value;
    // The inner thread has set nothing for this key and must see null, not the outer thread's
    // value.
    std::thread([&] { sltskyg(nullptr, &keys[2], &value); }).join();
    EXPECT_EQ(value, nullptr);
    sltskyCleanup();
    EXPECT_EQ(ended, "cd");
    sltskys(nullptr, &keys[1], &letters[1]);
  }).join();
  EXPECT_EQ(ended, "cdb");
  for (sltsky& key : keys) EXPECT_EQ(sltskydestroy(nullptr, &key), 0);
  EXPECT_EQ(sltskys(nullptr, &keys[0], letters), -1);
}

TEST(ThreadKeys, ADestructorThatAlwaysSetsItsValueAgainIsNotCalledForEver) {
  static constexpr int kForEver = 99;
  static sltsky key;
  static int calls = 0;
  sltskyc(nullptr, &key, [](void* value) {
    // The bound lets the test finish even if the cleanup repeats until no value is left; the count
    // then reaches 99 and the check fails.
    if (++calls < kForEver) sltskys(nullptr, &key, value);
  });
  sltskys(nullptr, &key, &key);
  sltskyCleanup();
  EXPECT_LT(calls, kForEver);
  // The last destructor call set the value again, so it is cleared before the key goes.
  EXPECT_EQ(sltskys(nullptr, &key, nullptr) + sltskydestroy(nullptr, &key), 0);
}

TEST(EmulatedStorage, EachThreadHasItsOwnCopyUntilItsDestructorsHaveRun) {
  static SltsTlsArea area;
  static SltsTlsVariable counter;
  static constexpr int kFirstValue = 40;
  static constexpr SltsTlsLayout kLayout = {sizeof(int), 64, &kFirstValue};
  static std::atomic<int> total;
  static constexpr auto own = [] {
    return static_cast<int*>(slts_tls_getaddr(&area, &kLayout, &counter));
  };
  total = 0;
  own();
  sltsky key;
  // Runs while a worker ends and needs that worker's counter still in place. A copy made afresh
  // would add 40 instead of 42.
  sltskyc(nullptr, &key, [](void*) { total += *own(); });
  const auto work = [&] {
    sltskys(nullptr, &key, &key);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(own()) % 64, 0u);
    ++*own();
    ++*own();
  };
  // Each worker starts from 40 and adds 2, so the total is 84. The joins come before the check
  // because the destructors add to it as the threads end. This thread's own copy is not counted.
  std::thread first(work), second(work);
  first.join();
  second.join();
  EXPECT_EQ(total, 2 * 42);
  sltskydestroy(nullptr, &key);
}

TEST(EmulatedStorage, VariablesTakeTheFirstBlockWithRoomOrEndTheProcess) {
  SltsTlsArea area = {};
  const auto place = [&area](ub8 size) {
    SltsTlsVariable variable = {};
    const SltsTlsLayout layout = {size, 8, nullptr};
    // Writes the whole size, so the block must really have that room.
    std::memset(slts_tls_getaddr(&area, &layout, &variable), 1, size);
    return std::pair<int, int>(variable.block, variable.offset);
  };
  using testing::Pair;
  // The 10'000 bytes no longer fit in block 1, nor the 20'000 in block 2, so each opens a new
  // block. The single byte goes back to block 1, at 10'001 rounded up to the alignment of 8:
  // 10'008.
  EXPECT_THAT(place(10'001), Pair(1, 0));
  EXPECT_THAT(place(10'000), Pair(2, 0));
  EXPECT_THAT(place(20'000), Pair(3, 0));
  EXPECT_THAT(place(1), Pair(1, 10'008));
  while (area.variable_count < SLTS_TLS_MOST_VARIABLES) place(1);
  // This style runs the test anew in the child process instead of relying on a bare fork, which
  // matters once other threads may exist.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(place(1), testing::KilledBySignal(SIGABRT), "");
}

// platform/system/c_library.h says what is relied on.
TEST(CLibrary, DoesWhatIsUsedOfItsInternals) {
  void* frames[2];
  EXPECT_EQ(trace_calls(frames, 2), 2);

  static std::string passed;
  static const auto watch = [](char name, auto work) {
    // Gives the watched call a value to return, whatever `work` itself returns.
    const auto run = [&] { return work(), 0; };
    platform::watch_for_jumps(run, [name] { passed += name; });
  };
  static std::jmp_buf target;
  // The jump from c leaves c and then b, so "cb" is noted, innermost first. setjmp() then returns
  // 1 and d runs; d and a return normally and add nothing.
  watch('a', [] {
    if (setjmp(target) == 0) watch('b', [] { watch('c', [] { std::longjmp(target, 1); }); });
    watch('d', [] {});
  });
  EXPECT_EQ(passed, "cb");

  // pthread_exit() leaves both functions without returning, f before e, so the same watch must
  // notice it as it does longjmp().
  const auto end_early = [](void*) -> void* {
    watch('e', [] { watch('f', [] { pthread_exit(nullptr); }); });
    return nullptr;
  };
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, nullptr, end_early, nullptr), 0);
  // The ending thread appends to `passed`, so it is joined before the string is read.
  pthread_join(thread, nullptr);
  EXPECT_EQ(passed, "cbfe");
}

}  // namespace
}  // namespace tessel::test
