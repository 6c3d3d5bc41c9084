/*
 * Tests the two heap models that lmmgetstmfp() and lmmgetfsmfp() return by watching what they ask
 * of their parent. The fixture's parent keeps a map of the blocks it has given, so a test can see
 * their sizes, refuse requests above a limit and check that nothing stays behind. A test calls
 * start(), works on the heap, then calls end(), or leaves that to the destructor. Distances
 * between blocks and error lists are compared exactly, so a change in block layout or in the order
 * of records shows up here.
 */
#include <unistd.h>

#include <cstring>
#include <map>
#include <random>

#include "support/heap_model.h"
#include "support/running.h"

namespace tessel::test {
namespace {

// Heaps under a parent whose model is the test's own, so that all that they take is seen.
class Heaps : public Running {
 protected:
  Heaps() {
    // The model takes plain function pointers, so its lambdas capture nothing and share static
    // members. The limit therefore outlives a test and is set back here.
    largest_given = SIZE_MAX;
    model.init_heap = [](lmmctx*, lmmhp*, void**, ub4, ub4*) { return 0; };
    model.free_heap = [](lmmctx*, lmmhp*, ub4, ub4*) { return 0; };
    model.allocate = [](lmmctx*, lmmhp*, size_t size, ub4, ub4*) -> void* {
      return size > largest_given ? nullptr : taken.emplace(std::malloc(size), size).first->first;
    };
    model.release = [](lmmctx*, lmmhp*, void* block, ub4, ub4*) {
      EXPECT_EQ(taken.erase(block), 1u);
      std::free(block);
      return 0;
    };
    EXPECT_EQ(lmmhpinit(memory, &parent, lmmtophp(memory), 0, 0, "", 0, &model), 0);
  }
  ~Heaps() override {
    if (heap != nullptr) end();
    lmmhpfree(memory, parent, 0);
  }

  void start(const lmmmodel* heap_model) {
    ASSERT_EQ(lmmhpinit(memory, &heap, parent, 0, 0, "", 0, heap_model), 0);
    taken_when_new = taken.size();
  }
  void end() {
    // Clearing the member as the heap is freed keeps the destructor from ending it a second time.
    EXPECT_EQ(lmmhpfree(memory, std::exchange(heap, nullptr), 0), 0);
    EXPECT_TRUE(taken.empty());
  }
  char* allocate(size_t size, ub4 flags = 0) {
    return static_cast<char*>(lmmmalloc(memory, heap, size, flags, "", 0));
  }
  void* resize(void* block, size_t size) {
    return lmmrealloc(memory, heap, block, size, 0, LMM_KEEP_WHOLE);
  }

