// Ending a thread by SIGTERM, in both modes of the signal layer.
#include <sys/wait.h>
#include <tesselcore/checked_locks.h>
#include <unistd.h>

#include <csetjmp>
#include <fstream>
#include <functional>
#include <semaphore>

#include "signal_fixtures.h"
#include "support/threads.h"

namespace tessel::test {
namespace {

// A thread that has SIGTERM blocked until it is let go, and then waits for it or returns.
class Victim {
 public:
  // The constructor waits until the thread has blocked its signals. A kill() right after it
  // therefore stays pending until let_go(), instead of ending the thread at once.
  explicit Victim(bool returns = false) : returns_(returns) {
    sltstcr(nullptr, run, this, &thread_.id, nullptr);
    has_blocked_.acquire();
  }

  int kill() { return sltstkill(Context(), &thread_.id); }
  // Joins the thread, which uses this object's members, so it has to be called before the victim
  // goes out of scope.
  int let_go() {
    may_go_.release();
    return sltstjn(nullptr, &thread_.id);
  }

 private:
  static void* run(void* argument) {
    Victim& self = *static_cast<Victim*>(argument);
    sigset_t former;
    sigset_t all;
    sigfillset(&all);
    // The mask is closed before has_blocked_ is released, and the former one is kept. sigsuspend()
    // puts it back and waits in one step, so a pending SIGTERM arrives there. A returning victim
    // skips that loop and ends with the signal still blocked.
    pthread_sigmask(SIG_BLOCK, &all, &former);
    self.has_blocked_.release();
    self.may_go_.acquire();
    while (!self.returns_) sigsuspend(&former);
    return nullptr;
  }

