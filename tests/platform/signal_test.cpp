// The signal layer in unthreaded mode. SIGXCPU stands for the synchronous signals, since no
// sanitizer has a handler of its own for it.
#include <dlfcn.h>
#include <sys/time.h>
#include <sys/wait.h>

#include <csetjmp>
#include <filesystem>

#include "signal_fixtures.h"
#include "support/host_allocator.h"
#include "support/install_root.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

void former_handler(int) { trail.add('F'); }

// A capital claims the signal; a small letter passes it on.
void mark_fault(int signal, void* mark, int* pass_on) {
  leave_mark(signal, mark);
  *pass_on = std::islower(static_cast<int>(reinterpret_cast<intptr_t>(mark)));
}

bool timer_is_running() {
  itimerval timer;
  getitimer(ITIMER_REAL, &timer);
  return timerisset(&timer.it_value);
}

TEST_IN_FRESH_PROCESS(Signals, HandlersRunNewestFirstThenTheFormerThenTheLast) {
  std::signal(SIGUSR1, former_handler);
  // z is registered second yet runs after the former handler, where SSLSS_RUN_LAST puts it; the
  // others run newest first. Ids count from 1 in the order of registration.
  const int ids[] = {add_marker(SIGUSR1, 'a'), add_marker(SIGUSR1, 'z', SSLSS_RUN_LAST),
                     add_marker(SIGUSR1, 'b')};
  EXPECT_THAT(ids, testing::ElementsAre(1, 2, 3));
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "baFz");

  sslssdisablesig(&report, SIGUSR1);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "F");
  for (const int id : ids) EXPECT_EQ(sslssunreghdlr(&report, SIGUSR1, id), 0);
  EXPECT_EQ(sslsigprobe(SIGUSR1), former_handler);
}

// It knows that by the type that signal() gives, so what would be the information is anything.
TEST_IN_FRESH_PROCESS(Signals, AHandlerOfTheHostMayCallTheLayersWithTheSignalOnly) {
  std::signal(SIGALRM, former_handler);
  add_marker(SIGALRM, 'a');
  // SIGTERM as a pointer would crash whoever reads through it. Only F is heard, because a has no
  // alarm that is due.
  sslsshandler(SIGALRM, reinterpret_cast<void*>(SIGTERM), reinterpret_cast<void*>(SIGTERM));
  EXPECT_EQ(trail.take(), "F");
}

TEST_IN_FRESH_PROCESS(Signals, DoNotEndTheProcessWhenTheirHandlerIsRemovedAsTheyArrive) {
  siginfo_t from_process = {};
  ucontext_t interrupted = {};
  // A zeroed si_code is SI_USER, so this looks like a signal that a process sent. No handler is
  // registered, and the default action of both signals would end the process, so the layer must
  // drop them.
  sslsshandler(SIGVTALRM, &from_process, &interrupted);
  sslsshandler(SIGTERM, &from_process, nullptr);  // from a host that has taken it by sigwait()
}

TEST_IN_FRESH_PROCESS(Signals, AHandlerMayRemoveItselfAndTheNext) {
  // Gets id 3, so as the newest it runs first, then removes itself and b, which has id 2. The walk
  // must still find a, and the layer must restore errno, which is overwritten here.
  const SslssExtendedHandler remove_two = [](int signal, void*, void* info, void*) {
    trail.add(static_cast<siginfo_t*>(info)->si_signo == signal ? 'x' : '?');
    sslssunreghdlr(&report, signal, 3);
    sslssunreghdlr(&report, signal, 2);
    errno = EIO;
  };
  add_marker(SIGUSR1, 'a');
  add_marker(SIGUSR1, 'b');
  add_handler(SIGUSR1, remove_two, 0, SSLSS_EXTENDED);
  errno = 0;
  std::raise(SIGUSR1);
  EXPECT_EQ(errno, 0);
  EXPECT_EQ(trail.take(), "xa");
}

