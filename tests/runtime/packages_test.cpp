/*
 * Tests how packages are described, loaded, counted, run as programs and unloaded. Most tests add
 * a descriptor whose entry is a small function; the library calls that entry with a mode to load,
 * unload or run it, and the entries note each mode in a shared string. The tests compare that
 * string, the return values and the recorded errors with what the counting of uses demands. Each
 * successful load adds a use that a deletion must drop, and the last deletion unloads.
 */
#include <tesselcore/package_steps.h>

#include <chrono>
#include <cstdlib>
#include <thread>
#include <vector>

#include "support/install_root.h"
#include "support/running.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// Entries are plain function pointers without captures, so what they note is kept in a static
// string. It survives from test to test, and tests that build on plain_entry clear it first.
class Packages : public Running {
 protected:
  void add(std::string_view name, lpmentry entry) {
    const lpmdescriptor row{name.data(), static_cast<ub4>(name.size()), "", 0, "", 0,
                            entry,       LPM_DESCRIPTOR_LINKED};
    ASSERT_EQ(lpmapd(program, &row, 1, nullptr, nullptr), 0);
  }

  static sword plain_entry(lpmctx* handle, void*, ub4 mode, ub4, char**) {
    // The digits are the modes: 0 runs, 1 loads and 2 unloads, so "12" is one load followed by one
    // unload.
    calls += std::to_string(mode);
    // A load must set up a function list, even an empty one; an entry that returns 0 without it
    // fails to load, as "idle" shows below.
    if (mode == LPM_MODE_LOAD) lpmarrfuncs(handle, lpmmkpri(handle, 8), 0, nullptr);
    return 0;
  }

  static inline std::string calls;
};

TEST_F(Packages, LoadOnceAndUnloadWithTheLastUse) {
  calls.clear();
  add("maps", plain_entry);
  lpmfunctions* functions = lpmloadpkg(program, "maps");
  ASSERT_NE(functions, nullptr);
  EXPECT_EQ(lpmloadpkg(program, "maps"), functions);
  EXPECT_NE(lpmloadpkg(program, "MAPS"), functions);  // the same descriptor, another package
  EXPECT_EQ(lpmdelete(program, "maps"), 0);
  // Two loads, one for each spelling. The second request for "maps" only added a use, and the
  // first deletion only dropped one.
  EXPECT_EQ(calls, "11");
  EXPECT_EQ(lpmdelete(program, "maps"), 0);
  EXPECT_EQ(lpmdelete(program, "MAPS"), 0);
  EXPECT_EQ(calls, "1122");
  EXPECT_EQ(lpmdelete(program, "maps"), -1);
  EXPECT_EQ(take_errors(), "LPM-60*");
}

TEST_F(Packages, AFailedLoadSaysWhy) {
  // The first entry refuses outright, the second claims success without setting anything up, and
  // the third makes a private block but no function list.
  add("refuses", [](lpmctx*, void*, ub4, ub4, char**) { return 1; });
  add("idle", [](lpmctx*, void*, ub4, ub4, char**) { return 0; });
  add("half", [](lpmctx* handle, void*, ub4 mode, ub4, char**) {
    return mode == LPM_MODE_LOAD && lpmmkpri(handle, 8) == lpmmkpri(handle, 8) ? 1 : 0;
  });
  const std::pair<const char*, const char*> cases[] = {
      {"absent", "LPM-31*"}, {"idle", "LPM-32*"}, {"half", "LPM-33*"}, {"refuses", ""}};
  for (const auto& [name, errors] : cases) {
    EXPECT_EQ(lpmloadpkg(program, name), nullptr);
    EXPECT_EQ(take_errors(), errors);
    if (*errors == '\0') {
      EXPECT_EQ(lpmdelete(program, name), 0);  // a refusal keeps its use
    }
    EXPECT_EQ(lpmdelete(program, name), -1) << name;
    // The failed deletion leaves an error of its own, which would otherwise show up in the next
    // case.
    take_errors();
  }
}

TEST_F(Packages, AnEntryThatAsksForItsOwnPackageIsRefused) {
  calls.clear();
  add("vain", [](lpmctx* handle, void*, ub4 mode, ub4, char**) {
    // Both calls fail while the entry is running, in loading as well as in unloading, so the entry
    // is not entered again and the count of uses stays right.
    EXPECT_EQ(lpmloadpkg(handle, "vain"), nullptr);
    EXPECT_EQ(lpmdelete(handle, "vain"), -1);
    return plain_entry(handle, nullptr, mode, 0, nullptr);
  });
  EXPECT_NE(lpmloadpkg(program, "vain"), nullptr);
  EXPECT_EQ(lpmdelete(program, "vain"), 0);
  EXPECT_EQ(calls, "12");
}

