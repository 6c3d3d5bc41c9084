// The signal layer in threaded mode, and alarms among threads in either.
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csetjmp>
#include <semaphore>
#include <utility>
#include <vector>

#include "signal_fixtures.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

// Drives a signal layer through its C calls and judges it by the letters that its handlers append
// to a shared trail, which each test then compares with the order it expects. A test may install
// handlers before sslssinit, after it or after sslssterm, and so covers both modes and the changes
// between them. Callbacks given to sslssinit answer signals sent with raise_from_kernel and stand
// apart from the handlers. Blocked masks, sleeps, forks and ending threads put a signal or an
// alarm at an awkward moment. Flags and handler ids are not reset, so the tests count on a process
// of their own. The last test exercises the recursive mutex alone.
int mark_kernel_signal(int event, void* data) {
  trail.add(event == SSLSS_EVENT_SIGNAL && *static_cast<int*>(data) == SIGUSR1 ? 'K' : '?');
  return SSLSS_ANSWER_CARRY_ON;
}

// Handshake between keep_signal_thread_busy and a test: this one says that the callback has been
// entered, may_go_on lets it return. Neither goes back to false, so a process can hold the
// callback up only once.
std::atomic<bool> is_answering = false;
std::atomic<bool> may_go_on = false;

// Occupies the thread that answers until the test sets may_go_on. Tests wait for is_answering
// first, so that what they do next surely falls inside an answer. Once may_go_on is set, later
// calls return without delay.
int keep_signal_thread_busy(int, void*) {
  is_answering = true;
  EXPECT_TRUE(eventually([] { return may_go_on.load(); }));
  return SSLSS_ANSWER_CARRY_ON;
}

TEST_IN_FRESH_PROCESS(SignalThread, TakesTheKernelsSignalsAndLeavesThreadsTheirOwn) {
  // Outside threaded mode a signal cannot be aimed at a thread, so the call has to fail.
  EXPECT_EQ(sslssThreadKill(&report, ThreadId::own_number(), SIGUSR1), -1);
  ASSERT_EQ(sslssinit(1, mark_kernel_signal, 1000), 0);
  // A second start nests: it takes two calls of sslssterm below to match. It brings no callback,
  // yet the first one's must still answer, as the 'K' shows.
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  add_marker(SIGUSR1, 'a', SSLSS_EXCLUSIVE);
  raise_from_kernel(SIGUSR1);
  // The handler 'a' is exclusive and belongs to this thread, but a signal from the kernel goes to
  // the callback and must not reach it as well.
  EXPECT_EQ(trail.take(1), "K");

  std::thread([] {
    // The thread sanitizer may lose a signal that arrives during a thread's first blocking call.
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // Ids count on within a signal across threads: 'a' has 1, so this one gets 2.
    EXPECT_EQ(add_marker(SIGUSR1, 'b'), 2);
    EXPECT_EQ(sslssThreadKill(&report, ThreadId::own_number(), SIGUSR1), 0);
    EXPECT_EQ(trail.take(1), "b");
  }).join();
  // std::raise aims at the calling thread, so this has to find 'a' and not the 'b' of the thread
  // that has ended.
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(1), "a");
  EXPECT_EQ(sslssterm(), 0);
  EXPECT_EQ(sslssterm(), 0);
}

// Its information is the sender's, wherever it is heard.
TEST_IN_FRESH_PROCESS(SignalThread, ASignalForTheProcessFindsAHandlerWhicheverThreadGetsIt) {
  // Static, because a lambda that is to become a plain function pointer cannot capture.
  static std::atomic<int> value;
  const SslssExtendedHandler keep_value = [](int, void*, void* info, void*) {
    value = static_cast<siginfo_t*>(info)->si_value.sival_int;
    trail.add('e');
  };
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGUSR1);
  // Steers signals for the process to another thread. This thread blocks SIGUSR1 before it starts
  // the new one, which inherits the mask and opens it for itself, so the kernel has to choose a
  // thread other than this one. Afterwards this thread listens again, and can take what was left
  // pending for it.
  const auto send_to_other_thread = [&] {
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    std::thread([&] {
      pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
      // Carries the value 42, which the handler must find in the signal's information even if it
      // runs in a thread other than the one that got the signal.
      sigqueue(getpid(), SIGUSR1, {.sival_int = 42});
      kill(getpid(), SIGUSR1);
    }).join();
    pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
  };
  const int older = add_marker(SIGUSR1, 'o');
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  send_to_other_thread();
  // A handler from before threaded mode belongs to no one thread, so it hears both sends, the one
  // by sigqueue and the one by kill.
  EXPECT_EQ(trail.take(2), "oo");
  EXPECT_EQ(sslssmodhdlr(&report, SIGUSR1, older, SSLSS_DISABLE), 0);
  send_to_other_thread();
  // With its one handler disabled, SIGUSR1 must do nothing. Its default action would end the
  // process.
  EXPECT_EQ(trail.take(), "");
  add_handler(SIGUSR1, keep_value, 0, SSLSS_EXTENDED);
  send_to_other_thread();
  // Looks at the first letter only, since a standard signal that is already pending is not queued
  // a second time, and the two sends may thus be heard once or twice.
  EXPECT_EQ(trail.take(1)[0], 'e');
  EXPECT_EQ(value, 42);
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, ASignalForTheProcessIsNotLeftToAThreadThatIsPastHearingIt) {
  // Runs as the callback, so the marker 's' becomes a handler of the thread that answers. 'K'
  // stands for a valid id.
  const SslssNotify add_handler_there = [](int, void*) {
    trail.add(add_marker(SIGUSR1, 's') > 0 ? 'K' : '?');
    return int{SSLSS_ANSWER_CARRY_ON};
  };
  // Destructor of a thread-specific key, so it runs while its thread is ending. SIGTERM goes to
  // the process as a whole, and 't' from the main thread must hear it, not the 'e' of the thread
  // that is on its way out.
  const auto terminate = [](void*) {
    kill(getpid(), SIGTERM);
    EXPECT_EQ(trail.take(1), "t");
  };
  add_marker(SIGUSR1, 'u');
  add_marker(SIGTERM, 't');
  pthread_key_t key;
  ASSERT_EQ(pthread_key_create(&key, terminate), 0);
  ASSERT_EQ(sslssinit(1, add_handler_there, 1000), 0);
  std::binary_semaphore may_end{0};  // once this thread hears signals, which it blocks to start one
  std::thread ending([&] {
    may_end.acquire();
    add_marker(SIGTERM, 'e');
    // The value itself does not matter, but it must not be null: pthreads calls a key's destructor
    // only for a non-null value.
    pthread_setspecific(key, &trail);
  });
  may_end.release();
  ending.join();
  raise_from_kernel(SIGUSR1);
  EXPECT_EQ(trail.take(1), "K");
  // By now the answering thread has a handler of its own, 's'. A signal for the process must still
  // come out as 'u'.
  kill(getpid(), SIGUSR1);
  EXPECT_EQ(trail.take(1), "u");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, ARequestToTerminateIsNotLostInAThreadThatIsEnding) {
  pthread_key_t key;
  add_marker(SIGTERM, 't');
  // Here the signal is aimed at the ending thread itself, unlike a kill for the process, so no
  // other thread could have received it in its place.
  ASSERT_EQ(pthread_key_create(&key, [](void*) { std::raise(SIGTERM); }), 0);
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::thread([key] {
    // Gives the thread a handler of its own, for a different signal, so that the layer has
    // something to tidy away when the thread ends.
    add_marker(SIGUSR1, 'u');
    pthread_setspecific(key, &trail);
  }).join();
  // The handler from before threaded mode has to hear the request exactly once.
  EXPECT_EQ(trail.take(), "t");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, LeavesNoDescriptorToProgramsThatTheHostStarts) {
  // F_GETFD yields 0 for an open descriptor without the close-on-exec flag, 1 for one that has it
  // and -1 for one that is closed. Counting the zeros thus counts what a program started by exec
  // would inherit.
  const auto count_inheritable = [] {
    int count = 0;
    for (int descriptor = 0; descriptor < 256; ++descriptor) {
      if (fcntl(descriptor, F_GETFD) == 0) ++count;
    }
    return count;
  };
  const int before = count_inheritable();
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  // Whatever descriptors the start has opened must carry close-on-exec, or the count would have
  // risen.
  EXPECT_EQ(count_inheritable(), before);
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, HandlersFromOneModeStandInForThoseOfTheOther) {
  const SslssPlainFaultHandler mark_fault = [](int, void*, int*) { trail.add('f'); };
  // Raises SIGUSR1 before SIGTRAP, so the full answer reads "uf" and a missing letter tells which
  // of the two was not heard.
  const auto raise_both = [] {
    for (const int signal : {SIGUSR1, SIGTRAP}) std::raise(signal);
    return trail.take();
  };
  const auto add_both = [&] {
    return std::pair(add_marker(SIGUSR1, 'u'), add_handler(SIGTRAP, mark_fault, 0));
  };
  const auto [user, fault] = add_both();
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  EXPECT_EQ(raise_both(), "u");  // a fault's may jump to a frame of another thread
  // Ids from before threaded mode must remain good for removal inside it.
  sslssunreghdlr(&report, SIGUSR1, user);
  sslssunreghdlr(&report, SIGTRAP, fault);
  // This second pair is added in threaded mode and is the only one left. It has to answer for both
  // signals once the mode has ended.
  const int late_user = add_both().first;
  EXPECT_EQ(sslssterm(), 0);
  EXPECT_EQ(raise_both(), "uf");
  // One signal is silenced through its handler's id, the other as a whole, so that both ways are
  // tried on handlers that come from the other mode.
  EXPECT_EQ(sslssmodhdlr(&report, SIGUSR1, late_user, SSLSS_DISABLE), 0);
  EXPECT_EQ(sslssdisablesig(&report, SIGTRAP), 1);
  // Silence also means that neither signal fell through to its default action, which would have
  // ended the process.
  EXPECT_EQ(raise_both(), "");
  EXPECT_EQ(sslssmodhdlr(&report, SIGUSR1, late_user, SSLSS_ENABLE), 0);
  EXPECT_EQ(sslssenablesig(&report, SIGTRAP), 1);
  EXPECT_EQ(raise_both(), "uf");
}

