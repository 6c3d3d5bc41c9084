/*
 * Puts the runtime under several threads at once: shared heaps, one hash table, error stacks that
 * must stay apart, packages loaded and dropped in a race, and the very first use of a service. The
 * Threads tests take a running runtime from their fixture, usually number their threads from 1 to
 * 4 for seeds, keys or errors, and check on the main thread what is left at the end. The FirstUses
 * tests need a process without a runtime, so they run in fresh ones and start it through lpminit
 * or a service.
 */
#include <tesselcore/environment.h>
#include <tesselcore/error_stacks.h>
#include <tesselcore/formatter.h>
#include <tesselcore/hash_table.h>
#include <tesselcore/parameters.h>

#include <atomic>
#include <future>
#include <latch>
#include <random>
#include <vector>

#include "support/fresh_process.h"
#include "support/heap_model.h"
#include "support/host_allocator.h"
#include "support/locale.h"
#include "support/running.h"
#include "support/threads.h"

namespace tessel::test {
namespace {

// The threads are numbered from 1, as errors are.
template <typename Work>
void in_four_threads(Work work) {
  // in_threads counts from 0, so the work sees 1 to 4. Callers capture locals by reference and
  // check them straight afterwards, which relies on in_threads coming back only when the threads
  // have ended.
  test::in_threads(4, [&](size_t index) { work(static_cast<ub4>(index) + 1); });
}

using Threads = Running;

TEST_F(Threads, ShareHeaps) {
  for (const lmmmodel* model : {lmmgetstmfp(), lmmgetfsmfp()}) {
    lmmhp* heap = nullptr;
    ASSERT_EQ(lmmhpinit(memory, &heap, lmmtophp(memory), 0, 0, "", 0, model), 0);
    in_four_threads([&](ub4 number) {
      // Thread 1 works on the top heap, the one given to lmmhpinit for the new heap, while threads
      // 2 to 4 share the new heap, so both are in use at the same time.
      HeapModel blocks(memory, number == 1 ? lmmtophp(memory) : heap);
      std::mt19937 random(number);
      for (int step = 0; step < 5000; ++step) {
        // The remainder binds before the shift, so the limit runs from 8 to 4096 and small sizes
        // come up often: a shift of 3 gives a limit of 64 and a size from 0 to 63.
        ASSERT_TRUE(blocks.step(random(), random(), random() % (8 << random() % 10)));
      }
      EXPECT_TRUE(blocks.free_all());
    });
    EXPECT_EQ(lmmhpfree(memory, heap, 0), 0);
  }
}

TEST_F(Threads, ShareAHashTable) {
  LhtInt* table =
      LhtIntCreate(nullptr, nullptr, 1, memory, lmmtophp(memory), nullptr, nullptr, nullptr);
  in_four_threads([&](ub4 number) {
    std::mt19937 random(number);
    std::vector<bool> present(200);
    for (int step = 0; step < 5000; ++step) {
      const ub4 index = random() % present.size();
      // Keys of different threads never meet: thread 2 uses 2000 to 2199. That lets a thread
      // foretell its results from its own present flags although the table is shared.
      const ub4 key = 1000 * number + index;
      void* value = nullptr;
      ASSERT_EQ(LhtIntSearch(table, key, &value), present[index] ? LHT_OK : LHT_NOT_FOUND);
      ASSERT_EQ(
          present[index] ? LhtIntRemove(table, key, &value) : LhtIntInsert(table, key, &value),
          LHT_OK);
      // Only the search for an absent key may leave an error; the insert or removal after it must
      // add none. The flag is flipped last because all three checks go by the state before the
      // change.
      ASSERT_EQ(take_errors(), present[index] ? "" : "LHT-27*");
      present[index].flip();
    }
  });
  EXPECT_EQ(LhtIntDestroy(table, nullptr, nullptr), LHT_OK);
}

TEST_F(Threads, SeeOnlyTheirOwnErrors) {
  lekctx stack;
  lektini(&stack, nullptr, nullptr, nullptr);
  lekfacility* net = lektfaa(&stack, nullptr, "SHOP", "NET", "internal", "fatal");
  record(99);
  in_four_threads([&](ub4 number) {
    const std::string code = std::to_string(number);
    for (int round = 0; round < 300; ++round) {
      record(number);
      lempbas(errors);
      record(50);
      lempres2(errors);
      // Error 50 was recorded between lempbas and lempres2 and must be gone, while the one from
      // before stays: thread 2 reads just T-2.
      ASSERT_EQ(take_errors(), "T-" + code);
      lekrec(&stack, net, code.c_str(), 3, LEK_END);
      ASSERT_EQ(lektged(&stack), 1u);
      ASSERT_EQ(lektges(&stack, 1), code);
      // The next round expects a count of 1 again, so nothing of this round may stay on the
      // thread's stack.
      lektdtm(&stack);
    }
    record(number);  // left for the end of the runtime
  });
  EXPECT_EQ(take_errors(), "T-99");
  lektfaf(&stack, net);
  lektterm(&stack);
}

TEST_F(Threads, TakeTheirErrorsWithThemWhenTheyEnd) {
  record(99);
  const HostAllocator allocator;
  for (int thread = 0; thread < 1000; ++thread) in_threads(1, [&] { record(7); });
  // One block left behind by each of the 1000 threads would already reach the limit.
  EXPECT_LT(allocator.live_blocks(), 1000u);
  EXPECT_EQ(take_errors(), "T-99");
}

TEST_F(Threads, LoadPackagesRunProgramsAndShareAFormatter) {
  static std::atomic<int> loaded;
  const lpmentry entry = [](lpmctx* handle, void*, ub4 mode, ub4 count, char**) {
    if (mode == LPM_MODE_RUN) lpmexitprog(handle, count);
    // The exchange returns the state before: a load must find 0 and an unload 1, so the two have
    // to alternate strictly however the threads interleave.
    EXPECT_EQ(loaded.exchange(mode == LPM_MODE_LOAD), mode == LPM_MODE_UNLOAD);
    if (mode == LPM_MODE_LOAD) lpmarrfuncs(handle, lpmmkpri(handle, 8), 0, nullptr);
    return 0;
  };
  const lpmdescriptor row{"busy", 4, "", 0, "", 0, entry, LPM_DESCRIPTOR_LINKED};
  ASSERT_EQ(lpmapd(program, &row, 1, nullptr, nullptr), 0);
  lsfctx* formatter = lsfini(lpmloadpkg(program, "lsf"), nullptr);
  in_four_threads([&](ub4 number) {
    char* arguments[4] = {};
    for (int round = 0; round < 200; ++round) {
      ASSERT_NE(lpmloadpkg(program, "busy"), nullptr);
      ASSERT_EQ(lpmdelete(program, "busy"), 0);
      // The thread has dropped its own load by now, so the call must bring the package in by
      // itself if no other thread holds it. Its result is one more than the count passed, 4 for
      // thread 3.
      ASSERT_EQ(lpmcall(program, "busy", LPM_MODE_RUN, number, arguments),
                static_cast<int>(number) + 1);
      char text[8];
      lsfp(formatter, text, sizeof text, "%s%d", LSFTXTP, "\xE9", LSFUB4, &number, LSFEND);
      ASSERT_EQ(text, "\xE9" + std::to_string(number));
    }
  });
  EXPECT_EQ(loaded, 0);
  lsfcln(formatter);
  lpmdelete(program, "lsf");
}

// Each starts the runtime if it is not running, and returns the handle that it then uses.
constexpr lpmctx* (*kFirstUses[])() = {
    [] { return lpminitm(nullptr, 0, nullptr, nullptr, 1); },
    [] {
      const Locale locale;
      return lpminit();
    },
    [] {
      LhtInt* table =
          LhtIntCreate(nullptr, nullptr, 1, nullptr, nullptr, nullptr, nullptr, nullptr);
      lpmctx* handle = lpminit();
      // A failed close gives null, which then fails the comparison with lpminit() in the race.
      return LhtIntDestroy(table, nullptr, nullptr) == LHT_OK ? handle : nullptr;
    },
    [] {
      lrmhandle* parameters = lrmini(nullptr, nullptr, nullptr, 0, nullptr, nullptr);
      lpmctx* handle = lpminit();
      return lrmtrm(parameters) == 0 ? handle : nullptr;
    }};

void race_to_first_use() {
  lxzinit();
  // Only the first round also looks for data libraries.
  for (int round = 0; round < 5; ++round) {
    std::latch start(std::size(kFirstUses));
    lpmctx* handles[std::size(kFirstUses)] = {};
    in_threads(std::size(kFirstUses), [&](size_t index) {
      // Holds the threads back until all four have arrived, so that their first uses overlap.
      start.arrive_and_wait();
      handles[index] = kFirstUses[index]();
    });
    EXPECT_THAT(handles, testing::Each(lpminit()));
    EXPECT_EQ(lpmterm(nullptr), 0);
  }
}

TEST(FirstUses, RaceToOneRuntime) {
  for (int process = 0; process < 5; ++process) expect_success_in_fresh_process(race_to_first_use);
}

// Another thread's first use of a service loads packages, with that service's locks held.
TEST_IN_FRESH_PROCESS(FirstUses, GoOnWhileAPackagesEntryRuns) {
  static const auto tell_an_error = [] {
    lemctx* errors = lpminit()->errors->context;
    lemfacility* facility = lemfaa(errors, nullptr, "SHOP", "T", 600, 601);
    lemrec(errors, facility, 7, LEM_SEVERITY_ERROR, LSFEND);
    char text[100];
    lemgem(errors, 1, text, sizeof text);
    lemces(errors);
    lemfaf(errors, facility);
    EXPECT_THAT(text, testing::StartsWith("T-00007"));
  };
  static ub4 telling_mode;
  const lpmentry entry = [](lpmctx* handle, void*, ub4 mode, ub4, char**) {
    if (mode == LPM_MODE_LOAD) lpmarrfuncs(handle, lpmmkpri(handle, 8), 0, nullptr);
    if (mode != telling_mode) return 0;
    const std::future<void> other = std::async(std::launch::async, tell_an_error);
    // The future's destructor would wait for the thread, so a deadlock would hang the test for
    // good. Aborting ends the fresh process instead.
    if (other.wait_for(std::chrono::seconds(20)) != std::future_status::ready) std::abort();
    tell_an_error();
    return 0;
  };
  const lpmdescriptor row{"chatty", 6, "", 0, "", 0, entry, LPM_DESCRIPTOR_LINKED};
  for (const ub4 mode : {LPM_MODE_UNLOAD, LPM_MODE_LOAD}) {
    telling_mode = mode;
    lpmctx* program = lpminit();
    ASSERT_EQ(lpmapd(program, &row, 1, nullptr, nullptr), 0);
    EXPECT_NE(lpmloadpkg(program, "chatty"), nullptr);
    EXPECT_EQ(lpmdelete(program, "chatty"), 0);
    EXPECT_EQ(lpmterm(program), 0);
  }
}

// The four uses check no results: what counts is that each comes back when it is called a second
// time.
void read_a_setting() {
  ub4 error;
  char value[100];
  slzgetevar(&error, "VLM_TZFILE", 10, value, sizeof value, 0);
}

void load_a_language() {
  ub4 error;
  lxglo glo;
  lxhnd handle;
  lxinitc(&glo, lxlinit(nullptr, 1, &error), nullptr, 0);
  lxhLaToId("GERMAN", 6, &handle, LX_LOCALE_STRICT, &glo);
}

void read_a_message() {
  char text[100];
  lemctx* errors = lpminit()->errors->context;
  lemfacility* files = lemfaa(errors, nullptr, "ZAZEVUV", "LFI", 3, 3);
  lemrec(errors, files, 107, LEM_SEVERITY_ERROR, LSFEND);
  lemgem(errors, 1, text, sizeof text);
  lemces(errors);
  lemfaf(errors, files);
}

void load_a_package() {
  const lpmdescriptor package{.name = "shared",
                              .name_length = 6,
                              .path = "lib/libtesselcore.so.19",
                              .path_length = 23,
                              .symbol = "lsfmai",
                              .symbol_length = 6,
                              .flags = LPM_DESCRIPTOR_SHARED};
  lpmapd(lpminit(), &package, 1, nullptr, nullptr);
  lpmloadpkg(lpminit(), "shared");
}

// A cancelled thread may end in any system call, as when it reads a file.
TEST_IN_FRESH_PROCESS(FirstUses, LeaveNoLockHeldWhenTheyAreCancelled) {
  using Use = void (*)();
  lxzinit();
  for (const Use use :
       {Use{read_a_setting}, Use{load_a_language}, Use{read_a_message}, Use{load_a_package}}) {
    std::thread([use] {
      // The request stays pending until the thread reaches a cancellation point, which then lies
      // somewhere inside use().
      pthread_cancel(pthread_self());
      use();
    }).join();
    use();  // would wait for ever
  }
}

}  // namespace
}  // namespace tessel::test
