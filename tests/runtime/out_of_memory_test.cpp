// Each allocation fails in turn: nothing may crash, hang or leak. Each piece of work returns
// whether all of it succeeded, as it must when nothing is refused.
#include <gtest/gtest.h>
#include <tesselcore/error_stacks.h>
#include <tesselcore/errors.h>
#include <tesselcore/formatter.h>
#include <tesselcore/hash_table.h>
#include <tesselcore/thread_services.h>

#include <cstdlib>
#include <cstring>

#include "support/host_allocator.h"
#include "support/install_root.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

template <typename Work>
void for_each_failure(Work work) {
  // The first use of language data keeps a note of where that lies, and starts the runtime.
  Locale();
  // The runtime that this first use started is shut again, so that starting it is part of the work
  // whose allocations fail.
  lpmshut();
  for_each_allocation_failure(work);
}

template <typename Work>
void in_runtime(Work work) {
  for_each_failure([&] {
    lpmctx* program = lpminit();
    // Start-up itself may be refused; there is then nothing to terminate.
    if (program == nullptr) return false;
    program->active = 1;
    const bool succeeded = work(program);
    // Termination must succeed whatever was refused during the work.
    EXPECT_EQ(lpmterm(program), 0);
    return succeeded;
  });
}

TEST(OutOfMemory, StartUpWithoutAnInstallRoot) {
  unsetenv("VELMAR_HOME");
  in_runtime([](lpmctx* program) {
    EXPECT_EQ(lpmdelete(program, "absent"), -1);
    // The deletion fails in any case. What memory decides is whether its error could be recorded,
    // and that is the result of the work.
    return lemgec(program->errors->context, 1) == LPM_ERROR_NOT_LOADED;
  });
  // lpmprterm gets whatever lpmprinit returned, so it has to cope with a failed start and return
  // something other than 0.
  for_each_failure([] { return lpmprterm(lpmprinit()) == 0; });
  // The variable was removed for the whole process, and later tests need it again.
  use_install_root();
}

// A block that grows keeps its content.
bool grows(lmmctx* memory, lmmhp* heap, void* block, size_t new_size) {
  if (block == nullptr) return false;
  std::strcpy(static_cast<char*>(block), "content");
  const void* grown = lmmrealloc(memory, heap, block, new_size, 10, 0);
  // If growing is refused, the old block must still be valid and unchanged, so the content is
  // looked for there.
  EXPECT_STREQ(static_cast<const char*>(grown != nullptr ? grown : block), "content");
  return grown != nullptr;
}

TEST(OutOfMemory, Heaps) {
  for (const lmmmodel* model : {lmmgetstmfp(), lmmgetfsmfp()}) {
    in_runtime([&](lpmctx* program) {
      lmmctx* memory = program->memory->context;
      lmmhp* heap = nullptr;
      if (lmmhpinit(memory, &heap, lmmtophp(memory), 0, 0, "", 0, model) != 0) return false;
      ub4 marked = 0;
      bool all = grows(memory, heap, lmmcalloc(memory, heap, 1, 10, 0), 200000);
      // With &= instead of &&, each kind of block is tried even after an earlier one was refused.
      all &= grows(memory, heap, lmmvalloc(memory, heap, 200000, 0), 900000);
      all &= grows(memory, heap, lmmomallocblklist(memory, heap, 10, 0, &marked), 300000);
      // Nothing above frees a block, grown or not, so freeing the heap has to release them all.
      EXPECT_EQ(lmmhpfree(memory, heap, 0), 0);
      return all;
    });
  }
}

TEST(OutOfMemory, ErrorsAndTheirTexts) {
  in_runtime([](lpmctx* program) {
    lemctx context;
    if (lemini(&context, program, nullptr, nullptr, "GERMAN") == nullptr) return false;
    char text[200] = "not written";
    lempgfm(&context, "ORD", 4, "SHOP", 5, 9, text, sizeof text);
    // The text must be replaced even when memory runs out: the caller's buffer may not be left as
    // it was.
    EXPECT_STRNE(text, "not written");
    lemfacility* facility = lemfaa(&context, nullptr, "SHOP", "ORD", 600, 601);
    lemric(&context, facility, 9, 2, LSFTXTP, "a", LSFTXTP, "b", LSFEND);
    const bool recorded = lemgec(&context, 1) == 600;
    // An error may be missing altogether, but if it is there, its first argument must be intact.
    EXPECT_TRUE(!recorded || lemgia(&context, 1) == 9);
    lemgem(&context, 1, text, sizeof text);
    lemfaf(&context, facility);
    lemfre(&context);
    // Recording the error and fetching its text can fail separately; the work has succeeded only
    // if both did.
    return recorded && std::string_view(text).starts_with("ORD-00600: ");
  });
}