TEST_IN_FRESH_PROCESS(SignalThread, LetsTheHostEnableWhatItDisabledBefore) {
  const int id = add_marker(SIGUSR1, 'u');
  add_marker(SIGUSR2, 'v');
  // As above, one is disabled by id and the other by signal, but this time before threaded mode
  // starts. The start must carry both states over.
  sslssmodhdlr(&report, SIGUSR1, id, SSLSS_DISABLE);
  sslssdisablesig(&report, SIGUSR2);
  const auto raise_both = [] {
    for (const int signal : {SIGUSR1, SIGUSR2}) std::raise(signal);
    return trail.take();
  };
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  EXPECT_EQ(raise_both(), "");
  sslssmodhdlr(&report, SIGUSR1, id, SSLSS_ENABLE);
  sslssenablesig(&report, SIGUSR2);
  EXPECT_EQ(raise_both(), "uv");
  sslssdisablesig(&report, SIGUSR2);
  // Disabling SIGUSR2 a second time, now inside the mode, must not touch SIGUSR1.
  EXPECT_EQ(raise_both(), "u");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AHandlerFromBeforeDoesNotJumpOutOfTheAlarms) {
  static sigjmp_buf landing;
  // Leaves the handler without returning. Were it to run in the middle of the alarms, it would
  // drop those that are due but not yet rung.
  const SslssPlainHandler jump = [](int, void*) {
    trail.add('j');
    siglongjmp(landing, 1);
  };
  // Raises SIGUSR2 from inside an alarm's handler. If that were let in at once, 'j' would come
  // before 'p' and the jump would skip the 'p' altogether.
  const SslssPlainHandler provoke = [](int, void*) {
    std::raise(SIGUSR2);
    trail.add('p');
  };
  add_handler(SIGUSR2, jump, 0, SSLSS_RUN_LAST);
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int second = add_marker(SIGALRM, 'a');
  const int first = add_handler(SIGALRM, provoke, 0);
  // A mask is saved here, before signals are blocked. The jump restores it, so whatever is still
  // pending gets through even though the loop below is cut short.
  if (sigsetjmp(landing, 1) == 0) {
    sslssBlockAsynchSignals();
    // Each call gives 0 on success, so the sum is 0 when both have worked.
    EXPECT_EQ(set_alarm(second, 30) + set_alarm(first, 10), 0);
    // Alarms of 10 and 30 ms are both overdue after 60 ms, so one SIGALRM has to ring both.
    std::this_thread::sleep_for(std::chrono::milliseconds(60));
    // SIGALRM is opened first. SIGUSR2 stays blocked until the alarms have had their turn.
    for (const int signal : {SIGALRM, SIGUSR2}) {
      sigset_t signals;
      sigemptyset(&signals);
      sigaddset(&signals, signal);
      pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
    }
  }
  // 'a' and 'j' may follow in either order. What counts is that 'p' leads and that three letters
  // arrive, so the second alarm was not lost.
  EXPECT_EQ(trail.take(3)[0], 'p');
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, StartsAgainAfterAThreadWasCancelledAsItStoppedIt) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::thread([] {
    // Cancellation is deferred by default, so it does not strike here but at the next cancellation
    // point, which may lie within sslssterm.
    pthread_cancel(pthread_self());
    sslssterm();
  }).join();
  EXPECT_EQ(sslssinit(1, nullptr, 1000), 0);  // would wait for ever
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, NeedsMemoryToStart) {
  for_each_allocation_failure([] {
    // Tells the helper whether this attempt got through. Ending must succeed either way, and a
    // start that failed halfway must leave SIGILL at its default.
    const bool started = sslssinit(1, nullptr, 1000) == 0;
    EXPECT_EQ(sslssterm(), 0);
    EXPECT_EQ(sslsigprobe(SIGILL), SIG_DFL);
    return started;
  });
}

