/*
 * Compares the arithmetic kernels for six integer widths with GMP, element by element, including
 * the optional pair of smallest and largest result and the elements a bitmap skips. For each count
 * and kind of bitmap, prepare() draws operands and check() works out the expected bytes and runs
 * four variants: generic or chosen kernel, with the pair or without. The remaining tests cover how
 * a kernel table is chosen, copies between widths, bounds over mixed widths, and the constant
 * tables.
 */
#include <gmock/gmock.h>
#include <tesselcore/vector_kernels.h>

#include "support/exact_buffer.h"
#include "support/fresh_process.h"
#include "wide_int/reference.h"

namespace tessel::test {
namespace {

// The counts lie on and beside 8, 16, 128 and 256, where code that works in blocks would hand over
// to its leftovers.
constexpr size_t kCounts[] = {0, 1, 7, 8, 9, 15, 16, 17, 127, 128, 129, 255, 256, 257, 300};
enum class Skips { kNone, kSparse, kRandom, kFirstBlock, kAll };

// Codes that differ by a multiple of three share their arithmetic, so the remainder serves the
// forms with a constant operand too.
mpz_class compute(ub4 operation, const mpz_class& a, const mpz_class& b) {
  if (operation % 3 == LDSB_OP_MUL) return a * b;
  return operation % 3 == LDSB_OP_ADD ? mpz_class(a + b) : mpz_class(a - b);
}

// Parameters: operation and class.
class Kernel : public testing::TestWithParam<std::tuple<ub4, ub4>> {
 protected:
  Kernel() { ldsbinit(&context_, nullptr, nullptr, nullptr); }

  void prepare(size_t count, Skips skips) {
    bitmap_.assign((count + 7) / 8, '\0');
    for (size_t i = 0; i < bitmap_.size(); ++i) {
      // One byte for each kind of Skips, in the order of the enum. All are worked out each time,
      // so the generator advances equally whichever is used. The fourth skips the first 16 bytes,
      // or 128 elements, completely.
      const uint64_t bytes[] = {0, random_() % 4 == 0 ? 1U << i % 8 : 0, random_(),
                                i < 16 ? 0xFF : random_(), 0xFF};
      bitmap_[i] = static_cast<char>(bytes[static_cast<int>(skips)]);
    }
    const bool constant = operation_ >= LDSB_OP_ADDS && operation_ <= LDSB_OP_MULS;
    first_ = values(constant ? 1 : count);
    second_ = values(count);
  }

  std::vector<mpz_class> values(size_t count) {
    std::vector<mpz_class> result(count);
    for (mpz_class& value : result) value = random_value(random_, width_);
    return result;
  }

  std::string bytes_of(const std::vector<mpz_class>& values) const {
    std::string bytes;
    for (const mpz_class& value : values) bytes += integer_bytes(value, width_);
    return bytes;
  }

  // What each result should be; nothing where it is skipped.
  std::vector<std::string> expected_results(size_t out_width, std::string& pair) const {
    std::vector<std::string> results(second_.size());
    // These start at zero, so the expected minimum is never above 0 and the maximum never below
    // it, even when everything is skipped.
    mpz_class sum, minimum, maximum;
    for (size_t i = 0; i < results.size(); ++i) {
      if (((bitmap_[i / 8] >> (i % 8)) & 1) != 0) continue;
      const mpz_class& first = first_[i % first_.size()];
      // Results that do not fit are expected to wrap to the output width, not to be reported.
      const mpz_class value = wrapped(compute(operation_, first, second_[i]), out_width);
      results[i] = integer_bytes(value, out_width);
      minimum = std::min(minimum, value);
      maximum = std::max(maximum, value);
      sum += first;
    }
    // A sum yields one value and returns before pair is set, so the caller goes on expecting an
    // unwritten pair.
    if (operation_ == LDSB_OP_SUM) return {integer_bytes(sum, out_width)};
    pair = integer_bytes(minimum, out_width) + integer_bytes(maximum, out_width);
    return results;
  }