TEST_IN_FRESH_PROCESS(Signals, RegistrationsThatConflictAreRefused) {
  // The steps build on one another. Function and argument together identify a handler, even under
  // other flags, so leave_mark with b is a new one. Repeating the same pair is accepted only for
  // SSLSS_DISPOSITION.
  const struct {
    int signal;
    SslssPlainHandler handler;
    char mark;
    ub4 flags, code;
  } steps[] = {{0, leave_mark, 'a', 0, SSLSS_BAD_SIGNAL},
               {NSIG, leave_mark, 'a', 0, SSLSS_BAD_SIGNAL},
               {SIGKILL, leave_mark, 'a', SSLSS_EXCLUSIVE, SSLSS_SYSTEM_REFUSED},
               {SIGKILL, leave_mark, 'a', 0, SSLSS_SYSTEM_REFUSED},
               {SIGUSR1, nullptr, 'a', 0, SSLSS_HANDLER_REFUSED},
               {SIGUSR1, leave_mark, 'a', SSLSS_RUN_LAST, 0},
               {SIGUSR1, leave_mark, 'a', 0, SSLSS_ALREADY_REGISTERED},
               {SIGUSR1, leave_mark, 'b', SSLSS_RUN_LAST, SSLSS_SECOND_RUN_LAST},
               {SIGUSR1, leave_mark, 'b', SSLSS_DISPOSITION, SSLSS_SIGNAL_IN_USE},
               {SIGUSR1, leave_mark, 'b', 0, 0},
               {SIGUSR2, leave_mark, 'a', SSLSS_DISPOSITION, 0},
               {SIGUSR2, leave_mark, 'a', SSLSS_DISPOSITION, 0},
               {SIGUSR2, leave_mark, 'b', 0, SSLSS_HANDLER_REFUSED}};
  for (const auto& step : steps) {
    EXPECT_EQ(add_handler(step.signal, step.handler, step.mark, step.flags) > 0, step.code == 0);
    EXPECT_EQ(report.code, step.code);
  }
  const int ignoring = add_handler(SIGPIPE, SIG_IGN, 0, SSLSS_DISPOSITION);
  EXPECT_EQ(sslsigprobe(SIGPIPE), SIG_IGN);
  sslssunreghdlr(&report, SIGPIPE, ignoring);
  EXPECT_GT(add_marker(SIGPIPE, 'a'), 0);
  EXPECT_EQ(sslssunreghdlr(&report, SIGPIPE, ignoring), -1);
  EXPECT_EQ(report.code, SSLSS_NO_SUCH_HANDLER);
  for_each_allocation_failure(
      [] { return sslssunreghdlr(&report, SIGALRM, add_marker(SIGALRM, 'a')) == 0; });
}

TEST_IN_FRESH_PROCESS(Signals, AHeldHandlerGetsOneLateDeliveryAndADisabledOneNone) {
  const ub4 id = add_marker(SIGUSR1, 'a');
  const auto modify = [id](ub4 operation) { return sslssmodhdlr(&report, SIGUSR1, id, operation); };
  for (const ub4 ending : {SSLSS_RELEASE, SSLSS_WAIT}) {
    // Of the two signals raised during the hold, one is delivered when it ends, by either
    // operation.
    modify(SSLSS_HOLD);
    std::raise(SIGUSR1);
    std::raise(SIGUSR1);
    EXPECT_EQ(trail.take(), "");
    EXPECT_EQ(modify(ending), 0);
    EXPECT_EQ(trail.take(), "a");
  }
  modify(SSLSS_DISABLE);
  // With its only handler disabled the signal is ignored, so the one raised now is lost and not
  // kept for SSLSS_ENABLE.
  EXPECT_EQ(sslsigprobe(SIGUSR1), SIG_IGN);
  std::raise(SIGUSR1);
  modify(SSLSS_ENABLE);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "a");
  EXPECT_EQ(modify(6), -1);
  EXPECT_EQ(report.code, SSLSS_BAD_OPERATION);
}

TEST_IN_FRESH_PROCESS(Signals, ANewHandlerRunsThoughAllOthersAreDisabled) {
  const int first = add_marker(SIGUSR1, 'a');
  sslssmodhdlr(&report, SIGUSR1, first, SSLSS_DISABLE);
  // Disabling a has left the signal ignored, so this must put the dispatcher back. The first raise
  // gives b, the second, with a enabled, ba.
  add_marker(SIGUSR1, 'b');
  std::raise(SIGUSR1);
  sslssmodhdlr(&report, SIGUSR1, first, SSLSS_ENABLE);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "bba");
}

