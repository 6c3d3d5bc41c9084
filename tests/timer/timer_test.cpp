/*
 * Replaces the process's clock functions with versions that tests can stop, move or hook, then
 * checks that timers run once, in order and at the right time. The fixture `Timers` uses alarms in
 * real time, while `PolledTimers` stops the clock and runs what is due by calling the library
 * itself. Each timer carries a letter, and the shared callback appends it to a record before
 * running an optional action of the test. Most assertions compare that record. The replaced clocks
 * and their hook are globals, so they have to be put back between tests.
 */
#include <gmock/gmock.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <tesselcore/timers.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <csetjmp>
#include <csignal>
#include <functional>
#include <map>
#include <optional>
#include <random>
#include <thread>

#include "support/host_allocator.h"

namespace {
// Time in hundredths of a second; while empty, the real clock is read.
std::optional<uint64_t> fixed_ticks;
// Runs at each reading of the monotonic clock, which lets a test act in the middle of a library
// call.
std::function<void()> on_reading;
std::atomic<time_t> set_back_by = 0;  // seconds
}  // namespace

// The library's clocks, which a test may set: that of delays, and the time of day. That the first
// is read tells a test where the library is.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  // Goes to the kernel directly, since a call of clock_gettime would come back here.
  if (clock != CLOCK_MONOTONIC) return static_cast<int>(syscall(SYS_clock_gettime, clock, time));
  // The hook comes before the look at `fixed_ticks`, so what it changes already counts for this
  // reading.
  if (on_reading) on_reading();
  if (!fixed_ticks) return static_cast<int>(syscall(SYS_clock_gettime, clock, time));
  *time = {time_t(*fixed_ticks / 100), long(*fixed_ticks % 100 * 10'000'000)};
  return 0;
}