  bool returns_;
  ThreadId thread_;
  std::binary_semaphore has_blocked_{0};
  std::binary_semaphore may_go_{0};
};

TEST_IN_FRESH_PROCESS(Kill, LeavesNoTraceHoweverOftenItIsAskedForAndTheThreadEnds) {
  for (const ub4 threaded : {0, 1}) {
    ASSERT_EQ(sslssinit(threaded, nullptr, 1), 0);
    Victim once, twice, returning(true);
    // One victim is asked twice before any of them may go, and they are let go in another order
    // than they were asked. One of them returns without ever opening its mask.
    for (Victim* victim : {&once, &twice, &returning, &twice}) EXPECT_EQ(victim->kill(), 0);
    for (Victim* victim : {&twice, &returning, &once}) EXPECT_EQ(victim->let_go(), 0);
    // This thread has already been joined, so the request must report a missing thread rather than
    // succeed.
    EXPECT_EQ(once.kill(), -ESRCH);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // for the signal thread to look
    EXPECT_EQ(sslsigprobe(SIGTERM), SIG_DFL);
  }
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(Kill, EndsAThreadThoughTheHostHasDisabledTheSignal) {
  add_marker(SIGTERM, 't');
  ASSERT_EQ(sslssdisablesig(&report, SIGTERM), 1);
  const SltsStart wait = [](void*) -> void* {
    while (true) pause();
  };
  for (const ub4 threaded : {0, 1}) {
    ASSERT_EQ(sslssinit(threaded, nullptr, 1000), 0);
    ThreadId thread;
    ASSERT_EQ(sltstcr(nullptr, wait, nullptr, &thread.id, nullptr), 0);
    // Nobody joins this thread, so its end shows only when a repeated request finds no such
    // thread. Requests before that may return something else.
    EXPECT_TRUE(eventually([&] { return sltstkill(Context(), &thread.id) == -ESRCH; }));
  }
  // One comparison covers two results: the trail must be empty, so the host's marker never ran,
  // and sslssterm() must return 0.
  EXPECT_EQ(trail.take() + std::to_string(sslssterm()), "0");
}

TEST_IN_FRESH_PROCESS(Kill, IsNoRequestToTerminateForAHandlerThatTheHostAddsMeanwhile) {
  Victim victim;
  ASSERT_EQ(victim.kill(), 0);
  // The kill is already pending on the victim when this handler is added, and the victim meets the
  // signal only in let_go(). The empty trail shows that the handler was not called for it.
  add_marker(SIGTERM, 't');
  EXPECT_EQ(victim.let_go(), 0);
  EXPECT_EQ(trail.take(), "");
}

TEST_IN_FRESH_PROCESS(Kill, ConcernsNoChildOfAForkWhichLacksTheThread) {
  Victim victim;
  ASSERT_EQ(victim.kill(), 0);
  const pid_t child = fork();
  if (child == 0) {
    // Only the forking thread exists in the child, so the victim must be reported missing there.
    // The raise must then end the child by the signal. If either step fails, the child exits
    // normally and WIFSIGNALED is false in the parent.
    if (victim.kill() == -ESRCH) std::raise(SIGTERM);
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGTERM) << status;
  EXPECT_EQ(victim.let_go(), 0);
}

TEST_IN_FRESH_PROCESS(Kill, ConcernsNoChildThatTheThreadForksBeforeItEnds) {
  // Static, because a lambda that is converted to a plain function pointer cannot capture.
  static int status = 0;
  const SltsStart fork_condemned = [](void*) -> void* {
    sigset_t termination;
    sigemptyset(&termination);
    sigaddset(&termination, SIGTERM);
    // Keeps the thread alive after it asks for its own end, so that it can still fork with the
    // request outstanding.
    pthread_sigmask(SIG_BLOCK, &termination, nullptr);
    ThreadId self;
    sltstgi(nullptr, &self.id);
    sltstkill(Context(), &self.id);
    const pid_t child = fork();
    if (child == 0) {
      // The child inherits the blocked mask but starts with no pending signals. Opening the mask
      // therefore delivers nothing, and the SIGTERM raised next is a new one that must end the
      // child.
      pthread_sigmask(SIG_UNBLOCK, &termination, nullptr);
      std::raise(SIGTERM);
    }
    waitpid(child, &status, 0);
    return nullptr;
  };
  ThreadId thread;
  ASSERT_EQ(sltstcr(nullptr, fork_condemned, nullptr, &thread.id, nullptr), 0);
  EXPECT_EQ(sltstjn(nullptr, &thread.id), 0);
  EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGTERM) << status;
  EXPECT_EQ(sslsigprobe(SIGTERM), SIG_DFL);
}

TEST_IN_FRESH_PROCESS(Kill, MayBeAskedForUnderALockThatTheHostTakesToFork) {
  HostsForkLock::install();
  Victim first, second;
  ASSERT_EQ(first.kill(), 0);
  HostsForkLock::mutex.lock();
  pid_t child = 0;
  std::jthread forking([&child] {
    child = fork();
    if (child == 0) _exit(0);
  });
  // From here on the forking thread waits inside fork() for the mutex that this thread holds. If
  // kill() in turn waited for the fork to finish, neither thread could go on.
  ASSERT_TRUE(eventually([] { return HostsForkLock::is_wanted.load(); }));
  EXPECT_EQ(second.kill(), 0);
  HostsForkLock::mutex.unlock();
  forking.join();
  EXPECT_EQ(waitpid(child, nullptr, 0), child);
  EXPECT_EQ(first.let_go() + second.let_go(), 0);
}

TEST_IN_FRESH_PROCESS(Kill, LeavesNoTraceWhenItMeetsTheDestructorOfAHostsKey) {
  static std::binary_semaphore is_ending{0};
  static pthread_key_t key;  // older than the library's, so its destructor comes first
  pthread_key_create(&key, [](void*) {
    is_ending.release();
    while (true) pause();
  });
  const SltsStart use_key = [](void*) -> void* {
    // A key's destructor runs only for a value that is not null, and the address of the key serves
    // as one. The destructor then never returns, so the kill has to end the thread after its start
    // routine is over.
    pthread_setspecific(key, &key);
    return nullptr;
  };
  ThreadId thread;
  ASSERT_EQ(sltstcr(nullptr, use_key, nullptr, &thread.id, nullptr), 0);
  is_ending.acquire();
  EXPECT_EQ(sltstkill(Context(), &thread.id) + sltstjn(nullptr, &thread.id), 0);
  EXPECT_EQ(sslsigprobe(SIGTERM), SIG_DFL);
}

TEST_IN_FRESH_PROCESS(Kill, OfAThreadThatHearsAnAlarmLeavesTheOthersTheirs) {
  const SslssPlainHandler mark_and_wait = [](int, void*) {
    trail.add('w');
    while (true) pause();
  };
  static const int first = add_handler(SIGALRM, mark_and_wait, 0);
  static const int second = add_marker(SIGALRM, 'a');
  sigset_t alarm;
  sigemptyset(&alarm);
  sigaddset(&alarm, SIGALRM);
  pthread_sigmask(SIG_BLOCK, &alarm, nullptr);  // so that the thread hears the first
  const SltsStart set_both_and_wait = [](void*) -> void* {
    // The first alarm is due long before the second, 10 against 100. Its handler never returns, so
    // the thread is ended inside that handler while the second alarm is still to come.
    EXPECT_EQ(set_alarm(second, 100) + set_alarm(first, 10), 0);
    while (true) pause();
  };
  ThreadId thread;
  ASSERT_EQ(sltstcr(nullptr, set_both_and_wait, nullptr, &thread.id, nullptr), 0);
  EXPECT_EQ(trail.take(1), "w");
  EXPECT_EQ(sltstkill(Context(), &thread.id) + sltstjn(nullptr, &thread.id), 0);
  // The thread that set the second alarm has been joined by now. The alarm must still arrive and
  // leave its mark once this thread accepts SIGALRM.
  pthread_sigmask(SIG_UNBLOCK, &alarm, nullptr);
  EXPECT_EQ(trail.take(1), "a");
}

TEST(Kill, DoesNotSwallowARequestToEndTheProcess) {
  const auto terminate_during_a_kill = [] {
    Victim victim;
    victim.kill();
    // The text expected on the error stream shows that this raise returns while the kill is
    // outstanding. The process must still die of SIGTERM afterwards. If the request were lost, the
    // sleep would run out and the death test would fail.
    std::raise(SIGTERM);
    std::cerr << "still here";
    victim.let_go();
    std::this_thread::sleep_for(std::chrono::seconds(20));
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(terminate_during_a_kill(), testing::KilledBySignal(SIGTERM), "still here");
}

// The request reaches the victim itself, passed on as in threaded mode, and merges with the
// victim's.
TEST(Kill, DoesNotSwallowARequestToEndTheProcessThatItsThreadHears) {
  const auto terminate_the_victim = [] {
    const SltsStart be_killed = [](void*) -> void* {
      sigset_t former;
      sigset_t termination;
      sigemptyset(&termination);
      sigaddset(&termination, SIGTERM);
      pthread_sigmask(SIG_BLOCK, &termination, &former);
      // Sent before the kill on purpose. SIGTERM is not a real-time signal, so a second one sent
      // to the thread while the first is pending is dropped, and one delivery has to stand for
      // both.
      pthread_sigqueue(pthread_self(), SIGTERM, {});
      {
        ThreadId self;
        sltstgi(nullptr, &self.id);
        sltstkill(Context(), &self.id);
      }
      while (true) sigsuspend(&former);
    };
    ThreadId thread;
    sltstcr(nullptr, be_killed, nullptr, &thread.id, nullptr);
    std::this_thread::sleep_for(std::chrono::seconds(20));
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(terminate_the_victim(), testing::KilledBySignal(SIGTERM), "");
}

TEST_IN_FRESH_PROCESS(Kill, PassesOnARequestToTerminateToAHandlerThatMayInterruptItself) {
  struct sigaction action = {};
  action.sa_handler = [](int) { trail.add('h'); };
  action.sa_flags = SA_NODEFER;
  sigaction(SIGTERM, &action, nullptr);
  Victim victim;
  sigset_t termination;
  sigemptyset(&termination);
  sigaddset(&termination, SIGTERM);
  // The victim saved its own mask before its constructor returned, so this closes SIGTERM for the
  // test's thread only. The request to the whole process then waits for the victim to open its
  // mask.
  pthread_sigmask(SIG_BLOCK, &termination, nullptr);
  ASSERT_EQ(victim.kill() + kill(getpid(), SIGTERM), 0);
  EXPECT_EQ(victim.let_go(), 0);  // it hears both
  pthread_sigmask(SIG_UNBLOCK, &termination, nullptr);
  EXPECT_EQ(trail.take(1), "h");
}

// The request reaches a thread of threaded mode that waits for a fork, and the victim ends first.
TEST(Kill, DoesNotSwallowARequestToEndTheProcessAsItsThreadEnds) {
  const auto terminate_at_the_end_of_a_kill = [] {
    HostsForkLock::install();
    sslssinit(1, nullptr, 1000);
    Victim victim;
    victim.kill();
    HostsForkLock::mutex.lock();
    sigset_t termination;
    sigemptyset(&termination);
    sigaddset(&termination, SIGTERM);
    // Both threads started below inherit this mask and so cannot take the SIGTERM sent at the end.
    // This thread opens its own mask again before it sends it.
    pthread_sigmask(SIG_BLOCK, &termination, nullptr);
    std::thread forking([] {
      if (fork() == 0) _exit(0);
    });
    while (!HostsForkLock::is_wanted) std::this_thread::yield();
    // let_go() joins, so it gets a thread of its own. A wait in there cannot keep this thread from
    // sending the signal.
    std::thread ending([&victim] { victim.let_go(); });
    pthread_sigmask(SIG_UNBLOCK, &termination, nullptr);
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    kill(getpid(), SIGTERM);
    std::this_thread::sleep_for(std::chrono::seconds(20));
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(terminate_at_the_end_of_a_kill(), testing::KilledBySignal(SIGTERM), "");
}

// Puts four kinds of lock behind one interface, so that take_lock() can wait for any of them
// through its void pointer.
struct Lock {
  std::function<void()> take;
  std::function<void()> give;
  std::function<int()> destroy;
};

// One buffer for each thread, because the handler runs on the thread that was signalled and must
// jump back into that thread's own take_lock().
thread_local sigjmp_buf landing;
std::atomic<pid_t> taker;

void* take_lock(void* lock) {
  // Returns 0 at first and 1 after the handler's jump, which then skips the lock. The mask is
  // saved because leaving a handler by a jump does not otherwise restore it, and SIGUSR1 would
  // stay blocked.
  if (sigsetjmp(landing, /*savemask=*/1) == 0) {
    taker = gettid();
    static_cast<Lock*>(lock)->take();
  }
  return nullptr;
}

// Whether take_lock() has come to wait for its lock.
bool taker_sleeps() {
  // The third word of the line is the state, as in "4711 (name) S". While taker is 0, or once the
  // thread is gone, there is no such file, so state stays empty and the result is false.
  std::ifstream status("/proc/self/task/" + std::to_string(taker) + "/stat");
  std::string state;
  status >> state >> state >> state;
  return state == "S";
}

TEST_IN_FRESH_PROCESS(Kill, ALockGoesOnWithoutAThreadThatIsEndedInItsWaitOrJumpsOutOfIt) {
  const Context context;
  SltsPr plain;
  sltskr checked;
  sltsmx mutex;
  sltsks semaphore;
  ASSERT_EQ(SltsPrInit(context, &plain) + sltskrinit(context, &checked), 0);
  // With a count of 1 the semaphore acts as a lock: one wait takes it and one post gives it back.
  ASSERT_EQ(sltskminit(context, &mutex) + sltsksinit(context, &semaphore, 1), 0);
  Lock locks[] = {
      {[&] { SltsPrWrite(context, &plain); }, [&] { SltsPrUnlock(context, &plain); },
       [&] { return SltsPrDestroy(context, &plain); }},
      {[&] { sltskrwrite(context, &checked); }, [&] { sltskrunlock(context, &checked); },
       [&] { return sltskrdestroy(context, &checked); }},
      {[&] { sltskmacq(context, &mutex); }, [&] { sltskmrel(context, &mutex); },
       [&] { return sltskmdes(context, &mutex); }},
      {[&] { sltskswait(context, &semaphore); }, [&] { sltskspost(context, &semaphore); },
       [&] { return sltsksdestroy(context, &semaphore); }}};
  std::signal(SIGUSR1, [](int) { siglongjmp(landing, 1); });
  for (Lock& lock : locks) {
    lock.take();
    for (const bool jumps : {true, false}) {
      ThreadId thread;
      // Reset before the thread starts, so that taker_sleeps() cannot look at the thread of the
      // previous round.
      taker = 0;
      ASSERT_EQ(sltstcr(context, take_lock, &lock, &thread.id, nullptr), 0);
      ASSERT_TRUE(eventually(taker_sleeps));
      EXPECT_EQ(jumps ? ssltstraise(context, &thread.id, SIGUSR1) : sltstkill(context, &thread.id),
                0);
      EXPECT_EQ(sltstjn(context, &thread.id), 0);
    }
    // Two waiters have left without the lock, one by a jump and one by its end. If the lock were
    // still handed to either of them, the take that follows would never return.
    lock.give();
    lock.take();
    lock.give();
    EXPECT_EQ(lock.destroy(), 0);
  }
}

// Ends a thread that has been woken and awaits the mutex. The wake-up is then the other waiter's.
TEST_IN_FRESH_PROCESS(Kill, AConditionVariableForgetsAThreadThatIsEndedBeforeItHasTheMutexAgain) {
  const Context context;
  sltsmx mutex;
  sltskc condition;
  ASSERT_EQ(sltskminit(context, &mutex) + sltskcinit(context, &condition), 0);
  Lock lock = {[&] {
    sltskmacq(context, &mutex);
    sltskcwait(context, &condition, &mutex);
  }};
  ThreadId thread;
  ASSERT_EQ(sltstcr(context, take_lock, &lock, &thread.id, nullptr), 0);
  ASSERT_TRUE(eventually([&] { return sltskgwcount(&condition, SLTSK_CONDITION) == 1; }));
  // Calls take directly and not through take_lock(), so taker still names the first thread.
  std::thread other([&] {
    lock.take();
    sltskmrel(context, &mutex);
  });
  ASSERT_TRUE(eventually([&] { return sltskgwcount(&condition, SLTSK_CONDITION) == 2; }));
  // Holding the mutex while signalling stops the woken thread between its wake-up and its return
  // from the wait, which is where it is to be ended.
  sltskmacq(context, &mutex);
  EXPECT_EQ(sltskcsignal(context, &condition), 0);
  ASSERT_TRUE(eventually([&] { return sltskgwcount(&mutex, SLTSK_MUTEX) == 1 && taker_sleeps(); }));
  EXPECT_EQ(sltstkill(context, &thread.id) + sltstjn(context, &thread.id), 0);
  sltskmrel(context, &mutex);
  // There was one signal for two waiters and the first has been ended, so the count reaches 0 only
  // if the wake-up has passed to the other.
  ASSERT_TRUE(eventually([&] { return sltskgwcount(&condition, SLTSK_CONDITION) == 0; }));
  other.join();
  EXPECT_EQ(sltskcdestroy(context, &condition), 0);
  EXPECT_EQ(sltskmdes(context, &mutex), 0);
}

}  // namespace
}  // namespace tessel::test