TEST_IN_FRESH_PROCESS(Signals, SuspendingLetsABlockedSignalIn) {
  const SslssHandlerName list[] = {{SIGUSR2, static_cast<ub4>(add_marker(SIGUSR2, 'b'))},
                                   {SIGUSR1, static_cast<ub4>(add_marker(SIGUSR1, 'a'))},
                                   {}};
  // The first raise stays pending until sslsssuspend lets it in. The raise after that yields
  // nothing, so the signal is blocked again once the call returns.
  sslssBlockAsynchSignals();
  std::raise(SIGUSR1);
  EXPECT_EQ(sslsssuspend(&report, list), 0);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "a");
  const SslssHandlerName unknown[] = {{SIGUSR1, 7}, {}};
  EXPECT_EQ(sslsssuspend(&report, unknown), -1);
  EXPECT_EQ(report.values[0], 7u);
}

TEST_IN_FRESH_PROCESS(Faults, TheWalkEndsAtTheHandlerThatClaimsOne) {
  add_handler(SIGXCPU, mark_fault, 'a');
  const int claiming = add_handler(SIGXCPU, mark_fault, 'B');
  add_handler(SIGXCPU, mark_fault, 'c');
  raise_from_kernel(SIGXCPU);
  EXPECT_EQ(trail.take(), "cB");
  sslssunreghdlr(&report, SIGXCPU, claiming);
  // Twenty rounds, more than the ten nested faults that the layer allows, show that a finished one
  // no longer counts. Nobody claims these, but they come from raise() and not from the kernel, so
  // the process lives.
  for (int round = 0; round < 20; ++round) {
    std::raise(SIGXCPU);
    EXPECT_EQ(trail.take(), "ca");
  }
}

TEST_IN_FRESH_PROCESS(Faults, TheirInformationReachesExtendedAndFormerHandlers) {
  struct sigaction former = {};
  former.sa_flags = SA_SIGINFO;
  former.sa_sigaction = [](int signal, siginfo_t* info, void*) {
    if (info->si_signo == signal) trail.add('F');
  };
  sigaction(SIGXCPU, &former, nullptr);
  const SslssExtendedFaultHandler extended = [](int signal, void* mark, void* info, void*,
                                                int* pass_on) {
    if (static_cast<siginfo_t*>(info)->si_signo == signal) mark_fault(signal, mark, pass_on);
  };
  add_handler(SIGXCPU, extended, 'x', SSLSS_EXTENDED);
  for (int round = 0; round < 20; ++round) {
    std::raise(SIGXCPU);
    EXPECT_EQ(trail.take(), "xF");
  }
}

TEST(Faults, OneThatNobodyClaimsEndsTheProcess) {
  EXPECT_CRASH((add_handler(SIGXCPU, mark_fault, 'a'), raise_from_kernel(SIGXCPU)), "");
  // The zeroed si_code would read as SI_USER, but si_signo is 0 and not SIGXCPU, and the process
  // must end.
  siginfo_t not_filled_in = {};
  EXPECT_CRASH(sslsshandler(SIGXCPU, &not_filled_in, nullptr), "");
}

void nest_faults(int depth) {
  static int left;
  left = depth;
  std::signal(SIGXCPU, [](int) {
    // Each call raises the next fault from inside the former handler: a depth of 10 makes ten
    // faults, one within the other, and the tenth brings left to 0.
    if (--left > 0) raise_from_kernel(SIGXCPU);
  });
  const int id = add_handler(SIGXCPU, mark_fault, 'a');
  raise_from_kernel(SIGXCPU);
  sslssunreghdlr(&report, SIGXCPU, id);
}

TEST(Faults, OnlyTheEleventhNestedOneEndsTheProcess) {
  // Two runs of ten show that the count falls back to zero, and alive in the output that the end
  // came only with eleven.
  EXPECT_CRASH((nest_faults(10), nest_faults(10), std::cerr << "alive", nest_faults(11)), "alive");
}

sigjmp_buf back;

void recover_and_go_deeper(int levels) {
  // Takes up stack, so that each level raises its signal deeper than the one before. Its use after
  // the recursive call keeps the frame in place until then.
  volatile char room[200] = {};
  // The 1 saves the signal mask, so the jump out of the handler also brings back the mask from
  // before the signal.
  if (sigsetjmp(back, 1) == 0) std::raise(SIGXCPU);
  if (levels > 1) recover_and_go_deeper(levels - 1);
  room[0] = room[1];
}

