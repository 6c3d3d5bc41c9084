/*
 * Measures the vector decimal kernels against plain loops, ldsbvop against a bare kernel, ldsbvsum
 * against lnxsum, and 192-bit arithmetic against GMP. add_comparisons initialises the shared
 * context first, because the columns' constructors and the kernel lookups use it; the columns are
 * function-local statics, so they are built only after that. They draw on one generator with its
 * default seed, so the order of the calls decides which values each column gets.
 */
#include <gmp.h>
#include <tesselcore/number.h>
#include <tesselcore/vector_decimal.h>

#include <random>

#include "support/compare.h"
#include "vector_decimal_loops.h"

namespace tessel::bench {
namespace {

constexpr size_t kCount = 4096;

ldsbctx context;
std::mt19937_64 random_bits;

// Values small enough for every product, in room for elements of any class up to 64 bits.
template <typename T>
struct Column {
  Column() {
    // The remainder is 0 to 14, so the values run from -7 to 7 and a product is at most 49, which
    // fits even int8_t.
    for (T& value : values) value = static_cast<T>(random_bits() % 15) - 7;
    ldsbvinitx(&context, &header, -1, ldsbcwidth2prec[sizeof(T)], kCount, values, sizeof values,
               nullptr, nullptr, 0, nullptr);
  }
  alignas(64) T values[kCount];
  ldsbv header;
};

template <typename In, typename Out>
void compare_kernels() {
  // Static, one set for each pair of types, so the closures can name them without a capture.
  static Column<In> first, second;
  static Column<Out> result;
  const std::string bits =
      ", " + std::to_string(8 * sizeof(In)) + " to " + std::to_string(8 * sizeof(Out)) + " bits";
  // The kernel is looked up before the closure is made, so a run measures the kernel alone. The
  // record is captured by copy, and &record then points into the closure, not into this finished
  // call.
  const auto kernel = [](ub4 operation, void* pair) {
    const ub4 prec = first.header.prec;
    const ldsbopctx record = {nullptr, &context, pair, prec, prec, result.header.prec};
    return [record, run = ldsbget_operation(&context, operation, prec, prec, record.precres)] {
      return run(kCount, first.values, second.values, result.values, &record);
    };
  };
  // Both sides get the same pair, so either both keep bounds or neither does.
  const auto against_loop = [&](const std::string& name, ub4 operation, auto* loop, void* pair) {
    compare("vector " + name + bits, "loop at -O3", 1, kernel(operation, pair), [=] {
      loop(kCount, first.values, second.values, result.values, static_cast<Out*>(pair));
    });
  };
  against_loop("add", LDSB_OP_ADD, add_loop<In, Out>, result.header.minmax);
  against_loop("add without bounds", LDSB_OP_ADD, add_loop<In, Out>, nullptr);
  against_loop("multiply", LDSB_OP_MUL, multiply_loop<In, Out>, result.header.minmax);
  against_loop("sum", LDSB_OP_SUM, sum_loop<In, Out>, nullptr);
  if (sizeof(In) != sizeof(Out)) return;
  compare(
      "ldsbvop add" + bits, "its kernel", 1.3,
      [] {
        return ldsbvop(&context, LDSB_OP_ADD, &first.header, &second.header, &result.header,
                       nullptr);
      },
      kernel(LDSB_OP_ADD, result.header.minmax));
}

void compare_sums() {
  static Column<int32_t> prices;
  static ub1 packed[kCount * (LNX_MAX_SIZE + 1)];
  static ub1* numbers[kCount];
  for (int32_t& price : prices.values) price = static_cast<int32_t>(random_bits() % 10'000'000);
  // The prices have replaced the values from the constructor, so the header's bounds must be
  // renewed before the column is used.
  ldsbvupdate_minmax(&context, &prices.header, nullptr);
  ldsbvget_pons(&context, &prices.header, 0, kCount, packed, sizeof packed, numbers, nullptr,
                nullptr);
  compare(
      "ldsbvsum of prices", "lnxsum", 0.1,
      [] {
        ldsbv total;
        ldsbvinit_sint(&context, &total, 0, LDSB_PREC_8, "", 1);
        return ldsbvsum(&context, &prices.header, &total, nullptr);
      },
      [] {
        // The first byte is the length, here 1, and the array leaves room for the total to grow.
        lnxnum total[LNX_MAX_SIZE + 1] = {1, 0x80};
        for (const ub1* number : numbers) lnxsum(total, nullptr, number, 0);
        return total[1];
      });
}

void compare_wide_integers() {
  static Sls24 a[256], b[256], result, remainder;
  static mp_limb_t limbs[6];
  for (size_t i = 0; i < std::size(a); ++i) {
    // The shift clears the top bit, so the number is the same whether it is read as signed or
    // unsigned.
    a[i] = {{random_bits(), random_bits(), random_bits() >> 1}};
    // Divisors of one, two and three words take turns: for i = 4, 4 % 3 = 1 fills two words and
    // leaves the third zero.
    b[i] = {{random_bits(), i % 3 > 0 ? random_bits() : 0, i % 3 > 1 ? random_bits() >> 20 : 0}};
  }
  const auto each = [](auto step) {
    return [=] {
      for (size_t i = 0; i < std::size(a); ++i) step(i);
    };
  };
  compare("192-bit multiply", "mpn_mul_n", 1,
          each([](size_t i) { Sls24Mul(&result, &a[i], &b[i]); }),
          each([](size_t i) { mpn_mul_n(limbs, a[i].words, b[i].words, 3); }));
  compare("192-bit divide", "mpn_tdiv_qr", 1,
          each([](size_t i) { Slu24QuoRem(&a[i], &b[i], &result, &remainder); }),
          each([](size_t i) {
            // GMP wants a divisor without zero limbs at the top, so the count follows how b was
            // filled. The quotient takes at most three limbs, and the remainder starts after them.
            mpn_tdiv_qr(limbs, limbs + 3, 0, a[i].words, 3, b[i].words, 1 + i % 3);
          }));
}

}  // namespace

void add_comparisons() {
  ldsbinit(&context, nullptr, nullptr, nullptr);
  compare_kernels<int8_t, int8_t>();
  compare_kernels<int8_t, int16_t>();
  compare_kernels<int16_t, int16_t>();
  compare_kernels<int16_t, int32_t>();
  compare_kernels<int32_t, int32_t>();
  compare_kernels<int32_t, int64_t>();
  compare_kernels<int64_t, int64_t>();
  compare_sums();
  compare_wide_integers();
}

}  // namespace tessel::bench
