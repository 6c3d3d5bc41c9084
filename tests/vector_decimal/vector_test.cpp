/*
 * Tests vectors whose elements are integers times a shared power of 100: arithmetic, comparison,
 * sums, rescaling, and conversion from and to number bytes. The Vector helper owns the memory
 * behind a library header, loads it through set() or set_numbers(), and reads it back through
 * values() and bounds(). Trial draws random operand pairs, for which the expected results are
 * worked out exactly with GMP. The other tests pin down statuses, limits and what a refused call
 * leaves behind.
 */
#include <gmock/gmock.h>
#include <tesselcore/vector_decimal.h>

#include "support/exact_buffer.h"
#include "support/numbers.h"
#include "wide_int/reference.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;
using Values = std::vector<mpz_class>;

// The context is set up once, on the first call; a failed set-up yields null.
const ldsbctx* context() {
  static ldsbctx shared;
  static const sb4 status = ldsbinit(&shared, nullptr, nullptr, nullptr);
  return status == LDSB_OK ? &shared : nullptr;
}

// The exponent must not be negative, since it sets a string length: 2 gives a 1 and four zeros, or
// 10000.
mpz_class power_of_100(int exponent) { return mpz_class("1" + std::string(2 * exponent, '0')); }

// A vector together with the memory it lives in. header_ refers to buffer_, so a copied header, as
// the alias tests make, still works on the same elements. The conversion to ldsbv* lets an object
// stand directly as an argument of the library calls.
class Vector {
 public:
  // Room is counted in elements of the widest class, so the memory also takes at least as many of
  // a narrower one.
  explicit Vector(size_t room = 400) : buffer_(size_for(room)) {
    ldsbvb buffer;
    ldsbvbinit(context(), &buffer, buffer_.data(), buffer_.size());
    ldsbvinit(context(), &header_, &buffer);
  }
  Vector(const Values& values, sb4 scale, sb4 prec = LDSB_PREC_ANY) : Vector(values.size()) {
    EXPECT_EQ(set(values, scale, prec), LDSB_OK);
  }

  operator ldsbv*() { return &header_; }
  ldsbv* operator->() { return &header_; }

  // Values are passed as 24-byte integers whatever class gets stored. A start above 0 appends
  // behind elements already there.
  sb4 set(const Values& values, sb4 scale, sb4 prec, size_t start = 0,
          const ldsbvopt* options = nullptr) {
    std::string bytes;
    for (const mpz_class& value : values) bytes += integer_bytes(value, 24);
    return ldsbvset_ints(context(), &header_, scale, prec, start, values.size(), bytes.data(), 24,
                         options);
  }

  sb4 set_numbers(const std::vector<std::string>& texts, sb4 scale = LDSB_SCALE_ANY,
                  sb4 prec = LDSB_PREC_ANY, size_t start = 0) {
    // The pointers refer to bytes held by this vector, which must outlive the call and keep those
    // bytes in place while it grows.
    std::vector<ExactBuffer> numbers;
    std::vector<const ub1*> pointers;
    std::vector<ub2> lengths;
    for (const std::string& text : texts) {
      pointers.push_back(numbers.emplace_back(number(text)).data());
      lengths.push_back(numbers.back().size());
    }
    return ldsbvset_ons(context(), &header_, scale, prec, start, texts.size(), pointers.data(),
                        lengths.data(), nullptr);
  }

  Values values() const {
    std::vector<Sls24> integers(header_.count);
    EXPECT_EQ(ldsbvget_ints(context(), &header_, 0, integers.size(), integers.data(), 24, nullptr),
              0);
    Values result;
    for (const Sls24& integer : integers) result.push_back(signed_value(&integer, 24));
    return result;
  }

  Values bounds() const {
    Sls24 minimum, maximum;
    EXPECT_EQ(ldsbvget_minmax(context(), &header_, &minimum, &maximum, 24), LDSB_OK);
    return {signed_value(&minimum, 24), signed_value(&maximum, 24)};
  }

 private:
  static size_t size_for(size_t count) {
    size_t size = 0;
    ldsbget_buffer_size(context(), LDSB_PREC_192, count, &size);
    return size;
  }

  ExactBuffer buffer_;
  ldsbv header_;
};

// Random operands: some single, of different widths and scales, with a skip bitmap or none.
struct Trial {
  explicit Trial(std::mt19937_64& random) {
    for (const int side : {0, 1}) {
      const size_t width = ldsbcprec2width[1 + random() % 4];
      values[side].resize(random() % 4 == 0 ? 1 : kCount);
      // The second operand is halved, which keeps it off the most negative value of its width.
      for (mpz_class& value : values[side]) value = random_value(random, width) / (1 + side);
      scales[side] = -static_cast<int>(random() % 3);
    }
    count = std::max(values[0].size(), values[1].size());
    // Two draws joined by AND set each bit one time in four on average.
    for (ub1& byte : bitmap) byte = random() & random();
    options = {random() % 2 == 0 ? bitmap : nullptr};
  }