TEST_IN_FRESH_PROCESS(Faults, AFormerHandlerThatJumpsAwayIsNoNesting) {
  // Static, because a plain local changed after sigsetjmp has no defined value after the jump.
  // Rounds 1 to 19 raise and jump back; the twentieth does not, which leaves 19 marks.
  static int rounds = 0;
  std::signal(SIGXCPU, [](int) { siglongjmp(back, 1); });
  add_handler(SIGXCPU, mark_fault, 'a');
  sigsetjmp(back, 1);
  if (++rounds < 20) std::raise(SIGXCPU);
  EXPECT_EQ(trail.take().size(), 19u);
  recover_and_go_deeper(20);
  EXPECT_EQ(trail.take().size(), 20u);
}

// One way for the former handler to bring about the end: it installs successor, raises the signal
// again if raises is set, and the process must then die of last_signal. Its sa_flags are flags.
struct Ending {
  int signal;
  unsigned flags;
  SslssSystemHandler successor;  // SIG_ERR for none
  bool raises;
  int last_signal;
};

// The signal thread looks for a displaced dispatcher while the former handler runs.
void end_by_former_handler(const Ending& chosen) {
  static Ending ending;
  static int calls = 0;
  ending = chosen;
  struct sigaction former = {};
  former.sa_flags = static_cast<int>(ending.flags);
  former.sa_handler = [](int signal) {
    // Breaks a loop in which the former handler is called again and again: exit code 1 fails the
    // test instead of letting it hang.
    if (++calls > 3) _exit(1);
    if (ending.successor != SIG_ERR) std::signal(signal, ending.successor);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    if (ending.raises) std::raise(signal);
  };
  sigaction(ending.signal, &former, nullptr);
  sslssinit(1, nullptr, 5);
  // A real fault: the instruction is repeated when the handler returns, so the signal comes again
  // even if the handler does not raise it.
  if (ending.signal == SIGSEGV) fault();
  add_marker(ending.signal, 'a');
  std::raise(ending.signal);
}

TEST(Signals, TheFormerHandlerMayLeaveTheEndOfTheProcessToAnother) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const SslssSystemHandler kill_process = [](int) { std::raise(SIGKILL); };
  for (const Ending& ending : {Ending{SIGSEGV, 0, SIG_DFL, false, SIGSEGV},
                               {SIGSEGV, 0, SIG_DFL, true, SIGSEGV},
                               {SIGSEGV, 0, kill_process, false, SIGKILL},
                               {SIGSEGV, SA_RESETHAND, SIG_ERR, false, SIGSEGV},
                               {SIGTERM, 0, SIG_DFL, true, SIGTERM},
                               {SIGTERM, SA_RESETHAND, SIG_ERR, true, SIGTERM},
                               {SIGPIPE, 0, SIG_DFL, true, SIGPIPE},
                               {SIGALRM, 0, SIG_DFL, true, SIGALRM},
                               {SIGALRM, SA_RESETHAND, SIG_ERR, true, SIGALRM}}) {
    EXPECT_EXIT(end_by_former_handler(ending), testing::KilledBySignal(ending.last_signal), "");
  }
}

TEST_IN_FRESH_PROCESS(Signals, OutliveAFormerHandlerThatTheSystemCallsOnce) {
  struct sigaction former = {};
  former.sa_flags = SA_RESETHAND;
  former.sa_handler = former_handler;
  sigaction(SIGALRM, &former, nullptr);
  const int id = add_marker(SIGALRM, 'a');
  for (int round = 0; round < 2; ++round) {
    // A ring of the layer's own alarm is not passed on to the former handler: the trail holds a
    // and no F, and the second round still works.
    set_alarm(id, 10);
    EXPECT_EQ(trail.take(1), "a");
  }
}

TEST_IN_FRESH_PROCESS(Signals, AHandlerCanRunOnTheAlternateStack) {
  static char stack[1 << 18];
  ASSERT_EQ(sslsigaltstack(&report, stack, sizeof stack, SSLSS_STACK_INSTALL), 0);
  const SslssPlainHandler locate = [](int, void*) {
    const auto* frame = static_cast<char*>(__builtin_frame_address(0));
    trail.add(frame > stack && frame < std::end(stack) ? 'y' : 'n');
  };
  add_handler(SIGUSR1, locate, 0, SSLSS_ALTERNATE_STACK);
  std::raise(SIGUSR1);
  EXPECT_EQ(sslsigaltstack(&report, stack, sizeof stack - 1, SSLSS_STACK_REMOVE), -1);
  EXPECT_EQ(report.values[1], sizeof stack);
  EXPECT_EQ(sslsigaltstack(&report, stack, sizeof stack, SSLSS_STACK_REMOVE), 0);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "yn");
}

