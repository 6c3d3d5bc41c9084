// Faults in the signal thread. The trail holds the numbers of the events that the host hears of.
#include "signal_fixtures.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

std::atomic<int> answer;
std::atomic<int> faults_to_come;

int hear(int event, void*) {
  if (event == SSLSS_EVENT_SIGNAL && faults_to_come-- > 0) fault();
  trail.add(static_cast<char>('0' + event));
  return event == SSLSS_EVENT_SIGNAL ? SSLSS_ANSWER_CARRY_ON : answer.load();
}

std::string events_after_faults(int count, int hosts_answer, size_t awaited) {
  answer = hosts_answer;
  faults_to_come = count;
  sslssinit(1, hear, 1000);
  raise_from_kernel(SIGUSR1);
  return trail.take(awaited);
}

TEST_IN_FRESH_PROCESS(SignalThreadFaults, AreSurvivedAndTheRecordServedAgain) {
  EXPECT_EQ(events_after_faults(2, SSLSS_ANSWER_RECOVER, 5), "02021");
  EXPECT_EQ(events_after_faults(1, SSLSS_ANSWER_CARRY_ON, 2), "01");
  EXPECT_EQ(sslssterm(), 0);
}

TEST(SignalThreadFaults, EndTheProcessWhenTheHostSaysSoOrHadMerelyCarriedOn) {
  EXPECT_CRASH(events_after_faults(1, SSLSS_ANSWER_END_PROCESS, 9), "");
  EXPECT_CRASH(events_after_faults(2, SSLSS_ANSWER_CARRY_ON, 9), "");
}

TEST_IN_FRESH_PROCESS(SignalThreadFaults, InAForeignHandlerDropTheRecord) {
  answer = SSLSS_ANSWER_RECOVER;
  std::signal(SIGALRM, fault);
  sslssinit(1, hear, 1000);
  add_marker(SIGALRM, 'a');
  raise_from_kernel(SIGALRM);
  EXPECT_EQ(trail.take(2), "03");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThreadFaults, ADamagedListOfAlarmsIsMendedAroundTheDamage) {
  answer = SSLSS_ANSWER_RECOVER;
  sslssinit(1, hear, 1000);
  const int before = add_marker(SIGALRM, 'a');
  const int after = add_marker(SIGALRM, 'c');
  const int added = add_marker(SIGALRM, 'd');
  set_alarm(before, 1'000'000);

  // The signal thread is idle by now, so the next block is this handler's timer.
  void* page = make_page(PROT_READ | PROT_WRITE);
  HostAllocator allocator;
  allocator.serve_next_from(page);
  set_alarm(add_marker(SIGALRM, 'b'), 2'000'000);
  set_alarm(after, 3'000'000);
  mprotect(page, getpagesize(), PROT_NONE);

  EXPECT_EQ(set_alarm(added, 4'000'000), 0);
  EXPECT_EQ(trail.take(3), "002");
  // Each cancelled alarm hands the timer on to the next that was saved.
  for (const auto& [cancelled, thousands_left] : {std::pair{before, 3}, {after, 4}, {added, 0}}) {
    EXPECT_EQ(set_alarm(cancelled, 0), 0);
    EXPECT_EQ((seconds_on_timer() + 500) / 1000, thousands_left);
  }
  EXPECT_EQ(sslssterm(), 0);
}

}  // namespace
}  // namespace tessel::test