TEST_IN_FRESH_PROCESS(SignalThread, PutsBackADisplacedDispatcher) {
  ASSERT_EQ(sslssinit(1, nullptr, 5), 0);
  add_marker(SIGUSR1, 'a');
  // The host pushes the dispatcher aside. With an interval of 5 the layer has to notice and return
  // by itself.
  std::signal(SIGUSR1, SIG_IGN);
  EXPECT_TRUE(eventually([] { return sslsigprobe(SIGUSR1) != SIG_IGN; }));

  // By signal(), the host can only put it back without the signal's information.
  std::signal(SIGUSR1, sslsigprobe(SIGUSR1));
  // Passing null as the new action makes sigaction report without changing anything. The flag
  // SA_SIGINFO is the proof that the layer has installed itself anew, as signal() does not set it.
  EXPECT_TRUE(eventually([] {
    struct sigaction action;
    return sigaction(SIGUSR1, nullptr, &action) == 0 && (action.sa_flags & SA_SIGINFO) != 0;
  }));
  sslssterm();
}

// The host's handler has found the dispatcher, to which it passes signals on, and which it puts
// back.
TEST_IN_FRESH_PROCESS(SignalThread, GoesAboveAHandlerOfTheHostThatLeadsBackToTheLayer) {
  // Receives the layer's disposition when the host installs its own handler, which then passes
  // signals on to it.
  static struct sigaction found;
  static bool resigns = false;
  std::signal(SIGUSR1, [](int) { trail.add('F'); });
  const int early = add_marker(SIGUSR1, 'e');
  struct sigaction hosts = {};
  hosts.sa_flags = SA_SIGINFO;
  hosts.sa_sigaction = [](int signal, siginfo_t* info, void* context) {
    trail.add('H');
    // As long as it does not resign, the host's handler calls the layer's dispatcher directly, so
    // the layer is entered from below its own place.
    if (!resigns) return found.sa_sigaction(signal, info, context);
    sigaction(signal, &found, nullptr);
    std::raise(signal);
  };
  sigaction(SIGUSR1, &hosts, &found);
  std::raise(SIGUSR1);
  // 'H' is on top, passes on to the layer with 'e', and the layer passes on to 'F', which was
  // there first.
  EXPECT_EQ(trail.take(), "HeF");

  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int late = add_marker(SIGUSR1, 'l');
  std::raise(SIGUSR1);
  // The layer is now on top with the thread's own 'l', which stands in for 'e'. 'H' leads back
  // into the layer, which must go on to 'F' and neither repeat 'l' nor loop.
  EXPECT_EQ(trail.take(), "lHF");
  resigns = true;
  std::raise(SIGUSR1);
  std::raise(SIGUSR1);
  // The first raise gives "lH", and the one made by the host's handler after it has put the
  // dispatcher back gives "lF". The second raise finds 'H' gone and gives "lF" again.
  EXPECT_EQ(trail.take(), "lHlFlF");
  sslssterm();
  for (const int id : {early, late}) sslssunreghdlr(&report, SIGUSR1, id);
  std::raise(SIGUSR1);
  // With both ids removed, the disposition from the very start must be back in force.
  EXPECT_EQ(trail.take(), "F");
}

TEST_IN_FRESH_PROCESS(SignalThread, ForgetsAHandlerThatTheHostHasTakenAwayBySignal) {
  add_marker(SIGUSR1, 'e');
  // Unlike the host's handler in the test before, this one does not pass signals on. What it
  // displaced is the dispatcher, kept for putting back below.
  const SslssSystemHandler found = std::signal(SIGUSR1, [](int) { trail.add('H'); });
  ASSERT_EQ(sslssinit(1, nullptr, 5), 0);
  add_marker(SIGUSR1, 'l');
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "lH");
  std::signal(SIGUSR1, found);
  // Waits for the layer to have noticed the change. Until then it might still hold 'H' for the
  // handler below it.
  EXPECT_TRUE(eventually([] {
    struct sigaction action;
    return sigaction(SIGUSR1, nullptr, &action) == 0 && (action.sa_flags & SA_SIGINFO) != 0;
  }));
  std::raise(SIGUSR1);
  // 'H' must be forgotten here, or the layer would call a handler that the host has withdrawn.
  EXPECT_EQ(trail.take(), "l");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, DoesNotTakeTheLayersOwnDispositionsForTheHosts) {
  // Does nothing, and serves as an address that can be recognised at the end.
  const SslssSystemHandler former = [](int) {};
  for (const int signal : {SIGUSR1, SIGCHLD}) {
    std::signal(signal, former);
    // Two ways in which the layer itself sets a disposition: for SIGUSR1 a handler that is
    // disabled, for SIGCHLD one that asks for SIG_DFL. Neither may be mistaken for the host's when
    // the mode starts.
    const bool is_disabled = signal == SIGUSR1;
    const int early =
        is_disabled ? add_marker(signal, 'e') : add_handler(signal, SIG_DFL, 0, SSLSS_DISPOSITION);
    if (is_disabled) sslssmodhdlr(&report, signal, early, SSLSS_DISABLE);
    ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
    const int late = add_marker(signal, 'l');
    sslssterm();
    for (const int id : {early, late}) sslssunreghdlr(&report, signal, id);
    // Had the layer recorded its own setting as the former one, this would not be the host's
    // address.
    EXPECT_EQ(sslsigprobe(signal), former);
  }
}

TEST_IN_FRESH_PROCESS(SignalThread, RingsAnAlarmWhoseSignalAForeignHandlerTook) {
  ASSERT_EQ(sslssinit(1, nullptr, 100), 0);
  set_alarm(add_marker(SIGALRM, 'a'), 10);
  // Set after the alarm, so the timer's SIGALRM is discarded by the kernel. The layer has to win
  // the signal back and still ring.
  std::signal(SIGALRM, SIG_IGN);
  EXPECT_EQ(trail.take(1), "a");
  sslssterm();
}