TEST_F(Packages, AnEntryCannotDropTheUseOfAThreadThatWaitsForIt) {
  static std::thread other;
  calls.clear();
  add("busy", [](lpmctx* handle, void*, ub4 mode, ub4, char**) {
    if (mode == LPM_MODE_LOAD) {
      // This thread asks for the package while its load is still in progress, and so has to wait
      // until the entry returns.
      other = std::thread([=] { EXPECT_NE(lpmloadpkg(handle, "busy"), nullptr); });
      for (int attempt = 0; attempt < 50; ++attempt) {
        // The waiting thread may or may not have registered its use yet; repeating the attempt for
        // some 50 milliseconds covers both. Success at any moment would take that use away.
        EXPECT_EQ(lpmdelete(handle, "busy"), -1);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      }
    }
    return plain_entry(handle, nullptr, mode, 0, nullptr);
  });
  EXPECT_NE(lpmloadpkg(program, "busy"), nullptr);
  other.join();
  // One use belongs to this thread and one to the other, so the third deletion finds none.
  for (const sword result : {0, 0, -1}) EXPECT_EQ(lpmdelete(program, "busy"), result);
  EXPECT_EQ(calls, "12");
}

TEST_F(Packages, LeaveEarlierErrorsAloneOnAnInactiveHandle) {
  program->active = 0;
  // This error is there before the work starts and must be the only one left at the end.
  record(7);
  ASSERT_NE(lpmloadpkg(program, "lsf"), nullptr);
  EXPECT_EQ(lpmdelete(program, "lsf"), 0);
  EXPECT_EQ(lpmloadpkg(program, "absent"), nullptr);
  add("unmarked", [](lpmctx* handle, void*, ub4, ub4, char**) {
    const SlosPayload payload = {.code = 8};
    lemfacility* own = lemfaa(handle->errors->context, nullptr, "SHOP", "U", 600, 601);
    lemprsc(handle->errors->context, own, &payload);
    return static_cast<sword>(lemfaf(handle->errors->context, own));
  });
  add("twice", [](lpmctx* handle, void*, ub4, ub4, char**) {
    // The program switches recording on for itself and fails twice. As its caller's handle is
    // inactive, these errors must be gone after the call.
    handle->active = 1;
    return lpmdelete(handle, "a") + lpmdelete(handle, "b");
  });
  for (const char* name : {"unmarked", "twice"}) lpmcall(program, name, LPM_MODE_RUN, 0, nullptr);
  EXPECT_EQ(take_errors(), "T-7");
}

TEST_F(Packages, DescriptorsAreAddedAllOrNone) {
  std::vector<std::string> names;
  // All names are finished before any row points into them. Growing the vector later could move
  // short strings and leave the pointers dangling.
  for (int index = 0; index < 100; ++index) names.push_back("p" + std::to_string(100 + index));
  std::vector<lpmdescriptor> rows;
  for (const std::string& name : names)
    rows.push_back({name.c_str(), 4, "", 0, "", 0, plain_entry, 1});
  EXPECT_EQ(lpmapd(program, rows.data(), 100, nullptr, nullptr), LPM_DESCRIPTORS_FULL);
  // Matches the library's own "lsf", since case does not count among descriptors. The duplicate is
  // reported although this many rows would not fit either.
  rows[99] = {"LSF", 3};
  ub4 duplicate = 0;
  EXPECT_EQ(lpmapd(program, rows.data(), 100, &duplicate, nullptr), LPM_DESCRIPTOR_DUPLICATE);
  EXPECT_EQ(duplicate, 99u);
  // With a count of 0 the rows are read up to the one with this flag, which is not added itself.
  // The 99 before it fit where 100 did not.
  rows[99].flags = LPM_DESCRIPTOR_END;
  EXPECT_EQ(lpmapd(program, rows.data(), 0, nullptr, nullptr), 0);
}

TEST_F(Packages, ComeFromTheNewestMinorVersionOfASharedLibrary) {
  const TemporaryFolder home;
  for (const char* version : {"19", "19.1", "20.50"})
    home.write(std::string("lib/libx.so.") + version, "junk");
  // Only this file is a real library, so loading works only if version 19 leads to 19.10, past the
  // junk in 19, 19.1 and 20.50.
  home.write("lib/libx.so.19.10", read_file(SAMPLE_PACKAGE));
  const lpmdescriptor rows[] = {
      {"sample", 6, "lib/libx.so.19", 14, "sampleInit", 10, nullptr, LPM_DESCRIPTOR_SHARED},
      {"symbol", 6, "lib/libx.so.19", 14, "otherInit", 9, nullptr, LPM_DESCRIPTOR_SHARED},
      {"major", 5, "lib/libx.so.18", 14, "sampleInit", 10, nullptr, LPM_DESCRIPTOR_SHARED},
      {"none", 4, "lib/libx.so.", 12, "sampleInit", 10, nullptr, LPM_DESCRIPTOR_SHARED}};
  ASSERT_EQ(lpmapd(program, rows, 4, nullptr, nullptr), 0);
  // Without a home the relative path leads nowhere. The same name loads later, so this failure
  // must not be remembered.
  unsetenv("VELMAR_HOME");
  EXPECT_EQ(lpmloadpkg(program, "sample"), nullptr);

  setenv("VELMAR_HOME", home.path().c_str(), 1);
  for (const char* name : {"symbol", "major", "none"})
    EXPECT_EQ(lpmloadpkg(program, name), nullptr) << name;
  const lpmfunctions* sample = lpmloadpkg(program, "sample");
  // Restored before the assertion, which would leave the test and skip it.
  use_install_root();
  ASSERT_NE(sample, nullptr);
  // The list holds untyped entries, so the function is cast back to its real type before the call.
  EXPECT_EQ(reinterpret_cast<int (*)(int)>(*sample->functions)(21), 42);
  EXPECT_EQ(lpmdelete(program, "sample"), 0);
}

