/*
 * Tests how the process ends, reads time, sleeps, waits, scans the groups and routes resource
 * requests. The clock_gettime defined here stands in front of the kernel's, so a test can shift
 * the time of day that the library sees without touching the system's. That shift and the exit
 * handler are put back by the tests that change them.
 */
#include <sys/syscall.h>
#include <sys/time.h>
#include <tesselcore/locks.h>
#include <tesselcore/process.h>

#include <atomic>
#include <csignal>

#include "signal_fixtures.h"
#include "support/exact_buffer.h"

namespace {
std::atomic<time_t> set_forward_by = 0;  // seconds
}  // namespace

// The library's time of day, which a test may set.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  // Asks the kernel directly, since a call of clock_gettime would come back to this function. Only
  // CLOCK_REALTIME is shifted; monotonic clocks stay true.
  const long result = syscall(SYS_clock_gettime, clock, time);
  if (clock == CLOCK_REALTIME) time->tv_sec += set_forward_by;
  return static_cast<int>(result);
}

namespace tessel::test {
namespace {

TEST(Process, TheExitHandlerHearsHowItEnds) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  SlzExitHandler former;
  slzsetexithdl([](ub4 aborting) { std::cerr << "aborting " << aborting; }, &former);
  EXPECT_EXIT(slzexit(3), testing::ExitedWithCode(3), "aborting 0");
  EXPECT_EXIT(slzabort(), testing::KilledBySignal(SIGABRT), "aborting 1");
  slzsetexithdl(former, nullptr);
}

TEST_IN_FRESH_PROCESS(Clock, CountsFromAThreadsFirstReading) {
  SlosPayload payload;
  ub4 slept;
  EXPECT_EQ(sltrgcs(&payload), 0u);
  EXPECT_EQ(sltrusleep(&payload, 30'000, &slept), 0);
  EXPECT_EQ(slept, 30'000u);
  // 30'000 microseconds are 3 hundredths of a second, the unit of this count.
  EXPECT_GE(sltrgcs(&payload), 3u);
  std::thread([&] { EXPECT_EQ(sltrgcs(&payload), 0u); }).join();
}

// As when it is set back while they wait.
TEST(TimedWaits, EndInTimeWhenTheTimeOfDayIsAnother) {
  sltsmx mutex;
  sltspc condition;
  sltsmxi(nullptr, &mutex);
  sltspcinit(nullptr, &condition);
  sltsmna(nullptr, &mutex);
  // A deadline taken from the shifted time of day but awaited on the kernel's clock would lie an
  // hour too far off. The mutex stays held here, so the second thread can only time out.
  set_forward_by = 3600;
  EXPECT_EQ(sltspctimewait(nullptr, &condition, &mutex, 5), SLTS_TIMED_OUT);
  std::thread([&] {
    SlosError error;
    EXPECT_EQ(sltsmnta(&error, nullptr, &mutex, 5), SLTS_TIMED_OUT);
  }).join();
  set_forward_by = 0;
  sltsmnr(nullptr, &mutex);
  sltspcdestroy(nullptr, &condition);
  sltsmxd(nullptr, &mutex);
}

TEST_IN_FRESH_PROCESS(Sleep, ASignalCutsItShort) {
  std::signal(SIGALRM, slsigclk);
  // The timer repeats every 5 milliseconds, so a ring that comes before the sleep has begun is
  // followed by another.
  const itimerval often = {{0, 5000}, {0, 5000}};
  setitimer(ITIMER_REAL, &often, nullptr);
  SlosPayload payload;
  ub4 slept;
  EXPECT_EQ(sltrusleep(&payload, 99'000'000, &slept), 0);
  alarm(0);
  EXPECT_EQ(payload.os_error, EINTR);
  EXPECT_LT(slept, 99'000'000u);
}

TEST_IN_FRESH_PROCESS(Sleep, LastsItsIntervalInAnyThreadAndLeavesAlarmsAlone) {
  const auto sleep = [] {
    const auto start = std::chrono::steady_clock::now();
    sslsleep(&report, 50'000);
    EXPECT_EQ(report.code, 0u);
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(50));
  };
  // This alarm rings within the first sleep and must not shorten it. The one at 99 seconds must
  // still be on the timer afterwards.
  set_alarm(add_marker(SIGALRM, 'a'), 10);
  set_alarm(add_marker(SIGALRM, 'b'), 99'000);
  sleep();
  std::thread(sleep).join();
  EXPECT_EQ(trail.take(1), "a");
  EXPECT_GT(seconds_on_timer(), 0);
  sslsleep(&report, -1);
  EXPECT_EQ(report.code, SLTR_CODE_NO_TIMER);
}

TEST(GroupFile, AScanCopiesEveryEntry) {
  const ExactBuffer buffer(1 << 16);
  group entry;
  ub4 error;
  const auto next = [&](size_t size) { return sslzgetgrent(&error, &entry, buffer.data(), size); };
  sslzsetgrent();
  // A scan belongs to the thread that began it.
  std::thread([&] { EXPECT_EQ(next(buffer.size()), SSLZ_GROUP_NO_SCAN); }).join();
  EXPECT_EQ(next(sizeof(char*)), SSLZ_GROUP_BUFFER_TOO_SMALL);
  // Starts over, so that the entry for which the buffer was too small is read as well.
  sslzsetgrent();
  std::map<std::string, gid_t> groups;
  while (next(buffer.size()) == SSLZ_GROUP_READ) groups[entry.gr_name] = entry.gr_gid;
  sslzendgrent();
  EXPECT_EQ(next(buffer.size()), SSLZ_GROUP_NO_SCAN);
  EXPECT_TRUE(groups.contains("root"));
  for (const auto& [name, id] : groups) EXPECT_EQ(getgrnam(name.c_str())->gr_gid, id);
}

TEST_IN_FRESH_PROCESS(Resources, RequestsGoToTheCallbackOfTheirKind) {
  const auto request = [](ub4 kind) {
    return slrreg(nullptr, nullptr, nullptr, kind, nullptr, nullptr);
  };
  const SlrCallback echo = [](void*, void*, void*, ub4 kind, void*, void*) -> int {
    return 10 * kind;
  };
  EXPECT_EQ(slrrescbkfnreg(echo, SLR_RELEASE_OTHER), -1);
  EXPECT_EQ(slrrescbkfnreg(echo, SLR_RELEASE), 0);
  // Kinds 2 and 4 both reach the callback registered as SLR_RELEASE, and 10 times the kind shows
  // that it is passed on. Kinds 1 and 3 have no callback and give -1.
  EXPECT_THAT((std::vector{request(1), request(2), request(3), request(4)}),
              testing::ElementsAre(-1, 20, -1, 40));
}

}  // namespace
}  // namespace tessel::test
