// The arithmetic kernels for SSE4.2.
//
// A step takes 16 bytes of each operand and makes one register of results, or two if it widens.
// Under a skip bitmap, steps cover whole blocks of 128 elements: a block that is skipped whole
// costs one test, and in the others a skipped lane is computed and stored like any other, but
// turned to zero before it meets the minimum, the maximum or the sum, which zero cannot change. The
// elements that are left over, and results of 128 bits, go to the generic kernel of the same name.
//
// This file is compiled for SSE4.2. So that the linker cannot hand its code to other processors, it
// uses no inline function or template from outside its unnamed namespace.
#include <nmmintrin.h>
#include <tesselcore/vector_kernels.h>

#include <cstring>
#include <type_traits>

namespace tessel::vector_decimal {
namespace {

constexpr size_t kRegisterBytes = sizeof(__m128i);
constexpr size_t kBlockElements = 128;

enum class Operation { kAdd, kSubtract, kMultiply };

template <typename T>
struct Vector {
  typedef T Signed __attribute__((vector_size(kRegisterBytes)));
  typedef std::make_unsigned_t<T> Unsigned __attribute__((vector_size(kRegisterBytes)));
  static constexpr size_t kLanes = kRegisterBytes / sizeof(T);
  static constexpr ub4 kClass = __builtin_ctz(sizeof(T)) + 1;
};

template <typename T>
using Lanes = typename Vector<T>::Signed;

template <typename T>
T read(const void* array, size_t offset) {
  T value;
  std::memcpy(&value, static_cast<const char*>(array) + offset, sizeof value);
  return value;
}

// The register of elements from `index` on, sign-extended to Out.
template <typename In, typename Out>
Lanes<Out> load(const void* array, size_t index) {
  if constexpr (sizeof(In) == sizeof(Out)) {
    return read<Lanes<Out>>(array, index * sizeof(In));
  } else {
    const __m128i half = _mm_cvtsi64_si128(read<long long>(array, index * sizeof(In)));
    if (sizeof(In) == 1) return reinterpret_cast<Lanes<Out>>(_mm_cvtepi8_epi16(half));
    if (sizeof(In) == 2) return reinterpret_cast<Lanes<Out>>(_mm_cvtepi16_epi32(half));
    return reinterpret_cast<Lanes<Out>>(_mm_cvtepi32_epi64(half));
  }
}

template <Operation kOperation, typename T>
Lanes<T> compute(Lanes<T> first, Lanes<T> second) {
  const auto a = reinterpret_cast<typename Vector<T>::Unsigned>(first);
  const auto b = reinterpret_cast<typename Vector<T>::Unsigned>(second);
  if (kOperation == Operation::kAdd) return reinterpret_cast<Lanes<T>>(a + b);
  if (kOperation == Operation::kSubtract) return reinterpret_cast<Lanes<T>>(a - b);
  const auto x = reinterpret_cast<__m128i>(first);
  const auto y = reinterpret_cast<__m128i>(second);
  if (sizeof(T) == 8) return reinterpret_cast<Lanes<T>>(_mm_mul_epi32(x, y));  // widened operands
  if (sizeof(T) > 1) return reinterpret_cast<Lanes<T>>(a * b);
  // There is no byte multiply: the even and the odd bytes take one of 16 bits each.
  const __m128i low_bytes = _mm_set1_epi16(0xFF);
  const __m128i even = _mm_and_si128(_mm_mullo_epi16(x, y), low_bytes);
  const __m128i odd = _mm_mullo_epi16(_mm_srli_epi16(x, 8), _mm_andnot_si128(low_bytes, y));
  return reinterpret_cast<Lanes<T>>(_mm_or_si128(even, odd));
}

// For each byte of a register of T: the byte of the skip bits that holds its lane's bit, and that
// bit.
template <typename T>
struct LaneBits {
  constexpr LaneBits() {
    for (size_t i = 0; i < kRegisterBytes; ++i) {
      byte[i] = static_cast<ub1>(i / sizeof(T) / 8);
      bit[i] = static_cast<ub1>(1U << (i / sizeof(T) % 8));
    }
  }
  ub1 byte[kRegisterBytes] = {};
  ub1 bit[kRegisterBytes] = {};
};

// The skip bits of a register, lane 0 lowest; or none at all.
struct Unskipped {};

template <typename T>
Lanes<T> without_skipped(Lanes<T> lanes, Unskipped) {
  return lanes;
}

template <typename T>
Lanes<T> without_skipped(Lanes<T> lanes, ub8 skipped) {
  static constexpr LaneBits<T> kTable;
  const __m128i spread =
      _mm_shuffle_epi8(_mm_cvtsi64_si128(static_cast<sb8>(skipped)), read<__m128i>(kTable.byte, 0));
  const __m128i own_bit = _mm_and_si128(spread, read<__m128i>(kTable.bit, 0));
  return lanes & reinterpret_cast<Lanes<T>>(_mm_cmpeq_epi8(own_bit, _mm_setzero_si128()));
}

// Running values are kept in several registers by turns, so that one step need not wait for the
// last.
constexpr size_t kTurns = 4;

// Calls visit(index, turn, skip bits) for each register of T, and returns the elements covered.
template <typename T, typename Visit>
[[gnu::always_inline]] inline size_t for_each_register(size_t count, const ub1* skip, Visit visit) {
  constexpr size_t kLanes = Vector<T>::kLanes;
  size_t index = 0;
  if (skip == nullptr) {
    for (; count - index >= kTurns * kLanes; index += kTurns * kLanes) {
#pragma GCC unroll 4
      for (size_t turn = 0; turn < kTurns; ++turn) visit(index + turn * kLanes, turn, Unskipped());
    }
    for (; count - index >= kLanes; index += kLanes) visit(index, 0, Unskipped());
    return index;
  }
  for (; count - index >= kBlockElements; index += kBlockElements) {
    if (_mm_test_all_ones(read<__m128i>(skip, index / 8))) continue;
    for (size_t half = index; half < index + kBlockElements; half += 64) {
      const auto bits = read<ub8>(skip, half / 8);
      for (size_t at = 0; at < 64; at += kLanes) visit(half + at, 0, bits >> at);
    }
  }
  return index;
}

// The arguments of a kernel.
struct Call {
  size_t count;
  const void* first;
  const void* second;
  void* result;
  const ldsbopctx& record;