// Its handler is from before threaded mode, so the signal thread does not watch over the signal.
TEST_IN_FRESH_PROCESS(SignalThread, RingsAnAlarmAfterATimeOutOfTheHost) {
  const int id = add_marker(SIGALRM, 'a');
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  for (int round = 0; round < 3; ++round) {
    // The inner call sets SIG_IGN and returns what was there, and the outer one puts that back, as
    // a host does that borrows SIGALRM for a while. The round trip through signal() loses the flag
    // SA_SIGINFO.
    std::signal(SIGALRM, std::signal(SIGALRM, SIG_IGN));
    set_alarm(id, 10);
    EXPECT_EQ(trail.take(1), "a");
    set_alarm(id, 50);
    // The same again while an alarm is running. Its 50 ms leave room for the exchange to finish
    // before it is due.
    std::signal(SIGALRM, std::signal(SIGALRM, SIG_IGN));
    EXPECT_EQ(trail.take(1), "a");
  }
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmRingsInTheThreadThatSetIt) {
  // One counter for each thread. Its address is the handler's argument, so a ring in the wrong
  // thread compares unequal to that thread's own counter and is not counted.
  static thread_local std::atomic<int> rings;
  const SslssPlainHandler count_ring = [](int, void* owners_count) {
    if (owners_count == &rings) ++rings;
  };
  const auto ring_thrice = [&] {
    const int id = add_handler(SIGALRM, count_ring, reinterpret_cast<intptr_t>(&rings));
    // Waits of 10, 20 and 30 ms. Both threads keep the same times, so their alarms fall due close
    // together and a mix-up would show as a missing ring.
    for (int round = 1; round <= 3; ++round) {
      EXPECT_EQ(set_alarm(id, 10 * round), 0);
      EXPECT_TRUE(eventually([&] { return rings == round; }));
    }
    // Leaves an alarm running that is far from due, so that the cleanup has one to cancel. After
    // it the id must be unknown.
    set_alarm(id, 99'000);
    sslssThreadCleanup();
    EXPECT_EQ(set_alarm(id, 10), -1);
    EXPECT_EQ(report.code, SSLSS_NO_SUCH_HANDLER);
  };
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::thread first(ring_thrice), second(ring_thrice);
  first.join();
  second.join();
  sslssterm();
}

// Their arguments may not outlive it.
TEST_IN_FRESH_PROCESS(SignalThread, AThreadsCleanupRemovesItsHandlers) {
  add_marker(SIGUSR1, 'o');
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::thread([] {
    add_marker(SIGUSR1, 't');
    std::raise(SIGUSR1);
    sslssThreadCleanup();
    std::raise(SIGUSR1);
  }).join();
  // While the thread has its own handler it hears 't'. After its cleanup the same signal falls
  // back to 'o' from before the mode.
  EXPECT_EQ(trail.take(), "to");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, AHeldAlarmIsDeliveredOnceAndACancelledOneNever) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int held = add_marker(SIGALRM, 'h');
  const int cancelled = add_marker(SIGALRM, 'c');
  const int later = add_marker(SIGALRM, 'l');
  // A held alarm that falls due is kept back rather than dropped. It is due at 10 ms and 'l' at 30
  // ms, yet 'l' must be heard alone.
  sslssmodhdlr(&report, SIGALRM, held, SSLSS_HOLD);
  set_alarm(cancelled, 99'000);
  set_alarm(held, 10);
  set_alarm(later, 30);
  // Neither a cancel nor a failure may leave SIGALRM blocked.
  EXPECT_EQ(set_alarm(cancelled, 0), 0);
  // No handler has the id 99, which makes this the failure that the comment above speaks of.
  EXPECT_EQ(set_alarm(99, 10), -1);
  EXPECT_EQ(trail.take(1), "l");
  sslssmodhdlr(&report, SIGALRM, held, SSLSS_RELEASE);
  set_alarm(later, 10);
  // The release lets 'h' out once, ahead of 'l', which is 10 ms away. The cancelled alarm does not
  // appear.
  EXPECT_EQ(trail.take(2), "hl");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AlarmsThatRingTogetherAreNotTheFormerHandlers) {
  std::signal(SIGALRM, [](int) { trail.add('F'); });
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int ids[] = {add_marker(SIGALRM, 'a'), add_marker(SIGALRM, 'b'), add_marker(SIGALRM, 'c')};
  for (int round = 0; round < 20; ++round) {
    // Three alarms for the same moment. One SIGALRM may ring several of them, and a further one
    // then finds nothing due. It must not be taken for a signal meant for the former handler.
    // Twenty rounds give the timing a chance to vary.
    for (const int id : ids) set_alarm(id, 20);
    const std::string heard = trail.take(3);
    EXPECT_EQ(heard.find('F'), std::string::npos) << heard;
  }
  // With no alarm due, a plain SIGALRM does belong to the former handler.
  raise(SIGALRM);
  EXPECT_EQ(trail.take(1), "F");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AHeldAlarmEndsTheWaitForIt) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int held = add_marker(SIGALRM, 'h');
  set_alarm(add_marker(SIGALRM, 'l'), 3000);  // ends any wait
  for (int round = 0; round < 5; ++round) {
    std::string heard;
    sslssmodhdlr(&report, SIGALRM, held, SSLSS_HOLD);
    set_alarm(held, 10);
    // The wait may end without a ring here, so it is repeated until a letter is heard. If the held
    // alarm failed to end it, 'l' would do so after 3 seconds and the comparison would fail.
    while (heard.empty()) {
      EXPECT_EQ(sslssmodhdlr(&report, SIGALRM, held, SSLSS_WAIT), 0);
      heard = trail.take();
    }
    EXPECT_EQ(heard, "h");
  }
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AWaitForAnAlarmDoesNotEndBeforeItHasRung) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int held = add_marker(SIGALRM, 'h');
  for (int round = 0; round < 40; ++round) {
    // Rounds 0 to 19 run with signals open and 20 to 39 with them blocked, so both cases get as
    // many rounds.
    if (round == 20) sslssBlockAsynchSignals();  // but for the wait
    sslssmodhdlr(&report, SIGALRM, held, SSLSS_HOLD);
    set_alarm(held, 10);
    // No loop here, in contrast to the test before: a single wait has to last until the alarm has
    // rung, so that the release right after it delivers 'h'.
    EXPECT_EQ(sslssmodhdlr(&report, SIGALRM, held, SSLSS_WAIT), 0);
    sslssmodhdlr(&report, SIGALRM, held, SSLSS_RELEASE);
    EXPECT_EQ(trail.take(), "h");
  }
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AThreadsCleanupAlsoCancelsAnAlarmThatItHasNotHeard) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int others = add_marker(SIGALRM, 'o');
  const int threads = add_marker(SIGALRM, 't');
  std::thread([threads] {
    set_alarm(threads, 99'000);  // makes the thread known to the layer
    sslssBlockAsynchSignals();
    // Set while signals are blocked, so it falls due but cannot be heard. The loop below waits
    // until SIGALRM is pending, which is the state that the cleanup must cope with.
    set_alarm(threads, 10);
    sigset_t pending;
    EXPECT_TRUE(eventually(
        [&] { return sigpending(&pending) == 0 && sigismember(&pending, SIGALRM) != 0; }));
    sslssThreadCleanup();
  }).join();
  set_alarm(others, 10);
  // A 't' here would mean that the overdue alarm outlived its thread's cleanup.
  EXPECT_EQ(trail.take(1), "o");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, LetsTheHostSetAnAlarmFromInsideItsAnswer) {
  // Atomic because the callback may read it in another thread. It is filled in before the signal
  // that triggers the callback.
  static std::atomic<int> id;
  const SslssNotify set_one = [](int, void*) {
    EXPECT_EQ(set_alarm(id, 10), 0);
    return int{SSLSS_ANSWER_CARRY_ON};
  };
  ASSERT_EQ(sslssinit(1, set_one, 1000), 0);
  id = add_marker(SIGALRM, 'a');
  raise_from_kernel(SIGUSR1);
  EXPECT_EQ(trail.take(1), "a");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, KeepsSignalsOutThoughTheHostAddsAHandlerFromInsideItsAnswer) {
  const SslssNotify answer = [](int, void*) {
    sigset_t blocked;
    // With null as the new set this only reads the calling thread's mask.
    pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
    const bool keeps_alarms_out = sigismember(&blocked, SIGALRM) == 1;
    const int id = add_marker(SIGALRM, 'a');
    sslssunreghdlr(&report, SIGALRM, id);
    trail.add(keeps_alarms_out ? 'y' : 'n');
    return int{SSLSS_ANSWER_CARRY_ON};
  };
  ASSERT_EQ(sslssinit(1, answer, 1000), 0);
  add_marker(SIGUSR1, 'u');
  raise_from_kernel(SIGUSR1);
  // The second signal is the real check: the first answer has added and removed a SIGALRM handler,
  // and if that had opened SIGALRM in the answering thread, this answer would say 'n'.
  raise_from_kernel(SIGUSR1);
  EXPECT_EQ(trail.take(2), "yy");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AlarmsOutliveTheirThreadTheModeAndAFullDescriptorTable) {
  set_alarm(add_marker(SIGALRM, 'u'), 50);
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  EXPECT_EQ(trail.take(1), "u");

  const int id = add_marker(SIGALRM, 't');
  // The thread is gone long before its alarm is due, which must then ring elsewhere.
  std::thread([id] { set_alarm(id, 50); }).join();
  EXPECT_EQ(trail.take(1), "t");

  rlimit limit;
  getrlimit(RLIMIT_NOFILE, &limit);
  // Lowers the soft limit to 3, so only the numbers 0 to 2 may be handed out and no new descriptor
  // can be opened. The hard limit is left alone, which is what allows the old value to be
  // restored.
  const rlim_t all = std::exchange(limit.rlim_cur, 3);
  setrlimit(RLIMIT_NOFILE, &limit);
  EXPECT_EQ(set_alarm(id, 10), 0);
  EXPECT_EQ(trail.take(1), "t");
  limit.rlim_cur = all;
  setrlimit(RLIMIT_NOFILE, &limit);
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, MayComeAndGoWhileAlarmsAndSignalsArrive) {
  static std::atomic<int> rings, id;
  // Sets itself again at each ring, so the count keeps rising for as long as no ring is lost. One
  // lost ring would stop it for good.
  const SslssPlainHandler ring_again = [](int, void*) {
    ++rings;
    set_alarm(id, 10);
  };
  id = add_handler(SIGALRM, ring_again, 0);
  const int other = add_marker(SIGALRM, 'a');
  add_marker(SIGUSR1, 'u');
  set_alarm(id, 10);
  std::atomic<bool> done = false;
  std::jthread setter([&] {
    while (!done) EXPECT_EQ(set_alarm(other, 99'000), 0);
  });
  std::jthread sender([&] {
    while (!done) raise_from_kernel(SIGUSR1);
  });
  for (int round = 0; round < 100 && !testing::Test::HasFailure(); ++round) {
    const int before = rings;
    ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
    // Spreads the pause over an alarm's 10 ms period: round 1 waits 97 microseconds, round 50
    // waits 4850 and round 99 waits 9603. The mode thus ends at a different point of the period
    // each time.
    std::this_thread::sleep_for(std::chrono::microseconds(round * 97 % 10'000));
    ASSERT_EQ(sslssterm(), 0);
    // The chain of alarms has to survive this change of mode.
    EXPECT_TRUE(eventually([&] { return rings != before; }));
  }
  // Both helper threads loop until this is set, and std::jthread joins them on leaving the test.
  done = true;
}

// The handler may have interrupted the allocator, which the answer may be waiting for.
TEST_IN_FRESH_PROCESS(SignalThread, KeepsNoSignalHandlerWaitingHoweverLongAnAnswerTakes) {
  static std::atomic<bool> has_last_signal = false;
  const SslssNotify look_for_last = [](int event, void* signal) {
    // Keeps an earlier true, so that a signal answered after SIGUSR2 does not wipe it out.
    has_last_signal = has_last_signal || *static_cast<int*>(signal) == SIGUSR2;
    return keep_signal_thread_busy(event, signal);
  };
  // Id 1 is the marker 'a', the first handler added for SIGALRM.
  const SslssPlainHandler set_one = [](int, void*) { EXPECT_EQ(set_alarm(1, 10), 0); };
  ASSERT_EQ(sslssinit(1, look_for_last, 1000), 0);
  add_marker(SIGALRM, 'a');
  add_handler(SIGUSR1, set_one, 0);
  for (int count = 0; count < 2000; ++count) raise_from_kernel(SIGUSR1);
  // The callback is still held up and 2000 signals are queued behind it. If set_alarm waited for
  // an answer inside this handler, the test would stop here, as may_go_on is set only afterwards.
  std::raise(SIGUSR1);
  // Sent last, behind the 2000 others, and still it must reach the callback.
  raise_from_kernel(SIGUSR2);
  may_go_on = true;
  EXPECT_TRUE(eventually([] { return has_last_signal.load(); }));
  EXPECT_EQ(trail.take(1), "a");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmThatMissedItsSignalIsRungByTheNextOneThatAHandlerSets) {
  // Id 2 is the marker 'b'. Its alarm is 99 seconds away, so it cannot itself account for a ring
  // during the test.
  const SslssPlainHandler set_second = [](int, void*) { EXPECT_EQ(set_alarm(2, 99'000), 0); };
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  set_alarm(add_marker(SIGALRM, 'a'), 100);
  sslssarm(0);
  // Long past the 100 ms of the first alarm, which is therefore overdue when the handler sets the
  // second.
  std::this_thread::sleep_for(std::chrono::milliseconds(3150));
  add_marker(SIGALRM, 'b');
  add_handler(SIGUSR1, set_second, 0);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(1), "a");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, CannotBeEndedFromInsideAnAnswer) {
  const SslssNotify end = [](int, void*) {
    is_answering = true;
    // The pause gives the main thread time to enter its own sslssterm. The call from inside the
    // answer must then fail at once, since waiting for the other would leave each waiting for the
    // other.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));  // others are ending it meanwhile
    EXPECT_EQ(sslssterm(), -1);
    return int{SSLSS_ANSWER_CARRY_ON};
  };
  ASSERT_EQ(sslssinit(1, end, 1000), 0);
  raise_from_kernel(SIGUSR1);
  ASSERT_TRUE(eventually([] { return is_answering.load(); }));
  EXPECT_EQ(sslssterm(), 0);
}

// The thread sanitizer keeps pending signals itself, also when they are to be ignored.
#ifndef __SANITIZE_THREAD__
TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmIsNotLostToASignalThatWasPendingBeforeIt) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int id = add_marker(SIGALRM, 'a');
  sigset_t alarm;
  sigemptyset(&alarm);
  sigaddset(&alarm, SIGALRM);
  pthread_sigmask(SIG_BLOCK, &alarm, nullptr);
  // Makes SIGALRM pending while it is blocked. A standard signal pends only once, so the timer's
  // own SIGALRM 10 ms later merges into this one and leaves no trace.
  kill(getpid(), SIGALRM);
  set_alarm(id, 10);
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  pthread_sigmask(SIG_UNBLOCK, &alarm, nullptr);
  // The single delivery looks like the sender's, yet the layer has to see that an alarm is due as
  // well.
  EXPECT_EQ(trail.take(1), "a");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmIsNotLostWhenTheFormerHandlerJumpsAwayFromSuchASignal) {
  static sigjmp_buf landing;
  // Jumps out of the layer's dispatcher, so nothing that the layer planned to do after calling it
  // takes place.
  std::signal(SIGALRM, [](int) { siglongjmp(landing, 1); });
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int id = add_marker(SIGALRM, 'a');
  // The saved mask still has signals open, so the jump from the handler undoes the block and the
  // alarm can be heard after it.
  if (sigsetjmp(landing, /*savemask=*/1) == 0) {
    sslssBlockAsynchSignals();
    kill(getpid(), SIGALRM);
    set_alarm(id, 10);
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    sigset_t none;
    sigemptyset(&none);
    pthread_sigmask(SIG_SETMASK, &none, nullptr);
  }
  EXPECT_EQ(trail.take(1), "a");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, LeavesNoAlarmPendingThatWouldEndTheProcess) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int id = add_marker(SIGALRM, 'a');
  set_alarm(id, 10);
  sslssBlockAsynchSignals();
  sigset_t pending;
  // sigpending covers what waits for the calling thread and for the process, so it tells whether
  // SIGALRM is still in store for the main thread.
  const auto has_rung = [&] { return sigpending(&pending) == 0 && sigismember(&pending, SIGALRM); };
  std::thread([&] {
    sigset_t none;
    sigemptyset(&none);
    pthread_sigmask(SIG_SETMASK, &none, nullptr);  // so that the timer's signal finds a thread
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    // Removes the handler and ends the mode from another thread, while the main thread has yet to
    // hear its alarm. A SIGALRM left pending would then meet the default action as soon as it was
    // unblocked.
    sslssunreghdlr(&report, SIGALRM, id);
    sslssterm();
  }).join();
  EXPECT_FALSE(has_rung());
}

TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmThatItsThreadHasYetToHearIsNotPutOffByTheEndOfTheMode) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  set_alarm(add_marker(SIGALRM, 'a'), 10);
  sslssBlockAsynchSignals();
  sigset_t none;
  sigemptyset(&none);
  std::thread([&] {
    pthread_sigmask(SIG_SETMASK, &none, nullptr);  // so that the timer's signal finds a thread
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }).join();
  sslssterm();
  pthread_sigmask(SIG_SETMASK, &none, nullptr);
  // Asks without waiting: the alarm has to be heard the moment the mask opens, though the mode
  // ended in between.
  EXPECT_EQ(trail.take(), "a");
}

TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmCancelledBeforeItWasHeardDoesNotEndTheProcess) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int id = add_marker(SIGALRM, 'a');
  sslssBlockAsynchSignals();
  set_alarm(id, 10);
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  // By now the alarm has rung into a blocked mask. The cancel has to take back the pending signal
  // too, not just the timer.
  set_alarm(id, 0);
  sslssterm();
  sslssunreghdlr(&report, SIGALRM, id);  // lets SIGALRM in
  EXPECT_EQ(trail.take(), "");
}

TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmDisabledBeforehandStopsNoOther) {
  const int disabled = add_marker(SIGALRM, 'd');
  set_alarm(disabled, 10);
  // Disabled after it was set, so it falls due during the sleep with no handler to ring. It must
  // not hold up the alarm set later.
  sslssmodhdlr(&report, SIGALRM, disabled, SSLSS_DISABLE);
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  set_alarm(add_marker(SIGALRM, 'a'), 10);
  EXPECT_EQ(trail.take(1), "a");
  sslssterm();
}

// It may hold a lock there.
TEST_IN_FRESH_PROCESS(Alarms, AThreadCancelledWhileItHearsOneLeavesTheHandlerFirst) {
  static std::atomic<bool> is_in_handler, has_been_cancelled;
  // Spins without a cancellation point until it is told that the cancel has been sent. 'e' is
  // reached only if the thread was not torn out of the handler.
  const SslssPlainHandler stay = [](int, void*) {
    is_in_handler = true;
    while (!has_been_cancelled) continue;
    trail.add('e');
  };
  const int id = add_handler(SIGALRM, stay, 0);
  pthread_t thread;
  const auto wait = [](void*) -> void* {
    // A cancellation point, on top of which the handler runs. The cancel thus arrives while the
    // thread is inside both.
    for (;;) pause();
  };
  pthread_create(&thread, nullptr, wait, nullptr);
  set_alarm(id, 100);
  sslssBlockAsynchSignals();  // so that the other thread hears it
  while (!is_in_handler) std::this_thread::yield();
  pthread_cancel(thread);
  // Time for the cancel to take effect, wrongly, while the handler is still spinning.
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  has_been_cancelled = true;
  pthread_join(thread, nullptr);
  EXPECT_EQ(trail.take(), "e");
}

TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmIsNotLostToAThreadThatIsBeingCancelled) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int id = add_marker(SIGALRM, 'a');
  sslssBlockAsynchSignals();
  set_alarm(id, 20);
  pthread_t thread;
  const auto hear_alarm_and_end = [](void*) -> void* {
    // Marks the thread for cancellation before it opens its signals. The cancel is deferred, so
    // the thread can still be chosen for the SIGALRM while it is about to end.
    pthread_cancel(pthread_self());
    sigset_t none;
    sigemptyset(&none);
    pthread_sigmask(SIG_SETMASK, &none, nullptr);
    // Busy waiting, to let the alarm come close without sleeping, which would be a cancellation
    // point.
    for (const ub4 start = sslssgettime(); sslssgettime() - start < 10;) continue;
    pthread_testcancel();
    return nullptr;
  };
  pthread_create(&thread, nullptr, hear_alarm_and_end, nullptr);
  pthread_join(thread, nullptr);
  // The main thread opens its signals only after the other has gone, and must find the alarm still
  // to be heard.
  sigset_t none;
  sigemptyset(&none);
  pthread_sigmask(SIG_SETMASK, &none, nullptr);
  EXPECT_EQ(trail.take(1), "a");
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, StopsTheTimerAfterTheLastAlarmThoughAnotherSignalRestartedIt) {
  // A timer whose remaining time is zero is disarmed. A failing getitimer counts as running, so
  // that it cannot pass for a stopped timer.
  const auto timer_runs = [] {
    itimerval timer;
    return getitimer(ITIMER_REAL, &timer) != 0 || timerisset(&timer.it_value);
  };
  ASSERT_EQ(sslssinit(1, keep_signal_thread_busy, 1000), 0);
  const int id = add_marker(SIGALRM, 'a');
  set_alarm(id, 50);
  raise_from_kernel(SIGUSR1);
  // The alarm's time has run out while the answering thread is held up, so that thread cannot yet
  // have dealt with it.
  ASSERT_TRUE(eventually([&] { return is_answering && !timer_runs(); }));
  // A second SIGALRM on top of the timer's, which may set the timer going again.
  kill(getpid(), SIGALRM);
  may_go_on = true;
  EXPECT_EQ(trail.take(1), "a");
  sslssunreghdlr(&report, SIGALRM, id);
  EXPECT_FALSE(timer_runs());
  sslssterm();
}