  bool skipped(size_t i) const {
    return options.skipbv != nullptr && (bitmap[i / 8] >> i % 8 & 1) != 0;
  }
  // Restates an element in units of 100^scale, where scale must not lie above the operand's own: 5
  // at scale 0 becomes 50000 at scale -2. A single value answers for every index.
  mpz_class at(int side, size_t i, int scale) const {
    return values[side][i % values[side].size()] * power_of_100(scales[side] - scale);
  }

  static constexpr size_t kCount = 140;
  Values values[2];
  int scales[2];
  size_t count;
  ub1 bitmap[(kCount + 7) / 8];
  ldsbvopt options;
};

// The narrowest class for the bits that the largest magnitudes predict, but none narrower than an
// operand. For a product, or a sum at one scale.
ub4 predicted_class(const Trial& trial, bool product, ub4 wider_operand) {
  // Only the magnitude is counted, so -128 has 8 bits and 127 has 7.
  size_t bits[2] = {1, 1};
  for (const int side : {0, 1}) {
    for (const mpz_class& value : trial.values[side]) {
      bits[side] = std::max(bits[side], mpz_sizeinbase(value.get_mpz_t(), 2));
    }
  }
  // A product needs at most both bit counts together, an addition one bit more than the larger.
  // The class must have more bits than that, to leave room for the sign: 7 and 7 bits make 14, so
  // class 1 with 8 bits gives way to class 2 with 16.
  const size_t needed = product ? bits[0] + bits[1] : std::max(bits[0], bits[1]) + 1;
  ub4 prec = wider_operand;
  while (size_t{8} << (prec - 1) <= needed) ++prec;
  return prec;
}

TEST(Operation, IsExactWhateverTheClassesAndScales) {
  std::mt19937_64 random(5);
  for (int round = 0; round < 900; ++round) {
    Trial trial(random);
    const auto operation = static_cast<sb1>(round % 3);
    const bool product = operation == LDSB_OP_MUL;
    // Every fourth round demands at least the widest class. In the other rounds prec names that
    // class too, but without a flag it must count for nothing.
    trial.options.flags = round % 4 == 0 ? LDSBVOPT_MINPREC : 0;
    trial.options.prec = LDSB_PREC_192;
    Vector left(trial.values[0], trial.scales[0]), right(trial.values[1], trial.scales[1]), result;
    const ub4 wider = std::max(left->prec, right->prec);
    ub4 prec =
        trial.options.flags != 0 ? ub4{LDSB_PREC_192} : predicted_class(trial, product, wider);
    const auto operate = [&] {
      return ldsbvop(context(), operation, left, right, result, &trial.options);
    };
    if (product && trial.options.flags == 0 && prec > wider + 1) {
      // Both reach their most negative value, whose square one class more holds all the same.
      ASSERT_EQ(operate(), LDSB_ERROR_NO_KERNEL) << round;
      trial.options = {trial.options.skipbv, LDSBVOPT_PREC, static_cast<sb4>(--prec)};
    }
    ASSERT_EQ(operate(), LDSB_OK) << round;
    // For subtractions and mixed scales no class is predicted, so only the values are checked
    // there.
    if (product || (operation == LDSB_OP_ADD && trial.scales[0] == trial.scales[1])) {
      ASSERT_EQ(result->prec, prec) << round;
    }

    // The lower scale is the common one, because going down multiplies by 100 and loses nothing.
    const int common = std::min(trial.scales[0], trial.scales[1]);
    ASSERT_EQ(result->scale, product ? trial.scales[0] + trial.scales[1] : common);
    const Values actual = result.values();
    ASSERT_EQ(actual.size(), trial.count);
    // Bounds start at zero, not at the first result: for results 3 and 8 the vector is expected to
    // report 0 and 8.
    Values bounds = {0, 0};
    for (size_t i = 0; i < trial.count; ++i) {
      if (trial.skipped(i)) continue;
      const mpz_class a = trial.at(0, i, product ? trial.scales[0] : common);
      const mpz_class b = trial.at(1, i, product ? trial.scales[1] : common);
      ASSERT_EQ(actual[i],
                product ? mpz_class(a * b) : a + (operation == LDSB_OP_ADD ? b : mpz_class(-b)))
          << round;
      bounds = {std::min(bounds[0], actual[i]), std::max(bounds[1], actual[i])};
    }
    ASSERT_EQ(result.bounds(), bounds);
  }
}

