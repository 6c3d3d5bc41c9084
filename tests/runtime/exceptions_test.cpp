#include <gtest/gtest.h>
#include <sys/mman.h>
#include <tesselcore/exceptions.h>
#include <tesselcore/thread_services.h>

#include <csignal>
#include <cstdio>
#include <vector>

namespace {

void print_id(void*, const void* id) { std::fputs(static_cast<const char*>(id), stderr); }

// The frames are static so that their fields keep their values across the jumps.
TEST(Exceptions, APayloadReachesTheFrameThatReceivesItsException) {
  static lehctx context;
  static lehframe outer, middle, inner;
  LehInitialize(&context, nullptr, print_id, nullptr);
  lehpinf(&context, &outer);
  if (setjmp(outer.jump) == 0) {
    lehpinf(&context, &middle);
    if (setjmp(middle.jump) == 0) lehpdt(&context, "First", "lost", 5, nullptr, 0);
    // In the middle frame's handler, which the next exception passes over.
    lehpinf(&context, &inner);
    if (setjmp(inner.jump) == 0) lehpdt(&context, "Second.one", middle.payload, 5, &inner, 9);
    lehptrf(&context, &inner);
    FAIL() << "a pending exception was not passed on";
  }
  EXPECT_EQ(lehpcmp(nullptr, static_cast<const char*>(outer.id), "Second"), 0);
  EXPECT_STREQ(static_cast<char*>(outer.payload), "lost");
  EXPECT_EQ(outer.payload_size, 5u);
  EXPECT_EQ(outer.information, &inner);
  EXPECT_EQ(outer.extra, 9u);
  EXPECT_EQ(context.depth, 1);
  outer.pending = 0;
  lehptrf(&context, &outer);
  EXPECT_EQ(context.top, nullptr);
}

TEST(Exceptions, PanicWithoutAFrameOrOutOfOrder) {
  lehctx context;
  LehInitialize(&context, nullptr, print_id, nullptr);
  EXPECT_DEATH(lehpdt(&context, "Nobody", nullptr, 0, nullptr, 0), "Nobody");
  lehframe outer, inner;
  lehpinf(&context, &outer);
  lehpinf(&context, &inner);
  EXPECT_DEATH(lehptrf(&context, &outer), "Bad Frame");
}

int class_of_raised(int signal) {
  const int signal_class = sigsetjmp(slehjmbuf, 1);
  if (signal_class == 0) raise(signal);
  return signal_class;
}

int class_of_writing(void* address) {
  const int signal_class = sigsetjmp(slehjmbuf, 1);
  if (signal_class == 0) *static_cast<volatile char*>(address) = 1;
  return signal_class;
}

[[noreturn]] void catch_signals() {
  const slehframe frame{};
  const ub4 classes[] = {SLEH_ARITHMETIC, 9, SLEH_ILLEGAL_INSTRUCTION, 0};
  SlehpSignal(nullptr, &frame, SLEH_CATCH_CLASSES, classes);
  for (const int signal : {SIGFPE, SIGILL, SIGFPE})
    std::fprintf(stderr, "%d", class_of_raised(signal));
  SlehpSignal(nullptr, &frame, SLEH_CATCH_TERMINATING, nullptr);
  for (const int signal : {SIGSEGV, SIGTERM}) std::fprintf(stderr, "%d", class_of_raised(signal));
  // A real fault, twice: the jump must leave the signal unblocked.
  void* page = mmap(nullptr, 1, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  std::fprintf(stderr, "%d", class_of_writing(page));
  std::fprintf(stderr, "%d", class_of_writing(page));
  _exit(0);
}

TEST(Exceptions, SignalsJumpWithTheirClass) {
  EXPECT_EXIT(catch_signals(), testing::ExitedWithCode(0), "1213433");
}

TEST(ThreadServices, ReuseSlotsOnlyOnceTheTableIsFull) {
  ltsctx* context = ltsini();
  std::vector<ltsmx> mutexes(66);
  ASSERT_EQ(ltsmxi(context, &mutexes[0]), 0);
  ASSERT_EQ(ltsmxd(context, &mutexes[0]), 0);
  EXPECT_EQ(ltsmxd(context, &mutexes[0]), LTS_FAILED);
  for (size_t index = 1; index < mutexes.size(); ++index)
    ASSERT_EQ(ltsmxi(context, &mutexes[index]), 0);
  EXPECT_EQ(mutexes[63].slot, 63u);
  EXPECT_EQ(mutexes[64].slot, 0u);
  EXPECT_EQ(mutexes[65].slot, 64u);
  ltstid id;
  EXPECT_EQ(ltstidi(context, &id), 0);

  ltstm tracked;
  ASSERT_EQ(ltstmi(context, &tracked), 0);
  EXPECT_EQ(ltstma(context, &tracked), 0);
  EXPECT_EQ(ltstma(context, &tracked), LTS_ALREADY_HELD);
  EXPECT_EQ(ltstmd(context, &tracked), LTS_FAILED);
  ltstmr(context, &tracked);
  EXPECT_EQ(ltstmd(context, &tracked), 0);
  EXPECT_EQ(ltster(context), 0);
  EXPECT_EQ(mutexes[65].mutex.mutex, nullptr);
}

}  // namespace