TEST_F(Packages, RunAsProgramsThatNestAndMayLeaveAtAnyDepth) {
  add("inner", [](lpmctx* handle, void*, ub4, ub4 count, char** arguments) -> sword {
    calls = std::string(arguments[0]) + " " + arguments[count - 1];
    // Does not return: it ends the inner program only, and the outer one gets 7 as the result of
    // its call, hence 107.
    lpmexitprog(handle, 7);
  });
  add("outer", [](lpmctx* handle, void*, ub4 mode, ub4 count, char** arguments) {
    // The first argument is the program's own name, which lpmcall puts in front. Passing on one
    // fewer, from the second, leaves just "word" for the inner program.
    return 100 + lpmcall(handle, "inner", mode, count - 1, arguments + 1);
  });
  char word[] = "word";
  char* arguments[] = {word};
  EXPECT_EQ(lpmcall(program, "outer", LPM_MODE_RUN, 1, arguments), 107);
  EXPECT_EQ(calls, "inner word");
  EXPECT_EQ(lpmcall(program, "absent", LPM_MODE_RUN, 0, nullptr), -1);
  EXPECT_EQ(take_errors(), "LPM-11*");
  // Outside any program it ends the process, with code 1 whatever number was given.
  EXPECT_EXIT(lpmexitprog(program, 7), testing::ExitedWithCode(1), "");
}

TEST_F(Packages, UnloadWithTheirPrivateBlockThoughAProgramOfTheirsStillRuns) {
  calls.clear();
  add("both", [](lpmctx* handle, void* private_block, ub4 mode, ub4, char**) {
    // The block made by a load is handed over only for the unload. In the second round the load
    // must again see null, not the block of the first.
    EXPECT_EQ(private_block != nullptr, mode == LPM_MODE_UNLOAD);
    plain_entry(handle, private_block, mode, 0, nullptr);
    // Only the run goes round, so the entries it triggers do not nest further. The run notes 0,
    // and each round a load and an unload: 0, 12, 12.
    for (int round = 0; mode == LPM_MODE_RUN && round < 2; ++round) {
      *static_cast<char*>(lpmloadpkg(handle, "both")->value) = 'x';
      lpmdelete(handle, "both");
    }
    return 0;
  });
  EXPECT_EQ(lpmcall(program, "both", LPM_MODE_RUN, 0, nullptr), 0);
  EXPECT_EQ(calls, "01212");
}

TEST_F(Packages, AProgramsErrorsKeepOneMarkOnTheOldest) {
  add("noisy", [](lpmctx* handle, void*, ub4, ub4, char**) {
    handle->active = 1;
    lpmdelete(handle, "a");
    return lpmgetcompctx(handle, "b") == nullptr ? 0 : 1;
  });
  EXPECT_EQ(lpmcall(program, "noisy", LPM_MODE_RUN, 0, nullptr), 0);
  // Newest first: the failed deletion came before the failed lookup and keeps the mark.
  EXPECT_EQ(take_errors(), "LPM-90 LPM-60*");
}

TEST_F(Packages, GuardedListsKeepTheirOrder) {
  lpmlist list;
  lpmlink elements[3];
  // Passed to every call, so that the errors of the whole sequence share one mark, on the oldest.
  ub1 marked = 0;
  ASSERT_EQ(lpmllil(program, &list, &marked), 0);
  for (lpmlink& element : elements) lpmllae(program, &list, &element, &marked);
  EXPECT_EQ(lpmllre(program, &list, &elements[1], &marked), 0);
  EXPECT_EQ(lpmllre(program, &list, &elements[1], &marked), -1);
  EXPECT_EQ(lpmllmem(program, &list, &elements[1], &marked), LPM_NOT_FOUND);
  lpmlink* at = nullptr;
  for (lpmlink* expected : {&elements[0], &elements[2], static_cast<lpmlink*>(nullptr)}) {
    // A null position starts at the head, and null comes back after the last element.
    lpmllne(program, &list, at, &at, &marked);
    EXPECT_EQ(at, expected);
  }
  EXPECT_EQ(lpmllae(program, &list, nullptr, &marked), -1);
  EXPECT_EQ(take_errors(), "LPM-6 LPM-3/160*");
  // The list's mutex was set up by lpmllil and is destroyed here by hand; the elements are the
  // test's own.
  sltsmxd(nullptr, &list.mutex);
}

}  // namespace
}  // namespace tessel::test
