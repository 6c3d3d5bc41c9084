// The alarm runs timers in one thread while another works on them.
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <tesselcore/signals.h>
#include <tesselcore/timers.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csetjmp>
#include <csignal>
#include <thread>
#include <vector>

#include "support/fresh_process.h"

namespace tessel::test {
namespace {

using namespace std::chrono_literals;

bool reaches(const std::atomic<size_t>& count, size_t wanted) {
  for (int naps = 0; count < wanted && naps < 100'000; ++naps) std::this_thread::sleep_for(100us);
  return count >= wanted;
}

// In the end they make the first timers of contexts that have no manager yet.
TEST_IN_FRESH_PROCESS(TimersAndThreads, ManyMayWorkOnOnePolledPool) {
  const auto count = [](ltmctx*, void* calls, ltmtimer*, ub4, ub4) {
    ++*static_cast<std::atomic<size_t>*>(calls);
  };
  constexpr size_t kRounds = 2000;
  std::atomic<size_t> calls = 0;
  ltmctx context = {};
  ltmini(&context, 10, LTM_POLLED);
  std::vector<ltmctx> contexts(50);
  const auto work = [&] {
    ltmpool* pool;
    EXPECT_EQ(ltmnpl(&context, 10, &pool), 0);
    for (size_t round = 0; round < kRounds; ++round) {
      ltmtimer* timers[3];
      for (ltmtimer*& timer : timers) ltmntm(&context, count, &calls, 1, &timer);
      for (ltmtimer* timer : timers) ltmstm(&context, timer, 1000);
      ltmdrv(&context, nullptr, nullptr);
      for (ltmtimer* timer : timers) ltmftm(&context, timer);
    }
    for (ltmctx& unmade : contexts) {
      ltmtimer* first;
      EXPECT_EQ(ltmntm(&unmade, count, &calls, 0, &first), 0);
    }
  };
  std::vector<std::thread> threads;
  for (int number = 0; number < 4; ++number) threads.emplace_back(work);
  for (std::thread& thread : threads) thread.join();
  ub4 time_left;
  ltmtimer* armed;
  ltmnxp(&context, nullptr, &time_left, &armed);
  EXPECT_EQ(armed, nullptr);
  ltmdei(&context);
  for (ltmctx& made : contexts) ltmdei(&made);
}

TEST(TimersAndThreads, AreWholeInTheChildOfAForkWhileAnotherThreadWorksOnThem) {
  for (const int flags : {0, int{LTM_POLLED}}) {
    ltmctx context = {};
    ltmini(&context, 10, flags);
    std::atomic<bool> ends = false;
    const auto work = [&] {
      ltmtimer* timer;
      ltmntm(
          &context, [](ltmctx*, void*, ltmtimer*, ub4, ub4) {}, nullptr, 0, &timer);
      do {
        ltmstm(&context, timer, 1000);
        ltmctm(&context, timer);
      } while (!ends);
    };
    std::thread other(work);
    for (int round = 0; round < 100 && !ends; ++round) {
      const pid_t child = fork();
      if (child == 0) {
        ends = true;
        work();
        _exit(0);
      }
      int status = -1;
      for (int naps = 0; waitpid(child, &status, WNOHANG) != child; ++naps) {
        if (naps == 20'000) kill(child, SIGKILL);
        std::this_thread::sleep_for(1ms);
      }
      EXPECT_EQ(status, 0);
      ends = status != 0;
    }
    ends = true;
    other.join();
    ltmdei(&context);
  }
}

TEST(TimersAndThreads, MayBeCancelledInOneWhileTheAlarmRunsThemInAnother) {
  static std::atomic<size_t> calls;
  const auto count = [](ltmctx*, void*, ltmtimer*, ub4, ub4) { ++calls; };
  ltmctx context = {};
  std::vector<ltmtimer*> timers(3000);
  for (ltmtimer*& timer : timers) ltmntm(&context, count, nullptr, 1, &timer);
  const auto run_until = [&](size_t wanted) {
    calls = 0;
    ltmstg(&context, nullptr, 1, 1);
    return reaches(calls, wanted);
  };
  // The system prefers the main thread for the signal.
  std::thread([&] {
    for (int round = 0; round < 30; ++round) {
      ASSERT_TRUE(run_until(1));
      for (ltmtimer* timer : timers) ltmctm(&context, timer);
    }
  }).join();
  EXPECT_TRUE(run_until(timers.size()));
  ltmdei(&context);
}

TEST(TimersAndThreads, EndOnlyWhenTheAlarmHasLeftThemEverywhere) {
  static std::atomic<size_t> calls;
  static std::atomic<bool> has_ended;
  calls = 0;
  has_ended = false;
  const auto linger = [](ltmctx*, void*, ltmtimer*, ub4, ub4) {
    ++calls;
    std::this_thread::sleep_for(50ms);
    EXPECT_FALSE(has_ended);
  };
  ltmctx context = {};
  ltmtimer* timer;
  ltmntm(&context, linger, nullptr, 0, &timer);
  ltmstm(&context, timer, 1);
  std::thread([&] {
    EXPECT_TRUE(reaches(calls, 1));
    EXPECT_EQ(ltmdei(&context), 0);
    has_ended = true;
  }).join();
}

TEST(TimersAndThreads, EndThoughOneIsDueAgainWheneverItsCallbackReturns) {
  static std::atomic<size_t> calls;
  calls = 0;
  const auto restart_and_linger = [](ltmctx* context, void*, ltmtimer* timer, ub4, ub4) {
    ltmstm(context, timer, 1);
    std::this_thread::sleep_for(30ms);
    if (++calls == 100) ltmctm(context, timer);
  };
  ltmctx context = {};
  ltmtimer* timer;
  ltmntm(&context, restart_and_linger, nullptr, 0, &timer);
  // The thread that is to end them must not be the one that hears the alarm.
  sigset_t callers_mask;
  pthread_sigmask(SIG_BLOCK, nullptr, &callers_mask);
  sslssBlockAsynchSignals();
  std::thread ending([&] {
    EXPECT_TRUE(reaches(calls, 1));
    EXPECT_EQ(ltmdei(&context), 0);
  });
  pthread_sigmask(SIG_SETMASK, &callers_mask, nullptr);
  ltmstm(&context, timer, 1);
  ending.join();
  EXPECT_LT(calls, 100);
}

TEST_IN_FRESH_PROCESS(TimersAndThreads, MayEndWhileACallbackJumpsOutOfAnotherThread) {
  static std::atomic<size_t> calls;
  static std::atomic<bool> is_waiting;
  static sigjmp_buf landing;
  const auto jump_out = [](ltmctx*, void*, ltmtimer*, ub4, ub4) {
    ++calls;
    std::this_thread::sleep_for(50ms);
    siglongjmp(landing, 1);
  };
  ltmctx context = {};
  ltmtimer* timer;
  ltmntm(&context, jump_out, nullptr, 0, &timer);
  pthread_t thread;
  const auto wait = [](void*) -> void* {
    if (sigsetjmp(landing, /*savemask=*/1) != 0) return nullptr;
    is_waiting = true;
    for (;;) pause();
  };
  pthread_create(&thread, nullptr, wait, nullptr);
  while (!is_waiting) std::this_thread::yield();
  sslssBlockAsynchSignals();  // so that the other thread hears the alarm
  ltmstm(&context, timer, 1);
  sslssBlockAsynchSignals();
  EXPECT_TRUE(reaches(calls, 1));
  ltmdei(&context);  // lets SIGALRM in
  pthread_join(thread, nullptr);
  std::this_thread::sleep_for(50ms);
}

TEST_IN_FRESH_PROCESS(TimersAndThreads, GoOnInThreadedModeAfterJumpsThatRestoreNoSignalMask) {
  struct Manager {
    ltmctx context;
    size_t calls;
  };
  static Manager managers[2];
  static std::atomic<size_t> all_calls;
  static std::jmp_buf landing;
  const auto jump_out = [](ltmctx* context, void* manager, ltmtimer* timer, ub4, ub4) {
    ++static_cast<Manager*>(manager)->calls;
    if (++all_calls < 20) ltmstm(context, timer, 1);
    std::longjmp(landing, 1);
  };
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  if (setjmp(landing) == 0) {
    for (Manager& manager : managers) {
      ltmtimer* timer;
      ltmntm(&manager.context, jump_out, &manager, 0, &timer);
      ltmstm(&manager.context, timer, 5);
    }
  }
  EXPECT_TRUE(reaches(all_calls, 20));
  for (Manager& manager : managers) {
    EXPECT_GE(manager.calls, 5);
    ltmdei(&manager.context);
  }
  sslssterm();
}

// The alarm may have interrupted the allocator.
TEST_IN_FRESH_PROCESS(TimersAndThreads, TakeNoMemoryForTheClockOfTheirThreadInAHostWithManyKeys) {
  pthread_key_t key;
  for (int count = 0; count < 40; ++count) pthread_key_create(&key, nullptr);
  static std::atomic<size_t> calls;
  const auto read_clock = [](ltmctx*, void*, ltmtimer*, ub4 now, ub4) {
    EXPECT_LT(sltmgcs(nullptr) - now, 1000);
    ++calls;
  };
  ltmctx context = {};
  ltmtimer* timer;
  ltmntm(&context, read_clock, nullptr, 0, &timer);
  ltmstm(&context, timer, 1);
  EXPECT_TRUE(reaches(calls, 1));
  std::this_thread::sleep_for(20ms);
  EXPECT_EQ(sltmgcs(nullptr), 0);  // so the callback has stored nothing
  ltmdei(&context);
}

TEST_IN_FRESH_PROCESS(TimersAndThreads, GoOnWhenAThreadThatStartedOneHasCleanedUp) {
  static ltmctx context;
  static std::atomic<size_t> calls;
  static ltmtimer* timers[2];
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const auto count = [](ltmctx*, void*, ltmtimer*, ub4, ub4) { ++calls; };
  for (ltmtimer*& timer : timers) ltmntm(&context, count, nullptr, 0, &timer);
  const SltsStart start_before_its_alarm = [](void*) -> void* {
    ltmstm(&context, timers[1], 5);
    sslssThreadCleanup();
    return nullptr;
  };
  const SltsStart start_and_hear_no_alarm = [](void*) -> void* {
    sslssBlockAsynchSignals();
    ltmstm(&context, timers[1], 1);
    std::this_thread::sleep_for(100ms);
    sslssThreadCleanup();
    return nullptr;
  };
  const SltsStart start_and_wait_for_another_to_hear = [](void*) -> void* {
    sslssBlockAsynchSignals();
    ltmstm(&context, timers[1], 1);
    EXPECT_TRUE(reaches(calls, 2));
    return nullptr;
  };
  for (const SltsStart start :
       {start_before_its_alarm, start_and_hear_no_alarm, start_and_wait_for_another_to_hear}) {
    calls = 0;
    ltmstm(&context, timers[0], 20);
    sltstid id;
    sltstidinit(nullptr, &id);
    ASSERT_EQ(sltstcr(nullptr, start, nullptr, &id, nullptr), 0);
    sltstjn(nullptr, &id);
    sltstiddestroy(nullptr, &id);
    EXPECT_TRUE(reaches(calls, 2));
  }
  ltmdei(&context);
  sslssterm();
}

}  // namespace
}  // namespace tessel::test
