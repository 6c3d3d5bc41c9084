// Error records, the memory handle, the stash and scratch memory.
#include <tesselcore/memory_handle.h>
#include <tesselcore/meta_stash.h>
#include <tesselcore/process.h>
#include <tesselcore/system_memory.h>

#include <cstring>

#include "fixtures.h"
#include "support/exact_buffer.h"
#include "support/fresh_process.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

// Each text field has a fixed width: of 33 characters the call keeps 32, of 13 the place keeps 12,
// and other_info keeps all 160. slosFillInt clears os_error and replaces only the place.
TEST(OsError, TextsAreCutAndOtherFieldsKept) {
  SlosError error;
  const ExactBuffer unterminated(std::string(160, 'x'));
  slosOtherInfo(&error, unterminated.chars());
  slosFillErr(&error, -8, EIO, std::string(33, 'c').c_str(), "0123456789abc");
  EXPECT_EQ(describe(error), "-8 " + std::string(32, 'c') + " at 0123456789ab");
  slosFillInt(&error, "here");
  EXPECT_EQ(describe(error), "-1 " + std::string(32, 'c') + " at here");
  EXPECT_EQ(error.os_error, 0);
  EXPECT_EQ(error.other_info, unterminated.text());
}

TEST(OsError, NumbersBecomeTextsThatFit) {
  const ExactBuffer small(4);
  slosDep2String(-1234, small.chars(), small.size());
  EXPECT_STREQ(small.chars(), "-12");
  EXPECT_STREQ(slzerrstr(ENOENT, small.chars(), small.size()), "No ");
  EXPECT_FALSE(slosDep2Mesg(9999, small.chars(), small.size()));

  // An os_error of -1 gives no error line. Of the values, zeros are skipped, ~0 is printed as -1,
  // and the fourth, 4, does not appear. A size of 8 leaves 7 characters, "Tervane", and the result
  // counts those.
  const struct {
    SlosPayload payload;
    size_t size;
    std::string_view text;
  } cases[] = {
      {{}, 1, ""},
      {{0, EPERM}, 99, "Tervane-AMD64 Error: 1: Operation not permitted"},
      {{0, EPERM}, 8, "Tervane"},
      {{0, 9999, {0, 5}},
       99,
       "Tervane-AMD64 Error: 9999: Unknown system error\nAdditional information: 5"},
      {{0, -1, {~0ul, 0, 3, 4}}, 99, "Additional information: -1\nAdditional information: 3"}};
  for (const auto& c : cases) {
    const ExactBuffer buffer(c.size);
    EXPECT_EQ(slcgems(&c.payload, buffer.chars(), c.size), c.text.size());
    EXPECT_EQ(buffer.chars(), c.text);
  }
}

TEST(MemoryHandle, RoutesEverythingThroughItsCallbacks) {
  struct Pool {
    std::vector<ExactBuffer> blocks;
    std::vector<void*> freed;
  } pool;
  const auto allocate = [](void* context, size_t size) -> void* {
    return static_cast<Pool*>(context)->blocks.emplace_back(size).data();
  };
  // Only notes the address. The pool owns the memory to the end of the test, so the handle can
  // still be read after VlmMemTerm has given it back.
  const auto release = [](void* context, void* block) {
    static_cast<Pool*>(context)->freed.push_back(block);
  };
  EXPECT_EQ(VlmMemInit(&pool, allocate, nullptr), nullptr);
  VlmMem* memory = VlmMemInit(&pool, allocate, release);
  EXPECT_EQ(pool.blocks.at(0).text(4), "MEMV");
  EXPECT_EQ(VlmMemAlloc(memory, 0), nullptr);
  // This block is found at index 1, so the request for 0 bytes before it never reached the
  // callback.
  void* block = VlmMemCalloc(memory, 5);
  EXPECT_EQ(pool.blocks.at(1).text(), std::string(5, '\0'));
  VlmMemFree(memory, nullptr);
  VlmMemFree(memory, block);
  VlmMemTerm(memory);
  // Ending the handle twice releases it once, and an ended handle allocates nothing.
  VlmMemTerm(memory);
  EXPECT_EQ(VlmMemAlloc(memory, 1), nullptr);
  EXPECT_THAT(pool.freed, testing::ElementsAre(block, memory));
}

