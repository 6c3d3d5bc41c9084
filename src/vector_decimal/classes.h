// The six precision classes, and the types of their elements.
//
//   with_class(vector.prec, [&]<typename T>(T) {
//     const Elements<T> elements(vector.data);
//     for_each_taken(vector.count, skip_bitmap(options), [&](size_t i) { use(elements[i]); });
//   });
#pragma once

#include <tesselcore/vector_decimal.h>

#include <algorithm>
#include <iterator>

#include "base/byte_order.h"
#include "base/integers.h"
#include "wide_int/wide_int.h"

namespace tessel::vector_decimal {

inline constexpr size_t kWidest = sizeof(Int192);

constexpr bool is_class(int64_t prec) { return prec >= LDSB_PREC_8 && prec <= LDSB_PREC_192; }

// 0 for what is no class, and for a width that has none.
inline size_t width_of(int64_t prec) { return is_class(prec) ? ldsbcprec2width[prec] : 0; }
inline ub4 class_of(size_t width) { return width <= kWidest ? ldsbcwidth2prec[width] : 0; }

template <typename T>
inline constexpr ub4 kClassOf = sizeof(T) == kWidest ? ub4{LDSB_PREC_192}
                                                     : std::bit_width(sizeof(T));

// Calls `work` with a value of the element type of a class.
template <typename Work>
auto with_class(ub4 prec, Work&& work) {
  switch (prec) {
    case LDSB_PREC_8: return work(int8_t{});
    case LDSB_PREC_16: return work(int16_t{});
    case LDSB_PREC_32: return work(int32_t{});
    case LDSB_PREC_64: return work(int64_t{});
    case LDSB_PREC_128: return work(Int128{});
    default: return work(Int192{});
  }
}

// Arrays of elements at any alignment.
template <typename T>
class Elements {
 public:
  explicit Elements(const void* data) : data_(static_cast<const uint8_t*>(data)) {}
  T operator[](size_t index) const { return load<T>(data_ + index * sizeof(T)); }

 private:
  const uint8_t* data_;
};

template <typename T>
void store_element(void* data, size_t index, const T& value) {
  store<T>(static_cast<uint8_t*>(data) + index * sizeof(T), value);
}

// One element of any class.
inline Int192 load_widened(const void* element, ub4 prec) {
  return with_class(prec, [&]<typename T>(T) { return Int192(load<T>(element)); });
}
inline void store_narrowed(void* element, ub4 prec, const Int192& value) {
  with_class(prec, [&]<typename T>(T) { store<T>(element, static_cast<T>(value)); });
}

// A minimum and a maximum, as a vector stores them.
template <typename T>
struct Bounds {
  T minimum{};
  T maximum{};

  void include(const T& value) {
    minimum = value < minimum ? value : minimum;
    maximum = maximum < value ? value : maximum;
  }
};

inline Bounds<Int192> load_bounds(const void* pair, ub4 prec) {
  return {load_widened(pair, prec),
          load_widened(static_cast<const uint8_t*>(pair) + width_of(prec), prec)};
}

inline bool has_option(const ldsbvopt* options, ub4 flag) {
  return options != nullptr && (options->flags & flag) != 0;
}

inline const ub1* skip_bitmap(const ldsbvopt* options) {
  return options == nullptr ? nullptr : options->skipbv;
}

inline bool is_skipped(const ub1* skip, size_t index) {
  return skip != nullptr && test_bit(skip, index);
}

// Visits, in order, the indexes below `count` that the bitmap does not skip.
template <typename Visit>
[[gnu::always_inline]] inline void for_each_taken(size_t count, const ub1* skip, Visit&& visit) {
  if (skip == nullptr) {
#pragma GCC unroll 4
    for (size_t index = 0; index < count; ++index) visit(index);
    return;
  }
  for (size_t group = 0; group < count; group += 8) {
    const unsigned present = (1U << std::min<size_t>(count - group, 8)) - 1;
    for (unsigned taken = present & ~skip[group / 8]; taken != 0; taken &= taken - 1) {
      visit(group + std::countr_zero(taken));
    }
  }
}

}  // namespace tessel::vector_decimal