  void check(ub4 result_class, bool with_bitmap) {
    const size_t out_width = ldsbcprec2width[result_class];
    const std::string unwritten(out_width, static_cast<char>(ExactBuffer::kUnwritten));
    std::string expected_pair = unwritten + unwritten;
    const std::vector<std::string> expected = expected_results(out_width, expected_pair);
    for (const int variant : {0, 1, 2, 3}) {
      const bool generic = variant % 2 == 0;
      const bool with_pair = variant < 2;
      // Writing over the second operand needs results of the same width and one result per
      // element, which a sum does not give.
      const bool in_place = !with_pair && result_class == class_ && operation_ != LDSB_OP_SUM;
      // The inputs are built afresh for each variant because an in-place run overwrites the second
      // one.
      const ExactBuffer first(bytes_of(first_)), second(bytes_of(second_)), bitmap(bitmap_);
      const ExactBuffer separate(expected.size() * out_width), pair(2 * out_width);
      const ExactBuffer& result = in_place ? second : separate;
      const ldsbvopt options = {with_bitmap ? bitmap.data() : nullptr};
      const ldsbopctx record = {&options, &context_, with_pair ? pair.data() : nullptr,
                                class_,   class_,    result_class};
      auto* find = generic ? ldsbget_generic_operation : ldsbget_operation;
      ASSERT_EQ(find(&context_, operation_, class_, class_, result_class)(
                    second_.size(), first.data(), second.data(), result.data(), &record),
                LDSB_OK);
      for (size_t i = 0; i < expected.size(); ++i) {
        // A skipped slot is checked only for the generic kernels with separate output, where it
        // must stay unwritten. In place it holds the old operand, and for the other table its
        // content is left open.
        if (expected[i].empty() && (!generic || in_place)) continue;
        ASSERT_EQ(std::string(result.chars() + i * out_width, out_width),
                  expected[i].empty() ? unwritten : expected[i])
            << "element " << i << ", variant " << variant;
      }
      ASSERT_TRUE(!with_pair || pair.text() == expected_pair) << "variant " << variant;
    }
  }