// Nor can it have threads started in such a child.
TEST_IN_FRESH_PROCESS(SignalThread, AForkedChildHasNoHandlersOfThreadsThatItLacks) {
  static std::atomic<bool> is_ending = false, has_forked = false;
  pthread_key_t key;
  // Keeps the thread in its ending phase until the fork is over. At the moment of the fork it
  // still exists in the parent but will be lacking in the child.
  pthread_key_create(&key, [](void*) {
    is_ending = true;
    EXPECT_TRUE(eventually([] { return has_forked.load(); }));
  });
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::jthread parents([key] {
    add_marker(SIGUSR1, 'p', SSLSS_EXCLUSIVE);
    pthread_setspecific(key, &key);
  });
  ASSERT_TRUE(eventually([] { return is_ending.load(); }));
  const pid_t child = fork();
  if (child == 0) {
    int id = -1;
    std::thread([&] { id = add_marker(SIGUSR1, 'c', SSLSS_EXCLUSIVE); }).join();
    // The child reports through its exit status: the new handler got an id, the mode ended and the
    // default is back. A leftover 'p' would stand in the way of that. _exit skips the test
    // program's own exit work.
    _exit(id > 0 && sslssterm() == 0 && sslsigprobe(SIGUSR1) == SIG_DFL ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  has_forked = true;
}
#endif

bool runs_on_alternate_stack(int signal) {
  struct sigaction action;
  return sigaction(signal, nullptr, &action) == 0 && (action.sa_flags & SA_ONSTACK) != 0;
}

TEST_IN_FRESH_PROCESS(SignalThread, AnyThreadMayAskForTheAlternateStack) {
  std::signal(SIGSEGV, SIG_DFL);  // in place of a sanitizer's
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  // The layer takes SIGSEGV some time after the start, so the flags are read only once it has done
  // so.
  ASSERT_TRUE(eventually([] { return sslsigprobe(SIGSEGV) != SIG_DFL; }));
  EXPECT_FALSE(runs_on_alternate_stack(SIGSEGV));
  add_marker(SIGSEGV, 'a', SSLSS_ALTERNATE_STACK);
  EXPECT_TRUE(runs_on_alternate_stack(SIGSEGV));
  std::thread([] { add_marker(SIGSEGV, 'b', SSLSS_DISPOSITION); }).join();
  // The other thread did not ask for the alternate stack, but its request must not take it away
  // from the one that did.
  EXPECT_TRUE(runs_on_alternate_stack(SIGSEGV));
  sslssterm();
}

TEST_IN_FRESH_PROCESS(SignalThread, UnknownFlagsMeanNothingAndUnusedSignalsAreGivenBack) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  // Sets bits 8 to 31 and no lower one. The handler must be added as if no flag were given.
  const int id = add_marker(SIGUSR1, 'a', 0xFFFFFF00);
  EXPECT_EQ(id, 1);
  // The handler belongs to the main thread, so nothing is heard here, and the signal must not end
  // the process either.
  std::thread([] { std::raise(SIGUSR1); }).join();
  EXPECT_EQ(trail.take(), "");
  EXPECT_EQ(sslssunreghdlr(&report, SIGUSR1, id), 0);
  EXPECT_EQ(sslssterm(), 0);
  EXPECT_EQ(sslsigprobe(SIGUSR1), SIG_DFL);
}

TEST_IN_FRESH_PROCESS(SignalThread, AnIdRemovesItsOwnHandlerThoughTheModeHasChanged) {
  const int older = add_marker(SIGUSR1, 'a');
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  const int newer = add_marker(SIGUSR1, 'b');
  ASSERT_EQ(sslssterm(), 0);
  // This handler was added inside the mode and is removed outside it. The 'a' below shows that the
  // older one was not removed in its place.
  EXPECT_EQ(sslssunreghdlr(&report, SIGUSR1, newer), 0);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "a");
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  // The reverse case: added outside, removed inside.
  EXPECT_EQ(sslssunreghdlr(&report, SIGUSR1, older), 0);
  EXPECT_EQ(sslssterm(), 0);
  EXPECT_EQ(sslsigprobe(SIGUSR1), SIG_DFL);
}

TEST_IN_FRESH_PROCESS(SignalThread, AThreadsHandlerIsCalledAgainWhenThreadedModeReturns) {
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  add_marker(SIGUSR1, 'a');
  ASSERT_EQ(sslssterm(), 0);
  // Adds a handler and removes it at once. With 'b' gone, the 'a' from threaded mode must not keep
  // the signal to itself while that mode is off.
  EXPECT_EQ(sslssunreghdlr(&report, SIGUSR1, add_marker(SIGUSR1, 'b')), 0);
  EXPECT_EQ(sslsigprobe(SIGUSR1), SIG_DFL);
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::raise(SIGUSR1);
  EXPECT_EQ(trail.take(), "a");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, AThreadThatOutlivesThreadedModeHearsItsSignalsToTheEnd) {
  std::atomic<bool> is_over = false;
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::thread thread([&] {
    add_marker(SIGCHLD, 'c');
    add_marker(SIGUSR1, 'a');
    EXPECT_TRUE(eventually([&] { return is_over.load(); }));
  });
  // SIGUSR1 is the second of the thread's two handlers, so once it shows, the one for SIGCHLD is
  // in place as well.
  ASSERT_TRUE(eventually([] { return sslsigprobe(SIGUSR1) != SIG_DFL; }));
  EXPECT_EQ(sslssterm(), 0);
  // The child's end sends SIGCHLD to this process after the mode is over, and the surviving
  // thread's handler has to hear it.
  if (fork() == 0) _exit(0);
  EXPECT_EQ(trail.take(1), "c");
  wait(nullptr);
  is_over = true;
  thread.join();
  // With the thread ended, its handlers are gone and the signal is given back.
  EXPECT_EQ(sslsigprobe(SIGUSR1), SIG_DFL);
}

