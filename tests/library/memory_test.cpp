#include <tesselcore/heap.h>
#include <tesselcore/system_memory.h>

#include <cstring>
#include <map>

#include "library/tour.h"
#include "support/host_allocator.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

// A heap serves many requests from one large block, so they could not be refused one by one. This
// model takes each from the library's allocator, where the sanitizers watch it too.
class BlockByBlock {
 public:
  // The heap keeps the blocks that it has already.
  static void take_over(lmmhp* heap) {
    static const lmmmodel model = {.free_heap = free_heap,
                                   .allocate = allocate,
                                   .release = release,
                                   .allocate_zeroed = allocate_zeroed,
                                   .reallocate = reallocate};
    reinterpret_cast<lmmhphead*>(heap)->model = &model;
  }

 private:
  static void* allocate(lmmctx*, lmmhp*, size_t size, ub4, ub4*) {
    void* block = ssMemMalloc(size);
    if (block != nullptr) sizes_[block] = size;
    return block;
  }

  static void* allocate_zeroed(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags,
                               ub4* marked) {
    void* block = allocate(context, heap, count * size, flags, marked);
    return block == nullptr ? nullptr : std::memset(block, 0, count * size);
  }

  static void* reallocate(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t, ub4 flags,
                          ub4* marked) {
    void* moved = allocate(context, heap, size, flags, marked);
    if (moved == nullptr) return nullptr;
    std::memcpy(moved, block, std::min(size, sizes_.at(block)));
    release(context, heap, block, flags, marked);
    return moved;
  }

  static sword release(lmmctx* context, lmmhp* heap, void* block, ub4 flags, ub4* marked) {
    if (sizes_.erase(block) == 0) return lmmstfree(context, heap, block, flags, marked);
    ssMemFree(block);
    return 0;
  }

  // Blocks that were never released are left for the test to find.
  static sword free_heap(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked) {
    sizes_.clear();
    return lmmsthfree(context, heap, flags, marked);
  }

  static inline std::map<void*, size_t> sizes_;
};

class Memory : public testing::TestWithParam<Step> {};

// Only one request is refused in a run, so a step that failed must succeed when it is taken again.
TEST_P(Memory, MayRunOutAtEveryRequest) {
  const ltzfile* zones = installed_zones();
  const auto take_step = [&](lpmctx* program) {
    Client client(program, zones);
    return client.ready && GetParam().take(client);
  };
  const auto start_step_and_end = [&] {
    lpmctx* program = lpminit();
    if (program == nullptr) return false;
    BlockByBlock::take_over(lmmtophp(program->memory->context));
    const bool done = take_step(program);
    EXPECT_TRUE(done || take_step(program));
    EXPECT_EQ(lpmterm(program), 0);
    return done;
  };
  // The first run makes what the process keeps for good.
  ASSERT_TRUE(start_step_and_end());
  for_each_allocation_failure(start_step_and_end);
}

INSTANTIATE_TEST_SUITE_P(In, Memory, testing::ValuesIn(all_steps()),
                         [](const auto& step) { return step.param.module; });

}  // namespace
}  // namespace tessel::test