TEST(Comparison, IsExactWhateverTheClassesAndScales) {
  std::mt19937_64 random(6);
  for (int round = 0; round < 600; ++round) {
    Trial trial(random);
    const ub4 comparison = round % 6;
    // No option changes the outcome, whatever class it names.
    trial.options.flags =
        random() & (LDSBVOPT_PREC | LDSBVOPT_PRECCHK | LDSBVOPT_MINPREC | LDSBVOPT_NOMINMAX);
    trial.options.prec = 1 + random() % 6;
    Vector left(trial.values[0], trial.scales[0]), right(trial.values[1], trial.scales[1]);
    std::string expected((trial.count + 7) / 8, '\0');
    for (size_t i = 0; i < trial.count; ++i) {
      // Scale -2 is the lowest that a Trial hands out, so both sides are whole numbers there.
      const int order = cmp(trial.at(0, i, -2), trial.at(1, i, -2));
      // The order of this array follows the comparison codes, which serve as its index.
      const bool holds[] = {order == 0, order != 0, order<0, order >= 0, order> 0, order <= 0};
      // A skipped element leaves its bit at 0 whatever the comparison.
      if (holds[comparison] && !trial.skipped(i)) expected[i / 8] |= 1 << i % 8;
    }
    const ExactBuffer bits(expected.size());
    ASSERT_EQ(ldsbvcompare(context(), comparison, left, right, bits.data(), &trial.options),
              LDSB_OK);
    ASSERT_EQ(bits.text(), expected) << round;
  }
  // The answers come from the bounds -5 and 10 alone. EQ 0 gives 1 though no element is 0, because
  // 0 lies between them, and NE 0 gives 0 though both elements differ from it. LT -5 gives 0, as
  // nothing lies below the minimum, while LE -5 gives 1.
  Vector range({-5, 10}, 0);
  const std::tuple<ub4, sb8, sb4> kCases[] = {{LDSBVCMP_EQ, 0, 1},  {LDSBVCMP_NE, 0, 0},
                                              {LDSBVCMP_NE, 11, 1}, {LDSBVCMP_LT, -5, 0},
                                              {LDSBVCMP_LE, -5, 1}, {LDSBVCMP_GT, 10, 0},
                                              {LDSBVCMP_GE, 10, 1}, {6, 0, LDSB_ERROR_OPERATION}};
  for (const auto& [comparison, value, outcome] : kCases) {
    EXPECT_EQ(ldsbvcompare_minmax_sb8(context(), range, comparison, value), outcome) << comparison;
  }
}