  // Members are initialised in this order, so both parameters have to stand before width_ and
  // random_, which use them.
  const ub4 operation_ = std::get<0>(GetParam());
  const ub4 class_ = std::get<1>(GetParam());
  const size_t width_ = ldsbcprec2width[class_];
  ldsbctx context_;
  std::mt19937_64 random_{operation_ * 8 + class_};
  std::string bitmap_;
  std::vector<mpz_class> first_, second_;
};

TEST_P(Kernel, AgreesWithGmpInBothTables) {
  for (const size_t count : kCounts) {
    for (const Skips skips :
         {Skips::kNone, Skips::kSparse, Skips::kRandom, Skips::kFirstBlock, Skips::kAll}) {
      SCOPED_TRACE(testing::Message() << count << " elements, skips " << static_cast<int>(skips));
      prepare(count, skips);
      for (ub4 result_class = class_; result_class <= std::min(class_ + 1, 6U); ++result_class) {
        // A failed ASSERT only leaves check(), so the wrapper is needed to end the whole test.
        ASSERT_NO_FATAL_FAILURE(check(result_class, skips != Skips::kNone));
      }
    }
  }
  // The record names a result class two above the operands, or 7 for the widest. The refusal has
  // to come before the operands are touched, since they are null.
  const ldsbopctx too_wide = {.precres = class_ == LDSB_PREC_192 ? 7 : class_ + 2};
  EXPECT_EQ(ldsbget_operation(&context_, operation_, class_, class_, class_)(1, nullptr, nullptr,
                                                                             nullptr, &too_wide),
            LDSB_ERROR_NO_KERNEL);
}

INSTANTIATE_TEST_SUITE_P(EverySlot, Kernel,
                         testing::Combine(testing::Range(0U, LDSB_OP_SUM + 1U),
                                          testing::Range(1U, 7U)));

// A new context is made on each call, so a changed environment variable can take effect.
bool uses_sse_kernels() {
  ldsbctx context;
  ldsbinit(&context, nullptr, nullptr, nullptr);
  return ldsbget_operation(&context, LDSB_OP_ADD, 1, 1, 1) == sldsbsseop_add8x8;
}

TEST(KernelChoice, FollowsTheTestSwitch) {
  const bool available = __builtin_cpu_supports("sse4.2");
  // Here generic and generics both select the generic table, while the shorter gen and a value of
  // 81 characters have no effect.
  const std::pair<std::string, bool> kCases[] = {{"generic", false},
                                                 {"generics", false},
                                                 {"gen", true},
                                                 {"generic" + std::string(74, '!'), true}};
  for (const auto& [value, sse] : kCases) {
    setenv("VLM_TEST_LDSB", value.c_str(), 1);
    EXPECT_EQ(uses_sse_kernels(), sse && available) << value;
  }
  unsetenv("VLM_TEST_LDSB");
}

TEST_IN_FRESH_PROCESS(KernelChoice, FollowsTheProcessorLayer) {
  // In a process of its own, the variable is set before an earlier test could have made the
  // library look at the processor.
  setenv("DISABLE_LARCH_FEATURES", "sse42", 1);
  EXPECT_FALSE(uses_sse_kernels());
}

TEST(Copy, ConvertsBetweenAllWidthsOnEveryPath) {
  std::mt19937_64 random(3);
  for (const ub2 from : {1, 2, 4, 8, 16, 24}) {
    for (const ub2 to : {1, 2, 4, 8, 16, 24}) {
      // b is always negative and fits the width, since halving comes first: -128 for a gives -65.
      const mpz_class a = random_value(random, from), b = -1 - abs(a) / 2;
      const ExactBuffer in(integer_bytes(a, from) + integer_bytes(b, from));
      const ExactBuffer copied(2 * to), gathered(2 * to), scattered(2 * to);
      const void* const sources[] = {in.data(), in.data() + from};
      void* const targets[] = {scattered.data(), scattered.data() + to};
      const ub2 widths[] = {from, from};
      EXPECT_EQ(ldsbcopydsbs(nullptr, 2, copied.data(), to, in.data(), from), LDSB_OK);
      EXPECT_EQ(ldsbcopydsbs_gather(nullptr, 2, gathered.data(), to, sources, widths, 0), LDSB_OK);
      EXPECT_EQ(ldsbcopydsbs_scatter(nullptr, 2, targets, nullptr, to, in.data(), from), LDSB_OK);
      for (const ExactBuffer* out : {&copied, &gathered, &scattered}) {
        EXPECT_EQ(out->text(), integer_bytes(a, to) + integer_bytes(b, to)) << from << " to " << to;
      }
    }
  }
  // The width 3 is refused even though there is nothing to copy.
  EXPECT_EQ(ldsbcopydsbs(nullptr, 0, nullptr, 3, nullptr, 8), LDSB_ERROR_WIDTH);
}

TEST(Bounds, OfMixedWidthsAreTrueFromAnyStart) {
  const sb8 small = -9;
  const sb1 tiny = 5;
  const Sls16 wide = Sls16ConstMinusOne;
  const void* const pointers[] = {&small, &wide, &tiny};
  ub2 widths[] = {8, 16, 1};
  // Seeding the minimum with the largest value and the maximum with the smallest lets the first
  // element replace both.
  Sls24 pair[] = {Sls24ConstMax, Sls24ConstMin};
  EXPECT_EQ(ldsbminmaxdsbs_gather(nullptr, 3, pointers, widths, 0, pair, nullptr), LDSB_OK);
  EXPECT_EQ(signed_value(&pair[0], 24), -9);
  EXPECT_EQ(signed_value(&pair[1], 24), 5);
  widths[2] = 3;
  EXPECT_EQ(ldsbminmaxdsbs_gather(nullptr, 3, pointers, widths, 0, pair, nullptr),
            LDSB_ERROR_WIDTH);
}

TEST(Tables, AgreeWithGmp) {
  const auto digits = [](const mpz_class& value) { return (value.get_str().size() + 1) / 2; };
  for (size_t bits = 1; bits <= 192; ++bits) {
    // The high byte counts the base-100 digits of the largest number with this many bits, the low
    // byte those of the smallest. For 7 bits these are 127 and 64, so the entry is 0x201.
    EXPECT_EQ(ldsbcnbits2ods[bits],
              digits(power_of_two(bits) - 1) << 8 | digits(power_of_two(bits - 1)));
    const size_t width = ldsbcnbits2width[bits];
    // A width must leave a bit for the sign, so 8 bits already take 2 bytes; only 192 is let off.
    // The next check makes sure that the class below would have been too narrow.
    EXPECT_TRUE(8 * width > bits || bits == 192);
    EXPECT_LE(8U * ldsbcprec2width[ldsbcwidth2prec[width] - 1], bits);
  }
  mpz_class power = 1;
  for (const ldsbcpow100& entry : ldsbcpow100tab) {
    EXPECT_EQ(signed_value(&entry.value, 24), power);
    EXPECT_EQ(entry.bits, mpz_sizeinbase(power.get_mpz_t(), 2));
    EXPECT_EQ(ldsbcprec2width[entry.prec], ldsbcnbits2width[entry.bits]);
    power *= 100;
  }
}

}  // namespace
}  // namespace tessel::test
