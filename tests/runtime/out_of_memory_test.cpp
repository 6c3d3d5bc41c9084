// Each allocation fails in turn: nothing may crash, hang or leak.
#include <gtest/gtest.h>
#include <tesselcore/error_stacks.h>
#include <tesselcore/errors.h>
#include <tesselcore/formatter.h>
#include <tesselcore/hash_table.h>
#include <tesselcore/thread_services.h>

#include <cstdlib>

#include "support/host_allocator.h"
#include "support/install_root.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

template <typename Work>
void for_each_failure(Work work) {
  // The first use of language data keeps a note of where that lies, and starts the runtime.
  Locale();
  lpmshut();
  for_each_allocation_failure([&] {
    work();
    return true;
  });
}

template <typename Work>
void in_runtime(Work work) {
  for_each_failure([&] {
    lpmctx* program = lpminit();
    if (program == nullptr) return;
    program->active = 1;
    work(program);
    EXPECT_EQ(lpmterm(program), 0);
  });
}

TEST(OutOfMemory, StartUpWithoutAnInstallRoot) {
  unsetenv("VELMAR_HOME");
  in_runtime([](lpmctx* program) { lpmdelete(program, "absent"); });
  for_each_failure([] { lpmprterm(lpmprinit()); });
  use_install_root();
}

TEST(OutOfMemory, Heaps) {
  in_runtime([](lpmctx* program) {
    lmmctx* memory = program->memory->context;
    for (const lmmmodel* model : {lmmgetstmfp(), lmmgetfsmfp()}) {
      lmmhp* heap = nullptr;
      if (lmmhpinit(memory, &heap, lmmtophp(memory), 0, 0, "", 0, model) != 0) continue;
      ub4 marked = 0;
      lmmrealloc(memory, heap, lmmcalloc(memory, heap, 1, 10, 0), 200000, 10, 0);
      lmmrealloc(memory, heap, lmmvalloc(memory, heap, 200000, 0), 900000, 10, 0);
      lmmrealloc(memory, heap, lmmomallocblklist(memory, heap, 10, 0, &marked), 300000, 10, 0);
      EXPECT_EQ(lmmhpfree(memory, heap, 0), 0);
    }
  });
}

TEST(OutOfMemory, ErrorsAndProgramCalls) {
  in_runtime([](lpmctx* program) {
    lemctx context;
    if (lemini(&context, program, nullptr, nullptr, "GERMAN") == nullptr) return;
    lemfacility* facility = lemfaa(&context, nullptr, "SHOP", "ORD", 600, 601);
    lemric(&context, facility, 9, 2, LSFTXTP, "a", LSFTXTP, "b", LSFEND);
    EXPECT_TRUE(lemgec(&context, 1) != 600 || lemgia(&context, 1) == 9);
    lemfaf(&context, facility);
    lemfre(&context);
    lpmcall(program, "lsf", LPM_MODE_RUN, 0, nullptr);
    lpmsavecompctx(program, "left", program, 0);
  });
}

TEST(OutOfMemory, Formatter) {
  const std::u16string word(600, u'é');
  in_runtime([&](lpmctx* program) {
    lpmfunctions* package = lpmloadpkg(program, "lsf");
    if (package == nullptr) return;
    lsfctx* formatter = lsfiniu(package, nullptr, nullptr, LSF_UTF16 | LSF_RECORD_ERRORS);
    char16_t text[600];
    const sb8 result = lsfp(formatter, text, -1, u"%s", LSFTXTP, word.c_str(), LSFEND);
    EXPECT_TRUE(result < 0 || std::u16string_view(text, result) == word);
    lsfcln(formatter);
    lpmdelete(program, "lsf");
  });
}

TEST(OutOfMemory, HashTables) {
  in_runtime([](lpmctx*) {
    LhtInt* table = LhtIntCreate(nullptr, nullptr, 1, nullptr, nullptr, nullptr, nullptr, nullptr);
    if (table == nullptr) return;
    void* value = nullptr;
    for (ub4 key = 0; key < 20; ++key) {
      const bool inserted = LhtIntInsert(table, key, nullptr) == LHT_OK;
      EXPECT_EQ(LhtIntSearch(table, key, &value) == LHT_OK, inserted);
    }
    LhtIntEndIter(table, LhtIntBeginIter(table));
    EXPECT_EQ(LhtIntDestroy(table, nullptr, nullptr), LHT_OK);
  });
}

TEST(OutOfMemory, ServicesThatNeedNoRuntime) {
  for_each_failure([] {
    lekctx stack;
    lektini(&stack, nullptr, nullptr, "GERMAN");
    lekfacility* facility = lektfaa(&stack, nullptr, "SHOP", "NET", "internal", "fatal");
    lektric(&stack, facility, "1", 2, LEK_TEXT, "a", LEK_INTEGER, 1, LEK_END);
    EXPECT_EQ(lektgpc(&stack, 1), 3 * lektged(&stack));
    lektsli(&stack, nullptr);
    lektfaf(&stack, facility);
    lektterm(&stack);

    ltsctx* context = ltsini();
    ltstid ids[33];
    for (ltstid& id : ids) {
      if (context != nullptr) ltstidi(context, &id);
    }
    EXPECT_EQ(ltster(context), 0);
  });
}

}  // namespace
}  // namespace tessel::test