  const ub1* skip() const { return record.opt == nullptr ? nullptr : record.opt->skipbv; }

  // Has `generic` do the elements from `done` on, a multiple of 8 if there is a bitmap.
  void finish(ldsbkernel* generic, size_t done, size_t first_step, size_t second_step, void* out,
              void* minmax) const {
    const ldsbvopt options = {skip() == nullptr ? nullptr : skip() + done / 8};
    const ldsbopctx rest = {&options,     record.ctx,   minmax,
                            record.prec1, record.prec2, record.precres};
    generic(count - done, static_cast<const char*>(first) + done * first_step,
            static_cast<const char*>(second) + done * second_step, out, &rest);
  }
};

template <typename T>
struct RunningBounds {
  Lanes<T> minimum[kTurns] = {};
  Lanes<T> maximum[kTurns] = {};

  void include(size_t turn, Lanes<T> lanes) {
    minimum[turn] = lanes < minimum[turn] ? lanes : minimum[turn];
    maximum[turn] = lanes > maximum[turn] ? lanes : maximum[turn];
  }

  void widen(T (&pair)[2]) {
#pragma GCC unroll 4
    for (size_t turn = 1; turn < kTurns; ++turn) join(minimum[turn], maximum[turn]);
    fold<kRegisterBytes / 2>();
    if (minimum[0][0] < pair[0]) pair[0] = minimum[0][0];
    if (maximum[0][0] > pair[1]) pair[1] = maximum[0][0];
  }

 private:
  void join(Lanes<T> lowest, Lanes<T> highest) {
    minimum[0] = lowest < minimum[0] ? lowest : minimum[0];
    maximum[0] = highest > maximum[0] ? highest : maximum[0];
  }

