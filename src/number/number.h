// A NUMBER held by value, for code that computes in several steps.
//
//   const Number mean = (a + b) / Number(2);  // a and b are Views or Numbers
//   write_copy(out, mean);
#pragma once

#include <tesselcore/number.h>

#include <cstdint>
#include <optional>

#include "base/integers.h"
#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {

class Number {
 public:
  constexpr Number() : bytes_{1, kZeroByte} {}
  explicit Number(View value) { write_copy(output(), value); }
  explicit Number(int64_t value) { write_integer(output(), value < 0, magnitude_of(value)); }

  static Number infinity(bool negative) {
    Number result;
    write_infinity(result.output(), negative);
    return result;
  }

  // The result of an entry point that takes (operands, out, out_length, options...).
  template <typename Function, typename... Options>
  static Number from(Function function, View value, Options... options) {
    Number result;
    function(value.data(), value.size(), result.bytes_, nullptr, options...);
    return result;
  }
  template <typename Function>
  static Number from_pair(Function function, View a, View b) {
    Number result;
    function(a.data(), a.size(), b.data(), b.size(), result.bytes_, nullptr);
    return result;
  }

  constexpr View view() const { return {bytes_, 0}; }
  constexpr operator View() const { return view(); }  // NOLINT(google-explicit-constructor)
  constexpr Output output() { return {bytes_, nullptr}; }

 private:
  uint8_t bytes_[LNX_PREFIXED_SIZE];
};

inline Number operator+(View a, View b) { return Number::from_pair(lnxadd, a, b); }
inline Number operator-(View a, View b) { return Number::from_pair(lnxsub, a, b); }
inline Number operator*(View a, View b) { return Number::from_pair(lnxmul, a, b); }
inline Number operator/(View a, View b) { return Number::from_pair(lnxdiv, a, b); }
inline Number operator%(View a, View b) { return Number::from_pair(lnxmod, a, b); }
inline Number operator-(View value) { return Number::from(lnxneg, value); }
inline Number abs(View value) { return Number::from(lnxabs, value); }

constexpr bool operator<(View a, View b) { return compare(a, b) < 0; }
constexpr bool operator>(View a, View b) { return compare(a, b) > 0; }

// Truncated toward zero; the nearer limit of the type when that does not fit.
template <std::signed_integral Integer>
Integer clamped_integer_part(View value) {
  Integer result = 0;
  lnxsni(value.data(), value.size(), &result, sizeof result, LNX_SIGNED);
  return result;
}

// Truncated toward zero; nothing when that does not fit.
template <std::signed_integral Integer>
std::optional<Integer> integer_part(View value) {
  Integer result = 0;
  const int status = lnxsni(value.data(), value.size(), &result, sizeof result, LNX_SIGNED);
  return status != LNX_INT_OVERFLOW ? std::optional(result) : std::nullopt;
}

}  // namespace tessel::number