TEST(OutOfMemory, ProgramCallsAndComponents) {
  const lpmentry answer = [](lpmctx*, void*, ub4, ub4, char**) { return 42; };
  const lpmdescriptor row{"answer", 6, "", 0, "", 0, answer, LPM_DESCRIPTOR_LINKED};
  in_runtime([&](lpmctx* program) {
    const bool saved = lpmsavecompctx(program, "left", program, 0) == 0;
    // A refused save must leave nothing to be found, and a successful one must give back the same
    // pointer.
    EXPECT_EQ(lpmgetcompctx(program, "left"), saved ? program : nullptr);
    return saved && lpmapd(program, &row, 1, nullptr, nullptr) == 0 &&
           lpmcall(program, "answer", LPM_MODE_RUN, 0, nullptr) == 42;
  });
}

TEST(OutOfMemory, Formatter) {
  const std::u16string word(600, u'é');
  in_runtime([&](lpmctx* program) {
    lpmfunctions* package = lpmloadpkg(program, "lsf");
    lsfctx* formatter = lsfiniu(package, nullptr, nullptr, LSF_UTF16 | LSF_RECORD_ERRORS);
    // Exactly as long as the word, with no room for a terminator, so the text is compared by the
    // returned length.
    char16_t text[600];
    const sb8 result = lsfp(formatter, text, -1, u"%s", LSFTXTP, word.c_str(), LSFEND);
    // Neither the package nor the formatter is checked above. A refusal there must end in a
    // negative result or in the whole word, never in a shortened one.
    EXPECT_TRUE(result < 0 || std::u16string_view(text, result) == word);
    lsfcln(formatter);
    lpmdelete(program, "lsf");  // also after a refusal
    return result >= 0;
  });
}

TEST(OutOfMemory, HashTables) {
  in_runtime([](lpmctx*) {
    LhtInt* table = LhtIntCreate(nullptr, nullptr, 1, nullptr, nullptr, nullptr, nullptr, nullptr);
    if (table == nullptr) return false;
    void* value = nullptr;
    bool all = true;
    for (ub4 key = 0; key < 20; ++key) {
      const bool inserted = LhtIntInsert(table, key, nullptr) == LHT_OK;
      // The stored values are null, so only the status tells whether a key is present. A refused
      // insertion may not leave its key behind, nor may it hide the keys that follow.
      EXPECT_EQ(LhtIntSearch(table, key, &value) == LHT_OK, inserted);
      all &= inserted;
    }
    all &= LhtIntEndIter(table, LhtIntBeginIter(table)) == LHT_OK;
    EXPECT_EQ(LhtIntDestroy(table, nullptr, nullptr), LHT_OK);
    return all;
  });
}

TEST(OutOfMemory, ErrorStacks) {
  // These stacks need no runtime, so the work runs without lpminit.
  for_each_failure([] {
    lekctx stack;
    lektini(&stack, nullptr, nullptr, "GERMAN");
    lekfacility* facility = lektfaa(&stack, nullptr, "SHOP", "NET", "internal", "fatal");
    lektric(&stack, facility, "1", 2, LEK_TEXT, "a", LEK_INTEGER, 1, LEK_END);
    const bool recorded = lektged(&stack) == 1;
    // A recorded error has all three of its parameters; a refused one has none, not a part of
    // them.
    EXPECT_EQ(lektgpc(&stack, 1), recorded ? 3 : 0);
    lektsli(&stack, nullptr);
    lektfaf(&stack, facility);
    lektterm(&stack);
    return recorded;
  });
}

TEST(OutOfMemory, ThreadServices) {
  for_each_failure([] {
    ltsctx* context = ltsini();
    if (context == nullptr) return false;
    ltstid ids[33];
    bool all = true;
    for (ltstid& id : ids) all &= ltstidi(context, &id) == 0;
    // The ids are not released one by one: ending the context must free whatever they took, even
    // when some were refused.
    EXPECT_EQ(ltster(context), 0);
    return all;
  });
}

}  // namespace
}  // namespace tessel::test