TEST_IN_FRESH_PROCESS(Alarms, ShareOneTimerAndRingInOrder) {
  std::signal(SIGALRM, former_handler);
  const int never = add_marker(SIGALRM, 'n');
  const int first = add_marker(SIGALRM, 'a');
  const int second = add_marker(SIGALRM, 'b');
  set_alarm(never, 99'000);
  set_alarm(second, 99'000);
  // No alarm is due yet, so the signal goes to the former handler alone.
  std::raise(SIGALRM);
  EXPECT_EQ(trail.take(), "F");

  EXPECT_EQ(set_alarm(first, 1), 0);
  EXPECT_EQ(set_alarm(second, 30), 0);
  EXPECT_EQ(trail.take(2), "ab");
  EXPECT_TRUE(timer_is_running());
  EXPECT_EQ(set_alarm(never, 0), 0);
  EXPECT_FALSE(timer_is_running());

  set_alarm(never, 99'000);
  sslssunreghdlr(&report, SIGALRM, never);
  EXPECT_FALSE(timer_is_running());
  EXPECT_EQ(set_alarm(never, 10), -1);
  EXPECT_EQ(report.code, SSLSS_NO_SUCH_HANDLER);
  EXPECT_EQ(set_alarm(first, -1000), -1);
  EXPECT_EQ(report.code, SSLSS_TIMER_FAILED);
}

TEST_IN_FRESH_PROCESS(Alarms, TheTimerStopsWithTheLastThoughAnotherSignalCameBeforeItsOwn) {
  for (int round = 0; round < 10; ++round) {
    const int id = add_marker(SIGALRM, 'a');
    set_alarm(id, 20);
    // Sets raised signals against the timer's own: one of them may come first and find the alarm
    // due. The handler must run just once, and removing it must leave no timer behind.
    std::string heard;
    while ((heard = trail.take()).empty()) raise(SIGALRM);
    EXPECT_EQ(heard, "a");
    sslssunreghdlr(&report, SIGALRM, id);
    itimerval timer;
    getitimer(ITIMER_REAL, &timer);
    EXPECT_FALSE(timerisset(&timer.it_value));
  }
}

TEST_IN_FRESH_PROCESS(Alarms, ARingThatWasIgnoredDoesNotStopTheLaterOnes) {
  const int early = add_marker(SIGALRM, 'e');
  const int late = add_marker(SIGALRM, 'l');
  for (const int id : {early, late}) sslssmodhdlr(&report, SIGALRM, id, SSLSS_DISABLE);
  set_alarm(late, 999'000);
  // Takes the timer over from late. With both handlers disabled its signal is ignored and nothing
  // moves the timer on, so SSLSS_ENABLE has to set it for late again. The lost ring is not made up
  // for.
  set_alarm(early, 10);
  ASSERT_TRUE(eventually([] { return !timer_is_running(); }));
  for (const int id : {early, late}) sslssmodhdlr(&report, SIGALRM, id, SSLSS_ENABLE);
  EXPECT_GT(seconds_on_timer(), 0);
  EXPECT_EQ(trail.take(), "");
}

TEST_IN_FRESH_PROCESS(Alarms, DoNotEndAHostThatHasRestoredTheDefaultAction) {
  std::signal(SIGALRM, former_handler);
  const int early = add_marker(SIGALRM, 'e');
  const int late = add_marker(SIGALRM, 'l');
  set_alarm(early, 99'000);
  std::signal(SIGALRM, SIG_DFL);
  // Must put the dispatcher back in place of SIG_DFL, or the ring would end the process.
  set_alarm(late, 10);
  EXPECT_EQ(trail.take(1), "l");

  set_alarm(late, 100'000);
  std::signal(SIGALRM, SIG_DFL);
  // early is due before late, so cancelling it moves the timer on, and the dispatcher has to
  // return once more.
  set_alarm(early, 0);
  EXPECT_NE(sslsigprobe(SIGALRM), SIG_DFL);
  for (const int id : {early, late}) sslssunreghdlr(&report, SIGALRM, id);
  EXPECT_EQ(sslsigprobe(SIGALRM), SIG_DFL);
}

TEST_IN_FRESH_PROCESS(Alarms, AHandlerThatCallsTheLayerDoesNotOpenTheDispatchToAnother) {
  const SslssPlainHandler cancel_first = [](int, void*) {
    sigset_t blocked;
    pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
    trail.add(sigismember(&blocked, SIGALRM) ? 'y' : 'n');
    // Whichever handler runs second sees whether this call, made by the first, has unblocked
    // SIGALRM.
    set_alarm(1, 0);
  };
  // The arguments differ because the same function with the same argument would be refused as
  // already registered.
  const int ids[] = {add_handler(SIGALRM, cancel_first, 1), add_handler(SIGALRM, cancel_first, 2)};
  // The rings are kept from the layer until both alarms have expired.
  const SslssSystemHandler dispatcher = sslsigreghndlr(SIGALRM, SIG_IGN, 0);
  for (const int id : ids) set_alarm(id, 10);
  std::this_thread::sleep_for(std::chrono::milliseconds(30));
  sslsigreghndlr(SIGALRM, dispatcher, 0);
  std::raise(SIGALRM);
  EXPECT_EQ(trail.take(), "yy");
}

// To know a thread takes memory, and its alarm may have interrupted the allocator.
TEST_IN_FRESH_PROCESS(Alarms, DoNotMakeTheirThreadKnownToTheLayer) {
  const SslssPlainHandler renew = [](int, void*) {
    set_alarm(1, 99'000);
    trail.add('r');
  };
  ASSERT_EQ(ThreadId::own_number(), 1u);
  set_alarm(add_handler(SIGALRM, renew, 0), 10);
  // The new thread inherits this mask and unblocks SIGALRM for itself, so the alarm arrives there
  // and not in the main thread.
  sslssBlockAsynchSignals();
  std::thread([] {
    const sigset_t alarm = [] {
      sigset_t signals;
      sigemptyset(&signals);
      sigaddset(&signals, SIGALRM);
      return signals;
    }();
    pthread_sigmask(SIG_UNBLOCK, &alarm, nullptr);
    EXPECT_EQ(trail.take(1), "r");
  }).join();
  // Had the alarm's thread been given a number, this one would get 3.
  std::thread([] { EXPECT_EQ(ThreadId::own_number(), 2u); }).join();
}

TEST_IN_FRESH_PROCESS(Alarms, StayBehindWhenTheProcessForks) {
  const int parents = add_marker(SIGALRM, 'p');
  const int childs = add_marker(SIGALRM, 'c');
  set_alarm(parents, 50);
  const pid_t child = fork();
  if (child == 0) {
    trail.take();  // the parent's, if it rang before
    // An alarm carried over from the parent would be due before these 100 milliseconds and give p.
    // _exit reports the result and skips the parent's teardown in the child.
    set_alarm(childs, 100);
    _exit(trail.take(1) == "c" ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(trail.take(1), "p");
}

TEST_IN_FRESH_PROCESS(Alarms, OneThatMissedItsSignalIsRungByTheNext) {
  set_alarm(add_marker(SIGALRM, 'a'), 500);
  sslssarm(0);
  std::this_thread::sleep_for(std::chrono::milliseconds(3550));
  // By now a is 3050 milliseconds overdue. Setting another alarm must ring it before the call
  // returns, since take() does not wait here.
  set_alarm(add_marker(SIGALRM, 'b'), 99'000);
  EXPECT_EQ(trail.take(), "a");
}

// The address sanitizer refuses a second definition of the library's variables.
#ifndef __SANITIZE_ADDRESS__
TEST_IN_FRESH_PROCESS(Signals, ASecondCopyOfTheLibraryForwardsToTheFirst) {
  const TemporaryFolder folder;
  // Under another path the loader makes a second library of it, with functions at addresses of
  // their own. Id 2 and the order ba show that both copies share one list of handlers; separate
  // lists would each give 1.
  std::filesystem::copy_file(install_root() + "/lib/libtesselcore.so.19.1", folder.path("copy.so"));
  void* copy = dlopen(folder.path("copy.so").c_str(), RTLD_LAZY);
  ASSERT_NE(copy, nullptr) << dlerror();
  const auto register_there =
      reinterpret_cast<decltype(&sslssreghdlr)>(dlsym(copy, "sslssreghdlr"));
  ASSERT_NE(register_there, &sslssreghdlr);

  EXPECT_EQ(add_marker(SIGUSR1, 'a'), 1);
  EXPECT_EQ(register_there(&report, SIGUSR1, reinterpret_cast<SslssHandler>(leave_mark),
                           reinterpret_cast<void*>('b'), 0),
            2);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "ba");
}
#endif

}  // namespace
}  // namespace tessel::test