TEST_IN_FRESH_PROCESS(SignalThread, AForkedChildLeavesItsParentsAlone) {
  ASSERT_EQ(sslssinit(1, mark_kernel_signal, 1000), 0);
  const int id = add_marker(SIGALRM, 'a');
  ASSERT_EQ(set_alarm(id, 0), 0);  // the signal thread has finished starting
  add_marker(SIGUSR1, 'u');
  const pid_t child = fork();
  if (child == 0) {
    raise_from_kernel(SIGUSR1);
    // The steps run in this order and stop at the first that fails. A kernel signal gives 'u' and
    // not 'K', since the child has no signal thread to answer it. An alarm is refused until the
    // child has ended the mode it inherited, and after that the call works.
    _exit(trail.take() == "u" && set_alarm(id, 10) == -1 && sslssterm() == 0 &&
                  set_alarm(id, 0) == 0
              ? 0
              : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  ASSERT_EQ(status, 0);
  // The parent's alarm must work as before, whatever the child has done to its own copy.
  EXPECT_EQ(set_alarm(id, 10), 0);
  EXPECT_EQ(trail.take(1), "a");
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(SignalThread, AForkDoesNotLeaveTheChildAChangeOfModeThatNeverEnds) {
  const int id = add_marker(SIGALRM, 'a');
  ASSERT_EQ(sslssinit(1, keep_signal_thread_busy, 1000), 0);
  raise_from_kernel(SIGUSR1);
  ASSERT_TRUE(eventually([] { return is_answering.load(); }));
  // Gets stuck in sslssterm, as the answer is held up. The fork below thus copies a change of mode
  // that is half done.
  std::jthread ending([] { EXPECT_EQ(sslssterm(), 0); });
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  const pid_t child = fork();
  if (child == 0) _exit(sslssterm() == 0 && set_alarm(id, 10) == 0 && trail.take(1) == "a" ? 0 : 1);
  int status = -1;
  // Polls rather than blocks, so a child that hangs is killed in the end. The status then stays at
  // -1 and fails the check.
  if (!eventually([&] { return waitpid(child, &status, WNOHANG) == child; })) kill(child, SIGKILL);
  EXPECT_EQ(status, 0);
  // Lets the answer end, and with it sslssterm in the other thread, which is joined on leaving the
  // test.
  may_go_on = true;
}

// A fork waits for the allocator, and so for the handlers that have interrupted it.
TEST_IN_FRESH_PROCESS(SignalThread, AnAlarmRingsWhileAnotherThreadForks) {
  static std::atomic<bool> is_forking = false, has_rung = false;
  // Runs inside fork, before the process is copied, and holds it there until the other thread has
  // heard its alarm. If the layer kept a lock for the fork that set_alarm needs, neither would go
  // on.
  const auto await_alarm = [] {
    is_forking = true;
    EXPECT_TRUE(eventually([] { return has_rung.load(); }));
  };
  pthread_atfork(await_alarm, nullptr, nullptr);  // before the layer's, so it is called after that
  const int id = add_marker(SIGALRM, 'a');
  ASSERT_EQ(sslssinit(1, nullptr, 1000), 0);
  std::jthread other([id] {
    EXPECT_TRUE(eventually([] { return is_forking.load(); }));
    has_rung = set_alarm(id, 10) == 0 && trail.take(1) == "a";
  });
  const pid_t child = fork();
  if (child == 0) _exit(0);
  EXPECT_EQ(waitpid(child, nullptr, 0), child);
  other.join();
  EXPECT_EQ(sslssterm(), 0);
}

TEST_IN_FRESH_PROCESS(Alarms, MayBeSetInAllThreadsWhileTheyRing) {
  static std::atomic<int> rings[24];
  const SslssPlainHandler count = [](int, void* counter) {
    ++*static_cast<std::atomic<int>*>(counter);
  };
  int ids[std::size(rings)];
  for (size_t at = 0; at < std::size(ids); ++at) {
    ids[at] = add_handler(SIGALRM, count, reinterpret_cast<intptr_t>(&rings[at]));
  }
  std::atomic<bool> done = false;
  std::jthread busy[3];
  for (size_t at = 0; at < std::size(busy); ++at) {
    busy[at] = std::jthread([&, at] {
      // Each of the three threads has four handlers to itself, 0 to 11 in all, and sets them over
      // and over with 10, 20 or 30 ms. Thread 2 in round 5, for instance, sets number 2 * 4 + 1 =
      // 9 to 2 * 10 + 10 = 30 ms.
      for (int round = 0; !done; ++round) set_alarm(ids[at * 4 + round % 4], round % 3 * 10 + 10);
    });
  }
  for (int round = 0; round < 50; ++round) {
    const std::vector<int> before(std::begin(rings), std::end(rings));
    // Handlers 12 to 23 belong to this loop. Each must ring in each round, however busy the other
    // threads keep the timer.
    for (size_t at = 12; at < std::size(ids); ++at) set_alarm(ids[at], 10);
    for (size_t at = 12; at < std::size(ids); ++at) {
      ASSERT_TRUE(eventually([&] { return rings[at] != before[at]; }));
    }
  }
  done = true;
}

TEST(RecursiveMutex, OnlyItsHolderCountsAndReleases) {
  SslssRecursiveMutex mutex;
  ASSERT_EQ(sslssrecursivemx_init(&mutex), 0);
  int total = 0;
  const auto work = [&] {
    for (int round = 0; round < 1000; ++round) {
      // The caller does not hold the mutex here, though the other thread may. The release must
      // then change nothing, or both threads could be in at once.
      sslssrecursivemx_release(&mutex);
      for (int depth = 0; depth < 3; ++depth) sslssrecursivemx_acquire(&mutex);
      // One release after three acquisitions leaves a depth of 2, so the mutex is still held for
      // the line below.
      sslssrecursivemx_release(&mutex);
      // A plain int with no protection but the mutex, so a gap in the exclusion can show as a
      // total below 2 * 1000.
      ++total;
      // Gives up both remaining levels at once. If one were left, the other thread could not get
      // in.
      sslssrecursivemx_cleanup(&mutex);
    }
  };
  std::thread first(work), second(work);
  first.join();
  second.join();
  EXPECT_EQ(total, 2000);
  EXPECT_EQ(sslssrecursivemx_destroy(&mutex), 0);
}

}  // namespace
}  // namespace tessel::test
