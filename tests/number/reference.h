// Exact arithmetic (GMP) to hold NUMBER results against, and operands that find faults.
#pragma once

#include <gmpxx.h>

#include <random>
#include <string>

#include "support/numbers.h"

namespace tessel::test {

// 10^exponent.
mpq_class power_of_ten(long exponent);

// The value of a finite NUMBER, and the NUMBER nearest to a value.
mpq_class exact(const std::string& bytes);
std::string nearest(const mpq_class& value);

// Finite values of every length, rich in the digits 0, 49, 50 and 99 that make carries and ties.
class RandomNumbers {
 public:
  int between(int lowest, int highest);

  // With a base-100 exponent in the given range.
  std::string next(int lowest = -65, int highest = 62);

  // A value whose digits are likely to meet those of `other` in a sum, and often to cancel them.
  std::string near(const std::string& other);

 private:
  std::mt19937 random_{1};
};

// The text of what an entry point writes, given texts of its operands.
template <typename Function, typename... Options>
std::string unary(Function function, std::string_view operand, Options... options) {
  const ExactBuffer value(number(operand));
  NumberResult result;
  function(value.data(), value.size(), result.data(), &result.length, options...);
  return result.text();
}

template <typename Function>
std::string binary(Function function, std::string_view first, std::string_view second) {
  const ExactBuffer a(number(first));
  const ExactBuffer b(number(second));
  NumberResult result;
  function(a.data(), a.size(), b.data(), b.size(), result.data(), &result.length);
  return result.text();
}

inline const std::string kLargest = std::string(40, '9') + "E86";

}  // namespace tessel::test
