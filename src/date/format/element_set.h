/*
 * Holds a set of element codes as one bit each in a 64-bit word, so that joining, intersecting and
 * counting take one operation and tables of sets can be constants. Codes that are added must lie
 * from 0 to 63.
 */
#pragma once

#include <bit>
#include <cstdint>
#include <initializer_list>

namespace tessel::date {

// A set of stored elements, of DATE or of the date-time types. No literal is in one.
class ElementSet {
 public:
  constexpr ElementSet() = default;
  constexpr ElementSet(std::initializer_list<int> codes) {
    for (const int code : codes) add(code);
  }
  // Both ends belong to the range.
  static constexpr ElementSet range(int first, int last) {
    ElementSet set;
    for (int code = first; code <= last; ++code) set.add(code);
    return set;
  }

  constexpr void add(int code) { bits_ |= uint64_t{1} << code; }
  // Larger codes are tested first, since shifting by 64 or more is undefined.
  constexpr bool contains(unsigned code) const { return code < 64 && (bits_ >> code & 1) != 0; }
  constexpr bool empty() const { return bits_ == 0; }
  constexpr int count_among(ElementSet other) const { return std::popcount(bits_ & other.bits_); }
  constexpr ElementSet operator|(ElementSet other) const {
    other.bits_ |= bits_;
    return other;
  }
  constexpr ElementSet operator&(ElementSet other) const {
    other.bits_ &= bits_;
    return other;
  }
  // The complement also holds bits that stand for no element, so intersect it before counting.
  constexpr ElementSet operator~() const {
    ElementSet others;
    others.bits_ = ~bits_;
    return others;
  }
  constexpr bool operator==(const ElementSet&) const = default;

 private:
  uint64_t bits_ = 0;
};

}  // namespace tessel::date
