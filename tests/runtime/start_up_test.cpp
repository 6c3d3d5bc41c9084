/*
 * Starts and ends the runtime in several ways, published, private, per thread or under a main
 * program, and checks which handle lpminit then gives. slslgetmeta() returning null serves as the
 * sign that no runtime is left. The run mode and the package table outlast a test, so a test puts
 * back what it changes or runs in a fresh process. The tests at the end use a runtime that their
 * fixture has started.
 */
#include <tesselcore/file_service.h>
#include <tesselcore/meta_stash.h>
#include <tesselcore/packages.h>

#include <thread>

#include "support/fresh_process.h"
#include "support/locale.h"
#include "support/running.h"

namespace tessel::test {
namespace {

TEST(StartUp, GivesOneInactiveHandleUntilItEnds) {
  EXPECT_EQ(lpmterm(nullptr), 0);
  lpmctx* program = lpminit();
  ASSERT_NE(program, nullptr);
  EXPECT_EQ(lpminit(), program);
  EXPECT_EQ(program->active, 0);
  EXPECT_EQ(program->files->context->owner, program);
  EXPECT_NE(program->files->context->service->standard_error, nullptr);

  slts_runmode = SLTS_RUN_HOSTED;
  // In hosted mode lpmterm reports success but leaves the runtime in place; it takes lpmshut to
  // end it.
  EXPECT_EQ(lpmterm(program), 0);
  EXPECT_EQ(lpminit(), program);
  EXPECT_EQ(lpmshut(), 0);
  slts_runmode = SLTS_RUN_PER_PROCESS;
  EXPECT_EQ(slslgetmeta(), nullptr);
}

TEST(StartUp, KeepsItsSettingsThoughLoadingItsLanguageNeedsARuntime) {
  lpmctx* program = lpminitm(nullptr, 0, nullptr, nullptr, 1);
  EXPECT_EQ(program->own_language, 1);
  EXPECT_EQ(lpminit(), program);
  EXPECT_EQ(lpmterm(program), 0);
  EXPECT_FALSE(lxlsaved());
}

TEST(StartUp, WritesErrorTextsInTheCallersLanguage) {
  const Locale locale(".IBM037");
  lpmshut();  // the runtime that taking language data may have started
  for (const auto& [start, end] : {std::pair{&lpminitm, &lpmterm}, {&lpmprinitm, &lpmprterm}}) {
    lpmctx* program = start(nullptr, 0, locale.handle(), locale.glo(), 0);
    program->active = 1;
    lpmdelete(program, "x");
    char text[100];
    lemgem(program->errors->context, 1, text, sizeof text);
    // The text comes in the caller's set, an EBCDIC one, so it has to be decoded before it can be
    // compared.
    EXPECT_EQ(locale.decode(text), "LPM-00060: the package x is not loaded");
    EXPECT_EQ(end(program), 0);
  }
}

TEST(StartUp, PrivateAndPerThreadRuntimesAreApart) {
  lpmctx* first = lpmprinit();
  lpmctx* second = lpmprinit();
  lpmctx* published = lpminit();
  EXPECT_NE(published, first);
  EXPECT_NE(published, second);
  EXPECT_NE(first->error_environment, second->error_environment);
  EXPECT_EQ(lpmprterm(first), 0);
  EXPECT_EQ(lpmprterm(second), 0);
  // A published handle is refused with -1 and stays usable, as the next line checks.
  EXPECT_EQ(lpmprterm(published), -1);
  EXPECT_EQ(lpminit(), published);
  EXPECT_EQ(lpmterm(published), 0);

  slts_runmode = SLTS_RUN_PER_THREAD;
  lpmctx* ours = lpminit();
  std::thread([ours] {
    EXPECT_NE(lpminit(), ours);
    EXPECT_EQ(lpmshut(), 0);
  }).join();
  EXPECT_EQ(lpminit(), ours);
  EXPECT_EQ(lpmshut(), 0);
  slts_runmode = SLTS_RUN_PER_PROCESS;
}

TEST_IN_FRESH_PROCESS(StartUp, InRunMode2LanguageDataLeavesAThreadOnlyTheRuntimeThatItAskedFor) {
  slts_runmode = SLTS_RUN_PER_THREAD;
  for (const bool asks : {false, true}) {
    std::thread([asks] {
      if (asks) lpminit();
      ub4 status = 0;
      lxglo area;
      lxinitc(&area, lxlinit(nullptr, 1, &status), nullptr, 0);
      lxlterm(&area);
      // Without lpminit, any runtime that the language data needed must be gone again; with it,
      // the thread's own must still be there.
      EXPECT_EQ(slslgetmeta() != nullptr, asks);
      lpmshut();
    }).join();
  }
}

TEST(StartUp, RunsTenTerminationHandlersNewestFirst) {
  static std::string order;
  static char names[] = "0123456789X";
  order.clear();
  const auto note = [](void* name) {
    lmmctx* memory = lpminit()->memory->context;  // still usable
    if (lmmcalloc(memory, lmmtophp(memory), 1, 1, 0) != nullptr) order += *static_cast<char*>(name);
  };
  for (int index = 0; index <= 10; ++index) {
    // There is room for ten: indexes 0 to 9 are taken and the eleventh, with the name X, is
    // refused.
    EXPECT_EQ(lpmatterm(lpminit(), note, &names[index]), index < 10 ? 0 : -1);
  }
  lpmterm(nullptr);
  EXPECT_EQ(order, "9876543210");
}

TEST(StartUp, ATerminationHandlerMayEndTheRuntimeItself) {
  static int handlers_run;
  handlers_run = 0;
  lpmatterm(
      lpminit(), [](void*) { ++handlers_run; }, nullptr);
  const auto end = [](void*) { EXPECT_EQ(lpmterm(nullptr), 0); };
  // Registered last, so it runs first. Its nested lpmterm runs the counting handler, and the outer
  // one must not run that again: the count stays at 1.
  lpmatterm(lpminit(), end, nullptr);
  EXPECT_EQ(lpmterm(nullptr), 0);
  EXPECT_EQ(handlers_run, 1);
  EXPECT_EQ(slslgetmeta(), nullptr);
}

TEST(StartUp, RunsAMainProgram) {
  const lpmentry count_arguments = [](lpmctx* program, void*, ub4, ub4 count, char**) {
    EXPECT_EQ(lpmterm(program), 0);  // the runtime is not the program's to end
    return 40 + static_cast<int>(count);
  };
  const lpmdescriptor table[] = {{"count", 5, "", 0, "", 0, count_arguments, LPM_DESCRIPTOR_LINKED},
                                 {.flags = LPM_DESCRIPTOR_END}};
  sslpminit(nullptr, table);
  void* record = nullptr;
  SlslMetaBlock** block = nullptr;
  ASSERT_EQ(slslameta(8, &record, &block), 0);
  lpmservices services;
  lpmpgif(block, &services);
  char name[] = "count";
  char other[] = "other";
  char* arguments[] = {name, other};
  // The first argument names the package and counts as well: 40 + 2 gives 42. The next call starts
  // at "other", which the table lacks.
  EXPECT_EQ(lpmpmai(block, &services, 2, arguments), 42);
  EXPECT_EQ(lpmpmai(block, &services, 1, arguments + 1), -2);
  EXPECT_EQ(slslgetmeta(), nullptr);
  slslfmeta(record, block);
  sslpminit(nullptr, slpmgprodstabcore);
}

using Components = Running;

TEST_F(Components, AreSavedReplacedAndRemovedByName) {
  int first = 0;
  int second = 0;
  const char* name = "sixteen-letters.";
  EXPECT_EQ(lpmsavecompctx(program, name, &first, 0), 0);
  // The last argument decides about a name that is taken: 0 refuses, 1 replaces. A null pointer
  // removes the entry, even with 0.
  EXPECT_EQ(lpmsavecompctx(program, name, &second, 0), -1);
  EXPECT_EQ(lpmgetcompctx(program, name), &first);
  EXPECT_EQ(lpmsavecompctx(program, name, &second, 1), 0);
  EXPECT_EQ(lpmgetcompctx(program, name), &second);
  EXPECT_EQ(lpmsavecompctx(program, name, nullptr, 0), 0);
  EXPECT_EQ(lpmgetcompctx(program, name), nullptr);
  EXPECT_EQ(lpmsavecompctx(program, "seventeen-letters", &first, 0), -1);
  EXPECT_EQ(lpmgetcompctx(program, "seventeen-letters"), nullptr);
  // Newest first: LPM-151 comes from the refused second save, LPM-90 from the lookup after the
  // removal, and the other two from the name of 17 characters, one over the limit.
  EXPECT_EQ(take_errors(), "LPM-91* LPM-150* LPM-90* LPM-151*");
}

using FileService = Running;

TEST_F(FileService, MarksTheFirstErrorOfAnOperationOnAnActiveHandle) {
  lfictx* files = program->files->context;
  ub1 marked = 0;
  lfirec(files, &marked, 3, 7, LSFTXTP, "List element not found", LSFEND);
  lfirec(files, &marked, 116, 0, LSFEND);
  // An inactive handle records nothing, so 100 is missing below. Of the two others only the
  // earlier, listed last, carries the star, since the calls share marked.
  program->active = 0;
  lfirec(files, &marked, 100, 0, LSFEND);
  EXPECT_EQ(take_errors(), "LFI-116 LFI-3/7*");
}

}  // namespace
}  // namespace tessel::test