TEST(MemoryHandle, WithoutCallbacksUsesTheHostsAllocator) {
  for_each_allocation_failure([] {
    // No result is checked on the way: if lmlinit fails, the later calls get what it returned and
    // must cope with it.
    VlmMem* memory = lmlinit(nullptr, nullptr, nullptr);
    void* block = lmlcalloc(memory, 9);
    lmlfree(memory, block);
    lmlterm(memory);
    return block != nullptr;
  });
}

TEST(SharedMemory, ComesFromTheSystemWhateverTheHostHasReplaced) {
  const HostAllocator allocator;
  auto* block = static_cast<char*>(ssMemRealloc_shared(ssMemCalloc_shared(2, 3), 9));
  EXPECT_EQ(std::string(block, 6), std::string(6, '\0'));
  char* copy = ssMemStrdup_shared("text");
  EXPECT_STREQ(copy, "text");
  for (void* allocated :
       {ssMemMalloc_shared(1), static_cast<void*>(block), static_cast<void*>(copy)})
    ssMemFree_shared(allocated);
  EXPECT_EQ(allocator.requests(), 0u);
}

TEST(MetaStash, OneAllocationHoldsRecordBlockAndHandle) {
  for_each_allocation_failure([] {
    void* record = nullptr;
    SlslMetaBlock** handle;
    // Leaves before handle is read, since nothing need have set it when the allocation fails.
    if (slslameta(67, &record, &handle) != 0) return false;
    slslini(handle, record);
    const auto* head = static_cast<SlslRecordHead*>(record);
    EXPECT_EQ(head->size, 67u);
    // 67 is rounded up to the next multiple of 8, so the block begins at offset 72.
    EXPECT_EQ(static_cast<void*>(head->meta_block), static_cast<char*>(record) + 72);
    EXPECT_EQ(head->meta_block->handle, handle);
    EXPECT_STREQ((*handle)->exe_descriptor()->name, "core");
    slslfmeta(record, handle);
    return true;
  });
}

TEST_IN_FRESH_PROCESS(MetaStash, IsPerThreadOnlyInRunMode2) {
  int record;
  *sslslgmp() = &record;
  std::thread([&] { EXPECT_EQ(slslgetmeta(), &record); }).join();
  slts_runmode = SLTS_RUN_PER_THREAD;
  *sslslgmp() = &record;
  std::thread([] { EXPECT_EQ(slslgetmeta(), nullptr); }).join();
  EXPECT_EQ(slslgetmeta(), &record);
}

TEST(Scratch, IsOnTheStackUpTo1024BytesAndNullWithoutMemory) {
  // Static, because a SlmaWorker is a plain function pointer and the lambda that becomes one can
  // capture nothing.
  static size_t size;
  static bool served;
  static auto* call = slmaacb;
  const auto run = [] {
    const SlmaWorker fill = [](void*, void* scratch) {
      served = scratch != nullptr && std::memset(scratch, 1, size) != nullptr;
    };
    call(fill, nullptr, size);
    return served;
  };
  // One byte more than the stack serves, so the scratch memory needs an allocation, and each
  // refusal must reach the worker as null.
  size = SLMA_STACK_SIZE + 1;
  for (auto* twin : {smxaacb, slmaacb}) {
    call = twin;
    for_each_allocation_failure(run);
  }
  HostAllocator allocator;
  // With the first request refused, success at exactly SLMA_STACK_SIZE shows that none was made.
  allocator.refuse_request(0);
  size = SLMA_STACK_SIZE;
  EXPECT_TRUE(run());
  // Cut to 32 bits, this size would be 1 and fit on the stack; the null shows that all of it
  // counts.
  size = (size_t{1} << 32) + 1;
  EXPECT_FALSE(run());
}

}  // namespace
}  // namespace tessel::test
