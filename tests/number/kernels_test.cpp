/*
 * Checks the SSE kernels for adding, subtracting and multiplying decimal numbers: that they stay
 * inside readable memory, that control names switch them on and off, and that their single vector
 * steps give the expected bytes. The fixture skips its tests on processors without SSE4.2.
 */
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <tesselcore/number_kernels.h>
#include <tesselcore/processor.h>

#include <array>
#include <bit>

#include "reference.h"

namespace tessel::test {
namespace {

class SseKernels : public testing::Test {
  void SetUp() override {
    if (__builtin_cpu_supports("sse4.2") == 0) GTEST_SKIP();
  }
};

TEST_F(SseKernels, ReadOperandsNextToUnmappedPages) {
  constexpr size_t kPage = 4096;
  auto* const pages =
      static_cast<char*>(mmap(nullptr, 4 * kPage, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  char* const first = pages + kPage;
  ASSERT_EQ(mprotect(first, 2 * kPage, PROT_READ | PROT_WRITE), 0);
  RandomNumbers random;
  for (int i = 0; i < 2000; ++i) {
    const std::string value = i == 0 ? number("0") : random.next(-3, 3);
    const std::string other = random.near(value);
    // Only the two middle pages are accessible, so a stray read before the first place or behind
    // the last one faults. The middle place starts 0 to 20 bytes before the inner page boundary,
    // so that operands also straddle it.
    for (char* place : {first, first + kPage - i % 21, first + 2 * kPage - value.size()}) {
      value.copy(place, value.size());
      const auto* const bytes = reinterpret_cast<lnxnum*>(place);
      NumberResult result;
      sslnxsub(bytes_of(other), other.size(), bytes, value.size(), result.data(), &result.length);
      ASSERT_EQ(result.bytes(), nearest(exact(other) - exact(value)));
      sslnxmul(bytes, value.size(), bytes, value.size(), result.data(), &result.length);
      ASSERT_EQ(result.bytes(), nearest(exact(value) * exact(value)));
    }
  }
  munmap(pages, 4 * kPage);
}

// Only the SSE kernel writes beyond the bytes of a short result.
bool uses_vectors(decltype(&lnxadd) operation) {
  NumberResult result;
  operation(*lnxqgtten(), 0, *lnxqgtone(), 0, result.data(), &result.length);
  return result.data()[10] != ExactBuffer::kUnwritten;
}

TEST_F(SseKernels, AreSwitchedByTheirControlNames) {
  EXPECT_TRUE(uses_vectors(lnxadd));
  ASSERT_EQ(lnxregdydicb(), 0);
  ASSERT_EQ(larch_dydi_changenotify("core.lnx.add=off, core.lnx.mul=off, core.lnx.div=off"), 0);
  EXPECT_FALSE(uses_vectors(lnxadd));
  EXPECT_FALSE(uses_vectors(lnxmul));
  EXPECT_TRUE(uses_vectors(lnxsub));
  // A new notification replaces the earlier one: mul is no longer named and goes back on, while
  // add, given "other", stays off.
  ASSERT_EQ(larch_dydi_changenotify("core.lnx.add=other"), 0);
  EXPECT_FALSE(uses_vectors(lnxadd));
  EXPECT_TRUE(uses_vectors(lnxmul));
  slnxadd_dydi_notifcb(LARCH_STATE_ON, "");
  EXPECT_TRUE(uses_vectors(lnxadd));
  EXPECT_EQ(lnxunregdydicb(), 0);
  EXPECT_EQ(lnxunregdydicb(), LARCH_CONTROL_NOT_REGISTERED);
}

TEST_F(SseKernels, SingleSteps) {
  using Lanes = std::array<uint8_t, 16>;
  const auto lanes = [](__m128i vector) { return std::bit_cast<Lanes>(vector); };
  // Lane 0 is the lowest byte and the lanes not listed are zero. The comparison has to be
  // unsigned, or 255 would count as -1 and not exceed 99. Shifts move whole bytes: right by 4
  // leaves 255 and 50, and left by 21 leaves nothing.
  const auto digits = std::bit_cast<__m128i>(Lanes{1, 0, 99, 100, 255, 50});
  EXPECT_EQ(lanes(sslnx_sse_ub1_cmpgt(99, digits, _mm_set1_epi8(-1))), (Lanes{0, 0, 0, 255, 255}));
  EXPECT_EQ(lanes(sslnx_shift_right_short_on(4, digits)), (Lanes{255, 50}));
  EXPECT_EQ(lanes(sslnx_shift_left_short_on(21, digits)), Lanes{});
  EXPECT_EQ(lanes(sslnx_byte_reverse_digits(sslnx_shift_left_short_on(13, digits))),
            (Lanes{99, 0, 1}));
  EXPECT_EQ(lanes(sslnx_substitute_zero_with_num(digits, _mm_cvtsi32_si128(0x0707))),
            (Lanes{1, 7, 99, 100, 255, 50}));
  EXPECT_EQ(sslnx_is_rounding_needed(digits), 1);
  // As an unsigned byte -56 is 200, so the step tells 200 from 101.
  EXPECT_EQ(sslnxadd_is_add_pnx_npx_positive(_mm_set1_epi8(101)), 0);
  EXPECT_EQ(sslnxadd_is_add_pnx_npx_positive(_mm_set1_epi8(-56)), 1);
}

}  // namespace
}  // namespace tessel::test