  static inline std::map<void*, size_t> taken;
  static inline size_t largest_given;
  lmmmodel model{};
  lmmhp* parent = nullptr;
  lmmhp* heap = nullptr;
  size_t taken_when_new = 0;
};

TEST_F(Heaps, BothModelsKeepEveryBlockWhole) {
  for (const lmmmodel* heap_model : {lmmgetstmfp(), lmmgetfsmfp()}) {
    start(heap_model);
    HeapModel blocks(memory, heap);
    std::mt19937 random(1);
    const int steps = heap_model == lmmgetstmfp() ? 60000 : 5000;
    for (int step = 0; step < steps; ++step) {
      // The bound is a power of two from 8 to 262144, so small sizes are tried as well as large
      // ones, and 0 can occur.
      const size_t size = random() % (size_t{8} << random() % 16);
      ASSERT_TRUE(blocks.step(random(), random(), size)) << step;
    }
    ASSERT_TRUE(blocks.free_all());
    // The standard model has merged every chunk again and given every virtual block back.
    EXPECT_EQ(taken.size() == taken_when_new, heap_model == lmmgetstmfp());
    // This block stays allocated, so end() also shows that freeing a heap returns what is still in
    // use.
    allocate(100);
    end();
  }
}

TEST_F(Heaps, StandardBlocksFallIntoSizeClasses) {
  start(nullptr);
  // The largest size in each of the first four classes is 9 below its stride: 23 for 32, 55 for
  // 64, 119 for 128, 247 for 256.
  const std::pair<size_t, ptrdiff_t> strides[] = {{1, 32},    {23, 32},   {24, 64},   {55, 64},
                                                  {56, 128},  {119, 128}, {120, 256}, {247, 256},
                                                  {248, 296}, {257, 360}};
  for (const auto& [size, stride] : strides) {
    char* first = allocate(size);
    EXPECT_EQ(allocate(size) - first, stride) << size;
  }
  char* block = allocate(20);
  EXPECT_EQ(lmmfree(memory, heap, block, 0), 0);
  EXPECT_EQ(lmmfree(memory, heap, block, 0), 0);  // ignored
  // Sizes 10 and 20 share the 32-byte class. Had the second free listed the block again, both of
  // these calls would return it.
  EXPECT_EQ(allocate(10), block);
  EXPECT_NE(allocate(10), block);
}

TEST_F(Heaps, ResizeInPlaceWhereTheyCan) {
  start(nullptr);
  char* block = allocate(1000);
  EXPECT_EQ(resize(block, 50000), block);
  EXPECT_EQ(resize(block, 300), block);
  // The neighbour starts right behind the shrunken block, so the tail was given back, and growing
  // to 400 must now move the block.
  EXPECT_EQ(allocate(300) - block, 360);
  EXPECT_NE(resize(block, 400), block);
  end();

  start(lmmgetfsmfp());
  block = allocate(1);
  EXPECT_EQ(resize(block, 4000), block);
  EXPECT_EQ(resize(block, 8), block);
  EXPECT_EQ(allocate(8) - block, 24);
  EXPECT_NE(resize(block, 9), block);
}

TEST_F(Heaps, TakeLargeBlocksFromTheParent) {
  const auto has_taken = [](size_t size) {
    return testing::Contains(testing::Pair(testing::_, size));
  };
  start(nullptr);
  allocate(1000, LMM_SET_BLOCK_SIZE | 2);
  EXPECT_THAT(taken, has_taken(16384));
  allocate(20000);
  EXPECT_THAT(taken, has_taken(slmmstmsr()));
  end();

  start(lmmgetfsmfp());
  allocate(10000);
  // Each block costs 16 bytes more than its size, and five are taken at once with 32 bytes on top.
  EXPECT_THAT(taken, has_taken(5 * 10016 + 32));
  // Five blocks of 80016 bytes would exceed this limit, so the heap must settle for one, without
  // leaving an error.
  largest_given = 100000;
  allocate(80000);
  EXPECT_THAT(taken, has_taken(80016 + 32));
  EXPECT_EQ(take_errors(), "");
}

TEST_F(Heaps, ReportEachFailureUnderOneMark) {
  start(nullptr);
  EXPECT_EQ(lmmhpfree(memory, lmmtophp(memory), 0), -1);
  EXPECT_EQ(allocate(0), nullptr);
  EXPECT_EQ(allocate(LMM_MAX_SIZE + 1), nullptr);
  // The product is 2^64, which wraps to 0 in 64 bits; it must be reported as too large, like the
  // call before, and not as a size of zero.
  EXPECT_EQ(lmmcalloc(memory, heap, size_t{1} << 32, size_t{1} << 32, 0), nullptr);
  EXPECT_EQ(lmmfree(memory, heap, nullptr, 0), -1);
  // Newest first: the rightmost record belongs to the first call.
  EXPECT_EQ(take_errors(), "LMM-33* LMM-34* LMM-34* LMM-33* LMM-33*");

  largest_given = 0;
  EXPECT_EQ(allocate(1000), nullptr);
  EXPECT_EQ(take_errors(), "LMM-3/120 LMM-3/361 LMM-3/412 LMM-3/430 LMM-3/120*");
  allocate(1000, LMM_NO_MARK);
  EXPECT_EQ(take_errors(), "LMM-3/120 LMM-3/361 LMM-3/412 LMM-3/430 LMM-3/120");
  allocate(1000, LMM_NO_ERROR);
  program->active = 0;
  allocate(1000);
  EXPECT_EQ(take_errors(), "");
}

TEST_F(Heaps, DirectBlocksMoveBetweenTheSystemAndTheModel) {
  for (const lmmmodel* heap_model : {lmmgetstmfp(), lmmgetfsmfp()}) {
    std::vector<ub8> storage(lmmhpsz() / 8);
    heap = reinterpret_cast<lmmhp*>(storage.data());
    start(heap_model);
    ub4 marked = 0;
    ub4 found = 0;
    void* block = lmmovallocblklist(memory, heap, 5000, 0, &marked);
    std::strcpy(static_cast<char*>(block), "kept");
    EXPECT_EQ(resize(block, 5000 - 2048), block);
    block = resize(block, 6000);
    // Growing to 6000 moved the block into the model. This call must only say so and leave the
    // block alone, as it is used again below.
    EXPECT_EQ(lmmofreeblklist(memory, heap, block, 0, &marked), LMM_NOT_DIRECT);
    block = lmmoreallocblklist(memory, heap, block, 100, 5, 0, &found, 1, &marked);
    EXPECT_STREQ(static_cast<char*>(block), "kept");
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % getpagesize(), 0u);
    EXPECT_EQ(lmmfree(memory, heap, block, 0), 0);
    EXPECT_EQ(lmmofreeblklist(memory, heap, block, 0, &marked), LMM_NOT_DIRECT);
    EXPECT_NE(lmmocallocblklist(memory, heap, 3, 3, 0, &marked),
              nullptr);  // left to the heap's end
    EXPECT_EQ(lmmovallocblklist(memory, heap, 65536, 0, &marked), nullptr);
    // Only the oversized request is recorded; the LMM_NOT_DIRECT answers leave no error.
    EXPECT_EQ(take_errors(), "LMM-34*");
    end();
  }
}

}  // namespace
}  // namespace tessel::test