extern "C" int gettimeofday(timeval* time, void*) noexcept {
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  *time = {now.tv_sec - set_back_by, now.tv_nsec / 1000};
  // A stopped clock takes precedence over `set_back_by`.
  if (fixed_ticks) *time = {time_t(*fixed_ticks / 100), suseconds_t(*fixed_ticks % 100 * 10'000)};
  return 0;
}

namespace tessel::test {
namespace {

using namespace std::chrono_literals;

// Timers are named by letters, and write them down when they run.
class Timers : public testing::Test {
 protected:
  // The manager ends while the clock is still the one it ran with.
  ~Timers() override {
    ltmdei(&context_);
    fixed_ticks.reset();
    on_reading = nullptr;
  }

  // Finds the fixture through the context's user pointer, so a further context in a test has to be
  // given `this` as well. The name is the pointer value itself. It may run in a signal handler, so
  // it writes into a fixed array and allocates nothing. The count rises before `then_` runs, so
  // the action sees its own run included.
  static void note(ltmctx* context, void* name, ltmtimer*, ub4, ub4) {
    auto& test = *static_cast<Timers*>(context->user);
    test.ran_[test.count_++] = static_cast<char>(reinterpret_cast<uintptr_t>(name));
    if (test.then_) test.then_();
  }

  // Works on a context without a manager too: one is then started here.
  ltmtimer* make(char name, ub4 group = 0) {
    ltmtimer* timer = nullptr;
    EXPECT_EQ(ltmntm(&context_, note, reinterpret_cast<void*>(uintptr_t(name)), group, &timer), 0);
    return timer;
  }

  ltmtimer* start(char name, ub4 delay, ub4 group = 0) {
    ltmtimer* timer = make(name, group);
    EXPECT_EQ(ltmstm(&context_, timer, delay), 0);
    return timer;
  }

  std::string ran() const { return {ran_, count_}; }

  // Gives up after about ten seconds, so the caller still has to check what ran.
  void wait_for(size_t count) const {
    for (int turn = 0; count_ < count && turn < 10'000; ++turn) std::this_thread::sleep_for(1ms);
  }

  ltmctx context_ = {this, nullptr};
  std::function<void()> then_;
  // Has room for 64 runs; tests with more set `count_` back to 0 between rounds.
  char ran_[64] = {};
  std::atomic<size_t> count_ = 0;
};

class PolledTimers : public Timers {
 protected:
  PolledTimers() {
    // Above 32 bits, with the low 32 bits zero, so a timer's 32-bit arithmetic starts from 0.
    fixed_ticks = uint64_t{1} << 33;
    ltmini(&context_, 2, LTM_POLLED);
  }

  // Returns the delay until the next expiry.
  ub4 run_after(ub4 ticks) {
    *fixed_ticks += ticks;
    const size_t before = count_;
    ub4 next_delay = 0;
    ub4 count = 0;
    EXPECT_EQ(ltmdrv(&context_, &next_delay, &count), 0);
    // The library's count covers the runs of this call only.
    EXPECT_EQ(count, count_ - before);
    return next_delay;
  }
};

TEST_F(PolledTimers, RunInOrderAlsoAcrossTheWrapOfTheClock) {
  *fixed_ticks += UINT32_MAX - 5;
  // The clock stands six ticks before its low 32 bits wrap. A delay of UINT32_MAX is cut to
  // INT32_MAX, which is why INT32_MAX - 1009 is left after 9 and 1000 ticks.
  start('z', UINT32_MAX);
  start('d', 20);
  start('c', 10);
  start('b', 10);
  start('a', 0);
  // A delay of 0 counts as one tick: 'a' is still waiting here, or the answer would be 10.
  EXPECT_EQ(run_after(0), 1);
  EXPECT_EQ(run_after(9), 1);
  EXPECT_EQ(ran(), "a");
  *fixed_ticks += 1000;
  start('y', INT32_MAX);  // must not overtake those that are overdue
  EXPECT_EQ(run_after(0), INT32_MAX - 1009);
  EXPECT_EQ(ran(), "abcd");
}

// The delays start sorted, so the loop visits all 360 distinct orders. In the first, c and d both
// wait 3 ticks and d was started later, so "abdcef" is expected.
TEST_F(PolledTimers, RunInOrderHoweverTheyWereStarted) {
  std::array<ub4, 6> delays = {1, 2, 3, 3, 4, 5};
  do {
    for (size_t i = 0; i < delays.size(); ++i) start(static_cast<char>('a' + i), delays[i], 1);
    run_after(5);
    std::string expected = "fedcba";  // the last started first, among equals
    std::ranges::stable_sort(expected, {}, [&](char name) { return delays[name - 'a']; });
    ASSERT_EQ(ran(), expected);
    ltmftg(&context_, nullptr, 1);
    count_ = 0;
  } while (std::ranges::next_permutation(delays).found);
}

// Starting a running timer moves it, so its earlier entry is erased first. The negative step puts
// later starts before earlier ones: delay 5 at steps 3 and 7 gives the keys {5, -3} and {5, -7},
// and the second sorts first. Two runs of 4 ticks cover the longest delay, 8.
TEST_F(PolledTimers, RunInOrderAfterAnyStartsAndCancellations) {
  std::mt19937 random(1);
  std::map<char, ltmtimer*> timers;
  for (char name = 'A'; name <= 'Z'; ++name) timers[name] = make(name);
  for (int round = 0; round < 300; ++round) {
    std::map<std::pair<ub4, int>, char> expected;  // by delay, and the last started first
    for (int step = 0; step < 100; ++step) {
      const char name = static_cast<char>('A' + random() % 26);
      std::erase_if(expected, [&](const auto& entry) { return entry.second == name; });
      if (const ub4 delay = random() % 9; delay == 0) {
        ltmctm(&context_, timers[name]);
      } else {
        ltmstm(&context_, timers[name], delay);
        expected[{delay, -step}] = name;
      }
    }
    std::string names;
    for (const auto& [place, name] : expected) names += name;
    run_after(4);
    run_after(4);
    ASSERT_EQ(ran(), names);
    count_ = 0;
  }
}

TEST_F(PolledTimers, TheLongestDelayIsNoneTheLessSoWhenAnotherStartReadTheClockBefore) {
  // Only the first reading acts; the start inside reads the clock too and must not repeat this.
  // 'z' starts one tick ahead of the time that the start of 'a' then reads, so it is due INT32_MAX
  // + 1 ticks later, one more than a signed difference holds. After 5 ticks INT32_MAX - 4 remain.
  on_reading = [this, is_first = true]() mutable {
    if (!std::exchange(is_first, false)) return;
    ++*fixed_ticks;
    start('z', UINT32_MAX);
    --*fixed_ticks;
  };
  start('a', 5);
  EXPECT_EQ(run_after(5), INT32_MAX - 4);
  EXPECT_EQ(ran(), "a");
}

TEST_F(PolledTimers, GroupsStartCancelAndGoTogether) {
  ub4 group = 0;
  ASSERT_EQ(ltmngid(&context_, &group), 0);
  EXPECT_EQ(group, 1);
  ltmtimer* first = start('a', 1, group);
  start('x', 5);
  make('b', group);
  start('c', 9, group);
  // Starts the whole group at 5 ticks, whether a member was running or not. Members keep the order
  // in which they were made, and come before 'x' because they were started later.
  EXPECT_EQ(ltmstg(&context_, nullptr, group, 5), 0);
  EXPECT_EQ(run_after(5), 0);
  EXPECT_EQ(ran(), "abcx");

  ltmstg(&context_, nullptr, group, 1);
  EXPECT_EQ(ltmctg(&context_, nullptr, group), 0);
  // A timer still running would have given 1 here.
  EXPECT_EQ(run_after(0), 0);
  ltmstg(&context_, nullptr, group, 1);
  EXPECT_EQ(ltmftg(&context_, nullptr, group), 0);
  EXPECT_EQ(run_after(0), 0);
  EXPECT_EQ(ltmstm(&context_, first, 1), LTM_ERROR_TIMER_NOT_IN_USE);
  // The place of a released timer is used again, so an old pointer may name a new timer.
  EXPECT_EQ(make('n'), first);
}

TEST_F(PolledTimers, TellTheTimeLeft) {
  ltmtimer* late = start('b', 30);
  ltmtimer* early = start('a', 10);
  ub4 mark = sltmgcs(nullptr);
  *fixed_ticks += 12;
  // Also moves the mark to now, so that the second call gives 0.
  EXPECT_EQ(ltmdif(&mark), 12);
  EXPECT_EQ(ltmdif(&mark), 0);
  EXPECT_EQ(sltmgms(nullptr), static_cast<ub4>(*fixed_ticks * 10));

  ub4 left = 1;
  ltmtimer* head = nullptr;
  ltmnxp(&context_, nullptr, &left, &head);
  // Overdue by two ticks, and told as 0 rather than as a negative number.
  EXPECT_EQ(std::pair(head, left), std::pair(early, 0U));
  ltmtxp(&context_, late, &left);
  EXPECT_EQ(left, 18);
  ltmctm(&context_, late);
  ltmtxp(&context_, late, &left);
  EXPECT_EQ(left, 0);
}

// 'a' is due at tick 120 and 'b' at 115 on one scale, whichever thread reads it. At 114 one tick
// is left, and at 115 'b' runs and five remain.
TEST_F(PolledTimers, KeepTheirTimeWhicheverThreadStartsOrRunsThem) {
  start('a', 120);
  *fixed_ticks += 100;
  std::thread([&] {
    start('b', 15);
    EXPECT_EQ(run_after(14), 1);
  }).join();
  EXPECT_EQ(ran(), "");
  EXPECT_EQ(run_after(1), 5);
  std::thread([&] { EXPECT_EQ(run_after(5), 0); }).join();
  EXPECT_EQ(ran(), "ba");
}

TEST_F(PolledTimers, AFurtherPoolRunsApartAndACallbackMayStartItsTimerAgain) {
  ltmpool* pool = nullptr;
  ltmtimer* timer = nullptr;
  ASSERT_EQ(ltmnpl(&context_, 1, &pool), 0);
  ASSERT_EQ(ltmntp(&context_, pool, note, reinterpret_cast<void*>('p'), 0, &timer), 0);
  ltmstm(&context_, timer, 1);
  // ltmdrv leaves the further pool alone; only ltmdvp runs it. The callback starts its own timer
  // again, which gives the next delay of 3.
  then_ = [&] { ltmstm(&context_, timer, 3); };
  run_after(1);
  EXPECT_EQ(ran(), "");
  ub4 next_delay = 0;
  EXPECT_EQ(ltmdvp(&context_, pool, &next_delay, nullptr), 0);
  EXPECT_EQ(ran(), "p");
  EXPECT_EQ(next_delay, 3);
}

TEST_F(Timers, TheAlarmRunsThemInOrderAndNotEarly) {
  const auto started = std::chrono::system_clock::now();
  ltmini(&context_, 3, 0);
  start('a', 2);
  start('b', 4);
  ltmftm(&context_, start('x', 500));
  start('c', 9);
  wait_for(3);
  EXPECT_EQ(ran(), "abc");
  // Nine ticks are 90 ms; a start can fall late in a tick, so up to one tick may be missing.
  EXPECT_GE(std::chrono::system_clock::now() - started, 80ms);
  EXPECT_TRUE(sltmena());
}

TEST_F(Timers, TheAlarmIsSetAgainWhenACallbackCancelsTheNextTimer) {
  make('a', 1);
  ltmtimer* next = make('x', 1);
  // The alarm has been set for 'x' when 'a' cancels it, so it has to be set anew for 'b' or that
  // never runs.
  then_ = [&] { ltmctm(&context_, next); };
  ltmstg(&context_, nullptr, 1, 2);
  start('b', 10);
  wait_for(2);
  EXPECT_EQ(ran(), "ab");
}

TEST_F(Timers, TheirCallbacksMayWorkOnAPolledPoolThatIsInUse) {
  ltmtimer* timer = make('a');
  ltmpool* pool = nullptr;
  ltmnpl(&context_, 1000, &pool);
  ltmtimer* polled = nullptr;
  // A thousand timers make starting and cancelling the group long enough for the alarm to fall
  // into the middle of it, where its callback changes the same list.
  for (int count = 0; count < 1000; ++count) ltmntp(&context_, pool, note, nullptr, 1, &polled);
  ltmntp(&context_, pool, note, nullptr, 2, &polled);
  then_ = [&] { ltmctm(&context_, polled); };
  for (int round = 0; round < 20; ++round) {
    ltmstm(&context_, polled, 1000);
    ltmstm(&context_, timer, 1);
    for (count_ = 0; count_ == 0;) {
      ltmstg(&context_, pool, 1, 500);
      ltmctg(&context_, pool, 1);
    }
    ub4 time_left = 0;
    ltmtimer* armed = nullptr;
    ltmnxp(&context_, pool, &time_left, &armed);
    // The callback cancelled the one timer outside the group, and the group was cancelled last, so
    // nothing may be left in the list.
    ASSERT_EQ(armed, nullptr);
  }
}

TEST_F(Timers, ASlowCallbackThatStartsItsTimerAgainIsNotEnteredInsideItself) {
  ltmtimer* timer = make('a');
  std::atomic<int> depth = 0;
  std::atomic<bool> nested = false;
  then_ = [&] {
    if (++depth > 1) nested = true;
    if (count_ < 5) ltmstm(&context_, timer, 1);
    // Sleeps three ticks while the timer is due after one, so the next alarm falls into this
    // callback and has to wait.
    std::this_thread::sleep_for(30ms);
    --depth;
  };
  ltmstm(&context_, timer, 1);
  wait_for(5);
  EXPECT_EQ(ran(), "aaaaa");
  EXPECT_FALSE(nested);
}

TEST_F(Timers, ACallbackThatKeepsStartingTimersIsNotInterruptedByAnotherManagers) {
  ltmctx other = {this, nullptr};
  ltmtimer* second = nullptr;
  ltmntm(&other, note, reinterpret_cast<void*>(uintptr_t('b')), 0, &second);
  ltmtimer* timer = make('a');
  int depth = 0;
  int greatest_depth = 0;
  then_ = [&] {
    greatest_depth = std::max(greatest_depth, ++depth);
    // The first run lasts 60 ms, and the other manager's timer comes due at 40 ms. The three
    // starts arm the timer once, so two runs of 'a' and one of 'b' follow, in an order that
    // depends on timing.
    for (int start = 0; count_ == 1 && start < 3; ++start) {
      ltmstm(&context_, timer, 1);
      std::this_thread::sleep_for(20ms);
    }
    --depth;
  };
  ltmstm(&other, second, 4);
  ltmstm(&context_, timer, 1);
  wait_for(3);
  EXPECT_THAT(ran(), testing::UnorderedElementsAre('a', 'a', 'b'));
  EXPECT_EQ(greatest_depth, 1);
  ltmdei(&other);
}

TEST_F(Timers, GoOnAfterACallbackHasJumpedOut) {
  static sigjmp_buf landing;
  then_ = [] { siglongjmp(landing, 1); };
  for (const char name : {'a', 'b', 'c'}) make(name, 1);
  // The saved mask matters: the jump leaves the signal handler, where the alarm's signal may be
  // blocked, and would otherwise keep it so. Each jump returns here with a nonzero value, skips
  // the start and waits again.
  if (sigsetjmp(landing, /*savemask=*/1) == 0) ltmstg(&context_, nullptr, 1, 2);
  wait_for(3);
  EXPECT_EQ(ran(), "abc");
}

TEST_F(Timers, RunInTheChildOfAForkBehindThoseOfItsParent) {
  start('a', 2);
  const pid_t child = fork();
  if (child == 0) {
    // Interval timers do not pass to a forked child, so 'a' depends on this start to get an alarm
    // there.
    start('b', 4);
    wait_for(2);
    // Leaves without the test framework's cleanup, which belongs to the parent.
    _exit(ran() == "ab" ? 0 : 1);
  }
  int status = -1;
  // The parent's own alarm may interrupt the wait, so it is repeated.
  while (waitpid(child, &status, 0) != child) {
  }
  EXPECT_EQ(status, 0);
  EXPECT_EQ(ran(), "a");
}

TEST_F(Timers, AJumpDoesNotStopTheAlarmsOfAnotherManager) {
  static sigjmp_buf landing;
  then_ = [] { siglongjmp(landing, 1); };
  ltmctx other = {this, nullptr};
  ltmtimer* second = nullptr;
  ltmntm(&other, note, reinterpret_cast<void*>(uintptr_t('b')), 0, &second);
  if (sigsetjmp(landing, /*savemask=*/1) == 0) {
    fixed_ticks = uint64_t{1} << 33;  // so that both come due at once
    start('a', 2);
    ltmstm(&other, second, 2);
    *fixed_ticks += 2;
  }
  wait_for(2);
  EXPECT_EQ(ran(), "ab");
  ltmdei(&other);
}

// The callback sleeps past the time of 'b' and then starts its own timer with the longest delay.
// The alarm has to be set for the overdue 'b', not for that delay.
TEST_F(Timers, TheLongestDelayKeepsNoOverdueAlarmOfAnotherManagerWaiting) {
  start('x', UINT32_MAX);
  ltmctx other = {this, nullptr};
  ltmtimer* slow = nullptr;
  ltmntm(&other, note, reinterpret_cast<void*>(uintptr_t('a')), 0, &slow);
  then_ = [&] {
    if (count_ > 1) return;
    std::this_thread::sleep_for(50ms);
    ltmstm(&other, slow, UINT32_MAX);
  };
  ltmstm(&other, slow, 1);
  start('b', 3);
  wait_for(2);
  EXPECT_EQ(ran(), "ab");
  ltmdei(&other);
}

TEST_F(Timers, AreStartedThoughALongOverdueOneOfAnotherManagerJumpsOut) {
  static sigjmp_buf landing;
  fixed_ticks = uint64_t{1} << 33;
  ltmtimer* started = make('a');
  ltmctx other = {this, nullptr};
  ltmtimer* overdue = nullptr;
  ltmntm(&other, note, reinterpret_cast<void*>(uintptr_t('b')), 0, &overdue);
  ltmstm(&other, overdue, 100);
  *fixed_ticks += 500;
  then_ = [] { siglongjmp(landing, 1); };
  // 'b' is 400 ticks overdue and jumps out around this start, yet 'a' has to be armed. The action
  // is then cleared so that 'a' does not jump as well.
  if (sigsetjmp(landing, /*savemask=*/1) == 0) ltmstm(&context_, started, 2);
  then_ = nullptr;
  *fixed_ticks += 2;
  wait_for(2);
  EXPECT_EQ(ran(), "ba");
  ltmdei(&other);
}

TEST_F(Timers, OverdueOnesOfManyManagersDoNotRunInsideOneAnother) {
  fixed_ticks = uint64_t{1} << 33;
  struct Overdue {
    ltmctx context;
    ltmtimer* timer;
  } managers[5] = {};
  int depth = 0;
  int greatest_depth = 0;
  then_ = [&] {
    greatest_depth = std::max(greatest_depth, ++depth);
    // The run with number k starts manager k - 1 again. That start could run the other overdue
    // timers inside this callback, which the depth would show. The clock stands still, so none
    // comes due twice.
    ltmstm(&managers[count_ - 1].context, managers[count_ - 1].timer, 100);
    --depth;
  };
  for (Overdue& manager : managers) {
    manager.context.user = this;
    ltmntm(&manager.context, note, reinterpret_cast<void*>(uintptr_t('m')), 0, &manager.timer);
    ltmstm(&manager.context, manager.timer, 100);
  }
  *fixed_ticks += 500;
  start('z', 1000);
  wait_for(std::size(managers));
  EXPECT_EQ(ran(), "mmmmm");
  EXPECT_EQ(greatest_depth, 1);
  for (Overdue& manager : managers) ltmdei(&manager.context);
}

TEST_F(Timers, GoOnWhereverAnotherHandlerJumpsOutOfACall) {
  static sigjmp_buf landing;
  static int readings_left;
  for (const int signal : {SIGUSR1, SIGXCPU}) {
    std::signal(signal, [](int) { siglongjmp(landing, 1); });
  }
  ltmtimer* early = make('a');
  ltmtimer* late = make('b');
  for (const int readings : {1, 2, 3, 4, 5, 6}) {
    readings_left = readings;
    on_reading = [] {
      // Fires at the chosen reading only, so the jump leaves the start at a different point in
      // each round. A call with fewer readings finishes undisturbed.
      if (--readings_left != 0) return;
      std::raise(SIGXCPU);
      std::raise(SIGUSR1);
    };
    if (sigsetjmp(landing, /*savemask=*/1) == 0) ltmstm(&context_, early, 1);
    on_reading = nullptr;
    count_ = 0;
    ltmstm(&context_, early, 1);
    ltmstm(&context_, late, 2);
    wait_for(2);
    EXPECT_EQ(ran(), "ab") << "after " << readings << " readings";
  }
  std::thread([&] { ltmctm(&context_, early); }).join();  // none has taken a lock along
  for (const int signal : {SIGUSR1, SIGXCPU}) std::signal(signal, SIG_DFL);
}

// The alarm may have interrupted the allocator in the thread that its callback runs in.
TEST_F(Timers, AThreadThatNeedsMemoryForOneKeepsNoOtherFromThem) {
  ltmini(&context_, 1, 0);
  // Takes the one place the manager was made with, so the next timer needs memory.
  ltmtimer* timer = start('x', 500);
  HostAllocator allocator;
  std::thread other;
  std::atomic<bool> cancelled = false;
  allocator.act_in_next_request([&] {
    other = std::thread([&] {
      ltmctm(&context_, timer);
      cancelled = true;
    });
    // If the allocating thread held the lock, the cancellation would wait for it; the limit turns
    // that into a failed check instead of a hang.
    for (int naps = 0; !cancelled && naps < 5000; ++naps) std::this_thread::sleep_for(1ms);
    EXPECT_TRUE(cancelled);
  });
  make('y');
  other.join();
  // `allocator` is destroyed before the fixture's destructor runs, so the manager ends here.
  ltmdei(&context_);
}

// An alarm that went by the time of day would be an hour late, and wait_for would give up long
// before.
TEST_F(Timers, RunInTimeThoughTheClockIsSetBack) {
  start('a', 10);
  set_back_by = 3600;
  wait_for(1);
  EXPECT_EQ(ran(), "a");
  set_back_by = 0;
}

TEST_F(Timers, MayEndWhileTheirAlarmIsPending) {
  start('a', 5);
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGALRM);
  pthread_sigmask(SIG_BLOCK, &signals, nullptr);
  // The 50 ms pass while the signal is blocked, so the alarm is pending when the manager ends.
  std::this_thread::sleep_for(100ms);
  EXPECT_EQ(ltmdei(&context_), 0);
}

// Overwrites 16 KiB below the caller's frame before jumping. Inlining would lose the separate
// frame, and without volatile the writes could be dropped.
[[gnu::noinline, gnu::no_sanitize_address]] void jump_over_used_stack(std::jmp_buf& landing) {
  volatile char stack[1 << 14];
  for (volatile char& byte : stack) byte = 'x';
  std::longjmp(landing, 1);
}

// The exception passes through ltmdrv. What the call might have left behind on its frames is then
// overwritten, and the jump would stumble over it.
TEST_F(PolledTimers, ACallbackMayThrow) {
  then_ = [] { throw 1; };
  start('a', 1);
  ++*fixed_ticks;
  EXPECT_THROW(ltmdrv(&context_, nullptr, nullptr), int);
  std::jmp_buf landing;
  if (setjmp(landing) == 0) jump_over_used_stack(landing);
}

TEST_F(Timers, RunsByTheCallerAndByTheAlarmShareTheList) {
  for (char name = 'a'; name <= 'l'; ++name) start(name, 1 + (name - 'a'));
  while (count_ < 12) ASSERT_EQ(ltmdrv(&context_, nullptr, nullptr), 0);
  // Each letter once shows that no timer was taken by both; the order may vary when an alarm cuts
  // in on a run.
  EXPECT_THAT(ran(), testing::UnorderedElementsAreArray(std::string("abcdefghijkl")));
}

TEST_F(Timers, OnlyTheLastReleaseDeliversAndARefusedHoldDoesNotCount) {
  ltmini(&context_, 1, LTM_POLLED);
  sltmbinding* binding = nullptr;
  SlosPayload report;
  ASSERT_EQ(sltmini(&report, &context_, &binding), 0);
  start('a', 1);
  // The last argument 0 holds the alarm and 1 releases it. Two holds need two releases, so the
  // alarm that comes due in the 100 ms stays undelivered after the first.
  sltmti(&report, &context_, binding, 0);
  sltmti(&report, &context_, binding, 0);
  sltmtmr(&report, &context_, binding, 2);
  std::this_thread::sleep_for(100ms);
  sltmti(&report, &context_, binding, 1);
  EXPECT_EQ(ran(), "");
  sltmti(&report, &context_, binding, 1);
  wait_for(1);
  EXPECT_EQ(ran(), "a");

  // Copied with a depth of 0; the refused hold must leave it there.
  sltmbinding stale = *binding;
  sltmdei(&report, &context_, binding);
  EXPECT_EQ(sltmti(&report, &context_, &stale, 0), LTM_ERROR_SIGNAL_LAYER);
  EXPECT_EQ(stale.hold_depth, 0);
}

TEST_F(Timers, RefuseBadArguments) {
  ltmpool* pool = nullptr;
  ub4 group = 0;
  EXPECT_EQ(ltmini(nullptr, 1, 0), LTM_ERROR_BAD_ARGUMENT);
  EXPECT_EQ(ltmini(&context_, 0, 0), LTM_ERROR_BAD_ARGUMENT);
  EXPECT_EQ(ltmini(&context_, 1U << 31, 0), LTM_ERROR_BAD_ARGUMENT);
  EXPECT_EQ(ltmnpl(&context_, -1, &pool), LTM_ERROR_BAD_ARGUMENT);
  // The refused calls above left no manager behind.
  EXPECT_EQ(ltmngid(&context_, &group), LTM_ERROR_NO_MANAGER);
  EXPECT_EQ(ltmstg(&context_, nullptr, 1, 1), LTM_ERROR_NO_MANAGER);
  EXPECT_EQ(ltmdei(&context_), LTM_ERROR_NO_MANAGER);
}

TEST_F(Timers, AFailedStartLeavesNoManager) {
  // Ends the manager whatever failed, and returns whether both steps worked.
  const auto make_and_end = [this] {
    const bool started = ltmini(&context_, 4, 0) == 0;
    EXPECT_EQ(context_.manager != nullptr, started);
    ltmtimer* timer = nullptr;
    const bool made = started && ltmntm(&context_, note, nullptr, 0, &timer) == 0;
    ltmdei(&context_);
    return made;
  };
  make_and_end();  // the signal layer keeps what it makes once
  for_each_allocation_failure(make_and_end);
}

}  // namespace
}  // namespace tessel::test