TEST(Operation, IsCheckedInTheWidestClassWithoutBounds) {
  const ldsbvopt checked = {nullptr, LDSBVOPT_NOMINMAX | LDSBVOPT_PREC | LDSBVOPT_PRECCHK,
                            LDSB_PREC_192};
  // 2^126 squared is 2^252, far past 192 bits, while three times 2^126 fits.
  Vector huge({power_of_two(126), 1}, 10), small({3, -1}, 10, LDSB_PREC_192), result;
  EXPECT_EQ(ldsbvop(context(), LDSB_OP_MUL, huge, huge, result, &checked), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(ldsbvrescale(context(), huge, LDSB_PREC_192, 10, result, &checked),
            LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(ldsbvop(context(), LDSB_OP_MUL, huge, small, result, &checked), LDSB_OK);
  EXPECT_THAT(result.values(), ElementsAre(3 * power_of_two(126), -1));

  Vector zeros({0, 0}, 0), narrow({3, -1}, 3);
  for (const ub4 check : {0U, LDSBVOPT_PRECCHK}) {
    const ldsbvopt options = {nullptr, LDSBVOPT_NOMINMAX | LDSBVOPT_PREC | check, LDSB_PREC_8};
    ub1 bits = 0;
    const auto compare = [&](ldsbv* left) {
      return ldsbvcompare(context(), LDSBVCMP_GT, left, zeros, &bits, &options);
    };
    // To meet scale 0, a value at scale 10 is multiplied by 100^10, which is above 2^66. That
    // takes 2^126 past 192 bits, but 3 only to 69 bits, which succeeds although the options name
    // the 8-bit class.
    EXPECT_EQ(compare(huge), LDSB_ERROR_OVERFLOW);
    for (Vector* left : {&small, &narrow}) {
      EXPECT_EQ(compare(*left), LDSB_OK);
      EXPECT_EQ(bits, 1);
    }
  }
}

TEST(Operation, RefusesWhatItCannotDo) {
  // Counts must match unless one side is a single value. A scale gap of 29 asks for the factor
  // 100^29, which is above 2^192, and LDSBVOPT_NOSCALE does without it. For -128 on both sides the
  // prediction is 8 + 8 bits, which calls for class 3, two above the operands, where there is no
  // kernel; naming class 2 works, since the products themselves fit.
  const struct {
    Values left, right;
    sb4 right_scale;
    sb1 operation;
    ldsbvopt options;
    sb4 status;
  } kCases[] = {
      {{1, 2}, {1, 2, 3}, 0, LDSB_OP_ADD, {}, LDSB_ERROR_COUNTS_DIFFER},
      {{1}, {1}, 0, LDSB_OP_ADDS, {}, LDSB_ERROR_OPERATION},
      {{1}, {1}, 29, LDSB_OP_ADD, {}, LDSB_ERROR_OVERFLOW},
      {{1}, {1}, INT32_MIN, LDSB_OP_ADD, {}, LDSB_ERROR_OVERFLOW},
      {{1}, {1}, 29, LDSB_OP_ADD, {.flags = LDSBVOPT_NOSCALE}, LDSB_OK},
      {{1}, {1}, -66, LDSB_OP_MUL, {}, LDSB_ERROR_OVERFLOW},
      {{power_of_100(10)}, {power_of_100(10)}, 0, LDSB_OP_MUL, {}, LDSB_ERROR_OVERFLOW},
      {{1}, {-power_of_two(191)}, 0, LDSB_OP_SUB, {}, LDSB_ERROR_OVERFLOW},
      {{-128, 1}, {1, -128}, 0, LDSB_OP_MUL, {}, LDSB_ERROR_NO_KERNEL},
      {{-128, 1}, {1, -128}, 0, LDSB_OP_MUL, {nullptr, LDSBVOPT_PREC, 2}, LDSB_OK},
      {{-128, 1}, {1, -128}, 0, LDSB_OP_MUL, {.flags = LDSBVOPT_NOMINMAX}, LDSB_OK},
      {{999},
       {999},
       0,
       LDSB_OP_MUL,
       {nullptr, LDSBVOPT_PREC | LDSBVOPT_PRECCHK, 2},
       LDSB_ERROR_OVERFLOW},
      {{-128, 1}, {1, -128}, 0, LDSB_OP_MUL, {nullptr, LDSBVOPT_MINPREC, 3}, LDSB_OK},
      {{1}, {1}, 0, LDSB_OP_ADD, {nullptr, LDSBVOPT_MINPREC, 1000}, LDSB_ERROR_CLASS},
      {{1}, {1}, 0, LDSB_OP_ADD, {nullptr, LDSBVOPT_MINPREC, 0}, LDSB_OK},
      {{1}, {1}, 1, LDSB_OP_ADD, {nullptr, LDSBVOPT_PREC, -1}, LDSB_ERROR_CLASS},
      {Values(500, power_of_100(19)), {1}, 0, LDSB_OP_ADD, {}, LDSB_ERROR_CAPACITY},
  };
  for (const auto& each : kCases) {
    // result has the default room for 400 elements of 24 bytes, and the last case needs 500. There
    // 100^19 takes 127 bits and the carry one more, which leaves no sign bit in 128, so the sum
    // moves to the 24-byte class.
    Vector left(each.left, 0), right(each.right, each.right_scale), result;
    EXPECT_EQ(ldsbvop(context(), each.operation, left, right, result, &each.options), each.status)
        << &each - kCases;
  }
}

TEST(Operation, GivesBackItsTemporariesWhenMemoryRunsOut) {
  // These are static because the callbacks are lambdas without captures, as plain function
  // pointers require.
  static int allowed, live;
  const auto allocate = [](void*, size_t size, const char*) {
    return allowed-- > 0 ? (++live, malloc(size)) : nullptr;
  };
  const auto release = [](const ldsbctx*, void* block) { --live, free(block); };
  ldsbctx counting;
  ldsbinit(&counting, allocate, release, nullptr);
  // The vectors are built with the shared context, so the counting one sees just what ldsbvop asks
  // for. This addition takes two blocks: 0 or 1 fail and 2 suffice.
  Vector left(Values(20000, 3), 1), right(Values(20000, power_of_two(40)), 0), result(20000);
  for (const int blocks : {0, 1, 2}) {
    allowed = blocks;
    EXPECT_EQ(ldsbvop(&counting, LDSB_OP_ADD, left, right, result, nullptr),
              blocks < 2 ? LDSB_ERROR_MEMORY : LDSB_OK);
    // This holds after a failure too: with one block granted and the second denied, the first has
    // to be given back.
    EXPECT_EQ(live, 0);
  }
}

TEST(Sum, IsExactAcrossRunsAndSkips) {
  std::mt19937_64 random(7);
  for (const size_t width : {1, 2, 4, 8, 15}) {
    for (const size_t count : {0, 1, 2, 300, 5000}) {
      for (const ub4 flags : {0U, LDSBVOPT_NOMINMAX}) {
        // Each value is the most negative of its width, so a total kept in the same width would
        // soon overflow. Width 15 backs off five bits to -2^114, so that 5000 of them stay above
        // -2^127.
        Values values(count, -power_of_two(8 * width - 1 - (width == 15 ? 5 : 0)));
        std::vector<ub1> bitmap((count + 7) / 8);
        for (ub1& byte : bitmap) byte = random() & random() & random();
        mpz_class expected;
        for (size_t i = 0; i < count; ++i) expected += (bitmap[i / 8] >> i % 8 & 1) ? 0 : values[i];
        Vector source(values, -1), result(1);
        const ldsbvopt options = {bitmap.data(), width == 15 ? 0 : flags};
        ASSERT_EQ(ldsbvsum(context(), source, result, &options), LDSB_OK) << width << " " << count;
        EXPECT_THAT(result.values(), ElementsAre(expected));
        // A sum has itself as both bounds; zero is not mixed in as it is for element-wise results.
        EXPECT_THAT(result.bounds(), ElementsAre(expected, expected));
        EXPECT_EQ(result->scale, -1);
      }
    }
  }
}

TEST(Sum, ChoosesItsClassAndStaysANumber) {
  ldsbv constant;
  ldsbvinit_sint(context(), &constant, 0, LDSB_PREC_8, "", 1);
  Vector small(Values(300, 100), 0), huge(Values(8, power_of_two(129)), 0);
  ldsbvopt options = {nullptr, LDSBVOPT_PREC, LDSB_PREC_8};
  EXPECT_EQ(ldsbvsum(context(), small, &constant, &options), LDSB_OK);
  // 300 times 100 is 30000, too much for the 8-bit class in the options, so the result moves up to
  // 16 bits instead of failing.
  EXPECT_EQ(signed_value(constant.data, constant.width), 30000);
  EXPECT_EQ(constant.prec, LDSB_PREC_16);
  options.prec = 9;
  EXPECT_EQ(ldsbvsum(context(), small, &constant, &options), LDSB_ERROR_CLASS);
  options.prec = 0;
  EXPECT_EQ(ldsbvsum(context(), small, &constant, &options), LDSB_OK);
  // Eight times 2^129 is 2^132, which is refused although 192 bits would hold it.
  EXPECT_EQ(ldsbvsum(context(), huge, &constant, nullptr), LDSB_ERROR_OVERFLOW);
  options.flags |= LDSBVOPT_NOMINMAX;
  for (const int sign : {1, -1}) {
    Vector beyond({sign * power_of_two(140), 0}, 0);
    EXPECT_EQ(ldsbvsum(context(), beyond, &constant, &options), LDSB_ERROR_OVERFLOW);
  }
  options.flags |= LDSBVOPT_PRECCHK;
  const mpz_class widest = power_of_two(191) - 1;
  // The first three add up to 2^192 - 1, which wraps round to a harmless-looking -1 in 192 bits
  // and must be reported. In the second vector the quarters cancel and leave 7.
  Vector around({widest, widest, 1}, 0), within({widest / 4, -widest / 4, 7}, 0);
  EXPECT_EQ(ldsbvsum(context(), around, &constant, &options), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(ldsbvsum(context(), within, &constant, &options), LDSB_OK);
  EXPECT_EQ(signed_value(constant.data, constant.width), 7);
}

TEST(Header, IsMadeAnewFromWhatItHolds) {
  ldsbv constant;
  const sb2 value = -300;
  ldsbvinit_sint(context(), &constant, 0, LDSB_PREC_ANY, &value, sizeof value);
  // The source is the constant's own data, so the value has to be read before the header is
  // overwritten.
  EXPECT_EQ(ldsbvinit_sint(context(), &constant, -1, LDSB_PREC_64, constant.data, constant.width),
            LDSB_OK);
  EXPECT_EQ(signed_value(constant.data, constant.width), value);

  Vector vector({-5, 100}, 0);
  // The bounds lie side by side, the minimum first, each as wide as an element.
  void* maximum = static_cast<ub1*>(vector->minmax) + vector->width;
  // Data and bounds passed in are the vector's own and must survive the making of a new header
  // with another scale.
  EXPECT_EQ(ldsbvinitx(context(), vector, -1, vector->prec, 2, vector->data, vector->capacity,
                       vector->minmax, maximum, vector->width, nullptr),
            LDSB_OK);
  EXPECT_THAT(vector.bounds(), ElementsAre(-5, 100));
}

TEST(Rescale, KeepsTheValues) {
  Vector source({127, -3}, 2), result;
  // One step down in scale multiplies by 100, so 127 becomes 12700. Two steps give 1270000, which
  // the 8-bit class below cannot hold.
  EXPECT_EQ(ldsbvrescale(context(), source, LDSB_PREC_ANY, 1, result, nullptr), LDSB_OK);
  EXPECT_THAT(result.values(), ElementsAre(12700, -300));
  EXPECT_EQ(result->scale, 1);
  EXPECT_EQ(ldsbvrescale(context(), source, LDSB_PREC_8, 0, result, nullptr), LDSB_ERROR_OVERFLOW);
}

TEST(Operation, DoesNotWriteOverItsOperands) {
  Vector source({127, -3, 5}, 2), other({1, 1, 1}, 2);
  // A second header over the same memory: comparing the addresses of the headers alone would not
  // catch it.
  ldsbv alias = *static_cast<ldsbv*>(source);
  for (ldsbv* result : {static_cast<ldsbv*>(source), &alias}) {
    EXPECT_EQ(ldsbvrescale(context(), source, LDSB_PREC_ANY, 1, result, nullptr),
              LDSB_ERROR_VECTOR);
    EXPECT_EQ(ldsbvop(context(), LDSB_OP_ADD, other, source, result, nullptr), LDSB_ERROR_VECTOR);
  }
  // The single operand is read for each of the 17 results, so writing the first result over it
  // would spoil the rest.
  Vector one({1}, 2), many(Values(17, 1), 2);
  alias = *static_cast<ldsbv*>(one);
  EXPECT_EQ(ldsbvop(context(), LDSB_OP_ADD, one, many, &alias, nullptr), LDSB_ERROR_VECTOR);
  // The refused calls must have left the elements and the scale as they were.
  EXPECT_THAT(source.values(), ElementsAre(127, -3, 5));
  EXPECT_EQ(source->scale, 2);
}

TEST(Integers, AreAppendedOnlyInTheSameShape) {
  // The memory is sized for two 24-byte elements, which is room enough for four of 4 bytes.
  Vector vector({5, 100}, 0, LDSB_PREC_32);
  EXPECT_EQ(vector.set({1}, 1, LDSB_PREC_ANY, 2), LDSB_ERROR_SCALE);
  EXPECT_EQ(vector.set({1}, 0, LDSB_PREC_8, 2), LDSB_ERROR_APPEND);
  // Index 3 would leave a gap behind the two elements present.
  EXPECT_EQ(vector.set({1}, 0, LDSB_PREC_32, 3), LDSB_ERROR_APPEND);
  // 2^31 is one above the largest signed 32-bit value, and an append does not widen what is
  // already stored.
  EXPECT_EQ(vector.set({power_of_two(31)}, 0, LDSB_PREC_ANY, 2), LDSB_ERROR_CLASS);
  // Bit 0 stands for the first value of the call, not of the vector, so this skips the 900. It is
  // stored all the same, but stays out of the bounds until they are taken afresh without a bitmap.
  const ub1 skip_last = 2;
  const ldsbvopt options = {&skip_last};
  EXPECT_EQ(vector.set({-7, 900}, 0, LDSB_PREC_ANY, 2, &options), LDSB_OK);
  EXPECT_THAT(vector.values(), ElementsAre(5, 100, -7, 900));
  EXPECT_THAT(vector.bounds(), ElementsAre(-7, 100));
  EXPECT_EQ(ldsbvupdate_minmax(context(), vector, nullptr), LDSB_OK);
  EXPECT_THAT(vector.bounds(), ElementsAre(-7, 900));
}

TEST(Integers, GoThroughPointersAndRepeatFromAConstant) {
  sb1 narrow = -1;
  sb8 wide = 300;
  void* const pointers[] = {&narrow, &wide};
  const ub2 widths[] = {1, 8};
  Vector vector;
  EXPECT_EQ(ldsbvset_pints(context(), vector, 0, LDSB_PREC_ANY, 0, 2, pointers, widths, 0, nullptr),
            0);
  EXPECT_THAT(vector.values(), ElementsAre(-1, 300));
  EXPECT_EQ(vector->prec, LDSB_PREC_16);
  // The skipped position has a null pointer, which must not be followed; a 0 is stored in its
  // place.
  const ub1 second = 0x2;
  const ldsbvopt options = {.skipbv = &second};
  const void* const with_null[] = {&wide, nullptr};
  const ub2 own_widths[] = {8, 8};
  // Widths come one per pointer or, when the array is null, from the single width 8.
  for (const ub2* chosen : {own_widths, static_cast<const ub2*>(nullptr)}) {
    EXPECT_EQ(
        ldsbvset_pints(context(), vector, 0, LDSB_PREC_ANY, 0, 2, with_null, chosen, 8, &options),
        0);
    EXPECT_THAT(vector.values(), ElementsAre(300, 0));
  }

  ldsbv constant;
  EXPECT_EQ(ldsbvinit_son(context(), &constant, LDSB_SCALE_ANY, LDSB_PREC_ANY,
                          bytes_of(number("-1.5")), 4),
            0);
  sb4 three[3];
  // A constant has the same value at every index, so a start of 9 is accepted.
  EXPECT_EQ(ldsbvget_ints(context(), &constant, 9, 3, three, 4, nullptr), LDSB_OK);
  EXPECT_THAT(three, testing::Each(-150));
  EXPECT_EQ(ldsbvget_pints(context(), &constant, 0, 2, pointers, widths, 0, nullptr), LDSB_OK);
  // Only the 8-byte target is checked, since -150 does not fit the 1-byte one.
  EXPECT_EQ(wide, -150);
  EXPECT_EQ(ldsbvset_ons(context(), &constant, 0, 1, 0, 0, nullptr, nullptr, nullptr),
            LDSB_ERROR_VECTOR);
}

TEST(Sizes, DoNotWrapAround) {
  Vector vector({1, 2, 3}, 0, LDSB_PREC_64);
  // At 8 bytes each, 2^61 elements come to 2^64, which wraps to 0 in a 64-bit size.
  constexpr size_t kHuge = size_t{1} << 61;
  size_t size = 0;
  alignas(16) sb8 data[16] = {-4};
  ldsbv over;
  EXPECT_EQ(ldsbget_buffer_size(context(), LDSB_PREC_32, 10, &size), LDSB_OK);
  EXPECT_EQ(size, 79U);
  EXPECT_EQ(ldsbget_buffer_size(context(), LDSB_PREC_64, kHuge, &size), LDSB_ERROR_CAPACITY);
  EXPECT_EQ(ldsbvresize(context(), vector, kHuge, LDSB_PREC_64, 0), LDSB_ERROR_CAPACITY);
  // 2 + SIZE_MAX wraps to 1, which would pass a simple comparison of the end with a limit.
  EXPECT_EQ(ldsbvset_ints(context(), vector, 0, LDSB_PREC_64, 2, SIZE_MAX, data, 8, nullptr),
            LDSB_ERROR_CAPACITY);
  EXPECT_EQ(ldsbvget_ints(context(), vector, 2, SIZE_MAX, data, 8, nullptr), LDSB_ERROR_READ_RANGE);
  const auto make = [&](size_t count, void* start) {
    return ldsbvinitx(context(), &over, 0, LDSB_PREC_64, count, start, sizeof data, nullptr,
                      nullptr, 0, nullptr);
  };
  EXPECT_EQ(make(kHuge, data), LDSB_ERROR_CAPACITY);
  // One element further on, the address is a multiple of 8 but not of 16.
  EXPECT_EQ(make(1, data + 1), LDSB_ERROR_ALIGNMENT);
  EXPECT_EQ(make(16, data), LDSB_OK);
  // No bounds were handed in, so they are taken from the data, where -4 has a magnitude of 3 bits.
  EXPECT_EQ(ldsbget_minmaxsigbits(over.minmax, over.prec), 3);
}

TEST(Numbers, ComeBackByteForByte) {
  std::mt19937_64 random(8);
  for (int round = 0; round < 500; ++round) {
    const int places = 1 + round % 20;
    // The lowest digit stands at -65 or above, and the highest, at scale + places - 1, at 62 or
    // below.
    const int scale = static_cast<int>(random() % (129 - places)) - 65;
    std::vector<std::string> texts = {"0"};
    std::string expected = "\1\x80";
    for (int i = 0; i < 10; ++i) {
      // The first value is negative with 99 in every base-100 place; the remainder keeps the
      // others within the same number of places.
      const mpz_class value = i == 0 ? 1 - power_of_100(places)
                                     : mpz_class(random_value(random, 24) % power_of_100(places));
      // Scales count powers of 100, so the decimal exponent is twice as large.
      const std::string bytes =
          number(texts.emplace_back(value.get_str() + "E" + std::to_string(2 * scale)));
      expected += static_cast<char>(bytes.size()) + bytes;
    }
    Vector vector;
    ASSERT_EQ(vector.set_numbers(texts), LDSB_OK);
    // The 21 spare bytes are for the last number: the call demands room for the longest one
    // possible, however short it turns out.
    const ExactBuffer packed(expected.size() + 21);
    ub1* places_of[11];
    ASSERT_EQ(ldsbvget_pons(context(), vector, 0, 11, packed.data(), packed.size(), places_of,
                            nullptr, nullptr),
              0);
    ASSERT_EQ(to_hex(packed.text(expected.size())), to_hex(expected));
  }
}

TEST(Numbers, AreStoredExactlyOrNotAtAll) {
  Vector vector;
  ASSERT_EQ(vector.set_numbers({"1.5", "100"}), LDSB_OK);
  // The class follows from the number of base-100 digits, not from the values: 10000 would fit 16
  // bits, but three digits can reach 999999.
  EXPECT_EQ(vector->prec, LDSB_PREC_32);
  // 0.01 brings the scale down to -1, where 1E38 turns into 100^20 with 21 base-100 digits, one
  // too many.
  EXPECT_EQ(vector.set_numbers({"1E38", "0.01"}), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(vector.set_numbers({"inf"}), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(vector.set_numbers({"7"}, INT32_MIN), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(vector.set_numbers({"7"}, 1), LDSB_ERROR_SCALE);
  EXPECT_EQ(vector.set_numbers({"12345"}, 0, LDSB_PREC_8), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(vector.set_numbers({"0.001"}, LDSB_SCALE_ANY, LDSB_PREC_ANY, 2), LDSB_ERROR_SCALE);
  // None of the refused loads changed the vector, so its first two elements are still there to
  // append to.
  EXPECT_EQ(vector.set_numbers({"-2"}, LDSB_SCALE_ANY, LDSB_PREC_ANY, 2), LDSB_OK);
  EXPECT_THAT(vector.values(), ElementsAre(150, 10000, -200));
  EXPECT_THAT(vector.bounds(), ElementsAre(-200, 10000));

  // Both variables carry over from call to call, so the second batch has to extend what the first
  // one found.
  sb4 scale = LDSB_SCALE_ANY;
  size_t digits = 0;
  for (const char* batch : {"\2\xC2\2", "\3\xC1\2\x33"}) {
    const ub1* pointer = bytes_of(batch);
    EXPECT_EQ(ldsbvscan_ons(context(), 1, &pointer, nullptr, &scale, &digits, nullptr), LDSB_OK);
  }
  EXPECT_EQ(scale, -1);
  EXPECT_EQ(digits, 3U);
}

TEST(Numbers, AreRefusedWithTooManyDigitsUnlessTheyAreNotScanned) {
  Vector vector;
  const auto set = [&](const std::string& bytes, sb4 scale, sb4 prec, ub4 flags) {
    // The length stands in front of the bytes because no array of lengths is passed.
    const ExactBuffer value(static_cast<char>(bytes.size()) + bytes);
    const ub1* pointer = value.data();
    const ldsbvopt options = {.flags = flags};
    return ldsbvset_ons(context(), vector, scale, prec, 0, 1, &pointer, nullptr, &options);
  };
  const std::string negative = "\x3E" + std::string(20, '\x64');
  EXPECT_EQ(set("\xC1" + std::string(21, '\2'), LDSB_SCALE_ANY, LDSB_PREC_ANY, 0),
            LDSB_ERROR_OVERFLOW);
  // One more digit byte makes 21 and is refused, while a closing 0x66 only ends the negative
  // number and is accepted.
  EXPECT_EQ(set(negative + '\x64', LDSB_SCALE_ANY, LDSB_PREC_ANY, 0), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(set(negative + '\x66', LDSB_SCALE_ANY, LDSB_PREC_ANY, 0), LDSB_OK);

  // Without a scan nothing is learnt from the input beforehand, so the caller has to name both
  // scale and class.
  EXPECT_EQ(set(number("1.2"), LDSB_SCALE_ANY, LDSB_PREC_8, LDSBVOPT_NOSCAN), LDSB_ERROR_SCALE);
  EXPECT_EQ(set(number("1.2"), -1, LDSB_PREC_ANY, LDSBVOPT_NOSCAN), LDSB_ERROR_CLASS);
  // When scanned, 1.2 counts as two base-100 digits, which could reach 9999, and is refused for 8
  // bits. Unscanned, its actual integer 120 is tried and fits.
  EXPECT_EQ(set(number("1.2"), -1, LDSB_PREC_8, 0), LDSB_ERROR_OVERFLOW);
  EXPECT_EQ(set(number("1.2"), -1, LDSB_PREC_8, LDSBVOPT_NOSCAN), LDSB_OK);
  EXPECT_THAT(vector.values(), ElementsAre(120));
}

TEST(Numbers, AreWrittenOnlyWithinTheirRange) {
  const ub1 skip = 1;
  // A value of 1 can be written at scale -65 but not at -66 or 63, whereas zero is written at any
  // scale tried here. A skipped element comes out as zero or, with LDSBVOPT_SKIPNULL, with length
  // 0.
  const struct {
    mpz_class value;
    sb4 scale;
    ldsbvopt options;
    sb4 status;
    const char* hex;
  } kCases[] = {{1, -65, {}, LDSB_OK, "80 02"},
                {0, 1000, {}, LDSB_OK, "80"},
                {5, 0, {&skip}, LDSB_OK, "80"},
                {5, 0, {&skip, LDSBVOPT_SKIPNULL}, LDSB_OK, ""},
                {1, 63, {}, LDSB_ERROR_OVERFLOW, ""},
                {1, -66, {}, LDSB_ERROR_OVERFLOW, ""},
                {-power_of_100(20), 0, {}, LDSB_ERROR_OVERFLOW, ""}};
  for (const auto& each : kCases) {
    Vector vector({each.value}, each.scale);
    const ExactBuffer out(21);
    ub1* pointer = out.data();
    ub2 length = 0;
    EXPECT_EQ(ldsbvget_ons(context(), vector, 0, 1, &pointer, &length, &each.options), each.status);
    EXPECT_EQ(to_hex(out.text(length)), each.hex);
    // The packed form puts a length byte in front, so the 21 bytes that suffice for the plain call
    // are too few, even for a short number.
    EXPECT_EQ(ldsbvget_pons(context(), vector, 0, 1, out.data(), 21, &pointer, &length, nullptr),
              LDSB_ERROR_CAPACITY);
  }
}

}  // namespace
}  // namespace tessel::test
