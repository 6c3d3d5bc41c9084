/*
 * Checks that old function names do just what their current counterparts do. EXPECT_ALIKE makes
 * the same call through both names, and outcome() runs each on freshly reset buffers and packs the
 * return value and the raw bytes of the buffers into one string, so comparing two strings covers
 * whatever a call returned or stored there. The last test takes the names that reach outside the
 * buffers, to the environment and the end of the process.
 */
#include <gtest/gtest.h>
#include <tesselcore/bit_vector.h>
#include <tesselcore/byte_string.h>
#include <tesselcore/integer_text.h>
#include <tesselcore/obsolete.h>

#include <cstdlib>
#include <string>

namespace tessel::test {
namespace {

// What a call may change. No two arguments are alike, so a forward that swaps any of them shows.
struct Buffers {
  char first[40] = "one Two\tthree    two  ";
  char second[40] = "one tWo\tX        y";
  char third[40] = "\x0F\x33\x55";
  size_t left = 0;
  ub1* stop = nullptr;

  ub1* bits(char* text) { return reinterpret_cast<ub1*>(text); }
};

Buffers buffers;  // at one address, since results may point into them

// The result and the buffers after a call.
template <typename Call>
std::string outcome(Call call) {
  // The second call must start from the same bytes as the first, so whatever the previous call
  // wrote is wiped here.
  buffers = {};
  std::string result;
  if constexpr (std::is_void_v<decltype(call(buffers))>) {
    call(buffers);
  } else {
    // Integers and pointers alike go through intptr_t, so a returned pointer is compared by its
    // address.
    result = std::to_string((intptr_t)call(buffers));
  }
  return result + std::string(reinterpret_cast<char*>(&buffers), sizeof buffers);
}

#define EXPECT_ALIKE(old_name, name, ...)                              \
  EXPECT_EQ(outcome([](Buffers& b) { return old_name(__VA_ARGS__); }), \
            outcome([](Buffers& b) { return name(__VA_ARGS__); }))

TEST(ObsoleteNames, DoWhatTheCurrentOnesDo) {
  EXPECT_ALIKE(lcbvcp, lbivncpy, b.bits(b.first), b.bits(b.third), 3, 11);
  EXPECT_ALIKE(lcbvpk, lbivpk, b.bits(b.third), b.bits(b.first), 11, 4);
  EXPECT_ALIKE(lcbvu, lbivupk, b.bits(b.first), b.bits(b.third), 11, 4);
  EXPECT_ALIKE(lcbvo, lbivor, b.bits(b.first), b.bits(b.second), b.bits(b.third), 20);
  EXPECT_ALIKE(lcbvx, lbivxor, b.bits(b.first), b.bits(b.second), b.bits(b.third), 20);
  EXPECT_ALIKE(lcmcpp, lstcpad, b.first, 3, b.second, 6);
  EXPECT_ALIKE(lcmlcomp, lstmclo, b.first, b.second, 10);
  EXPECT_ALIKE(lcslcomp, lstclo, b.first, b.second);
  EXPECT_ALIKE(lcmsub, lstss, b.first, 22, "two", 3);
  EXPECT_ALIKE(lcmlo, lstmlo, b.third, b.first, 7);
  EXPECT_ALIKE(lcmup, lstmup, b.third, b.first, 7);
  // The pad value lies above one byte, so both names must also agree on what becomes of the high
  // bits.
  EXPECT_ALIKE(lcspd, lstpad, b.third, b.first, 30, 0x100 + '*');
  EXPECT_ALIKE(lcsrj, lstrj, b.third, b.first, 30, 0x100 + '*');
  EXPECT_ALIKE(lcmcps, lstcprs, b.first, b.third, 22);
  EXPECT_ALIKE(lcmrtb, lstrtb, b.third, b.first, 22);
  EXPECT_ALIKE(lcscp, lstcap, b.third, b.second);
  EXPECT_ALIKE(lcslo, lstlo, b.third, b.second);
  EXPECT_ALIKE(lcsup, lstup, b.third, b.second);
  EXPECT_ALIKE(lcmcpr, lstcpyr, b.third, 12, b.first, 22, "e", 1, "<>", 2, &b.left);
  EXPECT_ALIKE(lcmrep, lstrep, b.first, 22, 24, "e", 1, "<>", 2, &b.stop);
  EXPECT_ALIKE(slcma2e, slsta2e, b.third, b.first, 7);
  EXPECT_ALIKE(slcme2a, slste2a, b.third, b.first, 7);
  EXPECT_ALIKE(slcswap, slmeswap, b.third, b.first, 7);
  EXPECT_ALIKE(ss_lmxd2e, slcvd2e, b.third, 1, 3, -1234.5);
  EXPECT_ALIKE(slrandom, rand_r, reinterpret_cast<ub4*>(b.first));
}

TEST(ObsoleteNames, ReachTheEnvironmentAndEndTheProcess) {
  ub4 error;
  char value[8];
  EXPECT_TRUE(slctbes(&error, "OLD_NAMES", 8, "value", 3));
  // Neither text is taken up to its terminator: 8 of the 9 characters of OLD_NAMES and 3 of the 5
  // of value give OLD_NAME and val.
  EXPECT_STREQ(std::getenv("OLD_NAME"), "val");
  ASSERT_EQ(slctbev(&error, "OLD_NAMES", 8, value, sizeof value, 0), 3);
  EXPECT_EQ(std::string(value, 3), "val");
  lcunoop();
  // The call ends its process, so gtest runs it in a child and looks at the exit code.
  EXPECT_EXIT(slcexit(3), testing::ExitedWithCode(3), "");
}

}  // namespace
}  // namespace tessel::test