  // Halves the lanes that count until one is left.
  template <size_t kBytes>
  void fold() {
    const auto upper_half = [](Lanes<T> lanes) {
      return reinterpret_cast<Lanes<T>>(_mm_srli_si128(reinterpret_cast<__m128i>(lanes), kBytes));
    };
    join(upper_half(minimum[0]), upper_half(maximum[0]));
    if constexpr (kBytes > sizeof(T)) fold<kBytes / 2>();
  }
};

template <Operation kOperation, bool kConstantFirst>
struct Map {
  template <typename In, typename Out>
  static void run(const Call& call, ldsbkernel* generic) {
    const Lanes<Out> constant =
        Lanes<Out>{} + (kConstantFirst ? Out{read<In>(call.first, 0)} : Out{});
    const auto write = [constant, first = call.first, second = call.second,
                        result = static_cast<char*>(call.result)](size_t index) {
      const Lanes<Out> left = kConstantFirst ? constant : load<In, Out>(first, index);
      const Lanes<Out> lanes = compute<kOperation, Out>(left, load<In, Out>(second, index));
      std::memcpy(result + index * sizeof(Out), &lanes, sizeof lanes);
      return lanes;
    };

    const auto finish = [&](size_t done, Out* pair) {
      if (done == call.count) return;
      call.finish(generic, done, kConstantFirst ? 0 : sizeof(In), sizeof(In),
                  static_cast<char*>(call.result) + done * sizeof(Out), pair);
    };

    if (call.record.minmax == nullptr) {
      const auto visit = [&](size_t index, size_t, auto) { write(index); };
      return finish(for_each_register<Out>(call.count, call.skip(), visit), nullptr);
    }
    RunningBounds<Out> bounds;
    const auto visit = [&](size_t index, size_t turn, auto skipped) {
      bounds.include(turn, without_skipped<Out>(write(index), skipped));
    };
    Out pair[2] = {};
    finish(for_each_register<Out>(call.count, call.skip(), visit), pair);
    bounds.widen(pair);
    std::memcpy(call.record.minmax, pair, sizeof pair);
  }
};

struct Sum {
  template <typename In, typename Out>
  static void run(const Call& call, ldsbkernel* generic) {
    typename Vector<Out>::Unsigned sums[kTurns] = {};
    const size_t done = for_each_register<Out>(
        call.count, call.skip(), [&](size_t index, size_t turn, auto skipped) {
          sums[turn] += reinterpret_cast<typename Vector<Out>::Unsigned>(
              without_skipped<Out>(load<In, Out>(call.first, index), skipped));
        });
    std::make_unsigned_t<Out> total = 0;
    if (done < call.count) call.finish(generic, done, sizeof(In), 0, &total, nullptr);
    const auto lanes = sums[0] + sums[1] + sums[2] + sums[3];
    for (size_t lane = 0; lane < Vector<Out>::kLanes; ++lane) total += lanes[lane];
    std::memcpy(call.result, &total, sizeof total);
  }
};

// `Wider` is In again where no lane is wider.
template <typename Worker, typename In, typename Wider>
sb4 choose_result(const Call& call, ldsbkernel* generic) {
  if (call.record.precres == Vector<In>::kClass) {
    Worker::template run<In, In>(call, generic);
  } else if (call.record.precres == Vector<Wider>::kClass) {
    Worker::template run<In, Wider>(call, generic);
  } else {
    return generic(call.count, call.first, call.second, call.result, &call.record);
  }
  return LDSB_OK;
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel::vector_decimal;

#define KERNEL(name, In, Wider, ...)                                                       \
  sb4 sldsbsseop_##name(size_t count, const void* first, const void* second, void* result, \
                        const ldsbopctx* record) {                                         \
    return choose_result<__VA_ARGS__, In, Wider>({count, first, second, result, *record},  \
                                                 ldsbgop##name);                           \
  }

#define ADDING_KERNELS(bits, In, Wider)                                   \
  KERNEL(add##bits##x##bits, In, Wider, Map<Operation::kAdd, false>)      \
  KERNEL(sub##bits##x##bits, In, Wider, Map<Operation::kSubtract, false>) \
  KERNEL(adds##bits##x##bits, In, Wider, Map<Operation::kAdd, true>)      \
  KERNEL(subs##bits##x##bits, In, Wider, Map<Operation::kSubtract, true>) \
  KERNEL(sum##bits, In, Wider, Sum)

#define ALL_KERNELS(bits, In, Wider)                                      \
  ADDING_KERNELS(bits, In, Wider)                                         \
  KERNEL(mul##bits##x##bits, In, Wider, Map<Operation::kMultiply, false>) \
  KERNEL(muls##bits##x##bits, In, Wider, Map<Operation::kMultiply, true>)

ALL_KERNELS(8, int8_t, int16_t)
ALL_KERNELS(16, int16_t, int32_t)
ALL_KERNELS(32, int32_t, int64_t)
ADDING_KERNELS(64, int64_t, int64_t)
