#include <gmock/gmock.h>
#include <tesselcore/bit_vector.h>

#include <cstring>
#include <random>

#include "support/exact_buffer.h"

namespace tessel::test {
namespace {

std::mt19937 generator(1);

// Random bits, with runs of zeros and of ones, in exactly as many bytes as they need.
ExactBuffer random_bits(size_t count) {
  ExactBuffer bits((count + 7) / 8);
  for (size_t at = 0; at < bits.size(); ++at) {
    const unsigned kind = generator() % 3;
    bits.data()[at] = kind == 0 ? 0 : kind == 1 ? 0xFF : generator();
  }
  return bits;
}

bool bit(const ExactBuffer& bits, size_t at) { return bits.data()[at / 8] >> at % 8 & 1; }

TEST(BitVector, CopiesFindsAndCountsInEveryRange) {
  lbivctx memory;
  EXPECT_EQ(lbivctx_init(&memory, lbivctx_getsize() - 1), nullptr);
  lbivctx* context = lbivctx_init(&memory, lbivctx_getsize());
  EXPECT_EQ(std::memcmp(&context->tag, "LBIV", 4), 0);
  for (ub4 end = 0; end < 150; ++end) {
    for (ub4 start = 0; start <= end; ++start) {
      const ExactBuffer bits = random_bits(end);
      ub4 first[2] = {LBIV_NOT_FOUND, LBIV_NOT_FOUND};
      for (ub4 at = end; at-- > start;) first[bit(bits, at)] = at;
      ASSERT_EQ(lbivffc(bits.data(), start, end), first[0]);
      ASSERT_EQ(lbivffs(bits.data(), start, end), first[1]);

      ub4 count = 0;
      for (ub4 at = start; start < end && at < 8 * bits.size(); ++at) count += bit(bits, at);
      ASSERT_EQ(lbiv_popcount(context, bits.data(), start, end, 0), count);
      for (const auto count_up_to : {lbiv_popcount, slbiv_popcount}) {
        ASSERT_EQ(count_up_to(context, bits.data(), start, end, 9), std::min(count, 9u));
      }

      const ExactBuffer before = random_bits(end - start);
      const ExactBuffer copy(before.text());
      lbivncpy(copy.data(), bits.data(), start, end - start);
      for (ub4 at = 0; at < 8 * copy.size(); ++at) {
        ASSERT_EQ(bit(copy, at), start + at < end ? bit(bits, start + at) : bit(before, at));
      }
    }
  }
}

TEST(BitVector, CombinesWholeBytesAndWords) {
  const struct {
    void (*bytes)(ub1*, const ub1*, const ub1*, ub4);
    void (*words)(ub8*, const ub8*, const ub8*, ub8);
    char expected;  // of 0x0F and 0x3C
  } cases[] = {{lbivor, slbiwvor, 0x3F},
               {lbivxor, slbiwvxor, 0x33},
               {lbivand, slbiwvand, 0x0C},
               {lbivandnot, slbiwvandnot, '\xF3'}};
  const ExactBuffer a(std::string(24, 0x0F));
  for (const auto& c : cases) {
    const ExactBuffer b(std::string(24, 0x3C));
    const ExactBuffer result(17);
    c.bytes(result.data(), a.data(), b.data(), 129);
    EXPECT_EQ(result.text(), std::string(17, c.expected));
    c.words(b.as<ub8>(), a.as<ub8>(), b.as<ub8>(), 129);
    EXPECT_EQ(b.text(), std::string(24, c.expected));
  }
  slbiwvnot(a.as<ub8>(), a.as<ub8>(), 65);
  lbivnot(a.data(), a.data(), 9);
  EXPECT_EQ(a.text(), "\x0F\x0F" + std::string(14, '\xF0') + std::string(8, 0x0F));
  EXPECT_EQ(slbiwvpopc(a.as<ub8>(), 65, 0), 64u);
  EXPECT_EQ(slbiwvpopc(a.as<ub8>(), 65, 40), 40u);
  EXPECT_EQ(slbipopcntdydi__larch_dydif, slbipopcntdydi_gen);
}

TEST(BitVector, BytesAndWordsTurnIntoEachOther) {
  for (const ub4 count : {0, 1, 8, 9, 64, 65, 128}) {
    const ExactBuffer bytes = random_bits(count);
    const ExactBuffer words(std::string(16, '#'));
    slbivec2wvec(bytes.data(), count, words.as<ub8>());
    EXPECT_EQ(words.text(), bytes.text() + std::string(16 - bytes.size(), '#'));
    const ExactBuffer again(bytes.size());
    slbiwvec2vec(words.as<ub8>(), count, again.data());
    EXPECT_EQ(again.text(), bytes.text());
  }
}

TEST(BitVector, PacksAndUnpacksUnderAMask) {
  ub1 bytes[] = {4, 3, 6, 0, 0, 0, 0, 0xFF, 1, 4};
  ub1 bits[] = {0xFF, 0xF1};
  lbivpk(bits, bytes, 10, 4);
  EXPECT_THAT(bits, testing::ElementsAre(0x85, 0xF2));
  lbivupk(bytes, bits, 9, 3);
  EXPECT_THAT(bytes, testing::ElementsAre(7, 0, 7, 0, 0, 0, 0, 0xFF, 0, 4));
}

std::vector<sb8> walk(sb8 (*next)(SlbiwvCursor*), SlbiwvCursor cursor) {
  std::vector<sb8> positions;
  for (sb8 position; (position = next(&cursor)) >= 0;) positions.push_back(position);
  return positions;
}

TEST(BitVector, CursorsWalkUpAndDown) {
  using testing::ElementsAre;
  const ub8 words[] = {0x8000000000000001, 0, 0x21};
  const ub8 inverse[] = {~words[0], ~words[1], ~words[2]};
  EXPECT_THAT(walk(slbiwvffs, {words, words + 2, words, words[0], 0, 192}),
              ElementsAre(0, 63, 128, 133));
  EXPECT_THAT(walk(slbiwvffc, {inverse, inverse + 2, inverse, inverse[0], 0, 133}),
              ElementsAre(0, 63, 128));
  EXPECT_THAT(walk(slbiwvfls, {nullptr, words + 2, words, 0, 0, 192}),
              ElementsAre(133, 128, 63, 0));
}

}  // namespace
}  // namespace tessel::test
